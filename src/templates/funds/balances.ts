import { html, type TemplateResult } from 'lit-html';
import type { ReportRow } from '../../PaymentGateway/reportRows';
import './balances.css';

/** A row of the broker's table of balances: all of its cells, in the order in which they came. */
export const productBalance = ([product, ...cells]: ReportRow): TemplateResult =>
  html`<div class="balance ${cells.some((cell) => /\d/.test(cell)) ? '' : 'muted'}" role="listitem">
    <strong>${product}</strong>
    <div>${cells.map((cell) => html`<span>${cell}</span>`)}</div>
  </div>`;
