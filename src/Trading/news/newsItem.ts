import { formatDate } from '../../Common/dates';
import { readMoment } from '../../Services/content/figures';

/** A headline, and what it leads to. */
export interface NewsItem {
  /** As it is read. */
  headline: string;
  /** As the vendor wrote it, with markup: this is shared. */
  written: string;
  /** What it is about, where the vendor says so. */
  caption?: string | undefined;
  time: string;
  /** Markup from outside. */
  text: string;
  /** Lists may leave out the text; the vendor tells it by this, in the section of the list. */
  newsid?: string | undefined;
  section?: number;
  part?: number;
}

/** "05 Jul 2019 14:05"; the time of day may stand by itself. What is no date is empty. */
export function newsTime(date: string | undefined, timeOfDay?: string): string {
  const moment = readMoment(date);
  if (!moment) return '';
  const [, hours, minutes] = /(\d\d):(\d\d)/.exec(timeOfDay ?? '') ?? [];
  if (hours) moment.setHours(Number(hours), Number(minutes));
  return formatDate(moment, 'dd mmm yyyy HH:MM');
}
