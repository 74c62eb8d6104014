/*
 * Lays the order book, the trade book and the net position side by side as slides under one title
 * bar. The table `PAGES` gives each slide its tab and page and, for the order book alone, a button
 * for new orders and a filter drawer. The title bar follows the slide in sight, while the drawer
 * is rendered after the slides whichever of them is open.
 */
import { filterOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { type OrderBookScope, SLIDES } from '../../Controllers/books/ctrl_OrderBook';
import { addIcons, barButton, slideBox, titleBar } from '../../framework';
import { netPositions } from '../positions/positionRows';
import { OrderFilter } from './OrderFilter';
import { newOrders, orders } from './orderRows';
import { trades } from './tradeRows';

addIcons({ filterOutline });

interface BookPage {
  tab: string;
  page: (scope: OrderBookScope) => unknown;
  /** What waits to be shown, for the title bar. */
  news?: (scope: OrderBookScope) => unknown;
  /** The drawer of its filter. */
  filter?: (scope: OrderBookScope) => unknown;
}

/** In the order of the controller's `TABS`. */
const PAGES: readonly BookPage[] = [
  { tab: 'Order book', page: orders, news: newOrders, filter: OrderFilter },
  { tab: 'Trade book', page: trades },
  { tab: 'Net position', page: netPositions },
];

/**
 * `news` is looked up by `slideIndex`: a slide without it gives undefined, which lit-html renders
 * as nothing.
 */
export const OrderBook = (scope: OrderBookScope): TemplateResult => html`
  ${titleBar('Orders', {
    end: html`${PAGES[scope.slideIndex]?.news?.(scope)}
      ${scope.hasFilter() ? barButton('Filter', 'filter-outline', scope.toggleFilter) : nothing}`,
  })}
  ${slideBox({
    handle: SLIDES,
    tabs: PAGES.map(({ tab }) => tab),
    moved: scope.onSlideMove,
    pages: PAGES.map(
      ({ page }) =>
        () =>
          page(scope),
    ),
  })}
  ${PAGES.map(({ filter }) => filter?.(scope))}
`;
