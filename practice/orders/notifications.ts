/*
 * Builds the texts that tell a client what became of a request, an order, a trade or a position
 * conversion. The functions gather numbered fields and hand them to writeFields; the order and
 * scrip parts come from two shared helpers, so a contract reads the same in the messages that name
 * one. Nothing here sends a message or changes an order.
 */
import { writeFields } from '../fields';
import type { Fields, Scrip } from '../types';
import { type Order, OrderType, STATUS_CODES, type Trade, tradeValue } from './order';

/** What a client asks for (tag 22), and what an answer answers (tag 23). */
export const Request = { new: '1', modify: '2', cancel: '3' } as const;

/** Texts between "|" in which "=" would end the value. */
const free = (text: string) => text.replaceAll('=', '@^').replaceAll('|', ' ');

const isBracket = ({ product }: Order) => product === 'B';

/** 123 or 423: whether the gateway passed a request on. */
export function acknowledgement(fields: Fields, gatewayNumber: string, error = ''): string {
  // Only 421 is answered with 423; 121 and 521 both give 123. The client's number comes from the
  // request, as a refused one may have no order to read it from.
  return writeFields({
    64: fields['64'] === '421' ? 423 : 123,
    22: fields['22'],
    28: gatewayNumber,
    10: fields['10'],
    19: free(error),
  });
}

/** 122 or 422: what became of a request. A refused change leaves the order as it is. */
export function orderResponse(
  order: Order,
  request: string,
  { status = order.status, reason = order.reason, isMarketCopy = false, hasNewTerms = false } = {},
): string {
  const { cover, leg } = order;
  // The cover's terms go out with leg 9 alone, though legs 10 and 11 share the same cover.
  const isMainLeg = isBracket(order) && leg === 9;
  return writeFields({
    64: isBracket(order) ? 422 : 122,
    ...orderFields(order),
    13: order.disclosed,
    15: order.trigger,
    16: order.validity,
    21: order.days,
    20: STATUS_CODES[status],
    23: request,
    19: free(reason),
    457: isMarketCopy ? 1 : undefined,
    ...(isMainLeg && cover
      ? {
          489: cover.stopJump,
          490: cover.priceJump,
          491: cover.price,
          492: cover.trigger,
          493: cover.profitPrice,
          497: hasNewTerms ? 1 : undefined,
        }
      : {}),
  });
}

/** The answers to a request: of a market order's two, the client shows one. */
export function orderResponses(order: Order, request: string, hasNewTerms = false): string[] {
  const response = orderResponse(order, request, { hasNewTerms });
  // A market order already refused is not PENDING and gets a single response.
  const isMarket = order.type === OrderType.market && order.status === 'PENDING';
  return isMarket
    ? [orderResponse(order, request, { isMarketCopy: true, hasNewTerms }), response]
    : [response];
}

/** 124 */
export function tradeConfirmation({ order, number, quantity, price }: Trade): string {
  // Quantity and price must stand after the spread: they replace those of the order, so a trade of
  // 4 out of 10 reports 4.
  return writeFields({
    64: 124,
    ...orderFields(order),
    12: quantity,
    14: price,
    25: number,
    101: tradeValue(order.scrip, quantity, price).toFixed(2),
  });
}

/** 150 */
export function stopLossTriggered(order: Order): string {
  // The pattern matches only a text that begins with tag 64; 122 or 422 becomes 150 and the rest
  // stays.
  return orderResponse(order, Request.new).replace(/^64=\d+/, '64=150');
}

function orderFields(order: Order) {
  return {
    ...scripFields(order.scrip),
    11: order.side === 'B' ? 1 : 2,
    12: order.quantity,
    14: order.price,
    18: order.exchangeNumber || undefined,
    28: order.gatewayNumber,
    10: order.clientNumber,
    72: order.type,
    368: order.product,
    471: order.leg,
  };
}

function scripFields(scrip: Scrip) {
  return {
    1: scrip.segment,
    7: scrip.token,
    43: scrip.instrument === 'EQUITIES' ? '' : scrip.instrument,
    31: scrip.symbol,
    32: scrip.series || 'XX',
    33: scrip.expiry,
    34: scrip.strike,
    35: scrip.optionType || 'XX',
    399: scrip.locator,
  };
}

const CONVERSION_CODES = { 'OMS XMITTED': 3, PENDING: 5, 'OMS REJECT': 10, CONVERTED: 22 };
export type ConversionStatus = keyof typeof CONVERSION_CODES;

/** 251, then 252: a position that moves to another product. */
export function conversionAnswer(
  code: 251 | 252,
  scrip: Scrip,
  quantity: number,
  product: string,
  status: ConversionStatus,
  reason = '',
): string {
  return writeFields({
    64: code,
    ...scripFields(scrip),
    12: quantity,
    20: CONVERSION_CODES[status],
    368: product,
    19: free(reason),
  });
}
