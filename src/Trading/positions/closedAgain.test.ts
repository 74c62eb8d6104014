import { expect, onTestFinished, test } from 'vitest';
import type { Order, Treatment } from '../../../practice/orders/order';
import type { NamedNumbers } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { turnClock } from '../../../tests/turnedClock';
import { Global } from '../../Common/Global';
import { SendLogOut } from '../../Common/login/sessionEnd';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { clientId } from '../../communicator/orderNumbers';
import { ordersNow } from '../known/ordersNow';
import { DAILY, EXPIRY, readPositions } from '../known/readPositions';
import {
  beside,
  books,
  client,
  connect,
  desk,
  heldOf,
  openModel,
  pause,
  ROADS,
  refuseInPart,
  trade,
} from './fixture';

turnClock();

const SHARE = { segment: 1, symbol: 'ABCIND' };

interface Situation {
  /** He has looked at his positions for so long. */
  lookedMs?: number;
  isTold?: false;
  /** Between his two closings. */
  between?: () => unknown;
}

async function logInAnew(): Promise<void> {
  const account = client();
  await SendLogOut('menu');
  await expect.poll(() => Global.IsGuestUser, { interval: 2 }).toBe(true);
  await desk.logIn(account);
}

function holdShares(): void {
  const scrip = desk.scrip(SHARE);
  const { positions } = books();
  positions.all.length = 0;
  positions.of(scrip, 'M').book('B', 60, desk.broker.world.quote(scrip).last);
  desk.hearNews();
  beside.single = SHARE;
  beside.meanwhile = () => {};
  beside.type = undefined;
}

const SITUATIONS: Record<string, Situation> = {
  'who has logged in anew': { between: logInAnew },
  'whose connection was gone for a moment': { between: connect },
  'who hears nothing of his trades': { isTold: false },
  'who has only just opened his positions': { lookedMs: 0 },
  'who closes them from his portfolio the second time': {
    between() {
      beside.type = EXPIRY;
    },
  },
};

test.each(
  ['form', 'bulk', 'all'].flatMap((road) => Object.keys(SITUATIONS).map((name) => [road, name] as const)),
)('By "%s" nobody closes a second time what positions still show, also %s', async (road, situation) => {
  const { lookedMs = 4000, isTold = true, between } = SITUATIONS[situation]!;
  holdShares();
  desk.books.lagMs = 12_000;
  await openModel();
  await pause(lookedMs);
  desk.books.treat({ fill: 'all', ...(!isTold && { told: 'never' }) });
  await ROADS[road]!();
  await expect.poll(() => desk.books.orders[0]?.status, { interval: 2 }).toBe('EXECUTED');
  await between?.();
  await pause(4000);
  await ROADS[road]!();
  await trade();
  await pause(12_100);
  expect(heldOf('ABCIND', 'M')).toBe(0);
});

test('Who closes twice sells once, though his first order takes a second to reach the exchange', async () => {
  holdShares();
  desk.books.treat({ fill: 'all', lateMs: 1000 });
  await ROADS['form']!();
  await ROADS['form']!();
  await pause(1100);
  await trade();
  expect(heldOf('ABCIND', 'M')).toBe(0);
});

/** Another order of his, which waits. */
async function order(product = '', BuySell = 'SELL', Qty = 30): Promise<Order> {
  desk.books.treat({ fill: 0 });
  const ProductType = product || (await openModel()).NpsList[0]!.ordered.product;
  const known = desk.books.orders.length;
  const form = await desk.open(desk.scrip(SHARE), { BuySell, Qty, ProductType, PageSource: 5 });
  await form.SubmitOrder();
  form.ConfirmOrder();
  await expect.poll(() => desk.books.orders[known]?.status, { interval: 2 }).toBe('PENDING');
  return desk.books.orders[known]!;
}

test.each<[string, 'never' | undefined, NamedNumbers | undefined]>([
  ['the broker has sold a part without a word', 'never', undefined],
  ['another device has sold a part, and the news name no number of the gateway', undefined, 'own'],
])(
  'Who logs in anew right after an order closes what he still holds, also where %s',
  async (_, told, named) => {
    const { world } = desk.broker;
    world.numbersInNews = named;
    onTestFinished(() => {
      world.numbersInNews = undefined;
    });
    holdShares();
    connect();
    const model = await openModel();
    await pause(10_000);
    desk.books.treat({ fill: 'all', ...(told && { told }) });
    await placeOrder(world, desk.scrip(SHARE), { 11: '2', 12: '30', 368: 'M' });
    await pause(5000);
    await model.Load();
    await order();
    await logInAnew();
    await openModel();
    await pause(5000);
    desk.books.treat({ fill: 'all' });
    await ROADS['form']!();
    await expect.poll(() => heldOf('ABCIND', 'M'), { interval: 5 }).toBe(0);
  },
);

/** So much of an order trades, and no more. */
function tradePart(part: Order, quantity: number): void {
  const gain = (part.side === 'B' ? -5 : 5) * part.scrip.tick;
  part.treatment = {};
  desk.broker.world.trade(part.scrip, part.price + gain, quantity);
  part.treatment = { fill: 0 };
}

test.each<[string, { before?: () => unknown; after?: (first: Order) => unknown }]>([
  ['has ordered it in another product before', { before: () => order('DELIVERY') }],
  ['has an order that trades on after it', { after: (first) => tradePart(first, 10) }],
])('Who logs in anew closes all that he holds, also who %s', async (_, { before, after }) => {
  holdShares();
  connect();
  const model = await openModel();
  await pause(10_000);
  const first = await order();
  await before?.();
  tradePart(first, 20);
  await pause(5000);
  await model.Load();
  await order();
  await logInAnew();
  await openModel();
  after?.(first);
  await pause(1000);
  desk.books.treat({ fill: 'all' });
  await ROADS['form']!();
  await expect.poll(() => heldOf('ABCIND', 'M'), { interval: 5 }).toBe(0);
});

test('Who has bought and sold again what his portfolio has not shown yet closes all of it after a gap', async () => {
  holdShares();
  connect();
  await ordersNow();
  await readPositions(EXPIRY);
  const model = await openModel();
  await pause(10_000);
  for (const side of ['BUY', 'SELL']) {
    tradePart(await order('', side), 30);
    await pause(1000);
    await model.Load();
  }
  connect();
  beside.type = EXPIRY;
  desk.books.treat({ fill: 'all' });
  await ROADS['all']!();
  await expect.poll(() => heldOf('ABCIND', 'M'), { interval: 5 }).toBe(0);
});

async function tradeElsewhere(side: string, treatment: Treatment = {}): Promise<void> {
  desk.books.treat({ fill: 'all', ...treatment });
  await placeOrder(desk.broker.world, desk.scrip(SHARE), { 11: side, 12: '10', 368: 'M' });
  await pause(500);
}

test.each<[string, number, () => Promise<unknown>]>([
  ['do not show yet what he has sold elsewhere', 8600, () => tradeElsewhere('2')],
  [
    'do not show yet what he has bought and sold elsewhere',
    8600,
    () => tradeElsewhere('1').then(() => tradeElsewhere('2')),
  ],
  [
    'have shown what he has sold elsewhere before its message came',
    0,
    () => tradeElsewhere('2', { toldLateMs: 2000 }),
  ],
  [
    'do not show yet what the first order book has told before its message came',
    2000,
    async () => {
      await logInAnew();
      connect();
      await readPositions(DAILY);
      await pause(3000);
      const { world } = desk.broker;
      const { push } = world;
      world.push = (...news) => void setTimeout(() => push(...news), 1000);
      await tradeElsewhere('2');
      await pause(600);
      world.push = push;
    },
  ],
])('Who sells a part while his positions %s closes just the rest after a gap', async (_, lagMs, trade) => {
  holdShares();
  connect();
  await ordersNow();
  const model = await openModel();
  const { product } = model.NpsList[0]!.ordered;
  model.DestroyView();
  await pause(10_000);
  desk.books.lagMs = lagMs;
  await trade();
  await readPositions(DAILY);
  await pause(1900);
  tradePart(await order(product, 'SELL', 10), 10);
  await pause(lagMs / 2);
  connect();
  desk.books.treat({ fill: 'all' });
  await ROADS['all']!();
  await pause(lagMs + 100);
  expect(heldOf('ABCIND', 'M')).toBe(0);
});

test('Who logs in anew closes all, also what he has bought and sold at once before', async () => {
  holdShares();
  connect();
  const [position] = (await openModel()).NpsList;
  await pause(10_000);
  desk.books.treat({ fill: 'all' });
  await placeOrder(desk.broker.world, desk.scrip(SHARE), { 11: '1', 12: '10', 368: 'M' });
  tradePart(await order(position!.ordered.product), 5);
  await logInAnew();
  await openModel();
  await pause(3000);
  desk.books.treat({ fill: 'all' });
  await ROADS['form']!();
  await expect.poll(() => heldOf('ABCIND', 'M'), { interval: 5 }).toBe(0);
});

test.each([
  [0, 'before'],
  [5000, 'before'],
  [0, 'after'],
])(
  'Who logs in anew closes all, also what is left when an order sells as many as one before: first look after %i ms, the book read %s it',
  async (firstMs, isRead) => {
    const sell = async () => {
      desk.books.treat({ fill: 'all', told: 'never' });
      await placeOrder(desk.broker.world, desk.scrip(SHARE), { 11: '2', 12: '15', 368: 'M' });
    };
    holdShares();
    // nothing tells of orders
    desk.broker.world.push = () => {};
    await sell();
    await pause(10_000);
    await logInAnew();
    if (isRead === 'before') await ordersNow();
    await pause(firstMs);
    const model = await openModel();
    await pause(6000);
    await sell();
    await pause(1000);
    await model.Load();
    if (isRead === 'before') await pause(1000);
    desk.books.treat({ fill: 'all' });
    await ROADS['form']!();
    await expect.poll(() => heldOf('ABCIND', 'M'), { interval: 5 }).toBe(0);
  },
);

test('Who logs in anew closes all, also where the order book tells of a trade before its message comes', async () => {
  const { world } = desk.broker;
  holdShares();
  const { push } = world;
  world.push = (...news) => void setTimeout(() => push(...news), 2000);
  onTestFinished(() => {
    world.push = push;
  });
  const first = await order();
  await pause(20_000);
  await logInAnew();
  desk.books.lagMs = 3000;
  await openModel();
  tradePart(first, 20);
  await ordersNow();
  desk.books.treat({ fill: 'all' });
  await ROADS['form']!();
  await expect.poll(() => heldOf('ABCIND', 'M'), { interval: 5 }).toBe(0);
});

test('Who logs in anew closes all, also what trades that nobody could read for long have left', async () => {
  holdShares();
  await refuseInPart(desk.scrip(SHARE));
  await logInAnew();
  await openModel();
  for (let reading = 0; reading < 3; reading++) {
    await ordersNow();
    await pause(5000);
  }
  desk.broker.behave('GetTradeBookCalyrApp', {});
  await ROADS['form']!();
  await trade();
  await expect.poll(() => heldOf('ABCIND', 'M'), { interval: 5 }).toBe(0);
});

test.each([{}, [null], [{ at: Date.now() }]])(
  'Positions are shown whatever another version has kept of them: %j',
  async (kept) => {
    holdShares();
    ScenaGlobal.SafeStorage.setObject(`${clientId()}_BeforeOrders`, kept);
    expect((await openModel()).NpsList).toHaveLength(1);
  },
);
