import type { TemplateResult } from 'lit-html';
import type { OrderRow } from '../Trading/books/orderRow';
import { tradedQuantity } from '../Trading/books/orderText';
import { chip, type OrderState, orderState } from './orderState';
import { inWords } from './orderWords';

const STATES: Readonly<Record<string, OrderState | undefined>> = {
  PENDING: 'Pending',
  'AMO SUBMITTED': 'Pending',
  'OMS XMITTED': 'Pending',
  EXECUTED: 'Executed',
  CANCELLED: 'Cancelled',
  'AMO CANCELLED': 'Cancelled',
  'OMS REJECT': 'Rejected',
};

/** Servers have more names for a status than clients have words. */
function stateOf(status: string): OrderState | undefined {
  if (STATES[status]) return STATES[status];
  if (status.includes('REJECT')) return 'Rejected';
  if (status.includes('CANCEL')) return 'Cancelled';
  return status.includes('PENDING') ? 'Pending' : undefined;
}

/** How an order of a book stands. */
export function bookedState(row: OrderRow): TemplateResult {
  const state = stateOf(row.Status);
  if (!state) return chip(inWords(row.Status));
  return orderState(state === 'Pending' && tradedQuantity(row) > 0 ? 'Part executed' : state);
}

const STATUSES: Readonly<Record<string, string | undefined>> = {
  'AMO SUBMITTED': 'After-market, pending',
  'AMO CANCELLED': 'After-market, cancelled',
  'OMS XMITTED': 'On its way',
};

/** A status as the filter names it: each has a name of its own. */
export const statusInWords = (status: string): string =>
  STATUSES[status] ?? STATES[status] ?? inWords(status);
