import { PLAIN_SHARE } from '../scrips';
import type { Scrip } from '../types';
import type { Books, Place, Stock } from './books';
import { Turnover } from './positions';
import { delivers, toPaise } from './settlement';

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
  /** The same with today's trades, as the next day begins with it. */
  priceTomorrow: number | undefined;
  /** Rupees paid for what is free, today's purchases too. What is sold today is the oldest. */
  cost: number | undefined;
}

/** Of a company that has left the exchanges: it has no price, and nobody can trade it. */
export const DELISTED: Scrip = {
  ...PLAIN_SHARE,
  segment: 0,
  mappedSegment: -1,
  exchange: '',
  token: '0',
  symbol: 'OLDMILLS',
  company: 'Old Mills Ltd',
  isin: 'INE999Z01019',
};

/** Of all places together, before today. What a broker tells of it has two decimals, and costs are reckoned from there. */
export function averageOf(stock: readonly Stock[]): number | undefined {
  const quantity = stock.reduce((sum, each) => sum + each.quantity, 0);
  const paid = stock.reduce((sum, each) => sum + each.quantity * (each.price ?? Number.NaN), 0);
  return quantity > 0 && !Number.isNaN(paid) ? toPaise(paid / quantity) / 100 : undefined;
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
    const bought = books.positions.all
      .filter((position) => position.scrip.isin === scrip.isin && delivers(position))
      .reduce((sum, position) => sum.include(position.today), new Turnover(scrip));
    const price = averageOf(stock);
    const costOf = (quantity: number) => {
      const recent = Math.min(quantity, bought.buyQuantity);
      if (price === undefined && recent < quantity) return undefined;
      return (quantity - recent) * (price ?? 0) + recent * bought.averageBuy;
    };
    const whole = costOf(total);
    const priceTomorrow = whole === undefined ? undefined : whole / total;
    return total > 0 ? [{ scrip, places, today, free, total, price, priceTomorrow, cost: costOf(free) }] : [];
  });
}
