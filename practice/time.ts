/** The exchanges' wall clock, whatever zone this machine is in. */
const INDIA_MS = 5.5 * 3_600_000;
const EPOCH_1980_S = Date.UTC(1980, 0, 1) / 1000;
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

export interface WallClock {
  year: number;
  /** 1 to 12 */
  month: number;
  day: number;
  hour: number;
  minute: number;
  second: number;
  /** 0 = Sunday */
  weekday: number;
}

export function wallClock(ms: number): WallClock {
  const date = new Date(ms + INDIA_MS);
  return {
    year: date.getUTCFullYear(),
    month: date.getUTCMonth() + 1,
    day: date.getUTCDate(),
    hour: date.getUTCHours(),
    minute: date.getUTCMinutes(),
    second: date.getUTCSeconds(),
    weekday: date.getUTCDay(),
  };
}

export function fromWallClock(year: number, month: number, day: number, hour = 0, minute = 0): number {
  return Date.UTC(year, month - 1, day, hour, minute) - INDIA_MS;
}

export const DAY_MS = 86_400_000;

/** The next midnight of the exchanges after a moment. */
export const nextMidnight = (ms: number): number =>
  (Math.floor((ms + INDIA_MS) / DAY_MS) + 1) * DAY_MS - INDIA_MS;

const two = (value: number) => String(value).padStart(2, '0');

/** Seconds since 1 January 1980, as the servers count. */
export function serverSeconds(ms: number): number {
  return Math.floor((ms + INDIA_MS) / 1000) - EPOCH_1980_S;
}

/** '26MAR2026': expiry dates. */
export function expiryText(ms: number): string {
  const { day, month, year } = wallClock(ms);
  return `${two(day)}${MONTHS[month - 1]!.toUpperCase()}${year}`;
}

/** The midnight that ends the last day of a contract; never without one. */
export function endOfContract(expiry: string): number {
  const month = MONTHS.findIndex((name) => name.toUpperCase() === expiry.slice(2, 5));
  if (month < 0) return Number.POSITIVE_INFINITY;
  return fromWallClock(Number(expiry.slice(5)), month + 1, Number(expiry.slice(0, 2)) + 1);
}

/** 'HHMMSS' */
function clockDigits(ms: number): string {
  const { hour, minute, second } = wallClock(ms);
  return two(hour) + two(minute) + two(second);
}

/** '14:10:05' */
export const clockTime = (ms: number): string => clockDigits(ms).replace(/(..)(..)(..)/, '$1:$2:$3');

/** '20-Dec-2026 141005': the header of every socket message. */
export function messageTime(ms: number): string {
  const { day, month, year } = wallClock(ms);
  return `${two(day)}-${MONTHS[month - 1]}-${year} ${clockDigits(ms)}`;
}

/** '20122026 141005': trade and update times of a touchline. */
export function touchlineTime(ms: number): string {
  const { day, month, year } = wallClock(ms);
  return `${two(day)}${two(month)}${year} ${clockDigits(ms)}`;
}

/** '2026-12-20 141005': trade and update times of a depth message. */
export function depthTime(ms: number): string {
  const { day, month, year } = wallClock(ms);
  return `${year}-${two(month)}-${two(day)} ${clockDigits(ms)}`;
}

/** '20-12-2026' */
export function dayMonthYear(ms: number): string {
  const { day, month, year } = wallClock(ms);
  return `${two(day)}-${two(month)}-${year}`;
}
