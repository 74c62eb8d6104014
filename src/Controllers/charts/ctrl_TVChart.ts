import type { Chart, Overlay } from 'klinecharts';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { device } from '../../device';
import type { ScreenScope } from '../../framework/types';
import { screenParameter } from '../../Services/screenParameter';
import { forThisVisit } from '../../Services/thisVisit';
import { fn_AdvanceChartModel } from '../../Trading/charts/advancedChart';
import { fn_TVChartJSAPI, type Resolution } from '../../Trading/charts/datafeed';
import { FeedChart } from '../../Trading/charts/fullChart';
import type { fn_Scrip } from '../../Trading/scrips/scrip';

const SCREEN = 'Main.TVChartView';
export const STUDIES_DRAWER = 'studies';

/** Over the candles, or below them in a place of their own. */
export const STUDIES = [
  { name: 'MA', label: 'Moving averages', isOver: true },
  { name: 'EMA', label: 'Exponential averages', isOver: true },
  { name: 'BOLL', label: 'Bollinger bands', isOver: true },
  { name: 'SAR', label: 'Parabolic SAR', isOver: true },
  { name: 'MACD', label: 'MACD', isOver: false },
  { name: 'RSI', label: 'Relative strength', isOver: false },
  { name: 'KDJ', label: 'Stochastic', isOver: false },
] as const;

interface Choices {
  resolution: Resolution;
  studies: TVChartScope['studies'];
  drawings: Pick<Overlay, 'name' | 'points'>[];
}

export const DRAWINGS = [
  { name: 'segment', label: 'Line' },
  { name: 'horizontalStraightLine', label: 'Level' },
  { name: 'parallelStraightLine', label: 'Channel' },
  { name: 'fibonacciLine', label: 'Fibonacci' },
] as const;

export interface TVChartScope extends ScreenScope {
  /** None while the screen was opened without a scrip; so the two below. */
  TVChartModel: fn_AdvanceChartModel | undefined;
  objTVChartJSAPI: fn_TVChartJSAPI | undefined;
  chart: FeedChart | undefined;
  /** The chart as it is drawn, once it stands in the page. */
  widget: Chart | undefined;
  orientation: 'P' | 'L';
  /** Those that are switched on. */
  studies: Record<string, boolean>;
  isDrawing: boolean;
  /** None in a browser, where the client turns his phone. */
  rotateChart?: () => void;
  widgetOpened(widget: Chart): void;
  openStudies(): void;
  changeStudy(study: (typeof STUDIES)[number]): void;
  toggleDrawing(): void;
  draw(name: string): void;
  removeDrawings(): void;
}

export function TVChartCtrl(scope: TVChartScope): void {
  const shell = ScenaGlobal.RootScope as ScreenScope & { viewMenu: boolean };
  Object.assign(scope, {
    TVChartModel: undefined,
    objTVChartJSAPI: undefined,
    chart: undefined,
    widget: undefined,
    orientation: 'P',
    studies: {},
    isDrawing: false,
  });
  const turn = (orientation: 'P' | 'L') => {
    scope.orientation = orientation;
    if (orientation === 'P') device.display.lockPortrait();
    else device.display.lockLandscape();
  };
  if (device.platform === 'browser') followPhone(scope);
  else {
    scope.rotateChart = () => turn(scope.orientation === 'P' ? 'L' : 'P');
    scope.on('ScreenEnter', () => turn('P'));
    scope.on('ScreenBeforeLeave', () => turn('P'));
  }
  let choices: Choices;
  scope.widgetOpened = (widget) => {
    scope.widget = widget;
    for (const study of STUDIES) if (scope.studies[study.name]) scope.changeStudy(study);
    widget.createOverlay(choices.drawings);
  };
  scope.openStudies = () => ScenaGlobal.Handles.drawer(STUDIES_DRAWER)?.open();
  scope.changeStudy = ({ name, isOver }) => {
    if (!scope.studies[name]) scope.widget?.removeIndicator({ name });
    else if (isOver) scope.widget?.createIndicator({ name, paneId: 'candle_pane' }, true);
    else scope.widget?.createIndicator(name);
  };
  scope.toggleDrawing = () => {
    scope.isDrawing = !scope.isDrawing;
  };
  scope.draw = (name) => void scope.widget?.createOverlay(name);
  scope.removeDrawings = () => void scope.widget?.removeOverlay();

  scope.on('ScreenEnter', () => {
    shell.viewMenu = false;
    choices = forThisVisit({ resolution: '1', studies: {}, drawings: [] });
    scope.studies = choices.studies;
    const scrip = screenParameter(SCREEN) as fn_Scrip | null;
    if (!scrip?.ScripDet) return;
    scope.TVChartModel = new fn_AdvanceChartModel(scrip);
    scope.objTVChartJSAPI = new fn_TVChartJSAPI(scrip, shell);
    scope.chart = new FeedChart(scope, scope.objTVChartJSAPI, choices.resolution);
  });
  scope.on('ScreenBeforeLeave', () => {
    shell.viewMenu = true;
    choices.resolution = scope.chart?.resolution ?? choices.resolution;
    choices.drawings = finishedDrawings(scope.widget);
    scope.objTVChartJSAPI?.DestroyView();
  });
}

function followPhone(scope: TVChartScope): void {
  const landscape = matchMedia('(orientation: landscape)');
  const follow = () => {
    scope.orientation = landscape.matches ? 'L' : 'P';
    scope.refresh();
  };
  follow();
  landscape.addEventListener('change', follow);
  scope.own(() => landscape.removeEventListener('change', follow));
}

/** One that still waits for a tap has a step to go. */
const finishedDrawings = (widget?: Chart): Choices['drawings'] =>
  (widget?.getOverlays() ?? [])
    .filter(({ currentStep }) => currentStep < 0)
    .map(({ name, points }) => ({ name, points }));
