import { html, type TemplateResult } from 'lit-html';
import type { GTDSummaryScope } from '../../Controllers/books/ctrl_GTDSummary';
import { isNone, sideWord } from '../../directives/orderLabels';
import { pagedRows } from '../../directives/pagedRows';
import { oneOpen, record, records, titled } from '../../directives/record';
import { facts, pullToRefresh, titleBar } from '../../framework';
import {
  dayKey,
  type fn_GTDOrderSummaryViewModel,
  type TillDateDay,
} from '../../Trading/books/tillDateSummary';
import { statusName } from '../../Trading/known/orderStatus';
import { groupDigits } from '../../Trading/scrips/prices';
import { orNone } from './orderRows';

export const GTDSummary = (scope: GTDSummaryScope): TemplateResult => {
  const model = scope.GTDOrderSummary;
  return html`${titleBar('GTD Summary')}
    <ion-content>
      ${pullToRefresh(scope, () => model.GetGTDOrdSummay(), 'days')}
      <div class="page">
        ${pagedRows(scope, model.List, {
          rows: (days) => records(days, (day) => dayRecord(day, model)),
          empty: 'Nothing is known of this order yet',
          failed: 'The days of this order could not be loaded',
        })}
      </div>
    </ion-content>`;
};

function priceOf(day: TillDateDay, { isAtMarket, paidOn }: fn_GTDOrderSummaryViewModel): string {
  const paid = paidOn(day);
  if (paid) return `at ${groupDigits(paid)}`;
  return isAtMarket || isNone(day.Price) ? 'at market' : `limit ${groupDigits(day.Price)}`;
}

const dayRecord = (day: TillDateDay, model: fn_GTDOrderSummaryViewModel) =>
  record({
    side: sideWord(day.Buy_Sell),
    name: titled(day.Date, [day.Symbol, day.Exch].filter(Boolean).join(' · ')),
    figure: `${groupDigits(day.QtyExe || '0')} traded`,
    note: priceOf(day, model),
    ...oneOpen(model, 'openDay', dayKey(day)),
    opened: () =>
      facts(
        ['Order of this day', statusName(day.Status)],
        ['Whole order', `${orNone(day.TotalQty)}, ${statusName(day.GTDOrdStatus).toLowerCase()}`],
        ['Traded before', orNone(day.PrevTradedQty)],
        ['Open', orNone(day.QtyOpen)],
        ['Limit', model.isAtMarket ? '–' : orNone(day.Price)],
        ['Time', day.OrderEntryTime || '–'],
        ['Series', day.Series || '–'],
        ['Exc.Ord.No.', day.ExchOrdNo || '–'],
        ['Client order no.', day.ClientOrdNo || '–'],
        ['GTD order', day.GTDOrderId || '–'],
      ),
  });
