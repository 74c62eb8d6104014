import type { Ending } from '../Common/attempt';
import { numberOr } from '../Common/numbers';
import { acknowledge, mayBeMeant, NEW, refuse, settle } from './acknowledgements';
import {
  doubtAll,
  NOTHING,
  numberIn,
  type Order,
  type OrderNumbers,
  ofClient,
  orderFrom,
  productIn,
  type Said,
} from './clientOrders';
import { keepTold } from './guessedNumbers';
import { ORDER_ACKNOWLEDGED, TRADED } from './messageCodes';
import type { fn_OrderEntryRequest } from './orderRequest';
import type { fn_OnlineResponse } from './records';
import { findOrder, nameOrder } from './whichOrder';

export { clientId, type OrderNumbers } from './clientOrders';
export { hasOtherTerms } from './guessedNumbers';

/**
 * Which order a message, a request or a row of the book is about: one object stands for each, and whoever wants to
 * know compares that. An order has a number of the client's own, one of the gateway and one of the exchange, and hardly
 * a message names all three. What leaves side by side overtakes each other, and other devices of the client send, too.
 */

/** The order that a request enters, changes or cancels, for whatever copy of it has left. */
export function orderOf(
  request: Readonly<
    Pick<fn_OrderEntryRequest, 'GatewayOrderNo' | 'ExchangeOrderNo' | 'TokenNo' | 'OrderSide'>
  > &
    Readonly<Partial<fn_OrderEntryRequest>>,
): OrderNumbers {
  const { Key = 0, GatewayOrderNo, ExchangeOrderNo, TokenNo, OrderSide: side } = request;
  const token = String(TokenNo);
  // who changes the stop loss of a margin-plus order names the side of its first leg
  if (GatewayOrderNo !== '')
    return orderInBook({ gateway: String(GatewayOrderNo), exchange: String(ExchangeOrderNo), token });
  const { byRequest } = ofClient();
  const known = byRequest.get(Key);
  if (known) return known;
  const order = orderFrom({ token, side, own: numberIn(request.ClientOrderNumber) });
  byRequest.set(Key, order);
  return order;
}

/** `isNew`: no book had it when the last order left, so it may be that one. */
export function orderInBook(row: Partial<Said>, isNew = false): OrderNumbers {
  const orders = ofClient();
  const said: Said = { ...NOTHING, ...row, product: productIn(row.product ?? '') };
  for (const name of ['own', 'gateway', 'exchange'] as const) said[name] = numberIn(said[name]);
  const { gateway } = said;
  const mayBeSent =
    isNew || orders.unclaimed.has(gateway) || orders.byGateway.get(gateway)?.isNamed === false;
  const order = findOrder(orders, said, mayBeSent) ?? orderFrom(said);
  nameOrder(orders, order, said);
  return order;
}

/** An order as a book lists it. */
export interface BookedOrderRow {
  readonly Buy_Sell: string;
  readonly ScriptData: Readonly<
    Record<'clientNumber' | 'gatewayNumber' | 'exchangeNumber' | 'token', string>
  >;
}

/** Whether a message, or a row of the book, tells of the order that a request enters, changes or cancels. */
export const isAbout = (
  what: fn_OnlineResponse | BookedOrderRow,
  request: Readonly<fn_OrderEntryRequest>,
): boolean => ('ScriptData' in what ? orderInBook(saidBy(what)) : what.order) === orderOf(request);

export const saidBy = ({ Buy_Sell: side, ScriptData }: BookedOrderRow): Partial<Said> => {
  const { clientNumber: own, gatewayNumber: gateway, exchangeNumber: exchange, token } = ScriptData;
  return { own, gateway, exchange, token, side };
};

/** Of which of these products an order is: messages tell it, or the gateway knows no such order of another one. */
export function productAmong(
  codes: readonly string[],
  request: Readonly<fn_OrderEntryRequest>,
): string | undefined {
  const { product, refusedAs } = orderOf(request) as Order;
  if (codes.includes(product)) return product;
  return refusedAs && codes.find((code) => code !== refusedAs);
}

/** Until the gateway names a new order, it is one of those on their way. */
export async function awaitNumber(
  request: Readonly<fn_OrderEntryRequest>,
  send: () => Promise<Ending>,
): Promise<Ending> {
  const order = orderOf(request) as Order;
  if (request.GatewayOrderNo !== '') {
    order.askedAs = productIn(request.ProductType);
    return send();
  }
  const orders = ofClient();
  const { sent } = orders;
  const { own } = order;
  const [quantity, product] = [numberOr(request.Qty, 0), productIn(request.ProductType)];
  Object.assign(order, { quantity, product, leftAt: performance.now() });
  // a server may count anew
  for (const other of sent) if (own !== '' && other.own === own) sent.delete(other);
  sent.add(order);
  const ending = await send();
  if (ending.end === 'refused') sent.delete(order);
  if (ending.end === 'unknown') order.doubt ||= 1;
  settle(orders);
  return ending;
}

/** What the gateway has named in a gap is told to nobody. */
export function expectNoNumbers(): void {
  for (const order of ofClient().sent) if (order.gateway === '') order.doubt ||= 1;
}

/** What the gateway names from now on is another one. */
export function giveUp(numbers: OrderNumbers): void {
  const order = numbers as Order;
  const orders = ofClient();
  const refusal = [...orders.refusals].find(
    ({ record, among }) => record.GatewayOrderNo === '' && among.includes(order),
  );
  if (refusal && mayBeMeant(order)) {
    refusal.mayBeCopy = true;
    refuse(orders, refusal.record, order);
  }
  order.doubt = 2;
  settle(orders);
}

/** A night may lie before a login, and after it numbers begin anew. */
export const doubtNumbers = (): void => doubtAll(ofClient());

/** Once the book has named those that still count. */
export function forgetOldNumbers(isWanted: (order: OrderNumbers) => boolean): void {
  const { byGateway, byExchange } = ofClient();
  for (const [gateway, order] of byGateway) {
    if (!order.isOld || isWanted(order)) continue;
    byGateway.delete(gateway);
    if (byExchange.get(order.exchange) === order) byExchange.delete(order.exchange);
  }
}

/** Says which order a message is about, as far as that can be said, and fills in the numbers that it leaves out. */
export function completeNumbers(record: fn_OnlineResponse, product = ''): void {
  const orders = ofClient();
  const { MsgCode, Token: token, OrderSide: side, Quantity, OrderQuantity } = record;
  const own = numberIn(record.ClientOrderNumber);
  const gateway = numberIn(record.GatewayOrderNo);
  const exchange = numberIn(record.ExchangeOrderNo);
  Object.assign(record, {
    ...{ ClientOrderNumber: own, GatewayOrderNo: gateway, ExchangeOrderNo: exchange },
    SaidNumbers: [own, gateway, exchange].join(),
  });
  const quantity = MsgCode === TRADED ? Quantity : OrderQuantity;
  const said: Said = { own, gateway, exchange, token, side, product: productIn(product), quantity };
  if (MsgCode === ORDER_ACKNOWLEDGED) acknowledge(orders, record, said);
  else {
    const isTrade = MsgCode === TRADED;
    const order = findOrder(orders, said, true, isTrade) ?? orderFrom(said);
    nameOrder(orders, order, said, isTrade);
    record.order = order;
    keepTold(orders, order, record);
  }
  const order = record.order as Order | undefined;
  if (!order) return;
  order.product ||= said.product;
  if (record.isRefusal && record.RequestType !== NEW) order.refusedAs = order.askedAs;
  record.ClientOrderNumber ||= order.own;
  record.GatewayOrderNo ||= order.gateway;
  record.ExchangeOrderNo ||= order.exchange;
}
