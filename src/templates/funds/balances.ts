import { html, nothing, type TemplateResult } from 'lit-html';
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

/** A first row without figures names those of the others. */
function namesIn([first = [], ...others]: readonly ReportRow[]): ReportRow | undefined {
  const names = first.slice(1);
  return others.length > 0 && /^\D*\p{L}\D*$/u.test(names.join('')) ? names : undefined;
}

/** A row of the broker's table of balances: all of its cells, in the order in which they came. */
export function productBalance(
  [product, ...cells]: ReportRow,
  place: number,
  rows: readonly ReportRow[],
): TemplateResult | typeof nothing {
  const names = namesIn(rows);
  if (names && place === 0) return nothing;
  return html`<div
    class="balance ${cells.some((cell) => /\d/.test(cell)) ? '' : 'muted'}"
    style="--cells:${widthOfRows(rows)}ch"
    role="listitem"
  >
    <strong>${product}</strong>
    <div>
      ${cells.map((cell, at) => html`<span>${names ? html`<small class="muted">${names[at]}</small>` : nothing}${cell}</span>`)}
    </div>
  </div>`;
}
