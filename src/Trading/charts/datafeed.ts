import { guarded } from '../../Common/failures';
import { leadingInteger } from '../../Common/numbers';
import type { fn_Scrip } from '../scrips/scrip';
import {
  askForChart,
  type Bar,
  HISTORIC,
  INTRADAY,
  locatorOf,
  readHistoric,
  readIntraday,
} from './chartData';

/** As charting tools take it: `time` is an instant, or the midnight of a day in UTC. */
export interface FeedBar {
  time: number;
  open: number;
  high: number;
  low: number;
  close: number;
  /** In the bars of one day, of the day so far. */
  volume: number;
}

/** What a chart can ask for; the feed has the first of the minutes and the first of the days. */
export const RESOLUTIONS = ['1', '5', '10', '60', 'D', 'W', 'M', '3M', '6M', '12M'] as const;
export type Resolution = (typeof RESOLUTIONS)[number];

/** India is ahead of UTC all the year. */
export const INDIA_MS = 5.5 * 60 * 60 * 1000;

const MOST_DAYS = 1300;

export const feedBars = (bars: readonly Bar[], kind: number): FeedBar[] =>
  bars.map(({ time, Open, High, Low, Close, TradeQuantity }) => ({
    time: kind === INTRADAY ? time - INDIA_MS : time,
    open: Open,
    high: High,
    low: Low,
    close: Close,
    volume: TradeQuantity,
  }));

type Answer<T> = (value: T) => void;

/**
 * Where a charting tool asks for a scrip and its bars: today's minutes and the latest 1300 days, each loaded once a
 * visit. It does not follow the live price.
 */
export class fn_TVChartJSAPI {
  private barsIntraday: FeedBar[] = [];
  private barsHistoric: FeedBar[] = [];

  constructor(
    readonly ScripObject: fn_Scrip,
    private readonly shell: { viewMenu: boolean },
  ) {}

  onReady(answer: Answer<object>): void {
    answer({
      exchanges: [],
      supported_resolutions: RESOLUTIONS,
      supports_group_request: false,
      supports_marks: true,
      supports_search: false,
      supports_time: true,
      supports_timescale_marks: true,
      symbolsTypes: [],
    });
  }

  /** There is one scrip here, whatever name is asked for. */
  resolveSymbol(_name: string, answer: Answer<object>): void {
    const { ScripObject: scrip } = this;
    const { MktSegId, Token } = scrip.ScripDet;
    answer({
      name: scrip.Symbol,
      ticker: `${MktSegId}|${Token}`,
      description: scrip.MWSecurityDesc,
      type: 'stock',
      session: '0001-2359',
      exchangelisted: scrip.ExchangeName,
      exchangetraded: scrip.ExchangeName,
      timezone: 'Asia/Kolkata',
      minmov: leadingInteger(scrip.PriceTick) || 1,
      pricescale: locatorOf(scrip),
      minmov2: 0,
      has_intraday: true,
      supported_resolutions: RESOLUTIONS,
      intraday_multipliers: [1],
      has_seconds: false,
      has_daily: true,
      has_weekly_and_monthly: false,
      has_empty_bars: false,
      has_no_volume: false,
      pointvalue: 1,
      data_status: 'streaming',
    });
  }

  /** Only the first question for minutes or days has an answer: there are no earlier bars. */
  async getBars(
    _symbol: unknown,
    resolution: string,
    _from: number,
    _to: number,
    answer: (bars: readonly FeedBar[], about?: { noData: boolean }) => void,
    failed: Answer<string>,
    isFirst: boolean,
  ): Promise<void> {
    const isDay = resolution === '1';
    if (!isFirst || !(isDay || resolution === 'D' || resolution === '1D'))
      return answer([], { noData: true });
    const cache = isDay ? 'barsIntraday' : 'barsHistoric';
    if (this[cache].length > 0) return answer(this[cache]);
    const kind = isDay ? INTRADAY : HISTORIC;
    const result = await askForChart(this.ScripObject, { kind, records: isDay ? 0 : MOST_DAYS });
    if (result.outcome !== 'reply') return failed(result.outcome);
    const { ByteData } = result.reply;
    const bars = guarded('processChartData', 'tr_TVChartJSAPI', [], () =>
      feedBars(isDay ? readIntraday(ByteData) : readHistoric(ByteData, this.ScripObject), kind),
    );
    if (bars.length > 0) this[cache] = bars;
    answer(bars);
  }

  getMarks(_symbol: unknown, _from: number, _to: number, answer: Answer<readonly object[]>): void {
    answer([]);
  }

  getTimescaleMarks(_symbol: unknown, _from: number, _to: number, answer: Answer<readonly object[]>): void {
    answer([]);
  }

  /** In seconds. */
  getServerTime(answer: Answer<number>): void {
    answer(Math.floor(Date.now() / 1000));
  }

  searchSymbols(_text: string, _exchange: string, _type: string, answer: Answer<readonly object[]>): void {
    answer([]);
  }

  subscribeBars(): void {}

  unsubscribeBars(): void {}

  DestroyView(): void {
    this.shell.viewMenu = true;
  }
}
