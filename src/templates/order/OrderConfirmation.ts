import { html, nothing, type TemplateResult } from 'lit-html';
import { Constants } from '../../Common/constants';
import { formatDate } from '../../Common/dates';
import { enteredNumber, fixed } from '../../Common/numbers';
import type { OrderEntryScope } from '../../Controllers/order/ctrl_OrderEntry';
import {
  changesStopLoss,
  costLabel,
  inWords,
  isNone,
  shownPrice,
  sideOf,
} from '../../directives/orderLabels';
import { scripDetail } from '../../directives/scripDetail';
import { barButton, titleBar } from '../../framework';
import { countsLots, shownQuantity } from '../../Trading/exchange/lotSizes';
import { sessionOf } from '../../Trading/exchange/marketSession';
import { contractOf, passedEnd } from '../../Trading/order';
import type { OrderDetailValues } from '../../Trading/order/orderDetails';
import { DisplayMarginDD, ReturnPrecisionForPrice } from '../../Trading/order/orderForm';
import { HAS_OPENED, PRE_OPENS } from '../../Trading/order/sending';
import { bandText } from './orderForm';
import './OrderConfirmation.css';

export const CONFIRMED = 'confirmed-order';

/** Shows the order that was checked, which is the one that is sent: the form may say something else by now. */
export const OrderConfirmation = (scope: OrderEntryScope): TemplateResult => {
  const order = scope.OrderModel.dcOrderDetails.items;
  const side = sideOf(order);
  const isChange = order.ModifyFlag === true;
  const { CheckedCost: cost, closes, endedByClose, hasPrice, Precision, renewalNote } = scope.OrderModel;
  // who goes from the keyboard straight to the button has not seen it below his price
  const passed = hasPrice && passedEnd(scope.OrderModel);
  const turn = endedByClose || scope.OrderModel.marketTurn;
  const isAfterMarket = !endedByClose && sessionOf(order.MarketStatus) === 'AMO';
  return html`${titleBar(isChange ? 'Confirm the change' : 'Confirm your order', {
    start: 'none',
    end: barButton('Close', 'close', scope.closeModal),
  })}
    <ion-content>
      <div class="page">
        <section class="card" id=${CONFIRMED}>
          <div class="confirmed-scrip">
            ${scripDetail(contractOf(order))}
            <span class="bs ${side.toLowerCase()}">${side}</span>
          </div>
          ${turn ? html`<p class="reason" role="alert">${[HAS_OPENED, PRE_OPENS].includes(turn) ? `${turn} The order goes there at once.` : turn}</p>` : nothing}
          ${renewalNote ? html`<p class="reason" role="alert">${renewalNote}</p>` : nothing}
          ${closes?.stays ? html`<p class="reason">${closes.stays}</p>` : nothing}
          ${passed ? html`<p class="reason">The price lies outside today's band: ${bandText(passed, Precision)}.</p>` : nothing}
          ${
            scope.OrderModel.isUnpriced
              ? html`<p class="reason" role="alert">No price is known. The order trades at whatever the market gives.</p>`
              : nothing
          }
          ${terms(order, isAfterMarket).map(([label, value]) => (isNone(value) ? nothing : line(label, value)))}
          ${isNone(cost) || changesLegsOnly(order) ? nothing : line(costLabel(side), `₹${shownPrice(cost)}`)}
        </section>
      </div>
    </ion-content>
    <ion-footer>
      <div class="order-submit">
        <button class="quiet" @click=${scope.closeModal}>Back</button>
        <button class="main ${side.toLowerCase()}" @click=${scope.confirm}>
          ${isChange ? 'Confirm change' : `Confirm ${side.toLowerCase()}`}
        </button>
      </div>
    </ion-footer>`;
};

const line = (label: string, value: unknown) =>
  html`<div class="plain"><span class="muted">${label}</span><strong>${value}</strong></div>`;

type Order = Partial<OrderDetailValues>;

/** Bits for what a change of a bracket order means. */
const PRICE_OR_QUANTITY = 3;

const changesLegsOnly = (order: Order): boolean =>
  changesStopLoss(order) ||
  (order.ModifyFlag === true &&
    order.SelProduct === Constants.C_S_PRODUCTTYPE_BRACKET_ORDER_TXT &&
    (Number(order.BOModifyTerms) & PRICE_OR_QUANTITY) === 0);

/** What has no value is not said. */
function terms(order: Order, isAfterMarket: boolean): [label: string, value: unknown][] {
  const decimals = ReturnPrecisionForPrice(order.MarketSegmentId, String(order.SelDecimalloc).length - 1);
  const price = (amount: unknown) => !isNone(amount) && shownPrice(fixed(enteredNumber(amount), decimals));
  const isStopLoss = order.SelOrderTypes === 'SL';
  const lots = countsLots(order.MarketSegmentId);
  return [
    ['Quantity', shownQuantity(order.SelQty, lots)],
    // the prices tell the other types apart
    ['Order type', order.SelOrderTypes === 'CA' && inWords('CA')],
    ['Price', !changesStopLoss(order) && firstLegPrice(order, price)],
    ['Trigger price', isStopLoss && price(order.SelTriggerPrice)],
    ['Protection', !isNone(order.SelProdPer) && `${order.SelProdPer} %`],
    ['Product', inWords(order.SelProduct ?? '')],
    ['Validity', inWords(order.SelValidity ?? '')],
    ['Market', isAfterMarket && 'Closed: an after-market order'],
    ['Valid until', order.LastDay && formatDate(order.LastDay, 'dd mmm yyyy')],
    ['Margin', DisplayMarginDD(order.SelExchange ?? '') && inWords(order.SelMargin ?? '')],
    ['Disclosed', !isNone(order.SelDiscQty) && shownQuantity(order.SelDiscQty, lots)],
    ['Cancelled on logout', order.SelCOL === true && 'Yes'],
    ...legs(order, price),
  ];
}

function firstLegPrice(order: Order, price: (amount: unknown) => unknown): unknown {
  const isAtCutOff = order.ChkCutOff === true && order.hasCutOff === true;
  return isAtCutOff ? 'Cut-off price' : price(order.SelPrice) || 'At market';
}

function legs(order: Order, price: (amount: unknown) => unknown): [label: string, value: unknown][] {
  const isBracket = order.SelProduct === Constants.C_S_PRODUCTTYPE_BRACKET_ORDER_TXT;
  if (!isBracket && order.SelProduct !== Constants.C_S_PRODUCTTYPE_MP_TEXT) return [];
  return [
    ['SL trigger price', price(order.MPTriggerPrice)],
    ['SL price', price(order.MPPrice) || 'At market'],
    ['Profit order price', isBracket && price(order.ProfitOrderPrice)],
    ['SL jump price', isBracket && price(order.SLJumpPrice)],
    ['LTP jump price', isBracket && price(order.LTPJumpPrice)],
  ];
}
