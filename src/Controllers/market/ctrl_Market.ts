import type { ScreenScope } from '../../framework/types';
import { fn_DefaultIndicesModel } from '../../Trading/market/indexStrip';

export interface MarketScope extends ScreenScope {
  IndicesObj: fn_DefaultIndicesModel;
}

/** The few scrips that the broker puts at the top, by themselves. */
export function MarketCtrl(scope: MarketScope): void {
  scope.IndicesObj = new fn_DefaultIndicesModel(scope);
  scope.on('ScreenEnter', () => scope.IndicesObj.Activate());
  scope.on('ScreenBeforeLeave', () => scope.IndicesObj.Deactivate());
}
