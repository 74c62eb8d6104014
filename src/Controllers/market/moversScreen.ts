import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScripRowActions } from '../../directives/scripRow';
import type { ScreenScope } from '../../framework/types';
import { keepParameter, screenParameter } from '../../Services/screenParameter';
import type { fn_MASModel } from '../../Trading/market/mostActive';
import type { fn_Mover, TopListSelection } from '../../Trading/market/movers';
import type { fn_TGLModel } from '../../Trading/market/topGainers';
import { openWithScrip } from '../../Trading/order/openWithScrip';

export type MoversModel = fn_TGLModel | fn_MASModel;

export const ROWS = 'scrollMovers';

export interface MoversScope extends ScreenScope {
  MoversModel: MoversModel;
  rowActions: ScripRowActions<fn_Mover>;
}

const FIRST_LIST: TopListSelection = { RequestType: 1, MktSegId: '' };

/** The screen of a full list. Coming back from a quote shows the list that the client has left. */
export function showMovers(
  scope: MoversScope,
  screen: string,
  make: (selection: TopListSelection) => MoversModel,
): void {
  const { Handles } = ScenaGlobal;
  const selection = screenParameter(screen) as TopListSelection | null;
  const model = make(selection?.RequestType ? selection : FIRST_LIST);
  scope.MoversModel = model;
  scope.rowActions = {
    toggle: (row) => {
      model.hideShowButton(row);
      if (row.Visible && row === model.list.at(-1)) Handles.scroll(ROWS)?.toBottom();
    },
    act: (action, row) => void openWithScrip(action, row),
  };
  scope.on('ScreenEnter', () => model.Activate());
  scope.on('ScreenBeforeLeave', () => {
    keepParameter(screen, model.Selection);
    model.DestroyView();
  });
}
