import { html, nothing, type TemplateResult } from 'lit-html';
import { dayInWords, formatDate, inIndia } from '../../Common/dates';
import type { OrderBookScope } from '../../Controllers/books/ctrl_OrderBook';
import type { OrderActions } from '../../Controllers/books/orderTab';
import { bookedNews, bookedState } from '../../directives/bookedState';
import { inWords, isNone, productNote, sideWord } from '../../directives/orderLabels';
import { pagedRows } from '../../directives/pagedRows';
import { leg, oneOpen, record, records } from '../../directives/record';
import { scripDetail } from '../../directives/scripDetail';
import { endlessList, facts, placeholder, pullToRefresh } from '../../framework';
import { isUnderWay } from '../../Trading/books/cancellation';
import { canCancel, canConvert, canExit, canModify, type OrderRow } from '../../Trading/known/orderRecord';
import { countsAsPending } from '../../Trading/known/orderStatus';
import { isAtMarket, quantityAndPrice } from '../../Trading/known/orderWords';
import { groupDigits } from '../../Trading/scrips/prices';
import { hidingFilter } from './OrderFilter';
import './orderRows.css';

/** The order book's own page. */
export function orders(scope: OrderBookScope): TemplateResult {
  const model = scope.OrderBookData;
  return html`${pullToRefresh(scope, () => model.Refresh(), 'orders')} ${hidingFilter(model.Filter, model.showAll)}
    ${bookedNews(model.OrdList)}
    <div class="page">
      ${pagedRows(scope, model.List, {
        rows: () =>
          model.FrontData.length > 0
            ? records(model.ItemsToDisplay, (row) =>
                orderRecord(
                  row,
                  model,
                  () => html`${details(row, scope.TradeBook.tradedAt(row))} ${offered(row, scope)}`,
                  (each) => quantityAndPrice(each, scope.TradeBook.tradedAt(each)),
                ),
              )
            : html`<div class="card">${placeholder('empty', 'No such orders today')}</div>`,
        empty: 'No orders today',
        failed: 'Your orders could not be loaded',
      })}
      ${endlessList(scope, {
        more: () => !model.noMoreItemsAvailable,
        next: model.LoadMore,
        shown: () => model.ItemsToDisplay.length,
      })}
    </div>`;
}

/** In the title bar: there it neither moves a row nor covers one. */
export function newOrders({ OrderBookData: { newOrders: count, showNew } }: OrderBookScope): TemplateResult {
  const show = ({ currentTarget }: Event) => {
    showNew();
    (currentTarget as Element).closest('.screen')?.querySelector('.slide:not([inert])')?.scrollTo({ top: 0 });
  };
  return html`<span class="new-rows" role="status">${
    count === 0
      ? nothing
      : html`<button type="button" class="main" @click=${show}>
          ${count} new ${count === 1 ? 'order' : 'orders'}
        </button>`
  }</span>`;
}

/** An order of any book, with its reason and its legs. `holder.openOrder` keeps which one is open. */
export const orderRecord = (
  row: OrderRow,
  holder: { openOrder: string | undefined },
  opened: () => unknown,
  terms: (row: OrderRow) => string,
): TemplateResult =>
  record({
    key: row.orderGatewayID,
    side: sideWord(row.Buy_Sell),
    name: scripDetail(row.ScriptName, { note: noteOf(row) }),
    figure: bookedState(row),
    note: terms(row),
    below: html`${row.Reason ? html`<p class="reason">${row.Reason}</p>` : nothing} ${row.BracketOrderData.map((each) => shortLeg(each, terms(each)))}`,
    ...oneOpen(holder, 'openOrder', row.orderGatewayID),
    opened,
  });

/** Exchanges have states without a word of ours, like "FROZEN": such an order still stands. */
const isPending = ({ Status }: OrderRow) => countsAsPending(Status);

/** Without a word a stop loss looks like an order that the market has passed by. */
function noteOf(row: OrderRow): string | undefined {
  const waits = isPending(row) && !isNone(row.Trigger_Price) && row.Trigger_Price !== '--';
  return [productNote(row), waits && 'Stop loss'].filter(Boolean).join(' · ') || undefined;
}

const shortLeg = (row: OrderRow, terms: string) =>
  leg(row.LegIndicatorText, `${sideWord(row.Buy_Sell)} ${terms}`, bookedState(row));

/** Books write "--" for what they do not know. */
export const known = (text: string): string => (text === '--' ? '–' : text);

/** Servers write "none" as 0, too. */
export const orNone = (figure: string) => (isNone(figure) || figure === '--' ? '–' : groupDigits(figure));

/** An after-market order of yesterday evening still stands in the book of today. */
function timeOf({ Time, Order_Date }: OrderRow): string {
  const day = /^\d\d [A-Z][a-z]{2}(?= \d{4}$)/.exec(dayInWords(Order_Date.trim()))?.[0];
  return !day || day === formatDate(inIndia(), 'dd mmm') ? known(Time) : `${day}, ${known(Time)}`;
}

/** Their number stays when the price comes at which it has traded: the buttons below may not move under a finger. */
function details(row: OrderRow, paid?: string): TemplateResult {
  const pending = isPending(row) ? orNone(row.Pending_Qty) : '–';
  return facts(
    ['Order type', inWords(row.Order_Type)],
    ['Validity', inWords(row.Validity)],
    paid && !isAtMarket(row) ? ['Limit', orNone(row.Price)] : ['Pending', pending],
    ['Time', timeOf(row)],
    ['Disclosed', orNone(row.Dis_Qty)],
    ['Trigger', orNone(row.Trigger_Price)],
    ['Product', inWords(row.Product_Type)],
    ['Exc.Ord.No.', known(row.Exc_Ord_No)],
  );
}

/** What changes the order waits for a request that is on its way. */
function offered(row: OrderRow, actions: OrderActions): TemplateResult[] {
  const isBusy = isUnderWay(row);
  const button = (text: string, run: (row: OrderRow) => void, waits = isBusy) =>
    html`<button type="button" ?disabled=${waits} @click=${() => run(row)}>${text}</button>`;
  const changes = [
    canModify(row) && button('Modify', actions.ModifyOrder),
    canCancel(row) && button('Cancel', actions.CancelOrder),
    canExit(row) && button('Exit', actions.Exit),
    canConvert(row) && button('Convert', actions.PositionConversion),
  ].filter((offer) => offer !== false);
  const activity = button('Activity', actions.OrderActivity, false);
  const legs = button('Legs', actions.ShowBODetails, false);
  const lines = row.BracketOrderData.length > 0 ? [changes, [activity, legs]] : [[...changes, activity]];
  return lines.filter(({ length }) => length > 0).map((line) => html`<div class="actions">${line}</div>`);
}
