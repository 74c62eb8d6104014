import { chevronForward } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { addIcons, longList } from '../framework';
import './scripDetail.css';
import { scripLine } from './scripLine';

addIcons({ chevronForward });

export interface RecordRow {
  /** By which `isInSight` finds it. */
  key?: string;
  /** `scripDetail(scrip, { note })`, or `titled(name, about)` where the row is about something else. */
  name: unknown;
  /** What the client looks for; some rows have none. */
  figure?: unknown;
  /** What belongs to it, below and smaller. */
  note?: unknown;
  /** Before a row that is an order. */
  side?: 'Buy' | 'Sell';
  /** What always stands below: a `.reason`, `leg`s. */
  below?: unknown;
  /** `...oneOpen(scope, 'openOrder', order.id)`, or the model's own. A row without `tap` is no button. */
  isOpen?: boolean;
  tap?: () => void;
  /** What an open row tells and offers: `facts`, then `.actions`. */
  opened?: () => unknown;
}

/** The one row that opens: what it is at the left, its figures at the right, each on two lines. */
export function record({ key, isOpen = false, tap, below, opened, ...row }: RecordRow): TemplateResult {
  const name = html`${row.side ? sideLetter(row.side) : nothing}${row.name}`;
  return html`<div class="scrip" role="listitem" data-key=${key ?? nothing}>
    ${
      tap
        ? scripLine(name, figures(row), { tap, isOpen: opened && isOpen })
        : html`<div class="scrip-line">${name}${figures(row)}</div>`
    }
    ${below ?? nothing} ${isOpen && opened ? opened() : nothing}
  </div>`;
}

/** Whether the client sees the row, or a part of it. */
export function isInSight(key: string): boolean {
  const row = document.querySelector(`.screen:not([hidden]) [data-key="${CSS.escape(key)}"]`);
  if (!row) return false;
  const { top, bottom, left } = row.getBoundingClientRect();
  const there = document.elementFromPoint(left + 1, Math.max(top, 0) + Math.min(bottom - top, bottom) / 2);
  return there !== null && row.contains(there);
}

const figures = ({ figure, note = nothing }: RecordRow) =>
  figure === undefined
    ? nothing
    : html`<span class="number"><strong>${figure}</strong><small>${note}</small></span>`;

/** Of a closed row. */
const ROW_HEIGHT = 65;

/** The card of a list, however long. `heads` are its `sortHeads`. */
export const records = <Row>(
  rows: readonly Row[],
  draw: (row: Row) => TemplateResult,
  heads?: TemplateResult,
): TemplateResult =>
  html`<div class="card">${heads ?? nothing}<div role="list">${longList(rows, ROW_HEIGHT, draw)}</div></div>`;

/**
 * One row of a list is open at a time: the member holds its key, which stays when the list is loaded anew.
 *
 *     record({ name: scripDetail(order.scrip), ...oneOpen(scope, 'openOrder', order.id), opened: () => terms(order) })
 */
export function oneOpen<T extends object>(
  target: T,
  member: keyof T & string,
  key: unknown,
): Pick<RecordRow, 'isOpen' | 'tap'> {
  const holder = target as Record<string, unknown>;
  const isOpen = holder[member] === key;
  return {
    isOpen,
    tap: () => {
      holder[member] = isOpen ? undefined : key;
    },
  };
}

/** The name of a row that is no scrip, and what it is about. */
export const titled = (name: unknown, about: unknown = nothing): TemplateResult =>
  html`<span class="scrip-name"><strong>${name}</strong><small>${about}</small></span>`;

/** The letter B or S before an order. */
export const sideLetter = (side: 'Buy' | 'Sell'): TemplateResult =>
  html`<span class="bs ${side === 'Buy' ? 'buy' : 'sell'}" role="img" aria-label=${side}>${side[0]}</span>`;

/** A leg of the order above it: `leg('Profit leg', 'Sell 80 at 1,662.00', orderState('Pending'))`. */
export const leg = (name: unknown, terms: unknown, state: unknown): TemplateResult =>
  html`<div class="leg"><span>${name}</span><span>${terms}</span>${state}</div>`;

/** A row that leads on, under a summary: `onward({ name: 'Orders', about: '2 pending', figure: 8, open })`. */
export const onward = ({
  name,
  about,
  figure = nothing,
  open,
}: {
  name: unknown;
  about?: unknown;
  figure?: unknown;
  open: () => void;
}): TemplateResult => html`<button type="button" class="plain onward" @click=${open}>
  ${titled(name, about)}<strong>${figure}</strong><ion-icon name="chevron-forward" aria-hidden="true"></ion-icon>
</button>`;
