import type { Chart, DeepPartial, FormatDateParams, Styles } from 'klinecharts';
import { partCode } from '../../Services/partCode';
import type { Candle } from '../../Trading/charts/resolutions';
import { inLakhs } from '../../Trading/scrips/amounts';
import { groupDigits } from '../../Trading/scrips/prices';

export interface CandleOptions {
  name: string;
  decimals: number;
  /** The time of a bar: on the axis, and where the client has tapped. */
  timeText(time: number, isAxis: boolean): string;
}

const VOLUMES = 'volumes';
const VOLUMES_PX = 64;

/** Opens an empty chart that fills its place. Its code comes with the first one. */
export async function openCandles(
  place: HTMLElement,
  { name, decimals, timeText }: CandleOptions,
): Promise<Chart> {
  const { init, utils } = await partCode(() => import('klinecharts'));
  const chart = init(place, {
    timezone: 'UTC',
    styles: stylesOf(place),
    layout: { barSpaceLimit: { min: 0.1, max: 40 }, pane: { height: VOLUMES_PX } },
    thousandsSeparator: { format: grouped },
    decimalFold: { format: String },
    formatter: {
      formatDate: ({ timestamp, type }) => timeText(timestamp, type === 'xAxis'),
      formatBigNumber: (value) => inLakhs(Number(value)),
    },
  });
  if (!chart) throw new Error('There is no place for the chart');
  // its own place in the order of the page would come before everything else
  place.querySelector('[tabindex="1"]')?.setAttribute('tabindex', '0');
  chart.setSymbol({ ticker: name, pricePrecision: decimals, volumePrecision: 0 });
  const { size, weight, family } = chart.getStyles().xAxis.tickText;
  chart.overrideXAxis({
    createTicks: ({ bounding, defaultTicks }) =>
      defaultTicks.map((tick) => {
        const half = utils.calcTextWidth(tick.text, size, weight, family) / 2;
        // half a date at the edge reads as another one
        return { ...tick, coord: Math.max(half, Math.min(tick.coord, bounding.width - half)) };
      }),
  });
  // its figure stands in the legend above
  chart.createIndicator({
    name: 'VOL',
    paneId: VOLUMES,
    calcParams: [],
    createTooltipDataSource: () => ({ name: '', calcParamsText: '', legends: [], features: [] }),
  });
  return chart;
}

const grouped = (value: string | number) => groupDigits(String(value));

/** A phone turns dark in the evening, also under an open chart. */
export const recolour = (chart: Chart, place: HTMLElement): void => chart.setStyles(stylesOf(place));

/** Takes the place of what it has shown. */
export function showCandles(chart: Chart, candles: readonly Candle[], narrowest?: number): void {
  chart.setDataLoader({
    getBars: ({ type, callback }) => callback(type === 'init' ? (candles as Candle[]) : [], false),
  });
  chart.setPeriod({ type: 'day', span: 1 });
  fitCandles(chart, candles.length, narrowest);
}

/** Of the whole range, as the last fitting has found it. */
const wholeSpaces = new WeakMap<Chart, number>();

/** A pinch goes from the whole range to candles that are `most` times as wide. */
export function keepScale(chart: Chart, most: number): void {
  const whole = wholeSpaces.get(chart);
  if (whole === undefined) return;
  const { bar: space } = chart.getBarSpace();
  const kept = Math.min(whole * most, Math.max(whole, space));
  if (kept === space) return;
  chart.setBarSpace(kept);
  if (kept === whole) chart.scrollToRealTime();
}

const LEGEND_LINE_PX = 19;
/** The highest price stands above its candle, the lowest below. */
const PRICE_MARK_PX = 18;
const DIGIT_PX = 6.2;

/** Long prices need more of them on a narrow phone. */
function legendLines(chart: Chart, width: number): number {
  const last = chart.getDataList().at(-1);
  const price = grouped((last?.high ?? 0).toFixed(2));
  const time = { timestamp: last?.timestamp ?? 0, type: 'tooltip' } as FormatDateParams;
  const parts = [chart.getFormatter().formatDate(time), ...Array(4).fill(`O ${price}`), 'Vol 99.99 L'].map(
    (text: string) => text.length * DIGIT_PX + 8,
  );
  let [lines, used] = [1, 0];
  for (const part of parts) {
    if (used + part > width) [lines, used] = [lines + 1, 0];
    used += part;
  }
  return lines;
}

/** All of them fit into the width, down to the narrowest that can be read. */
export function fitCandles(chart: Chart, count: number, narrowest = 0): void {
  const spread = () => {
    // a phone that lies on its side has little height
    const volumes = Math.min(VOLUMES_PX, (chart.getSize()?.height ?? 0) / 5);
    chart.setPaneOptions({ id: VOLUMES, height: volumes });
    const { width = 0, height = 0 } = chart.getSize('candle_pane', 'main') ?? {};
    if (width === 0) return;
    const [above, below] = [LEGEND_LINE_PX * legendLines(chart, width) + PRICE_MARK_PX, PRICE_MARK_PX];
    // the candles always keep some height
    const between = Math.max(height / 3, height - above - below);
    // a share of what they take, times the height: the chart divides by it what is 1 or more
    const gapOf = (pixels: number) => (pixels / between) * height;
    chart.overrideYAxis({ paneId: 'candle_pane', gap: { top: gapOf(above), bottom: gapOf(below) } });
    chart.setOffsetRightDistance(4);
    const space = Math.min(40, Math.max(narrowest, (width - 8) / Math.max(1, count)));
    wholeSpaces.set(chart, space);
    chart.setBarSpace(space);
    chart.scrollToRealTime();
  };
  spread();
  // the prices beside them take their room with the next drawing
  requestAnimationFrame(() => requestAnimationFrame(spread));
}

/** The colours of the application, as they are now. */
function stylesOf(place: HTMLElement): DeepPartial<Styles> {
  const style = getComputedStyle(place);
  const colour = (name: string) => style.getPropertyValue(`--${name}`).trim();
  const [up, down, flat, line, muted, text] = ['up', 'down', 'flat', 'line', 'muted', 'text'].map(colour);
  const font = { family: style.fontFamily, size: 11, color: muted! };
  const moves = { upColor: up!, downColor: down!, noChangeColor: flat! };
  const axis = { axisLine: { color: line! }, tickLine: { show: false }, tickText: font };
  const cross = {
    line: { color: text!, style: 'dashed' as const, dashedValue: [2, 3] },
    text: {
      family: style.fontFamily,
      size: 11,
      color: colour('page'),
      backgroundColor: text!,
      borderColor: text!,
    },
  };
  return {
    grid: { horizontal: { color: line!, style: 'solid' }, vertical: { show: false } },
    candle: {
      bar: {
        ...moves,
        upBorderColor: up!,
        downBorderColor: down!,
        noChangeBorderColor: flat!,
        upWickColor: up!,
        downWickColor: down!,
        noChangeWickColor: flat!,
      },
      priceMark: {
        high: { color: muted!, textFamily: style.fontFamily },
        low: { color: muted!, textFamily: style.fontFamily },
        last: { ...moves, text: { family: style.fontFamily, size: 11, color: colour('surface') } },
      },
      tooltip: {
        title: { show: false },
        legend: {
          ...font,
          marginLeft: 6,
          marginRight: 2,
          template: [
            { title: '', value: '{time}' },
            { title: 'O ', value: '{open}' },
            { title: 'H ', value: '{high}' },
            { title: 'L ', value: '{low}' },
            { title: 'C ', value: '{close}' },
            { title: 'Vol ', value: '{volume}' },
          ],
        },
      },
    },
    indicator: {
      bars: [{ upColor: `${up}99`, downColor: `${down}99`, noChangeColor: `${flat}99` }],
      tooltip: { title: font, legend: font },
    },
    xAxis: axis,
    yAxis: axis,
    separator: { color: line! },
    crosshair: { horizontal: cross, vertical: cross },
  };
}
