import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { Order } from '../../../practice/orders/order';
import { stopLosses } from '../../../practice/services/orderEntry';
import type { Fields, Scrip } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { takeFailures } from '../../../tests/setup';
import { Global } from '../../Common/Global';
import { fn_UpdateProductType, forgetLoginTerms } from '../../Common/login/loginTerms';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { loadOrders } from '../known/bookRequest';
import { type OrderRow, readOrderRow } from '../known/orderRecord';
import { quantityAndPrice } from '../known/orderWords';
import { DAILY } from '../known/readPositions';
import { readTrade, tradesByOrder } from '../known/tradeRecord';
import { isQuoted, openOrderDesk } from '../order/fixture';
import type { fn_OrderEntryViewModel } from '../order/model';
import { readOrderText } from '../order/readOrderText';
import { Held } from '../positions/held';
import { CancelOrders, ExitOption, withdrawalDetails } from './cancellation';
import { convertPosition } from './conversion';
import { modificationText } from './modification';
import { fn_OrderBookViewModel } from './orderBook';
import { PopulateOEFromOB as openTillDate } from './tillDateActions';
import { fn_GTDOrderBookViewModel } from './tillDateBook';

const desk = openOrderDesk();
const share = () => desk.scrip({ segment: 1, symbol: 'ABCIND' });
const place = (given?: Fields) => placeOrder(desk.broker.world, share(), given);
const near = (factor: number) =>
  String(Math.round((desk.broker.world.quote(share()).close * factor) / 100) * 100);

beforeEach(() => {
  const { world } = desk.broker;
  world.trade(share(), world.quote(share()).close, 1);
});

/** An order that waits for a lower price. */
const placeWaiting = () => place({ 14: near(0.95) });

/** A bracket order whose main leg has traded: its stop loss and its target wait. */
async function placeBracket(): Promise<Order> {
  desk.books.treat({ fill: 'all' });
  const order = await place({ 368: 'B', 491: '0', 498: '4', 492: near(0.9), 493: near(1.1) });
  await expect.poll(() => order.cover?.profit?.status).toBe('PENDING');
  return order;
}

async function openBook() {
  const model = new fn_OrderBookViewModel(ScenaGlobal.RootScope.child());
  onTestFinished(() => model.DestroyView());
  await model.GetOrderBook();
  return model;
}

async function bookedRow(order: Order): Promise<OrderRow> {
  const { OrdList } = await openBook();
  return OrdList.find((row) => row.orderGatewayID === order.gatewayNumber)!;
}

/** One record of the book, with other fields by their position. */
async function recordWith(changes: Record<number, string>, data: Record<number, string> = {}) {
  const page = await loadOrders();
  const fields = page!.records[0]!.split('|');
  const last = fields.pop()!.split(',');
  Object.assign(fields, changes);
  Object.assign(last, data);
  return [...fields, last.join(',')].join('|');
}

const answerWith = (ResponseString: string) =>
  desk.broker.behave('GetOrderBookCalyrApp', {
    answer: { ResponseStatus: true, ResponseCode: '', ResponseString },
  });

describe('The order book', () => {
  test('shows a bracket order with its legs and what may be done with it', async () => {
    await placeBracket();
    await placeWaiting();
    const { OrdList } = await openBook();
    expect(OrdList.map((row) => [row.BracketOrderData.length, row.isPending, row.CancelFlag])).toEqual([
      [0, true, 'True'],
      [2, true, ''],
    ]);
  });

  test('leaves out what cannot be read; an exit ends the changes of a bracket order and opens its conversion', async () => {
    await placeWaiting();
    const bracket = { 11: 'BRACKET ORDER', 3: '' };
    const leg = (indicator: string, status = 'PENDING') =>
      recordWith({ ...bracket, 8: status }, { 32: '7', 33: indicator });
    const legs = await Promise.all([leg('10'), leg('9', 'EXECUTED'), leg('10'), leg('12')]);
    answerWith(['True|True', ...legs].join('$'));
    const { OrdList } = await openBook();
    expect(OrdList).toMatchObject([{ isPending: false, posConvFlag: 'True' }]);
    expect(OrdList[0]!.BracketOrderData.map((row) => row.LegIndicatorText)).toEqual([
      'Stop Loss Leg',
      'Exit Leg',
    ]);
    expect(takeFailures()).toMatchObject([{ message: expect.stringContaining('1 of 5 records') }]);
  });

  test('keeps the filter, and the rows that it shows, while orders change', async () => {
    const order = await placeWaiting();
    desk.books.treat({ fill: 'all' });
    const other = await place();
    await expect.poll(() => other.status).toBe('EXECUTED');
    const model = await openBook();
    model.Filter.SelStatus = 'PENDING';
    model.Filter.SelSymbol = 'BCI';
    model.OnSearchtypeChange();
    expect(model.FrontData.map((row) => row.orderGatewayID)).toEqual([order.gatewayNumber]);
    desk.broker.world.trade(share(), order.price, 1000);
    await expect.poll(() => order.status).toBe('EXECUTED');
    await model.GetOrderBook();
    expect(model.FrontData.map((row) => row.Status)).toEqual(['EXECUTED']);
    model.OnSearchtypeChange();
    expect(model.FrontData).toEqual([]);
    expect(model.Filter.DropDownStatus).toContain('PENDING');
  });
});

describe('A cancellation', () => {
  test('names the order that was asked about, once, however often it is confirmed', async () => {
    const order = await placeWaiting();
    const row = await bookedRow(order);
    const endings: string[] = [];
    for (let tap = 0; tap < 2; tap++) CancelOrders(row, ({ end }) => endings.push(end));
    await expect.poll(() => order.status).toBe('CANCELLED');
    expect(desk.sent).toMatchObject([{ 22: '3', 28: order.gatewayNumber, 18: order.exchangeNumber }]);
    await expect.poll(() => endings).toEqual(['done']);
  });

  test('names its product also where the broker has renamed it and his book has not', async () => {
    onTestFinished(forgetLoginTerms);
    fn_UpdateProductType('DELIVERY:CNC;BRACKET ORDER:BO');
    const row = await bookedRow(await placeWaiting());
    expect(row.Product_Type).toBe('CNC');
    CancelOrders(row, () => {});
    await expect.poll(() => desk.sent).toMatchObject([{ 22: '3', 368: 'D' }]);
    const bracket = readOrderRow(await recordWith({ 11: 'BRACKET ORDER' }, { 19: 'BRACKET ORDER' }));
    expect([bracket.isBracketOrder, withdrawalDetails(bracket).items.SelProduct]).toEqual([true, 'BO']);
  });

  test('without an answer tells what the book says', async () => {
    const row = await bookedRow(await placeWaiting());
    desk.broker.behave('ProcessCommRequest', { answer: 'cut', times: 1 });
    const ending = await new Promise((sent) => CancelOrders(row, sent));
    expect(ending).toMatchObject({ end: 'unknown' });
    expect(desk.desk.alerts.at(-1)).toMatch(/not known whether the order was cancelled.* pending now/);
  });

  test('is refused where the client may not trade', async () => {
    const row = await bookedRow(await placeWaiting());
    Global.User.LoginAllowedVal = '2$11';
    CancelOrders(row, () => {});
    expect(desk.desk.alerts).toEqual(['You are currently not allowed to cancel order in this segment']);
    expect(desk.sent).toEqual([]);
  });
});

describe('Where the broker writes no more than he must', () => {
  beforeEach(() => {
    desk.broker.world.isSparing = true;
  });
  afterEach(() => {
    desk.broker.world.isSparing = false;
  });

  test.each<[Partial<Scrip>]>([
    [{ segment: 1, symbol: 'ABCIND' }],
    [{ segment: 2, instrument: 'FUTSTK' }],
    [{ segment: 2, instrument: 'OPTSTK' }],
    [{ segment: 13, instrument: 'OPTCUR' }],
  ])('an order is changed and cancelled as usual: %o', async (wanted) => {
    const scrip = desk.scrip(wanted);
    desk.books.treat({ fill: 0 });
    const order = await placeOrder(desk.broker.world, scrip, { 12: String(scrip.lot) });
    const form = desk.blank();
    form.PopulateOE(modificationText(await bookedRow(order)));
    form.AddSubPrice('SelPrice', -1);
    form.SubmitOrder();
    form.ConfirmOrder();
    await expect.poll(() => order.steps.length).toBe(3);
    CancelOrders(await bookedRow(order), () => {});
    await expect.poll(() => order.status).toBe('CANCELLED');
    expect(desk.sent.map((fields) => fields['34'])).toEqual(Array(2).fill(String(scrip.strike)));
  });

  test('orders till date that it does not number are all shown', async () => {
    desk.books.books(desk.broker.world.accounts[0]!).earlier.length = 0;
    for (const _ of [1, 2]) await place({ 64: '521', 16: '11', 21: '5', 14: near(0.95) });
    const model = new fn_GTDOrderBookViewModel(ScenaGlobal.RootScope.child());
    onTestFinished(() => model.DestroyView());
    await model.GetGTDOrderBook();
    expect(model.FrontData).toHaveLength(2);
  });
});

describe('An exit', () => {
  test('goes out at the price of the moment, also on a slow line', async () => {
    const order = await placeBracket();
    const row = await bookedRow(order);
    desk.broker.behave('ProcessCommRequest', { message: '206', delay: 500 });
    await new Promise((sent) => ExitOption(row, sent));
    expect(desk.sent).toMatchObject([{ 64: '421', 22: '3', 28: order.gatewayNumber }]);
    expect(Number(desk.sent[0]!['460'])).toBeGreaterThan(0);
    expect(desk.desk.alerts).toHaveLength(1);
    await expect.poll(() => order.cover?.exit?.status).toBeDefined();
  });

  test('without an answer is no failed cancellation: the book tells whether it has arrived', async () => {
    const order = await placeBracket();
    const row = await bookedRow(order);
    const leave = async (answer: 'error' | 'lost') => {
      const end = desk.broker.behave('ProcessCommRequest', { message: '421', answer });
      const ending = await new Promise((sent) => ExitOption(row, sent));
      end();
      return ending;
    };
    expect(await leave('error')).toEqual({
      end: 'unknown',
      text: expect.stringContaining('exit has arrived'),
    });
    expect(await leave('lost')).toEqual({ end: 'done' });
    expect(order.cover?.exit).toBeDefined();
  });

  test('that is lost after an earlier one was refused is not known to have arrived', async () => {
    const order = await placeBracket();
    desk.books.treat({ refuse: 'Not now', refusedBy: 'exit' });
    const row = await bookedRow(order);
    await new Promise((sent) => ExitOption(row, sent));
    await expect.poll(() => desk.books.orders.at(-1)?.status).toBe('OMS REJECT');
    desk.broker.behave('ProcessCommRequest', { message: '421', answer: 'error' });
    const ending = await new Promise((sent) => ExitOption(row, sent));
    expect(ending).toMatchObject({ end: 'unknown' });
  });

  test.each([
    ['and goes without', '0'],
    ['and takes the one that comes while he reads', '228000'],
  ])('asks once more when no price is known, %s', async (_case, price) => {
    const row = await bookedRow(await placeBracket());
    const { publish } = Global.pubsub;
    Global.pubsub.publish = (topic, ...rest) =>
      topic === 'MTLREQ' || publish.call(Global.pubsub, topic, ...rest);
    const { showConfirm } = Global.Popup;
    Global.Popup.showConfirm = (title, text, ...answers) => {
      const quote = { Scrip: row.ScriptName.ScripDet, LTP: '2400', BuyPrice: '2400', SellPrice: '2400' };
      if (price !== '0' && String(text).startsWith('No price')) Global.pubsub.deliver('MTLRES', quote);
      return showConfirm(title, text, ...answers);
    };
    onTestFinished(() => {
      Global.pubsub.publish = publish;
      Global.Popup.showConfirm = showConfirm;
    });
    await new Promise((sent) => ExitOption(row, sent));
    expect(desk.desk.alerts).toEqual([
      expect.stringMatching(/^Do you want to Exit the order/),
      expect.stringMatching(/^No price is known/),
    ]);
    expect(desk.sent.at(-1)).toMatchObject({ 460: price });
  });
});

test('Of a bracket order whose target has just traded, no more is converted than is open, whatever the books say', async () => {
  desk.hearNews();
  const order = await placeBracket();
  const row = await bookedRow(order);
  await Held.now(DAILY);
  const late = await loadOrders();
  const ResponseString = late!.records.join('$');
  const knows = desk.broker.behave('GetOrderBookCalyrApp', {
    answer: { ResponseStatus: true, ResponseString, ResponseCode: '' },
  });
  desk.books.lagMs = 1000;
  setTimeout(knows, 800);
  desk.broker.world.trade(order.scrip, order.cover!.profitPrice, 4);
  expect(order.cover!.profit!.traded).toBe(4);
  await convertPosition(row, ScenaGlobal.RootScope);
  const { positions } = desk.books.books(desk.broker.world.accounts[0]!);
  await expect.poll(() => positions.of(order.scrip, 'B').netQuantity).toBe(0);
});

test('A bracket order is not converted when the phone has slept since the "Yes"', async () => {
  const order = await placeBracket();
  const row = await bookedRow(order);
  desk.broker.behave('GetNetPositionCalyrApp', { delay: 50 });
  const slept = Date.now() + 90_000;
  const converting = convertPosition(row, ScenaGlobal.RootScope);
  await desk.broker.receives('GetNetPositionCalyrApp');
  const clock = vi.spyOn(Date, 'now').mockReturnValue(slept);
  onTestFinished(() => clock.mockRestore());
  await converting;
  expect(desk.desk.alerts.at(-1)).toMatch(/^Too long has passed since you confirmed it\./);
});

test('A bracket order is converted as it is open, also when more has traded before the "Yes"', async () => {
  const order = await placeBracket();
  const { positions } = desk.books.books(desk.broker.world.accounts[0]!);
  const held = (product: string) => positions.of(order.scrip, product).netQuantity;
  const before = held('D');
  const { cover, quantity } = order;
  const sellAtTarget = (sold: number) => {
    cover!.profit!.traded += sold;
    positions.of(order.scrip, 'B').book('S', sold, order.price);
  };
  sellAtTarget(2);
  const row = await bookedRow(order);
  const { showConfirm } = Global.Popup;
  onTestFinished(() => {
    Global.Popup.showConfirm = showConfirm;
  });
  Global.Popup.showConfirm = (...question) => {
    if (desk.desk.alerts.length === 0) sellAtTarget(3);
    return showConfirm(...question);
  };
  await convertPosition(row, ScenaGlobal.RootScope);
  await expect.poll(() => [held('B'), held('D') - before]).toEqual([0, quantity - 5]);
  expect(desk.desk.alerts).toEqual([
    expect.stringContaining(`open position of ${quantity - 2} Qty to Delivery , Please confirm`),
    expect.stringContaining(`open position of ${quantity - 5} Qty to Delivery , Please confirm`),
    'Position conversion request sent',
  ]);
  await convertPosition({ ...row, Qty: '--' }, ScenaGlobal.RootScope);
  await convertPosition({ ...row, Pending_Qty: row.Qty }, ScenaGlobal.RootScope);
  expect(desk.desk.alerts.slice(3)).toEqual(Array(2).fill('No position available for conversion'));
});

test.each<[string, Record<number, string>, Record<number, string>, object]>([
  ['a share', {}, { 2: 'EQUITY' }, { InstName: 'EQUITIES', OrderType: 'RL', ExpDate: 'NA' }],
  ['a till-date order', {}, { 20: 'DAY', 39: '1' }, { Validity: 'GTD1' }],
  ['a bracket order', { 6: '1,500' }, { 9: '20', 19: 'BRACKET ORDER' }, { quantity: '1500' }],
  ['an auction', {}, { 18: ' CA ' }, { OrderType: 'CA' }],
])('Order entry opens with %s as it stands', async (_kind, changes, data, expected) => {
  const order = await placeWaiting();
  const text = readOrderText(modificationText(readOrderRow(await recordWith(changes, data))));
  expect(text).toMatchObject({
    GatewayOrderNo: order.gatewayNumber,
    ExchangeOrderNo: order.exchangeNumber,
    price: (order.price / 100).toFixed(2),
    ...expected,
  });
});

describe('An order till date that the exchange has for today alone', () => {
  async function changePrice(from: 'order' | 'till-date') {
    const order = await place({ 64: '521', 16: '11', 21: '5', 14: near(0.95) });
    answerWith(await recordWith({}, { 20: 'DAY', 21: '0' }));
    let text = modificationText(await bookedRow(order));
    if (from === 'till-date') {
      const book = new fn_GTDOrderBookViewModel(ScenaGlobal.RootScope.child());
      onTestFinished(() => book.DestroyView());
      await book.GetGTDOrderBook();
      ScenaGlobal.State.openWith = async (_screen, opened) => {
        text = String(opened);
        return true;
      };
      openTillDate(book.OrdList.find((row) => row.orderGatewayID === order.gatewayNumber)!);
    }
    const form = desk.blank();
    form.PopulateOE(text);
    form.AddSubPrice('SelPrice', -1);
    await form.SubmitOrder();
    form.ConfirmOrder();
    await form.ending;
    return { order, before: Number(near(0.95)), form };
  }

  test('keeps its last day when its price is changed', async () => {
    const { order, before, form } = await changePrice('till-date');
    await expect.poll(() => order.price).toBe(before - 5);
    expect([order.days, form.marketTurn]).toEqual([5, '']);
  });

  test('does not end today because nobody knows its last day: the client chooses one', async () => {
    const { order, before, form } = await changePrice('order');
    expect(desk.desk.alerts).toEqual([expect.stringContaining('Today’s Date is not Allowed')]);
    expect([order.days, order.price]).toEqual([5, before]);
    const day = new Date(form.SelDate!);
    day.setDate(day.getDate() + 6);
    form.SelDate = day;
    await form.SubmitOrder();
    form.ConfirmOrder();
    await expect.poll(() => [order.days, order.price]).toEqual([6, before - 5]);
  });
});

/** Prices of its other legs. */
const legsAround = (price: number): Fields => {
  const at = (factor: number) => String(Math.round((price * factor) / 100) * 100);
  return { 368: 'B', 498: '3', 491: at(0.94), 492: at(0.955), 493: at(1.02) };
};

test.each<[string, Partial<Scrip>, (last: number) => Fields, RegExp]>([
  ['at market', { segment: 1 }, () => ({ 72: '2' }), /^10 at market$/],
  [
    'at market once it is triggered',
    { segment: 1 },
    (last) => ({ 72: '4', 15: String(last) }),
    /^10 above [\d,.]+$/,
  ],
  ['with protection', { segment: 3 }, () => ({ 72: '2', 486: '150' }), /^10 at market$/],
  ['with protection, in lots', { segment: 25 }, () => ({ 72: '2', 486: '150' }), /^10 lots at market$/],
  [
    'at market with other legs',
    { segment: 3 },
    (last) => ({ 72: '2', 486: '150', 14: String(last + 1000), ...legsAround(last) }),
    /^10 at market$/,
  ],
])('An order %s stays so when its quantity changes', async (_kind, wanted, terms, words) => {
  const scrip = desk.scrip(wanted);
  desk.books.treat({ fill: 0 });
  const order = await placeOrder(desk.broker.world, scrip, terms(desk.broker.world.quote(scrip).last));
  const { type, protection } = order;
  const form = desk.blank();
  const row = await bookedRow(order);
  expect(quantityAndPrice(row)).toMatch(words);
  form.PopulateOE(modificationText(row));
  await expect.poll(() => isQuoted(form) && form.canBeSubmitted).toBe(true);
  expect(form.SelOrderTypeMod).toMatch(/^(MARKET|SL MKT)$/);
  form.AddSubQty('SelQty', 1);
  form.SubmitOrder();
  form.ConfirmOrder();
  await expect.poll(() => order.quantity).toBe(11);
  expect(order).toMatchObject({ type, protection });
});

/** What the message of a change says of a bracket order, and what the broker holds. */
const BRACKET_TAGS = ['12', '16', '486', '498', '491', '492', '493', '489', '490'] as const;
function heldOf({ quantity, validity, protection, cover }: Order): string[] {
  const { type, price, trigger, profitPrice, stopJump, priceJump } = cover!;
  return [quantity, validity, protection, type, price, trigger, profitPrice, stopJump, priceJump].map(String);
}

type BracketChange = readonly [tag: string, bits: string, change: (form: fn_OrderEntryViewModel) => void];
const LEG_CHANGES: readonly BracketChange[] = [
  ['493', '16', (form) => form.AddSubPrice('SelProfitOrderPrice', -1)],
  ['492', '4', (form) => form.AddSubPrice('SelMPTriggerPrice', 1)],
  ['489', '8', (form) => form.AddSubPrice('SelSLJumpPrice', 1)],
];
const ALL_CHANGES: readonly BracketChange[] = [
  ...LEG_CHANGES,
  ['12', '2', (form) => form.AddSubQty('SelQty', 1)],
];

test.each<[string, 'all' | 0, () => Fields, readonly BracketChange[]]>([
  ['that waits', 0, () => ({ 498: '3', 491: near(0.94) }), ALL_CHANGES],
  ['that has traded', 'all', () => ({ 498: '3', 491: near(0.94) }), LEG_CHANGES],
  [
    'that has traded at market',
    'all',
    () => ({ 72: '2', 14: near(1.01), 498: '3', 491: near(0.94) }),
    LEG_CHANGES,
  ],
  [
    'whose stop loss is at market',
    0,
    () => ({ 498: '4', 491: near(0.81) }),
    ALL_CHANGES.filter(([tag]) => tag !== '492'),
  ],
])(
  'Of a bracket order %s one thing is changed, and the rest stays as the broker has it',
  async (_case, fill, terms, changes) => {
    const rules = stopLosses(desk.broker.world);
    rules.takeMarket = terms()['498'] === '4';
    onTestFinished(() => {
      rules.takeMarket = false;
    });
    for (const [tag, bits, change] of changes) {
      desk.books.treat({ fill });
      const legs = { 492: near(0.955), 493: near(1.02), 489: '100', 490: '200', 486: '100' };
      const order = await place({ 368: 'B', ...legs, ...terms() });
      if (fill === 'all') await expect.poll(() => order.cover?.profit?.status).toBe('PENDING');
      const held = heldOf(order);
      const form = desk.blank();
      form.PopulateOE(modificationText(await bookedRow(order)));
      await expect.poll(() => form.canBeSubmitted).toBe(true);
      change(form);
      await form.SubmitOrder();
      form.ConfirmOrder();
      expect(desk.desk.alerts).toEqual([]);
      await expect.poll(() => form.isUnderWay).toBe(false);
      const message = desk.sent.at(-1)!;
      const changed = BRACKET_TAGS.filter((each, at) => message[each] !== held[at]);
      expect([changed, message['497']]).toEqual([[tag], bits]);
      form.DestroyView();
    }
  },
);

describe('Trades', () => {
  const trade = (number: string, quantity: string, price: string, pending = '0', locator = '100') =>
    readTrade(
      `B||${quantity}|${price}|10:00:00|DELIVERY|${number}|1|EQUITIES|22|NSE|ABC|EQ||||${locator}|${pending}|1|MOBILE|`,
    );

  test('stand below their order, with their average price', () => {
    const groups = tradesByOrder([
      trade('1234', '10', '100.00', '50'),
      trade('123', '1,000', '5.00'),
      trade('1234', '30', '101.00', '20'),
      trade('12', '997', '5.00', '3'),
    ]);
    expect(groups).toMatchObject([
      { Exc_Ord_No: '1234', Qty: '40', Price: '100.75', PercOfTrade: 67 },
      { Exc_Ord_No: '123', Qty: '1000', Price: '5.00', PercOfTrade: 100 },
      { Exc_Ord_No: '12', PercOfTrade: 99 },
    ]);
    expect(groups[0]!.SimilarOrder).toMatchObject([{ Qty: '10' }, { Qty: '30' }]);
  });

  test.each([
    ['0', '101.33'],
    ['10000', '101.3333'],
    ['10000000', '101.3333'],
  ])('are shown with the decimals of their scrip: %s', (locator, price) => {
    const parts = [
      ['10', '100'],
      ['20', '101'],
      ['30', '102'],
    ] as const;
    const [group] = tradesByOrder(parts.map(([quantity, each]) => trade('1', quantity, each, '', locator)));
    expect(group!.Price).toBe(price);
  });

  test('that cannot be summed up are shown as the first', () => {
    expect(tradesByOrder([trade('1', '', '7.5'), trade('1', '5', '7.5')])).toMatchObject([
      { Qty: '--', Price: '7.5' },
    ]);
  });
});
