import { alone } from '../../Common/attempt';
import { numberOr } from '../../Common/numbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { ScreenScope } from '../../framework/types';
import type { OrderRow } from '../books/orderRecord';
import { countsLots, shownQuantity } from '../exchange/lotSizes';
import { Held, soon, sumOf } from './held';
import type { fn_NetPosition } from './position';
import type { PositionType } from './readPositions';

/** How many an order may still close, or why it closes nothing; nothing at all when nobody can say. */
export type Left = number | string | undefined;

interface Reading {
  left(): Promise<Left>;
  /** What stays beside an order for so many. */
  stays?(quantity: number): Promise<string | undefined>;
}

type Order = Readonly<fn_OrderEntryRequest>;

export const NOT_SENT = 'The order was not sent.';
export const UNDER_WAY = 'It is being closed or converted already';

/** Who wants to get out has to hear in time that he must find another way. */
const LONGEST_WAIT_MS = 10_000;

/** What an order closes. Whichever road it has taken, it passes here when it leaves. */
export class ClosedPosition {
  /** Orders that wait, for the question. */
  stays = '';
  /** What of it was closed meanwhile, and no longer by this order. */
  note = '';

  /** Of the positions of one `key` one is on its way at a time; none where whoever sends it sees to that. */
  constructor(
    private readonly reading: Reading,
    readonly key?: string,
  ) {}

  /** For the result. */
  get notes(): string {
    return [this.note, this.stays].filter(Boolean).join(' ');
  }

  left(): Promise<Left> {
    return soon(this.reading.left(), LONGEST_WAIT_MS);
  }

  /** Before the question. An order book without an answer keeps nobody from getting out. */
  async look(quantity: number): Promise<void> {
    const stays = this.reading.stays && (await soon(this.reading.stays(quantity)));
    this.stays = stays ?? '';
  }

  /** What leaves, or why nothing does: never more than is left, and never more than the client has confirmed. */
  async admit(order: Order): Promise<Order | string> {
    const left = await this.left();
    const why = whyNot(left);
    const asked = numberOr(order.Qty, 0);
    if (why || typeof left !== 'number') return `${why}. ${NOT_SENT}`;
    if (asked <= left) return order;
    const isInLots = countsLots(order.MarketSegID);
    this.note = `Only ${shownQuantity(left, isInLots)} of ${shownQuantity(asked, isInLots)} were left to close.`;
    return { ...order, Qty: left, DiscQty: Math.min(numberOr(order.DiscQty, 0), left) };
  }
}

/** Nothing when there is something to close. */
export function whyNot(left: Left): string | undefined {
  if (left === undefined) return 'Your position could not be read';
  if (left === 0) return 'This position is closed already';
  return typeof left === 'string' ? left : undefined;
}

/** An order to buy closes what was sold. */
export const closable = (held: number, side: string): number => Math.max(0, side === 'SELL' ? held : -held);

/** An order of the form closes one position, all of it or a part. Orders that wait keep nobody from getting out. */
export function closedBy(side: string, type: PositionType, whole: string): ClosedPosition {
  const position = { Whole: whole };
  return new ClosedPosition(
    {
      left: async () => {
        const held = await Held.now(type, false);
        return held && closable(held.open(position), side);
      },
      stays: async (quantity) => {
        const held = await Held.now(type);
        return held && staysBeside(held, position, quantity);
      },
    },
    whole,
  );
}

/** Orders that leave together share one reading. */
export function together<Result>(read: () => Promise<Result>): () => Promise<Result> {
  let reading: Promise<Result> | undefined;
  return () => {
    if (!reading) {
      reading = read();
      setTimeout(() => {
        reading = undefined;
      });
    }
    return reading;
  };
}

/** So long the books may say that it is still held. */
const BOOKED_AFTER_MS = 2000;

/** Orders that close positions, named over all exchanges. Nobody else begins to close or convert them. */
export function whileClosing(
  wholes: readonly string[],
  scope: Pick<ScreenScope, 'refresh'>,
  run: (free: ReadonlySet<unknown>) => Promise<void>,
): Promise<void> {
  return new Promise((sent) => {
    const closing = alone(wholes, async (free) => {
      await run(free);
      sent();
      await new Promise((booked) => setTimeout(booked, BOOKED_AFTER_MS));
    });
    // their buttons are there again
    void closing.then(() => scope.refresh());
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

/** "3 lots of GOLD" */
function inAll(orders: readonly OrderRow[]): string {
  const { ScripDet, DisplaySymbol } = orders[0]!.ScriptName;
  return `${shownQuantity(sumOf(orders), countsLots(ScripDet.MktSegId))} of ${DisplaySymbol}`;
}
