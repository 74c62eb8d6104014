import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { ShowPopUpForWatchList } from '../../directives/addToWatchList';
import type { ScreenScope } from '../../framework/types';
import { keepParameter, screenParameter } from '../../Services/screenParameter';
import { forThisVisit } from '../../Services/thisVisit';
import { fn_BasicChartModel } from '../../Trading/charts/basicChart';
import { INTRADAY } from '../../Trading/charts/chartData';
import { IsAdvancedChartAllowed } from '../../Trading/charts/compactBars';
import type { ListedScrip } from '../../Trading/order/openWithScrip';
import { fn_BestFiveModel } from '../../Trading/quote/model';

export const SECTIONS = 'quoteSections';
/** The drawer with the futures and options. */
export const CONTRACTS = 'contracts';

const SCREEN = 'Main.QuoteDetails';
/** The range with which a chart opens. */
const TODAY = { bars: INTRADAY, records: 0 };

export interface QuoteScope extends ScreenScope {
  /** None while the screen was opened without a scrip. */
  QuoteDetailsModel: fn_BestFiveModel | undefined;
  /** Of the scrip that is shown. */
  QuoteChart: fn_BasicChartModel | undefined;
  OnScripChanged(): void;
  /** The client has come to a section; the first one is the quote itself. */
  GetDetailsForSelectedSlide(slide: number): void;
  openModal(): void;
  closeModal(): void;
  addToList(): void;
  ShowChart(): void;
  /** None where the broker offers no more than the plain chart. */
  enlargeChart: (() => void) | undefined;
}

export function QuoteDetailsCtrl(scope: QuoteScope): void {
  const keep = () => {
    if (scope.QuoteDetailsModel) keepParameter(SCREEN, scope.QuoteDetailsModel.opener);
  };
  scope.QuoteDetailsModel = scope.QuoteChart = undefined;
  let range: typeof TODAY;
  const openChart = ({ bars, records } = TODAY) => {
    scope.QuoteChart?.DestroyView();
    scope.QuoteChart =
      scope.QuoteDetailsModel && new fn_BasicChartModel(scope, scope.QuoteDetailsModel.UIScripObject, true);
    scope.QuoteChart?.UserChartClick(bars, records);
  };
  const showIn = (screen: string) => () => {
    void ScenaGlobal.State.openWith(screen, scope.QuoteDetailsModel?.opener);
  };
  scope.ShowChart = showIn('Main.Chart');
  scope.enlargeChart = IsAdvancedChartAllowed() ? showIn('Main.TVChartView') : undefined;
  // the way back from an order leads to the scrip that was shown last
  scope.OnScripChanged = () => {
    keep();
    openChart();
    scope.refresh();
    // only when its sections are drawn does it show which of them the client sees: it may have fewer
    scope.afterDraw(() => {
      const slides = ScenaGlobal.Handles.slides(SECTIONS);
      slides?.update();
      scope.GetDetailsForSelectedSlide(slides?.index ?? 0);
    });
  };
  scope.GetDetailsForSelectedSlide = (slide) => {
    const model = scope.QuoteDetailsModel;
    if (!model) return;
    const { Research, Company, UIScripObject: scrip } = model;
    if (Research && slide === 1) void Research.Load(scrip);
    else Company.sections[slide - (Research ? 2 : 1)]?.open();
  };
  scope.openModal = () => ScenaGlobal.Handles.drawer(CONTRACTS)?.open();
  scope.closeModal = () => ScenaGlobal.Handles.drawer(CONTRACTS)?.close();
  scope.addToList = () => {
    if (scope.QuoteDetailsModel) void ShowPopUpForWatchList(scope, scope.QuoteDetailsModel.UIScripObject);
  };

  scope.on('ScreenEnter', () => {
    const scrip = screenParameter(SCREEN) as ListedScrip | null;
    if (scrip?.ScripDet) scope.QuoteDetailsModel = new fn_BestFiveModel(scope, scrip);
    range = forThisVisit({ ...TODAY });
    openChart(range);
  });
  scope.on('ScreenBeforeLeave', () => {
    keep();
    scope.QuoteDetailsModel?.DestroyView();
    const { QuoteChart: chart } = scope;
    if (chart) Object.assign(range, { bars: chart.chartdatatype, records: chart.HistoricDataCount });
    chart?.DestroyView();
    ScenaGlobal.Handles.slides(SECTIONS)?.slide(0, false);
  });
}
