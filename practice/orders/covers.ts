import type { Fields, Quote } from '../types';
import { type Cover, isOpen, type Order, OrderType, opposite, pendingQuantity } from './order';

export const Leg = { main: 9, stopLoss: 10, profit: 11, exit: 12 } as const;

/** Bits of tag 497: what a change of a bracket order means. */
export const Change = { price: 1, quantity: 2, stopLoss: 4, jumps: 8, profit: 16, trailing: 32 } as const;

const number = (text: string | undefined) => Number(text || 0);

/** A bracket order has fields of its own; margin plus describes its second leg in those of the order. */
export function readCover(fields: Fields, main: Order, id: string): Cover {
  const isBracket = main.product === 'B';
  return {
    id,
    status: 'PENDING',
    main,
    type: number(fields[isBracket ? '498' : '72']) || OrderType.stopLimit,
    price: number(fields[isBracket ? '491' : '14']),
    trigger: number(fields[isBracket ? '492' : '15']),
    profitPrice: number(fields['493']),
    stopJump: number(fields['489']),
    priceJump: number(fields['490']),
    jumpsFrom: 0,
  };
}

/** A copy with what the bits name, and nothing else. */
export function changedCover(cover: Cover, fields: Fields, changes: number): Cover {
  const { type, price, trigger, profitPrice, stopJump, priceJump } = readCover(fields, cover.main, cover.id);
  return {
    ...cover,
    ...(changes & Change.stopLoss ? { type, price, trigger } : {}),
    ...(changes & Change.profit ? { profitPrice } : {}),
    ...(changes & (Change.jumps | Change.trailing) ? { stopJump, priceJump } : {}),
  };
}

export function priceLegs({ stopLoss, profit, type, price, trigger, profitPrice }: Cover): void {
  if (stopLoss) Object.assign(stopLoss, { type, price, trigger });
  if (profit) profit.price = profitPrice;
}

/** The quantity that a cover still has to close. */
export function openQuantity({ status, main, stopLoss, profit, exit }: Cover): number {
  if (status === 'CONVERTED') return 0;
  return main.traded - (stopLoss?.traded ?? 0) - (profit?.traded ?? 0) - (exit?.traded ?? 0);
}

/** Moves the stop loss behind a price that goes the client's way. */
export function trail(cover: Cover, { last }: Quote): boolean {
  const { main, stopLoss, stopJump, priceJump } = cover;
  if (!stopLoss || !isOpen(stopLoss) || stopLoss.hasTriggered || !stopJump || !priceJump) return false;
  const way = main.side === 'B' ? 1 : -1;
  const jumps = Math.floor(((last - cover.jumpsFrom) * way) / priceJump);
  if (jumps <= 0) return false;
  cover.jumpsFrom += jumps * priceJump * way;
  cover.trigger += jumps * stopJump * way;
  if (cover.price) cover.price += jumps * stopJump * way;
  priceLegs(cover);
  return true;
}

/** What of a new leg differs from its main leg. The price is that with which an exit was sent. */
export function legOf(cover: Cover, leg: number, quantity: number, price: number): Partial<Order> {
  const terms = {
    [Leg.stopLoss]: { type: cover.type, price: cover.price, trigger: cover.trigger },
    [Leg.profit]: { type: OrderType.limit, price: cover.profitPrice, trigger: 0 },
    [Leg.exit]: { type: OrderType.market, price, trigger: 0 },
  }[leg];
  return {
    ...terms,
    side: opposite(cover.main.side),
    leg: cover.main.product === 'B' ? leg : 0,
    quantity,
    disclosed: 0,
    validity: 1,
  };
}

export const openLegs = ({ stopLoss, profit }: Cover): Order[] =>
  [stopLoss, profit].filter((leg) => leg !== undefined).filter((leg) => pendingQuantity(leg) > 0);
