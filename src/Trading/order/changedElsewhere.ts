import { daysLeftOf, openingText } from '../books/modification';
import { withLegs } from '../known/orderRecord';
import { ordersNow } from '../known/ordersNow';
import { changedTerms, inWords, isSame, NAMES, type Term } from './changedTerms';
import type { ChangeableTerms } from './contractTerms';
import { fn_OrderEntryViewModel as Order } from './model';

/**
 * A dealer, or the client on another device, can change an order while its form is open. A change names all terms of
 * its order: without a look into the book it would undo theirs.
 */

const LONGEST_WAIT_MS = 5000;

/** The row of the order as it stands, for whoever is about to change it; nothing without an answer in time. */
export async function rowOfNow(order: Order, tellLate?: (change: string) => void): Promise<Row | undefined> {
  const { asItStood: before } = order;
  // a call that breaks off costs no more than a second one
  const asked = ordersNow().then((book) => book ?? ordersNow());
  const late = new Promise<undefined>((end) => setTimeout(end, LONGEST_WAIT_MS));
  const book = await Promise.race([asked, late]);
  if (!book && before && tellLate) void asked.then(lookLate(order, before, tellLate));
  return rowOf(order, book);
}

const ELSEWHERE = 'The order was changed elsewhere';
const REFUSED = 'Your last change was refused, and the order is as it was';
const NOT_MADE = 'Your last change was not made, or was changed elsewhere since';

/** What was changed, which the form takes over beside what its client has changed himself. */
export function takeChanges(
  order: Order,
  row: Row | undefined,
  cause = order.unsure ? NOT_MADE : ELSEWHERE,
): string {
  const { asItStood: before } = order;
  const now = before && bookedTerms(order, row);
  if (!now) return '';
  const changed = NAMES.filter(
    ([term]) => !isSame(before[term], now.terms[term]) && !isNoChange(order, term),
  );
  const hasTraded = order.hasQty && !now.hasQty;
  if (changed.length === 0 && !hasTraded) return '';
  if (!order.isGone) takeOver(order, before, now.text);
  const told = changed.map((name) => inWords(name, before, now.terms));
  if (hasTraded) told.unshift('it has traded');
  return `${cause}: ${told.join(', ')}.`;
}

/** Who moves his stop loss waits no longer for a slow book: what he has undone without knowing he reads afterwards. */
function lookLate(order: Order, before: ChangeableTerms, tell: (change: string) => void) {
  const untouched = NAMES.filter(([term]) => isSame(order[term], before[term]) && !isNoChange(order, term));
  return (book: Book) => {
    const now = bookedTerms(order, rowOf(order, book));
    const undone = now ? untouched.filter(([term]) => !isSame(before[term], now.terms[term])) : [];
    if (undone.length === 0) return;
    const told = undone.map((name) => inWords(name, before, now!.terms));
    tell(`${ELSEWHERE} before your change: ${told.join(', ')}. See the order book for how it stands.`);
  };
}

type Book = Awaited<ReturnType<typeof ordersNow>>;
type Row = ReturnType<typeof withLegs>[number];

const rowOf = (order: Order, book: Book): Row | undefined =>
  withLegs(book ?? []).find(({ orderGatewayID }) => orderGatewayID === String(order.GatewayOrderNo));

/** Nothing of an order that is over: the broker refuses its change, and the result says how it stands. */
function bookedTerms(order: Order, row: Row | undefined) {
  if (!row?.isPending) return undefined;
  const GTD = daysLeftOf(row) || order.OEJSONData.GTD;
  const text = openingText(row, order.paid > 0 ? String(order.paid) : undefined, {
    PageSource: order.PageSource,
    ...(GTD && { GTD }),
  });
  const { asItStood, hasQty } = read(text);
  return { text, hasQty, terms: asItStood! };
}

/** The book mostly knows soon what was told, and sometimes later. */
const BOOK_LAGS_MS = [500, 3000];

/**
 * When a change is told, which may also be an earlier one of the client's own. What he is about to confirm stays as he
 * reads it.
 */
export async function showChanges(order: Order, isRefused = false): Promise<void> {
  const isOpen = () => !order.isGone && !order.isChecked && !order.isUnderWay;
  for (const lag of BOOK_LAGS_MS) {
    await new Promise((settled) => setTimeout(settled, lag));
    const row = isOpen() ? await rowOfNow(order) : undefined;
    const change = isOpen() && takeChanges(order, row, isRefused ? REFUSED : undefined);
    if (!change) continue;
    order.renewalNote = change;
    order.isNoteLate = true;
    order.ContextCtrl?.refresh();
    return;
  }
}

function read(text: string): Order {
  const order = new Order();
  // nobody asks what the legs of a new order would have to keep to
  order.fn_CheckForMarginPlus = () => {};
  order.PopulateOE(text, false);
  order.DestroyView();
  return order;
}

const STOP_LOSS: readonly Term[] = ['SelMPTriggerPrice', 'SelMPPrice'];

/** A trailing stop loss moves by itself, and a change of something else leaves it alone. */
function isNoChange(order: Order, term: Term): boolean {
  // the price of a margin-plus order is that of its stop loss
  if (order.isMarginPlus && term === 'limitPrice') return true;
  const isLeft = STOP_LOSS.every((each) => isSame(order[each], order.asItStood![each]));
  return STOP_LOSS.includes(term) && order.SelTrailingSL && isLeft;
}

function takeOver(order: Order, before: ChangeableTerms, text: string): void {
  const entered = changedTerms(order, before).map((term) => [term, order[term]]);
  const { OrdEntDetailsVisible, SelMarketLot, lotAsked } = order;
  order.PopulateOE(text);
  Object.assign(order, Object.fromEntries(entered), { OrdEntDetailsVisible, SelMarketLot, lotAsked });
}
