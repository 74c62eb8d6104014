import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';

/**
 * The day goes on while the phone sleeps or has no network. Whoever shows a part of it asks for it anew then, unless it
 * is as new as `freshMs`. The result ends it.
 */
export function afterPause(ask: () => void, freshMs: number): () => void {
  let askedAt = Date.now();
  const askWhenOld = () => {
    // the phone's clock may have been set back
    const isFresh = Math.abs(Date.now() - askedAt) < freshMs;
    if (isFresh || ScenaGlobal.isNetworkAvailable === false) return;
    askedAt = Date.now();
    ask();
  };
  const tokens = [
    Global.pubsub.subscribe('APPRESUME', askWhenOld),
    Global.pubsub.subscribe('NW:SWITCH', (_, isOnline: boolean) => isOnline && askWhenOld()),
  ];
  return () => {
    for (const token of tokens) Global.pubsub.unsubscribe(token);
  };
}
