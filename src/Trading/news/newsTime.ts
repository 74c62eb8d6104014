import { formatDate, readMoment } from '../../Common/dates';

const TIME_OF_DAY = /(?:^|[^\d:])(\d\d?):(\d\d)(?::\d\d)?(?:\.\d+)?\s*([ap]m)?/i;

/** "05 Jul 2019 14:05"; the time of day may stand by itself, also as "2:05 PM". What is no date is empty. */
export function newsTime(date: string | undefined, timeOfDay?: string): string {
  const moment = readMoment(date);
  if (!moment) return '';
  const [, hours, minutes, half] = TIME_OF_DAY.exec(timeOfDay ?? '') ?? [];
  if (hours) {
    const hour = half ? (Number(hours) % 12) + (half.toUpperCase() === 'PM' ? 12 : 0) : Number(hours);
    moment.setHours(hour, Number(minutes));
  }
  return formatDate(moment, 'dd mmm yyyy HH:MM');
}
