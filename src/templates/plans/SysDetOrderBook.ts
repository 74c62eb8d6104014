import { html, nothing, type TemplateResult } from 'lit-html';
import { dayInWords } from '../../Common/dates';
import { numberOr } from '../../Common/numbers';
import type { PlanDetailsScope } from '../../Controllers/plans/ctrl_SysOrderBook';
import { inWords } from '../../directives/orderLabels';
import { oneOpen, record, records, titled } from '../../directives/record';
import { barButton, facts, placeholder, titleBar } from '../../framework';
import type { Installment } from '../../Trading/plans/book';
import { groupDigits } from '../../Trading/scrips/prices';

/** What a plan has done so far, the newest installment first. */
export const SysDetOrderBook = (scope: PlanDetailsScope): TemplateResult => {
  const { plan, installments } = scope;
  return html`${titleBar(plan.sSymbol, { start: 'none', end: barButton('Close', 'close', scope.closeDetailsPopUp) })}
    <ion-content>
      <div class="page">
        <section class="card">
          ${facts(
            ['Plan', plan.sSIPId],
            ['Basket', plan.sBasketName || '–'],
            ['Type', inWords(plan.sTransactionType)],
            ['Frequency', plan.sFrequencyName],
            ['Installments', plan.nNoOfInstallments],
          )}
        </section>
        ${
          installments.length === 0
            ? html`<div class="card">${placeholder('empty', 'No installment yet')}</div>`
            : records(installments, (each) =>
                record({
                  name: titled(`Installment ${each.nIntallmentNo}`, dayInWords(each.dtTransactionDate)),
                  ...traded(each),
                  ...oneOpen(scope, 'openInstallment', each.nIntallmentNo),
                  opened: () =>
                    facts(
                      ['Ordered', groupDigits(each.nOrderQty)],
                      ['Order price', groupDigits(each.nOrderPrice)],
                      ['Remark', each.sRemarks || '–'],
                    ),
                }),
              )
        }
      </div>
    </ion-content>`;
};

/** What was bought or sold, or why nothing was. */
const traded = ({ nAmount, nTradedQty, nTradedPrice, sRemarks }: Installment) =>
  numberOr(nTradedQty, 0) > 0
    ? { figure: groupDigits(nAmount), note: `${groupDigits(nTradedQty)} at ${groupDigits(nTradedPrice)}` }
    : { figure: '–', below: sRemarks ? html`<p class="reason">${sRemarks}</p>` : nothing };
