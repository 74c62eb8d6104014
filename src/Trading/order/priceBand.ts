import { Constants } from '../../Common/constants';
import { enteredNumber } from '../../Common/numbers';
import type { fn_OrderEntryViewModel as Order } from './model';

/** Between which prices the exchange takes an order today. An end of 0 is none. */
export type PriceBand = readonly [low: number, high: number];

/** A bid goes by the floor and the cap of its issue, whatever its share may cost that day. */
export function priceBandOf(order: Order): PriceBand {
  if (order.isOn(Constants.C_V_OFS_IPO_BONDS)) return [order.FloorPrice, order.CapPrice];
  const { MPLowPr: low, MPHighPr: high } = order;
  return low > 0 && high > 0 ? [low, high] : [0, 0];
}

/**
 * The end of the band that the price has passed. Not while the client types, and not where a check has told him so.
 * He can send the order all the same: exchanges widen their bands.
 */
export function passedEnd(order: Order): PriceBand | undefined {
  const price = enteredNumber(order.SelPrice);
  if (!(price > 0) || order.isPriceTyped || order.faultOf('SelPrice')) return undefined;
  const [low, high] = priceBandOf(order);
  if (price < low) return [low, 0];
  return high > 0 && price > high ? [0, high] : undefined;
}
