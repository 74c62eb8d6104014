import { openOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import type { NotificationScope } from '../../Controllers/news/ctrl_Notification';
import { pagedRows } from '../../directives/pagedRows';
import { oneOpen, record, records, sideLetter, titled } from '../../directives/record';
import { addIcons, facts, markup, placeholder, pullToRefresh, slideBox, titleBar } from '../../framework';
import { groupDigits } from '../../Trading/helpers/prices';
import { newsTime } from '../../Trading/news/newsItem';
import type { NotificationRow } from '../../Trading/recommendations/notifications';
import type { fn_RecoChildVM, fn_RecoVM } from '../../Trading/recommendations/recommendations';
import './Notification.css';

addIcons({ openOutline });

const FOR_ALL = 'A';

export const Notification = (scope: NotificationScope): TemplateResult => {
  const isClient = Global.User.QCToken !== '';
  return html`${titleBar('Notifications', { start: 'menu' })}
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
    figure: row.isLong ? 'Long call' : 'Short call',
    ...oneOpen(scope, 'openRecommendation', row.sRecoID),
    opened: () => row.recoChild.map((leg) => advice(scope, row, leg)),
  });

const price = (value: string | undefined) => (numberOr(value, 0) > 0 ? groupDigits(value!) : '–');

/** It opens the order form with its own side and price. */
function advice(
  { NotifyObj: model }: NotificationScope,
  row: fn_RecoVM,
  leg: fn_RecoChildVM,
): TemplateResult {
  const side = leg.sBuySell ? (leg.sBuySell === '1' ? 'Buy' : 'Sell') : undefined;
  const { sURL: link } = leg;
  const order =
    side &&
    html`<button class=${side.toLowerCase()} @click=${() => void model.PopulateOEFromB5(row, leg)}>${side}</button>`;
  return html`<section class="advice">
    <p class="told">
      ${side ? sideLetter(side) : nothing}${markup(leg.sFormattedReco)}
      <small class="muted">${newsTime(leg.dtEnteredTime) || leg.dtEnteredTime}</small>
    </p>
    ${facts(['Price', price(leg.sPrice)], ['Stop loss', price(leg.sSLPrice)], ['Target', price(leg.sSQPrice)])}
    ${
      order || link
        ? html`<div class="actions ${order && link ? 'with-icon' : ''}">
            ${order || nothing}
            ${
              link
                ? html`<button aria-label="Open the link" @click=${() => model.OpenLink(link)}>
                    <ion-icon name="open-outline" aria-hidden="true"></ion-icon>
                  </button>`
                : nothing
            }
          </div>`
        : nothing
    }
  </section>`;
}
