import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { enteredNumber, numberOr, readNumber, sameId } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { contractInWords } from '../scrips/contractNames';
import { contractOf } from './contract';
import {
  type DayRange,
  DerivePriceforBracketMarketOrder,
  DerivePriceforMarketOrder,
  DeriveSLOrdPriceforBracketMarketOrder,
  type MarketPrices,
  type PriceGrid,
} from './derivedPrices';
import type { Entered, OrderDetails, OrderDetailValues } from './orderDetails';
import { isInstitution, isSpread } from './orderForm';
import {
  CalculateDiscQty,
  FillParticipantId,
  GetCOLValue,
  orderTypeCode,
  productCode,
  sentValidity,
} from './requestCodes';

type Details = Partial<OrderDetailValues>;

const MARKET_ORDER = 2;
const MARGIN_PLUS = 'MP';
const BRACKET = 'B';
const NONE = '-1';

/** The order as it leaves the device. Throws when the details do not say what to trade, where and which way. */
export function fillOrderRequest(order: OrderDetails, marketStatus: string): fn_OrderEntryRequest {
  const details = order.items;
  const request = new fn_OrderEntryRequest();
  fillScrip(request, details);
  fillTerms(request, details, marketStatus);
  fillIdentity(request, details);
  if (request.ProductType === MARGIN_PLUS) fillMarginPlus(request, details);
  if (request.ProductType === BRACKET) fillBracketLegs(request, details);
  if (isOfferForSale(details)) fillBid(request, details);
  else if (readNumber(request.Price) === 0) request.Price = priceAtMarket(request, details);
  return request;
}

/** The same order at the prices of another moment: nothing that the client has confirmed changes. */
export function orderAtPricesOf(
  details: OrderDetails,
  order: Readonly<fn_OrderEntryRequest>,
): fn_OrderEntryRequest {
  const request = { ...order };
  if (request.ProductType === MARGIN_PLUS) request.MPFirstLegPrice = firstLegPrice(request, details.items);
  else request.Price = priceAtMarket(request, details.items);
  return request;
}

function fillScrip(request: fn_OrderEntryRequest, details: Details): void {
  const { SelOperation: side, MarketSegmentId: segment } = details;
  if (side !== 'BUY' && side !== 'SELL') throw new Error(`No side of an order: ${side}`);
  if (!(numberOr(segment, 0) > 0)) throw new Error(`No market segment: ${segment}`);
  request.OrderSide = side;
  request.MarketSegID = segment ?? '';
  request.Exchange = details.SelExchange ?? '';
  request.Instrument = details.SelInstrument ?? '';
  request.Symbol = details.SelSymbol ?? '';
  request.Series = details.SelSeries ?? '';
  request.ExpDate = details.SelExpire ?? '';
  request.StrikePrice = details.SelStrikePrice ?? '';
  request.OptionType = details.SelOptionType ?? '';
  request.MapMktSegID = details.MapMarketSegmentId ?? '';
  request.TokenNo = details.SelToken ?? '';
  request.MarketLot = details.SelMarketLot ?? '';
  request.PriceTick = details.SelPriceTick ?? '';
  request.SPOSType = details.SPOS ?? '';
  // books hand on "0" where they know no locator: every price of the message would become 0
  request.DecimalLocator = numberOr(details.SelDecimalloc, 0) || Constants.C_V_NORMAL_DECIMALLOCATOR;
}

function fillTerms(request: fn_OrderEntryRequest, details: Details, marketStatus: string): void {
  const { MarketSegmentId: segment, SelValidity: validity, SelProduct: product } = details;
  request.Qty = readNumber(details.SelQty) ?? details.SelQty ?? '';
  request.Price = details.SelPrice ?? '';
  request.TriggerPrice = asNumber(details.SelTriggerPrice);
  request.ProtPerc = details.SelProdPer ?? '';
  request.Days = details.SelDay ?? '';
  if (details.SelOrderTypes !== undefined)
    request.OrderType = orderTypeOf(details.SelOrderTypes, details.SelPrice, details);
  if (details.SelDiscQty !== undefined)
    request.DiscQty = CalculateDiscQty(details.SelQty, details.SelDiscQty, segment, request.Instrument);
  if (product !== undefined) request.ProductType = productCode(product, marketStatus, segment);
  if (validity !== undefined) request.Validity = validityOf(validity, segment);
  const endsWithDay = request.Validity === Constants.C_V_ORDER_VALID_TILL_DAY;
  request.COL = GetCOLValue(endsWithDay && details.SelCOL);
}

function asNumber(price: Entered): string | number {
  return readNumber(price) === undefined ? '' : (price ?? '');
}

function orderTypeOf(orderType: string, price: Entered, details: Details): number {
  const { SelInstrument = '', SelProduct = '', SelMPMFFlag, IsSpread } = details;
  return orderTypeCode(orderType, price, SelInstrument, SelProduct, SelMPMFFlag, isSpread(IsSpread));
}

export function validityOf(validity: string, segment: Entered<SegmentId>): number {
  const isShare = sameId(segment, Constants.C_V_NSE_CASH) || sameId(segment, Constants.C_V_BSE_CASH);
  // the broker may call it as other segments call one of theirs
  const isEquityGtd = isShare && [Constants.C_S_VALUE_GTD, Constants.C_S_VALUE_EQUITY_GTD].includes(validity);
  return isEquityGtd ? Constants.C_V_ORDER_EQUITY_GTD : sentValidity(validity);
}

function fillIdentity(request: fn_OrderEntryRequest, details: Details): void {
  const isModification = details.ModifyFlag === true;
  const [tag, participant] = FillParticipantId(
    isModification,
    details.MarketSegmentId,
    details.ParticipantID ?? '',
  );
  request.ParticipantIDTag = tag;
  request.ParticipantID = participant;
  request.GatewayOrderNo = details.GatewayOrderNo ?? '';
  request.ClientOrderNumber =
    request.GatewayOrderNo === '' ? ++Global.User.ClientOrderNumber : (details.ClientOrderNumber ?? '');
  request.ExchangeOrderNo = details.ExchangeOrderNo ?? '';
  request.OrderTime = details.OrderTime ?? '';
  request.AMOID = details.AMOID ?? '';
  request.ModifyFlag = isModification;
  request.CancelFlag = details.CancelFlag ?? '';
  request.IsExit = details.IsExit ?? false;
  request.IsGTD = details.IsGTD ?? false;
  request.FIILimit = details.FIILimit ?? '';
  request.NRILimit = details.NRILimit ?? '';
  request.RecoId = details.RecoId ?? '';
  request.ScripName = contractInWords(contractOf(details));
  request.EDISReqRefNo = details.SelEDISReqRefNo ?? '';
}

/** The order that travels is the stop-loss leg; the first leg goes along as a price. */
function fillMarginPlus(request: fn_OrderEntryRequest, details: Details): void {
  request.OrderType = orderTypeOf(details.MPOrderType ?? '', details.MPPrice ?? '', details);
  request.Price = isGiven(details.MPPrice) ? details.MPPrice : request.Price;
  request.TriggerPrice = isGiven(details.MPTriggerPrice) ? details.MPTriggerPrice : request.TriggerPrice;
  request.MPBasePrice = sameId(details.MPDPRFlag, 2) ? (details.MPBasePrice ?? '') : 0;
  request.MPExpiryValue = isGiven(details.MPExpiryValue) ? details.MPExpiryValue : NONE;
  request.MPStrikePriceValue = isGiven(details.MPStrikePriceValue) ? details.MPStrikePriceValue : NONE;
  const atMarket = enteredNumber(request.Price) === 0;
  request.MPMFFlag = atMarket ? '1' : '0';
  if (atMarket) {
    // also of a change the side is that of the first leg: the worst price for the one that closes it
    const isBuy = request.OrderSide === 'BUY';
    const ends = isBuy
      ? [details.MPActualLowPr, details.MPLowPr]
      : [details.MPActualHighPr, details.MPHighPr];
    request.Price = ends.find((price) => enteredNumber(price) > 0) ?? ends[0] ?? '';
  }
  request.MPFirstLegPrice = firstLegPrice(request, details);
}

function isGiven(value: Entered): value is string | number {
  return value !== undefined && value !== '';
}

function firstLegPrice({ Exchange, OrderSide }: fn_OrderEntryRequest, details: Details): number {
  const last = numberOr(details.MPLTP, 0);
  if (Exchange !== Constants.C_S_NMCE_EXCHANGE_TEXT) return last || numberOr(details.MPClosePrice, 0);
  const protection = (last * numberOr(Global.dConfigMaster['MARGINPLUS_PROTPERC'], 0)) / 100;
  const low = numberOr(details.MPLowPr, 0);
  const high = numberOr(details.MPHighPr, 0);
  const isBuy = OrderSide === 'BUY';
  const price = isBuy ? last + protection : last - protection;
  if (price >= low && price <= high) return price;
  return isBuy ? high : low;
}

function fillBracketLegs(request: fn_OrderEntryRequest, details: Details): void {
  request.SLOrderType = orderTypeOf(details.MPOrderType ?? '', details.MPPrice ?? '', details);
  request.SLTriggerPrice = details.SLTriggerPrice ?? '';
  request.SLOrderPrice = details.SLOrderPrice ?? '';
  request.ProfitOrderPrice = details.ProfitOrderPrice ?? '';
  request.TrailingSL = details.TrailingSL ?? false;
  request.SLJumpPrice = details.SLJumpPrice ?? '';
  request.LTPJumpPrice = details.LTPJumpPrice ?? '';
  request.BracketOrderId = details.BracketOrderId ?? '';
  request.LegIndicator = details.LegIndicator ?? '';
  request.BOGatewayOrderNo = details.BOGatewayOrderNo ?? '';
  request.BOModifyTerms = details.BOModifyTerms ?? '';
  if (enteredNumber(request.SLOrderPrice) === 0) {
    const range =
      details.LegFiresAt === undefined
        ? { low: details.MPLimitPriceLowRange, high: details.MPLimitPriceHighRange }
        : dayOf(details);
    request.SLOrderPrice = DeriveSLOrdPriceforBracketMarketOrder(
      request.OrderSide,
      request.SLTriggerPrice,
      request.ProtPerc,
      gridOf(request),
      range,
    );
  }
  if (details.CancelFlag) request.MPBasePrice = exitPrice(request, details);
}

/** What the position of an ended bracket is squared off at. */
function exitPrice(request: fn_OrderEntryRequest, details: Details): string | number {
  const opposite = request.OrderSide === 'BUY' ? 'SELL' : 'BUY';
  return marketPrice(request, details, opposite, MARKET_ORDER) || '0';
}

function isOfferForSale({ SelExchange }: Details): boolean {
  return SelExchange === Constants.C_S_OTSTXT_EXCHANGE_TEXT;
}

/** Bids go out at the price they name, 0 included. */
function fillBid(request: fn_OrderEntryRequest, details: Details): void {
  const atCutOff =
    details.ChkCutOff === true && details.hasCutOff === true && sameId(details.IsCutOffAllowed, 1);
  if (atCutOff && sameId(details.IsSetPrice, 1)) request.Price = numberOr(details.SetPrice, 0);
  if (isInstitution()) request.SelMargin = details.SelMargin === Constants.C_S_FULL_MARGIN ? '0' : '1';
}

function priceAtMarket(request: fn_OrderEntryRequest, details: Details): string | number {
  if (request.ProductType !== BRACKET)
    return marketPrice(request, details, request.OrderSide, Number(request.OrderType));
  const offered = request.OrderSide === 'BUY' ? details.SellPrice : details.BuyPrice;
  return DerivePriceforBracketMarketOrder(
    request.OrderSide,
    enteredNumber(offered) > 0 ? offered : details.MPLTP,
    request.ProfitOrderPrice,
    request.ProtPerc,
    gridOf(request),
    dayOf(details),
  );
}

function marketPrice(
  request: fn_OrderEntryRequest,
  details: Details,
  side: string,
  orderType: number,
): string | number {
  const prices: MarketPrices = {
    ...dayOf(details),
    bestBid: details.BuyPrice,
    bestOffer: details.SellPrice,
    last: details.MPLTP,
    close: details.MPClosePrice,
  };
  const { TriggerPrice, ProtPerc } = request;
  const priceIn = (market: MarketPrices) =>
    DerivePriceforMarketOrder(side, orderType, TriggerPrice, ProtPerc, gridOf(request), market) ?? 0;
  const price = priceIn(prices);
  const bid = enteredNumber(prices.bestBid);
  // where its protection doesn't reach down to the best bid, it would wait among the sellers
  const waits = side === 'SELL' && bid > 0 && enteredNumber(price) > bid;
  return waits ? priceIn({ ...prices, bestOffer: 0, last: 0 }) : price;
}

function gridOf({ PriceTick, DecimalLocator }: fn_OrderEntryRequest): PriceGrid {
  return { priceTick: PriceTick, decimalLocator: Number(DecimalLocator) };
}

function dayOf({ MPLowPr, MPHighPr }: Details): DayRange {
  return { low: MPLowPr, high: MPHighPr };
}
