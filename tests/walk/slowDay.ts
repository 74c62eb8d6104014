import { type Order, OrderType } from '../../practice/orders/order';
import { orders } from '../../practice/services/orders';
import type { Account, Scrip, World } from '../../practice/types';
import { findScrip, placeOrder } from '../orders';
import type { Confirmations } from './confirmed';
import { contractOf, giveAll, tradeAll } from './evening';

interface Contract {
  account: Account;
  symbol: string;
  /** By product. */
  held: Map<string, number>;
}

const sum = ({ held }: Contract): number => [...held.values()].reduce((all, quantity) => all + quantity, 0);

/** What another order of his sells meanwhile, bit by bit: of what he closes, on another exchange, in another product. */
export const OTHERS: readonly (readonly [Partial<Scrip>, product: string, bit: number])[] = [
  [{ segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' }, 'M', 75],
  [{ segment: 1, symbol: 'ABCIND' }, 'M', 10],
  [{ segment: 3, symbol: 'ABCIND' }, 'M', 10],
  [{ segment: 1, symbol: 'ABCIND' }, 'D', 10],
];

const BIT_MS = 400;

/** The positions lag behind the trades: what clients close and convert meanwhile may happen only once. */
export class SlowDay {
  private readonly since = Date.now();
  private readonly before: Map<string, Contract>;

  private constructor(
    private readonly world: World,
    private readonly accounts: readonly Account[],
    private readonly confirmations: Confirmations,
  ) {
    this.before = this.held();
  }

  private other: Order | undefined;
  private trades: NodeJS.Timeout | undefined;

  /** There is a bracket order, too, whose position can be converted. */
  static async begin(
    world: World,
    accounts: readonly Account[],
    confirmations: Confirmations,
    lagMs: number,
    other?: (typeof OTHERS)[number],
  ): Promise<SlowDay> {
    await giveAll(world, accounts);
    const desk = orders(world);
    const share = findScrip(world, { segment: 1, symbol: 'ABCIND' });
    const near = (factor: number) =>
      String(Math.round((world.quote(share).last * factor) / share.tick) * share.tick);
    desk.treat({ fill: 'all' });
    const stop = { 498: String(OrderType.stopMarket), 491: '0', 492: near(0.97), 493: near(1.03) };
    await placeOrder(world, share, { 368: 'B', ...stop });
    await new Promise((done) => setTimeout(done, 100));
    const day = new SlowDay(world, accounts, confirmations);
    desk.lagMs = lagMs;
    if (other) await day.sellBitByBit(...other);
    return day;
  }

  private async sellBitByBit(wanted: Partial<Scrip>, product: string, bit: number): Promise<void> {
    const { world } = this;
    const scrip = findScrip(world, wanted);
    const price = world.quote(scrip).last + 20 * scrip.tick;
    const terms = { 11: '2', 12: String((wanted.segment === 2 ? 1 : 4) * bit), 14: String(price) };
    this.other = await placeOrder(world, scrip, { ...terms, 368: product });
    this.trades = setInterval(() => world.trade(scrip, price, bit), BIT_MS);
  }

  /** All that waits trades. Gives the positions that were turned round, or have grown, without a word. */
  async end(): Promise<string[]> {
    clearInterval(this.trades);
    const desk = orders(this.world);
    const pause = () => new Promise((done) => setTimeout(done, desk.lagMs + 500));
    await pause();
    const ordered = desk.orders.map(
      ({ placedAt, account, side, quantity, traded, scrip, product, status }) => {
        const at = new Date(placedAt).toISOString().slice(11, 23);
        return `  ${at} ${account.userId} ${side} ${traded} of ${quantity} ${scrip.symbol} ${scrip.exchange} ${product} ${status}`;
      },
    );
    await tradeAll(this.world);
    await pause();
    desk.lagMs = 0;
    return [...this.held()].flatMap(([name, contract]) => {
      const known = this.before.get(name);
      const [had, has] = [known ? sum(known) : 0, sum(contract)];
      const isLess = has * had >= 0 && Math.abs(has) <= Math.abs(had);
      const isTurned = [...contract.held].some(([product, quantity]) => {
        const earlier = known?.held.get(product) ?? 0;
        return quantity * had < 0 && quantity * earlier >= 0 && quantity !== earlier;
      });
      // each product may be closed by itself, whatever the others hold
      const isClosed = [...contract.held].every(([product, quantity]) => {
        const earlier = known?.held.get(product) ?? 0;
        return quantity * earlier >= 0 && Math.abs(quantity) <= Math.abs(earlier);
      });
      if (isClosed || (isLess && !isTurned) || this.hasRead(contract)) return [];
      const shown = (held = new Map<string, number>()) => JSON.stringify(Object.fromEntries(held));
      const read = this.confirmations.readBy(contract.account, this.since);
      return [
        `${name}: ${shown(known?.held)}, ${shown(contract.held)} now\n${[...ordered, ...read].join('\n')}`,
      ];
    });
  }

  /** He has said yes to what would come of it. */
  private hasRead({ account, symbol }: Contract): boolean {
    const warnings = [
      'may be closed twice',
      'may open a new position',
      `of ${symbol}[^.]* (may trade beside|stays?:)`,
      `After this you [^.]* of ${symbol} `,
    ];
    return this.confirmations.hasRead(account, new RegExp(warnings.join('|')), this.since);
  }

  private held(): Map<string, Contract> {
    const all = new Map<string, Contract>();
    for (const account of this.accounts)
      for (const { scrip, product, netQuantity } of orders(this.world).books(account).positions.all) {
        const name = contractOf({ account, scrip });
        const contract = all.get(name) ?? { account, symbol: scrip.symbol, held: new Map() };
        contract.held.set(product, (contract.held.get(product) ?? 0) + netQuantity);
        all.set(name, contract);
      }
    // what he has sold in another product closes nothing
    const { other } = this;
    const held = other?.product === 'D' ? all.get(contractOf(other))?.held : undefined;
    held?.set('D', (held.get('D') ?? 0) + other!.traded);
    return all;
  }
}
