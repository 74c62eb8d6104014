import { alert as tell } from '../../Common/alerts';
import { Global } from '../../Common/Global';
import type { fn_AlertModel } from './alert';
import { addRequest, deleteRequest, deleteSeveralRequest, updateRequest } from './requests';
import { Alerts, askAlerts } from './store';

const UNKNOWN = 'No answer came. Your list shows what the server holds.';

/** Tells what the server has made of it; the list follows the server. True where it is done. */
async function change(method: string, request: string, done: string, refused: string): Promise<boolean> {
  const user = Global.User;
  const reply = await askAlerts(method, request);
  if (user !== Global.User) return false;
  if (!reply) tell(UNKNOWN);
  else tell(reply.ResponseStatus ? done : refused);
  await Alerts.load();
  return reply?.ResponseStatus === true;
}

export async function addAlert(alert: fn_AlertModel): Promise<boolean> {
  alert.PredefinedId = await Alerts.predefinedId(alert);
  return change(
    'AddAlert',
    addRequest(alert),
    'Alert added Successfully',
    'The alert was not accepted. Nothing was added.',
  );
}

export const updateAlert = (alert: fn_AlertModel): Promise<boolean> =>
  change(
    'UpdateAlert',
    updateRequest(alert),
    'Alert updated Succesfully.',
    'The change was not accepted. The alert stays as it was.',
  );

/** Each asks the server once. */
export const deleteAlerts = (alerts: readonly fn_AlertModel[]): Promise<boolean> =>
  alerts.length === 1
    ? change(
        'DeleteAlert',
        deleteRequest(alerts[0]!),
        'Alert deleted Succesfully.',
        'The alert was not removed.',
      )
    : change(
        'DeleteAlerts',
        deleteSeveralRequest(alerts),
        `${alerts.length} alerts deleted.`,
        'The alerts were not removed.',
      );
