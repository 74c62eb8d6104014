import { html, nothing, type TemplateResult } from 'lit-html';
import { groupDigits } from '../Trading/scrips/prices';
import type { fn_MWData } from '../Trading/watchlist/priceRows';

/** A small label over its figure; a dash while there is none. */
export const fact = (name: string, figure: string | number): TemplateResult =>
  html`<span><small>${name}</small>${Number(figure) === 0 ? '–' : groupDigits(String(figure))}</span>`;

/** How a scrip has traded today, and what else the list tells of it. */
export const dayFacts = (row: fn_MWData, more?: unknown): TemplateResult =>
  html`<div class="facts">
    ${fact('Open', row.OpenPrice)} ${fact('High', row.HighPrice)} ${fact('Low', row.LowPrice)} ${more ?? nothing}
  </div>`;
