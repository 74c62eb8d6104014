import { html, type TemplateResult } from 'lit-html';
import type { BulkOrderScope } from '../../Controllers/positions/ctrl_BulkOrderEntry';
import { isNone, shownPrice, sideWord } from '../../directives/orderLabels';
import { barButton, facts, titleBar } from '../../framework';
import type { fn_OrderEntryViewModel } from '../../Trading/order';
import { market } from '../order/OrderEntry';
import { orderFields } from '../order/orderForm';

/** The form of order entry for one of several orders. */
export const BulkOrderEntryModify = (scope: BulkOrderScope): TemplateResult => {
  const order = scope.objBOEModel.OrderModel;
  return html`${titleBar('Edit Order', { start: 'none', end: barButton('Close', 'close', scope.closeEdit) })}
    <ion-content>
      <div class="page">${order && html`${market(order)} ${worth(order)} ${orderFields(order)}`}</div>
    </ion-content>
    <ion-footer>
      <div class="order-submit">
        <button class="quiet" @click=${scope.closeEdit}>Cancel</button>
        <button class="main" @click=${scope.modify}>Modify</button>
      </div>
    </ion-footer>`;
};

function worth(order: fn_OrderEntryViewModel): TemplateResult {
  const side = sideWord(order.SelOperation);
  const { EstimatedCost: cost } = order;
  return html`<section class="card">
    ${facts(
      ['Side', side],
      [side === 'Buy' ? 'Estimated cost' : 'Estimated value', isNone(cost) ? '–' : `₹${shownPrice(cost)}`],
    )}
  </section>`;
}
