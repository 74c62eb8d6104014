import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { enteredNumber, fixed, leadingInteger, numberOr } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ServiceResponse } from '../../Common/service';
import { tagValues } from '../../Common/text';
import { ask } from '../asking';
import { GetProductTypeValue } from '../known/orderCodes';
import { MPNotAllowedForUnderlyingLTPMsg, MPNotAllowedMsg } from '../rules/priceMessages';
import { ORDER_ERROR } from '../rules/refusals';
import { GetPriceFormatter } from '../scrips/prices';
import { scripKey } from '../scrips/scrip';
import type { fn_OrderEntryViewModel as Order } from './model';
import type { Entered } from './orderDetails';

/**
 * Margin-plus orders carry a stop loss, bracket orders a stop loss and a profit order. Whether a contract takes
 * them, and at what distances, the broker says anew for each contract, product and side.
 */

export function fn_OnProductTypeChange(this: Order): void {
  if (this.isMarginPlus) takeMarginPlus(this);
  if (this.isBracket) takeBracket(this);
  this.EnbDisSubmit = true;
}

function takeStopLoss(order: Order): void {
  if (order.SelOrderTypeMod !== 'MARKET') order.SelOrderTypeMod = 'LIMIT';
  order.SelMPOrderTypeMod = 'SL LMT';
  order.SelMPTriggerPrice = undefined;
  order.SelTriggerPrice = '';
  order.SelDiscQty = 0;
}

function takeMarginPlus(order: Order): void {
  const price = order.firstLegPrice;
  takeStopLoss(order);
  order.SelMPPrice = price;
  order.SelProdPer = undefined;
}

function takeBracket(order: Order): void {
  if (!order.changesOrder)
    order.SelValidity = order.isOn(Constants.C_V_BSE_CASH)
      ? Constants.C_S_VALUE_EOTODY
      : Constants.C_S_VALUE_DAY;
  takeStopLoss(order);
  order.LegIndicator = Constants.C_V_BRACKET_MAIN_LEG_INDICATOR;
  order.SelMPPrice = 0;
  order.SelProfitOrderPrice = undefined;
  order.SelSLJumpPrice = undefined;
  order.SelLTPJumpPrice = undefined;
  const segment = numberOr(order.MapMarketSegmentId, 0);
  const trailing = numberOr(Global.User.TSLAllowed, 0);
  order.TrailingSLAllowed = segment !== 0 && (segment & trailing) === segment;
}

/**
 * Ends what was asked for another product, side or contract. A contract that is not chosen yet is asked about as
 * soon as it is.
 */
export function fn_CheckForMarginPlus(this: Order): void {
  this.releaseUnderlying();
  this.isLegUnanswered = false;
  this.isLegOffered = false;
  this.EnbDisSubmit = true;
  this.takeRanges(undefined);
  this.IsComputeMPRange = false;
  this.IsComputeMPOptionParams = false;
  if (!this.hasSecondLeg || this.SelToken === '') return;
  if (this.SelInstrument.startsWith('OPT')) this.GetMarginPlusParamForOptions();
  else this.FetchMarginPlusparams();
}

/** An answer counts for the contract, product and side that it was asked for. */
function askAboutLeg(
  order: Order,
  method: string,
  request: string,
  replied: (reply: ServiceResponse) => void,
): void {
  const isWanted = order.whileLegIsWanted();
  const answered = (reply?: ServiceResponse) => {
    if (!isWanted()) return;
    Global.Validations.RemoveAllErrors();
    // until the reply has been read to its end
    order.isLegUnanswered = true;
    if (reply?.ResponseStatus && reply.ResponseString) replied(reply);
    order.ContextCtrl?.refresh();
  };
  void ask(Global.URL_TRADINGWCF, method, request, answered, () => answered());
}

export function whileLegIsWanted(this: Order): () => boolean {
  const wanted = () =>
    [this.isGone, this.SelProduct, this.SelBuySell, this.MarketSegmentId, this.SelToken].join('|');
  const asked = wanted();
  return () => wanted() === asked;
}

export function GetMarginPlusParamForOptions(this: Order): void {
  const request = tagValues([
    ['template', Global.User.SITemplateId],
    ['segment', this.MarketSegmentId ?? ''],
    ['instrumentName', this.SelInstrument],
    ['symbol', this.SelSymbol],
    ['expiry', this.SelExpire],
    ['token', this.SelToken ?? ''],
    ['session', Global.User.QCToken],
  ]);
  askAboutLeg(this, 'GetMarginPlusParamForOptions', request, (reply) =>
    this.fn_SetMarginPlusParamForOptions(reply),
  );
}

const UNDERLYING_WAIT_MS = 300;

/** The distances of an option depend on how far it is from its underlying's price. */
export function fn_SetMarginPlusParamForOptions(this: Order, reply: ServiceResponse): void {
  const [segment, token, strikes] = reply.ResponseString.split('|').map((field) => field.split('=')[1]);
  if (!segment || token === undefined || strikes === undefined)
    throw new Error(`No underlying: ${reply.ResponseString}`);
  this.MPArrStrikePrice = [...new Set(strikes.split('#'))];
  this.IsComputeMPOptionParams = true;
  const underlying = scripKey(segment, token);
  this.followUnderlying(underlying);
  ScenaGlobal.Timeout(() => {
    if (this.underlying === underlying && this.IsComputeMPOptionParams) this.fn_ComputeMPOptionParams();
  }, UNDERLYING_WAIT_MS);
  this.isLegUnanswered = false;
}

/** A price that comes late opens the form all the same. */
export function fn_ComputeMPOptionParams(this: Order): void {
  Global.Validations.RemoveAllErrors();
  this.IsComputeMPOptionParams = !(this.UnderlyingLTP > 0);
  if (!this.IsComputeMPOptionParams) {
    const { UnderlyingLTP, SelStrikePrice, SelOptionType, MPArrStrikePrice } = this;
    this.FetchMarginPlusparams(
      CalculateMoneyMode(UnderlyingLTP, SelStrikePrice, SelOptionType, MPArrStrikePrice),
    );
  } else if (!this.ModifyFlag) {
    Global.Validations.AddError('OrderEntry', MPNotAllowedForUnderlyingLTPMsg(this.SelProduct));
    this.MPSuccessFailure = false;
  }
  this.fn_ShowMPError();
}

/** 1 at the money, 2 one strike out of it, 3 one strike into it, 4 in the money, 5 out of the money. */
export function CalculateMoneyMode(
  spot: number,
  strikePrice: Entered,
  optionType: string,
  strikes: readonly string[],
): 1 | 2 | 3 | 4 | 5 | undefined {
  const strike = enteredNumber(strikePrice);
  if (Number.isNaN(strike)) return undefined;
  if (strike === spot) return 1;
  const step = enteredNumber(strikes[1]) - enteredNumber(strikes[0]);
  const distance = strike - spot;
  const isPut = optionType === 'PA' || optionType === 'PE';
  const isOut = isPut ? distance < 0 : distance > 0;
  const isNear = strikes.length > 1 && distance >= 0.0001 - 1.5 * step && distance <= 1.5 * step;
  if (step > 0 && isNear) return isOut ? 2 : 3;
  return isOut ? 5 : 4;
}

export function FetchMarginPlusparams(this: Order, moneyMode?: number): void {
  const request = tagValues([
    ['template', Global.User.SITemplateId],
    ['segment', this.MarketSegmentId ?? ''],
    ['instrumentName', this.SelInstrument],
    ['symbol', this.SelSymbol],
    ['series', this.SelSeries],
    ['expiry', this.SelExpire],
    ['strike', this.SelStrikePrice ?? ''],
    ['optionType', this.SelOptionType],
    ['decimals', this.SelDecimalloc],
    ['token', this.SelToken ?? ''],
    ['product', GetProductTypeValue(this.SelProduct)],
    ['moneyMode', moneyMode ?? ''],
    ['priceFromFeed', 0],
    ['session', Global.User.QCToken],
  ]);
  askAboutLeg(this, 'FetchMarginPlusParams', request, (reply) => this.fn_SetMarginPlusparams(reply));
}

const NO_UNDERLYING = 'Order Not allowed as underlying LTP not available';

export function fn_SetMarginPlusparams(this: Order, reply: ServiceResponse): void {
  const fields = reply.ResponseString.split('|');
  const [count = ''] = fields;
  if (count !== '') {
    this.MPCount = count;
    const isAllowed = numberOr(count, 0) !== 0;
    if (numberOr(count, 0) === 1) takeParameters(this, fields);
    const indicator = this.isMarginPlus
      ? Constants.C_V_CRP_PRODTYPE_MASKMARGINPLUS
      : Constants.C_V_CRP_PRODTYPE_MASKBRACKETORDER;
    const lacksPrice = !isAllowed && fields.includes(NO_UNDERLYING);
    if (isAllowed && this.MPProdTypeIndicator === String(indicator)) {
      this.isLegUnanswered = false;
      // a stop loss that stands can be moved also while no price comes
      if (this.ModifyFlag && this.MPLTP > 0) {
        this.fn_ComputeMPRange();
        return;
      }
      this.IsComputeMPRange = true;
      this.CreateAndSendMultiTouchLineRequest();
    } else if (!lacksPrice || !this.ModifyFlag) {
      const message = lacksPrice ? MPNotAllowedForUnderlyingLTPMsg : MPNotAllowedMsg;
      Global.Validations.AddError('OrderEntry', message(this.SelProduct));
      this.MPSuccessFailure = false;
    }
    this.isLegUnanswered = false;
  }
  this.fn_ShowMPError();
}

/** Empty fields say nothing new. */
function takeParameters(order: Order, fields: readonly string[]): void {
  if (fields.length < 18) throw new Error(`${fields.length} margin-plus parameters`);
  const number = (position: number, known: number) => numberOr(fields[position], known);
  const text = (position: number, known: string) => fields[position] || known;
  order.MPHighPr = number(1, order.MPHighPr);
  order.MPLowPr = number(2, order.MPLowPr);
  order.MPDecPrecision = GetPriceFormatter(fields[3], Number(order.MarketSegmentId), order.SelInstrument);
  order.MPDecLoc = number(3, 0) || 100;
  order.MPLimitTrigPerc = number(4, order.MPLimitTrigPerc);
  order.MPTrigLimitPerc = number(5, order.MPTrigLimitPerc);
  order.MPDPRFlag = text(6, String(order.MPDPRFlag));
  order.MPDPRRangePerc = number(7, order.MPDPRRangePerc);
  order.MPLTP = number(8, order.MPLTP);
  order.LTPVal = fixed(order.MPLTP, order.MPDecPrecision);
  order.MPClosePrice = number(9, order.MPClosePrice);
  order.MPPriceTick = number(10, order.MPPriceTick);
  order.MPBasePrice = number(11, order.MPBasePrice);
  order.MPExpiryValue = text(12, order.MPExpiryValue);
  order.MPStrikePriceValue = text(13, order.MPStrikePriceValue);
  order.MPTradingAllowed = leadingInteger(fields[14]) ?? order.MPTradingAllowed;
  order.MPLimitTrigPercMin = number(15, order.MPLimitTrigPercMin);
  order.MPProdTypeIndicator = text(16, order.MPProdTypeIndicator);
  order.ProfitPricePerc = number(17, order.ProfitPricePerc);
}

const ERROR_DELAY_MS = 300;

/** Tells what speaks against the second leg; until that has changed nothing can be submitted. */
export function fn_ShowMPError(this: Order): void {
  const message = Global.Validations.GetErrorMessage();
  const isRefused = !this.MPSuccessFailure && message !== '';
  this.EnbDisSubmit = !isRefused;
  if (!isRefused) return;
  const isWanted = this.whileLegIsWanted();
  ScenaGlobal.Timeout(() => {
    if (isWanted() && !this.EnbDisSubmit) Global.Popup.showAlert(ORDER_ERROR, message);
  }, ERROR_DELAY_MS);
}
