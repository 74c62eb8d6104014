import { Constants } from '../Common/constants';
import { enteredNumber, fixed, type Paise, type Rupees, readNumber } from '../Common/numbers';
import type { MappedSegmentId, SegmentId } from '../Common/segments';
import { depthDecimals, pricesOn } from '../Common/segmentTerms';
import type { Id } from './scrip';

const NORMAL_LOCATOR = 100;

/** A scaled value with its decimals; halves are rounded away from zero on the whole number that travelled. */
export function scaledText(value: Paise, locator: number, decimals: number): Rupees<string> {
  const unit = 10 ** decimals;
  return fixed(roundAway(value / (locator / unit)) / unit, decimals);
}

/** As `scaledText`; empty for nothing, zero and less. */
export function PriceFormatter(value: Paise, locator: number, decimals: number): Rupees<string> {
  return value > 0 ? scaledText(value, locator, decimals) : '';
}

function roundAway(value: number): number {
  return Math.sign(value) * Math.round(Math.abs(value));
}

/** Decimals to show for a locator on a segment, by its id of either numbering. */
export function decimalsOf(decimalLocator: Id, segmentId: SegmentId | MappedSegmentId | string): number {
  const locator = String(decimalLocator);
  const prices = pricesOn(Number(segmentId));
  if (!prices?.decimals) return trailingZeros(Number.parseFloat(locator));
  return prices.decimals(locator.trim() === '0' ? '0' : locator, prices.locator);
}

function trailingZeros(locator: number): number {
  if (!locator) return 2;
  let zeros = 0;
  for (let rest = locator; rest % 10 === 0; rest /= 10) zeros++;
  return zeros;
}

/** A depth price in rupees, written again with the decimals of its segment. */
export function GetPreciseValue(
  price: Rupees<string>,
  segmentId: SegmentId | MappedSegmentId,
  locator: number,
): string {
  const value = Number.parseFloat(price);
  return value > 0 ? fixed(value, depthDecimals(segmentId, locator)) : price;
}

/** A price of an order message in rupees; nothing gives "0.00". */
export function ConvertToRsDL(
  price: Paise<string>,
  decimalLocator: string,
  segmentId: SegmentId | string,
): string {
  const value = Number.parseInt(price, 10);
  if (Number.isNaN(value)) return '0.00';
  const locator = Number.parseInt(decimalLocator, 10) || NORMAL_LOCATOR;
  return scaledText(value, locator, decimalsOf(locator, segmentId));
}

/**
 * A price in rupees as the whole number that an order carries. What is no number fails, so that no order is
 * built of it: 0 would be a market order.
 */
export function CalculateFinalPrice(price: Rupees<Id>, decimalLocator: Id): Paise<string> {
  return scaled(price, enteredNumber(decimalLocator) === 0 ? NORMAL_LOCATOR : decimalLocator);
}

export function CalculateFinalProtPerc(percentage: Id): string {
  return scaled(percentage, 100);
}

function scaled(amount: Id, factor: Id): string {
  const value = amount === '' ? 0 : readNumber(amount);
  const by = readNumber(factor);
  if (value === undefined || by === undefined) throw new Error(`No amount: ${amount} by ${factor}`);
  return String(roundAway(value * by));
}

/** The trade execution range is shown for equity and currency derivatives of one exchange only. */
export function ParseTER(segmentId: SegmentId, range: string): string {
  switch (segmentId) {
    case Constants.C_V_NSE_DERIVATIVES:
    case Constants.C_V_NSX_DERIVATIVES:
    case Constants.C_V_MAPPED_NSX_DERIVATIVES:
      return range;
    default:
      return '';
  }
}
