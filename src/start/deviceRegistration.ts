import { deviceFacts } from '../Common/deviceFacts';
import { Global } from '../Common/Global';
import { openGuestStart } from '../Common/login/guestStart';
import { opensFor, rememberedForAutomaticLogin } from '../Common/login/remembered';
import type { FieldName } from '../Common/requestFields';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import type { ServiceResponse } from '../Common/service';
import { plainField, tagValues } from '../Common/text';
import type { TopicRequest } from './pushNotifications';

const PLATFORM_CODES: Record<string, number> = { Android: 1, iOS: 2 };

/** A device that has been taken into use here opens its first screen without asking the server. */
export const isTakenIntoUse = () => ScenaGlobal.LocalStorage.get('GuestRegister', '0') !== '0';

/** The first screen of a device that has not: one that the server does not know signs up first. */
export async function CheckUDID(reply: ServiceResponse): Promise<boolean> {
  if (reply.ResponseString.split('|')[0] !== 'false') return checkForAutoLogin();
  ScenaGlobal.LocalStorage.setObject('LastVisited', []);
  ScenaGlobal.SharedObject = { fromLogin: false };
  moveTopics({ join: 'guest' });
  return ScenaGlobal.State.go('Main.GuestAccount');
}

const logsInByItself = () => Global.dConfigMaster['AUTO_LOGIN_FLAG'] === Global.Constants.C_S_ON;

/** Whether the start leads to the market of a guest. */
export async function startsAsGuest(): Promise<boolean> {
  if (expectsQuickTour()) return false;
  const client = logsInByItself() && (await rememberedForAutomaticLogin());
  return !client || !opensFor(client);
}

/** The first screen of a known device. False when it could not be opened. */
export async function checkForAutoLogin(): Promise<boolean> {
  Global.AutoLoginFlag = logsInByItself();
  // The login takes over, and opens the first screen itself when it has nobody to log in.
  if (Global.AutoLoginFlag && Global.pubsub.publish('AUTOLOGIN')) return true;
  // Where the quick tour cannot be opened, the market opens in its place.
  return (await openGuestStart()) || openGuestStart();
}

export function expectsQuickTour(): boolean {
  return ScenaGlobal.LocalStorage.get('Walkthrough', Global.QuickTourInfo) === '0';
}

/** Keeps the messages that the device gets in line with who uses it. */
export function CheckUDIDForRegisteredUser(reply: ServiceResponse): void {
  const [known, kind] = reply.ResponseString.split('|');
  const isClient = known !== 'false' && kind === 'R';
  moveTopics(isClient ? { leave: 'guest', join: 'registered' } : { leave: 'registered', join: 'guest' });
}

function moveTopics({ leave, join }: { leave?: string; join: string }): void {
  const publish = (request: TopicRequest) => Global.pubsub.publish('TopicSubscription', request);
  if (leave) publish({ strTopic: leave, unsubscribe: true });
  publish({ strTopic: join, unsubscribe: false });
}

/** "R" after a client's login, "G" after a guest's, "A" when the device got its id for messages. */
export function SaveUserUDIDKey(userType: 'R' | 'G' | 'A'): void {
  const isClient = userType === 'R';
  const { UserId, GroupId } = Global.User;
  const registrationId = ScenaGlobal.UserPushNotificationRegId;
  if (registrationId && registrationId !== 'null') {
    if (isClient) moveTopics({ leave: 'guest', join: 'registered' });
    post('SetMobileRegKeyForApp', [
      ['userCode', isClient ? UserId : ScenaGlobal.GuestUserId],
      ['groupCode', isClient ? GroupId : ''],
      ['userProduct', userType],
      ['text', ScenaGlobal.DeviceUDID],
      ['choice', registrationId],
      ['platform', PLATFORM_CODES[ScenaGlobal.DevicePlatform ?? ''] ?? 0],
    ]);
  }
  if (!isClient) return;
  post('SetRegisteredUserLoginInfo', [
    ['userCode', UserId],
    ['groupCode', GroupId],
    ...deviceFacts(),
    ['version', ScenaGlobal.ApplicationVersion],
  ]);
}

/** A fact that is not known yet goes as "null". */
function post(method: string, fields: [FieldName, unknown][]): void {
  const text = tagValues(fields.map(([tag, value]) => [tag, plainField(String(value))]));
  Global.CommonMethods.AjaxCall(Global.URL_TESSVALWCF, method, text);
}
