import { Constants } from '../Common/constants';
import { Global } from '../Common/Global';
import type { SegmentId } from '../Common/segments';
import { validityOn } from '../Common/segmentTerms';
import { ORDER_ACKNOWLEDGED } from './messageCodes';
import { AFTER_MARKET_RENAMED, NAMED_AS_ON_SHARES, RENAMED } from './orderTerms';
import type { Id } from './scrip';
import { GetExchangeName } from './segments';

export { GetOrderStatus } from './orderTerms';

/**
 * The words of order, trade, conversion and alert notifications. Unknown codes have none, and those that are numbers
 * may come as texts.
 */

type Words = Record<string, string | undefined>;

export function orderTypeWords(code: Id, exchange: string): string {
  switch (Number(code)) {
    case 1:
      return 'RL';
    case 2:
      return 'RL MKT';
    case 3:
      return 'SL';
    case 4:
      return 'SL MKT';
    case 11:
      return exchange === 'NSEL' || exchange === 'MCX' ? 'RL' : 'CA';
    case 12:
      return exchange === 'MSE' ? 'RL' : '';
    default:
      return '';
  }
}

export function validityWords(segmentId: SegmentId | string, validity: Id): string {
  return validityOn(Number(segmentId), Number(validity), 'notices');
}

const isOnGulf = (segmentId: SegmentId): boolean =>
  segmentId === Constants.C_V_ADX_CASH || segmentId === Constants.C_V_DFM_CASH;

export function GetFillDesc(segmentId: SegmentId | string, validity: Id): string {
  return isOnGulf(Number(segmentId)) && Number(validity) === 6 ? 'FillOrKill' : '';
}

/** " MARGIN ProductType", with its leading blank. */
export function productWords(product: string, segmentId: SegmentId | string): string {
  const name = productName(product, Number(segmentId));
  return name === '' ? '' : ` ${name} ProductType`;
}

function productName(product: string, segmentId: SegmentId): string {
  switch (product) {
    case 'M':
      return marginName(segmentId);
    case 'D':
      return deliveryName(segmentId);
    case 'AM':
      return keepsAfterMarketName(segmentId) ? 'AMO MARGIN' : 'AMO INTRADAY';
    case 'AD':
      return keepsAfterMarketName(segmentId) ? 'AMO DELIVERY' : 'AMO CARRYFORWARD';
    case 'MF':
      return 'MTF';
    case 'MP':
      return 'MARGINPLUS';
    case 'PT':
      return 'PTST';
    case 'B':
      return 'BRACKET ORDER';
    default:
      return '';
  }
}

function marginName(segmentId: SegmentId): string {
  if (keepsName(segmentId)) return 'MARGIN';
  return segmentId === Constants.C_V_OFS_IPO_BONDS ? 'OFS' : 'INTRADAY';
}

function deliveryName(segmentId: SegmentId): string {
  if (keepsName(segmentId)) return 'DELIVERY';
  return segmentId === Constants.C_V_OFS_IPO_BONDS ? 'OFS' : 'CARRYFORWARD';
}

function keepsName(segmentId: SegmentId): boolean {
  return NAMED_AS_ON_SHARES.has(segmentId) || !RENAMED.includes(Global.User.ManagerVersion);
}

function keepsAfterMarketName(segmentId: SegmentId): boolean {
  const isAsOnShares = NAMED_AS_ON_SHARES.has(segmentId) && !isOnGulf(segmentId);
  return isAsOnShares || !AFTER_MARKET_RENAMED.includes(Global.User.ManagerVersion);
}

const LEGS: Words = {
  '9': ' MAIN LEG',
  '10': ' SL LEG',
  '11': ' PROFIT LEG',
  '12': '  Square Off LEG',
  '13': '  SL LEG',
  '14': ' PROFIT LEG',
};

export function GetLegIndicatorText(product: string, leg: string): string {
  return product === 'B' ? (LEGS[leg] ?? '') : '';
}

const REQUESTS: Words = { '1': 'New ', '2': 'Modify ', '3': 'Cancel ' };

/** "New Order Resp. " and the like. */
export function GetRequestType(request: string, messageCode: string): string {
  return `${REQUESTS[request] ?? ''}Order ${messageCode === ORDER_ACKNOWLEDGED ? 'Ack. ' : 'Resp. '}`;
}

/** An error text out of its whole field; it may hold "=", written as "@^" or plain. */
export function GetErrorMessage(field: string): string {
  return afterEquals(field).replaceAll('@^', '=');
}

/** The same for alerts, which name commodity scrips with two words too many. */
export function GetErrorMsg(field: string): string {
  const text = afterEquals(field);
  return text.includes(' COMDTY ') ? text.replace(' FUT ', ' ').replace(' 01JAN2025 ', ' ') : text;
}

function afterEquals(field: string): string {
  return field.slice(field.indexOf('=') + 1);
}

export interface ScripFields {
  segmentId: SegmentId;
  instrument: string;
  token: string;
  symbol: string;
  /** Missing, not empty, where the message has none. */
  series: string | undefined;
  expiry: string;
  strike: string;
  optionType: string;
}

/** The scrip of an order or trade in one line: exchange, instrument and what its segment needs. */
export function GetScripDesc(scrip: ScripFields): string {
  const { instrument, symbol, expiry } = scrip;
  const named = (...parts: string[]) => [GetExchangeName(scrip.segmentId), instrument, ...parts].join(' ');
  const future = () => named(symbol, expiry);
  const option = () => named(symbol, expiry, scrip.strike, scrip.optionType);
  const kind = instrument.replaceAll(' ', '');

  switch (scrip.segmentId) {
    case Constants.C_V_NSE_CASH:
    case Constants.C_V_MSX_CASH:
    case Constants.C_V_DSE_CASH:
    case Constants.C_V_OFS_IPO_BONDS:
    case Constants.C_V_ADX_CASH:
    case Constants.C_V_DFM_CASH:
      return scrip.series === undefined
        ? named(scrip.token, symbol)
        : named(scrip.token, symbol, scrip.series);
    case Constants.C_V_BSE_CASH:
      return named(scrip.token, symbol, scrip.series ?? '');
    case Constants.C_V_NSE_DERIVATIVES:
    case Constants.C_V_MSX_FAO:
      return ['FUTIDX', 'FUTIVX', 'FUTSTK'].includes(instrument) ? future() : option();
    case Constants.C_V_BSE_DERIVATIVES:
      return ['FUTIDX', 'FUTSTK'].includes(instrument) ? future() : option();
    case Constants.C_V_NSEL_DERIVATIVES:
      return named(symbol);
    case Constants.C_V_MSX_DERIVATIVES:
    case Constants.C_V_NSX_DERIVATIVES:
    case Constants.C_V_BSECDX_DERIVATIVES:
      if (instrument === 'OPTCUR') return option();
      break;
    case Constants.C_V_DGCX_DERIVATIVES:
    case Constants.C_V_BFX_DERIVATIVES:
    case Constants.C_V_UCX_DERIVATIVES:
      if (instrument === 'OPTCOM') return option();
      break;
    case Constants.C_V_MCX_DERIVATIVES:
      if (['AUCBI', 'AUCSO', 'AUCTBI', 'AUCTSO'].includes(kind)) return named(symbol, '');
      break;
    case Constants.C_V_NCDEX_DERIVATIVES:
    case Constants.C_V_NMCE_DERIVATIVES:
      break;
    default:
      return '';
  }
  return kind === 'COMDTY' ? named(symbol, '') : future();
}
