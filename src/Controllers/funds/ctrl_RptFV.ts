import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { fn_FundsViewModel } from '../../Trading/funds/fundsView';

export interface FundsViewScope extends ScreenScope {
  FVModel: fn_FundsViewModel;
  redirectOn(where: 'TF'): void;
}

export function RptFVCtrl(scope: FundsViewScope): void {
  scope.redirectOn = () => void ScenaGlobal.State.go('Main.TransferFunds');
  scope.on('ScreenBeforeEnter', () => {
    // both ways of the money stand open from here
    Global.CheckRequest = 'FundsView';
    scope.FVModel = new fn_FundsViewModel(scope);
    void scope.FVModel.refresh();
  });
  scope.on('ScreenBeforeLeave', () => scope.FVModel.DestroyView());
}
