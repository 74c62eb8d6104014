import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { OrderResultScope } from '../../Controllers/order/ctrl_OrderResult';
import type { fn_OnlineResponse } from '../../communicator/records';
import { chip } from '../../directives/orderState';
import { type OutcomeKind, outcome, titleBar } from '../../framework';
import { type Standing, textOfNews, wordOfNews } from '../../Trading/order';
import './OrderResult.css';

const SENT = 'Order request sent';

const DONE = ['Traded', 'Executed'];

function status(record: fn_OnlineResponse): unknown {
  const word = wordOfNews(record);
  return word ? chip(word, record.isRefusal ? 'bad' : DONE.includes(word) ? 'done' : '') : nothing;
}

/** The latest stands first, and what comes new has to be an element of its own: only that is read out. */
const news = (record: fn_OnlineResponse) => html`<div class="news">
  ${status(record)} <small class="muted">${record.MsgTime}</small>
  <p class="muted">${textOfNews(record)}</p>
</div>`;

const KINDS: Partial<Record<NonNullable<Standing['title']>, OutcomeKind>> = {
  Executed: 'done',
  Rejected: 'refused',
  Cancelled: 'refused',
  'The change was refused': 'refused',
};

/** The service answers refused orders like accepted ones: what becomes of an order the exchange tells. */
export const OrderResult = (scope: OrderResultScope): TemplateResult => {
  const { all } = scope;
  const { title, text, now } = scope.standing;
  const { answer } = scope;
  return html`
  ${titleBar('Order', { start: 'none' })}
  <ion-content>
    ${outcome({
      kind: (title && KINDS[title]) ?? 'sent',
      title: all?.title ?? title ?? (answer || SENT),
      text: html`${
        all
          ? all.lines.map((line) => html`${line}<br />`)
          : title
            ? html`${answer ? html`${answer}<br />` : nothing}${text}`
            : 'See the order book for its status.'
      }
        ${[now, scope.note].map((line) => (line ? html`<br /><strong>${line}</strong>` : nothing))}`,
      below:
        scope.news.records.length > 0
          ? html`<section class="card">${repeat(scope.news.records, (record) => record, news)}</section>`
          : nothing,
    })}
  </ion-content>
  <ion-footer>
    <div class="order-submit">
      <button class="quiet" @click=${scope.goBack}>Back</button>
      <button class="main" @click=${scope.transactions}>Order book</button>
    </div>
  </ion-footer>
`;
};
