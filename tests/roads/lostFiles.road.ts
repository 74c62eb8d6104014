/*
 * Takes the application's files away around the moment when a client confirms something, and
 * checks what he can still read and do. Each entry of waysOf() supplies a go, which leads up to
 * the confirmation, and a yes, the button that sends it. The order matters: go there, let loading
 * finish, cut off /assets/, then tap. Requests are aborted, left hanging or answered with 404,
 * depending on the trouble that is played. The orders that reached the desk are counted in the
 * broker's world, which does not depend on what the page shows.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { clients } from '../../practice/clients';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { findScrip } from '../orders';
import { follow } from '../readings';
import { button, openRow, SHARE, shown, submit, waysOf } from '../ways';

/** A new version is put up, or the network trembles, between a client's "Yes" and what he reads of it. */

const road = openRoad();
/**
 * Asked for anew at each use, so the desk belongs to the world that the broker has at that moment.
 */
const desk = () => orders(road.broker.world);

// Later tests compare the whole number of orders with 1 or 2, so none may be left from the test
// before.
afterEach(() => desk().reset());

const ways = waysOf(road);
const RESULT = '[data-screen="Main.OrderResult"]';

/** What he reads after the "Yes". */
const ENDS: [way: keyof typeof ways, end: string | RegExp][] = [
  ['an order', RESULT],
  ['a closed position', RESULT],
  ['a position on two exchanges', RESULT],
  ['all positions', /Margin is short/],
  ['a changed order', RESULT],
  ['a cancelled order', 'Cancelled'],
  ['an order that stands for days', 'Cancelled'],
  ['a bracket order that he leaves', 'Exit Leg'],
  ['a bracket order that he keeps', /Position Converted/],
  ['a plan', 'Plan saved'],
  ['a converted position', /Position Converted/],
  ['a withdrawal', /is on its way/],
  ['money for another product', /moved from Trading to IPO/],
  ['a payment', /^Paid/],
  ['a direct debit', /^Paid/],
];

/** Five seconds after a login the order book is looked into by itself. */
const untilBookIsRead = () =>
  expect.poll(() => road.broker.received('GetOrderBookCalyrApp').length).toBeGreaterThan(0);

test.each(ENDS)('After the "Yes" to %s no file has to come', async (way, end) => {
  const page = await road.logIn();
  const { go, yes } = ways[way];
  await go(page);
  // Set only after the way has been gone, so the refusal meets the "Yes" and not a step that leads
  // to it.
  if (way === 'all positions') desk().treat({ refuse: 'Margin is short' });
  await button(page, yes).last().waitFor();
  // The book is read on its own account some seconds after the login. Were it still to come, files
  // it needs could be asked for after the cut and be blamed on the "Yes".
  await untilBookIsRead();
  const asked: string[] = [];
  await page.route(/\/assets\//, (route) => {
    // Addresses are kept rather than counted, so a failed comparison names the files that were
    // still needed.
    asked.push(route.request().url());
    return route.abort();
  });
  // a notice may have gone before a busy machine looks for it
  const read = await follow(page);
  await button(page, yes).last().tap();
  const result = end === RESULT ? page.locator(RESULT) : page.getByText(end).first();
  const hasRead = async () => (await result.isVisible()) || (await read()).some((text) => text.match(end));
  await expect.poll(hasRead).toBe(true);
  // An aborted request counts, too, even where the client got his message in spite of it.
  expect(asked).toEqual([]);
});

/** This page loads each screen by itself, as an application does whose files have changed. */
const APART = { path: '/tests/pages/apart.html' };

test.each([
  ['one order', ways['an order'], 1, 'Your order was sent. See the order book before you send another.'],
  ['two orders', ways['a position on two exchanges'], 2, 'Your orders are on their way. See the order book'],
] as const)(
  'Where the result of %s cannot open, he reads that it has left',
  async (_, { go, yes }, count, text) => {
    const page = await road.logIn(APART);
    await go(page);
    await button(page, yes).waitFor();
    // Cut only once the button is there: on this page the confirmation itself comes from files
    // that are loaded on the way.
    await page.route(/\/assets\//, (route) => route.abort());
    await button(page, yes).tap();
    await page.getByText(text).waitFor();
    await road.picture(page, `result-lost-${count}`);
    await button(page, 'OK').tap();
    await page.locator('[data-screen="Main.MarketMain"] .screen:not([inert])').waitFor();
    // The message about the order must stand alone. A general one about a failed screen could lead
    // him to order again.
    expect(await page.getByText('could not be loaded').count()).toBe(0);
    // The orders did arrive, although their result could not open: one for a plain order, two
    // where a position lies on two exchanges.
    expect(desk().orders).toHaveLength(count);
    road.takeErrors();
  },
);

test.each([
  ['an order', 'Your order is on its way.', 1],
  ['a position on two exchanges', 'Your orders are on their way.', 2],
] as const)(
  'While the result of %s is loaded nothing is sent again, and who goes back reads: %s',
  async (way, text, count) => {
    const page = await road.logIn(APART);
    const { go, yes } = ways[way];
    await go(page);
    await button(page, yes).waitFor();
    // Neither answered nor aborted, so the request hangs and the page stays in the state of
    // loading.
    await page.route(/\/assets\//, () => {});
    await button(page, yes).tap();
    await expect.poll(() => desk().orders.length).toBe(count);
    // Gives a button that wrongly becomes usable again the time to do so, since the count below is
    // taken only once.
    await page.waitForTimeout(1000);
    expect(await shown(page).locator('.order-submit .main:enabled').count()).toBe(0);
    await page.goBack();
    await page.getByText(text).waitFor();
  },
);

test('What the depository has authorised is sold without another file', async () => {
  const { account, depository: place } = clients(road.broker.world).get('CDSL08')!;
  // The shares have to lie with the depository before the login; 40 of them are there to be sold.
  desk().books(account).hold(findScrip(road.broker.world, SHARE), 40, { place });
  const page = await road.logIn({}, account);
  await openRow(page, 'Watch lists', 'ABCIND', 'Sell');
  const asked: string[] = [];
  await submit(page);
  await button(page, /^Authenticate/).waitFor();
  await untilBookIsRead();
  await page.route(/\/assets\//, (route) => {
    asked.push(route.request().url());
    return route.abort();
  });
  // Listens before the tap that opens the window, or its event could be missed. The click inside
  // runs beside the test, which goes on without awaiting it.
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
      // The list's options are looked for on the whole page, as they need not lie within the
      // screen.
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
  // Whatever is still loading for the place itself must be in, so that the 404 meets only what
  // ask() calls for.
  await page.waitForLoadState('networkidle');
  // The server answers, but the file is no longer there. This differs from the aborted requests
  // above, where no answer comes.
  await page.route(/\/assets\//, (route) => route.fulfill({ status: 404 }));
  await ask(page);
  const again = button(shown(page), 'Try again').first();
  await again.waitFor();
  await road.picture(page, `lost-${name.replaceAll(' ', '-')}`);
  await again.tap();
  // Trying again cannot bring back a file that is gone, so the button has to end in this question.
  await page.getByRole('alertdialog', { name: 'Load the application anew?' }).waitFor();
  road.takeErrors();
});
