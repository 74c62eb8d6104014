import type { Account, Scrip } from '../types';
import { type Side, tradeValue } from './order';

/** What a client has bought and sold of a scrip in one product. Quantities as ordered, values in rupees. */
export class Position {
  buyQuantity = 0;
  buyValue = 0;
  sellQuantity = 0;
  sellValue = 0;

  constructor(
    readonly account: Account,
    readonly scrip: Scrip,
    readonly product: string,
  ) {}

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

  book(side: Side, quantity: number, price: number): void {
    this.add(side, quantity, tradeValue(this.scrip, quantity, price));
  }

  add(side: Side, quantity: number, value: number): void {
    if (side === 'B') {
      this.buyQuantity += quantity;
      this.buyValue += value;
    } else {
      this.sellQuantity += quantity;
      this.sellValue += value;
    }
  }

  private price(value: number, quantity: number): number {
    return quantity === 0 ? 0 : value / tradeValue(this.scrip, quantity, this.scrip.locator);
  }
}

export class Positions {
  readonly all: Position[] = [];

  of(account: Account, scrip: Scrip, product: string): Position {
    const known = this.all.find(
      (position) => position.account === account && position.scrip === scrip && position.product === product,
    );
    if (known) return known;
    const position = new Position(account, scrip, product);
    this.all.push(position);
    return position;
  }

  /** Moves a quantity to another product at its average price; false when there is not as much of it. */
  convert(from: Position, product: string, side: Side, quantity: number): boolean {
    const [held, value] =
      side === 'B' ? [from.buyQuantity, from.buyValue] : [from.sellQuantity, from.sellValue];
    if (quantity > held) return false;
    const moved = (value * quantity) / held;
    from.add(side, -quantity, -moved);
    this.of(from.account, from.scrip, product).add(side, quantity, moved);
    return true;
  }
}
