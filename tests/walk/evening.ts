import { countsLots, isOpen, type Order, OrderType, pendingQuantity } from '../../practice/orders/order';
import { setMarketState } from '../../practice/services/market';
import { orders } from '../../practice/services/orders';
import type { Account, Fields, Scrip, World } from '../../practice/types';
import { findScrip, placeOrder } from '../orders';
import type { Confirmations } from './confirmed';

const TILL_CANCELLED = '3';

/** Intraday: bought and sold, on one exchange and on two, in units and in lots. */
const HELD: readonly (readonly [Partial<Scrip>, number])[] = [
  [{ segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' }, 150],
  [{ segment: 1, symbol: 'ABCIND' }, 60],
  [{ segment: 3, symbol: 'ABCIND' }, 40],
  [{ segment: 5, symbol: 'GOLD' }, -2],
];

/** Each client has the same; whoever is logged in has a target that waits, and a stop loss. */
export async function giveAll(world: World, accounts: readonly Account[]): Promise<Order[]> {
  const scrips = HELD.map(([wanted]) => findScrip(world, wanted));
  for (const account of accounts) {
    const books = orders(world).books(account);
    // what he has ordered before without a thought closes nothing
    for (const order of books.orders) if (isOpen(order)) order.status = 'CANCELLED';
    HELD.forEach(([, quantity], at) => {
      const scrip = scrips[at]!;
      const position = books.positions.of(scrip, 'M');
      const missing = quantity - position.netQuantity;
      if (missing !== 0) position.book(missing > 0 ? 'B' : 'S', Math.abs(missing), world.quote(scrip).last);
    });
  }
  const [future, share] = scrips;
  const sell = (scrip: Scrip, ticks: number, more: Fields = {}) => {
    const price = String(world.quote(scrip).last + ticks * scrip.tick);
    const quantity = countsLots(scrip) ? 1 : scrip.lot;
    const terms = { 11: '2', 12: String(quantity), 14: price, 16: TILL_CANCELLED, 368: 'M' };
    return placeOrder(world, scrip, { ...terms, ...more });
  };
  const target = await sell(future!, 10);
  const trigger = String(world.quote(share!).last - 30 * share!.tick);
  const stopLoss = await sell(share!, 0, {
    12: '20',
    14: '0',
    15: trigger,
    72: String(OrderType.stopMarket),
  });
  return [target, stopLoss];
}

/** What clients close while the markets are closed has to trade when they open, and only once. */
export class Evening {
  private readonly since = Date.now();

  private constructor(
    private readonly world: World,
    private readonly accounts: readonly Account[],
    private readonly confirmations: Confirmations,
    /** Those that wait already. */
    private readonly earlier: readonly Order[],
  ) {}

  /** Whoever is logged in has orders that wait for a better price, and stop losses. */
  static async begin(
    world: World,
    accounts: readonly Account[],
    confirmations: Confirmations,
  ): Promise<Evening> {
    const waiting = await giveAll(world, accounts);
    setMarkets(world, '2');
    return new Evening(world, accounts, confirmations, waiting);
  }

  /** Orders that wait for the opening. */
  get waiting(): number {
    return orders(this.world).orders.filter(({ status }) => status === 'AMO SUBMITTED').length;
  }

  /** The markets open, and all that is ordered trades. Gives the positions that were turned round, or have grown. */
  async open(): Promise<string[]> {
    const { world } = this;
    const before = this.held();
    const ordered = this.told();
    setMarkets(world, '1');
    await tradeAll(world);
    return [...this.held()].flatMap(([name, { account, symbol, quantity }]) => {
      const had = before.get(name)?.quantity ?? 0;
      const isLess = (now: number) => now * had >= 0 && Math.abs(now) <= Math.abs(had);
      const hasRead = (warning: string) =>
        this.confirmations.hasRead(account, new RegExp(warning), this.since);
      const sold = this.earlier
        .filter((order) => nameOf(order) === name)
        .reduce((sum, { traded }) => sum + traded, 0);
      if (isLess(quantity) || (isLess(quantity + sold) && hasRead(`of ${symbol}[^.]* stays?:`))) return [];
      if (
        hasRead(
          `may be closed twice|may open a new position|of ${symbol}[^.]* (may trade beside|stays?: [^.]* new position)`,
        )
      )
        return [];
      const lines = ordered.filter(([contract]) => name.startsWith(contract)).map(([, line]) => line);
      const read = this.confirmations.readBy(account, this.since);
      return [`${had} ${name}, ${quantity} now\n${[...lines, ...read].join('\n')}`];
    });
  }

  /** By client, contract and product, over all exchanges. */
  private held(): Map<string, { account: Account; symbol: string; quantity: number }> {
    const held = new Map<string, { account: Account; symbol: string; quantity: number }>();
    for (const account of this.accounts)
      for (const { scrip, product, netQuantity } of orders(this.world).books(account).positions.all) {
        const name = nameOf({ account, scrip, product });
        const quantity = (held.get(name)?.quantity ?? 0) + netQuantity;
        held.set(name, { account, symbol: scrip.symbol, quantity });
      }
    return held;
  }

  /** The orders of the evening, for whoever looks for a fault. */
  private told(): [contract: string, line: string][] {
    return orders(this.world).orders.map((order) => {
      const { scrip, product, side, type, status, placedAt } = order;
      const at = new Date(placedAt).toISOString().slice(11, 23);
      const terms = `${side} ${pendingQuantity(order)} on ${scrip.exchange}`;
      return [contractOf(order), `  ${at} ${terms}, product ${product}, type ${type}, ${status}`];
    });
  }
}

/** Whatever waits, at whatever price. */
export async function tradeAll(world: World): Promise<void> {
  const open = new Set(
    orders(world)
      .orders.filter(isOpen)
      .map(({ scrip }) => scrip),
  );
  for (const ticks of [0, 60, -60, 0])
    for (const scrip of open) {
      world.trade(scrip, world.quote(scrip).last + ticks * scrip.tick, 1_000_000);
      await new Promise((done) => setTimeout(done, 30));
    }
}

type Owned = Pick<Order, 'account' | 'scrip' | 'product'>;

/** The same on every exchange. */
export const contractOf = ({ account, scrip }: Omit<Owned, 'product'>): string =>
  [account.userId, scrip.symbol, scrip.instrument, scrip.expiry, scrip.strike, scrip.optionType].join(' ');

const nameOf = (owned: Owned): string => `${contractOf(owned)} ${owned.product}`;

export function setMarkets(world: World, state: '1' | '2'): void {
  for (const segment of new Set(world.scrips.map((scrip) => scrip.segment)))
    setMarketState(world, segment, state);
}
