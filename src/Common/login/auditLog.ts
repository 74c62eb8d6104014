import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';
import { callForDevice } from '../service';

/** Tells the broker how a session began or ended. Nobody waits for it, and no token goes with it. */
export function logSession(event: string, userId: string, groupId: string, more = ''): void {
  const where = `|UDID : ${ScenaGlobal.DeviceUDID ?? ''} |DeviceTime : ${new Date()}`;
  const text = `${event}${userId} |Group : ${groupId} ${where}${more}`;
  void callForDevice(Global.URL_TESSVALWCF, 'LogloginRequest', text);
}
