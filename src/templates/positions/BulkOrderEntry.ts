import { html, type TemplateResult } from 'lit-html';
import type { BulkOrderScope } from '../../Controllers/positions/ctrl_BulkOrderEntry';
import { isNone, shownPrice, sideWord } from '../../directives/orderLabels';
import { scripDetail } from '../../directives/scripDetail';
import { ticked } from '../../directives/ticked';
import { placeholder, titleBar } from '../../framework';
import type { fn_BulkOrder } from '../../Trading/positions/bulkOrders';
import { inShort } from '../../Trading/positions/severalOrders';
import { withSign } from '../../Trading/scrips/amounts';

export const BulkOrderEntry = (scope: BulkOrderScope): TemplateResult => {
  const { arrBOEData: rows, boolEnbDisSubmit, chosen } = scope.objBOEModel;
  const orders = `${chosen.length} ${chosen.length === 1 ? 'order' : 'orders'}`;
  return html`${titleBar('Bulk Order', { start: 'back' })}
    <ion-content>
      <div class="page">
        <div class="card" role="list">
          ${rows.length === 0 ? placeholder('empty', scope.objBOEModel.noOrders) : rows.map((row) => closing(scope, row))}
        </div>
      </div>
    </ion-content>
    <ion-footer>
      <div class="order-submit">
        <button
          class="main"
          ?disabled=${!boolEnbDisSubmit}
          @click=${() => void scope.objBOEModel.OnSubmitBulkOrder()}
        >
          ${chosen.length > 0 ? `Submit ${orders}` : 'Submit'}
        </button>
      </div>
    </ion-footer>`;
};

function closing(scope: BulkOrderScope, row: fn_BulkOrder): TemplateResult {
  const { ScripDetail: scrip, isLocked } = row;
  return ticked({
    label: `Order on ${scrip.ExchangeName}`,
    name: scripDetail(scrip),
    side: sideWord(row.BuySell),
    disabled: isLocked,
    isTicked: row.boolIsOrderChecked,
    tick: (isTicked) => {
      row.boolIsOrderChecked = isTicked;
      scope.refresh();
    },
    end: html`<span class="number">
      <strong>${isNone(row.LTP) ? '–' : shownPrice(row.LTP)}</strong>
      <small class=${row.PercChngDataTrend}>
        ${withSign(shownPrice(row.NetChangeInRs))} ${withSign(row.PercNetChange)}
      </small>
    </span>`,
    below: html`<div class="reason beside">
      ${inShort(row.order)}
      <button
        class="quiet"
        aria-label="Edit the order on ${scrip.ExchangeName}"
        ?disabled=${isLocked}
        @click=${() => scope.edit(row)}
      >
        Edit
      </button>
    </div>`,
  });
}
