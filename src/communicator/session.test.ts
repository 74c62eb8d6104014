import { describe, expect, test, vi } from 'vitest';
import type { Ending } from '../Common/attempt';
import { Global } from '../Common/Global';
import { BrowserSocket, openChannel, pause, until } from './fixture';
import { fn_OrderEntryRequest } from './orderRequest';
import { fn_PosConvRequest } from './requests';

const channel = openChannel();

const newOrder = (values: Partial<fn_OrderEntryRequest> = {}) =>
  Object.assign(
    new fn_OrderEntryRequest(),
    { OrderSide: 'BUY', MarketSegID: 1, TokenNo: channel.cash[0], Qty: 1 },
    values,
  );

describe.each([
  { servers: 'one server', two: false, prices: 'interactive', logOn: '255' },
  { servers: 'two servers', two: true, prices: 'broadcast', logOn: '101' },
] as const)('With $servers', ({ two, prices, logOn }) => {
  /** What the server of the prices was told, in order: log-ons and lists of scrips. */
  const wire = () =>
    channel.broker[prices].received
      .filter(({ code }) => code === logOn || code === '206')
      .map(({ code, text, fields }) =>
        code === logOn
          ? fields['4']
          : `${fields['230']}: ${[...text.matchAll(/\$7=(\d+)/g)].map((found) => found[1])}`,
      );

  test('A client logs in, loses the stream, polls, logs out, logs in again, expires and goes on', async () => {
    const [a, b, c, d] = channel.cash as [string, string, string, string];

    // what the first screen follows while the sockets connect is asked for once they are open
    channel.logIn(two);
    channel.follow(1, a, b);
    channel.follow(1, b);
    await until(() => expect(channel.on('MTLRES')).toEqual([a, b]));
    expect(wire()).toEqual([channel.session.token, `1: ${a},${b}`]);
    channel.follow(2, b);
    channel.follow(1, c);
    await until(() => expect(channel.followed).toEqual([a, b, c]));

    if (two) {
      channel.broker.forget();
      channel.broker.broadcast.cut();
      await until(() => expect(wire()).toEqual([channel.session.token, `1: ${a},${b},${c}`]));
      expect(channel.toasts).toEqual([]);
    }

    // the server is gone: the prices are polled for the rest of the channel.session
    channel.broker.forget();
    channel.broker[prices].refusing = true;
    channel.broker[prices].cut();
    await until(() => expect(channel.broker.received('ProcessCommRequest').length).toBeGreaterThan(3));
    expect(channel.broker.received('ProcessCommRequest')[0]?.text).toContain(
      `1=1$7=${a}|1=1$7=${b}|1=1$7=${c}|230=1`,
    );
    expect(channel.broker.received().some((call) => call.fields['64'] === '110')).toBe(true);
    await until(() =>
      expect(channel.notices.at(-1)).toBe(
        `${two ? '' : 'Order updates disconnected\n'}Prices now refresh at intervals`,
      ),
    );
    expect(channel.broker.interactive.connections).toBe(two ? 1 : 0);

    // logged out: nothing goes on, and nothing is left for the next client
    Global.pubsub.publish('SOCKETDISCONNECT');
    Global.pubsub.publish('StopAutoRefresh');
    await until(() => expect(channel.broker.interactive.connections).toBe(0));
    channel.broker.behaveWell();
    // a call that was on its way may still arrive
    await until(async () => {
      channel.broker.forget();
      await pause(60);
      expect(channel.broker.received()).toEqual([]);
    });

    channel.logIn(two, 'VIKRAM02');
    channel.follow(1, c);
    await until(() => expect(channel.followed).toEqual([c]));
    expect(wire()).toEqual([channel.session.token, `1: ${c}`]);

    // the session expires, and another takes its place below the same screens
    channel.broker.forget();
    channel.broker.world.endSession(channel.session);
    channel.communicator.close();
    channel.follow(1, d);
    channel.logIn(two, 'VIKRAM02');
    await until(() => expect(channel.followed).toEqual([c, d]));
    expect(wire()).toEqual([channel.session.token, `1: ${c},${d}`]);
    expect(channel.broker.interactive.connections).toBe(1);
    channel.follow(2, c, d);
    await until(() => expect(channel.followed).toEqual([]));
  });

  test('Orders, trades and log-offs are told once', async () => {
    channel.logIn(two);
    await channel.broker.receivesMessage('255');
    await until(() => expect(channel.on('MKTSTATUSRES')).toHaveLength(two ? 2 : 1));
    channel.forget();
    const order = `1=1|7=22|31=ABC|32=EQ|11=1|12=10|14=100|16=1|18=${prices}|20=5|23=1|72=1|368=D`;
    for (const message of [`64=122|${order}`, `64=124|${order}`, `64=123|22=1|28=${prices}`, '64=109|451=7'])
      channel.broker.push(message);
    await until(() => expect(channel.on('OLRES')).toContain('109'));
    await pause(60);
    expect(channel.on('OLRES').filter((code) => typeof code === 'string')).toEqual([
      '122',
      '124',
      '123',
      '109',
    ]);
    expect(channel.broker.interactive.connections).toBe(0);
    expect(channel.toasts).toEqual([]);
  });

  test('A pause is told to the server of the prices, a conversion to the trading service', async () => {
    channel.logIn(two);
    await channel.broker.receivesMessage(logOn);
    Global.pubsub.publish('APPSUSPEND');
    Global.pubsub.publish('APPRESUME');
    Global.pubsub.publish('POSCONVREQ', new fn_PosConvRequest());
    const { fields } = await channel.broker.receives('ProcessCommRequest');
    expect(fields['64']).toBe('250');
    const pauses = () => channel.broker[prices].received.filter(({ code }) => code === '106');
    await until(() => expect(pauses().map((message) => message.fields['230'])).toEqual(['1', '2']));
  });

  test('Prices that changed while the client was away are there when he comes back', async () => {
    const [a] = channel.cash as [string];
    channel.logIn(two);
    channel.follow(1, a);
    await until(() => expect(channel.on('MTLRES')).toEqual([a]));
    Global.pubsub.publish('APPSUSPEND');
    await channel.broker.receivesMessage('106');
    channel.broker.world.trade(channel.broker.world.scrip(1, a)!, 100_000, 1);
    await pause(30);
    expect(channel.on('MTLRES')).toEqual([a]);
    Global.pubsub.publish('APPRESUME');
    await until(() => expect(channel.on('MTLRES')).toEqual([a, a]));
  });

  test('Compressed frames, cut anywhere on their way', async () => {
    Global.dConfigMaster['CONST_VAL_COMPRESSION_REQUEST'] = 'ON';
    Object.assign(channel.broker[prices], { compressed: true, framing: 'cut' });
    channel.logIn(two);
    channel.follow(1, ...channel.cash);
    await until(() => expect(channel.on('MTLRES')).toEqual(channel.cash));
    for (const scrip of channel.broker.world.scrips) channel.broker.world.trade(scrip, 100_000, 1);
    await until(() => expect(channel.on('MTLRES')).toEqual([...channel.cash, ...channel.cash]));
    delete Global.dConfigMaster['CONST_VAL_COMPRESSION_REQUEST'];
  });

  test('Depth of a scrip, for its second subscriber at once', async () => {
    const [a] = channel.cash as [string];
    channel.logIn(two);
    channel.followDepth(1, a);
    await until(() => expect(channel.on('B5RES')).toHaveLength(1));
    channel.followDepth(1, a);
    await until(() => expect(channel.on('B5RES')).toHaveLength(2));
    expect(channel.broker[prices].received.filter(({ code }) => code === '127')).toHaveLength(1);
  });
});

test('What is followed while a session that polls gives way to one that streams', async () => {
  const [a] = channel.cash as [string];
  vi.stubGlobal('WebSocket', undefined);
  Global.isFlashON = true;
  channel.logIn(false);
  expect(Global.User.LoginMode).toBe(1);
  channel.communicator.close();
  Global.User.LoginMode = 2;
  channel.follow(1, a);
  vi.stubGlobal('WebSocket', BrowserSocket);
  channel.logIn(false);
  await until(() => expect(channel.followed).toEqual([a]));
});

test('A client who may not stream asks over HTTP', async () => {
  const [a] = channel.cash as [string];
  channel.logIn(false);
  Global.User.StreamingAllowed = false;
  channel.communicator.LoadCommunicator();
  expect(channel.toasts).toEqual(['Live prices are not enabled for this account']);
  channel.follow(1, a);
  await until(() => expect(channel.on('MTLRES')).toEqual([a]));
  channel.follow(1, a);
  await until(() => expect(channel.on('MTLRES')).toHaveLength(3));
});

test('What became of an order is told to nobody but the client who sent it', async () => {
  channel.logIn(false);
  channel.broker.behave('ProcessCommRequest', { answer: 'error', delay: 50 });
  Global.pubsub.publish('OEREQ', newOrder());
  await channel.broker.receives('ProcessCommRequest');
  channel.logIn(false, 'VIKRAM02');
  await pause(100);
  expect(channel.alerts).toEqual([]);
});

test('Each of several requests under way gets its own answer', async () => {
  channel.logIn(false);
  const heard: unknown[] = [];
  const token = Global.pubsub.subscribe('OLRES', (_, { MsgCode, Request }) => {
    if (MsgCode === '121') heard.push(Request?.TokenNo);
  });
  const send = (TokenNo: string, delay: number, answer: string) =>
    new Promise<Ending>((ended) => {
      const reply = { ResponseStatus: true, ResponseString: `64=121|5022=${answer}`, ResponseCode: '' };
      channel.broker.behave('ProcessCommRequest', { delay, answer: reply, times: 1 });
      Global.pubsub.publish('OEREQ', newOrder({ TokenNo, CancelFlag: true, ended }));
    });
  const [a, b] = channel.cash as [string, string];
  const first = send(a, 100, 'First');
  await channel.broker.receives('ProcessCommRequest');
  const endings = await Promise.all([first, send(b, 0, 'Second')]);
  expect(endings).toEqual([
    { end: 'done', text: 'First' },
    { end: 'done', text: 'Second' },
  ]);
  await until(() => expect(heard).toEqual([b, a]));
  Global.pubsub.unsubscribe(token);
});

const refusal = { ResponseStatus: false, ResponseString: 'Server busy', ResponseCode: '' };

test.each([
  ['an answer', {}, []],
  [
    'a refusal',
    { answer: refusal },
    [expect.stringMatching(/^"Server busy" was the answer to your order of .*: buy /)],
  ],
  ['a server error', { answer: 'error' }, [expect.stringContaining('No answer')]],
  ['an expired session', { answer: 'expired' }, ['Your order was not sent.']],
] as const)('An order that meets %s', async (_, behaviour, told) => {
  channel.logIn(false);
  channel.broker.behave('ProcessCommRequest', {
    answer: { ResponseStatus: true, ResponseString: '64=121|5022=Order sent', ResponseCode: '' },
    ...behaviour,
  });
  Global.pubsub.publish('OEREQ', newOrder());
  await until(() =>
    expect([...channel.alerts, ...channel.on('OLRES').filter((code) => code === '121')]).not.toEqual([]),
  );
  await pause(20);
  expect(channel.alerts).toEqual(told);
  expect(channel.broker.received('ProcessCommRequest')).toHaveLength(1);
});
