import { formatDate, inIndia, learnTime } from '../Common/dates';
import { Global } from '../Common/Global';
import { FindValue } from './fields';

const DAY = 86_400;

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** The device's local time, HH:MM:SS. */
export function GetCurrentTime(): string {
  return formatDate(new Date(), 'HH:MM:ss');
}

/** The same of the broker, for what is told beside his own messages. */
export const brokersTime = (): string => formatDate(inIndia(), 'HH:MM:ss');

/** HH:MM:SS of a number of seconds after midnight; a negative one counts back into the day before. */
function clock(seconds: number): string {
  const ofDay = (Math.trunc(seconds % DAY) + DAY) % DAY;
  return [Math.floor(ofDay / 3600), Math.floor(ofDay / 60) % 60, ofDay % 60].map(twoDigits).join(':');
}

/** A server's time of day as the client's clock shows it. */
export function AddQCDiffToQCTime(time: string): string {
  Global.User.ServerDiff ||= '0';
  const seconds = time.split(':').reduce((sum, part) => sum * 60 + Number(part), 0);
  const shifted = seconds + Number(Global.User.ServerDiff);
  return Number.isFinite(shifted) ? clock(shifted) : time;
}

/** The servers' clock counts, whatever the device says. */
export function learnTimeOf(message: string): void {
  learnTime(FindValue(message, Global.Constants.C_V_TAG_MSGTIME), Number(Global.User.ServerDiff) || 0);
}

/** The time of day in a message's time field: a date, a blank and HHMMSS. */
export function messageTime(stamp: string): string {
  const digits = stamp.split(' ')[1];
  if (digits === undefined) throw new Error(`No time of day in "${stamp}"`);
  return AddQCDiffToQCTime(withColons(digits));
}

function withColons(digits: string): string {
  return `${digits.slice(0, 2)}:${digits.slice(2, 4)}:${digits.slice(4, 6)}`;
}

/** "2020-01-15 093015" as "09:30:15 2020-01-15"; empty while there was no trade. */
export function GetDateTimePart(stamp: string): string {
  if (!stamp.includes(' ')) return stamp;
  if (stamp.trim() === '') return '';
  const [date, time, ...more] = stamp.split(' ');
  if (time === undefined || more.length > 0 || Number.parseFloat(time) === 0) return '';
  return `${withColons(time)} ${date}`;
}
