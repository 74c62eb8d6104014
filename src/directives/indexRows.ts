import { html, type TemplateResult } from 'lit-html';
import { type fn_IndexDetails, OnClick, timeOfValue } from '../Trading/market/indexRow';
import { withSign } from '../Trading/scrips/amounts';
import { groupDigits } from '../Trading/scrips/prices';
import type { fn_Scrip } from '../Trading/scrips/scrip';
import type { fn_MWData } from '../Trading/watchlist/priceRows';
import { contractLine, exchangeTag, scripDetail } from './scripDetail';
import { scripLine } from './scripLine';
import { sparkline } from './sparkline';
import './indexRows.css';

/** "24,812.35" over "+110.35 (+0.42%)"; a dash before the first value has come. */
export const value = (row: { LTP: string | number }): string =>
  Number(row.LTP) === 0 ? '–' : groupDigits(String(row.LTP));

export const change = (row: fn_MWData): TemplateResult =>
  html`<small class=${row.PercChngDataTrend}>${Number(row.LTP) === 0 ? '' : `${withSign(groupDigits(row.NetChangeInRs))} ${withSign(row.PercNetChange)}`}</small>`;

/** One index in a list; a tap opens its members, or the quote of a scrip. */
export const indexRow = (
  row: fn_IndexDetails,
): TemplateResult => html`<div class="scrip index-row" role="listitem">
  ${scripLine(
    row.ScripDetail.isIndex ? indexName(row.ScripDetail) : scripDetail(row.ScripDetail),
    html`${sparkline(row)}<span class="number"><strong>${value(row)}</strong>${change(row)}</span>`,
    { tap: () => OnClick(row) },
  )}
</div>`;

const indexName = (scrip: fn_Scrip) =>
  html`<span class="scrip-name"><strong>${scrip.Symbol}</strong><small>${exchangeTag(scrip)}</small></span>`;

/** A large index with its time, and how many of its members rose, stayed and fell; of a scrip, which one it is. */
export const indexCard = (row: fn_IndexDetails): TemplateResult => html`<div class="card index-card">
  <small class="muted"><button class="covers" @click=${() => OnClick(row)}>${row.ScripDetail.Symbol}</button><time>${timeOfValue(row)}</time></small>
  <span class="index-now"><strong>${value(row)}</strong>${sparkline(row)}</span>
  ${change(row)}
  ${
    row.ScripDetail.isIndex
      ? breadth(Number(row.Advances), Number(row.NoChange), Number(row.Declines))
      : contractLine(row.ScripDetail)
  }
</div>`;

/** The shares of members that rose, stayed and fell, side by side. */
export const breadth = (advances: number, unchanged: number, declines: number): TemplateResult =>
  html`<span class="breadth" role="img" aria-label="${advances} up, ${unchanged} unchanged, ${declines} down">
    <i class="up" style="flex-grow:${advances || 0}"></i>
    <i style="flex-grow:${unchanged || 0}"></i>
    <i class="down" style="flex-grow:${declines || 0}"></i>
  </span>`;
