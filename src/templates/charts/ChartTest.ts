/*
 * Shows the full chart of one scrip, with lengths of a bar, studies and drawings to choose from.
 * The bars and their loading state come from `scope.chart`, the scrip and its orders from
 * `TVChartModel`, and the tools from the scope. The candle chart reports back through
 * `widgetOpened` once it is there, which hands the scope the chart itself. How the phone is held
 * decides where the buttons to trade stand.
 */
import { analyticsOutline, brushOutline, phoneLandscapeOutline, phonePortraitOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { DRAWINGS, STUDIES, STUDIES_DRAWER, type TVChartScope } from '../../Controllers/charts/ctrl_TVChart';
import { contractOnExchange } from '../../Trading/scrips/contractNames';
import '../../directives/areaChart.css';
import { scripDetail } from '../../directives/scripDetail';
import { addIcons, barButton, chosen, drawer, onOff, placeholder, titleBar } from '../../framework';
import { RESOLUTIONS, type Resolution } from '../../Trading/charts/datafeed';
import type { FeedChart } from '../../Trading/charts/fullChart';
import { isMinutes } from '../../Trading/charts/resolutions';
import { GetPriceFormatterWithDLAndMksSegID } from '../../Trading/scrips/prices';
import type { fn_Scrip } from '../../Trading/scrips/scrip';
import { candleChart } from './candleChart';
import './ChartTest.css';

addIcons({ analyticsOutline, brushOutline, phoneLandscapeOutline, phonePortraitOutline });

/**
 * The `Record` makes the compiler ask for a name for each resolution. Case matters: "1m" is a
 * minute and "1M" a month.
 */
const NAMES: Record<Resolution, string> = {
  '1': '1m',
  '5': '5m',
  '10': '10m',
  '60': '1h',
  D: '1D',
  W: '1W',
  M: '1M',
  '3M': '3M',
  '6M': '6M',
  '12M': '1Y',
};

/** The full chart of one scrip. */
export const ChartTest = (scope: TVChartScope): TemplateResult => {
  const { TVChartModel: model, chart } = scope;
  // Both are needed: the model names the scrip and `chart` brings its bars.
  if (!model || !chart)
    return html`${titleBar('Chart')}<ion-content>${placeholder('empty', 'Choose a scrip from a list')}</ion-content>`;
  const isUpright = scope.orientation === 'P';
  // Made once and placed once: in the footer when upright, in the title bar when turned, where the
  // chart gets the height of the footer.
  const trade = html`<button class="buy" @click=${() => model.PopulateOEFromB5('BUY')}>Buy</button>
    <button class="sell" @click=${() => model.PopulateOEFromB5('SELL')}>Sell</button>`;
  // The candle chart stays in the page whatever the state, with the placeholder after it, so
  // loading another resolution does not tear the chart down. Where the scope has no `rotateChart`
  // the button to turn is left out.
  return html`
    ${titleBar(scripDetail(model.UIScripObject), {
      end: html`${isUpright ? nothing : html`<span class="full-chart-trade actions">${trade}</span>`}
        ${
          scope.rotateChart
            ? barButton(
                isUpright ? 'Turn to landscape' : 'Turn upright',
                isUpright ? 'phone-landscape-outline' : 'phone-portrait-outline',
                scope.rotateChart,
              )
            : nothing
        }`,
    })}
    <ion-content scroll-y="false">
      <div class="full-chart">
        <div id="tv_chart_container" class="full-chart-drawn">
          ${candles(scope, model.UIScripObject, chart)}
          ${chart.state === 'shown' ? nothing : missing(chart)}
        </div>
        <div class="full-chart-tools">
          ${scope.isDrawing ? drawings(scope) : resolutions(chart)}
          <button class="icon" aria-label="Studies" @click=${scope.openStudies}>
            <ion-icon name="analytics-outline"></ion-icon>
          </button>
          <button class="icon" aria-label="Draw" aria-pressed=${scope.isDrawing} @click=${scope.toggleDrawing}>
            <ion-icon name="brush-outline"></ion-icon>
          </button>
        </div>
      </div>
    </ion-content>
    ${isUpright ? html`<ion-footer><div class="trade actions">${trade}</div></ion-footer>` : nothing}
    ${drawer({ handle: STUDIES_DRAWER, side: 'bottom', title: 'Studies', content: () => studies(scope) })}`;
};

/** Narrower ones cannot be told apart: the older ones are a swipe away. */
const NARROWEST = 4;

/**
 * Without `widest` a pinch is free here, unlike in the simple chart.
 */
function candles(scope: TVChartScope, scrip: fn_Scrip, { candles: bars, resolution }: FeedChart) {
  // True for bars of minutes, whose axis needs the time of day. Of the rest, 'M', '3M', '6M' and
  // '12M' contain an M and show month and year, while 'D' and 'W' show the full date.
  const isDay = isMinutes(resolution);
  return candleChart({
    name: contractOnExchange(scrip),
    decimals: GetPriceFormatterWithDLAndMksSegID(scrip.DecimalLocator, Number(scrip.ScripDet.MktSegId)),
    bars,
    // The bars are candles already. The same array also serves as the sign of change, so new data
    // has to come as a new array: one changed in place would not be drawn again.
    candles: () => bars,
    axis: isDay ? 'HH:MM' : /M/.test(resolution) ? 'mmm yyyy' : 'dd mmm yyyy',
    moment: isDay ? 'dd mmm yyyy HH:MM' : 'dd mmm yyyy',
    narrowest: NARROWEST,
    opened: scope.widgetOpened,
  });
}

/**
 * Called only while the state is not 'shown'. Whatever is neither 'loading' nor 'empty' counts as
 * failed.
 */
function missing(chart: FeedChart): TemplateResult {
  if (chart.state === 'loading') return placeholder('loading');
  if (chart.state === 'empty') return placeholder('empty', 'No data found!');
  return placeholder('failed', 'The chart could not be loaded', {
    text: 'Try again',
    // Chooses the resolution already in use, so the client gets another try at the bars he asked
    // for.
    run: () => chart.choose(chart.resolution),
  });
}

/**
 * The pressed state is read from `chart.resolution` and not kept here, so the row shows what the
 * chart holds, even if it was changed elsewhere.
 */
const resolutions = (chart: FeedChart) =>
  html`<div class="ranges" role="group" aria-label="Length of a bar">
    ${RESOLUTIONS.map((each) => {
      const isChosen = each === chart.resolution;
      return html`<button
        type="button"
        aria-pressed=${isChosen}
        ${chosen(isChosen)}
        @click=${() => chart.choose(each)}
      >${NAMES[each]}</button>`;
    })}
  </div>`;

/**
 * Takes the place of the resolutions while `isDrawing` is on, so the bar below the chart holds one
 * of the two groups at a time. The brush button beside it leads back.
 */
const drawings = (scope: TVChartScope) => html`<div class="ranges" role="group" aria-label="Draw">
  ${DRAWINGS.map(({ name, label }) => html`<button type="button" @click=${() => scope.draw(name)}>${label}</button>`)}
  <button type="button" @click=${scope.removeDrawings}>Remove</button>
</div>`;

/**
 * Each switch stands for the entry in `scope.studies` under the study's name. `changeStudy` is
 * told which study it is, but not whether it is now on or off.
 */
const studies = (scope: TVChartScope) =>
  html`${STUDIES.map((study) =>
    onOff(scope.studies, study.name, { label: study.label, changed: () => scope.changeStudy(study) }),
  )}`;
