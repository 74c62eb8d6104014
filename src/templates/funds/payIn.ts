import { html, nothing, type TemplateResult } from 'lit-html';
import { alert, confirm } from '../../Common/alerts';
import { Global } from '../../Common/Global';
import type { TransferFundsScope } from '../../Controllers/funds/ctrl_TF';
import { choice, chosenIn, dayField, entry, facts, field, listEnd, markup } from '../../framework';
import {
  type BankingOption,
  type fn_ToBrokerAccountViewModel,
  HOLD,
  RELEASE,
} from '../../PaymentGateway/toBrokerAccount';
import { rupees } from '../../Trading/scrips/amounts';
import { amountField, chosenFrom } from './transferForm';

const OPTIONS: { Name: string; Value: BankingOption }[] = [
  { Name: 'Net banking', Value: 'NB' },
  { Name: 'Debit card', Value: 'DC' },
  { Name: 'UPI', Value: 'UP' },
];

export function payIn(scope: TransferFundsScope): TemplateResult {
  const { TBAModel: model, tabs, GoToFundsView } = scope;
  const { faults, BankingOption: option } = model;
  return html`<div class="page">
    <section class="card summary">
      ${
        model.AmountSecVisible
          ? amountField(model, 'AmountEntered', faults.amount)
          : html`<small>No amount is needed: your bank keeps what your trades of the day cost.</small>`
      }
      ${choice({
        label: 'Pay by',
        values: OPTIONS.filter(({ Value }) => Value !== 'UP' || model.PGUPIVisible),
        chosen: option,
        choose: (value) => model.BankingOptionClicked(value),
      })}
    </section>
    <section class="card">
      ${chosenFrom('Product', model.PGProductList, { wrong: faults.product })}
      ${
        option === 'DC'
          ? chosenFrom('Gateway', model.GatewayList, { wrong: faults.gateway })
          : chosenFrom('Bank', model.PGBankList, {
              wrong: faults.bank ?? (model.brokerCodeNote || undefined),
            })
      }
      ${option === 'NB' && showsRoutes(model) ? chosenFrom('Route', model.PGMappedBankList, { wrong: faults.route }) : nothing}
      ${model.AccountNoSecVisible ? chosenFrom('Bank account', model.BankAccList, { wrong: faults.account }) : nothing}
      ${option === 'UP' ? UPI(model) : nothing} ${hold(model)}
      ${model.charge > 0 ? entry('Transaction charge', rupees(model.charge / 100)) : nothing}
    </section>
    ${model.CheckBalanceSecVisible ? balance(model) : nothing}
    <div class="actions bare">
      ${model.ShowBanksAvailableList ? html`<button @click=${() => showBanks(scope)}>Banks available</button>` : nothing}
      <button @click=${() => confirm('Are you sure you want to clear all the items?', () => model.ClearClick())}>Clear</button>
    </div>
    ${model.PGDisclaimer ? html`<p class="told muted">${markup(model.PGDisclaimer)}</p>` : nothing}
    ${
      tabs.includes('out') || Global.User.SIBMapped === 'ON'
        ? nothing
        : listEnd('To withdraw money, start from the funds view.', {
            text: 'Go to funds view',
            run: GoToFundsView,
          })
    }
  </div>`;
}

/** One route needs no choice. One that is lost, or has not come at the tap, has to be seen. */
const showsRoutes = ({ PGMappedBankList: { rows, state }, faults }: fn_ToBrokerAccountViewModel) =>
  rows.length > 1 || state === 'failed' || faults.route !== undefined;

const UPI = (model: fn_ToBrokerAccountViewModel) => html`
  ${chosenFrom('UPI gateway', model.PGUPIGateway, { wrong: model.faults.UPIGateway })}
  ${
    model.PGUPIGateway.chosen
      ? entry(
          'UPI id',
          html`<input class="input" autocomplete="off" autocapitalize="off" autocorrect="off" spellcheck="false" placeholder="name@bank" ${field(model, 'UPIID')} />`,
          { wrong: model.faults.UPIID },
        )
      : nothing
  }
`;

const hold = (model: fn_ToBrokerAccountViewModel) => html`
  ${
    model.ModeSecVisible
      ? entry(
          'Your bank will',
          choice({
            label: 'Your bank will',
            values: [
              { Name: 'Hold', Value: HOLD },
              { Name: 'Release', Value: RELEASE },
            ],
            ...chosenIn(model, 'ModeOption'),
            disabled: model.isModeFixed,
          }),
        )
      : nothing
  }
  ${
    model.ExpiryDateSecVisible
      ? entry(
          'Held until',
          dayField(model, 'ExpiryDate', {
            label: 'Held until',
            earliest: model.ExpiryStartDate,
            latest: model.ExpiryEndDate,
          }),
          { wrong: model.faults.expiry },
        )
      : nothing
  }
`;

/** What the client's bank tells of his account, when it is asked. */
function balance(model: fn_ToBrokerAccountViewModel): TemplateResult {
  const { figures, note } = model.Balance;
  const shown: [string, string | undefined][] = model.FundsAvailableSecVisible
    ? [['Funds available', figures?.AvailableAmount]]
    : [
        ['Blocked', figures?.BlockedAmount],
        ['Available', figures?.AvailableAmount],
      ];
  if (model.LedgerBalanceSecVisible) shown.push(['Ledger balance', figures?.LedgerBalance]);
  if (model.ReleasableAmountSecVisible) shown.push(['Releasable', figures?.ReleasableAmount]);
  return html`<section class="card">
    ${facts(...shown.map(([label, amount]) => [label, amount ?? '–'] as const))}
    <p class="told" role="status">${note}</p>
    ${
      model.canCheckBalance
        ? html`<div class="actions"><button @click=${() => void model.GetBalanceDetails()}>Check balance</button></div>`
        : nothing
    }
  </section>`;
}

function showBanks(scope: TransferFundsScope): void {
  const { ActiveBankList: banks } = scope.TBAModel;
  if (banks.length === 0) alert('Banks not available.');
  else
    Global.Popup.show({
      title: 'Bank list',
      scope,
      template: () =>
        html`<ul class="banks">${banks.map(({ sBankName }) => html`<li>${sBankName}</li>`)}</ul>`,
      buttons: [{ text: 'OK' }],
      onlyShows: true,
    });
}
