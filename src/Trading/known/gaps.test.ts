import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { methods as alertServices } from '../../../practice/services/alerts';
import { orders } from '../../../practice/services/orders';
import type { Call, Scrip } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { forgetSession } from '../../Common/atSessionEnd';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { openChannel, until } from '../../communicator/fixture';
import { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { fn_MultiTouchLineResponse, fn_OnlineResponse } from '../../communicator/records';
import { Alerts } from '../alerts/store';
import { followOrders, lookAtBook } from './missedNews';

const channel = openChannel();
const desk = () => orders(channel.broker.world);
const { setTimeout: wait } = globalThis;

let told: string[] = [];
let price: unknown;

beforeAll(() => {
  followOrders();
  Global.pubsub.subscribe('OLRES', (_topic, { MsgCode, isRefusal }: fn_OnlineResponse) => {
    if (isRefusal || MsgCode === '124' || MsgCode === '907') told.push(isRefusal ? 'refused' : MsgCode);
  });
  Global.pubsub.subscribe('MTLRES', (_topic, { LTP }: fn_MultiTouchLineResponse) => {
    price = LTP;
  });
});

afterEach(() => {
  vi.advanceTimersByTime(5);
  vi.useRealTimers();
  Alerts.DestroyAlertData();
});

/** An answer takes so many turns, also where a busy machine lets the time for it go by at once. */
const TURNS = 10;

/** Servers answer in real time. */
async function passes(seconds: number): Promise<void> {
  for (let second = 0; second < seconds; second++) {
    vi.advanceTimersByTime(1000);
    await new Promise((done) => wait(done, 3));
    for (let turn = 0; turn < TURNS; turn++) await new Promise((done) => setImmediate(done));
  }
}

/** As a real broker, and with a clock of the test's own. */
function takeTime(): void {
  Object.assign(Global.dConfigMaster, {
    AUTOREFRESH_TIMER_VALUE: '10000',
    SOCKET_RECONNECTION_TIME_VALUE: '5000',
    KEEPALIVE_TIMER_VALUE: '30000',
  });
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearTimeout', 'clearInterval'] });
}

type Loss = (socket: typeof channel.broker.interactive) => (() => void) | undefined;

const setting =
  (name: 'refusing' | 'stalling' | 'silent', isCut = true): Loss =>
  (socket) => {
    socket[name] = true;
    if (isCut) socket.cut();
    return () => {
      socket[name] = false;
      if (name === 'stalling') socket.cut();
    };
  };

function network(online: boolean): void {
  ScenaGlobal.isNetworkAvailable = online;
  Global.pubsub.publish('NW:SWITCH', online);
}

const LOSSES: Record<string, Loss> = {
  refused: setting('refusing'),
  stalled: setting('stalling'),
  'silent from now on': setting('silent', false),
  'silent when it is back': setting('silent'),
  cut(socket) {
    socket.cut();
    return undefined;
  },
  slow(socket) {
    socket.delay = 40_000;
    return () => {
      socket.delay = 0;
    };
  },
  'broken off in a message'(socket) {
    socket.breaking = true;
    return undefined;
  },
  'logged off for an unknown reason'({ channel: id }) {
    channel.broker.push('64=109|451=11', id);
    return undefined;
  },
  asleep(socket) {
    Global.pubsub.publish('APPSUSPEND');
    socket.silent = true;
    return () => {
      Global.pubsub.publish('APPRESUME');
      setTimeout(() => {
        socket.silent = false;
      }, 11_000);
    };
  },
  'without network'() {
    network(false);
    return () => network(true);
  },
  'away with all services'(socket) {
    const back = setting('refusing')(socket);
    const answersAgain = channel.broker.behave('*', { answer: 'error' });
    return () => {
      answersAgain();
      back?.();
    };
  },
};

/** An alert that fifty steps reach. */
function watch(scrip: Scrip): void {
  const value = (channel.broker.world.quote(scrip).close + ++watched * scrip.tick) / scrip.locator;
  const fields = {
    ...{ 1: String(scrip.mappedSegment), 7: scrip.token, Param1: '0', Operator: '0', Param2: '24' },
    ...{ 'Use Value': String(value), PredefinedId: '24', 'Modes Allowed': '8' },
  };
  const call = { world: channel.broker.world, session: channel.session, fields } as unknown as Call;
  void alertServices['TradingJSONWCF.svc/AddAlert']!(call);
}
let watched = 0;

function send(scrip: Scrip): void {
  const order = Object.assign(new fn_OrderEntryRequest(), {
    ...{ OrderSide: 'BUY', MarketSegID: 1, TokenNo: scrip.token, Symbol: scrip.symbol, Series: scrip.series },
    ...{
      MarketLot: 1,
      PriceTick: scrip.tick,
      DecimalLocator: scrip.locator,
      Qty: 10,
      OrderType: 1,
      Validity: 1,
    },
    ...{ Price: channel.broker.world.quote(scrip).last / scrip.locator, ProductType: 'D' },
    ClientOrderNumber: ++Global.User.ClientOrderNumber,
  });
  Global.pubsub.publish('OEREQ', order);
}

const CASES = Object.keys(LOSSES).flatMap((name) => [
  { name, id: 'interactive' as const, two: false },
  { name, id: 'interactive' as const, two: true },
  { name, id: 'broadcast' as const, two: true },
]);

test.each(CASES)('A server that is $name: $id, of two: $two', async ({ name, id, two }) => {
  const { broker } = channel;
  const { world } = broker;
  const [followed, alerted, traded] = world.scrips.filter(({ segment }) => segment === 1) as Scrip[];
  const { close } = world.quote(traded!);
  takeTime();
  desk().reset();
  for (const scrip of [alerted!, traded!]) world.trade(scrip, world.quote(scrip).close, 1);
  channel.logIn(two);
  watch(alerted!);
  channel.follow(1, followed!.token);
  Alerts.InitializeAlertData();
  desk().treat({ isInstant: true, fill: 0 });
  const waiting = await placeOrder(world, traded!, { 14: String(close) });
  lookAtBook();
  // the first answers of all take longest
  while (broker.received('GetOrderBookCalyrApp').length === 0) await passes(1);
  await passes(20);
  expect(channel.notices.at(-1) ?? '').toBe('');
  told = [];

  const isAway = name === 'asleep' || name === 'without network';
  const end = LOSSES[name]!(broker[id]);
  await passes(2);
  waiting.treatment = {};
  world.trade(traded!, close - 20 * traded!.tick, 100);
  world.trade(alerted!, world.quote(alerted!).close + 50 * alerted!.tick, 1);
  desk().treat({ isInstant: true, refuse: 'Margin is short' });
  if (isAway || name.includes('services')) await placeOrder(world, traded!);
  else send(traded!);
  const move = () => world.trade(followed!, world.quote(followed!).last + followed!.tick, 1);
  move();
  const isLive = () => Number(price) === world.quote(followed!).last / followed!.locator;
  await passes(110);
  move();
  await passes(20);
  if (!isAway) expect(isLive() || channel.notices.at(-1)).toBeTruthy();

  end?.();
  await passes(100);
  move();
  await until(() => expect(isLive()).toBe(true));
  expect(told.sort()).toEqual(['124', '907', 'refused']);
  expect(channel.notices.at(-1) ?? '').toBe('');
});

test('An alert that was reached while the session had expired is told in the renewed one', async () => {
  const { interactive, world } = channel.broker;
  const scrip = world.scrips.find(({ segment }) => segment === 1)!;
  takeTime();
  world.trade(scrip, world.quote(scrip).close, 1);
  channel.logIn(false);
  watch(scrip);
  Alerts.InitializeAlertData();
  await passes(20);
  expect(Alerts.logState).toBe('shown');
  told = [];
  interactive.refusing = true;
  interactive.cut();
  world.trade(scrip, world.quote(scrip).close + 50 * scrip.tick, 1);
  forgetSession(true);
  Alerts.InitializeAlertData();
  await passes(20);
  interactive.refusing = false;
  await passes(20);
  expect(told).toEqual(['907']);
});

test('An hour without any server costs few calls, and so does its return', async () => {
  const { broker } = channel;
  takeTime();
  channel.logIn(true);
  channel.follow(1, ...channel.cash);
  Alerts.InitializeAlertData();
  await passes(20);
  const answersAgain = broker.behave('*', { answer: 'error' });
  for (const socket of [broker.interactive, broker.broadcast]) {
    socket.refusing = true;
    socket.cut();
  }
  broker.forget();
  await passes(3600);
  // one a minute; prices four times
  for (const method of ['CheckSession', 'GetOrderBookCalyrApp', 'GetAlertsLogForApps'])
    expect(broker.received(method).length, method).toBeLessThan(75);
  expect(broker.received('ProcessCommRequest').length).toBeLessThan(2 * 4 * 62);

  answersAgain();
  broker.interactive.refusing = false;
  broker.broadcast.refusing = false;
  broker.forget();
  await passes(120);
  expect([channel.connections, channel.notices.at(-1)]).toEqual([[1, 1], '']);
  expect(broker.received().length).toBeLessThan(40);
});

test('While nobody looks, nothing is asked for or sent, whatever becomes of the network', async () => {
  const { broker } = channel;
  const [followed] = broker.world.scrips.filter(({ segment }) => segment === 1) as Scrip[];
  takeTime();
  broker.interactive.refusing = true;
  channel.logIn(true);
  channel.follow(1, followed!.token);
  Alerts.InitializeAlertData();
  await passes(20);
  Global.pubsub.publish('APPSUSPEND');
  await passes(2);
  // a browser that thinks so
  Global.pubsub.publish('NW:SWITCH', false);
  await passes(2);
  channel.forget();
  broker.world.trade(followed!, broker.world.quote(followed!).last + followed!.tick, 1);
  await passes(2);
  expect(channel.on('MTLRES')).toEqual([]);

  broker.broadcast.refusing = true;
  broker.broadcast.cut();
  await passes(60);
  network(false);
  network(true);
  await passes(2);
  broker.forget();
  await passes(600);
  expect(new Set(broker.received().map(({ method }) => method))).toEqual(new Set(['CheckSession']));
  Global.pubsub.publish('APPRESUME');
  await passes(2);
  expect(broker.received('ProcessCommRequest')).not.toEqual([]);
});

test('A server that has no price of what is followed is not taken for dead again and again', async () => {
  const { broker } = channel;
  const [known] = channel.cash as [string];
  takeTime();
  channel.logIn(false);
  channel.follow(1, '999999');
  await broker.receivesMessage('255');
  broker.forget();
  await passes(600);
  expect(broker.interactive.received.filter(({ code }) => code === '255')).toHaveLength(1);
  channel.follow(1, known);
  await until(() => expect(channel.on('MTLRES')).toContain(known));
  broker.interactive.silent = true;
  await passes(90);
  expect(channel.notices.at(-1)).toContain('Prices now refresh at intervals');
});
