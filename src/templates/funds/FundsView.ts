import { refreshOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import type { FundsViewScope } from '../../Controllers/funds/ctrl_RptFV';
import { pagedRows } from '../../directives/pagedRows';
import { addIcons, barButton, facts, listEnd, pullToRefresh, summary, titleBar } from '../../framework';
import { ifNumber, rupees } from '../../Trading/scrips/amounts';
import { productBalance } from './balances';

addIcons({ refreshOutline });

export const FundsView = (scope: FundsViewScope): TemplateResult => {
  const { FVModel: model } = scope;
  return html`
    ${titleBar('Funds view', { end: barButton('Reload', 'refresh-outline', () => void model.refresh()) })}
    <ion-content>
      ${pullToRefresh(scope, () => model.refresh(), 'funds')}
      <div class="page">
        ${limits(scope)}
        ${pagedRows(scope, model.Balances, {
          rows: (rows) => html`<div class="card" role="list">${rows.map(productBalance)}</div>`,
          empty: 'No funds yet',
          failed: 'Your balances could not be loaded',
        })}
      </div>
    </ion-content>
    <div class="order-submit in-reach" role="contentinfo">
      <button class="main" @click=${() => scope.redirectOn('TF')}>Transfer funds</button>
    </div>
  `;
};

function limits({ FVModel: { Limits } }: FundsViewScope): TemplateResult {
  const [first, ...others] = Limits.rows;
  return summary({
    label: first?.period ? `Available · ${first.period}` : 'Available',
    figure: first ? ifNumber(first.amount, rupees) : '–',
    below: html`${others.length > 0 ? facts(...others.map(({ period, amount }) => [period, amount] as const)) : nothing}
    ${
      Limits.state === 'failed'
        ? listEnd('Your limits could not be loaded', { text: 'Try again', run: () => void Limits.more() })
        : nothing
    }`,
  });
}
