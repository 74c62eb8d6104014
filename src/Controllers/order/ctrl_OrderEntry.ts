import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { DeliveryScope } from '../../DPGateway/delivery';
import type { ModalDialog, Timer } from '../../framework/types';
import { forThisVisit } from '../../Services/thisVisit';
import {
  fn_OrderEntryViewModel,
  type LeftEntry,
  leaveEntry,
  renewLot,
  renewQuote,
  resumeEntry,
} from '../../Trading/order';
import { CONFIRMED, OrderConfirmation } from '../../templates/order/OrderConfirmation';
import { showsSummary } from './deliverySummary';

export interface OrderEntryScope extends DeliveryScope {
  /** A new one at each visit. */
  OrderModel: fn_OrderEntryViewModel;
  modal: ModalDialog;
  openModal(): void;
  closeModal(): void;
  confirm(): void;
  noCallBackBannedScript(): void;
  goback(): void;
}

const ASKED_EVERY_MS = 2000;

export function OrderEntryCtrl(scope: OrderEntryScope): void {
  const back = () => ScenaGlobal.scenaHistory.back() || void ScenaGlobal.State.go('Main.MarketMain');
  showsSummary(scope);

  // the market can move, open or close while the client reads; where no connection tells that, it is asked for
  let asking: Timer | undefined;
  const followMarket = () => {
    asking?.cancel();
    if (!scope.modal.isShown) return;
    Global.MarketStatus?.RequestStatus();
    void renewQuote(scope.OrderModel);
    asking = scope.after(ASKED_EVERY_MS, followMarket);
  };

  scope.openModal = () => {
    scope.OrderModel.renewalNote = '';
    scope.modal.show();
    followMarket();
  };
  scope.closeModal = () => scope.modal.hide();
  scope.confirm = () => {
    if (!scope.modal.isShown) return;
    scope.closeModal();
    scope.OrderModel.ConfirmOrder();
  };
  scope.noCallBackBannedScript = back;
  // an order that had waited for the login leads back to the market, not to the login
  scope.goback = () => {
    if (ScenaGlobal.scenaHistory.previous === 'Main.Login') void ScenaGlobal.State.go('Main.MarketMain');
    else back();
  };

  /** The way back, and a renewed session, lead to the form as the client has left it. */
  let left: { opener?: unknown; entry?: LeftEntry };
  scope.on('ScreenEnter', ({ from, to }) => {
    const { SharedObject } = ScenaGlobal;
    left = forThisVisit({});
    // an order of a message that was tapped takes the place of the one that is shown
    const isNew = !left.entry || (from === to && SharedObject !== null);
    if (isNew) Object.assign(left, { opener: SharedObject, entry: undefined });
    scope.modal = ScenaGlobal.ModalDialog.create({
      template: OrderConfirmation,
      scope,
      describedBy: CONFIRMED,
    });
    scope.OrderModel = new fn_OrderEntryViewModel(scope);
    scope.OrderModel.PopulateOE(left.opener, false);
    if (left.entry) resumeEntry(scope.OrderModel, left.entry);
    ScenaGlobal.SharedObject = null;
    const { OrderModel } = scope;
    const ask = () => {
      OrderModel.FollowContract();
      OrderModel.GetEstimatedCostDetails();
      Global.MarketStatus?.RequestStatus();
      void scope.after(0, () => void renewLot(OrderModel));
    };
    // the client sees the form first: what it asks for comes later anyway
    scope.afterDraw(() => void scope.after(0, ask));
  });
  scope.on('ScreenBeforeLeave', ({ from, to }) => {
    left.entry = leaveEntry(scope.OrderModel, from === to && scope.modal.isShown);
    scope.modal.remove();
    scope.OrderModel.DestroyView(to);
  });
}
