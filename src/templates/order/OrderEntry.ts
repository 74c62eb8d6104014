import { html, nothing, type TemplateResult } from 'lit-html';
import { Constants } from '../../Common/constants';
import type { OrderEntryScope } from '../../Controllers/order/ctrl_OrderEntry';
import { costLabel, isNone, shownPrice, sideOf, sideWord } from '../../directives/orderLabels';
import { scripDetail } from '../../directives/scripDetail';
import { placeholder, titleBar } from '../../framework';
import { shownQuantity } from '../../Trading/exchange/lotSizes';
import { type fn_OrderEntryViewModel, NOT_ALLOWED } from '../../Trading/order';
import { withSign } from '../../Trading/scrips/amounts';
import { contractChoice, orderFields } from './orderForm';
import './OrderEntry.css';

type Order = fn_OrderEntryViewModel;

export const OrderEntry = (scope: OrderEntryScope): TemplateResult => {
  const order = scope.OrderModel;
  const bar = titleBar(title(order), { start: 'back', back: scope.goback });
  if (!order.isSegmentAllowed)
    return html`${bar}<ion-content>${placeholder('denied', NOT_ALLOWED)}</ion-content>`;
  const isKnown = !order.isManual || Boolean(order.SelToken);
  const place = order.isNoteLate ? 'told order-late' : 'told';
  const note = order.leftNote ? html`<p class=${place} role="alert">${order.leftNote}</p>` : nothing;
  return html`${bar}
    <ion-content>
      <div class="page">
        ${order.isNoteLate ? nothing : note}
        ${order.isManual ? contractChoice(order) : nothing}
        ${isKnown ? html`${market(order)} ${orderFields(order)}` : nothing}
      </div>
    </ion-content>
    ${isKnown ? html`<ion-footer>${order.isNoteLate ? note : nothing}${submit(order)}</ion-footer>` : nothing}`;
};

function title(order: Order): string {
  if (order.changesOrder) return `Modify ${sideOf(order).toLowerCase()} order`;
  if (order.isFrom(Constants.C_V_STOCKVIEW_PAGENO)) return 'Sell holding';
  return order.closesPosition ? 'Square off' : 'Order';
}

/** The contract and what is offered for it. */
export const market = (order: Order): TemplateResult => html`<section class="card">
  ${scripHeader(order)} ${order.hasBuySell ? sides(order) : nothing}
  <div class="order-best">
    <div><small>Best bid</small>${offer(order.BuyPrice, order.BuyQty, order)}</div>
    <div><small>Best offer</small>${offer(order.SellPrice, order.SellQty, order)}</div>
  </div>
</section>`;

const scripHeader = (order: Order) => {
  const last = order.LTPVal || order.LTP;
  return html`<div class="order-header">
    ${scripDetail(order.Scrip)}
    <span class="number">
      <strong>${isNone(last) ? '–' : shownPrice(last)}</strong>
      <small class=${order.LTPTrend}>
        ${isNone(last) ? nothing : html`${withSign(shownPrice(order.NetChangeInRs))} ${withSign(order.PercNetChange)}`}
      </small>
    </span>
  </div>`;
};

const sides = (order: Order) => html`<div class="order-sides" role="group" aria-label="Side">
  ${['BUY', 'SELL'].map(
    (side) =>
      html`<button
        type="button"
        class=${side.toLowerCase()}
        aria-pressed=${side === order.SelOperation}
        @click=${() => order.OnOperationChange(side)}
      >
        ${sideWord(side)}
      </button>`,
  )}
</div>`;

const offer = (price: number, quantity: number, order: Order) =>
  price === 0
    ? html`<span class="muted">–</span>`
    : html`${shownPrice(price.toFixed(order.Precision))} <span class="muted">× ${shownPrice(quantity)}</span>`;

function awaited({ isOrderSend, isAtDepository }: Order): string {
  if (isOrderSend) return 'Sending …';
  return isAtDepository ? 'Waiting for your depository …' : 'Checking …';
}

function submit(order: Order): TemplateResult {
  const side = sideOf(order);
  const label = order.changesOrder
    ? 'Modify order'
    : `${side} ${shownQuantity(order.SelQty, order.countsLots)} ${order.SelSymbol}`;
  const cost = order.EstimatedCost;
  return html`<div class="order-submit">
    ${
      order.hasQty
        ? html`<span
            ><small>${costLabel(side)}</small><strong>${isNone(cost) ? '–' : `₹${shownPrice(cost)}`}</strong></span
          >`
        : nothing
    }
    <button
      class="main ${side.toLowerCase()}"
      ?disabled=${!order.canBeSubmitted}
      @click=${() => order.SubmitOrder()}
    >
      ${order.isUnderWay ? awaited(order) : label}
    </button>
  </div>`;
}
