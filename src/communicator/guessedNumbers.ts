import { hasTerms, type Order, type OrderNumbers, type Orders, orderFrom, type Said } from './clientOrders';
import type { fn_OnlineResponse } from './records';
import { ResponseStore } from './responseStore';

/** What is tied to an order before anybody has named it for sure, and how that is taken back. */

/** What was taken for an order's own by an acknowledgement alone. */
export const guesses = new WeakMap<Order, fn_OnlineResponse[]>();
export const guessedOf = (order: Order): readonly fn_OnlineResponse[] => guesses.get(order) ?? [];
/** Trades that have named the exchange's number alone, of an order that nobody had named yet. */
const guessedTrades = new WeakMap<Order, fn_OnlineResponse[]>();
/**
 * What names his number, but other terms: the broker may have booked the order so, or another device of his stands at
 * the same number. It is this order's until one with its own terms comes.
 */
export const doubtful = new WeakMap<Order, Doubt>();
interface Doubt {
  told: fn_OnlineResponse[];
  /** A part of it may have traded, which tells no terms. */
  hasOtherTerms: boolean;
  /** Whose the other numbers were before. */
  before: Order | undefined;
}

/** What was told of it may be another order's. */
export const hasOtherTerms = (order: OrderNumbers): boolean =>
  doubtful.get(order as Order)?.hasOtherTerms === true;

/** What the gateway refuses need not get a number. */
export const isAnswered = (order: Order): boolean => order.gateway !== '' || guessedOf(order).length > 0;

/** What a trade has tied to it by its terms alone may be another order's, until one of them is named. */
export const isGuess = ({ sent }: Orders, order: Order): boolean => sent.has(order) && !order.isNamed;

export function keepTold(orders: Orders, order: Order, record: fn_OnlineResponse): void {
  const doubt = doubtful.get(order);
  if (doubt) doubt.told.push(record);
  else if (isGuess(orders, order)) guessedTrades.set(order, [...(guessedTrades.get(order) ?? []), record]);
}

export function doubt(orders: Orders, order: Order, said: Said, isTrade: boolean): void {
  const { byGateway, byExchange } = orders;
  const { gateway, exchange } = said;
  const other = byGateway.get(gateway) ?? byExchange.get(exchange);
  const isGuessed = other && other !== order && isGuess(orders, other);
  if (isGuessed) {
    letGo(orders, other);
    letTradesGo(orders, other);
  }
  const known = doubtful.get(order) ?? {
    told: [],
    hasOtherTerms: false,
    before: isGuessed || other === order ? undefined : other,
  };
  doubtful.set(order, known);
  known.hasOtherTerms ||= !hasTerms(order, said, isTrade);
  order.gateway ||= gateway;
  order.exchange ||= exchange;
  if (gateway !== '') byGateway.set(gateway, order);
  if (exchange !== '') byExchange.set(exchange, order);
}

/** It was an order of another device. */
export function takeBack(orders: Orders, order: Order): void {
  const { own, gateway, exchange, token, side } = order;
  const { told, before } = doubtful.get(order)!;
  doubtful.delete(order);
  letGo(orders, order);
  letTradesGo(orders, order);
  order.mistaken++;
  const other = before ?? orderFrom({ own, gateway, exchange, token, side });
  other.isNamed = true;
  if (gateway !== '') orders.byGateway.set(gateway, other);
  if (exchange !== '') orders.byExchange.set(exchange, other);
  for (const record of told) {
    record.order = other;
    ResponseStore.readAgain(record);
  }
}

export function letGo({ byGateway }: Orders, order: Order): void {
  if (byGateway.get(order.gateway) === order) byGateway.delete(order.gateway);
  order.gateway = '';
  for (const record of guessedOf(order)) {
    delete record.order;
    record.isShown = true;
  }
  guesses.delete(order);
}

export function letTradesGo({ byExchange }: Orders, order: Order): void {
  byExchange.delete(order.exchange);
  order.exchange = '';
  for (const record of guessedTrades.get(order) ?? []) delete record.order;
  guessedTrades.delete(order);
}
