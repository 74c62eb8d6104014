import { formatDate, inIndia } from '../../Common/dates';
import { readNumber } from '../../Common/numbers';
import { ifNumber } from '../scrips/amounts';
import { FormatNumber } from '../scrips/prices';

/** Figures come as numbers or as texts; what is missing counts as nothing. */
export const figure = (value: unknown): number => readNumber(value) ?? 0;

export const textOf = (value: unknown): string =>
  value === undefined || value === null ? '' : String(value).trim();

/** "1,234.50"; what is no number stays as it came. */
export const moneyOf = (value: unknown): string =>
  ifNumber(textOf(value), (amount) => FormatNumber(amount, 2));

/** "2026-04-05T00:00:00", "05/04/2026" and "/Date(1775327400000)/". */
export function readDay(value: unknown): Date | undefined {
  const text = textOf(value);
  const moment = /^\/Date\((-?\d+)/.exec(text);
  // a midnight of India is the day before in the west
  if (moment) return inIndia(new Date(Number(moment[1])));
  const [, year, month, day] = /^(\d{4})-(\d{1,2})-(\d{1,2})/.exec(text) ?? [];
  if (year) return new Date(Number(year), Number(month) - 1, Number(day));
  const [, first, second, last] = /^(\d{1,2})[/-](\d{1,2})[/-](\d{4})/.exec(text) ?? [];
  return last ? new Date(Number(last), Number(second) - 1, Number(first)) : undefined;
}

/** "05 Apr,2024" */
export const dayText = (day: Date | undefined): string => (day ? formatDate(day, 'dd mmm,yyyy') : '');

export const asked = (day: Date): string => formatDate(day, 'dd/mm/yyyy');

/** It begins on 1 April. */
export function financialYear(today = inIndia()): { name: string; from: Date; to: Date } {
  const first = today.getMonth() < 3 ? today.getFullYear() - 1 : today.getFullYear();
  return { name: `${first}-${first + 1}`, from: new Date(first, 3, 1), to: new Date(first + 1, 2, 31) };
}
