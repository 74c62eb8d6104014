import { Constants } from '../../Common/constants';
import { leadingInteger, numberOr, readNumber } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import { type ContractKind, extraMargins, isBare, margins } from './contractMargins';
import { ConvertToDate } from './dates';
import { CheckNonBlankNonZero } from './percentages';
import { divisorOf, GetPriceFormatterWithDLAndMksSegID } from './prices';
import { dayOf, LONG_DAY, NONE, type ServerRecord, SHORT_DAY, textOf } from './serverRecord';

/** In what the two descriptions of a contract differ. */
export interface ContractView {
  day: string;
  moment: string;
  /** MCX instruments with an issue date and delivery periods. */
  delivered: readonly string[];
  /** MCX instruments that end on a date all the same. */
  ending: readonly string[];
  /** Members of the reply that hold the other margins on MCX, up to "LongMargin" and "ShortMargin". */
  otherMcxMargins: string;
  /** Adds up margins where the reply has no totals. */
  addsUpMargins: boolean;
}

/** What the panel of the quote shows. */
const PANEL: ContractView = {
  day: LONG_DAY,
  moment: `${LONG_DAY} HH:MM:ss`,
  delivered: ['FUTCOM', 'OPTFUT', 'OPTCOM'],
  ending: ['FUTIDX'],
  otherMcxMargins: 'nSpecialCash',
  addsUpMargins: true,
};

export const SHORT_VIEW: ContractView = {
  day: SHORT_DAY,
  moment: SHORT_DAY,
  delivered: ['FUTCOM'],
  ending: [],
  otherMcxMargins: 'nOther',
  addsUpMargins: false,
};

function kindOf(record: ServerRecord, segment: SegmentId, view: ContractView): ContractKind {
  const instrument = textOf(record, 'sInstrumentName');
  return {
    segment,
    instrument,
    isSpotCommodity: instrument === 'COMDTY',
    isNselAuctionOrSpot:
      segment === Constants.C_V_NSEL_SPOT ||
      (segment === Constants.C_V_NSEL_DERIVATIVES && instrument !== 'FUTCOM'),
    isMcxWithoutDelivery: segment === Constants.C_V_MCX_DERIVATIVES && !view.delivered.includes(instrument),
  };
}

/**
 * Adds what the contract panel shows to the reply's own record. Once a record: the strike is replaced in
 * place.
 */
export function GetContractInfo<T extends ServerRecord>(record: T, segmentId: SegmentId, view = PANEL) {
  const kind = kindOf(record, segmentId, view);
  return Object.assign(record, {
    ...terms(record, kind),
    ...dates(record, kind, view),
    ...extraMargins(record, kind, view.otherMcxMargins),
    ...margins(record, kind, view.addsUpMargins),
    ...neighbours(record),
    ...orderLimits(record, kind),
  });
}

function terms(record: ServerRecord, kind: ContractKind) {
  const text = (name: string) => textOf(record, name);
  const factor = text('nPriceQuotFactor');
  const unit = text('sPriceQuotUnit');
  const isEquityDerivative =
    kind.segment === Constants.C_V_NSE_DERIVATIVES || kind.segment === Constants.C_V_BSE_DERIVATIVES;
  return {
    ContractName: text('sSecurityDesc'),
    Token: text('nToken'),
    ULAsset: text('sAssetName'),
    MarketLot: text('nRegularLot'),
    InstrumentName: kind.instrument,
    PriceTick: priceTick(record, kind.segment),
    nStrikePrice: strike(record, kind.instrument),
    PriceQuote: CheckNonBlankNonZero(factor) ? `${factor} ${unit}` : unit || NONE,
    Margin: margin(record, kind),
    ExMultiplier: isEquityDerivative
      ? (numberOr(record['nIntrinsicValue'], 0) / 10_000).toFixed(2)
      : text('nIntrinsicValue'),
  };
}

function priceTick(record: ServerRecord, segment: SegmentId): string | undefined {
  const tick = readNumber(record['nPriceTick']);
  if (tick === undefined) return undefined;
  const locator = leadingInteger(record['nDecimalLocator']) || 100;
  return (tick / locator).toFixed(GetPriceFormatterWithDLAndMksSegID(locator, segment));
}

function strike(record: ServerRecord, instrument: string): string {
  const scaled = numberOr(record['nStrikePrice'], 0);
  if (scaled <= 0) return '';
  const mapped = numberOr(record['nMarketSegmentId'], 0);
  const isCurrencyOption = instrument === 'OPTCUR';
  if (mapped === Constants.C_V_MAPPED_MSX_DERIVATIVES && isCurrencyOption) return String(scaled / 10_000);
  const usesLocator =
    mapped === Constants.C_V_MAPPED_MSX_FAO ||
    (isCurrencyOption &&
      (mapped === Constants.C_V_MAPPED_NSX_DERIVATIVES ||
        mapped === Constants.C_V_MAPPED_BSECDX_DERIVATIVES));
  if (!usesLocator) return String(scaled / 100);
  return (scaled / divisorOf(mapped, record['nDecimalLocator'] ?? undefined)).toFixed(4);
}

function margin(record: ServerRecord, kind: ContractKind): string {
  const rate = numberOr(record['nMarginMultiplier'], 0);
  switch (kind.isSpotCommodity ? 2 : leadingInteger(record['nMarginTypeIndicator'])) {
    case 1:
      return `${rate.toFixed(2)}%`;
    case 2:
      return (rate / 100).toFixed(2);
    default:
      return NONE;
  }
}

function dates(record: ServerRecord, kind: ContractKind, view: ContractView) {
  const { segment, instrument, isSpotCommodity, isNselAuctionOrSpot, isMcxWithoutDelivery } = kind;
  const isBseDerivative = segment === Constants.C_V_BSE_DERIVATIVES;
  const isNsel = segment === Constants.C_V_NSEL_DERIVATIVES || segment === Constants.C_V_NSEL_SPOT;
  const day = (name: string) => dayOf(record, name, NONE, view.day);
  const hasNoExpiry =
    isNselAuctionOrSpot ||
    isSpotCommodity ||
    segment === Constants.C_V_MSX_FAO ||
    (segment === Constants.C_V_MCX_DERIVATIVES && instrument.startsWith('AUC'));
  const hasNoEnd =
    isNselAuctionOrSpot || isSpotCommodity || (isMcxWithoutDelivery && !view.ending.includes(instrument));
  const periodEnd = (name: string) => {
    if (isSpotCommodity) return ' ';
    return isBseDerivative || isNselAuctionOrSpot || isMcxWithoutDelivery ? NONE : day(name);
  };
  return {
    // a maturity of 0 shows the first day of the server's calendar
    Maturity: isNsel ? '' : ConvertToDate(numberOr(record['nIssueMaturityDate'], 0), view.day).toUpperCase(),
    ExDate: hasNoExpiry ? '' : dayOf(record, 'nExpiryDate', '', view.day),
    IPDate: issueDay(record, kind, view.day),
    ContractStartDate: isBseDerivative ? NONE : dayOf(record, 'nIssueStartDate', NONE, view.moment),
    ContractEndDate: hasNoEnd ? '' : dayOf(record, 'nIssueMaturityDate', NONE, view.moment),
    TenderStartDate: isSpotCommodity ? ' ' : isBseDerivative ? NONE : day('nExerciseStartDate'),
    TenderEndDate: periodEnd('nExerciseEndDate'),
    DelStartDate: isSpotCommodity ? ' ' : day('nNoDeliveryStartDate'),
    DelEndDate: periodEnd('nNoDeliveryEndDate'),
  };
}

function issueDay(record: ServerRecord, kind: ContractKind, mask: string): string {
  if (
    kind.isNselAuctionOrSpot ||
    kind.isMcxWithoutDelivery ||
    kind.segment === Constants.C_V_MSX_DERIVATIVES ||
    kind.segment === Constants.C_V_NMCE_DERIVATIVES
  )
    return NONE;
  if (kind.isSpotCommodity) return ' ';
  return isBare(kind.segment) ? NONE : dayOf(record, 'nIssuePDate', NONE, mask);
}

/** The contracts of the near and the far month, where the reply names both. */
function neighbours(record: ServerRecord) {
  const named = ['NearMonthSymbol', 'NearMonthExpiry', 'FarMonthSymbol', 'FarMonthExpiry'].every(
    (name) => name in record,
  );
  const contract = (month: 'Near' | 'Far') => {
    const expiry = textOf(record, `${month}MonthExpiry`);
    if (!named || !CheckNonBlankNonZero(expiry)) return NONE;
    return `${textOf(record, `${month}MonthSymbol`)} ${dayOf(record, `${month}MonthExpiry`, '', '')}`;
  };
  return { NearMonthId: contract('Near'), FarMonthId: contract('Far') };
}

const SEGMENTS_WITH_LIMITS: ReadonlySet<SegmentId> = new Set([
  Constants.C_V_MCX_DERIVATIVES,
  Constants.C_V_NCDEX_DERIVATIVES,
  Constants.C_V_NMCE_DERIVATIVES,
  Constants.C_V_NSX_DERIVATIVES,
  Constants.C_V_NSE_DERIVATIVES,
]);

function orderLimits(record: ServerRecord, kind: ContractKind) {
  const given = (name: string) => (SEGMENTS_WITH_LIMITS.has(kind.segment) && textOf(record, name)) || NONE;
  const value = given('nMaxSingleTransactionValue');
  return {
    LotUnit: given('sQtyUnit'),
    Delivery_unit: given('sDeliveryUnit'),
    MaxOrderQty: given('nMaxSingleTransactionQty'),
    MaxOrderValue: value === '-1' ? 'Unlimited' : value,
  };
}
