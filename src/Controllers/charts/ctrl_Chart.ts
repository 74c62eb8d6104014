import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { screenParameter } from '../../Services/screenParameter';
import { forThisVisit } from '../../Services/thisVisit';
import { fn_BasicChartModel } from '../../Trading/charts/basicChart';
import { HISTORIC } from '../../Trading/charts/chartData';
import { type ListedScrip, openWithScrip } from '../../Trading/order/openWithScrip';
import { ChartKinds } from '../../templates/charts/ChartKinds';

const SCREEN = 'Main.Chart';
const YEAR = 260;

export const CHART_KINDS = ['Candle', 'Line', 'Area'] as const;
export type ChartKind = (typeof CHART_KINDS)[number];

export interface ChartScope extends ScreenScope {
  /** None while the screen was opened without a scrip. */
  ChartModel: fn_BasicChartModel | undefined;
  UserSelectedChartType: ChartKind;
  openKinds(event: Event): void;
  OnChartTypeSelectionChange(kind: ChartKind): void;
  order(side: 'BUY' | 'SELL'): void;
}

export function ChartCtrl(scope: ChartScope): void {
  scope.ChartModel = undefined;
  const kinds = ScenaGlobal.Popover.create({ template: ChartKinds, scope });
  scope.openKinds = (event) => kinds.show(event);
  scope.OnChartTypeSelectionChange = (kind) => {
    scope.UserSelectedChartType = kind;
    kinds.hide();
  };
  scope.order = (side) => {
    if (scope.ChartModel) void openWithScrip(side, scope.ChartModel.quoted);
  };

  let choices: { type: ChartKind; bars: number; records: number };
  scope.on('ScreenEnter', () => {
    choices = forThisVisit({ type: 'Line', bars: HISTORIC, records: YEAR });
    scope.UserSelectedChartType = choices.type;
    const scrip = screenParameter(SCREEN) as ListedScrip | null;
    if (!scrip?.ScripDet) return;
    scope.ChartModel = new fn_BasicChartModel(scope, scrip);
    scope.ChartModel.UserChartClick(choices.bars, choices.records);
  });
  scope.on('ScreenBeforeLeave', () => {
    const { ChartModel: model, UserSelectedChartType: type } = scope;
    if (!model) return;
    Object.assign(choices, { type, bars: model.chartdatatype, records: model.HistoricDataCount });
    model.DestroyView();
  });
}
