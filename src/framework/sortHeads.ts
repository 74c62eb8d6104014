import { arrowDown, arrowUp } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { addIcons } from './icon';

addIcons({ arrowDown, arrowUp });

/** What a list is sorted by at the moment. */
export interface Sorting<Column> {
  by: Column;
  /** The smallest, the first letter or the oldest on top. */
  rises: boolean;
}

export interface SortHead<Column> {
  Name: string;
  Value: Column;
  /** How the first tap sorts: names rise, figures and days fall. */
  rises?: boolean;
}

/** First in the card of a list. A tap on a head sorts by it, a second one turns the order round. */
export const sortHeads = <Column>(
  sorting: Sorting<Column>,
  heads: readonly SortHead<Column>[],
  changed: (sorting: Sorting<Column>) => void,
): TemplateResult =>
  html`<div class="sort-heads" role="group" aria-label="Sort by">
    ${heads.map(({ Name, Value, rises = false }) => {
      const isChosen = Value === sorting.by;
      const sort = () => {
        sorting.rises = isChosen ? !sorting.rises : rises;
        sorting.by = Value;
        changed(sorting);
      };
      return html`<button type="button" aria-pressed=${isChosen} @click=${sort}>${Name}${isChosen ? arrow(sorting.rises) : nothing}</button>`;
    })}
  </div>`;

const arrow = (rises: boolean) =>
  html`<ion-icon name=${rises ? 'arrow-up' : 'arrow-down'} role="img" aria-label=${rises ? 'rising' : 'falling'}></ion-icon>`;
