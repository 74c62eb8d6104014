import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { enteredNumber, fixed, leadingInteger, numberOr, readNumber, sameId } from '../../Common/numbers';
import { closedBy } from '../positions/closing';
import { GetSeries } from '../scrips/scripFields';
import { contractOf } from './contract';
import { type ChangeableTerms, EnteredTerms } from './contractTerms';
import { OrderFields, oneSideOf } from './fields';
import type { fn_OrderEntryViewModel as Order } from './model';
import type { Entered } from './orderDetails';
import { AWAITED } from './orderEntryText';
import { isInstitution } from './orderForm';
import { atMarket, GetOrderTypeModified, isAtMarket } from './orderTypes';
import { takeOwnChanges } from './ownChanges';
import { awaitPaid } from './paid';
import { type OrderText, readOrderText } from './readOrderText';
import { exchanges } from './session';

/** Every screen opens order entry with a text; what kind of order the form becomes depends on the screen. */

const NOTHING = 'NA';

/** `bSendTLReq` is given where nobody looks at the form. */
export function PopulateOE(this: Order, text?: unknown, bSendTLReq?: boolean): void {
  startAnew(this);
  const order = readOrderText(typeof text === 'string' ? text : '');
  this.bFormat = true;
  this.OEJSONData = order;
  this.PageSource = order.PageSource ?? 'MANUAL';
  this.SelOperation = order.BuySell || Constants.C_S_ORDER_BUY_TEXT;
  this.SelBuySell = this.SelOperation;
  if (this.isManual) {
    this.Reset();
  } else {
    takeContract(this, order);
    if (this.isSegmentAllowed) {
      takeTerms(this, order);
      if (this.changesOrder) {
        takePendingOrder(this, order);
        takeOwnChanges(this);
        this.asItStood = termsOf(this);
      }
      if (this.closesPosition) takePosition(this, order);
      if (this.isFrom(Constants.C_V_RECOMMENDATION_PAGE)) takeRecommendation(this, order);
      if (this.SelInstrument.startsWith('AUC')) this.SetAuctionFields();
      if (bSendTLReq === undefined) this.FollowContract();
    }
  }
  this.bFormat = false;
}

/** A bulk order shows its rows one after another on the same form. */
function startAnew(order: Order): void {
  order.releasePrices();
  order.releaseUnderlying();
  const { isBOE, isValidBOE } = order;
  Object.assign(order, new OrderFields(), { isBOE, isValidBOE });
}

/** A form to be filled by hand. */
export function Reset(this: Order): void {
  this.PageSource = 'MANUAL';
  this.ArrExchange = exchanges().PopulateExchanges();
  this.SelExchange = this.ArrExchange[0] ?? '';
  this.OnExchangeChange();
}

function takeContract(order: Order, text: OrderText): void {
  order.SelExchange = text.ExchName ?? '';
  order.OnExchangeChange();
  order.SelInstrument = text.InstName ?? '';
  order.OnInstrumentChange();
  const chosen = (value = '') => (value === NOTHING ? '' : value);
  order.SelSymbol = text.Symbol ?? '';
  // the members of an index have it as the exchange writes it
  order.SelSeries = chosen(GetSeries(text.Series));
  order.SelExpire = chosen(text.ExpDate);
  order.SelStrikePrice = chosen(text.StrikePrice);
  order.SelOptionType = chosen(text.OptionType);
  order.SelToken = text.TokenNo;
  order.SelMarketLot = text.MarketLot;
  order.SelPriceTick = text.PriceTick;
  order.SelDecimalloc = numberOr(text.DecimalLocator, 0) || Constants.C_V_NORMAL_DECIMALLOCATOR;
  order.SPOS = text.SPOSType;
  order.POSType = text.POSType;
  order.LTP = text.LTP;
  order.Scrip = contractOf(order);
}

function takeTerms(order: Order, text: OrderText): void {
  const last = numberOr(text.LTP, 0);
  const price = numberOr(text.price, order.isBOE ? last : 0) || (order.isBound ? 0 : last);
  order.SelPrice = price > 0 ? fixed(price, order.Precision) : '';
  if (text.OrderType) order.SelOrderTypeMod = shownType(order, text.OrderType, price);
  order.OnOrderTypesChange();
  if (order.hasTriggerPrice) order.SelTriggerPrice = fixed(numberOr(text.TriggerPrice, 0), order.Precision);
  if (text.Validity) order.SelValidity = text.Validity;
  order.OnValidityChange();
  takeProduct(order, text);
  order.SelDay = leadingInteger(text.GTD) ?? '';
  order.IsGTD = order.isOnCash && order.SelValidity === order.gtdValidity;
  const proposes = Global.dConfigMaster['CLRA_QTY_AUTOFILL'] === 'true';
  if (proposes || order.isBound) order.SelQty = wholeText(text.quantity);
  if (order.isBound) order.sOriginalQty = text.quantity;
  order.IsPopulatePrice = true;
}

/** Books may write an order at market like one with a limit: it then has no price. */
function shownType(order: Order, code: string, price: number): string {
  const type = GetOrderTypeModified(code);
  const isBid = order.isOn(Constants.C_V_OFS_IPO_BONDS);
  return price === 0 && order.changesOrder && !isBid ? atMarket(type) : type;
}

const wholeText = (quantity: Entered): string => String(leadingInteger(quantity) ?? quantity ?? '');

/** New orders start with the product that the client prefers on the segment. */
function takeProduct(order: Order, text: OrderText): void {
  const preferred = Global.User.OrderPrefDic?.getItem(String(order.MarketSegmentId))?.['sProductType'];
  const isQuote = order.isFrom(Constants.C_V_MARKETWATCH_PAGENO, Constants.C_V_BESTFIVE_PAGENO);
  if (text.ProductType) order.SelProduct = text.ProductType;
  if (isQuote && order.ArrProductTypes.includes(preferred)) order.SelProduct = preferred;
  order.OnProductTypeChange();
}

function takePosition(order: Order, { positionType, position }: OrderText): void {
  if (positionType !== undefined && position)
    order.closes = closedBy(order.SelOperation, positionType, position);
}

function termsOf(order: Order): ChangeableTerms {
  const { SelQty, limitPrice, SelOrderTypeMod, SelValidity, SelMargin, SelMPOrderTypeMod, SelTrailingSL } =
    order;
  const entered = Object.keys(new EnteredTerms()).map((name) => [name, order[name as keyof EnteredTerms]]);
  return {
    ...(Object.fromEntries(entered) as EnteredTerms),
    SelQty,
    limitPrice,
    SelOrderTypeMod,
    SelValidity,
    SelMargin,
    SelMPOrderTypeMod,
    SelTrailingSL,
  };
}

/** An order that is shown whole hides nothing, also when its quantity changes. */
function disclosedPart({ DiscQty, quantity }: OrderText): number {
  const disclosed = leadingInteger(DiscQty) ?? 0;
  return disclosed < (leadingInteger(quantity) ?? 0) ? disclosed : 0;
}

function takePendingOrder(order: Order, text: OrderText): void {
  order.ModifyFlag = true;
  order.ExchangeOrderNo = text.ExchangeOrderNo;
  order.GatewayOrderNo = text.GatewayOrderNo;
  order.ClientOrderNumber = text.ClientOrderNumber;
  order.OrderTime = text.OrderTime;
  order.SelDiscQty = disclosedPart(text);
  if (order.hasDay) order.FillGTDDays();
  takeProtection(order, text);
  if (order.isFrom(Constants.C_V_GTDORDERBOOK_PAGENO)) return;
  order.SelCOL = text.COL === 'ON';
  if (order.isOn(Constants.C_V_OFS_IPO_BONDS)) takeBid(order, text);
  if (order.isMarginPlus) takeCoverLeg(order, text);
  if (order.isBracket) takeBracketLegs(order, text);
  if (order.SelInstrument === Constants.C_S_INSTRUMENT_NCDEXCOMDTY_TEXT) order.SelTriggerPrice = undefined;
}

/** 0 is the client's choice too, where the order is at market: others have none. */
function takeProtection(order: Order, text: OrderText): void {
  const protection = readNumber(text.ProtPerc);
  if (protection !== undefined && (protection > 0 || isAtMarket(order.SelOrderTypeMod)))
    order.SelProdPer = protection / 100;
}

/** Books may write the code of a margin. */
const MARGINS: Readonly<Record<string, string | undefined>> = {
  0: Constants.C_S_FULL_MARGIN,
  1: Constants.C_S_FIXED_MARGIN,
};

function takeBid(order: Order, text: OrderText): void {
  if (isInstitution()) order.SelMargin = MARGINS[text.OFSMargin ?? ''] ?? text.OFSMargin ?? '';
  order.TempPrice = order.SelPrice;
  order.TempQty = text.quantity;
  order.SelCutOff = enteredNumber(order.SelPrice) === 0;
}

/** What stands in the book is the stop loss of a first leg that is done. */
function takeCoverLeg(order: Order, text: OrderText): void {
  order.SelMPOrderTypeMod = shownType(order, text.OrderType ?? '', numberOr(text.price, 0));
  if (order.SelMPOrderType === 'SL') order.SelMPTriggerPrice = text.TriggerPrice;
  order.LegIndicator = text.LegIndicator;
  // the book tells the side of the stop loss; its prices lie around those of the first leg
  order.SelOperation = order.SelBuySell = text.BuySell === 'BUY' ? 'SELL' : 'BUY';
  order.fn_CheckForMarginPlus();
}

const STOP_LOSS_WITH_LIMIT = 3;

function takeBracketLegs(order: Order, text: OrderText): void {
  const price = (value: Entered) => fixed(numberOr(value, 0), order.Precision);
  // one at market has a price in the book all the same
  if (sameId(STOP_LOSS_WITH_LIMIT, text.SLOrderType)) order.SelMPPrice = price(text.SLOrderPrice);
  order.SelMPTriggerPrice = price(text.SLTriggerPrice);
  order.SelProfitOrderPrice = price(text.ProfitOrderPrice);
  order.SelTrailingSL = numberOr(text.SLJumpPrice, 0) > 0;
  order.OnSelTrailingSLChange();
  if (order.SelTrailingSL) order.SelSLJumpPrice = price(text.SLJumpPrice);
  if (order.hasLTPJumpPrice) order.SelLTPJumpPrice = price(text.LTPJumpPrice);
  order.paid = numberOr(text.paid, 0);
  if (text.paid === AWAITED) void awaitPaid(order);
  order.BracketOrderId = text.BracketOrderId;
  order.BOGatewayOrderNo = text.BOGatewayOrderNo;
}

const LEGS_NOT_OFFERED =
  'This contract takes no stop loss or target with its order. Those of the recommendation are not part of it.';

/** A recommendation that names a target is a bracket order, one with a stop loss alone margin plus. */
function takeRecommendation(order: Order, { recommended }: OrderText): void {
  order.IsPopulatePrice = false;
  if (!recommended) return;
  order.RecommendationId = recommended.id;
  const { squareOff, stopLoss } = recommended;
  if (squareOff <= 0 && stopLoss <= 0) return;
  const { C_S_PRODUCTTYPE_BRACKET_ORDER_TXT: bracket, C_S_PRODUCTTYPE_MP_TEXT: marginPlus } = Constants;
  const product = squareOff > 0 ? bracket : marginPlus;
  if (!order.ArrProductTypes.includes(product)) {
    order.renewalNote = LEGS_NOT_OFFERED;
    return;
  }
  order.SelProduct = product;
  order.OnProductTypeChange();
}

/** Before its ranges arrive: what the client has entered by then stays. */
export function takeRecommendedPrices(this: Order): void {
  const { recommended } = this.OEJSONData;
  if (!recommended || !this.hasSecondLeg || !this.isFrom(Constants.C_V_RECOMMENDATION_PAGE)) return;
  const { squareOff, stopLoss } = recommended;
  const price = (value: number) => fixed(value, this.Precision);
  if (this.isBracket && squareOff > 0) this.SelProfitOrderPrice = price(squareOff);
  if (stopLoss > 0) this.SelMPPrice = price(stopLoss);
  if (stopLoss > 0 && this.isMarginPlus) this.SelMPTriggerPrice = price(stopLoss);
}

/** They stand until the end of their session. */
export function SetAuctionFields(this: Order): void {
  this.SelDiscQty = 0;
  this.SelValidity = Constants.C_S_VALUE_EOS;
  const side = oneSideOf(this.SelInstrument);
  if (side) this.SelOperation = this.SelBuySell = side;
}
