import { guarded, readEach } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { soon } from '../../Common/soon';
import { ORDER_TOLD, TRADED } from '../../communicator/messageCodes';
import { completeNumbers, doubtNumbers, forgetOldNumbers } from '../../communicator/orderNumbers';
import { fn_OnlineResponse } from '../../communicator/records';
import { isUsual, NOT_LEFT } from '../../communicator/requestEndings';
import { ResponseStore } from '../../communicator/responseStore';
import { brokersTime } from '../../communicator/times';
import { tellAbsent } from './absentOrders';
import {
  bookOfClient,
  CANCELLATION,
  CHANGE,
  forgetAnswered,
  type KnownOrder,
  listen,
  NEW,
  noteBooked,
  type SentOrder,
} from './knownOrders';
import { wordNotices } from './noticeWords';
import { GetOrderStatusValue, isExitOf } from './orderCodes';
import type { OrderRow } from './orderRecord';
import { isByBroker, isOnItsWay, wordOfStatus } from './orderStatus';
import { isAtMarket, orderInWords, outcomeInWords } from './orderWords';
import { hidesTrades, isEnded, surelyTraded, tradedIn } from './tradedInBook';
import { afterGap, LAG_MS, whileUnanswered } from './tradeNews';

/**
 * What becomes of an order is told once, on the interactive connection. After a gap in that, or when nothing is told of
 * what was sent, the book says what the client has missed, of all orders of today, and he reads it as if it had just
 * been told.
 */

/** No first screen waits for it. */
const FIRST_LOOK_MS = 5000;

let look: ReturnType<typeof setTimeout> | undefined;
let lookAt = Number.POSITIVE_INFINITY;

/** One that is due sooner stays: while an order trades in parts, each of them asks for another. */
function lookIn(ms: number): void {
  const at = performance.now() + ms;
  if (lookAt <= at) return;
  forgetLook();
  lookAt = at;
  look = setTimeout(async () => {
    forgetLook();
    if ((await askBook()) === false) lookIn(2 * Math.max(ms, LAG_MS));
  }, ms);
}

function forgetLook(): void {
  clearTimeout(look);
  lookAt = Number.POSITIVE_INFINITY;
}

/** For whoever knows that a change or a cancellation has come to nothing. */
export const lookForRefusal = (): void => lookIn(0);

export function followOrders(): void {
  listen(
    whileUnanswered(() => bookOfClient().isWaiting, askBook),
    () => lookIn(LAG_MS),
  );
  wordNotices(askBook);
  Global.pubsub.subscribe('StopAutoRefresh', () => {
    forgetLook();
    forgetAnswered();
  });
  afterGap(askBook);
}

/** What had traded before this login is no news. */
export function lookAtBook(): void {
  forgetLook();
  doubtNumbers();
  if (!bookOfClient().isRead) lookIn(FIRST_LOOK_MS);
}

/** False without an answer, or while one is still to come; true when it told anything. */
async function askBook(): Promise<boolean | undefined> {
  const known = bookOfClient();
  const [{ loadOrders }, { readOrderRow }, { heldWithout, lossOf }] = await Promise.all([
    import('./bookRequest'),
    import('./orderRecord'),
    import('./lostLegs'),
  ]);
  const askedAt = performance.now();
  const book = await loadOrders();
  if (!book) return false;
  const rows = readEach('readOrderRow', 'missedNews', book.records, readOrderRow);
  if (!rows) return false;
  const orders = known.meet(rows);
  forgetOldNumbers(known.isAwaited);
  const { hasLost } = known;
  const traded = await tradedIn(
    orders.filter(([, { isClosed }]) => hasLost || !isClosed).map(([row]) => row),
  );
  if (!traded) return false;
  const told = orders.map(([row, order]) =>
    guarded('tellMissed', 'missedNews', 'nothing', () => tellMissed(row, order, traded(row), askedAt)),
  );
  told.push(tellAbsent(known, orders, askedAt));
  const lost = known.orders.filter(({ lostAt }) => isSettled(lostAt));
  const isLost = ([, order]: (typeof orders)[number]) => lost.includes(order);
  const held = lost.length > 0 ? await heldWithout(orders.filter(isLost).map(([row]) => row)) : [];
  if (held) {
    for (const [row] of orders.filter(isLost))
      guarded('tellLost', 'missedNews', undefined, () => {
        const MsgData = lossOf(row, rows, traded, held);
        if (MsgData) send(row, { ...newsOf(row, NEW, 0, 0), MsgData, isUnexpected: true, isLoss: true });
      });
    // what this book does not list, none will
    for (const order of lost) delete order.lostAt;
  }
  if (known.hasLost) lookIn(LAG_MS);
  Object.assign(known, { isRead: true, askedAt });
  return !held || told.includes('later') ? false : told.includes('told') || undefined;
}

/** Whoever reads the book for another reason tells nothing, but knows what may have traded a moment ago. */
export function noteTrades(
  rows: readonly OrderRow[],
  askedAt = Number.NEGATIVE_INFINITY,
  traded = surelyTraded,
): void {
  const known = bookOfClient();
  for (const [row, order] of known.meet(rows)) if (!order.isOver) noteBooked(order, row, traded(row));
  Object.assign(known, { isRead: true, askedAt: Math.max(askedAt, known.askedAt) });
}

/** The same; where only the trades know, they are asked for, too: nobody waits for them who asks what is pending. */
export function learnTrades(rows: readonly OrderRow[], askedAt: number): void {
  const known = bookOfClient();
  const hidden = known.meet(rows).flatMap(([row, { isOver }]) => (!isOver && hidesTrades(row) ? [row] : []));
  if (hidden.length === 0) noteTrades(rows, askedAt);
  // what this reading did not know may have traded long before it
  else known.isLearnt = soon(tradedIn(hidden)).then((traded) => noteTrades(rows, traded && askedAt, traded));
}

/** Whether the book counts a trade that he has just read of, or one that he has missed, nobody can say yet. */
const isBehind = (row: OrderRow, { heardAt }: KnownOrder, traded: number, askedAt: number): boolean =>
  heardAt !== undefined && askedAt - heardAt < LAG_MS && !isEnded(row) && traded < numberOr(row.Qty, 0);

function tellMissed(
  row: OrderRow,
  order: KnownOrder,
  traded: number,
  askedAt: number,
): 'told' | 'later' | 'nothing' {
  if (order.isClosed) return 'nothing';
  noteBooked(order, row, traded);
  if (isBehind(row, order, traded, askedAt)) return 'later';
  const hasEnded = isEnded(row);
  // he has read why
  if (order.isDenied && wordOfStatus(row.Status) === 'Rejected')
    Object.assign(order, { isOver: true, isAnswered: true });
  delete order.isDenied;
  const endsNow = hasEnded && !order.isOver;
  Object.assign(order, { isClosed: hasEnded, countedAt: askedAt });
  if (!order.isCounted) {
    order.traded = Math.max(traded, order.traded);
    order.isCounted = true;
    order.isOver ||= hasEnded && order.isAnswered;
    if (order.isAnswered) return 'nothing';
  }
  const missed = Math.max(0, traded - order.traded);
  const answer = answerOf(row, order);
  const isLate = answer === 'none' && isChangedLate(row, order);
  const isNews = missed > 0 || endsNow || answer === 'done' || isLate;
  const answered = isLate ? CHANGE : answer === 'done' ? order.asked : NEW;
  if (isNews) send(row, { ...newsOf(row, answered, missed, traded), ...(isLate && { isUnexpected: true }) });
  if (isLate || (answer === 'done' && answered === CHANGE)) delete order.doubted;
  if (endsNow && endsByItself(row, answered)) order.lostAt = performance.now();
  if (answer === 'refused') {
    send(row, refusalOf(row, order));
    order.doubted = order.asked;
  }
  order.isOver ||= hasEnded;
  if (missed > 0) {
    order.traded = traded;
    order.early = { quantity: missed, until: performance.now() + LAG_MS, toldAt: brokersTime() };
  }
  if (answer === 'later') return 'later';
  Object.assign(order, { asked: NEW, isAnswered: true });
  return isNews || answer === 'refused' ? 'told' : 'nothing';
}

/** What was asked for and left the order as it was, was refused, once nothing more can come of it. */
export function answerOf(row: OrderRow, order: KnownOrder): 'none' | 'done' | 'refused' | 'later' {
  const { sent, asked, isAnswered } = order;
  if (isAnswered) return 'none';
  const word = wordOfStatus(row.Status);
  const isHeld = asked === CANCELLATION && row.isBracketOrder && !isLeft(row);
  if (!sent || asked === NEW || (asked === CANCELLATION && word === 'Cancelled' && !isHeld)) return 'done';
  const hasLegs = isHeld || (asked === CHANGE && row.isBracketOrder);
  // it never left, as he has read, or its order was quicker
  if (sent.ending?.end === 'refused' || (word === 'Executed' && !hasLegs) || (isEnded(row) && !isHeld))
    return 'none';
  if (asked === CHANGE && isChanged(sent, row, order.before)) return 'done';
  return isSettled(sent.endedAt) && !isOnItsWay(row.Status) ? 'refused' : 'later';
}

/** The position of a bracket order: closed, or about to be. */
const isLeft = (row: OrderRow): boolean =>
  row.exitOptFlag === '' ||
  bookOfClient().orders.some(
    ({ row: leg }) => leg && isExitOf(row, leg) && wordOfStatus(leg.Status) !== 'Rejected',
  );

const isSettled = (at: number | undefined): boolean => at !== undefined && performance.now() - at >= LAG_MS;

/**
 * Of an order whose price and quantity were as asked before, the rest tells. The result of a change (`order/standing.ts`)
 * has no row of before, and has to read the words of the book.
 */
function isChanged(sent: SentOrder, row: OrderRow, before?: OrderRow): boolean {
  if (!isAsAsked(sent, row)) return false;
  return !before || !isAsAsked(sent, before) || termsBeside(row) !== termsBeside(before);
}

/** He has read that it was not, and the gateway has taken his time. What has traded or ended shows nothing of that. */
const isChangedLate = (row: OrderRow, { doubted, sent, before }: KnownOrder): boolean =>
  doubted === CHANGE &&
  sent?.ModifyFlag === true &&
  !isEnded(row) &&
  (wordOfStatus(row.Status) !== 'Executed' || row.isBracketOrder) &&
  isChanged(sent, row, before);

/** Books write them in their own way, but always in the same. */
function termsBeside({ ScriptData: now }: OrderRow): string {
  const { disclosed, validity, days, protection, SLOrderPrice } = now;
  return [disclosed, validity, days, protection, !isTrailing(now) && SLOrderPrice].join();
}

const isTrailing = ({ SLJumpPrice }: OrderRow['ScriptData']): boolean => numberOr(SLJumpPrice, 0) > 0;

const MARKET = ['2', '4'];

const isEqual = (asked: unknown, booked: string) => numberOr(asked, 0) === numberOr(booked, 0);

/** Books write terms in their own way, but these. */
export function isAsAsked(sent: SentOrder, row: OrderRow): boolean {
  const { Qty, Price, TriggerPrice, OrderType } = sent;
  if (row.isBracketOrder && !areLegsAsAsked(sent, row)) return false;
  if (wordOfStatus(row.Status) === 'Executed') return true;
  const isMarket = MARKET.includes(String(OrderType));
  return (
    isEqual(Qty, row.Qty) &&
    isEqual(TriggerPrice, row.Trigger_Price) &&
    isMarket === isAtMarket(row) &&
    (isMarket || isEqual(Price, row.Price))
  );
}

/** One that trails moves by itself. */
function areLegsAsAsked(sent: SentOrder, { ScriptData: now }: OrderRow): boolean {
  return (
    isEqual(sent.ProfitOrderPrice, now.ProfitOrderPrice) &&
    isEqual(sent.SLJumpPrice, now.SLJumpPrice) &&
    isEqual(sent.LTPJumpPrice, now.LTPJumpPrice) &&
    (isTrailing(now) || isEqual(sent.SLTriggerPrice, now.SLTriggerPrice))
  );
}

function send(row: OrderRow, news: Partial<fn_OnlineResponse>): void {
  const { clientNumber, gatewayNumber, exchangeNumber, token } = row.ScriptData;
  const record = Object.assign(new fn_OnlineResponse(), {
    MsgCode: ORDER_TOLD,
    MsgTime: brokersTime(),
    MsgCategory: `ORDER${row.Buy_Sell}`,
    OrderSide: row.Buy_Sell,
    ClientOrderNumber: clientNumber,
    GatewayOrderNo: gatewayNumber,
    ExchangeOrderNo: exchangeNumber,
    Token: token,
    Reason: row.Reason,
    isBooked: true,
    ...news,
  });
  completeNumbers(record);
  ResponseStore.SendOnlineResponse(record);
}

function newsOf(row: OrderRow, answered: string, missed: number, traded: number): Partial<fn_OnlineResponse> {
  const word = wordOfStatus(row.Status);
  const isUnexpected = endsByItself(row, answered) && isNewsOfItsOwn(row);
  return {
    ...(missed > 0 && { MsgCode: TRADED, MsgCategory: `TRADE${row.Buy_Sell}` }),
    ...(isUnexpected && { isUnexpected }),
    // he may have read before that it has traded
    MsgData:
      answered === CHANGE && missed === 0 ? `Changed: ${orderInWords(row)}` : outcomeInWords(row, traded),
    SubMsgCategory: GetOrderStatusValue(row.Status),
    Quantity: missed,
    OrderQuantity: numberOr(row.Qty, 0),
    RequestType: answered,
    isStopLoss: row.ScriptData.orderType.trim().startsWith('SL'),
    isRefusal: word === 'Rejected',
  };
}

const endsByItself = ({ Status }: OrderRow, answered: string): boolean =>
  wordOfStatus(Status) === 'Cancelled' && answered !== CANCELLATION;

/** The legs of a bracket order end each other. */
const isNewsOfItsOwn = ({ isBracketOrder, Status }: OrderRow): boolean =>
  !isBracketOrder || isByBroker(Status);

/** Nobody has said why, unless the service's answer does. */
function refusalOf(row: OrderRow, { asked, sent }: KnownOrder): Partial<fn_OnlineResponse> {
  const answer = sent?.ending?.text?.trim() ?? '';
  const Reason = answer === '' || isUsual(answer) ? '' : `The answer to your request was: ${answer}`;
  const outcome = asked === CHANGE ? 'Not changed' : sent?.IsExit ? NOT_LEFT : 'Not cancelled';
  const what = `${outcome}: ${orderInWords(row)}`;
  return { MsgData: [what, Reason].filter(Boolean).join('. '), Reason, RequestType: asked, isRefusal: true };
}
