import { sameId } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import { segmentSet } from '../../Common/segments';
import type { Id } from '../scrips/scrip';

type StatusFlag = string | number | undefined;

const NORMAL_MARKET: Readonly<Record<string, string | undefined>> = {
  '0': 'Pre Open',
  '1': 'Open',
  '2': 'Close',
  '3': 'Pre Open Ended',
  '4': 'Post Closing',
  '5': 'Close',
};

/** The other exchanges send the same flags while they are merely closed. */
const WITH_PRE_OPEN = segmentSet('NSE_CASH', 'NSE_DERIVATIVES', 'BSE_CASH', 'BSE_DERIVATIVES', 'MSX_CASH');

/** The one place that turns the flags of a segment's markets into words. */
export function GetMktStatusDesc(
  normalMarket: StatusFlag,
  afterMarketOrders: StatusFlag,
  extendedMarket: StatusFlag,
  segmentId: Id<SegmentId>,
): string {
  if (sameId(afterMarketOrders, 1)) return 'AMO';
  if (sameId(extendedMarket, 1)) return 'Extended Market';
  const text = NORMAL_MARKET[String(normalMarket)] ?? 'Unavailable';
  const isPreOpen = text.startsWith('Pre Open');
  return isPreOpen && !WITH_PRE_OPEN.has(segmentId) ? 'Unavailable' : text;
}

const STATUS_CLASS: Readonly<Record<string, string | undefined>> = {
  OPEN: 'OPEN',
  'PRE OPEN': 'OPEN',
  'SPOS OPEN': 'OPEN',
  'MATCHING OPEN': 'OPEN',
  CLOSE: 'CLOSE',
  'SPOS CLOSE': 'CLOSE',
  'MATCHING CLOSE': 'CLOSE',
  'PRE OPEN ENDED': 'CLOSE',
  UNAVAILABLE: 'UNAV',
  '': 'UNAV',
  '-': 'UNAV',
  'EXTENDED MARKET': 'EXTMKT',
};

/** Style classes for a status text, as the market status screen puts them on a row. */
export function GetMktStatusColor(status: string): string {
  return `Exchange_tile ${STATUS_CLASS[status.toUpperCase()] ?? 'AMO'}`;
}
