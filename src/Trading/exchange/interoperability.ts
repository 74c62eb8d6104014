import type { ReplyHandler } from '../../Common/CommonMethods';
import { ofClient } from '../../Common/clientFields';
import { Constants } from '../../Common/constants';
import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { sameId } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import { callService, type ServiceResponse } from '../../Common/service';
import { tagValues } from '../../Common/text';
import { ask, type FailureHandler, SOURCE } from '../asking';
import type { Id } from '../scrips/scrip';

/** For each combined segment, the exchange segment that the client prefers; -1 for none. */
export interface InteropSetting {
  nInteropPreferredCCL: Id<SegmentId>;
  nCombinedSegmentId: Id;
  sSegment: string;
}

let load: { session: string; done: Promise<void> } | undefined;

/**
 * Settles once `Global.boolInteropOnOffFlag` is known, whatever becomes of the request, and never rejects.
 * Who asks while the settings are on their way shares the one load. They are kept until the logout.
 */
export function GetInteropSettings(): Promise<void> {
  if (Global.IntropSettingDetails) {
    SetInteropsSettings(Global.IntropSettingDetails);
    return Promise.resolve();
  }
  const session = currentSession();
  if (load?.session === session) return load.done;
  const current = { session, done: loadSettings(session) };
  load = current;
  void current.done.then(() => {
    if (load === current) load = undefined;
  });
  return current.done;
}

const currentSession = () => `${Global.User.UserId}|${Global.User.QCToken}`;

async function loadSettings(session: string): Promise<void> {
  const request = tagValues(ofClient('userId', 'groupId', 'template'));
  const result = await callService(Global.URL_TRADINGWCF, 'LoadInteropConfiguration', request);
  // the next client must not inherit the settings of the last one
  if (session !== currentSession()) return;
  if (result.outcome === 'reply') GetInteropsSettingsCompleted(result.reply);
  // without an answer the screen that asked has its own failure to tell
  else Global.boolInteropOnOffFlag = false;
}

export function GetInteropsSettingsCompleted(reply: ServiceResponse | undefined): void {
  const rows = settingsIn(reply);
  if (rows.length === 0) {
    BindErrorMessage();
    return;
  }
  Global.IntropSettingDetails = rows;
  SetInteropsSettings(rows);
}

function settingsIn(reply: ServiceResponse | undefined): InteropSetting[] {
  const text = reply?.ResponseStatus ? reply.ResponseString : '';
  if (!text) return [];
  return guarded('GetInteropsSettingsCompleted', SOURCE, [], () => {
    const { Table: rows } = JSON.parse(text);
    return Array.isArray(rows) ? rows : [];
  });
}

/** Interoperability is on as soon as one segment has a preferred exchange. */
export function SetInteropsSettings(rows: readonly InteropSetting[]): void {
  Global.boolInteropOnOffFlag = rows.some((row) => !sameId(row.nInteropPreferredCCL, -1));
}

export function BindErrorMessage(): void {
  Global.boolInteropOnOffFlag = false;
  Global.ToastMessage.showToastMessage('Interoperability configuration details not found.');
}

/** Asks for the exchange scrips behind a combined position; the reply's rows are joined by "$". */
export function GetCombineTokenDetails(
  positionType: Id,
  segmentId: Id,
  token: Id,
  combinedToken: Id,
  productCode: string,
  replied: ReplyHandler,
  failed?: FailureHandler,
): void {
  const user = Global.User;
  const request = tagValues([
    ['message', 'BulkOrderEntry'],
    ['positionType', positionType],
    ['product', productCode],
    ...ofClient('userId', 'groupId', 'userCode', 'groupCode'),
    ['segment', segmentId],
    ['segments', token],
    ['combinedToken', combinedToken],
    ['manager', user.ManagerVersion],
    ['isTablet', '6'],
    ['template', user.SITemplateId],
  ]);
  void ask(
    Global.URL_TRADINGWCF,
    'GetBulkOrderEntryScripCalyrApp',
    `${request}/${user.QCToken}`,
    replied,
    failed,
  );
}

export function InteropsExchText(exchange: string): string {
  switch (exchange) {
    case Constants.C_S_COMBINED_FNO_EXCHANGE_TEXT:
      return Constants.C_S_CONST_COMBINED_DERV;
    case Constants.C_S_COMBINED_CDS_EXCHANGE_TEXT:
      return Constants.C_S_CONST_COMBINED_CUR;
    default:
      return exchange;
  }
}
