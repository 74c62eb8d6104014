import { guarded } from '../Common/failures';
import { fixed } from '../Common/numbers';
import type { SegmentId } from '../Common/segments';
import { TagTable } from './fields';
import { decimalsOf, GetPreciseValue, ParseTER, PriceFormatter, scaledText } from './prices';
import type { fn_BestFiveResponse, fn_MultiTouchLineResponse, fn_TERResponse, QuoteKey } from './records';
import { ResponseStore } from './responseStore';
import { mappedSegmentOf } from './segments';
import { GetDateTimePart } from './times';

/**
 * Quotes and depth, read into the records that the screens already hold. The numbers are the messages' tags;
 * a quote's later tags come only when they have changed.
 */
const fields = new TagTable();
const row = new TagTable();
const asked: QuoteKey = { MktSegId: 0, Token: '' };

/** The scrip that the message is about, for a look-up; the record gets a key of its own. */
function scripOfMessage(): QuoteKey {
  const segment = fields.whole(1);
  asked.MktSegId = Number.isNaN(segment) ? -1 : segment;
  asked.Token = fields.value(7);
  return asked;
}

function ownKey({ MktSegId, Token }: QuoteKey): QuoteKey {
  return { MktSegId, Token, MapMktSegId: mappedSegmentOf(MktSegId) };
}

/** Prices are whole numbers in units of 1 / locator. */
function locatorOfMessage(): number {
  const locator = fields.whole(399);
  return locator > 0 ? locator : 100;
}

function quantity(tag: number): number | '' {
  const value = fields.whole(tag);
  return value > 0 ? value : '';
}

/** A touchline message (209). Nothing for a scrip that nobody watches any more. */
export function ProcessMultiTouchLineResponse(text: string): fn_MultiTouchLineResponse | undefined {
  return guarded('ProcessMultiTouchLineResponse', 'QCParser', undefined, () => {
    fields.read(text);
    return fillTouchLine();
  });
}

function fillTouchLine(): fn_MultiTouchLineResponse | undefined {
  const quote = ResponseStore.GetTouchLineResponseObject(scripOfMessage(), true);
  if (!quote) return undefined;
  const decimals = fillHeader(quote);
  const locator = quote.DecimalLocator;
  const price = (tag: number) => PriceFormatter(fields.number(tag), locator, decimals);
  const priceWithZero = (tag: number) => scaledText(fields.number(tag), locator, decimals);

  quote.LTP = price(8) || '0.00';
  quote.PercNetChange = fixed(fields.number(54), 2);
  quote.LTQ = quantity(9);
  quote.LTT = fields.keptValue(73);
  quote.BuyQty = quantity(2);
  quote.BuyPrice = price(3);
  quote.SellQty = quantity(5);
  quote.SellPrice = price(6);
  quote.Volume = quantity(79);
  quote.ClosePrice = price(76);
  quote.ATP = price(80);

  if (fields.has(393)) quote.NetChangeInRs = fields.value(393);
  if (fields.has(75)) quote.OpenPrice = price(75);
  if (fields.has(77)) quote.HighPrice = price(77);
  if (fields.has(78)) quote.LowPrice = price(78);
  if (fields.has(88)) quote.OpenInt = fields.value(88);
  if (fields.has(81)) quote.TotalBuyQty = fields.number(81) > 0 ? fields.number(81) : '';
  if (fields.has(82)) quote.TotalSellQty = quantity(82);
  if (fields.has(93)) quote.LifeTimeHigh = priceWithZero(93);
  if (fields.has(94)) quote.LifeTimeLow = priceWithZero(94);
  if (fields.has(380)) quote.DPR = fields.keptValue(380);
  if (fields.has(465)) quote.PercOpenInt = fields.value(465);
  if (fields.has(466)) quote.HighOpenInt = fields.value(466);
  if (fields.has(467)) quote.LowOpenInt = fields.value(467);
  if (fields.has(499)) quote.TER = ParseTER(quote.Scrip!.MktSegId, fields.keptValue(499));
  return quote;
}

/** A last-price message (348) changes the scrip's last-price record alone. */
export function ProcessLTPMultiTouchLineResponse(text: string): fn_MultiTouchLineResponse | undefined {
  return guarded('ProcessLTPMultiTouchLineResponse', 'QCParser', undefined, () => {
    fields.read(text);
    const quote = ResponseStore.GetLTPTouchLineResponseObject(scripOfMessage(), true);
    if (!quote) return undefined;
    const decimals = fillHeader(quote);
    quote.LTP = PriceFormatter(fields.number(8), quote.DecimalLocator, decimals) || (0).toFixed(decimals);
    quote.ClosePrice = PriceFormatter(fields.number(76), quote.DecimalLocator, decimals);
    return quote;
  });
}

/** The decimals of the quote's prices are the result. */
function fillHeader(quote: fn_MultiTouchLineResponse): number {
  quote.Scrip ??= ownKey(asked);
  quote.LUT = fields.keptValue(74);
  quote.DecimalLocator = locatorOfMessage();
  quote.PriceFormat = decimalsOf(quote.DecimalLocator, quote.Scrip.MapMktSegId!);
  return quote.PriceFormat;
}

/** A depth message (128). Nothing for a scrip whose depth nobody watches any more. */
export function ProcessBestFiveResponse(text: string): fn_BestFiveResponse | undefined {
  return guarded('ProcessBestFiveResponse', 'QCParser', undefined, () => {
    fields.read(text);
    if (!fields.has(54) || !fields.has(73) || !fields.has(74)) return undefined;
    const scrip = scripOfMessage();
    const depth = ResponseStore.GetBest5ResponseObject(scrip, true);
    if (!depth) return undefined;
    depth.Scrip ??= { ScripDet: ownKey(scrip) };
    const { MktSegId, MapMktSegId } = depth.Scrip.ScripDet;
    const locator = locatorOfMessage();
    const decimals = decimalsOf(locator, MapMktSegId!);
    const price = (tag: number) => PriceFormatter(fields.number(tag), locator, decimals);
    const tradedPrice = depth.IsSpread ? (tag: number) => spreadPrice(fields.number(tag), locator) : price;
    const count = (tag: number) => (fields.number(tag) > 0 ? fields.value(tag) : '');

    depth.DecimalLocator = locator;
    depth.PriceFormat = decimals;
    depth.Volume = count(79);
    depth.OpenPrc = tradedPrice(75);
    depth.ClosePrc = tradedPrice(76);
    depth.HighPrc = tradedPrice(77);
    depth.LowPrc = tradedPrice(78);
    depth.LTP = tradedPrice(8);
    depth.TotBuyQty = count(81);
    depth.DPR = fields.keptValue(380);
    depth.LTT = GetDateTimePart(fields.value(73));
    depth.LUT = GetDateTimePart(fields.value(74));
    depth.LTQ = count(9);
    depth.PercNetChg = depth.LTP === '' ? '' : changeUnlessUntraded(fields.value(54));
    depth.YrHighPrc = price(93);
    depth.YrLowPrc = price(94);
    depth.TotSellQty = count(82);
    depth.ATPPrc = price(80);
    depth.TER = ParseTER(MktSegId, fields.keptValue(499));
    if (fields.has(88)) depth.OI = fields.value(88);
    if (fields.has(465)) depth.PercOpenInt = fields.value(465);
    if (fields.has(466)) depth.HighOpenInt = fields.value(466);
    if (fields.has(467)) depth.LowOpenInt = fields.value(467);
    depth.NetChangeInRs =
      depth.LTP === '' || depth.ClosePrc === ''
        ? ''
        : fixed(Number(depth.LTP) - Number(depth.ClosePrc), decimals);
    fillLevels(depth, text, MktSegId, locator, decimals);
    return depth;
  });
}

/** Before the first trade the servers report a loss of everything. */
function changeUnlessUntraded(percentage: string): string {
  const bare = percentage.replaceAll(' ', '');
  return bare === '-100' || bare === '-100.00' ? '' : percentage;
}

/** The difference of two contracts may be negative, and has no fixed decimals. */
function spreadPrice(value: number, locator: number): string {
  return value ? String(value / locator) : '';
}

function fillLevels(
  depth: fn_BestFiveResponse,
  text: string,
  segment: SegmentId,
  locator: number,
  decimals: number,
): void {
  const price = () => {
    const value = row.number(14);
    if (depth.IsSpread ? !value : !(value > 0)) return '-';
    return GetPreciseValue(scaledText(value, locator, decimals), segment, locator);
  };
  const count = (tag: number) => (row.number(tag) > 0 ? row.value(tag) : '-');

  let buy = firstLevel(text, BUY);
  let sell = firstLevel(text, SELL);
  for (const level of depth.BestFiveData) {
    if (buy < 0 && sell < 0) return;
    buy = readLevel(text, buy);
    level.sBid = price();
    level.sBidQty = count(12);
    level.sBuyers = count(37);
    sell = readLevel(text, sell);
    level.sAsk = price();
    level.sAskQty = count(12);
    level.sSellers = count(37);
  }
}

const BUY = '|11=1|';
const SELL = '|11=2|';
const LEVEL = '12=';

/** Where the best level of a side stands; -1 when the side is empty. */
function firstLevel(text: string, side: string): number {
  const found = text.lastIndexOf(side + LEVEL);
  return found < 0 ? -1 : found + side.length;
}

/** Reads the level into `row` and gives the place of the next one. */
function readLevel(text: string, start: number): number {
  if (start < 0) {
    row.read('');
    return -1;
  }
  const bar = text.indexOf('|', start);
  row.read(text, '$', start, bar < 0 ? text.length : bar);
  return bar >= 0 && text.startsWith(LEVEL, bar + 1) ? bar + 1 : -1;
}

/** With a broadcast server of its own, a scrip under depth gets no touchline: the best level stands in. */
export function ProcessBestFiveResponseForMW(text: string): fn_MultiTouchLineResponse | undefined {
  return ProcessMultiTouchLineResponse(text + bestOf(text, BUY, 3, 2) + bestOf(text, SELL, 6, 5));
}

function bestOf(text: string, side: string, priceTag: number, quantityTag: number): string {
  const best = firstLevel(text, side);
  if (best < 0) return '';
  readLevel(text, best);
  return `|${priceTag}=${row.value(14)}|${quantityTag}=${row.value(12)}`;
}

/** The trade execution range of a contract (155). */
export function ProcessTERResponse(text: string): fn_TERResponse | undefined {
  return guarded('ProcessTERResponse', 'QCParser', undefined, () => {
    fields.read(text);
    const scrip = scripOfMessage();
    const range = ResponseStore.GetTERResponseObject(scrip);
    range.Scrip = ownKey(scrip);
    if (fields.has(499)) range.TER = ParseTER(scrip.MktSegId, fields.keptValue(499));
    return range;
  });
}
