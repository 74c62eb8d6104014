import { swapVerticalOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { type IndexScope, ROWS, SORT_DRAWER } from '../../Controllers/market/ctrl_Index';
import { dayFacts, fact } from '../../directives/dayFacts';
import { breadth, change, value } from '../../directives/indexRows';
import { scripRows } from '../../directives/scripRow';
import { addIcons, barButton, drawer, dropdown, titleBar } from '../../framework';
import type { Movement } from '../../Trading/market/indexDetails';
import type { fn_IndexDetails } from '../../Trading/market/indexRow';
import { SortBy } from '../watchlist/SortBy';
import { emptyList } from './movers';
import './Index.css';

addIcons({ swapVerticalOutline });

export const Index = (scope: IndexScope): TemplateResult => html`
  ${titleBar('Index', { end: barButton('Sort', 'swap-vertical-outline', scope.OpenSort) })}
  <ion-content>
    <div class="page" data-handle=${ROWS}>
      ${
        scope.IndexModel.ArrIndex.length > 0
          ? dropdown(scope.IndexModel, 'SelExchange', {
              data: scope.IndexModel.ArrIndex,
              changed: scope.changed,
              label: 'Index',
            })
          : nothing
      }
      ${scope.IndexModel.index ? header(scope, scope.IndexModel.index) : nothing} ${members(scope)}
    </div>
  </ion-content>
  ${drawer({ handle: SORT_DRAWER, side: 'bottom', title: 'Sort by', content: () => SortBy(scope) })}
`;

const MOVEMENTS: [Movement, string, string][] = [
  ['advances', 'Up', 'netpricegreen'],
  ['unchanged', 'Unchanged', ''],
  ['declines', 'Down', 'netpricered'],
];

function header(scope: IndexScope, row: fn_IndexDetails): TemplateResult {
  const { IndicesList, state } = scope.IndexModel;
  return html`<section class="card index-header">
    <div class="index-value">
      <strong>${value(row)}</strong>
      <button class="quiet" @click=${scope.chart}>Chart</button>
      ${change(row)}
    </div>
    ${dayFacts(row, fact('Previous close', row.ClosePrice))}
    ${state !== 'loading' && IndicesList.length === 0 ? nothing : movements(scope)}
  </section>`;
}

/** How the members move; a tap brings those that do so to the top. */
function movements(scope: IndexScope): TemplateResult {
  const { counts } = scope.IndexModel;
  return html`${counts ? breadth(counts.advances, counts.unchanged, counts.declines) : html`<span class="breadth"></span>`}
    <div class="movements">
      ${MOVEMENTS.map(
        ([movement, name, trend]) =>
          html`<button class=${trend} ?disabled=${!counts?.[movement]} @click=${() => scope.showFirst(movement)}>
            <strong>${counts?.[movement] ?? '–'}</strong> ${name}
          </button>`,
      )}
    </div>`;
}

function members(scope: IndexScope): unknown {
  const { IndicesList, index, state } = scope.IndexModel;
  if (IndicesList.length > 0) return scripRows(IndicesList, scope.rowActions, (row) => dayFacts(row));
  const none = index ? 'This index has no members here' : 'There are no indices here';
  return emptyList(state, none, () => void scope.IndexModel.Retry());
}
