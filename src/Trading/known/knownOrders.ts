import { inIndia } from '../../Common/dates';
import { Global } from '../../Common/Global';
import { numberOr, sameId } from '../../Common/numbers';
import {
  BRACKET_TOLD,
  ORDER_ACKNOWLEDGED,
  ORDER_TOLD,
  STOP_LOSS_TRIGGERED,
  TRADED,
} from '../../communicator/messageCodes';
import {
  clientId,
  hasOtherTerms,
  type OrderNumbers,
  orderInBook,
  orderOf,
  saidBy,
} from '../../communicator/orderNumbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { ORDER_STATUSES } from '../../communicator/orderTerms';
import type { fn_OnlineResponse } from '../../communicator/records';
import type { Awaited } from '../../communicator/requestEndings';
import { ResponseStore } from '../../communicator/responseStore';
import { type Before, beforeOrders, tradedBefore } from './beforeOrders';
import { meaningOf } from './meaning';
import { productMeant } from './orderCodes';
import type { OrderRow } from './orderRecord';
import { isByBroker } from './orderStatus';
import { LAG_MS } from './tradeNews';

export type SentOrder = Readonly<fn_OrderEntryRequest & Awaited>;

export const [NEW, CHANGE, CANCELLATION] = ['1', '2', '3'] as const;

/** What a client has read of an order of today. */
export interface KnownOrder {
  /** By this application, and on which day. */
  sent?: SentOrder;
  sentOn?: string;
  /** Since when it is known here. */
  since: number;
  /** What has no answer yet, or else the order itself. */
  asked: typeof NEW | typeof CHANGE | typeof CANCELLATION;
  isAnswered: boolean;
  /** As far as it was told. */
  traded: number;
  /** The numbers of the trades that messages have told. */
  heard: Set<string>;
  /** When a message has told a trade of it: the book may lag behind that. */
  heardAt?: number;
  /** That message. It may turn out to be about another order. */
  heardIn?: fn_OnlineResponse;
  /** The gateway has refused it, or one of another device: the book has the last word. */
  isDenied?: boolean;
  /** Since when no book that was read has it, and that he knows. */
  absentSince?: number;
  isAbsent?: boolean;
  /** How often it was taken for another order. */
  mistaken: number;
  /** `traded` counts every trade of it: not yet for an order that was there before this login. */
  isCounted: boolean;
  /** When the book was asked by which it was last compared. */
  countedAt?: number;
  isOver: boolean;
  /** The book has told its end, too: a message of that says nothing of trades that were missed before. */
  isClosed?: boolean;
  /** Told by the book, at that time of the broker's: the messages of these trades may still come. */
  early?: { quantity: number; until: number; toldAt: string };
  /** A change or a cancellation that he has read was refused, since the book shows nothing of it. */
  doubted?: string;
  /** A leg that ended by itself: whether its position stands without it, the book knows so much later. */
  lostAt?: number;
  /** As the book has it, and as it had it when a change was asked for. */
  row?: OrderRow;
  before?: OrderRow;
  /** As far as a book has shown it before anybody told. */
  booked?: number;
}

/** What a reading of the book has shown more than was known: positions may have it later still. */
export interface BookedTrade {
  row: OrderRow;
  order: KnownOrder;
  quantity: number;
  at: number;
  /** No sooner has it traded; not a number where nobody can say. */
  since: number;
}

export class KnownBook {
  private readonly all = new Map<OrderNumbers, KnownOrder>();
  readonly booked: BookedTrade[] = [];
  /** An order that is not known by then is new. */
  isRead = false;
  /** When the book was last asked for. */
  askedAt = Number.NEGATIVE_INFINITY;
  /** What was known when the orders of an earlier page left. */
  before: readonly Before[] | undefined;
  /**
   * Settles when the trade book has answered, or takes too long: some brokers show only there what a cancelled order had
   * traded.
   */
  isLearnt: Promise<void> | undefined;

  get orders(): readonly KnownOrder[] {
    return [...this.all.values()];
  }

  /** For what has left the device. */
  get isWaiting(): boolean {
    return [...this.all].some(
      ([numbers, { isAnswered, isAbsent, sent }]) =>
        (!isAnswered || hasOtherTerms(numbers)) && !isAbsent && sent?.ending?.end !== 'refused',
    );
  }

  get hasLost(): boolean {
    return this.orders.some(({ lostAt }) => lostAt !== undefined);
  }

  of(numbers: OrderNumbers): KnownOrder {
    const order = this.all.get(numbers) ?? newOrder(this.isRead, numbers.mistaken);
    if (order.heardIn && order.heardIn.order !== numbers) Object.assign(order, nothingHeard());
    if (order.mistaken !== numbers.mistaken) Object.assign(order, nothingKnown(numbers.mistaken));
    this.all.set(numbers, order);
    return order;
  }

  /** Those for a scrip, by each of their numbers that a book has, too: not every message names both. */
  numbered(token: unknown): (readonly [string, KnownOrder])[] {
    return [...this.all]
      .filter(([numbers]) => sameId(numbers.token, token))
      .flatMap(([{ gateway, exchange }, order]) =>
        [gateway, exchange].filter(Boolean).map((number) => [number, order] as const),
      );
  }

  /** Of those alike, the first was sent first. */
  meet(rows: readonly OrderRow[]): [OrderRow, KnownOrder][] {
    const numberOf = ({ orderGatewayID }: OrderRow) => numberOr(orderGatewayID, 0);
    const sorted = [...rows].sort((one, other) => numberOf(one) - numberOf(other));
    // a later row may say that an earlier one is another order's
    for (const row of sorted) this.ofRow(row);
    return sorted.map((row) => [row, Object.assign(this.ofRow(row), { row })]);
  }

  private ofRow(row: OrderRow): KnownOrder {
    const product = productMeant(row.ScriptData.product, row.ScriptName.ScripDet.MktSegId);
    const terms = { ...saidBy(row), product, quantity: numberOr(row.Qty, 0) };
    return this.of(orderInBook(terms, this.isRead));
  }

  /** What had no answer may not have reached the book yet. */
  isAwaited = (numbers: OrderNumbers): boolean => this.all.get(numbers)?.isAnswered === false;

  /** Who logs in again still hears of an order that had no answer, and of a stop loss that is gone. */
  forgetAnswered(): void {
    for (const [numbers, { isAnswered, lostAt }] of this.all)
      if (isAnswered && lostAt === undefined) this.all.delete(numbers);
    this.booked.length = 0;
    this.isRead = false;
    this.askedAt = Number.NEGATIVE_INFINITY;
    this.before = undefined;
    this.isLearnt = undefined;
  }
}

const newOrder = (isCounted: boolean, mistaken: number): KnownOrder => ({
  mistaken,
  asked: NEW,
  isAnswered: true,
  since: performance.now(),
  traded: 0,
  heard: new Set(),
  isCounted,
  isOver: false,
});

const nothingHeard = () => ({
  isAnswered: false,
  traded: 0,
  heard: new Set(),
  heardAt: undefined,
  heardIn: undefined,
  countedAt: undefined,
});

/** All that was known of it was another order's. */
const nothingKnown = (mistaken: number) => ({
  ...nothingHeard(),
  ...{ mistaken, asked: NEW, isOver: false, isClosed: false, isDenied: false },
  ...{ early: undefined, doubted: undefined, lostAt: undefined, row: undefined, booked: undefined },
});

/** Nothing of it has traded before. */
export const sentAt = ({ sent, since }: KnownOrder): number =>
  sent?.GatewayOrderNo === '' ? since : Number.NEGATIVE_INFINITY;

export function noteBooked(order: KnownOrder, row: OrderRow, traded: number): void {
  const book = bookOfClient();
  book.before ??= beforeOrders();
  if (order.booked === undefined) {
    // what a new page has heard of it comes on top of what was shown before
    order.booked = tradedBefore(row, book.before) + (order.isCounted ? 0 : order.traded);
    // no message tells any more what was shown before; that of the rest may still come
    if (!order.isCounted) order.traded = order.booked;
  }
  const quantity = traded - Math.max(order.traded, order.booked);
  if (!(quantity > 0)) return;
  order.booked = traded;
  // the last reading did not have it, and may have been late
  const since = Math.max(book.askedAt - LAG_MS, sentAt(order));
  book.booked.push({ row, order, quantity, at: performance.now(), since });
}

/** A book has shown as much of it as messages have told by now. */
export const isBooked = ({ booked = 0, traded }: KnownOrder): boolean => booked >= traded && traded > 0;

/** Else a trade that is told now stands in the book already. */
export const mayTrade = ({ row }: KnownOrder): boolean => numberOr(row?.Pending_Qty, Number.NaN) !== 0;

const books = new Map<string, KnownBook>();

export function bookOfClient(): KnownBook {
  const client = clientId();
  const known = books.get(client) ?? new KnownBook();
  books.set(client, known);
  return known;
}

/** `lookAgain` asks the book whether a trade that was taken for a known one is another. */
export function listen(sent: () => void, lookAgain: () => void): void {
  Global.pubsub.subscribe('OEREQ', (_topic, request: fn_OrderEntryRequest) => {
    note(request);
    sent();
  });
  ResponseStore.readFirst((record) => hear(record, lookAgain));
}

export function forgetAnswered(): void {
  for (const book of books.values()) book.forgetAnswered();
}

function note(request: SentOrder): void {
  const { GatewayOrderNo, ModifyFlag, CancelFlag } = request;
  const asked = ModifyFlag ? CHANGE : CancelFlag ? CANCELLATION : NEW;
  const order = bookOfClient().of(orderOf(request));
  // a later change begins from another row
  const sentOn = inIndia().toDateString();
  Object.assign(order, {
    sent: request,
    sentOn,
    asked,
    isAnswered: false,
    before: order.row,
    row: undefined,
  });
  order.isCounted ||= GatewayOrderNo === '';
}

const TOLD = [ORDER_TOLD, BRACKET_TOLD, TRADED, STOP_LOSS_TRIGGERED];

/** Marks what he has read before, and what he does not expect. */
function hear(record: fn_OnlineResponse, lookAgain: () => void): void {
  const { MsgCode, isRefusal, isBooked } = record;
  const isAcknowledged = MsgCode === ORDER_ACKNOWLEDGED;
  if (isAcknowledged && isRefusal && !record.order) hearOfOne(lookAgain);
  if (isBooked || !record.order || !(isAcknowledged || TOLD.includes(MsgCode))) return;
  const order = bookOfClient().of(record.order);
  if (order.sent && [NEW, record.RequestType].includes(order.asked))
    Object.assign(order.sent, { isPassedOn: true, isRefused: isRefusal });
  if (MsgCode === TRADED) hearTrade(order, record, lookAgain);
  else if (!isAcknowledged || isRefusal) hearAnswer(order, record, lookAgain);
}

/** One of several was refused: which, the book tells by what it lacks. What the service has said to them is no answer. */
function hearOfOne(lookAgain: () => void): void {
  const waiting = bookOfClient().orders.filter(({ asked, isAnswered }) => asked === NEW && !isAnswered);
  for (const { sent } of waiting) if (sent) Object.assign(sent, { isPassedOn: true, isRefused: true });
  if (waiting.length > 0) lookAgain();
}

function hearAnswer(order: KnownOrder, record: fn_OnlineResponse, lookAgain: () => void): void {
  const { MsgCode, RequestType, SubMsgCategory } = record;
  const { is, isOver, isSure } = meaningOf(record);
  if (!isSure) {
    order.isDenied = true;
    return;
  }
  const isCancelled = is === 'cancelled';
  const isDoubted = order.doubted !== undefined && order.doubted === RequestType;
  const isUnasked = isCancelled && order.asked !== CANCELLATION;
  // who has asked again is most likely refused again
  const isRead = isDoubted && is === 'refused' && order.asked !== RequestType;
  if (isOver ? order.isOver : isRead) record.isShown = true;
  else if (isDoubted || (isUnasked && isNews(MsgCode, SubMsgCategory))) record.isUnexpected = true;
  // what it has protected may stand without it
  if (isUnasked && !order.isOver) {
    order.lostAt = performance.now();
    lookAgain();
  }
  if (isDoubted) delete order.doubted;
  order.isOver ||= isOver;
  if (order.asked === NEW || order.asked === RequestType || isOver)
    Object.assign(order, { asked: NEW, isAnswered: true });
}

/** The legs of a bracket order end each other. */
const isNews = (code: string, status: string) =>
  code !== BRACKET_TOLD || isByBroker(ORDER_STATUSES[status] ?? '');

/** A trade says nothing of a change that is under way. */
function hearTrade(order: KnownOrder, record: fn_OnlineResponse, lookAgain: () => void): void {
  const { early, sent, row, traded, heard } = order;
  const { MsgTime, Quantity, TradeNumber } = record;
  if (heard.has(TradeNumber)) {
    record.Quantity = 0;
    record.isShown = true;
    return;
  }
  if (Number(TradeNumber) !== 0) heard.add(TradeNumber);
  // where a server numbers none, a second one that reads like the first passes for its copy
  else lookAgain();
  order.isAnswered ||= order.asked === NEW;
  // however late it comes, more than he has ordered cannot trade
  const isSurelyTold = traded + Quantity > numberOr(sent?.Qty ?? row?.Qty, Number.POSITIVE_INFINITY);
  const isOld =
    early && (isSurelyTold || performance.now() < early.until || (MsgTime !== '' && MsgTime <= early.toldAt));
  if (isOld && Quantity <= early.quantity) {
    early.quantity -= Quantity;
    // it may be the next one all the same, which the positions need not show yet
    if (row && mayTrade(order))
      bookOfClient().booked.push({
        ...{ row, order, quantity: Quantity },
        ...{ at: performance.now(), since: Number.NaN },
      });
    record.Quantity = 0;
    record.isShown = true;
    order.heardAt = performance.now();
    lookAgain();
    return;
  }
  order.traded += Quantity;
  Object.assign(order, { heardAt: performance.now(), heardIn: record });
}
