import { Constants } from '../../Common/constants';
import { numberOr, type Paise, type Rupees } from '../../Common/numbers';
import { isCurrency, pricesOn } from '../../Common/segmentTerms';
import type { fn_Scrip, Id } from './scrip';
import { GetMktSegmentsHavingLots, type MappedSegmentId, type SegmentId } from './segments';

function isNseCurrencySpot(segmentId: SegmentId | MappedSegmentId): boolean {
  return segmentId === Constants.C_V_NSX_SPOT || segmentId === Constants.C_V_MAPPED_NSX_SPOT;
}

/** Decimals of a price on the screen, by the segment's id of either numbering. */
export function GetPriceFormatter(
  decimalLocator: Id | undefined,
  segmentId: SegmentId | MappedSegmentId,
  instrument = '',
): number {
  const prices = pricesOn(segmentId);
  if (!prices?.decimals || (isNseCurrencySpot(segmentId) && instrument === 'INDEX')) return 2;
  return prices.decimals(decimalLocator === undefined ? undefined : String(decimalLocator), prices.locator);
}

/** The same where the instrument is not known. */
export function GetPriceFormatterWithDLAndMksSegID(
  decimalLocator: Id | undefined,
  segmentId: SegmentId | MappedSegmentId,
): number {
  const locator = String(decimalLocator ?? '0');
  return GetPriceFormatter(locator.trim() === '0' ? undefined : locator, segmentId);
}

/** 100 has two decimals, 10000 four. */
export function GetPriceFormatterFromDecimalLocator(decimalLocator: number | undefined): number {
  if (decimalLocator === undefined || Number.isNaN(decimalLocator)) return 2;
  return String(decimalLocator).length - 1;
}

/** A scaled price in rupees, with the decimals of its segment. */
export function ConvertToRe(
  price: Paise<Id> | undefined,
  segmentId: MappedSegmentId,
  decimalLocator?: Id,
): string {
  if (price === undefined || price === '') return '0.00';
  const divisor = divisorOf(segmentId, decimalLocator);
  return (Number(price) / divisor).toFixed(GetPriceFormatterWithDLAndMksSegID(divisor, segmentId));
}

/** By what the segment's scaled prices are divided. */
export function divisorOf(segmentId: MappedSegmentId, decimalLocator: Id | undefined): number {
  const prices = pricesOn(segmentId);
  return prices ? Number(decimalLocator) || prices.locator : 100;
}

/** Paise to rupees. */
export function ConvertToReWithPrice(price: Paise<Id> | undefined): Rupees<string> {
  return price === undefined || price === '' ? '0.00' : (Number(price) / 100).toFixed(2);
}

/** 12,34,567.89: the last three digits, then groups of two. */
export function FormatNumber(value: number, decimals: number): string {
  return Number.isFinite(value) ? groupDigits(value.toFixed(decimals)) : '';
}

const PLAIN = /^-?\d+(\.\d*)?$/;

/** The same for a price that is text already. What the server has grouped itself, and what is no number, stays. */
export function groupDigits(price: string): string {
  if (!PLAIN.test(price)) return price;
  const first = price.charCodeAt(0) === 45 ? 1 : 0;
  const point = price.indexOf('.');
  let end = (point < 0 ? price.length : point) - 3;
  if (end <= first) return price;
  let grouped = price.slice(end);
  for (; end - first > 2; end -= 2) grouped = `${price.slice(end - 2, end)},${grouped}`;
  return `${price.slice(0, end)},${grouped}`;
}

/** A currency costs less, also where an exchange lists it beside commodities. */
export const reachesThousands = (segmentId: SegmentId, instrument: string): boolean =>
  !isCurrency(segmentId) && !instrument.endsWith('CUR');

/** Accountants' form of a loss: (1234.50). Everything else comes back as it was. */
export function FormatNegativeValues<T extends Id>(value: T): T | string {
  const amount = numberOr(value, 0);
  return amount < 0 ? `(${Math.abs(amount).toFixed(2)})` : value;
}

/** `format`: "F2" and "F4" round the result to as many decimals, any other to a whole number. */
export function RoundDown(value: number, factor: number, format: string): number {
  return roundTo(format, value - remainder(value, factor));
}

export function RoundUp(value: number, factor: number, format: string): number {
  const rest = remainder(value, factor);
  return roundTo(format, rest === 0 ? value : value + factor - rest);
}

/** 0.3 is a multiple of 0.1, although the machine's remainder says 0.0999... */
function remainder(value: number, factor: number): number {
  const rest = value % factor;
  const distance = Math.min(Math.abs(rest), Math.abs(factor) - Math.abs(rest));
  return distance < Math.abs(factor) * 1e-9 ? 0 : rest;
}

function roundTo(format: string, value: number): number {
  const scale = format === 'F2' ? 100 : format === 'F4' ? 10_000 : 1;
  return Math.round(value * scale) / scale;
}

/** Without a tick every price is allowed. */
export function RoundNearestPriceTick(value: Rupees, tick: Rupees): Rupees {
  if (!(tick > 0)) return value;
  const ticksInOne = 1 / tick;
  return Math.round(Number((value * ticksInOne).toPrecision(15))) / ticksInOne;
}

/** Traded value in lakhs. Contracts traded in lots need multipliers that a scrip record does not carry. */
export function CalculateValue(averagePrice: number, volume: number, scrip: fn_Scrip): string {
  const value = volume * averagePrice;
  if (!(value > 0) || GetMktSegmentsHavingLots().includes(String(scrip.ScripDet.MktSegId))) return '';
  return (value / 100_000).toFixed(2);
}
