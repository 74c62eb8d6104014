import { Constants } from '../../Common/constants';
import type { FieldSwitch, FieldSwitches } from '../exchange/rules';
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
  this.hasMargin = manager.DisplayMarginDD(exchange, instrument);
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

const CHOICES = ['hasBuySell', 'hasOrderType', 'hasProductType', 'hasValidity'] as const;

/** A field that is switched off loses its value; switched on again it starts empty. */
const VALUES = [
  ['hasQty', 'SelQty'],
  ['hasPrice', 'SelPrice'],
  ['hasDiscQty', 'SelDiscQty'],
  ['hasProdPer', 'SelProdPer'],
] as const;
const CHANGEABLE: readonly FieldSwitch[] = ['hasPrice', 'hasDiscQty'];

/** An order that is changed or closed keeps what its exchange does not let go of. */
export function takeSwitches(this: Order, switches: FieldSwitches | undefined): void {
  if (!switches) return;
  this.dcEnableDisableFields = switches;
  const isOn = (name: FieldSwitch) => switches.items[name] === true;
  const keeps = this.isBound;
  if (!keeps) for (const name of CHOICES) this[name] = isOn(name);
  for (const [name, value] of VALUES) {
    if (keeps && !CHANGEABLE.includes(name)) continue;
    if (!isOn(name)) this[value] = undefined;
    this[name] = isOn(name);
  }
  this.hasCOL = isOn('hasCOL');
  this.hasCOLEnabled = isOn('hasCOLEnabled') && !this.isFrom(Constants.C_V_ORDERBOOK_PAGENO);
}
