import { expect, onTestFinished, test } from 'vitest';
import type { Fields, Scrip } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { turnClock } from '../../../tests/turnedClock';
import { fn_UpdateProductType } from '../../Common/login/loginTerms';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { tellProductsApart } from '../known/productNames';
import { untilQuoted } from '../order/fixture';
import {
  beside,
  books,
  desk,
  heldOf,
  hold,
  openModel,
  pause,
  ROADS,
  scope,
  squareOff,
  trade,
} from './fixture';

// the last look before a closing takes seconds while his orders trade
turnClock();

const NSE = { segment: 1, symbol: 'ABCIND' };
const BSE = { segment: 3, symbol: 'ABCIND' };
const FUTURE = { segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' };

interface Other {
  /** What it sells, in which product. */
  sells: readonly [Partial<Scrip>, Fields];
  /** What is closed, unless it is the share that was bought intraday. */
  held?: readonly [Partial<Scrip>, string];
  names?: string;
  isApart?: true;
}

const OTHERS: Record<string, Other> = {
  'of the same product': { sells: [NSE, { 368: 'M' }] },
  'of another product': { sells: [NSE, { 368: 'D' }], isApart: true },
  'on another exchange': { sells: [BSE, { 368: 'M' }] },
  'of another product of the same name': {
    sells: [NSE, { 368: 'D' }],
    names: 'DELIVERY:MARGIN',
    isApart: true,
  },
  'of the product whose name this one has elsewhere': {
    held: [FUTURE, 'D'],
    sells: [FUTURE, { 368: 'M' }],
    names: 'CARRYFORWARD:MARGIN',
    isApart: true,
  },
};

/** Another order of his sells a bit every 0.4 s, until he has closed. Gives what ends it. */
async function sellBitByBit(scrip: Scrip, quantity: number, more: Fields): Promise<() => void> {
  const { world } = desk.broker;
  const price = world.quote(scrip).last + 20 * scrip.tick;
  const terms = { 11: '2', 12: String(30 * quantity), 14: String(price) };
  const order = await placeOrder(world, scrip, { ...terms, ...more });
  const trades = setInterval(() => {
    if (desk.sent.length === 0) world.trade(scrip, price, quantity);
  }, 400);
  onTestFinished(() => clearInterval(trades));
  return () => {
    clearInterval(trades);
    order.status = 'CANCELLED';
  };
}

const WAYS = ['form', 'bulk', 'all'];
const NEWS = ['told', 'not told'];

const cases = WAYS.flatMap((road) =>
  Object.entries(OTHERS)
    // a future lies on one exchange
    .filter(([, { held }]) => !held || road !== 'bulk')
    .flatMap(([other, { names }]) =>
      NEWS.flatMap((news) =>
        (names ? [300] : [300, 1000, 3000]).map((lagMs) => [road, other, news, lagMs, 0] as const),
      ),
    ),
);

const slow = WAYS.flatMap((road) =>
  NEWS.flatMap((news) => [1500, 4000].map((ms) => [road, 'of the same product', news, 1000, ms] as const)),
);

test.each([...cases, ...slow])(
  'Who closes by "%s" while an order %s trades bit by bit knows what stays open: %s, positions %i ms late, answers %i',
  async (road, other, news, lagMs, delay) => {
    const { sells, held = [NSE, 'M'], names, isApart } = OTHERS[other]!;
    if (names) fn_UpdateProductType(names);
    tellProductsApart();
    const { world } = desk.broker;
    const scrip = desk.scrip(held[0]);
    const bit = scrip.symbol === 'NIFTY' ? 75 : 10;
    const { positions } = books();
    positions.all.length = 0;
    positions.of(scrip, held[1]).book('B', 60 * bit, world.quote(scrip).last);
    if (road === 'bulk') positions.of(desk.scrip(BSE), 'M').book('B', 60, world.quote(scrip).last);
    books().hold(scrip, 500);
    if (news === 'told') desk.hearNews();
    desk.books.lagMs = lagMs;
    beside.single = scrip;
    beside.meanwhile = () => delay && desk.broker.behave('*', { delay });
    let note = '';
    ScenaGlobal.State.go = async (_screen, parameters) => {
      note = String((parameters as { note?: string }).note);
      return true;
    };
    const end = await sellBitByBit(desk.scrip(sells[0]), bit, sells[1]);
    await pause(900);
    const read = [await ROADS[road]!(), ...desk.desk.alerts, note].join(' ');
    end();
    await expect.poll(() => desk.books.orders.length, { interval: 2 }).toBe(desk.sent.length + 1);
    await trade();
    await pause(lagMs + 300);
    const open = heldOf(scrip.symbol, held[1]);
    expect(desk.sent.length).toBeGreaterThan(0);
    expect(open).toBeGreaterThanOrEqual(0);
    if (isApart) expect(open).toBe(0);
    if (open > 0) expect(read).toMatch(/More may be open|Your own order is selling/);
    expect(read).not.toMatch(/were left to close/);
  },
);

test.each(WAYS.flatMap((road) => NEWS.map((news) => [road, news] as const)))(
  'Who closes by "%s" gets out though an earlier order that closes the same still trades: %s',
  async (road, news) => {
    const { world } = desk.broker;
    const scrip = desk.scrip(NSE);
    const { positions } = books();
    positions.all.length = 0;
    positions.of(scrip, 'M').book('B', 900, world.quote(scrip).last);
    if (news === 'told') desk.hearNews();
    desk.books.lagMs = 1000;
    beside.single = scrip;
    beside.meanwhile = () => {};
    const form = desk.blank();
    form.PopulateOE(await squareOff(scrip));
    await untilQuoted(form);
    const price = world.quote(scrip).last + 20 * scrip.tick;
    Object.assign(form, { SelPrice: String(price / scrip.locator), SelQty: '400' });
    await form.SubmitOrder();
    form.ConfirmOrder();
    await form.ending;
    const trades = setInterval(() => desk.sent.length > 1 || world.trade(scrip, price, 10), 400);
    onTestFinished(() => clearInterval(trades));
    await pause(5000);
    await ROADS[road]!();
    expect([desk.sent.length, desk.desk.alerts.join()]).toEqual([2, expect.not.stringContaining('already')]);
  },
);

test.each(WAYS)('While books are quick, who closes by "%s" waits for two answers at most', async (road) => {
  hold(true);
  desk.hearNews();
  beside.single = desk.scrip(FUTURE);
  let yesAt = 0;
  beside.meanwhile = () => {
    desk.broker.behave('*', { delay: 200 });
    yesAt = performance.now();
  };
  const closing = ROADS[road]!();
  await expect.poll(() => desk.sent.length, { interval: 1 }).toBeGreaterThan(0);
  expect(performance.now() - yesAt).toBeLessThan(500);
  await closing;
  await trade();
});

test.each(WAYS)('Who closes by "%s" without an answer hears in time that nothing was sent', async (road) => {
  const { world } = desk.broker;
  const scrip = desk.scrip(NSE);
  const { positions } = books();
  positions.all.length = 0;
  positions.of(scrip, 'M').book('B', 60, world.quote(scrip).last);
  beside.single = scrip;
  let askedAt = 0;
  beside.meanwhile = () => {
    askedAt = performance.now();
    desk.broker.behave('GetNetPositionCalyrApp', { answer: 'none' });
  };
  await ROADS[road]!();
  expect(performance.now() - askedAt).toBeLessThan(12_000);
  expect(desk.desk.alerts.at(-1)).toContain('Your position could not be read. The order was not sent.');
  expect(desk.sent).toEqual([]);
});

test.each(WAYS)(
  'Who closes by "%s" gets out though each answer about his positions takes 12 s',
  async (road) => {
    const scrip = desk.scrip(NSE);
    hold(true);
    beside.single = scrip;
    beside.meanwhile = () => desk.broker.behave('GetNetPositionCalyrApp', { delay: 12_000 });
    await ROADS[road]!();
    expect(desk.sent).toEqual([]);
    const way = 'To get out all the same, close it from its quote, in the same product.';
    for (const once of ['Your position could not be read.', way])
      expect(desk.desk.alerts.join().split(once)).toHaveLength(2);
    await pause(5000);
    await ROADS[road]!();
    expect(desk.sent.length).toBeGreaterThan(0);
  },
);

test('Who converts what another order of his sells bit by bit reads what keeps it from that', async () => {
  const { world } = desk.broker;
  const scrip = desk.scrip(NSE);
  const { positions } = books();
  positions.all.length = 0;
  positions.of(scrip, 'M').book('B', 600, world.quote(scrip).last);
  desk.hearNews();
  desk.books.lagMs = 3000;
  const end = await sellBitByBit(scrip, 10, { 368: 'M' });
  await pause(900);
  const model = await openModel();
  const form = await model.Convert(model.NpsList[0]!);
  form!.OnChangeQty('Net Quantity');
  await form!.OnSubmit(scope());
  end();
  expect(desk.desk.alerts.join()).toMatch(/^Your own order is trading this position now\./);
});
