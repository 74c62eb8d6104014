import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScripRowActions } from '../../directives/scripRow';
import type { ScreenScope } from '../../framework/types';
import { fn_DefaultIndicesModel } from '../../Trading/market/indexStrip';
import { fn_MarketWatchModel } from '../../Trading/watchlist/marketWatch';
import type { fn_MWData } from '../../Trading/watchlist/priceRows';
import { keepSort, readSort, type SortColumn, type SortOrder } from '../../Trading/watchlist/sorting';
import { keepClient } from '../shell/keepClient';

/** Handles of the screen's slides, its rows and its two drawers. */
export const SLIDES = 'tabSlideHandleWatchlist';
export const ROWS = 'scrollWatchlist';
export const SORT_DRAWER = 'sortWatchlist';
export const LISTS_DRAWER = 'chooseWatchlist';

const LIST_SLIDE = 0;
const EDIT_SLIDE = 1;

/** Before the shell's own way back: this screen never asks whether to leave the application. */
const SCREEN_BACK = 101;

export interface WatchListScope extends ScreenScope {
  MarketModel: fn_MarketWatchModel;
  /** The market at a glance, above the list; clients only. */
  IndicesObj: fn_DefaultIndicesModel;
  isEditing: boolean;
  moved(slide: number): void;
  /** Moves and deletes the scrips of the list that is shown. */
  edit(): void;
  rowActions(): ScripRowActions<fn_MWData>;
  openLookUp(): void;
  showProfile(): void;
  login(): void;
  /** The sort that the client is choosing. */
  SortColumnProperty: SortColumn;
  SortColumnOrder: SortOrder;
  OpenSort(): void;
  SortColumn(): void;
}

export function WatchListCtrl(scope: WatchListScope): void {
  const { Handles, State } = ScenaGlobal;
  const newSlide = (index: number) => Handles.slides(SLIDES)?.slide(index);
  const model = new fn_MarketWatchModel(scope, {
    newSlide,
    toTop: () => Handles.scroll(ROWS)?.toTop(false),
    toBottom: () => Handles.scroll(ROWS)?.toBottom(),
  });
  const indices = new fn_DefaultIndicesModel(scope);
  indices.FromMktWatch = true;
  scope.MarketModel = model;
  scope.IndicesObj = indices;
  scope.isEditing = false;

  scope.moved = (slide) => {
    scope.isEditing = slide === EDIT_SLIDE;
  };
  scope.edit = () => {
    if (model.isReadOnly) model.showReorder();
    else {
      model.Editing.TempMWScripListForReordering();
      newSlide(EDIT_SLIDE);
    }
  };
  scope.openLookUp = () => void State.go('Main.SymbolLookUp');
  scope.showProfile = () => Handles.drawer(LISTS_DRAWER)?.open();
  scope.login = () => void State.go('Main.Login');

  const row: ScripRowActions<fn_MWData> = {
    toggle: (shown) => model.hideShowButton(shown),
    act: (action, shown) => void model.act(action, shown),
  };
  const ownRow = {
    ...row,
    extra: { label: 'Delete', icon: 'trash-outline', run: (shown: fn_MWData) => model.deleteItem(shown) },
  };
  scope.rowActions = () => (model.isReadOnly ? row : ownRow);

  sorting(scope, model);

  let endBack = () => {};
  scope.on('ScreenEnter', () => {
    ScenaGlobal.LastVisitedMenuData.clear();
    const wanted = takeWantedList();
    endBack = ScenaGlobal.BackButton.register(SCREEN_BACK, () => {
      if (scope.isEditing) model.Editing.checkChanges();
      else if (model.shouldShowReorder) model.showReorder();
      else ScenaGlobal.scenaHistory.back();
    });
    void model.Activate(wanted);
    if (!model.isGuest) indices.Activate();
  });
  scope.on('ScreenBeforeLeave', () => {
    endBack();
    model.Deactivate();
    indices.Deactivate();
    newSlide(LIST_SLIDE);
  });
  scope.on('ScreenUnloaded', () => model.DestroyView());
  keepClient(scope);
}

/** The dashboard leaves the list that it wants shown; whoever comes later has not asked for it. */
function takeWantedList(): unknown {
  const wanted = ScenaGlobal.SharedObject?.ProfileId;
  if (wanted !== undefined) ScenaGlobal.SharedObject = null;
  return wanted;
}

function sorting(scope: WatchListScope, model: fn_MarketWatchModel): void {
  const drawer = () => ScenaGlobal.Handles.drawer(SORT_DRAWER);
  scope.SortColumnProperty = 1;
  scope.SortColumnOrder = 'ASC';
  scope.OpenSort = () => {
    const stored = readSort();
    if (stored) {
      scope.SortColumnProperty = stored.column;
      scope.SortColumnOrder = stored.columnorder;
    }
    drawer()?.open();
  };
  scope.SortColumn = () => {
    drawer()?.close();
    model.SortRows(scope.SortColumnProperty, scope.SortColumnOrder);
    keepSort(scope.SortColumnProperty, scope.SortColumnOrder);
  };
}
