import { atSessionEnd } from '../../Common/atSessionEnd';
import { Global } from '../../Common/Global';
import { CONVERSION_ENDED, TRADED } from '../../communicator/messageCodes';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { fn_AppInfoResponse, fn_OnlineResponse } from '../../communicator/records';
import { fn_Scrip, scripKey } from '../scrips/scrip';
import { beforeOrders, keepBefore } from './beforeOrders';
import { type BookedTrade, bookOfClient, isBooked, type KnownOrder, mayTrade, sentAt } from './knownOrders';
import { productCodes, productMeant } from './orderCodes';
import { readHeld } from './position';
import type { PositionType } from './readPositions';
import { Change, lineOf, ShownLine } from './shownLine';
import { LAG_MS, LONGEST_LAG_MS, recentTrades } from './tradeNews';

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
  /** When the last order for a line left, where it was noted what the client held then. */
  private readonly noted = new Map<string, number>();

  constructor(private askedAt: number) {}

  of(line: string): ShownLine {
    const known = this.lines.get(line) ?? new ShownLine(0);
    this.lines.set(line, known);
    return known;
  }

  /** Of what somebody has converted since an old answer, nothing is told. */
  get isRecent(): boolean {
    return performance.now() - this.askedAt < LONGEST_LAG_MS;
  }

  /** What has traded no sooner than `since`, the first answer surely lacked. */
  beganWithout(line: string, since: number): boolean {
    return since >= (this.noted.has(line) ? Number.NEGATIVE_INFINITY : this.since);
  }

  expect(change: Change): void {
    this.of(change.line).expect(change, this.beganWithout(change.line, change.since));
  }

  begin(type: PositionType, quantities: ReadonlyMap<string, number>): void {
    for (const [line, quantity] of quantities) this.lines.set(line, new ShownLine(quantity));
    for (const { line, at, held } of beforeOrders())
      for (const [kind, quantity] of held) {
        if (kind !== type) continue;
        this.lines.set(line, new ShownLine(quantity));
        this.noted.set(line, performance.now() - Date.now() + at);
      }
    const isCounted = ({ shownAt = Number.POSITIVE_INFINITY, line }: Change) =>
      shownAt < (this.noted.get(line) ?? Number.NEGATIVE_INFINITY);
    for (const change of told) if (!isCounted(change)) this.expect(change);
  }

  take(quantities: ReadonlyMap<string, number>, askedAt: number): void {
    // a newer answer was quicker
    if (askedAt < this.askedAt) return;
    this.askedAt = askedAt;
    for (const line of new Set([...quantities.keys(), ...this.lines.keys()]))
      this.of(line).take(quantities.get(line) ?? 0, askedAt);
  }
}

/** By a message, by whoever converts here, or by the order book. */
let told: Change[] = [];
/** Those that only the order book has told. */
const booked = new WeakSet<Change>();
const shown = new Map<PositionType, Shown>();
const followers = new Set<() => void>();

/** Of this product; a change that names none may be of any. */
export function isOfProduct({ line }: Change, product: string): boolean {
  const [segment = '', , code] = line.split(' ');
  const codes = productCodes(product, segment);
  return !code || codes.size !== 1 || codes.has(code);
}

export function expectChange(
  line: string,
  symbol: string,
  by: number,
  ms = LAG_MS,
  since?: number,
  order?: KnownOrder,
): Change {
  return expectOnAll(new Change(line, symbol, by, ms, since, order, order && sentAt(order)));
}

/** It leaves now, and a busy gateway may never make it. */
export function expectConversion(line: string, symbol: string, by: number, ms: number): Change {
  return expectOnAll(new Change(line, symbol, by, ms, undefined, undefined, performance.now()));
}

/** It was made. */
export function confirmConversion(change: Change): void {
  change.until = performance.now() + LAG_MS;
  confirm(change, change.leftAt);
}

/** Positions that were read before then surely lacked it. */
function confirm(change: Change, since: number): void {
  for (const each of shown.values())
    if (each.beganWithout(change.line, since)) each.of(change.line).confirm(change);
}

/** Positions of one kind may have shown it before, and those of the other lack it still. */
function expectOnAll(change: Change, have: readonly ShownLine[] = []): Change {
  for (const line of have) line.had(change);
  for (const each of shown.values()) {
    // where one of them has it, the other one had it on its first answer, too, unless it is surely newer
    const isKnown = have.length > 0 && !each.beganWithout(change.line, change.since);
    if (!isKnown && !have.includes(each.of(change.line))) each.expect(change);
  }
  told.push(change);
  return change;
}

/** All that are known, also those that only the order book has told. */
function changes(): readonly Change[] {
  expectBooked();
  return told;
}

/** What nobody told, and a book has shown. */
function expectBooked(): void {
  const trades = bookOfClient().booked.splice(0).map(changeIn);
  for (const line of new Set(trades.map((each) => each.line)))
    expectOn(
      line,
      trades.filter((each) => each.line === line),
    );
}

function changeIn({ row, order, quantity, at, since }: BookedTrade) {
  const { ScriptName: scrip, Product_Type, Buy_Sell } = row;
  const { MktSegId, Token } = scrip.ScripDet;
  const product = productMeant(Product_Type, MktSegId);
  return {
    line: lineOf(MktSegId, Token, product),
    symbol: scrip.Symbol,
    by: Buy_Sell === 'SELL' ? -quantity : quantity,
    ms: at + LAG_MS - performance.now(),
    since: product === '' ? Number.NaN : since,
    order,
    leftAt: sentAt(order),
  };
}

/** The positions may have shown these trades before the book was read: all of them together, or one after the other. */
function expectOn(line: string, told: readonly ReturnType<typeof changeIn>[]): void {
  const answers = [...shown.values()];
  const lines = answers.map((each) => each.of(line));
  // positions that are read only now begin with what was noted, too
  const isNoted = beforeOrders().some((each) => each.line === line);
  const isLater = (since: number) =>
    (isNoted && !Number.isNaN(since)) || answers.some((each) => each.beganWithout(line, since));
  const now = performance.now();
  // what has changed the positions only long after the book had told a sale of this morning was another one
  const trades = told.filter(
    ({ ms, since }) => ms > 0 || isLater(since) || lines.some((each) => each.hadChanged(now + ms)),
  );
  const sum = trades.reduce((all, { by }) => all + by, 0);
  const lastLeftAt = Math.max(...trades.map(({ leftAt }) => leftAt));
  const hasShownAll = (each: ShownLine) => each.hasShown(sum, lastLeftAt) && each.explain(sum, lastLeftAt);
  const expect = (
    { symbol, by, ms, order, leftAt }: (typeof trades)[number],
    bookedSince: number,
    have: readonly ShownLine[] = [],
  ) => {
    const since = Math.max(bookedSince, ...have.map(({ untoldSince }) => untoldSince));
    const isShownByAll = have.length > 0 && have.length === lines.length && !isNoted;
    if (!isShownByAll && (ms > 0 || isLater(since)))
      booked.add(expectOnAll(new Change(line, symbol, by, ms, since, order, leftAt), have));
  };
  const haveAll = lines.filter(hasShownAll);
  if (haveAll.length > 0) {
    for (const each of trades) expect(each, each.since, haveAll);
    return;
  }
  let isClear = true;
  for (const trade of trades) {
    const { by, since, leftAt } = trade;
    isClear &&= lines.every((each) => each.isClearSince(leftAt));
    const have = lines.filter((each) => each.explain(by, leftAt));
    expect(trade, isClear || have.length > 0 ? since : Number.NaN, have);
    // where it may be older than they are, one of the next trades may have changed them in its place
    if (have.length > 0) isClear = isLater(since);
  }
}

/** The change does not come. */
export function forgetChange(change: Change): void {
  told = told.filter((each) => each !== change);
  for (const each of shown.values()) each.of(change.line).forget(change);
  tellFollowers();
}

export const isExpected = (change: Change): boolean =>
  changes().includes(change) && change.shownAt === undefined;

/** Their scrips, as far as news name them. */
export const changedScrips = (): fn_Scrip[] => [
  ...new Map(changes().map((change) => [change.line, scripOf(change)])).values(),
];

export function scripOf({ line, symbol: name }: Change): fn_Scrip {
  const [segment = '', token = ''] = line.split(' ');
  return Object.assign(new fn_Scrip(), { ScripDet: scripKey(segment, token), Symbol: name });
}

/** Who asks a moment later in the same turn has the same answer. */
const TURN_MS = 20;

/** Positions of one kind may lack what those of the other show. */
export const isMissingIn = (change: Change, type?: PositionType): boolean =>
  change.isMissing || (type !== undefined && shown.get(type)?.of(change.line).lacks(change) === true);

const isUnshownTo = (change: Change, askedAt: number, type?: PositionType): boolean =>
  change.shownAt === undefined || change.shownAt > askedAt + TURN_MS || isMissingIn(change, type);

/** Of some of them, by an answer that was asked for then: one that was asked for later may have come before it. */
export const isUnshown = (
  concerns: (change: Change) => boolean,
  askedAt = Number.POSITIVE_INFINITY,
  type?: PositionType,
): boolean => changes().some((change) => isUnshownTo(change, askedAt, type) && concerns(change));

/** So long the positions of this kind may still say what was before. */
export const unshownMs = (concerns: (change: Change) => boolean, type: PositionType): number =>
  Math.max(
    0,
    ...changes()
      .filter((change) => isUnshownTo(change, Number.POSITIVE_INFINITY, type) && concerns(change))
      .map((change) => (isMissingIn(change, type) ? change.latest : change.until) - performance.now()),
  );

/** How far the true position may lie below and above the answer that was asked for then; NaN where nobody knows. */
export function doubtOf(
  concerns: (change: Change) => boolean,
  askedAt: number,
  type: PositionType,
): { less: number; more: number } {
  const isMissing = (change: Change) =>
    isUnshownTo(change, askedAt, type) &&
    (isMissingIn(change, type) || change.shownAt !== undefined || change.until > askedAt);
  const missing = changes()
    .filter((each) => isMissing(each) && concerns(each))
    .map(({ by }) => by);
  return {
    less: missing.reduce((sum, by) => sum + Math.min(by, 0), 0),
    more: missing.reduce((sum, by) => sum + Math.max(by, 0), 0),
  };
}

/** Of that kind, since the login or the last gap. */
export const wereRead = (type: PositionType): boolean => shown.has(type);

/** Each answer about all positions comes by here. */
export function tookPositions({ type, startedAt, records }: Reading): void {
  const quantities = quantitiesOf(records);
  // a server that refuses says nothing of them
  if (quantities.size === 0 && records.length > 0) return;
  const known = shown.get(type);
  if (!known) {
    const first = new Shown(startedAt);
    first.begin(type, quantities);
    shown.set(type, first);
  }
  shown.get(type)!.take(quantities, startedAt);
  told = told.filter(({ latest }) => latest > startedAt);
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

function hear(record: fn_OnlineResponse, at = performance.now()): void {
  const ms = at + LAG_MS - performance.now();
  const { MsgCode, Position: scrip, isRefusal } = record;
  if (!scrip) return;
  const { MktSegId, Token, Product, Symbol: symbol } = scrip;
  const line = lineOf(MktSegId, Token, Product);
  if (MsgCode === TRADED) hearTrade(record, line, symbol, at);
  // what was converted here is expected already, and how much of it
  const isByOthers = !changes().some((each) => each.line === line && each.shownAt === undefined);
  // nobody says which product it was before
  if (MsgCode === CONVERSION_ENDED && !isRefusal && isByOthers)
    expectChange(lineOf(MktSegId, Token, ''), symbol, Number.NaN, ms);
}

function hearTrade(record: fn_OnlineResponse, line: string, symbol: string, at: number): void {
  const { Quantity, OrderSide, order: numbers } = record;
  expectBooked();
  // told before
  if (Quantity === 0) return;
  const by = OrderSide === 'SELL' ? -Quantity : Quantity;
  const order = numbers && bookOfClient().of(numbers);
  const ms = at + LAG_MS - performance.now();
  // its message may be slow
  const since = Math.max(at - LAG_MS, order ? sentAt(order) : Number.NEGATIVE_INFINITY);
  if (!order || !isBooked(order)) {
    expectChange(line, symbol, by, ms, since, order);
    return;
  }
  // the order book was quicker
  const isShown = (each: Change) =>
    each.shownAt !== undefined && ![...shown.keys()].some((type) => isMissingIn(each, type));
  const change = changes().find(
    (each) => booked.has(each) && each.order === order && each.by === by && !isShown(each),
  );
  if (change) {
    booked.delete(change);
    confirm(change, since);
  } else if (mayTrade(order)) expectChange(line, symbol, by, ms);
}

/** An order leaves: whoever loads the page anew knows what he held before it. */
function note({ MarketSegID, TokenNo, ProductType }: fn_OrderEntryRequest): void {
  const book = bookOfClient();
  const line = lineOf(MarketSegID, TokenNo, ProductType);
  const held = [...shown]
    .filter(([, each]) => each.isRecent && each.of(line).isWhole && each.of(line).isInBook(book.askedAt))
    .map(([type, each]) => [type, each.of(line).shown] as const)
    .filter(([, quantity]) => !Number.isNaN(quantity));
  if (held.length === 0 || !book.isRead) return;
  const traded = book.numbered(TokenNo).map(([number, order]) => [number, shownOf(order)] as const);
  keepBefore({ line, at: Date.now(), held, traded: Object.fromEntries(traded) });
}

/** So much of what an order has traded the positions have shown. */
const shownOf = (order: KnownOrder): number =>
  changes()
    .filter((change) => change.order === order && change.shownAt === undefined)
    .reduce((rest, { by }) => rest - Math.abs(by), Math.max(order.traded, order.booked ?? 0));

for (const { record, at } of recentTrades()) hear(record, at);
Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => hear(record));
Global.pubsub.subscribe('OEREQ', (_topic, request: fn_OrderEntryRequest) => note(request));
// what a gap has hidden is no part of the sum
Global.pubsub.subscribe('AIRES', (_topic, { AppChannelStatus }: fn_AppInfoResponse) => {
  if (AppChannelStatus !== '') shown.clear();
});
atSessionEnd((isRenewed) => {
  shown.clear();
  if (!isRenewed) told = [];
});
