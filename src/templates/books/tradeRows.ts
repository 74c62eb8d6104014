/*
 * Lists the trades of the day, grouped by order, where a row opens to show the single trades
 * behind it. The pull to refresh, the rows and the endless list all work on the one model in
 * `scope.TradeBook`, which also remembers the open row. The order book and the trade book screen
 * share this page and differ only in the optional mark.
 */
import { html, type TemplateResult } from 'lit-html';
import type { TradeTabScope } from '../../Controllers/books/tradeTab';
import { inWords, productNote, sideWord } from '../../directives/orderLabels';
import { pagedRows } from '../../directives/pagedRows';
import { oneOpen, record, records } from '../../directives/record';
import { scripDetail } from '../../directives/scripDetail';
import { endlessList, facts, pullToRefresh } from '../../framework';
import type { ScreenScope } from '../../framework/types';
import { countsLots, shownQuantity } from '../../Trading/exchange/lotSizes';
import type { TradeGroup, TradeRow } from '../../Trading/known/tradeRecord';
import { groupDigits } from '../../Trading/scrips/prices';
import { known } from './orderRows';

type Drawn = (group: TradeGroup) => unknown;

/** The trades of the day, one row for each order. `mark` stands before its name. */
export function trades(scope: ScreenScope & TradeTabScope, mark?: Drawn): TemplateResult {
  const model = scope.TradeBook;
  // `GetTradeBook` is called on the model and keeps its `this`; `LoadMore` is passed on bare
  // below, so it has to work without one.
  return html`${pullToRefresh(scope, () => model.GetTradeBook(), 'trades')}
    <div class="page">
      ${pagedRows(scope, model.List, {
        rows: () => records(model.ItemsToDisplay, (group) => tradeRecord(group, model, mark)),
        empty: 'No trades today',
        failed: 'Your trades could not be loaded',
      })}
      ${endlessList(scope, {
        more: () => !model.noMoreItemsAvailable,
        next: model.LoadMore,
        shown: () => model.ItemsToDisplay.length,
      })}
    </div>`;
}

/**
 * Serves a whole group as well as a single trade. The market segment of the scrip decides whether
 * the quantity is counted in lots.
 */
const traded = ({ Qty, ScriptName }: TradeRow) =>
  shownQuantity(Qty, countsLots(ScriptName.ScripDet.MktSegId));

/**
 * The model itself is the `holder`, so the open row is kept under its exchange order number and
 * outlives a new rendering of the list.
 */
const tradeRecord = (group: TradeGroup, holder: { openOrder: string | undefined }, mark?: Drawn) =>
  record({
    side: sideWord(group.Buy_Sell),
    name: html`${mark?.(group)}${scripDetail(group.ScriptName, { note: productNote(group) })}`,
    figure: traded(group),
    note: `at ${groupDigits(group.Price)}`,
    ...oneOpen(holder, 'openOrder', group.Exc_Ord_No),
    // A function, so that the details are built when the record asks for them and not with the
    // list.
    opened: () => html`
      ${facts(['Exc.Ord.No.', known(group.Exc_Ord_No)], ['Product', inWords(group.Product_Type)], ['Initiated from', known(group.Initiated_By)], ['Modified from', known(group.Modified_By)])}
      ${group.SimilarOrder.map(single)}
    `,
  });

const single = (trade: TradeRow) => html`<div class="plain">
  <span>${traded(trade)} at ${groupDigits(trade.Price)}</span><span class="number">${trade.Time}</span>
  <small>Trade no. ${trade.Trade_No}</small>
</div>`;
