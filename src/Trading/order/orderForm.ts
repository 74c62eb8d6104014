import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { readNumber, sameId } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import { segmentSet } from '../../Common/segments';
import type { Entered, Flag, OrderDetails } from './orderDetails';

/** What order entry asks about its fields and no exchange's rules answer. */

const SHOWS_PARTS = segmentSet('NSE_CASH', 'NSE_DERIVATIVES', 'BSE_DERIVATIVES');
const CURRENCY = segmentSet('NSX_DERIVATIVES', 'BSECDX_DERIVATIVES');
const KEEPS_LIMIT = segmentSet(
  'BSE_CASH',
  'MCX_DERIVATIVES',
  'MSX_DERIVATIVES',
  'NSEL_DERIVATIVES',
  'NMCE_DERIVATIVES',
  'DGCX_DERIVATIVES',
  'UCX_DERIVATIVES',
  'MSX_CASH',
  'MSX_FAO',
  'BSECDX_DERIVATIVES',
);
const STARTS_WITHOUT_PARTS = segmentSet('NSX_DERIVATIVES', 'BSECDX_DERIVATIVES', 'MSX_CASH', 'MSX_FAO');
const STOP_LOSS_SHOWS_ALL = segmentSet('NSE_CASH', 'NSX_DERIVATIVES', 'BSECDX_DERIVATIVES');

/** What to show of a quantity where the client did not say; nothing while there is no quantity. */
export function GetDetailsForDiscQty(
  _exchange: string,
  _instrument: string,
  quantity: Entered,
  segmentId: Entered<SegmentId>,
): Entered {
  if (!SHOWS_PARTS.has(segmentId)) return '';
  return quantity === '' || readNumber(quantity) === 0 ? undefined : quantity;
}

/** Whether the disclosed quantity follows the quantity. */
export function GetDiscQtyFillValue(
  segmentId: Entered<SegmentId>,
  validity: string,
  orderType: string,
  details?: OrderDetails,
): boolean {
  if (!SHOWS_PARTS.has(segmentId) || validity === 'IOC') return false;
  if (sameId(segmentId, Constants.C_V_BSE_DERIVATIVES)) return true;
  if (orderType === 'CA' || !details) return false;
  if (sameId(segmentId, Constants.C_V_NSE_DERIVATIVES)) return true;
  const isLimitOrMarket = orderType === 'RL' || orderType === 'RL MKT';
  const isStopLoss = orderType === 'SL' || orderType === 'SL MKT';
  return !isStopLoss && !(isLimitOrMarket && !details.items.ModifyFlag);
}

/** Whether the client may still change the order type of an order that came with one. */
export function OrderTypeEnableDisable(orderType: string, segmentId: Entered<SegmentId>): boolean {
  return orderType !== 'RL' || !KEEPS_LIMIT.has(segmentId);
}

/** Whether an order that is no stop-loss order can show a part of its quantity. No screen uses it yet. */
export function IsPrimaryValidation(
  exchange: string,
  instrument: string,
  segmentId: Entered<SegmentId>,
  validity: string,
): boolean {
  if (validity === 'IOC') return false;
  if (sameId(segmentId, Constants.C_V_MSX_FAO)) return true;
  if (exchange === 'NSE' || exchange === 'MSE') return instrument === 'EQUITIES';
  return exchange === 'NSECDS' || exchange === 'BSECDS' || exchange === 'DGCX';
}

/** "1": the disclosed quantity starts as the whole quantity. "2": a stop-loss order cannot have one. */
export function IsSecondaryValidation(segmentId: Entered<SegmentId>, check: string): boolean {
  if (check === '1') return !STARTS_WITHOUT_PARTS.has(segmentId);
  return check === '2' && STOP_LOSS_SHOWS_ALL.has(segmentId);
}

/** Bids of institutions come with a choice of margin. */
export function DisplayMarginDD(exchange: string, _instrument?: string): boolean {
  return exchange === Constants.C_S_OTSTXT_EXCHANGE_TEXT && isInstitution();
}

export function isInstitution(): boolean {
  return Global.User.QuarnCategory === 5 || Global.User.NSEEQParticipantID !== '';
}

/** Scrip records mark a spread with "1" or "2", and those that know no spreads leave the flag empty. */
export function isSpread(flag: Flag): boolean {
  return flag === true || sameId(flag, 1) || sameId(flag, 2);
}

/** Decimals of prices: `precision` is what the scrip's locator asks for. */
export function ReturnPrecisionForPrice(segmentId: Entered<SegmentId>, precision: number): number {
  return CURRENCY.has(segmentId) ? 4 : precision;
}
