import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScripRowActions } from '../../directives/scripRow';
import type { ScreenScope } from '../../framework/types';
import { keepParameter, screenParameter } from '../../Services/screenParameter';
import { forThisVisit } from '../../Services/thisVisit';
import { type Movement, tr_IndexViewDetailsModel } from '../../Trading/market/indexDetails';
import type { IndexSelection } from '../../Trading/market/indexRow';
import type { fn_MWData } from '../../Trading/watchlist/priceRows';
import { SORTED_BY_SYMBOL } from '../../Trading/watchlist/sorting';
import type { SortScope } from '../../templates/watchlist/SortBy';

export const ROWS = 'scrollScrip';
export const SORT_DRAWER = 'sortIndex';

const SCREEN = 'Main.Index';

export interface IndexScope extends ScreenScope, SortScope {
  IndexModel: tr_IndexViewDetailsModel;
  rowActions: ScripRowActions<fn_MWData>;
  changed(): void;
  chart(): void;
  showFirst(movement: Movement): void;
  OpenSort(): void;
}

export function IndexCtrl(scope: IndexScope): void {
  const { Handles } = ScenaGlobal;
  const model = new tr_IndexViewDetailsModel(scope);
  const toTop = () => Handles.scroll(ROWS)?.toTop();
  const resetSort = () => {
    scope.SortColumnProperty = SORTED_BY_SYMBOL;
    scope.SortColumnOrder = 'ASC';
  };
  scope.IndexModel = model;
  scope.rowActions = {
    toggle: (row) => {
      model.hideShowButton(row);
      if (row.Visible && row === model.IndicesList.at(-1)) Handles.scroll(ROWS)?.toBottom();
    },
    act: (action, row) => void model.act(action, row),
    seen: (row, isInView) => model.ViewPortItemChange(row, isInView),
  };
  scope.changed = () => {
    model.OnIndexChange();
    resetSort();
    model.SortRows(scope.SortColumnProperty, scope.SortColumnOrder);
    toTop();
  };
  scope.chart = () => {
    if (model.index) void model.act('chart', model.index);
  };
  scope.showFirst = (movement) => {
    model.showFirst(movement);
    toTop();
  };
  resetSort();
  scope.OpenSort = () => Handles.drawer(SORT_DRAWER)?.open();
  scope.SortColumn = () => {
    Handles.drawer(SORT_DRAWER)?.close();
    model.SortRows(scope.SortColumnProperty, scope.SortColumnOrder);
    toTop();
  };

  let left: { rows: readonly fn_MWData[] };
  scope.on('ScreenEnter', () => {
    const selection = screenParameter(SCREEN) as IndexSelection | null;
    void model.Activate(selection?.IndexName ? selection : undefined);
    left = forThisVisit({ rows: [] });
    model.restoreOrder(left.rows);
  });
  scope.on('ScreenBeforeLeave', () => {
    left.rows = model.IndicesList;
    model.Deactivate();
    // The way back leads to the index that the client has changed to.
    if (model.Selection) keepParameter(SCREEN, model.Selection);
  });
}
