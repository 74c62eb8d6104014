import { readEach } from '../../Common/failures';
import { loadOrders } from './bookRequest';
import { type OrderRow, readOrderRow } from './orderRecord';

/** What the order book says at this moment; nothing without an answer. */
export async function ordersNow(): Promise<readonly OrderRow[] | undefined> {
  const book = await loadOrders();
  return book && readEach('ordersNow', 'OrderBook', book.records, readOrderRow);
}
