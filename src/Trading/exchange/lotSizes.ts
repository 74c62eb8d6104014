import { Constants } from '../../Common/constants';
import { sameId } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import { segmentSet } from '../../Common/segments';
import { lotSegments } from '../../Common/segmentTerms';
import type { Entered } from '../order/orderDetails';
import { groupDigits } from '../scrips/prices';

/** Segments whose quantities count lots, not units. */
export const LOT_SEGMENTS: readonly SegmentId[] = lotSegments('orders');

export function countsLots(segmentId: Entered<SegmentId>): boolean {
  return [...LOT_SEGMENTS, Constants.C_V_COMBINED_CDS].some((id) => sameId(id, segmentId));
}

/** "250", or "2 lots" where quantities count lots. */
export function shownQuantity(quantity: unknown, isInLots: boolean): string {
  const amount = groupDigits(String(quantity ?? ''));
  return isInLots ? `${amount} ${amount === '1' ? 'lot' : 'lots'}` : amount;
}

export function GetQtyLotCaption(segmentId?: Entered<SegmentId>): 'Lot' | 'Qty' {
  return countsLots(segmentId) ? 'Lot' : 'Qty';
}

/** By how much the quantity's plus and minus change it. */
export function GetQtyIncVal(segmentId: Entered<SegmentId>, marketLot: Entered): Entered {
  if (segmentId === undefined || segmentId === '') return 0;
  return countsLots(segmentId) ? 1 : marketLot;
}

/** The quantity with which a new order starts. */
export function FillQuantity(segmentId: Entered<SegmentId>, marketLot: Entered): string {
  return countsLots(segmentId) ? '1' : String(marketLot ?? '');
}

const SPOT = segmentSet(
  'MCX_SPOT',
  'NCDEX_SPOT',
  'MSX_SPOT',
  'NSX_SPOT',
  'UCX_SPOT',
  'DGCX_SPOT',
  'BFX_SPOT',
  'BSECDX_SPOT',
);

/** Whether a contract has no expiry. */
export function IsSpotSegment(segmentId: Entered<SegmentId>, instrument: string): boolean {
  const segment = Number(segmentId);
  if (instrument === 'COMDTY' || SPOT.has(segment)) return true;
  if (segment === 9 || segment === 10) return instrument !== 'FUTCOM';
  return segment === 5 && instrument.startsWith('AUC');
}
