import { alert } from '../../Common/alerts';
import { Constants } from '../../Common/constants';
import { enteredNumber, fixed, numberOr, readNumber } from '../../Common/numbers';
import { FillQuantity } from '../exchange/lotSizes';
import { ContractFields, type ContractTerms } from './contractTerms';
import { awaitsPrice } from './marketPrice';
import type { fn_OrderEntryViewModel as Order } from './model';
import type { Entered } from './orderDetails';
import { exchanges } from './session';

/** What the client does to the form's fields. */

export function OnOperationChange(this: Order, side: string): void {
  const isNew = side !== this.SelOperation;
  this.SelOperation = side;
  this.SelBuySell = side;
  if (!isNew) return;
  this.IsPopulatePrice = true;
  // the legs lie on the other side of the price now
  this.proposed = { trigger: this.SelMPTriggerPrice, profit: this.SelProfitOrderPrice };
  this.fn_CheckForMarginPlus();
  if (!this.changesOrder) {
    this.isPriceEntered = false;
    this.takeBestPrice();
    this.FormatPriceFields();
  }
}

/** A buy starts at the best offer, a sell at the best bid; where nobody offers, at the last price. */
export function takeBestPrice(this: Order): void {
  const price = (this.SelOperation === 'BUY' ? this.SellPrice : this.BuyPrice) || this.MPLTP;
  if (price > 0) this.SelPrice = fixed(price, this.Precision);
}

/** Forms of a book and of a holding keep what they were opened with. */
export function fn_ResetFields(this: Order, Fields: typeof ContractTerms = ContractFields): void {
  if (this.changesOrder || this.isFrom(Constants.C_V_STOCKVIEW_PAGENO)) return;
  this.releasePrices();
  this.releaseUnderlying();
  Object.assign(this, new Fields());
}

export function OnExchangeChange(this: Order): void {
  this.fn_ResetFields();
  if (this.SelExchange === '') return;
  this.PopulateInstrument(this.SelExchange);
  this.SelInstrument = this.ArrInstruments[0] ?? '';
  if (this.isManual) this.OnInstrumentChange();
}

export function OnInstrumentChange(this: Order): void {
  this.SelSymbol = '';
  this.fn_ResetFields();
  this.GetDetailsForInst(this.SelExchange, this.SelInstrument);
  this.SelValidity = this.ArrValidity[0] ?? '';
  this.SelProduct = this.ArrProductTypes[0] ?? '';
  this.SelMargin = this.ArrMargin[0] ?? '';
  this.SelOrderTypeMod = 'LIMIT';
  // a form that another screen opens goes on with the terms that it brings
  if (!this.isManual) return;
  this.OnOrderTypesChange();
  this.OnValidityChange();
  this.OnProductTypeChange();
}

export function OnQtyChange(this: Order): void {
  this.isQtyEntered = true;
  // what an order that stands shows of itself is the client's to change
  if (this.changesOrder) return;
  const { SelExchange, SelInstrument, SelValidity, SelOrderTypes, MarketSegmentId, SelQty } = this;
  const manager = exchanges();
  if (manager.GetDiscQtyFillValue(MarketSegmentId, SelValidity, SelOrderTypes, this.dcOrderDetails))
    this.SelDiscQty = manager.GetDetailsForDiscQty(SelExchange, SelInstrument, SelQty, MarketSegmentId);
}

const LEAST_DISCLOSED = 'Disclosed Quantity cannot be less than ';

/** Plus and minus beside a quantity. What can't be read is no 0, and stays. */
export function AddSubQty(this: Order, field: 'SelQty' | 'SelDiscQty', direction: 1 | -1): void {
  const step = numberOr(exchanges().GetQtyIncVal(this.MarketSegmentId, this.SelMarketLot), 0);
  const before = enteredNumber(this[field]);
  if (Number.isNaN(before)) return;
  const quantity = Math.trunc(before) + direction * step;
  if (field === 'SelDiscQty' && quantity < 0) alert(`${LEAST_DISCLOSED}0`);
  else this[field] = String(Math.max(0, quantity));
  if (field === 'SelQty') this.OnQtyChange();
}

export type PriceField =
  | 'SelPrice'
  | 'SelTriggerPrice'
  | 'SelMPPrice'
  | 'SelMPTriggerPrice'
  | 'SelProfitOrderPrice'
  | 'SelSLJumpPrice'
  | 'SelLTPJumpPrice';

/** Plus and minus beside a price. Before there is one, they have nothing to begin from. */
export function AddSubPrice(this: Order, field: PriceField, direction: 1 | -1): void {
  if (field === 'SelPrice' && awaitsPrice(this)) return;
  const tick = numberOr(this.SelPriceTick, 0) / this.SelDecimalloc;
  const before = enteredNumber(this[field]);
  if (Number.isNaN(before)) return;
  const price = before + direction * tick;
  this[field] = fixed(Math.max(0, price), this.Precision);
  if (field === 'SelPrice') {
    this.OnPriceChange();
    this.SelPriceOnLostFocus();
  } else if (field === 'SelMPPrice' || field === 'SelMPTriggerPrice') this.SelMPTriggerPriceOnLostFocus();
}

/** The market does not write over what the client has entered. */
export function OnPriceChange(this: Order): void {
  this.isPriceEntered = true;
  this.isPriceTyped = true;
  this.IsPopulatePrice = false;
  // a bid has its price field until the broker has said that it may do without
  this.SelCutOff = false;
}

export function SelPriceOnLostFocus(this: Order): void {
  this.isPriceTyped = false;
  if (this.isBracket) this.fn_ValidateProfitOrderPrice();
  this.FormatPriceFields();
}

/** What is no number stays as it was typed, for the order check to refuse. */
function formatted(price: Entered, decimals: number): Entered {
  const number = price === '' ? 0 : readNumber(price);
  return number === undefined ? price : fixed(number, decimals);
}

/** One lot where quantities count units: the exchange takes no less. */
export function takeOneAtLeast(this: Order): void {
  if (enteredNumber(this.SelQty) !== 0) return;
  const least = FillQuantity(this.MarketSegmentId, this.SelMarketLot);
  this.SelQty = numberOr(least, 0) > 0 ? least : '1';
}

export function FormatPriceFields(this: Order): void {
  this.takeOneAtLeast();
  this.fillProtection();
  // a price that nobody knows is none, not 0
  if (this.isLimitOrder && this.SelPrice !== '') this.SelPrice = formatted(this.SelPrice, this.Precision);
  if (this.hasTriggerPrice) this.SelTriggerPrice = formatted(this.SelTriggerPrice ?? '', this.Precision);
}

/** Leaves a price of the other legs; one that is switched off stays absent. */
export function FormatLegPrice(this: Order, field: PriceField): void {
  this[field] = formatted(this[field], this.Precision);
}

export function SelMPTriggerPriceOnLostFocus(this: Order): void {
  if (!this.hasSecondLeg) return;
  this.fn_ValidateTrigPrMarginPlus();
  this.FormatLegPrice('SelMPPrice');
  this.FormatLegPrice('SelMPTriggerPrice');
}

export function ViewOrdEntDetails(this: Order): void {
  this.OrdEntDetailsVisible = !this.OrdEntDetailsVisible;
}
