import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { leadingInteger, numberOr, sameId } from '../../Common/numbers';
import { FIELDS } from '../../Common/requestFields';
import type { MappedSegmentId, SegmentId } from '../../Common/segments';
import { countsLots } from '../exchange/lotSizes';
import { DAILY, EXPIRY, type PositionType } from '../known/readPositions';
import type { Entered } from './orderDetails';
import { ORDER_TEXT_FIELDS, type OrderEntryValues } from './orderEntryText';

/** The text that opened order entry, read back. Values that its writer left out are absent. */
export interface OrderText extends Partial<Record<keyof OrderEntryValues, string>> {
  /** What the form starts with. */
  price?: Entered;
  quantity?: Entered;
  marketSegment?: SegmentId;
  mappedSegment?: MappedSegmentId;
  /** Of the position that the order closes: of the day, or since it was opened. */
  positionType?: PositionType;
  /** Its name over all exchanges. */
  position?: string | undefined;
  /** For what the first leg has traded at market, or that nobody knows it yet. */
  paid?: string | undefined;
  recommended?: { id: string; stopLoss: number; squareOff: number };
}

/** Orders from quotes start with one lot; those from a book or a recommendation bring their own terms. */
export function readOrderText(text: string): OrderText {
  const tags = readTags(text);
  const order: OrderText = {};
  for (const [tag, name] of ORDER_TEXT_FIELDS) {
    const value = tags.get(tag);
    if (value !== undefined && name !== 'MappedMktSegID') order[name] = value;
  }
  if (order.InstName === 'EQUITY') order.InstName = 'EQUITIES';
  const segments = segmentsOf(order);
  Object.assign(order, segments, startOf(order, segments.marketSegment, tags.get(FIELDS.recommendedPrice)));
  const type = leadingInteger(tags.get(FIELDS.positionType));
  if (type === DAILY || type === EXPIRY) order.positionType = type;
  order.position = tags.get(FIELDS.position);
  order.paid = tags.get(FIELDS.paid);
  order.recommended = {
    id: tags.get(FIELDS.recommendation) ?? '',
    stopLoss: numberOr(tags.get(FIELDS.recommendedStop), 0),
    squareOff: numberOr(tags.get(FIELDS.recommendedTarget), 0),
  };
  return order;
}

function readTags(text: string): Map<number, string> {
  const tags = new Map<number, string>();
  for (const field of text.split('|')) {
    const [tag, value = ''] = field.split('=');
    const number = leadingInteger(tag);
    if (number !== undefined && value !== 'undefined') tags.set(number, value);
  }
  return tags;
}

/** The exchange itself knows best which of its segments an instrument belongs to. */
function segmentsOf({ ExchName = '', InstName = '' }: OrderText) {
  const rules = Global.ExchManager?.GetCurrentExchange(ExchName);
  const marketSegment = rules?.dcMarketSegementId.getItem(InstName);
  const mappedSegment =
    marketSegment === undefined ? undefined : rules?.dcMapMarketSegementId.getItem(marketSegment);
  return { marketSegment, mappedSegment };
}

function startOf(order: OrderText, segment: SegmentId | undefined, recommendedPrice: string | undefined) {
  const { PageSource: page, Qty, MarketLot } = order;
  const c = Constants;
  const isFrom = (...pages: number[]) => pages.some((number) => sameId(number, page));
  const isQuote = isFrom(c.C_V_MARKETWATCH_PAGENO, c.C_V_BESTFIVE_PAGENO, c.C_V_RECOMMENDATION_PAGE);
  const brings =
    isQuote || isFrom(c.C_V_ORDERBOOK_PAGENO, c.C_V_GTDORDERBOOK_PAGENO, c.C_V_BULKORDERENTRY_PAGE);
  if (!brings) return { price: undefined, quantity: Qty };
  const price = order.BuySell === 'BUY' ? order.SellPrice : order.BuyPrice;
  const oneLot = countsLots(segment) ? '1' : Qty || MarketLot;
  return {
    price: isFrom(c.C_V_RECOMMENDATION_PAGE) ? recommendedPrice : price,
    quantity: isQuote ? oneLot : Qty,
  };
}
