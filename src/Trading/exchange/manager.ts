import { guarded, logFailure } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import type { MappedSegmentId, SegmentId } from '../../Common/segments';
import type { TagTable } from '../../communicator/fields';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { offeredProducts } from '../known/productNames';
import { fillOrderRequest } from '../order/fillOrderRequest';
import type { Entered, OrderDetails } from '../order/orderDetails';
import * as orderForm from '../order/orderForm';
import { createRules } from '../rules';
import type {
  AuctionSession,
  ExchangeRules,
  FieldSwitches,
  ProtectionDetails,
  ScripSelection,
} from '../rules/types';
import { fn_CheckForNonMinusOne } from '../scrips/percentages';
import type { Id } from '../scrips/scrip';
import { GetLifeTimeHighCaption, GetLifeTimeLowCaption } from '../scrips/securityInfo';
import { GetExchangeName, GetExchangeNameDesc } from '../scrips/segments';
import * as information from '../scrips/summary';
import { type fn_Exchange, indexChoices, marketChoices, namedSegments } from './exchangeChoices';
import { lookUpInstruments, orderInstruments } from './instruments';
import { type fn_MktStatus, MarketStatusTable } from './isMarketOpen';
import * as lots from './lotSizes';
import * as scripLookup from './scripLookup';
import {
  exchangesOf,
  readSegmentList,
  type SegmentSet,
  TRADED_SEGMENTS,
  validitiesOf,
} from './tradedSegments';

declare module '../../Common/Global' {
  interface GlobalState {
    /** One for each login; none for guests. */
    ExchManager?: fn_ExchManager | null;
  }
}

const SOURCE = 'tr_ExchManager';

/** Lists by segment or exchange, their entries joined by "$". */
type Lists = fn_HashTable<string>;

/**
 * What the client may trade and look up, and each exchange's rules. Screens name the exchange by its text
 * ("NSE", "MCX") and get its answer; where there are no rules the answer is nothing.
 */
export class fn_ExchManager {
  /** Market segment id to "ON" or "OFF": where orders may be placed, and what may be seen. */
  readonly LoginAllowed: fn_HashTable<string>;
  readonly ExchangeAllowed: fn_HashTable<string>;
  readonly MarginPlusAllowed: fn_HashTable<string>;

  /** The exchanges of both, in the order of the screens. */
  readonly OrderExchanges: readonly string[];
  readonly ArrExch: readonly string[];

  readonly InstrumentTypes: Lists;
  readonly InstrumentMaster: Lists;
  readonly OrderTypeMaster: Lists = new fn_HashTable();
  readonly ValidityMaster: Lists = new fn_HashTable();
  readonly ProductTypeMaster: Lists;
  readonly ExchInLOT = lots.LOT_SEGMENTS;
  ArrMarginDD: string[] = [];

  private readonly rules = new Map<string, ExchangeRules>();
  private readonly statuses = new MarketStatusTable(
    (exchange) => this.GetCurrentExchange(exchange),
    () => this.ExchangeAllowed,
  );

  /** Reads the session record: the login must have filled it. */
  constructor() {
    const { LoginAllowedVal, ExchangeAllowedVal, MarginPlusAllowedVal, OEProductString } = Global.User;
    const tradable = readSegmentList(LoginAllowedVal);
    // a client who may trade nothing has no use for rules
    const visible = readSegmentList(tradable.size > 0 ? ExchangeAllowedVal : '');
    this.LoginAllowed = switches(tradable);
    this.ExchangeAllowed = switches(readSegmentList(ExchangeAllowedVal));
    this.MarginPlusAllowed = switches(readSegmentList(MarginPlusAllowedVal));
    this.OrderExchanges = exchangesOf(tradable);
    this.ArrExch = exchangesOf(visible);
    this.InstrumentTypes = lookUpInstruments(visible);
    this.InstrumentMaster = orderInstruments(tradable);
    this.ProductTypeMaster = readProducts(OEProductString);
    for (const segment of TRADED_SEGMENTS) {
      this.OrderTypeMaster.Add(segment.id, segment.orderTypes.join('$'));
      this.ValidityMaster.Add(segment.id, validitiesOf(segment).join('$'));
    }
    for (const exchange of this.ArrExch) this.addRules(exchange);
  }

  private addRules(exchange: string): void {
    guarded('CreateExchangeObjects()', SOURCE, undefined, () => {
      const rules = createRules(exchange, this.InstrumentTypes.getItem(exchange) ?? '');
      if (rules) this.rules.set(exchange, rules);
    });
  }

  /** "MCXSX" is the former name of "MSE", and older lists still use it. */
  GetCurrentExchange(exchange: string): ExchangeRules | undefined {
    const { C_S_MSX_EXCHANGE_TEXT, C_S_MSX_EXCHANGE_TEXT_OLD } = Global.Constants;
    return this.rules.get(exchange === C_S_MSX_EXCHANGE_TEXT_OLD ? C_S_MSX_EXCHANGE_TEXT : exchange);
  }

  /** Runs a question to the exchange's rules; without rules there is a log line and no answer. */
  private ask<T>(operation: string, exchange: string, question: (rules: ExchangeRules) => T): T | undefined {
    const rules = this.GetCurrentExchange(exchange);
    if (rules) return question(rules);
    logFailure(`${operation}()`, SOURCE, `No rules for exchange "${exchange}"`);
    return undefined;
  }

  /** The exchanges that order entry offers. */
  PopulateExchanges(_page?: number): readonly string[] {
    return this.OrderExchanges;
  }

  GetMarketSegmentId(exchange: string, instrument: string): SegmentId | undefined {
    return this.ask('GetMarketSegmentId', exchange, (rules) => rules.dcMarketSegementId.getItem(instrument));
  }

  GetMapMarketSegmentId(exchange: string, segmentId: Id<SegmentId>): MappedSegmentId | undefined {
    return this.ask('GetMapMarketSegmentId', exchange, (rules) =>
      rules.dcMapMarketSegementId.getItem(segmentId),
    );
  }

  GetDecimalLocator(exchange: string, segmentId: Id<SegmentId>): number | undefined {
    return this.ask('GetDecimalLocator', exchange, (rules) => rules.dcDecimalLoc.getItem(segmentId));
  }

  /** The instruments that order entry offers. */
  PopulateInstrument(exchange: string, _page?: number): string[] | undefined {
    const tradable = this.InstrumentMaster.getItem(exchange)?.split('$') ?? [];
    return this.ask('PopulateInstrument', exchange, ({ ArrInst }) =>
      ArrInst.filter((instrument) => tradable.includes(instrument)),
    );
  }

  PopulateValidity(exchange: string, segmentId: Id<SegmentId>): string[] | undefined {
    return this.populate('PopulateValidity', 'ArrValidity', exchange, this.ValidityMaster.getItem(segmentId));
  }

  PopulateProductTypes(exchange: string, segmentId: Id<SegmentId>, isBulk = false): string[] | undefined {
    const list = this.ProductTypeMaster.getItem(segmentId);
    const offered = list && offeredProducts(list.split('$'), segmentId).join('$');
    const products = this.populate('PopulateProductTypes', 'ArrProductType', exchange, offered);
    if (!isBulk) return products;
    const { C_S_PRODUCTTYPE_BRACKET_ORDER_TXT: bracket } = Global.Constants;
    return products?.filter((product) => product !== bracket);
  }

  PopulateOrderTypes(exchange: string, segmentId: Id<SegmentId>): string[] | undefined {
    const list = this.OrderTypeMaster.getItem(segmentId);
    return this.populate('PopulateOrderTypes', 'ArrOrderType', exchange, list);
  }

  /** The rules keep the list: what its reader adds to it stays until the next segment is asked for. */
  private populate(
    operation: 'PopulateValidity' | 'PopulateProductTypes' | 'PopulateOrderTypes',
    list: 'ArrValidity' | 'ArrProductType' | 'ArrOrderType',
    exchange: string,
    joined: string | undefined,
  ): string[] | undefined {
    return this.ask(operation, exchange, (rules) => {
      if (joined === undefined) rules[list] = [];
      else rules[operation](joined);
      return rules[list];
    });
  }

  /** The margins that a bid can be placed with. */
  PopulateMarginDD(): string[] {
    this.ArrMarginDD = [Global.Constants.C_S_FULL_MARGIN, Global.Constants.C_S_FIXED_MARGIN];
    return this.ArrMarginDD;
  }

  // No screen uses these four yet: the order form asks the rules themselves, by `FieldsOf` and `ProtectionOf`.

  EnableDisable(exchange: string, instrument: string): FieldSwitches | undefined {
    return this.ask('EnableDisable', exchange, (rules) => rules.EnableDisable(instrument));
  }

  GetDetailsForOrderType(exchange: string, orderType: string, instrument: string): FieldSwitches | undefined {
    return this.ask('GetDetailsForOrderType', exchange, (rules) =>
      rules.GetDetailsForOrderType(orderType, instrument),
    );
  }

  GetDetailsForValidity(
    exchange: string,
    validity: string,
    instrument: string,
    orderType: string,
  ): FieldSwitches | undefined {
    return this.ask('GetDetailsForValidity', exchange, (rules) =>
      rules.GetDetailsForValidity(validity, instrument, orderType),
    );
  }

  GetDetailsForMktProtPerc(
    exchange: string,
    ...order: Parameters<ExchangeRules['GetDetailsForMktProtPerc']>
  ): ProtectionDetails | undefined {
    return this.ask('GetDetailsForMktProtPerc', exchange, (rules) =>
      rules.GetDetailsForMktProtPerc(...order),
    );
  }

  ValidateScripDetails(exchange: string, selection: ScripSelection): boolean | undefined {
    return this.ask('ValidateScripDetails', exchange, (rules) => rules.ValidateScripDetails(selection));
  }

  /** True when `Global.Validations` holds what is wrong. An exchange without rules decides by itself. */
  ValidateOrder(exchange: string, details: OrderDetails): boolean | undefined {
    return this.ask('ValidateOrder', exchange, (rules) => rules.ValidateOrder(details));
  }

  readonly GetDetailsForDiscQty = orderForm.GetDetailsForDiscQty;
  readonly GetDiscQtyFillValue = orderForm.GetDiscQtyFillValue;
  readonly OrderTypeEnableDisable = orderForm.OrderTypeEnableDisable;
  readonly IsPrimaryValidation = orderForm.IsPrimaryValidation;
  readonly IsSecondaryValidation = orderForm.IsSecondaryValidation;
  readonly DisplayMarginDD = orderForm.DisplayMarginDD;
  readonly ReturnPrecisionForPrice = orderForm.ReturnPrecisionForPrice;

  readonly GetQtyLotCaption = lots.GetQtyLotCaption;
  readonly GetQtyIncVal = lots.GetQtyIncVal;
  readonly FillQuantity = lots.FillQuantity;
  readonly IsSpotSegment = lots.IsSpotSegment;

  readonly GetSeries = scripLookup.askSeries;
  readonly FillSeries = scripLookup.FillSeries;
  readonly GetExpiryDatesAndoptionType = scripLookup.askExpiries;
  readonly FillExpDateNOptionType = scripLookup.FillExpDateNOptionType;
  readonly GetStrikePrice = scripLookup.askStrikes;
  readonly FillStrikePrice = scripLookup.FillStrikePrice;
  readonly FetchSPOSStatusForMCXSXEQ = scripLookup.FetchSPOSStatusForMCXSXEQ;

  /** Records joined by "#": with them `GetOptionType` needs no answer of the server. */
  FillScripMaster(exchange: string, scrips: string): readonly string[] | undefined {
    return this.ask('FillScripMaster', exchange, (rules) => {
      rules.ArrScripMaster = scrips === '' ? [] : scrips.split('#');
      return rules.ArrScripMaster;
    });
  }

  GetOptionType(
    exchange: string,
    _segmentId: Entered<SegmentId>,
    instrument: string,
    symbol: string,
  ): string[] | undefined {
    return this.ask('GetOptionType', exchange, (rules) => {
      const found = scripLookup.optionTypesIn(rules.ArrScripMaster, instrument, symbol);
      rules.ArrOptionType = [...new Set([...rules.ArrOptionType, ...found])];
      return rules.ArrOptionType;
    });
  }

  readonly GetSecurityInfo = information.securitySummary;
  readonly GetContractInfo = information.contractSummary;
  readonly fn_CheckForNonMinusOne = fn_CheckForNonMinusOne;
  readonly GetLifeTimeHighCaption = GetLifeTimeHighCaption;
  readonly GetLifeTimeLowCaption = GetLifeTimeLowCaption;

  /** The segments and instrument classes that market screens offer. */
  GetExcInstWithMappedSegmentId(): fn_Exchange[] {
    return marketChoices(this.ExchangeAllowed);
  }

  /** No screen uses it yet. */
  GetExcInstListforIndexDetails(): fn_Exchange[] {
    return indexChoices(this.ExchangeAllowed);
  }

  /** Segments by their descriptions, and by the names of their exchanges. No screen uses it yet. */
  GetLoginAllowedExchangeName() {
    return namedSegments(Global.User.LoginAllowedVal, GetExchangeNameDesc);
  }

  /** No screen uses it yet. */
  GetExchangeAllowedExchangeName() {
    return namedSegments(Global.User.ExchangeAllowedVal, GetExchangeName);
  }

  /**
   * Nothing when the details make no order. An order belongs to the market state in which it was checked; a
   * cancellation names an order as it is, whatever the market does.
   */
  FillOrderRequest(details: OrderDetails): fn_OrderEntryRequest | undefined {
    const { CancelFlag, MarketStatus, MarketSegmentId } = details.items;
    return guarded('FillOrderRequest()', SOURCE, undefined, () =>
      fillOrderRequest(details, CancelFlag ? '' : (MarketStatus ?? this.GetMktStatus(MarketSegmentId))),
    );
  }

  GetMktStatus(segmentId: Entered<SegmentId>): string {
    return this.statuses.statusOf(Number(segmentId));
  }

  /** MCX-SX cash and its special pre-open session. */
  get sMCXSXEQStatus(): string {
    return this.statuses.statusOf(Global.Constants.C_V_MSX_CASH);
  }

  get sMCXSXEQSPOSStatus(): string {
    return this.statuses.specialPreOpenOf(Global.Constants.C_V_MSX_CASH);
  }

  FillMarketStatus(
    segmentId: string,
    marketType: string,
    flag: string,
    auctionSession: string | undefined,
  ): void {
    this.statuses.record(segmentId, marketType, flag, auctionSession);
  }

  PopulateMarketStatusDictionary(polled?: TagTable): fn_MktStatus[] {
    return this.statuses.update(polled);
  }

  GetAuctionData(
    exchange: string,
    polled?: readonly Omit<AuctionSession, 'SessionType'>[],
  ): AuctionSession[] {
    return this.statuses.auctions(exchange, polled);
  }
}

function switches(allowed: SegmentSet): fn_HashTable<string> {
  const table = new fn_HashTable<string>();
  if (allowed.size === 0) return table;
  for (const { id } of TRADED_SEGMENTS) table.Add(id, allowed.has(String(id)) ? 'ON' : 'OFF');
  return table;
}

/** "1:DELIVERY$MARGIN;2:CARRYFORWARD$INTRADAY" */
function readProducts(text: string): Lists {
  const products: Lists = new fn_HashTable();
  for (const entry of text.split(';')) {
    const [segment = '', list] = entry.split(':');
    if (list !== undefined) products.Add(segment, list);
  }
  return products;
}
