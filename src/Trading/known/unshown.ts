import { atSessionEnd } from '../../Common/atSessionEnd';
import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import type { SegmentId } from '../../Common/segments';
import type { fn_AppInfoResponse, fn_OnlineResponse } from '../../communicator/records';
import { fn_Scrip, type Id, scripKey } from '../scrips/scrip';
import { bookOfClient } from './knownOrders';
import { productCodes, productMeant } from './orderCodes';
import { fn_NetPosition } from './position';
import { tradedAs } from './productNames';
import type { PositionType } from './readPositions';
import { LAG_MS, recentTrades } from './tradeNews';

/** A trade or a conversion that was told, and that the positions need not show yet. */
export interface Change {
  /** The scrip in one product, on one exchange. */
  readonly line: string;
  readonly symbol: string;
  /** What it adds, as orders count it; not a number where nobody says. */
  readonly by: number;
  /** Whoever reads later than that sees it. */
  until: number;
}

interface Reading {
  type: PositionType;
  startedAt: number;
  records: readonly string[];
}

let last: Reading | undefined;
let changes: Change[] = [];
/** What each line held before its changes. */
const before = new Map<string, { type: PositionType; quantity: number } | undefined>();
const followers = new Set<() => void>();

export const lineOf = (segment: Id<SegmentId>, token: Id, product: string): string =>
  `${segment} ${token} ${tradedAs(product)}`;

/** Of this product; a change that names none may be of any. */
export function isOfProduct({ line }: Change, product: string): boolean {
  const [segment = '', , code] = line.split(' ');
  const codes = productCodes(product, segment);
  return !code || codes.size !== 1 || codes.has(code);
}

export function expectChange(line: string, symbol: string, by: number, ms = LAG_MS): Change {
  if (!changes.some((each) => each.line === line))
    before.set(line, last && { type: last.type, quantity: quantitiesOf(last.records).get(line) ?? 0 });
  const change = { line, symbol, by, until: performance.now() + ms };
  changes.push(change);
  return change;
}

/** What nobody told, and a book has shown a moment ago. */
export function expectBooked(): void {
  for (const { row, quantity, at } of bookOfClient().booked.splice(0)) {
    const ms = at + LAG_MS - performance.now();
    const { ScriptName: scrip, Product_Type, Buy_Sell } = row;
    const { MktSegId, Token } = scrip.ScripDet;
    const line = lineOf(MktSegId, Token, productMeant(Product_Type, MktSegId));
    if (ms <= 0) continue;
    expectChange(line, scrip.Symbol, Buy_Sell === 'SELL' ? -quantity : quantity, ms);
    // the positions may have shown it before the book was read
    before.delete(line);
  }
}

/** It does not come. */
export function forgetChange(change: Change): void {
  changes = changes.filter((each) => each !== change);
  tellFollowers();
}

export const isExpected = (change: Change): boolean => changes.includes(change);

/** Their scrips, as far as news name them. */
export const changedScrips = (): fn_Scrip[] => changes.map(scripOf);

export function scripOf({ line, symbol: name }: Change): fn_Scrip {
  const [segment = '', token = ''] = line.split(' ');
  return Object.assign(new fn_Scrip(), { ScripDet: scripKey(segment, token), Symbol: name });
}

/** Of some of them. */
export const isUnshown = (concerns: (change: Change) => boolean): boolean => changes.some(concerns);

/** So long the positions may still say what was before. */
export const unshownMs = (concerns: (change: Change) => boolean): number =>
  Math.max(0, ...changes.filter(concerns).map(({ until }) => until - performance.now()));

/** So much less and more may be held than an answer says that was asked for then; not numbers where nobody knows. */
export function doubtOf(
  concerns: (change: Change) => boolean,
  askedAt: number,
): { less: number; more: number } {
  const missing = changes.filter((each) => each.until > askedAt && concerns(each)).map(({ by }) => by);
  return {
    less: missing.reduce((sum, by) => sum + Math.min(by, 0), 0),
    more: missing.reduce((sum, by) => sum + Math.max(by, 0), 0),
  };
}

/** Each answer about all positions comes by here. */
export function tookPositions(reading: Reading): void {
  last = reading;
  if (changes.length === 0) return;
  const quantities = quantitiesOf(reading.records);
  const isShown = (line: string) => {
    const its = changes.filter((each) => each.line === line);
    if (its.every(({ until }) => reading.startedAt >= until)) return true;
    const earlier = before.get(line);
    const expected = its.reduce((sum, { by }) => sum + by, earlier?.quantity ?? Number.NaN);
    return earlier?.type === reading.type && (quantities.get(line) ?? 0) === expected;
  };
  const shown = new Set([...new Set(changes.map(({ line }) => line))].filter(isShown));
  changes = changes.filter(({ line }) => !shown.has(line));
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
  for (const record of records)
    guarded('quantitiesOf', 'Positions', undefined, () => {
      const { SegmentId, Token, Product_Type, ordered } = new fn_NetPosition(record);
      const codes = productCodes(Product_Type, SegmentId);
      for (const code of codes)
        quantities.set(lineOf(SegmentId, Token, code), codes.size > 1 ? Number.NaN : ordered.quantity);
    });
  return quantities;
}

const TRADED = '124';
const CONVERTED = '252';

function hear(record: fn_OnlineResponse, ms = LAG_MS): void {
  const { MsgCode, Position: scrip, Quantity, OrderSide, isRefusal } = record;
  if (!scrip) return;
  const { MktSegId, Token, Product, Symbol: symbol } = scrip;
  const line = lineOf(MktSegId, Token, Product);
  if (MsgCode === TRADED) expectChange(line, symbol, OrderSide === 'SELL' ? -Quantity : Quantity, ms);
  // what was converted here is expected already, and how much of it
  const isByOthers = !changes.some((each) => each.line === line);
  // nobody says which product it was before
  if (MsgCode === CONVERTED && !isRefusal && isByOthers)
    expectChange(lineOf(MktSegId, Token, ''), symbol, Number.NaN, ms);
}

for (const { record, at } of recentTrades()) hear(record, at + LAG_MS - performance.now());
Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => hear(record));
// what a gap has hidden is no part of the sum
Global.pubsub.subscribe('AIRES', (_topic, { AppChannelStatus }: fn_AppInfoResponse) => {
  if (AppChannelStatus !== '') last = undefined;
});
atSessionEnd((isRenewed) => {
  last = undefined;
  if (!isRenewed) changes = [];
});
