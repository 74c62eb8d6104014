import { Constants } from '../../Common/constants';
import { leadingInteger, numberOr } from '../../Common/numbers';
import type { fn_Scrip, Id } from './scrip';
import { GetMktSegmentsHavingLots } from './segments';

/**
 * Prices travel as whole numbers, multiplied by the decimal locator of their scrip. A locator of "0" or
 * none stands for the usual one of the segment. Callers hold segment ids of either numbering: the ids
 * below mean the same segment in both, except 16 (MCX or MSE derivatives), which is treated alike.
 */
type PriceFamily = 'sixteen' | 'currency' | 'bfx' | 'mseEquity';

const MSE_CURRENCY = [
  Constants.C_V_MSX_DERIVATIVES,
  Constants.C_V_MSX_SPOT,
  Constants.C_V_MAPPED_MSX_DERIVATIVES,
  Constants.C_V_MAPPED_MSX_SPOT,
];
const NSE_CURRENCY = [
  Constants.C_V_NSX_DERIVATIVES,
  Constants.C_V_NSX_SPOT,
  Constants.C_V_MAPPED_NSX_DERIVATIVES,
  Constants.C_V_MAPPED_NSX_SPOT,
];
const BSE_CURRENCY = [Constants.C_V_BSECDX_DERIVATIVES, Constants.C_V_BSECDX_SPOT];
const MAPPED_BSE_CURRENCY = [Constants.C_V_MAPPED_BSECDX_DERIVATIVES, Constants.C_V_MAPPED_BSECDX_SPOT];
const BFX = [Constants.C_V_BFX_DERIVATIVES, Constants.C_V_BFX_SPOT];
const MAPPED_BFX = [Constants.C_V_MAPPED_BFX_DERIVATIVES, Constants.C_V_MAPPED_BFX_SPOT];
const MAPPED_MSE_EQUITY = [Constants.C_V_MAPPED_MSX_CASH, Constants.C_V_MAPPED_MSX_FAO];

function table<T>(...rows: (readonly [ids: readonly number[], value: T])[]): ReadonlyMap<number, T> {
  return new Map(rows.flatMap(([ids, value]) => ids.map((id) => [id, value] as const)));
}

/** What is in no family shows two decimals. */
const PRICE_FAMILY = table<PriceFamily>(
  [[Constants.C_V_MSX_FAO], 'sixteen'],
  [[...MSE_CURRENCY, ...NSE_CURRENCY, ...BSE_CURRENCY, ...MAPPED_BSE_CURRENCY], 'currency'],
  [MAPPED_BFX, 'bfx'],
  [MAPPED_MSE_EQUITY, 'mseEquity'],
);

/** What has no usual locator counts in paise, whatever its own locator says. */
const USUAL_LOCATOR = table(
  [[...MSE_CURRENCY, ...MAPPED_BSE_CURRENCY], 10_000],
  [[...NSE_CURRENCY, ...BSE_CURRENCY], 10_000_000],
  [[Constants.C_V_MSX_CASH, Constants.C_V_MSX_FAO, ...MAPPED_MSE_EQUITY, ...BFX, ...MAPPED_BFX], 100],
);

function isNseCurrencySpot(segmentId: number): boolean {
  return segmentId === Constants.C_V_NSX_SPOT || segmentId === Constants.C_V_MAPPED_NSX_SPOT;
}

/** Decimals of a price on the screen. */
export function GetPriceFormatter(
  decimalLocator: Id | undefined,
  segmentId: number,
  instrument = '',
): number {
  const family = PRICE_FAMILY.get(segmentId);
  if (family === undefined) return 2;
  if (family === 'mseEquity') return GetPriceFormatterFromDecimalLocator(leadingInteger(decimalLocator));
  const locator = String(decimalLocator ?? '0');
  if (family === 'bfx') return bfxDecimals(locator);
  if (family === 'sixteen') return currencyDecimals(locator.trim() === '0' ? '100' : locator);
  if (isNseCurrencySpot(segmentId) && instrument === 'INDEX') return 2;
  return currencyDecimals(locator === '0' ? '10000' : locator);
}

/** The same where the instrument is not known. */
export function GetPriceFormatterWithDLAndMksSegID(
  decimalLocator: Id | undefined,
  segmentId: number,
): number {
  const family = PRICE_FAMILY.get(segmentId);
  if (family === undefined) return 2;
  const locator = String(decimalLocator ?? '0');
  if (family === 'bfx') return bfxDecimals(locator);
  const isDefault = locator.trim() === '0';
  if (family === 'mseEquity')
    return isDefault ? 2 : GetPriceFormatterFromDecimalLocator(leadingInteger(locator));
  if (isDefault) return family === 'sixteen' ? 2 : 4;
  return currencyDecimals(locator);
}

function currencyDecimals(locator: string): number {
  return locator === '10000' || locator === '10000000' ? 4 : 2;
}

function bfxDecimals(locator: string): number {
  return locator === '1000' ? 3 : locator === '10000' ? 4 : 2;
}

/** 100 has two decimals, 10000 four. */
export function GetPriceFormatterFromDecimalLocator(decimalLocator: number | undefined): number {
  if (decimalLocator === undefined || Number.isNaN(decimalLocator)) return 2;
  return String(decimalLocator).length - 1;
}

/** A scaled price in rupees, with the decimals of its segment. */
export function ConvertToRe(price: Id | undefined, segmentId: number, decimalLocator?: Id): string {
  if (price === undefined || price === '') return '0.00';
  const divisor = divisorOf(segmentId, decimalLocator);
  return (Number(price) / divisor).toFixed(GetPriceFormatterWithDLAndMksSegID(divisor, segmentId));
}

/** By what the segment's scaled prices are divided. */
export function divisorOf(segmentId: number, decimalLocator: Id | undefined): number {
  const usual = USUAL_LOCATOR.get(segmentId);
  return usual === undefined ? 100 : Number(decimalLocator) || usual;
}

/** Paise to rupees. */
export function ConvertToReWithPrice(price: Id | undefined): string {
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

/** Price and tick in the same unit; without a tick every price is allowed. */
export function RoundNearestPriceTick(value: number, tick: number): number {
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
