import { Global } from '../Global';
import { callService, type ServiceOutcome } from '../service';
import { tagValues } from '../text';
import type { fn_User } from '../User';

let early: { token: string; answer: Promise<ServiceOutcome> } | undefined;

/** The first screen waits for the client's rights: they are on their way while the login goes on. */
export function askFacilitiesEarly(user: fn_User): void {
  early = { token: user.QCToken, answer: ask(user) };
}

/** What was asked early counts once, and for its own session only. */
export function facilitiesOf(user: fn_User): Promise<ServiceOutcome> {
  const asked = early;
  early = undefined;
  return asked?.token === user.QCToken ? asked.answer : ask(user);
}

function ask({ UserCode, SITemplateId, QCToken }: fn_User): Promise<ServiceOutcome> {
  const fields = tagValues([
    [397, UserCode],
    [5015, SITemplateId],
    [4, QCToken],
  ]);
  return callService(Global.URL_TESSVALWCF, 'GetClientFacilityTemplateDetailsForApp', `${fields}/${QCToken}`);
}
