import { formatDate, MONTHS } from '../../Common/dates';
import { fixed } from '../../Common/numbers';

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

const ISO = /^(\d{4})-(\d\d)-(\d\d)(?:[T ](\d\d):(\d\d)(?::(\d\d))?)?/;
const WITH_NAME = /^(\d{1,2})[ -]([A-Z]{3})[A-Z]*[ -](\d{4})(?: (\d\d):(\d\d)(?::(\d\d))?)?/i;

/** A vendor's date, with or without a time: "2018-11-07T14:05:09", "07-Nov-2018 14:05". */
export function readMoment(text = ''): Date | undefined {
  const iso = ISO.exec(text);
  const named = WITH_NAME.exec(text);
  const [, year, month, day] = iso ?? [];
  const [hour = 0, minute = 0, second = 0] = (iso ?? named)?.slice(4).map((part) => Number(part ?? 0)) ?? [];
  if (iso) return new Date(Number(year), Number(month) - 1, Number(day), hour, minute, second);
  const place = MONTHS.findIndex((name) => name.toUpperCase() === named?.[2]?.toUpperCase());
  return place < 0 ? undefined : new Date(Number(named![3]), place, Number(named![1]), hour, minute, second);
}

/** A vendor's day as the application shows days; a text that is none stays as it came. */
export function dayText(text = ''): string {
  const day = readMoment(text);
  return day ? formatDate(day, 'dd mmm yyyy') : text;
}
