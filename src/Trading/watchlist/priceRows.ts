import { Global } from '../../Common/Global';
import { fixed, readNumber } from '../../Common/numbers';
import type { Figure, fn_MultiTouchLineResponse } from '../../communicator/records';
import { fn_MultiTouchLineRequest, SUBSCRIBE, UNSUBSCRIBE } from '../../communicator/requests';
import type { ScripId } from '../../communicator/scrip';
import { ScripMap } from '../../communicator/scripMap';
import type { ScreenScope } from '../../framework/types';
import { afterPause } from '../charts/afterPause';
import { fn_SparkChart, type Sparkline } from '../charts/sparkChart';
import { GetChangeInRs } from '../scrips/priceChanges';
import type { fn_Scrip, fn_ScripKey } from '../scrips/scrip';

/** A line of the day has a point for each five minutes. */
const CHART_FRESH_MS = 5 * 60_000;

/** One row of a price list. Prices are texts with the decimals of their scrip, as the quotes bring them. */
export class fn_MWData {
  LTP: Figure = '0.00';
  /** What `setLTPTrend` was last told. */
  LTPOld: Figure = '';
  /** Style class of the price, against the one before. */
  LTPTrend = 'mwgridnochg';
  BuyPrice: Figure = '0';
  SellPrice: Figure = '0';
  OpenPrice: Figure = '';
  HighPrice: Figure = '';
  LowPrice: Figure = '';
  /** Of the day before. */
  ClosePrice: Figure = '0';
  NetChangeInRs = '0.00';
  /** As shown, in brackets. */
  PercNetChange = '(0.00%)';
  /** The same as a plain number, by which lists are sorted. */
  PercNetChangeRaw = '0.00';
  /** Style class of the change. */
  PercChngDataTrend = 'mwgridnochg';
  /** The row shows what can be done with its scrip. */
  Visible = false;
  /** The day's prices, in lists that show them. */
  Chart?: Sparkline;

  constructor(public ScripDetail: fn_Scrip) {}

  /** What lies on several exchanges has the price of one of them. */
  get PricedScrip(): fn_ScripKey {
    return this.ScripDetail.ScripDet;
  }

  take(quote: fn_MultiTouchLineResponse): void {
    this.price(quote.LTP, quote.ClosePrice, quote.PriceFormat);
    if (quote.IsLastPrice) return;
    this.BuyPrice = quote.BuyPrice;
    this.SellPrice = quote.SellPrice;
    this.OpenPrice = quote.OpenPrice;
    this.HighPrice = quote.HighPrice;
    this.LowPrice = quote.LowPrice;
  }

  /**
   * The change and the move since the last call; `LTP` is the received price already.
   * No screen uses it yet.
   */
  setLTPTrend(received: Figure): void {
    const [last, close] = [Number(this.LTP), Number(this.ClosePrice)];
    this.NetChangeInRs = fixed(last - close, 2);
    const change = Number(this.NetChangeInRs);
    this.PercNetChange = fixed(close === 0 ? 0 : (change / close) * 100, 2);
    this.PercChngDataTrend = moveClass(change);
    const before = readNumber(this.LTPOld);
    if (before !== undefined) this.LTPTrend = moveClass(before === 0 ? 0 : last - before);
    this.LTPOld = received;
  }

  price(last: Figure, close: Figure, decimals: number): void {
    // a scrip that has not been traded yet has not fallen
    const change = GetChangeInRs(Number(last) === 0 ? '' : last, close, decimals, true);
    this.LTP = last;
    this.ClosePrice = close;
    this.NetChangeInRs = change[0];
    this.PercNetChange = change[1];
    this.PercChngDataTrend = change[2];
    this.PercNetChangeRaw = change[3]!;
  }
}

function moveClass(change: number): string {
  if (change === 0) return 'mwgridnochg';
  return change > 0 ? 'mwgridbuy' : 'mwgridsell';
}

/** A scrip whose prices are wanted. Not every source of prices knows it by its key. */
export interface FollowedScrip extends ScripId {
  scrip?: fn_Scrip;
}

/** Starts (1) or ends (2) what brings the prices of some scrips. */
export type Follow = (operation: number, scrips: FollowedScrip[]) => void;

/** A client's live channel: full quotes, or last prices alone. */
export const onChannel =
  (topic: 'MTLREQ' | 'LTLREQ'): Follow =>
  (operation, scrips) => {
    if (Global.User.QCToken === '') return;
    const request = new fn_MultiTouchLineRequest();
    request.OperationType = operation;
    request.ScripList = scrips.map(({ MktSegId, Token }) => ({ MktSegId, Token }));
    Global.pubsub.publish(topic, request);
  };

const followQuotes = onChannel('MTLREQ');

/** Follows exactly the scrips that it was last given. */
export class FollowedScrips {
  private readonly followed = new ScripMap<FollowedScrip>();

  constructor(private readonly ask: Follow) {}

  /** What comes new is asked for before anything is let go: a scrip of both lists stays subscribed. */
  follow(keys: readonly FollowedScrip[]): void {
    const wanted = new ScripMap<FollowedScrip>();
    for (const key of keys) if (!wanted.get(key)) wanted.add(key, { ...key });
    const added = wanted.values().filter((key) => !this.followed.get(key));
    const dropped = this.followed.values().filter((key) => !wanted.get(key));
    for (const key of added) this.followed.add(key, key);
    for (const key of dropped) this.followed.delete(key);
    if (added.length > 0) this.ask(SUBSCRIBE, added);
    if (dropped.length > 0) this.ask(UNSUBSCRIBE, dropped);
  }
}

/**
 * The rows of a price list. While it is live it follows exactly the scrips that it shows, and every quote
 * reaches all rows of its scrip. A guest's rows are followed by nobody, unless `ask` serves guests.
 */
export class PriceRows<Row extends fn_MWData = fn_MWData> {
  private rows: readonly Row[] = [];
  private readonly byScrip = new ScripMap<Row[]>();
  private readonly followed: FollowedScrips;
  private readonly charts: fn_SparkChart;
  private subscription: string | undefined;
  private endPauses = () => {};

  constructor(
    private readonly scope: Pick<ScreenScope, 'refresh' | 'refreshSoon'>,
    /** Rows further down keep the prices that they have. */
    private readonly mostFollowed = Number.POSITIVE_INFINITY,
    ask: Follow = followQuotes,
    /** Those of its rows that show a line of the day. */
    private readonly charted: (rows: readonly Row[]) => readonly Row[] = (rows) => rows,
  ) {
    this.followed = new FollowedScrips(ask);
    this.charts = new fn_SparkChart(scope);
  }

  get all(): readonly Row[] {
    return this.rows;
  }

  get keys(): fn_ScripKey[] {
    return this.rows.map((row) => row.PricedScrip);
  }

  /** Takes other scrips. Those that it shows already keep their prices: nobody sends them a second time. */
  fill(this: PriceRows, scrips: readonly fn_Scrip[]): void {
    const kept = new Set<fn_MWData>();
    const rows = scrips.map((scrip) => {
      const row = this.byScrip.get(scrip.ScripDet)?.find((each) => !kept.has(each));
      if (!row) return new fn_MWData(scrip);
      kept.add(row);
      return Object.assign(row, { ScripDetail: scrip });
    });
    this.show(rows);
  }

  /** Takes other rows, or the same ones in another order. */
  show(rows: readonly Row[]): void {
    this.rows = rows;
    this.byScrip.clear();
    for (const row of rows) {
      const same = this.byScrip.get(row.PricedScrip);
      if (same) same.push(row);
      else this.byScrip.add(row.PricedScrip, [row]);
    }
    if (this.subscription) {
      this.follow();
      if (this.charted(rows).some(({ Chart }) => !Chart)) void this.loadCharts();
    }
    this.scope.refresh();
  }

  /** Takes new rows: all prices are asked for, also those of scrips that it showed before. */
  replace(rows: readonly Row[]): void {
    const isLive = this.subscription !== undefined;
    this.stop();
    this.show(rows);
    if (isLive) this.start();
  }

  start(): void {
    if (this.subscription) return;
    this.subscription = Global.pubsub.subscribe('MTLRES', (_, quote) => this.take(quote));
    this.follow();
    void this.loadCharts();
    this.endPauses = afterPause(() => this.loadCharts(), CHART_FRESH_MS);
  }

  private follow(): void {
    const rows = this.rows.slice(0, this.mostFollowed);
    this.followed.follow(rows.map((row) => ({ ...row.PricedScrip, scrip: row.ScripDetail })));
  }

  private loadCharts(): Promise<boolean> {
    return this.charts.SendSparkChartRequest(this.charted(this.rows));
  }

  stop(): void {
    Global.pubsub.unsubscribe(this.subscription);
    this.subscription = undefined;
    this.endPauses();
    this.followed.follow([]);
  }

  take(quote: fn_MultiTouchLineResponse): void {
    const rows = quote.Scrip && this.byScrip.get(quote.Scrip);
    if (!rows) return;
    for (const row of rows) row.take(quote);
    this.scope.refreshSoon();
  }

  /** Opens or closes a row's actions; those of all other rows close. */
  toggle(row?: fn_MWData): void {
    for (const other of this.rows) other.Visible = other === row && !other.Visible;
  }
}
