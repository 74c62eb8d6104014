/*
 * Shows the summary of a single till-date order, whose id the opening screen hands over as a
 * parameter. Every entry reads the id anew and builds and loads a model for it; leaving destroys
 * the model.
 */
import type { ScreenScope } from '../../framework/types';
import { screenParameter } from '../../Services/screenParameter';
import { fn_GTDOrderSummaryViewModel } from '../../Trading/books/tillDateSummary';
import { finishedOrderLeadsHome } from './finishedOrder';

export interface GTDSummaryScope extends ScreenScope {
  GTDOrderSummary: fn_GTDOrderSummaryViewModel;
}

/** What became of one till-date order on each of its days. */
export function GTDSummaryCtrl(scope: GTDSummaryScope): void {
  scope.on('ScreenBeforeEnter', () => {
    // A missing parameter becomes an empty id, not the text "undefined".
    const gtdOrdId = String(screenParameter('Main.GTDSummary') ?? '');
    scope.GTDOrderSummary = new fn_GTDOrderSummaryViewModel(scope, gtdOrdId);
    void scope.GTDOrderSummary.GetGTDOrdSummay();
  });
  scope.on('ScreenBeforeLeave', () => scope.GTDOrderSummary.DestroyView());
  finishedOrderLeadsHome(scope);
}
