import { beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { acknowledgement, tradeConfirmation } from '../../../practice/orders/notifications';
import type { Order, Treatment } from '../../../practice/orders/order';
import { orders } from '../../../practice/services/orders';
import type { NamedNumbers } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { Attempt, type Ending } from '../../Common/attempt';
import { Global } from '../../Common/Global';
import { fn_UpdateProductType } from '../../Common/login/loginTerms';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { openChannel, pause } from '../../communicator/fixture';
import { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { showNotices } from '../../start/noticesOnScreen';
import { standingOf } from '../order/standing';
import { openQuickClock } from './fixture';
import { holdWhileClosing } from './holds';
import { followOrders, lookAtBook } from './missedNews';
import { OrderNews } from './orderNews';
import { ordersNow } from './ordersNow';
import { LAG_MS } from './tradeNews';

const channel = openChannel();
const desk = () => orders(channel.broker.world);

beforeAll(() => {
  // by the test's own clock
  ScenaGlobal.Timeout = ((task: () => void, ms: number) =>
    setTimeout(task, ms)) as unknown as typeof ScenaGlobal.Timeout;
  followOrders();
  showNotices();
});
beforeEach(() => {
  desk().reset();
  // that of these shares, too
  fn_UpdateProductType('INTRADAY:DELIVERY');
});
openQuickClock();

const BROKERS = [
  { broker: 'repeats his number', isSparing: false, hidesOwnNumbers: false },
  { broker: 'has his number in the book alone', isSparing: true, hidesOwnNumbers: false },
  { broker: 'has his number nowhere', isSparing: true, hidesOwnNumbers: true },
];

/** They leave side by side. */
const LEAVING: readonly Leaving[] = [
  { name: 'one of two alike', share: 'ABCIND', quantity: 10 },
  { name: 'the other one', share: 'ABCIND', quantity: 10 },
  { name: 'a larger one', share: 'ABCIND', quantity: 20 },
  { name: 'the first of "Close all"', share: 'OMEGABNK', quantity: 10, closes: 'OMEGABNK' },
  { name: 'the second', share: 'XYZPOWER', quantity: 30, closes: 'XYZPOWER' },
  { name: 'the third', share: 'DELTACO', quantity: 20, closes: 'DELTACO' },
  { name: 'that of a bulk order on the other exchange', segment: 3, share: 'DELTACO', quantity: 20 },
  { name: 'a change', share: 'NOVASOFT', quantity: 10, asked: { ModifyFlag: true, Qty: 7 } },
  { name: 'a cancellation', share: 'ZENMOTORS', quantity: 10, asked: { CancelFlag: true } },
];
interface Leaving {
  name: string;
  segment?: number;
  share: string;
  quantity: number;
  /** The name of the position. */
  closes?: string;
  /** Of an order that waits. */
  asked?: Partial<fn_OrderEntryRequest>;
}

const HIT = ['the other one', 'the second', 'a change', 'a cancellation'];
const some = (treatment: Treatment) => (leaving: Leaving) => (HIT.includes(leaving.name) ? treatment : {});
const refuse = 'Server busy';
/** Each is overtaken by those behind it. All but some are taken, and trade at once. */
const TROUBLES: Record<string, (leaving: Leaving) => Treatment> = {
  'overtake each other': () => ({}),
  'are refused by the gateway': some({ refuse, refusedBy: 'gateway' }),
  'are refused in the answer': some({ refuse, refusedBy: 'answer' }),
  'are refused by the exchange': some({ refuse, refusedBy: 'exchange' }),
  'lose the word of the gateway': some({ told: 'later' }),
  'lose each word': some({ told: 'never' }),
  'have the numbers of another device': () => ({}),
  'leave in a gap': some({ refuse, refusedBy: 'gateway' }),
};

function requestOf({ segment = 1, share, quantity, closes }: Leaving): fn_OrderEntryRequest {
  const { world } = channel.broker;
  const scrip = world.scrips.find((each) => each.segment === segment && each.symbol === share)!;
  if (closes) desk().books(channel.session.account).positions.of(scrip, 'D').book('B', quantity, 100);
  const { token: TokenNo, symbol, series: Series, tick: PriceTick, locator: DecimalLocator } = scrip;
  return {
    ...new fn_OrderEntryRequest(),
    ...{ MarketSegID: segment, TokenNo, Symbol: symbol, Series, PriceTick, DecimalLocator, MarketLot: 1 },
    ...{ OrderSide: closes ? 'SELL' : 'BUY', Qty: quantity, Price: world.quote(scrip).last / 100 },
    ...{ OrderType: 1, Validity: 1, ProductType: 'D', ClientOrderNumber: ++Global.User.ClientOrderNumber },
  };
}

const orderOf = ({ ClientOrderNumber }: fn_OrderEntryRequest): Order | undefined =>
  desk().orders.find(({ clientNumber }) => clientNumber === String(ClientOrderNumber));

const deliver = (request: fn_OrderEntryRequest) =>
  new Promise<Ending>((ended) => Global.pubsub.publish('OEREQ', { ...request, ended }));

/** A change or a cancellation of one that waits, else the order itself. */
async function prepare(leaving: Leaving): Promise<fn_OrderEntryRequest> {
  const request = requestOf(leaving);
  if (!leaving.asked) return request;
  desk().treat({ fill: 0 });
  await deliver(request);
  await expect.poll(() => orderOf(request)?.status).toBe('PENDING');
  const { gatewayNumber, exchangeNumber, orderTime } = orderOf(request)!;
  const numbers = { GatewayOrderNo: gatewayNumber, ExchangeOrderNo: exchangeNumber, OrderTime: orderTime };
  return { ...request, Key: new fn_OrderEntryRequest().Key, ...numbers, ...leaving.asked };
}

/** What the broker has made of it. What he has refused at his gate stands in no book. */
function truthOf(request: fn_OrderEntryRequest, trouble: string): string {
  const order = orderOf(request);
  if (request.CancelFlag) return order?.status === 'CANCELLED' ? 'Done' : 'Refused';
  if (request.ModifyFlag) return order?.quantity === request.Qty ? 'Done' : 'Refused';
  if (order) return order.status === 'EXECUTED' ? 'Executed' : 'Rejected';
  return trouble === 'are refused by the gateway' ? 'Rejected' : 'Not in the order book';
}

/** What the client reads of it on its result. */
function readOf({ order, records }: OrderNews): string | undefined {
  if (order!.CancelFlag || order!.ModifyFlag)
    return records[0] && (records.some(({ isRefusal }) => isRefusal) ? 'Refused' : 'Done');
  return standingOf(order, records).title;
}

test.each(BROKERS.flatMap((broker) => Object.keys(TROUBLES).map((trouble) => ({ ...broker, trouble }))))(
  'What becomes of each order he reads when they $trouble, from a broker who $broker',
  async ({ isSparing, hidesOwnNumbers, trouble }) => {
    const { broker, toasts } = channel;
    Object.assign(broker.world, { isSparing, hidesOwnNumbers });
    channel.logIn(true);
    await broker.receivesMessage('255');
    const requests: fn_OrderEntryRequest[] = [];
    for (const leaving of LEAVING) requests.push(await prepare(leaving));
    await ordersNow();
    await pause(2 * LAG_MS);
    toasts.length = 0;

    const { interactive } = broker;
    interactive.refusing = trouble === 'leave in a gap';
    if (interactive.refusing) interactive.cut();
    const news = requests.map((request, place) => {
      const leaving = LEAVING[place]!;
      const treatment = TROUBLES[trouble]!(leaving);
      const usual = { of: String(request.ClientOrderNumber), arrivesLateMs: 400 - 40 * place };
      desk().treat({ ...usual, ...(!treatment.refuse && { fill: leaving.asked ? 0 : 'all' }), ...treatment });
      const each = new OrderNews(request);
      each.follow();
      if (leaving.closes) void holdWhileClosing(leaving.closes, request, () => deliver(request));
      else void deliver(request);
      return each;
    });
    const held = () => LEAVING.flatMap(({ closes = '' }) => (Attempt.isUnderWay(closes) ? [closes] : []));
    await pause(60);
    if (trouble === 'have the numbers of another device') {
      for (const { ClientOrderNumber: own } of requests)
        broker.push(acknowledgement({ 22: '1', 10: String(own) }, `9${own}`, 'Not from there'));
      await pause(20);
      expect(held()).toEqual(['OMEGABNK', 'XYZPOWER', 'DELTACO']);
    }
    await pause(1000);
    interactive.refusing = false;

    // of two alike nobody can say which is which
    const each = (read: (place: number) => string | undefined) =>
      LEAVING.map(({ share, quantity }, place) => `${quantity} ${share}: ${read(place)}`).toSorted();
    const told = () => each((place) => readOf(news[place]!));
    const truth = () => each((place) => truthOf(requests[place]!, trouble));
    for (let seconds = 0; seconds < 60 && told().join() !== truth().join(); seconds++) await pause(1000);
    expect(told()).toEqual(truth());
    await pause(LAG_MS);
    expect(held()).toEqual([]);
    const isDone = (request: fn_OrderEntryRequest) =>
      ['Done', 'Executed'].includes(truthOf(request, trouble));
    const refused = requests.filter((request) => !isDone(request)).map(({ Symbol: name }) => name);
    const read = toasts.filter((text) => /^(Rejected|Not |Your order)/.test(text));
    expect(read.filter((text) => !refused.some((name) => text.includes(name)))).toEqual([]);
    for (const one of news) one.end();
  },
);

test('Who sends an order again that was refused without a number reads what becomes of the second one', async () => {
  const { broker } = channel;
  broker.world.isSparing = true;
  channel.logIn(true);
  await broker.receivesMessage('255');
  const send = async (treatment: Treatment) => {
    const request = requestOf(LEAVING[0]!);
    desk().treat({ of: String(request.ClientOrderNumber), ...treatment });
    const news = new OrderNews(request);
    news.follow();
    await deliver(request);
    await pause(600);
    return news;
  };
  const first = await send({ refuse, refusedBy: 'gateway' });
  const second = await send({ fill: 'all' });
  const third = await send({ refuse: 'Margin is short', refusedBy: 'gateway' });
  const read = [first, second, third].map(({ order, records }) => {
    const { title, text } = standingOf(order, records);
    return `${title}: ${text}`;
  });
  for (const news of [first, second, third]) news.end();
  const bought = expect.stringMatching(/^Executed: 10 ABCIND bought at [\d,.]+\.$/);
  expect(read).toEqual(['Rejected: Server busy', bought, 'Rejected: Margin is short']);
});

test('Who sells again what may be one of several that were refused reads that it was sold', async () => {
  const { broker } = channel;
  Object.assign(broker.world, { isSparing: true, hidesOwnNumbers: true });
  channel.logIn(true);
  await broker.receivesMessage('255');
  await ordersNow();
  const send = (leaving: Leaving, treatment: Treatment) => {
    const request = requestOf(leaving);
    desk().treat({ of: String(request.ClientOrderNumber), ...treatment });
    const news = new OrderNews(request);
    news.follow();
    void deliver(request);
    return news;
  };
  const closing = LEAVING.filter(({ closes }) => closes);
  const all = closing.map((leaving, at) =>
    send(leaving, at === 2 ? { fill: 'all' } : { refuse, refusedBy: 'gateway' }),
  );
  await pause(LAG_MS);
  all.push(send(closing[0]!, { fill: 'all' }));
  await pause(30_000);
  const read = all.map(({ order, records }) => standingOf(order, records).title);
  for (const news of all) news.end();
  expect(read).toEqual(['Rejected', 'Rejected', 'Executed', 'Executed']);
});

test('Of two orders, one is missing where the book has one that may be either', async () => {
  const { broker, toasts } = channel;
  Object.assign(broker.world, { isSparing: true, hidesOwnNumbers: true });
  channel.logIn(true);
  await broker.receivesMessage('255');
  await ordersNow();
  broker.interactive.refusing = true;
  broker.interactive.cut();
  toasts.length = 0;
  desk().treat({ fill: 0 });
  await deliver(requestOf(LEAVING[0]!));
  desk().treat({ refuse, refusedBy: 'gateway' });
  await deliver(requestOf(LEAVING[2]!));
  // by a dealer, before any book was read
  desk().orders[0]!.quantity = 15;
  await pause(30_000);
  broker.interactive.refusing = false;
  expect(toasts.filter((text) => text.includes('is not in the order book'))).toHaveLength(1);
});

test('A leg that appears in a gap is not taken for the order that is missing', async () => {
  const { broker, toasts } = channel;
  const { world } = broker;
  Object.assign(world, { isSparing: true, hidesOwnNumbers: true });
  channel.logIn(true);
  await broker.receivesMessage('255');
  const request = requestOf({ name: '', share: 'ABCIND', quantity: 10, closes: 'ABCIND' });
  const scrip = world.scrip('1', String(request.TokenNo))!;
  const near = (factor: number) => String(Math.round((world.quote(scrip).last * factor) / 100) * 100);
  await ordersNow();
  broker.interactive.refusing = true;
  broker.interactive.cut();
  toasts.length = 0;
  desk().treat({ refuse, refusedBy: 'gateway' });
  await deliver(request);
  desk().treat({ fill: 'all' });
  await placeOrder(world, scrip, { 368: 'B', 491: '0', 498: '4', 492: near(0.9), 493: near(1.1) });
  await pause(30_000);
  broker.interactive.refusing = false;
  expect(
    toasts.filter((text) => /to sell 10 ABCIND at \S+ is not in the order book/.test(text)),
  ).toHaveLength(1);
});

test.each(
  [false, true].flatMap((hidesOwnNumbers) => [false, true].map((isKnown) => ({ hidesOwnNumbers, isKnown }))),
)(
  'An order from before the login that trades is none that has just left: %j',
  async ({ hidesOwnNumbers, isKnown }) => {
    const { broker } = channel;
    const { world } = broker;
    Object.assign(world, { isSparing: true, hidesOwnNumbers });
    channel.logIn(true);
    await broker.receivesMessage('255');
    const request = requestOf({ name: '', share: 'ABCIND', quantity: 10 });
    const scrip = world.scrip('1', String(request.TokenNo))!;
    const price = world.quote(scrip).last - 40 * scrip.tick;
    const terms = { 12: '10', 14: String(price + scrip.tick) };
    desk().treat({ told: isKnown ? undefined : 'never' });
    const before = await placeOrder(world, scrip, terms);
    await pause(100);
    lookAtBook();
    request.Price = price / 100;
    desk().treat({ of: String(request.ClientOrderNumber), arrivesLateMs: 300 });
    const news = new OrderNews(request);
    news.follow();
    await deliver(request);
    world.trade(scrip, price + scrip.tick, 10);
    const trades = () =>
      desk()
        .books(channel.session.account)
        .trades.filter(({ order }) => order === before);
    await expect.poll(trades).toHaveLength(1);
    if (!isKnown) broker.push(tradeConfirmation(trades()[0]!));
    await expect.poll(() => [before.status, orderOf(request)?.status]).toEqual(['EXECUTED', 'PENDING']);
    await pause(60_000);
    const read = standingOf(request, news.records).title;
    news.end();
    expect(read).toBe('Pending');
  },
);

test.each(
  [false, true].flatMap((hidesOwnNumbers) => [
    { hidesOwnNumbers, trades: 'the later one', place: 1 },
    { hidesOwnNumbers, trades: 'a part of the first', place: 0 },
  ]),
)(
  'Of two orders of which only a trade was told, the book says whose it was: $trades, own numbers hidden: $hidesOwnNumbers',
  async ({ hidesOwnNumbers, place }) => {
    const { broker } = channel;
    const { world } = broker;
    Object.assign(world, { isSparing: true, hidesOwnNumbers });
    channel.logIn(true);
    await broker.receivesMessage('255');
    await ordersNow();
    const sent = [20, 10].map((quantity) => requestOf({ name: '', share: 'ABCIND', quantity }));
    const scrip = world.scrip('1', String(sent[0]!.TokenNo))!;
    const price = world.quote(scrip).last - 40 * scrip.tick;
    const news: OrderNews[] = [];
    for (const [at, request] of sent.entries()) {
      request.Price = (price + (at === place ? scrip.tick : 0)) / 100;
      desk().treat({ of: String(request.ClientOrderNumber), told: 'never' });
      const each = new OrderNews(request);
      each.follow();
      news.push(each);
      await deliver(request);
      await expect.poll(() => orderOf(request)?.status).toBe('PENDING');
    }
    world.trade(scrip, price + scrip.tick, 10);
    const { trades } = desk().books(channel.session.account);
    const ofThis = () => trades.find(({ order }) => order === orderOf(sent[place]!));
    await expect.poll(ofThis).toBeDefined();
    broker.push(tradeConfirmation(ofThis()!));
    await pause(60_000);
    const read = news.map(({ order, records }) => standingOf(order, records).title);
    for (const each of news) each.end();
    expect(read).toEqual(place === 1 ? ['Pending', 'Executed'] : ['Part executed', 'Pending']);
  },
);

const EXECUTED = 'Executed: 10 ABCIND bought.';
/** What becomes of his order, and what he reads of it then. */
const HIS: [Treatment, string][] = [
  [{ fill: 'all' }, EXECUTED],
  [{ fill: 'all', told: 'never' }, EXECUTED],
  [{ fill: 0 }, 'Pending: It waits at the exchange.'],
  [{ refuse: 'Margin is short' }, 'Rejected: Margin is short'],
];
const LATE: [Treatment, string] = [{ refuse: 'It is late', refusedBy: 'gateway' }, 'Rejected: It is late'];

/** What he reads of one order, as soon as it says so, and still a while later. */
async function readAtLast(request: fn_OrderEntryRequest, reads: string, send: () => unknown) {
  const news = new OrderNews(request);
  news.follow();
  void deliver(request);
  await send();
  const read = () => {
    const { title, text } = standingOf(request, news.records);
    // what the book has told has none
    return `${title}: ${text.replace(/ at [\d,.]+\.$/, '.')}`;
  };
  for (let halves = 0; halves < 60 && read() !== reads; halves++) await pause(500);
  await pause(LAG_MS);
  news.end();
  return read();
}

async function logInWhere(numbersInNews: NamedNumbers): Promise<void> {
  const { broker } = channel;
  Object.assign(broker.world, { isSparing: false, hidesOwnNumbers: false, numbersInNews });
  onTestFinished(() => {
    broker.world.numbersInNews = undefined;
  });
  channel.logIn(true);
  await broker.receivesMessage('255');
  await ordersNow();
}

/** Both devices stand at one number: the other one orders more of the same share while his order is on its way. */
const OTHERS: [string, Treatment, typeof HIS][] = [
  ['trades', { fill: 'all' }, [...HIS, LATE]],
  ['is refused', { refuse }, [...HIS, LATE]],
  ['is refused by the gateway', { refuse, refusedBy: 'gateway' }, HIS],
];
test.each(
  OTHERS.flatMap(([other, treatment, his]) =>
    his.map(([his, reads], at) => ({
      ...{ other, treatment, his, reads },
      numbers: (['own', 'both'] as const)[at % 2]!,
    })),
  ),
)(
  'An order that hangs is none of another device, which $other: $reads (news name $numbers)',
  async ({ treatment, his, reads, numbers }) => {
    await logInWhere(numbers);
    const { world } = channel.broker;
    const request = requestOf(LEAVING[0]!);
    const of = String(request.ClientOrderNumber);
    desk().treat({ of, ...his, arrivesLateMs: 5000 });
    const read = await readAtLast(request, reads, async () => {
      await pause(100);
      world.startSession(channel.session.account);
      desk().treat({ of, ...treatment });
      // one that the gateway refuses never arrives
      const scrip = world.scrip('1', String(request.TokenNo))!;
      placeOrder(world, scrip, { 10: of, 12: '20' }).catch(() => {});
      await pause(1000);
    });
    expect(read).toBe(reads);
  },
);

test.each([
  { booked: { quantity: 8 }, reads: 'Executed: 8 ABCIND bought.' },
  { booked: { product: 'M' }, reads: EXECUTED },
])('An order that is booked otherwise is his all the same: $booked', async ({ booked, reads }) => {
  await logInWhere('both');
  const request = requestOf(LEAVING[0]!);
  desk().treat({ fill: 'all', lateMs: 5000 });
  const read = await readAtLast(request, reads, async () => {
    await expect.poll(() => orderOf(request)).toBeDefined();
    Object.assign(orderOf(request)!, booked);
  });
  expect(read).toBe(reads);
});
