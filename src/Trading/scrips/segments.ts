import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import type { fn_HashTable } from '../../Common/HashTable';
import { numberOr, sameId } from '../../Common/numbers';
import type { MappedSegmentId, SegmentId } from '../../Common/segments';
import { GetMappedMarketSegmentId, segmentOf } from '../../Common/segments';
import { lotSegments } from '../../Common/segmentTerms';

export * from '../../Common/segments';

/** The order of the exchange lists on the screens. */
const LISTED = [
  Constants.C_V_NSE_CASH,
  Constants.C_V_NSE_DERIVATIVES,
  Constants.C_V_BSE_CASH,
  Constants.C_V_BSE_DERIVATIVES,
  Constants.C_V_MCX_DERIVATIVES,
  Constants.C_V_NCDEX_DERIVATIVES,
  Constants.C_V_NSEL_DERIVATIVES,
  Constants.C_V_MSX_DERIVATIVES,
  Constants.C_V_MSX_CASH,
  Constants.C_V_MSX_FAO,
  Constants.C_V_DSE_CASH,
  Constants.C_V_NMCE_DERIVATIVES,
  Constants.C_V_NSX_DERIVATIVES,
  Constants.C_V_BSECDX_DERIVATIVES,
  Constants.C_V_UCX_DERIVATIVES,
  Constants.C_V_DGCX_DERIVATIVES,
  Constants.C_V_BFX_DERIVATIVES,
  Constants.C_V_OFS_IPO_BONDS,
  Constants.C_V_ADX_CASH,
  Constants.C_V_DFM_CASH,
];

export interface AllowedSegment {
  ExchangeDesc: string;
  MappedMarketSegmentId: MappedSegmentId;
  MarketSegmentId: SegmentId;
}

/** The segments that the login switched "ON", keyed by market segment id. */
export function GetExchangeswithMappedSegmentId(allowed: fn_HashTable<string>): AllowedSegment[] {
  return LISTED.filter((id) => allowed.getItem(id) === 'ON').map((id) => ({
    ExchangeDesc: segmentOf(id)?.description ?? '',
    MappedMarketSegmentId: GetMappedMarketSegmentId(id),
    MarketSegmentId: id,
  }));
}

const SPAN_MARGIN: readonly (readonly [marketId: SegmentId, description: string])[] = [
  [Constants.C_V_NSE_DERIVATIVES, 'NSE F&O'],
  [Constants.C_V_BSE_DERIVATIVES, 'BSE F&O'],
  [Constants.C_V_MCX_DERIVATIVES, 'MCX'],
  [Constants.C_V_NCDEX_DERIVATIVES, 'NCDEX'],
  [Constants.C_V_MSX_DERIVATIVES, 'MCXSX CURR'],
  [Constants.C_V_NSX_DERIVATIVES, 'NSECDS'],
  [Constants.C_V_BSECDX_DERIVATIVES, 'BSECDS'],
  [Constants.C_V_UCX_DERIVATIVES, 'UCX'],
  [Constants.C_V_DGCX_DERIVATIVES, 'DGCX'],
  [Constants.C_V_BFX_DERIVATIVES, 'BFX'],
  [Constants.C_V_MSX_FAO, 'MCXSX F&O'],
];

/** Exchanges whose margins can be calculated; "ALL" joins them when the five main ones are allowed. */
export function AllowedExchForSpanMargin(allowed: fn_HashTable<string>): AllowedSegment[] {
  const isOn = (id: SegmentId) => allowed.getItem(id) === 'ON';
  const exchanges: (readonly [SegmentId, string])[] = SPAN_MARGIN.filter(([id]) => isOn(id));
  if (
    [
      Constants.C_V_NSE_DERIVATIVES,
      Constants.C_V_BSE_DERIVATIVES,
      Constants.C_V_MCX_DERIVATIVES,
      Constants.C_V_NCDEX_DERIVATIVES,
      Constants.C_V_MSX_DERIVATIVES,
    ].every(isOn)
  )
    exchanges.push([0, 'ALL']);
  return exchanges.map(([id, description]) => ({
    ExchangeDesc: description,
    MappedMarketSegmentId: GetMappedMarketSegmentId(id),
    MarketSegmentId: id,
  }));
}

/** Market ids whose quantities and volumes count in lots. */
export function GetMktSegmentsHavingLots(): string[] {
  return [...lotSegments('orders'), Constants.C_V_GBOT_DERIVATIVES].map(String);
}

/** The mask of mapped segments on which the client has a facility. */
export function GetAllowedSegmentFromClientFacility(facility: string): number {
  const row = Global.User.ClientfacilityDic?.getItem(facility);
  return row === undefined || sameId(row.nBitValue, 0) ? 0 : numberOr(row.nAllowedSegment, 0);
}
