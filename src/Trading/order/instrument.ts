import { Constants } from '../../Common/constants';
import type { fn_OrderEntryViewModel as Order } from './model';
import { exchanges } from './session';

/** What the exchange offers for an instrument. */

export function PopulateInstrument(this: Order, exchange: string): void {
  this.ArrInstruments = exchanges().PopulateInstrument(exchange) ?? [];
}

/** An instrument that the client may not trade gets its segment and nothing else. */
export function GetDetailsForInst(this: Order, exchange: string, instrument: string): void {
  const manager = exchanges();
  const segment = manager.GetMarketSegmentId(exchange, instrument);
  this.MarketSegmentId = segment;
  this.MapMarketSegmentId =
    segment === undefined ? undefined : manager.GetMapMarketSegmentId(exchange, segment);
  if (segment === undefined || !this.isSegmentAllowed) return;
  this.SelDecimalloc = manager.GetDecimalLocator(exchange, segment) ?? Constants.C_V_NORMAL_DECIMALLOCATOR;
  this.ArrValidity = manager.PopulateValidity(exchange, segment) ?? [];
  this.ArrProductTypes = manager.PopulateProductTypes(exchange, segment) ?? [];
  this.ArrOrderTypes = manager.PopulateOrderTypes(exchange, segment) ?? [];
  this.ArrMargin = manager.PopulateMarginDD();
}
