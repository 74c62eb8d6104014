import { Global } from '../../Common/Global';
import { callServiceWithJson } from '../../Common/service';
import type { Entered } from '../exchange/orderDetails';
import type { fn_OrderEntryViewModel as Order } from './model';

/** What a delivery sell needs of the client's depository before it can be confirmed. */

/** The broker blocks the shares of a sell order in the client's account. */
export function holdsDeliveries(): boolean {
  return Global.User.DPAutoHold === 'ON' && Global.User.isDPMapped === true;
}

/** Every order that was checked comes by here on its way to the confirmation. */
export function CheckAutoHoldQty(this: Order): void {
  this.ContextCtrl?.['openModal']?.();
}

/** What the depository has authorised, as it is kept with the order. */
export class Authorisation {
  eDISReqId: Entered = '';
  sISINCode = '';
  sDepository = '';
  sDPId: Entered = '';
  sMktsegId: Entered = '';
  sToken: Entered = '';
  nTotalAvailableQty: Entered = '';
  nApprovedFreeQty: Entered = '';
  status = '';
}

const DEPOSITORIES = ['CDSL', 'NSDL'];

/** The order does not wait for it. */
export function recordAuthorisation({
  arryEDISFlagData,
  strDepository,
  EDISReqRes,
  dcOrderDetails,
  attempt,
}: Order): void {
  const [isNeeded] = arryEDISFlagData;
  const { User } = Global;
  if (!isNeeded || User.UserPOA || !DEPOSITORIES.includes(strDepository)) return;
  const { ModifyFlag, SelQty } = dcOrderDetails.items;
  const { status: _, ...authorisation } = EDISReqRes;
  const record = {
    sUserCode: User.UserCode,
    sRequestType: ModifyFlag ? 'Order Modify' : ' Order Entry',
    ...authorisation,
    nOrderQty: SelQty,
    nClientOrderNo: attempt?.terms.ClientOrderNumber,
    sProductCode: 'CALYRA Mobile',
    TemplateId: User.SITemplateId,
  };
  void callServiceWithJson(Global.URL_TRADINGWCF, 'InsertEDISReqResponse', JSON.stringify(record));
}
