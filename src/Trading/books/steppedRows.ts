import type { ScreenScope } from '../../framework/types';

const FIRST_ROWS = 7;

/** Rows that have all come, of which a phone shows the first ones and one more with each step of its list. */
export class SteppedRows<Row> {
  /** Those that pass the filter. */
  FrontData: readonly Row[] = [];
  private steps = 0;

  constructor(readonly ScreenScope: ScreenScope) {}

  get ItemsToDisplay(): readonly Row[] {
    return this.FrontData.slice(0, FIRST_ROWS + this.steps);
  }

  get noMoreItemsAvailable(): boolean {
    return FIRST_ROWS + this.steps >= this.FrontData.length;
  }

  readonly LoadMore = (): void => {
    if (!this.noMoreItemsAvailable) this.steps++;
    this.ScreenScope.endLoadMore();
  };

  /** Another list: what the client has scrolled through is none of it. */
  protected startAnew(): void {
    this.steps = 0;
  }
}
