import { Constants } from '../../Common/constants';
import type { SegmentId } from '../../Common/segments';
import { GetPriceFormatterFromDecimalLocator } from './prices';
import type { fn_Scrip, Id } from './scrip';
import { GetExchangeColor, GetExchangeName, SHARE_SEGMENTS, segmentOf } from './segments';

/** What a description reads. Rows of combined positions have no scrip key, but a segment id of their own. */
export type ScripFields = Partial<Omit<fn_Scrip, 'ScripDet' | 'InstrumentName'>> & {
  InstrumentName: string;
  ScripDet?: { MktSegId: Id<SegmentId> };
  MktSegId?: Id<SegmentId>;
};

/** A field as text; empty when it is missing or says that there is none. */
function shown(value: Id | undefined | null, ...none: string[]): string {
  const text = String(value ?? '');
  return none.includes(text) ? '' : text;
}

const segmentIdOf = (scrip: ScripFields) => Number(scrip.ScripDet?.MktSegId ?? scrip.MktSegId);

const AUCTION_CODES = { AUCBI: 'AB', AUCSO: 'AS', AUCTBI: 'ATB', AUCTSO: 'ATS' };

type InstrumentCodes = Readonly<Record<string, string>> & { other: string };

const COMMODITY_CODES: InstrumentCodes = { ...AUCTION_CODES, FUTCOM: 'COM', COMDTY: 'COMDTY', other: 'COM' };

const INSTRUMENT_CODES = new Map<number, InstrumentCodes>([
  [Constants.C_V_MCX_DERIVATIVES, COMMODITY_CODES],
  [Constants.C_V_NCDEX_DERIVATIVES, COMMODITY_CODES],
  [Constants.C_V_NMCE_DERIVATIVES, COMMODITY_CODES],
  [Constants.C_V_MCX_SPOT, { other: 'SPOT' }],
  [Constants.C_V_NCDEX_SPOT, { other: 'SPOT' }],
  [Constants.C_V_NSEL_DERIVATIVES, { ...AUCTION_CODES, SPTCOM: 'SCOM', FUTCOM: 'COM', other: '' }],
  [Constants.C_V_NSEL_SPOT, { other: 'COM' }],
  [Constants.C_V_MSX_SPOT, { other: 'CUR' }],
  ...[Constants.C_V_MSX_DERIVATIVES, Constants.C_V_MAPPED_MSX_DERIVATIVES].map(
    (id) => [id, { FUTINT: 'INT', FUTIRF: 'IRF', other: 'CUR' }] as const,
  ),
  ...[Constants.C_V_BSECDX_DERIVATIVES, Constants.C_V_MAPPED_BSECDX_DERIVATIVES].map(
    (id) => [id, { FUTIRD: 'IRD', FUTIRT: 'IRT', other: 'CUR' }] as const,
  ),
  ...[Constants.C_V_NSX_DERIVATIVES, Constants.C_V_MAPPED_NSX_DERIVATIVES].map(
    (id) =>
      [
        id,
        {
          FUTCUR: 'CUR',
          FUTIRD: 'IRD',
          FUTIRT: 'IRT',
          FUTIRC: 'IRC',
          OPTCUR: 'CUR',
          INDEX: 'IND',
          UNDCUR: 'CUR',
          UNDIRD: 'IRD',
          UNDIRT: 'IRT',
          other: '',
        },
      ] as const,
  ),
]);

function codeOf(codes: InstrumentCodes | undefined, instrument: string): string {
  if (!codes) return '';
  return (Object.hasOwn(codes, instrument) ? codes[instrument] : undefined) ?? codes.other;
}

const SPOT_WITHOUT_SERIES: ReadonlySet<SegmentId> = new Set([
  Constants.C_V_MCX_SPOT,
  Constants.C_V_NCDEX_SPOT,
  Constants.C_V_MSX_SPOT,
  Constants.C_V_NSX_SPOT,
  Constants.C_V_BSECDX_SPOT,
]);

function contractParts(scrip: ScripFields, segmentId: SegmentId, exchange: string) {
  const hasNoExpiry = segmentId === Constants.C_V_NCDEX_DERIVATIVES && scrip.InstrumentName === 'COMDTY';
  return {
    symbol: shown(scrip.Symbol),
    expiry: hasNoExpiry ? '' : shown(scrip.ExpiryDate, 'NA'),
    terms: [
      shown(scrip.StrikePrice, 'NA', '-1', '0'),
      shown(scrip.OptionType, 'NA', 'XX', '0'),
      SPOT_WITHOUT_SERIES.has(segmentId) ? '' : shown(scrip.Series, 'NA', 'XX'),
      `${codeOf(INSTRUMENT_CODES.get(segmentId), scrip.InstrumentName)} ${exchange}`,
    ],
  };
}

/** Empty parts keep their place; a comma would end the field in the lists that carry descriptions. */
function joined(parts: readonly string[]): string {
  return parts
    .map((part) => part.trim())
    .join(' ')
    .replaceAll(',', ' ');
}

/** One line with the name of the security: watch list rows, books, quote. Fills the display fields too. */
export function FormatScripDescForMW(scrip: ScripFields): string {
  FormatScripDisplayName(scrip);
  const segmentId = segmentIdOf(scrip);
  const { symbol, expiry, terms } = contractParts(scrip, segmentId, segmentOf(segmentId)?.code ?? '');
  if (Number(scrip.Spread) === 1) return joined([shown(scrip.SecurityDesc), expiry]);
  const names = scrip.SecurityDesc == null ? [symbol] : [symbol, scrip.SecurityDesc];
  return joined([...names, expiry, ...terms]);
}

/** One line without the name of the security. Fills the display fields too. */
export function GetScripDescForMW(scrip: ScripFields & { ScripDet: { MktSegId: Id<SegmentId> } }): string {
  const segmentId = Number(scrip.ScripDet.MktSegId);
  const { symbol, expiry, terms } = contractParts(scrip, segmentId, GetExchangeName(segmentId));
  FormatScripDisplayName(scrip);
  return joined([symbol, expiry, ...terms]);
}

const DERIVATIVES_BADGES = new Map([
  [Constants.C_V_NSE_DERIVATIVES, 'FO'],
  [Constants.C_V_BSE_DERIVATIVES, 'FO'],
  [Constants.C_V_MSX_FAO, 'FO'],
  [Constants.C_V_NSX_DERIVATIVES, 'NCDS'],
  [Constants.C_V_BSECDX_DERIVATIVES, 'BCDS'],
  [Constants.C_V_MSX_DERIVATIVES, 'MCDS'],
]);

/** Fills what the header of a scrip shows, and gives the same record back. */
export function FormatScripDisplayName<T extends ScripFields>(scrip: T): T {
  const segmentId = segmentIdOf(scrip);
  const instrument = scrip.InstrumentName;
  const expiry = shown(scrip.ExpiryDate, 'NA');
  scrip.DisplaySymbol = shown(scrip.Symbol).trim();
  scrip.DisplaySeries = '';
  scrip.DisplayInstrument =
    instrument === 'EQUITIES' || instrument.startsWith('OPT') ? '' : instrument.slice(0, 3);
  scrip.DisplayExchange = DERIVATIVES_BADGES.get(segmentId) ?? shown(scrip.ExchangeName);
  if (expiry) scrip.DisplayExpiryDate = `${expiry.slice(0, 2)} ${expiry.slice(2, 5)}'${expiry.slice(7, 9)}`;
  scrip.DisplayStrikePrice = shown(scrip.StrikePrice, 'NA', '-1');
  scrip.DisplayOptionType = shown(scrip.OptionType, 'NA', 'XX');
  scrip.ExchangeColorCss = GetExchangeColor(segmentId);
  return scrip;
}

/** Short line for market inquiries, from the fields as they stand. */
export function FormatScripDescMktInquiry(scrip: fn_Scrip): string {
  const segmentId = segmentIdOf(scrip);
  const { Symbol: symbol, Series: series, ExpiryDate: expiry, InstrumentName: instrument } = scrip;
  const future = `${symbol} ${expiry}`;
  const option = `${future} ${inquiryStrike(scrip, segmentId)}  ${scrip.OptionType}`;
  const derivative = instrument.startsWith('OPT') ? option : future;
  if (SHARE_SEGMENTS.has(segmentId)) return `${symbol} ${series}`;
  switch (segmentId) {
    case Constants.C_V_MCX_SPOT:
    case Constants.C_V_NCDEX_SPOT:
    case Constants.C_V_UCX_SPOT:
    case Constants.C_V_DGCX_SPOT:
    case Constants.C_V_BFX_SPOT:
      return `${symbol} ${series}`;
    case Constants.C_V_NSE_DERIVATIVES:
    case Constants.C_V_BSE_DERIVATIVES:
    case Constants.C_V_MSX_FAO:
    case Constants.C_V_UCX_DERIVATIVES:
    case Constants.C_V_DGCX_DERIVATIVES:
    case Constants.C_V_BFX_DERIVATIVES:
      if (instrument.startsWith('OPT') || instrument.startsWith('FUT')) return derivative;
      break;
    case Constants.C_V_MCX_DERIVATIVES:
    case Constants.C_V_NCDEX_DERIVATIVES:
    case Constants.C_V_NMCE_DERIVATIVES:
      return instrument === 'COMDTY' ? symbol : future;
    case Constants.C_V_NSEL_DERIVATIVES:
    case Constants.C_V_NSEL_SPOT:
      return instrument === 'FUTCOM' ? future : symbol;
    case Constants.C_V_MSX_SPOT:
    case Constants.C_V_NSX_SPOT:
    case Constants.C_V_BSECDX_SPOT:
      return symbol;
    case Constants.C_V_MSX_DERIVATIVES:
    case Constants.C_V_MAPPED_MSX_DERIVATIVES:
      return derivative;
    case Constants.C_V_NSX_DERIVATIVES:
    case Constants.C_V_BSECDX_DERIVATIVES:
    case Constants.C_V_MAPPED_NSX_DERIVATIVES:
    case Constants.C_V_MAPPED_BSECDX_DERIVATIVES:
      return `${instrument} ${derivative}`;
  }
  return `${scrip.ExchangeName} ${instrument} ${symbol}`;
}

function inquiryStrike(scrip: fn_Scrip, segmentId: SegmentId): string {
  if (scrip.StrikePrice.includes('.')) return scrip.StrikePrice;
  const strike = Number(scrip.StrikePrice);
  const locator = Number(scrip.DecimalLocator) || 100;
  if (segmentId === Constants.C_V_BFX_DERIVATIVES)
    return (strike / locator).toFixed(GetPriceFormatterFromDecimalLocator(locator));
  if (scrip.InstrumentName.startsWith('OPT')) {
    if (segmentId === Constants.C_V_MSX_DERIVATIVES || segmentId === Constants.C_V_MAPPED_MSX_DERIVATIVES)
      return (strike / 10_000).toFixed(4);
    if (
      [
        Constants.C_V_NSX_DERIVATIVES,
        Constants.C_V_BSECDX_DERIVATIVES,
        Constants.C_V_MAPPED_NSX_DERIVATIVES,
        Constants.C_V_MAPPED_BSECDX_DERIVATIVES,
      ].includes(segmentId)
    )
      return ((strike * 100) / locator).toFixed(4);
  }
  return (strike / 100).toFixed(2);
}

const EQUITY_DERIVATIVES_SHORT = {
  FUTSTK: 'F STK',
  FUTIDX: 'F IDX',
  OPTSTK: 'O STK',
  OPTIDX: 'O IDX',
  other: '',
};
const OTHER_DERIVATIVES_SHORT = {
  FUTCOM: 'F COM',
  OPTCOM: 'O COM',
  FUTCUR: 'F CUR',
  OPTCUR: 'O CUR',
  FUTIDX: 'F IDX',
  OPTIDX: 'O IDX',
  FUTSTK: 'F STK',
  other: '',
};

const SHORT_INSTRUMENT_CODES = new Map<number, InstrumentCodes>([
  ...[...SHARE_SEGMENTS].map((id) => [id, { other: 'E' }] as const),
  [Constants.C_V_NSE_DERIVATIVES, { ...EQUITY_DERIVATIVES_SHORT, FUTIVX: 'F IVX' }],
  ...[Constants.C_V_BSE_DERIVATIVES, Constants.C_V_MSX_FAO].map(
    (id) => [id, EQUITY_DERIVATIVES_SHORT] as const,
  ),
  ...[
    Constants.C_V_MCX_SPOT,
    Constants.C_V_NCDEX_SPOT,
    Constants.C_V_UCX_SPOT,
    Constants.C_V_DGCX_SPOT,
    Constants.C_V_BFX_SPOT,
  ].map((id) => [id, { other: 'SPOT' }] as const),
  ...[Constants.C_V_MCX_DERIVATIVES, Constants.C_V_NCDEX_DERIVATIVES, Constants.C_V_NMCE_DERIVATIVES].map(
    (id) => [id, { other: 'F' }] as const,
  ),
  [Constants.C_V_NSEL_DERIVATIVES, { ...AUCTION_CODES, SPTCOM: 'SCOM', FUTCOM: 'F', other: '' }],
  [Constants.C_V_NSEL_SPOT, { other: 'COM' }],
  ...[Constants.C_V_MSX_SPOT, Constants.C_V_NSX_SPOT, Constants.C_V_BSECDX_SPOT].map(
    (id) => [id, { other: 'CUR' }] as const,
  ),
  ...[
    Constants.C_V_MSX_DERIVATIVES,
    Constants.C_V_BSECDX_DERIVATIVES,
    Constants.C_V_MAPPED_MSX_DERIVATIVES,
    Constants.C_V_MAPPED_BSECDX_DERIVATIVES,
  ].map((id) => [id, { OPTCUR: 'O CUR', other: 'F' }] as const),
  ...[Constants.C_V_NSX_DERIVATIVES, Constants.C_V_MAPPED_NSX_DERIVATIVES].map(
    (id) =>
      [
        id,
        {
          FUTCUR: 'F CUR',
          FUTIRD: 'F IRD',
          FUTIRT: 'F IRT',
          FUTIRC: 'F IRC',
          OPTCUR: 'O CUR',
          INDEX: 'IND',
          UNDCUR: 'U CUR',
          UNDIRD: 'U IRD',
          UNDIRT: 'U IRT',
          other: '',
        },
      ] as const,
  ),
  ...[
    Constants.C_V_UCX_DERIVATIVES,
    Constants.C_V_DGCX_DERIVATIVES,
    Constants.C_V_BFX_DERIVATIVES,
    Constants.C_V_MAPPED_UCX_DERIVATIVES,
    Constants.C_V_MAPPED_DGCX_DERIVATIVES,
    Constants.C_V_MAPPED_BFX_DERIVATIVES,
  ].map((id) => [id, OTHER_DERIVATIVES_SHORT] as const),
]);

const SPOT_WITHOUT_SERIES_SHORT: ReadonlySet<SegmentId> = new Set([
  ...SPOT_WITHOUT_SERIES,
  Constants.C_V_NSEL_SPOT,
]);

/** "N E EQ RELIANCE": exchange, instrument, series, symbol and the terms of the contract. */
export function ConvertToMappedSegmentMobile(scrip: ScripFields): string {
  const segmentId = segmentIdOf(scrip);
  const given = (value: Id | undefined) => (shown(value).trim().toUpperCase() === 'NA' ? '' : shown(value));
  const parts = [
    codeOf(SHORT_INSTRUMENT_CODES.get(segmentId), scrip.InstrumentName),
    SPOT_WITHOUT_SERIES_SHORT.has(segmentId) ? '' : given(scrip.Series),
  ].filter((part) => part !== '');
  const terms = [scrip.ExpiryDate, scrip.StrikePrice, scrip.OptionType]
    .map(given)
    .filter((part) => part !== '');
  return [segmentOf(segmentId)?.shortCode ?? '', ...parts, shown(scrip.Symbol), ...terms].join(' ');
}
