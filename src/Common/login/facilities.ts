import { askEarly, callOnce } from '../earlyCall';
import { Global } from '../Global';
import type { ServiceOutcome } from '../service';
import { tagValues } from '../text';
import type { fn_User } from '../User';

/** The first screen waits for the client's rights: they are on their way while the login goes on. */
export const askFacilitiesEarly = (user: fn_User): void => askEarly(...call(user));

export const facilitiesOf = (user: fn_User): Promise<ServiceOutcome> => callOnce(...call(user));

/** It names the session: no other client gets the answer. */
function call({ UserCode, SITemplateId, QCToken }: fn_User) {
  const fields = tagValues([
    ['userCode', UserCode],
    ['template', SITemplateId],
    ['session', QCToken],
  ]);
  const method = 'GetClientFacilityTemplateDetailsForApp';
  return [Global.URL_TESSVALWCF, method, `${fields}/${QCToken}`] as const;
}
