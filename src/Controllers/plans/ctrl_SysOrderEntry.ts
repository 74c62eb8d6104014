import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { openInOther } from '../../Services/outsideApps';
import { screenParameter } from '../../Services/screenParameter';
import { forThisVisit } from '../../Services/thisVisit';
import { fn_EQSipOrderEntryViewModel } from '../../Trading/plans/form';
import { EQSIP_Disclaimer } from '../../templates/plans/EQSIP_Disclaimer';
import { goBack } from '../shell/ctrl_App';

export interface SysOrderEntryScope extends ScreenScope {
  EQSipOrderModel: fn_EQSipOrderEntryViewModel;
  title: string;
  /** Nothing until it has come; empty when it can't be had. */
  eqSIPDisclaimerDetails: string | undefined;
  loadDisclaimer(): void;
  OpenDisclaimer(): void;
  OpenEqSIPFAQ(): void;
  closeModal(): void;
  ordStatus(): void;
  goBack(): void;
}

export const MODIFICATION = 'Main.SysOBModification';
export const PLAN_BOOK = 'Main.SystematicOrderBook';

/** Before the shell's own way back. */
const FORM_BACK = 102;

/** A new plan, or with a plan's id another form of that one. */
export function SysOrderEntryCtrl(scope: SysOrderEntryScope): void {
  const { State, ModalDialog, MarketDataService } = ScenaGlobal;
  // no way back leads to a plan that is saved
  scope.ordStatus = () => void State.go(PLAN_BOOK, { byRequest: true }, { replace: true });
  scope.goBack = goBack;
  scope.OpenEqSIPFAQ = () =>
    void openInOther(
      `${Global.VirtualDirectory}Files/EQSIP_FAQ.pdf`,
      'The questions and answers could not be opened.',
    );
  scope.loadDisclaimer = () => {
    const show = (text: string | undefined) => {
      scope.eqSIPDisclaimerDetails = text;
      scope.refresh();
    };
    show(undefined);
    MarketDataService.loadEqSIPDisclaimer(
      ({ ResponseString }) => show(ResponseString ?? ''),
      () => show(''),
    );
  };
  scope.OpenDisclaimer = () => {
    const dialog = ModalDialog.create({ template: EQSIP_Disclaimer, scope });
    scope.closeModal = () => dialog.remove();
    scope.loadDisclaimer();
    dialog.show();
  };
  scope.on('ScreenBeforeEnter', (move) => {
    const isModification = move.to === MODIFICATION;
    const id = isModification ? String(screenParameter(MODIFICATION) ?? '') : '';
    scope.title = isModification
      ? 'Systematic Order Modification'
      : Global.SysOrderEntry || 'Systematic Order Entry';
    const visit = forThisVisit<{ form?: fn_EQSipOrderEntryViewModel }>({});
    const isBack = visit.form !== undefined;
    scope.EQSipOrderModel = visit.form ??= new fn_EQSipOrderEntryViewModel(
      scope,
      id,
      () => void State.go(PLAN_BOOK, { byRequest: true }),
    );
    if (isBack) scope.EQSipOrderModel.Resume(scope);
    else void scope.EQSipOrderModel.Init();
  });
  // what has been entered is not lost with the back key
  let endBack = () => {};
  scope.on('ScreenEnter', () => {
    endBack = ScenaGlobal.BackButton.register(FORM_BACK, () => {
      if (!scope.EQSipOrderModel.hasStepBefore) return goBack();
      scope.EQSipOrderModel.Back();
      scope.refresh();
    });
  });
  scope.on('ScreenBeforeLeave', () => {
    endBack();
    scope.EQSipOrderModel.DestroyView();
  });
}
