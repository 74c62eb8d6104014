import { checkmark, close, pencilOutline, saveOutline, trashOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ProfileEntry } from '../../Common/User';
import { LISTS_DRAWER, type WatchListScope } from '../../Controllers/watchlist/ctrl_WatchList';
import { submitted } from '../../directives/submitted';
import { takesFocus } from '../../directives/takesFocus';
import { addIcons, field } from '../../framework';
import { isNameSendable, isUnsaved, sameList } from '../../Trading/watchlist/lists';

addIcons({ checkmark, close, pencilOutline, saveOutline, trashOutline });

const MOST_LETTERS = 8;

/** All lists to choose from; the client's own can be renamed, removed and added to. */
export function Mw_Profile(scope: WatchListScope): TemplateResult {
  const { Profiles, arrProfileData } = scope.MarketModel;
  const own = arrProfileData.filter((list) => !list.IsIndex);
  const indices = arrProfileData.slice(own.length);
  return html`<div class="all-lists">
      ${own.map((list) => (list.IsProfileNameTxtVisible ? renaming(scope, list) : entry(scope, list)))}
      ${indices.length > 0 ? html`<h3>Indices</h3>` : nothing} ${indices.map((list) => entry(scope, list))}
    </div>
    <form class="new-list" @submit=${submitted(() => void Profiles.AddAndSaveNewProfile())}>
      <input
        class="input"
        aria-label="Name of a new watch list"
        aria-describedby="list-name-rule"
        placeholder="New watch list"
        maxlength=${MOST_LETTERS}
        autocapitalize="characters"
        autocorrect="off"
        enterkeyhint="done"
        ${field(Profiles, 'NewProfileName')}
      />
      <button class="main">Add</button>
      <small id="list-name-rule">Up to ${MOST_LETTERS} letters and digits</small>
    </form>`;
}

function entry(scope: WatchListScope, list: ProfileEntry): TemplateResult {
  const { Profiles, SelectedProfile } = scope.MarketModel;
  const choose = () => {
    ScenaGlobal.Handles.drawer(LISTS_DRAWER)?.close();
    void scope.MarketModel.LoadSelectedProfile(list);
  };
  const rename = () => {
    list.IsProfileNameTxtVisible = true;
  };
  const remove = button('Remove', 'trash-outline', () => Profiles.RemoveProfile(list));
  return html`<div class="one-list">
    <button
      class="plain"
      aria-pressed=${sameList(list, SelectedProfile)}
      ?disabled=${isUnsaved(list)}
      @click=${choose}
    >
      ${list.ProfileName}
    </button>
    ${isUnsaved(list) && !Profiles.isSaving ? [button('Save', 'save-outline', () => Profiles.SaveProfile(list)), remove] : nothing}
    ${
      !isNameSendable(list)
        ? html`<small class="muted">Read only</small>`
        : list.IsEditRenameButtonVisible
          ? [button('Rename', 'pencil-outline', rename), remove]
          : nothing
    }
  </div>`;
}

function renaming(scope: WatchListScope, list: ProfileEntry): TemplateResult {
  const { Profiles } = scope.MarketModel;
  return html`<form class="one-list" @submit=${submitted(() => void Profiles.RenameProfile(list, true))}>
    <input
      class="input"
      aria-label="New name"
      maxlength=${MOST_LETTERS}
      autocapitalize="characters"
      autocorrect="off"
      enterkeyhint="done"
      ${takesFocus()}
      ${field(list, 'ProfileNameDisplay')}
    />
    ${button('Keep the old name', 'close', () => Profiles.RenameProfile(list, false))}
    <button class="icon" aria-label="Rename"><ion-icon name="checkmark"></ion-icon></button>
  </form>`;
}

const button = (label: string, icon: string, run: () => void): TemplateResult =>
  html`<button type="button" class="icon" aria-label=${label} @click=${run}><ion-icon name=${icon}></ion-icon></button>`;
