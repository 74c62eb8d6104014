import { atSessionEnd, duringSession } from '../../Common/atSessionEnd';
import { guardedAsync } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { soon } from '../../Common/soon';
import type { fn_AppInfoResponse } from '../../communicator/records';
import { type KnownOrder, sentAt } from './knownOrders';
import { LAG_MS } from './tradeNews';

/** What has traded before a login, or in a gap of the connection, no message tells. */

let gapEndedAt = Number.NEGATIVE_INFINITY;
Global.pubsub.subscribe('AIRES', (_topic, { AppChannelStatus }: fn_AppInfoResponse) => {
  if (AppChannelStatus === 'Connected') gapEndedAt = performance.now();
});
atSessionEnd((isRenewed) => {
  if (!isRenewed) gapEndedAt = Number.NEGATIVE_INFINITY;
});

/** Then `traded` is all that has traded of it. A book that has its end, too, does not lag behind its trades. */
export const isAllHeard = (order: KnownOrder): boolean =>
  order.isCounted &&
  (order.isClosed ||
    sentAt(order) > gapEndedAt ||
    Math.max(order.since, order.countedAt ?? 0) - gapEndedAt >= LAG_MS);

let asked: Promise<unknown> | undefined;

/** Settles when the book has answered, or takes too long. Many orders may end at once: they share one answer. */
export function catchUp(askBook: () => Promise<unknown>): Promise<unknown> {
  asked ??= duringSession(soon(guardedAsync('askBook', 'heardTrades', undefined, askBook))).finally(() => {
    asked = undefined;
  });
  return asked;
}
