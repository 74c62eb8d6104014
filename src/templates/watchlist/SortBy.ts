import { html, type TemplateResult } from 'lit-html';
import { choice, chosenIn } from '../../framework';
import type { SortColumn, SortOrder } from '../../Trading/watchlist/sorting';

const COLUMNS: { Name: string; Value: SortColumn }[] = [
  { Name: 'Symbol', Value: 1 },
  { Name: 'Last price', Value: 2 },
  { Name: 'Change', Value: 3 },
];

const ORDERS: { Name: string; Value: SortOrder }[] = [
  { Name: 'Ascending', Value: 'ASC' },
  { Name: 'Descending', Value: 'DESC' },
];

/** The sort that the client is choosing, and what applies it. */
export interface SortScope {
  SortColumnProperty: SortColumn;
  SortColumnOrder: SortOrder;
  SortColumn(): void;
}

/** What the rows of a list are sorted by. */
export const SortBy = (scope: SortScope): TemplateResult => html`<div class="sheet">
  ${choice({
    label: 'Sort by',
    values: COLUMNS,
    ...chosenIn(scope, 'SortColumnProperty'),
  })}
  ${choice({
    label: 'Order',
    values: ORDERS,
    ...chosenIn(scope, 'SortColumnOrder'),
  })}
  <button class="main" @click=${scope.SortColumn}>Sort</button>
</div>`;
