import { alert } from '../../Common/alerts';
import type { ScreenScope } from '../../framework/types';
import type { Side } from '../../Trading/portfolio/holdingOrders';
import type { fn_Holding } from '../../Trading/portfolio/holdingValue';
import { fn_StockViewViewModel } from '../../Trading/portfolio/stockView';

export interface StockViewScope extends ScreenScope {
  RptSVModel: fn_StockViewViewModel;
  /** The one that is open. */
  openHolding: string | undefined;
  order(holding: fn_Holding, side: Side): void;
  /** What is on its way or was bought today, together or one of them. */
  orderRecent(side: Side, holding: fn_Holding, quantity: number): void;
}

export function RptSVCtrl(scope: StockViewScope): void {
  const open = (holding: fn_Holding, side: Side, quantity: number) =>
    void scope.RptSVModel.OpenOrderEntry(holding, side, quantity);
  scope.order = (holding, side) => open(holding, side, holding.TotalFree);
  scope.orderRecent = (side, holding, quantity) => {
    if (side === 'SELL' && quantity <= 0) alert('Quantity not available');
    else open(holding, side, quantity);
  };
  scope.on('ScreenBeforeEnter', () => {
    scope.RptSVModel = new fn_StockViewViewModel(scope);
    void scope.RptSVModel.GetStockView();
  });
  scope.on('ScreenBeforeLeave', () => scope.RptSVModel.DestroyView());
}
