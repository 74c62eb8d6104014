import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { WITHDRAWAL } from '../../PaymentGateway/balances';
import { fn_ToBrokerAccountViewModel } from '../../PaymentGateway/toBrokerAccount';
import { fn_FundAllocationWithdrawalViewModel } from '../../PaymentGateway/withdrawal';
import { showPaymentOutcome } from './paymentOutcome';

export type TransferTab = 'in' | 'out';

export interface TransferFundsScope extends ScreenScope {
  tabs: readonly TransferTab[];
  tab: TransferTab | undefined;
  TBAModel: fn_ToBrokerAccountViewModel;
  FAWModel: fn_FundAllocationWithdrawalViewModel;
  onSlideMove(index: number): void;
  GoToFundsView(): void;
}

/** By how the client came here. Those of South Indian Bank cannot withdraw. */
function tabsOf(request: typeof Global.CheckRequest, isSIB: boolean): TransferTab[] {
  if (request === 'FundTransfer') return ['in'];
  const out: TransferTab[] = isSIB ? [] : ['out'];
  return request === 'FundsView' ? ['in', ...out] : out;
}

export function TFCtrl(scope: TransferFundsScope): void {
  scope.GoToFundsView = () => void ScenaGlobal.State.go('Main.FundsView');
  scope.onSlideMove = (index) => {
    scope.tab = scope.tabs[index];
    if (scope.tab !== 'out') scope.FAWModel.leave();
    if (scope.tab === 'in') scope.TBAModel.Initialize();
    // who has pressed "Withdraw" wants his money, and not to move it about
    const mode = Global.CheckRequest === 'WithdrawCash' ? WITHDRAWAL : undefined;
    if (scope.tab === 'out') scope.FAWModel.Initialize(mode);
  };
  // anew each time, also where the view was kept: the client may have come for the other way of the money
  scope.on('ScreenBeforeEnter', () => {
    const changed = () => scope.refresh();
    scope.TBAModel = new fn_ToBrokerAccountViewModel(changed, (payment, ending) =>
      showPaymentOutcome(payment, ending, () => scope.TBAModel.ClearClick()),
    );
    scope.FAWModel = new fn_FundAllocationWithdrawalViewModel(changed);
    scope.tabs = tabsOf(Global.CheckRequest, Global.User.SIBMapped === 'ON');
    scope.onSlideMove(0);
  });
  scope.on('ScreenBeforeLeave', () => scope.FAWModel.leave());
}
