import { inIndia } from '../../Common/dates';
import { Global } from '../../Common/Global';

const LOOK_MS = 60_000;

const today = () => inIndia().toDateString();

/** What stands open over night is yesterday's, whether the phone has slept or not. The result ends it. */
export function onNewDay(ask: () => unknown): () => void {
  let day = today();
  const look = () => {
    if (day === today()) return;
    day = today();
    void ask();
  };
  const timer = setInterval(look, LOOK_MS);
  const token = Global.pubsub.subscribe('APPRESUME', look);
  return () => {
    clearInterval(timer);
    Global.pubsub.unsubscribe(token);
  };
}
