import { html, nothing, type TemplateResult } from 'lit-html';
import { SHARE_SEGMENTS } from '../Common/segments';
import type { fn_Scrip } from '../communicator/scrip';
import './scripDetail.css';

/**
 * The one header of a scrip, wherever its name stands: symbol and series over exchange and contract. A look-up
 * also shows the description: `scripDetail(scrip, { description: true })`. A `note` stands beside the contract.
 */
export const scripDetail = (
  scrip: fn_Scrip,
  { description = false, note, id }: { description?: boolean; note?: string | undefined; id?: string } = {},
): TemplateResult =>
  html`<span class="scrip-name" id=${id ?? nothing}>
    <strong>${scrip.DisplaySymbol}${series(scrip)}</strong>
    ${contractLine(scrip, note)}
    ${description && scrip.SecurityDesc ? html`<small>${scrip.SecurityDesc}</small>` : nothing}
  </span>`;

/** Where a scrip trades, and as what: "MCX 26 MAR'26 FUT". */
export const contractLine = (scrip: fn_Scrip, note?: string): TemplateResult =>
  html`<small><span class="tag">${scrip.DisplayExchange}</span> ${contract(scrip, note)}</small>`;

const series = ({ Series }: fn_Scrip) =>
  Series && Series !== 'NA' && Series !== 'XX' ? html`<sup> ${Series}</sup>` : nothing;

function contract(scrip: fn_Scrip, note?: string): string {
  if (SHARE_SEGMENTS.has(Number(scrip.ScripDet?.MktSegId))) return note ?? 'Equity';
  const { DisplayExpiryDate, DisplayStrikePrice, DisplayOptionType, DisplayInstrument } = scrip;
  const strike = DisplayStrikePrice.replace(WHOLE, '');
  return [DisplayExpiryDate, strike, DisplayOptionType, DisplayInstrument, note].filter(Boolean).join(' ');
}

/** "24400.00" is read as 24400, and leaves a phone's row the place for "CE". */
const WHOLE = /\.0+$/;
