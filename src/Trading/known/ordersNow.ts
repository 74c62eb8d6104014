import { readEach } from '../../Common/failures';
import { together } from '../../Common/together';
import { loadOrders } from './bookRequest';
import { learnTrades } from './missedNews';
import { type OrderRow, readOrderRow } from './orderRecord';

/** What the order book says at this moment; nothing without an answer. */
export const ordersNow = together(async (): Promise<readonly OrderRow[] | undefined> => {
  const askedAt = performance.now();
  const book = await loadOrders();
  const orders = book && readEach('ordersNow', 'OrderBook', book.records, readOrderRow);
  if (orders) learnTrades(orders, askedAt);
  return orders;
});
