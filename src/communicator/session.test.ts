import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { WebSocket as Socket } from 'ws';
import { type PracticeBroker, startBroker } from '../../practice/broker';
import { subscriptions } from '../../practice/subscriptions';
import type { Session } from '../../practice/types';
import type { Ending } from '../Common/attempt';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { fn_User } from '../Common/User';
import { TradingGlobal } from '../Trading/helpers';
import { fn_Communicator } from './communicator';
import { fn_OrderEntryRequest } from './orderRequest';
import { fn_BestFiveRequest, fn_MultiTouchLineRequest, fn_PosConvRequest } from './requests';

/** As in a browser, a socket that is closed while it connects tells nobody. */
class BrowserSocket extends Socket {
  constructor(address: string) {
    super(address);
    this.on('error', () => {});
  }
}

let broker: PracticeBroker;
let keyFolder: string;
let communicator: fn_Communicator;
const toasts: string[] = [];
const alerts: string[] = [];
const published = new Map<string, unknown[]>();
const on = (topic: string) => published.get(topic) ?? [];

beforeAll(async () => {
  keyFolder = mkdtempSync(join(tmpdir(), 'session-'));
  broker = await startBroker({ keyFolder });
  vi.stubGlobal('WebSocket', BrowserSocket);
  Object.assign(Global, {
    URL_TRADINGWCF: `${broker.address}/TradingJSONWCF.svc/`,
    SecurePort: { Protocol: 'ws' },
    ToastMessage: { showToastMessage: (text: string) => toasts.push(text) },
    Popup: { showAlert: (_: string, text: string) => alerts.push(text) },
  });
  Object.assign(Global.dConfigMaster, {
    SOCKET_RECONNECTION_TIME_VALUE: '20',
    SOCKET_RECONNECTION_RETRY_COUNT: '3',
    AUTOREFRESH_ONOFF_STATUS: 'ON',
    AUTOREFRESH_TIMER_VALUE: '20',
    KEEPALIVE_TIMER_VALUE: '30',
  });
  communicator = new fn_Communicator(TradingGlobal.TradingMethods);
  for (const topic of ['MTLRES', 'B5RES', 'OLRES', 'AIRES', 'MKTSTATUSRES', 'APPHEARTBEATRES'] as const)
    Global.pubsub.subscribe(topic, (_, record) => {
      published.set(topic, [...on(topic), record.MsgCode || record.Scrip?.Token || record]);
    });
});

afterAll(async () => {
  await broker.stop();
  rmSync(keyFolder, { recursive: true });
});

beforeEach(() => {
  published.clear();
  toasts.length = 0;
  alerts.length = 0;
});

afterEach(async () => {
  Global.pubsub.publish('StopAutoRefresh');
  await pause(1);
  await vi.waitFor(() => expect(broker.interactive.connections + broker.broadcast.connections).toBe(0));
  broker.behaveWell();
  broker.forget();
});

let session: Session;

function logIn(twoServers: boolean, userId = 'ASHA01'): void {
  session = broker.world.startSession(broker.world.accounts.find((account) => account.userId === userId)!);
  Global.IsGuestUser = false;
  Global.isSessionExpired = false;
  Global.User = Object.assign(new fn_User(), {
    UserId: userId,
    QCToken: session.token,
    LoginMode: 2,
    StreamingAllowed: true,
    MULTIQC: twoServers ? 'ON' : 'OFF',
    QC_INTERACTIVE_IP_ADDRESS: '127.0.0.1',
    QC_INTERACTIVE_PORT: broker.interactive.port,
    QC_BROADCAST_IP_ADDRESS: '127.0.0.1',
    QC_BROADCAST_PORT: broker.broadcast.port,
  });
  communicator.LoadCommunicator();
}

function follow(operation: 1 | 2, ...tokens: string[]): void {
  const request = new fn_MultiTouchLineRequest();
  request.OperationType = operation;
  request.ScripList = tokens.map((Token) => ({ MktSegId: 1, Token }));
  Global.pubsub.publish('MTLREQ', request);
}

function followDepth(operation: number, Token: string): void {
  const request = new fn_BestFiveRequest();
  Object.assign(request.Scrip.ScripDet, { MktSegId: 1, Token });
  Object.assign(request, { OperationType: operation, ByPassRequestStore: false });
  Global.pubsub.publish('B5REQ', request);
}

const newOrder = (values: Partial<fn_OrderEntryRequest> = {}) =>
  Object.assign(
    new fn_OrderEntryRequest(),
    { OrderSide: 'BUY', MarketSegID: 1, TokenNo: cash()[0], Qty: 1 },
    values,
  );

const followed = () =>
  subscriptions(broker.world)
    .followed('touchline')
    .map((scrip) => scrip.token);

const cash = () => broker.world.scrips.filter((scrip) => scrip.segment === 1).map((scrip) => scrip.token);
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const until = (check: () => void | Promise<void>) => vi.waitFor(check, { interval: 5 });

describe.each([
  { servers: 'one server', two: false, prices: 'interactive', logOn: '255' },
  { servers: 'two servers', two: true, prices: 'broadcast', logOn: '101' },
] as const)('With $servers', ({ two, prices, logOn }) => {
  /** What the server of the prices was told, in order: log-ons and lists of scrips. */
  const wire = () =>
    broker[prices].received
      .filter(({ code }) => code === logOn || code === '206')
      .map(({ code, text, fields }) =>
        code === logOn
          ? fields['4']
          : `${fields['230']}: ${[...text.matchAll(/\$7=(\d+)/g)].map((found) => found[1])}`,
      );

  test('A client logs in, loses the stream, polls, logs out, logs in again, expires and goes on', async () => {
    const [a, b, c, d] = cash() as [string, string, string, string];

    // what the first screen follows while the sockets connect is asked for once they are open
    logIn(two);
    follow(1, a, b);
    follow(1, b);
    await until(() => expect(on('MTLRES')).toEqual([a, b]));
    expect(wire()).toEqual([session.token, `1: ${a},${b}`]);
    follow(2, b);
    follow(1, c);
    await until(() => expect(followed()).toEqual([a, b, c]));

    if (two) {
      broker.forget();
      broker.broadcast.cut();
      await until(() => expect(wire()).toEqual([session.token, `1: ${a},${b},${c}`]));
      expect(toasts).toEqual([]);
    }

    // the server is gone: the prices are polled for the rest of the session
    broker.forget();
    broker[prices].refusing = true;
    broker[prices].cut();
    await until(() => expect(broker.received('ProcessCommRequest').length).toBeGreaterThan(3));
    expect(broker.received('ProcessCommRequest')[0]?.text).toContain(
      `1=1$7=${a}|1=1$7=${b}|1=1$7=${c}|230=1`,
    );
    expect(broker.received().some((call) => call.fields['64'] === '110')).toBe(true);
    expect(on('AIRES')).toHaveLength(1);
    expect(toasts).toEqual([...(two ? [] : ['Live prices disconnected']), 'Prices now refresh at intervals']);
    expect(broker.interactive.connections).toBe(two ? 1 : 0);

    // logged out: nothing goes on, and nothing is left for the next client
    Global.pubsub.publish('SOCKETDISCONNECT');
    Global.pubsub.publish('StopAutoRefresh');
    await until(() => expect(broker.interactive.connections).toBe(0));
    broker.behaveWell();
    // a call that was on its way may still arrive
    await until(async () => {
      broker.forget();
      await pause(60);
      expect(broker.received()).toEqual([]);
    });

    logIn(two, 'VIKRAM02');
    follow(1, c);
    await until(() => expect(followed()).toEqual([c]));
    expect(wire()).toEqual([session.token, `1: ${c}`]);

    // the session expires, and another takes its place below the same screens
    broker.forget();
    broker.world.endSession(session);
    communicator.close();
    follow(1, d);
    logIn(two, 'VIKRAM02');
    await until(() => expect(followed()).toEqual([c, d]));
    expect(wire()).toEqual([session.token, `1: ${c},${d}`]);
    expect(broker.interactive.connections).toBe(1);
    follow(2, c, d);
    await until(() => expect(followed()).toEqual([]));
  });

  test('Orders, trades and log-offs are told once', async () => {
    logIn(two);
    await broker.receivesMessage('255');
    await until(() => expect(on('MKTSTATUSRES')).toHaveLength(two ? 2 : 1));
    published.clear();
    const order = `1=1|7=22|31=ABC|32=EQ|11=1|12=10|14=100|16=1|18=${prices}|20=5|23=1|72=1|368=D`;
    for (const message of [`64=122|${order}`, `64=124|${order}`, `64=123|22=1|28=${prices}`, '64=109|451=7'])
      broker.push(message);
    await until(() => expect(on('OLRES')).toContain('109'));
    await pause(60);
    expect(on('OLRES').filter((code) => typeof code === 'string')).toEqual(['122', '124', '123', '109']);
    expect(broker.interactive.connections).toBe(0);
    expect(toasts).toEqual([]);
  });

  test('A pause is told to the server of the prices, a conversion to the trading service', async () => {
    logIn(two);
    await broker.receivesMessage(logOn);
    Global.pubsub.publish('APPSUSPEND');
    Global.pubsub.publish('APPRESUME');
    Global.pubsub.publish('POSCONVREQ', new fn_PosConvRequest());
    const { fields } = await broker.receives('ProcessCommRequest');
    expect(fields['64']).toBe('250');
    const pauses = () => broker[prices].received.filter(({ code }) => code === '106');
    await until(() => expect(pauses().map((message) => message.fields['230'])).toEqual(['1', '2']));
  });

  test('Prices that changed while the client was away are there when he comes back', async () => {
    const [a] = cash() as [string];
    logIn(two);
    follow(1, a);
    await until(() => expect(on('MTLRES')).toEqual([a]));
    Global.pubsub.publish('APPSUSPEND');
    await broker.receivesMessage('106');
    broker.world.trade(broker.world.scrip(1, a)!, 100_000, 1);
    await pause(30);
    expect(on('MTLRES')).toEqual([a]);
    Global.pubsub.publish('APPRESUME');
    await until(() => expect(on('MTLRES')).toEqual([a, a]));
  });

  test('Compressed frames, cut anywhere on their way', async () => {
    Global.dConfigMaster['CONST_VAL_COMPRESSION_REQUEST'] = 'ON';
    Object.assign(broker[prices], { compressed: true, framing: 'cut' });
    logIn(two);
    follow(1, ...cash());
    await until(() => expect(on('MTLRES')).toEqual(cash()));
    for (const scrip of broker.world.scrips) broker.world.trade(scrip, 100_000, 1);
    await until(() => expect(on('MTLRES')).toEqual([...cash(), ...cash()]));
    delete Global.dConfigMaster['CONST_VAL_COMPRESSION_REQUEST'];
  });

  test('Depth of a scrip, for its second subscriber at once', async () => {
    const [a] = cash() as [string];
    logIn(two);
    followDepth(1, a);
    await until(() => expect(on('B5RES')).toHaveLength(1));
    followDepth(1, a);
    await until(() => expect(on('B5RES')).toHaveLength(2));
    expect(broker[prices].received.filter(({ code }) => code === '127')).toHaveLength(1);
  });
});

test('The interactive connection is kept alive and never made anew', async () => {
  logIn(true);
  await until(() =>
    expect(broker.interactive.received.filter(({ code }) => code === '1000')).toHaveLength(2),
  );
  broker.interactive.cut();
  await until(() => expect(toasts).toEqual(['Order updates disconnected']));
  await pause(60);
  expect(broker.interactive.connections).toBe(0);
  expect(broker.broadcast.connections).toBe(1);
});

test('A server that cannot be reached at the login', async () => {
  broker.broadcast.refusing = true;
  logIn(true);
  await until(() => expect(toasts).toEqual(['Could not connect to live prices']));
  await pause(60);
  expect(toasts).toHaveLength(1);
  expect(Global.interactiveSocketConnected).toBe(true);
  expect(Global.brodcastSocketConnected).toBe(false);
});

test('A stream that breaks off each time it opens is not made anew without pause, and not for ever', async () => {
  logIn(true);
  await broker.receivesMessage('101');
  broker.forget();
  Global.dConfigMaster['SOCKET_RECONNECTION_TIME_VALUE'] = '100';
  const cutting = setInterval(() => broker.broadcast.cut(), 1);
  await until(() => expect(Global.User.LoginMode).toBe(1));
  clearInterval(cutting);
  Global.dConfigMaster['SOCKET_RECONNECTION_TIME_VALUE'] = '20';
  expect(broker.broadcast.received.filter(({ code }) => code === '101').length).toBeLessThanOrEqual(4);
  expect(toasts).toEqual(['Prices now refresh at intervals']);
});

test.each([
  ['answers', false, 0],
  ['has died', true, 1],
])('A stream that %s when the client comes back', async (_, silent, logOns) => {
  logIn(true);
  await broker.receivesMessage('101');
  await pause(20);
  broker.forget();
  broker.broadcast.silent = silent;
  vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true });
  Global.pubsub.publish('APPRESUME');
  await broker.receivesMessage('349');
  if (!silent) await until(() => expect(on('APPHEARTBEATRES')).toHaveLength(1));
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  if (silent) await broker.receivesMessage('101');
  await pause(50);
  expect(broker.broadcast.received.filter(({ code }) => code === '101')).toHaveLength(logOns);
  expect(broker.broadcast.connections).toBe(1);
});

test('A session that ends right after its stream came back', async () => {
  logIn(true);
  await broker.receivesMessage('101');
  broker.forget();
  broker.broadcast.cut();
  await broker.receivesMessage('101');
  broker.push('64=109|451=7', 'all');
  await until(() => expect(broker.broadcast.connections).toBe(0));
  await pause(60);
  expect(broker.broadcast.connections).toBe(0);
});

function switchNetwork(online: boolean): void {
  ScenaGlobal.isNetworkAvailable = online;
  Global.pubsub.publish('NW:SWITCH', online);
}

test('After a loss of the network', async () => {
  logIn(false);
  await broker.receivesMessage('255');
  switchNetwork(false);
  await until(() => expect(broker.interactive.connections).toBe(0));
  expect(toasts).toEqual([]);
  switchNetwork(true);
  await until(() => expect(toasts).toHaveLength(2));
  expect(Global.User.LoginMode).toBe(1);
});

test('A network that goes while the first connection is made', async () => {
  vi.stubGlobal(
    'WebSocket',
    class {
      close() {}
    },
  );
  logIn(false);
  switchNetwork(false);
  switchNetwork(true);
  await until(() => expect(toasts).toEqual(['Could not connect to live prices']));
  vi.stubGlobal('WebSocket', BrowserSocket);
});

test('What is followed while a session that polls gives way to one that streams', async () => {
  const [a] = cash() as [string];
  vi.stubGlobal('WebSocket', undefined);
  Global.isFlashON = true;
  logIn(false);
  expect(Global.User.LoginMode).toBe(1);
  communicator.close();
  Global.User.LoginMode = 2;
  follow(1, a);
  vi.stubGlobal('WebSocket', BrowserSocket);
  logIn(false);
  await until(() => expect(followed()).toEqual([a]));
});

test('A client who may not stream asks over HTTP', async () => {
  const [a] = cash() as [string];
  logIn(false);
  Global.User.StreamingAllowed = false;
  communicator.LoadCommunicator();
  expect(toasts).toEqual(['Live prices are not enabled for this account']);
  follow(1, a);
  await until(() => expect(on('MTLRES')).toEqual([a]));
  follow(1, a);
  await until(() => expect(on('MTLRES')).toHaveLength(3));
});

test('What became of an order is told to nobody but the client who sent it', async () => {
  logIn(false);
  broker.behave('ProcessCommRequest', { answer: 'error', delay: 50 });
  Global.pubsub.publish('OEREQ', newOrder());
  await broker.receives('ProcessCommRequest');
  logIn(false, 'VIKRAM02');
  await pause(100);
  expect(alerts).toEqual([]);
});

test('Each of several requests under way gets its own answer', async () => {
  logIn(false);
  const heard: unknown[] = [];
  const token = Global.pubsub.subscribe('OLRES', (_, { MsgCode, Request }) => {
    if (MsgCode === '121') heard.push(Request.TokenNo);
  });
  const send = (TokenNo: string, delay: number, answer: string) =>
    new Promise<Ending>((ended) => {
      const reply = { ResponseStatus: true, ResponseString: `64=121|5022=${answer}`, ResponseCode: '' };
      broker.behave('ProcessCommRequest', { delay, answer: reply, times: 1 });
      Global.pubsub.publish('OEREQ', newOrder({ TokenNo, CancelFlag: true, ended }));
    });
  const [a, b] = cash() as [string, string];
  const first = send(a, 100, 'First');
  await broker.receives('ProcessCommRequest');
  const endings = await Promise.all([first, send(b, 0, 'Second')]);
  expect(endings).toEqual([
    { end: 'done', text: 'First' },
    { end: 'done', text: 'Second' },
  ]);
  await until(() => expect(heard).toEqual([b, a]));
  Global.pubsub.unsubscribe(token);
});

test.each([
  ['an answer', {}, []],
  ['a server error', { answer: 'error' }, [expect.stringContaining('No answer')]],
  ['an expired session', { answer: 'expired' }, ['Your order was not sent.']],
] as const)('An order that meets %s', async (_, behaviour, told) => {
  logIn(false);
  broker.behave('ProcessCommRequest', {
    answer: { ResponseStatus: true, ResponseString: '64=121|5022=Order sent', ResponseCode: '' },
    ...behaviour,
  });
  Global.pubsub.publish('OEREQ', newOrder());
  await until(() => expect([...alerts, ...on('OLRES').filter((code) => code === '121')]).not.toEqual([]));
  await pause(20);
  expect(alerts).toEqual(told);
  expect(broker.received('ProcessCommRequest')).toHaveLength(1);
});
