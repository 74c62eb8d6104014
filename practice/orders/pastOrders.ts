/*
 * Invents a past for the long-term book, modelled on the last share purchase in the ledger. One
 * entry is made for each day an order lived, by reading a request and laying the day's outcome
 * over it; entries of the same order share a long-term id.
 */
import { toTick } from '../prices';
import { DAY_MS } from '../time';
import type { Books } from './books';
import type { Order, Status } from './order';
import { readOrder } from './request';

/** Two till-date orders that have ended: one bought on its second day what the ledger has, one never traded. */
export function fillPastOrders(books: Books): void {
  const bought = books.deals.findLast(
    ({ turnover }) => turnover.scrip.segment === 1 && turnover.buyQuantity > 0,
  );
  // Without such a purchase the earlier orders stay as they were.
  if (!bought) return;
  const { scrip, buyQuantity, averageBuy } = bought.turnover;
  const price = toTick(averageBuy * scrip.locator, scrip.tick);

  const day = (longTermId: string, at: number, days: number, limit: number, status: Status): Order => {
    // Counts on from the list's length, so an entry must be pushed before the next is made.
    const number = String(900_000 + books.earlier.length);
    const fields = {
      ...{ 10: number, 11: '1', 12: String(buyQuantity), 14: String(limit), 16: '11' },
      ...{ 21: String(days), 72: '1', 368: 'D' },
    };
    const order = readOrder(
      { fields, account: books.account, sessionToken: '', treatment: {} },
      scrip,
      number,
      at,
    );
    const traded = status === 'EXECUTED' ? buyQuantity : 0;
    const reached: Status[] = status === 'EXECUTED' ? ['PENDING', status] : ['PENDING'];
    const steps = reached.map((each, hours) => ({
      status: each,
      quantity: buyQuantity,
      price: limit,
      at: at + hours * 3_600_000,
    }));
    return {
      ...order,
      longTermId,
      status,
      traded,
      steps,
      exchangeNumber: `11000${number.padStart(11, '0')}`,
    };
  };

  const low = toTick(price * 0.95, scrip.tick);
  // Entries lie 4, 3 and 2 days before the purchase, with 2, 1 and 0 days left.
  for (const days of [2, 1, 0])
    books.earlier.push(day('T900002', bought.at - (days + 2) * DAY_MS, days, low, 'CANCELLED'));
  books.earlier.push(day('T900001', bought.at - DAY_MS, 5, price, 'CANCELLED'));
  books.earlier.push(day('T900001', bought.at, 4, price, 'EXECUTED'));
}
