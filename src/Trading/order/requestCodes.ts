import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { enteredNumber, numberOr, sameId } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import { segmentSet } from '../../Common/segments';
import { sessionOf } from '../exchange/marketSession';
import { GetValidityValue as validityCode } from '../known/orderCodes';
import type { Entered, Flag } from './orderDetails';

/** From what order entry shows to what the order message carries. */

const AUCTION_ORDERS: Readonly<Record<string, number | undefined>> = {
  AUCBI: 8,
  AUCSO: 9,
  AUCTBI: 10,
  AUCTSO: 11,
};

/** 1 limit, 2 market, 3 stop-loss limit, 4 stop-loss market, 8 to 11 auctions; 0 when nothing fits. */
export function orderTypeCode(
  orderType: string,
  price: Entered,
  instrument: string,
  product: string,
  marginPlusAtMarket: Entered,
  isSpread: Flag,
): number {
  const plain = isSpread === false || sameId(isSpread, 0);
  const spread = isSpread === true || sameId(isSpread, 1);
  const atMarket =
    (plain && price !== undefined && enteredNumber(price) === 0) ||
    (spread && (price === undefined || Number.isNaN(enteredNumber(price))));
  switch (orderType) {
    case Constants.C_S_ORDER_REGULARLOT_TEXT:
    case Constants.C_S_ORDER_REGULARLOT_MARKET_TEXT:
      return AUCTION_ORDERS[instrument] ?? (atMarket ? 2 : 1);
    case Constants.C_S_ORDER_STOPLOSS_TEXT:
    case Constants.C_S_ORDER_STOPLOSS_MARKET_TEXT: {
      if (!plain && !spread) return 0;
      const legAtMarket =
        plain && product === Constants.C_S_PRODUCTTYPE_MP_TEXT && sameId(marginPlusAtMarket, 1);
      return atMarket || legAtMarket ? 4 : 3;
    }
    case Constants.C_S_ORDER_CALLAUCTION_TEXT:
      return Constants.C_V_ORDER_CALLAUCTION;
    default:
      return 0;
  }
}

/** The login may give the equity good-till-date validity the name of another one, which then goes first. */
export function sentValidity(validity: string): number {
  const isEquityGtd = validity === Constants.C_S_VALUE_EQUITY_GTD;
  return validityCode(validity) || (isEquityGtd ? Constants.C_V_ORDER_EQUITY_GTD : 0);
}

const CASH = segmentSet('NSE_CASH', 'BSE_CASH', 'MSX_CASH', 'DSE_CASH', 'COMBINED_CASH');
const DERIVATIVES = segmentSet(
  'NSE_DERIVATIVES',
  'BSE_DERIVATIVES',
  'MCX_DERIVATIVES',
  'NCDEX_DERIVATIVES',
  'NSEL_DERIVATIVES',
  'MSX_DERIVATIVES',
  'NSX_DERIVATIVES',
  'MSX_FAO',
  'NMCE_DERIVATIVES',
  'UCX_DERIVATIVES',
  'DGCX_DERIVATIVES',
  'BFX_DERIVATIVES',
  'BSECDX_DERIVATIVES',
);

/** Empty for a product that the segment does not know. */
export function productCode(product: string, marketStatus: string, segmentId: Entered<SegmentId>): string {
  const c = Constants;
  const afterMarket = sessionOf(marketStatus) === 'AMO';
  const onCash = CASH.has(segmentId);
  const onDerivatives = DERIVATIVES.has(segmentId);
  const margin = (offered: boolean) => (afterMarket ? 'AM' : offered ? 'M' : '');
  const delivery = (offered: boolean) => (afterMarket ? 'AD' : offered ? 'D' : '');
  // the login may give two products one name: the one that the segment knows is meant
  const codes: readonly (readonly [name: string, code: string])[] = [
    [c.C_S_PRODUCTTYPE_MARGIN_TEXT, margin(onCash)],
    [c.C_S_PRODUCTTYPE_DELIVERY_TEXT, delivery(onCash)],
    [c.C_S_PRODUCTTYPE_INTRADAY_TEXT, margin(onDerivatives)],
    [c.C_S_PRODUCTTYPE_CARRYFORWARD_TEXT, delivery(onDerivatives)],
    [c.C_S_PRODUCTTYPE_OFS_TXT, 'M'],
    [c.C_S_PRODUCTTYPE_MTF_TEXT, 'MF'],
    [c.C_S_PRODUCTTYPE_MP_TEXT, 'MP'],
    [c.C_S_PRODUCTTYPE_PTST_TEXT, 'PT'],
    [c.C_S_PRODUCTTYPE_AMO_MARGIN_TEXT, 'AM'],
    [c.C_S_PRODUCTTYPE_AMO_INTRADAY_TEXT, 'AM'],
    [c.C_S_PRODUCTTYPE_AMO_DELIVERY_TEXT, 'AD'],
    [c.C_S_PRODUCTTYPE_AMO_CARRYFORWARD_TEXT, 'AD'],
    [c.C_S_PRODUCTTYPE_BRACKET_ORDER_TXT, 'B'],
  ];
  return codes.find(([name, code]) => name === product && code !== '')?.[1] ?? '';
}

/** Where showing everything is the same as showing nothing, and where the whole quantity must show. */
const HIDES_ALL_SHOWN = segmentSet(
  'NSE_CASH',
  'NSE_DERIVATIVES',
  'BSE_CASH',
  'BSE_DERIVATIVES',
  'NCDEX_DERIVATIVES',
  'NSX_DERIVATIVES',
  'MSX_CASH',
  'MSX_FAO',
  'DSE_CASH',
  'BSECDX_DERIVATIVES',
);
const SHOWS_ALL = segmentSet(
  'MCX_DERIVATIVES',
  'NSEL_DERIVATIVES',
  'MSX_DERIVATIVES',
  'NMCE_DERIVATIVES',
  'UCX_DERIVATIVES',
  'DGCX_DERIVATIVES',
  'BFX_DERIVATIVES',
);

export function CalculateDiscQty(
  quantity: Entered,
  disclosedQuantity: Entered,
  segmentId: Entered<SegmentId>,
  instrument: string,
): number {
  const segment = Number(segmentId);
  const whole = Math.trunc(numberOr(quantity, 0));
  const disclosed = Math.trunc(numberOr(disclosedQuantity, 0));
  if (segment === Constants.C_V_OFS_IPO_BONDS) return 0;
  if (HIDES_ALL_SHOWN.has(segment)) return disclosed >= whole ? 0 : disclosed;
  if (!SHOWS_ALL.has(segment)) return disclosed;
  const isAuction = (segment === 5 || segment === 9) && instrument.startsWith('AUC');
  if (isAuction) return 0;
  return disclosed === 0 || disclosed > whole ? whole : disclosed;
}

const PARTICIPANT_TAG = 60;
const BSE_PARTICIPANT_TAG = 404;

/** The participant on whose behalf the order goes, and the tag that names it to the exchange. */
export function FillParticipantId(
  isModification: boolean,
  segmentId: Entered<SegmentId>,
  ofOrder: string,
): [tag: number, participant: string] {
  const { User } = Global;
  switch (Number(segmentId)) {
    case 1:
    case 33:
      return [PARTICIPANT_TAG, User.NSEEQParticipantID];
    case 2:
      return [PARTICIPANT_TAG, User.NSEDERVParticipantID];
    case 3:
    case 4:
      return [BSE_PARTICIPANT_TAG, User.BSEPartType];
    case 13:
      // books may tell none
      return [PARTICIPANT_TAG, (isModification && ofOrder.trim()) || User.NSXParticipantID];
    default:
      return [PARTICIPANT_TAG, ofOrder];
  }
}

/** Cancel on logout. */
export function GetCOLValue(flag: Flag): 1 | 2 {
  return flag === true || (typeof flag !== 'boolean' && numberOr(flag, 0) === 1) ? 2 : 1;
}
