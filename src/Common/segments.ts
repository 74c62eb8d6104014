import { Constants } from './constants';
import type { MappedSegmentId, SegmentId, segments } from './constants/segments';

import { readNumber } from './numbers';

export type { MappedSegmentId, SegmentId } from './constants/segments';

/**
 * Every exchange segment has two numbers: the market id of scrip records and requests, and the mapped id,
 * the server's bit, of which masks of allowed segments are made. 8, 16 and 32 name different segments in
 * the two numberings, so each converter reads its argument in its own. Prices, validities and lots of a segment stand
 * in `segmentTerms`.
 */
export interface Segment {
  market: SegmentId;
  mapped: MappedSegmentId;
  exchange: string;
  description: string;
  /** Style class of the exchange badge. */
  badge: string;
  /** How one-line scrip descriptions name the exchange. */
  code: string;
  /** The same in the short scrip text. */
  shortCode: string;
}

/** Exchange, description, badge, code and short code, by the name of the segment in the constants. */
const SEGMENTS = {
  NSE_CASH: ['NSE', 'NSE CASH', 'nse', 'NSE', 'N'],
  NSE_DERIVATIVES: ['NSE', 'NSE DERIVATIVES', 'nse', 'NSE', 'N'],
  BSE_CASH: ['BSE', 'BSE CASH', 'bse', 'BSE', 'B'],
  BSE_DERIVATIVES: ['BSE', 'BSE DERIVATIVES', 'bse', 'BSE', 'B'],
  MCX_DERIVATIVES: ['MCX', 'MCX DERIVATIVES', 'mcx', 'MCX', 'MCX'],
  MCX_SPOT: ['MCX', 'MCX DERIVATIVES', 'mcx', 'MCX', 'MCX'],
  NCDEX_DERIVATIVES: ['NCDEX', 'NCDEX FUTURES', 'ncdex', 'NDX', 'NDX'],
  NCDEX_SPOT: ['NCDEX', 'NCDEX FUTURES', 'ncdex', 'NDX', 'NDX'],
  NSEL_DERIVATIVES: ['NSEL', 'NSEL SPTCOM', 'nse', 'NSL', 'NSL'],
  NSEL_SPOT: ['NSEL', 'NSEL SPTCOM', 'nse', 'NSL', 'NSL'],
  MSX_DERIVATIVES: ['MSE', 'MSEI CURRENCY', 'ncdex', 'MSX', 'MCXSX'],
  MSX_SPOT: ['MSE', '', 'ncdex', 'MSX', 'MCXSX'],
  MSX_CASH: ['MSE', 'MSEI CASH', 'ncdex', 'MSX', 'MCXSX'],
  MSX_FAO: ['MSE', 'MSEI DERIVATIVES', 'ncdex', 'MSX', 'MCXSX'],
  NSX_DERIVATIVES: ['NSECDS', 'NSECDS', 'nse', 'NSECDS', 'NSECDS'],
  NSX_SPOT: ['NSECDS', 'NSECDS', 'nse', 'NSECDS', 'NSECDS'],
  DSE_CASH: ['DSE', 'DSE EQUITIES', 'nse', 'DSE', 'DSE'],
  NMCE_DERIVATIVES: ['NMCE', 'NMCE FUTURES', 'nmce', 'NMCE', 'NMCE'],
  UCX_DERIVATIVES: ['UCX', 'UCX FUTURES', 'nse', '', 'UCX'],
  UCX_SPOT: ['UCX', 'UCX FUTURES', 'nse', '', 'UCX'],
  DGCX_DERIVATIVES: ['DGCX', 'DGCX', 'nse', 'DGCX', 'DGCX'],
  DGCX_SPOT: ['DGCX', 'DGCX', 'nse', 'DGCX', 'DGCX'],
  BFX_DERIVATIVES: ['BFX', 'BFX', 'nse', '', 'BFX'],
  BFX_SPOT: ['BFX', 'BFX', 'nse', '', 'BFX'],
  DFM_CASH: ['DFM', 'DFM CASH', 'nse', 'DFM', 'DFM'],
  ADX_CASH: ['ADX', 'ADX CASH', 'nse', 'ADX', 'ADX'],
  OFS_IPO_BONDS: ['NSE-OTS', 'NSE-OTS', 'nse', 'NSE-OTS', 'NSE-OTS'],
  BSECDX_DERIVATIVES: ['BSECDS', 'BSECDS', 'bse', 'BSECDS', 'BSECDS'],
  BSECDX_SPOT: ['BSECDS', 'BSECDS', 'bse', 'BSECDS', 'BSECDS'],
} as const;

/** By its constants: the market id is `C_V_` with this name, the mapped id `C_V_MAPPED_`. */
export type SegmentName = keyof typeof SEGMENTS;

const byMarketId = new Map<SegmentId, Segment>();
const marketByMappedId = new Map<MappedSegmentId, SegmentId>();
for (const name of Object.keys(SEGMENTS) as SegmentName[]) {
  const [exchange, description, badge, code, shortCode] = SEGMENTS[name];
  const market = Constants[`C_V_${name}`];
  const mapped = Constants[`C_V_MAPPED_${name}`];
  byMarketId.set(market, { market, mapped, exchange, description, badge, code, shortCode });
  marketByMappedId.set(mapped, market);
}

/** Shares, and the bids for new ones. */
export const SHARE_SEGMENTS: ReadonlySet<SegmentId> = new Set([
  Constants.C_V_NSE_CASH,
  Constants.C_V_BSE_CASH,
  Constants.C_V_MSX_CASH,
  Constants.C_V_DSE_CASH,
  Constants.C_V_DFM_CASH,
  Constants.C_V_ADX_CASH,
  Constants.C_V_OFS_IPO_BONDS,
]);

/** Segments of three exchanges that clear together: their id is the same in both numberings. */
const COMBINED: ReadonlySet<number> = new Set([
  Constants.C_V_COMBINED_CASH,
  Constants.C_V_COMBINED_FNO,
  Constants.C_V_COMBINED_CDS,
]);

/** Also over several exchanges together. What is delivered there lies in a depository account. */
export const isOfShares = (segmentId: unknown): boolean =>
  SHARE_SEGMENTS.has(Number(segmentId)) || Number(segmentId) === Constants.C_V_COMBINED_CASH;

const DERIVATIVES_AND_CASH = [
  [Constants.C_V_NSE_DERIVATIVES, Constants.C_V_NSE_CASH],
  [Constants.C_V_BSE_DERIVATIVES, Constants.C_V_BSE_CASH],
  [Constants.C_V_MSX_FAO, Constants.C_V_MSX_CASH],
] as const;

const WITH_SPOT = ['MCX', 'NCDEX', 'NSEL', 'MSX', 'NSX', 'UCX', 'DGCX', 'BFX', 'BSECDX'] as const;

const underlyingSegment = new Map<SegmentId, SegmentId>(DERIVATIVES_AND_CASH);
const derivativesOfSpot = new Map<string, string>();
for (const name of WITH_SPOT) {
  underlyingSegment.set(Constants[`C_V_${name}_DERIVATIVES`], Constants[`C_V_${name}_SPOT`]);
  derivativesOfSpot.set(
    String(Constants[`C_V_MAPPED_${name}_SPOT`]),
    String(Constants[`C_V_MAPPED_${name}_DERIVATIVES`]),
  );
}

/** No reply names these spot segments by their mapped id. */
const MAPPED_SPOT_WITHOUT_MARKET: ReadonlySet<MappedSegmentId> = new Set([
  Constants.C_V_MAPPED_UCX_SPOT,
  Constants.C_V_MAPPED_DGCX_SPOT,
  Constants.C_V_MAPPED_BFX_SPOT,
]);

export function segmentOf(marketId: SegmentId): Segment | undefined {
  return byMarketId.get(marketId);
}

export function GetExchangeName(MktSegId: SegmentId): string {
  return byMarketId.get(MktSegId)?.exchange ?? '';
}

export function GetExchangeNameDesc(MktSegId: SegmentId): string {
  return byMarketId.get(MktSegId)?.description ?? '';
}

export function GetExchangeColor(MktSegId: SegmentId): string {
  return byMarketId.get(MktSegId)?.badge ?? 'nse';
}

/** Market id to mapped id. `ExcludeSpotSeg` is for adding up masks: what has no bit of its own counts 0. */
export function GetMappedMarketSegmentId(MktSegId: SegmentId, ExcludeSpotSeg = false): MappedSegmentId {
  const mapped = byMarketId.get(MktSegId)?.mapped ?? sameInBoth(MktSegId);
  if (!ExcludeSpotSeg) return mapped ?? -1;
  return mapped === undefined || isSpotBesideItsBit(MktSegId, mapped) ? 0 : mapped;
}

/** The id of combined segments in the other numbering. */
function sameInBoth(segmentId: number): number | undefined {
  return COMBINED.has(segmentId) ? segmentId : undefined;
}

function isSpotBesideItsBit(marketId: SegmentId, mapped: MappedSegmentId): boolean {
  return mapped > 1 && mapped % 2 === 1 && !COMBINED.has(marketId);
}

/** Mapped id to market id, -1 for what is none. */
export function GetMarketSegmentID(MapMktSegId: MappedSegmentId): SegmentId {
  if (MAPPED_SPOT_WITHOUT_MARKET.has(MapMktSegId)) return -1;
  return marketByMappedId.get(MapMktSegId) ?? sameInBoth(MapMktSegId) ?? -1;
}

/** Mapped id to market id where every row must have a segment: NSE cash for what is none. */
export function ConvertFromMappedSegmentIdToNormal(MapMktSegId: MappedSegmentId): SegmentId {
  return marketByMappedId.get(MapMktSegId) ?? 1;
}

/** The segment that trades or quotes the underlying of a derivatives segment, -1 where there is none. */
export function GetSpotMarketSegmentId(MktSegId: SegmentId): SegmentId {
  return underlyingSegment.get(MktSegId) ?? -1;
}

/** A spot segment is allowed when its derivatives segment is. Mapped ids as text; others come back unchanged. */
export function GetSpotFutureSegmentId(MapMktSegId: string): string {
  return derivativesOfSpot.get(MapMktSegId) ?? MapMktSegId;
}

export function isCombinedMktSegId(SegmentId: number | string): boolean {
  return COMBINED.has(Number(SegmentId));
}

type MarketSegment = keyof typeof segments extends infer Name
  ? Name extends `C_V_${infer Segment}`
    ? Segment
    : never
  : never;

/** Market segments by the names of their constants: `segmentSet('NSE_CASH', 'BSE_CASH').has('3')`. */
export function segmentSet(...names: MarketSegment[]): { has(segmentId: unknown): boolean } {
  const ids = new Set<number | undefined>(names.map((name) => Constants[`C_V_${name}`]));
  return { has: (segmentId) => ids.has(readNumber(segmentId)) };
}
