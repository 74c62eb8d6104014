import { enteredNumber, fixed, numberOr, readNumber, sameId } from '../../Common/numbers';
import { authorisationNumber } from './depositorySteps';
import type { fn_OrderEntryViewModel as Order } from './model';
import { type Entered, type OrderDetails, type OrderDetailValues, orderDetails } from './orderDetails';
import { isSpread } from './orderForm';
import { isAtMarket } from './orderTypes';
import { exchanges } from './session';

const isGiven = (value: Entered): boolean => value !== undefined && value !== '' && value !== 0;
const entered = (value: Entered): Entered => (isGiven(value) ? value : '');

/** What the form does not show is not sent; that of an order that stands stays with it. */
function protectionOf(order: Order): Entered {
  const { hasProdPer, SelProdPer, Precision, ModifyFlag, OEJSONData: before } = order;
  const isSameType =
    !order.hasOrderType || isAtMarket(order.SelOrderTypeMod) === (enteredNumber(before.price) === 0);
  const standing = ModifyFlag && isSameType ? numberOr(before.ProtPerc, 0) / 100 : 0;
  const protection = hasProdPer ? SelProdPer : standing;
  if (!isGiven(protection)) return '';
  const percentage = readNumber(protection);
  return percentage === undefined ? protection : fixed(percentage, Precision);
}

/** Each exchange writes "nothing disclosed" in its own way: the request finds it for 0 and for an empty field. */
function disclosedOf({ hasDiscQty, SelDiscQty: quantity }: Order): Entered {
  return hasDiscQty ? (quantity ?? '') : 0;
}

/** On a spread 0 is a price like any other: only without one is the order at market. Elsewhere 0 says so. */
function priceOf(order: Order): Entered {
  if (isSpread(order.IsSpread) && isAtMarket(order.SelOrderTypeMod)) return undefined;
  return order.SelPrice === '' && !order.isAtCutOff ? fixed(0, order.Precision) : order.SelPrice;
}

/** Not every book says how many days are left: today, which then stands on the form, would end the order. */
const keepsLastDay = ({ hasDay, SelDate, asItStood, OEJSONData: before }: Order): boolean =>
  hasDay && readNumber(before.GTD) !== undefined && SelDate?.getTime() === asItStood?.SelDate?.getTime();

/** At market the broker has made a price of its own for it, which stays as long as its trigger does. */
function stopPriceOf({ ModifyFlag, OEJSONData: before, SelMPPrice, SelMPTriggerPrice }: Order): Entered {
  const stands =
    ModifyFlag &&
    sameId(before.SLOrderType, STOP_LOSS_AT_MARKET) &&
    enteredNumber(SelMPPrice) === 0 &&
    !differs(before.SLTriggerPrice, SelMPTriggerPrice);
  return stands ? before.SLOrderPrice : SelMPPrice;
}

/** Not every client is offered this jump: that of an order that stands stays with it. */
function priceJumpOf(order: Order): Entered {
  if (!order.SelTrailingSL) return undefined;
  const isHidden = order.ModifyFlag && !order.hasLTPJumpPrice;
  return isHidden ? order.OEJSONData.LTPJumpPrice : order.SelLTPJumpPrice;
}

/** Until the first leg is done, its limit says when the position is there; 0 where no price is known. */
function legFiresAt(order: Order): number | undefined {
  const hasRanges = order.isLegOffered && order.MPLTP !== 0;
  if (!order.ModifyFlag || !order.hasSecondLeg || hasRanges) return undefined;
  const prices = [order.MPLTP, order.hasPrice ? enteredNumber(order.SelPrice) : 0].filter(
    (price) => price > 0,
  );
  if (prices.length === 0) return 0;
  return order.SelBuySell === 'BUY' ? Math.min(...prices) : Math.max(...prices);
}

/** The order as it stands on the form now: what is checked, confirmed and sent. */
export function detailsOf(order: Order): OrderDetails {
  return orderDetails({
    SelOperation: order.SelOperation,
    SelExchange: order.SelExchange,
    SelInstrument: order.SelInstrument,
    MarketSegmentId: order.MarketSegmentId,
    MapMarketSegmentId: order.MapMarketSegmentId,
    SelSymbol: order.SelSymbol,
    SelSeries: order.SelSeries,
    SelExpire: order.SelExpire,
    SelStrikePrice: order.SelStrikePrice,
    SelOptionType: order.SelOptionType,
    SelOrderTypes: order.SelOrderTypes,
    SelProdPer: protectionOf(order),
    SelQty: order.SelQty,
    SelPrice: priceOf(order),
    SelDiscQty: disclosedOf(order),
    SelTriggerPrice: readNumber(order.SelTriggerPrice) ?? Number.NaN,
    SelDay: order.SelDay,
    LastDay: order.SelDay === '' ? undefined : order.SelDate,
    KeepsLastDay: keepsLastDay(order),
    SelValidity: order.SelValidity,
    SelProduct: order.SelProduct,
    SelMarketLot: order.SelMarketLot,
    SelDecimalloc: order.SelDecimalloc,
    SelPriceTick: order.SelPriceTick,
    SelToken: order.SelToken,
    SelMPMFFlag: '0',
    IsSpread: order.IsSpread,
    ModifyFlag: order.ModifyFlag,
    FIILimit: order.FIILimit,
    NRILimit: order.NRILimit,
    AMOID: '',
    ExchangeOrderNo: order.ExchangeOrderNo,
    ClientOrderNumber: order.ClientOrderNumber,
    GatewayOrderNo: order.ModifyFlag ? order.GatewayOrderNo : '',
    OrderTime: order.OrderTime,
    ParticipantID: '',
    MarketStatus: exchanges().GetMktStatus(order.MarketSegmentId),
    SPOS: order.SPOS,
    POS: order.POSType,
    MPSuccessFailure: order.MPSuccessFailure,
    MPDPRFlag: order.MPDPRFlag,
    MPBasePrice: order.MPBasePrice,
    MPExpiryValue: order.MPExpiryValue,
    MPStrikePriceValue: order.MPStrikePriceValue,
    MPActualLowPr: order.MPActualLowPr,
    MPActualHighPr: order.MPActualHighPr,
    MPLTP: order.MPLTP,
    MPLowPr: order.MPLowPr,
    MPHighPr: order.MPHighPr,
    MPClosePrice: order.MPClosePrice,
    MPLimitPriceLowRange: order.MPLimitPriceLowRange,
    MPLimitPriceHighRange: order.MPLimitPriceHighRange,
    MPTriggerPriceLowRange: order.MPTriggerPriceLowRange,
    MPTriggerPriceHighRange: order.MPTriggerPriceHighRange,
    MPTriggerPriceAnyRange: order.anyTrigger,
    LegFiresAt: legFiresAt(order),
    IsFirstLegDone: order.isFirstLegDone,
    KeepsStopTrigger: order.keepsStopTrigger,
    MPTradingAllowed: order.MPTradingAllowed,
    MPOrderType: order.SelMPOrderType,
    MPPrice: entered(order.SelMPPrice),
    MPTriggerPrice: entered(order.SelMPTriggerPrice),
    SelCOL: order.SelCOL && order.hasCOL,
    TrailingSL: order.SelTrailingSL,
    SLJumpPrice: order.SelTrailingSL ? order.SelSLJumpPrice : undefined,
    LTPJumpPrice: priceJumpOf(order),
    SLOrderPrice: stopPriceOf(order),
    SLTriggerPrice: order.SelMPTriggerPrice,
    ProfitOrderPrice: order.SelProfitOrderPrice,
    ProfitPriceLowRange: order.ProfitPriceLowRange,
    ProfitPriceHighRange: order.ProfitPriceHighRange,
    BracketOrderId: order.BracketOrderId,
    BOGatewayOrderNo: order.BOGatewayOrderNo,
    LegIndicator: order.LegIndicator,
    BOModifyTerms: GetBOModifyTerms(order),
    BuyPrice: order.BuyPrice,
    SellPrice: order.SellPrice,
    UnderlyingLTP: order.UnderlyingLTP,
    ChkCutOff: order.SelCutOff,
    IsCutOffAllowed: order.IsCutOffAllowed,
    hasCutOff: order.hasCutOff,
    CapPrice: order.CapPrice,
    FloorPrice: order.FloorPrice,
    SetPrice: order.SetPrice,
    IsSetPrice: order.IsSetPrice,
    SelMargin: order.SelMargin,
    RecoId: order.RecommendationId,
    IsGTD: order.IsGTD,
    SelEDISReqRefNo: authorisationNumber(order),
  } satisfies Record<Exclude<keyof OrderDetailValues, keyof OfBooks>, unknown>);
}

/** What no form says of an order; everything else has to stand above, or it would never be sent. */
type OfBooks = Pick<OrderDetailValues, 'CancelFlag' | 'IsExit' | 'PageSource'>;

/** Two texts of one price differ: a price that was written anew counts as changed. */
function differs(before: Entered, now: Entered): boolean {
  if (typeof before === typeof now) return before !== now;
  return before === undefined || now === undefined || readNumber(before) !== readNumber(now);
}

const STOP_LOSS_AT_MARKET = 4;

/** What a modification changes of a bracket order, as a sum of bits. At market its protection makes the price. */
export function GetBOModifyTerms(order: Order): number {
  if (!order.isBracket || !order.ModifyFlag) return 0;
  const before = order.OEJSONData;
  const wasAtMarket = sameId(before.SLOrderType, STOP_LOSS_AT_MARKET);
  const stopPrice = wasAtMarket ? 0 : enteredNumber(before.SLOrderPrice);
  const wasTrailing = enteredNumber(before.SLJumpPrice) > 0;
  const isTrailing = order.SelTrailingSL;
  const changes = [
    isAtMarket(order.SelOrderTypeMod)
      ? order.hasProdPer && differs(order.asItStood?.enteredProtection, order.enteredProtection)
      : differs(before.price, order.SelPrice),
    differs(before.quantity, order.SelQty),
    stopPrice !== enteredNumber(order.SelMPPrice) || differs(before.SLTriggerPrice, order.SelMPTriggerPrice),
    differs(before.SLJumpPrice, isTrailing ? order.SelSLJumpPrice : undefined) ||
      differs(before.LTPJumpPrice, priceJumpOf(order)),
    differs(before.ProfitOrderPrice, order.SelProfitOrderPrice),
    wasTrailing !== isTrailing,
  ];
  return changes.reduce((bits, isChanged, position) => bits + (isChanged ? 1 << position : 0), 0);
}
