/*
 * Draws one number field of a calculator from a short description, for any form that has a `wrong`
 * slot. The slot holds one message at a time, shown only at the field whose `member` it names.
 */
import { html, type TemplateResult } from 'lit-html';
import { readNumber } from '../../Common/numbers';
import { validNumber } from '../../directives/inputFilters';
import { replaced } from '../../directives/replaced';
import { entry, field, sentenceCase } from '../../framework';

export interface NumberEntry<Form> {
  /**
   * `& string` leaves out symbol and number keys, so that the name can be compared with
   * `wrong.member`.
   */
  member: keyof Form & string;
  label: string;
  /** 0 for whole numbers. */
  decimals: number;
  /**
   * In characters, the decimal point included, since it becomes the `maxlength` of the input.
   */
  longest: number;
}

/** A number of a calculator, with what is wrong about it. */
export const numberEntry = <Form extends { wrong: { member: string; text: string } | undefined }>(
  form: Form,
  { member, label: name, decimals, longest }: NumberEntry<Form>,
): TemplateResult => {
  const label = sentenceCase(name);
  return entry(
    label,
    html`<input
      class="input number"
      aria-label=${label}
      inputmode=${decimals > 0 ? 'decimal' : 'numeric'}
      maxlength=${longest}
      autocomplete="off"
      @focus=${(event: Event) => {
        if (readNumber(form[member]) === 0) replaced(event);
      }}
      ${field(form, member, { ...validNumber(decimals), changed: () => forgive(form, member) })}
    />`,
    { wrong: form.wrong?.member === member ? form.wrong.text : undefined },
  );
};

/** The client is mending it. */
function forgive(form: { wrong: { member: string } | undefined }, member: string): void {
  // A message about another field stays: typing a volatility does not clear what is wrong about
  // the expiry.
  if (form.wrong?.member === member) form.wrong = undefined;
}
