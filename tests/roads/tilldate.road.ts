/*
 * Follows orders that stay open for several days through the order book, its view by day, changes
 * and withdrawal. The tests place orders in the form or directly at the broker, then move the
 * market with trades and the calendar with setTime, and compare the screens with the orders on the
 * desk. Prices are whole paise at the broker and rupees on the screen. Before each test, desk,
 * time and last price are set back, since all of them share one broker.
 */
import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import type { Order } from '../../practice/orders/order';
import { orders } from '../../practice/services/orders';
import { openRoad, type View } from '../harness';
import { findScrip, orderText, placeOrder } from '../orders';

const road = openRoad({ now: '2026-03-10T10:00:00+05:30' });
const desk = () => orders(road.broker.world);
const share = (symbol = 'ABCIND') => findScrip(road.broker.world, { segment: 1, symbol });

/** Below the market, where nothing trades until a test wants it. */
const below = (scrip = share()) =>
  Math.floor((road.broker.world.quote(scrip).close * 0.95) / scrip.tick) * scrip.tick;

/**
 * Paise to the text on the screen, with Indian grouping: 12345678 becomes 1,23,456.78.
 */
const shown = (paise: number) =>
  (paise / 100).toLocaleString('en-IN', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

beforeEach(() => {
  desk().reset();
  road.broker.setTime('2026-03-10T10:00:00+05:30');
  const { world } = road.broker;
  // Earlier tests have traded at other prices; one trade at the close brings the last price back
  // there.
  world.trade(share(), world.quote(share()).close, 1);
});

const logIn = (view: View = {}) => road.logIn({ path: '/tests/pages/screens.html', ...view });
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const screen = (page: Page, state: string) => page.locator(`[data-screen="${state}"] .screen:not([inert])`);
const row = (page: Page, symbol = 'ABCIND') =>
  screen(page, 'Main.GTDOrderBook').locator('.scrip').filter({ hasText: symbol }).first();
/**
 * Gives a function, as expect.poll needs one that reads the order anew at each try. Call the
 * result once more to read it a single time.
 */
const state = (order: Order) => () => `${order.status} ${order.traded}/${order.quantity}`;

async function openOrder(page: Page) {
  await page.evaluate(() => window.openScreen('Main.GTDOrderBook'));
  await row(page).locator('.scrip-line').tap();
}

async function confirm(page: Page) {
  await page.locator('.order-submit .main').tap();
  await button(page, /^Confirm/).tap();
  await page.locator('[data-screen="Main.OrderResult"]').waitFor();
}

test('An order till date is seen over two days, changed, and what is left of it withdrawn, whatever the clock says', async () => {
  // The device has another time zone and a clock 14 hours ahead; the days shown must still be
  // those of the broker.
  const page = await logIn({ clock: { zone: 'America/New_York', aheadHours: 14 } });
  const { world } = road.broker;
  const text = orderText(world, share(), { Qty: '100', LTP: (below() / 100).toFixed(2), SellPrice: '' });
  await page.evaluate((order) => window.openScreen('Main.OrderEntry', order), text);
  await button(page, 'Till date').tap();
  await page.getByLabel('Quantity', { exact: true }).fill('100');
  await page.getByLabel('Price', { exact: true }).fill((below() / 100).toFixed(2));
  await confirm(page);
  await expect.poll(() => desk().orders[0]?.status).toBe('PENDING');
  // Trades 40 of the 100 at the order's own limit, before the day changes.
  world.trade(share(), below(), 40);
  road.broker.setTime('2026-03-11T10:00:00+05:30');
  const secondDay = desk().orders[0]!;

  await openOrder(page);
  const limit = `limit ${shown(secondDay.price)}`;
  await row(page).getByText(`40 of 100, ${limit}`).waitFor();
  await button(page, 'Day by day').tap();
  // The newest day comes first: nothing traded yet today, 40 the day before.
  await expect
    .poll(() => screen(page, 'Main.GTDSummary').locator('.number strong').allTextContents())
    .toEqual(['0 traded', '40 traded']);
  expect(await screen(page, 'Main.GTDSummary').locator('.number small').allTextContents()).toEqual([
    limit,
    limit,
  ]);
  await screen(page, 'Main.GTDSummary').getByRole('button', { name: 'Back' }).tap();

  await row(page).locator('.scrip-line').tap();
  await button(page, 'Modify').tap();
  // One tick lower, so the new limit still lies below the market and the order stays open.
  await page.getByLabel('Price', { exact: true }).fill(((below() - share().tick) / 100).toFixed(2));
  await confirm(page);
  await expect.poll(() => secondDay.price).toBe(below() - share().tick);
  // On the second day the order counts only what was left: 100 less 40 gives 60, none of it
  // traded. The book still shows 40 of 100.
  expect(state(secondDay)()).toBe('PENDING 0/60');
  // Gives the order another origin than its change, so that the two lines checked below can be
  // told apart.
  Object.assign(secondDay, { placedFrom: 'BRANCH' });

  await openOrder(page);
  for (const from of ['Initiated fromBRANCH', 'Modified fromMOBILE'])
    await row(page).getByText(from).waitFor();
  await button(page, 'Withdraw').tap();
  // The question names the whole order of 100, although only 60 are left to withdraw.
  await page.getByText(/^Do you want to Withdraw the order\(s\)\?.*Buy 100 ABCIND/).waitFor();
  await button(page, 'Yes').tap();
  await expect.poll(state(secondDay)).toBe('CANCELLED 0/60');
  await row(page).getByText('Cancelled').waitFor();
  await row(page).getByText('40 of 100').waitFor();
});

test('The days of an order at market name no limit', async () => {
  const page = await logIn({ width: 320 });
  const { world } = road.broker;
  // Four per cent above the last price, rounded up to a valid tick. With a last price of 10001 and
  // a tick of 5, 10401.04 becomes 10405. A buy that is triggered only there stays open.
  const trigger = String(Math.ceil((world.quote(share()).last * 1.04) / share().tick) * share().tick);
  const stop = { 64: '521', 72: '4', 14: trigger, 15: trigger, 16: '11', 21: '5' };
  await placeOrder(world, share(), stop);
  road.broker.setTime('2026-03-11T10:00:00+05:30');
  await openOrder(page);
  await road.picture(page, 'till-date-market');
  await button(page, 'Day by day').tap();
  const days = screen(page, 'Main.GTDSummary');
  await expect
    .poll(() => days.locator('.number small').allTextContents())
    .toEqual(['at market', 'at market']);
  await days.locator('.scrip-line').first().tap();
  await days.getByText('Limit–').waitFor();
  await road.picture(page, 'till-date-day-market');
});

test('Who has bought all of it today below his limit reads what he has paid', async () => {
  const page = await logIn({ width: 320 });
  const { world } = road.broker;
  // A limit above the market lets the order execute at once, at the lower price of the market.
  const above = Math.ceil((world.quote(share()).last * 1.04) / share().tick) * share().tick;
  const order = await placeOrder(world, share(), { 12: '2', 14: String(above), 16: '11', 21: '5' });
  await expect.poll(state(order)).toBe('EXECUTED 2/2');
  const paid = shown(desk().trades[0]!.price);
  // Were both prices the same, the texts below could not show which of them the screen uses.
  expect(paid).not.toBe(shown(above));
  await openOrder(page);
  await row(page).getByText(`2 at ${paid}`, { exact: true }).waitFor();
  await row(page)
    .getByText(`Limit${shown(above)}`)
    .waitFor();
  await road.picture(page, 'till-date-paid');
  await button(page, 'Day by day').tap();
  await screen(page, 'Main.GTDSummary').getByText(`at ${paid}`, { exact: true }).waitFor();
  await road.picture(page, 'till-date-day-paid');
});

test('An order that executes while it is withdrawn is told as executed', async () => {
  const page = await logIn();
  const { world } = road.broker;
  const order = await placeOrder(world, share(), { 12: '10', 14: String(below()), 16: '11', 21: '5' });
  await openOrder(page);
  await button(page, 'Withdraw').tap();
  // The order of steps matters here: the question is already open when the order executes, so Yes
  // comes too late, and the client has to tell what really happened.
  world.trade(share(), below(), 10);
  await expect.poll(state(order)).toBe('EXECUTED 10/10');
  await button(page, 'Yes').tap();
  await row(page).locator('.chip', { hasText: 'Executed' }).waitFor();
  await page.getByText(/no longer open/).waitFor();
});

test('Ten pages of orders come without a gap or a double while new ones push them down, and a lost page is asked for again', async () => {
  const page = await logIn();
  const { world } = road.broker;
  // Small pages make a long list: 38 orders need ten pages of four, the last one half full.
  world.configuration['ORDTRDBOOK_MOBILE_DOWNLOAD_PAGESIZE'] = '4';
  const place = (quantity: number) =>
    placeOrder(world, share(), { 12: String(quantity), 14: String(below()), 16: '11', 21: '5' });
  // Placed one after the other, each with its own quantity, which serves below as the mark of an
  // order.
  for (let quantity = 1; quantity <= 38; quantity++) await place(quantity);
  road.broker.behave('GetGTDBookCalyrApp', { answer: 'error', times: 1 });
  await page.evaluate(() => window.openScreen('Main.GTDOrderBook'));
  await button(page, 'Try again').tap();
  const list = screen(page, 'Main.GTDOrderBook').locator('ion-content');
  const seen = new Set<string>();
  // Orders placed during the scrolling count from 100 up, so they cannot be mistaken for one of
  // the 38.
  let [next, before] = [100, 0];
  await expect
    .poll(
      async () => {
        // Collected over all tries, as no single moment shows the whole list.
        for (const text of await list.locator('.scrip .number small').allTextContents()) seen.add(text);
        // one for each page that has come: on a slow line none would ever reach the end of more
        if (seen.size > before) await place(next++);
        before = seen.size;
        await list.evaluate((content) => (content as HTMLIonContentElement).scrollByPoint(0, 300, 0));
        // Returns the quantities not seen yet, so a failure names the gaps. The space in "1 at"
        // keeps 1 from matching 10 or 100.
        return Array.from({ length: 38 }, (_, place) => place + 1).filter(
          (quantity) => ![...seen].some((text) => text.startsWith(`${quantity} at`)),
        );
      },
      { timeout: 90_000 },
    )
    .toEqual([]);
  // rows far from the screen are drawn anew only when they come near
  const onScreen = await list
    .locator('.scrip .number small')
    .evaluateAll((rows) =>
      rows
        .filter((row) => row.getBoundingClientRect().top > 0 && row.getBoundingClientRect().top < innerHeight)
        .map((row) => row.textContent),
    );
  expect(onScreen.length).toBeGreaterThan(3);
  // A row that was drawn twice would make the set smaller than the list; the check before makes
  // sure that there are several rows to compare.
  expect(new Set(onScreen).size).toBe(onScreen.length);
});
