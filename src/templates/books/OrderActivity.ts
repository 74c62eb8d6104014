import { html, type TemplateResult } from 'lit-html';
import type { RowScope } from '../../Controllers/books/orderTab';
import { isNone } from '../../directives/orderLabels';
import { scripDetail } from '../../directives/scripDetail';
import { statusName } from '../../Trading/known/orderStatus';
import { groupDigits } from '../../Trading/scrips/prices';

/** The states of one order, the oldest first. */
export const OrderActivity = ({ row, Activity }: RowScope): TemplateResult => html`
  <div class="plain">${scripDetail(row.ScriptName)}</div>
  ${Activity.map(
    ({ Ord_Status, Ord_Oty, Ord_Price }) => html`<div class="plain">
      <strong>${statusName(Ord_Status)}</strong>
      <span class="number">${groupDigits(Ord_Oty)} at ${isNone(Ord_Price) ? 'market' : groupDigits(Ord_Price)}</span>
    </div>`,
  )}
`;
