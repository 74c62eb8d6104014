import { sameId } from '../../Common/numbers';
import { soon } from '../../Common/soon';
import { escapeMarkup } from '../../Common/text';
import { unheardOf } from '../../Common/unheard';
import { clientId } from '../../communicator/orderNumbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { orderInShort } from '../../communicator/requestEndings';
import { LATEST_MS } from '../known/absentOrders';
import type { OrderRow } from '../known/orderRecord';
import { ordersNow } from '../known/ordersNow';
import { outcomeInWords } from '../known/orderWords';
import { isEnded, surelyTraded, tradedIn } from '../known/tradedInBook';
import { LAG_MS } from '../known/tradeNews';

/**
 * Who loads the page anew before his order is answered has heard nothing of it, and orders once more. Before he confirms
 * one like it, the order book is asked for the first, and he where that may be his already.
 */

type Order = Readonly<fn_OrderEntryRequest>;

/** Each order writes all others to the device anew: of hundreds that leave together no more is kept than is read. */
const KEPT = [
  ...(['Key', 'ClientOrderNumber', 'MarketSegID', 'TokenNo'] as const),
  ...(['OrderSide', 'Qty', 'ScripName', 'Symbol'] as const),
];

type Kept = Pick<Order, (typeof KEPT)[number]>;

export interface Unheard {
  /** While the page that has sent it stands, he reads there what becomes of it. */
  page: number;
  at: number;
  order: Kept;
}

/** By then he has found out. */
const LONGEST_MS = 3600_000;

function ofClient() {
  const kept = unheardOf<{ orders: readonly Unheard[] }>(clientId(), 'UnheardOrders');
  const read = () => (kept.read()?.orders ?? []).filter(({ at }) => Math.abs(Date.now() - at) < LONGEST_MS);
  const write = (orders: readonly Unheard[]) => (orders.length > 0 ? kept.keep({ orders }) : kept.forget());
  return {
    read,
    add: (one: Unheard) => write([...read(), one]),
    drop: (one: Unheard) =>
      write(read().filter(({ page, order }) => page !== one.page || order.Key !== one.order.Key)),
  };
}

/** For a new order that has just left. Gives what runs when its end is known. */
export function keepUnheard(order: Order): () => void {
  const unheard = ofClient();
  const kept = Object.fromEntries(KEPT.map((name) => [name, order[name]])) as unknown as Kept;
  const one = { page: performance.timeOrigin, at: Date.now(), order: kept };
  unheard.add(one);
  return () => unheard.drop(one);
}

/** Of whatever quantity: who is in doubt may order less. */
const isLike = ({ TokenNo, MarketSegID, OrderSide }: Kept, other: Order): boolean =>
  sameId(TokenNo, other.TokenNo) && sameId(MarketSegID, other.MarketSegID) && OrderSide === other.OrderSide;

export const unheardLike = (order: Order): Unheard[] =>
  order.GatewayOrderNo === ''
    ? ofClient()
        .read()
        .filter((each) => each.page !== performance.timeOrigin && isLike(each.order, order))
    : [];

export function forgetUnheard(orders: readonly Unheard[]): void {
  for (const each of orders) ofClient().drop(each);
}

/** What he has to know of them before he orders more; empty where nothing has come of them, and nothing can. */
export async function doubtsAbout(orders: readonly Unheard[]): Promise<string> {
  const sinceStart = performance.now();
  const now = Date.now();
  const rows = await soon(ordersNow());
  const found = orders.map(({ order }) => rows?.find((row) => isRowOf(row, order)));
  const traded = await soon(tradedIn(found.filter((row) => row !== undefined)));
  const doubts = orders.map(({ at, order }, position) => {
    const row = found[position];
    if (row) {
      const isVoid = isEnded(row) && traded?.(row) === 0;
      const outcome = outcomeInWords(row, (traded ?? surelyTraded)(row));
      return isVoid ? '' : `Your earlier order has arrived: ${outcome}.`;
    }
    const isOver = Math.min(sinceStart, now - at) >= LATEST_MS + LAG_MS;
    return rows && isOver && !rows.some((each) => mayBe(each, order))
      ? ''
      : `It is not known yet whether your earlier order has arrived: ${orderInShort(order)}.`;
  });
  return escapeMarkup(doubts.filter(Boolean).join(' '));
}

const isOfTerms = ({ ScriptName, Buy_Sell }: OrderRow, { MarketSegID, TokenNo, OrderSide }: Kept): boolean =>
  sameId(ScriptName.ScripDet.MktSegId, MarketSegID) &&
  sameId(ScriptName.ScripDet.Token, TokenNo) &&
  Buy_Sell === OrderSide;

const isRowOf = (row: OrderRow, order: Kept): boolean =>
  isOfTerms(row, order) && sameId(row.ScriptData.clientNumber, order.ClientOrderNumber);

/** Some books keep none of the client's own numbers. */
const mayBe = (row: OrderRow, order: Kept): boolean =>
  isOfTerms(row, order) && ['', '0'].includes(row.ScriptData.clientNumber.trim());
