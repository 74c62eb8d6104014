import { html, type TemplateResult } from 'lit-html';

const LOOKS = {
  Pending: '',
  'Part executed': '',
  Executed: 'done',
  Rejected: 'bad',
  Cancelled: '',
} as const;

/** How an order stands, in the words that the whole application has for it. */
export type OrderState = keyof typeof LOOKS;

export const orderState = (state: OrderState): TemplateResult => chip(state, LOOKS[state]);

/** Any other status in a word: green when it is done, red when it needs the client. */
export const chip = (word: unknown, look: '' | 'done' | 'bad' = ''): TemplateResult =>
  html`<span class="chip ${look}">${word}</span>`;
