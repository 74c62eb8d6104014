import { html, noChange, nothing, type TemplateResult } from 'lit-html';
import { Directive, directive, type ElementPart } from 'lit-html/directive.js';
import { focusOn } from './focus';
import { page } from './page';

export interface EntryOptions {
  /** Small, below the label: what may be entered. */
  note?: unknown;
  /** What is wrong, in words that say what is allowed: "Between 6 and 60". Nothing while the client still types. */
  wrong?: string | undefined;
}

/** A row of a form: its label at the left, its control at the right. */
export const entry = (label: unknown, control: unknown, { note, wrong }: EntryOptions = {}): TemplateResult =>
  html`<div class="entry" ${marked(wrong)}>
    <span>${label}${note ? html`<small>${note}</small>` : nothing}</span>${control}${problem(wrong)}
  </div>`;

/** The same with the label above, for drawers and popups. */
export const named = (label: string, control: unknown, { note, wrong }: EntryOptions = {}): TemplateResult =>
  html`<div class="field" role="group" aria-label=${label} ${marked(wrong)}>
    <span>${label}</span>${control}${note ? html`<small class="muted">${note}</small>` : nothing}${problem(wrong)}
  </div>`;

const problem = (wrong: string | undefined) =>
  wrong ? html`<small class="wrong" role="alert">${wrong}</small>` : nothing;

const CONTROL = 'input, select, textarea, .dropdown';

class MarkedDirective extends Directive {
  private isWrong = false;

  render(_wrong?: string): unknown {
    return noChange;
  }

  /** The control comes from the caller, and stands there only when the whole row has been drawn. */
  override update({ element }: ElementPart, [wrong]: [string?]): unknown {
    const isWrong = Boolean(wrong);
    if (isWrong !== this.isWrong)
      queueMicrotask(() => {
        for (const control of element.querySelectorAll(CONTROL)) control.ariaInvalid = String(isWrong);
      });
    this.isWrong = isWrong;
    return noChange;
  }
}

const marked = directive(MarkedDirective);

/**
 * The main button of a form: `<button class="main" @click=${checked(scope.save)}>`. When the form finds something
 * wrong, the client is led to the first field of it.
 */
export const checked = (send: () => void) => (event: Event) => {
  event.preventDefault();
  const form = (event.target as Element).closest('.screen, .drawer-panel, .popup, .modal');
  send();
  page().redraw();
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      const first = form?.querySelector('[aria-invalid="true"]') ?? null;
      first?.scrollIntoView({ block: 'center' });
      if (first) focusOn(first);
    }),
  );
};

export interface StepperOptions {
  label: string;
  step: (direction: 1 | -1) => void;
}

/** A number between minus and plus: `stepper({ label: 'quantity', step }, html`<input ${field(...)}>`)`. */
export const stepper = ({ label, step }: StepperOptions, input: unknown): TemplateResult =>
  html`<div class="stepper">
    <button type="button" aria-label="Less ${label}" @click=${() => step(-1)}>−</button>
    ${input}
    <button type="button" aria-label="More ${label}" @click=${() => step(1)}>+</button>
  </div>`;
