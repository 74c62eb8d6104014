import { html, type TemplateResult } from 'lit-html';
import type { ReportRow } from '../../PaymentGateway/reportRows';
import './balances.css';

/** In widths of a digit; what parts the digits is half as wide. */
const widthOf = (cell: string) => (cell.length + cell.replace(/[,.]/g, '').length) / 2;

/** What a row takes in which each cell is as wide as the widest of all rows. */
const widthOfRows = (rows: readonly ReportRow[]) =>
  Math.max(
    ...rows.map(
      ([, ...cells]) => cells.length * Math.max(...rows.flatMap((row) => row.slice(1)).map(widthOf)),
    ),
  );

/** A row of the broker's table of balances: all of its cells, in the order in which they came. */
export const productBalance = (
  [product, ...cells]: ReportRow,
  _place: number,
  rows: readonly ReportRow[],
): TemplateResult =>
  html`<div
    class="balance ${cells.some((cell) => /\d/.test(cell)) ? '' : 'muted'}"
    style="--cells:${widthOfRows(rows)}ch"
    role="listitem"
  >
    <strong>${product}</strong>
    <div>${cells.map((cell) => html`<span>${cell}</span>`)}</div>
  </div>`;
