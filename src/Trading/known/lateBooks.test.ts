import { expect, test } from 'vitest';
import type { Treatment } from '../../../practice/orders/order';
import type { Fields } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { turnClock } from '../../../tests/turnedClock';
import { Constants } from '../../Common/constants';
import { beside, books, desk, heldOf, openModel, pause, ROADS, trade } from '../positions/fixture';
import { heldWithout } from './lostLegs';
import { lookForRefusal } from './missedNews';
import { ordersNow } from './ordersNow';
import { DAILY, readPositions } from './readPositions';

// nobody knows how late a broker's positions are on a morning when all trade
turnClock();

const SHARE = { segment: 1, symbol: 'ABCIND' };
const [BUY, SELL] = ['1', '2'];
const STOP_LOSS = Constants.C_V_BRACKET_SL_LEG_INDICATOR;

const place = (side: string, quantity: number, more: Fields = {}) =>
  placeOrder(desk.broker.world, desk.scrip(SHARE), { 11: side, 12: String(quantity), 368: 'M', ...more });

async function order(side: string, quantity: number, treatment: Treatment = {}): Promise<void> {
  desk.books.treat({ fill: 'all', ...treatment });
  const sent = await place(side, quantity);
  await expect.poll(() => sent.status, { interval: 2 }).toBe('EXECUTED');
}

interface Situation {
  /** Before he is asked, and while he is. */
  earlier?: () => unknown;
  meanwhile?: () => unknown;
}

const sell = () => order(SELL, 20);

const SITUATIONS: Record<string, Situation> = {
  'a sale': { meanwhile: sell },
  'two sales': {
    async meanwhile() {
      await sell();
      await pause(600);
      await order(SELL, 10);
    },
  },
  'a sale that only the order book tells': { meanwhile: () => order(SELL, 20, { told: 'never' }) },
  'a purchase and a sale of as many': {
    async earlier() {
      await order(BUY, 20);
      await pause(700);
      await sell();
      // the positions show the first alone
      await pause(desk.books.lagMs - 600);
    },
  },
  'a sale, half a minute after one that nobody told': {
    async earlier() {
      await order(SELL, 20, { told: 'never' });
      await pause(30_000);
    },
    meanwhile: sell,
  },
  'a sale, and the word of one before that comes late': {
    async earlier() {
      await order(SELL, 20, { toldLateMs: 20_000 });
      await pause(18_000);
    },
    meanwhile: sell,
  },
};

const cases = ['form', 'bulk', 'all'].flatMap((road) =>
  Object.keys(SITUATIONS).flatMap((situation) =>
    [300, 1000, 3000, 5000, 8000].map((lagMs) => [road, situation, lagMs] as const),
  ),
);

/** He has looked at his positions before. */
async function hold(quantity: number, lagMs: number): Promise<void> {
  const scrip = desk.scrip(SHARE);
  const { positions } = books();
  positions.all.length = 0;
  positions.of(scrip, 'M').book('B', quantity, desk.broker.world.quote(scrip).last);
  desk.hearNews();
  desk.books.lagMs = lagMs;
  beside.single = scrip;
  await openModel();
  await pause(4000);
}

test.each(cases)(
  'Who closes by "%s" sells what is his, also after %s and with positions %i ms late',
  async (road, situation, lagMs) => {
    const { earlier, meanwhile = () => {} } = SITUATIONS[situation]!;
    await hold(60, lagMs);
    beside.meanwhile = meanwhile;
    await earlier?.();
    await ROADS[road]!();
    await expect.poll(() => desk.sent.length, { interval: 2 }).toBe(1);
    await trade();
    await pause(lagMs + 100);
    const open = heldOf('ABCIND', 'M');
    expect(open).toBeGreaterThanOrEqual(0);
    if (lagMs < 5000) expect(open).toBe(0);
  },
);

test('Nobody waits for a trade that the positions have shown before its message came', async () => {
  await hold(60, 0);
  let yesAt = 0;
  beside.meanwhile = async () => {
    await order(SELL, 10);
    await order(SELL, 10, { toldLateMs: 200 });
    await readPositions(DAILY);
    await pause(300);
    yesAt = performance.now();
  };
  await ROADS.form!();
  expect(performance.now() - yesAt).toBeLessThan(1000);
  expect(desk.sent).toMatchObject([{ 12: '40' }]);
});

test.each([1000, 3000])(
  'A trade whose word is taken for that of another is not closed again, with positions %i ms late',
  async (lagMs) => {
    const { world } = desk.broker;
    const scrip = desk.scrip(SHARE);
    const price = world.quote(scrip).last + 20;
    await hold(60, lagMs);
    beside.meanwhile = async () => {
      desk.books.treat({ told: 'never' });
      const sent = await place(SELL, 30, { 14: String(price) });
      world.trade(scrip, price, 10);
      lookForRefusal();
      await pause(3000);
      // at the last look the order book is silent
      desk.broker.behave('GetOrderBookCalyrApp', { answer: 'none' });
      sent.treatment = {};
      world.trade(scrip, price, 10);
      sent.status = 'CANCELLED';
    };
    await ROADS.form!();
    await expect.poll(() => desk.sent.length, { interval: 2 }).toBe(1);
    await trade();
    await pause(lagMs + 100);
    expect(heldOf('ABCIND', 'M')).toBe(0);
  },
);

test('Nobody says that a position stands without its stop loss while only the order book knows that it was closed', async () => {
  await hold(60, 1000);
  desk.books.treat({ told: 'never' });
  await place(SELL, 60, { 72: '4', 14: '0', 15: '100' });
  const [stop] = (await ordersNow())!;
  const leg = Object.assign(stop!, { isBracketOrder: true, LegIndicator: STOP_LOSS });
  await order(SELL, 60, { told: 'never' });
  await ordersNow();
  expect(await heldWithout([leg])).toBeUndefined();
  await pause(1100);
  expect(await heldWithout([leg])).toMatchObject([{ Net_Qty: 0 }, { Net_Qty: 0 }]);
});
