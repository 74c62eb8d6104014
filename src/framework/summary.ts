import { html, nothing, type TemplateResult } from 'lit-html';

/** Small labels over their figures, three to a line: `facts(['Order type', 'Limit'], ['Validity', 'Day'])`. */
export const facts = (...pairs: readonly (readonly [label: string, figure: unknown])[]): TemplateResult =>
  html`<div class="facts">${pairs.map(([label, figure]) => html`<span><small>${label}</small>${figure}</span>`)}</div>`;

export interface SummaryOptions {
  label: string;
  /** What the client looks for; it is the sum of the rows below. */
  figure: unknown;
  /** A `choice` of what is summed up, beside the label. */
  choice?: unknown;
  /** `facts`, `pair` and a row of `.actions`. */
  below?: unknown;
}

/** The card on top of a list: a small label over one large figure. */
export const summary = ({ label, figure, choice, below = nothing }: SummaryOptions): TemplateResult =>
  html`<section class="card summary">
    ${choice ? html`<div class="head"><small>${label}</small>${choice}</div>` : html`<small>${label}</small>`}
    <strong>${figure}</strong>${below}
  </section>`;

/** Two figures side by side, each with what belongs to it: `pair(['Today', gain(120), '+0.25%'], [...])`. */
export const pair = (
  ...figures: readonly (readonly [label: string, figure: unknown, note?: unknown])[]
): TemplateResult =>
  html`<div class="pair">
    ${figures.map(
      ([label, figure, note]) =>
        html`<span><small>${label}</small><b>${figure}</b>${note ? html`<small>${note}</small>` : nothing}</span>`,
    )}
  </div>`;
