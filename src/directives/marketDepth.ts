import { html, type TemplateResult } from 'lit-html';
import { type fn_BestFiveResponse, fn_BestFiveRow } from '../communicator/records';
import { groupDigits } from '../Trading/scrips/prices';
import './marketDepth.css';

const EMPTY: readonly fn_BestFiveRow[] = [0, 1, 2, 3, 4].map((level) => new fn_BestFiveRow(level));

/** The five best levels of both sides with their totals. Guests are not told how many orders stand behind one. */
export function depthTable(
  depth: Pick<fn_BestFiveResponse, 'BestFiveData' | 'TotBuyQty' | 'TotSellQty'> | undefined,
  showsOrders: boolean,
): TemplateResult {
  const rows = depth?.BestFiveData.length ? depth.BestFiveData : EMPTY;
  const most = Math.max(...rows.flatMap((row) => [Number(row.sBidQty) || 0, Number(row.sAskQty) || 0]));
  const bar = (quantity: string) => `--share:${most > 0 ? (Number(quantity) || 0) / most : 0}`;
  const orders = (count: unknown) => (showsOrders ? html`<td class="muted">${count}</td>` : '');
  const heading = showsOrders ? html`<th aria-label="Orders">No.</th>` : '';
  return html`<table class="depth">
    <thead>
      <tr>${heading}<th>Qty</th><th>Bid</th><th>Offer</th><th>Qty</th>${heading}</tr>
    </thead>
    <tbody>
      ${rows.map(
        (row) => html`<tr>
          ${orders(row.sBuyers || '-')}
          <td class="bid" style=${bar(row.sBidQty)}>${groupDigits(row.sBidQty || '-')}</td>
          <td class="netpricegreen">${groupDigits(row.sBid || '-')}</td>
          <td class="netpricered">${groupDigits(row.sAsk || '-')}</td>
          <td class="offer" style=${bar(row.sAskQty)}>${groupDigits(row.sAskQty || '-')}</td>
          ${orders(row.sSellers || '-')}
        </tr>`,
      )}
    </tbody>
    <tfoot>
      <tr>
        <th colspan=${showsOrders ? 2 : 1}>${groupDigits(String(depth?.TotBuyQty || 0))}</th>
        <td colspan="2" class="muted">Total</td>
        <th colspan=${showsOrders ? 2 : 1}>${groupDigits(String(depth?.TotSellQty || 0))}</th>
      </tr>
    </tfoot>
  </table>`;
}
