import { Attempt, type Ending } from '../../Common/attempt';
import { isTooLate, TOO_LATE } from '../../Common/confirmed';
import { Global } from '../../Common/Global';
import type { fn_User } from '../../Common/User';
import { productAmong } from '../../communicator/orderNumbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { type Awaited, orderWords } from '../../communicator/requestEndings';
import type { fn_PosConvRequest } from '../../communicator/requests';
import { productCodes } from '../known/orderCodes';
import { textOf } from '../known/productNames';
import { type Entered, type OrderDetails, orderDetails } from './orderDetails';

/** A new order, a change or a cancellation, as the client is asked about it and as it leaves the device. */
export type OrderAttempt = Attempt<fn_OrderEntryRequest>;

/** What of one order runs alone: `Attempt.isUnderWay(placedOrder(gatewayNumber))`. */
export const placedOrder = (gatewayNumber: Entered): string => `order ${gatewayNumber}`;

/**
 * Made when the client is asked, sent with `attempt.send(sendOrder)` on his "Yes"; nothing when the details make
 * no order. Whoever sends several at once tells of them once: they bring no words of their own. Of the orders that
 * close one `position`, one at a time is on its way. It is the order of the `client` who began it.
 */
export function attemptOrder(
  details: OrderDetails,
  isOneOfSeveral = false,
  position?: string,
  client?: fn_User,
): OrderAttempt | undefined {
  const request = asItsProduct(details, Global.ExchManager?.FillOrderRequest(details));
  if (!request) return undefined;
  const order = request.GatewayOrderNo === '' ? (position ?? request) : placedOrder(request.GatewayOrderNo);
  return new Attempt(order, request, isOneOfSeveral ? undefined : orderWords(request), client);
}

/** A book may name two products alike: an order is changed and withdrawn as what it is. */
function asItsProduct(
  details: OrderDetails,
  request: fn_OrderEntryRequest | undefined,
): fn_OrderEntryRequest | undefined {
  if (!request || request.GatewayOrderNo === '') return request;
  const { MarketSegID: segment } = request;
  const codes = [...productCodes(details.items.SelProduct ?? '', segment)];
  const code = codes.length > 1 && productAmong(codes, request);
  if (!code) return request;
  return Global.ExchManager?.FillOrderRequest(
    orderDetails({ ...details.items, SelProduct: textOf(code, segment) }),
  );
}

/** Asked last, with nothing to wait for behind it: the phone may have slept in any answer before. */
export const tooLate = (order: Readonly<fn_OrderEntryRequest>, confirmedAt: number): Ending | undefined =>
  isTooLate(confirmedAt) ? { end: 'refused', text: `${orderWords(order).refused} ${TOO_LATE}` } : undefined;

/**
 * "Done": the trading service has it. What becomes of it there arrives on `OLRES`. It leaves at once: a phone that falls
 * asleep runs the next task when it wakes.
 */
export function sendOrder(order: Readonly<fn_OrderEntryRequest>): Promise<Ending> {
  return new Promise((ended) => {
    if (!Global.pubsub.deliver('OEREQ', { ...order, ended })) ended({ end: 'refused' });
  });
}

/** The same for a position that becomes another product. `heardLate` hears what is told late of it. */
export function sendConversion(
  request: Readonly<fn_PosConvRequest>,
  heardLate: (text: string) => void,
): Promise<Ending> {
  return new Promise((end) => {
    const sent: fn_PosConvRequest & Awaited = {
      ...request,
      heardLate,
      ended: (ending) => end(ending.end === 'unknown' && sent.isHeard ? { end: 'done' } : ending),
    };
    if (!Global.pubsub.deliver('POSCONVREQ', sent)) end({ end: 'refused' });
  });
}
