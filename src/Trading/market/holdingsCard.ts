import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { type ListPage, PagedList } from '../../Common/pagedList';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { callService, replyOf } from '../../Common/service';
import type { ScreenScope, Timer } from '../../framework/types';
import type { fn_HoldingViewViewModel } from '../portfolio/holdings';
import type { fn_Scrip } from '../scrips/scrip';
import { holdingsRequest } from '../watchlist/listScrips';
import { type fn_MWData, PriceRows } from '../watchlist/priceRows';
import { forgetHoldings, HOLDINGS, rememberList } from '../watchlist/scripCache';
import { readScripList } from '../watchlist/scripTexts';

/** Live prices come for so many rows; the others keep those of the load. */
const FOLLOWED = 3;

interface HoldingsPage extends ListPage<fn_Scrip> {
  text: string;
}

/** What a client owns, on the dashboard. */
export class fn_MyHoldingModel {
  readonly List: PagedList<fn_Scrip, HoldingsPage>;
  /** All of them live, as on every screen that sums them up. Comes with what trades: a guest has none. */
  private holdings: fn_HoldingViewViewModel | undefined;
  /** In rupees, as the server counted them with the list. */
  private counted = { value: 0, change: 0 };

  private readonly rows: PriceRows;
  private page: HoldingsPage | undefined;
  private isActive = false;
  private loadedAt = 0;
  private renewal: Timer | undefined;

  constructor(readonly Scope: ScreenScope) {
    this.rows = new PriceRows(Scope, FOLLOWED);
    this.List = new PagedList(
      { name: 'GetMyHoldingScriptForApps', load: loadHoldings, read: (row) => row },
      () => this.show(),
    );
  }

  get MWScripList(): readonly fn_MWData[] {
    return this.rows.all;
  }

  get CurrentValue(): number {
    return this.holdings?.isKnown ? this.holdings.Totals.TotalMarketValue : this.counted.value;
  }

  get TodaysChange(): number {
    return this.holdings?.isKnown ? this.holdings.Totals.TotaltodaysGL : this.counted.change;
  }

  /** What the server counts does not follow the prices: it is loaded anew again and again. */
  Activate(): void {
    this.isActive = true;
    if (Global.User.QCToken === '') return;
    const period = Global.Constants.C_I_TIMER_PERIOD_IN_MILLISEC;
    if (Date.now() - this.loadedAt >= period) this.List.expire();
    this.renewal ??= this.Scope.every(period, () => {
      this.List.expire();
      void this.GetMyHoldingScrip();
    });
    this.rows.start();
    void this.GetMyHoldingScrip();
    void this.followAll();
  }

  private async followAll(): Promise<void> {
    const code = await import('../portfolio/holdings').catch(() => undefined);
    if (!code || !this.isActive || Global.User.QCToken === '') return;
    this.holdings ??= new code.fn_HoldingViewViewModel(this.Scope);
    await this.holdings.Resume();
  }

  Deactivate(): void {
    this.isActive = false;
    this.renewal?.cancel();
    this.renewal = undefined;
    this.rows.stop();
    this.holdings?.Pause();
  }

  /** A trade has changed them: they are loaded anew, at once when they are on the screen. */
  Reload(): void {
    this.List.expire();
    if (this.isActive) void this.GetMyHoldingScrip();
  }

  /** Nothing of a client is left for the next one. */
  Clear(): void {
    this.List.forget();
    this.holdings?.List.forget();
  }

  DestroyView(): void {
    this.holdings?.DestroyView();
  }

  hideShowButton(row?: fn_MWData): void {
    this.rows.toggle(row);
  }

  GetMyHoldingScrip(): Promise<void> {
    return this.List.more();
  }

  private show(): void {
    const { page, rows } = this.List;
    if (page !== this.page) this.take(page);
    this.rows.fill(rows);
  }

  /** The watch list of the holdings opens with the same text. */
  private take(page: HoldingsPage | undefined): void {
    this.page = page;
    if (!page) return;
    forgetHoldings();
    this.loadedAt = Date.now();
    const [, , , value, change] = page.text.split('|').map((field) => field.split('=')[1]);
    this.counted = { value: numberOr(value, 0), change: numberOr(change, 0) };
    if (page.records.length > 0) rememberList(HOLDINGS, page.text, page.records.length);
  }

  /** All of them, among the client's watch lists. */
  ViewHolding(): void {
    const list = { ProfileId: Number(HOLDINGS), ProfileName: 'MY STOCK' };
    void ScenaGlobal.State.openWith('Main.WatchList', list, { animate: false });
  }
}

async function loadHoldings(): Promise<HoldingsPage | undefined> {
  const request = `${holdingsRequest()}/${Global.User.QCToken}`;
  const reply = await replyOf(callService(Global.URL_TRADINGWCF, 'GetMyHoldingScriptForApps', request));
  if (!reply?.ResponseStatus) return undefined;
  const text = reply.ResponseString;
  return { records: readScripList(text).sort(bySymbol), isLast: true, text };
}

function bySymbol(a: fn_Scrip, b: fn_Scrip): number {
  return a.DisplaySymbol < b.DisplaySymbol ? -1 : Number(a.DisplaySymbol > b.DisplaySymbol);
}
