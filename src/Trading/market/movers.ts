import { Global } from '../../Common/Global';
import { sameId } from '../../Common/numbers';
import type { ListState } from '../../Common/pagedList';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { SegmentId } from '../../Common/segments';
import type { Figure } from '../../communicator/records';
import type { MoversRequest } from '../../communicator/requests';
import type { ScreenScope, Timer } from '../../framework/types';
import { hasMovers } from '../../Services/content/vendors';
import { hasVendorToken } from '../../Services/content/vendorToken';
import { partCode } from '../../Services/partCode';
import { forClients } from '../charts/sparkChart';
import { GetScripDescForMW } from '../scrips/descriptions';
import { forgetTerms, lacksTerms, ownRecords } from '../scrips/ownTerms';
import { type fn_Scrip, type Id, sameScrip } from '../scrips/scrip';
import { GetExchangeName } from '../scrips/segments';
import { fn_MWData, PriceRows } from '../watchlist/priceRows';
import { isAllowedHere } from './allowedSegments';
import { followQuotes } from './guestPrices';
import { isMixed, isOfKind, type MarketChoice } from './moversRequest';

/** 1 gainers or by volume, 2 losers or by value. */
export type MoversKind = 1 | 2;

/** What opens the full list of a card. */
export interface TopListSelection {
  RequestType: MoversKind;
  MktSegId: Id<SegmentId>;
  /** The market's first one when left out. */
  Instrument?: string;
}

export class fn_Mover extends fn_MWData {
  Volume: Figure = '';
  /** Traded today, in the unit of the server. */
  Val: Figure = '';
}

/** One row of an answer. */
interface ListedMover {
  ScripDetail: fn_Scrip;
  TradedPrice?: string;
  PrevClosePrice?: string;
  /** Not every list tells them; the quotes do. */
  OpenPrice?: Figure;
  HighPrice?: Figure;
  LowPrice?: Figure;
  PriceFormat?: number;
  Volume?: Figure;
  Value?: Figure;
}

interface MoversAnswer<Request> {
  Request?: Request;
  SegmentId?: string;
}

const ROWS_OF_A_CARD = 3;
const ALL_ROWS = '-1';

/**
 * The scrips of a market that move most, asked for again every minute and with live prices in between: three on
 * a card of the dashboard, all of them on a screen of their own.
 */
export abstract class Movers<Request extends MoversRequest, Answer extends MoversAnswer<Request>> {
  state: ListState = 'loading';
  RequestType: MoversKind;
  /** The markets to choose from are those of this login. */
  IsCFTApplied = false;
  ddData: { Name: string; Value: MarketChoice }[] = [];
  SelectedExc: MarketChoice | undefined;
  /** What the chosen market lists. */
  InstrumentType: string[] = [];
  SelInstrumentType = '';

  private readonly rows: PriceRows<fn_Mover>;
  private choices: readonly MarketChoice[] = [];
  private isActive = false;
  private polling: Timer | undefined;
  private asked: Request | undefined;
  private answers: string | undefined;
  private answeredAt = 0;

  protected abstract readonly topic: 'TGLRES' | 'MASRES';
  /** The screen of the full list. */
  protected abstract readonly screen: string;
  protected abstract request(market: MarketChoice, instrument: string): Request;
  protected abstract send(request: Request): void;
  protected abstract listOf(answer: Answer): readonly ListedMover[];

  constructor(
    readonly Scope: ScreenScope,
    private readonly selection?: TopListSelection,
  ) {
    this.RequestType = selection?.RequestType ?? 1;
    this.rows = new PriceRows(Scope, Number.POSITIVE_INFINITY, followQuotes, forClients);
  }

  get list(): readonly fn_Mover[] {
    return this.rows.all;
  }

  Activate(): void {
    this.isActive = true;
    this.polling ??= this.Scope.every(Global.Constants.C_I_TIMER_PERIOD_IN_MILLISEC, () => {
      // a row that stands open would move away under the client's finger, or out of the list
      if (!this.list.some(({ Visible }) => Visible)) this.Refresh();
    });
    this.getReady();
    if (!this.asked) this.rows.start();
  }

  /** Asks for the list, unless it is a recent one. */
  getReady(): void {
    if (Date.now() - this.answeredAt >= Global.Constants.C_I_TIMER_PERIOD_IN_MILLISEC) this.Refresh();
  }

  Deactivate(): void {
    this.isActive = false;
    this.polling?.cancel();
    this.polling = undefined;
    this.rows.stop();
  }

  DestroyView(): void {
    this.Deactivate();
    this.end();
  }

  /** Somebody has logged in or out: markets and list are read anew. */
  forget(): void {
    this.IsCFTApplied = false;
    this.clear();
  }

  /** Asks again, unless an answer is on its way. */
  Refresh(): void {
    if (!this.IsCFTApplied) this.ReinitializeExchange();
    if (!this.asked) this.ask();
  }

  /** The markets of this login; the chosen one stays chosen where it is still offered. */
  private ReinitializeExchange(): void {
    const { ExchManager } = Global;
    this.choices =
      ExchManager?.GetExcInstWithMappedSegmentId() ?? ScenaGlobal.MarketDataService.getExchanges();
    const markets = new Map<string, MarketChoice>();
    for (const choice of this.choices)
      if (!markets.has(choice.ExchangeDesc) && isAllowedHere(choice.MappedMarketSegmentId))
        markets.set(choice.ExchangeDesc, choice);
    this.ddData = [...markets].map(([Name, Value]) => ({ Name, Value }));
    const wanted = this.SelectedExc?.MarketSegmentId ?? this.selection?.MktSegId;
    const offered = [...markets.values()];
    this.SelectedExc = offered.find((market) => sameId(market.MarketSegmentId, wanted)) ?? offered[0];
    this.readInstruments(this.SelInstrumentType || this.selection?.Instrument);
    this.IsCFTApplied = true;
  }

  private readInstruments(wanted?: string): void {
    const own = this.choices.filter((choice) => choice.MarketSegmentId === this.SelectedExc?.MarketSegmentId);
    this.InstrumentType = [...new Set(own.map(({ InstrName }) => InstrName))];
    this.SelInstrumentType =
      this.InstrumentType.find((name) => name === wanted) ?? this.InstrumentType[0] ?? '';
  }

  choose(kind: MoversKind): void {
    if (kind === this.RequestType && this.state !== 'failed') return;
    this.RequestType = kind;
    this.askAnew();
  }

  OnExcChange(): void {
    this.readInstruments();
    this.askAnew();
  }

  OnInstTypeChange(): void {
    this.askAnew();
  }

  /** No list stands under the name of another. */
  private askAnew(): void {
    this.clear();
    this.ask();
  }

  private clear(): void {
    this.end();
    this.answeredAt = 0;
    this.rows.show([]);
  }

  private ask(): void {
    if (!this.SelectedExc) {
      this.state = 'shown';
      this.Scope.endRefresh();
      return;
    }
    this.end();
    this.rows.stop();
    if (this.list.length === 0) this.state = 'loading';
    const request = this.request(this.SelectedExc, this.SelInstrumentType);
    request.BroadcastReqType = this.RequestType;
    request.NoOfRecords =
      this.selection || isMixed(request, this.SelInstrumentType) ? ALL_ROWS : String(ROWS_OF_A_CARD);
    request.unanswered = () => this.answered(request, undefined);
    this.asked = request;
    this.answers = Global.pubsub.subscribe(this.topic, (_, answer) => {
      // a topic brings the answers of its own kind of list
      const { Request = request } = answer as { Request?: Request };
      this.answered(Request, answer as unknown as Answer);
    });
    const isListedForGuests = hasMovers(this.SelectedExc.MarketSegmentId, this.SelInstrumentType);
    if (Global.User.QCToken === '' && isListedForGuests) void this.askVendor(request);
    else this.send(request);
  }

  private async askVendor(request: Request): Promise<void> {
    const market = { ...this.SelectedExc!, InstrName: this.SelInstrumentType };
    try {
      const { askForMovers } = await partCode(() => import('../../Services/content/movers'));
      await askForMovers(this.topic, request, market, GetExchangeName(market.MarketSegmentId));
    } catch {
      request.unanswered?.();
    }
  }

  /** An answer to an older request, or to another list's, is none of this one. */
  private answered(request: Request, answer: Answer | undefined): void {
    if (request !== this.asked) return;
    this.end();
    if (answer) this.show(answer, request);
    else if (this.list.length === 0) this.state = 'failed';
    if (this.isActive) this.rows.start();
    this.Scope.endRefresh();
    this.Scope.refresh();
  }

  private end(): void {
    Global.pubsub.unsubscribe(this.answers);
    this.answers = undefined;
    this.asked = undefined;
  }

  /** The row that the client has opened stays open. */
  private show(answer: Answer, request: Request): void {
    const isOwn = sameId(answer.SegmentId, this.SelectedExc?.MarketSegmentId);
    const open = this.list.find((row) => row.Visible)?.ScripDetail.ScripDet;
    const instrument = this.SelInstrumentType;
    let listed = isOwn ? this.listOf(answer) : [];
    if (isMixed(request, instrument))
      listed = listed.filter(({ ScripDetail }) => isOfKind(ScripDetail.InstrumentName, instrument));
    const rows = (this.selection ? listed : listed.slice(0, ROWS_OF_A_CARD)).map(mover);
    for (const row of rows) row.Visible = open !== undefined && sameScrip(row.ScripDetail.ScripDet, open);
    this.state = 'shown';
    this.answeredAt = Date.now();
    this.rows.show(rows);
    void this.complete(rows.filter(({ ScripDetail }) => lacksTerms(ScripDetail)));
  }

  private async complete(rows: readonly fn_Mover[]): Promise<void> {
    const records = await ownRecords(rows.map(({ ScripDetail }) => ScripDetail));
    for (const [at, row] of rows.entries()) row.ScripDetail = records[at] ?? row.ScripDetail;
    this.Scope.refresh();
  }

  hideShowButton(row?: fn_MWData): void {
    this.rows.toggle(row);
  }

  /** What opens this list again. */
  get Selection(): TopListSelection {
    const { RequestType, SelectedExc, SelInstrumentType: Instrument } = this;
    return { RequestType, MktSegId: SelectedExc?.MarketSegmentId ?? '', Instrument };
  }

  /** The full list of the card's market, from its first instrument. */
  showAll(): void {
    const { RequestType, MktSegId } = this.Selection;
    void ScenaGlobal.State.openWith(this.screen, { RequestType, MktSegId });
  }
}

function mover({
  ScripDetail,
  TradedPrice,
  PrevClosePrice,
  OpenPrice = '',
  HighPrice = '',
  LowPrice = '',
  PriceFormat,
  Volume = '',
  Value: Val = '',
}: ListedMover): fn_Mover {
  if (!hasVendorToken(ScripDetail)) forgetTerms(ScripDetail);
  ScripDetail.MWSecurityDesc = GetScripDescForMW(ScripDetail);
  const day = { OpenPrice, HighPrice, LowPrice, Volume, Val };
  const row = Object.assign(new fn_Mover(ScripDetail), day);
  row.price(TradedPrice ?? '', PrevClosePrice ?? '', PriceFormat ?? 2);
  return row;
}
