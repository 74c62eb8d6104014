import { Constants } from '../../Common/constants';
import type { fn_OrderEntryViewModel as Order } from './model';

/** Between which prices the exchange takes an order today. An end of 0 is none. */
export type PriceBand = readonly [low: number, high: number];

/** A bid goes by the floor and the cap of its issue, whatever its share may cost that day. */
export function priceBandOf(order: Order): PriceBand {
  if (order.isOn(Constants.C_V_OFS_IPO_BONDS)) return [order.FloorPrice, order.CapPrice];
  const { MPLowPr: low, MPHighPr: high } = order;
  return low > 0 && high > 0 ? [low, high] : [0, 0];
}
