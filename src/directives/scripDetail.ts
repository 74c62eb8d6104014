import { html, nothing, type TemplateResult } from 'lit-html';
import { SHARE_SEGMENTS } from '../Common/segments';
import type { fn_Scrip } from '../communicator/scrip';
import { exchangeMark, termsOf } from '../Trading/scrips/contractNames';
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
  html`<small>${exchangeTag(scrip)} ${contract(scrip, note)}</small>`;

/** The mark of the exchange, which has a look of its own besides. */
export const exchangeTag = (scrip: fn_Scrip): TemplateResult =>
  html`<span class="tag ${scrip.ExchangeColorCss}">${exchangeMark(scrip)}</span>`;

const series = ({ Series }: fn_Scrip) =>
  Series && Series !== 'NA' && Series !== 'XX' ? html`<sup> ${Series}</sup>` : nothing;

/** On a narrow phone no day is torn from its month, and no "CE" from its strike. */
function contract(scrip: fn_Scrip, note?: string): unknown {
  if (SHARE_SEGMENTS.has(Number(scrip.ScripDet?.MktSegId))) return note ?? 'Equity';
  const terms = termsOf(scrip).map((part) => html`<span class="whole">${part}</span> `);
  return [terms, [scrip.DisplayInstrument, note].filter(Boolean).join(' ')];
}
