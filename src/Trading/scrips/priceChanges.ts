import { Constants } from '../../Common/constants';
import { numberOr } from '../../Common/numbers';
import { lotSegments } from '../../Common/segmentTerms';
import type { Id } from './scrip';
import { ConvertFromMappedSegmentIdToNormal, type MappedSegmentId, type SegmentId } from './segments';

/** Change, percentage in brackets, style class of the trend and, when asked for, the signed percentage. */
export type PriceChange = [change: string, percentage: string, trend: string, signedPercentage?: string];

/** The last price against the previous close, as every price list shows it. Runs for each live quote. */
export function GetChangeInRs(
  ltp: Id | undefined,
  close: Id | undefined,
  decimals: number,
  wantPercentValue?: boolean,
): PriceChange {
  const withPercentage = wantPercentValue !== undefined;
  if (!ltp || !close) return noChange(decimals, withPercentage);
  const base = priceOf(close);
  return describeChange(priceOf(ltp) - base, base, decimals, withPercentage);
}

/** Live prices are plain numbers; other services write "1,500.00". */
function priceOf(text: Id): number {
  const price = Number(text);
  return Number.isNaN(price) ? numberOr(text, price) : price;
}

/** Profit or loss of a holding against its average buy price. */
export function GetPLValues(
  ltp: number,
  quantity: number,
  averagePrice: number,
  decimals: number,
): PriceChange {
  if (!ltp || !averagePrice) return noChange(decimals, true);
  const paid = averagePrice * quantity;
  return describeChange(ltp * quantity - paid, paid, decimals, true);
}

function noChange(decimals: number, withPercentage: boolean): PriceChange {
  const zero = (0).toFixed(decimals);
  return withPercentage ? [zero, '(0.00%)', 'mwgridnochg', '0.00'] : [zero, '(0.00%)', 'mwgridnochg'];
}

/** Trend and percentage follow the rounded change, so that what is shown agrees with itself. */
function describeChange(
  change: number,
  base: number,
  decimals: number,
  withPercentage: boolean,
): PriceChange {
  if (!Number.isFinite(change)) return noChange(decimals, withPercentage);
  const changeText = change.toFixed(decimals);
  const shown = rounded(change, decimals);
  const percentText = (base ? (shown / base) * 100 : 0).toFixed(2);
  const isFall = shown < 0;
  const changeShown = isFall ? changeText : unsigned(changeText);
  const percentage = `${isFall ? '(-' : '('}${unsigned(percentText)}%)`;
  const trend = isFall ? 'netpricered' : shown > 0 ? 'netpricegreen' : 'mwgridnochg';
  return withPercentage ? [changeShown, percentage, trend, percentText] : [changeShown, percentage, trend];
}

const UNITS = [1, 10, 100, 1000, 10_000, 100_000, 1_000_000, 10_000_000];

/** The number that `toFixed` writes. Reading its text back would cost as much as writing it. */
function rounded(value: number, decimals: number): number {
  const unit = UNITS[decimals] ?? 10 ** decimals;
  const units = value * unit;
  const whole = Math.round(units);
  const isNearHalf = Math.abs(units - whole) > 0.499999;
  return isNearHalf ? Number(value.toFixed(decimals)) : whole / unit;
}

function unsigned(text: string): string {
  return text.charCodeAt(0) === 45 ? text.slice(1) : text;
}

/** What a net position is worth at this price, in rupees. */
export function CalculateMTM(
  sellValue: number,
  netQty: number,
  ltp: number,
  regularLot: number,
  generalNumerator: number,
  generalDenominator: number,
  priceNumerator: number,
  priceDenominator: number,
  buyValue: number,
  mappedSegmentId: MappedSegmentId,
): number {
  if (!ltp) return 0;
  const segment = ConvertFromMappedSegmentIdToNormal(mappedSegmentId);
  let open = netQty * ltp;
  if (IN_LOTS.has(segment)) open *= (regularLot || 1) * multiplier(generalNumerator, generalDenominator);
  if (IN_LOTS.has(segment) || WITH_PRICE_MULTIPLIER.has(segment))
    open *= multiplier(priceNumerator, priceDenominator);
  return Number((sellValue + open - buyValue).toFixed(2));
}

const IN_LOTS: ReadonlySet<SegmentId> = new Set(lotSegments('gains'));
const WITH_PRICE_MULTIPLIER: ReadonlySet<SegmentId> = new Set([
  Constants.C_V_NCDEX_DERIVATIVES,
  Constants.C_V_NMCE_DERIVATIVES,
]);

/** A multiplier that the row does not give counts as 1, as a missing lot does: one such row must not spoil the total. */
function multiplier(numerator: number, denominator: number): number {
  const ratio = numerator / denominator;
  return Number.isFinite(ratio) ? ratio : 1;
}
