/*
 * Writes scrips and quotes as the texts that replies and messages carry: tagged fields for records
 * and quote messages, bare values in a fixed order for look-ups. The quote messages share their
 * daily figures and percentage through common helpers, so a change there reaches several of them.
 * Prices mostly stay in the exchange's units; only the ranges and the absolute change are turned
 * into rupees.
 */
import { deflateSync } from 'node:zlib';
import { writeFields } from './fields';
import { depthTime, touchlineTime } from './time';
import type { DepthRow, Quote, Scrip } from './types';

/** Texts that several services make of scrips and quotes. Tags are those of the trading servers. */

/** What names a contract and its trading unit. */
export const contractFields = (scrip: Scrip) => ({
  7: scrip.token,
  31: scrip.symbol,
  32: scrip.series || 'XX',
  33: scrip.expiry || '01Jan1980',
  34: scrip.strike || -1,
  35: scrip.optionType || 'XX',
  43: scrip.instrument,
  47: scrip.lot,
  48: scrip.tick,
  399: scrip.locator,
});

/** "1=1$7=1001$31=ABCIND$...": a scrip in watch lists, alerts and detail replies. */
export function scripRecord(scrip: Scrip, segment: 'plain' | 'mapped' = 'plain'): string {
  // Integer keys of an object are listed in rising order, wherever they are written here, so
  // moving a line or the spread does not reorder them.
  return writeFields(
    {
      1: segment === 'mapped' ? scrip.mappedSegment : scrip.segment,
      ...contractFields(scrip),
      426: scrip.isin,
      462: 0,
      464: 0,
      468: 0,
      469: 0,
      470: 0,
      477: 0,
      503: 0,
      701: 0,
      5049: scrip.assetToken,
    },
    '$',
  );
}

/** The 26 fields of a contract look-up; shares may have the content vendor's code besides. */
export function scripDetails(scrip: Scrip): string {
  // Values have no tags, so only their position tells them apart: 13 of the scrip, 7 constants, an
  // empty one, 4 factors and the mapped segment. Adding or dropping one shifts all that follow.
  return [
    scrip.token,
    scrip.symbol,
    scrip.optionType || 'XX',
    scrip.strike || -1,
    scrip.expiry || '01Jan1980',
    scrip.series || 'XX',
    scrip.instrument,
    scrip.company,
    scrip.lot,
    scrip.tick,
    scrip.locator,
    scrip.isin,
    scrip.assetToken,
    0, // special pre-open
    0, // global
    0, // spread
    0, // limit for foreign institutions
    0, // limit for non-residents
    0, // pre-open type
    1, // intrinsic value
    '',
    ...scrip.factors,
    scrip.mappedSegment,
  ].join('|');
}

/** `ByteData` of the replies that come compressed: look-ups and charts. */
export function compressedBytes(text: string): number[] {
  // Latin-1 makes one byte of each character and cannot hold those above 255. The result is a
  // plain array of numbers from 0 to 255, not a Buffer.
  return [...deflateSync(Buffer.from(text, 'latin1'), { level: 9 })];
}

/** Message 209. */
export function touchlineText(scrip: Scrip, quote: Quote): string {
  // An index has no depth rows, so both may be undefined; the fields below then send 0.
  const best = { bid: quote.bids[0], ask: quote.asks[0] };
  const time = touchlineTime(quote.lastTradeAt);
  return writeFields({
    64: 209,
    1: scrip.segment,
    7: scrip.token,
    399: scrip.locator,
    8: quote.last,
    54: percentChange(quote),
    9: quote.lastQuantity,
    73: time,
    74: time,
    2: best.bid?.quantity ?? 0,
    3: best.bid?.price ?? 0,
    5: best.ask?.quantity ?? 0,
    6: best.ask?.price ?? 0,
    79: quote.volume,
    76: quote.close,
    80: quote.average,
    ...dayFields(scrip, quote),
    393: rupees(scrip, quote.last - quote.close),
  });
}

/** Message 348. */
export function lastPriceText(scrip: Scrip, quote: Quote): string {
  return writeFields({
    64: 348,
    1: scrip.segment,
    7: scrip.token,
    399: scrip.locator,
    8: quote.last,
    74: touchlineTime(quote.lastTradeAt),
    76: quote.close,
  });
}

/** Message 128. */
export function depthText(scrip: Scrip, quote: Quote): string {
  const time = depthTime(quote.lastTradeAt);
  const head = writeFields({
    64: 128,
    1: scrip.segment,
    7: scrip.token,
    399: scrip.locator,
    8: quote.last,
    9: quote.lastQuantity,
    73: time,
    74: time,
    76: quote.close,
    79: quote.volume,
    80: quote.average,
    54: percentChange(quote),
    ...dayFields(scrip, quote),
  });
  // A row does not say which side it is on, so the markers must stand before their rows: 11=1 for
  // bids, 11=2 for asks. Without depth, the two markers follow each other directly.
  return [head, '11=1', ...quote.bids.map(depthRow), '11=2', ...quote.asks.map(depthRow)].join('|');
}

/**
 * By segment; one that is not listed here counts as 1.
 */
const INDEX_TYPES: Record<number, number> = { 1: 1, 3: 21, 6: 31, 8: 41 };

/** Message 222. */
export function indexText(scrip: Scrip, quote: Quote): string {
  return writeFields({
    64: 222,
    26: INDEX_TYPES[scrip.segment] ?? 1,
    7: scrip.token,
    27: quote.last,
    41: quote.close,
    75: quote.open,
    77: quote.high,
    78: quote.low,
  });
}

export function percentChange(quote: Quote): string {
  // Relative to the close: a last price of 102 on a close of 100 gives "2.00", and a fall has a
  // minus sign.
  return ((quote.last / quote.close - 1) * 100).toFixed(2);
}

function dayFields(scrip: Scrip, quote: Quote) {
  const price = (value: number) => rupees(scrip, value);
  // Single prices stay in the exchange's units, while the ranges in 380 and 499 are texts in
  // rupees. The open interest is added only for scrips with an expiry.
  return {
    75: quote.open,
    77: quote.high,
    78: quote.low,
    81: quote.totalBuy,
    82: quote.totalSell,
    93: quote.yearHigh,
    94: quote.yearLow,
    380: `${price(quote.lowerCircuit)} - ${price(quote.upperCircuit)}`,
    499:
      scrip.segment === 2 || scrip.segment === 13 ? `${price(quote.low)} - ${price(quote.high)}` : undefined,
    ...(scrip.expiry
      ? { 88: quote.openInterest, 465: '1.25', 466: quote.openInterest, 467: quote.openInterest }
      : {}),
  };
}

function depthRow(row: DepthRow): string {
  return `12=${row.quantity}$14=${row.price}$37=${row.orders}`;
}

/** A price of the exchange as clients read it. */
export function rupees({ locator }: Scrip, price: number): string {
  // With locator 100, 245050 becomes "2450.50"; with 10000000, 864150000 becomes "86.4150", as
  // currencies need the finer decimals.
  return (price / locator).toFixed(locator > 100 ? 4 : 2);
}

/** "124310.50" of paise. */
export const amount = (paise: number): string => (paise / 100).toFixed(2);

/** "1,24,310.50" of paise. */
export const grouped = (paise: number): string =>
  (paise / 100).toLocaleString('en-IN', { minimumFractionDigits: 2 });
