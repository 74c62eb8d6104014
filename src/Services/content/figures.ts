import { formatDate, readMoment } from '../../Common/dates';
import { fixed, readNumber } from '../../Common/numbers';
import { FormatNumber } from '../../Trading/scrips/prices';

/** The number that a vendor's text begins with; a comma only separates thousands. */
function leadingNumber(text: string): number {
  const digits = text.replace(/(\d),(?=\d)/g, '$1');
  return Number(/^\s*[+-]?(?:\d+\.?\d*|\.\d+)/.exec(digits)?.[0] ?? Number.NaN);
}

/** A vendor's price with fixed decimals. None at all is 0; what is no number is empty. */
export function priceText(value: unknown, decimals = 2): string {
  const text = String(value ?? '');
  return fixed(text.trim() === '' ? 0 : leadingNumber(text), decimals);
}

/** A vendor's day as the application shows days; a text that is none stays as it came. */
export function dayText(text = ''): string {
  const day = readMoment(text);
  return day ? formatDate(day, 'dd mmm yyyy') : text;
}

/** A vendor's amount as clients read it; what is no figure is empty. */
export function amountText(figure: unknown, decimals: number): string {
  const value = readNumber(figure);
  return value === undefined ? '' : FormatNumber(value, decimals);
}
