/*
 * Lets the client narrow a book of orders by symbol, status and side, and puts into words what is
 * narrowed. The controls and the sentence work on the same `Filter` object of the book, and a
 * change is reported through the book's `OnSearchtypeChange`. The drawer adds two ways out, one
 * that shows all orders and one that keeps the choices, and both close it.
 */
import { html, type TemplateResult } from 'lit-html';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { OrderBookScope } from '../../Controllers/books/ctrl_OrderBook';
import { ORDER_FILTER } from '../../Controllers/books/orderTab';
import { uppercased } from '../../directives/inputFilters';
import { choice, drawer, dropdown, field, filtered, named, sheet } from '../../framework';
import { ALL, type OrderChoices as Filter } from '../../Trading/books/orderFilter';
import { statusName } from '../../Trading/known/orderStatus';

const SIDES = [
  { Name: 'All', Value: ALL },
  { Name: 'Buy', Value: 'BUY' },
  { Name: 'Sell', Value: 'SELL' },
];

/** What a list of orders can be narrowed to; each choice is at work at once. */
const orderChoices = (filter: Filter, changed: () => void): TemplateResult => html`
  ${named(
    'Symbol',
    html`<input class="input" placeholder="All symbols" autocomplete="off" autocapitalize="characters" autocorrect="off" spellcheck="false" ${field(filter, 'SelSymbol', { changed, filter: uppercased })} />`,
  )}
  ${named(
    'Status',
    dropdown(filter, 'SelStatus', {
      data: filter.DropDownStatus.map((Value) => ({ Name: statusName(Value), Value })),
      changed,
      label: 'Status',
    }),
  )}
  ${named(
    'Side',
    choice({
      label: 'Side',
      values: SIDES,
      chosen: filter.Search_BUY_SELL,
      choose: (side) => {
        filter.Search_BUY_SELL = side;
        changed();
      },
    }),
  )}
`;

/** "Only pending buy orders of ABC are shown" */
export function hidingFilter(filter: Filter, showAll: () => void): unknown {
  if (!filter.hides) return undefined;
  // A choice that stands at `ALL` becomes an empty word, which drops out of the sentence below.
  const status = filter.SelStatus === ALL ? '' : statusName(filter.SelStatus).toLowerCase();
  const side = filter.Search_BUY_SELL === ALL ? '' : filter.Search_BUY_SELL.toLowerCase();
  const symbol = filter.SelSymbol && `of ${filter.SelSymbol}`;
  // With the side at 'SELL', the status at `ALL` and no symbol, the words left over read "Only
  // sell orders are shown".
  const words = ['Only', status, side, 'orders', symbol, 'are shown'].filter(Boolean);
  return filtered(words.join(' '), { text: 'Show all', run: showAll });
}

/** A book of orders that the client narrows. */
interface NarrowedBook {
  Filter: Filter;
  /**
   * The type of a row is taken from what `takes` accepts, so the list and the filter cannot drift
   * apart.
   */
  OrdList: readonly Parameters<Filter['takes']>[0][];
  OnSearchtypeChange(): void;
  showAll(): void;
}

/** The drawer of a book's filter. */
export function orderFilter(handle: string, model: NarrowedBook): TemplateResult {
  // The drawer is looked up at the moment of closing; without one under this handle nothing
  // happens.
  const close = () => ScenaGlobal.Handles.drawer(handle)?.close();
  const showAll = () => {
    model.showAll();
    close();
  };
  // with those that are new and wait for him
  const show = () => {
    model.OnSearchtypeChange();
    close();
  };
  // Counts over the whole `OrdList`, not just the rows on display. `takes` is handed over bare, so
  // it has to work without its `this`.
  const taken = () => model.OrdList.filter(model.Filter.takes).length;
  return drawer({
    handle,
    side: 'bottom',
    title: 'Filter orders',
    // As a function it counts anew at each call: 3 matches among 12 orders read "Show 3 of 12".
    content: () =>
      sheet(
        orderChoices(model.Filter, model.OnSearchtypeChange),
        { text: 'Show all', run: showAll },
        { text: `Show ${taken()} of ${model.OrdList.length}`, run: show },
      ),
  });
}

export const OrderFilter = ({ OrderBookData }: OrderBookScope): TemplateResult =>
  orderFilter(ORDER_FILTER, OrderBookData);
