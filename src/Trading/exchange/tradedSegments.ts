import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import type { fn_HashTable } from '../../Common/HashTable';
import { GetExchangeName } from '../scrips/segments';

/** A segment in which orders can be placed, and what order entry offers there. */
interface TradedSegment {
  id: number;
  exchange: string;
  orderTypes: readonly string[];
  validities: readonly string[];
}

const traded = (id: number, validities: string, orderTypes = 'RL SL'): TradedSegment => ({
  id,
  exchange: GetExchangeName(id),
  orderTypes: orderTypes.split(' '),
  validities: validities.split(' '),
});

/** Their order is that of the exchanges on every screen. */
export const TRADED_SEGMENTS: readonly TradedSegment[] = [
  traded(1, 'DAY IOC', 'RL SL CA'),
  traded(2, 'DAY IOC'),
  traded(3, 'EOSESS EOTODY EOSTLM IOC'),
  traded(4, 'DAY GTD GTC IOC'),
  traded(5, 'DAY IOC GTD GTC EOS'),
  traded(7, 'DAY IOC GTD GTC'),
  traded(9, 'DAY IOC EOS FillOrKill'),
  traded(11, 'DAY IOC GTD GTC EOS'),
  traded(15, 'DAY EOS IOC'),
  traded(16, 'DAY EOS IOC'),
  traded(18, 'DAY GTD GTC'),
  traded(17, 'DAY EOS IOC GTD GTC'),
  traded(13, 'DAY IOC'),
  traded(38, 'DAY IOC'),
  traded(19, 'DAY IOC GTD GTC'),
  traded(21, 'DAY IOC GTD GTC'),
  traded(25, 'DAY IOC GTD GTC'),
  traded(33, 'DAY', 'RL'),
];

/** DGCX takes two more validities, unless the broker says that it does not. */
export function validitiesOf({ id, validities }: TradedSegment): readonly string[] {
  const takesMore = id === Constants.C_V_DGCX_DERIVATIVES && Global.dConfigMaster['DGCX_CINNOBAR'] !== 'OFF';
  return takesMore ? [...validities, Constants.C_S_VALUE_GTT, Constants.C_S_VALUE_FOK] : validities;
}

/** Ids of a login list, "1$2$33". */
export type SegmentSet = ReadonlySet<string>;

export function readSegmentList(list: string): SegmentSet {
  return new Set(list === '' ? [] : list.split('$'));
}

export function exchangesOf(allowed: SegmentSet): string[] {
  const segments = TRADED_SEGMENTS.filter(({ id }) => allowed.has(String(id)));
  return [...new Set(segments.map(({ exchange }) => exchange))];
}

export function isSwitchedOn(setting: string): boolean {
  return Global.dConfigMaster[setting] === 'ON';
}

export function isOn(allowed: fn_HashTable<string>, segmentId: string | number): boolean {
  return allowed.getItem(segmentId) === 'ON';
}
