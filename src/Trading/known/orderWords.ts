import { enteredNumber, numberOr, priceUnits } from '../../Common/numbers';
import { escapeMarkup } from '../../Common/text';
import { orderTypeWords } from '../../communicator/notificationWords';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { fn_OnlineResponse } from '../../communicator/records';
import { orderInShort } from '../../communicator/requestEndings';
import { countsLots, shownQuantity } from '../exchange/lotSizes';
import { contractInWords } from '../scrips/contractNames';
import { FormatNumber, GetPriceFormatterWithDLAndMksSegID, groupDigits } from '../scrips/prices';
import type { SegmentId } from '../scrips/segments';
import { meaningOf } from './meaning';
import type { OrderRow } from './orderRecord';
import { type StatusWord, statusName, wordOfStatus } from './orderStatus';

/** Books give a price also to an order at market: the one at which it left, not the client's and not that of a trade. */
export const isAtMarket = ({ ScriptData }: Pick<Terms, 'ScriptData'>): boolean =>
  ScriptData.orderType.trim().endsWith(' MKT');

/** "at 2,950.00"; a stop loss at market waits until the price falls below its trigger, or rises above it. */
export function atPrice(row: Omit<Terms, 'Qty' | 'ScriptName'>): string {
  const { Price, Trigger_Price, Buy_Sell } = row;
  if (enteredNumber(Price) > 0 && !isAtMarket(row)) return `at ${groupDigits(Price)}`;
  if (!(enteredNumber(Trigger_Price) > 0)) return 'at market';
  return `${Buy_Sell === 'BUY' ? 'above' : 'below'} ${groupDigits(Trigger_Price)}`;
}

/** What was cancelled counts as pending, but for orders till date, whose book tells it apart. */
export const tradedQuantity = ({
  Qty,
  Pending_Qty,
  QtyCancelled,
}: OrderRow & { QtyCancelled?: string }): number =>
  enteredNumber(Qty) - enteredNumber(Pending_Qty) - numberOr(QtyCancelled, 0);

/** As a row of the book has them, or a message. */
type Terms = Pick<OrderRow, 'Buy_Sell' | 'Qty' | 'Price' | 'Trigger_Price' | 'ScriptName'> & {
  ScriptData: Pick<OrderRow['ScriptData'], 'orderType'>;
};

const isInLots = ({ ScriptName }: Pick<OrderRow, 'ScriptName'>): boolean =>
  countsLots(ScriptName.ScripDet.MktSegId);

export type OrderWord = StatusWord | 'Part executed';

/** Nothing for a status that clients have no word for. */
export function stateOf(row: OrderRow): OrderWord | undefined {
  const state = wordOfStatus(row.Status);
  return state === 'Pending' && tradedQuantity(row) > 0 ? 'Part executed' : state;
}

/** Only its trades know at what price it went. */
export const hasTradedAtMarket = (row: OrderRow): boolean => isAtMarket(row) && tradedQuantity(row) > 0;

/** "100", or "75 of 150" when so much of it has traded. */
export function quantityInWords(row: OrderRow): string {
  const traded = tradedQuantity(row);
  const isPart = traded > 0 && traded < enteredNumber(row.Qty);
  return `${isPart ? `${groupDigits(String(traded))} of ` : ''}${shownQuantity(row.Qty, isInLots(row))}`;
}

/** "100 at 2,950.00", or "75 of 150 at 26,300.00". `paid` is the price of its trades. */
export const quantityAndPrice = (row: OrderRow, paid?: string): string =>
  `${quantityInWords(row)} ${paid ? `at ${groupDigits(paid)}` : atPrice(row)}`;

/** "Buy 100 ABCIND" */
function tradeInWords(row: Terms): string {
  const side = row.Buy_Sell === 'BUY' ? 'Buy' : 'Sell';
  return `${side} ${shownQuantity(row.Qty, isInLots(row))} ${contractInWords(row.ScriptName)}`;
}

/** "Buy 100 ABCIND at 2,950.00" */
export const orderInWords = (row: Terms): string => `${tradeInWords(row)} ${atPrice(row)}`;

/** The same of one that has left the device: to a gateway that refuses it, it has no row and no terms yet. */
export function sentInWords(sent: Readonly<fn_OrderEntryRequest>): string {
  const { OrderSide, OrderType, ProductType, Price, TriggerPrice, DecimalLocator, MarketSegID } = sent;
  const name = orderInShort(sent);
  // it travels with the prices of its stop loss
  if (ProductType === 'MP') return name;
  const decimals = GetPriceFormatterWithDLAndMksSegID(DecimalLocator, Number(MarketSegID) as SegmentId);
  const inRupees = (price: unknown) => FormatNumber(enteredNumber(price), decimals);
  const terms = {
    Buy_Sell: OrderSide === 'SELL' ? ('SELL' as const) : ('BUY' as const),
    Price: inRupees(Price),
    Trigger_Price: inRupees(TriggerPrice),
    ScriptData: { orderType: orderTypeWords(Number(OrderType), '') },
  };
  return `${name} ${atPrice(terms)}`;
}

/** "at 2,392.65", or "at 2,391.40 on average"; nothing unless each part of the whole was told with its price. */
export function paidInWords(whole: number, news: readonly fn_OnlineResponse[]): string {
  const trades = news.filter((record) => meaningOf(record).quantity > 0);
  const prices = trades.map(({ Terms }) => Terms?.price ?? '');
  const traded = trades.reduce((sum, { Quantity }) => sum + Quantity, 0);
  if (traded === 0 || traded !== whole || !prices.every(Number)) return '';
  const [first = ''] = prices;
  if (prices.every((price) => price === first)) return `at ${groupDigits(first)}`;
  const value = trades.reduce((sum, { Quantity }, at) => sum + Quantity * Number(prices[at]), 0);
  const decimals = (first.split('.')[1] ?? '').length;
  const scale = 10 ** decimals;
  return `at ${FormatNumber(priceUnits(value / traded, scale) / scale, decimals)} on average`;
}

/** ", of which 4 have traded" */
export const tradedPart = (traded: number): string =>
  traded > 0 ? `, of which ${groupDigits(String(traded))} ${traded === 1 ? 'has' : 'have'} traded` : '';

/** What has traded was paid at another price. */
const withLimit = (row: Terms): string =>
  enteredNumber(row.Price) > 0 && !isAtMarket(row)
    ? `${tradeInWords(row)}, limit ${groupDigits(row.Price)}`
    : orderInWords(row);

/** "Buy 10 ABCIND, limit 2,950.00: 4 of 10 bought. The rest was rejected. Outside the band" */
export function outcomeInWords(row: OrderRow, traded: number): string {
  const { Status, Buy_Sell, Qty, Reason } = row;
  const word = wordOfStatus(Status);
  const done = `${groupDigits(String(traded))} of ${shownQuantity(Qty, isInLots(row))} ${Buy_Sell === 'BUY' ? 'bought' : 'sold'}`;
  const isOver = word === 'Rejected' || word === 'Cancelled';
  const isPart = traded > 0 && word !== 'Executed';
  const rest = isPart && isOver && `The rest was ${word.toLowerCase()}`;
  const name = traded > 0 || word === 'Executed' ? withLimit(row) : orderInWords(row);
  return `${name}: ${[isPart ? done : statusName(Status), rest, Reason].filter(Boolean).join('. ')}`;
}

/** A question of the application, with the order that it is about. */
export const askedAbout = (question: string, row: OrderRow): string =>
  `${question}<br><br>${escapeMarkup(orderInWords(row) + tradedPart(tradedQuantity(row)))}`;
