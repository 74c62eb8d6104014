import type { fn_HashTable } from '../../Common/HashTable';
import type { MappedSegmentId, SegmentId } from '../../Common/segments';
import type { Entered, OrderDetails } from '../order/orderDetails';
import type { Id } from '../scrips/scrip';

/** Each governs the order-entry field that it names. */
export type FieldSwitch =
  | 'hasBuySell'
  | 'hasExchange'
  | 'hasInstrument'
  | 'hasSymbol'
  | 'hasOrderType'
  | 'hasQty'
  | 'hasPrice'
  | 'hasDiscQty'
  | 'hasTriggerPrice'
  | 'hasProductType'
  | 'hasValidity'
  | 'hasDay'
  | 'hasSeries'
  | 'hasOptionType'
  | 'hasExpire'
  | 'hasProdPer'
  | 'hasStrikePrice'
  | 'hasCOL'
  | 'hasCOLEnabled'
  | 'hasCutOff';

/** One dictionary a rules object for the whole login, changed in place: later calls show in it. */
export type FieldSwitches = fn_HashTable<boolean> & {
  readonly items: { [Name in FieldSwitch]?: boolean };
};

/** The fields that the order form has, as far as an exchange decides. */
export type Fields = { readonly [Name in FieldSwitch]?: boolean };

/** The prices of an order at the moment its protection percentage is asked for. */
export interface ProtectedOrder {
  price: Entered;
  legPrice: Entered;
  product: string;
}

export interface ProtectionField {
  /** Whether the form has the field; without an answer `FieldsOf` says so. */
  shown?: boolean;
  /** Shown to the client as what applies. */
  limit: Entered;
  /** Goes into an empty protection entry. */
  proposed: Entered;
}

/** A percentage is empty where none applies. */
export type ProtectionDetails = [
  switches: FieldSwitches,
  /** Shown to the client as what applies. */
  applied: Entered,
  /** Goes into an empty protection entry. */
  proposed: Entered,
];

/** One auction session of an exchange. */
export interface AuctionSession {
  SessionType: string;
  SessionNumber: string;
  SessionStatus: string;
}

/** The scrip selection that `ValidateScripDetails` checks: "SelInstrument", "SelSymbol", "SelSeries", ... */
export type ScripSelection = fn_HashTable<unknown>;

/**
 * What one exchange trades and how it wants its orders. One object an exchange and login; the exchange manager
 * makes it with `createRules(exchange, instruments)` and finds it again by the exchange's name.
 */
export interface ExchangeRules {
  readonly ArrInst: string[];
  /** The lists of the segment that was populated last. Each call replaces them, and their readers may add to them. */
  ArrOrderType: string[];
  ArrProductType: string[];
  ArrValidity: string[];

  /** Records of a scrip master that was filled in, and the option types found in it so far. */
  ArrScripMaster: readonly string[];
  ArrOptionType: string[];

  /** Instrument to market segment id. */
  readonly dcMarketSegementId: fn_HashTable<SegmentId>;
  /** Market segment id to decimal locator and to mapped segment id. */
  readonly dcDecimalLoc: fn_HashTable<number>;
  readonly dcMapMarketSegementId: fn_HashTable<MappedSegmentId>;
  readonly dcEnableDisableFields: FieldSwitches;

  /** What an order form has with these choices, whatever was chosen before them. */
  FieldsOf(instrument: string, orderType: string, validity: string): Fields;
  ProtectionOf(
    mappedSegmentId: Entered<MappedSegmentId>,
    segmentId: Entered<SegmentId>,
    order: ProtectedOrder,
  ): ProtectionField;

  /** The three lists arrive joined by "$". */
  PopulateValidity(validities: string): void;
  PopulateProductTypes(products: string): void;
  PopulateOrderTypes(orderTypes: string): void;

  /**
   * The same by one dictionary for all forms, in which each call leaves what it does not decide. No screen uses
   * them yet.
   */
  EnableDisable(instrument: string): FieldSwitches;
  GetDetailsForOrderType(orderType: string, instrument: string): FieldSwitches;
  GetDetailsForValidity(validity: string, instrument: string, orderType: string): FieldSwitches;
  GetDetailsForMktProtPerc(
    mappedSegmentId: Entered<MappedSegmentId>,
    price: Entered,
    segmentId: Entered<SegmentId>,
    secondLegPrice: Entered,
    product: string,
  ): ProtectionDetails;

  /** Both leave what they find in `Global.Validations`: true when there is something. */
  ValidateScripDetails(selection: ScripSelection): boolean;
  ValidateOrder(details: OrderDetails): boolean;

  /** One record of a market status message, its values as they came. */
  PopulateMarketStatus(
    segmentId: string,
    marketType: string,
    flag: string,
    auctionSession: string | undefined,
  ): void;
  /** The text of the segment's flags; empty for a segment of another exchange. */
  GetStatus(segmentId: Id<SegmentId>): string;

  /** BSE and MCX-SX: the special pre-open session of the cash segment. */
  GetSPOSStatus?(): string;
  /** Polling sessions receive its text ready made. */
  SetSPOSStatus?(status: string): void;

  /** NSE, MCX and NSEL. */
  GetAuctionStatusData?(): AuctionSession[];
  /** Polling sessions receive number and status of each session, in the order of `GetAuctionStatusData`. */
  SetAuctionSessions?(sessions: readonly Omit<AuctionSession, 'SessionType'>[]): void;
}

/** `instruments` are joined by "$". There is nothing for an exchange that has no rules. */
export type CreateRules = (exchange: string, instruments: string) => ExchangeRules | undefined;
