import type { Scrip } from '../types';
import type { Books, Release } from './books';
import { type Order, pendingQuantity } from './order';

/** Under each number of a depository so many shares can be sold as it has blocked, and on that day alone. */

/** An order that names none, from another device, goes out under one all the same. */
const numbers = new WeakMap<Order, Release>();

/** Of clients whose broker sells nothing that is blocked unless a new order names its number. */
export const soldByNumber = new WeakSet<Books>();

/** Of a conversion he asks the depository; it names no number. */
export function hear({ releases }: Books, reference?: string): void {
  for (const release of releases)
    if (reference === undefined || release.reference === reference) release.isUnheard = false;
}

function leftOf(release: Release, { orders }: Books, except?: Order): number {
  const isUnder = (order: Order) =>
    (numbers.get(order)?.reference ?? order.deliveryReference) === release.reference;
  return orders
    .filter((order) => isUnder(order) && order.gatewayNumber !== except?.gatewayNumber)
    .reduce(
      (left, order) => left - order.traded - pendingQuantity(order),
      release.quantity - (release.converted ?? 0),
    );
}

/** Where less is blocked than it sells, the rest comes from elsewhere. */
export function numberProblem(order: Order, books: Books): string | undefined {
  const { scrip, deliveryReference: reference, quantity } = order;
  const named = books.releasesToday(scrip).find((release) => release.reference === reference);
  if (reference && (!named || leftOf(named, books, order) <= 0))
    return `No ${scrip.symbol} are left under ${reference}`;
  const release = named ?? blockedFor(books, scrip, quantity, order);
  if (release && !named && order.status === 'OMS XMITTED' && soldByNumber.has(books))
    return `No ${scrip.symbol} are sold without the number of your depository`;
  if (release) numbers.set(order, release);
  return undefined;
}

/** What names no number has one all the same, unless it was bought today or lies with the broker. */
export function blockedFor(books: Books, scrip: Scrip, quantity: number, order?: Order): Release | undefined {
  const left = (release: Release) => Math.max(0, leftOf(release, books, order));
  const releases = books.releasesToday(scrip);
  const blocked = releases.reduce((sum, release) => sum + left(release), 0);
  const isElsewhere = books.deliverable(scrip, order) - blocked >= quantity;
  const most = releases.reduceRight<Release | undefined>(
    (best, each) => (Math.min(left(each), quantity) > (best ? left(best) : 0) ? each : best),
    undefined,
  );
  return isElsewhere ? undefined : most;
}
