import { html, type TemplateResult } from 'lit-html';
import { signed, trendOf } from '../Trading/scrips/amounts';

/** A gain or a loss with its sign and colour; `shown` where it has another form: `gain(result, signedRupees(result))`. */
export const gain = (amount: number, shown: unknown = signed(amount)): TemplateResult =>
  html`<span class=${trendOf(amount)}>${shown}</span>`;
