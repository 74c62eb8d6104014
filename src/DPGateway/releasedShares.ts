import { atSessionEnd } from '../Common/atSessionEnd';
import { inIndia } from '../Common/dates';
import { enteredNumber, numberOr, sameId } from '../Common/numbers';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { soon } from '../Common/soon';
import { clientId, type OrderNumbers, orderInBook, saidBy } from '../communicator/orderNumbers';
import type { OrderRow } from '../Trading/known/orderRecord';
import { wordOfStatus } from '../Trading/known/orderStatus';
import { ordersNow } from '../Trading/known/ordersNow';
import { tradedQuantity } from '../Trading/known/orderWords';
import { type TradedOf, tradedIn } from '../Trading/known/tradedInBook';
import { fn_Scrip, type ScripId, scripKey } from '../Trading/scrips/scrip';
import { learnListings, listingOf } from '../Trading/scrips/security';
import type { EDISReqRes } from './delivery';
import { sameShare } from './shares';

/** What an order takes out of the client's depository account. Another price is the same sale. */
export interface Sale extends ScripId {
  product: string;
  quantity: number;
  /** Of a changed order what it adds. */
  more: number;
  /** The order that is changed, by its number at the gateway. */
  changed: string;
}

/** It may go, under the number of the word where a depository has given one. */
export interface Leave {
  sale: Sale;
  word?: EDISReqRes | undefined;
}

/** What a sale takes from under its number: of one that was refused or cancelled, what it has sold. */
interface Sold {
  quantity: number;
  /** Until the book has said what it has sold in the end. */
  order?: Partial<OrderNumbers> | undefined;
}

export interface Outcome extends Partial<Sold> {
  /** It was refused, as far as anybody knows: others may have sold what is left there. */
  isDoubtful?: boolean;
}

interface Taken extends Sold {
  /** Which of his sales it was today. */
  count: number;
  /** It cannot take more, whatever its order has sold. */
  most?: number;
  /** Nobody has told yet whether it has come. */
  isOpen: boolean;
  /** Nothing until somebody has told. */
  isRefused?: boolean | undefined;
  /** Of a sale without a number. */
  place?: ScripId;
  /** So many were to be sold when the application was closed in the wait: nobody tells any more what has become of it. */
  unheard?: number;
}

/** Shares that a depository has blocked under a number of its own: under no other one can they be sold today. */
interface Blocked {
  word: EDISReqRes;
  taken: Taken[];
  /** A sale goes by those that are `sure`. Others may have sold the `doubtful` ones, which the broker has to say. */
  trust: 'sure' | 'doubtful';
  /** The last sale of this share that was refused without a number. */
  missedBy?: number;
}

const totalOf = ({ word }: Pick<Blocked, 'word'>): number => numberOr(word.nTotalAvailableQty, 0);

const leftOf = (number: Pick<Blocked, 'word' | 'taken'>): number =>
  number.taken.reduce((left, { quantity }) => left - quantity, totalOf(number));

const mostLeftOf = ({ word, taken }: Blocked): number =>
  leftOf({ word, taken: taken.filter(({ isOpen }) => !isOpen) });

/** The last sale of which it is known whether it was refused. */
const lastOf = (taken: readonly Taken[]): Taken | undefined =>
  taken
    .filter((sale) => sale.isRefused !== undefined)
    .reduce<Taken | undefined>((last, sale) => (last && last.count > sale.count ? last : sale), undefined);

const isRefused = ({ taken }: Blocked): boolean => lastOf(taken)?.isRefused === true;

const isUnheard = ({ unheard }: Taken): boolean => unheard !== undefined;

/** A number belongs to the security, on whichever exchange it is sold. */
const isOf = ({ word }: Blocked, place: ScripId): boolean =>
  (sameId(word.sMktsegId, place.MktSegId) && sameId(word.sToken, place.Token)) ||
  sameShare(word.sISINCode, isinOf(place));

const scripAt = ({ MktSegId, Token }: ScripId): fn_Scrip =>
  Object.assign(new fn_Scrip(), { ScripDet: scripKey(MktSegId, Token) });

const isinOf = (place: ScripId): string => listingOf(scripAt(place))?.ISIN || 'unknown';

const isSame = (one: Sale, other: Sale): boolean =>
  sameId(one.MktSegId, other.MktSegId) &&
  sameId(one.Token, other.Token) &&
  one.product === other.product &&
  one.quantity === other.quantity &&
  one.changed === other.changed;

/** Who logs in again is the same client: he may have to between his depository's yes and his own. */
const clients = new Map<string, ReleasedShares>();
// he may sell elsewhere meanwhile, but not what is blocked under a number
atSessionEnd((isRenewed) => {
  if (!isRenewed) for (const released of clients.values()) released.allow([]);
});

const OVER = ['Executed', 'Cancelled', 'Rejected'];
const isOver = ({ Status }: OrderRow): boolean => OVER.includes(wordOfStatus(Status) ?? '');

/** After a new start only its numbers are left. */
const isKept = ({ gateway = '', token = '', side = '' }: Partial<OrderNumbers>, booked: OrderNumbers) =>
  gateway !== '' && orderInBook({ gateway, token, side }) === booked;

const today = () => inIndia().toDateString();

/** The shares that one client has let go today, until his sales have taken them. */
export class ReleasedShares {
  /** The broker, or a depository, has said that they may go: all of them together, and nothing beside them. */
  private leaves: readonly Leave[] = [];
  /** The order book as it was last read: other devices of his sell, too. */
  private book: readonly OrderRow[] = [];
  private traded: TradedOf = tradedQuantity;
  private count: number;

  private constructor(
    private readonly client: string,
    private readonly day: string,
    /** The newest first. */
    private readonly blocked: Blocked[],
  ) {
    const counts = blocked.flatMap(({ taken, missedBy = 0 }) => [
      missedBy,
      ...taken.map(({ count }) => numberOr(count, 0)),
    ]);
    this.count = Math.max(0, ...counts);
  }

  static ofClient(): ReleasedShares {
    const client = clientId();
    const known = clients.get(client);
    if (known?.day === today()) return known;
    const released = new ReleasedShares(client, today(), readKept(client));
    clients.set(client, released);
    return released;
  }

  /** On the device, too: nobody else knows the numbers, nor what has left under those that are used up. */
  private keep(): void {
    if (this.day !== today()) return;
    const { day, blocked, client } = this;
    ScenaGlobal.SafeStorage.setObject(deviceKeyOf(client), { day, blocked } satisfies Kept);
  }

  /** Whether a number is for this security, the broker may have to say, and what has become of its sales. */
  async meet(place: ScripId): Promise<void> {
    if (this.blocked.length === 0) return;
    const sales = this.blocked.flatMap(({ taken }) => taken).filter(({ order }) => order);
    const isInDoubt = this.blocked.some((each) => isRefused(each) || each.taken.some(isUnheard));
    const [rows] = await Promise.all([
      sales.length > 0 || isInDoubt ? soon(ordersNow()) : undefined,
      soon(learnListings([scripAt(place)])),
    ]);
    if (!rows) return;
    if (isInDoubt) await soon(learnListings(rows.map(({ ScriptName }) => ScriptName)));
    const traded = await soon(tradedIn(this.rowsOf(this.blocked, rows)));
    if (!traded) return;
    Object.assign(this, { book: rows, traded });
    for (const row of rows) {
      const booked = orderInBook(saidBy(row));
      const sale = sales.find(({ order }) => order && (order === booked || isKept(order, booked)));
      if (!sale || !isOver(row)) continue;
      Object.assign(sale, {
        quantity: Math.min(sale.most ?? sale.quantity, traded(row)),
        order: undefined,
      });
    }
    for (const each of this.blocked) for (const sale of each.taken.filter(isUnheard)) this.trace(sale, each);
    this.keep();
  }

  /** What the book has more than is known is this one, unless it is too much for that. */
  private trace(sale: Taken, { word }: Blocked): void {
    const { unheard = 0 } = sale;
    Object.assign(sale, { quantity: 0, isRefused: true });
    const more = this.soldBeside(
      this.blocked.filter((each) => sameShare(each.word.sISINCode, word.sISINCode)),
    );
    if (more <= unheard) Object.assign(sale, { quantity: Math.max(0, more), isRefused: more < unheard });
  }

  /** Nothing where the broker has to be asked first. Of what is blocked, the least that is enough. */
  leaveFor(sale: Sale): Leave | undefined {
    const leave = this.leaves.find((each) => isSame(each.sale, sale));
    if (leave || sale.changed !== '') return leave;
    const [enough] = this.blocked
      .filter((each) => each.trust === 'sure' && leftOf(each) >= sale.quantity && isOf(each, sale))
      .sort((one, other) => leftOf(one) - leftOf(other));
    return enough && { sale, word: enough.word };
  }

  /** So many of a share one sale can take without a question. */
  mostFree(isin: string): number {
    const own = this.blocked.filter(({ word, trust }) => trust === 'sure' && sameShare(word.sISINCode, isin));
    return Math.max(0, ...own.map(leftOf));
  }

  /** Each answer counts anew what is free: those before it hold no longer. */
  allow(leaves: readonly Leave[]): void {
    this.leaves = leaves;
  }

  /** A sale that never left keeps what it had. */
  restore(leave: Leave): void {
    this.leaves = [...this.leaves, leave];
  }

  /** A depository has said yes. */
  block(word: EDISReqRes): void {
    this.blocked.unshift({ word, taken: [], trust: 'sure' });
    this.keep();
  }

  /** The number for a sale that the broker has called free: enough of it is blocked there, or the most. */
  numberFor(place: ScripId, quantity: number): EDISReqRes | undefined {
    const coveredBy = (each: Blocked) => Math.min(quantity, mostLeftOf(each));
    const own = this.blocked.filter((each) => isOf(each, place));
    const last = lastOf(own.flatMap(({ taken }) => taken));
    // left out until a sale without it is refused as well
    const isNumberMissed = own.some(({ missedBy = 0 }) => missedBy > (last?.count ?? 0));
    if (last?.isRefused && !isNumberMissed && this.mayBeSoldOut(own)) return undefined;
    const isLess = (each: Blocked) => Number(isRefused(each));
    const [best] = own
      .filter((each) => mostLeftOf(each) > 0)
      .sort((one, other) => isLess(one) - isLess(other) || coveredBy(other) - coveredBy(one));
    return best?.word;
  }

  /** What leaves without a number may have been blocked under any of them. */
  doubt(place: ScripId): void {
    const sure = this.blocked.filter((each) => each.trust === 'sure' && isOf(each, place));
    for (const each of sure) each.trust = 'doubtful';
    if (sure.length > 0) this.keep();
  }

  /**
   * Others may have sold what is left under these numbers of one share: the book has more than they account for, or some
   * that was bought. Otherwise a refusal has nothing to do with the number.
   */
  private mayBeSoldOut(numbers: readonly Blocked[]): boolean {
    const wasBought = (row: OrderRow) => row.Buy_Sell === 'BUY' && this.traded(row) > 0;
    return this.soldBeside(numbers) > 0 || this.rowsOf(numbers).some(wasBought);
  }

  private rowsOf(numbers: readonly Blocked[], book = this.book): readonly OrderRow[] {
    return book.filter(({ ScriptName }) => numbers.some((each) => isOf(each, ScriptName.ScripDet)));
  }

  private soldBeside(numbers: readonly Blocked[]): number {
    const known = numbers.reduce((sum, each) => sum + totalOf(each) - Math.max(0, leftOf(each)), 0);
    const sold = this.rowsOf(numbers)
      .filter(({ Buy_Sell }) => Buy_Sell === 'SELL')
      .reduce((sum, row) => sum + (isOver(row) ? this.traded(row) : enteredNumber(row.Qty)), 0);
    return sold - known;
  }

  /** For when the depository blocks nothing more: what the broker may not have heard of. */
  lastNumberFor(isin: string, quantity: number, known: number): EDISReqRes | undefined {
    const own = this.blocked.filter((each) => sameShare(each.word.sISINCode, isin));
    return own.find(
      (each) =>
        leftOf(each) >= quantity && leftOf(each) > known && !(isRefused(each) && this.mayBeSoldOut(own)),
    )?.word;
  }

  /** It leaves. */
  take({ sale, word }: Leave): Taken {
    const others = this.leaves.filter((each) => each.sale !== sale);
    // the others were counted without it
    this.leaves = others.length < this.leaves.length ? others : [];
    return word
      ? this.sell(word, sale.more)
      : { quantity: sale.more, count: ++this.count, isOpen: true, place: sale };
  }

  /** What the number has not enough of, comes from others. */
  sell(word: EDISReqRes, quantity: number): Taken {
    const from = this.under(word);
    const taken: Taken = { quantity, most: quantity, count: ++this.count, isOpen: true };
    if (!from) return taken;
    if (leftOf(from) < quantity)
      for (const other of this.blocked)
        if (other !== from && other.trust === 'sure' && sameShare(other.word.sISINCode, from.word.sISINCode))
          other.trust = 'doubtful';
    from.taken.push(taken);
    this.keep();
    return taken;
  }

  /** As far as it is known by now. */
  settle(word: EDISReqRes | undefined, taken: Taken, { isDoubtful, ...sold }: Outcome): void {
    const from = this.under(word);
    const { place } = taken;
    const own = this.blocked.filter((each) =>
      place ? isOf(each, place) : from && sameShare(each.word.sISINCode, from.word.sISINCode),
    );
    if (own.length === 0) return;
    Object.assign(taken, sold, { isOpen: false });
    if (isDoubtful || sold.quantity !== undefined) taken.isRefused = isDoubtful;
    if (isDoubtful)
      for (const each of own) {
        each.trust = 'doubtful';
        if (place) each.missedBy = taken.count;
      }
    this.keep();
  }

  private under(word: EDISReqRes | undefined): Blocked | undefined {
    return this.blocked.find((each) => sameId(each.word.eDISReqId, word?.eDISReqId));
  }
}

interface Kept {
  day: string;
  blocked: Blocked[];
}

/** As devices kept them before: the first words of the text are the day. */
type KeptBefore = [text: string, release: { EDISReqRes?: EDISReqRes; left?: number; isDoubtful?: boolean }][];

/** What has become of a sale in whose wait the application was closed, the broker and his book have to say. */
function afterStart(each: Blocked): Blocked {
  if (!each.taken.some(({ isOpen }) => isOpen)) return each;
  const unknown = { quantity: 0, isOpen: false, isRefused: true };
  const taken = each.taken.map((sale) =>
    sale.isOpen ? { ...sale, ...unknown, unheard: sale.quantity } : sale,
  );
  return { ...each, taken, trust: 'doubtful' };
}

const deviceKeyOf = (client: string) => `${client}_BlockedShares`;

function readKept(client: string): Blocked[] {
  const kept = ScenaGlobal.SafeStorage.getObject<Kept | KeptBefore>(deviceKeyOf(client), []);
  if (!Array.isArray(kept)) {
    if (kept.day === today()) return kept.blocked.map(afterStart);
    ScenaGlobal.SafeStorage.remove(deviceKeyOf(client));
    return [];
  }
  return kept.flatMap(([text, { EDISReqRes: word, left, isDoubtful }]) => {
    if (!word || !text.startsWith(today())) return [];
    const total = numberOr(word.nTotalAvailableQty, 0);
    const quantity = Math.max(0, total - (left ?? total));
    const trust = isDoubtful ? 'doubtful' : 'sure';
    return [{ word, taken: [{ quantity, count: 0, isOpen: false }], trust }];
  });
}
