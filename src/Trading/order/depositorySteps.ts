import { duringSession } from '../../Common/atSessionEnd';
import { Attempt, type Ending } from '../../Common/attempt';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { leadingInteger } from '../../Common/numbers';
import { isOfShares } from '../../Common/segments';
import { soon } from '../../Common/soon';
import { orderWords } from '../../communicator/requestEndings';
import { holdShares, holdsDeliveries } from '../../DPGateway/autoHold';
import { preferredCash } from '../../DPGateway/cashSegment';
import {
  AUTHORISED,
  DeliveryAttempt,
  type DeliveryEnding,
  type DeliveryScope,
  keepWord,
  sharesToAuthorise,
  UNKNOWN_ACCOUNT,
} from '../../DPGateway/delivery';
import { type Leave, type Outcome, ReleasedShares, type Sale } from '../../DPGateway/releasedShares';
import { wordsUnlessTaken } from '../known/answerWords';
import { meaningOf } from '../known/meaning';
import { OrderNews } from '../known/orderNews';
import type { fn_Scrip } from '../scrips/scrip';
import { learnIsins, sameSecurity } from '../scrips/security';
import { contractOf } from './contract';
import type { fn_OrderEntryViewModel as Order } from './model';
import type { OrderAttempt } from './sendOrder';

/** What a delivery sell needs of the client's depository before it can be confirmed. */

const quantityOf = ({ SelQty }: Pick<Order, 'SelQty'>): number => leadingInteger(SelQty) ?? 0;

/** What it had before, a changed order need not ask for again. */
const before = ({ ModifyFlag, sOriginalQty }: Order): number =>
  ModifyFlag ? (leadingInteger(sOriginalQty) ?? 0) : 0;

const saleOf = (order: Order): Sale => ({
  MktSegId: order.MarketSegmentId ?? '',
  Token: order.SelToken ?? '',
  product: order.SelProduct,
  quantity: quantityOf(order),
  more: quantityOf(order) - before(order),
  changed: order.ModifyFlag ? String(order.GatewayOrderNo) : '',
});

const leaveFor = (order: Order): Leave | undefined =>
  takesShares(order) ? ReleasedShares.ofClient().leaveFor(saleOf(order)) : undefined;

/** It sells shares that nobody has let go: it must not be sent. */
export const lacksShares = (order: Order): boolean => takesShares(order) && !leaveFor(order);

/** One of the depositories wants its reference with the order. */
export function authorisationNumber(order: Order): string {
  const word = leaveFor(order)?.word;
  const isWanted = word?.sDepository === Constants.C_S_EDIS_ODRREQ_DEPOSITORY_NSDL;
  return isWanted ? String(word.eDISReqId) : '';
}

/** Every order that was checked comes by here on its way to the confirmation. */
export function CheckAutoHoldQty(this: Order): void {
  if (lacksShares(this)) void release(this);
  else this.ContextCtrl?.['openModal']?.();
}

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
  const released = ReleasedShares.ofClient();
  const sale = saleOf(order);
  const notSent = orderWords({ ModifyFlag: order.ModifyFlag } as never).refused;
  order.isUnderWay = order.isAtDepository = true;
  let isFree = false;
  const attempt = new Attempt(order, {}, { refused: notSent, unknown: notSent });
  await attempt.send(async (): Promise<Ending> => {
    const ending = await askForShares([order], order.ContextCtrl as DeliveryScope);
    if (ending.end === 'stopped') {
      if (!ending.reason && !order.isGone) Global.ToastMessage.showToastMessage(notSent);
      return ending.reason ? { end: 'refused', text: `${ending.reason} ${notSent}` } : { end: 'done' };
    }
    const { EDISReqRes: word } = ending;
    released.allow([{ sale, word }]);
    isFree = !order.isGone && !lacksShares(order);
    // a renewed session has built the form anew, or the client has gone on with it
    return isFree || !word ? { end: 'done' } : { end: 'refused', text: `${AUTHORISED} ${notSent}` };
  });
  order.isUnderWay = order.isAtDepository = false;
  if (isFree) void order.PlaceOrder();
  order.ContextCtrl?.refresh();
}

const scripOf = (order: Order): fn_Scrip => contractOf(order.dcOrderDetails.items);

/** Those of one security have to share what is free. */
function bySecurity(orders: readonly Order[]): Order[][] {
  const groups: Order[][] = [];
  for (const order of orders) {
    const isLike = ([other]: Order[]) =>
      other!.SelProduct === order.SelProduct && sameSecurity(scripOf(other!), scripOf(order));
    const group = groups.find(isLike);
    if (group) group.push(order);
    else groups.push([order]);
  }
  return groups;
}

/** Of orders that leave together, those that nobody has let go. */
export const lackingShares = (orders: readonly Order[]): Order[] =>
  bySecurity(orders.filter(takesShares))
    .filter(([order, another]) => another || lacksShares(order!))
    .flat();

/** Orders that leave together ask once for each security. Gives why an order has to stay. */
export async function releaseTogether(
  orders: readonly Order[],
  scope: DeliveryScope,
): Promise<Map<Order, string>> {
  const released = ReleasedShares.ofClient();
  const leaves: Leave[] = [];
  const stay = new Map<Order, string>();
  if (orders.length > 1) await soon(learnIsins(orders.map(scripOf)));
  for (const group of bySecurity(orders)) {
    const ending = await askForShares(group, scope);
    for (const order of group)
      if (ending.end === 'free') leaves.push({ sale: saleOf(order), word: ending.EDISReqRes });
      else stay.set(order, `${ending.reason} Your order was not sent.`.trim());
  }
  released.allow(leaves);
  return stay;
}

/** For all of one security in one request: a second one for as many more would be taken for a copy. */
async function askForShares(orders: readonly Order[], scope: DeliveryScope): Promise<DeliveryEnding> {
  const released = ReleasedShares.ofClient();
  const sales = orders.map(saleOf);
  const [order, sale] = [orders[0]!, sales[0]!];
  const sum = (amount: 'quantity' | 'more') => sales.reduce((all, each) => all + each[amount], 0);
  const [quantity, more] = [sum('quantity'), sum('more')];
  await released.meet(sale);
  const known = released.leaveFor({ ...sale, quantity, more });
  if (known) return { end: 'free', EDISReqRes: known.word };

  const { MarketSegmentId = '', SelProduct, SelOperation, MapMarketSegmentId = '', SelToken = '' } = order;
  const hold =
    holdsDeliveries() && SelProduct === Constants.C_S_PRODUCTTYPE_DELIVERY_TEXT
      ? await holdShares({ segment: MapMarketSegmentId, token: SelToken, quantity, before: quantity - more })
      : undefined;
  if (hold?.end === 'unanswered') return { end: 'stopped', reason: UNKNOWN_ACCOUNT };
  if (hold?.end === 'held') {
    if (hold.refusal) await told(hold.refusal);
    return { end: 'free' };
  }
  const wanted = await sharesToAuthorise(MarketSegmentId, SelProduct, SelOperation, false, '', more);
  if (wanted === undefined) return { end: 'stopped', reason: UNKNOWN_ACCOUNT };
  if (wanted === 0) return { end: 'free' };
  const preferred = await preferredCash();
  return new DeliveryAttempt(
    {
      quantity: wanted,
      token: SelToken,
      segment: preferred ? Constants.C_V_COMBINED_CASH : MapMarketSegmentId,
      exchange: preferred?.exchange ?? order.SelExchange,
      pageSegment: preferred?.segment ?? MapMarketSegmentId,
      instrument: order.SelInstrument,
      shownExchange: preferred ? Constants.C_S_CONST_COMBINED_EQ : order.SelExchange,
      orderSegment: MarketSegmentId,
    },
    scope,
  ).run();
}

const told = (text: string): Promise<void> =>
  new Promise((read) => Global.Popup.showAlertAction('Order Entry', text, read));

/** The broker keeps the depository's word with an order that has left. What has not left keeps its shares. */
export async function recordAuthorisation(order: Order, sent: Promise<Ending | undefined>): Promise<void> {
  const leave = leaveFor(order);
  const { attempt, dcOrderDetails } = order;
  if (!leave || !attempt) return;
  const released = ReleasedShares.ofClient();
  const { sale, word } = leave;
  const { ModifyFlag, SelQty } = dcOrderDetails.items;
  const taken = released.take(leave);
  const news = followSale(attempt.terms, sale, (outcome) => released.settle(word, taken, outcome));
  const ending = await duringSession(sent);
  if (ending?.end === 'refused') {
    news.end();
    released.settle(word, taken, { quantity: 0 });
    released.restore(leave);
    return;
  }
  if (word && ending) {
    // the space before it is the broker's
    const kind = ModifyFlag ? 'Order Modify' : ' Order Entry';
    const own = { ...word, sMktsegId: sale.MktSegId, sToken: sale.Token };
    keepWord(own, kind, SelQty, attempt.terms.ClientOrderNumber);
  }
  const isTaken = ending?.end === 'done' && !(await wordsUnlessTaken(attempt.terms, ending.text));
  if (isTaken) released.settle(word, taken, {});
  else if (!news.hasArrived) released.settle(word, taken, { quantity: 0, isDoubtful: true });
}

/** What is refused or cancelled of it is still blocked under the number that it had. */
function followSale(
  terms: OrderAttempt['terms'],
  { quantity, more, changed }: Sale,
  settle: (outcome: Outcome) => void,
): { hasArrived: boolean; end(): void } {
  const news = new OrderNews(terms);
  const sale = { hasArrived: false, end: () => news.end() };
  const hear = () => {
    sale.hasArrived = true;
    const told = news.records.map(meaningOf);
    const traded = told.reduce((sum, { quantity }) => sum + quantity, 0);
    const asked = changed === '' ? 'order' : 'change';
    const isRefused = told.some(({ is, about }) => is === 'refused' && about === asked);
    const isOver = told.some(({ isOver }) => isOver);
    const isEnded = isRefused || isOver || traded >= quantity;
    const mayHaveSold = changed === '' && traded < quantity;
    // a refused change adds nothing, whatever trades of its order
    const sold = isRefused && changed !== '' ? 0 : Math.min(traded, more);
    settle({
      quantity: isRefused || isOver ? sold : more,
      isDoubtful: isRefused,
      // the message of a trade may have been lost, or overtaken by the end
      order: isEnded && !mayHaveSold ? undefined : news.records[0]?.order,
    });
    if (isEnded) news.end();
  };
  news.follow(hear);
  void news.arrival.then(hear);
  return sale;
}
