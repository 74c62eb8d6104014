import { alert } from '../Common/alerts';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { mayRead } from '../Common/service';
import { BROKER_TOLD, STOP_LOSS_TRIGGERED, TRADED } from '../communicator/messageCodes';
import type { fn_OnlineResponse } from '../communicator/records';
import { device } from '../device';
import type { News } from '../framework/types';
import { meaningOf } from '../Trading/known/meaning';

const SHORT_MS = 2000;
const LONG_MS = 4000;
/** What the client cannot know otherwise stays until he has read it. */
const LETTER_MS = 50;

/** Trades, triggered stop losses, refusals and the broker's own messages show on every screen. */
const SHOWN: Record<string, number> = {
  [TRADED]: SHORT_MS,
  [STOP_LOSS_TRIGGERED]: SHORT_MS,
  [BROKER_TOLD]: LONG_MS,
};

/** By then the result of the order that was traded is on the screen, where it says so itself. */
const RESULT_OPENS_MS = 500;

const textOf = ({ Notice, MsgData }: fn_OnlineResponse) => Notice ?? MsgData;

const SUMS: Record<string, News['sum']> = {
  [TRADED]: (count) => `${count} more orders have traded`,
  [STOP_LOSS_TRIGGERED]: (count) => `${count} more stop losses were triggered`,
};
const cancelled: News['sum'] = (count) => `${count} more orders were cancelled`;

/** What a client may read late, or only count: nothing that was refused, and no stop loss that is gone. */
function newsOf(record: fn_OnlineResponse): News | undefined {
  const { MsgCode, isRefusal, isStopLoss, order } = record;
  const isCancelled = meaningOf(record).is === 'cancelled' && !isStopLoss;
  const sum = isRefusal ? undefined : (SUMS[MsgCode] ?? (isCancelled ? cancelled : undefined));
  return sum && { sum, about: order ?? record };
}

export function showNotices(): void {
  Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => {
    const least = record.isRefusal || record.isUnexpected ? LONG_MS : SHOWN[record.MsgCode];
    if (!least) return;
    const client = Global.User;
    ScenaGlobal.Timeout(async () => {
      await record.isComplete;
      if (record.isShown || !mayRead(client)) return;
      const text = textOf(record);
      const duration = least === LONG_MS ? Math.max(LONG_MS, text.length * LETTER_MS) : least;
      const kind = record.MsgCategory === 'ALERTBKR' ? 'letter' : newsOf(record);
      Global.ToastMessage.showToastMessage(text, duration, kind);
    }, RESULT_OPENS_MS);
  });
}

/** Where a build has a tracker, it learns which screens are used. */
export function countScreens(): void {
  const { analytics } = device;
  if (!analytics) return;
  analytics.collect(true).catch((error: Error) => {
    Global.Popup.showAlertAction('RORUZERO', `Analytics setEnabled: --> ${error.message}`);
  });
  ScenaGlobal.State.onChanged(async ({ url }) => {
    const name = url.slice(1);
    try {
      await analytics.screen(name);
      await analytics.event(`View_${name}`, { user: Global.User.UserId });
    } catch (error) {
      alert(`Analytics stateChangeSuccess: - ${(error as Error).message}`);
    }
  });
}
