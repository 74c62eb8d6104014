import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { beforeEach, expect, test } from 'vitest';
import { Global } from '../Common/Global';
import { fn_User } from '../Common/User';
import { messagesOf } from './frames';
import { ProcessIndexDetailsResponse, ProcessIndexInfoResponse } from './indices';
import {
  ProcessBestFiveResponse,
  ProcessBestFiveResponseForMW,
  ProcessLTPMultiTouchLineResponse,
  ProcessMultiTouchLineResponse,
  ProcessTERResponse,
} from './quotes';
import { RequestStore } from './requestStore';
import { ResponseStore } from './responseStore';
import { fn_Scrip } from './scrip';
import { ProcessTradeTickerResponse } from './ticker';

const head = '63=DX3.0|64=209|65=300|66=2026-03-10 101530|';
const quote = `${head}1=1|7=22|399=100|8=245050|54=1.254|9=10|73=2026-03-10 101529|74=2026-03-10 101530|2=150|3=245045|5=0|6=0|79=1823341|76=242030|80=244012`;

function spread(kind: string): fn_Scrip {
  const scrip = new fn_Scrip();
  scrip.ScripDet.MktSegId = 2;
  scrip.ScripDet.Token = '9';
  scrip.Spread = kind;
  return scrip;
}

beforeEach(() => {
  Global.User = new fn_User();
  Global.IsGuestUser = false;
  RequestStore.ClearStore();
  ResponseStore.clearPrices();
  RequestStore.GetTouchLineScripList(1, [
    { MktSegId: 1, Token: '22' },
    { MktSegId: 13, Token: 5 },
  ]);
  RequestStore.GetLTPTouchLineScripList(1, [{ MktSegId: 13, Token: '5' }]);
});

test('A touchline becomes the quote of its scrip, and later ones change that record', () => {
  const record = ProcessMultiTouchLineResponse(`${quote}|75=242500|93=0|499=1-2`);
  expect(record).toEqual({
    Scrip: { MktSegId: 1, Token: '22', MapMktSegId: 1 },
    LUT: '2026-03-10 101530',
    LTT: '2026-03-10 101529',
    LTP: '2450.50',
    PercNetChange: '1.25',
    LTQ: 10,
    BuyQty: 150,
    BuyPrice: '2450.45',
    SellQty: '',
    SellPrice: '',
    ClosePrice: '2420.30',
    OpenPrice: '2425.00',
    HighPrice: 0,
    LowPrice: 0,
    Volume: 1823341,
    ATP: '2440.12',
    TotalBuyQty: 0,
    TotalSellQty: 0,
    LifeTimeHigh: '0.00',
    LifeTimeLow: 0,
    DecimalLocator: 100,
    PercOpenInt: '',
    PriceFormat: 2,
    TER: '',
  });
  const later = ProcessMultiTouchLineResponse(`${head}1=1|7=22|8=0|77=246000`);
  expect(later).toBe(record);
  expect(later).toMatchObject({ LTP: '0.00', OpenPrice: '2425.00', HighPrice: '2460.00', Volume: '' });
});

test.each([
  ['', '2450.50', 2],
  ['0', '2450.50', 2],
  ['1000', '245.050', 3],
  ['10000', '24.5050', 4],
])('A locator of "%s"', (locator, price, decimals) => {
  expect(ProcessMultiTouchLineResponse(`${quote}|399=${locator}`)).toMatchObject({
    LTP: price,
    PriceFormat: decimals,
  });
});

test('A last price has a record of its own', () => {
  const currency = `${head}1=13|7=5|399=10000000|74=2026-03-10 101530|76=834000000`;
  expect(ProcessLTPMultiTouchLineResponse(`${currency}|8=835000500`)).toMatchObject({
    LTP: '83.5001',
    ClosePrice: '83.4000',
    LTQ: 0,
  });
  expect(ProcessLTPMultiTouchLineResponse(`${currency}|8=0`)?.LTP).toBe('0.0000');
  expect(ResponseStore.GetTouchLineResponseObject({ MktSegId: 13, Token: '5' }, false)).toBeUndefined();
});

test('Only subscribed scrips have quotes, and for guests all', () => {
  const other = quote.replace('7=22', '7=23');
  expect(ProcessMultiTouchLineResponse(other)).toBeUndefined();
  Global.IsGuestUser = true;
  expect(ProcessMultiTouchLineResponse(other)?.LTP).toBe('2450.50');
});

const depthHead = `${quote.replace('64=209', '64=128')}|82=500|380=1 - 2`;
const levels = (side: number, ...rows: string[]) =>
  `|11=${side}${rows.map((row) => `|12=${row.replace('@', '$14=')}$37=3`).join('')}`;

test('Depth shows the levels of the latest message only', () => {
  const scrip = spread('');
  scrip.ScripDet.MktSegId = 1;
  scrip.ScripDet.Token = '22';
  RequestStore.GetBest5ScripList(1, scrip);
  const five = ['5@245045', '6@245040', '7@245035', '8@245030', '9@0'];
  const record = ProcessBestFiveResponse(depthHead + levels(1, ...five) + levels(2, ...five));
  expect(record?.BestFiveData[0]).toEqual({
    RowIndex: 0,
    sBid: '2450.45',
    sBidQty: '5',
    sBuyers: '3',
    sAsk: '2450.45',
    sAskQty: '5',
    sSellers: '3',
  });
  expect(record?.BestFiveData[4]).toMatchObject({ sBid: '-', sBidQty: '9' });
  expect(record).toMatchObject({
    LTP: '2450.50',
    LUT: '10:15:30 2026-03-10',
    Volume: '1823341',
    PercNetChg: '1.254',
    NetChangeInRs: '30.20',
    TotBuyQty: '',
    DPR: '1 - 2',
  });

  const two = levels(1, '5@245045', '6@245040') + levels(2, '5@245055');
  expect(ProcessBestFiveResponse(depthHead + two)).toBe(record);
  expect(record?.BestFiveData.map((row) => row.sBid)).toEqual(['2450.45', '2450.40', '', '', '']);
  expect(record?.BestFiveData.map((row) => row.sAsk)).toEqual(['2450.55', '-', '', '', '']);

  // at its lower limit a share has sellers alone
  ProcessBestFiveResponse(depthHead + levels(2, '5@245055', '6@245060'));
  expect(record?.BestFiveData.map((row) => row.sAsk)).toEqual(['2450.55', '2450.60', '', '', '']);
  expect(record?.BestFiveData.map((row) => row.sBid)).toEqual(['-', '-', '', '', '']);

  const touchline = ProcessBestFiveResponseForMW(depthHead + two);
  expect(touchline).toMatchObject({ BuyPrice: '2450.45', BuyQty: 5, SellPrice: '2450.55', SellQty: 5 });
});

test('A spread may cost less than nothing', () => {
  RequestStore.GetBest5ScripList(1, spread('1'));
  const message = `64=128|1=2|7=9|8=-250|76=-200|54=0|73=|74=${levels(1, '5@-250')}${levels(2, '5@0')}`;
  const record = ProcessBestFiveResponse(message);
  expect(record).toMatchObject({ LTP: '-2.5', ClosePrc: '-2', NetChangeInRs: '-0.50', LUT: '' });
  expect(record?.BestFiveData[0]).toMatchObject({ sBid: '-2.50', sAsk: '-' });
});

test.each(['-100.00', ' -100 '])('Before the first trade there is no change: %s', (change) => {
  RequestStore.GetBest5ScripList(1, spread(''));
  const message = `64=128|1=2|7=9|8=100|76=100|73=|74=|54=${change}`;
  expect(ProcessBestFiveResponse(message)).toMatchObject({ PercNetChg: '', NetChangeInRs: '0.00' });
});

test.each([
  ['26=21|7=1|27=995|41=990', { Scrip: { MktSegId: 3, Token: '1' }, IndexValue: '9.95', Trend: '+' }],
  ['26=1|7=26017|27=995|41=995', { IndexValue: '0.0995', ClosingIndexValue: 0.0995, Trend: '=' }],
  ['26=99|27=995|41=1000', { Scrip: { MktSegId: undefined, Token: '0' }, Trend: '-', OpenIndex: 0 }],
])('An index: %s', (fields, record) => {
  expect(ProcessIndexInfoResponse(`63=DX3.0|64=222|65=90|66=2026-03-10 101530|${fields}`)).toMatchObject(
    record,
  );
});

test('Index details stand in the last field', () => {
  const record = ProcessIndexDetailsResponse('64=225|1=1|100=IDX 50$27=2350000$99=1.25');
  expect(record).toMatchObject({ SegmentId: '1', IndexName: 'IDX 50', IndexValue: '2350000', LowPrice: '' });
});

test('A trade execution range is kept until the next one', () => {
  const range = ProcessTERResponse('64=155|1=2|7=77|499=1200-1300');
  expect(range?.TER).toBe('1200-1300');
  expect(ProcessTERResponse('64=155|1=2|7=77')).toBe(range);
  expect(range?.TER).toBe('1200-1300');
  expect(ProcessTERResponse('64=155|1=1|7=77|499=1200-1300')?.TER).toBe('');
});

test('The trade ticker tells on which side the last trade was', () => {
  const trade = '1=1|7=22|31=ABC|399=100|8=245050|3=245050|6=245055|9=10|74=2026-03-10 101530|80=245000';
  expect(ProcessTradeTickerResponse(trade)).toMatchObject({
    Exchange: 'NSE',
    LTP: '2450.50',
    LUT: '10:15:30',
    ATP: 2450,
    OrderSide: 'SELL',
  });
});

test('A quote keeps nothing of the frame that brought it', () => {
  setFlagsFromString('--expose-gc');
  const collect = runInNewContext('gc') as () => void;
  const tokens = Array.from({ length: 200 }, (_, token) => String(1000 + token));
  RequestStore.GetTouchLineScripList(
    1,
    tokens.map((Token) => ({ MktSegId: 1, Token })),
  );
  const rest = `${quote}|380=2180.00 - 2660.00|999=`.padEnd(90_000, 'x');
  collect();
  const before = process.memoryUsage().heapUsed;
  for (const token of tokens) {
    const frame = new TextEncoder().encode(`${rest.replace('7=22', `7=${token}`)}\x02`);
    for (const message of messagesOf(frame)) ProcessMultiTouchLineResponse(message);
  }
  collect();
  expect(process.memoryUsage().heapUsed - before).toBeLessThan(2_000_000);
});
