import { Global } from '../../Common/Global';
import { callApart, callService, replyOf, type ServiceOutcome } from '../../Common/service';
import type { Field } from '../../Common/text';
import { tagValues } from '../../Common/text';

export type PlanRow = readonly string[];

/** Tables of rows of fields, each table under a header that nobody reads. */
export const readTables = (text: string): PlanRow[][] =>
  text.split('*#*').map((table) =>
    table
      .split('*$*')
      .slice(1)
      .map((row) => row.split('|')),
  );

type Fields = Parameters<typeof tagValues>[0];

/** Every request to the service of systematic plans is bound to the session. */
const bound = (fields: Fields): string => `${tagValues(fields)}/${Global.User.QCToken}`;

export const askPlans = (method: string, fields: Fields): Promise<ServiceOutcome> =>
  callService(Global.URL_EQSIPWCF, method, bound(fields));

/** For what the service would do as often as it arrives. */
export const askPlansOnce = (method: string, fields: Fields): Promise<ServiceOutcome> =>
  callApart(Global.URL_EQSIPWCF, method, bound(fields));

/** The tables of an answer; nothing without one, or when another client has come. */
export async function loadTables(method: string, fields: Fields): Promise<PlanRow[][] | undefined> {
  const reply = await replyOf(askPlans(method, fields));
  return reply && readTables(reply.ResponseString ?? '');
}

export const templateField = (): Field => ['template', Global.User.SITemplateId];
