import { guarded, readEach } from '../../Common/failures';
import { numberOr } from '../../Common/numbers';
import { soon } from '../../Common/soon';
import { LONGEST_WAIT_MS } from '../known/holds';
import { bookOfClient } from '../known/knownOrders';
import { productCodes } from '../known/orderCodes';
import type { OrderRow } from '../known/orderRecord';
import { ordersNow } from '../known/ordersNow';
import { fn_NetPosition, readKey } from '../known/position';
import { lastAnswerMs, type PositionType, readPositions } from '../known/readPositions';
import { stillTrades } from '../known/stillTrades';
import { LAG_MS } from '../known/tradeNews';
import {
  type Change,
  changedScrips,
  doubtOf,
  isMissingIn,
  isOfProduct,
  isUnshown,
  scripOf,
  unshownMs,
} from '../known/unshown';
import { contractInWords } from '../scrips/contractNames';
import { type fn_Scrip, type fn_ScripKey, sameScrip } from '../scrips/scrip';
import { learnIsins, sameSecurity } from '../scrips/security';
import { isOfShares } from '../scrips/segments';
import { heldWords } from './heldWords';

type Whole = Pick<fn_NetPosition, 'Whole'>;

/** What is surely open, as orders count it. */
interface Reckoned {
  open: number;
  /** Else more may be. */
  isAll: boolean;
}

/** What is held at one moment, and what orders that wait will do to it. */
export class Held {
  /** By exchange. */
  private readonly parts: readonly fn_NetPosition[];

  /** Without `orders`, nobody knows which of them wait. */
  constructor(
    readonly positions: readonly fn_NetPosition[],
    private readonly orders?: readonly OrderRow[],
    /** Where the positions lack what was traded, by `Whole`. */
    private readonly reckoned: ReadonlyMap<string, Reckoned> = new Map(),
  ) {
    this.parts = positions.filter(({ IsCombined }) => !IsCombined);
  }

  /**
   * Nothing when nobody can say what is held. The order book is asked beside the positions: what trades between both
   * answers, `settled` learns from it.
   */
  static async now(
    type: PositionType,
    withOrders = true,
    book = withOrders ? ordersNow() : undefined,
  ): Promise<Held | undefined> {
    const askedAt = performance.now();
    const positions = await soon(positionsNow(type), patienceMs());
    if (!positions) return undefined;
    const tookMs = performance.now() - askedAt;
    const orders = book && (await soon(book, BOOK_MS + tookMs));
    return Held.of(positions, withOrders ? orders : undefined);
  }

  /** What tells whether an order on another exchange is for the same share, the broker may have to be asked. */
  static async of(positions: readonly fn_NetPosition[], orders?: readonly OrderRow[]): Promise<Held> {
    const held = new Held(positions, orders);
    const unknown = held.parts.flatMap((part) => {
      const elsewhere = (orders ?? []).filter(
        (row) => part.Preferred && stillTrades(row) && isIn(row.Product_Type, part),
      );
      return held.unknownTo(
        part,
        elsewhere.map(({ ScriptName }) => ScriptName),
      );
    });
    if (unknown.length > 0) await soon(learnIsins(unknown));
    return held;
  }

  /**
   * The last look before something leaves. What was traded a moment ago in the scrips of these positions, by whoever,
   * the positions may not show yet: it waits for them, and reads again. Where nobody told of it, the order book does.
   */
  static async settled(
    type: PositionType,
    positions: readonly Whole[],
    withOrders = true,
    isClosing = false,
    now = () => Held.now(type, withOrders, ordersNow()),
  ): Promise<Held | undefined> {
    const begin = performance.now();
    let lastFrom: number | undefined;
    for (let pauseMs = SOON_MS; ; pauseMs *= 2) {
      const askedAt = performance.now();
      const held = await now();
      if (!held) return undefined;
      await bookOfClient().isLearnt;
      await held.learnChanged(positions);
      const isOfThese = (change: Change) => positions.some((each) => held.isChangedBy(change, each));
      if (!isUnshown(isOfThese, askedAt, type)) return held;
      const readAt = performance.now();
      if (lastFrom !== undefined && askedAt >= lastFrom) {
        const sure = isClosing && held.surely(positions, askedAt, type);
        if (sure) return sure;
        // whoever waits keeps the client from closing it
        if (readAt > begin + LONGEST_WAIT_MS) return undefined;
      }
      // the order book gives no time of a trade: the positions are read once more, `LAG_MS` after it, and have it by then
      lastFrom ??= Math.max(begin + (isClosing ? TRADING_MS : LONGEST_WAIT_MS), readAt + LAG_MS);
      const nextMs = Math.min(pauseMs, unshownMs(isOfThese, type));
      const restMs = lastFrom - readAt;
      // on a slow line, an answer that is still on its way by then would only keep him waiting
      const isNextLast = restMs > 0 && nextMs + (readAt - askedAt) > restMs;
      // a timer drops fractions, and would wake a moment too early
      await new Promise((go) => setTimeout(go, Math.ceil(isNextLast ? restMs : nextMs)));
    }
  }

  /**
   * The last look before a closing. Orders of his may trade all the time, and the positions never show all of it: he gets
   * out all the same, with what is his whatever they lack, however slow his line. Looks that stand side by side share `now`.
   */
  static beforeClosing(
    type: PositionType,
    positions: readonly Whole[],
    withOrders = true,
    now?: () => Promise<Held | undefined>,
  ): Promise<Held | undefined> {
    return Held.settled(type, positions, withOrders, true, now);
  }

  private surely(positions: readonly Whole[], askedAt: number, type: PositionType): Held | undefined {
    const reckoned = new Map<string, Reckoned>();
    for (const position of positions) {
      const { less, more } = doubtOf((change) => this.isChangedBy(change, position), askedAt, type);
      if (Number.isNaN(less + more)) return undefined;
      if (less === 0 && more === 0) continue;
      const open = this.open(position);
      // told long before, and missing all the same: nothing trades any more
      const isProven = (change: Change) =>
        isMissingIn(change, type) && change.until <= askedAt && this.isSurelyOf(change, position);
      const rest = doubtOf((each) => this.isChangedBy(each, position) && !isProven(each), askedAt, type);
      const all = open + less + more;
      // a purchase that they seem to lack they may have had for long: no more leaves than they show
      const isMore = all * open >= 0 && Math.abs(all) > Math.abs(open);
      const isKnown = rest.less === 0 && rest.more === 0;
      const sure = open > 0 ? Math.max(0, open + less) : Math.min(0, open + more);
      const least = isMore ? open : all;
      reckoned.set(position.Whole, { open: isKnown ? least : sure, isAll: isKnown && !isMore });
    }
    return new Held(this.positions, this.orders, reckoned);
  }

  private async learnChanged(positions: readonly Whole[]): Promise<void> {
    const parts = positions.flatMap(({ Whole }) => this.partsOf(Whole));
    const unknown = parts
      .filter(({ Preferred }) => Preferred)
      .flatMap((part) => this.unknownTo(part, changedScrips()));
    if (unknown.length > 0) await soon(learnIsins(unknown));
  }

  /** What only an ISIN can tell from this position or join with it, and the position. */
  private unknownTo(part: fn_NetPosition, scrips: readonly fn_Scrip[]): fn_Scrip[] {
    const others = scrips.filter((scrip) => !this.isKnownOn(scrip, part));
    return others.length > 0 ? [part.ScripDetail, ...others] : [];
  }

  private isChangedBy(change: Change, position: Whole): boolean {
    if (!isOfProduct(change, readKey(position.Whole).product)) return false;
    const changed = scripOf(change);
    return (
      this.isSurelyOf(change, position) ||
      this.partsOf(position.Whole).some(
        (part) =>
          !isOfShares(part.ScripDetail.ScripDet.MktSegId) &&
          // other contracts of its underlying trade all the time, and it must not wait for them
          part.ScripDetail.Symbol === change.symbol &&
          !this.isKnownOn(changed, part),
      )
    );
  }

  /** Of the same scrip, on whatever exchange. */
  private isSurelyOf(change: Change, { Whole }: Whole): boolean {
    const changed = scripOf(change);
    const parts = this.partsOf(Whole);
    const scrips = [readKey(Whole).scrip, ...parts.map(({ Key }) => readKey(Key).scrip)];
    return (
      scrips.some((scrip) => change.line.startsWith(`${scrip} `)) ||
      parts.some(
        ({ ScripDetail }) => isOfShares(ScripDetail.ScripDet.MktSegId) && sameSecurity(ScripDetail, changed),
      )
    );
  }

  get knowsOrders(): boolean {
    return this.orders !== undefined;
  }

  /** The same one now. */
  find({ Key }: Pick<fn_NetPosition, 'Key'>): fn_NetPosition | undefined {
    return this.positions.find((each) => each.Key === Key);
  }

  /** Over all exchanges, as orders count it; below 0 it is to be bought. */
  open({ Whole }: Whole): number {
    return this.reckoned.get(Whole)?.open ?? this.shown(Whole);
  }

  private shown(whole: string): number {
    return this.partsOf(whole).reduce((sum, { ordered }) => sum + ordered.quantity, 0);
  }

  /** Else orders of his trade it at this moment, and more may be open. */
  isSure({ Whole }: Whole): boolean {
    return this.reckoned.get(Whole)?.isAll ?? true;
  }

  /** Why nothing is left for an order of this side while another one of his closes the same. */
  trading({ Whole }: Whole, side: string): string | undefined {
    const isLong = side === 'SELL';
    const [part] = this.partsOf(Whole);
    const shown = this.shown(Whole);
    if (!part || this.isSure({ Whole }) || (isLong ? shown <= 0 : shown >= 0)) return undefined;
    return `Your own order is ${isLong ? 'selling' : 'buying'} ${contractInWords(part.ScripDetail)} now. Cancel it to close the rest`;
  }

  /** The same as its records count it, which may be in units where orders count lots. */
  net({ Whole }: Whole): number {
    return this.partsOf(Whole).reduce((sum, { Net_Qty }) => sum + Net_Qty, 0);
  }

  /** What is held of the same scrip in another product. */
  findIn(product: string, { PricedScrip }: Pick<fn_NetPosition, 'PricedScrip'>): fn_NetPosition | undefined {
    return this.parts.find((part) => sameScrip(part.PricedScrip, PricedScrip) && isIn(product, part));
  }

  netIn(product: string, position: Pick<fn_NetPosition, 'PricedScrip'>): number {
    const other = this.findIn(product, position);
    return other ? this.net(other) : 0;
  }

  /** Why nothing of it can be closed or converted: 0, or what the client holds now in its place. */
  instead({ Whole }: Whole): 0 | string {
    const { scrip, product } = readKey(Whole);
    const parts = this.parts.filter((part) => readKey(part.Whole).scrip === scrip);
    const held = new Map([[product, 0]]);
    for (const part of parts)
      held.set(part.Product_Type, (held.get(part.Product_Type) ?? 0) + part.Net_Qty * this.rest(part));
    const shown = [...held].filter(([name, quantity]) => name === product || quantity !== 0);
    if (!parts[0] || shown.every(([, quantity]) => quantity === 0)) return 0;
    return `This position has changed: ${heldWords(parts[0], shown)}`;
  }

  /** So much of what the positions show is still open. */
  private rest(position: Whole): number {
    const shown = this.shown(position.Whole);
    return shown === 0 || !this.isSure(position) ? 1 : this.open(position) / shown;
  }

  /** Orders that trade by themselves. */
  closing(position: Whole): readonly OrderRow[] {
    return this.waiting(position).filter((row) => !isStopLoss(row));
  }

  /** So much of it they close. */
  pending(position: Whole): number {
    return sumOf(this.closing(position));
  }

  /** Stop losses that wait for their trigger: they close nothing yet, and no closing touches them. */
  stops(position: Whole): readonly OrderRow[] {
    return this.waiting(position).filter(isStopLoss);
  }

  /** What one order closes on one exchange: no more than lies there, and than all exchanges leave open. */
  closable({ Key, Whole }: Pick<fn_NetPosition, 'Key' | 'Whole'>): number {
    const open = this.open({ Whole });
    const here = this.find({ Key })?.ordered.quantity ?? 0;
    return here * open > 0 ? Math.sign(open) * Math.min(Math.abs(open), Math.abs(here)) : 0;
  }

  /** The same for orders that leave together, beside what waits already. */
  shared(positions: readonly fn_NetPosition[]): ReadonlyMap<string, number> {
    const left = new Map<string, number>();
    return new Map(
      positions.map((position) => {
        const { Key, Whole, ScripDetail } = position;
        const open = this.open(position);
        const rest = left.get(Whole) ?? Math.abs(open) - this.pending(position);
        const isHere = ({ ScriptName }: OrderRow) => sameScrip(ScriptName.ScripDet, ScripDetail.ScripDet);
        const pending = sumOf(this.closing(position).filter(isHere));
        const quantity = Math.max(0, Math.min(rest, Math.abs(this.closable(position)) - pending));
        left.set(Whole, rest - quantity);
        return [Key, Math.sign(open) * quantity];
      }),
    );
  }

  private partsOf(whole: string): readonly fn_NetPosition[] {
    return this.parts.filter(({ Whole }) => Whole === whole);
  }

  /** Of the side that closes it, on whatever exchange. */
  private waiting(position: Whole): readonly OrderRow[] {
    const side = this.open(position) > 0 ? 'SELL' : 'BUY';
    const parts = this.partsOf(position.Whole);
    return (this.orders ?? []).filter(
      (row) => row.Buy_Sell === side && stillTrades(row) && parts.some((part) => this.isOf(part, row)),
    );
  }

  /** Where exchanges are netted, an order on another one closes it, too. */
  private isOf(part: fn_NetPosition, row: OrderRow): boolean {
    if (!isIn(row.Product_Type, part)) return false;
    const { ScriptName: scrip } = row;
    if (this.isKnownOn(scrip, part)) return this.scripsOf(part).some((key) => sameScrip(key, scrip.ScripDet));
    return part.Preferred !== undefined && sameSecurity(part.ScripDetail, scrip);
  }

  /** There its token decides. */
  private isKnownOn({ ScripDet }: fn_Scrip, part: fn_NetPosition): boolean {
    const segment = Number(ScripDet.MktSegId);
    return this.scripsOf(part).some(({ MktSegId }) => Number(MktSegId) === segment);
  }

  private scripsOf({ Whole, PricedScrip }: fn_NetPosition): readonly fn_ScripKey[] {
    return [PricedScrip, ...this.partsOf(Whole).map(({ ScripDetail }) => ScripDetail.ScripDet)];
  }
}

/** Mostly the books know soon. */
const SOON_MS = 500;

/** Longer than the positions lag behind a trade: whatever they still lack was traded since. */
const TRADING_MS = 1.5 * LAG_MS;

/** Where each answer takes long, he would never get out. */
const MOST_PATIENCE_MS = 25_000;
const patienceMs = () => Math.min(MOST_PATIENCE_MS, Math.max(LONGEST_WAIT_MS, 2 * (lastAnswerMs() ?? 0)));

/** So long the order book may hold up a client who wants to get out, beyond what his line needs. */
const BOOK_MS = 2000;

export const sumOf = (rows: readonly OrderRow[]) =>
  rows.reduce((sum, { Pending_Qty }) => sum + numberOr(Pending_Qty, 0), 0);

const isStopLoss = ({ Order_Type }: OrderRow) => Order_Type.startsWith('SL');

/** Where a name may mean several products, any of them. */
function isIn(product: string, { Product_Type, SegmentId }: fn_NetPosition): boolean {
  const codes = productCodes(Product_Type, SegmentId);
  return product === Product_Type || [...productCodes(product, SegmentId)].some((code) => codes.has(code));
}

async function positionsNow(type: PositionType): Promise<fn_NetPosition[] | undefined> {
  const records = await readPositions(type);
  return records && readEach('readPositions', 'Positions', records, (record) => new fn_NetPosition(record));
}

/** One record that makes no sense hides none of the others. */
export const readable = (record: string): fn_NetPosition[] =>
  guarded('readPositions', 'Positions', [], () => [new fn_NetPosition(record)]);
