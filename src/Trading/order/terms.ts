import { fixed, numberOr, sameId } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { fn_OrderEntryViewModel as Order } from './model';
import { GetProductTypeValue } from './orderCodes';

/** What follows when the client chooses another order type, validity or product. */

export function OnOrderTypesChange(this: Order): void {
  const { SelOrderTypes: orderType } = this;
  if (orderType === '') return;
  this.SelTriggerPrice = orderType === 'SL' ? fixed(0, this.Precision) : '';
  this.SelDiscQty = 0;
  this.fillProtection();
  if (this.isBracket) this.fn_ValidateProfitOrderPrice();
}

export function OnValidityChange(this: Order): void {
  if (this.SelValidity === '') return;
  if (!this.hasDiscQty) this.SelDiscQty = undefined;
  const isGtd = this.SelValidity === this.gtdValidity;
  if (!this.ModifyFlag) this.IsGTD = isGtd;
  this.SelDay = '';
  this.SelDate = undefined;
  if (isGtd) this.FillGTDDays();
}

export function OnProductTypeChange(this: Order): void {
  this.fn_OnProductTypeChange();
  if (this.isOnCash) this.AllowedGTDProducts();
  if (numberOr(this.SelDay, 0) === 0) this.SelDay = '';
  this.fn_CheckForMarginPlus();
}

/** The login says which products may be ordered good till date, and where. */
export function AllowedGTDProducts(this: Order): void {
  const allowed = ScenaGlobal.ProductWiseGTDAllowed;
  if (allowed.length === 0) return;
  const gtd = this.gtdValidity;
  const segments = allowed.getItem(GetProductTypeValue(this.SelProduct))?.split('$') ?? [];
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
  if (!this.hasMPTriggerPrice) this.SelMPTriggerPrice = 0;
  if (!this.hasMPPrice) this.SelMPPrice = fixed(0, this.Precision);
}

export function OnSelTrailingSLChange(this: Order): void {
  if (!this.SelTrailingSL) this.SelSLJumpPrice = this.SelLTPJumpPrice = undefined;
}
