import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { enteredNumber } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { sendOrder } from '../exchange/sendOrder';
import { recordAuthorisation } from './depositorySteps';
import type { fn_OrderEntryViewModel as Order } from './model';
import { exchanges } from './session';

/** From the tap on the form's button to the order's outcome. */

/** Whether the order has passed its check. A share that trades before the market opens is asked about first. */
export type Passed = boolean | Promise<boolean>;

export function SubmitOrder(this: Order, squareOffAll?: boolean): Passed {
  if (this.isUnderWay || !this.EnbDisSubmit) return false;
  if (lacksProtection(this)) {
    Global.Popup.showAlert('Order Entry', 'Please Enter Protection Percent');
    return false;
  }
  if (!this.bIsBanned || !Global.BannedScriptStatusFlag) return this.PlaceOrder(squareOffAll);
  Global.Popup.showConfirm(
    'Order Entry',
    'Security is in banned list, do you want to place order?',
    () => this.PlaceOrder(),
    () => this.ContextCtrl?.['noCallBackBannedScript']?.(),
  );
  return false;
}

/** A stop loss at market needs a limit of its own. */
function lacksProtection(order: Order): boolean {
  const isOpen = enteredNumber(order.SelMPPrice) === 0 && enteredNumber(order.SelProdPer) === 0;
  return order.isBracket && order.hasProdPer && isOpen;
}

export function PlaceOrder(this: Order, squareOffAll?: boolean): Passed {
  const check = () => {
    this.ValidateOrder(this.SelExchange, squareOffAll);
    return this.isChecked;
  };
  return isBeforeOpening(this) ? askPreOpenTypes(this).then((isWanted) => isWanted && check()) : check();
}

function isBeforeOpening(order: Order): boolean {
  if (!order.isOn(Constants.C_V_MSX_CASH)) return false;
  const { sMCXSXEQSPOSStatus: special, sMCXSXEQStatus: market } = exchanges();
  return special.toUpperCase() === 'SPOS OPEN' || market.toUpperCase() === 'PRE OPEN';
}

/** False when the form has gone meanwhile. Without an answer the exchange decides. */
function askPreOpenTypes(order: Order): Promise<boolean> {
  order.isUnderWay = true;
  return new Promise((resolve) => {
    const answered = (types: readonly string[] = []) => {
      order.isUnderWay = false;
      if (types.length === 2) [order.SPOS, order.POSType] = types;
      resolve(!order.isGone);
      order.ContextCtrl?.refresh();
    };
    exchanges().FetchSPOSStatusForMCXSXEQ(
      order.MapMarketSegmentId,
      order.SelToken,
      ({ ResponseStatus, ResponseString }) => answered(ResponseStatus ? ResponseString.split('|') : []),
      () => answered(),
    );
  });
}

/** Sends what was checked, once. False when nothing was sent; the client then knows. */
export function ConfirmOrder(this: Order, squareOffAll = false): boolean {
  if (!this.isChecked) return false;
  this.isChecked = false;
  this.squareOffAll = squareOffAll;
  this.isOrderSend = sendOrder(this.dcOrderDetails, () => this.endSending());
  if (!this.isOrderSend) return false;
  this.isUnderWay = true;
  recordAuthorisation(this);
  if (squareOffAll) {
    this.DestroyView();
  } else {
    this.ArrSubTokens.push(this.news.follow());
    ScenaGlobal.Progress.showLoader();
  }
  return true;
}

/** The order was answered, or will not be: the channel tells the client which. */
export function endSending(this: Order): void {
  if (!this.isOrderSend) return;
  this.isOrderSend = false;
  this.isUnderWay = false;
  ScenaGlobal.Progress.hideLoader();
  this.ContextCtrl?.refresh();
}
