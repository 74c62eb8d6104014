import { html, type TemplateResult } from 'lit-html';
import type { PaymentOutcomeScope } from '../../Controllers/funds/paymentOutcome';
import { markup, outcome, titleBar } from '../../framework';
import { rupees } from '../../Trading/scrips/amounts';

/** No page says plainly whether it has paid: what a bank has said stands there large, in its own words. */
const TITLES = { done: 'Your bank has answered', refused: 'Nothing was paid', unknown: 'Not known yet' };

/** Where an answer brings no text. */
const TEXTS = {
  done: 'Your funds show what has arrived.',
  refused: 'The broker has not taken this payment.',
  unknown: "Your bank hasn't said whether it paid. Look at your funds before you pay again.",
};

export function FundsTBResonsePopup(scope: PaymentOutcomeScope): TemplateResult {
  const { payment, ending } = scope;
  const said = ending.end === 'done' && ending.text?.trim();
  return html`
    ${titleBar('Transaction status', { start: 'none' })}
    <ion-content>
      ${outcome({
        kind: ending.end === 'done' ? 'sent' : ending.end,
        title: said ? markup(said) : TITLES[ending.end],
        text: said ? TEXTS.done : markup(ending.text || TEXTS[ending.end]),
        about: [
          ...(payment.total > 0 ? [['Amount', rupees(payment.total / 100)] as const] : []),
          ['Bank', payment.source],
        ],
      })}
    </ion-content>
    <ion-footer>
      <div class="order-submit">
        ${buttons(scope)}
      </div>
    </ion-footer>
  `;
}

function buttons(scope: PaymentOutcomeScope): TemplateResult {
  if (!scope.isLoggedIn) return html`<button class="main" @click=${scope.close}>Close</button>`;
  const view = (look: string, text: string) =>
    html`<button class=${look} @click=${scope.GoToFundsView}>${text}</button>`;
  return scope.ending.end === 'refused'
    ? html`${view('quiet', 'Funds view')}<button class="main" @click=${scope.close}>Back</button>`
    : html`<button class="quiet" @click=${scope.newTransfer}>New transfer</button>${view('main', 'Go to funds view')}`;
}
