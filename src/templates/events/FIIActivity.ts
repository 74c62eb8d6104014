import { html, nothing, type TemplateResult } from 'lit-html';
import type { EventScope } from '../../Controllers/events/eventScreen';
import { sentenceCase } from '../../framework';
import type { AmountLine, Investment } from '../../Services/content/dealings';
import { trendOf } from '../../Trading/scrips/amounts';
import { FormatNumber } from '../../Trading/scrips/prices';
import { eventPages } from './eventPages';
import './FIIActivity.css';

const amount = (value: number | undefined) => (value === undefined ? '' : FormatNumber(value, 2));

export const FIIActivity = (scope: EventScope<Investment>): TemplateResult =>
  eventPages(scope, {
    title: 'Investment Details',
    handle: 'investors',
    rows: (rows, { table }) => (table.tab === 'DII' ? days(rows) : cards(rows)),
  });

const unit = html`<p class="muted">(All values are in Crores)</p>`;

const cell = (value: number | undefined, isNet: boolean) =>
  html`<td class=${isNet && value !== undefined ? trendOf(value) : nothing}>${amount(value)}</td>`;

const cards = (rows: readonly Investment[]) => html`${unit}
  ${rows.map(
    ({ day, lines }) => html`<table class="card amounts">
      <thead><tr><th scope="col">${day}</th><th scope="col">Equity</th><th scope="col">Debt</th></tr></thead>
      <tbody>${lines.map(line)}</tbody>
    </table>`,
  )}`;

const line = ([label, ...values]: AmountLine) => html`<tr>
  <th scope="row">${sentenceCase(label)}</th>
  ${values.map((value) => cell(value, label.includes('Net')))}
</tr>`;

/** Buy, sell and net value fit on one line of the day. */
const days = (rows: readonly Investment[]) => html`${unit}
  <table class="card amounts">
    <thead><tr>${['Date', 'Buy value', 'Sell value', 'Net value'].map((head) => html`<th scope="col">${head}</th>`)}</tr></thead>
    <tbody>
      ${rows.map(
        ({ day, lines: [[, ...values] = ['']] }) => html`<tr>
          <th scope="row" class="day">${day}</th>
          ${values.map((value, place) => cell(value, place === 2))}
        </tr>`,
      )}
    </tbody>
  </table>`;
