import { type FeedBar, INDIA_MS, type Resolution } from './datafeed';

/** A bar as it is drawn; its time is that of the exchange's clock, counted as if in UTC. */
export type Candle = {
  timestamp: number;
  open: number;
  high: number;
  low: number;
  close: number;
  /** Traded within the bar. */
  volume: number;
};

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

export const isMinutes = (resolution: Resolution): boolean => /^\d+$/.test(resolution);

/** Bars of any resolution, the oldest first: those of minutes from today's, all others from days. */
export function candlesOf(resolution: Resolution, bars: readonly FeedBar[]): Candle[] {
  const isDay = isMinutes(resolution);
  const candles: Candle[] = [];
  let stretch: number | undefined;
  let soFar = 0;
  for (const { time, volume, ...prices } of bars) {
    const timestamp = isDay ? time + INDIA_MS : time;
    const traded = isDay ? Math.max(0, volume - soFar) : volume;
    soFar = volume;
    const own = stretchOf(timestamp, resolution);
    const last = candles.at(-1);
    if (last && own === stretch) {
      last.high = Math.max(last.high, prices.high);
      last.low = Math.min(last.low, prices.low);
      last.close = prices.close;
      last.volume += traded;
    } else candles.push({ timestamp, ...prices, volume: traded });
    stretch = own;
  }
  return candles;
}

/** Bars of one number become one. */
function stretchOf(time: number, resolution: Resolution): number {
  if (isMinutes(resolution)) return Math.floor(time / (Number(resolution) * MINUTE));
  const day = Math.floor(time / DAY);
  if (resolution === 'D') return day;
  // 1970 began on a Thursday
  if (resolution === 'W') return Math.floor((day + 3) / 7);
  const date = new Date(time);
  const month = date.getUTCFullYear() * 12 + date.getUTCMonth();
  return Math.floor(month / (Number.parseInt(resolution, 10) || 1));
}
