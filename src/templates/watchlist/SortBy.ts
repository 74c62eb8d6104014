import { html, type TemplateResult } from 'lit-html';
import type { SortColumn, SortOrder } from '../../Trading/watchlist/sorting';
import './SortBy.css';

const COLUMNS: [SortColumn, string][] = [
  [1, 'Symbol'],
  [2, 'Last price'],
  [3, 'Change'],
];

const ORDERS: [SortOrder, string][] = [
  ['ASC', 'Ascending'],
  ['DESC', 'Descending'],
];

function choice<T>(entries: [T, string][], chosen: T, choose: (value: T) => void): TemplateResult {
  return html`<div class="choice">
    ${entries.map(
      ([value, text]) =>
        html`<button aria-pressed=${value === chosen} @click=${() => choose(value)}>${text}</button>`,
    )}
  </div>`;
}

/** The sort that the client is choosing, and what applies it. */
export interface SortScope {
  SortColumnProperty: SortColumn;
  SortColumnOrder: SortOrder;
  SortColumn(): void;
}

/** What the rows of a list are sorted by. */
export const SortBy = (scope: SortScope): TemplateResult => html`<div class="sort-by">
  ${choice(COLUMNS, scope.SortColumnProperty, (column) => {
    scope.SortColumnProperty = column;
  })}
  ${choice(ORDERS, scope.SortColumnOrder, (order) => {
    scope.SortColumnOrder = order;
  })}
  <button class="main" @click=${scope.SortColumn}>Sort</button>
</div>`;
