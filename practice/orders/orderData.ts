import { rupees } from '../records';
import type { World } from '../types';
import { openLegs } from './covers';
import { type Cover, isOpen, type Order } from './order';
import { contractTexts, orderTypeText, productText, validityText } from './words';

/**
 * The list at the end of each row of an order book, from which a client changes and cancels: 38 items, to which
 * each book adds its own.
 */
export function orderData(order: Order, world: World): (string | number)[] {
  const { scrip, cover } = order;
  const bracket = order.product === 'B' ? cover : undefined;
  const price = (value = 0) => rupees(scrip, value);
  return [
    order.side,
    ...contractTexts(scrip, world),
    scrip.lot,
    order.quantity,
    scrip.tick,
    price(order.price),
    scrip.locator,
    scrip.token,
    order.isPreOpen ? 1 : 0,
    0,
    order.disclosed,
    price(order.trigger),
    orderTypeText(order),
    productText(scrip, order.product, world),
    validityText(order),
    order.days,
    order.gatewayNumber,
    world.hidesOwnNumbers ? '' : order.clientNumber,
    exchangeNumberOf(order, world),
    order.orderTime,
    order.cancelsOnLogout ? 'ON' : 'OFF',
    price(bracket?.stopJump),
    price(bracket?.priceJump),
    price(bracket?.price),
    price(bracket?.trigger),
    price(bracket?.profitPrice),
    bracket?.id ?? '',
    order.leg,
    bracket ? changeableLegs(bracket) : 0,
    bracket?.type ?? '',
    order.protection,
    order.offerMargin,
  ];
}

/** A sparing broker writes 0 for none. */
export const exchangeNumberOf = ({ exchangeNumber }: Order, { isSparing }: World): string =>
  exchangeNumber || (isSparing ? '0' : '');

/** Bits: main leg, stop loss, profit. Until the main leg has traded its terms are those of all three. */
function changeableLegs(cover: Cover): number {
  const legs = openLegs(cover);
  if (isOpen(cover.main)) return 7;
  return (legs.includes(cover.stopLoss!) ? 2 : 0) + (legs.includes(cover.profit!) ? 4 : 0);
}
