/*
 * Takes one client through a whole trading day in a single long test: an order before the opening,
 * purchases, a stop loss, a conversion, closing everything, a sale of own shares and a withdrawal.
 * The test moves the broker's clock and market state itself, and uses `treat` to decide how coming
 * orders are filled. The helpers open screens directly through `window.openScreen`, and `place`
 * carries an order from the form to the broker's desk. The steps build on one another, so their
 * order matters: the closing step needs the positions of the earlier ones, and the evening
 * compares the screens with the books that the day has left.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { clients } from '../../practice/clients';
import { setMarketState } from '../../practice/services/market';
import { orders } from '../../practice/services/orders';
import type { Scrip } from '../../practice/types';
import type { OrderEntryValues } from '../../src/Trading/order/orderEntryText';
import { openRoad } from '../harness';
import { findScrip, orderText } from '../orders';

/** A client keeps his own shares, trades all day, and in the evening every screen tells what the broker's books hold. */

const today = new Date().toLocaleDateString('sv', { timeZone: 'Asia/Kolkata' });
/**
 * The `sv` locale writes a date as year-month-day, so the result is an ISO time with India's
 * offset, such as today's date followed by `T08:50:00+05:30`.
 */
const at = (time: string) => `${today}T${time}:00+05:30`;
const road = openRoad({ now: at('08:50') });

const desk = () => orders(road.broker.world);
const client = () => clients(road.broker.world).get('CDSL08')!;
/**
 * Desk, client and books are functions, so that they are looked up in the world of the road at the
 * moment of use.
 */
const books = () => desk().books(client().account);
const share = (symbol: string) => findScrip(road.broker.world, { segment: 1, symbol });

const open = (page: Page, state: string, parameter?: unknown) =>
  page.evaluate(([name, given]) => window.openScreen(name as string, given), [`Main.${state}`, parameter]);
/**
 * Several screens of one state may be in the page at once; those that lie behind are `inert`, and
 * leaving them out finds the one in front.
 */
const screen = (page: Page, state: string) =>
  page.locator(`[data-screen="Main.${state}"] .screen:not([inert])`);
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const enabled = (page: Page) => page.locator(':enabled');
/**
 * Paise become rupees with Indian grouping and two decimals: 5000025 gives "50,000.25", and
 * 250000000 gives "25,00,000.00".
 */
const rupees = (paise: number) =>
  (paise / 100).toLocaleString('en-IN', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** The broker's log follows each authorisation. */
afterEach(() => {
  // Log lines about authorisations are expected in this test. Any other line fails it.
  expect(road.takeErrors().filter((line) => !line.includes('EDIS Req'))).toEqual([]);
});

const submit = (page: Page) => page.locator('.order-submit .main').and(enabled(page)).last().tap();
const confirm = (page: Page) =>
  button(page, /^Confirm (buy|sell)$/)
    .and(enabled(page))
    .tap();

/** Until the exchange has the order; the form is filled by `enter`. */
async function place(
  page: Page,
  scrip: Scrip,
  more: Partial<OrderEntryValues>,
  enter: () => Promise<void> = async () => {},
) {
  // The count before the order is also the index at which the new one will stand, hence
  // `orders[before]` at the end. The object returned is the desk's own, so callers can poll its
  // `status` as it changes.
  const before = desk().orders.length;
  await open(page, 'OrderEntry', orderText(road.broker.world, scrip, more));
  await page.locator('.order-submit .main').and(enabled(page)).last().waitFor();
  // The quantity given in the text has to have reached the field before anything is entered or
  // submitted.
  if (more.Qty) await expect.poll(() => quantity(page).inputValue()).toBe(String(more.Qty));
  await enter();
  await submit(page);
  await confirm(page);
  await expect.poll(() => desk().orders.length).toBe(before + 1);
  await screen(page, 'OrderResult').waitFor();
  return desk().orders[before]!;
}

const quantity = (page: Page) => screen(page, 'OrderEntry').getByLabel('Quantity', { exact: true });

async function openPosition(page: Page, symbol: string) {
  await open(page, 'NetPosition');
  const row = screen(page, 'NetPosition').locator('.scrip').filter({ hasText: symbol });
  await row.locator('.scrip-line').tap();
}

test('A day of trading', async () => {
  const { broker } = road;
  const { world } = broker;
  books().clear();
  // 25 lakh rupees in paise, enough for the purchases of the day; the 40 shares are kept for the
  // sale through the depository.
  books().post('Payment from HDFC Bank', 25_00_000_00);
  books().hold(share('OMEGABNK'), 40, { place: 'CDSL', price: 1300 });

  // before nine he reads the news, and leaves an order for the opening
  setMarketState(world, 1, '2');
  const page = await road.logIn({ path: '/tests/pages/screens.html' }, client().account);
  await open(page, 'NewsEvents');
  await screen(page, 'NewsEvents').locator('.scrip').first().waitFor();
  const early = await place(page, share('KAVERISTL'), { Qty: '5' });
  await expect.poll(() => early.status).toBe('AMO SUBMITTED');

  // the market opens, and the order with it
  broker.setTime(at('09:15'));
  setMarketState(world, 1, '1');
  // The page has to have heard of the opening itself; changing the broker's state does not mean
  // that the client already shows it.
  await page.waitForFunction(() => window.marketStatus(1) === 'Open');
  // A trade of five at the order's own price fills the waiting order of five completely.
  world.trade(early.scrip, early.price, 5);
  await expect.poll(() => early.status).toBe('EXECUTED');

  // a share at once, a stop loss under it, and an option
  desk().treat({ fill: 'all' });
  const bought = await place(page, share('ABCIND'), { Qty: '20' });
  await expect.poll(() => bought.status).toBe('EXECUTED');
  const { last } = world.quote(share('ABCIND'));
  // No `treat` goes before this order, because it has to stay `PENDING`: the closing step later
  // warns about it.
  const stop = await place(page, share('ABCIND'), { BuySell: 'SELL', Qty: '20' }, async () => {
    await screen(page, 'OrderEntry').getByRole('button', { name: 'SL', exact: true }).tap();
    // Rounds down to a step of five paise and drops the grouping commas. With `last` at 50012,
    // `below(2000)` takes 48012, floors it to 48010 and gives "480.10". The price is five rupees
    // under the trigger, as both are measured from the same `last`.
    const below = (paise: number) => rupees(Math.floor((last - paise) / 5) * 5).replace(/,/g, '');
    await screen(page, 'OrderEntry').getByLabel('Trigger price', { exact: true }).fill(below(2000));
    await screen(page, 'OrderEntry').getByLabel('Price', { exact: true }).fill(below(2500));
  });
  await expect.poll(() => stop.status).toBe('PENDING');
  const option = findScrip(world, { segment: 2, instrument: 'OPTIDX', symbol: 'NIFTY' });
  desk().treat({ fill: 'all' });
  await place(page, option, { Qty: String(option.lot * 2) });
  // One contract may have a position for each product. `held` adds them up, so a conversion from
  // one product to the other leaves the sum as it is.
  const position = () => books().positions.all.filter(({ scrip }) => scrip === option);
  const held = () => position().reduce((sum, { netQuantity }) => sum + netQuantity, 0);
  await expect.poll(held).toBe(option.lot * 2);

  // half of the option is closed
  await openPosition(page, 'NIFTY');
  await button(page, 'Square off').tap();
  // The form is given one lot of the two that are held, so the same number must be left
  // afterwards.
  await quantity(page).fill(String(option.lot));
  desk().treat({ fill: 'all' });
  await submit(page);
  await confirm(page);
  await expect.poll(held).toBe(option.lot);

  // what is left goes over into the other product
  const [{ product: before } = { product: '' }] = position().filter(({ netQuantity }) => netQuantity !== 0);
  await openPosition(page, 'NIFTY');
  await button(page, 'Convert').tap();
  const conversion = page.getByRole('dialog', { name: 'Position conversion' });
  await conversion.getByRole('textbox').fill(String(option.lot));
  await conversion.getByRole('button', { name: 'Convert', exact: true }).tap();
  await page.getByText('Position Converted').waitFor();
  await button(page, 'OK').tap();
  // The position that was converted away may stay in the list with nothing in it, so only one with
  // a quantity counts.
  const [left] = position().filter(({ netQuantity }) => netQuantity !== 0);
  // The same quantity under another product proves that it was converted and not sold.
  expect([left?.netQuantity, left?.product === before]).toEqual([option.lot, false]);

  // and is closed with everything else
  void page.evaluate(() => window.closeAll('ALL'));
  // The call above is not awaited, because the test still has to answer the questions that it puts
  // to the client.
  await page.getByRole('alertdialog', { name: 'Are you sure you want to close all' }).waitFor();
  await road.picture(page, 'day-close-all');
  // Several orders leave together: by now there are positions in two shares as well as in the
  // option. The second argument lets the treatment hold for five orders.
  desk().treat({ fill: 'all' }, 5);
  await button(page, 'YES').tap();
  await expect.poll(held).toBe(0);
  await page.getByText('A stop loss for 20 of ABCIND stays: cancel it').last().waitFor();
  await road.picture(page, 'day-stop-stays');
  await button(page, 'OK').tap();

  // own shares: the depository has to let them go first
  await open(page, 'OrderEntry', orderText(world, share('OMEGABNK'), { BuySell: 'SELL', Qty: '10' }));
  await expect.poll(() => quantity(page).inputValue()).toBe('10');
  await submit(page);
  const authenticate = button(page, /^Authenticate/);
  await authenticate.waitFor();
  // Waiting and tapping start together, so the window of the depository cannot open unnoticed.
  const [depository] = await Promise.all([page.context().waitForEvent('page'), authenticate.tap()]);
  // Set before the confirmation, since that is what sends the order.
  desk().treat({ fill: 'all' });
  await button(depository, 'Authorise').click();
  await confirm(page);
  await expect.poll(() => desk().orders.at(-1)).toMatchObject({ quantity: 10, status: 'EXECUTED' });

  // money goes out
  await open(page, 'FundsView');
  await button(page, 'Transfer funds').tap();
  const form = page.locator('.screen:not([inert]) .slide:not([inert])');
  await page.getByRole('tab', { name: 'Fund withdrawal' }).tap();
  await button(page, 'Withdraw funds').tap();
  await form.getByRole('button', { name: /^Withdraw from:/ }).tap();
  await page.getByRole('option', { name: 'Trading', exact: true }).tap();
  await form.getByRole('button', { name: /^Bank account: ./ }).waitFor();
  // The amount is typed with a grouping comma and two decimals, and must be read back unchanged in
  // the message.
  await form.getByLabel('Amount in rupees').fill('50,000.25');
  await button(page, 'Withdraw money').tap();
  await button(page, 'Yes').tap();
  await page.getByText('Your withdrawal of Rs. 50,000.25 is on its way').waitFor();

  // in the evening every screen tells what the books hold
  setMarketState(world, 1, '5');
  await open(page, 'TradeBook');
  const trades = screen(page, 'TradeBook').locator('.scrip');
  // The trade book has one row for each order, while one order may be filled in several trades.
  // The set therefore counts orders, not trades.
  const traded = new Set(books().trades.map(({ order }) => order));
  await expect.poll(() => trades.count()).toBe(traded.size);
  await open(page, 'FundsView');
  await screen(page, 'FundsView')
    .locator('.summary')
    .getByText(`₹${rupees(books().available)}`)
    .waitFor();
  // Half past eight of the next morning. Adding 24 hours is exact here because India's offset does
  // not change over the year.
  const next = new Date(Date.parse(at('08:30')) + 24 * 60 * 60 * 1000);
  broker.setTime(next.toISOString());
  // On the new day the broker's books have no positions left. The ledger is opened after that, so
  // that it is compared with the balance of the settled day.
  await expect.poll(() => books().positions.all.length).toBe(0);
  await open(page, 'Ledger');
  await screen(page, 'Ledger')
    .locator('.summary')
    .getByText(`₹${rupees(books().balance)}`)
    .waitFor();
});
