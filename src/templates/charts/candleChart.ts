import type { Chart } from 'klinecharts';
import { html, type TemplateResult } from 'lit-html';
import { define } from '../../framework/element';
import type { fn_BasicChartModel } from '../../Trading/charts/basicChart';
import { type Bar, INTRADAY, timeText } from '../../Trading/charts/chartData';
import { candlesOf } from '../../Trading/charts/resolutions';
import { openCandles, showCandles } from './candles';

/** How the axis names the days of a range. */
const DAY_MASKS: Record<number, string> = { 5: 'dd mmm', 30: 'dd mmm', 0: 'yyyy' };

const Base = (globalThis.HTMLElement ?? class {}) as typeof HTMLElement;

class CandleChartElement extends Base {
  private model!: fn_BasicChartModel;
  private shown: readonly Bar[] | undefined;
  private opened: Promise<Chart> | undefined;

  /** The bars belong to what the model has chosen: both change together. */
  set view(model: fn_BasicChartModel) {
    this.model = model;
    if (this.isConnected) void this.show();
  }

  connectedCallback(): void {
    void this.show();
  }

  disconnectedCallback(): void {
    void this.opened?.then(async (chart) => (await import('klinecharts')).dispose(chart));
    this.opened = this.shown = undefined;
  }

  private async show(): Promise<void> {
    const { m_ScripObject, decimals } = this.model;
    this.opened ??= openCandles(this, {
      name: m_ScripObject.DisplaySymbol,
      decimals,
      timeText: (time, isAxis) => timeText(time, this.mask(isAxis)),
    });
    const chart = await this.opened;
    const { OHLC_Data: bars, chartdatatype } = this.model;
    if (bars === this.shown || !this.isConnected) return;
    this.shown = bars;
    showCandles(chart, candlesOf(bars.toReversed(), chartdatatype));
    chart.setZoomEnabled(bars.length > 30);
  }

  private mask(isAxis: boolean): string {
    const { chartdatatype, HistoricDataCount } = this.model;
    if (chartdatatype === INTRADAY) return isAxis ? 'HH:MM' : 'dd mmm yyyy, HH:MM';
    return (isAxis && DAY_MASKS[HistoricDataCount]) || 'dd mmm yyyy';
  }
}

define('candle-chart', CandleChartElement);

/** The bars of the basic chart as candles. */
export const candleChart = (model: fn_BasicChartModel): TemplateResult =>
  html`<candle-chart class="charted-candles" .view=${model}></candle-chart>`;
