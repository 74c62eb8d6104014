import type { fn_HashTable } from '../../Common/HashTable';
import type { MappedSegmentId, SegmentId } from '../../Common/segments';
import { GetExchangeName, GetExchangeNameDesc, GetMappedMarketSegmentId } from '../scrips/segments';
import { isOn, isSwitchedOn } from './tradedSegments';

/** A segment and an instrument class, as market screens offer them. */
export class fn_Exchange {
  readonly MappedMarketSegmentId: MappedSegmentId;
  readonly MappedExcInstName: string;
  readonly ExchName: string;
  constructor(
    readonly MarketSegmentId: SegmentId,
    readonly ExchangeDesc: string,
    readonly ShortInstrName: string,
    readonly InstrName: string,
  ) {
    this.ExchName = GetExchangeName(MarketSegmentId);
    this.MappedMarketSegmentId = GetMappedMarketSegmentId(MarketSegmentId);
    this.MappedExcInstName = `${this.ExchName} ${ShortInstrName}`;
  }
}

type Choice = readonly [segment: SegmentId, shortName: string, instrument: string, switchedBy?: string];

const MARKET: readonly Choice[] = [
  [1, 'E', 'EQUITIES'],
  [2, 'FUT', 'FUTURES'],
  [2, 'OPT', 'OPTIONS'],
  [3, 'E', 'EQUITIES'],
  [4, 'FUT', 'FUTURES'],
  [4, 'OPT', 'OPTIONS'],
  [5, 'F COM', 'FUTCOM'],
  [5, 'F OPT', 'OPTFUT'],
  [5, 'O COM', 'OPTCOM'],
  [7, 'F COM', 'FUTCOM'],
  [9, 'SCOM', 'SPTCOM'],
  [11, 'F CUR', 'FUTCUR'],
  [11, 'O CUR', 'OPTCUR', 'MCXSX_OPTCUR_ACTIVE'],
  [11, 'F INT', 'FUTINT', 'MCXSX_FUTINT_ACTIVE'],
  [15, 'E', 'EQUITIES'],
  [16, 'FUT', 'FUTURES'],
  [16, 'OPT', 'OPTIONS'],
  [18, 'F COM', 'FUTCOM'],
  [13, 'F CUR', 'FUTCUR'],
  [13, 'O CUR', 'OPTCUR'],
  [38, 'F CUR', 'FUTCUR'],
  [38, 'O CUR', 'OPTCUR'],
  [19, 'F COM', 'FUTCOM'],
  [19, 'O COM', 'OPTCOM'],
  [21, 'F COM', 'FUTCOM'],
  [21, 'O COM', 'OPTCOM'],
  [25, 'F IDX', 'FUTURES'],
  [25, 'O IDX', 'OPTIONS'],
  [33, 'E', 'EQUITIES'],
];

/** One choice for each segment that has indices. */
const INDICES: readonly Choice[] = [
  [1, 'E', 'EQUITIES'],
  [2, 'FUT', 'FUTURES'],
  [3, 'E', 'EQUITIES'],
  [5, 'F COM', 'FUTCOM'],
  [7, 'F COM', 'FUTCOM'],
  [15, 'E', 'EQUITIES'],
  [19, 'F COM', 'FUTCOM'],
  [21, 'F COM', 'FUTCOM'],
  [25, 'F IDX', 'FUTURES'],
  [33, 'E', 'EQUITIES'],
];

export const marketChoices = (allowed: fn_HashTable<string>) => choices(MARKET, allowed);
export const indexChoices = (allowed: fn_HashTable<string>) => choices(INDICES, allowed);

function choices(all: readonly Choice[], allowed: fn_HashTable<string>): fn_Exchange[] {
  return all
    .filter(([segment, , , setting]) => isOn(allowed, segment) && (!setting || isSwitchedOn(setting)))
    .map(
      ([segment, shortName, instrument]) =>
        new fn_Exchange(segment, GetExchangeNameDesc(segment), shortName, instrument),
    );
}

/** The segments of a login list ("1$2$33") by name. */
export function namedSegments(list: string, nameOf: (segmentId: SegmentId) => string) {
  return list.split('$').map((ID) => ({ Name: nameOf(Number.parseInt(ID, 10)), ID }));
}
