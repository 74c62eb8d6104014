import type { fn_EDISRequestSummaryViewModel } from '../../DPGateway/summary';
import { TodaysShares } from '../../DPGateway/todaysShares';
import type { ScreenScope } from '../../framework/types';

export interface SummaryScope extends ScreenScope {
  objCDSL: fn_EDISRequestSummaryViewModel;
  /** It stands over the screen from which the shares are sold. */
  boolIsOpenInModal: boolean;
  /** Only a screen of its own can ask for the shares. */
  RefreshEDISRptData?(): Promise<void>;
}

export function EDISRequestSummaryCtrl(scope: SummaryScope): void {
  let shares: TodaysShares | undefined;
  scope.on('ScreenBeforeEnter', () => {
    const todays = new TodaysShares(() => scope.refresh());
    shares = todays;
    scope.objCDSL = todays.summary;
    scope.boolIsOpenInModal = false;
    scope.RefreshEDISRptData = () => todays.load();
    void todays.load();
  });
  scope.on('ScreenBeforeLeave', () => shares?.leave());
}
