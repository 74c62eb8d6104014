import type { Scrip } from '../types';
import { type Side, tradeValue } from './order';

/** What was bought and sold of a scrip. Quantities as ordered, values in rupees. */
export class Turnover {
  buyQuantity = 0;
  buyValue = 0;
  sellQuantity = 0;
  sellValue = 0;

  constructor(readonly scrip: Scrip) {}

  get netQuantity(): number {
    return this.buyQuantity - this.sellQuantity;
  }

  get netValue(): number {
    return this.buyValue - this.sellValue;
  }

  /** Rupees for one, as every price here. */
  get averageBuy(): number {
    return this.price(this.buyValue, this.buyQuantity);
  }

  get averageSell(): number {
    return this.price(this.sellValue, this.sellQuantity);
  }

  /** At which the open quantity breaks even. */
  get netPrice(): number {
    return this.price(this.netValue, this.netQuantity);
  }

  /** Profit of what was both bought and sold. */
  get realised(): number {
    const closed = Math.min(this.buyQuantity, this.sellQuantity);
    if (closed === 0) return 0;
    return closed * (this.sellValue / this.sellQuantity - this.buyValue / this.buyQuantity);
  }

  /** Profit, were the open quantity closed at this price of the exchange. */
  profitAt(price: number): number {
    return tradeValue(this.scrip, this.netQuantity, price) - this.netValue;
  }

  add(side: Side, quantity: number, value: number): this {
    if (side === 'B') {
      this.buyQuantity += quantity;
      this.buyValue += value;
    } else {
      this.sellQuantity += quantity;
      this.sellValue += value;
    }
    return this;
  }

  include({ buyQuantity, buyValue, sellQuantity, sellValue }: Turnover): this {
    return this.add('B', buyQuantity, buyValue).add('S', sellQuantity, sellValue);
  }

  private price(value: number, quantity: number): number {
    return quantity === 0 ? 0 : value / tradeValue(this.scrip, quantity, this.scrip.locator);
  }
}

/** A client's position in one product. */
export class Position {
  today: Turnover;
  /** The days before, at the prices of their trades. */
  readonly earlier: Turnover;
  /** The closing price at which the quantity of earlier days was last settled. */
  private settledAt = 0;

  constructor(
    readonly scrip: Scrip,
    readonly product: string,
  ) {
    this.today = new Turnover(scrip);
    this.earlier = new Turnover(scrip);
  }

  /** As the day sees it: what came from earlier days was bought or sold at yesterday's close. */
  get day(): Turnover {
    const carried = this.earlier.netQuantity;
    const value = tradeValue(this.scrip, Math.abs(carried), this.settledAt);
    const day = new Turnover(this.scrip).add(carried < 0 ? 'S' : 'B', Math.abs(carried), value);
    return day.include(this.today);
  }

  /** Since it was opened. */
  get whole(): Turnover {
    return new Turnover(this.scrip).include(this.earlier).include(this.today);
  }

  get netQuantity(): number {
    return this.earlier.netQuantity + this.today.netQuantity;
  }

  book(side: Side, quantity: number, price: number): void {
    this.today.add(side, quantity, tradeValue(this.scrip, quantity, price));
  }

  /** Into the next day, settled at a closing price. */
  carry(price: number): void {
    this.earlier.include(this.today);
    this.today = new Turnover(this.scrip);
    this.settledAt = price;
  }
}

/** Those of one client. */
export class Positions {
  readonly all: Position[] = [];

  of(scrip: Scrip, product: string): Position {
    const known = this.all.find((position) => position.scrip === scrip && position.product === product);
    if (known) return known;
    const position = new Position(scrip, product);
    this.all.push(position);
    return position;
  }

  /** Moves a quantity of today to another product at its average price; false when there is not as much of it. */
  convert({ scrip, today }: Position, product: string, side: Side, quantity: number): boolean {
    const [held, value] =
      side === 'B' ? [today.buyQuantity, today.buyValue] : [today.sellQuantity, today.sellValue];
    if (quantity > held) return false;
    const moved = (value * quantity) / held;
    today.add(side, -quantity, -moved);
    this.of(scrip, product).today.add(side, quantity, moved);
    return true;
  }
}
