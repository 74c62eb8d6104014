import { html, type TemplateResult } from 'lit-html';
import type { ListPage, PagedList } from '../Common/pagedList';
import { endlessList, listAged, placeholder } from '../framework';
import type { ScreenScope } from '../framework/types';

export interface PagedRowsOptions<Row> {
  rows: (rows: readonly Row[]) => unknown;
  /** Which rows there are none of: "No trades today". */
  empty: unknown;
  /** "Your trades could not be loaded" */
  failed: unknown;
  /** Why the service has refused, in its own words; nothing where it has not. */
  refusal?: string;
}

/**
 * A paged list as it stands, last in what scrolls: its rows and what asks for more of them, or why there are none.
 * `pagedRows(scope, model.List, { rows: (rows) => ..., empty: 'No trades today', failed: 'Your trades could not be loaded' })`
 */
export function pagedRows<Row, Page extends ListPage>(
  scope: ScreenScope,
  list: PagedList<Row, Page>,
  { rows, empty, failed, refusal }: PagedRowsOptions<Row>,
): TemplateResult {
  const more = () => list.more();
  if (list.rows.length > 0)
    return html`${rows(list.rows)}
      ${
        list.isAged
          ? listAged(() => void more(), refusal || undefined)
          : endlessList(scope, {
              more: () => list.hasMore,
              next: () => list.next(),
              shown: () => list.rows.length,
              lost: () => list.state === 'failed',
            })
      }`;
  if (list.state === 'empty') return html`<div class="card">${placeholder('empty', empty)}</div>`;
  if (list.state === 'failed')
    return html`<div class="card">
      ${placeholder('failed', refusal || failed, { text: 'Try again', run: () => void more() })}
    </div>`;
  return html`<div class="card">${placeholder('loading')}</div>`;
}
