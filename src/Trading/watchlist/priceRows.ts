import { Global } from '../../Common/Global';
import type { Figure, fn_MultiTouchLineResponse } from '../../communicator/records';
import { fn_MultiTouchLineRequest, SUBSCRIBE, UNSUBSCRIBE } from '../../communicator/requests';
import type { ScripId } from '../../communicator/scrip';
import { ScripMap } from '../../communicator/scripMap';
import type { ScreenScope } from '../../framework/types';
import { GetChangeInRs } from '../helpers/changes';
import type { fn_Scrip, fn_ScripKey } from '../helpers/scrip';

/** One row of a price list. Prices are texts with the decimals of their scrip, as the quotes bring them. */
export class fn_MWData {
  LTP: Figure = '0.00';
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
  /** The day's prices as an SVG path in a box of 72 by 28, once somebody has loaded them. */
  Sparkline = '';

  constructor(public ScripDetail: fn_Scrip) {}

  take(quote: fn_MultiTouchLineResponse): void {
    const { LTP, ClosePrice, PriceFormat } = quote;
    const change = GetChangeInRs(LTP, ClosePrice, PriceFormat, true);
    this.LTP = LTP;
    this.ClosePrice = ClosePrice;
    this.BuyPrice = quote.BuyPrice;
    this.SellPrice = quote.SellPrice;
    this.OpenPrice = quote.OpenPrice;
    this.HighPrice = quote.HighPrice;
    this.LowPrice = quote.LowPrice;
    this.NetChangeInRs = change[0];
    this.PercNetChange = change[1];
    this.PercChngDataTrend = change[2];
    this.PercNetChangeRaw = change[3]!;
  }
}

/**
 * The rows of a price list. While it is live it follows exactly the scrips that it shows, and every quote
 * reaches the first row of its scrip. A guest's rows are followed by nobody.
 */
export class PriceRows {
  private rows: readonly fn_MWData[] = [];
  private readonly byScrip = new ScripMap<fn_MWData>();
  private readonly followed = new ScripMap<ScripId>();
  private subscription: string | undefined;

  constructor(
    private readonly scope: Pick<ScreenScope, 'refresh'>,
    /** Rows further down keep the prices that they have. */
    private readonly mostFollowed = Number.POSITIVE_INFINITY,
  ) {}

  get all(): readonly fn_MWData[] {
    return this.rows;
  }

  get keys(): fn_ScripKey[] {
    return this.rows.map((row) => row.ScripDetail.ScripDet);
  }

  /** Takes other scrips. Those that it shows already keep their prices: nobody sends them a second time. */
  fill(scrips: readonly fn_Scrip[]): void {
    const kept = new Set<fn_MWData>();
    const rows = scrips.map((scrip) => {
      const row = this.byScrip.get(scrip.ScripDet);
      if (!row || kept.has(row)) return new fn_MWData(scrip);
      kept.add(row);
      return Object.assign(row, { ScripDetail: scrip, Visible: false });
    });
    this.show(rows);
  }

  /** Takes other rows, or the same ones in another order. */
  show(rows: readonly fn_MWData[]): void {
    this.rows = rows;
    this.byScrip.clear();
    for (const row of rows) {
      const key = row.ScripDetail.ScripDet;
      if (!this.byScrip.get(key)) this.byScrip.add(key, row);
    }
    if (this.subscription) this.follow(this.keys.slice(0, this.mostFollowed));
    this.scope.refresh();
  }

  start(): void {
    if (this.subscription) return;
    this.subscription = Global.pubsub.subscribe('MTLRES', (_, quote) => this.take(quote));
    this.follow(this.keys.slice(0, this.mostFollowed));
  }

  stop(): void {
    Global.pubsub.unsubscribe(this.subscription);
    this.subscription = undefined;
    this.follow([]);
  }

  take(quote: fn_MultiTouchLineResponse): void {
    const row = quote.Scrip && this.byScrip.get(quote.Scrip);
    if (!row) return;
    row.take(quote);
    this.scope.refresh();
  }

  /** Opens or closes a row's actions; those of all other rows close. */
  toggle(row?: fn_MWData): void {
    for (const other of this.rows) other.Visible = other === row && !other.Visible;
  }

  /** What comes new is asked for before anything is let go: a scrip of both lists stays subscribed. */
  private follow(keys: readonly fn_ScripKey[]): void {
    const wanted = new ScripMap<ScripId>();
    for (const key of keys) if (!wanted.get(key)) wanted.add(key, copyOf(key));
    const added = wanted.values().filter((key) => !this.followed.get(key));
    const dropped = this.followed.values().filter((key) => !wanted.get(key));
    for (const key of added) this.followed.add(key, key);
    for (const key of dropped) this.followed.delete(key);
    ask(SUBSCRIBE, added);
    ask(UNSUBSCRIBE, dropped);
  }
}

function copyOf({ IsGlobal, Token, MapMktSegId, MktSegId }: fn_ScripKey): fn_ScripKey {
  return { IsGlobal, Token, MapMktSegId, MktSegId };
}

function ask(operation: number, scrips: ScripId[]): void {
  if (scrips.length === 0 || Global.User.QCToken === '') return;
  const request = new fn_MultiTouchLineRequest();
  request.OperationType = operation;
  request.ScripList = scrips;
  Global.pubsub.publish('MTLREQ', request);
}
