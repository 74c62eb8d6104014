import { alert } from '../../Common/alerts';
import { Global } from '../../Common/Global';
import { sameId } from '../../Common/numbers';
import { segmentSet } from '../../Common/segments';
import type { ProfileEntry } from '../../Common/User';
import type { ScreenScope } from '../../framework/types';
import { openWithScrip } from '../helpers/openWithScrip';
import type { fn_Scrip } from '../helpers/scrip';
import { rememberVisit } from '../market/lastVisited';
import { whileBusy } from '../watchlist/busy';
import { addToDeviceList } from '../watchlist/deviceList';
import { addToList } from '../watchlist/listChanges';
import { ownLists } from '../watchlist/lists';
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
  /** The row whose actions stand open. */
  openRow: unknown;
  readonly ProfileList: readonly ProfileEntry[] = ownLists();
  SelectedProfile = preferredOf(this.ProfileList);
  /** Out of the group that the client has opened. */
  picker: ContractPicker | undefined;
  isAdding = false;

  readonly search: ContractSearch;

  constructor(private readonly scope: ScreenScope) {
    this.search = new ContractSearch(SEGMENTS.EQUITY, () => scope.refresh());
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
    this.picker = new ContractPicker(group, () => this.scope.refresh());
  }

  ClosePicker(): void {
    this.picker?.close();
    this.picker = undefined;
  }

  async CallOE(side: 'BUY' | 'SELL', scrip: fn_Scrip | undefined): Promise<void> {
    if (scrip) await openWithScrip(side, withoutPrice(scrip));
    else alert('Kindly select script.');
  }

  async GoToQuoteDetails(scrip: fn_Scrip | undefined): Promise<void> {
    if (!scrip) return alert('Kindly select scrip');
    if (this.isGuest && FOR_CLIENTS.has(scrip.ScripDet.MktSegId)) return Global.Popup.showConfirmAction();
    rememberVisit(scrip);
    await openWithScrip('quote', withoutPrice(scrip));
  }

  /** Into the chosen list; a guest has the one on the device. */
  async AddToWatchList(scrip: fn_Scrip | undefined): Promise<void> {
    if (this.isAdding) return;
    if (!scrip) return alert('Kindly select script.');
    if (this.isGuest) return AddToDeviceWatchList(scrip);
    if (!this.SelectedProfile) return alert('Kindly select profile to add script.');
    this.isAdding = true;
    await whileBusy(addToList(this.SelectedProfile, scrip.ScripDet));
    this.isAdding = false;
    this.scope.refresh();
  }

  DestroyView(): void {
    this.search.close();
    this.ClosePicker();
  }
}

function AddToDeviceWatchList({ ScripDet, CMOTCode = '0' }: fn_Scrip): void {
  const { MktSegId, Token } = ScripDet;
  const isNew = addToDeviceList({ MktSegId, Token, CMOTCode, ScripDet });
  alert(
    isNew ? 'New Scrip successfully added to Device Watchlist.' : 'Scrip already exist in Device Watchlist !',
  );
}

/** Where the client has said which list he uses most, that one. */
function preferredOf(lists: readonly ProfileEntry[]): ProfileEntry | undefined {
  const preferred = Global.User.MarketWatchPerfDetails?.[0]?.['nDefaultProfileId'];
  return lists.find(({ ProfileId }) => sameId(ProfileId, preferred)) ?? lists[0];
}

const withoutPrice = (ScripDetail: fn_Scrip) => ({ ScripDetail, LTP: 0, ClosePrice: 0 });
