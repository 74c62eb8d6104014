import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { callService } from '../../Common/service';
import { tagValues } from '../../Common/text';
import type { ScreenScope } from '../../framework/types';
import { hasContent } from '../../Services/content/vendors';
import type { fn_Scrip, fn_ScripKey } from '../scrips/scrip';

/** The box in which a line is drawn, in tenths of a pixel: whole numbers make short paths. */
const WIDTH = 560;
const HEIGHT = 280;

const MINUTES = 5;

interface Bar {
  Date: string;
  Close?: number | null;
}

/** The day's prices of a scrip as a small line. */
export class Sparkline {
  private text: string | undefined;
  private drawn = '';

  constructor(readonly ScripDet: fn_ScripKey) {}

  take(text: string): void {
    this.text = text;
  }

  /** As an SVG path. A list may have hundreds of lines: each is read only when its row is drawn. */
  get path(): string {
    const { text } = this;
    if (text === undefined) return this.drawn;
    this.text = undefined;
    this.drawn = guarded('fn_PopulateSparkChartResponse', 'tr_SparkChart', '', () =>
      lineOf(JSON.parse(text)),
    );
    return this.drawn;
  }
}

interface ChartedRow {
  ScripDetail: fn_Scrip;
  Chart?: Sparkline;
}

/** The day's prices of all scrips of one list, asked for at once. A line stays until a newer one has come. */
export class fn_SparkChart {
  readonly ArrSparkChart = new Map<string, Sparkline>();

  constructor(readonly Scope: Pick<ScreenScope, 'refresh'>) {}

  /** Gives whether nothing is left to ask for. */
  async SendSparkChartRequest(rows: readonly ChartedRow[]): Promise<boolean> {
    if (rows.length === 0 || !isOffered()) return true;
    let scrips = '';
    for (const row of rows) {
      const { ScripDet } = row.ScripDetail;
      const key = keyOf(ScripDet.MapMktSegId, ScripDet.Token);
      row.Chart = this.ArrSparkChart.get(key) ?? new Sparkline(ScripDet);
      this.ArrSparkChart.set(key, row.Chart);
      scrips += `${ScripDet.MapMktSegId},${ScripDet.Token}$`;
    }
    const request = tagValues([
      ['token', scrips],
      ['time', 0],
      ['isHistory', 0],
      ['days', 1],
      ['chartData', Global.Constants.C_S_CHART_TYPE_INTRADAY],
      ['chartType', 0],
      ['records', 0],
      ['isContinuous', ''],
      ['interval', MINUTES],
      ['template', Global.User.SITemplateId],
    ]);
    const result = await callService(Global.URL_TRADINGWCF, 'GetChartMultiTokenDataApps', request);
    if (result.outcome === 'reply' && result.reply.ResponseStatus) this.fill(result.reply.ResponseString);
    return result.outcome === 'reply';
  }

  private fill(text: string): void {
    for (const record of text.split('$')) {
      const [segment = '', token = '', bars] = record.split('|');
      if (bars) this.ArrSparkChart.get(keyOf(segment, token))?.take(bars);
    }
    this.Scope.refresh();
  }
}

/** Rows of lists whose lines the server has for clients alone. */
export const forClients = <Row>(rows: readonly Row[]): readonly Row[] =>
  Global.User.QCToken === '' ? [] : rows;

const keyOf = (segment: string | number, token: string | number): string => `${segment}|${token}`;

function isOffered(): boolean {
  if (hasContent('priceCharts') && Global.User.QCToken === '') return false;
  return Global.dConfigMaster['ZORVA_SPARKCHART_ENABLE'] === '1';
}

/**
 * From the first bar to the last, from the lowest close to the highest. A bar without a close breaks the line; some
 * servers write it as 0.
 */
function lineOf(bars: readonly Bar[]): string {
  let [start, end, low, high] = [Infinity, -Infinity, Infinity, -Infinity];
  const times = bars.map(({ Date: time, Close: close }) => {
    const minute = minuteOf(time);
    start = Math.min(start, minute);
    end = Math.max(end, minute);
    if (close) {
      low = Math.min(low, close);
      high = Math.max(high, close);
    }
    return minute;
  });
  const width = WIDTH / (end - start || 1);
  const height = HEIGHT / (high - low || 1);
  let path = '';
  let isBroken = true;
  bars.forEach(({ Close: close }, position) => {
    if (close) {
      const x = Math.round((times[position]! - start) * width);
      path += `${isBroken ? 'M' : 'L'}${x} ${Math.round(HEIGHT - (close - low) * height)}`;
    }
    isBroken = !close;
  });
  return path;
}

/** Of "2026-03-10T10:25:00". A list has thousands of bars: reading each as a date would cost it a frame. */
const minuteOf = (time: string): number => (digits(time, 8) * 24 + digits(time, 11)) * 60 + digits(time, 14);

const digits = (text: string, place: number): number =>
  text.charCodeAt(place) * 10 + text.charCodeAt(place + 1) - 528;
