import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { numberOr, sameId } from '../../Common/numbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { fn_OnlineResponse } from '../../communicator/records';
import { ResponseStore } from '../../communicator/responseStore';
import { GetCurrentTime } from '../../communicator/times';
import { afterGap } from '../helpers/tradeNews';
import type { OrderRow } from './orderRow';
import { atPrice } from './orderWords';

/**
 * What becomes of an order is told once, on the interactive connection. After a gap in that the book says what the
 * client has missed of the orders that he sent, and he reads it as if it had just been told.
 */
interface SentOrder {
  client: string;
  clientNumber: unknown;
  token: unknown;
  /** Empty until the gateway has named it. */
  gatewayNumber: string;
  /** What was asked for last: "1" the order, "2" a change, "3" its cancellation. */
  asked: string;
  isAnswered: boolean;
  traded: number;
  isOver: boolean;
}

const TOLD = ['122', '422', '124', '150'];
const ACKNOWLEDGED = '123';
const CANCELLED = ['6', '19'];

/** The book may lag behind, and a network that has only just come back still lose an answer. */
const ASKED_AFTER_MS = [3000, 10_000, 30_000];

let sent: SentOrder[] = [];
let asking: ReturnType<typeof setTimeout> | undefined;

export function followSentOrders(): void {
  Global.pubsub.subscribe('OEREQ', (_topic, request: fn_OrderEntryRequest) => note(request));
  Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => hear(record));
  afterGap(() => askSoon(ASKED_AFTER_MS));
}

function note(request: fn_OrderEntryRequest): void {
  const { UserId } = Global.User;
  const asked = request.ModifyFlag ? '2' : request.CancelFlag ? '3' : '1';
  sent = sent.filter(({ client }) => client === UserId);
  const known = sent.find(({ gatewayNumber }) => sameId(gatewayNumber, request.GatewayOrderNo));
  if (known) {
    Object.assign(known, { asked, isAnswered: false });
    return;
  }
  sent.push({
    client: UserId,
    clientNumber: request.ClientOrderNumber,
    token: request.TokenNo,
    gatewayNumber: String(request.GatewayOrderNo),
    asked,
    isAnswered: false,
    traded: 0,
    isOver: false,
  });
}

function hear(news: fn_OnlineResponse): void {
  const isTold = TOLD.includes(news.MsgCode) || news.isRefusal;
  if (!isTold && news.MsgCode !== ACKNOWLEDGED) return;
  const order =
    sent.find(({ gatewayNumber }) => sameId(gatewayNumber, news.GatewayOrderNo)) ??
    sent.find((one) => one.gatewayNumber === '' && sameId(one.clientNumber, news.ClientOrderNumber));
  if (!order) return;
  order.gatewayNumber = news.GatewayOrderNo;
  order.traded += news.Quantity;
  order.isAnswered ||= isTold;
  // a change or a cancellation that is refused leaves the order as it is
  order.isOver ||= news.isRefusal ? news.RequestType === '1' : CANCELLED.includes(news.SubMsgCategory);
}

function askSoon([ms, ...later]: readonly number[]): void {
  clearTimeout(asking);
  const isOpen = (order: SentOrder) => order.client === Global.User.UserId && !order.isOver;
  if (ms === undefined || !sent.some(isOpen)) return;
  asking = setTimeout(async () => {
    const [{ loadOrders }, { readOrderRow }] = await Promise.all([
      import('./bookRequest'),
      import('./orderRow'),
    ]);
    const book = await loadOrders();
    if (!book) askSoon(later);
    for (const record of book?.records ?? [])
      guarded('tellMissed', 'missedNews', undefined, () => tellMissed(readOrderRow(record)));
  }, ms);
}

function tellMissed(row: OrderRow): void {
  const { clientNumber, token, gatewayNumber, exchangeNumber } = row.ScriptData;
  const order =
    sent.find((one) => sameId(one.gatewayNumber, gatewayNumber)) ??
    sent.find(
      (one) => one.gatewayNumber === '' && sameId(one.clientNumber, clientNumber) && sameId(one.token, token),
    );
  if (!order || order.isOver) return;
  const isRefusal = row.Status.includes('REJECT');
  const quantity = numberOr(row.Qty, 0);
  const traded = isRefusal ? 0 : quantity - numberOr(row.Pending_Qty, quantity);
  const missed = Math.max(0, traded - order.traded);
  const isOver = isRefusal || row.Status.includes('CANCEL');
  if (missed === 0 && !isOver && order.isAnswered) return;
  const news = new fn_OnlineResponse();
  news.MsgCode = missed > 0 ? '124' : '122';
  news.MsgTime = GetCurrentTime();
  news.MsgCategory = (missed > 0 ? 'TRADE' : 'ORDER') + row.Buy_Sell;
  news.OrderSide = row.Buy_Sell;
  news.MsgData = textOf(row, traded < quantity ? traded : 0);
  news.ClientOrderNumber = clientNumber;
  news.GatewayOrderNo = gatewayNumber;
  news.ExchangeOrderNo = exchangeNumber;
  news.Quantity = missed;
  news.RequestType = order.asked;
  news.isRefusal = isRefusal;
  ResponseStore.SendOnlineResponse(news);
  order.isOver = isOver;
}

function textOf(row: OrderRow, partly: number): string {
  const { Buy_Sell, Qty, ScriptName, Status, Reason } = row;
  const state = partly > 0 ? `${partly} EXECUTED, ${Status}` : Status;
  return `${Buy_Sell} ${Qty} ${ScriptName.MWSecurityDesc} ${atPrice(row)}: ${[state, Reason].filter(Boolean).join('. ')}`;
}
