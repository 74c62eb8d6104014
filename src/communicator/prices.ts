import { Constants } from '../Common/constants';
import { enteredNumber, fixed, readNumber } from '../Common/numbers';
import type { Id } from './scrip';

/**
 * Prices travel as whole numbers: the price times the scrip's decimal locator, a power of ten.
 * Segment ids of both numberings share these tables, where 16 is always MCX.
 */
const NORMAL_LOCATOR = 100;

const CURRENCY: ReadonlySet<number> = new Set([
  Constants.C_V_MSX_DERIVATIVES,
  Constants.C_V_MSX_SPOT,
  Constants.C_V_NSX_DERIVATIVES,
  Constants.C_V_NSX_SPOT,
  Constants.C_V_BSECDX_DERIVATIVES,
  Constants.C_V_BSECDX_SPOT,
  Constants.C_V_MAPPED_MSX_DERIVATIVES,
  Constants.C_V_MAPPED_MSX_SPOT,
  Constants.C_V_MAPPED_NSX_DERIVATIVES,
  Constants.C_V_MAPPED_NSX_SPOT,
  Constants.C_V_MAPPED_BSECDX_DERIVATIVES,
  Constants.C_V_MAPPED_BSECDX_SPOT,
  Constants.C_V_MAPPED_MCX_DERIVATIVES,
]);

/** A scaled value with its decimals; halves are rounded away from zero on the whole number that travelled. */
export function scaledText(value: number, locator: number, decimals: number): string {
  const unit = 10 ** decimals;
  return fixed(roundAway(value / (locator / unit)) / unit, decimals);
}

/** As `scaledText`; empty for nothing, zero and less. */
export function PriceFormatter(value: number, locator: number, decimals: number): string {
  return value > 0 ? scaledText(value, locator, decimals) : '';
}

function roundAway(value: number): number {
  return Math.sign(value) * Math.round(Math.abs(value));
}

/** Decimals to show for a locator on a segment. */
export function decimalsOf(decimalLocator: Id, segmentId: Id): number {
  const segment = Number(segmentId);
  const locator = String(decimalLocator);
  if (CURRENCY.has(segment)) {
    if (locator.trim() === '0') return segment === Constants.C_V_MAPPED_MCX_DERIVATIVES ? 2 : 4;
    return locator === '10000' || locator === Constants.C_V_NSECDS_DECLOC ? 4 : 2;
  }
  switch (segment) {
    case Constants.C_V_MAPPED_BFX_DERIVATIVES:
    case Constants.C_V_MAPPED_BFX_SPOT:
      return bfxDecimals(Number(locator));
    case Constants.C_V_MAPPED_MSX_CASH:
    case Constants.C_V_MAPPED_MSX_FAO:
      return digitsAfterFirst(Number.parseInt(locator, 10));
    default:
      return trailingZeros(Number.parseFloat(locator));
  }
}

function bfxDecimals(locator: number): number {
  return locator === 1000 ? 3 : locator === 10_000 ? 4 : 2;
}

function digitsAfterFirst(locator: number): number {
  return Number.isFinite(locator) ? String(locator).length - 1 : 2;
}

function trailingZeros(locator: number): number {
  if (!locator) return 2;
  let zeros = 0;
  for (let rest = locator; rest % 10 === 0; rest /= 10) zeros++;
  return zeros;
}

/** A depth price in rupees, written again with the decimals of its segment. */
export function GetPreciseValue(price: string, segmentId: number, locator: number): string {
  const value = Number.parseFloat(price);
  return value > 0 ? fixed(value, depthDecimals(segmentId, locator)) : price;
}

function depthDecimals(segmentId: number, locator: number): number {
  switch (segmentId) {
    case Constants.C_V_NSX_SPOT:
    case Constants.C_V_BSECDX_SPOT:
      return locator === NORMAL_LOCATOR ? 2 : 4;
    case Constants.C_V_MSX_DERIVATIVES:
    case Constants.C_V_MSX_SPOT:
    case Constants.C_V_NSX_DERIVATIVES:
    case Constants.C_V_BSECDX_DERIVATIVES:
      return 4;
    case Constants.C_V_MCX_DERIVATIVES:
    case Constants.C_V_MCX_SPOT:
    case Constants.C_V_NSEL_SPOT:
      return locator === 10_000 ? 4 : 2;
    case Constants.C_V_BFX_DERIVATIVES:
    case Constants.C_V_BFX_SPOT:
      return bfxDecimals(locator);
    case Constants.C_V_DGCX_DERIVATIVES:
    case Constants.C_V_DGCX_SPOT:
    case Constants.C_V_DFM_CASH:
    case Constants.C_V_MSX_CASH:
    case Constants.C_V_MSX_FAO:
      return digitsAfterFirst(locator);
    default:
      return 2;
  }
}

/** A price of an order message in rupees; nothing gives "0.00". */
export function ConvertToRsDL(price: string, decimalLocator: string, segmentId: Id): string {
  const value = Number.parseInt(price, 10);
  if (Number.isNaN(value)) return '0.00';
  const locator = Number.parseInt(decimalLocator, 10) || NORMAL_LOCATOR;
  return scaledText(value, locator, decimalsOf(locator, segmentId));
}

/**
 * A price in rupees as the whole number that an order carries. What is no number fails, so that no order is
 * built of it: 0 would be a market order.
 */
export function CalculateFinalPrice(price: Id, decimalLocator: Id): string {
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
export function ParseTER(segmentId: number, range: string): string {
  switch (segmentId) {
    case Constants.C_V_NSE_DERIVATIVES:
    case Constants.C_V_NSX_DERIVATIVES:
    case Constants.C_V_MAPPED_NSX_DERIVATIVES:
      return range;
    default:
      return '';
  }
}
