export const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

const DAY_MS = 24 * 60 * 60 * 1000;

const two = (part: number) => String(part).padStart(2, '0');

/** Local time by a mask of dd, mm, mmm, yyyy, HH, MM and ss: "dd mmm yyyy" gives 05 Jan 2021. */
export function formatDate(date: Date, mask: string): string {
  return mask.replace(/dd|mmm|mm|yyyy|HH|MM|ss/g, (part) => {
    switch (part) {
      case 'dd':
        return two(date.getDate());
      case 'mm':
        return two(date.getMonth() + 1);
      case 'mmm':
        return MONTHS[date.getMonth()] ?? '';
      case 'yyyy':
        return String(date.getFullYear()).padStart(4, '0');
      case 'HH':
        return two(date.getHours());
      case 'MM':
        return two(date.getMinutes());
      default:
        return two(date.getSeconds());
    }
  });
}

/** Day, month and year joined by "-"; false for any other text, a year-first one included. */
export function readDate(text: string): Date | false {
  const parts = /^(\d{1,2})-(\d{1,2})-(\d+)$/.exec(text);
  return parts ? new Date(Number(parts[3]), Number(parts[2]) - 1, Number(parts[1])) : false;
}

const monthNamed = (name: string | undefined) =>
  MONTHS.findIndex((known) => known.toUpperCase() === name?.toUpperCase());

/** A day as servers write it, in words: "24-12-2026 03:27" as "24 Dec 2026 03:27". Any other text stays as it came. */
export const dayInWords = (text: string): string =>
  text.replace(
    /\b(\d\d?)[- ](\d\d?|[a-z]{3})[-, ](\d{4})\b/i,
    (written, day: string, month: string, year: string) => {
      const name = MONTHS[Number.isNaN(Number(month)) ? monthNamed(month) : Number(month) - 1];
      return name ? `${day.padStart(2, '0')} ${name} ${year}` : written;
    },
  );

const ISO = /^(\d{4})-(\d\d)-(\d\d)(?:[T ](\d\d):(\d\d)(?::(\d\d))?)?/;
const WITH_NAME = /^(\d{1,2})[ -]([A-Z]{3})[A-Z]*[ -](\d{4})(?: (\d\d):(\d\d)(?::(\d\d))?)?/i;

/** A date as outside services write it, with or without a time: "2018-11-07T14:05:09", "07-Nov-2018 14:05". */
export function readMoment(text = ''): Date | undefined {
  const iso = ISO.exec(text);
  const named = WITH_NAME.exec(text);
  const [, year, month, day] = iso ?? [];
  const [hour = 0, minute = 0, second = 0] = (iso ?? named)?.slice(4).map((part) => Number(part ?? 0)) ?? [];
  if (iso) return new Date(Number(year), Number(month) - 1, Number(day), hour, minute, second);
  const place = monthNamed(named?.[2]);
  return place < 0 ? undefined : new Date(Number(named![3]), place, Number(named![1]), hour, minute, second);
}

/** The last day of a contract, "26MAR2026". */
export function readExpiry(text: string): Date | undefined {
  const [, day, name, year] = /^(\d{1,2})([A-Z]{3})(\d{4})$/i.exec(text) ?? [];
  const month = monthNamed(name);
  return month < 0 ? undefined : new Date(Number(year), month, Number(day));
}

/** Calendar days between two moments, whatever their time of day and their order. */
export function daysBetween(start: Date, end: Date): number {
  return Math.abs(Math.round((midnight(end) - midnight(start)) / DAY_MS));
}

function midnight(moment: Date): number {
  return new Date(moment.getFullYear(), moment.getMonth(), moment.getDate()).getTime();
}

const AHEAD_MS = 5.5 * 60 * 60 * 1000;

/** How much the device's clock is behind that of the broker's servers, once one has told its time. */
let behindMs: number | undefined;

export const isTimeKnown = (): boolean => behindMs !== undefined;

let tell = () => {};
/** Settles when a server has told its time for the first time. */
export const timeTold = new Promise<void>((settle) => {
  tell = settle;
});

/** What happened when the device's clock showed this moment, by the servers' clock. */
export const byServers = (moment = Date.now()): Date => new Date(moment + (behindMs ?? 0));

/** "20-Dec-2026 141005", as a server tells its time. Each one counts: the client may set his clock right at any time. */
export function learnTime(stamp: string, correctionSeconds = 0): void {
  const [date = '', time = ''] = stamp.split(' ');
  const day = readMoment(date) ?? readDate(date);
  const parts = /^([01]\d|2[0-3]):?([0-5]\d):?([0-5]\d)$/.exec(time);
  if (!day || !parts) return;
  const [hour, minute, second] = parts.slice(1).map(Number);
  const told = Date.UTC(day.getFullYear(), day.getMonth(), day.getDate(), hour, minute, second) - AHEAD_MS;
  behindMs = told + correctionSeconds * 1000 - Date.now();
  tell();
}

/** The broker's day and time, wherever the client is and whatever his clock says. India keeps its hour all year. */
export function inIndia(moment = byServers()): Date {
  const there = new Date(moment.getTime() + AHEAD_MS);
  const [year, month, day] = [there.getUTCFullYear(), there.getUTCMonth(), there.getUTCDate()];
  return new Date(year, month, day, there.getUTCHours(), there.getUTCMinutes(), there.getUTCSeconds());
}
