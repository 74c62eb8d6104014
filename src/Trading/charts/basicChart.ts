import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import type { ListState } from '../../Common/pagedList';
import type { ServiceResponse } from '../../Common/service';
import type { ScreenScope } from '../../framework/types';
import { followQuotes } from '../market/guestPrices';
import { fn_IndexDetails } from '../market/indexRow';
import type { ListedScrip } from '../order/openWithScrip';
import { FormatScripDisplayName } from '../scrips/descriptions';
import { GetPriceFormatterWithDLAndMksSegID } from '../scrips/prices';
import { fn_MWData, PriceRows } from '../watchlist/priceRows';
import { afterPause } from './afterPause';
import {
  askForChart,
  type Bar,
  type ChartWish,
  HISTORIC,
  INTRADAY,
  readHistoric,
  readIntraday,
} from './chartData';

/** Where the bars of each range are kept, by the number of days that is asked for; 0 is the whole history. */
const RANGES = [
  [5, 'OHLC_5DAYS'],
  [30, 'OHLC_1MONTH'],
  [90, 'OHLC_3MONTH'],
  [260, 'OHLC_1YEAR'],
  [520, 'OHLC_2YEAR'],
  [1300, 'OHLC_5YEAR'],
  [0, 'OHLC_MAX'],
] as const;

/** Of the bars of the day. */
const BAR_MS = 60_000;

type Bars = readonly Bar[];

/** The chart of one scrip: bars of today or of the days before, and the live price above them. */
export class fn_BasicChartModel {
  /** The bars of the range that is chosen, the newest first; none while they are on their way. */
  OHLC_Data: Bars = [];
  state: ListState = 'loading';
  chartdatatype = INTRADAY;
  HistoricDataCount = 0;

  OHLC_5DAYS: Bars = [];
  OHLC_1MONTH: Bars = [];
  OHLC_3MONTH: Bars = [];
  OHLC_1YEAR: Bars = [];
  OHLC_2YEAR: Bars = [];
  OHLC_5YEAR: Bars = [];
  OHLC_MAX: Bars = [];

  /** The scrip with its price, as the lists show it. */
  readonly quoted: fn_MWData;
  private readonly prices: PriceRows<fn_MWData>;
  private readonly underWay = new Set<string>();
  private isEnded = false;
  private readonly endPauses = afterPause(
    async () => this.chartdatatype !== INTRADAY || this.SendChartDataRequest(),
    BAR_MS,
  );

  constructor(
    private readonly Scope: Pick<ScreenScope, 'refresh' | 'refreshSoon'>,
    readonly m_ScripObject: ListedScrip,
    /** The screen shows the price by itself. */
    isQuotesChart = false,
  ) {
    const { LTP, ClosePrice } = m_ScripObject;
    if (!m_ScripObject.DisplaySymbol) FormatScripDisplayName(m_ScripObject);
    this.quoted = this.isIndexChart ? new fn_IndexDetails(m_ScripObject) : new fn_MWData(m_ScripObject);
    this.prices = new PriceRows<fn_MWData>(Scope, 1, followQuotes, () => []);
    if (isQuotesChart) return;
    // what the list has shown stands there until the first live price
    if (numberOr(LTP, 0) !== 0)
      this.quoted.price(LTP!, ClosePrice ?? '', String(LTP).split('.')[1]?.length ?? 0);
    this.prices.show([this.quoted]);
    this.prices.start();
  }

  /** Lists mark the futures and options on an index like the index itself, but those have an instrument. */
  get isIndexChart(): boolean {
    return this.m_ScripObject.isIndex && this.m_ScripObject.InstrumentName === '';
  }

  /** Of the prices. */
  get decimals(): number {
    const { DecimalLocator, ScripDet } = this.m_ScripObject;
    return GetPriceFormatterWithDLAndMksSegID(DecimalLocator, Number(ScripDet.MktSegId));
  }

  /** The client has chosen a range, or tries it again. */
  UserChartClick(kind: number, records = 0): void {
    const isNew = kind !== this.chartdatatype || records !== this.HistoricDataCount;
    this.chartdatatype = kind;
    this.HistoricDataCount = records;
    if (kind === HISTORIC && this.CheckForPreviousStoreRecords()) return;
    if (isNew || this.OHLC_Data.length === 0) this.show([], 'loading');
    void this.SendChartDataRequest();
  }

  private CheckForPreviousStoreRecords(): boolean {
    const bars = this[cacheOf(this.HistoricDataCount)];
    if (bars.length > 0) this.show(bars);
    return bars.length > 0;
  }

  private show(bars: Bars, state: ListState = bars.length > 0 ? 'shown' : 'empty'): void {
    this.OHLC_Data = bars;
    this.state = state;
    this.Scope.refresh();
  }

  /** An answer belongs to what was chosen when it was asked for. Gives whether there was one. */
  private async SendChartDataRequest(): Promise<boolean> {
    const wish: ChartWish = { kind: this.chartdatatype, records: this.HistoricDataCount };
    const name = `${wish.kind}/${wish.records}`;
    if (this.underWay.has(name)) return false;
    this.underWay.add(name);
    const result = await askForChart(this.m_ScripObject, wish);
    this.underWay.delete(name);
    const isAnswered = result.outcome === 'reply';
    if (this.isEnded) return isAnswered;
    const isWanted = wish.kind === this.chartdatatype && wish.records === this.HistoricDataCount;
    if (result.outcome === 'reply') {
      const bars = this.fn_PopulateJSChartResponse(result.reply, wish);
      if (isWanted) this.show(bars);
    } else if (isWanted && this.OHLC_Data.length === 0) this.show([], 'failed');
    return isAnswered;
  }

  private fn_PopulateJSChartResponse({ ByteData }: ServiceResponse, { kind, records }: ChartWish): Bars {
    return guarded('DrawChart', 'tr_BasicChart', [], () => {
      if (kind === INTRADAY) return readIntraday(ByteData).reverse();
      const isCompressed =
        Number(Global.dConfigMaster['CHART_COMPRESS_LEVEL']) === Global.Constants.COMPRESSION_LEVEL;
      const bars = isCompressed ? readHistoric(ByteData, this.m_ScripObject).reverse() : [];
      if (bars.length > 0) this.CreateAllChartStorage(records, bars);
      return bars;
    });
  }

  /** The newest days of a long range are those of the shorter ones. */
  private CreateAllChartStorage(records: number, bars: Bars): void {
    this[cacheOf(records)] = bars;
    for (const [count, name] of RANGES)
      if (count > 0 && (records === 0 || count < records) && this[name].length === 0)
        this[name] = bars.slice(0, count);
  }

  DestroyView(): void {
    this.isEnded = true;
    this.endPauses();
    this.prices.stop();
  }
}

const cacheOf = (records: number) => RANGES.find(([count]) => count === records)?.[1] ?? 'OHLC_MAX';
