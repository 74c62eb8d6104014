import { html, noChange, nothing, type TemplateResult } from 'lit-html';
import { Directive, directive, type ElementPart } from 'lit-html/directive.js';
import { focusOn } from './focus';
import { page } from './page';

export interface EntryOptions {
  /** Small, below the label: what may be entered. */
  note?: unknown;
  /** The same on a line of its own, where it is too long to stand beside the control. Read out with the control. */
  below?: unknown;
  /** What is wrong, in words that say what is allowed: "Between 6 and 60". Nothing while the client still types. */
  wrong?: string | undefined;
}

/** A row of a form: its label at the left, its control at the right. */
export const entry = (
  label: unknown,
  control: unknown,
  { note, below, wrong }: EntryOptions = {},
): TemplateResult =>
  html`<div class="entry" ${marked(wrong)}>
    <span>${label}${note ? html`<small>${note}</small>` : nothing}</span>${control}${
      below === undefined ? nothing : html`<small class="below">${below}</small>`
    }${problem(wrong)}
  </div>`;

/** The same with the label above, for drawers and popups. */
export const named = (label: string, control: unknown, { note, wrong }: EntryOptions = {}): TemplateResult =>
  html`<div class="named" role="group" aria-label=${label} ${marked(wrong)}>
    <span>${label}</span>${control}${note ? html`<small class="muted">${note}</small>` : nothing}${problem(wrong)}
  </div>`;

const problem = (wrong: string | undefined) =>
  wrong ? html`<small class="wrong" role="alert">${wrong}</small>` : nothing;

let labels = 0;

/** Says to the control of a row, which comes from the caller, what it is called and what is wrong with it. */
class MarkedDirective extends Directive {
  private readonly id = `entry-${++labels}`;
  private wrong: string | undefined;
  private isNamed = false;

  render(_wrong?: string): unknown {
    return noChange;
  }

  override update({ element }: ElementPart, [wrong]: [string?]): unknown {
    if (!this.isNamed || wrong !== this.wrong) queueMicrotask(() => this.mark(element));
    this.isNamed = true;
    this.wrong = wrong;
    return noChange;
  }

  /** The control stands there only when the whole row has been drawn. */
  private mark(element: Element): void {
    const [label, below, problem] = ['span', '.below', '.wrong'].map((part) =>
      element.querySelector(`:scope > ${part}`),
    );
    if (label) label.id = this.id;
    if (below) below.id = `${this.id}-below`;
    if (problem) problem.id = `${this.id}-wrong`;
    const told = problem ?? below;
    for (const control of element.querySelectorAll('input, select, textarea, .dropdown')) {
      if (!control.matches('.dropdown, [aria-label], label *'))
        control.setAttribute('aria-labelledby', this.id);
      control.ariaInvalid = String(problem !== null);
      if (told) control.setAttribute('aria-describedby', told.id);
      else control.removeAttribute('aria-describedby');
    }
  }
}

const marked = directive(MarkedDirective);

async function afterRedraw(): Promise<void> {
  page().redraw();
  for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
}

/**
 * The main button of a form: `<button class="main" @click=${checked(scope.save)}>`. When the form finds something
 * wrong, the client is led to the first field of it.
 */
export const checked = (send: () => void) => (event: Event) => {
  event.preventDefault();
  const form = (event.target as Element).closest('.screen, .drawer-panel, .popup, .modal');
  const before = document.activeElement;
  send();
  void afterRedraw().then(() => {
    // on a busy phone the client may be typing elsewhere already
    const { activeElement: now } = document;
    if (now !== before && now?.matches('input, textarea')) return;
    // another tab keeps what was wrong there
    const first = form?.querySelector('[aria-invalid="true"]:not([inert] *)') ?? null;
    first?.scrollIntoView({ block: 'center' });
    if (first) focusOn(first);
  });
};

export interface StepperOptions {
  label: string;
  step: (direction: 1 | -1) => void;
}

/** A number between minus and plus: `stepper({ label: 'quantity', step }, html`<input ${field(...)}>`)`. */
export function stepper({ label, step }: StepperOptions, input: unknown): TemplateResult {
  const take =
    (direction: 1 | -1) =>
    ({ currentTarget }: Event) => {
      step(direction);
      void sayValue((currentTarget as Element).parentElement!);
    };
  return html`<div class="stepper">
    <button type="button" aria-label="Less ${label}" @click=${take(-1)}>−</button>
    ${input}
    <button type="button" aria-label="More ${label}" @click=${take(1)}>+</button>
    <span class="unseen" role="status"></span>
  </div>`;
}

/** Who listens stays on the button, and hears what has become of the number. */
async function sayValue(row: Element): Promise<void> {
  await afterRedraw();
  row.querySelector('[role="status"]')!.textContent = row.querySelector('input')?.value ?? '';
}
