import {
  checkmarkCircleOutline,
  closeCircleOutline,
  helpCircleOutline,
  paperPlaneOutline,
} from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { addIcons } from './icon';

addIcons({ checkmarkCircleOutline, closeCircleOutline, helpCircleOutline, paperPlaneOutline });

/** Where the client is on a way of several steps; stands `below` the title bar. `now` counts from 0. */
export const steps = (names: readonly string[], now: number): TemplateResult =>
  html`<ol class="steps" aria-label="Steps">
    ${names.map(
      (name, at) =>
        html`<li class=${at < now ? 'past' : ''} aria-current=${at === now ? 'step' : nothing}>${name}</li>`,
    )}
  </ol>`;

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
    <div role="status" aria-atomic="false">${below}</div>
  </div>`;
