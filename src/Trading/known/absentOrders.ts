import { inIndia } from '../../Common/dates';
import { sameId } from '../../Common/numbers';
import { ORDER_TOLD } from '../../communicator/messageCodes';
import { giveUp, orderOf } from '../../communicator/orderNumbers';
import { fn_OnlineResponse } from '../../communicator/records';
import { ResponseStore } from '../../communicator/responseStore';
import { brokersTime } from '../../communicator/times';
import { type KnownBook, type KnownOrder, NEW, type SentOrder } from './knownOrders';
import { COVERED, productMeant } from './orderCodes';
import type { OrderRow } from './orderRecord';
import { sentInWords } from './orderWords';
import { LAG_MS } from './tradeNews';

/** So long a request without an answer may still arrive. */
export const LATEST_MS = 30_000;

type Absent = KnownOrder & { sent: SentOrder };

const isOnItsWay = (order: KnownOrder): order is Absent =>
  order.sent !== undefined &&
  order.asked === NEW &&
  !order.isAnswered &&
  !order.isAbsent &&
  !order.row &&
  order.sent.ending !== undefined &&
  order.sent.ending.end !== 'refused';

/**
 * What the gateway refuses stands in no book, and while nothing tells of orders, nobody else says so. A row that no
 * request has claimed may be the order in other words.
 */
export function tellAbsent(
  known: KnownBook,
  rows: readonly [OrderRow, KnownOrder][],
  askedAt: number,
): 'told' | 'later' | 'nothing' {
  const absent = known.orders.filter(isOnItsWay);
  let told: 'told' | 'later' | 'nothing' = 'nothing';
  for (const order of absent) {
    const { sent, since, sentOn } = order;
    // the book of another day says nothing
    if (sentOn !== inIndia().toDateString()) {
      order.isAnswered = true;
      continue;
    }
    const alike = absent.filter(
      ({ isAbsent, sent: { TokenNo, OrderSide } }) => !isAbsent && isAlike(sent, TokenNo, OrderSide),
    );
    const unclaimed = rows.filter(
      ([{ ScriptData, Buy_Sell }, row]) =>
        !row.sent &&
        row.since > since &&
        isAlike(sent, ScriptData.token, Buy_Sell) &&
        !isLegOfOther(sent, ScriptData.product),
    );
    const earliest = (sent.endedAt ?? askedAt) + (sent.ending?.end === 'unknown' ? LATEST_MS : LAG_MS);
    if (unclaimed.length >= alike.length) delete order.absentSince;
    else if (askedAt >= earliest && askedAt - (order.absentSince ?? askedAt) >= LAG_MS) {
      order.isAbsent = true;
      giveUp(orderOf(sent));
      if (!order.isDenied) tell(sent);
      told = 'told';
      continue;
    } else order.absentSince ??= askedAt;
    if (told === 'nothing') told = 'later';
  }
  return told;
}

const isAlike = (sent: SentOrder, token: unknown, side: string): boolean =>
  sameId(sent.TokenNo, token) && sent.OrderSide === side;

/** Legs of cover and bracket orders appear by themselves. */
function isLegOfOther({ ProductType, MarketSegID }: SentOrder, product: string): boolean {
  const meant = productMeant(product, MarketSegID);
  return COVERED.includes(meant) && meant !== ProductType;
}

function tell(sent: SentOrder): void {
  const { OrderSide, TokenNo } = sent;
  const name = sentInWords(sent);
  ResponseStore.SendOnlineResponse(
    Object.assign(new fn_OnlineResponse(), {
      order: orderOf(sent),
      MsgCode: ORDER_TOLD,
      MsgTime: brokersTime(),
      MsgCategory: `ORDER${OrderSide}`,
      MsgData: `Your order to ${name.charAt(0).toLowerCase()}${name.slice(1)} is not in the order book. Look there again before you send another.`,
      OrderSide,
      Token: String(TokenNo),
      RequestType: NEW,
      isBooked: true,
      isAbsent: true,
      isUnexpected: true,
    }),
  );
}
