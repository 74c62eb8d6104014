import { Constants } from '../constants';
import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';
import type { fn_User } from '../User';

/** What the device keeps of a client, so that he need not type everything again. Never a password or a token. */
export interface AutoLoginDetails {
  userId: string;
  groupId: string;
  userCode: string;
  groupCode: string;
  /** The server's date at the last start. */
  lastUpdateTime: string;
  isLoggedOff: boolean;
}

export function rememberForAutomaticLogin(user: fn_User): void {
  const details: AutoLoginDetails = {
    userId: user.UserId,
    groupId: user.GroupId,
    userCode: user.UserCode,
    groupCode: user.GroupCode,
    lastUpdateTime: Global.IBTServerTime ?? '',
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

/** Says whether the next start may log the client in by itself. */
export function markLoggedOff(isLoggedOff: boolean): void {
  const details = rememberedForAutomaticLogin();
  if (Global.AutoLoginFlag && details?.userId)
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
