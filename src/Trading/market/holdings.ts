import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope, Timer } from '../../framework/types';
import type { fn_Scrip } from '../helpers/scrip';
import { holdingsRequest } from '../watchlist/listScrips';
import { type fn_MWData, PriceRows } from '../watchlist/priceRows';
import { forgetHoldings, HOLDINGS, rememberList } from '../watchlist/scripCache';
import { readScripList } from '../watchlist/scripTexts';
import { ListRequest } from './listRequest';

/** Live prices come for so many rows; the others keep those of the load. */
const FOLLOWED = 3;

/** What a client owns, on the dashboard. */
export class fn_MyHoldingModel {
  readonly Request: ListRequest;
  /** In rupees, as the server counts them. */
  CurrentValue = 0;
  TodaysChange = 0;

  private readonly rows: PriceRows;
  private isActive = false;
  private loadedAt = 0;
  private renewal: Timer | undefined;

  constructor(readonly Scope: ScreenScope) {
    this.Request = new ListRequest(Scope);
    this.rows = new PriceRows(Scope, FOLLOWED);
  }

  get MWScripList(): readonly fn_MWData[] {
    return this.rows.all;
  }

  /** Value and change of the day do not follow the prices: they are loaded anew again and again. */
  Activate(): void {
    this.isActive = true;
    if (Global.User.QCToken === '') return;
    const period = Global.Constants.C_I_TIMER_PERIOD_IN_MILLISEC;
    if (Date.now() - this.loadedAt >= period) this.Request.expire();
    this.renewal ??= this.Scope.every(period, () => {
      this.Request.expire();
      void this.GetMyHoldingScrip();
    });
    this.rows.start();
    void this.GetMyHoldingScrip();
  }

  Deactivate(): void {
    this.isActive = false;
    this.renewal?.cancel();
    this.renewal = undefined;
    this.rows.stop();
  }

  /** A trade has changed them: they are loaded anew, at once when they are on the screen. */
  Reload(): void {
    this.Request.forget();
    if (this.isActive) void this.GetMyHoldingScrip();
  }

  /** Nothing of a client is left for the next one. */
  Clear(): void {
    this.Request.forget();
    this.Request.state = 'loading';
    this.rows.show([]);
  }

  hideShowButton(row?: fn_MWData): void {
    this.rows.toggle(row);
  }

  GetMyHoldingScrip(): Promise<void> {
    const user = Global.User;
    const request = `${holdingsRequest()}/${user.QCToken}`;
    return this.Request.ask(Global.URL_TRADINGWCF, 'GetMyHoldingScriptForApps', request, (reply) => {
      // what comes late is none of the next client's
      if (reply.ResponseStatus && user === Global.User) this.fillProfileScrip(reply.ResponseString ?? '');
      return reply.ResponseStatus;
    });
  }

  /** The watch list of the holdings opens with the same text. */
  private fillProfileScrip(text: string): void {
    const scrips = readScripList(text).sort(bySymbol);
    forgetHoldings();
    this.rows.fill(scrips);
    this.loadedAt = Date.now();
    if (scrips.length === 0) return;
    rememberList(HOLDINGS, text, scrips.length);
    const [, , , value, change] = text.split('|').map((field) => field.split('=')[1]);
    this.CurrentValue = numberOr(value, 0);
    this.TodaysChange = numberOr(change, 0);
  }

  /** All of them, among the client's watch lists. */
  ViewHolding(): void {
    const list = { ProfileId: Number(HOLDINGS), ProfileName: 'MY STOCK' };
    void ScenaGlobal.State.openWith('Main.WatchList', list, { animate: false });
  }
}

function bySymbol(a: fn_Scrip, b: fn_Scrip): number {
  return a.DisplaySymbol < b.DisplaySymbol ? -1 : Number(a.DisplaySymbol > b.DisplaySymbol);
}
