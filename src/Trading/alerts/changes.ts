import { alert as tell } from '../../Common/alerts';
import { guarded } from '../../Common/failures';
import type { ServiceResponse } from '../../Common/service';
import type { fn_AlertModel } from './alert';
import { addRequest, deleteRequest, deleteSeveralRequest, updateRequest } from './requests';
import { Alerts, askAlerts } from './store';

/** Whether the list, loaded anew, still has every one of them. */
const areWatched = (alerts: readonly fn_AlertModel[]) =>
  alerts.every(({ QueryStampId: id }) =>
    Alerts.ScripAlertList.some(({ AlertDataList }) =>
      AlertDataList.some((alert) => alert.QueryStampId === id && alert.Triggered === '0'),
    ),
  );

interface Words {
  done: string | ((reply: ServiceResponse) => string);
  refused: string;
  /** What is true after a refusal when the server still watches them. */
  stays?: string;
}

/** Tells what the server has made of it; the list follows the server. True where it is done. */
async function change(
  method: string,
  request: string,
  { done, refused, stays }: Words,
  alerts: readonly fn_AlertModel[] = [],
): Promise<boolean> {
  const reply = await askAlerts(method, request);
  if (reply?.ResponseStatus) {
    tell(typeof done === 'string' ? done : done(reply));
    await Alerts.load();
    return true;
  }
  await Alerts.load();
  const isKnown = Alerts.listState === 'shown';
  if (!reply)
    tell(
      isKnown
        ? 'No answer came. Your list shows what the server holds.'
        : 'No answer came. Look into your alerts before you try again.',
    );
  else if (!isKnown || !stays) tell(refused);
  else tell(`${refused} ${areWatched(alerts) ? stays : 'It has been reached or removed meanwhile.'}`);
  return false;
}

export async function addAlert(alert: fn_AlertModel): Promise<boolean> {
  alert.PredefinedId = await Alerts.predefinedId(alert);
  return change('AddAlert', addRequest(alert), {
    done: 'Alert added Successfully',
    refused: 'The alert was not accepted. Nothing was added.',
  });
}

export const updateAlert = (alert: fn_AlertModel): Promise<boolean> =>
  change(
    'UpdateAlert',
    updateRequest(alert),
    {
      done: 'Alert updated Succesfully.',
      refused: 'The change was not accepted.',
      stays: 'The alert stays as it was.',
    },
    [alert],
  );

/** Each asks the server once. */
export const RemoveAlerts = (alerts: readonly fn_AlertModel[]): Promise<boolean> =>
  alerts.length === 1
    ? change(
        'DeleteAlert',
        deleteRequest(alerts[0]!),
        {
          done: 'Alert deleted Succesfully.',
          refused: 'The alert was not removed.',
          stays: 'It is still watched.',
        },
        alerts,
      )
    : change('DeleteAlerts', deleteSeveralRequest(alerts), {
        done: (reply) => deletedText(reply, alerts.length),
        refused: 'The alerts were not removed.',
      });

/** The server names those that it has removed: one that was reached meanwhile is none of them. */
function deletedText({ ResponseString }: ServiceResponse, asked: number): string {
  const removed = guarded('fn_RemoveAlertsCompleted', 'tr_AlertModel', asked, () => {
    const records = ResponseString ? String(JSON.parse(ResponseString)) : '';
    return records.split('$').filter((record) => record !== '').length;
  });
  return removed < asked
    ? `${removed} of ${asked} alerts deleted. Your list shows the others.`
    : `${asked} alerts deleted.`;
}
