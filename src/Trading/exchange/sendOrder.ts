import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { ORDER_ERROR } from '../rules/refusals';
import type { OrderDetails } from './orderDetails';

/**
 * The one way out for new orders, changes and cancellations. False means that nothing was sent and that the
 * client knows it; the outcome of a sent order arrives on `OLRES`. When none will come, the client is told and
 * `unanswered` runs: whoever holds an order back until then lets it go.
 */
export function sendOrder(details: OrderDetails, unanswered?: () => void): boolean {
  const request = Global.ExchManager?.FillOrderRequest(details);
  if (request) request.unanswered = unanswered;
  if (request && Global.pubsub.publish('OEREQ', request)) return true;
  ScenaGlobal.Progress.hideLoader();
  Global.Popup.showAlert(ORDER_ERROR, 'Your order was not sent. Please check it and try again.');
  return false;
}
