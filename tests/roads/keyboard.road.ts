/*
 * Carries whole tasks through by keyboard and checks that their outcome is announced as well as
 * done. The helpers of keys move and press, while hears and isAsked poll the texts from heard and
 * said until a pattern fits. logIn prepares the watch list and begins listening, and most tests go
 * on from the page it returns. Beside the announcements, many tests look into the broker's world
 * for the resulting order, position or withdrawal. The last test runs once for each entry of
 * QUESTIONS, and opens its screen directly instead of walking there.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { watchLists } from '../../practice/services/watchlist';
import type { Scrip } from '../../practice/types';
import { openRoad, type View } from '../harness';
import { goTo, heard, hold, listen, press, pressTwice, said, type } from '../keys';
import { findScrip, placeOrder } from '../orders';
import { isMove } from '../walk/confirmed';

/** A client without a finger on the screen, and one without an eye on it: no tap, no click, all of it by key. */

const road = openRoad();
const KNOWN = { GuestRegister: '1', Walkthrough: '1' };

// The tests share one world. Several of them read the first order or count the withdrawals, and
// leftovers would upset that.
afterEach(() => orders(road.broker.world).reset());

/**
 * Looks the scrip up at each call, not while the file loads.
 */
const share = () => findScrip(road.broker.world, { segment: 1, symbol: 'ABCIND' });
const at = (page: Page, name: string) => page.locator(`[data-screen="Main.${name}"]`).waitFor();
/**
 * Without the m flag a closing $ means the end of all that was heard, so /Markets$/ fits while
 * Markets is the latest. With the flag it fits at the end of any line.
 */
const hears = (page: Page, text: string | RegExp) => expect.poll(() => heard(page)).toMatch(text);
const isAsked = (page: Page, text: RegExp) => expect.poll(() => said(page)).toMatch(text);

async function logIn(view: View = {}): Promise<Page> {
  const { world } = road.broker;
  const power = findScrip(world, { segment: 1, symbol: 'XYZPOWER' });
  // Set before the page opens. The order matters too: ABCIND is first and XYZPOWER second, until a
  // test below swaps them.
  watchLists(world).set('ASHA01', [{ id: '1', name: 'MINE', scrips: [share(), power] }]);
  // The view is spread last, so a caller may replace the stored marks as well as add to them.
  const page = await road.open({ stored: KNOWN, ...view });
  await at(page, 'MarketMain');
  // Listening begins before the first key, so the announcements of the login itself can be
  // checked.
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
  // Counts the scrips of the active screen alone, leaving out inert and hidden ones; the two are
  // those that logIn put in the list.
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
  await isAsked(page, /^Confirm your order ABCIND.* Buy Quantity 10 Price .*Product Delivery Validity/);
  // Keeps the order from being filled on arrival, so that "Pending" can be heard first. It must be
  // set before the order is confirmed.
  orders(world).treat({ fill: 0 });
  await press(page, 'Confirm buy');
  await hears(page, /(Order request sent|Pending)(.|\n)*Pending/);
  const [order] = orders(world).orders;
  // Lifts that treatment again; the trade on the next line, at the order's own price and for all
  // 10, then completes it.
  order!.treatment = {};
  world.trade(share(), order!.price, 10);
  await hears(page, /Pending(.|\n)*Traded/);
  // A buy order priced 50 ticks under the last price, to stay open until it is cancelled. With a
  // last price of 10000 and a tick of 5 the limit would be 9750.
  const waiting = await placeOrder(world, share(), {
    12: '100',
    14: String(world.quote(share()).last - 50 * share().tick),
  });
  await press(page, 'Order book');
  await press(page, /^B ABCIND/);
  await press(page, 'Cancel');
  await isAsked(page, /Cancel the order.*Buy 100 ABCIND/);
  await press(page, 'Yes');
  await expect.poll(() => waiting.status).toBe('CANCELLED');
  await hears(page, /^Buy 100 ABCIND at [\d,.]+: Cancelled$/m);
});

test('A part of a position is converted, and what became of it is heard', async () => {
  const { world } = road.broker;
  const future = findScrip(world, { segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' });
  const { positions } = orders(world).books(world.accounts[0]!);
  // Starts with 150 bought. Asking to convert 200 must be refused, while 75 goes through and
  // appears under D.
  positions.of(future, 'M').book('B', 150, world.quote(future).last);
  const page = await logIn();
  await press(page, 'Menu');
  await press(page, /^Trading/);
  await press(page, 'Net position');
  await at(page, 'NetPosition');
  await press(page, /^NIFTY .*FUT/);
  await press(page, 'Convert');
  await isAsked(page, /^Position conversion NIFTY.*Intraday$/);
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
  // Waits until the bank account is there and enabled, as the form cannot be sent before.
  await page.getByRole('button', { name: 'Bank account: •••• 5678' }).and(page.locator(':enabled')).waitFor();
  await press(page, 'Add money');
  // Pressed without an amount, the button leads the focus to the amount field. The digits that
  // follow are typed straight into the focused element, so they would be lost if it were
  // elsewhere.
  await hears(page, /Amount in rupees(\n.*)?$/);
  await page.keyboard.type('500');
  // Waiting for the bank's page starts together with the key press, so that its opening is not
  // missed.
  const [bank] = await Promise.all([page.context().waitForEvent('page'), press(page, 'Add money')]);
  await bank.getByRole('button', { name: 'Pay', exact: true }).waitFor();
  await press(bank, 'Pay');
  await hears(page, /Transaction status|Paid: Rs/);
  await press(page, 'New transfer');

  await press(page, 'To Morvane account', 'ArrowRight');
  await press(page, 'Withdraw funds');
  await press(page, /^Withdraw from/);
  await press(page, 'Trading');
  // More than one button may match by now; last() picks one, where a plain locator would be
  // refused for matching several.
  await page
    .getByRole('button', { name: 'Bank account: •••• 5678' })
    .and(page.locator(':enabled'))
    .last()
    .waitFor();
  await type(page, 'Amount in rupees', '100');
  await press(page, 'Withdraw money');
  await isAsked(page, /^Withdraw ₹100.00 from Trading to HDFC Bank •••• 5678\?/);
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
  // One step to the left from the end of the chart; the closing price must then be given in a
  // status.
  await press(page, /^ABCIND.* at the end of the chart/, 'ArrowLeft');
  await page
    .getByRole('status')
    .filter({ hasText: /Close [\d,.]+/ })
    .waitFor();
  await press(page, 'Back');
  await at(page, 'WatchList');
  await press(page, 'Edit');
  // Moves XYZPOWER up from the second place to the first, which is then looked for in the stored
  // list.
  await press(page, 'Move XYZPOWER on NSE', 'ArrowUp');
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
  // Escape must return the focus to the button that opened the filter. The Enter after it is sent
  // without moving there first, and so would not open the filter again if the focus had been lost.
  await hears(page, /Filter$/);
  await page.keyboard.press('Enter');
  await press(page, /^From/);
  // The arrow key needs a calendar with an active day, so that is awaited first.
  await page.locator('.calendar-day-active').waitFor();
  // One step to the right from 1 April has to focus 2 April, which Enter then chooses; the
  // filtered list is expected to begin with that day.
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
  await pressTwice(page, 'Submit');
  await hears(page, /Review\nSystematic order entry$/);
  // Moves to the button without pressing it, so that the whole summary can be checked before the
  // plan is confirmed.
  await goTo(page, 'Confirm');
  await isAsked(page, /^Confirm Exchange NSE Scrip ABCIND.* Quantity 3 .*Frequency Daily .*Installments 10$/);
  await press(page, 'Confirm');
  await hears(page, /Plan saved/);
  await press(page, 'Go to your plans');
  await at(page, 'SystematicOrderBook');
  await press(page, /^ABCIND/);
  await press(page, 'Stop');
  await hears(page, /^ABCIND: Stopped/m);
});

const future = () => findScrip(road.broker.world, { segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' });

/**
 * Books a purchase directly into the first account, at the last price times paid. With a last
 * price of 10000 and paid at 1.2 it cost 12000, so the position starts with a loss.
 */
function own(scrip: Scrip, quantity: number, paid = 1): void {
  const { world } = road.broker;
  const { positions } = orders(world).books(world.accounts[0]!);
  positions.of(scrip, 'M').book('B', quantity, Math.round(world.quote(scrip).last * paid));
}

/** Sixty ticks below the price of now. */
const below = (scrip: Scrip) => String(road.broker.world.quote(scrip).last - 60 * scrip.tick);

/**
 * One case of the table: prepare sets up the world before the screen opens, keys lead to the
 * question, hears is what must be said, and yes names the button that confirms.
 */
interface Question {
  prepare: () => unknown;
  screen: string;
  /** One after the other; the last one opens the question. */
  keys: (string | RegExp)[];
  hears: RegExp;
  yes: string;
}

const QUESTIONS: Record<string, Question> = {
  'the change of an order': {
    // The order is for 100; "More quantity" adds one, hence the 101 in the question.
    prepare: () => placeOrder(road.broker.world, share(), { 12: '100', 14: below(share()) }),
    screen: 'MOrderBook',
    keys: [/ABCIND/, 'Modify', 'More quantity', 'Modify order'],
    hears: /^Confirm the change ABCIND.* Buy Quantity 101 Price [\d,.]+ Product Delivery Validity Day/,
    yes: 'Confirm change',
  },
  'an order that stands for days': {
    prepare: () =>
      placeOrder(road.broker.world, share(), { 12: '100', 14: below(share()), 16: '11', 21: '5' }),
    screen: 'GTDOrderBook',
    keys: [/ABCIND/, 'Withdraw'],
    hears: /Withdraw the order.*Buy 100 ABCIND.* at [\d,.]+/,
    yes: 'Yes',
  },
  'the closing of a position with a stop loss': {
    prepare: async () => {
      // A position of 150 with a stop loss order for 75 of them. The question must mention the
      // stop loss and still name the full 150.
      own(future(), 150);
      const stopLoss = { 11: '2', 12: '75', 14: '0', 15: below(future()), 72: '4', 368: 'M' };
      await placeOrder(road.broker.world, future(), stopLoss);
    },
    screen: 'NetPosition',
    keys: [/^NIFTY/, 'Square off', /^Sell 150/],
    hears: /^Confirm your order NIFTY.* Sell .*stop loss.* Quantity 150 Price .* Product Intraday/,
    yes: 'Confirm sell',
  },
  'the closing of a position on two exchanges': {
    // The same symbol on two exchanges, 60 and 40, must lead to two orders that are both read out
    // with their own quantity.
    prepare: () => {
      own(share(), 60);
      own(findScrip(road.broker.world, { segment: 3, symbol: 'ABCIND' }), 40);
    },
    screen: 'NetPosition',
    keys: [/ABCIND/, 'Square off', 'Submit 2 orders'],
    hears: /Sell 60 ABCIND on NSE at [\d,.]+.*Sell 40 ABCIND on BSE at [\d,.]+/,
    yes: 'Yes',
  },
  'the closing of all that loses': {
    // Paid a fifth above the present price, so this one position counts as losing.
    prepare: () => own(future(), 150, 1.2),
    screen: 'MyPortfolio',
    keys: ['Close losing'],
    hears: /close all 1 trades.*One order at market, MTM .*NIFTY/,
    yes: 'YES',
  },
};

test.each(Object.entries(QUESTIONS))('Who confirms %s has heard it whole', async (_, question) => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  const { world } = road.broker;
  // Empties the list in place. Positions left from elsewhere would change the counts in the
  // questions, such as "all 1 trades".
  orders(world).books(world.accounts[0]!).positions.all.length = 0;
  // Awaited before the screen opens, so that the screen finds the orders and positions already
  // there.
  await question.prepare();
  await page.evaluate((name) => window.openScreen(name), `Main.${question.screen}`);
  await at(page, question.screen);
  for (const key of question.keys) {
    await page.getByRole('button', { name: key, exact: true }).first().waitFor();
    // The last key, which opens the question, goes through hold instead of press. The comparison
    // is by value for strings, so an earlier key with the same name as the last would be held as
    // well.
    await (key === question.keys.at(-1) ? hold : press)(page, key);
  }
  await isAsked(page, question.hears);
  // Up to here no request that counts as a move may have been sent: opening the question must not
  // answer it.
  expect(road.broker.received().filter(isMove)).toEqual([]);
  await press(page, question.yes);
  // After the yes at least one such request has to arrive; how many depends on the case, as two
  // orders may follow from one answer.
  await expect.poll(() => road.broker.received().filter(isMove).length).toBeGreaterThan(0);
});
