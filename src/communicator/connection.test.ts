import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { readFields } from '../../practice/fields';
import { readFrame } from '../../practice/frames';
import { setMarketState } from '../../practice/services/market';
import { type Call, refusal, reply } from '../../practice/types';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { callService, replyOf } from '../Common/service';
import { BrowserSocket, openChannel, pause, until } from './fixture';
import { PRICES_STAND_STILL } from './notices';
import type { fn_MultiTouchLineResponse } from './records';

const channel = openChannel();
const LOST = { orders: 'Order updates disconnected', prices: 'Prices now refresh at intervals' };

const logOns = (code: '255' | '101') =>
  [...channel.broker.interactive.received, ...channel.broker.broadcast.received].filter(
    (message) => message.code === code,
  ).length;

/** Its server hears of each list once. */
class OnceAnswered extends BrowserSocket {
  private readonly sent = new Set<string>();

  override send(frame: Uint8Array): void {
    const text = readFrame(Buffer.from(frame));
    const [, operation, list = ''] = /\|230=(\d)(.*)/.exec(text) ?? [];
    if (operation === '2') this.sent.delete(list);
    else if (readFields(text)['64'] === '206') {
      if (this.sent.has(list)) return;
      this.sent.add(list);
    }
    super.send(frame);
  }
}

/** From now on time stands still but for what `passes` and `until` let go by. */
function stopTime(...more: 'performance'[]): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearTimeout', 'clearInterval', ...more] });
}

async function passes(seconds: number): Promise<void> {
  for (let step = 0; step < seconds * 2; step++) {
    vi.advanceTimersByTime(500);
    await new Promise((resolve) => setImmediate(resolve));
  }
}

afterEach(() => {
  // what has arrived is still delivered
  if (vi.isFakeTimers()) vi.advanceTimersByTime(5);
  vi.useRealTimers();
});

describe.each([
  { servers: 'one server', two: false, prices: 'interactive', logOn: '255' },
  { servers: 'two servers', two: true, prices: 'broadcast', logOn: '101' },
] as const)('With $servers', ({ two, prices, logOn }) => {
  test('What is told of orders is heard again after a loss', async () => {
    channel.logIn(two);
    await channel.broker.receivesMessage('255');
    channel.broker.forget();
    channel.broker.interactive.cut();
    await channel.broker.receivesMessage('255');
    expect(channel.broker.received('CheckSession')).toHaveLength(1);
    await channel.broker.receives('ProcessCommRequest', ({ fields }) => fields['64'] === '110');
    channel.forget();
    channel.broker.push('64=122|1=1|7=22|31=ABC|11=1|12=10|18=5|20=10|72=1|368=D');
    await until(() => expect(channel.on('OLRES')).toContain('122'));
    expect(channel.toasts).toEqual([]);
  });

  test.each(['refusing', 'stalling', 'silent'] as const)(
    'Prices stand ten seconds after the login with a server that is %s',
    async (trouble) => {
      const [a] = channel.cash as [string];
      Object.assign(Global.dConfigMaster, {
        SOCKET_RECONNECTION_TIME_VALUE: '5000',
        AUTOREFRESH_TIMER_VALUE: '10000',
      });
      channel.broker[prices][trouble] = true;
      stopTime();
      channel.logIn(two);
      channel.follow(1, a);
      await passes(8);
      await until(() => expect(channel.on('MTLRES')).toContain(a));
      expect(channel.notices.at(-1)).toBe([...(two ? [] : [LOST.orders]), LOST.prices].join('\n'));
    },
  );

  test('Prices stream again once the server is back, however long that took', async () => {
    const [a, b] = channel.cash as [string, string];
    channel.logIn(two);
    channel.follow(1, a);
    await until(() => expect(channel.followed).toEqual([a]));
    channel.broker[prices].refusing = true;
    channel.broker[prices].cut();
    await until(() => expect(Global.User.LoginMode).toBe(1));
    channel.follow(1, b);
    await until(() => expect(channel.on('MTLRES')).toContain(b));
    await pause(300);
    channel.forget();

    channel.broker[prices].refusing = false;
    await until(() => expect(Global.User.LoginMode).toBe(2));
    expect(channel.followed).toEqual([a, b]);
    expect(channel.toasts).toEqual(['Connected']);
    await until(async () => {
      channel.broker.forget();
      await pause(60);
      expect(channel.broker.received()).toEqual([]);
    });
  });

  test('Connections that died while the phone slept are made anew', async () => {
    const [a] = channel.cash as [string];
    channel.logIn(two);
    channel.follow(1, a);
    await until(() => expect(channel.followed).toEqual([a]));
    await pause(50);
    channel.forget();
    channel.broker[prices].silent = true;
    stopTime();
    Global.pubsub.publish('APPRESUME');
    vi.advanceTimersByTime(1);
    await channel.broker.receivesMessage('106');
    channel.broker[prices].silent = false;
    await passes(10);
    await until(() => expect(channel.on('MTLRES')).toContain(a));
    await until(() => expect([logOns('255'), logOns('101')]).toEqual([1, two ? 1 : 0]));
  });

  test.each([
    ['until the next heartbeat', '60000'],
    ['where a broker wants no heartbeats', '0'],
  ])('Prices that stop in the midst of trading do not pass for live ones %s', async (_, heartbeat) => {
    Object.assign(Global.dConfigMaster, {
      SOCKET_RECONNECTION_TIME_VALUE: '5000',
      AUTOREFRESH_TIMER_VALUE: '10000',
      APP_HEARTBEAT_REQUEST_TIMER_VALUE: heartbeat,
    });
    const [a] = channel.cash as [string];
    const { world } = channel.broker;
    const scrip = world.scrips.find(({ segment, token }) => segment === 1 && token === a)!;
    stopTime();
    channel.logIn(two);
    channel.follow(1, a);
    await until(() => expect(channel.followed).toEqual([a]));
    for (let second = 0; second < 30; second++) {
      world.trade(scrip, scrip.tick * (1000 + second), 1);
      await passes(1);
    }
    expect([channel.notices, logOns(logOn)]).toEqual([[], 1]);
    channel.broker[prices].silent = true;
    await passes(45);
    expect(channel.notices.at(-1)).toContain(LOST.prices);
  });

  test('A connection that dies while he looks at something without prices brings none for a moment only', async () => {
    const [a, b] = channel.cash as [string, string];
    Object.assign(Global.dConfigMaster, {
      SOCKET_RECONNECTION_TIME_VALUE: '5000',
      AUTOREFRESH_TIMER_VALUE: '10000',
    });
    stopTime();
    channel.logIn(two);
    channel.follow(1, a);
    await until(() => expect(channel.followed).toEqual([a]));
    await passes(20);
    channel.follow(2, a);
    await passes(100);
    channel.broker[prices].lose();
    await passes(2);
    channel.forget();
    channel.follow(1, b);
    await passes(20);
    await until(() => expect(channel.on('MTLRES')).toContain(b));
  });

  test('Prices move for a client who comes back just as their server does', async () => {
    const [a] = channel.cash as [string];
    const { world } = channel.broker;
    Object.assign(Global.dConfigMaster, {
      SOCKET_RECONNECTION_TIME_VALUE: '5000',
      AUTOREFRESH_TIMER_VALUE: '10000',
    });
    stopTime();
    channel.broker[prices].refusing = true;
    channel.logIn(two);
    channel.follow(1, a);
    await passes(10);
    expect(channel.notices.at(-1)).toContain(LOST.prices);
    Global.pubsub.publish('APPSUSPEND');
    channel.broker[prices].refusing = false;
    while (logOns(logOn) === 0) await passes(1);
    Global.pubsub.publish('APPRESUME');
    await passes(10);
    expect(channel.notices.at(-1)).toBe('');
    channel.forget();
    world.trade(world.scrip(1, a)!, 100_000, 1);
    await until(() => expect(channel.on('MTLRES')).toEqual([a]));
  });

  test('A server that answers the log-on and then nothing: prices come another way until it does', async () => {
    const [a] = channel.cash as [string];
    Object.assign(Global.dConfigMaster, {
      SOCKET_RECONNECTION_TIME_VALUE: '5000',
      AUTOREFRESH_TIMER_VALUE: '10000',
    });
    channel.broker[prices].empty = true;
    stopTime();
    channel.logIn(two);
    channel.follow(1, a);
    await passes(8);
    await until(() => expect(channel.on('MTLRES')).toContain(a));
    expect(channel.notices.at(-1)).toBe(LOST.prices);
    await passes(600);
    expect(logOns('255')).toBeLessThan(4);
    channel.broker[prices].empty = false;
    await passes(30);
    expect([Global.User.LoginMode, channel.notices.at(-1)]).toEqual([2, '']);
  });

  test('What the client has left while a server brought no prices is not sent for good', async () => {
    const [a, b] = channel.cash as [string, string];
    Object.assign(Global.dConfigMaster, {
      SOCKET_RECONNECTION_TIME_VALUE: '5000',
      AUTOREFRESH_TIMER_VALUE: '10000',
    });
    channel.broker[prices].empty = true;
    stopTime();
    channel.logIn(two);
    channel.follow(1, a);
    await passes(40);
    expect(channel.notices.at(-1)).toBe(LOST.prices);
    channel.follow(1, b);
    channel.follow(2, a);
    channel.broker[prices].empty = false;
    await passes(30);
    expect([channel.notices.at(-1), channel.followed]).toEqual(['', [b]]);
  });

  test('A quiet evening with a server that answers only what it does not send yet ends no connection', async () => {
    vi.stubGlobal('WebSocket', OnceAnswered);
    Object.assign(Global.dConfigMaster, {
      SOCKET_RECONNECTION_TIME_VALUE: '5000',
      KEEPALIVE_TIMER_VALUE: '30000',
    });
    channel.broker.broadcast.beating = false;
    stopTime();
    channel.logIn(two);
    channel.follow(1, ...channel.cash);
    await until(() => expect(channel.followed).toEqual(channel.cash));
    await passes(300);
    vi.stubGlobal('WebSocket', BrowserSocket);
    expect([logOns('255'), logOns('101')]).toEqual([1, two ? 1 : 0]);
  });

  test('A slow network, on which each answer takes seven seconds, ends no quiet connection', async () => {
    const { interactive, broadcast } = channel.broker;
    Object.assign(Global.dConfigMaster, {
      SOCKET_RECONNECTION_TIME_VALUE: '5000',
      AUTOREFRESH_TIMER_VALUE: '10000',
    });
    stopTime('performance');
    for (const socket of [interactive, broadcast]) socket.delay = 7000;
    channel.logIn(two);
    channel.follow(1, ...channel.cash);
    await passesCalmly(20);
    channel.forget();
    await passesCalmly(100);
    expect([logOns('255'), logOns('101'), channel.notices]).toEqual([0, 0, []]);
    for (const socket of [interactive, broadcast]) socket.delay = 0;
    await passes(7);
  });

  test('Another network: what stood in the first is put to the test, unless the phone sleeps', async () => {
    const [a] = channel.cash as [string];
    channel.logIn(two);
    channel.follow(1, a);
    await until(() => expect(channel.followed).toEqual([a]));
    await pause(50);
    channel.forget();
    Global.pubsub.publish('APPSUSPEND');
    await channel.broker.receivesMessage('106');
    channel.forget();
    switchNetwork(true);
    await pause(50);
    expect(channel.broker.received()).toEqual([]);
    expect(channel.broker[prices].received.filter(({ code }) => code === '106')).toEqual([]);
    Global.pubsub.publish('APPRESUME');
    await channel.broker.receivesMessage('106');
    await until(() => expect(logOns('255')).toBe(two ? 1 : 0));
    channel.forget();
    switchNetwork(true);
    await channel.broker.receivesMessage('106');
    await until(() => expect(logOns('255')).toBe(two ? 1 : 0));
  });

  test('A live connection stays when the client comes back', async () => {
    channel.logIn(two);
    channel.follow(1, ...channel.cash);
    await until(() => expect(channel.followed).toEqual(channel.cash));
    await pause(50);
    channel.forget();
    stopTime();
    Global.pubsub.publish('APPRESUME');
    await until(() => expect(new Set(channel.on('MTLRES')).size).toBe(channel.cash.length));
    await passes(10);
    expect(logOns(logOn)).toBe(0);
  });

  test('After a loss of the network', async () => {
    const [a] = channel.cash as [string];
    channel.logIn(two);
    channel.follow(1, a);
    await until(() => expect(channel.followed).toEqual([a]));
    switchNetwork(false);
    await until(() => expect(channel.connections).toEqual([0, 0]));
    channel.broker.forget();
    await pause(50);
    expect(channel.broker.received()).toEqual([]);
    switchNetwork(true);
    await until(() => expect(channel.followed).toEqual([a]));
    await until(() => expect(channel.connections).toEqual([1, two ? 1 : 0]));
    expect(channel.toasts).toEqual([]);
  });
});

function switchNetwork(online: boolean): void {
  ScenaGlobal.isNetworkAvailable = online;
  Global.pubsub.publish('NW:SWITCH', online);
}

test('The interactive connection is kept alive', async () => {
  channel.logIn(true);
  await until(() =>
    expect(channel.broker.interactive.received.filter(({ code }) => code === '1000').length).toBeGreaterThan(
      1,
    ),
  );
});

test('What ends the connection of the prices without a word is looked for on the other one, too', async () => {
  stopTime();
  channel.logIn(true);
  channel.follow(1, ...channel.cash);
  await until(() => expect(channel.followed).toEqual(channel.cash));
  await passes(20);
  channel.forget();
  channel.broker.broadcast.silent = true;
  while (logOns('101') === 0) await passes(1);
  channel.broker.broadcast.silent = false;
  await passes(20);
  expect(logOns('255')).toBe(1);
});

let orders = 0;
const { setTimeout: wait } = globalThis;

/** Servers have all the time that they need for an answer. */
async function passesCalmly(seconds: number): Promise<void> {
  for (let step = 0; step < seconds * 2; step++) {
    await passes(0.5);
    await new Promise((done) => wait(done, 4));
  }
}

test.each(
  [0.5, 2, 11].flatMap((seconds) => [
    [seconds, 'lived through his sleep'],
    [seconds, 'had died in his sleep'],
  ]),
)(
  'Connections that die without a word %d s after his return, and %s: he hears of his orders',
  async (seconds, before) => {
    const { interactive, broadcast } = channel.broker;
    const die = () => {
      for (const socket of [interactive, broadcast]) socket.lose();
    };
    Global.dConfigMaster['SOCKET_RECONNECTION_TIME_VALUE'] = '5000';
    stopTime();
    channel.logIn(true);
    channel.follow(1, ...channel.cash);
    await until(() => expect(channel.followed).toEqual(channel.cash));
    await passesCalmly(20);
    if (before === 'had died in his sleep') die();
    Global.pubsub.publish('APPRESUME');
    await passesCalmly(Number(seconds));
    die();
    await passesCalmly(100);
    channel.forget();
    channel.broker.push(`64=122|1=1|7=22|31=ABC|11=1|12=10|18=5|28=${++orders}|20=10|72=1|368=D`);
    await until(() => expect(channel.on('OLRES')).toContain('122'));
  },
);

test('Both connections die while the one of the prices has brought none for long: he hears of his orders', async () => {
  const { interactive, broadcast } = channel.broker;
  Object.assign(Global.dConfigMaster, {
    SOCKET_RECONNECTION_TIME_VALUE: '5000',
    AUTOREFRESH_TIMER_VALUE: '10000',
  });
  stopTime();
  channel.logIn(true);
  channel.follow(1, ...channel.cash);
  await passesCalmly(23);
  broadcast.empty = true;
  broadcast.cut();
  await passesCalmly(60);
  expect(channel.notices.at(-1)).toBe(LOST.prices);
  for (const socket of [interactive, broadcast]) socket.lose();
  broadcast.empty = false;
  await passesCalmly(150);
  expect(channel.notices.at(-1)).toBe('');
  channel.forget();
  channel.broker.push(`64=122|1=1|7=22|31=ABC|11=1|12=10|18=5|28=${++orders}|20=10|72=1|368=D`);
  await until(() => expect(channel.on('OLRES')).toContain('122'));
});

test('Where both connections have died in his sleep, both are back within some four seconds, each made anew once', async () => {
  const { interactive, broadcast } = channel.broker;
  Global.dConfigMaster['SOCKET_RECONNECTION_TIME_VALUE'] = '5000';
  stopTime();
  channel.logIn(true);
  channel.follow(1, ...channel.cash);
  await until(() => expect(channel.followed).toEqual(channel.cash));
  // nothing is on its way just then
  await passesCalmly(23);
  for (const socket of [interactive, broadcast]) socket.lose();
  channel.forget();
  Global.pubsub.publish('APPRESUME');
  await passesCalmly(4);
  await until(() => expect([logOns('101'), logOns('255')]).toEqual([1, 1]));
  await until(() => expect(channel.on('MTLRES')).not.toEqual([]));
  await passesCalmly(30);
  expect([logOns('101'), logOns('255')]).toEqual([1, 1]);
});

/** Phones close some in their sleep and never tell the page. */
class Untold extends BrowserSocket {
  constructor(address: string) {
    super(address);
    Object.defineProperty(this, 'onclose', { set: () => {} });
  }
}

test('Connections that were closed in his sleep without an event are made anew', async () => {
  vi.stubGlobal('WebSocket', Untold);
  onTestFinished(() => void vi.stubGlobal('WebSocket', BrowserSocket));
  const { interactive, broadcast } = channel.broker;
  channel.logIn(true);
  await until(() => expect([logOns('101'), logOns('255')]).toEqual([1, 1]));
  channel.forget();
  for (const socket of [interactive, broadcast]) socket.cut();
  await pause(100);
  Global.pubsub.publish('APPRESUME');
  await until(() => expect([logOns('101'), logOns('255')]).toEqual([1, 1]));
});

test('A server that answers no heartbeat is not taken for dead', async () => {
  channel.broker.broadcast.beating = false;
  stopTime();
  channel.logIn(true);
  channel.follow(1, ...channel.cash);
  await until(() => expect(channel.followed).toEqual(channel.cash));
  channel.broker.forget();
  await passes(200);
  expect(logOns('101')).toBe(0);
});

test('A session that has ended gets no second connection', async () => {
  const ended: unknown[] = [];
  const token = Global.pubsub.subscribe('SESEXPRES', (_, reason) => ended.push(reason));
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  channel.broker.forget();
  channel.broker.world.endSession(channel.session);
  channel.broker.interactive.cut();
  await until(() => expect(ended).toHaveLength(1));
  Global.pubsub.publish('SOCKETDISCONNECT');
  await pause(100);
  expect(logOns('255')).toBe(0);
  Global.pubsub.unsubscribe(token);
});

test('A server that is gone is asked for ever more seldom, and the client is told once', async () => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  await pause(50);
  channel.broker.forget();
  channel.broker.interactive.refusing = true;
  channel.broker.interactive.cut();
  await pause(1000);
  expect(channel.notices).toEqual([LOST.orders]);
  const checks = channel.broker.received('CheckSession').map(({ at }) => at);
  expect(checks.length).toBeGreaterThan(3);
  expect(checks.length).toBeLessThan(8);
  channel.broker.interactive.refusing = false;
  await channel.broker.receivesMessage('255');
  await until(() => expect(channel.toasts).toEqual(['Connected']));
  expect(channel.notices).toEqual([LOST.orders, '']);
});

test('A stream that breaks off each time it opens is not made anew without pause', async () => {
  channel.logIn(true);
  await channel.broker.receivesMessage('101');
  channel.broker.forget();
  Global.dConfigMaster['SOCKET_RECONNECTION_TIME_VALUE'] = '100';
  const cutting = setInterval(() => channel.broker.broadcast.cut(), 1);
  await until(() => expect(Global.User.LoginMode).toBe(1));
  clearInterval(cutting);
  expect(logOns('101')).toBeLessThanOrEqual(4);
  await until(() => expect(channel.notices).toEqual([LOST.prices]));
});

test('A session that ends right after its stream came back', async () => {
  channel.logIn(true);
  await channel.broker.receivesMessage('101');
  channel.broker.forget();
  channel.broker.broadcast.cut();
  await channel.broker.receivesMessage('101');
  channel.broker.push('64=109|451=7', 'all');
  await until(() => expect(channel.connections).toEqual([0, 0]));
  await pause(60);
  expect(channel.connections).toEqual([0, 0]);
});

test('A network that goes while the first connection is made', async () => {
  vi.stubGlobal(
    'WebSocket',
    class {
      close() {}
    },
  );
  channel.logIn(false);
  switchNetwork(false);
  vi.stubGlobal('WebSocket', BrowserSocket);
  switchNetwork(true);
  await channel.broker.receivesMessage('255');
});

test('A lost answer costs the prices of one round', async () => {
  const [a] = channel.cash as [string];
  Global.dConfigMaster['AUTOREFRESH_TIMER_VALUE'] = '200';
  channel.broker.broadcast.refusing = true;
  channel.logIn(true);
  channel.follow(1, a);
  await until(() => expect(channel.on('MTLRES')).toContain(a));
  channel.broker.behave('ProcessCommRequest', { answer: 'none', times: 2 });
  await channel.broker.receives('ProcessCommRequest');
  channel.forget();
  await vi.waitFor(() => expect(channel.on('MTLRES')).toContain(a));
});

test.each([
  ['an empty text', reply('')],
  ['a refusal', refusal('Server busy')],
])('Prices stand still where the service gives %s for them', async (_, answer) => {
  const { broker } = channel;
  const [a] = channel.cash as [string];
  Global.dConfigMaster['AUTOREFRESH_TIMER_VALUE'] = '10000';
  broker.broadcast.refusing = true;
  stopTime();
  channel.logIn(true);
  await passes(10);
  expect(channel.notices.at(-1)).toBe(LOST.prices);
  const answersAgain = broker.behave('ProcessCommRequest', {
    answer: ({ fields }: Call) => (fields['64'] === '110' ? reply('64=110|1=Open') : answer),
  });
  channel.follow(1, a);
  await passes(15);
  expect(channel.notices.at(-1)).toBe(PRICES_STAND_STILL);
  answersAgain();
  await passes(10);
  expect(channel.notices.at(-1)).toBe(LOST.prices);
});

test('A late answer to a poll does not take the place of what the stream has brought', async () => {
  const { broker } = channel;
  const scrip = broker.world.scrips.find(({ segment }) => segment === 1)!;
  const prices: number[] = [];
  Global.pubsub.subscribe('MTLRES', (_topic, { LTP }: fn_MultiTouchLineResponse) => prices.push(Number(LTP)));
  Global.dConfigMaster['AUTOREFRESH_TIMER_VALUE'] = '1000';
  broker.broadcast.refusing = true;
  channel.logIn(true);
  channel.follow(1, scrip.token);
  await until(() => expect(prices).not.toEqual([]));
  const poll = broker.received('ProcessCommRequest').find(({ fields }) => fields['64'] !== '110')!;
  const answer = await replyOf(callService(Global.URL_TRADINGWCF, 'ProcessCommRequest', poll.text));
  broker.behave('ProcessCommRequest', { delay: 800, answer: reply(answer!.ResponseString) });
  broker.forget();
  await broker.receives('ProcessCommRequest');
  // a screen that opens asks by itself
  channel.follow(1, scrip.token);
  broker.broadcast.refusing = false;
  await until(() => expect(channel.followed).toContain(scrip.token));
  const last = broker.world.quote(scrip).last + scrip.tick;
  broker.world.trade(scrip, last, 1);
  await until(() => expect(prices.at(-1)).toBe(last / scrip.locator));
  await pause(800);
  expect(prices.at(-1)).toBe(last / scrip.locator);
});

test('A market that opens while its state is asked for is open', async () => {
  const { broker } = channel;
  channel.logIn(true);
  await until(() => expect(channel.on('MKTSTATUSRES')).toHaveLength(2));
  broker.behave('ProcessCommRequest', { delay: 100 });
  Global.pubsub.publish('MKTSTATUSREQ');
  await broker.receives('ProcessCommRequest');
  channel.forget();
  setMarketState(broker.world, 1, '1');
  await until(() => expect(channel.on('MKTSTATUSRES')).toHaveLength(1));
  await pause(150);
  expect(channel.on('MKTSTATUSRES')).toEqual([expect.objectContaining({ ResponseFlag: 2 })]);
});

test('A late answer about the markets does not take the place of a newer one', async () => {
  const { broker } = channel;
  channel.logIn(true);
  await until(() => expect(channel.on('MKTSTATUSRES')).toHaveLength(2));
  channel.forget();
  for (const [state, delay] of [
    ['AMO', 1000],
    ['Open', 0],
  ] as const) {
    broker.behave('ProcessCommRequest', { delay, answer: reply(`64=110|1=${state}`), times: 1 });
    Global.pubsub.publish('MKTSTATUSREQ');
    await pause(300);
  }
  await pause(1200);
  expect(channel.on('MKTSTATUSRES')).toEqual([expect.objectContaining({ ResponseString: '64=110|1=Open' })]);
});
