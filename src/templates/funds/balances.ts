import { html, nothing, type TemplateResult } from 'lit-html';
import { record, titled } from '../../directives/record';
import type { ReportRow } from '../../PaymentGateway/reportRows';
import './balances.css';

/** A row of the broker's table of balances: all of its cells, in the order in which they came. */
export const productBalance = ([product, ...cells]: ReportRow): TemplateResult =>
  record({
    name: titled(product),
    ...(cells.length === 1 ? { figure: cells[0] } : {}),
    below:
      cells.length > 1
        ? html`<div class="cells">${cells.map((cell) => html`<span>${cell}</span>`)}</div>`
        : nothing,
  });
