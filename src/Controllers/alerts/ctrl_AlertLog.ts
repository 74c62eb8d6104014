/*
 * Drives the screen of pending and triggered alerts. The lists themselves live in the shared
 * Alerts store: this code loads them on entry, reads them afresh whenever it needs them and
 * redraws when ALERTRES is published. Removal, of one alert or of several ticked ones, goes
 * through a question and then through one common run. The scope holds only what belongs to the
 * visit: the ticks and whether a removal is under way.
 */
import { confirm } from '../../Common/alerts';
import { Global } from '../../Common/Global';
import type { ScreenScope } from '../../framework/types';
import type { fn_AlertModel, ScripAlert } from '../../Trading/alerts/alert';
import { RemoveAlerts } from '../../Trading/alerts/changes';
import { nameContracts } from '../../Trading/alerts/contracts';
import { Alerts } from '../../Trading/alerts/store';
import { contractInWords } from '../../Trading/scrips/contractNames';
import { modifyAlert } from './alertDialog';

export interface AlertLogScope extends ScreenScope {
  /** The one that is open. */
  openAlert: unknown;
  /** Those that are to be removed, while the client chooses them. */
  chosen: Set<number> | undefined;
  isBusy: boolean;
  chooseSeveral(): void;
  removeChosen(): void;
  remove(alert: AlertOfScrip): void;
  modify(alert: fn_AlertModel): void;
}

/** What the client waits for, and what was reached. */
export function AlertLogCtrl(scope: AlertLogScope): void {
  let token: string | undefined;

  const run = async (alerts: readonly fn_AlertModel[]) => {
    // A second removal confirmed while one is under way is dropped, not queued.
    if (scope.isBusy) return;
    scope.isBusy = true;
    scope.refresh();
    // The ticks go only after success; after a failure they stay, so that the client can try again
    // without choosing anew.
    if (await RemoveAlerts(alerts)) scope.chosen = undefined;
    scope.isBusy = false;
    scope.refresh();
  };
  const ask = (question: string, alerts: readonly fn_AlertModel[]) =>
    confirm(question, () => void run(alerts));

  scope.modify = modifyAlert;
  scope.remove = (each) =>
    ask(`Remove the alert on ${watched(each)}: ${each.alert.Condition}?`, [each.alert]);
  scope.chooseSeveral = () => {
    // Undefined means that nothing is being chosen, an empty set that choosing has begun. The same
    // button therefore starts it and, pressed again, throws the ticks away.
    scope.chosen = scope.chosen ? undefined : new Set();
  };
  scope.removeChosen = () => {
    // Ticks are matched against the list of this moment. With 4 and 9 ticked and only 4 still
    // pending, one alert is left and the question says "this alert"; with none left nothing is
    // asked.
    const alerts = pendingAlerts()
      .map(({ alert }) => alert)
      .filter(({ QueryStampId }) => scope.chosen?.has(QueryStampId));
    if (alerts.length > 0)
      ask(`Remove ${alerts.length === 1 ? 'this alert' : `these ${alerts.length} alerts`}?`, alerts);
  };

  /** Those that were reached meanwhile have no row to take their tick away. */
  const dropReached = () => {
    const pending = new Set(pendingAlerts().map(({ alert }) => alert.QueryStampId));
    // A Set may lose entries while it is being walked through; the rest are still visited.
    for (const id of scope.chosen ?? []) if (!pending.has(id)) scope.chosen!.delete(id);
  };

  scope.on('ScreenBeforeEnter', () => {
    scope.isBusy = false;
    scope.chosen = undefined;
    token = Global.pubsub.subscribe('ALERTRES', () => {
      dropReached();
      scope.refresh();
      void tellContracts(scope);
    });
    void Alerts.load();
    void tellContracts(scope);
  });
  // The token belongs to one visit. Without this each entry would add another subscriber, and
  // ALERTRES would be handled several times.
  scope.on('ScreenBeforeLeave', () => Global.pubsub.unsubscribe(token));
}

export interface AlertOfScrip {
  alert: fn_AlertModel;
  of: ScripAlert;
}

/** Its contract, as soon as that is known: one symbol has many. */
export const watched = ({ alert, of }: AlertOfScrip): string =>
  of.ScripObj ? contractInWords(of.ScripObj) : alert.Symbol || alert.ScripDescription;

const alertsOf = (list: readonly ScripAlert[]): AlertOfScrip[] =>
  list.flatMap((of) => of.AlertDataList.map((alert) => ({ alert, of })));

/**
 * Triggered is text, so the comparison is with '0' and not with a number or a boolean.
 */
export const pendingAlerts = (): AlertOfScrip[] =>
  alertsOf(Alerts.ScripAlertList).filter(({ alert }) => alert.Triggered === '0');
export const triggeredAlerts = (): AlertOfScrip[] => alertsOf(Alerts.ScripAlertLogList);

/**
 * Rows appear at once with the alert's own symbol or description; a second drawing follows only if
 * nameContracts reports something.
 */
async function tellContracts(scope: ScreenScope): Promise<void> {
  const lists = [...Alerts.ScripAlertList, ...Alerts.ScripAlertLogList];
  if (await nameContracts(lists)) scope.refresh();
}
