import { html, nothing, type TemplateResult } from 'lit-html';
import type { OrderResultScope } from '../../Controllers/order/ctrl_OrderResult';
import type { fn_OnlineResponse } from '../../communicator/records';
import { chip, orderState } from '../../directives/orderState';
import { outcome, titleBar } from '../../framework';
import './OrderResult.css';

const SENT = 'Order request sent';

/** Codes of order statuses; the others say nothing that a client waits for. */
const STATUSES: Readonly<Record<string, TemplateResult | undefined>> = {
  5: orderState('Pending'),
  6: orderState('Cancelled'),
  7: orderState('Executed'),
  18: chip('After-market order'),
};

const status = ({ MsgCode, SubMsgCategory, isRefusal }: fn_OnlineResponse): unknown =>
  isRefusal
    ? orderState('Rejected')
    : MsgCode === '124'
      ? chip('Traded', 'done')
      : (STATUSES[SubMsgCategory] ?? nothing);

const news = (record: fn_OnlineResponse) => html`<div class="news">
  ${status(record)} <small class="muted">${record.MsgTime}</small>
  <p>${record.MsgData.trim()}</p>
</div>`;

/** The service answers refused orders like accepted ones: only the order book knows how an order stands. */
export const OrderResult = (scope: OrderResultScope): TemplateResult => html`
  ${titleBar('Order', { start: 'none' })}
  <ion-content>
    ${outcome({
      kind: 'sent',
      title: SENT,
      text: html`${scope.answer && scope.answer !== SENT ? html`${scope.answer}<br />` : nothing}
        See the order book for its status.
        ${scope.note ? html`<br /><strong>${scope.note}</strong>` : nothing}`,
      below:
        scope.news.records.length > 0
          ? html`<section class="card">${scope.news.records.map(news)}</section>`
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
