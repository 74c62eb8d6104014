import { html, type TemplateResult } from 'lit-html';
import type { MarketScope } from '../../Controllers/market/ctrl_Market';
import { indexRow } from '../../directives/indexRows';
import { pagedRows } from '../../directives/pagedRows';
import { titleBar } from '../../framework';

export const Market = (scope: MarketScope): TemplateResult => html`
  ${titleBar('Market')}
  <ion-content>
    <div class="page">
      ${pagedRows(scope, scope.IndicesObj.List, {
        rows: () => html`<div class="card" role="list">${scope.IndicesObj.IDXScripList.map(indexRow)}</div>`,
        empty: 'Nothing to watch yet',
        failed: 'The market could not be loaded',
      })}
    </div>
  </ion-content>
`;
