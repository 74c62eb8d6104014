import { defineCustomElement as reorder } from '@ionic/core/components/ion-reorder.js';
import { defineCustomElement as reorderGroup } from '@ionic/core/components/ion-reorder-group.js';
import { reorderThreeOutline, trashOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { addIcons } from '../framework';
import { contractOnExchange } from '../Trading/scrips/contractNames';
import type { fn_Scrip } from '../Trading/scrips/scrip';
import { scripDetail } from './scripDetail';
import './movableRows.css';

reorder();
reorderGroup();
addIcons({ reorderThreeOutline, trashOutline });

interface Moves<Row> {
  moved(from: number, to: number): void;
  remove?(row: Row): void;
}

/**
 * Scrips to be put into another order, by finger or with the arrow keys. Live prices redraw nothing of them: another
 * order or other scrips are another array.
 */
export function movableRows<Row extends { ScripDetail: fn_Scrip }>(
  rows: readonly Row[],
  { moved, remove }: Moves<Row>,
): TemplateResult {
  // the rows are drawn anew in their new order: what was dragged goes back to its own place
  const dropped = ({ detail }: CustomEvent<{ from: number; to: number; complete(keep: boolean): void }>) => {
    detail.complete(false);
    if (detail.from !== detail.to) moved(detail.from, detail.to);
  };
  const pressed = (event: KeyboardEvent, from: number) => {
    const to = from + (event.key === 'ArrowUp' ? -1 : event.key === 'ArrowDown' ? 1 : 0);
    if (to === from || to < 0 || to >= rows.length) return;
    event.preventDefault();
    moved(from, to);
  };
  return html`<ion-reorder-group class="card" .disabled=${false} @ionReorderEnd=${dropped}>
    ${guard([rows], () =>
      repeat(
        rows,
        (row) => row,
        (row, index) => html`<div class="movable">
        ${
          remove
            ? html`<button class="icon" aria-label="Delete ${contractOnExchange(row.ScripDetail)}" @click=${() => remove(row)}>
                <ion-icon name="trash-outline"></ion-icon>
              </button>`
            : nothing
        }
        ${scripDetail(row.ScripDetail)}
        <ion-reorder>
          <button
            class="icon"
            aria-label="Move ${contractOnExchange(row.ScripDetail)}"
            @keydown=${(event: KeyboardEvent) => pressed(event, index)}
          >
            <ion-icon name="reorder-three-outline"></ion-icon>
          </button>
        </ion-reorder>
      </div>`,
      ),
    )}
  </ion-reorder-group>`;
}
