import { Global } from '../../Common/Global';
import type { SegmentId } from '../../Common/segments';
import { sessionOf } from '../exchange/marketSession';
import type { Id } from '../scrips/scrip';
import { GetProductTypeValue } from './orderCodes';
import type { OrderRow } from './orderRecord';
import { countsAsPending } from './orderStatus';

const ENDS_WITH_DAY = ['DAY', 'EOSESS', 'EOTODY', 'EOS', 'IOC', 'FILLORKILL'];
const AFTER_MARKET = ['AM', 'AD'];

export const ENDED_BY_CLOSE = 'The market has closed: an order of the day trades no more.';

/** The close ends an order of the day; the book shows it as pending until midnight. A market of which nobody tells is open. */
export function isEndedByClose(segment: Id<SegmentId>, validity: string, product: string): boolean {
  const endsWithDay =
    ENDS_WITH_DAY.includes(validity.trim().toUpperCase()) && !AFTER_MARKET.includes(product);
  return endsWithDay && sessionOf(Global.ExchManager?.GetMktStatus(segment)) !== 'OPEN';
}

export function stillTrades({ Status, Validity, ScriptName, Product_Type }: OrderRow): boolean {
  if (!countsAsPending(Status)) return false;
  const { MktSegId } = ScriptName.ScripDet;
  return Status.startsWith('AMO') || !isEndedByClose(MktSegId, Validity, GetProductTypeValue(Product_Type));
}
