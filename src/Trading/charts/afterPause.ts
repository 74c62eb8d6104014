import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';

/** A network that is just coming back loses the first question; the next ones come ever more seldom. */
const AGAIN_MS = 5000;

/**
 * The day goes on while the phone sleeps or has no network. Whoever shows a part of it asks for it anew then, unless it
 * is as new as `freshMs`, until `ask` has had an answer. The result ends it.
 */
export function afterPause(ask: () => Promise<boolean>, freshMs: number): () => void {
  let askedAt = Date.now();
  let again: ReturnType<typeof setTimeout> | undefined;
  let isEnded = false;
  const askWhenOld = async (pause = AGAIN_MS) => {
    clearTimeout(again);
    const before = askedAt;
    // the phone's clock may have been set back
    const isFresh = Math.abs(Date.now() - before) < freshMs;
    if (isFresh || ScenaGlobal.isNetworkAvailable === false) return;
    askedAt = Date.now();
    if ((await ask()) || isEnded) return;
    askedAt = before;
    again = setTimeout(() => void askWhenOld(2 * pause), pause);
  };
  const tokens = [
    Global.pubsub.subscribe('APPRESUME', () => void askWhenOld()),
    Global.pubsub.subscribe('NW:SWITCH', (_, isOnline: boolean) => void (isOnline && askWhenOld())),
  ];
  return () => {
    isEnded = true;
    clearTimeout(again);
    for (const token of tokens) Global.pubsub.unsubscribe(token);
  };
}
