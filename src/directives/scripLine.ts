import { html, nothing, type TemplateResult } from 'lit-html';
import './scripRow.css';

export interface LineTap {
  tap: () => void;
  /** Of a line that opens what stands below it. */
  isOpen?: boolean | undefined;
}

/**
 * A line of a list that can be tapped anywhere. Only its name is the button: who listens hears a button that keeps
 * its name while prices change, and then the figures.
 */
export const scripLine = (name: unknown, figures: unknown, { tap, isOpen }: LineTap): TemplateResult => {
  const tapped = ({ currentTarget }: Event) => {
    tap();
    if (isOpen === false) bringIntoSight((currentTarget as Element).closest('.scrip'));
  };
  return html`<div class="scrip-line">
    <button type="button" class="scrip-tap" aria-expanded=${isOpen ?? nothing} @click=${tapped}>${name}</button>
    ${figures}
  </div>`;
};

/** What has opened near the bottom is seen whole, as soon as it is drawn. */
function bringIntoSight(row: Element | null): void {
  requestAnimationFrame(() => requestAnimationFrame(() => row?.scrollIntoView({ block: 'nearest' })));
}
