import { Global } from '../../Common/Global';
import { leadingInteger } from '../../Common/numbers';
import { callService, type ServiceOutcome } from '../../Common/service';
import { tagValues } from '../../Common/text';
import { ConvertToDate } from '../scrips/dates';
import type { fn_Scrip } from '../scrips/scrip';
import { DecryptChartData, UnCompressData } from './compactBars';

export const INTRADAY = 1;
export const HISTORIC = 2;

/** One bar, prices in rupees. */
export interface Bar {
  /** Its day, or day and time, as the exchange's clock shows them: "2026-03-10", "2026-03-10T10:25:00". */
  Date: string;
  /** The same in milliseconds, counted as if that clock ran in UTC: no device's zone moves it. */
  time: number;
  Open: number;
  High: number;
  Low: number;
  Close: number;
  /** Of the bar; in the bars of one day, of the day so far. */
  TradeQuantity: number;
}

export interface ChartWish {
  kind: number;
  /** How many of the newest days; 0 is the whole history. */
  records: number;
}

/** Guests have charts as well: the request names no session. */
export function askForChart(scrip: fn_Scrip, { kind, records }: ChartWish): Promise<ServiceOutcome> {
  const { MapMktSegId, Token } = scrip.ScripDet;
  const request = tagValues([
    ['segment', MapMktSegId],
    ['token', Token],
    ['symbol', scrip.Symbol],
    ['time', 0],
    ['isHistory', 0],
    ['days', 0],
    ['chartData', kind],
    ['chartType', 0],
    ['records', records],
    ['isContinuous', ''],
    ['decimals', scrip.DecimalLocator],
    ['interval', 0],
    ['template', Global.User.SITemplateId],
  ]);
  return callService(Global.URL_TRADINGWCF, 'GetChartDataApps', request);
}

interface DayBar {
  Date: string;
  Open: number;
  High: number;
  Low: number;
  Close: number;
  Volume: number;
}

/** The bars of the day, the oldest first. Text that is no list of bars throws. */
export function readIntraday(bytes: ArrayLike<number> | null | undefined): Bar[] {
  const text = UnCompressData(bytes ?? []);
  if (!text) return [];
  return (JSON.parse(text) as DayBar[])
    .map(({ Date: day, Open, High, Low, Close, Volume }) => ({
      Date: String(day),
      time: Date.parse(`${day}Z`),
      Open,
      High,
      Low,
      Close,
      TradeQuantity: Volume,
    }))
    .filter(isWhole);
}

const BASELINE = Date.UTC(1980, 0, 1);
const DAY = 24 * 60 * 60 * 1000;
const DAY_RECORD = 'IntradayTick';

/** The bars of days, the oldest first; that of today may follow them in another form. */
export function readHistoric(bytes: ArrayLike<number> | null | undefined, scrip: fn_Scrip): Bar[] {
  const text = UnCompressData(bytes ?? []) ?? '';
  const hasToday = Global.dConfigMaster['HistoricChartWithIntradayTick'] === 'ON';
  const [days = '', today = ''] = hasToday ? text.split(DAY_RECORD) : [text];
  const locator = locatorOf(scrip);
  const bars: Bar[] = [];
  for (const line of DecryptChartData(days).split('\r\n')) {
    const sign = line.indexOf('=');
    if (sign < 0) continue;
    const [open = 0, up = 0, down = 0, close = 0, volume = 0] = line
      .slice(sign + 1)
      .split(',')
      .map(Number);
    const low = open - down;
    bars.push(barOf(line.slice(0, sign), [open, open + up, low, low + close], volume, locator));
  }
  const [seconds = '', ...figures] = today.replaceAll('\r\n', '').split('|');
  if (figures.length > 0) {
    const [open = 0, high = open, low = open, close = open, volume = 0] = figures.map(Number);
    bars.push(barOf(seconds, [open, high, low, close], volume, locator));
  }
  return bars.filter(isWhole);
}

function barOf(
  seconds: string,
  [open, high, low, close]: readonly [number, number, number, number],
  TradeQuantity: number,
  locator: number,
): Bar {
  const stamp = BASELINE + (leadingInteger(seconds) ?? Number.NaN) * 1000;
  // the hour at which a server stamps its days means nothing
  const time = Math.floor(stamp / DAY) * DAY;
  return {
    Date: Number.isNaN(time) ? '' : new Date(time).toISOString().slice(0, 10),
    time,
    Open: open / locator,
    High: high / locator,
    Low: low / locator,
    Close: close / locator,
    TradeQuantity,
  };
}

/** The time of a bar by a mask of dd, mmm, yyyy, HH, MM and ss. */
export const timeText = (time: number, mask: string): string => ConvertToDate((time - BASELINE) / 1000, mask);

/** What cannot be drawn is no bar, nor is a day or minute without a trade, which some servers write with zeros. */
const isWhole = ({ time, Close }: Bar) => Number.isFinite(time) && Number.isFinite(Close) && Close !== 0;

/** Servers that know no locator of a scrip count its prices in paise. */
export const locatorOf = ({ DecimalLocator }: fn_Scrip): number => leadingInteger(DecimalLocator) || 100;
