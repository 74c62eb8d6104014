/*
 * Shows the chart of one scrip or index with its price and change above it. The chosen kind
 * decides who draws: for candles `basicChart` is given a function that builds them from the
 * model's bars, otherwise it gets none and is only told whether to fill the area. A scrip also has
 * buttons to buy and sell, which an index lacks.
 */
import { statsChartOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import type { ChartScope } from '../../Controllers/charts/ctrl_Chart';
import { basicChart } from '../../directives/basicChart';
import { change, value } from '../../directives/indexRows';
import { scripDetail } from '../../directives/scripDetail';
import { addIcons, placeholder, titleBar } from '../../framework';
import type { fn_BasicChartModel } from '../../Trading/charts/basicChart';
import { INTRADAY } from '../../Trading/charts/chartData';
import { feedBars } from '../../Trading/charts/datafeed';
import { candlesOf } from '../../Trading/charts/resolutions';
import { contractOnExchange } from '../../Trading/scrips/contractNames';
import { candleChart } from './candleChart';
import './Chart.css';

addIcons({ statsChartOutline });

/** How the axis names the days of a range. */
const DAY_MASKS: Record<number, string> = { 5: 'dd mmm', 30: 'dd mmm', 0: 'yyyy' };

/** Shorter ranges, and the longest one, stand as a whole. */
const MONTH = 30;
/**
 * How far a pinch may widen a candle in the intraday chart and in ranges of more than 30 days. The
 * others get 1, which turns zooming off.
 */
const MOST_TIMES = 10;

/**
 * A count of 30 gives an axis of "dd mmm" and no zoom, and 365, which has no mask of its own,
 * gives "dd mmm yyyy" and up to ten times the width. A count of 0 gives years and no zoom, as it
 * is not above `MONTH`.
 */
function candles(model: fn_BasicChartModel): TemplateResult {
  const { chartdatatype: kind, decimals, HistoricDataCount, m_ScripObject, OHLC_Data: bars } = model;
  const isDay = kind === INTRADAY;
  return candleChart({
    name: contractOnExchange(m_ScripObject),
    decimals,
    bars,
    // Run only when `bars` is another object than the one drawn last. `toReversed` copies, so the
    // model's own array keeps its order.
    candles: () => candlesOf(isDay ? '1' : 'D', feedBars(bars.toReversed(), kind)),
    axis: isDay ? 'HH:MM' : (DAY_MASKS[HistoricDataCount] ?? 'dd mmm yyyy'),
    widest: isDay || HistoricDataCount > MONTH ? MOST_TIMES : 1,
    moment: isDay ? 'dd mmm yyyy HH:MM' : 'dd mmm yyyy',
  });
}

export const Chart = (scope: ChartScope): TemplateResult => {
  const { ChartModel: model, UserSelectedChartType: kind } = scope;
  // There is no model before a scrip is chosen; all that follows reads from one.
  if (!model)
    return html`${titleBar('Chart')}<ion-content>${placeholder('empty', 'Choose a scrip from a list')}</ion-content>`;
  const { isIndexChart, quoted, m_ScripObject: scrip } = model;
  return html`
    ${titleBar(isIndexChart ? html`${scrip.Symbol}` : scripDetail(scrip), {
      end: html`<ion-button aria-label="Kind of chart: ${kind}" @click=${scope.openKinds}>
        <ion-icon slot="icon-only" name="stats-chart-outline"></ion-icon>
      </ion-button>`,
    })}
    <ion-content scroll-y="false">
      <div class="charted">
        <p class="charted-price"><strong>${value(quoted)}</strong> ${change(quoted)}</p>
        ${basicChart(model, {
          ranges: ['Intraday', '5D', '1M', '1Y', '2Y', '5Y', 'Max'],
          isFilled: kind === 'Area',
          draw: kind === 'Candle' ? candles : undefined,
        })}
      </div>
    </ion-content>
    ${
      isIndexChart
        ? nothing
        : html`<ion-footer>
            <div class="trade actions">
              <button class="buy" @click=${() => scope.order('BUY')}>Buy</button>
              <button class="sell" @click=${() => scope.order('SELL')}>Sell</button>
            </div>
          </ion-footer>`
    }`;
};
