import { html, nothing, type TemplateResult } from 'lit-html';
import { alert, confirm, tellNoAnswer } from '../Common/alerts';
import { whileBusy } from '../Common/busy';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import type { ProfileEntry } from '../Common/User';
import type { ScreenScope } from '../framework/types';
import type { fn_Scrip } from '../Trading/scrips/scrip';
import { addToDeviceList } from '../Trading/watchlist/deviceList';
import { addToList } from '../Trading/watchlist/listChanges';
import { awaitLists, likelyList, ownLists, reasonNotOffered } from '../Trading/watchlist/lists';
import './addToWatchList.css';

interface PickerScope extends ScreenScope {
  ProfileList: ProfileEntry[];
  SelectedProfile: ProfileEntry | undefined;
  isAdding: boolean;
  AddToWatchList(): Promise<void>;
  closeModal(): void;
}

/** A client picks one of his lists; a guest has the one on the device. */
export async function ShowPopUpForWatchList(screen: ScreenScope, scrip: fn_Scrip): Promise<void> {
  if (Global.User.QCToken === '') {
    confirm('Do you want to add this scrip in Device Watchlist?', () => AddToDeviceWatchList(scrip));
    return;
  }
  const areThere = await ScenaGlobal.State.loadHere(awaitLists);
  if (areThere) pickList(screen, scrip);
  else if (areThere === false) tellNoAnswer();
}

function AddToDeviceWatchList({ ScripDet: { MktSegId, Token }, Symbol: name, ISIN }: fn_Scrip): void {
  const isNew = addToDeviceList({ MktSegId, Token, Symbol: name, ISIN });
  alert(isNew ? 'New Scrip successfully added to watchlist.' : 'Scrip already exist in watchlist.');
}

function pickList(screen: ScreenScope, scrip: fn_Scrip): void {
  const ProfileList = ownLists();
  const scope = screen.child<PickerScope>({
    ProfileList,
    SelectedProfile: likelyList(ProfileList),
    isAdding: false,
  });
  const popup = Global.Popup.show({
    template: WatchlistPopup,
    scope,
    tapOutsideCloses: true,
    closed: () => scope.end(),
  });
  scope.on('ScreenChangeStart', (move) => move.cancelled || popup.close());
  scope.closeModal = popup.close;
  scope.AddToWatchList = async () => {
    const { SelectedProfile: list } = scope;
    // a double tap
    if (scope.isAdding) return;
    if (!list) return alert('Kindly select profile to add script.');
    scope.isAdding = true;
    const isAdded = await whileBusy(addToList(list, scrip.ScripDet));
    scope.isAdding = false;
    if (isAdded) popup.close();
    scope.refresh();
  };
}

const WatchlistPopup = (scope: PickerScope): TemplateResult => html`<div class="pick-list">
  <p>Add to</p>
  ${reasonNotOffered() ? html`<p class="muted">${reasonNotOffered()}</p>` : nothing}
  ${scope.ProfileList.map(
    (list) =>
      html`<button
        class="plain"
        aria-pressed=${list === scope.SelectedProfile}
        @click=${() => {
          scope.SelectedProfile = list;
        }}
      >
        ${list.ProfileName}
      </button>`,
  )}
  ${scope.ProfileList.length === 0 ? html`<p class="muted">You have no watch list of your own yet. Make one under "Watch lists": the first button there shows them all.</p>` : ''}
  <div class="actions">
    <button @click=${scope.closeModal}>Cancel</button>
    <button class="chosen" ?disabled=${scope.isAdding || scope.ProfileList.length === 0} @click=${scope.AddToWatchList}>Add</button>
  </div>
</div>`;
