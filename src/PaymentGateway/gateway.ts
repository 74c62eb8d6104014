import { type Ending, endingOf } from '../Common/attempt';
import { Global } from '../Common/Global';
import { callApart, callService, replyOf, type ServiceResponse } from '../Common/service';
import { recordOf } from '../Common/text';

type Field = string | number | boolean;

/** Who asks: most requests of the payment gateway begin with it. */
export function clientHead(): Field[] {
  const { UserId, GroupId, GroupCode, ManagerVersion, QuarnUser, LoginThruQuarn, SITemplateId } = Global.User;
  return [UserId, GroupId, GroupCode, ManagerVersion, QuarnUser, LoginThruQuarn, SITemplateId];
}

/** The same for money that is with the broker already. */
export function holderHead(): Field[] {
  const { UserId, GroupId, QuarnUser, LoginThruQuarn, SITemplateId, ManagerVersion } = Global.User;
  return [UserId, GroupId, QuarnUser, LoginThruQuarn, SITemplateId, ManagerVersion];
}

/** Moves it, or takes a withdrawal back: for an `Attempt`. */
export async function moveMoney(method: string, fields: readonly Field[]): Promise<Ending> {
  const { GroupCode, UserCode } = Global.User;
  const request = recordOf([...holderHead(), GroupCode, UserCode, ...fields], '|');
  return endingOf(await callApart(Global.URL_PGDPWCF, method, request));
}

/** Nothing when no answer came, or one for somebody else. What moves money asks in its own way. */
export const askGateway = (method: string, fields: readonly Field[]): Promise<ServiceResponse | undefined> =>
  replyOf(callService(Global.URL_PGDPWCF, method, recordOf(fields, '|')));

/**
 * Of what comes in `ResponseObject`; nothing where the server has refused it. It may leave the status of these answers
 * unset: then its words are the refusal.
 */
export const objectOf = ({
  ResponseStatus,
  ResponseString,
  ResponseObject,
}: ServiceResponse): string | undefined =>
  ResponseObject || (!ResponseStatus && ResponseString ? undefined : '');

/** The tables of an answer. One that cannot be read tells nothing of its content to the log: it names accounts. */
export function tablesOf<Tables extends object>({ ResponseString }: ServiceResponse): Partial<Tables> {
  let tables: unknown;
  try {
    tables = JSON.parse(ResponseString);
  } catch {
    tables = undefined;
  }
  if (!tables || typeof tables !== 'object') throw new Error('The tables of the answer cannot be read');
  return tables;
}
