import { Constants } from '../../Common/constants';
import { sameId } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import { validityOn } from '../../Common/segmentTerms';
import { ORDER_STATUSES, RENAMED } from '../../communicator/orderTerms';
import type { Id } from '../scrips/scrip';
import type { OrderRow } from './orderRecord';
import { columnOf, isNamedAsShares, mayMean, productTexts, tradedAs } from './productNames';

export { GetOrderStatus } from '../../communicator/orderTerms';

/** Orders travel with short codes; screens show, and clients pick, texts. */
const statusCodes = new Map(Object.entries(ORDER_STATUSES).map(([code, text]) => [text?.trim(), code]));

export function GetOrderStatusValue(text: string): string {
  return statusCodes.get(text.trim()) ?? '';
}

const ORDER_TYPE = new Map([
  [1, 'RL'],
  [2, 'RL MKT'],
  [3, 'SL'],
  [4, 'SL MKT'],
  [11, 'CA'],
]);
const orderTypeCodes = new Map([...ORDER_TYPE].map(([code, text]) => [text, String(code)]));

export function GetOrderType(orderType: number): string {
  return ORDER_TYPE.get(orderType) ?? '';
}

export function GetOrderTypeValue(text: string): string {
  return orderTypeCodes.get(text || 'RL') ?? '0';
}

const VALIDITY_CODES = new Map([
  ['DAY', 1],
  ['GTD', 2],
  ['GTC', 3],
  ['IOC', 4],
  ['EOSESS', 1],
  ['EOTODY', 2],
  ['EOSTLM', 3],
  ['EOS', 5],
  ['FillOrKill', 6],
  ['FILLORKILL', 6],
]);

export function GetValidityValue(text: string): number {
  return VALIDITY_CODES.get(text) ?? 0;
}

const EQUITY_GTD = 11;

/** Validity of an order by market segment id. */
export function GetValdDesc(segment: Id<SegmentId>, validity: number): string {
  const segmentId = Number(segment);
  if (validity === EQUITY_GTD)
    return segmentId === Constants.C_V_NSE_CASH ||
      segmentId === Constants.C_V_BSE_CASH ||
      segmentId === Constants.C_V_OFS_IPO_BONDS
      ? Constants.C_S_VALUE_EQUITY_GTD
      : '';
  return validityOn(segmentId, validity, 'books');
}

export function GetProductType(
  product: string,
  segmentId: SegmentId,
  managerVersion: string,
  responseKind = '',
): string {
  const texts = new Map(productTexts()).get(product);
  const text = texts?.[isNamedAsShares(segmentId) || !RENAMED.includes(managerVersion) ? 0 : 1] ?? '';
  return responseKind === 'ORDERRESP' ? `${text} ProductType`.trim() : text;
}

export function GetProductTypeValue(text: string): string {
  const name = text.trim();
  const found = productTexts().find(([, texts]) => texts.includes(name));
  return found?.[0] ?? '';
}

/**
 * All that a name may mean on a segment: a login may give two products one name. After-market orders have become those of
 * the product when they trade.
 */
export function productCodes(name: string, segment: Id<SegmentId>): ReadonlySet<string> {
  const codes = (isMeant: (texts: readonly [string, string]) => boolean) =>
    productTexts().flatMap(([code, texts]) => (isMeant(texts) ? tradedAs(code) : []));
  const own = codes((texts) => mayMean(texts[columnOf(segment)], name.trim()));
  // older servers name them everywhere as on shares
  return new Set(own.length > 0 ? own : codes((texts) => texts.includes(name.trim())));
}

/** Orders that bring legs of their own. */
export const COVERED: readonly string[] = ['B', 'MP'];

export const EXIT_LEG = Constants.C_V_BRACKET_PARTIAL_PROFIT_LEG_INDICATOR;

/** A leg that leaves the position of this bracket order. */
export const isExitOf = ({ isBracketOrder, BracketOrderId }: OrderRow, leg: OrderRow): boolean =>
  isBracketOrder && leg.BracketOrderId === BracketOrderId && sameId(leg.LegIndicator, EXIT_LEG);

/** Nothing where it may mean several. */
export function productMeant(name: string, segment: Id<SegmentId>): string {
  const [code = '', ...others] = productCodes(name, segment);
  return others.length > 0 ? '' : code;
}
