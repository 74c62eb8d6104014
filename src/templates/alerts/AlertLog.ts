import { createOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { dayInWords } from '../../Common/dates';
import {
  type AlertLogScope,
  type AlertOfScrip,
  pendingAlerts,
  triggeredAlerts,
  watched,
} from '../../Controllers/alerts/ctrl_AlertLog';
import { oneOpen, record, records, titled } from '../../directives/record';
import { scripDetail } from '../../directives/scripDetail';
import { tickAll, ticked } from '../../directives/ticked';
import {
  addIcons,
  barButton,
  facts,
  listAged,
  placeholder,
  pullToRefresh,
  sentenceCase,
  slideBox,
  titleBar,
} from '../../framework';
import { ReturnFromattedUseValue } from '../../Trading/alerts/parameters';
import { Alerts, type Loaded } from '../../Trading/alerts/store';
import { groupDigits } from '../../Trading/scrips/prices';

addIcons({ createOutline });

export const AlertLog = (scope: AlertLogScope): TemplateResult => html`
  ${titleBar('Price alerts', {
    end: barButton(scope.chosen ? 'Done' : 'Remove several', 'create-outline', scope.chooseSeveral),
  })}
  ${slideBox({
    handle: 'alerts',
    tabs: ['Pending', 'Triggered'],
    pages: [() => pending(scope), () => triggered(scope)],
  })}
  ${scope.chosen ? foot(scope, scope.chosen) : nothing}
`;

const foot = (scope: AlertLogScope, chosen: ReadonlySet<number>) => html`<ion-footer>
  <div class="order-submit">
    <span></span>
    <button class="main" ?disabled=${chosen.size === 0 || scope.isBusy} @click=${scope.removeChosen}>
      Remove ${chosen.size || nothing}
    </button>
  </div>
</ion-footer>`;

const retry = { text: 'Try again', run: () => void Alerts.load() };

/** One may have been reached since the list came. */
const aged = (state: Loaded) => (state === 'failed' ? listAged(retry.run) : nothing);

function none(state: Loaded, empty: string): TemplateResult {
  return html`<div class="card">
    ${
      state === 'failed'
        ? placeholder('failed', 'Your alerts could not be loaded', retry)
        : state === 'loading'
          ? placeholder('loading')
          : placeholder('empty', empty)
    }
  </div>`;
}

const nameOf = ({ alert, of }: AlertOfScrip) =>
  of.ScripObj ? scripDetail(of.ScripObj) : titled(watched({ alert, of }));

const pending = (scope: AlertLogScope) => {
  const alerts = pendingAlerts();
  return html`${pullToRefresh(scope, () => Alerts.FetchAlertData(), 'alerts')}
    <div class="page">
      ${
        alerts.length === 0
          ? none(Alerts.listState, 'No Pending Alert data found!')
          : scope.chosen
            ? choosing(scope.chosen, alerts)
            : records(alerts, (each) => pendingRecord(each, scope))
      }
      ${alerts.length > 0 ? aged(Alerts.listState) : nothing}
    </div>`;
};

const SIGNS: Readonly<Record<string, string>> = {
  '>': 'Above',
  '>=': 'At least',
  '<': 'Below',
  '<=': 'At most',
  '=': 'Equal to',
};

/** "Above 3,000.00", and what is watched below it. */
const reached = ({ alert }: AlertOfScrip) =>
  `${SIGNS[alert.SelSign] ?? alert.SelSign} ${alert.comparesWithValue ? valueText(alert) : alert.SelParam2}`;

const valueText = ({ Param1, ScripData, UseValue, Decimals }: AlertOfScrip['alert']) =>
  groupDigits(UseValue && ReturnFromattedUseValue(Param1, Number(ScripData?.MktSegId), UseValue, Decimals));

const choosing = (chosen: Set<number>, alerts: readonly AlertOfScrip[]) => {
  const mark = ({ alert }: AlertOfScrip, isTicked: boolean) => {
    if (isTicked) chosen.add(alert.QueryStampId);
    else chosen.delete(alert.QueryStampId);
  };
  return html`<div class="card">
    ${tickAll(chosen.size, alerts.length, (isTicked) => {
      for (const each of alerts) mark(each, isTicked);
    })}
    <div role="list">
      ${alerts.map((each) =>
        ticked({
          label: `${watched(each)}, ${reached(each)}`,
          name: nameOf(each),
          isTicked: chosen.has(each.alert.QueryStampId),
          tick: (isTicked) => mark(each, isTicked),
          end: html`<span class="number"><strong>${reached(each)}</strong><small>${each.alert.SelParam1}</small></span>`,
        }),
      )}
    </div>
  </div>`;
};

const pendingRecord = (each: AlertOfScrip, scope: AlertLogScope) => {
  const { alert } = each;
  return record({
    name: nameOf(each),
    figure: reached(each),
    note: alert.SelParam1,
    ...oneOpen(scope, 'openAlert', alert.QueryStampId),
    opened: () => html`
      ${facts(
        ['GTC:', alert.GTCVal || (alert.GTC ? 'Yes' : 'No')],
        ['Remark', alert.Remark || '–'],
        ['Status', alert.DisplayMsg === 'Success' ? 'Accepted' : 'On its way'],
      )}
      ${
        alert.CanPerformAction
          ? html`<div class="actions">
              <button type="button" ?disabled=${scope.isBusy} @click=${() => scope.modify(alert)}>${sentenceCase('Modify Alert')}</button>
              <button type="button" ?disabled=${scope.isBusy} @click=${() => scope.remove(each)}>Remove</button>
            </div>`
          : nothing
      }
    `,
  });
};

const triggered = (scope: AlertLogScope) => {
  const alerts = triggeredAlerts();
  return html`${pullToRefresh(scope, () => Alerts.FetchAlertLogs(), 'triggered alerts')}
    <div class="page">
      ${
        alerts.length === 0
          ? none(Alerts.logState, 'No Triggered Alert data found!')
          : records(alerts, (each) => triggeredRecord(each))
      }
      ${alerts.length > 0 ? aged(Alerts.logState) : nothing}
    </div>`;
};

/** When it was reached counts to the second, when it was set only by its day. */
const dayOf = (time: string): string => dayInWords(time).replace(/ \d\d:\d\d.*/, '');

const triggeredRecord = (each: AlertOfScrip) =>
  record({
    name: nameOf(each),
    below: html`<p class="reason">${[each.alert.Condition, each.alert.Remark].filter(Boolean).join(' · ')}</p>
      <p class="reason muted">${dayInWords(each.alert.TriggeredTime)}, set ${dayOf(each.alert.SetTime)}</p>`,
  });
