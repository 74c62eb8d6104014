import {
  checkmarkCircleOutline,
  closeCircleOutline,
  helpCircleOutline,
  paperPlaneOutline,
} from 'ionicons/icons';
import { html, noChange, nothing, type TemplateResult } from 'lit-html';
import { AsyncDirective } from 'lit-html/async-directive.js';
import { Directive, directive, type ElementPart } from 'lit-html/directive.js';
import { keyed } from 'lit-html/directives/keyed.js';
import { leadAnew } from './focus';
import { addIcons } from './icon';
import { untilRead } from './untilRead';

addIcons({ checkmarkCircleOutline, closeCircleOutline, helpCircleOutline, paperPlaneOutline });

/** Where the client is on a way of several steps; stands `below` the title bar. `now` counts from 0. */
export const steps = (names: readonly string[], now: number): TemplateResult =>
  html`<ol class="steps" aria-label="Steps">
    ${names.map(
      (name, at) =>
        html`<li class=${at < now ? 'past' : ''} aria-current=${at === now ? 'step' : nothing}>${name}</li>`,
    )}
  </ol>
  <span class="unseen" role="status">${names[now]}</span>`;

class BegunDirective extends Directive {
  private step: unknown;

  render(_step: unknown): unknown {
    return noChange;
  }

  override update({ element }: ElementPart, [step]: [unknown]): unknown {
    if (this.step !== undefined && step !== this.step) {
      leadAnew(element);
      untilRead(element.closest<HTMLElement>('.screen')!);
    }
    this.step = step;
    return noChange;
  }
}

const begun = directive(BegunDirective);

/**
 * Steps that take each other's place on one screen. Each begins at its heading: who listens hears that it is another
 * one, and neither a second tap nor a key that he holds down, nor what he presses twice by ear, answers the next. Its
 * buttons are its own for that: one that only changed its text would keep the focus.
 */
export const beginning = (step: unknown, content: unknown): TemplateResult =>
  html`<span hidden ${begun(step)}></span>${keyed(step, content)}`;

/** Not known is never shown as done or as failed; what is sent is decided elsewhere, and later. */
export type OutcomeKind = 'sent' | 'done' | 'refused' | 'unknown';

const ICONS: Record<OutcomeKind, string> = {
  sent: 'paper-plane-outline',
  done: 'checkmark-circle-outline',
  refused: 'close-circle-outline',
  unknown: 'help-circle-outline',
};

export interface OutcomeOptions {
  kind: OutcomeKind;
  title: unknown;
  /** One sentence, with the amount, and what to do next. */
  text: unknown;
  /** What it was about: label and value. */
  about?: readonly (readonly [label: string, value: unknown])[];
  /** What becomes known while the client is here: it is read out as it comes. */
  below?: unknown;
}

/** A region is heard only when it stood there before its text. */
const STANDS_MS = 150;

class SaidDirective extends AsyncDirective {
  private content: unknown;
  private stands: boolean | undefined;

  render(content: unknown): unknown {
    this.content = content;
    if (this.stands) return content;
    if (this.stands === undefined) setTimeout(() => this.say(), STANDS_MS);
    this.stands = false;
    return nothing;
  }

  private say(): void {
    this.stands = true;
    this.setValue(this.content);
  }
}

const said = directive(SaidDirective);

/** How a payment, an order or a request ended. The next step stands at the foot as the main button. */
export const outcome = ({ kind, title, text, about = [], below = nothing }: OutcomeOptions): TemplateResult =>
  html`<div class="page outcome">
    <ion-icon name=${ICONS[kind]} aria-hidden="true"></ion-icon>
    <h1>${title}</h1>
    <p>${text}</p>
    ${
      about.length > 0
        ? html`<section class="card">
            ${about.map(([label, value]) => html`<div class="plain"><span class="muted">${label}</span><strong>${value}</strong></div>`)}
          </section>`
        : nothing
    }
    <div role="status" aria-atomic="false">${said(below)}</div>
  </div>`;
