/*
 * Puts an object on `window` through which chart bars are kept and read back by their times alone.
 * Full bars are made on the way in and reduced to dates on the way out, so only plain values pass
 * between a test and the page.
 */
import { fn_Scrip } from '../../src/communicator/scrip';
import { type ChartBar, sqlDBService } from '../../src/Services/sqlDBService';
import { scripKey } from '../../src/Trading/scrips/scrip';

/**
 * The first part of the key is fixed at 1, so the token alone tells scrips apart.
 */
function scripOf(token: string): fn_Scrip {
  const scrip = new fn_Scrip();
  scrip.ScripDet = scripKey(1, token);
  return scrip;
}

/** Bars with the given times, which is all that tells them apart. */
const barsAt = (times: number[]): ChartBar[] =>
  times.map((date) => ({ date, open: 1, high: 2, low: 1, close: 2, volume: 3, adjusted: 2, lut: date }));
const times = (bars: ChartBar[]) => bars.map(({ date }) => date);

const cache = {
  keepDays: (token: string, dates: number[]) =>
    sqlDBService.setHistoricChartData(scripOf(token), barsAt(dates)),
  days: async (token: string, count: number) =>
    times(await sqlDBService.getHistoricChartData(scripOf(token), count)),
  // Minute bars all belong to token '1'; the interval is what separates one set from another.
  keepMinutes: (interval: number, dates: number[], added: number) =>
    sqlDBService.setIntradayChartData(scripOf('1'), interval, barsAt(dates), added),
  minutes: async (interval: number) => times(await sqlDBService.getIntradayChartData(scripOf('1'), interval)),
};

declare global {
  interface Window {
    cache: typeof cache;
  }
}

window.cache = cache;
