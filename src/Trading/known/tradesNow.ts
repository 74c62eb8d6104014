import { readEach } from '../../Common/failures';
import { loadTrades } from './bookRequest';
import { readTrade, type TradeGroup, tradesByOrder } from './tradeRecord';

/** What each order has traded, as the trade book says at this moment; nothing without an answer. */
export async function tradesNow(): Promise<TradeGroup[] | undefined> {
  const book = await loadTrades();
  const trades = book && readEach('tradesNow', 'TradeBook', book.records, readTrade);
  return trades && tradesByOrder(trades);
}

/** What an order has traded for, by its number at the exchange; nothing while the trade book does not know it. */
export async function paidNow(exchangeNumber: string): Promise<string | undefined> {
  return (await tradesNow())?.find(({ Exc_Ord_No }) => Exc_Ord_No === exchangeNumber)?.Price;
}
