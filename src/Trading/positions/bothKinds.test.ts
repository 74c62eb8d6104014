import { expect, onTestFinished, test } from 'vitest';
import { methods as services } from '../../../practice/services/netPosition';
import type { Call, Reply } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { turnClock } from '../../../tests/turnedClock';
import { ordersNow } from '../known/ordersNow';
import { DAILY, EXPIRY, type PositionType, readPositions } from '../known/readPositions';
import {
  beside,
  books,
  connect,
  desk,
  heldOf,
  openModel,
  pause,
  ROADS,
  scope,
  scrips,
  trade,
} from './fixture';

turnClock();

const SHARE = { segment: 1, symbol: 'ABCIND' };
const [BUY, SELL] = ['1', '2'];
let product = '';

/** He has looked at both kinds of positions, and then at neither. */
async function hold(quantity: number): Promise<void> {
  const scrip = desk.scrip(SHARE);
  const { positions } = books();
  positions.all.length = 0;
  positions.of(scrip, 'M').book('B', quantity, desk.broker.world.quote(scrip).last);
  desk.hearNews();
  onTestFinished(() => {
    Object.assign(beside, { type: undefined, meanwhile: () => {} });
  });
  Object.assign(beside, { single: SHARE, type: DAILY, meanwhile: () => {} });
  connect();
  await ordersNow();
  const model = await openModel();
  ({ product } = model.NpsList[0]!.ordered);
  model.DestroyView();
  await readPositions(EXPIRY);
  await pause(10_000);
}

/** Positions of one kind are so late from now on. */
async function keep(kind: PositionType, ms: number): Promise<void> {
  const answer = services['TradingJSONWCF.svc/GetNetPositionCalyrApp']!;
  const end = performance.now() + ms;
  let kept: Reply | undefined;
  desk.broker.behave('GetNetPositionCalyrApp', {
    answer: async (call: Call) => {
      if (call.fields['5023'] !== String(kind) || performance.now() > end) return answer(call);
      kept ??= await answer(call);
      return kept;
    },
  });
  await readPositions(kind);
}

async function convert(quantity: number): Promise<void> {
  const model = await openModel();
  const form = (await model.Convert(model.NpsList[0]!))!;
  form.OnChangeQty('Net Quantity');
  form.ModifiedQuantity = String(quantity);
  await form.OnSubmit(scope());
  model.DestroyView();
}

async function order(BuySell: 'BUY' | 'SELL', Qty: number): Promise<void> {
  desk.books.treat({ fill: 'all' });
  const form = await desk.open(desk.scrip(SHARE), { BuySell, Qty, ProductType: product, PageSource: 5 });
  await form.SubmitOrder();
  form.ConfirmOrder();
  await form.ending;
  await pause(1000);
}

async function orderElsewhere(side: string, quantity: number, treatment = {}): Promise<void> {
  desk.books.treat({ fill: 'all', ...treatment });
  await placeOrder(desk.broker.world, desk.scrip(SHARE), { 11: side, 12: String(quantity), 368: 'M' });
  await pause(20);
}

/** A trade in another contract. */
async function hearOfAnother(): Promise<void> {
  desk.books.treat({ fill: 'all' });
  await placeOrder(desk.broker.world, scrips()[0]!, { 12: '75' });
  await pause(500);
}

/** Each gives how many are left to close. */
const DAYS: Record<string, () => Promise<number>> = {
  async 'has converted a part, and a minute later sold another'() {
    await convert(20);
    await pause(60_000);
    await keep(EXPIRY, 2000);
    await orderElsewhere(SELL, 20);
    await readPositions(DAILY);
    beside.type = EXPIRY;
    return 20;
  },
  async 'has sold a part while a slow gateway refused to convert another'() {
    desk.books.treat({ refuse: 'Margin is short', lateMs: 4000 });
    const refused = convert(20);
    await pause(1500);
    await orderElsewhere(SELL, 20);
    await refused;
    await pause(5000);
    return 40;
  },
  async 'has converted a part and sold another at once, and one more after a gap'() {
    await keep(DAILY, 2800);
    const converted = convert(10);
    await pause(1000);
    await order('SELL', 10);
    await converted;
    await pause(3000);
    await readPositions(DAILY);
    connect();
    await pause(500);
    await orderElsewhere(SELL, 10, { bookedLateMs: 2000 });
    return 30;
  },
  async 'has converted a part while he looked at "Net position" for the first time since he sold some'() {
    await orderElsewhere(SELL, 10);
    await pause(4000);
    connect();
    beside.type = EXPIRY;
    desk.books.treat({ lateMs: 3000 });
    const converted = convert(10);
    await pause(1000);
    await readPositions(DAILY);
    await converted;
    await pause(5000);
    await orderElsewhere(SELL, 10, { bookedLateMs: 3000 });
    beside.type = DAILY;
    return 30;
  },
  async 'has converted all, which his portfolio does not show yet'() {
    await keep(EXPIRY, 2000);
    await convert(60);
    beside.type = EXPIRY;
    return 0;
  },
  async 'has bought here, and sold a part on another device while the connection was gone'() {
    await order('BUY', 20);
    beside.meanwhile = () => {
      const scrip = desk.scrip(SHARE);
      // not even the order book tells of it
      books().positions.of(scrip, 'M').book('S', 20, desk.broker.world.quote(scrip).last);
      connect();
    };
    return 60;
  },
  async 'has bought what his portfolio shows first, and then the order book'() {
    await orderElsewhere(SELL, 20);
    await readPositions(EXPIRY);
    await pause(3000);
    await orderElsewhere(BUY, 20, { toldLateMs: 1000 });
    await readPositions(EXPIRY);
    await ordersNow();
    await pause(1000);
    return 60;
  },
  async 'has bought right after his first look, and looks again a minute later'() {
    connect();
    await readPositions(DAILY);
    await orderElsewhere(BUY, 20);
    await pause(6000);
    await orderElsewhere(BUY, 20);
    await pause(50_000);
    await orderElsewhere(SELL, 20);
    await pause(7000);
    return 80;
  },
  async 'has sold a part, which "Net position" and the order book show before its message comes'() {
    await readPositions(DAILY);
    await keep(EXPIRY, 3000);
    await orderElsewhere(SELL, 20, { toldLateMs: 1000 });
    await readPositions(DAILY);
    await ordersNow();
    beside.type = EXPIRY;
    return 40;
  },
  async 'has bought right before his first look, and sold as many a minute later, which they show at once'() {
    connect();
    await orderElsewhere(BUY, 20, { toldLateMs: 800 });
    await readPositions(DAILY);
    await pause(65_000);
    await orderElsewhere(SELL, 20, { toldLateMs: 800 });
    await readPositions(DAILY);
    await pause(1000);
    return 60;
  },
  async 'has bought a part of an order, which they show before its message comes, and sold as many'() {
    await readPositions(DAILY);
    await orderElsewhere(BUY, 40, { fill: 20, toldLateMs: 1000 });
    await readPositions(DAILY);
    await ordersNow();
    await pause(10_000);
    await keep(EXPIRY, 5000);
    await orderElsewhere(SELL, 20);
    beside.type = EXPIRY;
    return 60;
  },
  async 'has bought what only "Net position" has from the first look on, and then sells a part'() {
    connect();
    await keep(EXPIRY, 1000);
    await orderElsewhere(BUY, 20, { told: 'never' });
    await readPositions(DAILY);
    await pause(4000);
    await readPositions(EXPIRY);
    await ordersNow();
    await hearOfAnother();
    await keep(DAILY, 5000);
    await orderElsewhere(SELL, 20);
    return 60;
  },
  async 'has sold all, and bought as many on another device while the connection was gone'() {
    await orderElsewhere(BUY, 20);
    await readPositions(EXPIRY);
    await order('SELL', 80);
    await pause(3000);
    await orderElsewhere(BUY, 80, { told: 'never' });
    connect();
    await pause(8000);
    await readPositions(DAILY);
    await hearOfAnother();
    beside.type = EXPIRY;
    return 80;
  },
};

test.each(Object.keys(DAYS))('Who closes all sells just what he holds, also who %s', async (day) => {
  await hold(60);
  const left = await DAYS[day]!();
  const sent = desk.sent.length;
  await ROADS['form']!();
  await trade();
  expect(desk.sent.slice(sent).map((fields) => fields['12'])).toEqual(left ? [String(left)] : []);
  expect(heldOf('ABCIND', 'M')).toBe(0);
});
