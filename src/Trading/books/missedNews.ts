import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { numberOr, sameId } from '../../Common/numbers';
import { clientId, completeNumbers, learnNumbers } from '../../communicator/orderNumbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { fn_OnlineResponse } from '../../communicator/records';
import { ResponseStore } from '../../communicator/responseStore';
import { GetCurrentTime } from '../../communicator/times';
import type { OrderRow } from './orderRecord';
import { atPrice } from './orderWords';
import { afterGap } from './tradeNews';

/**
 * What becomes of an order is told once, on the interactive connection. After a gap in that the book says what the
 * client has missed, of all orders of today, and he reads it as if it had just been told.
 */
interface Order {
  /** By this application. */
  sent?: Readonly<fn_OrderEntryRequest>;
  /** What was asked for last: "1" the order, "2" a change, "3" its cancellation. */
  asked: string;
  isAnswered: boolean;
  /** As far as it was told. */
  traded: number;
  /** From its first trade on: else the book says first what was before. */
  isCounted: boolean;
  isOver: boolean;
}

class KnownBook {
  /** By the gateway's number. */
  readonly orders = new Map<string, Order>();
  /** What the gateway has not named yet. */
  readonly unnamed = new Set<Order>();
  /** An order that is not known by then is new. */
  isRead = false;

  /** The first unnamed one that `isIt` has that number from now on. */
  find(gatewayNumber: string, isIt: (sent: Readonly<fn_OrderEntryRequest>) => boolean): Order {
    let order = this.orders.get(gatewayNumber);
    if (order) return order;
    for (const one of this.unnamed) if (!order && isIt(one.sent!)) order = one;
    order ??= newOrder(this.isRead);
    this.unnamed.delete(order);
    this.orders.set(gatewayNumber, order);
    return order;
  }
}

const TOLD = ['122', '422', '124', '150'];
const ACKNOWLEDGED = '123';
const TRADED = '124';
const CANCELLED = ['6', '19'];

/** No first screen waits for it. */
const FIRST_LOOK_MS = 5000;

const books = new Map<string, KnownBook>();
let firstLook: ReturnType<typeof setTimeout> | undefined;

function bookOfClient(): KnownBook {
  const client = clientId();
  const known = books.get(client) ?? new KnownBook();
  books.set(client, known);
  return known;
}

export function followOrders(): void {
  Global.pubsub.subscribe('OEREQ', (_topic, request: fn_OrderEntryRequest) => note(request));
  Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => hear(record));
  Global.pubsub.subscribe('StopAutoRefresh', forgetAnswered);
  afterGap(askBook);
}

/** What had traded before this login is no news. */
export function lookAtBook(): void {
  clearTimeout(firstLook);
  if (!bookOfClient().isRead) firstLook = setTimeout(() => void askBook(), FIRST_LOOK_MS);
}

/** Who logs in again still hears of an order that had no answer. */
function forgetAnswered(): void {
  clearTimeout(firstLook);
  for (const book of books.values()) {
    for (const [number, { isAnswered }] of book.orders) if (isAnswered) book.orders.delete(number);
    book.isRead = false;
  }
}

function note(request: Readonly<fn_OrderEntryRequest>): void {
  const book = bookOfClient();
  const gatewayNumber = String(request.GatewayOrderNo);
  const asked = request.ModifyFlag ? '2' : request.CancelFlag ? '3' : '1';
  const order = gatewayNumber === '' ? newOrder(true) : book.find(gatewayNumber, () => false);
  Object.assign(order, { sent: request, asked, isAnswered: false });
  if (gatewayNumber !== '') return;
  for (const other of book.unnamed)
    if (other.sent?.ClientOrderNumber === request.ClientOrderNumber) book.unnamed.delete(other);
  book.unnamed.add(order);
}

const newOrder = (isCounted: boolean): Order => ({
  asked: '1',
  isAnswered: true,
  traded: 0,
  isCounted,
  isOver: false,
});

function hear(news: fn_OnlineResponse): void {
  const { MsgCode, GatewayOrderNo, isRefusal } = news;
  const isAcknowledged = MsgCode === ACKNOWLEDGED;
  if (GatewayOrderNo === '' || !(isAcknowledged || TOLD.includes(MsgCode))) return;
  const order = bookOfClient().find(GatewayOrderNo, (sent) =>
    sameId(sent.ClientOrderNumber, news.ClientOrderNumber),
  );
  order.traded += news.Quantity;
  order.isAnswered ||= !isAcknowledged || isRefusal;
  // a change or a cancellation that is refused leaves the order as it is
  order.isOver ||= isRefusal ? news.RequestType === '1' : CANCELLED.includes(news.SubMsgCategory);
}

/** False without an answer, true when it told anything. */
async function askBook(): Promise<boolean | undefined> {
  const known = bookOfClient();
  const [{ loadOrders }, { readOrderRow }] = await Promise.all([
    import('./bookRequest'),
    import('./orderRecord'),
  ]);
  const book = await loadOrders();
  if (!book) return false;
  const told = book.records.filter((record) =>
    guarded('tellMissed', 'missedNews', false, () => tellMissed(readOrderRow(record), known)),
  );
  known.isRead = true;
  return told.length > 0 || undefined;
}

function tellMissed(row: OrderRow, book: KnownBook): boolean {
  const { gatewayNumber, exchangeNumber } = row.ScriptData;
  const order = book.find(gatewayNumber, (sent) => isSame(sent, row));
  const { GatewayOrderNo, ClientOrderNumber } = order.sent ?? {};
  learnNumbers(gatewayNumber, exchangeNumber, GatewayOrderNo === '' ? String(ClientOrderNumber) : '');
  if (order.isOver) return false;
  const isRefusal = row.Status.includes('REJECT');
  const quantity = numberOr(row.Qty, 0);
  const traded = isRefusal ? 0 : quantity - numberOr(row.Pending_Qty, quantity);
  const isOver = isRefusal || row.Status.includes('CANCEL');
  if (!order.isCounted) {
    order.traded = Math.max(traded, order.traded);
    order.isCounted = true;
    order.isOver = isOver && order.isAnswered;
    if (order.isAnswered) return false;
  }
  const missed = Math.max(0, traded - order.traded);
  if (missed === 0 && !isOver && order.isAnswered) return false;
  ResponseStore.SendOnlineResponse(newsOf(row, order.asked, missed, traded < quantity ? traded : 0));
  order.isOver = isOver;
  return true;
}

/** Numbers of the client's own begin anew with a session. */
const isSame = (sent: Readonly<fn_OrderEntryRequest>, { ScriptData, Buy_Sell, Qty }: OrderRow): boolean =>
  sameId(sent.ClientOrderNumber, ScriptData.clientNumber) &&
  sameId(sent.TokenNo, ScriptData.token) &&
  sent.OrderSide === Buy_Sell &&
  numberOr(sent.Qty, 0) === numberOr(Qty, 0);

function newsOf(row: OrderRow, asked: string, missed: number, partly: number): fn_OnlineResponse {
  const { clientNumber, gatewayNumber, exchangeNumber } = row.ScriptData;
  const news = new fn_OnlineResponse();
  news.MsgCode = missed > 0 ? TRADED : '122';
  news.MsgTime = GetCurrentTime();
  news.MsgCategory = (missed > 0 ? 'TRADE' : 'ORDER') + row.Buy_Sell;
  news.OrderSide = row.Buy_Sell;
  news.MsgData = textOf(row, partly);
  news.ClientOrderNumber = clientNumber;
  news.GatewayOrderNo = gatewayNumber;
  news.ExchangeOrderNo = exchangeNumber;
  news.Quantity = missed;
  news.RequestType = asked;
  news.isRefusal = row.Status.includes('REJECT');
  news.Reason = row.Reason;
  completeNumbers(news);
  return news;
}

function textOf(row: OrderRow, partly: number): string {
  const { Buy_Sell, Qty, ScriptName, Status, Reason } = row;
  const state = partly > 0 ? `${partly} EXECUTED, ${Status}` : Status;
  return `${Buy_Sell} ${Qty} ${ScriptName.MWSecurityDesc} ${atPrice(row)}: ${[state, Reason].filter(Boolean).join('. ')}`;
}
