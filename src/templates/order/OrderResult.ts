import { paperPlaneOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import type { OrderResultScope } from '../../Controllers/order/ctrl_OrderResult';
import type { fn_OnlineResponse } from '../../communicator/records';
import { addIcons, titleBar } from '../../framework';
import './OrderResult.css';

addIcons({ paperPlaneOutline });

const SENT = 'Order request sent';

/** Codes of order statuses; the others say nothing that a client waits for. */
const STATUSES: Readonly<Record<string, readonly [word: string, look: string] | undefined>> = {
  5: ['Pending', ''],
  6: ['Cancelled', ''],
  7: ['Executed', 'done'],
  18: ['After-market order', ''],
};

const REJECTED = ['Rejected', 'bad'] as const;
const TRADED = ['Traded', 'done'] as const;

function status({ MsgCode, SubMsgCategory, isRefusal }: fn_OnlineResponse): unknown {
  const [word, look] = isRefusal ? REJECTED : MsgCode === '124' ? TRADED : (STATUSES[SubMsgCategory] ?? []);
  return word ? html`<span class="chip ${look}">${word}</span>` : nothing;
}

/** The service answers refused orders like accepted ones: only the order book knows how an order stands. */
export const OrderResult = (scope: OrderResultScope): TemplateResult => html`
  ${titleBar('Order', { start: 'none' })}
  <ion-content>
    <div class="page order-result">
      <ion-icon name="paper-plane-outline" aria-hidden="true"></ion-icon>
      <h1>${SENT}</h1>
      <p>
        ${scope.answer && scope.answer !== SENT ? html`${scope.answer}<br />` : nothing}
        See the order book for its status.
      </p>
      ${
        scope.news.records.length > 0
          ? html`<section class="card" role="status">
              ${scope.news.records.map(
                (record) => html`<div class="news">
                  ${status(record)} <small>${record.MsgTime}</small>
                  <p>${record.MsgData.trim()}</p>
                </div>`,
              )}
            </section>`
          : nothing
      }
    </div>
  </ion-content>
  <ion-footer>
    <div class="order-submit">
      <button class="quiet" @click=${scope.goBack}>Back</button>
      <button class="main" @click=${scope.transactions}>Order book</button>
    </div>
  </ion-footer>
`;
