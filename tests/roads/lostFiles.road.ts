import type { Locator, Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { clients } from '../../practice/clients';
import { orders } from '../../practice/services/orders';
import type { Scrip } from '../../practice/types';
import { openRoad } from '../harness';
import { findScrip, placeOrder } from '../orders';

/** A new version is put up, or the network trembles, between a client's "Yes" and what he reads of it. */

const road = openRoad();
const desk = () => orders(road.broker.world);
const scripOf = (wanted: Partial<Scrip>) => findScrip(road.broker.world, wanted);
const SHARE = { segment: 1, symbol: 'ABCIND' };
const ON_BSE = { segment: 3, symbol: 'ABCIND' };

afterEach(() => desk().reset());

const button = (place: Page | Locator, name: string | RegExp) =>
  place.getByRole('button', { name, exact: true }).and(place.locator(':enabled'));
const shown = (page: Page) => page.locator('.screen:not([inert])');
const strip = (page: Page, name: string) =>
  page.getByRole('navigation', { name: 'Main screens' }).getByText(name).tap();

function hold(wanted: Partial<Scrip>, quantity: number, product = 'M') {
  const scrip = scripOf(wanted);
  const { last } = road.broker.world.quote(scrip);
  const { positions } = desk().books(road.broker.world.accounts[0]!);
  positions.of(scrip, product).book('B', quantity, last);
}

async function openRow(page: Page, screen: string, text: string, tap: string) {
  await strip(page, screen.split(', ')[0]!);
  const tab = screen.split(', ')[1];
  if (tab) await page.getByRole('tab', { name: tab }).tap();
  const row = shown(page).locator('.scrip:visible').filter({ hasText: text }).first();
  await row.locator('.scrip-line').tap();
  await button(row, tap).tap();
}

const submit = (page: Page) =>
  button(shown(page).locator('.order-submit'), /^(Buy|Sell|Modify|Submit)/).tap();
const RESULT = '[data-screen="Main.OrderResult"]';

const order = async (page: Page) => {
  await openRow(page, 'Watch lists', 'ABCIND', 'Buy');
  await submit(page);
};

async function onTwoExchanges(page: Page) {
  hold(SHARE, 60);
  hold(ON_BSE, 40);
  await openRow(page, 'Orders, Net position', '100 · now', 'Square off');
  await submit(page);
}

async function placePending() {
  const scrip = scripOf(SHARE);
  const below = Math.floor((road.broker.world.quote(scrip).close * 0.95) / scrip.tick) * scrip.tick;
  await placeOrder(road.broker.world, scrip, { 14: String(below) });
}

const openFunds = async (page: Page) => {
  await strip(page, 'More');
  await page.getByRole('dialog', { name: 'All screens' }).getByText('Funds view').tap();
  await button(shown(page), 'Transfer funds').tap();
};

/** Up to the "Yes", and what he reads after it. */
const WAYS: [name: string, go: (page: Page) => Promise<void>, yes: string, end: string | RegExp][] = [
  ['an order', order, 'Confirm buy', RESULT],
  [
    'a closed position',
    async (page) => {
      hold({ segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' }, 150);
      await openRow(page, 'Orders, Net position', '150 · now', 'Square off');
      await submit(page);
    },
    'Confirm sell',
    RESULT,
  ],
  ['a position on two exchanges', onTwoExchanges, 'Yes', RESULT],
  [
    'all positions',
    async (page) => {
      hold({ segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' }, 150);
      desk().treat({ refuse: 'Margin is short' });
      await strip(page, 'Portfolio');
      await button(page, /^Open positions/).tap();
      await button(page, 'Close all').tap();
    },
    'YES',
    /Margin is short/,
  ],
  [
    'a changed order',
    async (page) => {
      await placePending();
      await openRow(page, 'Orders', 'ABCIND', 'Modify');
      await button(page, 'More quantity').tap();
      await submit(page);
    },
    'Confirm change',
    RESULT,
  ],
  [
    'a cancelled order',
    async (page) => {
      await placePending();
      await openRow(page, 'Orders', 'ABCIND', 'Cancel');
    },
    'Yes',
    'Cancelled',
  ],
  [
    'a converted position',
    async (page) => {
      hold({ segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' }, 150);
      await openRow(page, 'Orders, Net position', '150 · now', 'Convert');
      await page.getByRole('dialog', { name: 'Position conversion' }).getByRole('textbox').fill('75');
    },
    'Convert',
    /Position Converted/,
  ],
  [
    'a withdrawal',
    async (page) => {
      await openFunds(page);
      await page.getByRole('tab', { name: 'Fund withdrawal' }).tap();
      await button(page, 'Withdraw funds').tap();
      const form = page.locator('.slide:not([inert])');
      await form.getByRole('button', { name: /^Withdraw from:/ }).tap();
      await page.getByRole('option', { name: 'Trading', exact: true }).tap();
      await form.getByLabel('Amount in rupees').fill('400');
      await button(page, 'Withdraw money').tap();
    },
    'Yes',
    /is on its way/,
  ],
  [
    'a payment',
    async (page) => {
      await openFunds(page);
      await page.locator('.slide:not([inert])').getByLabel('Amount in rupees').fill('400');
      page.once('popup', (bank) => void bank.getByRole('button', { name: 'Pay', exact: true }).click());
    },
    'Add money',
    /^Paid/,
  ],
];

test.each(WAYS)('After the "Yes" to %s no file has to come', async (_name, go, yes, end) => {
  const page = await road.logIn();
  await go(page);
  await button(page, yes).last().waitFor();
  const asked: string[] = [];
  await page.route(/\/assets\//, (route) => {
    asked.push(route.request().url());
    return route.abort();
  });
  await button(page, yes).last().tap();
  await (end === RESULT ? page.locator(RESULT) : page.getByText(end).first()).waitFor();
  expect(asked).toEqual([]);
});

/** This page loads each screen by itself, as an application does whose files have changed. */
const APART = { path: '/tests/pages/screens.html' };

test.each([
  ['one order', order, 'Confirm buy', 1, 'Your order was sent. See the order book before you send another.'],
  ['two orders', onTwoExchanges, 'Yes', 2, 'Your orders are on their way. See the order book'],
] as const)(
  'Where the result of %s cannot open, he reads that it has left',
  async (_, go, yes, count, text) => {
    const page = await road.logIn(APART);
    await go(page);
    await button(page, yes).waitFor();
    await page.route(/\/assets\//, (route) => route.abort());
    await button(page, yes).tap();
    await page.getByText(text).waitFor();
    await road.picture(page, `result-lost-${count}`);
    await button(page, 'OK').tap();
    await page.locator('[data-screen="Main.MarketMain"] .screen:not([inert])').waitFor();
    expect(await page.getByText('could not be loaded').count()).toBe(0);
    expect(desk().orders).toHaveLength(count);
    road.takeErrors();
  },
);

test('While the result is loaded nothing is sent again, and who goes back reads that it is on its way', async () => {
  const page = await road.logIn(APART);
  await onTwoExchanges(page);
  await button(page, 'Yes').waitFor();
  await page.route(/\/assets\//, () => {});
  await button(page, 'Yes').tap();
  await expect.poll(() => desk().orders.length).toBe(2);
  await page.waitForTimeout(1000);
  expect(await shown(page).locator('.order-submit .main').isEnabled()).toBe(false);
  await page.goBack();
  await page.getByText('Your orders are on their way.').waitFor();
});

test('What the depository has authorised is sold without another file', async () => {
  const { account, depository: place } = clients(road.broker.world).get('CDSL08')!;
  desk().books(account).hold(scripOf(SHARE), 40, { place });
  const page = await road.logIn({}, account);
  await openRow(page, 'Watch lists', 'ABCIND', 'Sell');
  const asked: string[] = [];
  await submit(page);
  await button(page, /^Authenticate/).waitFor();
  await page.route(/\/assets\//, (route) => {
    asked.push(route.request().url());
    return route.abort();
  });
  page.once('popup', (there) => void there.getByRole('button', { name: 'Authorise', exact: true }).click());
  await button(page, /^Authenticate/).tap();
  await button(page, 'Confirm sell').tap();
  await page.locator(RESULT).waitFor();
  expect(asked).toEqual([]);
  road.takeErrors();
});

const tab = (page: Page, name: string) => shown(page).getByRole('tab', { name, exact: true }).tap();

/** Up to what loads code of its own, and what asks for that. */
const PLACES: [name: string, go: (page: Page) => Promise<void>, ask: (page: Page) => Promise<void>][] = [
  ['the news', async () => {}, (page) => tab(page, 'News')],
  [
    'the news of a quote',
    (page) => openRow(page, 'Watch lists', 'ABCIND', 'Quote'),
    (page) => tab(page, 'News'),
  ],
  [
    'indices of other continents',
    (page) => tab(page, 'Market'),
    async (page) => {
      await shown(page).getByLabel('Indices of').tap();
      await page.getByRole('option', { name: 'Asian', exact: true }).tap();
    },
  ],
  [
    'a chart of candles',
    (page) => openRow(page, 'Watch lists', 'ABCIND', 'Chart'),
    async (page) => {
      await button(page, 'Kind of chart: Line').tap();
      await button(page, 'Candle').tap();
    },
  ],
];

test.each(PLACES)('Whoever finds the code of %s gone is asked to load anew', async (name, go, ask) => {
  const page = await road.logIn();
  await go(page);
  await page.waitForLoadState('networkidle');
  await page.route(/\/assets\//, (route) => route.fulfill({ status: 404 }));
  await ask(page);
  const again = button(shown(page), 'Try again').first();
  await again.waitFor();
  await road.picture(page, `lost-${name.replaceAll(' ', '-')}`);
  await again.tap();
  await page.getByRole('alertdialog', { name: 'Load the application anew?' }).waitFor();
  road.takeErrors();
});
