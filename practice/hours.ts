import { segmentList } from './scrips';
import { DAY_MS, endOfContract } from './time';
import type { Scrip } from './types';

/** Open, close, and the same for after-market orders. */
const HOURS: Record<string, string> = {
  MCX: '09:00|23:30|08:45|23:45',
  NCDEX: '10:00|17:00|09:45|23:45',
  NSECDS: '09:00|17:00|17:30|08:45',
  BSECDS: '09:00|17:00|17:30|08:45',
};
const hoursOf = (exchange: string) => HOURS[exchange] ?? '09:15|15:30|15:45|08:59';

export const timings = (): string =>
  [...new Set(segmentList.map(({ exchange }) => exchange))]
    .map((exchange) => `${exchange}|${hoursOf(exchange)}`)
    .join('$');

/** When a contract has traded for the last time. */
export function lastCloseOf({ expiry, exchange }: Scrip): number {
  const [hour = 0, minute = 0] = hoursOf(exchange).split('|')[1]!.split(':').map(Number);
  return endOfContract(expiry) - DAY_MS + (60 * hour + minute) * 60_000;
}
