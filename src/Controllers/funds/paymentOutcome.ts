import type { Ending } from '../../Common/attempt';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import type { Payment } from '../../PaymentGateway/payments';
import { FundsTBResonsePopup } from '../../templates/funds/FundsTBResonsePopup';

export interface PaymentOutcomeScope extends ScreenScope {
  payment: Readonly<Payment>;
  ending: Ending;
  /** After his session has ended, the client can only read it. */
  isLoggedIn: boolean;
  GoToFundsView(): void;
  newTransfer(): void;
  close(): void;
}

const TRANSFER = 'Main.TransferFunds';
const VIEW = 'Main.FundsView';

/** Stands over whatever the client sees by now, and stays until he has read it. */
export function showPaymentOutcome(payment: Readonly<Payment>, ending: Ending): void {
  const { ModalDialog, RootScope, State } = ScenaGlobal;
  const client = Global.User.UserId;
  const scope = RootScope.child<PaymentOutcomeScope>({ payment, ending });
  Object.defineProperty(scope, 'isLoggedIn', { get: () => client !== '' && Global.User.UserId === client });
  const dialog = ModalDialog.create({
    template: FundsTBResonsePopup,
    scope,
    hidden: () => setTimeout(() => scope.end()),
  });
  scope.close = dialog.hide;
  scope.GoToFundsView = () => {
    dialog.hide();
    // the payment has changed what stands there
    void State.go(VIEW, {}, { reload: State.current.name === VIEW });
  };
  scope.newTransfer = () => {
    dialog.hide();
    if (State.current.name === TRANSFER) return;
    Global.CheckRequest = 'FundTransfer';
    void State.go(TRANSFER);
  };
  dialog.show();
}
