import { html, nothing, type TemplateResult } from 'lit-html';
import type { TransferFundsScope } from '../../Controllers/funds/ctrl_TF';
import { choice, listEnd, placeholder, sentenceCase } from '../../framework';
import { ALLOCATION } from '../../PaymentGateway/balances';
import { productBalance } from './balances';
import { amountField, chosenFrom } from './transferForm';

const KINDS = [
  { Name: 'Products', Value: false },
  { Name: 'Periodicities', Value: true },
];

export function withdrawal({ FAWModel: model, tabs, GoToFundsView }: TransferFundsScope): TemplateResult {
  const { faults, kind, From, To } = model;
  const isWithdrawal = kind === 'withdrawal';
  return html`<div class="page">
    ${
      tabs.includes('in')
        ? nothing
        : listEnd('To add money, start from the funds view.', {
            text: 'Go to funds view',
            run: GoToFundsView,
          })
    }
    ${
      model.ModeOptions.length > 1
        ? choice({
            label: 'What to do',
            values: model.ModeOptions.map(({ Name, Value }) => ({ Name: sentenceCase(Name), Value })),
            chosen: model.SelectedMode,
            choose: (mode) => model.SelectedModeBtnClicked(mode),
          })
        : nothing
    }
    <section class="card summary">
      ${amountField(model, 'Amount', faults.amount)}
      ${
        model.SelectedMode === ALLOCATION
          ? choice({
              label: 'Between',
              values: KINDS,
              chosen: model.isPeriodicityWise,
              choose: (isPeriodicityWise) => model.choosePeriodicityWise(isPeriodicityWise),
            })
          : nothing
      }
    </section>
    <section class="card">
      ${chosenFrom(isWithdrawal ? 'Withdraw from' : 'Move from', From, { wrong: faults.from, note: From.chosen?.Balance })}
      ${isWithdrawal ? nothing : chosenFrom('Move to', To, { wrong: faults.to, note: To.chosen?.Balance })}
      ${
        isWithdrawal && model.PGBankSelectionInFW
          ? html`${chosenFrom('Bank', model.PGBankList, { wrong: faults.bank })}
            ${chosenFrom('Bank account', model.BankAccList, { wrong: faults.account })}`
          : nothing
      }
    </section>
    <div class="actions bare"><button @click=${() => model.ClearClick()}>Clear</button></div>
    ${balances(model)}
  </div>`;
}

function balances(model: TransferFundsScope['FAWModel']): TemplateResult {
  const refresh = () => void model.RefreshProductBalanceTable();
  if (model.dtRows.length > 0 && model.state !== 'failed')
    return html`<section class="card">
      <div class="head"><h2>Balances</h2><button class="quiet" @click=${refresh}>Reload</button></div>
      <div role="list">${model.dtRows.map(productBalance)}</div>
    </section>`;
  return html`<div class="card">
    ${{
      loading: () => placeholder('loading'),
      shown: () => placeholder('empty', 'No funds yet'),
      failed: () =>
        placeholder('failed', 'Your balances could not be loaded', { text: 'Try again', run: refresh }),
    }[model.state]()}
  </div>`;
}
