import { FollowedScrips, type fn_MWData, onChannel } from '../watchlist/priceRows';

/** The rows of a long list that the client sees. Their last prices come besides, quicker than full quotes. */
export class RowsInView {
  private rows = new Set<fn_MWData>();
  private readonly followed = new FollowedScrips(onChannel('LTLREQ'));
  private isDue = false;
  private isLive = false;

  start(): void {
    this.isLive = true;
    this.follow();
  }

  /** Rows still come into view while their screen leaves. */
  stop(): void {
    this.isLive = false;
    this.rows.clear();
    this.follow();
  }

  /** A row has come into view or left it; several do so at a time. */
  change(row: fn_MWData, isInView: boolean): void {
    if (isInView) this.rows.add(row);
    else this.rows.delete(row);
    if (this.isDue) return;
    this.isDue = true;
    queueMicrotask(() => {
      this.isDue = false;
      this.follow();
    });
  }

  /** The list has other rows, or another order: the same places stay in view. */
  move(before: readonly fn_MWData[], after: readonly fn_MWData[]): void {
    this.rows = new Set(after.filter((_, place) => this.rows.has(before[place]!)));
    this.follow();
  }

  private follow(): void {
    const rows = this.isLive ? [...this.rows] : [];
    this.followed.follow(rows.map((row) => row.ScripDetail.ScripDet));
  }
}
