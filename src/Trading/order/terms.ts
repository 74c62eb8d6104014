import { enteredNumber, fixed, numberOr, sameId } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { fn_OrderEntryViewModel as Order } from './model';
import { productCode } from './requestCodes';

/**
 * What follows when the client chooses another order type, validity or product. A look at another choice costs an
 * order that stands nothing: what it had comes back with its own choice.
 */

export function OnOrderTypesChange(this: Order): void {
  const { SelOrderTypes: orderType, asItStood } = this;
  if (orderType === '') return;
  this.SelTriggerPrice = orderType === 'SL' ? asItStood?.SelTriggerPrice || fixed(0, this.Precision) : '';
  this.SelDiscQty = asItStood?.SelDiscQty ?? 0;
  this.fillProtection();
  if (this.isBracket) this.fn_ValidateProfitOrderPrice();
}

export function OnValidityChange(this: Order): void {
  if (this.SelValidity === '') return;
  if (!this.hasDiscQty) this.SelDiscQty = undefined;
  else this.SelDiscQty ??= this.asItStood?.SelDiscQty;
  const isGtd = this.SelValidity === this.gtdValidity;
  if (!this.ModifyFlag) this.IsGTD = isGtd;
  this.SelDay = '';
  this.SelDate = undefined;
  if (isGtd) this.FillGTDDays();
}

export function OnProductTypeChange(this: Order): void {
  this.fn_OnProductTypeChange();
  this.takeRecommendedPrices();
  if (this.isOnCash) this.AllowedGTDProducts();
  if (numberOr(this.SelDay, 0) === 0) this.SelDay = '';
  this.fn_CheckForMarginPlus();
}

/** The login says which products may be ordered good till date, and where. */
export function AllowedGTDProducts(this: Order): void {
  const allowed = ScenaGlobal.ProductWiseGTDAllowed;
  if (allowed.length === 0) return;
  const gtd = this.gtdValidity;
  const product = productCode(this.SelProduct, 'OPEN', this.MarketSegmentId);
  const segments = allowed.getItem(product)?.split('$') ?? [];
  const others = this.ArrValidity.filter((validity) => validity !== gtd);
  if (segments.some((segment) => sameId(segment, this.MapMarketSegmentId))) {
    this.ArrValidity = [...others, gtd];
    return;
  }
  this.ArrValidity = others;
  if (this.SelValidity !== gtd || this.bFormat || this.ModifyFlag) return;
  this.SelValidity = others[0] ?? '';
  this.OnValidityChange();
}

export function OnMPOrderType(this: Order): void {
  const { asItStood } = this;
  if (!this.hasMPTriggerPrice) this.SelMPTriggerPrice = 0;
  else this.SelMPTriggerPrice ||= asItStood?.SelMPTriggerPrice;
  if (!this.hasMPPrice) this.SelMPPrice = fixed(0, this.Precision);
  else if (asItStood && enteredNumber(this.SelMPPrice) === 0) this.SelMPPrice = asItStood.SelMPPrice;
}

export function OnSelTrailingSLChange(this: Order): void {
  const { SelTrailingSL, asItStood } = this;
  this.SelSLJumpPrice = SelTrailingSL ? (this.SelSLJumpPrice ?? asItStood?.SelSLJumpPrice) : undefined;
  this.SelLTPJumpPrice = SelTrailingSL ? (this.SelLTPJumpPrice ?? asItStood?.SelLTPJumpPrice) : undefined;
}
