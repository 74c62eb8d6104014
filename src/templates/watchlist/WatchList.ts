import { createOutline, listOutline, searchOutline, swapVerticalOutline, trashOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import type { ProfileEntry } from '../../Common/User';
import {
  LISTS_DRAWER,
  ROWS,
  SLIDES,
  SORT_DRAWER,
  type WatchListScope,
} from '../../Controllers/watchlist/ctrl_WatchList';
import { value } from '../../directives/indexRows';
import { movableRows } from '../../directives/movableRows';
import { scripRows } from '../../directives/scripRow';
import { addIcons, barButton, drawer, pills, placeholder, slideBox, titleBar } from '../../framework';
import type { fn_IndexDetails } from '../../Trading/market/indexRow';
import { OnClick, timeOfValue } from '../../Trading/market/indexRow';
import { readDeviceList } from '../../Trading/watchlist/deviceList';
import { isNameSendable, isUnsaved, sameList } from '../../Trading/watchlist/lists';
import { Mw_Profile } from './Mw_Profile';
import { SortBy } from './SortBy';
import './WatchList.css';

addIcons({ createOutline, listOutline, searchOutline, swapVerticalOutline, trashOutline });

export const WatchList = (scope: WatchListScope): TemplateResult => html`
  ${scope.isEditing ? editBar(scope) : listBar(scope)}
  ${slideBox({ handle: SLIDES, swipe: false, moved: scope.moved, pages: [() => list(scope), () => edited(scope)] })}
  ${drawer({ handle: SORT_DRAWER, side: 'bottom', title: 'Sort by', content: () => SortBy(scope) })}
  ${drawer({ handle: LISTS_DRAWER, side: 'left', title: 'Watch lists', content: () => Mw_Profile(scope) })}
`;

const listBar = (scope: WatchListScope) => titleBar('Watch list', { end: listButtons(scope) });

function listButtons(scope: WatchListScope): TemplateResult {
  const { MWScripList, shouldShowReorder, ShownProfile: shown, isChanging } = scope.MarketModel;
  const isMovable = !shown || isNameSendable(shown);
  if (shouldShowReorder) return html`<button class="quiet" @click=${scope.edit}>Done</button>`;
  return html`${barButton('Add a scrip', 'search-outline', scope.openLookUp)}
  ${
    MWScripList.length > 1
      ? html`${barButton('Sort', 'swap-vertical-outline', scope.OpenSort)}
        ${isMovable ? barButton('Edit', 'create-outline', scope.edit, isChanging) : nothing}`
      : nothing
  }`;
}

function editBar(scope: WatchListScope): TemplateResult {
  const { Editing } = scope.MarketModel;
  const leave = () => Editing.checkChanges();
  return titleBar(html`Edit ${Editing.List?.ProfileName ?? 'watch list'}`, {
    start: 'back',
    back: leave,
    end: html`<button class="quiet" @click=${leave}>Done</button>`,
  });
}

function list(scope: WatchListScope): TemplateResult {
  const model = scope.MarketModel;
  return html`${model.isGuest ? guestNotice(scope) : [strip(scope), lists(scope), readNotice(model.ShownProfile)]}
    <div class="page" data-handle=${ROWS} aria-busy=${model.isChanging}>${rows(scope)}</div>`;
}

/** It has its place from the first moment, so that nothing moves when the indices come; none come, no place. */
const strip = ({ IndicesObj: { IDXScripList: rows, List } }: WatchListScope) =>
  rows.length > 0 || List.state === 'loading'
    ? html`<div class="index-strip">${rows.map(glance)}</div>`
    : nothing;

const glance = (row: fn_IndexDetails) => html`<div>
  <small><button class="covers" @click=${() => OnClick(row)}>${row.ScripDetail.Symbol}</button><time>${timeOfValue(row)}</time></small>
  <strong>${value(row)}</strong>
  <small class=${row.PercChngDataTrend}>${percentage(row)}</small>
</div>`;

const percentage = ({ LTP, PercNetChangeRaw: change }: fn_IndexDetails) =>
  Number(LTP) === 0 ? '' : `${Number(change) > 0 ? '+' : ''}${change}%`;

const guestNotice = (scope: WatchListScope) => html`<p class="guest-notice muted">
  This list is kept on your device. Log in to see live prices.
  <button class="quiet" @click=${scope.login}>Log in</button>
</p>`;

/** Other programs of the broker take names that this one cannot send. */
const readNotice = (list: ProfileEntry | undefined) =>
  list && !isNameSendable(list)
    ? html`<p class="guest-notice muted">
        ${list.ProfileName} can only be read here, because of its name. Give it one of letters and digits where you
        made it.
      </p>`
    : nothing;

/** The client's own lists, and the one of an index while it is shown. */
function lists(scope: WatchListScope): TemplateResult {
  const { SelectedProfile, arrProfileData } = scope.MarketModel;
  const isChosen = (list: ProfileEntry) => sameList(list, SelectedProfile);
  const shown = arrProfileData.filter((list) => !isUnsaved(list) && (!list.IsIndex || isChosen(list)));
  return html`<nav class="own-lists" aria-label="Watch lists">
    <button class="icon" aria-label="All watch lists" @click=${scope.showProfile}>
      <ion-icon name="list-outline"></ion-icon>
    </button>
    ${pills({
      label: 'Lists',
      values: shown.map((list) => ({ Name: list.ProfileName, Value: list })),
      chosen: shown.find(isChosen),
      choose: (list) => void scope.MarketModel.LoadSelectedProfile(list),
    })}
  </nav>`;
}

function rows(scope: WatchListScope): unknown {
  const model = scope.MarketModel;
  if (model.shouldShowReorder)
    return movableRows(model.MWScripList, { moved: (from, to) => model.ReorderItem(from, to) });
  if (model.MWScripList.length > 0) return scripRows(model.MWScripList, scope.rowActions());
  const retry = () => void model.Activate();
  if (model.state === 'failed')
    return placeholder('failed', 'This watch list could not be loaded', { text: 'Try again', run: retry });
  if (model.state === 'loading') return nothing;
  const search = model.isReadOnly ? undefined : { text: 'Add a scrip', run: scope.openLookUp };
  const isForgotten = model.isGuest && readDeviceList().length > 0;
  const text = isForgotten
    ? 'Your broker no longer knows the scrips of this list'
    : 'There are no scrips in this list';
  return placeholder('empty', text, search);
}

function edited(scope: WatchListScope): TemplateResult {
  const { Editing } = scope.MarketModel;
  return html`<div class="page" ?inert=${Editing.isSaving}>
    ${movableRows(Editing.TempMWScripListNew, {
      moved: (from, to) => Editing.ReorderItemTempMWScripList(from, to),
      remove: (row) => Editing.tempDeleteMWScripList(row),
    })}
  </div>`;
}
