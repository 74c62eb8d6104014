import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import { fixed, sameId } from '../../Common/numbers';
import type { DatePickerOptions } from '../../framework/types';
import type { FieldSwitches } from '../exchange/ExchangeRules';
import { countsLots } from '../exchange/lots';
import { type Entered, type Flag, type OrderDetails, orderDetails } from '../exchange/orderDetails';
import { IsSecondaryValidation, ReturnPrecisionForPrice } from '../exchange/orderForm';
import { fn_Scrip, type ScripId } from '../helpers/scrip';
import { Authorisation } from './depositorySteps';
import { OrderNews } from './news';
import type { OrderText } from './orderText';
import {
  GetOrderTypeMapped,
  isAtMarket,
  needsPrice,
  type OfferedOrderType,
  offeredOrderTypes,
} from './orderTypes';

/** What belongs to one contract: none of it may go into an order for the next, its prices least of all. */
export class ContractTerms {
  SelToken: Entered = '';
  /** In units of 1 / locator. */
  SelPriceTick: Entered = '';
  SelDecimalloc = Constants.C_V_NORMAL_DECIMALLOCATOR;
  IsSpread: Flag = false;
  FIILimit: Entered = '';
  NRILimit: Entered = '';
  SPOS: Entered = '';
  POSType: Entered = '';

  SelQty: Entered = '';
  /** The client has entered a quantity: quotes no longer fill one in. */
  isQtyEntered = false;
  SelDiscQty: Entered = '';
  SelTriggerPrice: Entered = '';
  /** Market protection, in per cent. */
  SelProdPer: Entered;
  ProtPercDisclaimer = '';
  /** Until when a good-till-date order is valid: days from today, and the day itself. */
  SelDay: Entered = '';
  SelDate: Date | undefined;
  SelCOL = false;
  SelCutOff = false;
  hasCutOff = false;
  /** Of an offer for sale. */
  CapPrice = 0;
  FloorPrice = 0;
  SetPrice = 0;
  IsCutOffAllowed = 0;
  IsSetPrice = 0;
  /** As typed, or as the market has it: `SelPrice` says whether it counts. */
  protected limitPrice: Entered = '';

  ModifyFlag = false;
  ExchangeOrderNo: Entered = '';
  GatewayOrderNo: Entered = '';
  ClientOrderNumber: Entered = '';
  OrderTime: Entered = '';
  /** Of the order that is changed, or of the position that is closed. */
  sOriginalQty: Entered = '';
  TempQty: Entered = '';
  TempPrice: Entered = '';

  /** The stop loss of a margin-plus or bracket order. */
  SelMPOrderTypeMod = '';
  SelMPPrice: Entered = 0;
  SelMPTriggerPrice: Entered = '';
  SelProfitOrderPrice: Entered = '';
  SelTrailingSL = false;
  SelSLJumpPrice: Entered = '';
  SelLTPJumpPrice: Entered = '';
  TrailingSLAllowed = false;
  /** As long as the client leaves them, the prices of a bracket order's legs follow their ranges. */
  proposed: { trigger?: Entered; profit?: Entered } = {};
  LegIndicator: Entered = '';
  BracketOrderId: Entered = '';
  BOGatewayOrderNo: Entered = '';

  /** What the broker says of a second leg for this contract. Prices in rupees, percentages as fractions. */
  MPCount: Entered = 0;
  MPDecLoc = 100;
  MPDecPrecision = 2;
  MPHighPr = 0;
  MPLowPr = 0;
  MPLTP = 0;
  MPClosePrice = 0;
  MPBasePrice = 0;
  MPPriceTick = 0;
  MPLimitTrigPerc = 0;
  MPTrigLimitPerc = 0;
  MPLimitTrigPercMin = 0;
  ProfitPricePerc = 0;
  /** Around which price the day's band lies: 0 close, 1 last, 2 base. */
  MPDPRFlag: Entered = '';
  MPDPRRangePerc = 0;
  MPExpiryValue = '';
  MPStrikePriceValue = '';
  MPTradingAllowed = 0;
  MPProdTypeIndicator = '0';
  MPArrStrikePrice: readonly string[] = [];
  UnderlyingLTP = 0;

  /** The band, and the prices that it leaves for each leg; 0 where there are none. */
  MPActualHighPr = 0;
  MPActualLowPr = 0;
  MPTriggerPriceLowRange: Entered = 0;
  MPTriggerPriceHighRange: Entered = 0;
  MPLimitPriceLowRange: Entered = 0;
  MPLimitPriceHighRange: Entered = 0;
  ProfitPriceLowRange: Entered = 0;
  ProfitPriceHighRange: Entered = 0;
  /** The broker has not said what he asks of a second leg. */
  isLegUnanswered = false;
  /** The broker and the market leave room for a second leg. */
  isLegOffered = false;
  /** Its prices fit as well. */
  MPSuccessFailure = false;
  /** The next quote of the contract, or of its underlying, completes these. */
  IsComputeMPRange = false;
  IsComputeMPOptionParams = false;

  /** The next quote fills the price. */
  IsPopulatePrice = false;
  BuyPrice = 0;
  SellPrice = 0;
  BuyQty = 0;
  SellQty = 0;
  LTPVal = '';

  /** Never set by order entry itself: a new market status then places the order. */
  SendMktReqFlag = false;
  strSelEDISReqRefNo = '';
  strDepository = '';
  EDISReqRes = new Authorisation();
}

/** What a change of exchange, instrument or symbol takes back. */
export class ContractFields extends ContractTerms {
  SelSeries = '';
  ArrSeries: readonly string[] = [];
  SelExpire = '';
  ArrExpire: readonly string[] = [];
  SelStrikePrice: Entered = '';
  ArrStrikePrice: readonly string[] = [];
  SelOptionType = '';
  ArrOptionType: readonly string[] = [];
  /** What the look-up of a contract that is chosen by hand has to tell. */
  lookUpNote = '';
}

/** The state of one order. Handlers of the form, quotes and replies change it; the form shows it. */
export class OrderFields extends ContractFields {
  /** Number of the page that opened the form; "MANUAL" where the client chooses the contract here. */
  PageSource: Entered = '';
  /** What the form was filled with. */
  OEJSONData: OrderText = {};
  /** The form is being filled. */
  bFormat = false;
  /** A row of a bulk order: refusals go back as text. With `isValidBOE` it is sent as soon as it passes. */
  isBOE = false;
  isValidBOE = false;
  squareOffAll = false;
  RecommendationId: Entered = '';

  SelOperation = '';
  /** The side of the first leg: a margin-plus order is changed by its opposite leg. */
  SelBuySell = 'BUY';
  SelExchange = '';
  ArrExchange: readonly string[] = [];
  SelInstrument = '';
  ArrInstruments: readonly string[] = [];
  SelSymbol = '';
  MarketSegmentId: number | undefined;
  MapMarketSegmentId: number | undefined;
  SelMarketLot: Entered = '';
  Scrip = new fn_Scrip();
  PriceNumerator: Entered = 1;
  PriceDenominator: Entered = 1;
  GenNumerator: Entered = 1;
  GenDenominator: Entered = 1;

  SelOrderTypeMod = '';
  ArrOrderTypes: readonly string[] = [];
  SelValidity = '';
  ArrValidity: readonly string[] = [];
  SelProduct = '';
  ArrProductTypes: readonly string[] = [];
  SelMargin = '';
  ArrMargin: readonly string[] = [];
  IsGTD = false;
  datePickerObj: Pick<DatePickerOptions, 'from' | 'to'> | undefined;

  /** What the client may change. */
  hasBuySell = true;
  hasOrderType = true;
  hasProductType = true;
  hasValidity = true;
  hasQty = true;
  hasCOL = false;
  hasCOLEnabled = false;
  hasMargin = false;
  hasMPOrderType = false;
  hasMPPrice = true;
  hasMPTriggerPrice = true;
  hasProfitOrderPrice = true;
  hasTrailingSL = true;
  hasSLJumpPrice = false;
  hasLTPJumpPrice = false;
  private takesPrice = true;
  private takesProtection = false;
  private takesDisclosed = true;
  dcEnableDisableFields = new fn_HashTable<boolean>() as FieldSwitches;

  LTP: Entered = 0;
  NetChangeInRs = '';
  PercNetChange = '';
  LTPTrend = '';
  /** The next quote brings the market protection. */
  isfirstTime = true;
  scripList: ScripId[] = [];
  /** The underlying of an option whose second leg depends on it. */
  underlying: ScripId | undefined;

  OrdEntDetailsVisible = false;
  EnbDisSubmit = true;
  bIsBanned = false;
  /** The order as it was checked: this is what the client confirms and what is sent. */
  dcOrderDetails: OrderDetails = orderDetails();
  /** `dcOrderDetails` has passed and was not sent yet. */
  isChecked = false;
  /** An answer is still to come: of the order itself, or of what it needs before. */
  isUnderWay = false;
  isOrderSend = false;
  readonly news = new OrderNews();
  /** Whether the depository must authorise the order first, and for how many shares. */
  arryEDISFlagData: [needed: boolean, quantity: number] = [false, 0];

  get isManual(): boolean {
    return this.PageSource === 'MANUAL';
  }

  isFrom(...pages: readonly number[]): boolean {
    return pages.some((page) => sameId(page, this.PageSource));
  }

  /** Opened to change a pending order. */
  get changesOrder(): boolean {
    return this.isFrom(Constants.C_V_ORDERBOOK_PAGENO, Constants.C_V_GTDORDERBOOK_PAGENO);
  }

  /** Opened to close a position or to sell a holding. */
  get closesPosition(): boolean {
    return this.isFrom(Constants.C_V_NETPOSITION_PAGENO, Constants.C_V_STOCKVIEW_PAGENO);
  }

  isOn(...segments: readonly number[]): boolean {
    return segments.some((segment) => sameId(segment, this.MarketSegmentId));
  }

  /** The contract, the side and the product are those of an order or a position. */
  get isBound(): boolean {
    return this.changesOrder || this.closesPosition;
  }

  get countsLots(): boolean {
    return countsLots(this.MarketSegmentId);
  }

  get showDetails(): string {
    return this.OrdEntDetailsVisible ? 'Less feature' : 'Advance feature';
  }

  /** Where shares are traded, good-till-date orders have a name and rules of their own. */
  get isOnCash(): boolean {
    return this.isOn(Constants.C_V_NSE_CASH, Constants.C_V_BSE_CASH);
  }

  get gtdValidity(): string {
    return this.isOnCash ? Constants.C_S_VALUE_EQUITY_GTD : Constants.C_S_VALUE_GTD;
  }

  get isSegmentAllowed(): boolean {
    const segment = this.MarketSegmentId;
    return segment !== undefined && Global.CommonMethods.IsLoginAllowed(segment);
  }

  get isMarginPlus(): boolean {
    return this.SelProduct === Constants.C_S_PRODUCTTYPE_MP_TEXT;
  }

  get isBracket(): boolean {
    return this.SelProduct === Constants.C_S_PRODUCTTYPE_BRACKET_ORDER_TXT;
  }

  get hasSecondLeg(): boolean {
    return this.isMarginPlus || this.isBracket;
  }

  /** Before the broker has said what he asks of a second leg, no check can pass. */
  get lacksLegTerms(): boolean {
    return this.hasSecondLeg && !this.isLegOffered;
  }

  get canBeSubmitted(): boolean {
    return this.EnbDisSubmit && !this.isUnderWay && !this.lacksLegTerms;
  }

  get SelOrderTypes(): string {
    return GetOrderTypeMapped(this.SelOrderTypeMod);
  }

  get SelMPOrderType(): string {
    return GetOrderTypeMapped(this.SelMPOrderTypeMod);
  }

  /** Every order type of the segment, for either leg. */
  get OrderTypesData(): OfferedOrderType[] {
    return offeredOrderTypes(this.ArrOrderTypes);
  }

  /** A bracket has its stop loss in its second leg. */
  get tempproductype(): OfferedOrderType[] {
    return this.OrderTypesData.filter(({ Desc }) => !(this.isBracket && Desc === 'SL'));
  }

  /** Decimals of the order's prices. */
  get Precision(): number {
    return ReturnPrecisionForPrice(this.MarketSegmentId, String(this.SelDecimalloc).length - 1);
  }

  /** The bid takes the price that comes out in the end. */
  get isAtCutOff(): boolean {
    return this.SelCutOff && this.hasCutOff;
  }

  /**
   * An order at market has no price, whatever was typed before and whatever the market does: a price would
   * make a limit order of it.
   */
  get firstLegPrice(): Entered {
    if (isAtMarket(this.SelOrderTypeMod)) return fixed(0, this.Precision);
    return this.isAtCutOff ? '' : this.limitPrice;
  }

  /** The price of a margin-plus order is that of its second leg. */
  get SelPrice(): Entered {
    return this.isMarginPlus ? fixed(0, this.Precision) : this.firstLegPrice;
  }

  set SelPrice(price: Entered) {
    this.limitPrice = price;
  }

  get isLimitOrder(): boolean {
    return !this.isMarginPlus && !isAtMarket(this.SelOrderTypeMod) && !this.isAtCutOff;
  }

  get hasPrice(): boolean {
    return this.takesPrice && this.isLimitOrder;
  }

  set hasPrice(takesPrice: boolean) {
    this.takesPrice = takesPrice;
  }

  get hasTriggerPrice(): boolean {
    return this.SelOrderTypes === 'SL' && !this.hasSecondLeg;
  }

  get hasDiscQty(): boolean {
    const isHeld = this.hasSecondLeg || this.SelValidity === Constants.C_S_VALUE_IOC;
    const isStopLoss = this.hasTriggerPrice && IsSecondaryValidation(this.MarketSegmentId, '2');
    return this.takesDisclosed && !isHeld && !isStopLoss;
  }

  set hasDiscQty(takesDisclosed: boolean) {
    this.takesDisclosed = takesDisclosed;
  }

  get hasDay(): boolean {
    return this.SelValidity === this.gtdValidity;
  }

  /** How far from the market an order without a price of its own may trade. */
  get hasProdPer(): boolean {
    return this.takesProtection && !this.isMarginPlus && !needsPrice(this.SelOrderTypeMod);
  }

  set hasProdPer(takesProtection: boolean) {
    this.takesProtection = takesProtection;
  }
}
