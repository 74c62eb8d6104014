import { atSessionEnd } from '../../Common/atSessionEnd';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { DeliveryScope } from '../../DPGateway/delivery';
import type { ModalDialog, Timer } from '../../framework/types';
import { fn_OrderEntryViewModel, type LeftEntry, leaveEntry, resumeEntry } from '../../Trading/order';
import { OrderConfirmation } from '../../templates/order/OrderConfirmation';
import { showsSummary } from './deliverySummary';

export interface OrderEntryScope extends DeliveryScope {
  /** A new one at each visit. */
  OrderModel: fn_OrderEntryViewModel;
  modal: ModalDialog;
  /** The second tap of a double tap on the form must not confirm what nobody has read. */
  isReadable: boolean;
  openModal(): void;
  closeModal(): void;
  confirm(): void;
  noCallBackBannedScript(): void;
  goback(): void;
}

const READABLE_AFTER_MS = 400;
const ASKED_EVERY_MS = 2000;

interface LeftForm {
  /** What the screen was opened with. */
  opener: unknown;
  entry: LeftEntry;
}

/** By visit: the way back leads to the form as the client has left it. */
const leftForms = new WeakMap<object, LeftForm>();
let lastLeft: LeftForm | undefined;
atSessionEnd(() => {
  lastLeft = undefined;
});

export function OrderEntryCtrl(scope: OrderEntryScope): void {
  const back = () => ScenaGlobal.scenaHistory.back() || void ScenaGlobal.State.go('Main.MarketMain');
  showsSummary(scope);

  // the market can open or close while the client reads; where no connection tells that, it is asked for
  let asking: Timer | undefined;
  const followMarket = () => {
    asking?.cancel();
    if (!scope.modal.isShown) return;
    Global.MarketStatus?.RequestStatus();
    asking = scope.after(ASKED_EVERY_MS, followMarket);
  };

  let reading: Timer | undefined;
  scope.openModal = () => {
    scope.OrderModel.renewalNote = '';
    scope.isReadable = false;
    scope.modal.show();
    followMarket();
    reading?.cancel();
    reading = scope.after(READABLE_AFTER_MS, () => {
      scope.isReadable = true;
    });
  };
  scope.closeModal = () => scope.modal.hide();
  scope.confirm = () => {
    if (!scope.isReadable || !scope.modal.isShown) return;
    scope.closeModal();
    scope.OrderModel.ConfirmOrder();
  };
  scope.noCallBackBannedScript = back;
  // an order that had waited for the login leads back to the market, not to the login
  scope.goback = () => {
    if (ScenaGlobal.scenaHistory.previous === 'Main.Login') void ScenaGlobal.State.go('Main.MarketMain');
    else back();
  };

  let visit: object;
  let opener: unknown;
  scope.on('ScreenEnter', ({ from, to }) => {
    const { SharedObject, State } = ScenaGlobal;
    visit = State.current;
    // a session that is renewed beneath the form builds it anew, as does an order of a message that was tapped
    const isRenewed = from === to && SharedObject === null;
    const before = leftForms.get(visit) ?? (isRenewed ? lastLeft : undefined);
    opener = before ? before.opener : SharedObject;
    scope.modal = ScenaGlobal.ModalDialog.create({ template: OrderConfirmation, scope });
    scope.OrderModel = new fn_OrderEntryViewModel(scope);
    scope.OrderModel.PopulateOE(opener, false);
    if (before) resumeEntry(scope.OrderModel, before.entry);
    ScenaGlobal.SharedObject = null;
    const { OrderModel } = scope;
    const ask = () => {
      OrderModel.FollowContract();
      OrderModel.GetEstimatedCostDetails();
      Global.MarketStatus?.RequestStatus();
    };
    // the client sees the form first: what it asks for comes later anyway
    scope.afterDraw(() => void scope.after(0, ask));
  });
  scope.on('ScreenBeforeLeave', ({ from, to }) => {
    lastLeft = { opener, entry: leaveEntry(scope.OrderModel, from === to && scope.modal.isShown) };
    leftForms.set(visit, lastLeft);
    scope.modal.remove();
    scope.OrderModel.DestroyView();
  });
}
