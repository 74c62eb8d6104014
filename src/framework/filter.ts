import { html, type TemplateResult } from 'lit-html';

export interface Press {
  text: unknown;
  run: () => void;
  disabled?: boolean;
}

/**
 * Under the title bar while a filter hides something: `filtered('Only buy orders are shown', { text: 'Show all', run })`.
 * A list that always has a period names it there: `filtered('1 – 23 Dec 2026', { text: 'Change', run })`.
 */
export const filtered = (text: unknown, { text: button, run }: Press): TemplateResult =>
  html`<p class="filtered"><span>${text}</span><button type="button" class="quiet" @click=${run}>${button}</button></p>`;

/** What a drawer from below asks for, and its two buttons, which stay in reach: "Show all" and "Show 5 of 8". */
export const sheet = (content: unknown, reset: Press, apply: Press): TemplateResult =>
  html`<div class="sheet">${content}</div>
    <div class="sheet-end two">
      <button type="button" class="quiet" ?disabled=${reset.disabled} @click=${reset.run}>${reset.text}</button>
      <button type="button" class="main" ?disabled=${apply.disabled} @click=${apply.run}>${apply.text}</button>
    </div>`;

/** Under the rows that are there, when the next ones could not be loaded. */
export const listEnd = (text: unknown, { text: button, run }: Press): TemplateResult =>
  html`<p class="list-end" role="status"><span>${text}</span><button type="button" class="quiet" @click=${run}>${button}</button></p>`;

/** Rows that could not be renewed may say what is no longer true: this stays in sight over the last ones. */
export const listAged = (run: () => void, why = 'no answer came'): TemplateResult =>
  html`<p class="list-end aged" role="status">
    <span>These are not the latest: ${why}</span>
    <button type="button" class="quiet" @click=${run}>Try again</button>
  </p>`;
