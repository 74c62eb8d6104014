import { type Call, type Reply, refusal } from './types';

/** Asked by logged-in clients alone. What belongs to a client's books refuses everybody else by itself. */
const FOR_CLIENTS = new Set([
  ...['AddAlert', 'UpdateAlert', 'DeleteAlert', 'DeleteAlerts', 'GetAlertConditions', 'GetAlertDataForApp'],
  ...['GetAlertsLogForApps', 'GetBhavCopyData', 'GetBrokerMessagesApps', 'GetExchangeMessagesApps'],
  ...['GetOrderMessagesPagingApps', 'GetRecommendations', 'GetUserPreferencesForApp'],
  ...['SaveUserPreferencesForApp', 'GetClientFacilityTemplateDetailsForApp', 'InsertEDISReqResponse'],
  ...['LoadScripDetailsForEstimatedCost', 'LoadScripSymbols', 'GetBannedScriptsStatus', 'GetLTPDetails'],
  ...['GetSettingDetails', 'GetFrequencyDetails', 'GetSIPRequestDetails', 'SaveEQSIPOrderDetails'],
  ...['GetSystematicOrderBook', 'GetSystematicDetailedOrderBook', 'ModifyOrderStatus'],
]);

/** A client asks with his own session, and for himself. */
export function refusedClaim({ method, fields, session, text }: Call): Reply | undefined {
  if (!session) return FOR_CLIENTS.has(method) ? refusal('', { ResponseCode: '109' }) : undefined;
  const { userId, userCode, groupId, groupCode } = session.account;
  const named: [tag: number, own: string[]][] = [
    [67, [userId]],
    [396, [groupId]],
    [397, [userCode, userId]],
    [5004, [groupCode, groupId]],
  ];
  const other = named.find(([tag, own]) => !own.includes(fields[tag] || own[0]!));
  if (other) return refusal(`${fields[other[0]]} has another session`);
  const [first = ''] = text.split('|');
  return first.includes('=') || first === userId || !/^[A-Z]+\d\d$/.test(first)
    ? undefined
    : refusal(`${first} has another session`);
}
