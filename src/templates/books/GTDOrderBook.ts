import { filterOutline } from 'ionicons/icons';
import { html, type TemplateResult } from 'lit-html';
import { dayInWords } from '../../Common/dates';
import { type GTDOrderBookScope, TILL_DATE_FILTER } from '../../Controllers/books/ctrl_GTDOrderBook';
import { bookedNews } from '../../directives/bookedState';
import { inWords } from '../../directives/orderLabels';
import { pagedRows } from '../../directives/pagedRows';
import { records } from '../../directives/record';
import { addIcons, barButton, facts, placeholder, pullToRefresh, titleBar } from '../../framework';
import { isUnderWay } from '../../Trading/books/cancellation';
import { statusName } from '../../Trading/known/orderStatus';
import {
  isAtMarket,
  quantityAndPrice,
  quantityInWords,
  tradedQuantity,
} from '../../Trading/known/orderWords';
import type { TillDateRow } from '../../Trading/known/tillDateRecord';
import { groupDigits } from '../../Trading/scrips/prices';
import { hidingFilter, orderFilter } from './OrderFilter';
import { known, orderRecord, orNone } from './orderRows';

addIcons({ filterOutline });

export function GTDOrderBook(scope: GTDOrderBookScope): TemplateResult {
  const model = scope.GTDOrderBook;
  return html`${titleBar('GTD Order Book', {
    end: barButton('Filter', 'filter-outline', scope.toggleGTDFilter),
  })}
    <ion-content>
      ${pullToRefresh(scope, () => model.GetGTDOrderBook(), 'till-date orders')}
      ${hidingFilter(model.Filter, model.showAll)} ${bookedNews(model.OrdList)}
      <div class="page">
        ${pagedRows(scope, model.List, {
          rows: () =>
            model.FrontData.length > 0
              ? records(model.FrontData, (row) => {
                  const paid = model.paidFor(row);
                  return orderRecord(
                    row,
                    model,
                    () => opened(row, scope, paid),
                    () => termsOf(row, paid),
                  );
                })
              : html`<div class="card">${placeholder('empty', 'No such orders')}</div>`,
          empty: 'No till-date orders',
          failed: 'Your orders could not be loaded',
        })}
      </div>
    </ion-content>
    ${orderFilter(TILL_DATE_FILTER, model)}`;
}

/** Beside what has traded, "at" would name the price that was paid. */
const termsOf = (row: TillDateRow, paid: string | undefined) =>
  paid || tradedQuantity(row) === 0 || isAtMarket(row)
    ? quantityAndPrice(row, paid)
    : `${quantityInWords(row)}, limit ${groupDigits(row.Price)}`;

const opened = (row: TillDateRow, scope: GTDOrderBookScope, paid: string | undefined) => html`
  ${facts(
    ['Valid until', row.isPending ? dayInWords(known(row.OrderDate)) : '–'],
    paid && !isAtMarket(row) ? ['Limit', orNone(row.Price)] : ['Open', orNone(row.Pending_Qty)],
    ['Traded', orNone(row.QtyExe)],
    ['Traded before today', orNone(row.PreviousTradedQty)],
    ['Cancelled', orNone(row.QtyCancelled)],
    ['Order type', inWords(row.Order_Type)],
    ['Trigger', orNone(row.Trigger_Price)],
    ['Disclosed', orNone(row.Dis_Qty)],
    ['Product', inWords(row.Product_Type)],
    ['Entered', dayInWords(known(row.Order_Date))],
    ['Time', known(row.Time)],
    ['Order of today', row.ordStatus === '--' ? '–' : statusName(row.ordStatus)],
    ['Initiated from', known(row.Initiated_From)],
    ['Modified from', known(row.Modified_From)],
    ['Exc.Ord.No.', known(row.Exc_Ord_No)],
  )}
  ${row.isPending ? changes(row, scope) : ''}
  <div class="actions">
    ${
      row.GTD_Ord_Id === '--'
        ? ''
        : html`<button type="button" @click=${() => scope.getOrdSummary(row.GTD_Ord_Id)}>Day by day</button>`
    }
    <button type="button" @click=${() => scope.OrderActivity(row)}>Activity</button>
  </div>
`;

const changes = (row: TillDateRow, scope: GTDOrderBookScope) => {
  const isBusy = isUnderWay(row);
  return html`<div class="actions">
    <button type="button" ?disabled=${isBusy} @click=${() => scope.ModifyOrder(row)}>Modify</button>
    <button type="button" ?disabled=${isBusy} @click=${() => scope.WithdrawOrder(row)}>Withdraw</button>
  </div>`;
};
