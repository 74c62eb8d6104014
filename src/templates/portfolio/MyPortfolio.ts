import { refreshOutline, searchOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { Global } from '../../Common/Global';
import type { MyPortfolioScope } from '../../Controllers/portfolio/ctrl_MyPortfolio';
import { gain } from '../../directives/gain';
import { onward, record, titled } from '../../directives/record';
import { addIcons, barButton, facts, listEnd, pair, pullToRefresh, summary, titleBar } from '../../framework';
import type { TopPositions } from '../../Trading/portfolio/topPositions';
import { rupees, signed, signedRupees } from '../../Trading/scrips/amounts';
import { contractOnExchange } from '../../Trading/scrips/contractNames';
import { amount, holdings } from './holdings';
import './MyPortfolio.css';

addIcons({ refreshOutline, searchOutline });

export const MyPortfolio = (scope: MyPortfolioScope): TemplateResult => html`
  ${titleBar('Portfolio', {
    end: html`${barButton('Reload', 'refresh-outline', () => void scope.ReloadPortFolio())}
      ${barButton('Search', 'search-outline', scope.openLookUp)}`,
  })}
  <ion-content>
    ${pullToRefresh(scope, scope.ReloadPortFolio, 'portfolio')}
    <div class="page">${worth(scope)} ${counts(scope)} ${holdings(scope)}</div>
  </ion-content>
`;

function worth(scope: MyPortfolioScope): TemplateResult {
  const { PortfolioData: model } = scope;
  const { PortfolioValue: value, Worth: worth, Figures: figures } = model;
  const earned = (label: string, sum: number | undefined, share: number | undefined) =>
    [
      label,
      sum === undefined ? '–' : gain(sum, signedRupees(sum)),
      share === undefined ? '–' : gain(share, `${signed(share)}%`),
    ] as const;
  return summary({
    label: 'Shares and free money',
    figure: value === undefined ? '–' : rupees(value),
    below: html`${pair(
      earned('Today', worth?.DaysGainLoss, worth?.DaysGainLossPercentage),
      earned('Total gain', worth?.TotalGainLoss, worth?.TotalGainLossPercentage),
    )}
    ${facts(['Shares', amount(worth?.Stocks)], ['Free funds', amount(figures?.FundsAvailable)], ['Margin in use', amount(figures?.Margin)])}
    ${
      model.Summary.state === 'failed'
        ? listEnd('Your funds could not be loaded', {
            text: 'Try again',
            run: () => void model.Summary.more(),
          })
        : nothing
    }
    <div class="actions">
      <button @click=${scope.FundTransfer}>Add money</button>
      ${Global.User.SIBMapped === 'ON' ? nothing : html`<button @click=${scope.WithdrawCash}>Withdraw</button>`}
      <button @click=${scope.GoFundsView}>Funds view</button>
    </div>`,
  });
}

function counts(scope: MyPortfolioScope): TemplateResult {
  const figures = scope.PortfolioData.Figures;
  const { TotalOrders = 0, PendinOrders = 0, ExecutedOrders = 0, CancelledOrders = 0 } = figures ?? {};
  // rejected ones, and those on their way, which he must not take for rejected
  const others = Math.max(0, TotalOrders - PendinOrders - ExecutedOrders - CancelledOrders);
  const counted = (...parts: [count: number | undefined, word: string][]) =>
    parts
      .filter(([count]) => count)
      .map(([count, word]) => `${count} ${word}`)
      .join(' · ');
  return html`<section class="card">
    ${onward({
      name: 'Orders',
      about: counted(
        [PendinOrders, 'pending'],
        [ExecutedOrders, 'executed'],
        [CancelledOrders, 'cancelled'],
        [others, 'other'],
      ),
      figure: figures?.TotalOrders ?? '–',
      open: scope.OrderBook,
    })}
    ${onward({
      name: 'Price alerts',
      about: counted(
        [figures?.ActiveAlerts, 'pending'],
        [figures?.TriggeredAlerts, 'triggered'],
        [figures?.CancelledAlerts, 'cancelled'],
      ),
      figure: figures?.TotalAlerts ?? '–',
      open: scope.RedirectAlert,
    })}
    <div class="open-positions" role="list">${positions(scope)}</div>
  </section>`;
}

function positions(scope: MyPortfolioScope): TemplateResult {
  const { TopPositions: top, NetPoss } = scope.PortfolioData;
  const { profits, losses, even, unjudged, MTM } = top;
  const judged = profits + losses + even;
  const open = judged + unjudged;
  const none = { loading: '', failed: 'Could not be loaded', shown: 'None', empty: 'None' }[
    NetPoss.List.state
  ];
  const about = [
    profits > 0 ? `${profits} with a profit` : '',
    losses > 0 ? `${losses} with a loss` : '',
    even > 0 ? `${even} at break-even` : '',
    unjudged > 0 ? `${unjudged} without a price` : '',
  ].filter(Boolean);
  return record({
    name: titled('Open positions', open > 0 ? about.join(', ') : none),
    figure: judged > 0 ? gain(MTM) : '–',
    ...(judged > 0 && { note: 'since purchase' }),
    ...(open > 0
      ? {
          isOpen: scope.showsPositions,
          tap: () => {
            scope.showsPositions = !scope.showsPositions;
          },
        }
      : {}),
    opened: () =>
      html`${topList('Most profitable', top.ProfitPostion)} ${topList('Losing', top.LoosePostion)}`,
    below:
      open > 0
        ? html`<div class="actions">
            <button @click=${() => scope.closePositions('LOSS')}>Close losing</button>
            <button @click=${() => scope.closePositions('PROFIT')}>Close profitable</button>
            <button @click=${() => scope.closePositions('ALL')}>Close all</button>
          </div>`
        : nothing,
  });
}

const topList = (title: string, positions: TopPositions['ProfitPostion']) =>
  positions.length === 0
    ? nothing
    : html`<div role="group" aria-label=${title}>
        ${positions.map(
          ([{ ScripDetail }, MTM]) =>
            html`<div class="plain"><span>${contractOnExchange(ScripDetail)}</span>${gain(MTM)}</div>`,
        )}
      </div>`;
