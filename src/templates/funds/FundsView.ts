import { refreshOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import type { FundsViewScope } from '../../Controllers/funds/ctrl_RptFV';
import { pagedRows } from '../../directives/pagedRows';
import { oneOpen, record, records, titled } from '../../directives/record';
import { addIcons, barButton, facts, listEnd, pullToRefresh, summary, titleBar } from '../../framework';
import type { ProductBalance } from '../../PaymentGateway/balances';
import { ifNumber, rupees } from '../../Trading/helpers/amounts';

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
          rows: (rows) => records(rows, (row) => balance(scope, row)),
          empty: 'No funds yet',
          failed: 'Your balances could not be loaded',
        })}
      </div>
    </ion-content>
    <ion-footer>
      <div class="order-submit">
        <button class="main" @click=${() => scope.redirectOn('TF')}>Transfer funds</button>
      </div>
    </ion-footer>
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

const balance = ({ FVModel }: FundsViewScope, { product, balance, madeOf }: ProductBalance) =>
  record({
    name: titled(product),
    figure: balance,
    ...(madeOf.length > 0 ? oneOpen(FVModel, 'openProduct', product) : {}),
    opened: () => facts(...madeOf),
  });
