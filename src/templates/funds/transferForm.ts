import { html, nothing, type TemplateResult } from 'lit-html';
import { validNumber } from '../../directives/inputFilters';
import { dropdown, entry, field } from '../../framework';
import type { ChoiceList } from '../../PaymentGateway/choiceList';
import './TransferFunds.css';

/** The large field on top: what it shows is what is sent. */
export const amountField = <T extends object>(
  target: T,
  member: keyof T & string,
  wrong?: string,
): TemplateResult => html`<label class="amount">
  <small>Amount</small>
  <span>₹<input
    inputmode="decimal"
    autocomplete="off"
    maxlength="12"
    placeholder="0"
    aria-label="Amount in rupees"
    aria-invalid=${wrong !== undefined}
    aria-describedby="${member}-wrong"
    ${field(target, member, validNumber(2))}
  /></span>
  <small class="wrong" role="alert" id="${member}-wrong">${wrong ?? nothing}</small>
</label>`;

/** A list that depends on the choice above it: what is lost or refused can be asked for again. */
export function chosenFrom<Row extends object>(
  label: string,
  list: ChoiceList<Row>,
  { wrong, note }: { wrong?: string | undefined; note?: unknown } = {},
): TemplateResult {
  const refusal = list.refusal || undefined;
  if (list.state === 'failed' || refusal)
    return entry(
      label,
      html`<button type="button" class="quiet" aria-label="${label}: try again" @click=${list.askAgain}>Try again</button>`,
      { wrong: refusal ?? wrong, note: refusal ? note : 'No answer came' },
    );
  const control = dropdown(list, 'picked', { data: list.entries, label, disabled: list.state !== 'shown' });
  return entry(label, control, { wrong, note });
}
