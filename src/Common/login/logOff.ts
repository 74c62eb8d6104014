import { Global } from '../Global';
import { callForDevice, type ServiceOutcome } from '../service';
import { tagValues } from '../text';
import type { fn_User } from '../User';

/** Ends a client's session at the server, which reads the token itself here. */
export function logOff(user: fn_User, fromNotice = false): Promise<ServiceOutcome> {
  const request = tagValues([
    [67, user.UserId],
    [396, user.GroupId],
    [Global.Constants.C_V_TAG_MENUIDS, 1],
    [397, user.UserCode],
    [4, user.QCToken],
    [5018, user.LoginThruQuarn ? 1 : 0],
    [5015, user.SITemplateId],
    [Global.Constants.C_V_TAG_FAV_MODIFIED, fromNotice ? 1 : 0],
  ]);
  return callForDevice(Global.URL_TESSVALWCF, 'LogOff', request);
}
