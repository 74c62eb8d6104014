import { html, type TemplateResult } from 'lit-html';
import { CHART_KINDS, type ChartScope } from '../../Controllers/charts/ctrl_Chart';
import { choice } from '../../framework';

/** Beside the button in the title bar of the chart. */
export const ChartKinds = (scope: ChartScope): TemplateResult =>
  html`<div class="head"><h2>Kind of chart</h2></div>
    ${choice({
      label: 'Kind of chart',
      values: CHART_KINDS,
      chosen: scope.UserSelectedChartType,
      choose: scope.OnChartTypeSelectionChange,
    })}`;
