import { Global } from '../../Common/Global';
import type { fn_AppInfoResponse, fn_OnlineResponse } from '../../communicator/records';

/**
 * What becomes of orders is told once, on the interactive connection. Whoever shows it asks anew when the connection
 * stands again after a gap. The result ends it.
 */
export function afterGap(ask: () => void): () => void {
  const token = Global.pubsub.subscribe('AIRES', (_topic, { AppChannelStatus }: fn_AppInfoResponse) => {
    if (AppChannelStatus === 'Connected') ask();
  });
  return () => void Global.pubsub.unsubscribe(token);
}

const TRADED = '124';

/** For whatever a trade changes: after each, and after a gap that may have hidden some. */
export function afterTrades(ask: () => void): () => void {
  const token = Global.pubsub.subscribe('OLRES', (_topic, { MsgCode }: fn_OnlineResponse) => {
    if (MsgCode === TRADED) ask();
  });
  const endGaps = afterGap(ask);
  return () => {
    Global.pubsub.unsubscribe(token);
    endGaps();
  };
}
