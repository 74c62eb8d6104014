// No screen uses this yet: bars of charts, kept on the device.
import { inIndia } from '../Common/dates';
import { guardedAsync } from '../Common/failures';
import type { fn_Scrip } from '../communicator/scrip';

/** One bar of a chart. Times are in tens of seconds since 1970. */
export interface ChartBar {
  date: number;
  open: number;
  high: number;
  low: number;
  close: number;
  volume: number;
  adjusted: number;
  lut: number;
}

type Store = 'tbl_HistoricChartData' | 'tbl_IntradayChartData';

const NAME = 'appdata.db';
/** A higher one empties the cache. */
const VERSION = 1;
const STORES: Store[] = ['tbl_HistoricChartData', 'tbl_IntradayChartData'];
const DAY = 0;
const UNIT_MS = 10_000;
/** So many daily bars are a scrip's whole history. */
const WHOLE_HISTORY = 1300;

let database: Promise<IDBDatabase> | undefined;

function openDB(): Promise<IDBDatabase> {
  database ??= new Promise((resolve, reject) => {
    const opening = indexedDB.open(NAME, VERSION);
    opening.onupgradeneeded = () => {
      const { result } = opening;
      for (const store of result.objectStoreNames) result.deleteObjectStore(store);
      for (const store of STORES) result.createObjectStore(store);
    };
    opening.onsuccess = () => resolve(opening.result);
    opening.onerror = () => reject(opening.error);
  });
  return database;
}

const keyOf = ({ ScripDet, Symbol: symbol, ExpiryDate }: fn_Scrip, interval: number) => [
  Number(ScripDet.MktSegId),
  String(ScripDet.Token),
  symbol,
  ExpiryDate,
  interval,
];

/** From the first bar to behind the last: an array stands after every number. */
const barsOf = (scrip: fn_Scrip, interval: number) => {
  const key = keyOf(scrip, interval);
  return IDBKeyRange.bound(key, [...key, []]);
};

/** What cannot be kept or read is fetched from the server as if there were no cache. */
function inStore<T>(
  operation: string,
  name: Store,
  fallback: T,
  work: (store: IDBObjectStore, done: (value: T) => void) => void,
): Promise<T> {
  return guardedAsync(operation, 'sqlDBService', fallback, async () => {
    const transaction = (await openDB()).transaction(name, 'readwrite');
    return new Promise<T>((resolve, reject) => {
      let value = fallback;
      transaction.oncomplete = () => resolve(value);
      transaction.onabort = () => reject(transaction.error);
      work(transaction.objectStore(name), (result) => {
        value = result;
      });
    });
  });
}

function keep(
  operation: string,
  name: Store,
  scrip: fn_Scrip,
  interval: number,
  bars: readonly ChartBar[],
): Promise<void> {
  return inStore<void>(operation, name, undefined, (store) => {
    for (const bar of bars) store.put(bar, [...keyOf(scrip, interval), bar.date]);
  });
}

/** A scrip's bars, oldest first, as long as they are of use; others are dropped. */
function read(
  operation: string,
  name: Store,
  scrip: fn_Scrip,
  interval: number,
  use: (bars: ChartBar[]) => ChartBar[] | undefined,
): Promise<ChartBar[]> {
  return inStore<ChartBar[]>(operation, name, [], (store, done) => {
    const range = barsOf(scrip, interval);
    const reading = store.getAll(range);
    reading.onsuccess = () => {
      const bars = use(reading.result);
      if (bars) done(bars);
      else store.delete(range);
    };
  });
}

/** Chart bars kept on the device. */
export const sqlDBService = {
  setHistoricChartData: (scrip: fn_Scrip, bars: readonly ChartBar[]): Promise<void> =>
    keep('setHistoricChartData', 'tbl_HistoricChartData', scrip, DAY, bars),

  /** The newest daily bars; 0 asks for the whole history. None when fewer are kept. */
  getHistoricChartData: (scrip: fn_Scrip, count: number): Promise<ChartBar[]> =>
    read('getHistoricChartData', 'tbl_HistoricChartData', scrip, DAY, (bars) => {
      if (count === 0) return bars.length > WHOLE_HISTORY ? bars : [];
      return bars.length >= count ? bars.slice(-count) : undefined;
    }),

  /** Keeps the last `added` of the bars. */
  async setIntradayChartData(
    scrip: fn_Scrip,
    interval: number,
    bars: readonly ChartBar[],
    added: number,
  ): Promise<void> {
    if (added > 0)
      await keep('setIntradayChartData', 'tbl_IntradayChartData', scrip, interval, bars.slice(-added));
  },

  /** Today's bars; those of another day are dropped. */
  getIntradayChartData: (scrip: fn_Scrip, interval: number): Promise<ChartBar[]> =>
    read('getIntradayChartData', 'tbl_IntradayChartData', scrip, interval, (bars) => {
      const newest = bars.at(-1);
      if (!newest) return [];
      const day = inIndia(new Date(newest.date * UNIT_MS)).toDateString();
      return day === inIndia().toDateString() ? bars : undefined;
    }),
};
