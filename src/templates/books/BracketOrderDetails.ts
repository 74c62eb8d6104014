import { html, nothing, type TemplateResult } from 'lit-html';
import { enteredNumber } from '../../Common/numbers';
import type { RowScope } from '../../Controllers/books/orderTab';
import { bookedState } from '../../directives/bookedState';
import { inWords, sideWord } from '../../directives/orderLabels';
import { scripDetail } from '../../directives/scripDetail';
import { facts, sentenceCase } from '../../framework';
import type { OrderRow } from '../../Trading/known/orderRecord';
import { quantityAndPrice } from '../../Trading/known/orderWords';
import { groupDigits } from '../../Trading/scrips/prices';
import { known } from './orderRows';

/** The legs of a bracket order, with all that the book knows of each. */
export const BracketOrderDetails = ({ row, TradeBook }: RowScope): TemplateResult => html`
  <div class="plain">${scripDetail(row.ScriptName)}</div>
  ${row.BracketOrderData.map((each) => leg(each, TradeBook?.tradedAt(each)))}
`;

const leg = (row: OrderRow, paid?: string) => html`
  <div class="plain">
    <strong>${row.LegIndicatorText}</strong>${bookedState(row)}
    <span>${sideWord(row.Buy_Sell)} ${quantityAndPrice(row, paid)}</span>
  </div>
  ${facts(
    [sentenceCase('Pending Qty'), groupDigits(row.Pending_Qty)],
    ['Exc.Ord.No.', known(row.Exc_Ord_No)],
    [sentenceCase('Bracket Order Status'), inWords(row.bracketOrderStatus)],
    [sentenceCase('Initiated From'), known(row.Initiated_From)],
    [sentenceCase('Modified From'), known(row.Modified_From)],
    ...(enteredNumber(row.Trigger_Price) > 0
      ? ([[sentenceCase('Trigger Price'), groupDigits(row.Trigger_Price)]] as const)
      : []),
  )}
  ${row.Reason ? html`<p class="reason">${row.Reason}</p>` : nothing}
`;
