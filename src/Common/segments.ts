/**
 * Every exchange segment has two numbers: the market id of scrip records and requests, and the mapped id,
 * the server's bit, of which masks of allowed segments are made. 8, 16 and 32 name different segments in
 * the two numberings, so each converter reads its argument in its own.
 */
export interface Segment {
  market: number;
  mapped: number;
  exchange: string;
  description: string;
  /** Style class of the exchange badge. */
  badge: string;
  /** How one-line scrip descriptions name the exchange. */
  code: string;
  /** The same in the short scrip text. */
  shortCode: string;
}

const segment = (
  market: number,
  mapped: number,
  exchange: string,
  description: string,
  badge: string,
  code = exchange,
  shortCode = code,
): Segment => ({ market, mapped, exchange, description, badge, code, shortCode });

const SEGMENTS: readonly Segment[] = [
  segment(1, 1, 'NSE', 'NSE CASH', 'nse', 'NSE', 'N'),
  segment(2, 2, 'NSE', 'NSE DERIVATIVES', 'nse', 'NSE', 'N'),
  segment(3, 8, 'BSE', 'BSE CASH', 'bse', 'BSE', 'B'),
  segment(4, 4, 'BSE', 'BSE DERIVATIVES', 'bse', 'BSE', 'B'),
  segment(5, 16, 'MCX', 'MCX DERIVATIVES', 'mcx'),
  segment(6, 32, 'MCX', 'MCX DERIVATIVES', 'mcx'),
  segment(7, 64, 'NCDEX', 'NCDEX FUTURES', 'ncdex', 'NDX'),
  segment(8, 128, 'NCDEX', 'NCDEX FUTURES', 'ncdex', 'NDX'),
  segment(9, 256, 'NSEL', 'NSEL SPTCOM', 'nse', 'NSL'),
  segment(10, 257, 'NSEL', 'NSEL SPTCOM', 'nse', 'NSL'),
  segment(11, 1024, 'MSE', 'MSEI CURRENCY', 'ncdex', 'MSX', 'MCXSX'),
  segment(12, 1025, 'MSE', '', 'ncdex', 'MSX', 'MCXSX'),
  segment(13, 2048, 'NSECDS', 'NSECDS', 'nse'),
  segment(14, 2049, 'NSECDS', 'NSECDS', 'nse'),
  segment(15, 512, 'MSE', 'MSEI CASH', 'ncdex', 'MSX', 'MCXSX'),
  segment(16, 4096, 'MSE', 'MSEI DERIVATIVES', 'ncdex', 'MSX', 'MCXSX'),
  segment(17, 8192, 'DSE', 'DSE EQUITIES', 'nse'),
  segment(18, 16384, 'NMCE', 'NMCE FUTURES', 'nmce'),
  segment(19, 32768, 'UCX', 'UCX FUTURES', 'nse', '', 'UCX'),
  segment(20, 32769, 'UCX', 'UCX FUTURES', 'nse', '', 'UCX'),
  segment(21, 65536, 'DGCX', 'DGCX', 'nse'),
  segment(22, 65537, 'DGCX', 'DGCX', 'nse'),
  segment(25, 262144, 'BFX', 'BFX', 'nse', '', 'BFX'),
  segment(26, 262145, 'BFX', 'BFX', 'nse', '', 'BFX'),
  segment(31, 524288, 'DFM', 'DFM CASH', 'nse'),
  segment(32, 1048576, 'ADX', 'ADX CASH', 'nse'),
  segment(33, 536870912, 'NSE-OTS', 'NSE-OTS', 'nse'),
  segment(38, 268435456, 'BSECDS', 'BSECDS', 'bse'),
  segment(39, 268435457, 'BSECDS', 'BSECDS', 'bse'),
];

/** Cash, equity derivatives and currency derivatives of three exchanges together: the same id in both numberings. */
const COMBINED: ReadonlySet<number> = new Set([521, 4102, 268438528]);

const DERIVATIVES_AND_CASH = [
  [2, 1],
  [4, 3],
  [16, 15],
] as const;

const DERIVATIVES_AND_SPOT = [
  [5, 6],
  [7, 8],
  [9, 10],
  [11, 12],
  [13, 14],
  [19, 20],
  [21, 22],
  [25, 26],
  [38, 39],
] as const;

const byMarketId = new Map(SEGMENTS.map((row) => [row.market, row]));
const marketByMappedId = new Map(SEGMENTS.map((row) => [row.mapped, row.market]));
const underlyingSegment = new Map<number, number>([...DERIVATIVES_AND_CASH, ...DERIVATIVES_AND_SPOT]);
const derivativesOfSpot = new Map(
  DERIVATIVES_AND_SPOT.map(([derivatives, spot]) => [mappedText(spot), mappedText(derivatives)]),
);
const mappedSpotOfNoUse: ReadonlySet<number> = new Set([32769, 65537, 262145]);

function mappedText(marketId: number): string {
  return String(byMarketId.get(marketId)?.mapped);
}

export function segmentOf(marketId: number): Segment | undefined {
  return byMarketId.get(marketId);
}

export function GetExchangeName(MktSegId: number): string {
  return byMarketId.get(MktSegId)?.exchange ?? '';
}

export function GetExchangeNameDesc(MktSegId: number): string {
  return byMarketId.get(MktSegId)?.description ?? '';
}

export function GetExchangeColor(MktSegId: number): string {
  return byMarketId.get(MktSegId)?.badge ?? 'nse';
}

/** Market id to mapped id. `ExcludeSpotSeg` is for adding up masks: what has no bit of its own counts 0. */
export function GetMappedMarketSegmentId(MktSegId: number, ExcludeSpotSeg = false): number {
  const mapped = byMarketId.get(MktSegId)?.mapped ?? (COMBINED.has(MktSegId) ? MktSegId : undefined);
  if (!ExcludeSpotSeg) return mapped ?? -1;
  return mapped === undefined || isSpotBesideItsBit(MktSegId, mapped) ? 0 : mapped;
}

function isSpotBesideItsBit(marketId: number, mapped: number): boolean {
  return mapped > 1 && mapped % 2 === 1 && !COMBINED.has(marketId);
}

/** Mapped id to market id, -1 for what is none. */
export function GetMarketSegmentID(MapMktSegId: number): number {
  if (COMBINED.has(MapMktSegId)) return MapMktSegId;
  return mappedSpotOfNoUse.has(MapMktSegId) ? -1 : (marketByMappedId.get(MapMktSegId) ?? -1);
}

/** Mapped id to market id where every row must have a segment: NSE cash for what is none. */
export function ConvertFromMappedSegmentIdToNormal(MapMktSegId: number): number {
  return marketByMappedId.get(MapMktSegId) ?? 1;
}

/** The segment that trades or quotes the underlying of a derivatives segment, -1 where there is none. */
export function GetSpotMarketSegmentId(MktSegId: number): number {
  return underlyingSegment.get(MktSegId) ?? -1;
}

/** Spot segments are allowed when their derivatives segment is: mapped ids as text, others come back unchanged. */
export function GetSpotFutureSegmentId(MapMktSegId: string): string {
  return derivativesOfSpot.get(MapMktSegId) ?? MapMktSegId;
}

export function isCombinedMktSegId(SegmentId: number | string): boolean {
  return COMBINED.has(Number(SegmentId));
}
