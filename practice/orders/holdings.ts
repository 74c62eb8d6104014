import type { Scrip } from '../types';
import type { Books, Place, Stock } from './books';

export interface Quantity {
  total: number;
  blocked: number;
}

/** Everything that a client has of one share. */
export interface Holding {
  scrip: Scrip;
  places: Partial<Record<Place, Quantity>>;
  /** Bought for delivery today, and not sold again. */
  today: number;
  /** For sale, wherever they lie. */
  free: number;
  total: number;
  /** Average price in rupees before today; unknown when that of a part is. */
  price: number | undefined;
}

export function holdingsOf(books: Books): Holding[] {
  const byIsin = new Map<string, { scrip: Scrip; stock: Stock[] }>();
  const share = (scrip: Scrip) => {
    const known = byIsin.get(scrip.isin) ?? { scrip, stock: [] };
    byIsin.set(scrip.isin, known);
    return known;
  };
  for (const stock of books.stock) share(stock.scrip).stock.push(stock);
  for (const { scrip } of books.positions.all) if (books.deliveredToday(scrip) > 0) share(scrip);

  return [...byIsin.values()].flatMap(({ scrip, stock }) => {
    const today = Math.max(0, books.deliveredToday(scrip));
    const places: Holding['places'] = {};
    let total = today;
    let free = today;
    for (const each of stock) {
      const { place, blocked } = each;
      const held = books.held(each);
      places[place] = { total: held, blocked };
      total += held;
      free += held - blocked;
    }
    const quantity = stock.reduce((sum, each) => sum + each.quantity, 0);
    const cost = stock.reduce((sum, each) => sum + each.quantity * (each.price ?? Number.NaN), 0);
    const price = quantity > 0 && !Number.isNaN(cost) ? cost / quantity : undefined;
    return total > 0 ? [{ scrip, places, today, free, total, price }] : [];
  });
}
