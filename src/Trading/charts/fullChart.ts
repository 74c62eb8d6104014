import type { ListState } from '../../Common/pagedList';
import type { ScreenScope } from '../../framework/types';
import type { FeedBar, fn_TVChartJSAPI, Resolution } from './datafeed';
import { type Candle, candlesOf, isMinutes } from './resolutions';

/** Between the feed, which has minutes and days, and a chart that is drawn in any resolution. */
export class FeedChart {
  state: ListState = 'loading';
  candles: readonly Candle[] = [];

  constructor(
    private readonly scope: Pick<ScreenScope, 'refresh'>,
    private readonly feed: fn_TVChartJSAPI,
    public resolution: Resolution,
  ) {
    this.choose(resolution);
  }

  /** An answer for a resolution that the client has left again is dropped. */
  choose(resolution: Resolution): void {
    this.resolution = resolution;
    this.show('loading', []);
    const ifWanted =
      <T>(task: (value: T) => void) =>
      (value: T) => {
        if (resolution === this.resolution) task(value);
      };
    void this.feed.getBars(
      undefined,
      isMinutes(resolution) ? '1' : 'D',
      0,
      0,
      ifWanted((bars: readonly FeedBar[]) =>
        this.show(bars.length > 0 ? 'shown' : 'empty', candlesOf(resolution, bars)),
      ),
      ifWanted(() => this.show('failed', [])),
      true,
    );
  }

  private show(state: ListState, candles: readonly Candle[]): void {
    this.state = state;
    this.candles = candles;
    this.scope.refresh();
  }
}
