import type { TemplateResult } from 'lit-html';
import type { OrderRow } from '../Trading/books/orderRow';
import { statusName, wordOfStatus } from '../Trading/books/orderStatus';
import { tradedQuantity } from '../Trading/books/orderText';
import { chip, orderState } from './orderState';

/** How an order of a book stands. */
export function bookedState(row: OrderRow): TemplateResult {
  const state = wordOfStatus(row.Status);
  if (!state) return chip(statusName(row.Status));
  return orderState(state === 'Pending' && tradedQuantity(row) > 0 ? 'Part executed' : state);
}
