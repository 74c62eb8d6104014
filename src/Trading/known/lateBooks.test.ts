import { expect, test } from 'vitest';
import type { Treatment } from '../../../practice/orders/order';
import type { Fields } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { turnClock } from '../../../tests/turnedClock';
import { beside, books, desk, heldOf, openModel, pause, ROADS, trade } from '../positions/fixture';

// nobody knows how late a broker's positions are on a morning when all trade
turnClock();

const SHARE = { segment: 1, symbol: 'ABCIND' };
const [BUY, SELL] = ['1', '2'];

async function order(side: string, quantity: number, treatment: Treatment = {}, more: Fields = {}) {
  desk.books.treat({ fill: 'all', ...treatment });
  const terms = { 11: side, 12: String(quantity), 368: 'M', ...more };
  const sent = await placeOrder(desk.broker.world, desk.scrip(SHARE), terms);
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

test.each(cases)(
  'Who closes by "%s" sells what is his, also after %s and with positions %i ms late',
  async (road, situation, lagMs) => {
    const { earlier, meanwhile = () => {} } = SITUATIONS[situation]!;
    const { world } = desk.broker;
    const { positions } = books();
    positions.all.length = 0;
    positions.of(desk.scrip(SHARE), 'M').book('B', 60, world.quote(desk.scrip(SHARE)).last);
    desk.hearNews();
    desk.books.lagMs = lagMs;
    beside.single = desk.scrip(SHARE);
    beside.meanwhile = meanwhile;
    // he has looked at his positions before
    await openModel();
    await pause(4000);
    await earlier?.();
    await ROADS[road]!();
    await expect.poll(() => desk.sent.length, { interval: 2, timeout: 500 }).toBe(1);
    await trade();
    await pause(lagMs + 100);
    const open = heldOf('ABCIND', 'M');
    expect(open).toBeGreaterThanOrEqual(0);
    if (lagMs < 5000) expect(open).toBe(0);
  },
);
