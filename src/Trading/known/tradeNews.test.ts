import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { forgetSession } from '../../Common/atSessionEnd';
import { Global } from '../../Common/Global';
import { fn_AppInfoResponse, fn_OnlineResponse } from '../../communicator/records';
import { afterGap, afterNews, afterTrades } from './tradeNews';

/** Seconds since the test began. */
let asked: number[] = [];
let start: number;
let end = () => {};
const ask = () => void asked.push(Math.round((performance.now() - start) / 100) / 10);

beforeEach(() => {
  vi.useFakeTimers();
  start = performance.now();
  asked = [];
});
afterEach(() => {
  end();
  forgetSession();
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
});

const tell = (MsgCode: string) =>
  Global.pubsub.deliver('OLRES', Object.assign(new fn_OnlineResponse(), { MsgCode }));
const connection = (AppChannelStatus: string) =>
  Global.pubsub.deliver('AIRES', Object.assign(new fn_AppInfoResponse(), { AppChannelStatus }));

test('Whoever opens a book right after the news of an order asks once more when the book knows them', () => {
  tell('122');
  vi.advanceTimersByTime(1000);
  end = afterNews(ask);
  const endTrades = afterTrades(() => asked.push(-1));
  vi.advanceTimersByTime(60_000);
  expect(asked).toEqual([3.5]);
  endTrades();
});

test('A burst of trades costs two questions, the later one after the last trade', () => {
  end = afterTrades(ask);
  for (let trade = 0; trade < 9; trade++) {
    tell('124');
    vi.advanceTimersByTime(40);
  }
  vi.advanceTimersByTime(10_000);
  expect(asked).toEqual([0.5, 3.5]);
  tell('124');
  end();
  vi.advanceTimersByTime(10_000);
  expect(asked).toHaveLength(2);
});

test('As long as nothing tells of orders they are asked for ever more seldom, and soon again after a new one', async () => {
  end = afterGap(ask);
  connection('Disconnected');
  await vi.advanceTimersByTimeAsync(200_000);
  expect(asked).toEqual([3.5, 10.5, 24.5, 52.5, 108.5, 168.5]);
  asked = [];
  Global.pubsub.deliver('OEREQ', {});
  connection('Connected');
  await vi.advanceTimersByTimeAsync(300_000);
  expect(asked).toEqual([203.5]);
});
