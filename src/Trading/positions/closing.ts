import { atSessionEnd } from '../../Common/atSessionEnd';
import { alone, type Ending } from '../../Common/attempt';
import { numberOr } from '../../Common/numbers';
import { soon } from '../../Common/soon';
import { together } from '../../Common/together';
import { isAbout } from '../../communicator/orderNumbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { ScreenScope } from '../../framework/types';
import { countsLots, shownQuantity } from '../exchange/lotSizes';
import { holdWhileClosing, LONGEST_WAIT_MS } from '../known/holds';
import type { OrderRow } from '../known/orderRecord';
import { ordersNow } from '../known/ordersNow';
import type { fn_NetPosition } from '../known/position';
import type { PositionType } from '../known/readPositions';
import { contractInWords } from '../scrips/contractNames';
import { Held, sumOf } from './held';

/** What an order may still close, or why it closes nothing; nothing at all when nobody can say. */
export type Left = { quantity: number; isAll: boolean } | string | undefined;

type Order = Readonly<fn_OrderEntryRequest>;

interface Reading {
  left(): Promise<Left>;
  /** What stays beside an order for so many, before the client is asked. */
  asked?(quantity: number): Promise<string>;
  /** The same at the moment in which the order leaves. */
  leaving?(order: Order): Promise<string>;
}

export const NOT_SENT = 'The order was not sent.';
export const UNDER_WAY = 'It is being closed or converted already';
export const ORDERS_UNKNOWN = 'Your pending orders could not be read; what they close may be closed twice.';
/** Nobody reads the positions for an order that is given from a quote. */
export const ANOTHER_WAY = 'To get out all the same, close it from its quote, in the same product.';

/** Without the order book the client is asked to take a risk: so long it may take. */
const ORDERS_MS = 5000;
export const ordersSoon = () => soon(ordersNow(), ORDERS_MS);

/** What an order closes. Whichever road it has taken, it passes here when it leaves. */
export class ClosedPosition {
  /** Orders that wait, for the question. */
  stays = '';
  /** What of it was closed meanwhile, and no longer by this order. */
  note = '';
  /** Nothing has left, since nobody could say what is held. */
  isUnread = false;
  /** The notes for the result, when the order book has answered. */
  later: Promise<string> = Promise.resolve('');

  /** `isAlone`: of several that leave together, whoever sends them sees to it that nobody else closes the same. */
  constructor(
    private readonly reading: Reading,
    private readonly whole: string,
    private readonly isAlone = true,
  ) {}

  /** Of the positions of one key one is on its way at a time. */
  get key(): string | undefined {
    return this.isAlone ? this.whole : undefined;
  }

  /** For the result. */
  get notes(): string {
    return [this.note, this.stays].filter(Boolean).join(' ');
  }

  left(): Promise<Left> {
    return this.reading.left();
  }

  /** Before the question. */
  async look(quantity: number): Promise<void> {
    this.stays = (await this.reading.asked?.(quantity)) ?? '';
  }

  /** What leaves, or why nothing does: never more than is left, and never more than the client has confirmed. */
  async admit(order: Order): Promise<Order | string> {
    const stays = this.reading.leaving?.(order);
    const left = await this.left();
    const asked = numberOr(order.Qty, 0);
    this.isUnread = left === undefined;
    if (typeof left !== 'object') {
      const way = this.isUnread && this.isAlone ? ` ${ANOTHER_WAY}` : '';
      return `${left ?? NOT_READ}. ${NOT_SENT}${way}`;
    }
    if (stays) this.later = this.readLater(stays);
    const { quantity, isAll } = left;
    if (asked <= quantity) return order;
    const [some, all] = [quantity, asked].map((each) => shownQuantity(each, countsLots(order.MarketSegID)));
    this.note = isAll
      ? `Only ${some} of ${all} were left to close.`
      : `This order closes ${some} of ${all}. More may be open: see your positions.`;
    return { ...order, Qty: quantity, DiscQty: Math.min(numberOr(order.DiscQty, 0), quantity) };
  }

  /** What somebody has ordered while the question stood; without an answer, what was known then. */
  private async readLater(reading: Promise<string>): Promise<string> {
    const stays = await soon(reading, LONGEST_WAIT_MS);
    if (stays !== undefined && stays !== ORDERS_UNKNOWN) this.stays = stays;
    return this.notes;
  }

  send(order: Order, send: () => Promise<Ending>): Promise<Ending> {
    return holdWhileClosing(this.whole, order, send);
  }
}

export const NOT_READ = 'Your position could not be read';

/** An order to buy closes what was sold. */
export const closable = (held: number, side: string): number => Math.max(0, side === 'SELL' ? held : -held);

/** Of so many that it may close, as `held` counts them. */
export function leftOf(
  held: Held,
  position: Pick<fn_NetPosition, 'Whole'>,
  open: number,
  side: string,
): Left {
  const quantity = closable(open, side);
  if (quantity > 0) return { quantity, isAll: held.isSure(position) };
  return held.trading(position, side) || held.instead(position) || 'This position is closed already';
}

/** What the client has seen when he chose a position: his orders are told from it while the positions are late. */
let seen: Held | undefined;
atSessionEnd(() => {
  seen = undefined;
});
export const noteSeen = (held: Held): void => {
  seen = held;
};

/** An order of the form closes one position, all of it or a part. Orders that wait keep nobody from getting out. */
export function closedBy(side: string, type: PositionType, whole: string): ClosedPosition {
  const position = { Whole: whole };
  const settled = together(() => Held.beforeClosing(type, [position], false));
  return new ClosedPosition(
    {
      left: async () => {
        const held = await settled();
        return held && leftOf(held, position, held.open(position), side);
      },
      asked: (quantity) => {
        const now = soon(Held.now(type, false), ORDERS_MS).then((held) => held ?? seen);
        return readStays(now, position, quantity, [], ordersSoon());
      },
      leaving: (order) => readStays(settled(), position, numberOr(order.Qty, 0), [order]),
    },
    whole,
  );
}

/** Both are asked at once. `leaving` are no longer among what waits. */
export async function readStays(
  reading: Promise<Held | undefined>,
  position: Pick<fn_NetPosition, 'Whole'>,
  quantity: number,
  leaving: readonly Order[] = [],
  book = ordersNow(),
): Promise<string> {
  const [orders, held] = await Promise.all([book, reading]);
  if (!orders || !held) return ORDERS_UNKNOWN;
  const others = orders.filter((row) => !leaving.some((order) => isAbout(row, order)));
  const sent = Math.min(quantity, Math.abs(held.open(position)));
  return staysBeside(await Held.of(held.positions, others), position, sent);
}

/** Orders that close positions, named over all exchanges. Nobody else begins to close or convert them. */
export function whileClosing(
  wholes: readonly string[],
  scope: Pick<ScreenScope, 'refresh'>,
  run: (free: ReadonlySet<unknown>) => Promise<void>,
): Promise<void> {
  return new Promise((sent) => {
    // their buttons are there again
    void alone(wholes, (free) => run(free).then(sent)).then(() => scope.refresh());
  });
}

/** What the client reads before and after a closing. */
export function stopsStay(stops: readonly OrderRow[]): string {
  if (stops.length === 0) return '';
  const [name, verb, them] =
    stops.length > 1 ? ['Stop losses', 'stay', 'them'] : ['A stop loss', 'stays', 'it'];
  return `${name} for ${inAll(stops)} ${verb}: cancel ${them} when this order has traded.`;
}

/** Nothing keeps him from getting out, but he must know what would open the opposite position. */
export function staysBeside(held: Held, position: Pick<fn_NetPosition, 'Whole'>, quantity: number): string {
  const closing = held.closing(position);
  const isMore = quantity + held.pending(position) > Math.abs(held.open(position));
  const [name, them] = closing.length > 1 ? ['Orders', 'them'] : ['An order', 'it'];
  const pending =
    closing.length > 0 && isMore
      ? `${name} for ${inAll(closing)} may trade beside this one: cancel ${them}, or more is closed than you hold.`
      : '';
  return [pending, stopsStay(held.stops(position))].filter(Boolean).join(' ');
}

/** Orders that close one product open it anew when it has become another one, but for a `rest`, as orders count it. */
export function staysBehind(held: Held, position: Pick<fn_NetPosition, 'Whole'>, rest: number): string {
  if (!held.knowsOrders)
    return 'Your pending orders could not be read; what they were to close may open a new position.';
  const waiting = held.open(position) === 0 ? [] : [...held.closing(position), ...held.stops(position)];
  if (sumOf(waiting) <= rest) return '';
  const [name, stay, them, trade] =
    waiting.length > 1 ? ['Orders', 'stay', 'them', 'they trade'] : ['An order', 'stays', 'it', 'it trades'];
  return `${name} for ${inAll(waiting)} ${stay}: cancel ${them}, or a new position opens when ${trade}.`;
}

/** "3 lots of GOLD 05 FEB'27 on MCX" */
function inAll(orders: readonly OrderRow[]): string {
  const scrip = orders[0]!.ScriptName;
  return `${shownQuantity(sumOf(orders), countsLots(scrip.ScripDet.MktSegId))} of ${contractInWords(scrip)}`;
}
