import { numberOr } from '../../Common/numbers';
import { ConvertToDate } from './dates';
import type { Id } from './scrip';

/** A record of the trading service: members come as texts or numbers. */
export type ServerRecord = Record<string, Id | null | undefined>;

/** What is shown of a member that says nothing. */
export const NONE = 'NA';

/** Masks of dates: 05 JAN 2021 and 5JAN2021. */
export const LONG_DAY = 'dd mmm yyyy';
export const SHORT_DAY = '';

export function textOf(record: ServerRecord, name: string): string {
  return String(record[name] ?? '');
}

/** A server time as a date, or what stands for none. */
export function dayOf(record: ServerRecord, name: string, none: string, mask: string): string {
  const seconds = numberOr(record[name], 0);
  return seconds === 0 ? none : ConvertToDate(seconds, mask).toUpperCase();
}
