import { html, type TemplateResult } from 'lit-html';
import { advice, callName } from '../../directives/advice';
import { pagedRows } from '../../directives/pagedRows';
import { record, records, titled } from '../../directives/record';
import type { ScreenScope } from '../../framework/types';
import type { fn_RecoHistoryViewModel } from '../../Trading/recommendations/history';

/** What the broker's analysts advise of the scrip: each step opens the order form. */
export const research = (scope: ScreenScope, model: fn_RecoHistoryViewModel): TemplateResult =>
  html`<div class="page">
    ${pagedRows(scope, model.List, {
      rows: (rows) =>
        records(rows, (row) =>
          record({
            name: titled(callName(row), row.sScripDesc),
            below: row.recoChild.map((leg) => advice(leg, () => void model.InvokeOrderEntry(leg, row))),
          }),
        ),
      empty: 'No recommendations',
      failed: 'The recommendations could not be loaded',
    })}
  </div>`;
