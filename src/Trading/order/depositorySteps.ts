import { Attempt, type Ending } from '../../Common/attempt';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { leadingInteger } from '../../Common/numbers';
import type { fn_User } from '../../Common/User';
import { orderWords } from '../../communicator/delivery';
import { holdShares, holdsDeliveries } from '../../DPGateway/autoHold';
import { preferredCash } from '../../DPGateway/cashSegment';
import {
  AUTHORISED,
  DeliveryAttempt,
  type DeliveryEnding,
  type DeliveryScope,
  type EDISReqRes,
  keepWord,
  sharesToAuthorise,
  UNKNOWN_ACCOUNT,
} from '../../DPGateway/delivery';
import type { fn_OrderEntryViewModel as Order } from './model';

/** What a delivery sell needs of the client's depository before it can be confirmed. */

/**
 * Whose shares may go: the order on the form, or those that leave together. That holds for one client, security,
 * side, quantity and day, until the order is sent.
 */
type Released = Map<string, { EDISReqRes?: EDISReqRes | undefined }>;

const released = new WeakMap<fn_User, Released>();

function keyOf({
  SelOperation,
  SelProduct,
  MarketSegmentId,
  SelToken,
  SelQty,
  GatewayOrderNo,
}: Order): string {
  const day = new Date().toDateString();
  return [day, SelOperation, SelProduct, MarketSegmentId, SelToken, SelQty, GatewayOrderNo].join(' ');
}

const releaseOf = (order: Order) => released.get(Global.User)?.get(keyOf(order));

/** It sells shares that nobody has let go: it must not be sent. */
export const lacksShares = (order: Order): boolean => takesShares(order) && !releaseOf(order);

/** One of the depositories wants its reference with the order. */
export function authorisationNumber(order: Order): string {
  const word = releaseOf(order)?.EDISReqRes;
  return word?.sDepository === Constants.C_S_EDIS_ODRREQ_DEPOSITORY_NSDL ? String(word.eDISReqId) : '';
}

/** Every order that was checked comes by here on its way to the confirmation. */
export function CheckAutoHoldQty(this: Order): void {
  if (lacksShares(this)) void release(this);
  else this.ContextCtrl?.['openModal']?.();
}

/** What it had before, a changed order need not ask for again. */
const before = ({ ModifyFlag, sOriginalQty }: Order): number =>
  ModifyFlag ? (leadingInteger(sOriginalQty) ?? 0) : 0;

function takesShares(order: Order): boolean {
  const { SelOperation, SelProduct, SelQty } = order;
  const { C_S_PRODUCTTYPE_DELIVERY_TEXT: delivery, C_S_PRODUCTTYPE_AMO_DELIVERY_TEXT: later } = Constants;
  const isDelivery = SelOperation === 'SELL' && [delivery, later].includes(SelProduct);
  const isMore = (leadingInteger(SelQty) ?? 0) > before(order);
  return isDelivery && isMore && (!Global.User.UserPOA || holdsDeliveries());
}

/**
 * Minutes may pass at the depository: the order is checked again before it is confirmed. Without its shares it
 * stays on the form.
 */
async function release(order: Order): Promise<void> {
  const key = keyOf(order);
  const { User } = Global;
  const notSent = orderWords({ ModifyFlag: order.ModifyFlag } as never).refused;
  order.isUnderWay = true;
  let isFree = false;
  const attempt = new Attempt(order, {}, { refused: notSent, unknown: notSent });
  await attempt.send(async (): Promise<Ending> => {
    const ending = await askForShares(order, order.ContextCtrl as DeliveryScope);
    if (ending.end === 'stopped') {
      if (!ending.reason && !order.isGone) Global.ToastMessage.showToastMessage(notSent);
      return ending.reason ? { end: 'refused', text: `${ending.reason} ${notSent}` } : { end: 'done' };
    }
    released.set(User, new Map([[key, ending]]));
    isFree = !order.isGone && key === keyOf(order);
    // a renewed session has built the form anew, or the client has gone on with it
    return isFree || !ending.EDISReqRes
      ? { end: 'done' }
      : { end: 'refused', text: `${AUTHORISED} ${notSent}` };
  });
  order.isUnderWay = false;
  if (isFree) void order.PlaceOrder();
  order.ContextCtrl?.refresh();
}

/** The same for orders that leave together, one after another. Gives why an order has to stay. */
export async function releaseTogether(
  orders: readonly Order[],
  scope: DeliveryScope,
): Promise<Map<Order, string>> {
  const { User } = Global;
  const [free, stay]: [Released, Map<Order, string>] = [new Map(), new Map()];
  const together = new Map<string, number>();
  for (const order of orders) {
    const ending = await askForShares(order, scope, together);
    if (ending.end === 'free') free.set(keyOf(order), ending);
    else stay.set(order, `${ending.reason} Your order was not sent.`.trim());
  }
  released.set(User, free);
  return stay;
}

async function askForShares(
  order: Order,
  scope: DeliveryScope,
  together?: Map<string, number>,
): Promise<DeliveryEnding> {
  const { MarketSegmentId = '', SelProduct, SelOperation, ModifyFlag, SelQty = '' } = order;
  const isHeld = holdsDeliveries() && SelProduct === Constants.C_S_PRODUCTTYPE_DELIVERY_TEXT;
  // the broker counts what he holds already, also for those that leave together with this one
  const inAll = (leadingInteger(SelQty) ?? 0) + (together?.get(order.SelSymbol) ?? 0);
  if (isHeld) together?.set(order.SelSymbol, inAll);
  const hold = isHeld
    ? await holdShares({
        segment: order.MapMarketSegmentId ?? '',
        token: order.SelToken ?? '',
        quantity: together ? inAll : SelQty,
        before: before(order),
      })
    : undefined;
  if (hold?.end === 'unanswered') return { end: 'stopped', reason: UNKNOWN_ACCOUNT };
  if (hold?.end === 'held') {
    if (hold.refusal) await told(hold.refusal);
    return { end: 'free' };
  }
  const quantity = await sharesToAuthorise(
    MarketSegmentId,
    SelProduct,
    SelOperation,
    ModifyFlag,
    before(order),
    SelQty,
  );
  if (quantity === undefined) return { end: 'stopped', reason: UNKNOWN_ACCOUNT };
  if (quantity === 0) return { end: 'free' };
  const preferred = await preferredCash();
  const segment = preferred ? Constants.C_V_COMBINED_CASH : (order.MapMarketSegmentId ?? '');
  return new DeliveryAttempt(
    {
      quantity,
      token: order.SelToken ?? '',
      segment,
      exchange: preferred?.exchange ?? order.SelExchange,
      pageSegment: preferred?.segment ?? order.MapMarketSegmentId ?? '',
      instrument: order.SelInstrument,
      shownExchange: preferred ? Constants.C_S_CONST_COMBINED_EQ : order.SelExchange,
      orderSegment: MarketSegmentId,
      ...(together && { together }),
    },
    scope,
  ).run();
}

const told = (text: string): Promise<void> =>
  new Promise((read) => Global.Popup.showAlertAction('Order Entry', text, read));

/** The broker keeps the depository's word with the order, which does not wait for it. */
export function recordAuthorisation(order: Order): void {
  const release = releaseOf(order);
  if (!release) return;
  released.get(Global.User)?.delete(keyOf(order));
  if (!release.EDISReqRes) return;
  const { ModifyFlag, SelQty } = order.dcOrderDetails.items;
  // the space before it is the broker's
  const kind = ModifyFlag ? 'Order Modify' : ' Order Entry';
  keepWord(release.EDISReqRes, kind, SelQty, order.attempt?.terms.ClientOrderNumber);
}
