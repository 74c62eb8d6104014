import { tellNoAnswer } from '../../Common/alerts';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { forThisVisit } from '../../Services/thisVisit';
import { fn_SysOrderBookViewModel, type Installment, type SystematicPlan } from '../../Trading/plans/book';
import { SysDetOrderBook } from '../../templates/plans/SysDetOrderBook';
import { MODIFICATION, PLAN_BOOK } from './ctrl_SysOrderEntry';

export interface SysOrderBookScope extends ScreenScope {
  SysOBDisplayName: string;
  SysOBData: fn_SysOrderBookViewModel;
  toggleFilter(): void;
  closeFilter(): void;
  GetDOB(plan: SystematicPlan): Promise<void>;
  ModifyOrder(plan: SystematicPlan): void;
}

export interface PlanDetailsScope extends ScreenScope {
  plan: SystematicPlan;
  installments: readonly Installment[];
  /** The one that is open. */
  openInstallment: string | undefined;
  closeDetailsPopUp(): void;
}

export const PLAN_FILTER = 'SysOBHandle';

export function SysOrderBookCtrl(scope: SysOrderBookScope): void {
  const { Handles, State, ModalDialog, Progress } = ScenaGlobal;
  scope.toggleFilter = () => Handles.drawer(PLAN_FILTER)?.toggle();
  scope.closeFilter = () => Handles.drawer(PLAN_FILTER)?.close();
  scope.ModifyOrder = ({ sSIPId }) => void State.openWith(MODIFICATION, sSIPId);
  let isAsking = false;
  scope.GetDOB = async (plan) => {
    if (isAsking) return;
    isAsking = true;
    Progress.showLoader();
    const installments = await scope.SysOBData.GetDOB(plan);
    Progress.hideLoader();
    isAsking = false;
    if (scope.ended || State.current.name !== PLAN_BOOK) return;
    if (!installments) return tellNoAnswer();
    const details = scope.child<PlanDetailsScope>({ plan, installments });
    const dialog = ModalDialog.create({ template: SysDetOrderBook, scope: details });
    details.closeDetailsPopUp = () => {
      dialog.remove();
      details.end();
    };
    dialog.show();
  };
  scope.on('ScreenBeforeEnter', ({ params }) => {
    scope.SysOBDisplayName = Global.SysOrderBook || 'Systematic Order Book';
    const visit = forThisVisit<{ book?: fn_SysOrderBookViewModel }>({});
    const before = visit.book;
    scope.SysOBData = visit.book = new fn_SysOrderBookViewModel(scope);
    if (params['byRequest']) scope.SysOBData.showRequested();
    void scope.SysOBData.FillDetails(before);
  });
}
