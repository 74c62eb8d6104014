import { searchOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { Global } from '../../Common/Global';
import { LAST_ROWS, type MarketMainScope, SLIDES } from '../../Controllers/market/ctrl_MarketMain';
import { gain } from '../../directives/gain';
import { indexCard, indexRow, value } from '../../directives/indexRows';
import { scripRows } from '../../directives/scripRow';
import {
  addIcons,
  barButton,
  dropdown,
  endlessList,
  markup,
  placeholder,
  slideBox,
  titleBar,
} from '../../framework';
import type { fn_IndicesModel } from '../../Trading/market/indices';
import { rupees, signedRupees, withSign } from '../../Trading/scrips/amounts';
import type { fn_MWData } from '../../Trading/watchlist/priceRows';
import { marketNews } from '../news/marketNews';
import { emptyList, GAINERS, MOST_ACTIVE, moversCard } from './movers';
import './MarketMain.css';

addIcons({ searchOutline });

export const MarketMain = (scope: MarketMainScope): TemplateResult => html`
  ${titleBar('Markets', { start: 'menu', end: barButton('Search', 'search-outline', scope.openLookUp) })}
  ${slideBox({
    handle: SLIDES,
    tabs: ['Overview', 'Market', 'News'],
    moved: scope.moved,
    pages: [() => overview(scope), () => market(scope), () => marketNews(scope, scope.MarketModel.NewsModel)],
  })}
`;

const SHOWN_HOLDINGS = 3;

const overview = (scope: MarketMainScope) => html`<div class="page">
  ${cards(scope)} ${strip(scope)} ${Global.User.QCToken === '' ? invitation(scope) : holdings(scope)}
  ${lastVisited(scope)}
</div>`;

/** The client's news, side by side. */
function cards({ MarketModel }: MarketMainScope): unknown {
  const { InfoData, isLoading } = MarketModel.Cards;
  if (InfoData.length === 0)
    return isLoading ? html`<div class="info-cards"><div class="card"></div></div>` : nothing;
  return html`<div class="info-cards" role="list" tabindex="0">
    ${InfoData.map(
      ({ title, data }) =>
        html`<div class="card" role="listitem"><small class="muted">${title}</small><p>${markup(data)}</p></div>`,
    )}
  </div>`;
}

function strip({ MarketModel }: MarketMainScope): unknown {
  const model = MarketModel.DefIndiceM;
  const { BlockPrimaryScripList: primary, BlockSecondaryScripList: secondary } = model;
  if (primary.length === 0) {
    if (model.List.state === 'empty') return nothing;
    if (model.List.state === 'loading') return waitingStrip;
    return placeholder('failed', 'The indices could not be loaded', {
      text: 'Try again',
      run: () => void model.FetchIndexInfoData(),
    });
  }
  return html`<div class="primary">${primary.map(indexCard)}</div>
    ${secondary.length > 0 ? html`<div class="card" role="list">${secondary.map(indexRow)}</div>` : nothing}`;
}

/** The indices come a moment later: what stands below them has its place already. */
const waitingStrip = html`<div class="primary" aria-busy="true">
    <div class="card index-card"></div>
    <div class="card index-card"></div>
  </div>
  <div class="card waiting-rows">${placeholder('loading')}</div>`;

const invitation = (scope: MarketMainScope) => html`<section class="card invitation">
  <p>Log in to see your holdings and to trade.</p>
  <button class="main" @click=${scope.login}>Log in</button>
</section>`;

function holdings(scope: MarketMainScope): TemplateResult {
  const model = scope.MarketModel.MyHoldModel;
  const { CurrentValue, TodaysChange, MWScripList: rows } = model;
  // the client may hold shares of exchanges that his broker does not let him follow
  const areHidden = model.List.state === 'empty' && CurrentValue > 0;
  return html`<section class="card">
    <div class="head">
      <h2>My holdings</h2>
      ${rows.length > 0 ? html`<button class="quiet" @click=${() => model.ViewHolding()}>View all</button>` : nothing}
    </div>
    ${
      rows.length > 0 || areHidden
        ? html`<div class="plain worth">
              <span><small>Current value</small><strong>${rupees(CurrentValue)}</strong></span>
              <span class="number">
                <small>Today</small>
                <strong>${gain(TodaysChange, signedRupees(TodaysChange))}</strong>
              </span>
            </div>
            ${
              areHidden
                ? html`<p class="none muted">Their prices are not shown here.</p>`
                : scripRows(rows.slice(0, SHOWN_HOLDINGS), scope.holdingActions)
            }`
        : emptyList(model.List.state, 'You hold no shares yet', () => void model.GetMyHoldingScrip())
    }
  </section>`;
}

function lastVisited(scope: MarketMainScope): TemplateResult {
  const rows: readonly fn_MWData[] = scope.MarketModel.LVModel.MWScripList;
  return html`<section class="card" data-handle=${LAST_ROWS}>
    <div class="head"><h2>Last visited</h2></div>
    ${
      rows.length > 0
        ? scripRows(rows, scope.visitedActions)
        : html`<p class="none muted">Scrips that you look up appear here.</p>`
    }
  </section>`;
}

const market = (scope: MarketMainScope) => html`<div class="page">
    ${moversCard(scope.MarketModel.TPGModel, GAINERS, scope.rowActions)}
    ${moversCard(scope.MarketModel.MASVModel, MOST_ACTIVE, scope.rowActions)} ${indices(scope)}
  </div>
  ${endlessList(scope, {
    more: () => !scope.MarketModel.IndicesModel.noMoreItemsAvailable,
    next: () => scope.MarketModel.IndicesModel.LoadMore(),
    shown: () => scope.MarketModel.IndicesModel.ItemsToDisplay.length,
  })}`;

function indices({ MarketModel }: MarketMainScope): TemplateResult {
  const model = MarketModel.IndicesModel;
  return html`<section class="card">
    <div class="head">
      <h2>Indices</h2>
      ${
        model.ddData.length > 1
          ? dropdown(model, 'SelectedExc', {
              data: model.ddData,
              changed: () => void model.OnIndicesChange(),
              label: 'Indices of',
            })
          : nothing
      }
    </div>
    ${model.IsIndianIndices ? indianIndices(model) : worldIndices(model)}
  </section>`;
}

function indianIndices(model: fn_IndicesModel): unknown {
  if (model.ItemsToDisplay.length > 0)
    return html`<div role="list">${model.ItemsToDisplay.map(indexRow)}</div>`;
  return emptyList(model.List.state, 'No indices', () => void model.GetIndexDetails());
}

function worldIndices(model: fn_IndicesModel): unknown {
  const rows = model.GlobalIndicesListFiltered;
  if (rows.length === 0)
    return emptyList(model.worldState, 'No values of these indices yet', () => void model.OnIndicesChange());
  return rows.map(
    (row) => html`<div class="plain">
      <strong>${row.Name}</strong><strong class="number">${value(row)}</strong>
      <small></small><small class="number ${row.LTPTrend}">${Number(row.LTP) === 0 ? '' : `${withSign(row.NetChangeInRs)} ${withSign(row.PercNetChange)}`}</small>
    </div>`,
  );
}
