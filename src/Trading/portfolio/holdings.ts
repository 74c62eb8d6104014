import { alert } from '../../Common/alerts';
import { atSessionEnd } from '../../Common/atSessionEnd';
import { Constants } from '../../Common/constants';
import { PagedList } from '../../Common/pagedList';
import { tellApart } from '../../DPGateway/namesakes';
import type { Sorting } from '../../framework/sortHeads';
import type { ScreenScope } from '../../framework/types';
import { afterTrades } from '../known/tradeNews';
import { learnListings } from '../scrips/security';
import { isCombinedMktSegId } from '../scrips/segments';
import { type Follow, onChannel, PriceRows } from '../watchlist/priceRows';
import { HoldingOrders, type Side } from './holdingOrders';
import { type HoldingRecord, type HoldingsPage, loadHoldings, readHolding } from './holdingsReply';
import { type fn_Holding, type HoldingTotals, isFollowable, totalsOf } from './holdingValue';

export type HoldingOrder = 'today' | 'gain' | 'value';

/** `gain` is in per cent: it tells how good a purchase was, not how large. */
const FIGURES: Record<HoldingOrder, (holding: fn_Holding) => number | undefined> = {
  today: ({ todaysGL }) => todaysGL,
  gain: ({ MTMPerc }) => MTMPerc,
  value: ({ MarketValue }) => MarketValue,
};

const followLastPrices = onChannel('LTLREQ');
/** What no exchange lists any more has no price to follow. */
const followListed: Follow = (operation, scrips) => {
  const listed = scrips.filter(isFollowable);
  if (listed.length > 0) followLastPrices(operation, listed);
};

/** What the client saw last is there at once on the next screen that shows it; a newer answer follows. */
let seen: HoldingsPage | undefined;
atSessionEnd(() => {
  seen = undefined;
});

/**
 * What belongs to a client, live: with the depository, in the broker's pool, on its way, and bought today. Every
 * screen that shows holdings or sums of them reads this model.
 */
export class fn_HoldingViewViewModel {
  readonly List: PagedList<fn_Holding, HoldingsPage>;
  readonly sorting: Sorting<HoldingOrder> = { by: 'value', rises: false };
  /** What the service said when it refused. */
  refusal = '';

  private loaded: readonly fn_Holding[] = [];
  private readonly prices: PriceRows<fn_Holding>;
  private readonly orders = new HoldingOrders();
  private isFollowed = false;
  private wasAsked = false;
  private readonly endNews: () => void;

  constructor(private readonly scope: Pick<ScreenScope, 'refresh' | 'refreshSoon'>) {
    this.prices = new PriceRows<fn_Holding>(scope, undefined, followListed, () => []);
    this.List = new PagedList<fn_Holding, HoldingsPage>(
      {
        name: 'FetchMyHoldingDetails',
        load: () => this.load(),
        read: (row) => readHolding(row as HoldingRecord),
      },
      () => this.show(),
    );
    this.endNews = afterTrades(() => {
      seen = undefined;
      this.List.expire();
      if (this.isFollowed) void this.List.more();
    });
  }

  get CombineStocks(): readonly fn_Holding[] {
    return this.prices.all;
  }

  /**
   * All of them have come, even if there are none: the sum of a part is not what the client has, and where no answer
   * came, "none" of earlier says nothing.
   */
  get isKnown(): boolean {
    const { page, rows, state } = this.List;
    return page !== undefined && !page.missing && (rows.length > 0 || state === 'empty');
  }

  get Totals(): HoldingTotals {
    return totalsOf(this.CombineStocks);
  }

  /** With live prices from now on. */
  Initialize(): Promise<void> {
    this.List.expire();
    return this.Resume();
  }

  /** The same without a new question, unless something has been traded since the last answer. */
  async Resume(): Promise<void> {
    this.isFollowed = true;
    this.prices.start();
    await this.List.more();
    // what another screen has seen stands there at once, and is asked for anew
    if (this.List.isUnderWay) await this.List.more();
  }

  RefreshMyHoldingData(): Promise<void> {
    return this.List.renew();
  }

  /** Prices that move afterwards move no row. */
  sort(): void {
    this.prices.show(sorted(this.CombineStocks, this.sorting));
  }

  /** Offers to sell all that is free, or to buy one more. */
  async OpenOrderEntry(holding: fn_Holding, side: Side): Promise<void> {
    const { TotalFree } = holding;
    if (side === 'SELL' && TotalFree <= 0) alert(Constants.C_S_DP_SIB_ERROR_MSG);
    else await this.orders.open(holding, side, TotalFree);
  }

  private async load(): Promise<HoldingsPage | undefined> {
    const before = this.wasAsked ? undefined : seen;
    this.wasAsked = true;
    if (before) {
      this.List.expire();
      return before;
    }
    const answer = await loadHoldings();
    this.refusal = typeof answer === 'string' ? answer : '';
    if (typeof answer !== 'object') return undefined;
    seen = answer;
    return answer;
  }

  private show(): void {
    const { rows } = this.List;
    if (rows !== this.loaded) {
      this.loaded = rows;
      this.prices.replace(sorted(rows, this.sorting));
      tellApart(rows, () => this.scope.refresh());
      void this.findPrices();
    }
    this.scope.refresh();
  }

  private async findPrices(): Promise<void> {
    const { loaded } = this;
    const scrips = loaded.map(({ ScripDetail }) => ScripDetail);
    const combined = scrips.filter(({ ScripDet }) => isCombinedMktSegId(ScripDet.MktSegId));
    if (combined.length === 0) return;
    await learnListings(combined);
    if (loaded === this.loaded) this.prices.show(this.CombineStocks);
  }

  /** Nobody looks at it for a while. */
  Pause(): void {
    this.isFollowed = false;
    this.prices.stop();
    this.orders.drop();
  }

  DestroyView(): void {
    this.Pause();
    this.endNews();
    this.List.forget();
  }
}

/** What has no such figure stands at the end, whichever way the list is turned. */
export function sorted(
  holdings: readonly fn_Holding[],
  { by, rises }: Sorting<HoldingOrder>,
): readonly fn_Holding[] {
  const figure = FIGURES[by];
  return [...holdings].sort((one, other) => {
    const [a, b] = [figure(one), figure(other)];
    if (a === undefined || b === undefined) return Number(a === undefined) - Number(b === undefined);
    return rises ? a - b : b - a;
  });
}
