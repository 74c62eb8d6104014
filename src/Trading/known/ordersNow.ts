import { readEach } from '../../Common/failures';
import { together } from '../../Common/together';
import { loadOrders } from './bookRequest';
import { noteTrades } from './missedNews';
import { type OrderRow, readOrderRow } from './orderRecord';

/** What the order book says at this moment; nothing without an answer. */
export const ordersNow = together(async (): Promise<readonly OrderRow[] | undefined> => {
  const book = await loadOrders();
  const orders = book && readEach('ordersNow', 'OrderBook', book.records, readOrderRow);
  if (orders) noteTrades(orders);
  return orders;
});
