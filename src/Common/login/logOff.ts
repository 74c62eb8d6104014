import { Global } from '../Global';
import { callForDevice, type ServiceOutcome } from '../service';
import { tagValues } from '../text';
import type { fn_User } from '../User';

/** Ends a client's session at the server, which reads the token itself here. */
export function logOff(user: fn_User, fromNotice = false): Promise<ServiceOutcome> {
  user.leftToken = user.QCToken;
  const request = tagValues([
    ['userId', user.UserId],
    ['groupId', user.GroupId],
    ['menuIds', 1],
    ['userCode', user.UserCode],
    ['session', user.QCToken],
    ['throughQuarn', user.LoginThruQuarn ? 1 : 0],
    ['template', user.SITemplateId],
    ['favouritesChanged', fromNotice ? 1 : 0],
  ]);
  return callForDevice(Global.URL_TESSVALWCF, 'LogOff', request);
}
