import { expect, onTestFinished, test, vi } from 'vitest';
import { conversionAnswer } from '../../../practice/orders/notifications';
import { positionRecords } from '../../../practice/services/netPosition';
import { reply, type Scrip } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { turnClock } from '../../../tests/turnedClock';
import { Attempt } from '../../Common/attempt';
import { Global } from '../../Common/Global';
import { fn_UpdateProductType } from '../../Common/login/loginTerms';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { fn_OnlineResponse } from '../../communicator/records';
import { DAILY, NOT_READ } from '../known/readPositions';
import { type OrderNews, standingOf } from '../order';
import { untilQuoted } from '../order/fixture';
import { fn_BulkOrderEntryModel } from './bulkOrders';
import { SquareOffAll } from './closeAll';
import { stopsStay } from './closing';
import {
  askToClose,
  beside,
  books,
  client,
  desk,
  heldOf,
  hold,
  openModel,
  pause,
  ROADS,
  scope,
  scrips,
  sell,
  setMarkets,
  squareOff,
  trade,
} from './fixture';
import { Held } from './held';
import { inShort } from './severalOrders';
import type { BulkOrders } from './squareOff';

turnClock();

test('A stop loss that somebody has placed while "Close all" asked is named when the orders have left', async () => {
  hold(true);
  const closing = await askToClose('ALL');
  expect(closing.stops).toEqual([]);
  await sell({ 72: '4', 14: '0', 15: '100' });
  await closing.send(scope());
  closing.drop();
  expect(closing.stops.map(stopsStay).join()).toMatch(/NIFTY .* on NSE stays.*ABCIND stays/);
});

test.each(['told', 'untold'])(
  'A share that was sold a moment ago under its other symbol is not sold again: %s',
  async (news) => {
    const { world } = desk.broker;
    const [here, there] = [
      { segment: 1, symbol: 'KAVERISTL' },
      { segment: 3, symbol: 'KAVERI' },
    ].map((wanted) => desk.scrip(wanted));
    const { positions } = books();
    positions.all.length = 0;
    positions.of(here!, 'M').book('B', 60, world.quote(here!).last);
    if (news === 'told') desk.hearNews();
    beside.meanwhile = async () => {
      desk.books.treat({ fill: 'all', bookedLateMs: 700 }, 2);
      const order = await placeOrder(world, there!, { 11: '2', 12: '60', 368: 'M' });
      await expect.poll(() => order.traded, { interval: 2 }).toBe(60);
    };
    beside.single = here!;
    await ROADS['form']!();
    await pause(800);
    expect([here!, there!].map((scrip) => positions.of(scrip, 'M').netQuantity)).toEqual([60, -60]);
  },
);

test('What has been closed is held until the positions show it', async () => {
  hold(true);
  desk.hearNews();
  beside.single = scrips()[0]!;
  beside.meanwhile = () => desk.books.treat({ fill: 'all', bookedLateMs: 2000 });
  const { positions } = (await Held.now(DAILY))!;
  const { Whole } = positions.find(({ ScripDetail }) => ScripDetail.Symbol === 'NIFTY')!;
  await ROADS['form']!();
  const isHeld = async () => {
    await Held.now(DAILY);
    return Attempt.isUnderWay(Whole);
  };
  await expect.poll(() => desk.books.trades.length, { interval: 1 }).toBe(1);
  await pause(50);
  expect([await isHeld(), heldOf('NIFTY', 'M')]).toEqual([true, 150]);
  await expect.poll(() => heldOf('NIFTY', 'M'), { interval: 5 }).toBe(0);
  expect(await isHeld()).toBe(false);
});

test.each([
  ['form', 'buys', 3000],
  ['form', 'sells', 750],
  ['all', 'buys', 3000],
  ['all', 'sells', 750],
])(
  'By "%s" a client gets out of what is his for sure while an order that %s the same trades all the time',
  async (road, does, least) => {
    const { world } = desk.broker;
    beside.single = scrips()[0]!;
    const future = desk.scrip(beside.single);
    hold(true);
    books().positions.of(future, 'M').book('B', 2850, world.quote(future).last);
    desk.hearNews();
    desk.books.treat({ fill: 'all', bookedLateMs: 700 }, 1000);
    const trades = setInterval(() => {
      void placeOrder(world, future, { 11: does === 'buys' ? '1' : '2', 12: '75', 368: 'M' });
    }, 400);
    onTestFinished(() => clearInterval(trades));
    beside.meanwhile = () => {};
    await pause(900);
    const askedAt = performance.now();
    const leaves = ROADS[road]!();
    const closed = () => Math.max(0, ...desk.sent.map((order) => Number(order['12'])));
    await expect.poll(closed, { interval: 5 }).toBeGreaterThanOrEqual(least);
    expect(performance.now() - askedAt).toBeLessThan(9000);
    clearInterval(trades);
    await leaves;
    await pause(800);
    expect(heldOf('NIFTY', 'M')).toBeGreaterThanOrEqual(0);
  },
);

test('What the broker has made another product a moment ago is not sold, though the positions lag behind', async () => {
  const { world } = desk.broker;
  beside.single = scrips()[0]!;
  const future = desk.scrip(beside.single);
  hold(true);
  desk.hearNews();
  beside.meanwhile = () => {
    world.push(conversionAnswer(252, future, 150, 'D', 'PENDING'), 'interactive', client().userId);
    const { positions } = books();
    world.after(700, () => void positions.convert(positions.of(future, 'M'), 'D', 'B', 150));
  };
  await ROADS['form']!();
  await pause(700);
  expect([heldOf('NIFTY', 'M'), heldOf('NIFTY', 'D')]).toEqual([0, 150]);
  expect(desk.desk.alerts.at(-1)).toMatch(/hold 150 in Carry forward. The order was not sent/);
});

test('Who converts a position is asked about the orders that would open it anew', async () => {
  hold(true);
  await sell();
  const model = await openModel();
  const position = model.NpsList.find(({ ScripDetail }) => ScripDetail.Symbol === 'NIFTY');
  const form = (await model.Convert(position!))!;
  Global.Popup.showConfirm = (_title, text, _yes, no) => {
    desk.desk.alerts.push(String(text));
    no?.();
    return undefined as never;
  };
  await form.OnSubmit(scope());
  expect(desk.desk.alerts[0]).toMatch(
    /^An order for 75 of NIFTY .* on NSE stays: cancel it, or a new position opens/,
  );
  desk.broker.behave('GetOrderBookCalyrApp', { answer: 'error' });
  await (await model.Convert(position!))!.OnSubmit(scope());
  expect(desk.desk.alerts.join()).toMatch(/Your pending orders could not be read; what they were to close/);
  expect(heldOf('NIFTY', 'M')).toBe(150);
});

test('Who has hesitated converts no more than is still held', async () => {
  hold(true);
  await sell();
  const model = await openModel();
  const position = model.NpsList.find(({ ScripDetail }) => ScripDetail.Symbol === 'NIFTY');
  const { showConfirm } = Global.Popup;
  Global.Popup.showConfirm = (...question) => {
    const future = scrips()[0]!;
    books().positions.of(future, 'M').book('S', 75, desk.broker.world.quote(future).last);
    return showConfirm(...question);
  };
  onTestFinished(() => {
    Global.Popup.showConfirm = showConfirm;
  });
  await (await model.Convert(position!))!.OnSubmit(scope());
  expect(desk.desk.alerts.at(-1)).toMatch(/^Only 75 of this position are left\./);
  expect([heldOf('NIFTY', 'M'), heldOf('NIFTY', 'D')]).toEqual([75, 0]);
});

test('Who converts some lots is not asked about orders that close the others, also where positions count units', async () => {
  const records = positionRecords(desk.broker.world);
  onTestFinished(() => {
    records.inUnits = false;
  });
  records.inUnits = true;
  const scrip = desk.scrip({ segment: 13, instrument: 'FUTCUR' });
  const { positions } = books();
  const { last } = desk.broker.world.quote(scrip);
  positions.all.length = 0;
  positions.of(scrip, 'M').book('B', 3, last);
  await placeOrder(desk.broker.world, scrip, {
    11: '2',
    12: '1',
    14: String(last + 20 * scrip.tick),
    368: 'M',
  });
  const model = await openModel();
  const form = (await model.Convert(model.NpsList[0]!))!;
  form.ModifiedQuantity = String(2 * scrip.lot);
  await form.OnSubmit(scope());
  expect(desk.desk.alerts).toEqual([]);
});

test('Who leaves the bulk screen while its orders are being sent reads that they are on their way', async () => {
  hold(true);
  const model = new fn_BulkOrderEntryModel(scope(), (await squareOff({ symbol: 'ABCIND' })) as BulkOrders);
  desk.broker.behave('ProcessCommRequest', { delay: 300 });
  await model.OnSubmitBulkOrder();
  model.DestroyView();
  expect(desk.desk.alerts.at(-1)).toMatch(/^Your orders are on their way/);
  await expect.poll(() => desk.books.orders.length).toBe(2);
  await trade();
});

test('Who taps before the first price has come closes at the one that comes', async () => {
  hold(true);
  const bulk = { ...((await squareOff({ symbol: 'ABCIND' })) as BulkOrders), SelectedRowLTP: '' };
  const model = new fn_BulkOrderEntryModel(scope(), bulk);
  onTestFinished(() => model.DestroyView());
  expect(model.arrBOEData.map(({ order }) => inShort(order))).toEqual(['Sell 60', 'Sell 40']);
  await model.OnSubmitBulkOrder();
  expect(desk.desk.alerts.pop()).toMatch(/^Please enter Limit Price\. for Row 1<br>/);
  await expect.poll(() => model.arrBOEData.every(({ LTP }) => Number(LTP) > 0), { interval: 5 }).toBe(true);
  await model.OnSubmitBulkOrder();
  await expect.poll(() => desk.sent.length).toBe(2);
  expect(desk.sent.every((sent) => Number(sent[14]) > 0)).toBe(true);
  await trade();
});

test('Who edits an order before the first price has come gets that one, and plus makes none of nothing', async () => {
  hold(true);
  const bulk = { ...((await squareOff({ symbol: 'ABCIND' })) as BulkOrders), SelectedRowLTP: '' };
  const answersAgain = desk.broker.behave('ProcessCommRequest', { delay: 100 });
  const model = new fn_BulkOrderEntryModel(scope(), bulk);
  onTestFinished(() => model.DestroyView());
  model.ModifyOrderDetails(model.arrBOEData[0]!);
  const form = model.OrderModel!;
  form.AddSubPrice('SelPrice', 1);
  expect(form.SelPrice).toBe('');
  answersAgain();
  await expect.poll(() => Number(form.SelPrice), { interval: 5 }).toBeGreaterThan(1000);
});

const FORMS = ['form', 'bulk'];

test.each(FORMS)(
  'Who closes by the "%s" reads when his orders could not be read, and later what they are',
  async (road) => {
    hold(true);
    beside.single = scrips()[1]!;
    beside.meanwhile = () => desk.broker.behaveWell();
    await sell({ 72: '4', 14: '0', 15: '100' });
    const opened: { later?: Promise<string> }[] = [];
    ScenaGlobal.State.go = async (_screen, parameters) => opened.push(parameters as object) > 0;
    desk.broker.behave('GetOrderBookCalyrApp', { answer: 'error' });
    expect(await ROADS[road]!()).toMatch(/Your pending orders could not be read; what they close/);
    expect(await opened[0]!.later).toMatch(/^A stop loss for 1 of ABCIND stays/);
    await trade();
  },
);

const slow = FORMS.flatMap((road) =>
  [
    [1100, 1100],
    [4000, 4000],
    [0, 9000],
  ].map((delays) => [road, delays] as const),
);

test.each(slow)(
  'Slow answers hide no order from who closes by the "%s": orders and positions after %j ms',
  async (road, delays) => {
    hold(true);
    beside.single = scrips()[1]!;
    beside.meanwhile = () => desk.broker.behaveWell();
    await sell({ 72: '4', 14: '0', 15: '100' });
    const text = () => ROADS[road]!();
    for (const [at, method] of ['GetOrderBookCalyrApp', 'GetNetPositionCalyrApp'].entries())
      desk.broker.behave(method, { delay: delays[at]! });
    expect(await text()).toMatch(/A stop loss for 1 of ABCIND stays/);
    await trade();
  },
);

test.each([
  ['sold more than he had', 'are short 150 of NIFTY* in Intraday', { S: 300 }, {}],
  [
    'made it another product',
    'hold nothing of NIFTY* in Intraday and hold 150 in Carry forward',
    { S: 150 },
    { B: 150 },
  ],
])('When somebody has %s, the client reads what he holds', async (_what, held, intraday, lasting) => {
  hold(true);
  beside.single = scrips()[0]!;
  beside.meanwhile = () => {
    for (const [product, trades] of [
      ['M', intraday],
      ['D', lasting],
    ] as const)
      for (const [side, quantity] of Object.entries(trades))
        books()
          .positions.of(beside.single as Scrip, product)
          .book(side as 'B' | 'S', quantity, 2_000_000);
  };
  for (const road of ['form', 'all']) {
    hold(true);
    await ROADS[road]!();
    const read = desk.desk.alerts.at(-1)!.replace(/ \d\d [A-Z]{3}\S+ on NSE/g, '*');
    expect(read).toContain(`This position has changed: you ${held}. The order was not sent.`);
  }
  await trade();
});

test('When the market opens before the "Yes", nothing of what was to wait for it is sent', async () => {
  hold(true);
  await setMarkets('2');
  const model = await openModel();
  const positions = (await model.PositionsNow()) ?? [];
  const closing = await SquareOffAll.of(positions, 'ALL', model.selectedPostype, []);
  await setMarkets('1');
  await closing.send(scope());
  expect(desk.desk.alerts.join()).toMatch(/^NIFTY [^:]*: The market has opened\. It was not sent\.$/);
  expect(desk.sent).toEqual([]);
});

test.each(['leaves the form', 'has no answer', 'stays'])(
  'Who %s reads that a stop loss stays, and that less was left to close',
  async (way) => {
    hold(true);
    await sell({ 72: '4', 14: '0', 15: '100' });
    const [future] = scrips();
    const form = desk.blank();
    form.PopulateOE(await squareOff(future!));
    await untilQuoted(form);
    await form.SubmitOrder();
    books().positions.of(future!, 'M').book('S', 75, desk.broker.world.quote(future!).last);
    if (way === 'has no answer') desk.broker.behave('ProcessCommRequest', { answer: 'cut', times: 1 });
    const opened: { news?: OrderNews; note?: string }[] = [];
    ScenaGlobal.State.go = async (_screen, parameters) => opened.push(parameters as object) > 0;
    form.ConfirmOrder();
    if (way === 'leaves the form') form.DestroyView();
    await form.ending;
    await pause(10);
    const { note, news } = opened[0] ?? {};
    expect([...desk.desk.alerts, note].join()).toMatch(
      /Only 75 of 150 were left to close\. A stop loss for 75 of NIFTY .* on NSE stays/,
    );
    if (way === 'stays')
      expect(standingOf(news!.order, [{ MsgCode: '124', Quantity: 75 } as fn_OnlineResponse])).toMatchObject({
        title: 'Executed',
      });
    await trade();
  },
);

test('Who has left the form sells at the price of the moment in which it is known what is left', async () => {
  hold(true);
  const [future] = scrips();
  const form = desk.blank();
  form.PopulateOE(await squareOff(future!));
  await untilQuoted(form);
  form.SelOrderTypeMod = 'MARKET';
  form.OnOrderTypesChange();
  await form.SubmitOrder();
  desk.broker.behave('GetNetPositionCalyrApp', { delay: 200 });
  form.ConfirmOrder();
  form.DestroyView();
  await pause(100);
  const { world } = desk.broker;
  world.trade(future!, world.quote(future!).last - 100 * future!.tick, 75);
  const bid = String(world.quote(future!).bids[0]!.price);
  await form.ending;
  expect(desk.sent.at(-1)).toMatchObject({ 11: '2', 72: '2', 14: bid });
  await trade();
  // nobody has told what became of it: the next client closes the same position
  await expect.poll(() => Attempt.isUnderWay(form.closes!.key), { timeout: 5000 }).toBe(false);
});

test('Without an answer nobody reads that his position can be neither closed nor converted', async () => {
  hold(true);
  const model = await openModel();
  const position = model.NpsList.find(({ IsCombined, Net_Qty }) => IsCombined && Net_Qty === 100);
  desk.broker.behave('GetBulkOrderEntryScripCalyrApp', { answer: 'error' });
  await model.SquareOff(position!);
  expect(await model.Convert(position!)).toBeUndefined();
  // a broker who names no exchange allows none
  desk.broker.behave('GetBulkOrderEntryScripCalyrApp', { answer: reply('') });
  expect(await model.Convert(position!)).toBeUndefined();
  expect(desk.desk.alerts).toEqual([NOT_READ, NOT_READ, 'Position conversion not allowed']);
});

test('Shares on two exchanges are closed under a name that futures have for another product', async () => {
  fn_UpdateProductType('INTRADAY:DELIVERY');
  const { positions } = books();
  positions.all.length = 0;
  for (const share of scrips().slice(1)) positions.of(share, 'D').book('B', 60, 2_000_000);
  const { CombinedData } = (await squareOff({ symbol: 'ABCIND' })) as BulkOrders;
  expect(CombinedData).toHaveLength(2);
});

test('A contract does not wait for the trades of others on its underlying', async () => {
  hold(true);
  desk.hearNews();
  const { world } = desk.broker;
  const option = desk.scrip({ segment: 2, instrument: 'OPTIDX', symbol: 'NIFTY' });
  const position = books().positions.of(option, 'M');
  position.book('B', 150, world.quote(option).last);
  desk.books.treat({ fill: 'all', bookedLateMs: 3000 });
  await placeOrder(world, option, { 11: '2', 12: '75', 368: 'M' });
  beside.single = scrips()[0]!;
  beside.meanwhile = () => {};
  await ROADS['form']!();
  expect([desk.sent.length, position.netQuantity]).toEqual([1, 150]);
  await trade();
});

test('A conversion that finds no quiet moment while its position trades is given up, and keeps nobody from getting out', async () => {
  hold(true);
  desk.hearNews();
  const [future] = scrips();
  const model = await openModel();
  const position = model.NpsList.find(({ ScripDetail }) => ScripDetail.Symbol === 'NIFTY')!;
  const form = (await model.Convert(position))!;
  desk.books.treat({ fill: 'all', bookedLateMs: 3000 }, 1000);
  let looks = 0;
  const clock = performance.now.bind(performance);
  vi.spyOn(performance, 'now').mockImplementation(() => clock() + (looks > 1 ? 10_000 : 0));
  const look = Held.now.bind(Held);
  vi.spyOn(Held, 'now').mockImplementation(async (...asked) => {
    looks++;
    const order = await placeOrder(desk.broker.world, future!, { 11: '1', 12: '75', 368: 'M' });
    await expect.poll(() => order.traded, { interval: 2 }).toBe(75);
    return look(...asked);
  });
  onTestFinished(() => void vi.restoreAllMocks());
  await form.OnSubmit(scope());
  expect(desk.desk.alerts.join()).toContain('Your own order is trading this position now. ');
  expect(Attempt.isUnderWay(position.Whole)).toBe(false);
});

test('Who closes a position before its first price has come reads that price, and is not asked for one', async () => {
  hold(true);
  const text = await squareOff(scrips()[0]!);
  const form = desk.blank();
  desk.broker.behave('ProcessCommRequest', { delay: 300, times: 1 });
  form.PopulateOE(text);
  expect(form.SelPrice).toBe('');
  expect([await form.SubmitOrder(), desk.desk.alerts]).toEqual([true, []]);
  expect(Number(form.SelPrice)).toBe(form.BuyPrice);
});

test('Before what lies on two exchanges is closed, the client reads which contract it is', async () => {
  const { positions } = books();
  positions.all.length = 0;
  const future = desk.scrip({ segment: 13, instrument: 'FUTCUR' });
  const { symbol = '', expiry } = future;
  const there = desk.scrip({ segment: 38, instrument: 'FUTCUR', symbol, expiry });
  for (const scrip of [future, there])
    positions.of(scrip, 'M').book('B', 2, desk.broker.world.quote(scrip).last);
  const model = new fn_BulkOrderEntryModel(scope(), (await squareOff({ symbol })) as BulkOrders);
  onTestFinished(() => model.DestroyView());
  await expect.poll(() => model.arrBOEData.every(({ LTP }) => Number(LTP) > 0), { interval: 5 }).toBe(true);
  await model.OnSubmitBulkOrder();
  const terms = `${symbol} \\d\\d [A-Z]{3}&#39;\\d\\d`;
  expect(desk.desk.alerts[0]).toMatch(
    new RegExp(`<br>Sell 2 lots ${terms} on NSE at [^<]*<br>Sell 2 lots ${terms} on BSE at`),
  );
  await trade();
});
