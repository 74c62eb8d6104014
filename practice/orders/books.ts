import { dayMonthYear, endOfContract, nextMidnight } from '../time';
import type { Account, Scrip, World } from '../types';
import { type Holding, holdingsOf } from './holdings';
import { isOpen, type Order, OrderType, pendingQuantity, type Trade, tradeValue } from './order';
import { fillPastOrders } from './pastOrders';
import { type Position, Positions, type Turnover } from './positions';
import { bookOf, carries, chargesOf, delivers, marginFor, toPaise } from './settlement';
import { fillBooks } from './start';

/**
 * What belongs to one client, from which every capability answers, so that its figures agree:
 *
 *     [`${TRADING}/GetTradeBookCalyrApp`]: fromBooks((books, call) => reply(...)),   // services/orders.ts
 *     const books = orders(broker.world).books(broker.world.accounts[0]!);           // in a test
 *     books.orders, books.trades, books.tillDate   // today's; orders till date with those of earlier days
 *     books.positions.all                          // by scrip and product; `day`, `whole` and `netQuantity` of each
 *     books.holdings, books.saleable(scrip)        // by share; books.stock by the place where they lie
 *     books.ledger, books.balance, books.funds, books.available, books.deals
 *     books.post('Payment from HDFC Bank', 50_000_00);         // money comes at once
 *     const withdrawal = books.withdraw(20_000_00, 'ICICI');   // and goes at the end of the day
 *     books.authorise(isin, 40), books.authorised.get(isin);   // shares that may be delivered today
 *
 * Money is in whole paise. Today's trades change positions alone: what they mean for shares and money is reckoned
 * from there, until the day ends (`broker.setTime`) and makes stock and ledger of them.
 *
 * A client starts with shares, positions and some years of ledger. A test that counts its own begins with
 * `books.clear()`, then `books.hold(scrip, 100)`; `orders(world).reset()` brings the start back.
 */
export class Books {
  readonly positions = new Positions();
  readonly stock: Stock[] = [];
  /** Oldest first. */
  readonly ledger: Entry[] = [];
  readonly deals: Deal[] = [];
  readonly withdrawals: Withdrawal[] = [];
  /** Payments that a bank has refused. */
  readonly refusals: Pick<Entry, 'at' | 'text' | 'paise'>[] = [];
  /** Paise that are no trading money, by what they are for. */
  readonly setAside = new Map<Purpose, number>();
  /** Till-date orders as they stood on the days before. */
  readonly earlier: Order[] = [];
  /** Shares that the client has released for delivery, each for the day of its release. */
  readonly releases: Release[] = [];

  constructor(
    private readonly world: World,
    readonly account: Account,
    private readonly desk: Desk,
  ) {
    fillBooks(this, world);
    fillPastOrders(this);
  }

  /** Nothing belongs to him, and nothing ever did. */
  clear(): void {
    const { positions, stock, ledger, deals, withdrawals, refusals, earlier, releases } = this;
    for (const list of [positions.all, stock, ledger, deals, withdrawals, refusals, earlier, releases])
      list.length = 0;
    this.setAside.clear();
  }

  get orders(): Order[] {
    return this.desk.orders.filter(({ account }) => account === this.account);
  }

  get trades(): Trade[] {
    return this.desk.trades.filter(({ order }) => order.account === this.account);
  }

  /** The orders of each day that stand for one till date, by its id. */
  get tillDate(): Map<string, Order[]> {
    const all = new Map<string, Order[]>();
    for (const order of [...this.earlier, ...this.orders])
      if (order.longTermId) all.set(order.longTermId, [...(all.get(order.longTermId) ?? []), order]);
    return all;
  }

  /** Adds shares; without a price nobody knows what they cost. */
  hold(scrip: Scrip, quantity: number, { place = 'CDSL', price }: Partial<Stock> = {}): Stock {
    let stock = this.stock.find((each) => each.scrip.isin === scrip.isin && each.place === place);
    if (!stock) {
      stock = { scrip, place, quantity: 0, blocked: 0, price };
      this.stock.push(stock);
    }
    const total = stock.quantity + quantity;
    const cost = (stock.price ?? Number.NaN) * stock.quantity + (price ?? Number.NaN) * quantity;
    stock.price = Number.isNaN(cost) || total === 0 ? undefined : cost / total;
    stock.quantity = total;
    return stock;
  }

  /** One for each share, wherever it lies, with today's trades. */
  get holdings(): Holding[] {
    return holdingsOf(this);
  }

  /** What today's sales have left of it. */
  held(stock: Stock): number {
    let sold = Math.max(0, -this.deliveredToday(stock.scrip));
    for (const each of this.stockOf(stock.scrip)) {
      const taken = Math.min(sold, each.quantity - each.blocked);
      if (each === stock) return each.quantity - taken;
      sold -= taken;
    }
    return 0;
  }

  /** Bought less sold today, on every exchange. */
  deliveredToday({ isin }: Scrip): number {
    return this.positions.all
      .filter((position) => position.scrip.isin === isin && delivers(position))
      .reduce((sum, { today }) => sum + today.netQuantity, 0);
  }

  /** What may still be sold for delivery: today's purchases too, but nothing that another order already sells. */
  saleable(scrip: Scrip, except?: Order): number {
    return this.freeIn(scrip) + this.movedToday(scrip, except);
  }

  /** What the depository lets go of that: as many as are authorised today, and what never lay there. */
  deliverable(scrip: Scrip, except?: Order): number {
    const authorised = this.releasesToday(scrip)
      .filter(({ isUnheard }) => !isUnheard)
      .reduce((sum, { quantity }) => sum + quantity, 0);
    return authorised + this.freeIn(scrip, ['POOL', 'SAR']) + this.movedToday(scrip, except);
  }

  private freeIn(scrip: Scrip, places?: readonly Place[]): number {
    return this.stockOf(scrip)
      .filter(({ place }) => places?.includes(place) ?? true)
      .reduce((sum, { quantity, blocked }) => sum + quantity - blocked, 0);
  }

  private movedToday(scrip: Scrip, except?: Order): number {
    const offered = this.orders
      .filter((order) => order.gatewayNumber !== except?.gatewayNumber && order.side === 'S')
      .filter((order) => order.scrip.isin === scrip.isin && delivers(order))
      .reduce((sum, order) => sum + pendingQuantity(order), 0);
    return this.deliveredToday(scrip) - offered;
  }

  private stockOf({ isin }: Scrip): Stock[] {
    return this.stock.filter(({ scrip }) => scrip.isin === isin);
  }

  authorise(isin: string, quantity: number, more: Partial<Release> = {}): void {
    this.releases.push({ at: this.world.now(), isin, quantity, ...more });
  }

  releasesToday({ isin }: Pick<Scrip, 'isin'>): Release[] {
    return this.releases.filter((each) => each.isin === isin && nextMidnight(each.at) > this.world.now());
  }

  /** Today's, by ISIN. */
  get authorised(): ReadonlyMap<string, number> {
    const sums = new Map<string, number>();
    for (const { at, isin, quantity } of this.releases)
      if (nextMidnight(at) > this.world.now()) sums.set(isin, (sums.get(isin) ?? 0) + quantity);
    return sums;
  }

  /** Paid in when above 0, paid out below. */
  post(text: string, paise: number, more: Partial<Entry> = {}): Entry {
    const kind = paise < 0 ? 'PY' : 'RE';
    const entry = { at: this.world.now(), kind, book: 'equity', exchange: '', ...more, text, paise } as Entry;
    if (!Number.isInteger(paise)) throw new Error(`${text}: ${paise} is no whole number of paise`);
    this.ledger.push(entry);
    return entry;
  }

  get balance(): number {
    return this.ledger.reduce((sum, { paise }) => sum + paise, 0);
  }

  /** The bank pays at the end of the day. */
  withdraw(paise: number, bank: string, purpose?: Purpose): Withdrawal {
    const at = this.world.now();
    const reference = `W${String(this.withdrawals.length + 1).padStart(6, '0')}`;
    const withdrawal: Withdrawal = { reference, at, paise, bank, purpose, state: 'PENDING' };
    this.withdrawals.push(withdrawal);
    if (purpose) this.keep(purpose, -paise);
    return withdrawal;
  }

  cancel(withdrawal: Withdrawal): void {
    withdrawal.state = 'CANCELLED';
    if (withdrawal.purpose) this.keep(withdrawal.purpose, withdrawal.paise);
  }

  /** Trading money that is now for something else; below 0 it comes back. */
  keep(purpose: Purpose, paise: number): void {
    this.setAside.set(purpose, (this.setAside.get(purpose) ?? 0) + paise);
  }

  get funds(): Funds {
    const funds: Funds = {
      balance: this.balance,
      shares: 0,
      booked: 0,
      running: 0,
      charges: 0,
      margin: 0,
      orders: this.reservedForOrders(),
      withdrawals: this.withdrawals
        .filter(({ state }) => state === 'PENDING')
        .reduce((sum, { paise }) => sum + paise, 0),
      setAside: [...this.setAside.values()].reduce((sum, paise) => sum + paise, 0),
      available: 0,
    };
    for (const position of this.positions.all) {
      const { today, day } = position;
      funds.charges += chargesOf(today);
      if (delivers(position)) {
        funds.shares -= toPaise(today.netValue);
        continue;
      }
      const booked = toPaise(day.realised);
      funds.booked += booked;
      funds.running += this.resultOf(position) - booked;
      funds.margin += marginFor(
        position.scrip,
        Math.abs(position.netQuantity),
        this.world.quote(position.scrip).last,
      );
    }
    const { balance, shares, booked, running, charges, margin, orders, withdrawals, setAside } = funds;
    funds.available = balance + shares + booked + running;
    funds.available -= charges + margin + orders + withdrawals + setAside;
    return funds;
  }

  get available(): number {
    return this.funds.available;
  }

  /** Money of a position's day before charges: of shares their price, of everything else the profit. */
  private resultOf(position: Position): number {
    if (delivers(position)) return -toPaise(position.today.netValue);
    return toPaise(position.day.profitAt(this.world.quote(position.scrip).last));
  }

  /** What closes a position needs no margin of its own. */
  private reservedForOrders(): number {
    const closed = new Map<Position, number>();
    return this.orders.filter(isOpen).reduce((sum, order) => {
      const pending = pendingQuantity(order);
      const product = order.product.replace(/^A/, '');
      const position = this.positions.all.find(
        (each) => each.scrip === order.scrip && each.product === product,
      );
      const held = position ? position.netQuantity * (order.side === 'S' ? 1 : -1) : 0;
      const before = (position && closed.get(position)) ?? 0;
      const closes = Math.max(0, Math.min(pending, held - before));
      if (position) closed.set(position, before + closes);
      return sum + this.reserved(order, pending - (delivers(order) ? 0 : closes));
    }, 0);
  }

  private reserved(order: Order, quantity: number): number {
    const { scrip, side, type, price } = order;
    const expected = type === OrderType.market || price === 0 ? this.world.quote(scrip).last : price;
    if (!delivers(order)) return order.leg > 9 ? 0 : marginFor(scrip, quantity, expected);
    return side === 'B' ? toPaise(tradeValue(scrip, quantity, expected)) : 0;
  }

  /** Makes stock and ledger of the day that ends now. */
  settle(): void {
    const now = this.world.now();
    const at = now - 1;
    for (const stock of this.stock.filter(({ place }) => place === 'SAR')) {
      this.stock.splice(this.stock.indexOf(stock), 1);
      this.hold(stock.scrip, stock.quantity, { price: stock.price });
    }
    const { holdings } = this;
    // what was bought may have been sold again in another product
    const delivered = this.positions.all.filter(delivers);
    for (const position of delivered.sort((one, other) => other.today.netQuantity - one.today.netQuantity))
      this.deliver(position);
    const bills = new Map<string, Bill>();
    for (const position of this.positions.all.splice(0)) {
      const { scrip, product, today } = position;
      const charges = chargesOf(today);
      const paise = this.resultOf(position) - charges;
      const bill = bills.get(scrip.exchange) ?? { paise: 0, book: bookOf(scrip) };
      bills.set(scrip.exchange, { ...bill, paise: bill.paise + paise });
      const { last } = this.world.quote(scrip);
      const open = position.netQuantity;
      const isCarried = carries(position) && open !== 0 && endOfContract(scrip.expiry) > now;
      if (!delivers(position) && !isCarried && open !== 0)
        position.book(open < 0 ? 'B' : 'S', Math.abs(open), last);
      if (today.buyQuantity + today.sellQuantity > 0)
        this.deals.push({ at, product, charges, turnover: today });
      if (!isCarried) continue;
      position.carry(last);
      this.positions.all.push(position);
    }
    for (const { scrip, priceTomorrow } of holdings)
      for (const stock of this.stockOf(scrip)) stock.price = priceTomorrow;
    for (const [exchange, { paise, book }] of bills)
      if (paise !== 0) this.post(`Bill of ${dayMonthYear(at)}`, paise, { at, kind: 'BL', book, exchange });
    for (const withdrawal of this.withdrawals.filter(({ state }) => state === 'PENDING')) {
      withdrawal.state = 'PAID';
      this.post(`Withdrawal ${withdrawal.reference} to ${withdrawal.bank}`, -withdrawal.paise, { at });
    }
  }

  private deliver({ scrip, today }: Position): void {
    if (today.netQuantity > 0) this.hold(scrip, today.netQuantity, { place: 'SAR', price: today.averageBuy });
    let sold = -today.netQuantity;
    for (const stock of this.stockOf(scrip)) {
      const taken = Math.max(0, Math.min(sold, stock.quantity - stock.blocked));
      stock.quantity -= taken;
      sold -= taken;
      if (stock.quantity === 0) this.stock.splice(this.stock.indexOf(stock), 1);
    }
  }
}

/** Where shares lie: with a depository, in the broker's pool account, or on their way after a purchase. */
export type Place = 'NSDL' | 'CDSL' | 'POOL' | 'SAR';

export interface Stock {
  /** As listed where the client follows it; the ISIN makes it one with the other listings. */
  scrip: Scrip;
  place: Place;
  quantity: number;
  /** Of the quantity: pledged, and not for sale. */
  blocked: number;
  /** Average price of purchase in rupees, where it is known. */
  price: number | undefined;
}

export interface Entry {
  at: number;
  text: string;
  paise: number;
  /** A receipt, a payment, the bill of a day, or a voucher of the broker's own. */
  kind: 'RE' | 'PY' | 'BL' | 'JV';
  book: 'equity' | 'commodity';
  exchange: string;
}

/** What was traded of a scrip on a day that has been settled. */
export interface Deal {
  at: number;
  product: string;
  turnover: Turnover;
  charges: number;
}

export type Purpose = 'IPO' | 'Mutual funds' | 'Monthly';

export interface Release {
  at: number;
  isin: string;
  quantity: number;
  /** Of a depository that blocks shares, and tells it to the client. */
  reference?: string;
  /** The broker hears of it with the first order that names it. */
  isUnheard?: boolean;
  /** So many of them have left with conversions. */
  converted?: number;
}

export interface Withdrawal {
  reference: string;
  at: number;
  paise: number;
  bank: string;
  /** Where it isn't trading money. */
  purpose: Purpose | undefined;
  state: 'PENDING' | 'PAID' | 'CANCELLED';
}

/** Paise. `available` is the balance with what today has brought, less what is kept back. */
export interface Funds {
  balance: number;
  /** Sold less bought for delivery today. */
  shares: number;
  /** Profit of closed positions, and of the open ones at the last price. */
  booked: number;
  running: number;
  charges: number;
  /** Kept back for open positions, for open orders and for withdrawals on their way. */
  margin: number;
  orders: number;
  withdrawals: number;
  setAside: number;
  available: number;
}

interface Desk {
  orders: readonly Order[];
  trades: readonly Trade[];
}

type Bill = Pick<Entry, 'paise' | 'book'>;
