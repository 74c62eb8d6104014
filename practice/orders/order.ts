import { endOfContract } from '../time';
import type { Account, Scrip } from '../types';

export type Side = 'B' | 'S';

export const OrderType = { limit: 1, market: 2, stopLimit: 3, stopMarket: 4 } as const;

/** As the books name them, with their codes in messages (tag 20). */
export const STATUS_CODES = {
  'OMS XMITTED': 3,
  PENDING: 5,
  CANCELLED: 6,
  EXECUTED: 7,
  'OMS REJECT': 10,
  'ORDER ERROR': 11,
  FROZEN: 12,
  'A.CANCEL': 17,
  'AMO SUBMITTED': 18,
  'AMO CANCELLED': 19,
} as const;
export type Status = keyof typeof STATUS_CODES;

/** What a client may still change. Prices are whole numbers in units of 1 / locator, as in the messages. */
export interface Terms {
  /** 1 limit, 2 market, 3 stop-loss limit, 4 stop-loss market, 8 to 11 auctions. */
  type: number;
  /** In lots on the segments that count lots. */
  quantity: number;
  disclosed: number;
  price: number;
  trigger: number;
  /** 1 day, 2 good till date, 3 till cancelled, 4 immediate, 5 session, 6 fill or kill, 11 shares till date. */
  validity: number;
  days: number;
  /** Market protection in hundredths of a percent. */
  protection: number;
  cancelsOnLogout: boolean;
}

export interface Order extends Terms {
  account: Account;
  scrip: Scrip;
  side: Side;
  /** 'M', 'D', 'MF', 'MP', 'PT', 'B', and 'AM' or 'AD' until the market opens. */
  product: string;
  status: Status;
  reason: string;
  traded: number;
  clientNumber: string;
  gatewayNumber: string;
  /** Empty until the exchange has the order. */
  exchangeNumber: string;
  /** Names the order beside its numbers, in every change (tag 254). */
  orderTime: string;
  placedAt: number;
  changedAt: number;
  placedFrom: string;
  changedFrom: string;
  isPreOpen: boolean;
  participant: string;
  offerMargin: string;
  recommendation: string;
  deliveryReference: string;
  /** Of orders in shares that live longer than a day: one for all days. */
  longTermId: string;
  /** Of such an order: what earlier days have traded, beside its quantity. */
  tradedBefore: number;
  /** Of bracket and margin-plus orders: shared by all legs. */
  cover?: Cover;
  /** 0, or of bracket orders 9 main, 10 stop loss, 11 profit, 12 exit. */
  leg: number;
  hasTriggered: boolean;
  treatment: Treatment;
  steps: Step[];
}

/** What a test wants of one order, in the place of the usual. */
export interface Treatment {
  /** The client's own number of the order that is meant, where several are on their way. */
  of?: string;
  /**
   * The text with which it is refused: by the order management, already in the answer to the request, by the gateway,
   * by the exchange, or only its exit leg. What `fill` names of a new order trades before.
   */
  refuse?: string;
  refusedBy?: 'answer' | 'gateway' | 'exchange' | 'exit';
  /** What the service says that takes it, in place of its usual words. */
  says?: string;
  /** It arrives and is carried out, but no word of it comes back: not over HTTP and not on the socket. */
  isSilent?: boolean;
  /** What becomes of it stands in the books alone, comes twice on the socket, or without the word of the gateway. */
  told?: 'never' | 'twice' | 'later';
  /** So much later it is told on the socket. */
  toldLateMs?: number;
  /** So long it is on its way to the gateway: what has left after it comes before it. */
  arrivesLateMs?: number;
  /** All that becomes of it at once happens, and is told, before the trading service has answered the request. */
  isInstant?: boolean;
  /** How much of it trades at once, whatever the market; the rest never does. 0 keeps it pending. */
  fill?: number | 'all';
  /** So long the order management has it before anything becomes of it: orders, changes, conversions. */
  lateMs?: number;
  /** The same until then, however fast or busy the machine is. */
  after?: Promise<unknown>;
  /** Its trades stand in the positions so much later than in the order book. */
  bookedLateMs?: number;
  /** The exchange looks at it first: it trades after `desk.thaw(order)`, or never. */
  isFrozen?: boolean;
}

/** One line of the order's history. */
export interface Step {
  status: Status;
  quantity: number;
  price: number;
  at: number;
}

/** The legs that close what a main leg has opened. */
export interface Cover {
  id: string;
  status: 'PENDING' | 'COMPLETED' | 'CONVERTED' | 'CANCELLED';
  main: Order;
  /** One pair for a bracket order; margin plus has no profit leg. */
  stopLoss?: Order;
  profit?: Order;
  exit?: Order;
  type: number;
  price: number;
  trigger: number;
  profitPrice: number;
  /** The stop loss moves by the first whenever the last price has moved by the second. */
  stopJump: number;
  priceJump: number;
  /** The last price from which the next jump counts. */
  jumpsFrom: number;
}

export interface Trade {
  order: Order;
  number: string;
  quantity: number;
  price: number;
  /** What the order still had to trade after it. */
  pending: number;
  at: number;
}

export const pendingQuantity = (order: Order): number => (isOpen(order) ? order.quantity - order.traded : 0);

export const isOpen = ({ status }: Order): boolean =>
  status === 'PENDING' || status === 'AMO SUBMITTED' || status === 'FROZEN';

const LONGER_THAN_A_DAY = [2, 3, 11];
const TILL_CANCELLED = 3;

/** The close ends it, though the books show it as pending until midnight. */
export const endsAtClose = ({ status, validity }: Order): boolean =>
  status === 'PENDING' && !LONGER_THAN_A_DAY.includes(validity);

/** Whether what is open this midnight stays so on the day that begins. */
export const staysOpen = ({ validity, days, scrip }: Order, midnight: number): boolean =>
  LONGER_THAN_A_DAY.includes(validity) &&
  (validity === TILL_CANCELLED || days > 0) &&
  endOfContract(scrip.expiry) > midnight;

export const isAfterMarket = ({ product }: Order): boolean => product === 'AM' || product === 'AD';

export const isStopLoss = ({ type }: Terms): boolean =>
  type === OrderType.stopLimit || type === OrderType.stopMarket;

export const opposite = (side: Side): Side => (side === 'B' ? 'S' : 'B');

const SEGMENTS_IN_LOTS = [5, 9, 11, 13, 15, 16, 19, 21, 25, 38];

export const countsLots = ({ segment }: Scrip): boolean => SEGMENTS_IN_LOTS.includes(segment);

/** Rupees for a quantity as ordered. */
export function tradeValue(scrip: Scrip, quantity: number, price: number): number {
  const [priced, of, general, ofAll] = scrip.factors;
  const units = (countsLots(scrip) ? scrip.lot : 1) * (priced / of) * (general / ofAll);
  return (quantity * units * price) / scrip.locator;
}
