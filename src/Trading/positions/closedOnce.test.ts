import { expect, onTestFinished, test } from 'vitest';
import { setMarketState } from '../../../practice/services/market';
import { placeOrder } from '../../../tests/orders';
import { turnClock } from '../../../tests/turnedClock';
import { Global } from '../../Common/Global';
import { SendLogOut } from '../../Common/login/sessionEnd';
import {
  beside,
  books,
  client,
  desk,
  HELD,
  heldOf,
  hold,
  openModel,
  pause,
  ROADS,
  scope,
  scrips,
  sell,
  setMarkets,
  trade,
} from './fixture';

turnClock();

let isGaining = true;

/** Gives what else must be true when all has traded. */
type Situation = (road: () => Promise<string>, isAll: boolean) => Promise<unknown>;

const SITUATIONS: Record<string, Situation> = {
  async 'a closed market'(road, isAll) {
    await setMarkets('2');
    await road();
    const states = () => [...new Set(desk.books.orders.map(({ status }) => status))];
    await expect.poll(states, { interval: 5 }).toEqual(['AMO SUBMITTED']);
    // until the books have it, it is being closed
    if (isAll)
      await expect
        .poll(road, { interval: 200 })
        .toMatch(/An order that closes it is pending: .*NIFTY.*ABCIND/);
    await setMarkets('1');
  },
  async 'a stop loss that waits'(road, isAll) {
    await sell({ 72: '4', 14: '0', 15: '100' });
    const read = await road();
    expect(read).toMatch(/A stop loss for \d+ of [A-Z]+.* stays: cancel it when this order has traded\./);
    if (isAll) expect(read).toMatch(/NIFTY .* on NSE stays.*ABCIND stays/);
  },
  async 'an order that will trade by itself'(road, isAll) {
    const waiting = await sell();
    const read = await road();
    if (isAll) return;
    // nothing keeps him from closing a single position: he reads what he has to cancel
    expect(read).toMatch(/An order for \d+ of [A-Z]+.* may trade beside this one: cancel it/);
    for (const order of waiting) order.status = 'CANCELLED';
  },
  async 'shares sold on one exchange and bought back on another'(road) {
    const [, here, there] = scrips();
    const { last } = desk.broker.world.quote(here!);
    const { positions } = books();
    positions.of(here!, 'M').book('S', 120, last);
    positions.of(there!, 'M').book('B', 60, last);
    positions.of(here!, 'D').book('S', 20, last);
    positions.of(there!, 'D').book('B', 20, last);
    beside.single = there!;
    await road();
    expect(
      new Set(desk.books.orders.map(({ scrip, product }) => `${scrip.symbol} ${product}`)),
    ).not.toContain('ABCIND D');
  },
  'a second tap': (road) => Promise.all([road(), road()]),
  async 'another device that sells a part before the "Yes"'(road) {
    beside.meanwhile = () => {
      const [future, share] = scrips();
      books().positions.of(future!, 'M').book('S', 75, desk.broker.world.quote(future!).last);
      books().positions.of(share!, 'M').book('S', 20, desk.broker.world.quote(share!).last);
    };
    await road();
  },
  async 'a conversion on its way'(road) {
    const model = await openModel();
    desk.books.treat({ lateMs: 400 }, HELD.length);
    for (const position of model.NpsList) void (await model.Convert(position))?.OnSubmit(scope());
    await road();
    const converted = () => heldOf('NIFTY', 'D') + heldOf('ABCIND', 'D');
    await expect.poll(converted, { interval: 5 }).toBe(250);
    // no socket tells of them here
    for (const { token: Token } of scrips())
      Global.pubsub.publish('OLRES', { MsgCode: '252', MsgData: '', Token } as never);
    await pause(20);
  },
  async 'positions that lag behind its trades'(road) {
    desk.hearNews();
    desk.books.treat({ fill: 'all', bookedLateMs: 700 }, HELD.length);
    for (let tries = 0; tries < 3; tries++) {
      await road();
      await pause(200);
    }
  },
  'a broker who closes it in the same seconds': (road) => {
    desk.hearNews();
    return closeMeanwhile(road);
  },
  'the same while nothing tells of it': closeMeanwhile,
  'another client while the positions are read': (road) =>
    passOn(road, async () => {
      desk.broker.behave('GetNetPositionCalyrApp', { delay: 300 });
      void road();
      await desk.broker.receives('GetNetPositionCalyrApp');
      await changeClient();
    }),
  'another client before the "Yes"': (road) =>
    passOn(
      road,
      () =>
        new Promise((changed) => {
          beside.meanwhile = () => changeClient().then(changed);
          void road();
        }),
    ),
  'another client while the orders leave': (road) =>
    passOn(road, async () => {
      desk.broker.behave('ProcessCommRequest', { delay: 200 });
      void road();
      await expect.poll(() => desk.sent.length, { interval: 2 }).toBeGreaterThan(0);
      await changeClient();
    }),
};

async function closeMeanwhile(road: () => Promise<string>): Promise<void> {
  beside.meanwhile = async () => {
    desk.books.treat({ fill: 'all', bookedLateMs: 700 }, HELD.length);
    for (const [at, [, quantity]] of HELD.entries())
      await placeOrder(desk.broker.world, scrips()[at]!, { 11: '2', 12: String(quantity), 368: 'M' });
  };
  await road();
}

/** The device goes on to somebody who holds the same. */
async function changeClient(): Promise<void> {
  const { accounts } = desk.broker.world;
  await SendLogOut('menu');
  await expect.poll(() => Global.IsGuestUser, { interval: 2 }).toBe(true);
  await desk.logIn(accounts[1]!);
  hold(isGaining);
}

/** The next client closes his own, and of the first one's either all has been closed or nothing. */
async function passOn(road: () => Promise<string>, change: () => Promise<unknown>): Promise<() => void> {
  const first = client();
  await change();
  desk.broker.behaveWell();
  beside.meanwhile = () => {};
  await pause(300);
  const sentFor = () => desk.books.orders.filter(({ account }) => account === client());
  expect(sentFor()).toEqual([]);
  await road();
  return () => {
    for (const symbol of ['NIFTY', 'ABCIND'])
      expect([0, symbol === 'NIFTY' ? 150 : 100]).toContain(heldOf(symbol, 'M', first));
  };
}

const cases = Object.keys(ROADS).flatMap((road) =>
  Object.keys(SITUATIONS).map((situation) => [road, situation] as const),
);

test.each(cases)('What the road "%s" closes is closed once, beside %s', async (name, situation) => {
  isGaining = name !== 'losing';
  hold(isGaining);
  beside.meanwhile = () => {};
  beside.single = scrips()[0]!;
  onTestFinished(() => {
    for (const { segment } of scrips()) setMarketState(desk.broker.world, segment, '1');
  });
  const isAll = !['form', 'bulk'].includes(name);
  const check = await SITUATIONS[situation]!(ROADS[name]!, isAll);
  await trade();
  const closes = isAll ? ['NIFTY', 'ABCIND'] : [name === 'form' ? beside.single.symbol! : 'ABCIND'];
  // on a busy machine the last order reaches the market late
  const held = () => closes.map((symbol) => heldOf(symbol, 'M'));
  await expect.poll(held, { interval: 5 }).toEqual(closes.map(() => 0));
  await pause(50);
  expect(held()).toEqual(closes.map(() => 0));
  if (typeof check === 'function') check();
});
