import { mayBeMeant, settle } from './acknowledgements';
import { agree, hasTerms, type Order, type Orders, type Said } from './clientOrders';
import {
  doubt,
  doubtful,
  guessedOf,
  guesses,
  hasOtherTerms,
  isAnswered,
  isGuess,
  letGo,
  letTradesGo,
  takeBack,
} from './guessedNumbers';

/** By then the gateway has taken an order, or refused it. */
const SLOW_MS = 3000;

/**
 * Which order a message or a row of the book tells of: `said` is what it says. A number that is tied to an order of
 * today counts alone; without one, the order is known by its terms.
 */
export function findOrder(
  orders: Orders,
  said: Said,
  mayBeSent: boolean,
  isTrade = false,
): Order | undefined {
  const ofGateway = orders.byGateway.get(said.gateway);
  const ofExchange = orders.byExchange.get(said.exchange);
  const named = [ofGateway?.isNamed ? ofGateway : undefined, ofExchange].find(
    (order) =>
      order &&
      isOfScrip(order, said) &&
      ((!order.isOld && !isGuess(orders, order)) || agree(order.own, said.own)),
  );
  // what the exchange calls an order is not soon the name of another one, also when a login lies between
  const isToday = (order: Order) => !order.isOld || (isTrade && order === ofExchange);
  const isSure = (order: Order) => !isGuess(orders, order) || hasTerms(order, said, isTrade);
  if (named && isToday(named) && isSure(named) && (named.own !== '' || said.own === '')) return named;
  const open = [...orders.sent].filter(
    (order) => mayHaveNumbers(order, said, isTrade) && isOfScrip(order, said),
  );
  const alike = open.filter((order) => hasTerms(order, said, isTrade));
  if (said.own !== '') {
    const his = open.find(({ own }) => own === said.own);
    return his && isHis(his, said, { isAlike: alike.includes(his), isTrade, mayBeSent }) ? his : named;
  }
  if (!mayBeSent) return named;
  if (ofGateway && alike.includes(ofGateway)) return ofGateway;
  /**
   * The order with the lowest sum is the best guess. Each doubt weighs more than all lesser ones together: that it was
   * refused (32), that the book does not know it (2 * 8), that the exchange has given it another number (12), that it never
   * arrived (8), that it has its answer already (2), and that its quantity is another one (1), as most trade whole.
   */
  const unsure = (order: Order) =>
    32 * Number(mayBeRefused(orders, order)) +
    8 * order.doubt +
    12 * Number(!agree(order.exchange, said.exchange)) +
    2 * Number(isAnswered(order)) +
    Number(order.quantity !== said.quantity);
  return alike.sort((one, other) => unsure(one) - unsure(other))[0] ?? named;
}

/** The gateway has refused one of several without naming it. */
const mayBeRefused = ({ refusals }: Orders, order: Order): boolean =>
  performance.now() - (order.leftAt ?? 0) >= SLOW_MS &&
  mayBeMeant(order) &&
  [...refusals].some(({ among }) => among.includes(order));

/**
 * Whether a message tells of the order whose client number it names. With the order's own terms it does. With other
 * terms another device of the client may stand at that number: then only while neither the gateway nor the exchange has
 * given the order another one.
 */
function isHis(
  order: Order,
  { gateway, exchange }: Said,
  { isAlike, isTrade, mayBeSent }: Record<'isAlike' | 'isTrade' | 'mayBeSent', boolean>,
): boolean {
  if (order.isNamed || (isAlike && !isTrade)) return isAlike;
  const isRefused = guessedOf(order).some(({ isRefusal }) => isRefusal);
  const mayBe = agree(order.gateway, gateway) && agree(order.exchange, exchange) && !isRefused;
  return mayBe && (isAlike || mayBeSent);
}

const isOfScrip = (order: Said, { token, side }: Said): boolean =>
  agree(order.token, token) && agree(order.side, side);

/** A message with other numbers than the order has tells of another order, unless those were only guessed. */
const mayHaveNumbers = (order: Order, { own, gateway, exchange }: Said, isTrade: boolean): boolean =>
  order.isNamed
    ? agree(order.gateway, gateway) && agree(order.exchange, exchange)
    : !isTrade || agree(order.exchange, exchange) || own !== '' || gateway !== '';

/**
 * Gives an order the numbers that the exchange or the book has named. Where an acknowledgement or a trade had tied
 * others to it, those are another order's.
 */
export function nameOrder(orders: Orders, order: Order, said: Said, isTrade = false): void {
  const { own, gateway, exchange } = said;
  const isSure = !isTrade && said.quantity === order.quantity && agree(order.product, said.product);
  if (doubtful.has(order) && isAnother(order, said, isSure)) takeBack(orders, order);
  const isNew = orders.sent.has(order) && !order.isNamed;
  if (isNew && !isSure && (own !== '' || doubtful.has(order))) {
    doubt(orders, order, said, isTrade);
    return;
  }
  doubtful.delete(order);
  if (exchange !== '') {
    const other = orders.byExchange.get(exchange);
    if (other && other !== order && isGuess(orders, other)) letTradesGo(orders, other);
    if (isGuess(orders, order) && !agree(order.exchange, exchange)) letTradesGo(orders, order);
  }
  if (gateway !== '') {
    const other = orders.byGateway.get(gateway);
    if (other && other !== order && !other.isNamed) letGo(orders, other);
    if (!order.isNamed && order.gateway !== gateway) letGo(orders, order);
    guesses.delete(order);
    orders.unclaimed.delete(gateway);
    orders.byGateway.set(gateway, order);
    // a trade alone tells too little to be sure
    Object.assign(order, { gateway, isNamed: !isNew || !isTrade, isOld: false });
  }
  if (exchange !== '') {
    if (guessedOf(order).some(({ isRefusal }) => isRefusal)) letGo(orders, order);
    orders.byExchange.set(exchange, order);
    order.exchange = exchange;
  }
  // not every message names the gateway's number
  if (isNew && own !== '') order.isNamed = true;
  order.own ||= own;
  order.token ||= said.token;
  order.side ||= said.side;
  settle(orders);
}

/** Whether this message tells of another order than the messages that were taken for this one so far. */
function isAnother(order: Order, { gateway, exchange }: Said, isSure: boolean): boolean {
  const isSame = (one: string, other: string) => one !== '' && one === other;
  if (isSame(order.gateway, gateway) || isSame(order.exchange, exchange)) return false;
  const hasOtherNumbers = !agree(order.gateway, gateway) || !agree(order.exchange, exchange);
  return hasOtherNumbers || (isSure && hasOtherTerms(order));
}
