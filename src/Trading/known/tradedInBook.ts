import { guarded } from '../../Common/failures';
import { numberOr } from '../../Common/numbers';
import type { OrderRow } from './orderRecord';
import { isAtExchange, wordOfStatus } from './orderStatus';
import { tradedQuantity } from './orderWords';

export type TradedOf = (row: OrderRow) => number;

/**
 * What these orders have traded; nothing without an answer. Of an order that has ended, nothing waits any more: where a
 * book writes so, only the trades say what was done.
 */
export async function tradedIn(rows: readonly OrderRow[]): Promise<TradedOf | undefined> {
  const trades = rows.some(hidesTrades) ? await tradedByOrder() : new Map<string, number>();
  return trades && ((row) => (hidesAll(row) ? (trades.get(numberOf(row)) ?? 0) : tradedQuantity(row) || 0));
}

const numberOf = ({ ScriptData }: OrderRow): string => ScriptData.exchangeNumber;

const hidesAll = (row: OrderRow): boolean => isEnded(row) && numberOr(row.Pending_Qty, 0) === 0;

export const hidesTrades = (row: OrderRow): boolean => hidesAll(row) && isAtExchange(numberOf(row));

/** Without the trades. */
export const surelyTraded: TradedOf = (row) => (hidesAll(row) ? 0 : tradedQuantity(row) || 0);

export const isEnded = ({ Status }: OrderRow): boolean =>
  ['Rejected', 'Cancelled'].includes(wordOfStatus(Status) ?? '');

/** By the number of the exchange; nothing without an answer. */
async function tradedByOrder(): Promise<ReadonlyMap<string, number> | undefined> {
  const [{ loadTrades }, { readTrade }] = await Promise.all([
    import('./bookRequest'),
    import('./tradeRecord'),
  ]);
  const book = await loadTrades();
  if (!book) return undefined;
  const traded = new Map<string, number>();
  for (const record of book.records)
    guarded('readTrade', 'tradedInBook', undefined, () => {
      const { Exc_Ord_No, Qty } = readTrade(record);
      traded.set(Exc_Ord_No, (traded.get(Exc_Ord_No) ?? 0) + numberOr(Qty, 0));
    });
  return traded;
}
