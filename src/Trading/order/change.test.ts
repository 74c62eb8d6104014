import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { Order, Terms, Treatment } from '../../../practice/orders/order';
import { toTick } from '../../../practice/prices';
import { setMarketState } from '../../../practice/services/market';
import { methods as orderBook } from '../../../practice/services/orderBook';
import { stopLosses } from '../../../practice/services/orderEntry';
import type { Fields, Scrip, ServiceMethod } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { Global } from '../../Common/Global';
import { sameId } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { completeNumbers } from '../../communicator/orderNumbers';
import { fn_MultiTouchLineResponse, fn_OnlineResponse } from '../../communicator/records';
import { CancelOrders } from '../books/cancellation';
import { PopulateOEFromOB } from '../books/modification';
import type { OrderRow } from '../known/orderRecord';
import { ordersNow } from '../known/ordersNow';
import { openOrderDesk } from './fixture';
import type { fn_OrderEntryViewModel } from './model';

const orders = openOrderDesk();

const SHARE = { segment: 1, symbol: 'ABCIND' };
const BSE_SHARE = { segment: 3, symbol: 'ABCIND' };
const FUTURE = { segment: 2, instrument: 'FUTSTK', symbol: 'ABCIND' };
const OPTION = { segment: 2, instrument: 'OPTSTK', symbol: 'ABCIND' };
const GOLD = { segment: 5, instrument: 'FUTCOM', symbol: 'GOLD' };
const GOLD_OPTION = { segment: 5, instrument: 'OPTFUT', symbol: 'GOLD' };
const DOLLAR = { segment: 13, instrument: 'FUTCUR', symbol: 'USDINR' };
const DOLLAR_OPTION = { segment: 13, instrument: 'OPTCUR', symbol: 'USDINR' };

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

/** Each field of the form, what it is at the broker, and how the client changes it: one step up or down. */
const FIELDS: [term: Term, isOpen: (form: Form) => boolean, change: (form: Form, step: 1 | -1) => void][] = [
  ['quantity', (form) => form.hasQty, (form, step) => form.AddSubQty('SelQty', step)],
  ['price', (form) => form.hasPrice, (form, step) => form.AddSubPrice('SelPrice', step)],
  ['trigger', (form) => form.hasTriggerPrice, (form, step) => form.AddSubPrice('SelTriggerPrice', step)],
  ['disclosed', (form) => form.hasDiscQty, (form, step) => form.AddSubQty('SelDiscQty', step)],
  [
    'protection',
    (form) => form.hasProdPer,
    (form, step) => Object.assign(form, { SelProdPer: Number(form.SelProdPer) + step }),
  ],
  [
    'days',
    (form) => form.hasDay,
    (form, step) => {
      const day = new Date(form.SelDate!);
      day.setDate(day.getDate() + step);
      form.SelDate = day;
    },
  ],
  [
    'stopTrigger',
    (form) => form.hasSecondLeg && form.hasMPTriggerPrice,
    (form, step) => form.AddSubPrice('SelMPTriggerPrice', step),
  ],
  [
    'stopPrice',
    (form) => form.hasSecondLeg && form.hasMPPrice && Number(form.SelMPPrice) > 0,
    (form, step) => form.AddSubPrice('SelMPPrice', step),
  ],
  [
    'target',
    (form) => form.isBracket && form.hasProfitOrderPrice,
    (form, step) => form.AddSubPrice('SelProfitOrderPrice', step),
  ],
  ['stopJump', (form) => form.hasSLJumpPrice, (form, step) => form.AddSubPrice('SelSLJumpPrice', step)],
  ['priceJump', (form) => form.hasLTPJumpPrice, (form, step) => form.AddSubPrice('SelLTPJumpPrice', step)],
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

/** What comes by itself, and what is asked for: on a bad network each at its own time. */
const SOURCES = ['prices', 'underlying', 'trade book'] as const;
type Coming = 'at once' | 'late' | 'never';
type Timing = Record<(typeof SOURCES)[number], Coming>;

const AT_ONCE: Timing = { prices: 'at once', underlying: 'at once', 'trade book': 'at once' };
const NEVER: Timing = { prices: 'never', underlying: 'never', 'trade book': 'never' };

const LATE_MS = 4000;

/** A form as the order book opens it, while prices and the trade book take their time. */
class OpenedForm {
  readonly form = orders.blank();
  private readonly held: fn_MultiTouchLineResponse[] = [];
  private hasArrived = false;
  private readonly endDelay: () => void;

  constructor(
    text: string,
    private readonly comes: Timing,
  ) {
    const { form } = this;
    const hear = form.HandleMultiTouchResp;
    form.HandleMultiTouchResp = (quote) => {
      const isOwn = sameId(quote.Scrip?.Token, form.SelToken);
      const coming = comes[isOwn ? 'prices' : 'underlying'];
      // what the form needs to know for an order it asks for by itself
      const isHere = this.hasArrived || form.isUnderWay;
      if (coming === 'at once' || (coming === 'late' && isHere)) hear.call(form, quote);
      else if (coming === 'late') this.held.push(quote);
    };
    const tradeBook = { 'at once': {}, late: { delay: LATE_MS }, never: { answer: 'none' } } as const;
    this.endDelay = orders.broker.behave('GetTradeBookCalyrApp', tradeBook[comes['trade book']]);
    orders.broker.forget();
    form.PopulateOE(text);
  }

  /** Four seconds have passed, and what is late is there. */
  async waits(): Promise<void> {
    const { form, comes } = this;
    const isAsked = () => !form.awaitsPaid || orders.broker.received('GetTradeBookCalyrApp').length > 0;
    await expect.poll(isAsked, { interval: 1 }).toBe(true);
    await vi.advanceTimersByTimeAsync(LATE_MS);
    this.hasArrived = true;
    for (const quote of this.held) form.HandleMultiTouchResp(quote);
    if (comes['trade book'] === 'late') this.endDelay();
    await this.settles();
  }

  /** Whatever can be known is. */
  async settles(): Promise<void> {
    const { form, comes } = this;
    const isKnown = () => {
      const hasPrice = comes.prices === 'never' || form.MPLTP > 0;
      const lacksRanges = SOURCES.slice(1).some((source) => comes[source] === 'never');
      return hasPrice && (!form.hasSecondLeg || lacksRanges || form.isLegOffered);
    };
    await expect.poll(isKnown, { interval: 1 }).toBe(true);
  }

  close(): void {
    this.endDelay();
    this.form.DestroyView();
  }
}

async function openFromBook({ gatewayNumber }: Order, comes: Timing): Promise<OpenedForm> {
  const row = (await ordersNow())!.find(({ orderGatewayID }) => orderGatewayID === gatewayNumber)!;
  let text = '';
  ScenaGlobal.State.openWith = async (_name, order) => {
    text = String(order);
    return true;
  };
  PopulateOEFromOB(row);
  return new OpenedForm(text, comes);
}

/** Of the contract itself: no price of its underlying ever comes. */
function hearOnly(form: Form, quote: Partial<fn_MultiTouchLineResponse>): void {
  const Scrip = { MktSegId: form.MarketSegmentId!, Token: String(form.SelToken) };
  orders
    .blank()
    .HandleMultiTouchResp.call(form, { ...new fn_MultiTouchLineResponse(), Scrip, PriceFormat: 2, ...quote });
}

/** He sends it; `waits` lies between the question and his "Yes". */
async function confirm(form: Form, waits?: () => Promise<void>): Promise<string> {
  await form.SubmitOrder();
  await waits?.();
  if (form.isChecked) orders.books.treat({ isInstant: true });
  if (!form.ConfirmOrder()) return orders.desk.alerts.splice(0).join() || 'nothing was sent';
  await expect.poll(() => form.isUnderWay, { interval: 1 }).toBe(false);
  return orders.desk.alerts.splice(0).join();
}

/** When what is late arrives. */
const MOMENTS = ['after his "Yes"', 'before his "Yes"', 'while he types', 'before he begins'] as const;

/** Every way in which what the form asks for may come. Some options have an underlying that no quote is known of. */
function timingsOf({ product, type, traded, scrip }: Order): Timing[] {
  const all: Coming[] = ['at once', 'late', 'never'];
  const hasLegs = product === 'MP' || product === 'B';
  const ways: Record<keyof Timing, Coming[]> = {
    prices: all,
    underlying: !hasLegs || scrip.optionType === '' ? ['at once'] : scrip.assetToken === '' ? ['never'] : all,
    'trade book': product === 'B' && type === 2 && traded > 0 ? all : ['at once'],
  };
  let timings = [AT_ONCE];
  for (const source of SOURCES)
    timings = timings.flatMap((timing) => ways[source].map((coming) => ({ ...timing, [source]: coming })));
  return timings;
}

/** The clock jumps over long waits, and otherwise goes as always. */
function jumpClock(): void {
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'Date'],
    shouldAdvanceTime: true,
    advanceTimeDelta: 1,
  });
}

afterEach(() => {
  if (!vi.isFakeTimers()) return;
  // what is on its way to the models would be lost with its timer
  vi.advanceTimersByTime(10);
  vi.useRealTimers();
});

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
  ['an option that has traded in part', OPTION, { price: 1.01, lots: 10, treatment: { fill: 500 } }],
  ['a currency that has traded in part', DOLLAR, { price: 1.001, treatment: { fill: 30 } }],
  ['a currency option', DOLLAR_OPTION, { price: 0.97 }],
  ['gold that has traded in part', GOLD, { price: 1.001, lots: 20, treatment: { fill: 5 } }],
  [
    'a bracket order on a share that has traded in part',
    SHARE,
    { price: 1.01, stop: [0.97, 0.95], target: 1.03, treatment: { fill: 30 } },
  ],
  [
    'the stop loss of a margin-plus order on a share',
    SHARE,
    { price: 0.95, trigger: 0.97, treatment: { fill: 'all' }, fields: { 368: 'MP' } },
  ],
  ['a bracket order on an option', OPTION, { price: 0.99, stop: [0.96, 0.94], target: 1.01 }],
  [
    'a bracket order on an option that has traded at market',
    OPTION,
    { stop: [0.97, 0.95], target: 1.02, treatment: { fill: 'all' }, now: 0.98 },
  ],
  [
    'a bracket order on a currency that has traded in part',
    DOLLAR,
    { price: 1.001, stop: [0.97, 0.95], target: 1.02, treatment: { fill: 30 } },
  ],
  ['a bracket order on a currency option', DOLLAR_OPTION, { price: 0.99, stop: [0.96, 0.94], target: 1.01 }],
  [
    'a bracket order on an option on gold that has traded',
    GOLD_OPTION,
    { price: 1.001, lots: 20, stop: [0.97, 0.95], target: 1.02, treatment: { fill: 'all' } },
  ],
])('Of an order that stands, only what the client changes is changed: %s', async (_case, wanted, placed) => {
  const scrip = orders.scrip(wanted);
  const order = await place(scrip, placed);
  const { world } = orders.broker;
  stopLosses(world).takeMarket = true;
  if (placed.now) world.trade(scrip, toTick(world.quote(scrip).last * placed.now, scrip.tick), scrip.lot);
  jumpClock();
  const first = await openFromBook(order, AT_ONCE);
  const fields = FIELDS.filter(([, isOpen]) => isOpen(first.form));
  first.close();
  expect(fields.length).toBeGreaterThan(1);
  const unexpected: unknown[] = [];
  let step: 1 | -1 = -1;
  for (const comes of timingsOf(order))
    for (const moment of Object.values(comes).includes('late') ? MOMENTS : MOMENTS.slice(-1)) {
      step = step === 1 ? -1 : 1;
      for (const [term, , change] of fields) {
        const opened = await openFromBook(order, comes);
        const { form } = opened;
        if (moment === 'before he begins') await opened.waits();
        lookAround(form);
        change(form, step);
        if (moment === 'while he types') await opened.waits();
        const before = termsOf(order);
        const refusal = await confirm(form, moment === 'before his "Yes"' ? () => opened.waits() : undefined);
        const now = termsOf(order);
        const changed = (Object.keys(now) as Term[]).filter((name) => now[name] !== before[name]);
        if (refusal || String(changed) !== term)
          unexpected.push([
            `${term}: ${refusal || changed.map((name) => `${name} ${before[name]} became ${now[name]}`)}`,
            moment,
            comes,
          ]);
        opened.close();
      }
    }
  stopLosses(world).takeMarket = false;
  expect(unexpected).toEqual([]);
});

test('Before its ranges are known, a stop loss is refused where it would close the position at once, or leave without a limit', async () => {
  const scrip = orders.scrip(OPTION);
  const { world } = orders.broker;
  stopLosses(world).takeMarket = true;
  const order = await place(scrip, { price: 1.01, stop: [0.9, 0], target: 1.03, treatment: { fill: 'all' } });
  const { form } = await openFromBook(order, NEVER);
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

test.each(['before any price has come', 'when the phone has slept'])(
  'A stop loss that moves %s is held against a price of now',
  async (when) => {
    const scrip = orders.scrip(OPTION);
    const { world } = orders.broker;
    const order = await place(scrip, {
      ...{ price: 1.01, stop: [0.94, 0.93], target: 1.03, treatment: { fill: 'all' } },
    });
    const hasSlept = when === 'when the phone has slept';
    const opened = await openFromBook(order, hasSlept ? AT_ONCE : { ...NEVER, prices: 'late' });
    const { form } = opened;
    if (hasSlept) {
      await opened.settles();
      // its timers stood still
      vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
    }
    const start = world.quote(scrip).last;
    const at = (part: number) => (toTick(start * part, scrip.tick) / scrip.locator).toFixed(2);
    world.trade(scrip, toTick(start * 0.96, scrip.tick), scrip.lot);
    form.SelMPTriggerPrice = at(0.98);
    expect(await confirm(form)).toContain('Trigger Price must be below the last traded price.');
    form.SelMPTriggerPrice = at(0.95);
    expect(await confirm(form)).toBe('');
    world.trade(scrip, start, scrip.lot);
  },
);

test('A bracket order that the market has left behind can be changed, and has ranges again where a new one could stand', async () => {
  const scrip = orders.scrip(FUTURE);
  const order = await place(scrip, { price: 0.9, lots: 10, stop: [0.89, 0.88], target: 0.95 });
  const { form } = await openFromBook(order, AT_ONCE);
  await expect.poll(() => form.MPActualHighPr, { interval: 1 }).toBeGreaterThan(0);
  expect([form.canBeSubmitted, form.isLegOffered]).toEqual([true, false]);
  const { quantity } = order;
  form.AddSubQty('SelQty', 1);
  expect([await confirm(form), order.quantity]).toEqual(['', quantity + scrip.lot]);

  const { form: again } = await openFromBook(order, AT_ONCE);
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
      const { form } = await openFromBook(order, AT_ONCE);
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

  test('is seen also where the order book fails at first', async () => {
    const order = await place(orders.scrip(SHARE), { price: 0.97 });
    const { form } = await openFromBook(order, AT_ONCE);
    form.AddSubPrice('SelPrice', 1);
    Object.assign(order, { quantity: 10 });
    orders.broker.behave('GetOrderBookCalyrApp', { answer: 'cut', times: 1 });
    expect(await confirm(form)).toBe('');
    expect([form.marketTurn, order.quantity]).toEqual([expect.stringContaining('quantity 10, was 100'), 10]);
  });

  test('is no trailing stop loss, until he changes its limit: it never goes back to where it was', async () => {
    const scrip = orders.scrip(SHARE);
    const { world } = orders.broker;
    const order = await place(scrip, {
      ...{ price: 1.01, stop: [0.97, 0.95], target: 1.09, treatment: { fill: 'all' } },
      fields: { 489: '100', 490: '100' },
    });
    const start = world.quote(scrip).last;
    const { form } = await openFromBook(order, AT_ONCE);
    const { trigger } = order.cover!;
    world.trade(scrip, toTick(start * 1.05, scrip.tick), 1);
    const trailed = order.cover!.trigger;
    expect(trailed).toBeGreaterThan(trigger);
    form.AddSubPrice('SelProfitOrderPrice', -1);
    expect([await confirm(form), form.marketTurn, order.cover!.trigger]).toEqual(['', '', trailed]);

    const { form: again } = await openFromBook(order, AT_ONCE);
    world.trade(scrip, toTick(start * 1.06, scrip.tick), 1);
    const { trigger: now, price } = order.cover!;
    again.AddSubPrice('SelMPPrice', -1);
    await confirm(again);
    expect(again.marketTurn).toContain('SL trigger price');
    again.ConfirmOrder();
    await expect.poll(() => order.cover!.price).not.toBe(price);
    expect(order.cover!.trigger).toBe(now);
    world.trade(scrip, start, 1);
  });

  test('is told afterwards where the order book was too slow for it', async () => {
    const order = await place(orders.scrip(SHARE), { price: 0.97 });
    const { form } = await openFromBook(order, AT_ONCE);
    form.AddSubPrice('SelPrice', 1);
    await form.SubmitOrder();
    Object.assign(order, { quantity: 10 });
    jumpClock();
    orders.broker.behave('GetOrderBookCalyrApp', { delay: 5300, times: 1 });
    orders.books.treat({ lateMs: 1000 });
    orders.broker.forget();
    form.ConfirmOrder();
    await orders.broker.receives('GetOrderBookCalyrApp');
    await vi.advanceTimersByTimeAsync(5100);
    await expect.poll(() => orders.desk.alerts.join()).toContain('quantity 10, was 100');
    await expect.poll(() => order.quantity).toBe(100);
  });

  test('is not told as undone by a change that has not left, since the phone has slept', async () => {
    const order = await place(orders.scrip(SHARE), { price: 0.97 });
    const { form } = await openFromBook(order, AT_ONCE);
    form.AddSubPrice('SelPrice', 1);
    await form.SubmitOrder();
    Object.assign(order, { quantity: 10 });
    jumpClock();
    orders.broker.behave('GetOrderBookCalyrApp', { delay: 5300, times: 1 });
    orders.broker.forget();
    form.ConfirmOrder();
    const at = Date.now() + 90_000;
    const clock = vi.spyOn(Date, 'now').mockImplementation(() => at);
    onTestFinished(() => clock.mockRestore());
    await orders.broker.receives('GetOrderBookCalyrApp');
    await vi.advanceTimersByTimeAsync(5100);
    await form.ending;
    await vi.advanceTimersByTimeAsync(1000);
    await new Promise((passed) => setImmediate(passed));
    expect(orders.desk.alerts).toEqual([expect.stringContaining('Too long has passed')]);
    expect(order.quantity).toBe(10);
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
    const { form } = await openFromBook(order, AT_ONCE);
    Object.assign(order, dealt);
    const { gatewayNumber: GatewayOrderNo } = order;
    jumpClock();
    const record = Object.assign(new fn_OnlineResponse(), { MsgCode: '122', GatewayOrderNo, ...news });
    completeNumbers(record);
    Global.pubsub.publish('OLRES', record);
    await vi.advanceTimersByTimeAsync(600);
    if (told) await expect.poll(() => form.leftNote, { interval: 5 }).toContain(told);
    await new Promise((passed) => setTimeout(passed, 50));
    if (!told) expect(form.leftNote).toBe('');
  });
});

describe('Who changes an order again before the book shows his first change', () => {
  const placeShare = () => place(orders.scrip(SHARE), { price: 0.97, fields: { 13: '0' } });
  const quantityTo = async (order: Order, quantity: string, treatment: Treatment = {}) => {
    const { form } = await openFromBook(order, AT_ONCE);
    form.SelQty = quantity;
    await form.SubmitOrder();
    orders.books.treat({ isInstant: true, ...treatment });
    form.ConfirmOrder();
    await expect.poll(() => form.isUnderWay, { interval: 1 }).toBe(false);
  };
  /** As it is at its next answer, until that ends. */
  const keepBook = () => {
    let kept: ReturnType<ServiceMethod> | undefined;
    const answer: ServiceMethod = (call) => {
      kept ??= orderBook['TradingJSONWCF.svc/GetOrderBookCalyrApp']!(call);
      return kept;
    };
    return orders.broker.behave('GetOrderBookCalyrApp', { answer });
  };

  test.each([
    ['still lags when he confirms', false],
    ['knows it by then', true],
  ])('undoes nothing, and reads nothing of it; the book %s', async (_case, knows) => {
    orders.hearNews();
    const order = await placeShare();
    const catchUp = keepBook();
    await quantityTo(order, '50');
    const { form } = await openFromBook(order, AT_ONCE);
    if (knows) catchUp();
    expect(form.SelQty).toBe('50');
    form.AddSubPrice('SelPrice', -1);
    const { price } = order;
    expect([await confirm(form), form.marketTurn, order.quantity]).toEqual(['', '', 50]);
    expect(order.price).toBeLessThan(price);
    catchUp();
  });

  test.each([
    ['made', '50', ''],
    ['refused', '100', 'Your last change was refused, and the order is as it was: quantity 100, was 50.'],
  ])('reads that its answer is not known, until it is: %s', async (outcome, quantity, note) => {
    const order = await placeShare();
    const { form: first } = await openFromBook(order, AT_ONCE);
    first.SelQty = '50';
    await first.SubmitOrder();
    orders.broker.behave('ProcessCommRequest', { message: '121', answer: 'error', times: 1 });
    first.ConfirmOrder();
    await first.ending;
    const { form } = await openFromBook(order, AT_ONCE);
    expect([form.SelQty, form.leftNote]).toEqual([
      '50',
      'It is not known yet whether your last change was made: quantity 50, was 100.',
    ]);
    const isRefusal = outcome === 'refused';
    if (!isRefusal) order.quantity = 50;
    const { gatewayNumber: GatewayOrderNo } = order;
    const news = { MsgCode: '122', GatewayOrderNo, RequestType: '2', isRefusal };
    const record = Object.assign(new fn_OnlineResponse(), news);
    if (isRefusal) record.SubMsgCategory = '9';
    completeNumbers(record);
    Global.pubsub.publish('OLRES', record);
    await expect.poll(() => [form.SelQty, form.leftNote]).toEqual([quantity, note]);
  });

  test('reads that it was not made where the book says so a minute later', async () => {
    const order = await placeShare();
    const { form: first } = await openFromBook(order, AT_ONCE);
    first.SelQty = '50';
    await first.SubmitOrder();
    orders.broker.behave('ProcessCommRequest', { message: '121', answer: 'error', times: 1 });
    first.ConfirmOrder();
    await first.ending;
    const { form } = await openFromBook(order, AT_ONCE);
    form.AddSubPrice('SelPrice', -1);
    const now = performance.now.bind(performance);
    vi.spyOn(performance, 'now').mockImplementation(() => now() + 120_000);
    onTestFinished(() => void vi.restoreAllMocks());
    await confirm(form);
    expect([form.SelQty, form.leftNote]).toEqual([
      '100',
      'Your last change was not made, or was changed elsewhere since: quantity 100, was 50.',
    ]);
  });

  test('reads nothing of it either when the book has known it for long', async () => {
    const order = await placeShare();
    const { form: first } = await openFromBook(order, AT_ONCE);
    first.AddSubPrice('SelPrice', -1);
    expect(await confirm(first)).toBe('');
    const { form } = await openFromBook(order, AT_ONCE);
    form.AddSubPrice('SelPrice', -1);
    const { price } = order;
    const now = performance.now.bind(performance);
    vi.spyOn(performance, 'now').mockImplementation(() => now() + 120_000);
    onTestFinished(() => void vi.restoreAllMocks());
    expect([await confirm(form), form.marketTurn]).toEqual(['', '']);
    expect(order.price).toBeLessThan(price);
  });

  test('finds it as it was where that was refused, and reads what a dealer has done since', async () => {
    orders.hearNews();
    const order = await placeShare();
    await quantityTo(order, '50', { refuse: 'Not now' });
    const refused = await openFromBook(order, AT_ONCE);
    expect(refused.form.SelQty).toBe('100');
    await quantityTo(order, '60');
    const { form } = await openFromBook(order, AT_ONCE);
    Object.assign(order, { quantity: 70 });
    form.AddSubPrice('SelPrice', -1);
    await confirm(form);
    expect([form.marketTurn, order.quantity]).toEqual([expect.stringContaining('quantity 70, was 60'), 70]);
  });
});

describe('An after-market order gets its number and its product as the market opens: it is found all the same by', () => {
  afterEach(() => setMarketState(orders.broker.world, 1, '1'));

  /** Placed in the night; the client has it before him when the market opens. */
  async function openMarket(): Promise<{ order: Order; row: OrderRow; form: Form }> {
    const { world } = orders.broker;
    const scrip = orders.scrip(SHARE);
    setMarketState(world, 1, '2');
    const order = await place(scrip, { price: 0.97, fields: { 368: 'AD' } });
    const row = (await ordersNow())!.find(({ orderGatewayID }) => orderGatewayID === order.gatewayNumber)!;
    const { form } = await openFromBook(order, AT_ONCE);
    setMarketState(world, 1, '1');
    world.trade(scrip, world.quote(scrip).last, 1);
    await expect.poll(() => order.status).toBe('PENDING');
    return { order, row, form };
  }

  test('a change', async () => {
    const { order, form } = await openMarket();
    form.SelQty = '50';
    expect([await confirm(form), order]).toEqual([
      '',
      expect.objectContaining({ quantity: 50, product: 'D' }),
    ]);
  });

  test('a cancellation', async () => {
    const { order, row } = await openMarket();
    Global.Popup.showConfirm = (_title, _question, yes) => yes?.() as never;
    const ending = await new Promise((sent) => CancelOrders(row, sent));
    await expect
      .poll(() => [ending, order.status])
      .toEqual([expect.objectContaining({ end: 'done' }), 'CANCELLED']);
  });
});

describe('Once a position is open, its stop loss follows the market', () => {
  const MARGIN_PLUS = { price: 0.95, trigger: 0.97, fields: { 368: 'MP' } };
  const BRACKET = { price: 1, stop: [0.97, 0.95], target: 1.08 } satisfies Placed;
  const FIRES = 'below the last traded price';

  test.each<[string, Placed, number, [trigger: number, price: number, refusal: string][]]>([
    [
      'a margin-plus order that the market has left behind',
      MARGIN_PLUS,
      1.06,
      [
        [0.97, 0.955, ''],
        [0.99, 0.955, ''],
        [1.02, 1, ''],
        [0.95, 0.93, 'range'],
        [1.07, 1, FIRES],
      ],
    ],
    [
      'a bracket order in profit',
      BRACKET,
      1.06,
      [
        [0.97, 0.94, ''],
        [1.03, 1.01, ''],
        [0.94, 0.92, 'range'],
        [1.07, 1, FIRES],
      ],
    ],
    [
      'a bracket order at a loss',
      BRACKET,
      0.98,
      [
        [0.975, 0.95, ''],
        [0.99, 0.95, FIRES],
      ],
    ],
    [
      'a margin-plus order whose stop loss the market has jumped over',
      MARGIN_PLUS,
      0.94,
      [
        [0.97, 0.935, ''],
        [0.96, 0.935, FIRES],
      ],
    ],
    [
      'a bracket order whose stop loss the market has jumped over',
      BRACKET,
      0.94,
      [
        [0.97, 0.935, ''],
        [0.96, 0.935, FIRES],
      ],
    ],
  ])('%s', async (_case, placed, now, tries) => {
    const scrip = orders.scrip(SHARE);
    const { world } = orders.broker;
    const start = world.quote(scrip).last;
    const at = (part: number) => toTick(start * part, scrip.tick);
    const ends: unknown[] = [];
    for (const [trigger, price] of tries) {
      const order = await place(scrip, { ...placed, treatment: { fill: 'all' } });
      world.trade(scrip, at(now), 1);
      const opened = await openFromBook(order, AT_ONCE);
      await opened.settles();
      const { form } = opened;
      const rupeesAt = (part: number) => (at(part) / scrip.locator).toFixed(2);
      form.SelMPTriggerPrice = rupeesAt(trigger);
      form.SelMPTriggerPriceOnLostFocus();
      form.SelMPPrice = rupeesAt(price);
      form.SelMPTriggerPriceOnLostFocus();
      const refusal = await confirm(form);
      const left = order.cover?.main === order ? order.cover : order;
      ends.push([trigger, price, refusal, left.trigger === at(trigger) && left.price === at(price)]);
      opened.close();
      world.trade(scrip, start, 1);
    }
    expect(ends).toEqual(
      tries.map(([trigger, price, refusal]) => [
        trigger,
        price,
        refusal ? expect.stringContaining(refusal) : '',
        refusal === '',
      ]),
    );
  });

  type Prices = [now: number, trigger: number, price: number];
  test.each<[string, string, (lowest: number) => Prices]>([
    ['down to the lowest price of the day', '', (lowest) => [1.005 * lowest, 0.97, 1.002 * lowest]],
    ['also where a quote has no last price', '0.00', () => [1, 0.98, 0.96]],
  ])('%s', async (_case, LTP, pricesFrom) => {
    const scrip = orders.scrip(SHARE);
    const { world } = orders.broker;
    const { last: start, lowerCircuit } = world.quote(scrip);
    const [now, trigger, price] = pricesFrom(lowerCircuit / start);
    const at = (part: number) => toTick(start * part, scrip.tick);
    const order = await place(scrip, { ...BRACKET, treatment: { fill: 'all' } });
    world.trade(scrip, at(now), 1);
    const { form } = await openFromBook(order, { ...AT_ONCE, prices: 'never' });
    await expect.poll(() => form.MPActualHighPr, { interval: 1 }).toBeGreaterThan(0);
    if (LTP) hearOnly(form, { LTP });
    form.SelMPTriggerPrice = (at(trigger) / scrip.locator).toFixed(2);
    form.SelMPPrice = (at(price) / scrip.locator).toFixed(2);
    expect(await confirm(form)).toBe('');
    expect(order.cover).toMatchObject({ trigger: at(trigger), price: at(price) });
    world.trade(scrip, start, 1);
  });
});
