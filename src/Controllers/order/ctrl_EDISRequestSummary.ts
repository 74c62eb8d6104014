import type { fn_EDISRequestSummaryViewModel } from '../../DPGateway/summary';
import { TodaysShares } from '../../DPGateway/todaysShares';
import type { ScreenScope } from '../../framework/types';
import { forThisVisit } from '../../Services/thisVisit';

export interface SummaryScope extends ScreenScope {
  objCDSL: fn_EDISRequestSummaryViewModel;
  /** It stands over the screen from which the shares are sold. */
  boolIsOpenInModal: boolean;
  /** Only a screen of its own can ask for the shares. */
  RefreshEDISRptData?(): Promise<void>;
}

export function EDISRequestSummaryCtrl(scope: SummaryScope): void {
  let visit: { shares?: TodaysShares } = {};
  scope.on('ScreenBeforeEnter', () => {
    visit = forThisVisit<{ shares?: TodaysShares }>({});
    visit.shares ??= new TodaysShares();
    const todays = visit.shares;
    todays.changed = () => scope.refresh();
    scope.objCDSL = todays.summary;
    scope.boolIsOpenInModal = false;
    scope.RefreshEDISRptData = () => todays.load();
    void todays.load();
  });
  scope.on('ScreenBeforeLeave', ({ from, to }) => {
    // for a renewed session the screen is built anew, and the client is still at his depository
    if (from === to) return;
    visit.shares?.leave();
    delete visit.shares;
  });
}
