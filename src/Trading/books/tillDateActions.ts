import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { askedAbout } from '../known/orderWords';
import type { TillDateRow } from '../known/tillDateRecord';
import { attemptOrder } from '../order/sendOrder';
import { ORDER_ERROR } from '../rules/refusals';
import { type Sent, withdraw, withdrawalDetails } from './cancellation';
import { modificationText } from './modification';

function isTraded({ ScriptName }: TillDateRow): boolean {
  const { MktSegId } = ScriptName.ScripDet;
  if (Global.ExchManager?.LoginAllowed.getItem(String(MktSegId)) !== Global.Constants.C_S_OFF) return true;
  Global.Popup.showAlert(ORDER_ERROR, 'You are currently not allowed to place order in this segment');
  return false;
}

/** Asks, and takes back what is left of the order that the client was asked about. */
export function WithdrawOrders(row: TillDateRow, sent: Sent): void {
  if (!isTraded(row)) return;
  const attempt = attemptOrder(
    withdrawalDetails(row, {
      SelProdPer: numberOr(row.ScriptData.protection, 0) / 100,
      PageSource: Constants.C_V_GTDORDERBOOK_PAGENO,
      IsGTD: true,
    }),
  );
  if (!attempt) return;
  Global.Popup.showConfirm('Withdraw Order', askedAbout('Do you want to Withdraw the order(s)?', row), () =>
    withdraw(attempt, sent),
  );
}

/** What traded on earlier days is no part of the order of today. */
function quantityOfToday({ ScriptData, Qty, PreviousTradedQty }: TillDateRow): number {
  const whole = numberOr(Qty, Number.POSITIVE_INFINITY) - numberOr(PreviousTradedQty, 0);
  return Math.min(numberOr(ScriptData.quantity, whole), whole);
}

/** Opens order entry with what is left of an order. */
export function PopulateOEFromOB(row: TillDateRow): void {
  if (!isTraded(row)) return;
  if (row.ModifyFlag === '')
    return void Global.Popup.showAlert('Order Book', 'Order modification is not allowed.');
  const text = modificationText(row, {
    Qty: quantityOfToday(row),
    Validity: Constants.C_S_VALUE_EQUITY_GTD,
    PageSource: Constants.C_V_GTDORDERBOOK_PAGENO,
  });
  ScenaGlobal.State.openWith('Main.OrderEntry', text);
}
