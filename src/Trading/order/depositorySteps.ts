import { atSessionEnd, duringSession } from '../../Common/atSessionEnd';
import { Attempt, type Ending } from '../../Common/attempt';
import { Constants } from '../../Common/constants';
import { inIndia } from '../../Common/dates';
import { Global } from '../../Common/Global';
import { leadingInteger, numberOr } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { isOfShares } from '../../Common/segments';
import { clientId } from '../../communicator/orderNumbers';
import { orderWords, unusualWords } from '../../communicator/requestEndings';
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
import { OrderNews } from '../known/orderNews';
import { soon } from '../positions/held';
import type { fn_Scrip } from '../scrips/scrip';
import { learnIsins, sameSecurity } from '../scrips/security';
import { contractOf } from './contract';
import type { fn_OrderEntryViewModel as Order } from './model';
import type { OrderAttempt } from './sendOrder';
import { standingOf } from './standing';

/** What a delivery sell needs of the client's depository before it can be confirmed. */

/** Whose shares may go, for one client, security, side and day, until an order has left with them. */
type Released = Map<string, Release>;

interface Release {
  /** One of the depositories has blocked the shares under its number, which holds until they have left. */
  EDISReqRes?: EDISReqRes | undefined;
  /** So many are blocked under it for new orders: one sale, or several smaller ones. All others are for one quantity. */
  left?: number;
  /** Another order may have taken them: the broker has to say whether they are free. */
  isDoubtful?: boolean;
}

/** By client: he may have to log in again between his depository's yes and his own. */
const released = new Map<string, Released>();
// he may sell elsewhere meanwhile, but not what is blocked under the number of this order
atSessionEnd((isRenewed) => {
  if (isRenewed) return;
  for (const releases of released.values())
    for (const release of releases.values()) if (!isBlocked(release)) release.isDoubtful = true;
});

const isBlocked = ({ EDISReqRes }: Release): boolean =>
  EDISReqRes?.sDepository === Constants.C_S_EDIS_ODRREQ_DEPOSITORY_NSDL;

const deviceKeyOf = (client: string) => `${client}_BlockedShares`;

/** What is blocked under a number can be sold under no other one today: it is kept on the device, too. */
function releasesOf(client: string): Released {
  const known = released.get(client);
  if (known) return known;
  const kept = ScenaGlobal.SafeStorage.getObject<[string, Release][]>(deviceKeyOf(client), []);
  const all: Released = new Map(kept.filter(([key]) => key.startsWith(today())));
  released.set(client, all);
  return all;
}

function keep(client: string): void {
  const blocked = [...releasesOf(client)].filter(([, release]) => isBlocked(release));
  if (blocked.length > 0) ScenaGlobal.SafeStorage.setObject(deviceKeyOf(client), blocked);
  else ScenaGlobal.SafeStorage.remove(deviceKeyOf(client));
}

const today = () => inIndia().toDateString();

function keyOf(order: Order, quantity = order.SelQty, number = order.GatewayOrderNo): string {
  const { SelOperation, SelProduct, MarketSegmentId, SelToken } = order;
  return [today(), SelOperation, SelProduct, MarketSegmentId, SelToken, quantity, number].join(' ');
}

const quantityOf = ({ SelQty }: Pick<Order, 'SelQty'>): number => leadingInteger(SelQty) ?? 0;

/** What an order wants of its depository, as it stood when that was asked. */
interface Place {
  key: string;
  quantity: number;
  /** Of all that is blocked for new orders of its kind. */
  blocked?: string;
  /** The same, also for a changed order: what it adds may come from there. */
  stock: string;
  more: number;
}

const placeOf = (order: Order): Place => ({
  key: keyOf(order),
  quantity: quantityOf(order),
  stock: keyOf(order, 'left', ''),
  more: quantityOf(order) - before(order),
  ...(!order.ModifyFlag && { blocked: keyOf(order, 'left', '') }),
});

type FreeOrder = readonly [place: Place, word: EDISReqRes | undefined];

function letGo(client: string, orders: readonly FreeOrder[]): void {
  const all = releasesOf(client);
  const known = orders.map(([place]) => findRelease(all, place)?.[1]);
  for (const [key, release] of all)
    if (!isBlocked(release) || orders.some((order) => takesOf(key, order))) release.isDoubtful = true;
  for (const [at, [place, word]] of orders.entries()) {
    const before = known[at];
    if (!word && before?.left !== undefined) before.isDoubtful = false;
    else if (word && place.blocked && isBlocked({ EDISReqRes: word }))
      giveBack(all, place.blocked, word, place.quantity);
    else all.set(place.key, { EDISReqRes: word ?? before?.EDISReqRes });
  }
  keep(client);
}

/** Where less was blocked than the order sells, the rest comes from what was blocked before. */
const takesOf = (key: string, [{ stock, more }, word]: FreeOrder): boolean =>
  key.startsWith(stock) && numberOr(word?.nApprovedFreeQty, 0) < more;

/** Of what is blocked, the least that is enough. */
function findRelease(all: Released, { key, quantity, blocked }: Place): [key: string, Release] | undefined {
  const own = all.get(key);
  if (own || !blocked) return own && [key, own];
  return [...all]
    .filter(([key, { left = 0 }]) => key.startsWith(blocked) && left >= quantity)
    .sort(([, one], [, other]) => one.left! - other.left!)[0];
}

const releaseOf = (order: Order): Release | undefined =>
  findRelease(releasesOf(clientId()), placeOf(order))?.[1];

/** It sells shares that nobody has let go: it must not be sent. */
export function lacksShares(order: Order): boolean {
  const release = releaseOf(order);
  return takesShares(order) && (!release || release.isDoubtful === true);
}

/** One of the depositories wants its reference with the order. */
export function authorisationNumber(order: Order): string {
  const release = releaseOf(order);
  return release && isBlocked(release) ? String(release.EDISReqRes!.eDISReqId) : '';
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
  const { SelOperation, SelProduct, SelQty, MarketSegmentId } = order;
  const { C_S_PRODUCTTYPE_DELIVERY_TEXT: delivery, C_S_PRODUCTTYPE_AMO_DELIVERY_TEXT: later } = Constants;
  const isDelivery =
    SelOperation === 'SELL' && isOfShares(MarketSegmentId) && [delivery, later].includes(SelProduct);
  const isMore = (leadingInteger(SelQty) ?? 0) > before(order);
  return isDelivery && isMore && (!Global.User.UserPOA || holdsDeliveries());
}

/**
 * Minutes may pass at the depository: the order is checked again before it is confirmed. Without its shares it
 * stays on the form.
 */
async function release(order: Order): Promise<void> {
  const place = placeOf(order);
  const client = clientId();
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
    letGo(client, [[place, ending.EDISReqRes]]);
    isFree = !order.isGone && place.key === keyOf(order);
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
  const client = clientId();
  const free: FreeOrder[] = [];
  const stay = new Map<Order, string>();
  const leaving: { scrip: fn_Scrip; quantity: number }[] = [];
  const scrips = new Map(orders.map((order) => [order, contractOf(order.dcOrderDetails.items)]));
  if (orders.length > 1) await soon(learnIsins([...scrips.values()]));
  for (const order of orders) {
    const scrip = scrips.get(order)!;
    const ahead = leaving
      .filter((each) => sameSecurity(each.scrip, scrip))
      .reduce((sum, { quantity }) => sum + quantity, 0);
    const ending = await askForShares(order, scope, ahead);
    if (ending.end === 'free') {
      free.push([placeOf(order), ending.EDISReqRes]);
      leaving.push({ scrip, quantity: (leadingInteger(order.SelQty) ?? 0) - before(order) });
    } else stay.set(order, `${ending.reason} Your order was not sent.`.trim());
  }
  letGo(client, free);
  return stay;
}

/** `ahead`: shares of the same security that leave together with these. The broker has to count them, too. */
async function askForShares(order: Order, scope: DeliveryScope, ahead = 0): Promise<DeliveryEnding> {
  const { MarketSegmentId = '', SelProduct, SelOperation, ModifyFlag, SelQty = '' } = order;
  const isDelivery = isOfShares(MarketSegmentId) && SelProduct === Constants.C_S_PRODUCTTYPE_DELIVERY_TEXT;
  const hold =
    holdsDeliveries() && isDelivery
      ? await holdShares({
          segment: order.MapMarketSegmentId ?? '',
          token: order.SelToken ?? '',
          quantity: ahead > 0 ? (leadingInteger(SelQty) ?? 0) + ahead : SelQty,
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
      ahead,
    },
    scope,
  ).run();
}

const told = (text: string): Promise<void> =>
  new Promise((read) => Global.Popup.showAlertAction('Order Entry', text, read));

/** The broker keeps the depository's word with an order that has left. What has not left keeps its shares. */
export async function recordAuthorisation(order: Order, sent: Promise<Ending | undefined>): Promise<void> {
  const client = clientId();
  const place = placeOf(order);
  const releases = releasesOf(client);
  const found = findRelease(releases, place);
  if (!found) return;
  const [key, release] = found;
  const { EDISReqRes, left = 0 } = release;
  releases.delete(key);
  const { blocked, quantity } = place;
  const giveBackUnsold = (unsold: number) => {
    if (!EDISReqRes || !blocked || unsold <= 0) return;
    releases.delete(place.key);
    giveBack(releases, blocked, EDISReqRes, unsold);
    keep(client);
  };
  giveBackUnsold(left - quantity);
  keep(client);
  const { attempt } = order;
  if (isBlocked(release) && blocked && attempt) untilOver(attempt.terms, quantity, sent, giveBackUnsold);
  const { ModifyFlag, SelQty } = order.dcOrderDetails.items;
  const number = order.attempt?.terms.ClientOrderNumber;
  const ending = await duringSession(sent);
  const isTaken = ending?.end === 'done' && !unusualWords(ending.text);
  if (ending?.end === 'refused' && isBlocked(release) && blocked) giveBackUnsold(quantity);
  else if (!isTaken) {
    releases.set(place.key, { EDISReqRes, isDoubtful: ending?.end !== 'refused' });
    keep(client);
  }
  if (!EDISReqRes || !ending || ending.end === 'refused') return;
  // the space before it is the broker's
  const kind = ModifyFlag ? 'Order Modify' : ' Order Entry';
  keepWord(EDISReqRes, kind, SelQty, number);
}

function giveBack(all: Released, blocked: string, EDISReqRes: EDISReqRes, quantity: number): void {
  const key = `${blocked} ${EDISReqRes.eDISReqId}`;
  all.set(key, { EDISReqRes, left: quantity + (all.get(key)?.left ?? 0) });
}

/** What an order that was refused or cancelled has not sold is still blocked under the number that it had. */
function untilOver(
  terms: OrderAttempt['terms'],
  quantity: number,
  sent: Promise<Ending | undefined>,
  over: (left: number) => void,
): void {
  const news = new OrderNews(terms);
  news.follow(() => {
    const { title } = standingOf(terms, news.records);
    const traded = news.records.reduce((sum, record) => sum + record.Quantity, 0);
    const isRefused = news.records.some(
      ({ isRefusal, RequestType }) => isRefusal && !['2', '3'].includes(RequestType),
    );
    if (title !== 'Executed' && title !== 'Cancelled' && !isRefused) return;
    news.end();
    if (traded < quantity && title !== 'Executed') over(quantity - traded);
  });
  void sent.then((ending) => ending?.end === 'refused' && news.end());
}
