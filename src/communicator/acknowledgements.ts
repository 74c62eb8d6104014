import { numberIn, type Order, type Orders, type Said } from './clientOrders';
import { guessedOf, guesses, hasOtherTerms, isAnswered, takeBack } from './guessedNumbers';
import { fn_OnlineResponse } from './records';
import { ResponseStore } from './responseStore';

/** What the gateway answers to an order, also while several could be meant. */

export const NEW = '1';

export const mayBeMeant = (order: Order): boolean =>
  order.doubt < 2 && (hasOtherTerms(order) || (!isAnswered(order) && order.exchange === ''));

/** It names no scrip, and not every server repeats the client's own number. */
export function acknowledge(orders: Orders, record: fn_OnlineResponse, said: Said): void {
  const isEntry = record.RequestType === NEW;
  const order = isEntry ? entered(orders, record, said) : orders.byGateway.get(said.gateway);
  if (order) take(orders, record, order);
}

function entered(orders: Orders, record: fn_OnlineResponse, { own, gateway }: Said): Order | undefined {
  const { byGateway, sent, unclaimed, refusals } = orders;
  const tied = byGateway.get(gateway);
  const ours = own === '' ? undefined : [...sent].find((order) => order.own === own);
  if (ours && hasOtherTerms(ours) && !tied) takeBack(orders, ours);
  // overnight numbers begin anew
  if (tied && !tied.isOld && (!ours || tied === ours || !tied.isNamed)) return tied;
  // a browser repeats what broke, and the gateway refuses the copy: that is no news of any order
  if (ours?.gateway) record.isShown = true;
  if (own !== '') return ours?.gateway ? undefined : ours;
  const open = [...sent].filter(mayBeMeant);
  const expected = open.filter(({ doubt }) => doubt === 0);
  const among = expected.length > 0 ? expected : open;
  const id = gateway || `${record.MsgTime} ${record.Reason}`;
  const isRepeated = unclaimed.has(id);
  const isNameless = gateway === '' && record.isRefusal;
  const mayBeCopy = isNameless && isRepeated;
  if (isNameless || among.length > 1) unclaimed.add(id);
  if (among.length === 0 || (among.length === 1 && !mayBeCopy)) return among[0];
  if (!record.isRefusal || (isRepeated && !isNameless)) return undefined;
  record.Notice = `One of your orders was refused. ${record.Reason}`;
  refusals.add({ record, among, mayBeCopy });
  settle(orders);
  return undefined;
}

function take(orders: Orders, record: fn_OnlineResponse, order: Order): void {
  const { byGateway } = orders;
  if (hasOtherTerms(order) && record.GatewayOrderNo !== order.gateway) takeBack(orders, order);
  record.order = order;
  if (order.isNamed) return;
  order.gateway = numberIn(record.GatewayOrderNo);
  guesses.set(order, [...guessedOf(order), record]);
  if (order.gateway !== '') byGateway.set(order.gateway, order);
}

/** Which order was refused is known once all others are. */
export function settle(orders: Orders): void {
  const { refusals, sent } = orders;
  const left = (among: readonly Order[]) => among.filter((order) => mayBeMeant(order) && sent.has(order));
  const sure = [...refusals].filter(({ mayBeCopy }) => !mayBeCopy);
  for (const each of sure) {
    if (!refusals.has(each)) continue;
    const open = left(each.among);
    const alike = sure.filter(
      (other) => refusals.has(other) && left(other.among).every((order) => open.includes(order)),
    );
    if (open.length > alike.length) continue;
    const Reason = [...new Set(alike.map(({ record }) => record.Reason))].join(' / ');
    for (const [at, refusal] of alike.entries()) {
      refusals.delete(refusal);
      if (!open[at]) continue;
      refuse(orders, refusal.record, open[at], Reason);
    }
  }
}

/** What was told of one of several, now by its name. */
export function refuse(orders: Orders, told: fn_OnlineResponse, order: Order, Reason = told.Reason): void {
  const { Notice: _, isShown: __, ...record } = told;
  told.isShown = true;
  const named = Object.assign(new fn_OnlineResponse(), record, { Reason });
  take(orders, named, order);
  ResponseStore.pass(named);
}
