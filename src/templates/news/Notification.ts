import { html, type TemplateResult } from 'lit-html';
import { Global } from '../../Common/Global';
import type { NotificationScope } from '../../Controllers/news/ctrl_Notification';
import { advice, callName } from '../../directives/advice';
import { pagedRows } from '../../directives/pagedRows';
import { oneOpen, record, records, titled } from '../../directives/record';
import { markup, placeholder, pullToRefresh, slideBox, titleBar } from '../../framework';
import { newsTime } from '../../Trading/news/newsTime';
import type { NotificationRow } from '../../Trading/recommendations/notifications';
import type { fn_RecoVM } from '../../Trading/recommendations/recommendations';

const FOR_ALL = 'A';

export const Notification = (scope: NotificationScope): TemplateResult => {
  const isClient = Global.User.QCToken !== '';
  return html`${titleBar('Notifications')}
    ${slideBox({
      handle: 'notifications',
      tabs: ['All', 'My', ...(isClient ? ['Recommendations'] : [])],
      pages: [
        () => notifications(scope, ({ UserMode }) => UserMode === FOR_ALL),
        () => notifications(scope, ({ UserMode }) => UserMode === 'R' || UserMode === 'G'),
        ...(isClient ? [() => recommendations(scope)] : []),
      ],
    })}`;
};

const NONE = 'No notifications';

function notifications(scope: NotificationScope, isShown: (row: NotificationRow) => boolean): TemplateResult {
  const { Notifications, GetNotification } = scope.NotifyObj;
  return html`${pullToRefresh(scope, GetNotification)}
    <div class="page">
      ${pagedRows(scope, Notifications, {
        rows: (all) => {
          const rows = all.filter(isShown);
          if (rows.length === 0) return html`<div class="card">${placeholder('empty', NONE)}</div>`;
          return records(rows, (row) => notification(scope, row));
        },
        empty: NONE,
        failed: 'Your notifications could not be loaded',
      })}
    </div>`;
}

const notification = (scope: NotificationScope, row: NotificationRow) =>
  record({
    name: titled(
      row.MessageTitle,
      [row.TopicDisplayName, newsTime(row.MessageDateTime)].filter(Boolean).join(' · '),
    ),
    below: html`<div class="told">${markup(row.Message)}</div>`,
    ...oneOpen(scope, 'openNotification', row),
    opened: () =>
      html`<div class="actions"><button @click=${() => scope.NotifyObj.sendNotification(row)}>Share</button></div>`,
  });

const recommendations = (scope: NotificationScope) => html`
  ${pullToRefresh(scope, scope.NotifyObj.GetRecommedation)}
  <div class="page">
    ${pagedRows(scope, scope.NotifyObj.Recommendations, {
      rows: (rows) => records(rows, (row) => recommendation(scope, row)),
      empty: 'No recommendations',
      failed: 'The recommendations could not be loaded',
    })}
  </div>
`;

const recommendation = (scope: NotificationScope, row: fn_RecoVM) =>
  record({
    name: titled(row.sScripDesc, row.recoChild.length === 1 ? '1 leg' : `${row.recoChild.length} legs`),
    figure: callName(row),
    ...oneOpen(scope, 'openRecommendation', row.sRecoID),
    opened: () =>
      row.recoChild.map((leg) => advice(leg, () => void scope.NotifyObj.PopulateOEFromB5(row, leg))),
  });
