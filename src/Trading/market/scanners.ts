import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { PagedList } from '../../Common/pagedList';
import type { SegmentId } from '../../Common/segments';
import type { ScreenScope } from '../../framework/types';
import { type ScannedShare, scanned, scansOffered } from '../../Services/content/scanners';
import { hasContent } from '../../Services/content/vendors';
import { afterPause } from '../charts/afterPause';
import { sameScrip } from '../scrips/scrip';
import { GetExchangeName, GetMappedMarketSegmentId, type MappedSegmentId } from '../scrips/segments';
import { hasPricesHere } from './allowedSegments';

/** What opens the same list again. */
export interface ScanSelection {
  scan?: string;
  segment?: SegmentId;
}

const { C_V_NSE_CASH, C_V_BSE_CASH } = Constants;

/** The broker lists the exchanges of guests by themselves. */
const isForUser = (mappedSegment: MappedSegmentId): boolean =>
  Global.User.QCToken === ''
    ? Global.CommonMethods.IsGuestExchangeAllowed(mappedSegment)
    : hasPricesHere(mappedSegment);

/** Shares that stand out today, as the content vendor finds them: one list at a time, asked for again every minute. */
export class Scanner {
  readonly scans: readonly string[];
  /** The exchanges whose prices this client or guest has. */
  readonly markets: readonly { Name: string; Value: number }[];
  scan: string;
  segment: SegmentId;
  readonly List: PagedList<ScannedShare>;
  private shown: readonly ScannedShare[] = [];
  private endRenewals = () => {};

  constructor(
    private readonly Scope: ScreenScope,
    { scan = '', segment = -1 }: ScanSelection,
  ) {
    this.scans = scansOffered();
    this.markets = [C_V_NSE_CASH, C_V_BSE_CASH]
      .filter((id) => isForUser(GetMappedMarketSegmentId(id)))
      .map((Value) => ({ Name: GetExchangeName(Value), Value }));
    this.scan = this.scans.includes(scan) ? scan : this.scans[0]!;
    this.segment =
      (this.markets.find(({ Value }) => Value === segment) ?? this.markets[0])?.Value ?? C_V_NSE_CASH;
    this.List = new PagedList(scanned(this.scan, this.segment), () => this.show());
  }

  get isOffered(): boolean {
    return hasContent('markets') && this.markets.length > 0;
  }

  Activate(): void {
    if (!this.isOffered) return;
    void this.Refresh();
    const period = Global.Constants.C_I_TIMER_PERIOD_IN_MILLISEC;
    const renewal = this.Scope.every(period, () => void this.renew());
    const endPauses = afterPause(() => this.renew(), period);
    this.endRenewals = () => {
      renewal.cancel();
      endPauses();
    };
  }

  Deactivate(): void {
    this.endRenewals();
  }

  /** False without an answer. */
  private async renew(): Promise<boolean> {
    // a row that stands open would move away under the client's finger, or out of the list
    if (this.shown.some(({ Visible }) => Visible)) return true;
    await this.Refresh();
    return this.List.state !== 'failed';
  }

  choose(choice: ScanSelection): void {
    Object.assign(this, choice);
    void this.List.ask(scanned(this.scan, this.segment));
  }

  readonly Refresh = (): Promise<void> => this.List.renew();

  /** The row that the client has opened stays open. */
  private show(): void {
    const open = this.shown.find(({ Visible }) => Visible)?.ScripDetail.ScripDet;
    this.shown = this.List.rows;
    for (const row of this.shown)
      row.Visible = open !== undefined && sameScrip(row.ScripDetail.ScripDet, open);
    this.Scope.refresh();
  }

  /** No other row stays open. */
  toggle(shown: ScannedShare): void {
    for (const row of this.shown) row.Visible = row === shown && !row.Visible;
  }
}
