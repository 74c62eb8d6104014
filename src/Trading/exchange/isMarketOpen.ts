import { guarded } from '../../Common/failures';
import type { fn_HashTable } from '../../Common/HashTable';
import type { SegmentId } from '../../Common/segments';
import type { TagTable } from '../../communicator/fields';
import type { AuctionSession, ExchangeRules } from '../rules/types';
import { GetExchangeName } from '../scrips/segments';
import { GetMktStatusColor } from './statusTexts';
import { isOn, TRADED_SEGMENTS } from './tradedSegments';

/** One row of the market status screen. */
export interface fn_MktStatus {
  Exchange: string;
  Status: string;
  /** Style classes. */
  Color: string;
}

interface StatusRow {
  label: string;
  segment: SegmentId;
  /** Where a polled reply holds the text; without one it comes from the rules object there too. */
  tag?: number;
  isSpecialPreOpen?: true;
}

const ROWS: readonly StatusRow[] = [
  { label: 'NSE CASH', segment: 1, tag: 1 },
  { label: 'NSE DERIVATIVES', segment: 2, tag: 2 },
  { label: 'BSE CASH', segment: 3, tag: 3 },
  { label: 'BSE Special PreOpen', segment: 3, tag: 19, isSpecialPreOpen: true },
  { label: 'BSE DERIVATIVES', segment: 4, tag: 4 },
  { label: 'MCX DERIVATIVES', segment: 5, tag: 5 },
  { label: 'NCDEX FUTURES', segment: 7, tag: 7 },
  { label: 'NSEL SPTCOM', segment: 9, tag: 9 },
  { label: 'MCXSX CURRENCY', segment: 11, tag: 11 },
  { label: 'NSECDS', segment: 13 },
  { label: 'BSECDS', segment: 38 },
  { label: 'MCXSX EQ', segment: 15, tag: 15 },
  { label: 'MCXSX EQ Special PreOpen', segment: 15, tag: 92, isSpecialPreOpen: true },
  { label: 'MCXSX FAO', segment: 16, tag: 16 },
  { label: 'DSE EQ', segment: 17, tag: 17 },
  { label: 'NMCE FUTURES', segment: 18, tag: 18 },
  { label: 'BFX', segment: 25, tag: 25 },
  { label: 'UCX', segment: 19, tag: 91 },
  { label: 'NSE-OTS', segment: 33, tag: 33 },
];

const NO_STATUS = '-';
const AUCTION_SEGMENTS: Readonly<Record<string, number | undefined>> = { NSE: 1, MCX: 5, NSEL: 9 };

type FindRules = (exchange: string) => ExchangeRules | undefined;

/** What each allowed segment's market is doing. */
export class MarketStatusTable {
  private readonly texts = new Map<number, string>();
  private readonly specialPreOpens = new Map<number, string>();

  constructor(
    private readonly rulesOf: FindRules,
    private readonly allowed: () => fn_HashTable<string>,
  ) {}

  /** One record of a streamed message. */
  record(segmentId: string, marketType: string, flag: string, auctionSession: string | undefined): void {
    const rules = this.rulesOf(GetExchangeName(Number.parseInt(segmentId, 10)));
    rules?.PopulateMarketStatus(segmentId, marketType, flag, auctionSession);
  }

  /** Works every text out anew, from a polled reply when there is one, and lists the rows. */
  update(polled?: TagTable): fn_MktStatus[] {
    const rows: fn_MktStatus[] = [];
    for (const row of ROWS) {
      const rules = this.rulesOf(GetExchangeName(row.segment));
      if (!rules || !isOn(this.allowed(), row.segment)) continue;
      guarded('PopulateMarketStatusDictionary()', 'tr_ExchManager', undefined, () => {
        const status = polled && row.tag ? polledText(polled, row.tag) : reckonedText(rules, row);
        if (polled && row.isSpecialPreOpen) rules.SetSPOSStatus?.(status);
        (row.isSpecialPreOpen ? this.specialPreOpens : this.texts).set(row.segment, status);
        rows.push({ Exchange: row.label, Status: status, Color: GetMktStatusColor(status) });
      });
    }
    return rows;
  }

  /** "OPEN" where nobody tells. */
  statusOf(segmentId: SegmentId): string {
    const isFollowed = TRADED_SEGMENTS.some(({ id }) => id === segmentId);
    return this.texts.get(segmentId) ?? (isFollowed ? NO_STATUS : 'OPEN');
  }

  specialPreOpenOf(segmentId: SegmentId): string {
    return this.specialPreOpens.get(segmentId) ?? NO_STATUS;
  }

  /** The auction sessions of NSE, MCX or NSEL. A polling caller hands in what the server listed. */
  auctions(exchange: string, polled?: readonly Omit<AuctionSession, 'SessionType'>[]): AuctionSession[] {
    const segment = AUCTION_SEGMENTS[exchange];
    if (segment === undefined || !isOn(this.allowed(), segment)) return [];
    const rules = this.rulesOf(exchange);
    if (polled) rules?.SetAuctionSessions?.(polled);
    return rules?.GetAuctionStatusData?.() ?? [];
  }
}

function polledText(polled: TagTable, tag: number): string {
  return polled.value(tag) || NO_STATUS;
}

function reckonedText(rules: ExchangeRules, { segment, isSpecialPreOpen }: StatusRow): string {
  return (isSpecialPreOpen ? rules.GetSPOSStatus?.() : rules.GetStatus(segment)) ?? NO_STATUS;
}
