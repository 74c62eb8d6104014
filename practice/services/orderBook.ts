/*
 * Writes the order book, the steps of one order and the trade book as rows of text. Orders are
 * first arranged so that bracket legs follow their main order, and then each is written by
 * position, with blanks holding the columns that do not apply. The flags at the start of an order
 * row are derived from the state of the order and its bracket. Activity also searches the orders
 * of earlier days, while both books use the current ones.
 */
import type { Books } from '../orders/books';
import { openLegs, openQuantity } from '../orders/covers';
import { isOpen, type Order, type Trade } from '../orders/order';
import { exchangeNumberOf, orderData } from '../orders/orderData';
import { contractTexts, orderTypeText, plain, productText, validityText } from '../orders/words';
import { rupees } from '../records';
import { clockTime, dayMonthYear } from '../time';
import { type Call, reply, type ServiceMethods, type World } from '../types';
import { fromBooks } from './orders';

const TRADING = 'TradingJSONWCF.svc';

/** The book names what a client may do; an empty text forbids it. */
export const flag = (isAllowed: boolean): string => (isAllowed ? 'True' : '');

const REFUSED = ['OMS REJECT', 'ORDER ERROR'];

/**
 * The main order of a bracket has the same product as its legs; what sets it apart is that its
 * cover names it as `main`.
 */
const isLeg = (order: Order) => order.product === 'B' && order.cover?.main !== order;

/** The newest first, with the legs of a bracket order behind their main leg. */
function inBookOrder(orders: Order[]): Order[] {
  // Legs are set aside before the rest is reversed, so they keep their own order behind the main
  // one. With main orders M1 and M2 and legs L1 and L2 of M1 the book reads M2, M1, L1, L2.
  const legs = orders.filter(isLeg);
  return orders
    .filter((order) => !isLeg(order))
    .reverse()
    .flatMap((order) => [order, ...legs.filter(({ cover }) => cover?.main === order)]);
}

/** Of a refused order nothing waits any more: books that write so do not say what of it has traded. */
const openInBook = (order: Order, { isSparing }: World) =>
  isSparing && REFUSED.includes(order.status) ? 0 : order.quantity - order.traded;

function orderRow(order: Order, world: World): string {
  const { scrip, cover, product } = order;
  const bracket = product === 'B' ? cover : undefined;
  const isMain = bracket?.main === order;
  // The default lets orders without a bracket fill its price columns with a zero price.
  const price = (value = 0) => rupees(scrip, value);
  // A main order that is no longer open can still be changed as long as one of its legs is open.
  const isChangeable = isOpen(order) || (isMain && openLegs(bracket!).length > 0);
  // Once a main order has an open quantity and no exit yet, the second flag of the row is
  // withdrawn and the third and fourth are given.
  const hasPosition = isMain && !bracket!.exit && openQuantity(bracket!) > 0;
  return [
    flag(isChangeable && !isLeg(order)),
    flag(isOpen(order) && !isLeg(order) && !hasPosition),
    flag(hasPosition),
    flag(hasPosition),
    order.side,
    '',
    order.quantity,
    price(order.price),
    order.status,
    openInBook(order, world),
    exchangeNumberOf(order, world),
    productText(scrip, product, world),
    price(order.trigger),
    orderTypeText(order),
    clockTime(order.changedAt),
    plain(order.reason || (order.hasTriggered && isOpen(order) ? 'The stop loss was triggered' : '')),
    order.disclosed,
    validityText(order),
    order.cancelsOnLogout ? 'ON' : 'OFF',
    dayMonthYear(order.placedAt),
    order.isPreOpen ? 'Y' : 'N',
    order.placedFrom,
    order.changedFrom,
    order.days || '',
    product === 'MP' ? Number(cover?.main !== order) : '',
    scrip.segment,
    '',
    '',
    bracket?.status ?? '',
    price(bracket?.stopJump),
    price(bracket?.priceJump),
    price(bracket?.price),
    price(bracket?.trigger),
    price(bracket?.profitPrice),
    [...orderData(order, world), '', order.longTermId ? 1 : 0].join(','),
  ].join('|');
}

const orderBook = (books: Books, { world }: Call) =>
  reply(
    inBookOrder(books.orders)
      .map((order) => orderRow(order, world))
      .join('$'),
  );

/** What an order went through on one day; it is named by its number at the exchange. */
function activity(books: Books, { fields }: Call) {
  const all = [...books.orders, ...[...books.tillDate.values()].flat()];
  // Orders without an exchange number are skipped first; otherwise a request without field 18
  // could match one of them.
  const order = all.find(({ exchangeNumber }) => exchangeNumber && exchangeNumber === fields['18']);
  // An unknown number gives no steps and so an empty reply. This is also why `order!` below holds:
  // it is reached only when there are steps.
  const steps = order?.steps ?? [];
  return reply(
    steps
      .map(({ status, quantity, price }) => [status, quantity, rupees(order!.scrip, price)].join('|'))
      .join('$'),
  );
}

function tradeRow(trade: Trade, world: World): string {
  const { order, number, quantity, price, pending, at } = trade;
  const { scrip } = order;
  // Exchange and instrument are split off because this row puts them in the reverse order, with
  // the token between them.
  const [exchange, instrument, ...contract] = contractTexts(scrip, world);
  return [
    order.side,
    '',
    quantity,
    rupees(scrip, price),
    clockTime(at),
    productText(scrip, order.product, world),
    order.exchangeNumber,
    number,
    instrument,
    scrip.token,
    exchange,
    ...contract,
    scrip.locator,
    pending,
    scrip.segment,
    order.placedFrom,
    order.changedFrom,
  ].join('|');
}

const tradeBook = (books: Books, { world }: Call) =>
  reply(
    books.trades
      .reverse()
      .map((trade) => tradeRow(trade, world))
      .join('$'),
  );

export const methods: ServiceMethods = {
  [`${TRADING}/GetOrderBookCalyrApp`]: fromBooks(orderBook),
  [`${TRADING}/GetOrderActivityForApps`]: fromBooks(activity),
  [`${TRADING}/GetTradeBookCalyrApp`]: fromBooks(tradeBook),
};
