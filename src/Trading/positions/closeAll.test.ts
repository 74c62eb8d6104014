import { expect, onTestFinished, test } from 'vitest';
import type { Fields, Scrip } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { turnClock } from '../../../tests/turnedClock';
import { whatLeaves } from '../../Controllers/positions/squareOffAll';
import { stopsStay } from './closing';
import {
  askToClose,
  beside,
  books,
  closeAll,
  desk,
  heldOf,
  hold,
  pause,
  refuseInPart,
  scope,
  scrips,
  sell,
  trade,
} from './fixture';

turnClock();

/** Another order of his trades a bit every 0.4 s. */
async function sellBitByBit(scrip: Scrip, quantity: number, more: Fields = {}): Promise<() => void> {
  const { world } = desk.broker;
  const price = String(world.quote(scrip).last + 20 * scrip.tick);
  await placeOrder(world, scrip, { 11: '2', 12: String(quantity), 14: price, 368: 'M', ...more });
  const trades = setInterval(() => world.trade(scrip, Number(price), scrip.lot), 400);
  const end = () => clearInterval(trades);
  onTestFinished(end);
  return end;
}

test('Who closes all reads of a part that no order closes what keeps it open', async () => {
  const [future] = scrips();
  hold(true);
  books().positions.of(future!, 'M').book('B', 2850, desk.broker.world.quote(future!).last);
  desk.hearNews();
  desk.books.lagMs = 1000;
  beside.meanwhile = () => {};
  const end = await sellBitByBit(future!, 2625);
  await pause(4000);
  await closeAll('ALL');
  end();
  const read = desk.desk.alerts.join();
  expect(read).toMatch(/NIFTY [^:]*: Your own order is selling NIFTY .* Cancel it to close the rest\./);
  expect(read).not.toContain('An order that closes it is pending');
});

test('Only what his own order trades, and what belongs to it, waits for the positions', async () => {
  const { world } = desk.broker;
  const [future, share] = scrips();
  hold(true);
  const option = desk.scrip({ segment: 2, instrument: 'OPTIDX', symbol: 'NIFTY' });
  const { positions } = books();
  positions.of(option, 'M').book('S', 75, world.quote(option).last);
  positions.of(future!, 'M').book('B', 2850, world.quote(future!).last);
  await sell({ 72: '4', 14: '0', 15: '100' });
  desk.hearNews();
  desk.books.lagMs = 1000;
  await sellBitByBit(future!, 750);
  await pause(900);
  const closing = await askToClose('ALL');
  const begin = performance.now();
  const left = new Map<string | undefined, number>();
  const watch = setInterval(() => {
    for (const { 7: token } of desk.sent) if (!left.has(token)) left.set(token, performance.now() - begin);
  }, 5);
  onTestFinished(() => clearInterval(watch));
  desk.books.treat({ fill: 'all', bookedLateMs: 0 }, 10);
  await closing.send(scope());
  closing.drop();
  await pause(10);
  const at = (scrip?: Scrip) => left.get(String(scrip!.token));
  expect(at(share)).toBeLessThan(400);
  expect(at(future)).toBeGreaterThan(3000);
  expect(Math.abs(at(future)! - at(option)!)).toBeLessThan(100);
  expect(closing.stops.map(stopsStay).join()).toMatch(/NIFTY .* on NSE stays.*ABCIND stays/);
});

test.each([
  ['', true],
  [', also before their first prices', false],
])('Who closes all that lose reads where each of them lies%s', async (_when, isPriced) => {
  hold(false);
  if (!isPriced) desk.broker.behave('ProcessCommRequest', { message: '347', answer: 'none', times: 1 });
  const closing = await askToClose('LOSS', isPriced);
  closing.drop();
  expect(whatLeaves(closing)).toMatch(/^NIFTY .* on NSE, ABCIND on NSE, ABCIND on BSE$/);
});

test('Who closes all closes no more than his orders leave, also while nobody tells his trades', async () => {
  const { broker } = desk;
  hold(true);
  const [, share] = scrips();
  await refuseInPart(share!);
  broker.behave('GetOrderBookCalyrApp', { delay: 100 });
  const target = String(broker.world.quote(share!).last + 20 * share!.tick);
  beside.meanwhile = () => placeOrder(broker.world, share!, { 11: '2', 12: '10', 14: target, 368: 'M' });
  await closeAll('ALL');
  await trade();
  await expect.poll(() => heldOf('ABCIND', 'M'), { interval: 5 }).toBe(0);
});

test('Who closes many reads first why they stay and what he can do, and their names below that', async () => {
  const { world } = desk.broker;
  hold(true);
  const shares = world.scrips.filter(({ segment }) => segment === 1).slice(1, 4);
  for (const share of shares) books().positions.of(share, 'M').book('B', 10, world.quote(share).last);
  beside.meanwhile = () => desk.broker.behave('GetNetPositionCalyrApp', { answer: 'error' });
  await closeAll('ALL');
  const [number, way, names, ...more] = desk.desk.alerts.at(-1)!.split('<br>');
  expect(number).toBe('6 orders: Your position could not be read. The order was not sent.');
  expect(way).toMatch(/^To get out all the same/);
  expect(names?.split(', ')).toHaveLength(6);
  expect(more).toEqual([]);
});
