/*
 * Turns the raw contract record of a reply into the texts that the contract panel shows. The
 * segment and instrument are first condensed into a few flags, and each group of terms is then
 * worked out from those flags and the untouched record. The results are merged into that same
 * record at the very end, so no group sees another's output. What does not apply to a contract is
 * shown as NA, an empty text or a single space, depending on the term and the kind of contract.
 */
import { Constants } from '../../Common/constants';
import { leadingInteger, numberOr, readNumber } from '../../Common/numbers';
import { CheckNonBlankNonZero, FormatToPercentage, fn_CheckForNonMinusOne } from './percentages';
import { divisorOf, GetPriceFormatterWithDLAndMksSegID } from './prices';
import type { Id } from './scrip';
import { dayOf, type ServerRecord, textOf } from './securityInfo';

/**
 * Also serves as a literal type: total() returns either a number or exactly this text, and its
 * caller tells them apart by comparing.
 */
const NONE = 'NA';
const DATE_TIME = 'dd mmm yyyy HH:MM:ss';

/** What decides which terms a contract has. */
interface Kind {
  /**
   * The id the caller passed in. The strike goes by the mapped id inside the record instead, so
   * the two must not be compared with the same constants.
   */
  segment: number;
  instrument: string;
  isSpotCommodity: boolean;
  isNselAuctionOrSpot: boolean;
  isMcxWithoutDelivery: boolean;
}

/**
 * The flags can overlap: COMDTY in NSEL_DERIVATIVES is both a spot commodity and
 * isNselAuctionOrSpot, because everything there except FUTCOM counts as the latter. The order of
 * the tests in the functions below therefore decides what is shown.
 */
function kindOf(record: ServerRecord, segment: number): Kind {
  const instrument = textOf(record, 'sInstrumentName');
  return {
    segment,
    instrument,
    isSpotCommodity: instrument === 'COMDTY',
    isNselAuctionOrSpot:
      segment === Constants.C_V_NSEL_SPOT ||
      (segment === Constants.C_V_NSEL_DERIVATIVES && instrument !== 'FUTCOM'),
    isMcxWithoutDelivery:
      segment === Constants.C_V_MCX_DERIVATIVES && !['FUTCOM', 'OPTFUT', 'OPTCOM'].includes(instrument),
  };
}

/**
 * Adds what the contract panel shows to the reply's own record. Once a record: the strike is replaced in
 * place.
 */
export function GetContractInfo<T extends ServerRecord>(record: T, segmentId: number) {
  const kind = kindOf(record, segmentId);
  // All the spread parts are computed before Object.assign writes anything, so they read raw
  // values. On a second pass a strike of 1250000, by then "12500", would be divided again and
  // become "125".
  return Object.assign(record, {
    ...terms(record, kind),
    ...dates(record, kind),
    ...extraMargins(record, kind),
    ...margins(record, kind),
    ...neighbours(record),
    ...orderLimits(record, kind),
  });
}

/**
 * Inferred from the function, so a term added to one of the groups becomes part of this type by
 * itself.
 */
export type ContractInfo = ReturnType<typeof GetContractInfo>;

function terms(record: ServerRecord, kind: Kind) {
  const text = (name: string) => textOf(record, name);
  const factor = text('nPriceQuotFactor');
  const unit = text('sPriceQuotUnit');
  const isEquityDerivative =
    kind.segment === Constants.C_V_NSE_DERIVATIVES || kind.segment === Constants.C_V_BSE_DERIVATIVES;
  // A factor of 10 with unit KG gives the quote "10 KG"; a blank or zero factor leaves the unit
  // alone, or NA without one. For the two equity derivative segments an intrinsic value of 25000
  // becomes the multiplier "2.50", while elsewhere the server's text is passed through.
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

function priceTick(record: ServerRecord, segment: number): string | undefined {
  const tick = readNumber(record['nPriceTick']);
  if (tick === undefined) return undefined;
  // A locator that is absent or 0 falls back to 100, which also keeps the division below finite. A
  // tick of 5 then becomes 0.05 before it is cut to the decimals of the segment.
  const locator = leadingInteger(record['nDecimalLocator']) || 100;
  return (tick / locator).toFixed(GetPriceFormatterWithDLAndMksSegID(locator, segment));
}

/**
 * Picks the divisor by mapped segment and instrument. Most strikes are in hundredths, so 1250050
 * gives "12500.5" without padding; an OPTCUR strike of 725000 in the mapped MSX derivatives
 * segment gives "72.5". Zero, negative or unreadable strikes give an empty text.
 */
function strike(record: ServerRecord, instrument: string): string {
  const scaled = numberOr(record['nStrikePrice'], 0);
  if (scaled <= 0) return '';
  const mapped = numberOr(record['nMarketSegmentId'], 0);
  const isCurrencyOption = instrument === 'OPTCUR';
  if (mapped === Constants.C_V_MAPPED_MSX_DERIVATIVES && isCurrencyOption) return String(scaled / 10_000);
  // MSX_FAO goes by the locator for every instrument, the other two segments just for currency
  // options. These strikes are padded to four decimals, unlike the ones above.
  const usesLocator =
    mapped === Constants.C_V_MAPPED_MSX_FAO ||
    (isCurrencyOption &&
      (mapped === Constants.C_V_MAPPED_NSX_DERIVATIVES ||
        mapped === Constants.C_V_MAPPED_BSECDX_DERIVATIVES));
  if (!usesLocator) return String(scaled / 100);
  return (scaled / divisorOf(mapped, record['nDecimalLocator'] ?? undefined)).toFixed(4);
}

function margin(record: ServerRecord, kind: Kind): string {
  const rate = numberOr(record['nMarginMultiplier'], 0);
  // Spot commodities are forced to type 2 whatever the record says. A rate of 1250 reads
  // "1250.00%" as type 1 and "12.50" as type 2.
  switch (kind.isSpotCommodity ? 2 : leadingInteger(record['nMarginTypeIndicator'])) {
    case 1:
      return `${rate.toFixed(2)}%`;
    case 2:
      return (rate / 100).toFixed(2);
    default:
      return NONE;
  }
}

const SEGMENTS_WITHOUT_ISSUE_DATE: ReadonlySet<number> = new Set([
  Constants.C_V_DGCX_DERIVATIVES,
  Constants.C_V_DGCX_SPOT,
  Constants.C_V_BFX_DERIVATIVES,
  Constants.C_V_BFX_SPOT,
  Constants.C_V_UCX_DERIVATIVES,
  Constants.C_V_UCX_SPOT,
]);

function dates(record: ServerRecord, kind: Kind) {
  const { segment, instrument, isSpotCommodity, isNselAuctionOrSpot, isMcxWithoutDelivery } = kind;
  const isBseDerivative = segment === Constants.C_V_BSE_DERIVATIVES;
  const isNsel = segment === Constants.C_V_NSEL_DERIVATIVES || segment === Constants.C_V_NSEL_SPOT;
  const day = (name: string) => dayOf(record, name, NONE);
  const hasNoExpiry =
    isNselAuctionOrSpot ||
    isSpotCommodity ||
    segment === Constants.C_V_MSX_FAO ||
    (segment === Constants.C_V_MCX_DERIVATIVES && instrument.startsWith('AUC'));
  // FUTIDX in the MCX segment keeps its contract end although isMcxWithoutDelivery holds for it;
  // its tender and delivery ends still show NA.
  const hasNoEnd =
    isNselAuctionOrSpot || isSpotCommodity || (isMcxWithoutDelivery && instrument !== 'FUTIDX');
  const periodEnd = (name: string) => {
    // Tested first, so a COMDTY contract that also counts as isNselAuctionOrSpot gets the space
    // and not NA. issueDay tests the other way round and gives NA for it.
    if (isSpotCommodity) return ' ';
    return isBseDerivative || isNselAuctionOrSpot || isMcxWithoutDelivery ? NONE : day(name);
  };
  return {
    // a maturity of 0 shows the first day of the server's calendar
    Maturity: isNsel ? '' : dayOf(record, 'nIssueMaturityDate', '01 JAN 1980'),
    ExDate: hasNoExpiry ? '' : dayOf(record, 'nExpiryDate', ''),
    IPDate: issueDay(record, kind),
    ContractStartDate: isBseDerivative ? NONE : dayOf(record, 'nIssueStartDate', NONE, DATE_TIME),
    ContractEndDate: hasNoEnd ? '' : dayOf(record, 'nIssueMaturityDate', NONE, DATE_TIME),
    TenderStartDate: isSpotCommodity ? ' ' : isBseDerivative ? NONE : day('nExerciseStartDate'),
    TenderEndDate: periodEnd('nExerciseEndDate'),
    DelStartDate: isSpotCommodity ? ' ' : day('nNoDeliveryStartDate'),
    DelEndDate: periodEnd('nNoDeliveryEndDate'),
  };
}

function issueDay(record: ServerRecord, kind: Kind): string {
  if (
    kind.isNselAuctionOrSpot ||
    kind.isMcxWithoutDelivery ||
    kind.segment === Constants.C_V_MSX_DERIVATIVES ||
    kind.segment === Constants.C_V_NMCE_DERIVATIVES
  )
    return NONE;
  if (kind.isSpotCommodity) return ' ';
  return SEGMENTS_WITHOUT_ISSUE_DATE.has(kind.segment) ? NONE : dayOf(record, 'nIssuePDate', NONE);
}

/** Which member of the reply fills which margin of the panel. */
const EXTRA_MARGINS = new Map<number, Readonly<Record<string, string>>>([
  [Constants.C_V_MSX_DERIVATIVES, { OLongMargin: 'nOtherLongMargin', OShortMargin: 'nOtherShortMargin' }],
  [
    Constants.C_V_MCX_DERIVATIVES,
    { OLongMargin: 'nSpecialCashLongMargin', OShortMargin: 'nSpecialCashShortMargin' },
  ],
  [
    Constants.C_V_NCDEX_DERIVATIVES,
    {
      ExMargin: 'nExposureMarginAdditional',
      AddPreMargin: 'nPreExpiryMargin',
      AddShortMargin: 'nAdditionalShortMargin',
      SPLGCMargin: 'nSpecialCashLongMargin',
      AddLongMargin: 'nAdditionalLongMargin',
      SPSHCMargin: 'nSpecialCashShortMargin',
    },
  ],
]);

function extraMargins(record: ServerRecord, kind: Kind) {
  const shown = {
    OLongMargin: NONE,
    OShortMargin: NONE,
    ExMargin: NONE,
    AddPreMargin: NONE,
    AddShortMargin: NONE,
    SPLGCMargin: NONE,
    AddLongMargin: NONE,
    SPSHCMargin: NONE,
  };
  // A segment without an entry in the map runs no iteration and keeps NA throughout. The names on
  // the left of the map must be keys of the object above, since the cast hides a misspelled one
  // from the compiler.
  for (const [name, source] of Object.entries(EXTRA_MARGINS.get(kind.segment) ?? {}))
    shown[name as keyof typeof shown] = givenPercentage(record, source) ?? NONE;
  return shown;
}

function givenPercentage(record: ServerRecord, name: string): string | undefined {
  // Turns null into undefined before the check. The undefined result leaves the fallback to the
  // caller: extraMargins replaces it with NA, the MCX branch of margins passes it on.
  const value = record[name] ?? undefined;
  return fn_CheckForNonMinusOne(value) ? FormatToPercentage(value) : undefined;
}

interface Margins {
  InLongMargin?: string;
  InShortMargin?: string;
  AppLongMargin?: Id;
  AppShortMargin?: Id;
}

/**
 * Built from the set for issue dates, so a segment added there loses its margins here too.
 */
const SEGMENTS_WITHOUT_MARGINS: ReadonlySet<number> = new Set([
  ...SEGMENTS_WITHOUT_ISSUE_DATE,
  Constants.C_V_NMCE_DERIVATIVES,
  Constants.C_V_BSE_DERIVATIVES,
]);

const NO_MARGINS: Margins = {
  InLongMargin: NONE,
  InShortMargin: NONE,
  AppLongMargin: NONE,
  AppShortMargin: NONE,
};

function margins(record: ServerRecord, kind: Kind): Margins {
  const { segment, instrument } = kind;
  const isMcxAuction =
    segment === Constants.C_V_MCX_DERIVATIVES && ['AUCBI', 'AUCSO', 'AUCTBI', 'AUCTSO'].includes(instrument);
  // Must come before the lookups below, so that these contracts show NA even when the record
  // carries figures.
  if (kind.isNselAuctionOrSpot || isMcxAuction || SEGMENTS_WITHOUT_MARGINS.has(segment)) return NO_MARGINS;
  // Ready-made texts win over computed ones. The presence of this one member decides for all four,
  // and an empty one among them becomes NA.
  if ('Initial Margin Long' in record) {
    const given = (name: string) => textOf(record, name) || NONE;
    return {
      InLongMargin: given('Initial Margin Long'),
      InShortMargin: given('Initial Margin Short'),
      AppLongMargin: given('Total Margin Long'),
      AppShortMargin: given('Total Margin Short'),
    };
  }
  switch (segment) {
    case Constants.C_V_MCX_DERIVATIVES:
      return {
        InLongMargin: givenPercentage(record, 'nPreExpiryMargin'),
        InShortMargin: givenPercentage(record, 'nAdditionalLongMargin'),
        AppLongMargin: totalPercentage(record, 'nPreExpiryMargin', 'nSpecialCashLongMargin'),
        AppShortMargin: totalPercentage(record, 'nAdditionalLongMargin', 'nSpecialCashShortMargin'),
      };
    case Constants.C_V_NCDEX_DERIVATIVES: {
      const common = ['nExposureMarginAdditional', 'nPreExpiryMargin'];
      // Totals stay plain numbers here, unlike the percentage texts of MCX: 4, 1, 2 and 3 give 10.
      // The initial margins are left out, so merging does not touch those members of the record.
      return {
        AppLongMargin: total(record, ...common, 'nSpecialCashLongMargin', 'nAdditionalLongMargin'),
        AppShortMargin: total(record, ...common, 'nSpecialCashShortMargin', 'nAdditionalShortMargin'),
      };
    }
    default:
      return NO_MARGINS;
  }
}

/** The sum of margins that are all given; one that is not makes the total unknown. */
function total(record: ServerRecord, ...names: string[]): number | typeof NONE {
  let sum = 0;
  for (const name of names) {
    const part = readNumber(record[name]);
    if (part === undefined || !fn_CheckForNonMinusOne(part)) return NONE;
    sum += part;
  }
  return sum;
}

function totalPercentage(record: ServerRecord, ...names: string[]): string {
  const sum = total(record, ...names);
  return sum === NONE ? NONE : FormatToPercentage(sum);
}

/** The contracts of the near and the far month, where the reply names both. */
function neighbours(record: ServerRecord) {
  // All four members must be present, or both months show NA. Past that, a blank or zero expiry
  // blanks just its own month.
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

const SEGMENTS_WITH_LIMITS: ReadonlySet<number> = new Set([
  Constants.C_V_MCX_DERIVATIVES,
  Constants.C_V_NCDEX_DERIVATIVES,
  Constants.C_V_NMCE_DERIVATIVES,
  Constants.C_V_NSX_DERIVATIVES,
  Constants.C_V_NSE_DERIVATIVES,
]);

function orderLimits(record: ServerRecord, kind: Kind) {
  // Both a segment outside the set and an empty member end in NA, as false and the empty text are
  // equally falsy.
  const given = (name: string) => (SEGMENTS_WITH_LIMITS.has(kind.segment) && textOf(record, name)) || NONE;
  const value = given('nMaxSingleTransactionValue');
  return {
    LotUnit: given('sQtyUnit'),
    Delivery_unit: given('sDeliveryUnit'),
    MaxOrderQty: given('nMaxSingleTransactionQty'),
    MaxOrderValue: value === '-1' ? 'Unlimited' : value,
  };
}
