/*
 * Gathers the trading helpers behind one shared object, so that models can reach them without
 * importing each module. The segment functions are bound right here when the object is
 * constructed, whereas the declared members carry a signature and no value of their own. Those
 * must be on the instance or its prototype before their first call, or the call throws a
 * TypeError. The signatures show two styles: formatters and converters return their result
 * directly, while server requests return nothing and hand the reply to a callback.
 */
import type { ReplyHandler } from '../../Common/CommonMethods';
import type { fn_HashTable } from '../../Common/HashTable';
import type { ServiceOutcome } from '../../Common/service';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { fn_Scrip, Id } from './scrip';
import * as segments from './segments';

export { fn_BestFiveRequest, fn_Scrip, fn_ScripKey, sameScrip, scripKey } from './scrip';

/** Why no reply came. */
export type FailureHandler = (outcome: Exclude<ServiceOutcome['outcome'], 'reply'>) => void;

/** Change, percentage in brackets, trend class and, when asked for, the signed percentage. */
export type PriceChange = [change: string, percentage: string, trend: string, signedPercentage?: string];

/** The trading models' shared helper object. Pure families can also be imported from their own modules. */
export class fn_TradingMethods {
  /**
   * Day and month are both 01, so the text reads the same in either order. It is the day that
   * contractInfo shows for a maturity of 0.
   */
  readonly sBaselineDate = '01/01/1980 00:00:00';

  /**
   * Takes the normal id and gives the mapped one; scripKey uses it to fill MapMktSegId from
   * MktSegId.
   */
  readonly GetMappedMarketSegmentId = segments.GetMappedMarketSegmentId;
  /**
   * Goes the opposite way, from mapped to normal, as readStoredScrip needs it. It differs from
   * GetMarketSegmentId below just in the case of its last letter, yet that one takes an exchange
   * and an instrument.
   */
  readonly GetMarketSegmentID = segments.GetMarketSegmentID;
  readonly ConvertFromMappedSegmentIdToNormal = segments.ConvertFromMappedSegmentIdToNormal;
  readonly GetSpotMarketSegmentId = segments.GetSpotMarketSegmentId;
  readonly GetSpotFutureSegmentId = segments.GetSpotFutureSegmentId;
  readonly isCombinedMktSegId = segments.isCombinedMktSegId;
  /**
   * The names it gives are what exchangesOf in tradedSegments.ts merges on, so two segments with
   * the same name count as one exchange there.
   */
  readonly GetExchangeName = segments.GetExchangeName;
  readonly GetExchangeNameDesc = segments.GetExchangeNameDesc;
  readonly GetExchangeColor = segments.GetExchangeColor;

  /**
   * From here on `declare` matters: it emits no field. A plain field without a value can be
   * defined as undefined on the instance, which would hide a prototype method of the same name.
   */
  declare readonly GetCurrentTime: () => string;
  declare readonly FindValue: (message: string, tag: string) => string;
  /**
   * Can give undefined, so test for that before using the result as a segment id.
   */
  declare readonly GetMarketSegmentId: (exchange: string, instrument: string) => number | undefined;
  declare readonly GetInstrName: (instrument: string, mappedSegmentId?: Id) => string;
  declare readonly GetSeries: (series: string | undefined, mappedSegmentId?: Id) => string;
  declare readonly GetExpiryDate: (
    expiry: string | undefined,
    mappedSegmentId?: Id,
    instrument?: string,
  ) => string;
  declare readonly GetStrikePrice: (
    strike: string,
    mappedSegmentId?: Id,
    instrument?: string,
    decimalLocator?: Id,
  ) => string;
  declare readonly GetOptionType: (optionType: string | undefined, mappedSegmentId?: Id) => string;
  /**
   * Returns nothing; the answer arrives in `replied`. There is no failure callback in this
   * signature or the next, so a caller that waits on the reply cannot learn from it that none
   * came.
   */
  declare readonly GetExpiryDatesAndoptionType: (
    segmentId: Id,
    instrument: string,
    symbol: string,
    replied: ReplyHandler,
  ) => void;
  declare readonly GetStrikePriceForSymbol: (
    segmentId: Id,
    instrument: string,
    symbol: string,
    expiry: string,
    replied: ReplyHandler,
  ) => void;
  declare readonly GetPriceFormatter: (decimalLocator: Id, segmentId: number, instrument?: string) => number;
  /**
   * The result is a count of decimals: contractInfo hands it straight to toFixed, which throws a
   * RangeError outside 0 to 100.
   */
  declare readonly GetPriceFormatterWithDLAndMksSegID: (decimalLocator: Id, segmentId: number) => number;
  declare readonly GetPriceFormatterFromDecimalLocator: (decimalLocator: number) => number;
  declare readonly ConvertToRe: (price: Id | undefined, segmentId: number, decimalLocator?: Id) => string;
  declare readonly ConvertToReWithPrice: (price: Id | undefined) => string;
  declare readonly CreateOrderEntryRequest: (
    row: { dtCells: { CellId: Id; CellValue: string }[] },
    isModified: boolean,
    isCancelled: boolean,
    pageSource: Id,
  ) => fn_OrderEntryRequest;
  declare readonly GetOrderStatus: (status: string) => string;
  declare readonly GetOrderStatusValue: (text: string) => string;
  declare readonly GetOrderType: (orderType: number) => string;
  /**
   * Gives a text although GetOrderType takes a number, so a round trip needs a conversion. For
   * validities the reverse lookup does give a number, but describing one also needs the segment.
   */
  declare readonly GetOrderTypeValue: (text: string) => string;
  declare readonly GetValidityValue: (text: string) => number;
  declare readonly GetValdDesc: (segmentId: number, validity: number) => string;
  declare readonly GetProductType: (
    product: string,
    segmentId: number,
    managerVersion: string,
    responseKind?: string,
  ) => string;
  declare readonly GetProductTypeValue: (text: string) => string;
  /**
   * Undefined is possible and has to be ruled out before the result goes to ConvertToTime or
   * ConvertToDate. Compare with undefined and not by truthiness, since 0 is a valid number of
   * seconds.
   */
  declare readonly ConvertToSeconds: (date: string, time: string) => number | undefined;
  declare readonly ConvertToTime: (seconds: number) => string;
  declare readonly ConvertToDate: (seconds: number, mask?: string) => string;
  declare readonly ConvertToDateObj: (seconds: number) => Date;
  declare readonly GetFormattedDate: (seconds: number) => string;
  declare readonly getNumericMonth: (month: string) => string;
  /**
   * Takes a number, whereas getNumericMonth returns a text; convert between the two.
   */
  declare readonly getAlphaMonth: (month: number) => string;
  declare readonly FormatScripDescForMW: (scrip: fn_Scrip) => string;
  /**
   * Its result depends on SecurityDesc: readStoredScrip calls it before storing the company's name
   * there, so that the name stays out of the description.
   */
  declare readonly GetScripDescForMW: (scrip: fn_Scrip) => string;
  declare readonly FormatScripDisplayName: <T extends fn_Scrip>(scrip: T) => T;
  declare readonly FormatScripDescMktInquiry: (scrip: fn_Scrip) => string;
  declare readonly ConvertToMappedSegmentMobile: (scrip: fn_Scrip) => string;
  declare readonly GetMessageModes: () => string[];
  declare readonly GetSelectedMsgMode: (modes: readonly string[] | undefined) => number;
  declare readonly ReturnFromattedUseValue: (
    parameter: number,
    segmentId: number,
    useValue: string,
    decimalLocator: Id,
  ) => string;
  declare readonly SetAlertString: () => string;
  declare readonly GetAlertParamString: (parameter: Id) => string;
  declare readonly GetAlertParamValue: (name: string) => number;
  declare readonly FormAlertCondition: (
    parameter1: Id,
    operator: Id,
    parameter2: Id,
    useValue: string,
    segmentId: number,
  ) => string;
  declare readonly GetOperatorString: (operator: Id) => string;
  declare readonly GetOperatorValue: (symbol: string) => number;
  /** 55 positions; see `orderEntryText.ts` for their names and for the form that takes a record. */
  declare readonly FormOEPopulationString: (...values: (Id | undefined)[]) => string;
  declare readonly FormOEPopulationStringBLK: (...values: (Id | undefined)[]) => string;
  declare readonly CreateBuyOrderString: () => string;
  declare readonly CreateSellOrderString: () => string;
  declare readonly GetSelMWData: () => undefined;
  declare readonly GetExchangeInstruments: (
    segmentId: number,
    allowed: fn_HashTable<string>,
  ) => fn_HashTable<string>;
  /**
   * Each row carries both the mapped and the normal id as plain numbers, so the compiler will not
   * notice when one is used for the other.
   */
  declare readonly GetExchangeswithMappedSegmentId: (allowed: fn_HashTable<string>) => {
    ExchangeDesc: string;
    MappedMarketSegmentId: number;
    MarketSegmentId: number;
  }[];
  declare readonly GetMktSegmentsHavingLots: () => string[];
  declare readonly GetAllowedSegmentFromClientFacility: (facility: string) => number;
  declare readonly GetMktType: (exchange: string, instrument: string) => string;
  declare readonly GetMKTWatchViews: () => string[];
  declare readonly GetColProfIdMktWatch: (view: string) => number;
  /**
   * The fourth element of the result may be absent, so check it before use even where the flag was
   * passed.
   */
  declare readonly GetChangeInRs: (
    ltp: Id | undefined,
    close: Id | undefined,
    decimals: number,
    wantPercentValue?: boolean,
  ) => PriceChange;
  declare readonly GetPLValues: (
    ltp: number,
    quantity: number,
    averagePrice: number,
    decimals: number,
  ) => PriceChange;
  /**
   * Ten plain numbers in a row, which the compiler cannot tell apart. The sell value comes first,
   * but the buy value stands next to last, after the numerators and denominators.
   */
  declare readonly CalculateMTM: (
    sellValue: number,
    netQty: number,
    ltp: number,
    regularLot: number,
    generalNumerator: number,
    generalDenominator: number,
    priceNumerator: number,
    priceDenominator: number,
    buyValue: number,
    mappedSegmentId: number,
  ) => number;
  /**
   * The result may be a text even for a number, so format last and do the arithmetic on the
   * original value.
   */
  declare readonly FormatNegativeValues: <T extends Id>(value: T) => T | string;
  declare readonly FormatNumber: (value: number, decimals: number) => string;
  declare readonly CheckNonBlankNonZero: (text: string | undefined) => boolean;
  declare readonly FormatToPercentage: (value: Id | undefined) => string;
  /**
   * contractInfo runs this check before adding or formatting a margin; a single part that fails it
   * turns the whole total into NA.
   */
  declare readonly fn_CheckForNonMinusOne: (value: unknown) => boolean;
  declare readonly DecryptChartData: (compact: string) => string;
  declare readonly CompressData: (text: string) => Uint8Array | undefined;
  declare readonly UnCompressData: (bytes: ArrayLike<number>) => string | undefined;
  declare readonly CalculateValue: (averagePrice: number, volume: number, scrip: fn_Scrip) => string;
  declare readonly RoundDown: (value: number, factor: number, format: string) => number;
  declare readonly RoundUp: (value: number, factor: number, format: string) => number;
  declare readonly RoundNearestPriceTick: (value: number, tick: number) => number;
  declare readonly IsAdvancedChartAllowed: () => boolean;
  declare readonly PriceCanNotBeZeroMsg: (caption: string) => string;
  declare readonly PriceCanNotBeNegativeMsg: (caption: string) => string;
  declare readonly PriceNotInDecDigitsMsg: (caption: string, decimals: number) => string;
  declare readonly PriceNotInPriceTickMsg: (caption: string, tick: Id, inPaise?: boolean) => string;
  declare readonly PriceOutOfRangeMsg: (caption: string) => string;
  declare readonly MPNotAllowedMsg: (product: string) => string;
  declare readonly MPNotAllowedForLTPMsg: (product: string, price: Id) => string;
  declare readonly MPNotAllowedForValidityMsg: (product: string) => string;
  declare readonly MPNotAllowedForUnderlyingLTPMsg: (product: string) => string;
  declare readonly PriceGreaterInt32MaxMsg: (caption: string, locator: number, decimals: number) => string;
  declare readonly GetLifeTimeHighCaption: (segmentId: Id) => string;
  declare readonly GetLifeTimeLowCaption: (segmentId: Id) => string;
  declare readonly FormatDisplayDate: (text: string, pattern: RegExp) => string;
  declare readonly ConvertScripDetailStringToObj: (text: string) => fn_Scrip | undefined;
  /** Settles once the interoperability flag is known; never rejects. */
  declare readonly GetInteropSettings: () => Promise<void>;
  /**
   * Token and combinedToken stand side by side with the same type, so a swap compiles without
   * complaint.
   */
  declare readonly GetCombineTokenDetails: (
    positionType: Id,
    segmentId: Id,
    token: Id,
    combinedToken: Id,
    productCode: string,
    replied: ReplyHandler,
    failed?: FailureHandler,
  ) => void;
  declare readonly InteropsExchText: (exchange: string) => string;
  declare readonly CheckForEDISFlag: (
    segmentId: Id,
    product: string,
    operation: string,
    modify: boolean,
    oldQuantity: Id,
    quantity: Id,
  ) => [needed: boolean, quantity: number];
  declare readonly CreateReqDPBankClntBenefList: (
    quantity: Id,
    mappedSegmentId: Id,
    token: Id,
    depository: string,
    summarySegmentId: Id,
  ) => string;
  /**
   * Takes the same five values in the same order as CreateReqDPBankClntBenefList. Two of them are
   * segment ids: the mapped one comes second, the summary one fifth.
   */
  declare readonly FetchEDISDetails: (
    quantity: Id,
    mappedSegmentId: Id,
    token: Id,
    depository: string,
    summarySegmentId: Id,
    replied: ReplyHandler,
    failed?: FailureHandler,
  ) => void;
  declare readonly GetDPDetailsForEDIS: (replied: ReplyHandler, failed?: FailureHandler) => void;
  declare readonly UpdateEDISDPHolding: (
    holdings: readonly { sISINCode: string; Quantity: Id }[],
    replied: ReplyHandler,
    failed?: FailureHandler,
  ) => void;
  /**
   * Returns a pair by position, depository participant first and client second. Either may be a
   * number or a text, so convert both before comparing them strictly.
   */
  declare readonly FindDPAndClientID: (
    beneficiaryId: string | undefined,
    depository: string,
  ) => [dpId: string | number, clientId: string | number];
}

/**
 * One instance, made when the module loads. Importers share it, so a member replaced on it changes
 * for everyone.
 */
export const TradingGlobal = { TradingMethods: new fn_TradingMethods() };
