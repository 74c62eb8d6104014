/*
 * Keeps one live quote for each scrip that was asked for, and moves it by trades. Listing comes
 * first, as it stores the start price from which a quote is opened and the spots that futures look
 * up. Each step of the walk picks new prices and sends them through the same trade path as any
 * other trade, which updates the quote, redraws its depth and then tells the listeners. Indices
 * are worked out from their members instead of walking by themselves, unless they have none.
 */
import { countsLots } from './orders/order';
import { seededRandom, seedOf } from './random';
import type { DepthRow, Index, Quote, Scrip } from './types';

const LEVELS = 5;
const CIRCUIT = 0.1;

type Listener = (scrip: Scrip, quote: Quote) => void;

/** Prices: made when first asked for, then moved by trades and by the walk. */
export class Market {
  private readonly quotes = new Map<Scrip, Quote>();
  private readonly startPrices = new Map<Scrip, number>();
  /** By their tokens: what contracts are made of. */
  private readonly spots = new Map<string, Scrip>();
  private readonly indices = new Map<Scrip, Index>();
  private readonly listeners: Listener[] = [];

  constructor(
    private readonly seed: number,
    private readonly random: () => number,
    private readonly now: () => number,
  ) {}

  list(scrip: Scrip, rupees: number): void {
    // Prices are kept in the exchange's units: 2450.5 rupees with locator 100 become 245050.
    this.startPrices.set(scrip, toTick(rupees * scrip.locator, scrip.tick));
    // The key is the token without its segment, so tokens must differ between segments, or the
    // later scrip takes the earlier one's place.
    if (!scrip.expiry) this.spots.set(scrip.token, scrip);
  }

  listIndex(index: Index, value: number): void {
    this.list(index.scrip, value);
    this.indices.set(index.scrip, index);
  }

  onTrade(listener: Listener): void {
    this.listeners.push(listener);
  }

  quote(scrip: Scrip): Quote {
    let quote = this.quotes.get(scrip);
    if (!quote) {
      quote = this.opening(scrip);
      this.quotes.set(scrip, quote);
    }
    return quote;
  }

  trade(scrip: Scrip, price: number, quantity: number): void {
    const quote = this.quote(scrip);
    // Weighted by volume: 30 at an average of 100 and 10 more at 104 give 101. The divisor of at
    // least 1 avoids 0/0 for an index, which trades quantity 0.
    quote.average = Math.round(
      (quote.average * quote.volume + price * quantity) / Math.max(1, quote.volume + quantity),
    );
    quote.last = price;
    quote.lastQuantity = quantity;
    quote.volume += quantity;
    quote.high = Math.max(quote.high, price);
    quote.low = Math.min(quote.low, price);
    quote.yearHigh = Math.max(quote.yearHigh, price);
    quote.yearLow = Math.min(quote.yearLow, price);
    quote.lastTradeAt = this.now();
    this.fillDepth(scrip, quote, this.random);
    // Listeners run last, so they see the finished quote. They get the live object, which the next
    // trade changes in place.
    for (const listener of this.listeners) listener(scrip, quote);
  }

  /** Yesterday's last price is the close of today. */
  startDay(): void {
    for (const quote of this.quotes.values()) {
      const { last } = quote;
      Object.assign(quote, { close: last, open: last, high: last, low: last, average: last, volume: 0 });
    }
  }

  /** One step of the walk: about a third of the prices that anybody looks at. */
  walk(): void {
    // A pull or an index may open further quotes on the way; a Map's loop reaches entries added
    // meanwhile, so these are visited in the same step.
    for (const [scrip, quote] of this.quotes) {
      const index = this.indices.get(scrip);
      if (index) {
        this.moveIndex(index, quote);
        continue;
      }
      if (this.random() > 0.35) continue;
      const pull = this.pull(scrip, quote);
      const step = quote.last * (1 + (this.random() - 0.5) * 0.002 + pull);
      // The circuits are whole ticks themselves, so the price is still on a tick after being held
      // between them.
      const price = Math.min(quote.upperCircuit, Math.max(quote.lowerCircuit, toTick(step, scrip.tick)));
      this.trade(scrip, price, unitOf(scrip) * (1 + Math.floor(this.random() * 20)));
    }
  }

  spotOf(contract: Scrip): Scrip | undefined {
    return contract.expiry ? this.spots.get(contract.assetToken) : undefined;
  }

  /** A future stays near its underlying, everything else near its last close. */
  private pull(scrip: Scrip, { close, last }: Quote): number {
    const spot = scrip.optionType ? undefined : this.spotOf(scrip);
    // Very weak: a price 2% under its close is drawn up by 0.01% a step.
    if (!spot) return (close - last) / close / 200;
    const underlying = this.quote(spot);
    // Half the gap to where the spot's change would put the future. With a close and last of 1000
    // and a spot up 2%, the target is 1020 and the pull 0.01.
    return ((close * underlying.last) / underlying.close - last) / last / 2;
  }

  private moveIndex(index: Index, quote: Quote): void {
    const members = index.members.map((scrip) => this.quote(scrip));
    // The plain mean of the members' changes, whatever their price: one up 2% and one down 2%
    // leave the index at its close.
    const change = members.length
      ? members.reduce((sum, member) => sum + member.last / member.close, 0) / members.length
      : (quote.last / quote.close) * (1 + (this.random() - 0.5) * 0.001);
    const value = Math.round(quote.close * change);
    if (value !== quote.last) this.trade(index.scrip, value, 0);
  }

  /** The day so far, from the scrip's own seed: the order of the questions changes nothing. */
  private opening(scrip: Scrip): Quote {
    const random = seededRandom(seedOf(`${scrip.segment}/${scrip.token}`, this.seed));
    // A scrip that was never listed starts from a single tick.
    const close = this.startPrices.get(scrip) ?? scrip.tick;
    const isIndex = scrip.instrument === 'INDEX';
    const drift = isIndex ? 0.004 : 0.03;
    const priceAt = (share: number) => Math.max(scrip.tick, toTick(close * share, scrip.tick));
    const open = priceAt(1 + (random() - 0.5) * drift * 0.5);
    // For a share this lies between 1.35% below and 1.65% above the close, well inside the
    // circuits.
    const last = priceAt(1 + (random() - 0.45) * drift);
    const volume = isIndex ? 0 : unitOf(scrip) * Math.floor(500 + random() * 90_000);
    const quote: Quote = {
      last,
      lastQuantity: isIndex ? 0 : unitOf(scrip) * (1 + Math.floor(random() * 20)),
      open,
      high: toTick(Math.max(open, last) * (1 + random() * 0.008), scrip.tick),
      low: Math.max(scrip.tick, toTick(Math.min(open, last) * (1 - random() * 0.008), scrip.tick)),
      close,
      average: Math.round((open + last) / 2),
      volume,
      totalBuy: 0,
      totalSell: 0,
      yearHigh: priceAt(1.03 + random() * 0.47),
      yearLow: priceAt(0.6 + random() * 0.37),
      lowerCircuit: priceAt(1 - CIRCUIT),
      upperCircuit: priceAt(1 + CIRCUIT),
      openInterest: scrip.expiry ? unitOf(scrip) * Math.floor(1000 + random() * 50_000) : 0,
      lastTradeAt: this.now(),
      bids: [],
      asks: [],
    };
    // Uses the scrip's own generator, unlike a trade; the shared one would make these rows depend
    // on what was drawn before.
    this.fillDepth(scrip, quote, random);
    return quote;
  }

  private fillDepth(scrip: Scrip, quote: Quote, random: () => number): void {
    if (scrip.instrument === 'INDEX') return;
    quote.totalBuy = this.fillSide(quote.bids, scrip, quote.last - scrip.tick, -scrip.tick, random);
    quote.totalSell = this.fillSide(quote.asks, scrip, quote.last + scrip.tick, scrip.tick, random);
  }

  private fillSide(rows: DepthRow[], scrip: Scrip, best: number, step: number, random: () => number): number {
    let total = 0;
    for (let level = 0; level < LEVELS; level++) {
      // Bids that would fall to zero or below become empty rows: with a last price of 10 and a
      // tick of 5, the first bid is 5 and the other four have price, orders and quantity 0.
      const price = Math.max(0, best + level * step);
      const orders = price > 0 ? 1 + Math.floor(random() * 30) : 0;
      const quantity = orders * unitOf(scrip) * (1 + Math.floor(random() * 12));
      rows[level] = { price, quantity, orders };
      total += quantity;
    }
    return total * 8;
  }
}

/** The smallest quantity, as its exchange counts: one lot, or what a lot has. */
const unitOf = (scrip: Scrip) => (countsLots(scrip) ? 1 : scrip.lot);

/**
 * Rounds to the nearest tick: 1003 with a tick of 5 becomes 1005. The tick must not be 0.
 */
export function toTick(price: number, tick: number): number {
  return Math.round(price / tick) * tick;
}
