import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { WITHDRAWAL } from '../../PaymentGateway/balances';
import { fn_ToBrokerAccountViewModel } from '../../PaymentGateway/toBrokerAccount';
import { fn_FundAllocationWithdrawalViewModel } from '../../PaymentGateway/withdrawal';
import { forThisVisit } from '../../Services/thisVisit';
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

interface Forms {
  TBAModel: fn_ToBrokerAccountViewModel;
  FAWModel: fn_FundAllocationWithdrawalViewModel;
}

export function TFCtrl(scope: TransferFundsScope): void {
  /** As the client has left them to a renewed session, which builds the screen anew. */
  let visit: { client?: string; left?: Partial<Forms> } = {};
  const takeLeft = <Name extends keyof Forms>(name: Name): Forms[Name] | undefined => {
    const form = visit.client === Global.User.UserId ? visit.left?.[name] : undefined;
    delete visit.left?.[name];
    return form;
  };

  scope.GoToFundsView = () => void ScenaGlobal.State.go('Main.FundsView');
  scope.onSlideMove = (index) => {
    scope.tab = scope.tabs[index];
    if (scope.tab !== 'out') scope.FAWModel.leave();
    if (scope.tab === 'in') {
      const left = takeLeft('TBAModel');
      if (left) scope.TBAModel.resume(left);
      else scope.TBAModel.Initialize();
    }
    if (scope.tab !== 'out') return;
    const left = takeLeft('FAWModel');
    if (left) scope.FAWModel.resume(left);
    // who has pressed "Withdraw" wants his money, and not to move it about
    else scope.FAWModel.Initialize(Global.CheckRequest === 'WithdrawCash' ? WITHDRAWAL : undefined);
  };
  // anew each time, also where the view was kept: the client may have come for the other way of the money
  scope.on('ScreenBeforeEnter', () => {
    const changed = () => scope.refresh();
    visit = forThisVisit({});
    scope.TBAModel = new fn_ToBrokerAccountViewModel(changed, showPaymentOutcome);
    scope.FAWModel = new fn_FundAllocationWithdrawalViewModel(changed);
    scope.tabs = tabsOf(Global.CheckRequest, Global.User.SIBMapped === 'ON');
    scope.onSlideMove(0);
  });
  scope.on('ScreenBeforeLeave', ({ from, to }) => {
    const { TBAModel, FAWModel } = scope;
    const left = from === to ? { TBAModel, FAWModel } : {};
    Object.assign(visit, { client: Global.User.UserId, left });
    FAWModel.leave();
  });
}
