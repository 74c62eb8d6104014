import { Constants } from '../constants';
import { daysBetween, formatDate, readDate } from '../dates';
import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';
import { dateToldAt } from '../storedList';
import type { fn_User } from '../User';

/** What the device keeps of a client, so that he need not type everything again. Never a password or a token. */
export interface AutoLoginDetails {
  userId: string;
  groupId: string;
  userCode: string;
  groupCode: string;
  /** The server's date at the last login. */
  lastUpdateTime: string;
  isLoggedOff: boolean;
}

export function rememberForAutomaticLogin(user: fn_User): void {
  const details: AutoLoginDetails = {
    userId: user.UserId,
    groupId: user.GroupId,
    userCode: user.UserCode,
    groupCode: user.GroupCode,
    lastUpdateTime: serverDay(),
    isLoggedOff: false,
  };
  ScenaGlobal.LocalStorage.setObject(Constants.C_S_AUTO_LOGIN_DETAILS, details);
}

export function rememberedForAutomaticLogin(): Partial<AutoLoginDetails> | null {
  return ScenaGlobal.LocalStorage.getObject<Partial<AutoLoginDetails> | null>(
    Constants.C_S_AUTO_LOGIN_DETAILS,
    null,
  );
}

export function isOfToday({ lastUpdateTime }: Partial<AutoLoginDetails>): boolean {
  const day = dayText(lastUpdateTime);
  return day !== '' && day === serverDay();
}

/** The server tells its date once, and a phone may keep the application for days. */
function serverDay(): string {
  return dayText(Global.IBTServerTime, daysBetween(dateToldAt, new Date()));
}

/** Servers write day, month and year with "-" or "/" between them. */
function dayText(date = '', daysLater = 0): string {
  const day = readDate(date.split(' ')[0]!.replaceAll('/', '-'));
  if (!day) return '';
  day.setDate(day.getDate() + daysLater);
  return formatDate(day, 'dd-mm-yyyy');
}

/** Another client may have logged in since, in a second window. */
export function isRemembered({ UserId, GroupId }: fn_User): boolean {
  const details = rememberedForAutomaticLogin();
  return Boolean(details?.userId) && details?.userId === UserId && (details.groupId ?? '') === GroupId;
}

/**
 * Says whether the next start may log the client in by itself. Written also while the broker offers no automatic
 * login: he may switch it on later in the day.
 */
export function markLoggedOff(isLoggedOff: boolean, client = Global.User): void {
  if (!isRemembered(client)) return;
  const details = rememberedForAutomaticLogin();
  ScenaGlobal.LocalStorage.setObject(Constants.C_S_AUTO_LOGIN_DETAILS, { ...details, isLoggedOff });
}

/** Handler of `SaveLoginObject`. */
export function rememberUser(): void {
  const { UserId, GroupId } = Global.User;
  ScenaGlobal.LocalStorage.setObject(Constants.C_S_LOGIN_OBJECTNAME, { UserId, GroupId });
}

export function rememberedUserId(): string {
  return (
    ScenaGlobal.LocalStorage.getObject<{ UserId?: string }>(Constants.C_S_LOGIN_OBJECTNAME, {}).UserId ?? ''
  );
}
