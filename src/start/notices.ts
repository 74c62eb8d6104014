import { alert } from '../Common/alerts';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { device } from '../device';

const SHORT_MS = 2000;
const LONG_MS = 4000;

/** Trades, triggered stop losses and the broker's own messages show on every screen. */
const SHOWN: Record<string, number> = { 124: SHORT_MS, 150: SHORT_MS, 907: LONG_MS };

export function showNotices(): void {
  Global.pubsub.subscribe('OLRES', (_topic, { MsgCode, MsgData }: { MsgCode: string; MsgData: string }) => {
    const duration = SHOWN[MsgCode];
    if (duration) Global.ToastMessage.showToastMessage(MsgData, duration);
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
