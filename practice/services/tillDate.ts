/*
 * Writes the book of orders that stand for several days, and the history of a single one, as pages
 * of text rows. Both read the map `tillDate`, which holds under each id the order's days from
 * first to last. The book makes one row from the last day, the summary one row from each day, and
 * both turn the rows newest first before cutting out a page. Quantities of the whole order are put
 * together from the day's own and what was traded on earlier days.
 */
import type { Books } from '../orders/books';
import { isOpen, type Order, pendingQuantity } from '../orders/order';
import { orderData } from '../orders/orderData';
import { orderTypeText, plain, productText } from '../orders/words';
import { rupees } from '../records';
import { clockTime, dayMonthYear } from '../time';
import { type Call, type Reply, reply, type ServiceMethods, type World } from '../types';
import { flag } from './orderBook';
import { fromBooks, fromBooksOfNamed } from './orders';

const TRADING = 'TradingJSONWCF.svc';

/** One page of rows, counted from 1. The reply tells the number of the last one. */
export function page(rows: readonly string[], number = '1', size = '20'): Reply {
  // With 45 rows, size 20 and page 3 the slice starts at 40 and holds five rows, and TotalRecords
  // is 3. Zero or less counts as 1 for page and size alike; no rows give 0 pages.
  const length = Math.max(1, Number(size));
  const first = (Math.max(1, Number(number)) - 1) * length;
  const TotalRecords = Math.ceil(rows.length / length);
  return reply(rows.slice(first, first + length).join('$'), { TotalRecords });
}

/** What has become of the whole by its last day. An order that a client cancels has a step that says so. */
function stateOf(order: Order): string {
  // The order of the tests matters: an open order is active whatever its steps say, and one traded
  // in full is completed before its status is looked at.
  if (isOpen(order)) return 'ACTIVE';
  if (order.traded === order.quantity) return 'COMPLETED';
  if (order.status === 'OMS REJECT') return 'REJECTED';
  return order.steps.at(-1)?.status === 'CANCELLED' ? 'CANCELLED' : 'EXPIRED';
}

function row(order: Order, world: World): string {
  const { scrip, quantity, traded, tradedBefore } = order;
  const open = pendingQuantity(order);
  // `quantity` is what the day began with. If 40 were traded before, and 10 of the day's 60 are
  // traded and 50 pending, the four numbers after the state are 100, 50, 50 and 0. The last is
  // what will no longer trade.
  const data = [
    ...orderData(order, world),
    stateOf(order),
    tradedBefore + quantity,
    open,
    tradedBefore + traded,
    quantity - traded - open,
    order.validity,
    order.days,
    world.isSparing ? '' : order.longTermId,
    tradedBefore,
  ];
  return [
    flag(isOpen(order)),
    flag(isOpen(order)),
    order.side,
    '',
    '',
    rupees(scrip, order.price),
    order.status,
    '',
    order.exchangeNumber,
    productText(scrip, order.product, world),
    rupees(scrip, order.trigger),
    orderTypeText(order),
    clockTime(order.changedAt),
    plain(order.reason),
    order.disclosed,
    '',
    order.cancelsOnLogout ? 2 : 1,
    dayMonthYear(order.placedAt),
    order.isPreOpen ? 'Y' : 'N',
    order.placedFrom,
    order.changedFrom,
    '',
    '',
    scrip.segment,
    data.join(','),
  ].join('|');
}

/** The newest first, as each stands on its last day. */
function book({ tillDate }: Books, { fields, world }: Call) {
  // The map keeps the order of insertion, so reversing a copy puts the newest id first. Every list
  // of days must hold at least one order.
  const rows = [...tillDate.values()].reverse().map((days) => row(days.at(-1)!, world));
  return page(rows, fields['681'], fields['682']);
}

/** An order day by day, the last one first. */
function summary({ tillDate }: Books, { text }: Call) {
  // The first part is ignored. A missing page or size falls to the defaults of `page`, and an
  // unknown id gives an empty page.
  const [, id = '', number, size] = text.split('|');
  const days = tillDate.get(id) ?? [];
  // Days are numbered before the rows are reversed, so the first day keeps number 1 at the end of
  // the reply. The state is that of the whole order and the same in each row, while the status is
  // the day's own.
  const rows = days.map((order, place) => {
    const { scrip, quantity, traded, tradedBefore } = order;
    const at = order.steps[0]?.at ?? order.placedAt;
    return [
      place + 1,
      dayMonthYear(at),
      clockTime(order.placedAt),
      id,
      order.exchangeNumber,
      order.clientNumber,
      scrip.exchange,
      scrip.symbol,
      scrip.series,
      order.side,
      tradedBefore + quantity,
      rupees(scrip, order.price),
      stateOf(days.at(-1)!),
      order.status,
      pendingQuantity(order),
      traded,
      tradedBefore,
    ].join('|&|');
  });
  return page(rows.reverse(), number, size);
}

export const methods: ServiceMethods = {
  [`${TRADING}/GetGTDBookCalyrApp`]: fromBooks(book),
  [`${TRADING}/GetGTDOrderSummary`]: fromBooksOfNamed(summary),
};
