import { describe, expect, test } from 'vitest';
import type { Order, Terms, Treatment } from '../../../practice/orders/order';
import { toTick } from '../../../practice/prices';
import { stopLosses } from '../../../practice/services/orderEntry';
import type { Fields, Scrip } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { fn_MultiTouchLineResponse, fn_OnlineResponse } from '../../communicator/records';
import { PopulateOEFromOB } from '../books/modification';
import { ordersNow } from '../books/ordersNow';
import { openOrderDesk } from './fixture';
import type { fn_OrderEntryViewModel } from './model';

const orders = openOrderDesk();

const SHARE = { segment: 1, symbol: 'ABCIND' };
const BSE_SHARE = { segment: 3, symbol: 'ABCIND' };
const FUTURE = { segment: 2, instrument: 'FUTSTK', symbol: 'ABCIND' };
const OPTION = { segment: 2, instrument: 'OPTSTK', symbol: 'ABCIND' };
const GOLD = { segment: 5, instrument: 'FUTCOM', symbol: 'GOLD' };
const DOLLAR = { segment: 13, instrument: 'FUTCUR', symbol: 'USDINR' };

/** Prices as parts of the last one. */
interface Placed {
  price?: number;
  trigger?: number;
  stop?: [trigger: number, price: number];
  target?: number;
  fields?: Fields;
  treatment?: Treatment;
  lots?: number;
  /** Where the market has gone since. */
  now?: number;
}

async function place(scrip: Scrip, { price, trigger, stop, target, lots = 100, ...more }: Placed) {
  const { last } = orders.broker.world.quote(scrip);
  const at = (part = 0) => String(Math.round((last * part) / scrip.tick) * scrip.tick);
  const countsLots = scrip.segment === 5 || scrip.segment === 13;
  orders.books.treat({ fill: 0, ...more.treatment });
  const order = await placeOrder(orders.broker.world, scrip, {
    12: String(lots * (countsLots ? 1 : scrip.lot)),
    14: at(price),
    15: at(trigger),
    72: trigger ? '3' : price ? '1' : '2',
    ...(stop && {
      368: 'B',
      471: '9',
      498: stop[1] ? '3' : '4',
      492: at(stop[0]),
      491: at(stop[1]),
      493: at(target),
    }),
    ...more.fields,
  });
  const { fill = 0 } = more.treatment ?? {};
  await expect.poll(() => order.traded, { interval: 1 }).toBe(fill === 'all' ? order.quantity : fill);
  // of a margin-plus order that has traded its stop loss is left
  return order.product === 'MP' ? order.cover!.stopLoss! : order;
}

type Term =
  | Exclude<keyof Terms, 'cancelsOnLogout'>
  | 'logout'
  | 'stopType'
  | 'stopTrigger'
  | 'stopPrice'
  | 'target'
  | 'stopJump'
  | 'priceJump';

/** What the broker has of it. At market, prices are those of the moment. */
function termsOf({
  quantity,
  disclosed,
  type,
  price,
  trigger,
  validity,
  days,
  protection,
  ...order
}: Order): Partial<Record<Term, unknown>> {
  const { product, cover, cancelsOnLogout } = order;
  const terms = {
    quantity,
    disclosed: disclosed === quantity ? 0 : disclosed,
    type,
    validity,
    days,
    protection,
  };
  if (product === 'MP') return { ...terms, stopTrigger: trigger, stopPrice: price };
  const legs = cover && {
    stopType: cover.type,
    stopPrice: cover.type === 3 ? cover.price : 0,
    stopTrigger: cover.trigger,
    target: cover.profitPrice,
    stopJump: cover.stopJump,
    priceJump: cover.priceJump,
  };
  const isPriced = type === 1 || type === 3;
  return { ...terms, logout: cancelsOnLogout, trigger, price: isPriced ? price : 0, ...legs };
}

type Form = fn_OrderEntryViewModel;

/** Each field of the form, what it is at the broker, and how the client changes it. */
const FIELDS: [term: Term, isOpen: (form: Form) => boolean, change: (form: Form) => void][] = [
  ['quantity', (form) => form.hasQty, (form) => form.AddSubQty('SelQty', 1)],
  ['price', (form) => form.hasPrice, (form) => form.AddSubPrice('SelPrice', 1)],
  ['trigger', (form) => form.hasTriggerPrice, (form) => form.AddSubPrice('SelTriggerPrice', -1)],
  ['disclosed', (form) => form.hasDiscQty, (form) => form.AddSubQty('SelDiscQty', 1)],
  [
    'protection',
    (form) => form.hasProdPer,
    (form) => Object.assign(form, { SelProdPer: Number(form.SelProdPer) + 1 }),
  ],
  [
    'days',
    (form) => form.hasDay,
    (form) => {
      const day = new Date(form.SelDate!);
      day.setDate(day.getDate() + 1);
      form.SelDate = day;
    },
  ],
  [
    'stopTrigger',
    (form) => form.hasSecondLeg && form.hasMPTriggerPrice,
    (form) => form.AddSubPrice('SelMPTriggerPrice', 1),
  ],
  [
    'stopPrice',
    (form) => form.hasSecondLeg && form.hasMPPrice && Number(form.SelMPPrice) > 0,
    (form) => form.AddSubPrice('SelMPPrice', -1),
  ],
  [
    'target',
    (form) => form.isBracket && form.hasProfitOrderPrice,
    (form) => form.AddSubPrice('SelProfitOrderPrice', -1),
  ],
  ['stopJump', (form) => form.hasSLJumpPrice, (form) => form.AddSubPrice('SelSLJumpPrice', 1)],
  ['priceJump', (form) => form.hasLTPJumpPrice, (form) => form.AddSubPrice('SelLTPJumpPrice', 1)],
];

/** The client looks at whatever else there is to choose, and comes back to what he has. */
function lookAround(form: Form): void {
  const look = <Member extends 'SelOrderTypeMod' | 'SelValidity' | 'SelMPOrderTypeMod'>(
    member: Member,
    others: readonly string[],
    chosen: () => void,
  ) => {
    for (const other of [...others, form[member]]) {
      form[member] = other as Form[Member];
      chosen();
    }
  };
  const types = form.tempproductype.map(({ Value }) => Value);
  if (form.hasOrderType) look('SelOrderTypeMod', types, () => form.OnOrderTypesChange());
  if (form.hasValidity) look('SelValidity', form.ArrValidity, () => form.OnValidityChange());
  if (form.hasMPOrderType) look('SelMPOrderTypeMod', types, () => form.OnMPOrderType());
  if (!form.isBracket || !form.hasTrailingSL) return;
  for (const isTrailing of [!form.SelTrailingSL, form.SelTrailingSL]) {
    form.SelTrailingSL = isTrailing;
    form.OnSelTrailingSLChange();
  }
}

type Coming = 'at once' | 'late' | 'never';

/** Longer than the form waits for the price of an underlying. */
const LATE_MS = 350;

/** The form as the order book opens it, while prices and the trade book take their time. */
async function openFromBook({ gatewayNumber }: Order, comes: Coming): Promise<Form> {
  const row = (await ordersNow())!.find(({ orderGatewayID }) => orderGatewayID === gatewayNumber)!;
  let text = '';
  ScenaGlobal.State.openWith = async (_name, order) => {
    text = String(order);
    return true;
  };
  PopulateOEFromOB(row);
  const form = orders.blank();
  const hear = form.HandleMultiTouchResp;
  if (comes === 'late')
    form.HandleMultiTouchResp = (quote) => void setTimeout(() => hear.call(form, quote), LATE_MS);
  if (comes === 'never') form.HandleMultiTouchResp = () => {};
  const tradeBook = { 'at once': {}, late: { delay: LATE_MS }, never: { answer: 'none' } } as const;
  orders.broker.behave('GetTradeBookCalyrApp', { ...tradeBook[comes], times: 1 });
  form.PopulateOE(text);
  return form;
}

/** Of the contract itself: no price of its underlying ever comes. */
function hearOnly(form: Form, quote: Partial<fn_MultiTouchLineResponse>): void {
  const Scrip = { MktSegId: form.MarketSegmentId!, Token: String(form.SelToken) };
  orders
    .blank()
    .HandleMultiTouchResp.call(form, { ...new fn_MultiTouchLineResponse(), Scrip, PriceFormat: 2, ...quote });
}

const isKnown = (form: Form) => form.MPLTP > 0 && (!form.hasSecondLeg || form.isLegOffered);

async function confirm(form: Form): Promise<string> {
  await form.SubmitOrder();
  if (form.isChecked) orders.books.treat({ isInstant: true });
  if (!form.ConfirmOrder()) return orders.desk.alerts.splice(0).join() || 'nothing was sent';
  await expect.poll(() => form.isUnderWay, { interval: 1 }).toBe(false);
  return orders.desk.alerts.splice(0).join();
}

test.each<[string, Partial<Scrip>, Placed]>([
  ['a share that shows a part of itself', SHARE, { price: 0.97, fields: { 13: '40' } }],
  ['one that has traded in part', SHARE, { price: 1.01, fields: { 13: '40' }, treatment: { fill: 30 } }],
  ['a stop loss on a share of BSE', BSE_SHARE, { price: 1.05, trigger: 1.04, fields: { 13: '50', 16: '2' } }],
  ['a share until a date', SHARE, { price: 0.97, fields: { 64: '521', 16: '11', 21: '9', 13: '20' } }],
  ['a future', FUTURE, { price: 0.97 }],
  ['an option with a stop loss', OPTION, { price: 1.05, trigger: 1.04 }],
  ['a currency', DOLLAR, { price: 0.99, fields: { 13: '40' } }],
  [
    'gold until a date, which shows a part',
    GOLD,
    { price: 0.99, lots: 20, fields: { 16: '2', 21: '9', 13: '8' } },
  ],
  ['gold at market', GOLD, { lots: 20, fields: { 486: '200' } }],
  [
    'a bracket order that another device has placed',
    BSE_SHARE,
    { price: 0.99, stop: [0.96, 0.94], target: 1.01, fields: { 16: '1', 489: '100', 490: '200' } },
  ],
  ['a bracket order at market', SHARE, { stop: [0.96, 0], target: 1.02, fields: { 486: '200' } }],
  ['a bracket order on gold', GOLD, { price: 0.99, lots: 20, stop: [0.96, 0.94], target: 1.01 }],
  [
    'a bracket order on an option that has traded',
    OPTION,
    { price: 1.01, stop: [0.97, 0.95], target: 1.03, treatment: { fill: 'all' } },
  ],
  [
    'a bracket order on a future that has traded in part',
    FUTURE,
    { price: 1.01, lots: 10, stop: [0.97, 0.95], target: 1.03, treatment: { fill: 500 } },
  ],
  [
    'the stop loss of a margin-plus order on an option',
    OPTION,
    { price: 0.95, trigger: 0.97, treatment: { fill: 'all' }, fields: { 368: 'MP' } },
  ],
  [
    'a bracket order that has traded at market',
    SHARE,
    { stop: [0.97, 0.95], target: 1.02, treatment: { fill: 'all' }, now: 0.98 },
  ],
])(
  'Of an order that stands, only what the client changes is changed: %s',
  async (_case, wanted, placed) => {
    const scrip = orders.scrip(wanted);
    const order = await place(scrip, placed);
    const { world } = orders.broker;
    stopLosses(world).takeMarket = true;
    if (placed.now) world.trade(scrip, toTick(world.quote(scrip).last * placed.now, scrip.tick), scrip.lot);
    const unexpected: unknown[] = [];
    let changes = 0;
    for (const comes of ['at once', 'late', 'never'] as const)
      for (const [term, isOpen, change] of FIELDS) {
        const form = await openFromBook(order, comes);
        if (comes === 'at once') await expect.poll(() => isKnown(form), { interval: 1 }).toBe(true);
        if (isOpen(form)) {
          changes++;
          lookAround(form);
          change(form);
          if (comes === 'late' && form.hasSecondLeg)
            await expect.poll(() => isKnown(form), { interval: 1 }).toBe(true);
          const before = termsOf(order);
          const refusal = await confirm(form);
          const now = termsOf(order);
          const changed = (Object.keys(now) as Term[]).filter((name) => now[name] !== before[name]);
          if (refusal || String(changed) !== term)
            unexpected.push(
              `${comes}, ${term}: ${refusal || changed.map((name) => `${name} ${before[name]} became ${now[name]}`)}`,
            );
        }
        form.DestroyView();
      }
    stopLosses(world).takeMarket = false;
    expect(unexpected).toEqual([]);
    expect(changes).toBeGreaterThan(5);
  },
  30_000,
);

test('Before its ranges are known, a stop loss is refused where it would close the position at once, or leave without a limit', async () => {
  const scrip = orders.scrip(OPTION);
  const { world } = orders.broker;
  stopLosses(world).takeMarket = true;
  const order = await place(scrip, { price: 1.01, stop: [0.9, 0], target: 1.03, treatment: { fill: 'all' } });
  const form = await openFromBook(order, 'never');
  const last = world.quote(scrip).last / scrip.locator;
  hearOnly(form, { LTP: String(last) });
  const tries: string[] = [];
  const tryOut = async (entered: Partial<Form>) => {
    Object.assign(form, entered);
    tries.push(await confirm(form));
  };
  const [beyond, right] = [1.05, 0.95].map((part) =>
    (toTick(scrip.locator * last * part, scrip.tick) / scrip.locator).toFixed(2),
  );
  await tryOut({ SelMPTriggerPrice: beyond });
  await tryOut({ SelMPTriggerPrice: right });
  hearOnly(form, { LTP: String(last), DPR: '1.00-9999.00' });
  await tryOut({ SelMPTriggerPrice: right });
  expect(tries).toEqual([
    expect.stringContaining('Trigger Price must be below the last traded price.'),
    'SL Price cannot be 0.<br>',
    '',
  ]);
  expect(order.cover).toMatchObject({ type: 4, price: 100 });
  stopLosses(world).takeMarket = false;
});

test('A bracket order that the market has left behind can be changed, and has ranges again where a new one could stand', async () => {
  const scrip = orders.scrip(FUTURE);
  const order = await place(scrip, { price: 0.9, lots: 10, stop: [0.89, 0.88], target: 0.95 });
  const form = await openFromBook(order, 'at once');
  await expect.poll(() => form.MPActualHighPr, { interval: 1 }).toBeGreaterThan(0);
  expect([form.canBeSubmitted, form.isLegOffered]).toEqual([true, false]);
  const { quantity } = order;
  form.AddSubQty('SelQty', 1);
  expect([await confirm(form), order.quantity]).toEqual(['', quantity + scrip.lot]);

  const again = await openFromBook(order, 'at once');
  await expect.poll(() => again.MPActualHighPr, { interval: 1 }).toBeGreaterThan(0);
  again.SelPrice = String(toTick(orders.broker.world.quote(scrip).last * 0.99, scrip.tick) / scrip.locator);
  again.SelPriceOnLostFocus();
  expect([again.canBeSubmitted, again.isLegOffered]).toEqual([true, true]);
});

describe('What a dealer has changed meanwhile', () => {
  test.each<[string, Placed, Partial<Order>, string]>([
    ['a part of the order', { price: 0.97 }, { quantity: 10 }, 'quantity 10, was 100'],
    ['an order at market', { price: 0.97 }, { type: 2, price: 0 }, 'order type'],
  ])(
    'is not undone: the client is asked with it, and confirms both: %s',
    async (_case, placed, dealt, told) => {
      const order = await place(orders.scrip(SHARE), { ...placed, fields: { 13: '0' } });
      const form = await openFromBook(order, 'at once');
      form.SelValidity = 'IOC';
      form.OnValidityChange();
      Object.assign(order, dealt);
      const before = orders.sent.length;
      expect([await confirm(form), orders.sent.length, orders.confirmations]).toEqual(['', before, 2]);
      expect(form.marketTurn).toContain(told);
      form.ConfirmOrder();
      await expect.poll(() => order.validity).toBe(4);
      expect(order).toMatchObject(dealt.type ? { type: 2 } : dealt);
    },
  );

  test('is told afterwards where the order book was too slow for it', async () => {
    const order = await place(orders.scrip(SHARE), { price: 0.97 });
    const form = await openFromBook(order, 'at once');
    form.AddSubPrice('SelPrice', 1);
    await form.SubmitOrder();
    Object.assign(order, { quantity: 10 });
    orders.broker.behave('GetOrderBookCalyrApp', { delay: 5300, times: 1 });
    orders.books.treat({ lateMs: 1000 });
    form.ConfirmOrder();
    await expect.poll(() => orders.desk.alerts.join()).toContain('quantity 10, was 100');
    await expect.poll(() => order.quantity).toBe(100);
  });

  test.each<[string, Partial<Order>, Partial<fn_OnlineResponse>, string]>([
    ['a change', { quantity: 10 }, { RequestType: '2' }, 'quantity 10, was 100'],
    ['a change of his own', {}, { RequestType: '2' }, ''],
    ['a cancellation', {}, { RequestType: '3', SubMsgCategory: '6' }, 'was cancelled'],
    ['one by the dealer', {}, { RequestType: '3', SubMsgCategory: '17' }, 'was cancelled'],
    ['a refusal', {}, { RequestType: '1', SubMsgCategory: '15', isRefusal: true }, 'was rejected'],
    [
      'a change by the dealer',
      { quantity: 10 },
      { RequestType: '1', SubMsgCategory: '16' },
      'quantity 10, was 100',
    ],
    ['that of a change', {}, { RequestType: '2', SubMsgCategory: '9', isRefusal: true }, ''],
  ])('stands on the form when it is told: %s', async (_case, dealt, news, told) => {
    const order = await place(orders.scrip(SHARE), { price: 0.97 });
    const form = await openFromBook(order, 'at once');
    Object.assign(order, dealt);
    const { gatewayNumber: GatewayOrderNo } = order;
    Global.pubsub.publish('OLRES', { ...new fn_OnlineResponse(), MsgCode: '122', GatewayOrderNo, ...news });
    await new Promise((passed) => setTimeout(passed, 600));
    expect(form.leftNote).toContain(told);
    if (!told) expect(form.leftNote).toBe('');
  });
});
