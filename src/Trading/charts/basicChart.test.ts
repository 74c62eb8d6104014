import { deflateSync } from 'node:zlib';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { takeFailures } from '../../../tests/setup';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { fn_Scrip, scripKey } from '../scrips/scrip';
import { fn_BasicChartModel } from './basicChart';
import { HISTORIC, INTRADAY } from './chartData';

const bytes = (text: string) => [...deflateSync(Buffer.from(text, 'latin1'))];
const DAY = 86_400;

/** So many days from the middle of 2021 on; the open price is their number. */
const days = (count: number, today = '') =>
  bytes(
    Array.from(
      { length: count },
      (_, day) => `${1_308_528_000 + day * DAY}=${(day + 1) * 100},5,0,0,7\r\n`,
    ).join('') + today,
  );
const minutes = (...closes: number[]) =>
  bytes(
    JSON.stringify(
      closes.map((Close, minute) => ({
        Date: `2021-08-18T09:1${minute}:00`,
        Open: 1,
        High: 9,
        Low: 1,
        Close,
        Volume: 10 * minute,
      })),
    ),
  );

const asked: string[] = [];
let answers: ((ByteData?: number[]) => void)[] = [];

vi.stubGlobal('fetch', (_: string, { body }: RequestInit) => {
  asked.push(JSON.parse(String(body)).strRequest);
  return new Promise<Response>((resolve) => {
    answers.push((ByteData) =>
      resolve(
        ByteData
          ? Response.json({ ResponseStatus: true, ResponseString: '', ByteData })
          : new Response('', { status: 500 }),
      ),
    );
  });
});

const answer = async (request: number, ByteData?: number[]) => {
  answers[request]!(ByteData);
  await new Promise((resolve) => setTimeout(resolve, 5));
};

const scrip = Object.assign(new fn_Scrip(), {
  ScripDet: scripKey(1, '22'),
  Symbol: 'ACC',
  DecimalLocator: '100',
});

const chart = (more: Partial<fn_Scrip> = {}) =>
  new fn_BasicChartModel(
    { refresh: vi.fn(), refreshSoon: vi.fn() },
    Object.assign(new fn_Scrip(), scrip, more),
    true,
  );

beforeEach(() => {
  asked.length = 0;
  answers = [];
  Global.User.SITemplateId = 'HTML5';
  Object.assign(Global.dConfigMaster, { CHART_COMPRESS_LEVEL: '5', HistoricChartWithIntradayTick: 'ON' });
});

test('A year serves the shorter ranges; today is always asked for anew', async () => {
  const model = chart();
  model.UserChartClick(HISTORIC, 260);
  expect([model.state, model.OHLC_Data]).toEqual(['loading', []]);
  await answer(0, days(100));
  for (const [records, length] of [
    [5, 5],
    [90, 90],
    [30, 30],
    [260, 100],
  ] as const) {
    model.UserChartClick(HISTORIC, records);
    expect(model.OHLC_Data).toHaveLength(length);
    expect(model.OHLC_Data[0]!.Open).toBe(100);
  }
  model.UserChartClick(INTRADAY);
  await answer(1, minutes(3, 4));
  expect(model.OHLC_Data.map(({ Close }) => Close)).toEqual([4, 3]);
  model.UserChartClick(HISTORIC, 520);
  expect(asked).toEqual([
    '1=1|7=22|31=ACC|74=0|20=0|21=0|22=2|23=0|24=260|25=|399=100|26=0|5015=HTML5',
    '1=1|7=22|31=ACC|74=0|20=0|21=0|22=1|23=0|24=0|25=|399=100|26=0|5015=HTML5',
    '1=1|7=22|31=ACC|74=0|20=0|21=0|22=2|23=0|24=520|25=|399=100|26=0|5015=HTML5',
  ]);
});

test('The day is asked for anew after an hour of sleep, as soon as there is a network', async () => {
  const model = chart();
  model.UserChartClick(INTRADAY);
  await answer(0, minutes(3, 4));
  const wake = async (minute: number, isOnline: boolean) => {
    vi.spyOn(Date, 'now').mockReturnValue(start + minute * 60_000);
    ScenaGlobal.isNetworkAvailable = isOnline;
    Global.pubsub.publish(minute === 61 ? 'NW:SWITCH' : 'APPRESUME', isOnline);
    await new Promise((resolve) => setTimeout(resolve, 5));
    return asked.length;
  };
  const start = Date.now();
  expect([await wake(0.5, true), await wake(60, false), await wake(61, true)]).toEqual([1, 1, 2]);
  await answer(1, minutes(3, 4, 5));
  expect(model.OHLC_Data.map(({ Close }) => Close)).toEqual([5, 4, 3]);
  model.DestroyView();
  expect(await wake(120, true)).toBe(2);
  vi.restoreAllMocks();
});

test('A question that is lost while the network comes back is asked again', async () => {
  const model = chart();
  model.UserChartClick(INTRADAY);
  await answer(0, minutes(3, 4));
  vi.useFakeTimers({ now: Date.now() + 3_600_000 });
  onTestFinished(() => void vi.useRealTimers());
  Global.pubsub.publish('APPRESUME');
  await vi.advanceTimersByTimeAsync(0);
  answers[1]!();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(asked).toHaveLength(3);
  answers[2]!(minutes(3, 4, 5));
  await vi.advanceTimersByTimeAsync(60_000);
  expect([asked.length, model.OHLC_Data[0]?.Close]).toEqual([3, 5]);
  model.DestroyView();
});

test('A contract that nobody trades falls to no price of 0', async () => {
  const model = chart();
  model.UserChartClick(INTRADAY);
  await answer(0, minutes(0, 0, 4, 0));
  expect(model.OHLC_Data.map(({ Close }) => Close)).toEqual([4]);
  model.UserChartClick(HISTORIC, 5);
  await answer(1, days(2, `IntradayTick${1_308_528_000 + 2 * DAY}|0|0|0|0|0\r\n`));
  expect(model.OHLC_Data.map(({ Close }) => Close)).toEqual([2, 1]);
});

test('An answer that comes late fills its own range and never shows under another', async () => {
  const model = chart();
  model.UserChartClick(INTRADAY);
  model.UserChartClick(HISTORIC, 1300);
  model.UserChartClick(HISTORIC, 5);
  await answer(0, minutes(1, 2));
  await answer(1, days(1300));
  expect([model.state, model.OHLC_Data]).toEqual(['loading', []]);
  await answer(2, days(5));
  expect(model.OHLC_Data.map(({ Open }) => Open)).toEqual([5, 4, 3, 2, 1]);
  model.UserChartClick(HISTORIC, 1300);
  expect(model.OHLC_Data).toHaveLength(1300);
  expect(asked).toHaveLength(3);
});

test('A lost answer, none and a damaged one are told apart, and the range can be tried again', async () => {
  const model = chart();
  model.UserChartClick(HISTORIC, 30);
  await answer(0);
  expect(model.state).toBe('failed');
  model.UserChartClick(HISTORIC, 30);
  expect(model.state).toBe('loading');
  await answer(1, bytes(''));
  expect(model.state).toBe('empty');
  model.UserChartClick(INTRADAY);
  await answer(2, bytes('[{"Date'));
  expect(model.state).toBe('empty');
  expect(takeFailures()).toHaveLength(1);
});

test.each([
  { why: 'midnight', seconds: 1_313_625_600 - 0, locator: '100', open: 123.45 },
  { why: 'just before the next one', seconds: 1_313_625_600 + DAY - 1, locator: '10000', open: 1.2345 },
  { why: 'a scrip without a locator', seconds: 1_313_625_600, locator: '0', open: 123.45 },
])('Days stand on their own day in every zone: $why', async ({ seconds, locator, open }) => {
  const { TZ } = process.env;
  for (const zone of ['Asia/Kolkata', 'America/Los_Angeles', 'Pacific/Auckland']) {
    process.env['TZ'] = zone;
    const model = chart({ DecimalLocator: locator });
    answers = [];
    model.UserChartClick(HISTORIC, 5);
    const today = `IntradayTick${seconds + DAY}|12345|12400|12300|12350|9\r\n`;
    await answer(0, bytes(`${seconds}=12345,50,25,30,1000\r\n${today}`));
    expect(model.OHLC_Data.map((bar) => [bar.Date, bar.Open])).toEqual([
      ['2021-08-18', open],
      ['2021-08-17', open],
    ]);
  }
  if (TZ === undefined) delete process.env['TZ'];
  else process.env['TZ'] = TZ;
});
