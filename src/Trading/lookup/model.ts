import { alert } from '../../Common/alerts';
import { whileBusy } from '../../Common/busy';
import { Global } from '../../Common/Global';
import { segmentSet } from '../../Common/segments';
import type { ProfileEntry } from '../../Common/User';
import type { ScreenScope } from '../../framework/types';
import { followQuotes } from '../market/guestPrices';
import { rememberVisit } from '../market/lastVisited';
import { openWithScrip } from '../order/openWithScrip';
import type { fn_Scrip } from '../scrips/scrip';
import { addToDeviceList } from '../watchlist/deviceList';
import { addToList } from '../watchlist/listChanges';
import { awaitLists, likelyList, ownLists, sameList } from '../watchlist/lists';
import { fn_MWData, PriceRows } from '../watchlist/priceRows';
import { ContractPicker } from './contractPicker';
import { type ContractGroup, ContractSearch, type SearchPlace } from './search';

/** What can be searched, by the name that the client chooses. */
export const SEGMENTS = {
  EQUITY: { segment: 'EQUITY', market: 'CASH' },
  'EQUITY FUTURE': { segment: 'EQUITY', market: 'FUTURE' },
  'EQUITY OPTION': { segment: 'EQUITY', market: 'OPTION' },
  'CURRENCY FUTURE': { segment: 'CURRENCY', market: 'FUTURE' },
  'CURRENCY OPTION': { segment: 'CURRENCY', market: 'OPTION' },
  'COMMODITY FUTURE': { segment: 'COMMODITY', market: 'FUTURE' },
  'COMMODITY OPTION': { segment: 'COMMODITY', market: 'OPTION' },
} satisfies Record<string, SearchPlace>;

export type SegmentChoice = keyof typeof SEGMENTS;

/** Guests see no quotes of these. */
const FOR_CLIENTS = segmentSet(
  'BSE_DERIVATIVES',
  'NCDEX_DERIVATIVES',
  'NSX_DERIVATIVES',
  'BSECDX_DERIVATIVES',
);

/** Finds a contract, and leads on with it: to an order, its quote or a watch list. */
export class fn_LookupViewModel {
  symbol = '';
  Sel_Segment: SegmentChoice = 'EQUITY';
  /** Out of the group that the client has opened. */
  picker: ContractPicker | undefined;
  isAdding = false;

  readonly search: ContractSearch;
  /** Of the scrip that the client is about to choose. */
  private prices: PriceRows;
  private opened: fn_Scrip | undefined;
  private chosenList: ProfileEntry | undefined;

  constructor(private scope: ScreenScope) {
    this.search = new ContractSearch(SEGMENTS.EQUITY, () => {
      const group = this.search.groups.find((each) => this.picker?.isOf(each));
      if (group) this.picker?.offer(group);
      this.scope.refresh();
    });
    this.prices = this.startPrices();
    if (!this.isGuest) void awaitLists().then(() => this.scope.refresh());
  }

  private startPrices(): PriceRows {
    const prices = new PriceRows<fn_MWData>(this.scope, undefined, followQuotes, () => []);
    prices.start();
    return prices;
  }

  /** The client is back, and finds what he had found and chosen. */
  Resume(scope: ScreenScope): void {
    this.scope = scope;
    this.prices = this.startPrices();
    this.follow(this.picker?.contract ?? this.opened);
    // lots and names are those of a day
    if (this.search.isOld) this.search.ask();
  }

  /** The row whose actions stand open. */
  get openRow(): fn_Scrip | undefined {
    return this.opened;
  }

  set openRow(scrip: fn_Scrip | undefined) {
    this.opened = scrip;
    this.follow(scrip);
  }

  /** Whether the strike may still move: nobody reads it until then, or orders. */
  get isSettling(): boolean {
    const { picker, search } = this;
    if (!picker?.isOption || picker.isChosen) return false;
    return picker.isSettling || search.isReading;
  }

  private follow(scrip: fn_Scrip | undefined): void {
    this.prices.fill(scrip ? [scrip] : []);
  }

  /** With its price, as soon as that is known: the next screen starts from it. */
  priced(scrip: fn_Scrip): fn_MWData {
    return this.prices.all.find(({ ScripDetail }) => ScripDetail === scrip) ?? new fn_MWData(scrip);
  }

  /** Those of the moment: after a login they may come later than this screen. */
  get ProfileList(): readonly ProfileEntry[] {
    return ownLists();
  }

  get SelectedProfile(): ProfileEntry | undefined {
    const lists = this.ProfileList;
    return lists.find((list) => this.chosenList && sameList(list, this.chosenList)) ?? likelyList(lists);
  }

  set SelectedProfile(list: ProfileEntry | undefined) {
    this.chosenList = list;
  }

  get isGuest(): boolean {
    return Global.User.QCToken === '';
  }

  GetSymbolForSearchText(): void {
    this.openRow = undefined;
    this.search.find(this.symbol);
  }

  SelectionChange(choice: SegmentChoice): void {
    this.Sel_Segment = choice;
    this.symbol = '';
    this.openRow = undefined;
    this.search.in(SEGMENTS[choice]);
  }

  ShowFutOptionDetails(group: ContractGroup): void {
    this.ClosePicker();
    this.openRow = undefined;
    this.picker = new ContractPicker(
      group,
      () => this.scope.refresh(),
      (contract) => this.follow(contract),
    );
  }

  ClosePicker(): void {
    this.picker?.close();
    this.picker = undefined;
    this.follow(this.opened);
  }

  async CallOE(side: 'BUY' | 'SELL', scrip: fn_Scrip | undefined): Promise<void> {
    if (scrip) await openWithScrip(side, this.priced(scrip));
    else alert('Kindly select script.');
  }

  async GoToQuoteDetails(scrip: fn_Scrip | undefined): Promise<void> {
    if (!scrip) return alert('Kindly select scrip');
    if (this.isGuest && FOR_CLIENTS.has(scrip.ScripDet.MktSegId)) return Global.Popup.showConfirmAction();
    rememberVisit(scrip);
    await openWithScrip('quote', this.priced(scrip));
  }

  /** Into the chosen list; a guest has the one on the device. */
  async AddToWatchList(scrip: fn_Scrip | undefined): Promise<void> {
    if (this.isAdding) return;
    if (!scrip) return alert('Kindly select script.');
    if (this.isGuest) return AddToDeviceWatchList(scrip);
    const list = this.SelectedProfile;
    if (!list) return alert('Kindly select profile to add script.');
    this.isAdding = true;
    await whileBusy(addToList(list, scrip.ScripDet));
    this.isAdding = false;
    this.scope.refresh();
  }

  DestroyView(): void {
    this.picker?.close();
    this.prices.stop();
  }
}

function AddToDeviceWatchList({ ScripDet, CMOTCode = '0', Symbol: name, ISIN }: fn_Scrip): void {
  const { MktSegId, Token } = ScripDet;
  const isNew = addToDeviceList({ MktSegId, Token, CMOTCode, ScripDet, Symbol: name, ISIN });
  alert(
    isNew ? 'New Scrip successfully added to Device Watchlist.' : 'Scrip already exist in Device Watchlist !',
  );
}
