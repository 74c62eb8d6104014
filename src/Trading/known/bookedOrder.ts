import { bookedProduct } from './productNames';

/**
 * What stands, in this order, in the list at the end of each row of an order book. In that of the till-date book
 * others stand from `reserved` on.
 */
const NAMES = [
  'side',
  'exchange',
  'instrument',
  'symbol',
  'series',
  'expiry',
  'strikePrice',
  'optionType',
  'marketLot',
  'quantity',
  'priceTick',
  'price',
  'decimalLocator',
  'token',
  'SPOS',
  'POS',
  'disclosed',
  'trigger',
  'orderType',
  'product',
  'validity',
  'days',
  'gatewayNumber',
  'clientNumber',
  'exchangeNumber',
  'orderTime',
  'COL',
  'SLJumpPrice',
  'LTPJumpPrice',
  'SLOrderPrice',
  'SLTriggerPrice',
  'ProfitOrderPrice',
  'BracketOrderId',
  'LegIndicator',
  'BracketOrderModifyBit',
  'SLOrderType',
  'protection',
  'OFSMargin',
  'reserved',
  'isTillDate',
] as const;

/** An order as the server wants it named when it is changed, cancelled or looked up. */
export type BookedOrder = Readonly<Record<(typeof NAMES)[number], string>>;

/** Without a contract it names no order. */
export function readBookedOrder(text: string): BookedOrder {
  const values = text.split(',');
  if (values.length <= NAMES.indexOf('strikePrice')) throw new Error(`No contract in "${text}"`);
  const order = Object.fromEntries(
    NAMES.map((name, position) => [name, values[position] ?? '']),
  ) as BookedOrder;
  return { ...order, product: bookedProduct(order.product) };
}

export const isBuy = ({ side }: BookedOrder): boolean => side.trim() === 'B';
