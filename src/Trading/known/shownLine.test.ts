import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { seededRandom } from '../../../practice/random';
import { Change, ShownLine } from './shownLine';

beforeAll(() => void vi.useFakeTimers({ toFake: ['performance'] }));
afterAll(() => void vi.useRealTimers());

const [TRADED_MS, STEP_MS, LAG_MS] = [10_000, 50, 3500];

interface Trade {
  by: number;
  shownAt: number;
  toldAt: number;
}

/** Positions and messages are late by a random time each, in the order of the trades. */
function tradesOf(random: () => number): Trade[] {
  let [at, shownAt, toldAt] = [0, 0, 0];
  return Array.from({ length: 4 }, () => {
    at += (random() * TRADED_MS) / 4;
    shownAt = Math.max(shownAt, at + random() * 3000);
    toldAt = Math.max(toldAt, at + random() * 2000);
    return { by: [-20, -10, 10, 20][Math.floor(random() * 4)]!, shownAt, toldAt };
  });
}

const sumOf = (trades: readonly Trade[]) => trades.reduce((sum, { by }) => sum + by, 0);

/** What is believed though it lacks a trade that was told, and how long something is waited for that has long been there. */
function live(seed: number): { wrong: string[]; waitedMs: number } {
  const trades = tradesOf(seededRandom(seed));
  const line = new ShownLine(100);
  const changes: Change[] = [];
  const wrong: string[] = [];
  const allAt = Math.max(...trades.flatMap(({ shownAt, toldAt }) => [shownAt, toldAt]));
  let waitedMs = 0;
  for (let now = 0; now < allAt + 2 * LAG_MS; now += STEP_MS) {
    vi.advanceTimersByTime(STEP_MS);
    const told = trades.filter(({ toldAt }) => toldAt <= now);
    for (const { by } of told.slice(changes.length)) {
      const change = new Change('', '', by, LAG_MS);
      line.expect(change, true);
      changes.push(change);
    }
    if (now % 500 !== 0) continue;
    const shown = trades.filter(({ shownAt }) => shownAt <= now);
    line.take(100 + sumOf(shown), performance.now());
    const isBelieved = changes.every((change) => change.shownAt !== undefined);
    if (!isBelieved) waitedMs = now - allAt;
    else if (shown.length <= told.length && sumOf(shown) !== sumOf(told)) wrong.push(`${now} ms`);
  }
  return { wrong, waitedMs };
}

test('However late positions and messages are, no trade is left out, and none is waited for that is shown', () => {
  const days = Array.from({ length: 400 }, (_, seed) => ({ seed, ...live(seed) }));
  expect(days.filter(({ wrong, waitedMs }) => wrong.length > 0 || waitedMs > LAG_MS + 500)).toEqual([]);
});

test('What one kind of positions has only by the clock, and the other surely lacks, is not believed again', () => {
  const [first, other] = [new ShownLine(60), new ShownLine(60)];
  const sale = new Change('', '', -20, LAG_MS);
  // it was read only after the sale
  first.expect(sale, false);
  other.expect(sale, true);
  vi.advanceTimersByTime(LAG_MS);
  for (const line of [first, other, first]) line.take(60, performance.now());
  expect(sale.shownAt).toBeUndefined();
});

test.each([
  ['lack the last one', 60, [-20, -40], 40, true],
  ['may have all of them, if they had only the first', 40, [-40, 20, -40], 20, false],
])(
  'Nobody can say what positions had of all trades but the last when they were opened; now they %s',
  (_, opened, quantities, shown, isMissing) => {
    const line = new ShownLine(opened);
    const changes = quantities.map((by) => new Change('', '', by, LAG_MS));
    for (const change of changes) line.expect(change, change === changes.at(-1));
    vi.advanceTimersByTime(LAG_MS);
    line.take(shown, performance.now());
    expect(changes.map((each) => each.isMissing)).toEqual(
      quantities.map((_by, at) => isMissing && at === quantities.length - 1),
    );
  },
);

test.each([
  ['had come before its order left: then it is missing', 1000, true],
  ['was on its way when its order left: then it may be the sale', -1000, false],
])('Before a sale is told positions change by as much, in an answer that %s', (_, laterMs, isMissing) => {
  const line = new ShownLine(60);
  const askedAt = performance.now();
  vi.advanceTimersByTime(2000);
  line.take(30, askedAt);
  const leftAt = performance.now() + laterMs;
  vi.advanceTimersByTime(2000);
  const sale = new Change('', '', -30, LAG_MS, leftAt, undefined, leftAt);
  line.expect(sale, true);
  line.take(30, performance.now());
  expect(sale.isMissing).toBe(isMissing);
});

test('Positions that had changed before a sale was told, and change by as much once more, do not lack a purchase before it', () => {
  const line = new ShownLine(60);
  // nobody tells of a sale of 40 before the purchase
  line.take(40, performance.now());
  const [purchase, sale] = [new Change('', '', 20, LAG_MS), new Change('', '', -20, LAG_MS)];
  line.expect(purchase, true);
  line.take(40, performance.now());
  line.expect(sale, true);
  vi.advanceTimersByTime(LAG_MS);
  line.take(20, performance.now());
  expect([purchase.isMissing, sale.isMissing]).toEqual([false, false]);
});
