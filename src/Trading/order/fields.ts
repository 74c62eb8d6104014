import type { Ending } from '../../Common/attempt';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { enteredNumber, fixed, numberOr, sameId } from '../../Common/numbers';
import type { MappedSegmentId, SegmentId } from '../../Common/segments';
import { messageText } from '../../Common/text';
import type { DatePickerOptions } from '../../framework/types';
import { countsLots } from '../exchange/lotSizes';
import { sessionOf } from '../exchange/marketSession';
import type { ClosedPosition } from '../positions/closing';
import type { ExchangeRules, FieldSwitch, Fields, ProtectionField } from '../rules/types';
import { fn_Scrip, type ScripId } from '../scrips/scrip';
import { ContractFields } from './contractTerms';
import type { Faults } from './faults';
import { type Entered, type OrderDetails, orderDetails } from './orderDetails';
import {
  DisplayMarginDD,
  IsSecondaryValidation,
  OrderTypeEnableDisable,
  ReturnPrecisionForPrice,
} from './orderForm';
import {
  GetOrderTypeMapped,
  GetOrderTypeModified,
  isAtMarket,
  needsPrice,
  type OfferedOrderType,
  offeredOrderTypes,
} from './orderTypes';
import type { OrderText } from './readOrderText';
import type { OrderAttempt } from './sendOrder';

export interface SentOrder {
  /** None while it is on its way. */
  end?: Ending['end'];
  /** The client has read so over a form that began anew. */
  isTold?: true;
}

/** Buy-in auctions take sell orders and sell-out auctions buy orders; in their trading both sides meet. */
export function oneSideOf(instrument: string): 'BUY' | 'SELL' | undefined {
  const { C_S_INSTRUMENT_AUCBI_TEXT: buyIn, C_S_INSTRUMENT_AUCSO_TEXT: sellOut } = Constants;
  if (instrument === buyIn) return 'SELL';
  return instrument === sellOut ? 'BUY' : undefined;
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
  MarketSegmentId: SegmentId | undefined;
  MapMarketSegmentId: MappedSegmentId | undefined;
  SelMarketLot: Entered = '';
  Scrip = new fn_Scrip();
  PriceNumerator: Entered = 1;
  PriceDenominator: Entered = 1;
  GenNumerator: Entered = 1;
  GenDenominator: Entered = 1;
  lacksFactors = false;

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

  LTP: Entered = 0;
  NetChangeInRs = '';
  PercNetChange = '';
  LTPTrend = '';
  scripList: ScripId[] = [];
  /** The underlying of an option whose second leg depends on it. */
  underlying: ScripId | undefined;

  OrdEntDetailsVisible = false;
  EnbDisSubmit = true;
  bIsBanned = false;
  /** Whether it is banned is still to come. */
  banAsked: Promise<void> | undefined;
  /** The same of its lot, which the exchange may have changed since the list was read that has opened the form. */
  lotAsked: Promise<void> | undefined;
  faults: Faults = {};
  /** The order as it was checked: this is what the client confirms and what is sent. */
  dcOrderDetails: OrderDetails = orderDetails();
  /** `dcOrderDetails` has passed and was not sent yet. */
  isChecked = false;
  /** An answer is still to come: of the order itself, or of what it needs before. */
  isUnderWay = false;
  /** That of his depository, on whose page he may be. */
  isAtDepository = false;
  isOrderSend = false;
  /** What became of the order that this form has sent. */
  sent: SentOrder | undefined;
  /** The same of the form that was here before it. */
  sentBefore: SentOrder | undefined;
  /** The checked order as it will leave. */
  attempt: OrderAttempt | undefined;
  ending: Promise<Ending | undefined> | undefined;
  /** When the client has confirmed it; where nobody has noted that before, when it is sent. */
  confirmedAt: number | undefined;
  /** What the client should know of the form before he sends it, as after the renewal of a session. */
  renewalNote = '';
  /** What of his own last change stands on the form, though nobody has confirmed it. */
  unsure = '';
  /** The note comes or goes while he fills the form: above the fields it would move them. */
  isNoteLate = false;
  /** What is left of it is read again when the order is sent. */
  closes: ClosedPosition | undefined;
  /** Why the client is asked once more. */
  marketTurn = '';
  /** He wants the order also while the market is closed. */
  isForNextSession = false;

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

  isOn(...segments: readonly SegmentId[]): boolean {
    return segments.some((segment) => sameId(segment, this.MarketSegmentId));
  }

  /** The contract, the side and the product are those of an order or a position. */
  get isBound(): boolean {
    return this.changesOrder || this.closesPosition;
  }

  /** One that another screen opens. By hand the client chooses all of it himself. */
  get isAuction(): boolean {
    return !this.isManual && this.SelInstrument.startsWith('AUC');
  }

  /** Of a margin-plus order that has traded only its stop loss is left. */
  get changesStopLoss(): boolean {
    return this.isMarginPlus && this.ModifyFlag;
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

  /** An order with a second leg is none that waits for the next session. */
  get waitsForOpening(): boolean {
    const session = sessionOf(Global.ExchManager?.GetMktStatus(this.MarketSegmentId));
    return !this.ModifyFlag && session !== 'OPEN';
  }

  /** Before the broker has said what he asks of a second leg, no new order can pass. One that stands has passed. */
  get lacksLegTerms(): boolean {
    return this.hasSecondLeg && !this.isLegOffered && !this.ModifyFlag;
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

  /** The offer for sale takes bids without a price of their own, though not from institutions. */
  get hasCutOff(): boolean {
    return this.IsCutOffAllowed === 1 && Global.User.QuarnCategory !== 5 && this.SelSeries !== 'IS';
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

  /** None after the end of the session, which may take a form from under the client. */
  private get rules(): ExchangeRules | undefined {
    return Global.ExchManager?.GetCurrentExchange(this.SelExchange);
  }

  /** What the exchange has with these choices. */
  get dcEnableDisableFields(): { readonly items: Fields } {
    const { SelInstrument, SelOrderTypes, SelValidity } = this;
    return { items: this.rules?.FieldsOf(SelInstrument, SelOrderTypes, SelValidity) ?? {} };
  }

  private has(field: FieldSwitch): boolean {
    return this.dcEnableDisableFields.items[field] === true;
  }

  /** The exchange's code for the order that is changed, as it stands. */
  private get standingType(): string {
    return GetOrderTypeMapped(GetOrderTypeModified(this.OEJSONData.OrderType ?? ''));
  }

  /** Legs of a bracket order that are done can no longer be changed; until the first one is, all are open. */
  private isLegOpen(leg: number): boolean {
    if (!this.isBracket || !this.ModifyFlag) return true;
    const open = numberOr(this.OEJSONData.BracketOrderModifyBit, 0);
    return (open & (leg | Constants.C_V_BRACKET_ORDER_MODIFY_LEG1_MASKBIT)) !== 0;
  }

  private get isStopLossOpen(): boolean {
    return this.isLegOpen(Constants.C_V_BRACKET_ORDER_MODIFY_LEG2_MASKBIT);
  }

  get hasBuySell(): boolean {
    const isOneSided = this.isAuction && oneSideOf(this.SelInstrument) !== undefined;
    return !this.isBound && !isOneSided && this.has('hasBuySell');
  }

  get hasProductType(): boolean {
    return !this.isBound && this.has('hasProductType');
  }

  get hasOrderType(): boolean {
    if (this.isMarginPlus || this.isAuction) return false;
    if (!this.changesOrder) return this.has('hasOrderType');
    const isKept = this.isBracket || this.SelInstrument === Constants.C_S_INSTRUMENT_NCDEXCOMDTY_TEXT;
    return !isKept && OrderTypeEnableDisable(this.standingType, this.MarketSegmentId);
  }

  get hasValidity(): boolean {
    const isKept = this.isBracket || this.isAuction || this.changesStopLoss;
    return !isKept && this.has('hasValidity');
  }

  get hasQty(): boolean {
    return !this.changesStopLoss && this.isLegOpen(Constants.C_V_BRACKET_ORDER_MODIFY_LEG1_MASKBIT);
  }

  /** What the order has opened is held, and only the legs that close it are left. */
  get isFirstLegDone(): boolean {
    return this.ModifyFlag && this.hasSecondLeg && !this.hasQty;
  }

  /** It was right when it was placed, and where it has fired nothing is left to decide. */
  get keepsStopTrigger(): boolean {
    const before = this.asItStood?.SelMPTriggerPrice;
    return this.isFirstLegDone && enteredNumber(this.SelMPTriggerPrice) === enteredNumber(before);
  }

  get hasMargin(): boolean {
    return DisplayMarginDD(this.SelExchange);
  }

  get hasCOL(): boolean {
    return !this.isBracket && this.has('hasCOL');
  }

  get hasCOLEnabled(): boolean {
    return !this.isFrom(Constants.C_V_ORDERBOOK_PAGENO) && this.has('hasCOLEnabled');
  }

  get hasMPOrderType(): boolean {
    return this.isMarginPlus && !(this.ModifyFlag && this.standingType !== 'SL');
  }

  get hasMPPrice(): boolean {
    return this.isStopLossOpen && !isAtMarket(this.SelMPOrderTypeMod);
  }

  get hasMPTriggerPrice(): boolean {
    return this.isStopLossOpen && this.SelMPOrderType === 'SL';
  }

  get hasProfitOrderPrice(): boolean {
    return this.isLegOpen(Constants.C_V_BRACKET_ORDER_MODIFY_LEG3_MASKBIT);
  }

  get hasTrailingSL(): boolean {
    return this.isStopLossOpen;
  }

  get hasSLJumpPrice(): boolean {
    return this.SelTrailingSL;
  }

  get hasLTPJumpPrice(): boolean {
    return this.SelTrailingSL && Global.User.IsJumpBothLTPAndTrigPrice;
  }

  get isLimitOrder(): boolean {
    return !this.isMarginPlus && !isAtMarket(this.SelOrderTypeMod) && !this.isAtCutOff;
  }

  get hasPrice(): boolean {
    return this.isLimitOrder && this.isLegOpen(Constants.C_V_BRACKET_ORDER_MODIFY_LEG1_MASKBIT);
  }

  get hasTriggerPrice(): boolean {
    return this.SelOrderTypes === 'SL' && !this.hasSecondLeg;
  }

  get hasDiscQty(): boolean {
    const isStopLoss = this.hasTriggerPrice && IsSecondaryValidation(this.MarketSegmentId, '2');
    return !this.hasSecondLeg && !this.isAuction && !isStopLoss && this.has('hasDiscQty');
  }

  get hasDay(): boolean {
    return this.SelValidity === this.gtdValidity;
  }

  /** How far from the market an order without a price of its own may trade, as long as it has not. */
  get hasProdPer(): boolean {
    if (!this.hasQty || this.isMarginPlus || needsPrice(this.SelOrderTypeMod)) return false;
    return this.protection?.shown ?? this.has('hasProdPer');
  }

  private get protection(): ProtectionField | undefined {
    const order = { price: this.SelPrice, legPrice: this.SelMPPrice, product: this.SelProduct };
    return this.rules?.ProtectionOf(this.MapMarketSegmentId, this.MarketSegmentId, order);
  }

  /** In per cent: what the client has entered, else what is proposed to him. */
  get SelProdPer(): Entered {
    return this.enteredProtection ?? (this.hasProdPer ? this.protection?.proposed : undefined);
  }

  set SelProdPer(protection: Entered) {
    this.enteredProtection = protection;
  }

  /** Where the client has emptied the field, he finds the proposal again when he goes on elsewhere. */
  fillProtection(): void {
    if (this.enteredProtection === '') this.enteredProtection = undefined;
  }

  get ProtPercDisclaimer(): string {
    const limit = this.hasProdPer ? this.protection?.limit : 0;
    return enteredNumber(limit) === 0 ? '' : `${messageText(Global.dMsgMaster, 'TSVK351')}${limit} %`;
  }
}
