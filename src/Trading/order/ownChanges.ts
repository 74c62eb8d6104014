import { atSessionEnd } from '../../Common/atSessionEnd';
import type { Ending } from '../../Common/attempt';
import { Global } from '../../Common/Global';
import { readNumber } from '../../Common/numbers';
import { isAbout } from '../../communicator/orderNumbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { fn_OnlineResponse } from '../../communicator/records';
import { meaningOf } from '../known/meaning';
import { LAG_MS } from '../known/tradeNews';
import type { ChangeableTerms } from './contractTerms';
import type { fn_OrderEntryViewModel as Order } from './model';

/**
 * The book may lag behind what the client has changed himself. His next change begins from there: it neither undoes the
 * first nor takes it for somebody else's.
 */

type Term = keyof ChangeableTerms;

interface OwnChange {
  request: Readonly<fn_OrderEntryRequest>;
  terms: readonly { term: Term; before: unknown; now: unknown }[];
  isAnswered: boolean;
  /** From then on the book knows it. */
  until: number;
}

/** So long an exchange may take, or nobody tells what becomes of it. */
const UNANSWERED_MS = 60_000;

/** The oldest first. */
let changes: readonly OwnChange[] = [];
const drop = (change?: OwnChange) => {
  changes = changes.filter((each) => each !== change);
};
atSessionEnd((isRenewed) => {
  if (!isRenewed) changes = [];
});

Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => {
  const change = changes.find(({ request, isAnswered }) => !isAnswered && isAbout(record, request));
  const { about, is } = meaningOf(record);
  if (!change || about !== 'change') return;
  if (is === 'refused') drop(change);
  else if (is === 'changed') Object.assign(change, { isAnswered: true, until: performance.now() + LAG_MS });
});

/** When it leaves. */
export async function noteChange(
  order: Order,
  request: Readonly<fn_OrderEntryRequest>,
  sent: Promise<Ending | undefined>,
): Promise<Ending | undefined> {
  const { asItStood } = order;
  const terms = changedTerms(order, asItStood).map((term) => ({
    term,
    before: asItStood![term],
    now: order[term],
  }));
  const change = { request, terms, isAnswered: false, until: performance.now() + UNANSWERED_MS };
  changes = [...changes, change];
  const ending = await sent;
  if (!ending || ending.end === 'refused') drop(change);
  return ending;
}

/** What the client has entered on the form of an order that stands. */
export const changedTerms = (order: Order, before: ChangeableTerms | undefined): Term[] =>
  (Object.keys(before ?? {}) as Term[]).filter((term) => !isSame(order[term], before![term]));

/** What the book does not show yet. Where it shows something else, somebody has changed it since. */
export function takeOwnChanges(order: Order): void {
  changes = changes.filter(({ until }) => performance.now() < until);
  for (const { request, terms } of changes) {
    if (String(request.GatewayOrderNo) !== String(order.GatewayOrderNo)) continue;
    for (const { term, before, now } of terms)
      if (isSame(order[term], before)) Object.assign(order, { [term]: now });
  }
}

export function isSame(a: unknown, b: unknown): boolean {
  const [one, other] = [a, b].map((value) => (value instanceof Date ? value.getTime() : (value ?? '')));
  return one === other || readNumber(String(one)) === (readNumber(String(other)) ?? Number.NaN);
}
