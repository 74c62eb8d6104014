import type { Chart } from 'klinecharts';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { logFailure } from '../../Common/failures';
import { placeholder } from '../../framework';
import { define } from '../../framework/element';
import { timeText } from '../../Trading/charts/chartData';
import type { Candle } from '../../Trading/charts/resolutions';
import { fitCandles, keepScale, openCandles, recolour, showCandles } from './candles';

export interface CandleChartOptions {
  name: string;
  decimals: number;
  /** What is drawn. It is read when it is another object than before. */
  bars: object;
  candles: () => readonly Candle[];
  /** How times read on the axis and where the client has tapped: "HH:MM", "dd mmm yyyy". */
  axis: string;
  moment: string;
  /** Pixels of a candle below which older ones start out of sight. */
  narrowest?: number;
  /** So many times as wide as in the whole range a pinch makes a candle; 1 leaves it as it is. Else as he likes. */
  widest?: number;
  opened?: (chart: Chart) => void;
}

/** After the last movement: who pans sees where he is, and each frame is needed for the picture. */
const AT_REST_MS = 150;

const DOUBLE_TAP_MS = 350;
/** A finger that has moved further has not tapped there. */
const TAP_PX = 25;

const isNear = (one: PointerEvent, other: PointerEvent | undefined): boolean =>
  other !== undefined &&
  one.timeStamp - other.timeStamp < DOUBLE_TAP_MS &&
  Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY) < TAP_PX;

const Base = (globalThis.HTMLElement ?? class {}) as typeof HTMLElement;

class CandleChartElement extends Base {
  private options!: CandleChartOptions;
  private bars: object | undefined;
  private opened: Promise<Chart | undefined> | undefined;
  private atRest: ReturnType<typeof setTimeout> | undefined;
  private down: PointerEvent | undefined;
  private tap: PointerEvent | undefined;
  private width = 0;
  /** Until there is a chart. */
  private readonly instead = document.createElement('div');
  /** A phone that is turned shows the whole range again. */
  private readonly turned = new ResizeObserver(() => {
    const before = this.width;
    this.width = this.clientWidth;
    if (before > 0 && before !== this.width) void this.fit();
  });

  private readonly scheme = matchMedia('(prefers-color-scheme: dark)');
  private readonly recolour = async () => {
    const chart = await this.opened;
    if (chart) recolour(chart, this);
  };

  constructor() {
    super();
    this.instead.className = 'instead-of-chart';
    // the chart keeps clicks for itself
    this.addEventListener('pointerdown', (event) => {
      this.down = event.isPrimary ? event : undefined;
    });
    this.addEventListener('pointerup', (event) => {
      const isTap = isNear(event, this.down);
      if (isTap && isNear(event, this.tap)) void this.fit();
      this.tap = isTap ? event : undefined;
    });
  }

  set view(options: CandleChartOptions) {
    this.options = options;
    if (this.isConnected) void this.show();
  }

  connectedCallback(): void {
    this.turned.observe(this);
    this.scheme.addEventListener('change', this.recolour);
    void this.show();
  }

  disconnectedCallback(): void {
    this.turned.disconnect();
    this.scheme.removeEventListener('change', this.recolour);
    clearTimeout(this.atRest);
    void this.opened?.then(async (chart) => chart && (await import('klinecharts')).dispose(chart));
    this.opened = this.bars = undefined;
  }

  private async open(): Promise<Chart | undefined> {
    const { name, decimals } = this.options;
    this.say(placeholder('loading'));
    try {
      const chart = await openCandles(this, {
        name,
        decimals,
        timeText: (time, isAxis) => timeText(time, this.options[isAxis ? 'axis' : 'moment']),
      });
      chart.subscribeAction('onZoom', () => {
        const { widest } = this.options;
        if (widest) keepScale(chart, widest);
      });
      chart.subscribeAction('onVisibleRangeChange', () => {
        clearTimeout(this.atRest);
        this.atRest = setTimeout(() => this.tell(chart), AT_REST_MS);
      });
      this.say();
      this.options.opened?.(chart);
      return chart;
    } catch (error) {
      logFailure('open', 'candleChart', error);
      const run = () => {
        this.opened = undefined;
        void this.show();
      };
      this.say(placeholder('failed', 'The chart could not be loaded', { text: 'Try again', run }));
      return undefined;
    }
  }

  private say(text?: TemplateResult): void {
    render(text ?? nothing, this.instead);
    if (text) this.append(this.instead);
    else this.instead.remove();
  }

  private async show(): Promise<void> {
    this.opened ??= this.open();
    const chart = await this.opened;
    const { bars, candles, narrowest, widest } = this.options;
    if (!chart || bars === this.bars || !this.isConnected) return;
    this.bars = bars;
    chart.setZoomEnabled(widest !== 1);
    showCandles(chart, candles(), narrowest);
  }

  /** Who has pinched gets back to the whole range. */
  private async fit(): Promise<void> {
    const chart = await this.opened;
    if (chart) fitCandles(chart, chart.getDataList().length, this.options.narrowest);
  }

  /** A drawing says nothing to who cannot see it: the days in sight are its name. */
  private tell(chart: Chart): void {
    const { from, to } = chart.getVisibleRange();
    const bars = chart.getDataList();
    const [first, last] = [bars[from], bars[to - 1]];
    if (!first || !last) return;
    const { name, moment } = this.options;
    this.ariaLabel = `${name}, ${timeText(first.timestamp, moment)} to ${timeText(last.timestamp, moment)}`;
  }
}

define('candle-chart', CandleChartElement);

/** Candles over the traded quantities. It pans and pinches; a tap tells of one bar. */
export const candleChart = (options: CandleChartOptions): TemplateResult =>
  html`<candle-chart role="figure" .view=${options}></candle-chart>`;
