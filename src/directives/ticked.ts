import { html, nothing, type TemplateResult } from 'lit-html';
import { sideLetter } from './record';
import './scripDetail.css';
import './scripRow.css';
import './ticked.css';

export interface TickedRow {
  /** Read out with the box: what it stands for. */
  label: string;
  name: unknown;
  isTicked: boolean;
  tick: (isTicked: boolean) => void;
  /** What can't be chosen now. */
  disabled?: boolean;
  side?: 'Buy' | 'Sell';
  /** A figure (`.number`) or a field at the right. */
  end?: unknown;
  /** What is wrong with this row alone. */
  wrong?: string | undefined;
  below?: unknown;
}

/** A row with a tick, for what is done to several at once. The foot says how many: "Authenticate 3". */
export const ticked = (row: TickedRow): TemplateResult => html`<div class="scrip" role="listitem">
  <div class="scrip-line ticked">
    <label>
      <input
        type="checkbox"
        aria-label=${row.label}
        .checked=${row.isTicked}
        ?disabled=${row.disabled}
        @change=${(event: Event) => row.tick((event.target as HTMLInputElement).checked)}
      />
    </label>
    ${row.side ? sideLetter(row.side) : nothing}${row.name}${row.end ?? nothing}
  </div>
  ${row.wrong ? html`<small class="wrong" role="alert">${row.wrong}</small>` : nothing} ${row.below ?? nothing}
</div>`;

/** First in the card of such rows: ticks all that can be, and unticks them when all are. */
export const tickAll = (chosen: number, all: number, tick: (isTicked: boolean) => void): TemplateResult =>
  html`<label class="ticked all">
    <input
      type="checkbox"
      .indeterminate=${chosen > 0 && chosen < all}
      .checked=${all > 0 && chosen === all}
      ?disabled=${all === 0}
      @change=${() => tick(chosen < all)}
    />
    Select all
  </label>`;
