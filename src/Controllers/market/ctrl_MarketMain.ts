import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScripRowActions } from '../../directives/scripRow';
import type { ScreenScope } from '../../framework/types';
import { afterTrades } from '../../Trading/known/tradeNews';
import { fn_MarketMainModel } from '../../Trading/market/dashboard';
import { openWithScrip, type ScripAction } from '../../Trading/order/openWithScrip';
import type { fn_MWData } from '../../Trading/watchlist/priceRows';
import { keepClient } from '../shell/keepClient';

/** Handles of the screen's slides, and of the last rows of the first one. */
export const SLIDES = 'tabSlideHandleMarket';
export const LAST_ROWS = 'scrollMarket';

export interface MarketMainScope extends ScreenScope {
  MarketModel: fn_MarketMainModel;
  moved(slide: number): void;
  rowActions: ScripRowActions<fn_MWData>;
  visitedActions: ScripRowActions<fn_MWData>;
  /** The quote goes through all holdings. */
  holdingActions: ScripRowActions<fn_MWData>;
  login(): void;
  openLookUp(): void;
}

export function MarketMainCtrl(scope: MarketMainScope): void {
  const { Handles, State } = ScenaGlobal;
  const model = new fn_MarketMainModel(scope);
  scope.MarketModel = model;
  scope.moved = (slide) => model.onSlideMove(slide);
  scope.login = () => void State.go('Main.Login');
  scope.openLookUp = () => void State.go('Main.SymbolLookUp');

  const toggle = (row: fn_MWData) => {
    model.hideShowButton(row);
    if (row.Visible && row === model.LVModel.MWScripList.at(-1)) Handles.scroll(LAST_ROWS)?.toBottom();
  };
  const act = (action: ScripAction, row: fn_MWData, list?: readonly fn_MWData[]) =>
    void openWithScrip(action, row, list).then((isOpened) => {
      if (isOpened) row.Visible = false;
    });
  scope.rowActions = { toggle, act: (action, row) => act(action, row) };
  scope.visitedActions = {
    toggle,
    act: async (action, row) => {
      if (await model.LVModel.isStillOffered(row, action)) act(action, row);
    },
    isOffered: (row) => model.LVModel.isStillOffered(row, 'BUY'),
  };
  scope.holdingActions = {
    toggle,
    act: (action, row) => act(action, row, model.MyHoldModel.MWScripList),
  };

  let isGuest = Global.IsGuestUser;
  scope.on('ScreenEnter', () => {
    // a guest scrolls to the button that leads to the login; building the screen anew takes a client's time
    if (isGuest && !Global.IsGuestUser) Handles.scroll(LAST_ROWS)?.toTop(false);
    isGuest = Global.IsGuestUser;
    model.Activate();
  });
  scope.on('ScreenBeforeLeave', () => {
    model.Deactivate();
    Handles.slides(SLIDES)?.slide(0, false);
  });
  scope.on('ScreenUnloaded', () => model.DestroyView());
  keepClient(scope);
  const rights = Global.pubsub.subscribe('ResetCFT', () => model.ResetRights());
  scope.own(() => void Global.pubsub.unsubscribe(rights));
  scope.own(afterTrades(() => model.MyHoldModel.Reload()));
}
