import { html, nothing, type TemplateResult } from 'lit-html';
import type { ScannerScope } from '../../Controllers/market/ctrl_Scanner';
import { pagedRows } from '../../directives/pagedRows';
import { scripRows } from '../../directives/scripRow';
import { choice, pills, placeholder, pullToRefresh, titleBar } from '../../framework';

export const Scanner = (scope: ScannerScope): TemplateResult => html`
  ${titleBar('Scanners')}
  <ion-content>
    ${scope.Scanner.isOffered ? lists(scope) : placeholder('empty', 'Scanners are not available')}
  </ion-content>
`;

function lists(scope: ScannerScope): TemplateResult {
  const { Scanner: model } = scope;
  return html`${pullToRefresh(scope, model.Refresh)}
    <div class="page">
      ${pills({ label: 'List', values: model.scans, chosen: model.scan, choose: (scan) => model.choose({ scan }) })}
      ${
        model.markets.length > 1
          ? choice({
              label: 'Exchange',
              values: model.markets,
              chosen: model.segment,
              choose: (segment) => model.choose({ segment }),
            })
          : nothing
      }
      ${pagedRows(scope, model.List, {
        rows: () => scripRows(model.List.rows, scope.rowActions, undefined, ({ note }) => note || 'Equity'),
        empty: 'No shares in this list today',
        failed: 'This list could not be loaded',
      })}
    </div>`;
}
