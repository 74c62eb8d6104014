import { inIndia } from '../Common/dates';
import { Global } from '../Common/Global';
import { sameId } from '../Common/numbers';
import type { fn_OnlineResponse } from './records';

/** The orders of each client, as far as messages and books have told them. What they are for: `orderNumbers.ts`. */

/** As far as it was told. */
export interface Said {
  own: string;
  gateway: string;
  exchange: string;
  token: string;
  side: string;
  /** In the codes of messages. */
  product: string;
  quantity: number;
}

export interface Order extends Said {
  /** The exchange or the book has named its gateway number: an acknowledgement tells too little to be sure. */
  isNamed: boolean;
  /** When it was sent from here. */
  leftAt?: number;
  /** 1: it may never have arrived, or what was told of it came in a gap. 2: the book does not know it. */
  doubt: 0 | 1 | 2;
  /** From before the last login, or the last night, and no book has named it since. */
  isOld: boolean;
  /** How often what was told of it has turned out to be another order's. */
  mistaken: number;
  /** Where nobody has told its product: as which it was to be changed or cancelled, and the gateway refused. */
  askedAs?: string;
  refusedAs?: string | undefined;
}

export type OrderNumbers = Readonly<Said & Pick<Order, 'mistaken'>>;

/** Who logs in again is the same client. */
export const clientId = (): string => `${Global.User.GroupId} ${Global.User.UserId}`;

/** Of a new order, while several could be meant. */
interface Refusal {
  record: fn_OnlineResponse;
  among: readonly Order[];
  /** Without numbers, two of the same words may be one message or two: it says no more than why an order is missing. */
  mayBeCopy: boolean;
}

/** Every client has numbers of his own. */
export class Orders {
  readonly byRequest = new Map<number, Order>();
  /** New orders of this device, the oldest first. */
  readonly sent = new Set<Order>();
  readonly byGateway = new Map<string, Order>();
  readonly byExchange = new Map<string, Order>();
  /** Numbers of new orders that the gateway has taken or refused while several could be meant. */
  readonly unclaimed = new Set<string>();
  readonly refusals = new Set<Refusal>();
  day = '';
}

const clients = new Map<string, Orders>();

export function ofClient(): Orders {
  const id = clientId();
  const orders = clients.get(id) ?? new Orders();
  clients.set(id, orders);
  const today = inIndia().toDateString();
  if (orders.day !== today) {
    doubtAll(orders);
    for (const order of orders.sent) order.doubt ||= 1;
  }
  orders.day = today;
  return orders;
}

export function doubtAll({ byGateway, unclaimed }: Orders): void {
  for (const order of byGateway.values()) order.isOld = true;
  unclaimed.clear();
}

export const NOTHING: Said = {
  own: '',
  gateway: '',
  exchange: '',
  token: '',
  side: '',
  product: '',
  quantity: 0,
};

export const orderFrom = (said: Partial<Said>): Order => ({
  ...NOTHING,
  ...said,
  ...{ isNamed: false, doubt: 0, isOld: false, mistaken: 0 },
});

/** An exchange that has none yet writes 0, and so does a book that keeps none of the client's own. */
export const numberIn = (text: unknown): string => (sameId(text, 0) ? '' : String(text).trim());

/** Until the market opens a product has another code. */
export const productIn = (code: string): string => code.trim().replace(/^A(?=[MD]$)/, '');

export const agree = (one: string, other: string): boolean =>
  one === '' || other === '' || sameId(one, other);

/** A trade tells its own quantity: it rules out smaller orders only. */
export const hasTerms = (order: Order, { product, quantity }: Said, isTrade: boolean): boolean =>
  agree(order.product, product) &&
  (isTrade ? quantity <= order.quantity : quantity === 0 || quantity === order.quantity);
