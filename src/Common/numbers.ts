/**
 * The readers of ids, numbers and prices. Servers, forms and stored values write the same number in
 * different ways; everything that compares or computes goes through these.
 */

declare const unit: unique symbol;

/** An amount or a price as clients read it. Plain numbers and texts pass for one, paise do not. */
export type Rupees<Amount extends string | number = number> = Amount & { readonly [unit]?: 'rupees' };
/** In whole units: hundredths, or those of a scrip's decimal locator, in which its prices travel. */
export type Paise<Amount extends string | number = number> = Amount & { readonly [unit]?: 'paise' };

/** 22 and "22" are the same id; nothing equals nothing. */
export function sameId(a: unknown, b: unknown): boolean {
  if (a === b) return a !== undefined && a !== null && a !== '';
  if (a === undefined || a === null || a === '' || b === undefined || b === null || b === '') return false;
  const left = String(a).trim();
  const right = String(b).trim();
  return left === right || (WHOLE.test(left) && WHOLE.test(right) && Number(left) === Number(right));
}

const WHOLE = /^[+-]?\d+$/;
const DECIMAL = /^[+-]?(\d+(\.\d*)?|\.\d+)$/;
const GROUPED = /^[+-]?[1-9]\d{0,2}(,\d{2,3})*,\d{3}(\.\d*)?$/;

/**
 * The number that a text spells; else undefined, never 0. A comma only separates thousands: "1,500" and
 * "12,34,567" are numbers, "101,5" is none.
 */
export function readNumber(value: unknown): number | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined;
  if (typeof value !== 'string') return undefined;
  const text = value.trim();
  if (text.includes(',')) return GROUPED.test(text) ? Number(text.replaceAll(',', '')) : undefined;
  return DECIMAL.test(text) ? Number(text) : undefined;
}

/** The same with a value for "no number". */
export function numberOr(value: unknown, fallback: number): number {
  return readNumber(value) ?? fallback;
}

/** What a form field counts as: nothing entered is 0, a text that spells no number is NaN. */
export function enteredNumber(value: unknown): number {
  if (value === undefined || value === null) return 0;
  if (typeof value === 'string' && value.trim() === '') return 0;
  return readNumber(value) ?? Number.NaN;
}

/** The digits after the point that a number needs: 10.50 needs one. */
export function decimalPlaces(value: number): number {
  const [digits = '', exponent = '0'] = String(value).split('e');
  return Math.max(0, (digits.split('.')[1] ?? '').length - Number(exponent));
}

/** A price in the whole units in which exchanges count it; 1.005 at locator 100 is 101, not 100. */
export function priceUnits(price: Rupees, locator: number): Paise {
  return Math.round(Number((price * locator).toPrecision(15)));
}

/** The whole number at the start of a text, as replies write them: "12 days" is 12, "1,500.00" is 1500. */
export function leadingInteger(value: unknown): number | undefined {
  const number = readNumber(value);
  if (number !== undefined) return Math.trunc(number);
  const match = /^\s*[+-]?\d+/.exec(String(value ?? ''));
  return match ? Number(match[0]) : undefined;
}

/** Fixed decimals, halves away from zero on the exact value; text for no number is empty. */
export function fixed(value: number, decimals: number): string {
  return Number.isFinite(value) ? value.toFixed(decimals) : '';
}

/** An interval from the configuration: missing, unreadable or not positive gives the default. */
export function intervalOr(value: unknown, fallbackMs: number): number {
  const interval = readNumber(value);
  return interval !== undefined && interval > 0 ? interval : fallbackMs;
}
