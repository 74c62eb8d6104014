import { deflateSync } from 'node:zlib';
import { beforeEach, expect, test, vi } from 'vitest';
import { takeFailures } from '../../../tests/setup';
import { Global } from '../../Common/Global';
import { fn_Scrip, scripKey } from '../scrips/scrip';
import { type FeedBar, fn_TVChartJSAPI, type Resolution } from './datafeed';
import { FeedChart } from './fullChart';
import { candlesOf } from './resolutions';

const bytes = (text: string) => [...deflateSync(Buffer.from(text, 'latin1'))];
const DAY = '[{"Date":"2021-08-18T09:15:00","Open":5,"High":7,"Low":4,"Close":6,"Volume":100}]';
const DAYS = '43200=12345,50,25,30,1000\r\n';

const asked: (string | undefined)[] = [];
let answers: (number[] | undefined)[] = [];

vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) => {
  asked.push(/\|22=\d\|23=0\|24=\d+/.exec(JSON.parse(String(body)).strRequest)?.[0]);
  const ByteData = answers.shift();
  return ByteData
    ? Response.json({ ResponseStatus: true, ResponseString: '', ByteData })
    : new Response('', { status: 500 });
});

beforeEach(() => {
  asked.length = 0;
  Global.dConfigMaster['HistoricChartWithIntradayTick'] = 'OFF';
});

const scrip = (more: Partial<fn_Scrip> = {}) =>
  Object.assign(new fn_Scrip(), { ScripDet: scripKey(1, '22'), Symbol: 'ACC', DecimalLocator: '100' }, more);

const ask = (feed: fn_TVChartJSAPI, resolution: string, isFirst = true) =>
  new Promise((settle) => {
    const answer = (bars: readonly FeedBar[], about?: object) => settle(about ?? bars);
    void feed.getBars(undefined, resolution, 0, 0, answer, settle, isFirst);
  });

test('Minutes stand at their instant and days at midnight in UTC; each set is loaded once', async () => {
  const feed = new fn_TVChartJSAPI(scrip(), { viewMenu: false });
  answers = [bytes(DAY), bytes(DAYS)];
  const minute = { time: Date.UTC(2021, 7, 18, 3, 45), open: 5, high: 7, low: 4, close: 6, volume: 100 };
  const day = { time: Date.UTC(1980, 0, 1), open: 123.45, high: 123.95, low: 123.2, volume: 1000 };
  expect(await ask(feed, '1')).toEqual([minute]);
  expect(await ask(feed, '1D')).toEqual([expect.objectContaining(day)]);
  expect(await ask(feed, 'D')).toHaveLength(1);
  expect(await ask(feed, '1')).toEqual([minute]);
  expect(await ask(feed, '5')).toEqual({ noData: true });
  expect(await ask(feed, 'D', false)).toEqual({ noData: true });
  expect(asked).toEqual(['|22=1|23=0|24=0', '|22=2|23=0|24=1300']);
});

test('Every question ends, and is asked again after a lost or a damaged answer', async () => {
  const feed = new fn_TVChartJSAPI(scrip(), { viewMenu: false });
  answers = [undefined, bytes('{'), bytes(DAY)];
  expect(await ask(feed, '1')).toBe('failed');
  expect(await ask(feed, '1')).toEqual([]);
  expect(takeFailures()).toHaveLength(1);
  expect(await ask(feed, '1')).toHaveLength(1);
});

test.each([
  { DecimalLocator: '10000', PriceTick: '25', pricescale: 10_000, minmov: 25 },
  { DecimalLocator: '0', PriceTick: '', pricescale: 100, minmov: 1 },
])('A scrip with the locator $DecimalLocator has a scale', ({ pricescale, minmov, ...fields }) => {
  const answer = vi.fn();
  new fn_TVChartJSAPI(scrip(fields), { viewMenu: false }).resolveSymbol('OTHER', answer);
  expect(answer).toHaveBeenCalledWith(
    expect.objectContaining({ name: 'ACC', ticker: '1|22', pricescale, minmov }),
  );
});

const bar = (time: number, price: number, volume: number): FeedBar => ({
  time,
  open: price,
  high: price + 1,
  low: price - 1,
  close: price + 0.5,
  volume,
});
const minute = (clock: string, price: number, volume: number) =>
  bar(Date.parse(`2026-03-10T${clock}:00+05:30`), price, volume);
const day = (date: string) => bar(Date.parse(`${date}Z`), Number(date.slice(-2)), 10);

test('Longer bars hold the first and last price of their minutes, the extremes, and what was traded within', () => {
  const bars = [
    minute('09:58', 5, 100),
    minute('09:59', 9, 250),
    minute('10:00', 3, 240),
    minute('10:59', 4, 300),
  ];
  expect(candlesOf('60', bars)).toEqual([
    { timestamp: Date.UTC(2026, 2, 10, 9, 58), open: 5, high: 10, low: 4, close: 9.5, volume: 250 },
    { timestamp: Date.UTC(2026, 2, 10, 10), open: 3, high: 5, low: 2, close: 4.5, volume: 60 },
  ]);
  expect(candlesOf('1', bars)).toHaveLength(4);
  expect(candlesOf('5', bars)).toHaveLength(3);
});

test.each<{ resolution: Resolution; starts: string[] }>([
  { resolution: 'W', starts: ['2025-12-26', '2025-12-29', '2026-01-05'] },
  { resolution: 'M', starts: ['2025-12-26', '2026-01-02', '2026-03-31', '2026-04-01'] },
  { resolution: '3M', starts: ['2025-12-26', '2026-01-02', '2026-04-01'] },
  { resolution: '12M', starts: ['2025-12-26', '2026-01-02'] },
])('Days make bars of $resolution as the calendar does', ({ resolution, starts }) => {
  const dates = ['2025-12-26', '2025-12-29', '2026-01-02', '2026-01-05', '2026-03-31', '2026-04-01'];
  const candles = candlesOf(resolution, dates.map(day));
  const shown = candles.map(({ timestamp }) => new Date(timestamp).toISOString().slice(0, 10));
  expect(shown.slice(0, starts.length)).toEqual(starts);
});

test('Of resolutions chosen fast only the last one shows', async () => {
  answers = [bytes(DAYS), bytes(DAY)];
  const chart = new FeedChart({ refresh: vi.fn() }, new fn_TVChartJSAPI(scrip(), { viewMenu: false }), 'D');
  chart.choose('1');
  await vi.waitFor(() => expect(chart.state).toBe('shown'));
  expect(chart.candles.map(({ open }) => open)).toEqual([5]);
  chart.choose('D');
  expect(chart.candles.map(({ open }) => open)).toEqual([123.45]);
});
