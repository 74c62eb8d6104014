/*
 * Turns a hand-kept table into answers about where orders can be placed and with which order types
 * and validities. The table is built once, when the module loads, and its order carries through to
 * the exchange names drawn from it. Login data narrows it: a "$" list becomes a set of text ids,
 * against which the numeric ids of the table are matched.
 */
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import type { fn_HashTable } from '../../Common/HashTable';
import type { SegmentId } from '../../Common/segments';
import type { Id } from '../scrips/scrip';
import { GetExchangeName, type SegmentName } from '../scrips/segments';

/** A segment in which orders can be placed, and what order entry offers there. */
interface TradedSegment {
  id: SegmentId;
  exchange: string;
  orderTypes: readonly string[];
  validities: readonly string[];
}

function traded(name: SegmentName, validities: string, orderTypes = 'RL SL'): TradedSegment {
  // The key is typed by SegmentName, so a name without its constant does not compile.
  const id = Constants[`C_V_${name}`];
  return {
    id,
    exchange: GetExchangeName(id),
    orderTypes: orderTypes.split(' '),
    validities: validities.split(' '),
  };
}

/** Their order is that of the exchanges on every screen. */
export const TRADED_SEGMENTS: readonly TradedSegment[] = [
  traded('NSE_CASH', 'DAY IOC', 'RL SL CA'),
  traded('NSE_DERIVATIVES', 'DAY IOC'),
  traded('BSE_CASH', 'EOSESS EOTODY EOSTLM IOC'),
  traded('BSE_DERIVATIVES', 'DAY GTD GTC IOC'),
  traded('MCX_DERIVATIVES', 'DAY IOC GTD GTC EOS'),
  traded('NCDEX_DERIVATIVES', 'DAY IOC GTD GTC'),
  traded('NSEL_DERIVATIVES', 'DAY IOC EOS FillOrKill'),
  traded('MSX_DERIVATIVES', 'DAY IOC GTD GTC EOS'),
  traded('MSX_CASH', 'DAY EOS IOC'),
  traded('MSX_FAO', 'DAY EOS IOC'),
  traded('NMCE_DERIVATIVES', 'DAY GTD GTC'),
  traded('DSE_CASH', 'DAY EOS IOC GTD GTC'),
  traded('NSX_DERIVATIVES', 'DAY IOC'),
  traded('BSECDX_DERIVATIVES', 'DAY IOC'),
  traded('UCX_DERIVATIVES', 'DAY IOC GTD GTC'),
  traded('DGCX_DERIVATIVES', 'DAY IOC GTD GTC'),
  traded('BFX_DERIVATIVES', 'DAY IOC GTD GTC'),
  traded('OFS_IPO_BONDS', 'DAY', 'RL'),
];

/** DGCX takes two more validities, unless the broker says that it does not. */
export function validitiesOf({ id, validities }: TradedSegment): readonly string[] {
  // A missing setting counts as yes; only the exact text OFF withholds the two.
  const takesMore = id === Constants.C_V_DGCX_DERIVATIVES && Global.dConfigMaster['DGCX_CINNOBAR'] !== 'OFF';
  // Spreads into a new array, so the shared table row keeps its own validities.
  return takesMore ? [...validities, Constants.C_S_VALUE_GTT, Constants.C_S_VALUE_FOK] : validities;
}

/** Ids of a login list, "1$2$33". */
export type SegmentSet = ReadonlySet<string>;

export function readSegmentList(list: string): SegmentSet {
  // Splitting an empty text would give one empty id, hence the separate case.
  return new Set(list === '' ? [] : list.split('$'));
}

export function exchangesOf(allowed: SegmentSet): string[] {
  const segments = TRADED_SEGMENTS.filter(({ id }) => allowed.has(String(id)));
  // A Set keeps first occurrences in order, so an exchange with several allowed segments appears
  // once, at its earliest place.
  return [...new Set(segments.map(({ exchange }) => exchange))];
}

export function isSwitchedOn(setting: string): boolean {
  return Global.dConfigMaster[setting] === 'ON';
}

export function isOn(allowed: fn_HashTable<string>, segmentId: Id<SegmentId>): boolean {
  return allowed.getItem(segmentId) === 'ON';
}
