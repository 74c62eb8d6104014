import { isShareOfCompany } from '../scrips';
import { fromWallClock, wallClock } from '../time';
import type { Scrip, World } from '../types';

export type Row = Record<string, string | number>;
/** What stands in the path after its first word, and the rows that answer it. */
export type Answers = Record<string, (world: World, ...words: string[]) => Content>;
export type Content = Record<string, unknown> | undefined;

/** Every value is a text, and one row stands without its list: as the vendor writes answers. */
export function list(place: string, rows: readonly Row[]): Content {
  const [listName = '', rowName = ''] = place.split('.');
  const written = rows.map((row) =>
    Object.fromEntries(Object.entries(row).map(([name, value]) => [name, String(value)])),
  );
  const content = written.length === 1 ? written[0] : written;
  return { [listName]: { recordcount: String(rows.length), [rowName]: content } };
}

export const page = <T>(rows: readonly T[], number = '1', size = '10'): T[] =>
  rows.slice((Number(number) - 1) * Number(size), Number(number) * Number(size));

const FIRST_CODE = 4001;

export const companies = (world: World): Scrip[] =>
  world.scrips.filter((scrip) => scrip.segment === 1 && isShareOfCompany(scrip));

/** The vendors know companies by numbers of their own; an index or a commodity has none. */
export function codeOf(world: World, symbol: string | undefined): string {
  const named = world.scrips.find((scrip) => scrip.symbol === symbol && scrip.isin);
  const place = companies(world).findIndex(({ isin }) => isin === named?.isin);
  return place < 0 ? '' : String(FIRST_CODE + place);
}

export const companyOf = (world: World, code: string): Scrip | undefined =>
  companies(world)[Number(code) - FIRST_CODE];

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
const DAY_MS = 86_400_000;
const two = (value: number) => String(value).padStart(2, '0');

/** Some days from now, as "07-Nov-2018". */
export function dayFrom(world: World, days: number): string {
  const { day, month, year } = wallClock(world.now() + days * DAY_MS);
  return `${two(day)}-${MONTHS[month - 1]}-${year}`;
}

/** "2018-11-07T14:05:09" */
export function moment(ms: number): string {
  const { year, month, day, hour, minute, second } = wallClock(ms);
  return `${year}-${two(month)}-${two(day)}T${two(hour)}:${two(minute)}:${two(second)}`;
}

/** Reads "07-Nov-2018"; "-" stands for no limit. */
function timeOf(text: string, otherwise: number): number {
  const [day, month = '', year] = text.split('-');
  return year ? fromWallClock(Number(year), MONTHS.indexOf(month) + 1, Number(day)) : otherwise;
}

export const within = (day: string, from: string, to: string): boolean =>
  timeOf(day, 0) >= timeOf(from, 0) && timeOf(day, 0) <= timeOf(to, Number.POSITIVE_INFINITY);
