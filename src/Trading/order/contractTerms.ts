import { Constants } from '../../Common/constants';
import type { Paise } from '../../Common/numbers';
import type { Id } from '../scrips/scrip';
import type { Entered, Flag } from './orderDetails';

/** What the client enters besides quantity and price. All of it is there again when his session has been renewed. */
export class EnteredTerms {
  SelDiscQty: Entered = '';
  SelTriggerPrice: Entered = '';
  /** As typed, in per cent: `SelProdPer` says what counts. */
  enteredProtection: Entered;
  /** Until when a good-till-date order is valid: days from today, and the day itself. */
  SelDay: Entered = '';
  SelDate: Date | undefined;
  SelCOL = false;
  SelCutOff = false;
  /** Of the stop loss and the target of a margin-plus or bracket order. */
  SelMPPrice: Entered = 0;
  SelMPTriggerPrice: Entered = '';
  SelProfitOrderPrice: Entered = '';
  SelSLJumpPrice: Entered = '';
  SelLTPJumpPrice: Entered = '';
  /** As long as the client leaves them, the prices of a bracket order's legs follow their ranges. */
  proposed: { trigger?: Entered; profit?: Entered } = {};
}

/** What of an order that stands the client can change. */
export interface ChangeableTerms extends Readonly<EnteredTerms> {
  readonly SelQty: Entered;
  readonly limitPrice: Entered;
  readonly SelOrderTypeMod: string;
  readonly SelValidity: string;
  readonly SelMargin: string;
  readonly SelMPOrderTypeMod: string;
  readonly SelTrailingSL: boolean;
}

/** What belongs to one contract: none of it may go into an order for the next, its prices least of all. */
export class ContractTerms extends EnteredTerms {
  SelToken: Entered = '';
  /** In units of 1 / locator. */
  SelPriceTick: Paise<Id> | undefined = '';
  SelDecimalloc = Constants.C_V_NORMAL_DECIMALLOCATOR;
  IsSpread: Flag = false;
  FIILimit: Entered = '';
  NRILimit: Entered = '';
  SPOS: Entered = '';
  POSType: Entered = '';

  SelQty: Entered = '';
  /** The client has entered a quantity: quotes no longer fill one in. */
  isQtyEntered = false;
  /** Of an offer for sale. */
  CapPrice = 0;
  FloorPrice = 0;
  SetPrice = 0;
  IsCutOffAllowed = 0;
  IsSetPrice = 0;
  /** As typed, or as the market has it: `SelPrice` says whether it counts. */
  limitPrice: Entered = '';

  ModifyFlag = false;
  /** The order that is changed, as the form was opened with it. */
  asItStood: ChangeableTerms | undefined;
  ExchangeOrderNo: Entered = '';
  GatewayOrderNo: Entered = '';
  ClientOrderNumber: Entered = '';
  OrderTime: Entered = '';
  /** While the form was open. */
  tradedSince = 0;
  /** Of the order that is changed, or of the position that is closed. */
  sOriginalQty: Entered = '';
  TempQty: Entered = '';
  TempPrice: Entered = '';

  /** For what the first leg of a bracket order has traded at market, by which its other legs are measured. */
  paid = 0;
  /** The trade book has not said it yet. */
  awaitsPaid = false;

  /** The stop loss of a margin-plus or bracket order. */
  SelMPOrderTypeMod = '';
  SelTrailingSL = false;
  TrailingSLAllowed = false;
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
  /** Between what the trigger may lie while no stop price narrows that. */
  anyTrigger: readonly [low: Entered, high: Entered] = [0, 0];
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

  /** The price is the client's own, not what the market had when he looked. */
  isPriceEntered = false;
  /** He has not left its field yet. */
  isPriceTyped = false;
  /** The next quote fills the price. */
  IsPopulatePrice = false;
  BuyPrice = 0;
  SellPrice = 0;
  /** When these came, on the clock of `Date`: others stand still while a phone sleeps. */
  quotedAt = Number.NEGATIVE_INFINITY;
  BuyQty = 0;
  SellQty = 0;
  LTPVal = '';

  /** Never set by order entry itself: a new market status then places the order. */
  SendMktReqFlag = false;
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
