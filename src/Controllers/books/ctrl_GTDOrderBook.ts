/*
 * Connects the book of till-date orders with its screen. Each entry makes a new model and loads
 * it, and leaving destroys that model. The actions on a row are passed to the trading functions; a
 * withdrawal comes back through `sent`, which loads the book again if the outcome is unknown and
 * redraws in either case.
 */
import type { Ending } from '../../Common/attempt';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { forThisVisit } from '../../Services/thisVisit';
import { OrderChoices } from '../../Trading/books/orderFilter';
import { PopulateOEFromOB, WithdrawOrders } from '../../Trading/books/tillDateActions';
import { fn_GTDOrderBookViewModel } from '../../Trading/books/tillDateBook';
import type { TillDateRow } from '../../Trading/known/tillDateRecord';
import { finishedOrderLeadsHome } from './finishedOrder';
import { showOrderActivity } from './orderTab';

export interface GTDOrderBookScope extends ScreenScope {
  GTDOrderBook: fn_GTDOrderBookViewModel;
  WithdrawOrder(row: TillDateRow): void;
  ModifyOrder(row: TillDateRow): void;
  OrderActivity(row: TillDateRow): void;
  getOrdSummary(gtdOrdId: string): void;
  toggleGTDFilter(): void;
}

export const TILL_DATE_FILTER = 'GTDOBDrawer';

/** Orders that live for days. */
export function GTDOrderBookCtrl(scope: GTDOrderBookScope): void {
  const { Handles, State } = ScenaGlobal;

  /** Without an answer the book is the only one who knows. */
  const sent = ({ end }: Ending) => {
    // The model is looked up when the ending arrives, not when the order was tapped, so it is the
    // one of the latest visit.
    if (end === 'unknown') void scope.GTDOrderBook.GetGTDOrderBook();
    scope.refresh();
  };
  scope.WithdrawOrder = (row) => WithdrawOrders(row, sent);
  scope.ModifyOrder = PopulateOEFromOB;
  scope.OrderActivity = (row) => void showOrderActivity(scope, row);
  scope.getOrdSummary = (gtdOrdId) => void State.openWith('Main.GTDSummary', gtdOrdId);
  scope.toggleGTDFilter = () => Handles.drawer(TILL_DATE_FILTER)?.toggle();

  scope.on('ScreenBeforeEnter', () => {
    // Has to stand before the load and before any use by the template or by `sent`: until the
    // first entry the scope has no model.
    scope.GTDOrderBook = new fn_GTDOrderBookViewModel(scope, forThisVisit(new OrderChoices()));
    void scope.GTDOrderBook.GetGTDOrderBook();
  });
  scope.on('ScreenBeforeLeave', () => scope.GTDOrderBook.DestroyView());
  finishedOrderLeadsHome(scope);
}
