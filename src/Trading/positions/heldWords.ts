import { SHARE_SEGMENTS } from '../../Common/segments';
import { countsLots, shownQuantity } from '../exchange/lotSizes';
import { productMeant } from '../known/orderCodes';
import type { fn_NetPosition } from '../known/position';
import { contractInWords } from '../scrips/contractNames';
import { inWords } from '../scrips/termWords';

/** So much of a scrip in one product; below 0 it was sold. */
export type HeldIn = readonly [product: string, quantity: number];

/** "you are short 150 of NIFTY 26 MAR'26 on NSE in Intraday and hold 150 in Carry forward" */
export function heldWords(
  { SegmentId, ScripDetail }: Pick<fn_NetPosition, 'SegmentId' | 'ScripDetail'>,
  held: readonly HeldIn[],
): string {
  const isShare = SHARE_SEGMENTS.has(ScripDetail.ScripDet.MktSegId);
  const parts = held.map(([product, quantity], at) => {
    const amount = quantity === 0 ? 'nothing' : shownQuantity(Math.abs(quantity), countsLots(SegmentId));
    const place = `${amount}${at === 0 ? ` of ${contractInWords(ScripDetail)}` : ''} in ${inWords(product)}`;
    if (quantity >= 0) return `hold ${place}`;
    // nobody delivers shares that he does not own
    const isFromHoldings = isShare && productMeant(product, SegmentId) === 'D';
    return isFromHoldings ? `have sold ${place} from your holdings` : `are short ${place}`;
  });
  return `you ${parts.join(' and ')}`;
}
