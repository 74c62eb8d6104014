import { beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { conversionAnswer, orderResponse, tradeConfirmation } from '../../../practice/orders/notifications';
import type { Order, Treatment } from '../../../practice/orders/order';
import { methods as alertServices } from '../../../practice/services/alerts';
import { methods as orderBook } from '../../../practice/services/orderBook';
import { orders } from '../../../practice/services/orders';
import type { Call, Message, ServiceMethod } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { forgetSession } from '../../Common/atSessionEnd';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { openChannel, pause, until } from '../../communicator/fixture';
import { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { fn_OnlineResponse } from '../../communicator/records';
import { fn_PosConvRequest } from '../../communicator/requests';
import { showNotices } from '../../start/noticesOnScreen';
import { Alerts } from '../alerts/store';
import { fn_OrderBookViewModel } from '../books/orderBook';
import { textOfNews } from '../order/standing';
import { openQuickClock } from './fixture';
import { bookOfClient } from './knownOrders';
import { followConversions } from './missedConversion';
import { followOrders, lookAtBook } from './missedNews';
import { OrderNews } from './orderNews';
import { ordersNow } from './ordersNow';

const channel = openChannel();
const desk = () => orders(channel.broker.world);
let heard: string[] = [];
/** What was told, behind "!" when it stands on every screen. */
const told = () => heard.map((text) => `${channel.toasts.includes(text) ? '! ' : ''}${text}`);

beforeAll(() => {
  ScenaGlobal.Timeout = ((task: () => void) => setTimeout(task, 1)) as unknown as typeof ScenaGlobal.Timeout;
  followOrders();
  followConversions();
  showNotices();
  Global.pubsub.subscribe('OLRES', (_topic, { MsgCode, MsgData, Notice, isShown }: fn_OnlineResponse) => {
    if (!['122', '124', '252', '422', '907'].includes(MsgCode) || isShown) return;
    heard.push(Notice ?? MsgData);
  });
});

beforeEach(() => {
  heard = [];
  desk().reset();
  // with the books, what was known of them is gone
  forgetSession();
});
openQuickClock();

const scrip = () => channel.broker.world.scrips.find(({ segment }) => segment === 1)!;
const priceNow = () => channel.broker.world.quote(scrip()).last / 100;

const request = (terms: Partial<fn_OrderEntryRequest>) => ({
  ...new fn_OrderEntryRequest(),
  OrderSide: 'BUY',
  MarketSegID: 1,
  TokenNo: scrip().token,
  Symbol: scrip().symbol,
  Series: scrip().series,
  MarketLot: 1,
  PriceTick: scrip().tick,
  DecimalLocator: scrip().locator,
  Qty: 10,
  Price: priceNow(),
  OrderType: 1,
  Validity: 1,
  ProductType: 'D',
  ...terms,
});

/** As soon as the broker has it. */
async function send(
  treatment: Treatment,
  status: string,
  terms?: Partial<fn_OrderEntryRequest>,
): Promise<Order> {
  const known = desk().orders.length;
  desk().treat(treatment);
  Global.pubsub.publish('OEREQ', request({ ClientOrderNumber: ++Global.User.ClientOrderNumber, ...terms }));
  await until(() => expect(desk().orders[known]?.status).toBe(status));
  return desk().orders[known]!;
}

/** A change or a cancellation of what stands in the book. */
async function ask(order: Order, terms: Partial<fn_OrderEntryRequest>, treatment: Treatment): Promise<void> {
  const { clientNumber, gatewayNumber, exchangeNumber, orderTime } = order;
  desk().treat(treatment);
  const numbers = { GatewayOrderNo: gatewayNumber, ExchangeOrderNo: exchangeNumber, OrderTime: orderTime };
  Global.pubsub.publish('OEREQ', request({ ClientOrderNumber: clientNumber, ...numbers, ...terms }));
  await pause(60);
}

/** Some of those that are held for the day become a delivery. */
async function convert(
  quantity: number,
  treatment: Treatment,
  heardLate?: (text: string) => void,
): Promise<void> {
  desk().treat(treatment);
  const { positions } = desk().books(channel.session.account);
  const { segment, token: Token, symbol, series } = scrip();
  Global.pubsub.publish('POSCONVREQ', {
    ...new fn_PosConvRequest(),
    ...{ MktSegID: segment, Token, Symbol: symbol, Series: series, Quantity: quantity, BuySell: '1' },
    ...{
      SourceProductType: 'M',
      ProductType: 'D',
      before: {
        type: 1,
        source: positions.of(scrip(), 'M').netQuantity,
        target: positions.of(scrip(), 'D').whole.buyQuantity,
        targetNet: positions.of(scrip(), 'D').netQuantity,
      },
      heardLate,
    },
  });
  await pause(100);
}

/** The interactive connection is gone, and comes back after `during`. */
async function afterGap(during: () => Promise<void> | void): Promise<void> {
  const { interactive } = channel.broker;
  interactive.refusing = true;
  interactive.cut();
  await pause(30);
  await during();
  interactive.refusing = false;
  await channel.broker.receivesMessage('255');
}

const BAND = 'Outside the band';

/** What comes of new orders. */
const SENT: [string, string, Treatment][] = [
  ['! Rejected. Margin is short', 'OMS REJECT', { refuse: 'Margin is short' }],
  ['! Rejected by the exchange. Outside the band', 'ORDER ERROR', { refuse: BAND, refusedBy: 'exchange' }],
  [
    '! 4 of 10 bought. The rest was rejected. Outside the band',
    'ORDER ERROR',
    { refuse: BAND, refusedBy: 'exchange', fill: 4 },
  ],
  ['! Executed', 'EXECUTED', { fill: 'all' }],
  ['! 4 of 10 bought', 'PENDING', { fill: 4 }],
  ['Pending', 'PENDING', { fill: 0 }],
];

const CANCEL = { CancelFlag: true };
const change = () => ({ ModifyFlag: true, Price: priceNow() - 1 });
/** Nothing that every book writes as it was asked for. */
const disclose = ({ price }: Order) => ({ ModifyFlag: true, Price: price / 100, DiscQty: 5 });

/** What comes of those that waited before. */
const WAITING: [string, (order: Order) => unknown][] = [
  ['! Cancelled by the broker', (order) => desk().end(order, 'A.CANCEL')],
  [`! Rejected by the exchange. ${BAND}`, (order) => desk().end(order, 'ORDER ERROR', BAND)],
  ['Cancelled', (order) => ask(order, CANCEL, {})],
  ['Changed', (order) => ask(order, change(), { fill: 0 })],
  ['Changed', (order) => ask(order, disclose(order), { fill: 0 })],
  ['! Not changed', (order) => ask(order, change(), { refuse: 'Not now' })],
  ['! Not changed', (order) => ask(order, disclose(order), { refuse: 'Not now' })],
  ['! Not cancelled', (order) => ask(order, CANCEL, { refuse: 'Not now' })],
];

/** "! Executed" of "! Buy 10 ABCIND at 2,450.00: Executed"; what was not done stands first. */
const outcomeOf = (text: string) =>
  text.replace(/(?<=^(! )?)Buy 10 ABCIND(?: at|, limit) [\d,.]+: /, '').replace(/: Buy 10 .*/, '');

test.each([
  { server: 'names every number', isSparing: false },
  { server: 'names few, and not what a refused order had traded', isSparing: true },
])('After a gap he reads once what he has missed; the server $server', async ({ isSparing }) => {
  const { world } = channel.broker;
  world.isSparing = isSparing;
  onTestFinished(() => {
    world.isSparing = false;
  });
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  const waiting: Order[] = [];
  for (const _ of WAITING) waiting.push(await send({ fill: 0 }, 'PENDING'));
  await until(() => expect(heard).toHaveLength(waiting.length));
  // as whoever changes one does
  await ordersNow();
  heard = [];
  await afterGap(async () => {
    for (const [, status, treatment] of SENT) await send(treatment, status);
    for (const [place, [, happens]] of WAITING.entries()) await happens(waiting[place]!);
  });
  const wanted = [...SENT, ...WAITING].map(([text]) => text).sort();
  await until(() => expect(told().map(outcomeOf).sort()).toEqual(wanted));

  // he has read that it was not cancelled
  heard = [];
  desk().end(waiting.at(-1)!, 'CANCELLED');
  await until(() => expect(told()).toEqual([expect.stringMatching(/^! Cancelled: .*ABCIND/)]));
});

test.each([
  ['change', change, '! Not changed'],
  ['cancellation', () => CANCEL, '! Not cancelled'],
] as const)(
  'Who reads that a gap has hidden the refusal of his %s, and tries again, reads that he is refused again',
  async (_, terms, outcome) => {
    channel.logIn(true);
    await channel.broker.receivesMessage('255');
    const order = await send({ fill: 0 }, 'PENDING');
    await ordersNow();
    await afterGap(() => ask(order, terms(), { refuse: 'Not now' }));
    await until(() => expect(told().map(outcomeOf)).toContain(outcome));
    heard = [];
    await ask(order, terms(), { refuse: 'Still not' });
    await until(() => expect(heard).toEqual([expect.stringContaining('Still not')]));
  },
);

test.each([
  ['change', change, '! Changed'],
  ['cancellation', () => CANCEL, '! Cancelled'],
] as const)(
  'Who tries again while a slow gateway still has his %s reads that it was carried out after all',
  async (_, terms, outcome) => {
    channel.logIn(true);
    await channel.broker.receivesMessage('255');
    const order = await send({ fill: 0 }, 'PENDING');
    await ordersNow();
    await pause(4000);
    await ask(order, terms(), { fill: 0, lateMs: 12_000 });
    await until(() => expect(told().map(outcomeOf)).toContainEqual(expect.stringMatching(/^! Not c/)));
    await ask(order, terms(), { refuse: 'Not twice', lateMs: 12_000 });
    await until(() => expect(told().map(outcomeOf)).toContain(outcome));
  },
);

test('Who changes an order back to what a book has said before reads that it was changed', async () => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  const order = await send({ fill: 0 }, 'PENDING');
  const Price = order.price / 100;
  await ordersNow();
  await ask(order, { ModifyFlag: true, Price: Price - 1 }, { fill: 0 });
  await until(() => expect(heard).toHaveLength(2));
  heard = [];
  await afterGap(() => ask(order, { ModifyFlag: true, Price }, { fill: 0 }));
  await until(() => expect(told().map(outcomeOf)).toEqual(['Changed']));
});

test.each([
  ['change', change, ['! Not changed', '! Changed']],
  ['cancellation', () => CANCEL, ['! Not cancelled', '! Cancelled']],
] as const)(
  'Where nothing is told of orders, and a slow gateway takes a %s late, he reads that, too',
  async (_, terms, reads) => {
    channel.logIn(true);
    await channel.broker.receivesMessage('255');
    const order = await send({ fill: 0 }, 'PENDING');
    await ordersNow();
    await pause(4000);
    heard = [];
    await afterGap(async () => {
      await ask(order, terms(), { fill: 0, lateMs: 20_000 });
      await pause(60_000);
    });
    await pause(10_000);
    expect(told().map(outcomeOf)).toEqual(reads);
  },
);

const bracketAt = (price: number) => ({
  ...{ LegIndicator: '9', SLOrderType: 3, ProductType: 'B', Price: price + 5 },
  ...{ SLTriggerPrice: price - 50, SLOrderPrice: price - 51, ProfitOrderPrice: price + 100 },
});

/** It has traded, and its legs wait. */
async function holdBracket(price = priceNow()): Promise<Order> {
  const order = await send({ fill: 'all' }, 'EXECUTED', bracketAt(price));
  await until(() => expect(heard.length).toBeGreaterThan(3));
  return order;
}

const LOSSES: [string, (order: Order) => unknown, string[]][] = [
  [
    'The exchange cancels the stop loss',
    ({ cover }) => desk().end(cover!.stopLoss!, 'CANCELLED'),
    ['Stop loss cancelled: Sell 10'],
  ],
  [
    'It cancels the target',
    ({ cover }) => desk().end(cover!.profit!, 'CANCELLED'),
    ['Target cancelled: Sell 10'],
  ],
  [
    'The stop loss trades',
    ({ cover }) => channel.broker.world.trade(scrip(), cover!.stopLoss!.trigger, 10),
    [],
  ],
  ['The client leaves the position', (order) => ask(order, { ...CANCEL, ...bracketAt(priceNow()) }, {}), []],
];

test.each(
  LOSSES.flatMap(([what, happens, lost]) => [false, true].map((isGap) => ({ what, happens, lost, isGap }))),
)('$what of a bracket order; in a gap: $isGap', async ({ happens, lost, isGap }) => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  const order = await holdBracket();
  await afterGap(() => {});
  await pause(4000);
  if (isGap) await afterGap(() => void happens(order));
  else await happens(order);
  await pause(12_000);
  const told = channel.toasts.filter((text) => text.includes('cancelled'));
  expect(told).toEqual(lost.map((text) => expect.stringContaining(text)));
  expect(order.cover!.status).toBe(lost.length > 0 ? 'PENDING' : 'COMPLETED');
});

test('Who wants to leave the position of a bracket order, and may not, reads so, also after a gap', async () => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  const order = await holdBracket();
  await afterGap(() => {});
  await pause(4000);
  channel.toasts.length = 0;
  const leave = { ...CANCEL, IsExit: true, ...bracketAt(priceNow()) };
  const isNotLeft = /^You have not left the position: Buy 10 ABCIND/;
  await ask(order, leave, { refuse: 'Not now', refusedBy: 'gateway' });
  await until(() => expect(channel.toasts).toEqual([expect.stringMatching(isNotLeft)]));
  channel.toasts.length = 0;
  await afterGap(() => ask(order, leave, { refuse: 'Not now' }));
  await until(() => expect(channel.toasts).toEqual([expect.stringMatching(isNotLeft)]));
  await afterGap(() => ask(order, leave, {}));
  await pause(12_000);
  expect(order.cover!.status).toBe('COMPLETED');
  expect(channel.toasts.filter((text) => isNotLeft.test(text))).toHaveLength(1);
});

test('Who leaves the position of a bracket order at his second try reads no late refusal of the first', async () => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  const order = await holdBracket();
  await afterGap(() => {});
  await pause(4000);
  channel.toasts.length = 0;
  const leave = { ...CANCEL, IsExit: true, ...bracketAt(priceNow()) };
  await ask(order, leave, { refuse: 'Not now', toldLateMs: 25_000 });
  const isNotLeft = expect.stringMatching(/^You have not left the position/);
  await until(() => expect(channel.toasts).toEqual([isNotLeft]));
  await ask(order, leave, {});
  await pause(25_000);
  expect(order.cover!.status).toBe('COMPLETED');
  expect(channel.toasts.slice(1)).not.toContainEqual(isNotLeft);
});

const marginPlusAt = (price: number) => ({
  ...{ ProductType: 'MP', OrderType: 3, TriggerPrice: price - 50, Price: price - 51, MPFirstLegPrice: price },
});

const BY_BROKER: [string, typeof bracketAt | typeof marginPlusAt, (order: Order) => unknown, string[]][] = [
  [
    'the stop loss of a bracket order',
    bracketAt,
    ({ cover }) => desk().end(cover!.stopLoss!, 'A.CANCEL'),
    ['Sell 10 .* by the broker$', '^Stop loss cancelled: Sell 10 .* stands without it.$'],
  ],
  [
    'one that has traded in part',
    bracketAt,
    ({ cover }) => {
      cover!.stopLoss!.treatment = { fill: 4 };
      channel.broker.world.trade(scrip(), cover!.stopLoss!.trigger, 4);
      desk().end(cover!.stopLoss!, 'A.CANCEL');
    },
    [
      'Sell 10 .* 4 of 10 sold. The rest was cancelled$',
      '^Stop loss cancelled: Sell 10 .* stands without it.$',
    ],
  ],
  [
    'the stop loss of a margin-plus order',
    marginPlusAt,
    ({ cover }) => desk().end(cover!.stopLoss!, 'A.CANCEL'),
    ['Sell 10 .* by the broker$', '^Stop loss cancelled: Sell 10 .* stands without it.$'],
  ],
  [
    'the stop loss with the position that it has protected',
    bracketAt,
    ({ cover, account }) => {
      desk().end(cover!.stopLoss!, 'A.CANCEL');
      desk().books(account).positions.of(scrip(), 'B').book('S', 10, 240_000);
    },
    ['Sell 10 .* by the broker$'],
  ],
];

test.each(BY_BROKER)('In a gap the broker cancels %s', async (_case, termsAt, cancels, told) => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  const order = await send({ fill: 'all' }, 'EXECUTED', termsAt(priceNow()));
  await until(() => expect(channel.toasts).toHaveLength(1));
  await afterGap(() => {});
  await pause(4000);
  channel.toasts.length = 0;
  await afterGap(() => void cancels(order));
  await pause(12_000);
  expect(channel.toasts).toEqual(told.map((text) => expect.stringMatching(text)));
});

test('Also who sees in his order book that a stop loss was cancelled reads that his position stands without it', async () => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  const { cover } = await holdBracket();
  const book = new fn_OrderBookViewModel(ScenaGlobal.RootScope as never);
  onTestFinished(() => book.DestroyView());
  await book.GetOrderBook();
  await pause(4000);
  channel.toasts.length = 0;
  desk().end(cover!.stopLoss!, 'CANCELLED');
  await pause(12_000);
  expect(channel.toasts).toEqual([expect.stringMatching(/^Stop loss cancelled: .* stands without it\.$/)]);
});

test('Who moves the stop loss of a margin-plus order hears of it, though he names the side of its first leg', async () => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  const terms = marginPlusAt(priceNow());
  const order = await send({ fill: 'all' }, 'EXECUTED', terms);
  await until(() => expect(heard).toHaveLength(3));
  const stop = order.cover!.stopLoss!;
  const change = { ...terms, TriggerPrice: terms.TriggerPrice + 10, ModifyFlag: true };
  const news = new OrderNews(request({ ...change, GatewayOrderNo: stop.gatewayNumber }));
  news.follow();
  await ask(stop, change, {});
  await until(() => expect(news.records).toHaveLength(1));
  news.end();
});

test('Whose session ends when his stop loss is cancelled reads so in the next one', async () => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  const order = await holdBracket();
  await afterGap(() => {});
  await pause(4000);
  desk().end(order.cover!.stopLoss!, 'CANCELLED');
  await pause(500);
  Global.pubsub.publish('StopAutoRefresh');
  await pause(1000);
  channel.logIn(true);
  lookAtBook();
  await until(() => expect(channel.toasts.at(-1)).toContain('Stop loss cancelled: Sell 10'));
});

test('A leg that the book does not list is not asked for again and again', async () => {
  const { broker } = channel;
  channel.logIn(true);
  await broker.receivesMessage('255');
  const stopLoss = (await holdBracket()).cover!.stopLoss!;
  desk().end(stopLoss, 'CANCELLED');
  desk().orders.splice(desk().orders.indexOf(stopLoss), 1);
  await pause(15_000);
  broker.forget();
  await pause(15_000);
  expect(broker.received('GetOrderBookCalyrApp')).toEqual([]);
});

test('Who holds a position reads after a gap that its stop loss was not moved, or is gone', async () => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  const price = priceNow();
  const order = await holdBracket(price);
  const move = (SLTriggerPrice: number, treatment: Treatment, SLOrderPrice = price - 51) =>
    ask(
      order,
      { ...bracketAt(price), ModifyFlag: true, BOModifyTerms: 4, SLTriggerPrice, SLOrderPrice },
      treatment,
    );
  await afterGap(() => {});
  await pause(4000);
  heard = [];
  await afterGap(() => move(price - 40, {}));
  await pause(9000);
  expect(told().map(outcomeOf)).toEqual(['Changed']);
  heard = [];
  await afterGap(() => move(price - 30, { refuse: 'Not now' }));
  await until(() => expect(told().map(outcomeOf)).toEqual(['! Not changed']));
  heard = [];
  await ordersNow();
  await afterGap(() => move(price - 40, { refuse: 'Not now' }, price - 52));
  await until(() => expect(told().map(outcomeOf)).toEqual(['! Not changed']));
  heard = [];
  await afterGap(() => desk().end(order.cover!.stopLoss!, 'A.CANCEL'));
  await until(() =>
    expect(told()).toEqual([expect.stringMatching(/^! Sell 10 ABCIND .*: Cancelled by the broker$/)]),
  );
});

/** Of the client who is logged in now. */
const logInAnew = async (userId?: string) => {
  Global.pubsub.publish('StopAutoRefresh');
  forgetSession();
  await pause(1000);
  channel.toasts.length = 0;
  channel.logIn(true, userId);
  lookAtBook();
  await channel.broker.receivesMessage('255');
};
const trade = (order: Order, quantity: number) => {
  order.treatment = {};
  channel.broker.world.trade(scrip(), order.price, quantity);
};
const holdBook = () => channel.broker.behave('GetOrderBookCalyrApp', { answer: 'none' });
/** Its next answer has the order as it was before. */
function lagBehind(order: Order, traded: number): void {
  const answer: ServiceMethod = (call) => {
    const now = { ...order };
    Object.assign(order, { status: 'PENDING', traded });
    const reply = orderBook['TradingJSONWCF.svc/GetOrderBookCalyrApp']!(call);
    Object.assign(order, now);
    return reply;
  };
  channel.broker.behave('GetOrderBookCalyrApp', { answer, times: 1 });
}

test.each<[string, number, (order: Order) => unknown, RegExp]>([
  [
    'the broker cancels the rest',
    4,
    () => {},
    /^Cancelled by the broker: Buy 10 ABCIND at [\d,.]+, of which 4 have traded$/,
  ],
  ['of one', 1, () => {}, /, of which 1 has traded$/],
  ['nothing has traded', 0, () => {}, /^Cancelled by the broker: Buy 10 ABCIND at [\d,.]+$/],
  ['it had traded before this login', 4, () => logInAnew(), /, of which 4 have traded$/],
  ['it has traded on in a gap', 4, (order) => afterGap(() => trade(order, 2)), /, of which 6 have traded$/],
  [
    'and a screen has read the book since',
    4,
    async (order) => {
      await afterGap(() => trade(order, 2));
      await pause(100);
      await ordersNow();
    },
    /, of which 6 have traded$/,
  ],
  [
    'and the book lags behind',
    4,
    async (order) => {
      await afterGap(() => trade(order, 2));
      lagBehind(order, 4);
    },
    /\. See the order book for what has traded$/,
  ],
  [
    'and no book says what had traded before',
    4,
    async () => {
      await logInAnew();
      holdBook();
    },
    /^Cancelled by the broker: Buy 10 ABCIND at [\d,.]+\. See the order book for what has traded$/,
  ],
])(
  'Whose order has traded in part reads of it when the rest is ended: %s',
  async (_, part, before, reads) => {
    channel.logIn(true);
    await channel.broker.receivesMessage('255');
    const order = await send({ fill: part }, 'PENDING');
    await pause(1000);
    await before(order);
    await pause(200);
    desk().end(order, 'A.CANCEL');
    await pause(3000);
    expect(channel.toasts.filter((text) => text.startsWith('Cancelled'))).toEqual([
      expect.stringMatching(reads),
    ]);
  },
);

test('What another device has ordered in a gap is counted from its first trade', async () => {
  const { broker } = channel;
  channel.logIn(true);
  await broker.receivesMessage('255');
  await ordersNow();
  desk().treat({ fill: 4 });
  let order!: Order;
  await afterGap(async () => {
    order = await placeOrder(broker.world, scrip());
    await pause(100);
  });
  await pause(100);
  trade(order, 2);
  await pause(100);
  desk().end(order, 'A.CANCEL');
  await until(() => expect(channel.toasts).toContainEqual(expect.stringMatching(/^Canc.*, of which 6 have/)));
});

test('Of what the gateway refuses nothing has traded, also behind a gap', async () => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  desk().treat({ refuse: 'Server busy', refusedBy: 'gateway', arrivesLateMs: 1000 });
  Global.pubsub.publish('OEREQ', request({ ClientOrderNumber: ++Global.User.ClientOrderNumber }));
  await afterGap(() => {});
  holdBook();
  await pause(1800);
  expect(channel.toasts).toEqual([
    expect.stringMatching(/^Rejected: Buy 10 ABCIND at [\d,.]+\. Server busy$/),
  ]);
});

test('What the book is asked for one client is not told to the next, who reads of his own orders', async () => {
  const { broker } = channel;
  channel.logIn(true);
  await broker.receivesMessage('255');
  const order = await send({ fill: 4 }, 'PENDING');
  await logInAnew();
  holdBook();
  await pause(200);
  desk().end(order, 'A.CANCEL');
  await pause(600);
  await logInAnew('VIKRAM02');
  broker.behaveWell();
  const own = await send({ fill: 3 }, 'PENDING');
  await logInAnew('VIKRAM02');
  await pause(200);
  desk().end(own, 'A.CANCEL');
  await pause(3000);
  expect(channel.toasts).toEqual([expect.stringMatching(/, of which 3 have traded$/)]);
});

test('Of an order that trades in parts he reads in the end what he has paid for all of it', async () => {
  const { broker } = channel;
  channel.logIn(true);
  await broker.receivesMessage('255');
  const order = await send({ fill: 0 }, 'PENDING');
  await until(() => expect(heard).toHaveLength(1));
  for (const [number, quantity, price, pending] of [
    ['1', 4, 245_000, 6],
    ['2', 5, 244_000, 1],
    ['3', 1, 244_000, 0],
  ] as const) {
    broker.push(tradeConfirmation({ order, number, quantity, price, pending, at: 0 }));
    await pause(300);
  }
  expect(channel.toasts).toEqual([
    'Bought 4 of 10 ABCIND at 2,450.00',
    'Bought 9 of 10 ABCIND, the last 5 at 2,440.00',
    'Bought 10 ABCIND at 2,444.00 on average',
  ]);
});

test('What only the books say of an order, a cancellation or a conversion is told as well', async () => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  const order = await send({ fill: 0 }, 'PENDING');
  await until(() => expect(heard).toHaveLength(1));
  await send({ refuse: 'No', told: 'never' }, 'OMS REJECT');
  await ask(order, CANCEL, { refuse: 'No', told: 'never' });
  desk().books(channel.session.account).positions.of(scrip(), 'M').book('B', 10, 240_000);
  await convert(4, { refuse: 'No', told: 'never' });
  const wanted = ['! Not cancelled', '! Position not converted: ABCIND is still 10 Margin', '! Rejected. No'];
  await until(() => expect(told().slice(1).map(outcomeOf).sort()).toEqual(wanted));
});

test.each<[string, Treatment, string, number[]]>([
  ['the broker has refused', {}, 'OMS REJECT', []],
  ['the exchange has refused', { refusedBy: 'exchange' }, 'ORDER ERROR', []],
  ['it has refused when 4 had traded', { refusedBy: 'exchange', fill: 4 }, 'ORDER ERROR', [4]],
])(
  'However the book writes it, closings wait for what has traded of an order that %s',
  async (_, how, status, traded) => {
    const { world } = channel.broker;
    world.isSparing = true;
    onTestFinished(() => {
      world.isSparing = false;
    });
    channel.logIn(true);
    await channel.broker.receivesMessage('255');
    await ordersNow();
    await send({ refuse: 'No', told: 'never', ...how }, status);
    await ordersNow();
    await bookOfClient().isLearnt;
    expect(bookOfClient().booked.map(({ quantity }) => quantity)).toEqual(traded);
  },
);

test('What the gateway refuses of an order from elsewhere is told with its name', async () => {
  const { broker } = channel;
  channel.logIn(true);
  await broker.receivesMessage('255');
  desk().treat({ fill: 0 });
  const { gatewayNumber } = await placeOrder(broker.world, scrip());
  await ordersNow();
  broker.push(`64=123|22=2|28=${gatewayNumber}|19=Server busy`);
  await until(() =>
    expect(channel.toasts).toEqual([
      expect.stringMatching(/^Not changed: Buy 10 ABCIND at .*\. Server busy$/),
    ]),
  );
});

test('A stop loss is told in a few words, also on the result; what gives a reason, or has no word, in those of the exchange', async () => {
  const { world } = channel.broker;
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  const result = new OrderNews();
  result.follow();
  onTestFinished(() => result.end());
  const { last } = world.quote(scrip());
  const trigger = Math.round((last * 0.98) / 100) * 100;
  const inRupees = (paise: number) => (paise / 100).toLocaleString('en-IN', { minimumFractionDigits: 2 });
  for (const [type, price] of [
    ['3', trigger - 500],
    ['4', 0],
  ]) {
    const terms = { 72: String(type), 14: String(price), 15: String(trigger) };
    // so few trade at once, whatever the market offers
    await placeOrder(world, scrip(), { 11: '2', 12: '1', ...terms });
    world.trade(scrip(), trigger, 10);
    await pause(300);
    world.trade(scrip(), last, 10);
  }
  const sold = expect.stringMatching(/^Sold 1 ABCIND at [\d,.]+$/);
  const words = [
    `Stop loss triggered: Sell 1 ABCIND at ${inRupees(trigger - 500)}`,
    sold,
    'Stop loss triggered: Sell 1 ABCIND at market',
    sold,
  ];
  expect(channel.toasts).toEqual(words);

  await send({ isFrozen: true }, 'FROZEN');
  await send({ refuse: 'Margin is short' }, 'OMS REJECT');
  const [order] = desk().orders;
  channel.broker.push(orderResponse(order!, '1').replace(/\|20=\d+/, '|20=16'));
  const bracket = await send({ fill: 0 }, 'PENDING', bracketAt(priceNow()));
  await ask(bracket, { ModifyFlag: true, ...bracketAt(priceNow()) }, { fill: 0 });
  await until(() => expect(result.records).toHaveLength(11));
  expect(result.records.map(textOfNews).toReversed()).toEqual([
    `Sell 1 ABCIND at ${inRupees(trigger - 500)}, trigger ${inRupees(trigger)}`,
    ...words.slice(0, 2),
    `Sell 1 ABCIND below ${inRupees(trigger)}`,
    ...words.slice(2),
    expect.stringMatching(/^New Order Resp\. .* FROZEN$/),
    expect.stringMatching(/^New Order Resp\. .* OMS REJECT Margin is short$/),
    expect.stringMatching(/^Changed by the broker: Sell 1 ABCIND at [\d,.]+, trigger [\d,.]+$/),
    expect.stringMatching(/^Buy 10 ABCIND at [\d,.]+$/),
    expect.stringMatching(/^Modify Order Resp\. .* SL Trigger Price:.* Profit Order Price:/),
  ]);
});

test('A trade that the book has told is not told again by its message, and the next one is', async () => {
  const { broker } = channel;
  channel.logIn(true);
  await broker.receivesMessage('255');
  const order = await send({ fill: 0 }, 'PENDING');
  const trade = (quantity: number) => {
    order.treatment = {};
    broker.world.trade(scrip(), order.price, quantity);
  };
  await until(() => expect(heard).toHaveLength(1));
  await afterGap(() => trade(4));
  await until(() => expect(channel.toasts).toEqual([expect.stringMatching(/: 4 of 10 bought$/)]));
  broker.push(tradeConfirmation(desk().trades[0]!));
  trade(3);
  await until(() => expect(channel.toasts).toHaveLength(2));
  // of the same quantity as one whose message never came
  trade(1);
  await until(() => expect(channel.toasts).toHaveLength(3));
  await pause(4000);
  expect(channel.toasts.slice(1)).toEqual([
    expect.stringMatching(/^Bought 7 of 10 ABCIND, the last 3 at [\d,.]+$/),
    expect.stringMatching(/^Bought 8 of 10 ABCIND, the last 1 at [\d,.]+$/),
  ]);
});

function numberNoTrades(): void {
  const { world } = channel.broker;
  const { push } = world;
  onTestFinished(() => {
    world.push = push;
  });
  world.push = (text, ...to) => push(text.replace(/^(64=124.*\|25=)\d+/, '$10'), ...to);
}

test('Who reads of unnumbered trades all the time reads soon that his stop loss was cancelled', async () => {
  numberNoTrades();
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  const { cover } = await holdBracket();
  const other = await send({ fill: 0 }, 'PENDING', { Qty: 100 });
  other.treatment = {};
  desk().end(cover!.stopLoss!, 'CANCELLED');
  for (let part = 0; part < 5; part++) {
    channel.broker.world.trade(scrip(), other.price, 4);
    await pause(2000);
  }
  expect(other.traded).toBe(20);
  expect(channel.toasts).toContainEqual(expect.stringMatching(/^Stop loss cancelled: Sell 10/));
});

test('Of two equal parts without a number he reads the second, too, where the book that others asked for lacks it', async () => {
  const { broker } = channel;
  numberNoTrades();
  channel.logIn(true);
  await broker.receivesMessage('255');
  const share = broker.world.scrips.filter(({ segment }) => segment === 1)[5]!;
  const { token: TokenNo, symbol, series: Series } = share;
  const Price = broker.world.quote(share).last / 100;
  const order = await send({ fill: 0 }, 'PENDING', { Qty: 100 });
  const other = await send({ fill: 0 }, 'PENDING', { TokenNo, Symbol: symbol, Series, Price });
  for (const each of [order, other]) each.treatment = {};
  const trade = ({ scrip, price }: Order) => broker.world.trade(scrip, price, 4);
  await afterGap(() => trade(order));
  await until(() => expect(channel.toasts).toEqual([expect.stringMatching(/: 4 of 100 bought$/)]));
  trade(other);
  await pause(3000);
  trade(order);
  const answer: ServiceMethod = (call) => {
    order.traded -= 4;
    const reply = orderBook['TradingJSONWCF.svc/GetOrderBookCalyrApp']!(call);
    order.traded += 4;
    return reply;
  };
  broker.behave('GetOrderBookCalyrApp', { answer, times: 1 });
  await pause(15_000);
  expect(channel.toasts.at(-1)).toMatch(/: 8 of 100 bought$/);
});

test('Of two equal parts without a number he reads the second, too', async () => {
  const { broker } = channel;
  numberNoTrades();
  channel.logIn(true);
  await broker.receivesMessage('255');
  const order = await send({ fill: 0 }, 'PENDING');
  await until(() => expect(heard).toHaveLength(1));
  order.treatment = {};
  for (let part = 0; part < 2; part++) broker.world.trade(scrip(), order.price, 5);
  await until(() => expect(heard.at(-1)).toMatch(/^Buy 10 ABCIND, limit [\d,.]+: Executed$/));
});

test.each([false, true])(
  'Of a target that has grown with its position he reads what was sold, and no less in all; he has changed it: %s',
  async (isChanged) => {
    const { broker } = channel;
    const { world } = broker;
    channel.logIn(true);
    await broker.receivesMessage('255');
    const { last } = world.quote(scrip());
    const near = (factor: number) => String(Math.round((last * factor) / 100) * 100);
    desk().treat({ fill: 0 });
    const main = await placeOrder(world, scrip(), {
      ...{ 12: '20', 368: 'B', 491: '0', 498: '4', 492: near(0.9), 493: near(1.1) },
    });
    main.treatment = {};
    for (let part = 0; part < 2; part++) {
      world.trade(scrip(), main.price, 10);
      await pause(1000);
      const Price = main.cover!.profit!.price / 100;
      const terms = { ProductType: 'B', LegIndicator: 11, OrderSide: 'SELL', Price } as const;
      if (isChanged && part === 0) await ask(main.cover!.profit!, { ...terms, ModifyFlag: true }, {});
    }
    for (let part = 0; part < 2; part++) {
      world.trade(scrip(), Number(near(1.1)), 10);
      await pause(1000);
    }
    world.trade(scrip(), last, 10);
    expect(channel.toasts.filter((text) => text.startsWith('Sold'))).toEqual([
      expect.stringMatching(/^Sold 10 ABCIND at [\d,.]+$/),
      expect.stringMatching(/^Sold 20 ABCIND, the last 10 at [\d,.]+$/),
    ]);
  },
);

test('A trade whose message comes again is read once, and hides none that he misses later', async () => {
  const { broker } = channel;
  channel.logIn(true);
  await broker.receivesMessage('255');
  const order = await send({ fill: 4 }, 'PENDING');
  await until(() => expect(channel.toasts).toHaveLength(1));
  await pause(2000);
  broker.push(tradeConfirmation(desk().trades[0]!));
  await pause(2000);
  order.treatment = {};
  await afterGap(() => broker.world.trade(scrip(), order.price, 3));
  await pause(12_000);
  expect(channel.toasts.slice(1)).toEqual([expect.stringMatching(/: 7 of 10 bought$/)]);
});

test('Trades of a server that numbers none are all read', async () => {
  const { broker } = channel;
  channel.logIn(true);
  await broker.receivesMessage('255');
  const order = await send({ fill: 0 }, 'PENDING');
  for (const pending of [8, 6]) {
    broker.push(tradeConfirmation({ order, number: '0', quantity: 2, price: order.price, pending, at: 0 }));
    await pause(2000);
  }
  expect(channel.toasts).toHaveLength(2);
});

test.each([
  ['all', 'EXECUTED', 'Executed'],
  [4, 'PENDING', '4 of 10 bought'],
] as const)(
  'A trade whose message is much slower than the book is told once: %s of an order',
  async (fill, status, outcome) => {
    const { broker } = channel;
    channel.logIn(true);
    await broker.receivesMessage('255');
    await pause(100);
    broker.interactive.delay = 12_000;
    await send({ fill }, status);
    await pause(25_000);
    expect(channel.toasts.map(outcomeOf)).toEqual([outcome]);
  },
);

test('Who has missed a trade reads of it also where the next one is quicker than the book', async () => {
  const { broker } = channel;
  channel.logIn(true);
  await broker.receivesMessage('255');
  const order = await send({ fill: 0 }, 'PENDING', { Qty: 100 });
  await until(() => expect(heard).toHaveLength(1));
  const trade = () => broker.world.trade(scrip(), order.price, 4);
  order.treatment = {};
  const answer: ServiceMethod = async (call) => {
    const reply = await orderBook['TradingJSONWCF.svc/GetOrderBookCalyrApp']!(call);
    await until(() => expect(broker.interactive.connections).toBe(1));
    await pause(500);
    trade();
    await until(() => expect(channel.toasts).toHaveLength(1));
    return reply;
  };
  broker.behave('GetOrderBookCalyrApp', { answer, times: 1 });
  await afterGap(trade);
  await pause(15_000);
  expect(channel.toasts).toEqual([
    expect.stringMatching(/^Bought 4 of 100 ABCIND at [\d,.]+$/),
    expect.stringMatching(/: 8 of 100 bought$/),
  ]);
});

test.each([
  ['the client', (order: Order) => ask(order, CANCEL, {})],
  ['the exchange', (order: Order) => desk().end(order, 'CANCELLED')],
])('Who has missed a trade reads of it also where %s cancels the rest at once', async (_, cancels) => {
  const { broker } = channel;
  channel.logIn(true);
  await broker.receivesMessage('255');
  const order = await send({ fill: 0 }, 'PENDING');
  await until(() => expect(heard).toHaveLength(1));
  order.treatment = {};
  await afterGap(() => broker.world.trade(scrip(), order.price, 4));
  await pause(500);
  await cancels(order);
  await pause(15_000);
  expect(channel.toasts.map(outcomeOf).filter((text) => text.includes('bought'))).toEqual([
    '4 of 10 bought. The rest was cancelled',
  ]);
});

test('Where numbers begin again, the order of today is none of yesterday', async () => {
  const { broker } = channel;
  const other = broker.world.scrips.find(({ symbol }) => symbol === 'OMEGABNK')!;
  channel.logIn(true);
  await broker.receivesMessage('255');
  const first = request({ ClientOrderNumber: Global.User.ClientOrderNumber + 1 });
  const known = new OrderNews(first);
  known.follow();
  const before = await send({ refuse: 'No' }, 'OMS REJECT', first);
  await until(() => expect(known.records).toHaveLength(1));
  await afterGap(() => {});
  await broker.receives('GetOrderBookCalyrApp');
  await pause(50);
  // over night, in a renewed session
  desk().reset();
  lookAtBook();
  await afterGap(async () => {
    desk().treat({ refuse: 'Margin is short' });
    Object.assign(await placeOrder(broker.world, other), { gatewayNumber: before.gatewayNumber });
  });
  await until(() => expect(channel.toasts.at(-1)).toMatch(/^Buy 10 OMEGABNK .*: Rejected. Margin is short$/));
  expect(known.records).toHaveLength(1);
  known.end();
});

test.each([
  ['refused', { refuse: 'Not now' }, 'Position not converted: ABCIND is still 5 Delivery, 10 Margin'],
  ['done', {}, 'Position Conversion: ABCIND is now 15 Delivery'],
] as const)(
  'A conversion that is %s in a gap is told once, and so is the next one',
  async (_, treatment, text) => {
    const { broker } = channel;
    channel.logIn(true);
    await broker.receivesMessage('255');
    const { positions } = desk().books(channel.session.account);
    positions.of(scrip(), 'D').book('B', 5, 240_000);
    positions.of(scrip(), 'M').book('B', 10, 240_000);
    await afterGap(() => convert(10, treatment));
    await until(() => expect(heard).toEqual([text]));
    // its own message comes after all
    const isRefused = 'refuse' in treatment;
    broker.push(conversionAnswer(252, scrip(), 10, 'D', isRefused ? 'OMS REJECT' : 'PENDING', 'Not now'));
    if (!isRefused) positions.of(scrip(), 'M').book('B', 10, 240_000);
    await convert(4, {});
    await until(() => expect(heard.slice(1)).toEqual([expect.stringContaining('4 converted to  DELIVERY')]));
    await afterGap(() => {});
    await pause(4000);
    expect(heard).toHaveLength(2);
  },
);

test.each([
  ['was closed before', 10],
  ['is closed meanwhile', 0],
])('Also of a position that %s he reads that a gap has hidden its refusal', async (_, sold) => {
  const { broker } = channel;
  channel.logIn(true);
  await broker.receivesMessage('255');
  const position = desk().books(channel.session.account).positions.of(scrip(), 'M');
  position.book('B', 10, 240_000);
  position.book('S', sold, 240_000);
  await afterGap(async () => {
    await convert(10, { refuse: 'Not now' });
    position.book('S', 10 - sold, 240_000);
  });
  await until(() => expect(heard).toEqual(['Position not converted: ABCIND']));
});

test.each([
  ['in the answer', { refuse: 'Margin is short', refusedBy: 'answer' }],
  ['and nobody tells it', { refuse: 'Margin is short', told: 'never' }],
] as const)(
  'Whose conversion was refused %s reads at once why the next one is, too',
  async (_, treatment) => {
    channel.logIn(true);
    await channel.broker.receivesMessage('255');
    desk().books(channel.session.account).positions.of(scrip(), 'M').book('B', 10, 240_000);
    await convert(4, treatment);
    await pause(10_000);
    heard = [];
    await convert(4, { refuse: 'No margin yet' });
    expect(heard).toEqual([expect.stringMatching(/Rejected .*No margin yet/)]);
    // nobody waits any more for the one that was told by nobody
    await pause(35_000);
  },
);

test.each([
  ['takes a yes in other words for one', { says: 'Order placed' }, [/4 converted to {2}DELIVERY/]],
  [
    'reads the answer beside what the positions say',
    { refuse: 'Margin is short', refusedBy: 'answer' },
    [/^Position not converted: ABCIND is still 10 Margin\. The answer .*: Margin is short$/],
  ],
] as const)('Who converts a position %s', async (_, treatment, reads) => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  desk().books(channel.session.account).positions.of(scrip(), 'M').book('B', 10, 240_000);
  await convert(4, treatment);
  await pause(10_000);
  expect(heard).toEqual(reads.map((text) => expect.stringMatching(text)));
});

test('Whose broker takes converted shares off what was sold reads that they were converted', async () => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  const { positions } = desk().books(channel.session.account);
  positions.of(scrip(), 'M').book('B', 10, 240_000);
  const delivery = positions.of(scrip(), 'D');
  delivery.book('S', 10, 240_000);
  await convert(10, { told: 'never' });
  for (const side of ['B', 'S'] as const) delivery.book(side, -10, 240_000);
  await pause(10_000);
  expect(heard).toEqual(['Position Conversion: ABCIND is now closed']);
});

test('Whose converted shares are sold at once reads that they were converted', async () => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  const { positions } = desk().books(channel.session.account);
  positions.of(scrip(), 'M').book('B', 10, 240_000);
  await convert(10, { told: 'never' });
  positions.of(scrip(), 'D').book('S', 10, 240_000);
  await pause(10_000);
  expect(heard).toEqual(['Position Conversion: ABCIND is now closed']);
});

const SLOW: { becomes: string; treatment: Treatment; end: RegExp }[] = [
  { becomes: 'converts it late', treatment: {}, end: /10 converted to {2}DELIVERY/ },
  {
    becomes: 'never has it',
    treatment: { refuse: 'No', told: 'never' },
    end: /^Position not converted: ABCIND is still 10 Margin$/,
  },
];
test.each(
  SLOW.flatMap((each) => [
    { ...each, answer: 'is lost' },
    { ...each, answer: 'has come' },
    { ...each, answer: 'has come, and it was passed on' },
  ]),
)(
  'Where the answer to a conversion $answer, and a slow gateway $becomes, he reads nothing else before',
  async ({ answer, treatment, end }) => {
    const { broker } = channel;
    const late: string[] = [];
    channel.logIn(true);
    await broker.receivesMessage('255');
    desk().books(channel.session.account).positions.of(scrip(), 'M').book('B', 10, 240_000);
    if (answer === 'is lost')
      broker.behave('ProcessCommRequest', { message: '250', answer: 'lost', times: 1 });
    await convert(10, { lateMs: 14_000, ...treatment }, (text) => late.push(text));
    if (answer.endsWith('passed on')) broker.push(conversionAnswer(251, scrip(), 10, 'D', 'OMS XMITTED'));
    await pause(70_000);
    expect(late).toEqual([
      'Not known yet whether your position was converted: ABCIND is still 10 Margin',
      expect.stringMatching(end),
    ]);
    expect(channel.toasts).toEqual([]);
  },
);

test('Who converts more while a busy gateway has the first conversion reads of each what he asked for', async () => {
  const late: string[] = [];
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  desk().books(channel.session.account).positions.of(scrip(), 'M').book('B', 60, 240_000);
  for (const quantity of [20, 10]) {
    await convert(quantity, { lateMs: 18_000 }, (text) => late.push(text));
    await pause(12_000);
  }
  await pause(60_000);
  expect(late).toEqual([
    expect.stringMatching(/^Not known yet .* is still 60 Margin$/),
    expect.stringMatching(/^Not known yet .* is still 60 Margin$/),
    expect.stringMatching(/20 converted/),
    expect.stringMatching(/10 converted/),
  ]);
  expect(channel.toasts).toEqual([]);
});

test('A refusal in a gap is told, whatever the service has answered', async () => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  desk().books(channel.session.account).positions.of(scrip(), 'M').book('B', 10, 240_000);
  await afterGap(() => convert(4, { says: 'Order placed', refuse: 'Margin is short' }));
  await until(() =>
    expect(heard).toEqual([expect.stringMatching('^Position not converted: ABCIND is still')]),
  );
});

test.each([
  ['knows the copy', false, []],
  ['converts it, too', true, ['20 ABCIND were converted, not 10: it is now 80 Margin, 20 Delivery']],
])('A browser sends a conversion twice, and the gateway %s', async (_, convertsCopies, more) => {
  const { broker, session } = channel;
  channel.logIn(true);
  await broker.receivesMessage('255');
  desk().convertsCopies = convertsCopies;
  desk().books(session.account).positions.of(scrip(), 'M').book('B', 100, 240_000);
  await convert(10, {});
  const { fields } = broker.received('ProcessCommRequest').at(-1)!;
  desk().convert({ fields, session } as Message);
  await pause(5000);
  expect(heard).toEqual([expect.stringContaining('10 converted to  DELIVERY'), ...more]);
  // what he asks for himself is no copy
  await convert(10, {});
  await pause(1000);
  await convert(10, {});
  await pause(5000);
  expect(heard.slice(1 + more.length)).toEqual([1, 2].map(() => expect.stringContaining('10 converted')));
});

interface Happening {
  begin(): unknown;
  happens(): unknown;
  message(): string;
}

const LEVEL = 3000;

/** Each time it reads the same, but for its numbers. */
const HAPPENINGS: Record<string, () => Happening> = {
  'A trade'() {
    let order: Order;
    return {
      async begin() {
        order = await send({ fill: 0 }, 'PENDING', { Qty: 100 });
        order.treatment = {};
        await until(() => expect(heard).toHaveLength(1));
      },
      happens: () => channel.broker.world.trade(scrip(), order.price, 4),
      message: () => tradeConfirmation(desk().trades.at(-1)!),
    };
  },
  'A refused order': () => ({
    begin() {},
    happens: () => send({ refuse: 'Margin is short' }, 'OMS REJECT'),
    message: () => orderResponse(desk().orders.at(-1)!, '1'),
  }),
  'A conversion': () => ({
    begin: () => desk().books(channel.session.account).positions.of(scrip(), 'M').book('B', 100, 240_000),
    happens: () => convert(4, {}),
    message: () => conversionAnswer(252, scrip(), 4, 'D', 'PENDING'),
  }),
  'A refused conversion': () => ({
    begin: () => desk().books(channel.session.account).positions.of(scrip(), 'M').book('B', 10, 240_000),
    happens: () => convert(4, { refuse: 'Not now' }),
    message: () => conversionAnswer(252, scrip(), 4, 'D', 'OMS REJECT', 'Not now'),
  }),
  'A price alert': () => ({
    async begin() {
      Alerts.InitializeAlertData();
      onTestFinished(() => Alerts.DestroyAlertData());
      await until(() => expect(Alerts.logState).toBe('shown'));
    },
    async happens() {
      const { world } = channel.broker;
      const share = world.scrips.filter(({ segment }) => segment === 1)[5]!;
      const terms = { Param1: '0', Operator: '0', Param2: '24', PredefinedId: '24', 'Use Value': `${LEVEL}` };
      const fields = { 1: String(share.mappedSegment), 7: share.token, ...terms };
      world.trade(share, (LEVEL - 1) * share.locator, 1);
      await alertServices['TradingJSONWCF.svc/AddAlert']!({
        ...{ world, session: channel.session, fields },
      } as unknown as Call);
      world.trade(share, LEVEL * share.locator, 1);
    },
    message: () => `64=907|325=NESPERALERT|19=LTP >= ${LEVEL}@8@24`,
  }),
};

test.each(
  Object.keys(HAPPENINGS).flatMap((name) => [
    { name, first: 'its message' },
    { name, first: 'the book' },
  ]),
)(
  '$name that $first tells first is read once, and so are the same before and after',
  async ({ name, first }) => {
    const { broker } = channel;
    const { begin, happens, message } = HAPPENINGS[name]!();
    /** Until every book has caught up. */
    const isRead = async (times: number) => {
      await until(() => expect(heard).toHaveLength(times));
      await pause(5000);
      expect(heard).toHaveLength(times);
    };
    channel.logIn(true);
    await broker.receivesMessage('255');
    await begin();
    heard = [];
    await happens();
    await isRead(1);
    if (first === 'the book') {
      await afterGap(async () => {
        await happens();
      });
      await until(() => expect(heard).toHaveLength(2));
      broker.push(message());
    } else {
      await happens();
      await until(() => expect(heard).toHaveLength(2));
      await afterGap(() => {});
    }
    await isRead(2);
    await happens();
    await isRead(3);
  },
);

// the last one: it leaves the broker a day ahead
test('Of a conversion that nobody has answered by night, the positions of the next day say nothing', async () => {
  const { broker } = channel;
  channel.logIn(true);
  await broker.receivesMessage('255');
  await pause(100);
  desk().books(channel.session.account).positions.of(scrip(), 'M').book('B', 10, 240_000);
  await afterGap(async () => {
    await convert(4, { refuse: 'Not now' });
    Global.pubsub.publish('APPSUSPEND');
    desk().reset();
    broker.setTime(broker.world.now() + 24 * 3600_000);
  });
  Global.pubsub.publish('APPRESUME');
  await pause(15_000);
  expect(heard).toEqual([]);
});
