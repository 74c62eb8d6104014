import { formatDate, readMoment } from '../../Common/dates';

/** "05 Jul 2019 14:05"; the time of day may stand by itself. What is no date is empty. */
export function newsTime(date: string | undefined, timeOfDay?: string): string {
  const moment = readMoment(date);
  if (!moment) return '';
  const [, hours, minutes] = /(\d\d):(\d\d)/.exec(timeOfDay ?? '') ?? [];
  if (hours) moment.setHours(Number(hours), Number(minutes));
  return formatDate(moment, 'dd mmm yyyy HH:MM');
}
