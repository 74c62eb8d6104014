import { Constants } from '../../Common/constants';
import type { FieldSwitches } from '../exchange/rules';
import type { fn_OrderEntryViewModel as Order } from './model';
import { exchanges } from './session';

/** What the exchange offers for an instrument, and which fields its rules leave to the client. */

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
  this.takeSwitches(manager.EnableDisable(exchange, instrument));
}

export function GetDetailsForOrderType(this: Order, orderType: string): void {
  this.takeSwitches(exchanges().GetDetailsForOrderType(this.SelExchange, orderType, this.SelInstrument));
}

export function GetDetailsForValidity(this: Order, validity: string): void {
  const { SelExchange: exchange, SelInstrument: instrument, SelOrderTypes: orderType } = this;
  const manager = exchanges();
  this.takeSwitches(manager.GetDetailsForValidity(exchange, validity, instrument, orderType));
  if (
    !this.changesOrder &&
    !this.closesPosition &&
    manager.GetDiscQtyFillValue(this.MarketSegmentId, validity, orderType)
  )
    this.SelDiscQty = this.SelQty;
}

/** A field that is switched off loses its value; switched on again it starts empty. */
export function takeSwitches(this: Order, switches: FieldSwitches | undefined): void {
  if (!switches) return;
  this.dcEnableDisableFields = switches;
  const { hasDiscQty, hasProdPer } = switches.items;
  if (!hasDiscQty) this.SelDiscQty = undefined;
  if (this.isBound) return;
  if (!hasProdPer) this.SelProdPer = undefined;
  this.hasProdPer = hasProdPer === true;
}
