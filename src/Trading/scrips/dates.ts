import { formatDate, MONTHS } from '../../Common/dates';

/**
 * Server times are seconds since 01/01/1980 on the calendar, without a time zone: every device shows the
 * same date and time. They are computed in UTC, where no day has 23 or 25 hours.
 */
const BASELINE = Date.UTC(1980, 0, 1);

const two = (part: number) => String(part).padStart(2, '0');

function calendar(seconds: number): Date | undefined {
  const time = BASELINE + Math.trunc(seconds) * 1000;
  return Number.isFinite(time) ? new Date(time) : undefined;
}

/** Written by a mask of dd, mmm, yyyy, HH, MM and ss; without one as 5Jan2015. No number gives no text. */
export function ConvertToDate(seconds: number, mask = ''): string {
  const date = calendar(seconds);
  if (!date) return '';
  const month = MONTHS[date.getUTCMonth()] ?? '';
  if (!mask) return `${date.getUTCDate()}${month}${date.getUTCFullYear()}`;
  const parts: Record<string, string> = {
    dd: two(date.getUTCDate()),
    mmm: month,
    yyyy: String(date.getUTCFullYear()),
    HH: two(date.getUTCHours()),
    MM: two(date.getUTCMinutes()),
    ss: two(date.getUTCSeconds()),
  };
  return mask.replace(/dd|mmm|yyyy|HH|MM|ss/g, (token) => parts[token] ?? token);
}

export function ConvertToTime(seconds: number): string {
  return ConvertToDate(seconds, 'HH:MM:ss');
}

export function GetFormattedDate(seconds: number): string {
  return ConvertToDate(seconds, 'ddmmmyyyy');
}

/** The same date and time on the device's own clock, for charts. */
export function ConvertToDateObj(seconds: number): Date {
  const date = calendar(seconds);
  if (!date) return new Date(Number.NaN);
  return new Date(
    date.getUTCFullYear(),
    date.getUTCMonth(),
    date.getUTCDate(),
    date.getUTCHours(),
    date.getUTCMinutes(),
    date.getUTCSeconds(),
  );
}

/** From month/day/year and hours:minutes:seconds; NaN for what is no date. */
export function ConvertToSeconds(date: string, time: string): number {
  const parts = /^(\d\d)\/(\d\d)\/(\d{4}) (\d\d):(\d\d):(\d\d)$/.exec(`${date} ${time}`);
  if (!parts) return Number.NaN;
  const [, month = '', day = '', year = '', hours = '', minutes = '', seconds = ''] = parts;
  const moment = Date.parse(`${year}-${month}-${day}T${hours}:${minutes}:${seconds}Z`);
  return Math.abs(moment - BASELINE) / 1000;
}

/** 0 is "JAN". */
export function getAlphaMonth(month: number): string {
  return typeof month === 'number' ? (MONTHS[month]?.toUpperCase() ?? '') : '';
}

/** "05-03-2021 | 09:30:15". The groups of the pattern are day, month, year, hour, minute and second. */
export function FormatDisplayDate(text: string, pattern: RegExp): string {
  const parts = pattern.exec(text)?.slice(1, 7).map(Number);
  if (!parts) throw new Error(`No date in "${text}"`);
  const [day = 1, month = 1, year = 0, hour, minute, second] = parts;
  return formatDate(new Date(year, month - 1, day, hour, minute, second), 'dd-mm-yyyy | HH:MM:ss');
}
