import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { fn_TransactionReportViewModel } from '../../DPGateway/transactions';
import { fn_HoldingViewViewModel } from '../../Trading/portfolio/holdings';
import type { HoldingsScope } from '../../templates/portfolio/holdings';

export interface DPScope extends HoldingsScope {
  DPTRModel: fn_TransactionReportViewModel;
  openTransaction: string | undefined;
  /** The tab that is shown; the strip keeps it from visit to visit. */
  slideIndex: number;
  onSlideMove(index: number): void;
  openLookUp(): void;
  openFilter(): void;
  submit(): void;
}

export const FILTER = 'DPDrawer';

export function DPCtrl(scope: DPScope): void {
  const drawer = () => ScenaGlobal.Handles.drawer(FILTER);
  scope.openLookUp = () => void ScenaGlobal.State.go('Main.SymbolLookUp');
  scope.openFilter = () => drawer()?.open();
  scope.submit = () => {
    scope.DPTRModel.getTxnReport();
    drawer()?.close();
  };
  scope.slideIndex = 0;
  scope.DPTRModel = new fn_TransactionReportViewModel(scope);
  // each tab is as new as the client's last look at it
  scope.onSlideMove = (index) => {
    scope.slideIndex = index;
    drawer()?.close();
    if (index === 0) void scope.DPHVModel.Initialize();
    else {
      scope.DPHVModel.Pause();
      scope.DPTRModel.Initialize();
    }
  };
  scope.on('ScreenBeforeEnter', () => {
    scope.DPHVModel = new fn_HoldingViewViewModel(scope);
    if (scope.slideIndex === 0) void scope.DPHVModel.Initialize();
    else void scope.DPTRModel.refresh();
  });
  scope.on('ScreenBeforeLeave', () => scope.DPHVModel.DestroyView());
}
