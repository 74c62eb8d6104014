import { html, nothing, type TemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import type { Paise } from '../../Common/numbers';
import type { TransferFundsScope } from '../../Controllers/funds/ctrl_TF';
import { checked, markup, placeholder, slideBox, titleBar } from '../../framework';
import { ALLOCATION } from '../../PaymentGateway/balances';
import { isPaying } from '../../PaymentGateway/payments';
import type { fn_ToBrokerAccountViewModel } from '../../PaymentGateway/toBrokerAccount';
import { rupees } from '../../Trading/scrips/amounts';
import { payIn } from './payIn';
import { withdrawal } from './withdrawal';

const TABS = { in: `To ${import.meta.env.VITE_APP_NAME} account`, out: 'Fund withdrawal' };

export const TransferFunds = (scope: TransferFundsScope): TemplateResult => {
  const pages = { in: () => payIn(scope), out: () => withdrawal(scope) };
  const { tabs, tab } = scope;
  return html`
    ${titleBar('Transfer funds')}
    ${
      tabs.length > 0
        ? // a visit begins with the first tab, whose button stands at the foot
          keyed(
            scope.TBAModel,
            slideBox({
              handle: 'delTransferFund',
              tabs: tabs.map((name) => TABS[name]),
              pages: tabs.map((name) => pages[name]),
              // a form starts afresh when its tab is opened, and no slip of a finger should do that
              swipe: false,
              moved: scope.onSlideMove,
            }),
          )
        : html`<ion-content>
            ${placeholder(
              'empty',
              'Clients of South Indian Bank cannot withdraw here. To add money, start from the funds view.',
              { text: 'Go to funds view', run: scope.GoToFundsView },
            )}
          </ion-content>`
    }
    ${tab ? html`<ion-footer>${tab === 'in' ? payFoot(scope) : moveFoot(scope)}</ion-footer>` : nothing}
  `;
};

const figure = (label: string, paise: Paise | undefined) =>
  html`<span><small>${label}</small><strong>${paise === undefined ? '–' : rupees(paise / 100)}</strong></span>`;

function payFoot({ TBAModel: model }: TransferFundsScope): TemplateResult {
  const isBusy = isPaying();
  return html`<p class="moved" role="status">${model.note}</p>
  <div class="order-submit">
    ${figure('Total amount', model.AmountEntered ? model.total : 0)}
    <button class="main" ?disabled=${isBusy || model.isChoosing} @click=${checked(() => model.SubmitClick())}>
      ${isBusy ? 'Waiting for your bank' : payWords(model)}
    </button>
  </div>`;
}

function payWords({ isRelease, AmountSecVisible }: fn_ToBrokerAccountViewModel): string {
  if (isRelease) return 'Release money';
  return AmountSecVisible ? 'Add money' : 'Hold money';
}

/** What became of a move stands at the foot: the form is empty again, and its head may be out of sight. */
function moveFoot({ FAWModel: model }: TransferFundsScope): TemplateResult {
  return html`<p class="moved" role="status">${markup(model.ResponseMessage)}</p>
  <div class="order-submit">
    ${figure('Balance', model.balance)}
    <button class="main" ?disabled=${model.isUnderWay || model.isChoosing} @click=${checked(() => model.SubmitClick())}>
      ${model.SelectedMode === ALLOCATION ? 'Move money' : 'Withdraw money'}
    </button>
  </div>`;
}
