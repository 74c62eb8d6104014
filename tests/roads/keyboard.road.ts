import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { watchLists } from '../../practice/services/watchlist';
import { openRoad, type View } from '../harness';
import { heard, listen, press, type } from '../keys';
import { findScrip, placeOrder } from '../orders';

/** A client without a finger on the screen, and one without an eye on it: no tap, no click, all of it by key. */

const road = openRoad();
const KNOWN = { GuestRegister: '1', Walkthrough: '1' };

afterEach(() => orders(road.broker.world).reset());

const share = () => findScrip(road.broker.world, { segment: 1, symbol: 'ABCIND' });
const at = (page: Page, name: string) => page.locator(`[data-screen="Main.${name}"]`).waitFor();
const hears = (page: Page, text: string | RegExp) => expect.poll(() => heard(page)).toMatch(text);

async function logIn(view: View = {}): Promise<Page> {
  const { world } = road.broker;
  const power = findScrip(world, { segment: 1, symbol: 'XYZPOWER' });
  watchLists(world).set('ASHA01', [{ id: '1', name: 'MINE', scrips: [share(), power] }]);
  const page = await road.open({ stored: KNOWN, ...view });
  await at(page, 'MarketMain');
  await listen(page);
  await press(page, 'Menu');
  await press(page, 'Log in');
  await at(page, 'Login');
  await hears(page, /Log in$/);
  await type(page, 'User id', 'ASHA01');
  await type(page, 'Password', 'practice1');
  await page.keyboard.press('Enter');
  await hears(page, /Markets$/);
  return page;
}

async function openList(page: Page): Promise<void> {
  await press(page, 'Watch lists');
  await at(page, 'WatchList');
  await press(page, 'MINE');
  await expect.poll(() => page.locator('.screen:not([inert], [hidden]) .scrips .scrip').count()).toBe(2);
}

test('An order is placed and another one cancelled, and what became of them is heard', async () => {
  const { world } = road.broker;
  const page = await logIn();
  await openList(page);
  await press(page, /^ABCIND/, 'Space');
  await press(page, 'Buy');
  await at(page, 'OrderEntry');
  await type(page, 'Quantity', '10');
  await press(page, /^Buy 10/);
  await hears(page, /^Confirm your order\n.*ABCIND.*Buy.*Quantity *10 *Price.*Product *Delivery.*Validity/m);
  await press(page, 'Confirm buy');
  await hears(page, /(Order request sent|Pending|Executed)(.|\n)*Traded/);
  const waiting = await placeOrder(world, share(), {
    12: '100',
    14: String(world.quote(share()).last - 50 * share().tick),
  });
  await press(page, 'Order book');
  await press(page, /^B ABCIND/);
  await press(page, 'Cancel');
  await hears(page, /Buy 100 ABCIND/);
  await press(page, 'Yes');
  await expect.poll(() => waiting.status).toBe('CANCELLED');
  await hears(page, /^Buy 100 ABCIND at [\d,.]+: Cancelled$/m);
});

test('A part of a position is converted, and what became of it is heard', async () => {
  const { world } = road.broker;
  const future = findScrip(world, { segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' });
  const { positions } = orders(world).books(world.accounts[0]!);
  positions.of(future, 'M').book('B', 150, world.quote(future).last);
  const page = await logIn();
  await press(page, 'Menu');
  await press(page, /^Trading/);
  await press(page, 'Net position');
  await at(page, 'NetPosition');
  await press(page, /^NIFTY .*FUT/);
  await press(page, 'Convert');
  await hears(page, /Position conversion$/m);
  await type(page, 'Quantity', '200');
  await press(page, 'Convert');
  await hears(page, /^Value greater than original quantity \/ Lot$/m);
  await type(page, 'Quantity', '75');
  await press(page, 'Convert');
  await hears(page, /Position Converted: .*NIFTY.* = 75 converted to/);
  expect(positions.of(future, 'D').netQuantity).toBe(75);
});

test('Money comes in and goes out, and what became of it is heard', async () => {
  const { world } = road.broker;
  const page = await logIn({ dark: true });
  await press(page, 'Menu');
  await press(page, /^Funds/);
  await press(page, 'Funds view');
  await at(page, 'FundsView');
  await press(page, 'Transfer funds');
  await at(page, 'TransferFunds');
  await page.getByRole('button', { name: 'Bank account: •••• 5678' }).and(page.locator(':enabled')).waitFor();
  await press(page, 'Add money');
  await hears(page, /Amount in rupees(\n.*)?$/);
  await page.keyboard.type('500');
  const [bank] = await Promise.all([page.context().waitForEvent('page'), press(page, 'Add money')]);
  await bank.getByRole('button', { name: 'Pay', exact: true }).waitFor();
  await press(bank, 'Pay');
  await hears(page, /Transaction status|Paid: Rs/);
  await press(page, 'New transfer');

  await press(page, 'To Morvane account', 'ArrowRight');
  await press(page, 'Withdraw funds');
  await press(page, /^Withdraw from/);
  await press(page, 'Trading');
  await page
    .getByRole('button', { name: 'Bank account: •••• 5678' })
    .and(page.locator(':enabled'))
    .last()
    .waitFor();
  await type(page, 'Amount in rupees', '100');
  await press(page, 'Withdraw money');
  await press(page, 'Yes');
  await hears(page, /Your withdrawal of Rs. 100.00 is on its way/);
  expect(orders(world).books(world.accounts[0]!).withdrawals).toHaveLength(1);
});

test('An alert is set, a watch list and a report are changed, and what opens gives the focus back', async () => {
  const page = await logIn();
  await openList(page);
  await press(page, /^ABCIND/);
  await press(page, /alert/i);
  await type(page, 'Value', '9999');
  await press(page, 'Save');
  await hears(page, /Alert added/);
  await press(page, 'OK');
  await press(page, 'Chart');
  await at(page, 'Chart');
  await press(page, /^ABCIND.* at the end of the chart/, 'ArrowLeft');
  await page
    .getByRole('status')
    .filter({ hasText: /Close [\d,.]+/ })
    .waitFor();
  await press(page, 'Back');
  await at(page, 'WatchList');
  await press(page, 'Edit');
  await press(page, 'Move XYZPOWER', 'ArrowUp');
  await press(page, 'Done');
  await press(page, 'Yes');
  await expect
    .poll(() => watchLists(road.broker.world).get('ASHA01')![0]!.scrips[0]!.symbol)
    .toBe('XYZPOWER');
  await press(page, 'OK');

  await press(page, 'Menu');
  await press(page, /^Funds/);
  await press(page, 'Ledger');
  await at(page, 'Ledger');
  await press(page, 'Filter');
  await page.keyboard.press('Escape');
  await hears(page, /Filter$/);
  await page.keyboard.press('Enter');
  await press(page, /^From/);
  await page.locator('.calendar-day-active').waitFor();
  await press(page, /^\w+, 1 April/, 'ArrowRight');
  await page
    .locator('.calendar-day:focus')
    .and(page.getByRole('button', { name: /, 2 April/ }))
    .waitFor();
  await page.keyboard.press('Enter');
  await press(page, 'Set');
  await press(page, 'Apply');
  await page.locator('.filtered', { hasText: /^\s*02 Apr/ }).waitFor();
  await hears(page, /Filter$/);
});

test('A plan is saved and stopped, and both are heard', async () => {
  const page = await logIn();
  await press(page, 'Menu');
  await press(page, /^Trading/);
  await press(page, 'Systematic order entry');
  await at(page, 'SystematicOrderEntry');
  await type(page, 'Scrip', 'ABC');
  await page
    .getByRole('option', { name: /^ABCIND:EQ/ })
    .first()
    .waitFor();
  await press(page, /^ABCIND:EQ/);
  await type(page, /^Quantity ?Each/, '3');
  await press(page, 'Next');
  // a daily plan waits for no days
  road.broker.behave('GetFrequencyDetails', { delay: 5000, times: 1 });
  await press(page, /^Frequency: /);
  await press(page, 'Daily');
  await type(page, 'Installments', '10');
  await press(page, 'Submit');
  await hears(page, /Review\nSystematic order entry$/);
  await press(page, 'Confirm');
  await hears(page, /Plan saved/);
  await press(page, 'Go to your plans');
  await at(page, 'SystematicOrderBook');
  await press(page, /^ABCIND/);
  await press(page, 'Stop');
  await hears(page, /^ABCIND: Stopped/m);
});
