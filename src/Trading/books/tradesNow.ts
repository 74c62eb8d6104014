import { readEach } from '../../Common/failures';
import { loadTrades } from './bookRequest';
import { readTrade, tradesByOrder } from './tradeRecord';

/** What an order has traded for, by its number at the exchange; nothing while the trade book does not know it. */
export async function paidNow(exchangeNumber: string): Promise<string | undefined> {
  const book = await loadTrades();
  const trades = (book && readEach('paidNow', 'TradeBook', book.records, readTrade)) ?? [];
  return tradesByOrder(trades).find(({ Exc_Ord_No }) => Exc_Ord_No === exchangeNumber)?.Price;
}
