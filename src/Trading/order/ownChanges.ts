import { atSessionEnd } from '../../Common/atSessionEnd';
import type { Ending } from '../../Common/attempt';
import { Global } from '../../Common/Global';
import { isAbout } from '../../communicator/orderNumbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { fn_OnlineResponse } from '../../communicator/records';
import { meaningOf } from '../known/meaning';
import { LAG_MS } from '../known/tradeNews';
import { changedTerms, inWords, isSame, NAMES, type Term } from './changedTerms';
import type { ChangeableTerms } from './contractTerms';
import type { fn_OrderEntryViewModel as Order } from './model';

/**
 * The book may lag behind what the client has changed himself. His next change begins from there: it neither undoes the
 * first nor takes it for somebody else's.
 */

interface OwnChange {
  request: Readonly<fn_OrderEntryRequest>;
  terms: readonly { term: Term; before: unknown; now: unknown }[];
  isAnswered: boolean;
  /** From then on the book knows it. */
  until: number;
}

/** So long an exchange may take, or nobody tells what becomes of it. */
const UNANSWERED_MS = 60_000;

const UNSURE = 'It is not known yet whether your last change was made';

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

/** What the book does not show yet. Where it shows something else, somebody has changed it since. */
export function takeOwnChanges(order: Order): void {
  changes = changes.filter(({ until }) => performance.now() < until);
  const was: Partial<ChangeableTerms> = {};
  const now: Partial<ChangeableTerms> = {};
  for (const { request, terms, isAnswered } of changes) {
    if (String(request.GatewayOrderNo) !== String(order.GatewayOrderNo)) continue;
    for (const { term, before, now: value } of terms) {
      if (!isSame(order[term], before)) continue;
      Object.assign(order, { [term]: value });
      if (isAnswered) continue;
      Object.assign(was, { [term]: was[term] ?? before });
      Object.assign(now, { [term]: value });
    }
  }
  const unsure = NAMES.filter(([term]) => term in now).map((name) => inWords(name, was, now));
  if (unsure.length === 0) return;
  order.unsure = `${UNSURE}: ${unsure.join(', ')}.`;
  order.isNoteLate = true;
}
