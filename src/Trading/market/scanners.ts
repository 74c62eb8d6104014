import { Constants } from '../../Common/constants';
import { PagedList } from '../../Common/pagedList';
import type { SegmentId } from '../../Common/segments';
import type { ScreenScope } from '../../framework/types';
import { type ScannedShare, scanned, scansOffered } from '../../Services/content/scanners';
import { GetExchangeName, GetMappedMarketSegmentId } from '../scrips/segments';
import { isAllowedHere } from './allowedSegments';

/** What opens the same list again. */
export interface ScanSelection {
  scan?: string;
  segment?: SegmentId;
}

const { C_V_NSE_CASH, C_V_BSE_CASH } = Constants;

/** Shares that stand out today, as the content vendor finds them: one list at a time. */
export class Scanner {
  readonly scans: readonly string[];
  /** The exchanges that this client sees. */
  readonly markets: readonly { Name: string; Value: number }[];
  scan: string;
  segment: SegmentId;
  readonly List: PagedList<ScannedShare>;

  constructor(Scope: ScreenScope, { scan = '', segment = -1 }: ScanSelection) {
    this.scans = scansOffered();
    this.markets = [C_V_NSE_CASH, C_V_BSE_CASH]
      .filter((id) => isAllowedHere(GetMappedMarketSegmentId(id)))
      .map((Value) => ({ Name: GetExchangeName(Value), Value }));
    this.scan = this.scans.includes(scan) ? scan : this.scans[0]!;
    this.segment =
      (this.markets.find(({ Value }) => Value === segment) ?? this.markets[0])?.Value ?? C_V_NSE_CASH;
    this.List = new PagedList(scanned(this.scan, this.segment), () => Scope.refresh());
  }

  choose(choice: ScanSelection): void {
    Object.assign(this, choice);
    void this.List.ask(scanned(this.scan, this.segment));
  }

  readonly Refresh = (): Promise<void> => this.List.renew();

  /** No other row stays open. */
  toggle(shown: ScannedShare): void {
    for (const row of this.List.rows) row.Visible = row === shown && !row.Visible;
  }
}
