import { alert } from '../../Common/alerts';
import { hideBusy, whileBusy } from '../../Common/busy';
import { Global } from '../../Common/Global';
import { soon } from '../../Common/soon';
import type { ProfileEntry } from '../../Common/User';
import type { ScreenScope, Timer } from '../../framework/types';
import { awaitPreferences } from '../exchange/orderPreferences';
import { openWithScrip, type ScripAction } from '../order/openWithScrip';
import type { fn_Scrip } from '../scrips/scrip';
import { asKept, fetchDeviceScrips, readDeviceList, removeFromDeviceList } from './deviceList';
import { fillDeviceTokens } from './deviceTokens';
import { deleteScrip } from './listChanges';
import { fn_ListEditing, moved } from './listEditing';
import { loadScrips } from './listScrips';
import {
  awaitLists,
  fetchIndexLists,
  fetchLists,
  indexLists,
  isHoldings,
  isReadOnly,
  listOf,
  noteUsed,
  sameList,
  systemList,
  wantedList,
} from './lists';
import { type fn_MWData, PriceRows } from './priceRows';
import { fn_ProfileEditing } from './profileEditing';
import { forgetHoldings, forgetList, rememberRemovedScrip } from './scripCache';
import { readDeviceScrips } from './scripTexts';
import {
  isArranged,
  isUnpriced,
  readSort,
  SORTED_BY_SYMBOL,
  type SortColumn,
  type SortOrder,
  sorted,
} from './sorting';

/** A new list has its prices a moment after its rows. */
const PRICES_COME_MS = 800;

/** Lots and names change overnight, and a guest has no session that ends. */
const FRESH_MS = 60 * 60_000;

/** What the model asks of the screen. */
export interface WatchListView {
  /** 0 shows the list. */
  newSlide(index: number): void;
  toTop(): void;
  toBottom(): void;
}

/** The watch lists of a client, one at a time and with live prices; a guest has one list, on the device. */
export class fn_MarketWatchModel {
  state: 'loading' | 'shown' | 'failed' = 'loading';
  /** The client moves rows on the screen alone: their order holds until the list is loaded again. */
  shouldShowReorder = false;

  readonly Profiles = new fn_ProfileEditing(this);
  readonly Editing = new fn_ListEditing(this);

  private readonly prices: PriceRows;
  /** What the client has chosen; its rows may still be on their way. */
  private chosen: ProfileEntry | undefined;
  /** What the rows are of. */
  private shown: ProfileEntry | undefined;
  /** Token of the session that the rows are of; empty for a guest. */
  private session: string | undefined;
  /** Counts the lists that were asked for: only the last one is shown. */
  private loads = 0;
  private sorting: Timer | undefined;
  /** When the broker last told what is on the device. */
  private toldAt = Number.NEGATIVE_INFINITY;

  constructor(
    readonly Scope: ScreenScope,
    readonly View: WatchListView,
  ) {
    this.prices = new PriceRows(Scope);
  }

  get MWScripList(): readonly fn_MWData[] {
    return this.prices.all;
  }

  get isGuest(): boolean {
    return this.session === '';
  }

  /** The list that the client has chosen. */
  get SelectedProfile(): ProfileEntry | undefined {
    return asItIsNow(this.chosen);
  }

  /** The list whose rows are shown: what the client does with them concerns this one. */
  get ShownProfile(): ProfileEntry | undefined {
    return asItIsNow(this.shown);
  }

  /** The client has chosen a list whose rows are still on their way; those shown are of the one before. */
  get isChanging(): boolean {
    return this.chosen !== undefined && !sameList(this.chosen, this.shown);
  }

  get isReadOnly(): boolean {
    return this.shown !== undefined && isReadOnly(this.shown);
  }

  /** The client's own lists, then those of the indices. */
  get arrProfileData(): ProfileEntry[] {
    if (this.isGuest) return [];
    const { SelectedProfile } = this;
    const own = Global.User.ProfileList;
    const isExtra = SelectedProfile && isHoldings(SelectedProfile) && !own.includes(SelectedProfile);
    return [...(isExtra ? [SelectedProfile] : []), ...own, ...indexLists()];
  }

  /** Runs whenever the screen is entered. `wanted` is the list that another screen has asked for. */
  async Activate(wanted?: unknown): Promise<void> {
    const { QCToken } = Global.User;
    if (this.session !== QCToken) {
      this.session = QCToken;
      this.chosen = undefined;
      this.showScrips([], 'loading');
    }
    this.prices.start();
    const list = (this.chosen && wantedList(wanted)) ?? this.chosen;
    if (this.isGuest) await this.LoadDeviceList();
    else if (list) await this.ReloadProfile(list);
    else await this.LoadProfileList(wanted);
  }

  /** The rows stay, so that they are there at once when the client comes back. */
  Deactivate(): void {
    this.prices.stop();
    this.sorting?.cancel();
    this.shouldShowReorder = false;
    this.Editing.end();
    hideBusy();
  }

  DestroyView(): void {
    this.Deactivate();
    this.loads++;
  }

  /** The lists, and the scrips of the one to begin with. */
  async LoadProfileList(wanted?: unknown): Promise<void> {
    const user = Global.User;
    const load = this.beginLoad();
    void fetchIndexLists().then(this.Scope.refresh);
    // the list that he prefers may be told a moment later
    const [areThere] = await whileBusy(Promise.all([awaitLists(), soon(awaitPreferences())]));
    if (load !== this.loads) return;
    if (!areThere) return this.showScrips([], 'failed');
    const preferred = user.MarketWatchPerfDetails?.[0]?.['nDefaultProfileId'];
    await this.LoadProfileScrips(wantedList(wanted) ?? listOf(preferred) ?? systemList());
  }

  /** Shows a list that the client has chosen; asks anew for his holdings, and for a list that he waits for. */
  async LoadSelectedProfile(list: ProfileEntry): Promise<void> {
    if (isHoldings(list)) forgetHoldings();
    else if (!this.isChanging && this.isShown(list)) return;
    await this.LoadProfileScrips(list);
  }

  /** Another screen may have added a scrip, and a trade may have changed the holdings. */
  private async ReloadProfile(list: ProfileEntry): Promise<void> {
    if (this.state === 'failed' && !(await this.isStillListed(list))) return;
    if (isHoldings(list)) forgetHoldings();
    const known = Global.MWScripList.getItem(list.ProfileId);
    const isUnchanged = list.IsIndex || known?.ScripCnt === this.MWScripList.length;
    if (this.isShown(list) && isUnchanged) this.CheckForSorting();
    else await this.LoadProfileScrips(list);
  }

  /** A list that did not come may have been removed on another device; then the first one takes its place. */
  private async isStillListed(list: ProfileEntry): Promise<boolean> {
    const load = this.beginLoad();
    const isGone =
      !list.IsIndex && !isHoldings(list) && (await whileBusy(fetchLists())) && !listOf(list.ProfileId);
    if (load !== this.loads) return false;
    if (isGone) await this.LoadProfileList();
    return !isGone;
  }

  private isShown(list: ProfileEntry): boolean {
    return this.state === 'shown' && sameList(list, this.shown);
  }

  /** The rows of the list before stay until the new ones come. */
  async LoadProfileScrips(list: ProfileEntry): Promise<void> {
    const load = this.beginLoad();
    const isReload = this.isShown(list);
    this.chosen = list;
    noteUsed(list);
    hideBusy();
    const scrips = await (isReload ? loadScrips(list) : whileBusy(loadScrips(list)));
    if (load !== this.loads || (isReload && !scrips)) return;
    this.shown = list;
    if (!isReload) {
      this.shouldShowReorder = false;
      this.prices.toggle();
      this.View.toTop();
    }
    this.showScrips(scrips ?? [], scrips ? 'shown' : 'failed');
    this.CheckForSorting();
  }

  /** What the guest keeps on the device, as the server describes it. */
  private async LoadDeviceList(): Promise<void> {
    await fillDeviceTokens();
    const stored = readDeviceList();
    if (stored.length === 0) return this.showScrips([], 'shown');
    const isNew = Math.abs(Date.now() - this.toldAt) < FRESH_MS;
    if (isNew && stored.length === this.MWScripList.length) return;
    const load = this.beginLoad();
    const isReload = this.state === 'shown';
    const text = await (isReload ? fetchDeviceScrips(stored) : whileBusy(fetchDeviceScrips(stored)));
    if (load !== this.loads || !this.isGuest) return;
    // an empty answer takes away nothing that is shown
    if (text) this.toldAt = Date.now();
    if (text || (text === '' && !isReload)) this.showScrips(asKept(readDeviceScrips(text)), 'shown');
    else if (this.state === 'loading') this.showScrips([], 'failed');
  }

  /** Only the newest load shows its scrips; what failed before is no longer said meanwhile. */
  private beginLoad(): number {
    if (this.state === 'failed') this.showScrips([], 'loading');
    return ++this.loads;
  }

  private showScrips(scrips: readonly fn_Scrip[], state: fn_MarketWatchModel['state']): void {
    this.state = state;
    this.prices.fill(scrips);
  }

  /** The stored sort orders the rows once, and again with the first prices of a new list; later ones do not. */
  private CheckForSorting(): void {
    this.sorting?.cancel();
    const sort = isArranged() ? undefined : readSort();
    if (!sort) return;
    const apply = () => this.SortRows(sort.column, sort.columnorder);
    apply();
    if (sort.column !== SORTED_BY_SYMBOL) this.withPrices(apply);
  }

  /**
   * On a slow network they come late and one by one: it is sorted again as long as more of them come. Beside a row that
   * stands open none moves: the client is about to tap there.
   */
  private withPrices(sort: () => void, before = 0): void {
    this.sorting = this.Scope.after(PRICES_COME_MS, () => {
      if (this.MWScripList.some(({ Visible }) => Visible)) return this.withPrices(sort, before);
      const unpriced = this.MWScripList.filter(isUnpriced).length;
      const priced = this.MWScripList.length - unpriced;
      if (priced > before) sort();
      if (unpriced > 0 && (priced === 0 || priced > before)) this.withPrices(sort, priced);
    });
  }

  SortRows(column: SortColumn, order: SortOrder): void {
    this.sorting?.cancel();
    this.showRows(sorted(this.MWScripList, column, order));
  }

  /** The same rows in another order, or some of them. */
  showRows(rows: readonly fn_MWData[]): void {
    this.prices.show(rows);
  }

  /** Opens or closes what can be done with a row. */
  hideShowButton(row: fn_MWData): void {
    this.prices.toggle(row);
    if (row.Visible && row === this.MWScripList.at(-1)) this.View.toBottom();
  }

  async act(action: ScripAction, row: fn_MWData): Promise<void> {
    const isOpened = await openWithScrip(action, row, this.MWScripList);
    if (isOpened && (action === 'BUY' || action === 'SELL')) row.Visible = false;
  }

  deleteItem(row: fn_MWData): void {
    const place = this.MWScripList.indexOf(row);
    // a double tap
    if (place < 0) return;
    if (this.MWScripList.length <= 1) alert('Atleast one scrip is required.');
    else if (this.isReadOnly) alert('Cannot remove scrip from system profile.');
    else {
      const { ShownProfile: list } = this;
      row.Visible = false;
      this.showRows(this.MWScripList.filter((other) => other !== row));
      if (list) void this.DeleteScrip(list, row, place);
      else removeFromDeviceList(row.ScripDetail.ScripDet);
    }
  }

  private async DeleteScrip(list: ProfileEntry, row: fn_MWData, place: number): Promise<void> {
    const scrip = row.ScripDetail.ScripDet;
    rememberRemovedScrip(list.ProfileId, scrip);
    // once more, for a list that was read before the server had taken it out
    if (await deleteScrip(list, scrip)) return rememberRemovedScrip(list.ProfileId, scrip);
    alert('Watchlist not updated successfully.');
    forgetList(list.ProfileId);
    // without a network the list does not come anew
    const rows = this.MWScripList;
    if (this.isShown(list)) this.showRows([...rows.slice(0, place), row, ...rows.slice(place)]);
    if (sameList(list, this.chosen)) await this.LoadProfileScrips(list);
  }

  showReorder(): void {
    this.shouldShowReorder = !this.shouldShowReorder;
    this.sorting?.cancel();
    this.prices.toggle();
    this.Scope.refresh();
  }

  ReorderItem(from: number, to: number): void {
    this.showRows(moved(this.MWScripList, from, to));
  }
}

/** The lists may have been fetched again since, and renamed. */
function asItIsNow(list: ProfileEntry | undefined): ProfileEntry | undefined {
  return list?.IsIndex ? list : list && (listOf(list.ProfileId) ?? list);
}
