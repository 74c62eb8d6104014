import type { TemplateResult } from 'lit-html';
import type { OrderRow } from '../Trading/known/orderRecord';
import { statusName } from '../Trading/known/orderStatus';
import { orderInWords, stateOf } from '../Trading/known/orderWords';
import { chip, orderState } from './orderState';
import { stateNews } from './stateNews';

/** How an order of a book stands. */
export function bookedState(row: OrderRow): TemplateResult {
  const state = stateOf(row);
  return state ? orderState(state) : chip(statusName(row.Status));
}

/** What has become of the orders of a book, for who listens. */
export const bookedNews = (rows: readonly OrderRow[]): TemplateResult =>
  stateNews(rows, (row) => ({
    key: row.orderGatewayID,
    name: orderInWords(row),
    state: stateOf(row) ?? statusName(row.Status),
  }));
