import { html, type TemplateResult } from 'lit-html';
import { chosen, placeholder } from '../framework';
import type { fn_BasicChartModel } from '../Trading/charts/basicChart';
import { HISTORIC, INTRADAY } from '../Trading/charts/chartData';
import { contractOnExchange } from '../Trading/scrips/contractNames';
import { areaChart } from './areaChart';

/** What is asked for: the kind of bars, and how many days. */
const RANGES = {
  Intraday: [INTRADAY, 0],
  '5D': [HISTORIC, 5],
  '1M': [HISTORIC, 30],
  '3M': [HISTORIC, 90],
  '1Y': [HISTORIC, 260],
  '2Y': [HISTORIC, 520],
  '5Y': [HISTORIC, 1300],
  Max: [HISTORIC, 0],
} as const;

type Range = keyof typeof RANGES;

interface BasicChartOptions {
  /** Those that the client can choose from. */
  ranges: readonly Range[];
  isFilled?: boolean;
  /** Draws the bars in the place of the area chart. */
  draw?: ((model: fn_BasicChartModel) => TemplateResult) | undefined;
}

/** The chart of a scrip over the ranges to choose from, whatever its state. Its place has a height of its own. */
export const basicChart = (model: fn_BasicChartModel, options: BasicChartOptions): TemplateResult =>
  html`<div class="chart">
    ${plot(model, options)}
    <div class="ranges" role="group" aria-label="Range">
      ${options.ranges.map((name) => {
        const [kind, records] = RANGES[name];
        const isChosen = kind === model.chartdatatype && records === model.HistoricDataCount;
        return html`<button
          type="button"
          aria-pressed=${isChosen}
          ${chosen(isChosen)}
          @click=${() => model.UserChartClick(kind, records)}
        >${name}</button>`;
      })}
    </div>
  </div>`;

function plot(model: fn_BasicChartModel, { isFilled = true, draw }: BasicChartOptions): TemplateResult {
  const { chartdatatype, HistoricDataCount, decimals, m_ScripObject, OHLC_Data: bars, state } = model;
  switch (state) {
    case 'loading':
      return placeholder('loading', 'Please wait..');
    case 'empty':
      return placeholder('empty', 'No data found!');
    case 'failed':
      return placeholder('failed', 'The chart could not be loaded', {
        text: 'Try again',
        run: () => model.UserChartClick(chartdatatype, HistoricDataCount),
      });
    default:
      return (
        draw?.(model) ?? areaChart({ bars, decimals, isFilled, name: contractOnExchange(m_ScripObject) })
      );
  }
}
