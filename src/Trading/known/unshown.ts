import { atSessionEnd } from '../../Common/atSessionEnd';
import { Global } from '../../Common/Global';
import type { SegmentId } from '../../Common/segments';
import type { fn_AppInfoResponse, fn_OnlineResponse } from '../../communicator/records';
import { fn_Scrip, type Id, scripKey } from '../scrips/scrip';
import { bookOfClient, isBooked, type KnownOrder, mayTrade } from './knownOrders';
import { productCodes, productMeant } from './orderCodes';
import { readHeld } from './position';
import { tradedAs } from './productNames';
import type { PositionType } from './readPositions';
import { Change, ShownLine } from './shownLine';
import { LAG_MS, recentTrades } from './tradeNews';

export type { Change };

interface Reading {
  type: PositionType;
  startedAt: number;
  records: readonly string[];
}

/** What answers about one kind of positions have shown since the login, or the last gap. */
class Shown {
  private readonly since = performance.now();
  private readonly lines = new Map<string, ShownLine>();

  constructor(private askedAt: number) {}

  of(line: string): ShownLine {
    const known = this.lines.get(line) ?? new ShownLine(0);
    this.lines.set(line, known);
    return known;
  }

  /** Before that, a trade may have been in the first answer, and its message be slow. */
  get isSteady(): boolean {
    return performance.now() - this.since >= LAG_MS;
  }

  begin(quantities: ReadonlyMap<string, number>): void {
    for (const [line, quantity] of quantities) this.lines.set(line, new ShownLine(quantity));
    for (const change of changes) this.of(change.line).expect(change, false);
  }

  take(quantities: ReadonlyMap<string, number>, askedAt: number): void {
    // a newer answer was quicker
    if (askedAt < this.askedAt) return;
    this.askedAt = askedAt;
    for (const line of new Set([...quantities.keys(), ...this.lines.keys()]))
      this.of(line).take(quantities.get(line) ?? 0, askedAt);
  }
}

let changes: Change[] = [];
/** Of which order each is that only the book has told. */
const booked = new WeakMap<Change, KnownOrder>();
const shown = new Map<PositionType, Shown>();
const followers = new Set<() => void>();

export const lineOf = (segment: Id<SegmentId>, token: Id, product: string): string =>
  `${segment} ${token} ${tradedAs(product)}`;

/** Of this product; a change that names none may be of any. */
export function isOfProduct({ line }: Change, product: string): boolean {
  const [segment = '', , code] = line.split(' ');
  const codes = productCodes(product, segment);
  return !code || codes.size !== 1 || codes.has(code);
}

export function expectChange(line: string, symbol: string, by: number, ms = LAG_MS, isTrade = false): Change {
  const change = new Change(line, symbol, by, ms);
  for (const each of shown.values()) each.of(line).expect(change, isTrade && each.isSteady);
  changes.push(change);
  return change;
}

/** What nobody told, and a book has shown a moment ago. */
export function expectBooked(): void {
  for (const { row, order, quantity, at } of bookOfClient().booked.splice(0)) {
    const ms = at + LAG_MS - performance.now();
    const { ScriptName: scrip, Product_Type, Buy_Sell } = row;
    const { MktSegId, Token } = scrip.ScripDet;
    const line = lineOf(MktSegId, Token, productMeant(Product_Type, MktSegId));
    const by = Buy_Sell === 'SELL' ? -quantity : quantity;
    // the positions may have shown it before the book was read
    const isShown = [...shown.values()].map((each) => each.of(line).explain(by)).includes(true);
    if (ms > 0 && !isShown) booked.set(expectChange(line, scrip.Symbol, by, ms), order);
  }
}

/** It does not come. */
export function forgetChange(change: Change): void {
  changes = changes.filter((each) => each !== change);
  for (const each of shown.values()) each.of(change.line).forget(change);
  tellFollowers();
}

export const isExpected = (change: Change): boolean =>
  changes.includes(change) && change.shownAt === undefined;

/** Their scrips, as far as news name them. */
export const changedScrips = (): fn_Scrip[] => [
  ...new Map(changes.map((change) => [change.line, scripOf(change)])).values(),
];

export function scripOf({ line, symbol: name }: Change): fn_Scrip {
  const [segment = '', token = ''] = line.split(' ');
  return Object.assign(new fn_Scrip(), { ScripDet: scripKey(segment, token), Symbol: name });
}

/** Who asks a moment later in the same turn has the same answer. */
const TURN_MS = 20;

const isUnshownTo = ({ shownAt }: Change, askedAt: number): boolean =>
  shownAt === undefined || shownAt > askedAt + TURN_MS;

/** Of some of them, by an answer that was asked for then: one that was asked for later may have come before it. */
export const isUnshown = (
  concerns: (change: Change) => boolean,
  askedAt = Number.POSITIVE_INFINITY,
): boolean => changes.some((change) => isUnshownTo(change, askedAt) && concerns(change));

/** So long the positions may still say what was before. */
export const unshownMs = (concerns: (change: Change) => boolean): number =>
  Math.max(
    0,
    ...changes
      .filter((change) => change.shownAt === undefined && concerns(change))
      .map(({ isMissing, latest, until }) => (isMissing ? latest : until) - performance.now()),
  );

/** So much less and more may be held than an answer says that was asked for then; not numbers where nobody knows. */
export function doubtOf(
  concerns: (change: Change) => boolean,
  askedAt: number,
): { less: number; more: number } {
  const isMissing = (change: Change) =>
    isUnshownTo(change, askedAt) &&
    (change.isMissing || change.shownAt !== undefined || change.until > askedAt);
  const missing = changes.filter((each) => isMissing(each) && concerns(each)).map(({ by }) => by);
  return {
    less: missing.reduce((sum, by) => sum + Math.min(by, 0), 0),
    more: missing.reduce((sum, by) => sum + Math.max(by, 0), 0),
  };
}

/** Each answer about all positions comes by here. */
export function tookPositions({ type, startedAt, records }: Reading): void {
  const quantities = quantitiesOf(records);
  // a server that refuses says nothing of them
  if (quantities.size === 0 && records.length > 0) return;
  const known = shown.get(type);
  if (!known) {
    const first = new Shown(startedAt);
    first.begin(quantities);
    shown.set(type, first);
  }
  shown.get(type)!.take(quantities, startedAt);
  changes = changes.filter((each) => each.shownAt === undefined || each.latest > performance.now());
  tellFollowers();
}

/** Runs after each answer about the positions. */
export function followShown(look: () => void): () => void {
  followers.add(look);
  return () => void followers.delete(look);
}

function tellFollowers(): void {
  for (const look of followers) look();
}

function quantitiesOf(records: readonly string[]): Map<string, number> {
  const quantities = new Map<string, number>();
  for (const record of records) {
    const held = readHeld(record.split('|'));
    // whoever shows them says what makes no sense
    if (!held) continue;
    const codes = productCodes(held.Product_Type, held.SegmentId);
    for (const code of codes)
      quantities.set(lineOf(held.SegmentId, held.Token, code), codes.size > 1 ? Number.NaN : held.quantity);
  }
  return quantities;
}

const TRADED = '124';
const CONVERTED = '252';

function hear(record: fn_OnlineResponse, ms = LAG_MS): void {
  const { MsgCode, Position: scrip, isRefusal } = record;
  if (!scrip) return;
  const { MktSegId, Token, Product, Symbol: symbol } = scrip;
  const line = lineOf(MktSegId, Token, Product);
  if (MsgCode === TRADED) hearTrade(record, line, symbol, ms);
  // what was converted here is expected already, and how much of it
  const isByOthers = !changes.some((each) => each.line === line && each.shownAt === undefined);
  // nobody says which product it was before
  if (MsgCode === CONVERTED && !isRefusal && isByOthers)
    expectChange(lineOf(MktSegId, Token, ''), symbol, Number.NaN, ms);
}

function hearTrade(record: fn_OnlineResponse, line: string, symbol: string, ms: number): void {
  const { Quantity, OrderSide, order: numbers } = record;
  expectBooked();
  // told before
  if (Quantity === 0) return;
  const by = OrderSide === 'SELL' ? -Quantity : Quantity;
  const order = numbers && bookOfClient().of(numbers);
  if (!order || !isBooked(order)) {
    expectChange(line, symbol, by, ms, true);
    return;
  }
  // the order book was quicker
  const change = changes.find(
    (each) => booked.get(each) === order && each.by === by && each.shownAt === undefined,
  );
  if (change) {
    booked.delete(change);
    for (const each of shown.values()) if (each.isSteady) each.of(line).confirm(change);
  } else if (mayTrade(order)) expectChange(line, symbol, by, ms);
}

for (const { record, at } of recentTrades()) hear(record, at + LAG_MS - performance.now());
Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => hear(record));
// what a gap has hidden is no part of the sum
Global.pubsub.subscribe('AIRES', (_topic, { AppChannelStatus }: fn_AppInfoResponse) => {
  if (AppChannelStatus !== '') shown.clear();
});
atSessionEnd((isRenewed) => {
  shown.clear();
  if (!isRenewed) changes = [];
});
