/*
 * Shows the trade book as a screen of its own, with the same rows as the slide beside the order
 * book. What it adds is a ring before each name, handed to `trades` as its `mark`.
 */
import { html, svg, type TemplateResult } from 'lit-html';
import type { TradeBookScope } from '../../Controllers/books/ctrl_TradeBook';
import { titleBar } from '../../framework';
import type { TradeGroup } from '../../Trading/known/tradeRecord';
import { trades } from './tradeRows';
import './TradeBook.css';

export const TradeBook = (scope: TradeBookScope): TemplateResult => html`
  ${titleBar('Trade book')}
  <ion-content>${trades(scope, ring)}</ion-content>
`;

/** How much of the order has traded, and in how many trades. */
const ring = ({ Buy_Sell, PercOfTrade, SimilarOrder }: TradeGroup) => {
  const [count, side] = [SimilarOrder.length, Buy_Sell === 'BUY' ? 'buy' : 'sell'];
  const label = `${count} ${count === 1 ? 'trade' : 'trades'}, ${PercOfTrade}% of the order`;
  // `pathLength` makes the circle 100 long, so a `PercOfTrade` of 40 draws a dash of 40. The gap
  // of 100 keeps a second dash from starting. The circle beneath is the full track.
  return html`<svg class="ring ${side}" viewBox="0 0 36 36" role="img" aria-label=${label}>
    ${svg`<circle cx="18" cy="18" r="15.5" /><circle cx="18" cy="18" r="15.5" pathLength="100" stroke-dasharray="${PercOfTrade} 100" /><text x="18" y="22">${count}</text>`}
  </svg>`;
};
