import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { deflateSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type PracticeBroker, startBroker } from '../../practice/broker';
import { reply } from '../../practice/types';
import { takeFailures } from '../../tests/setup';
import { Global } from '../Common/Global';
import { fn_HashTable } from '../Common/HashTable';
import { fn_User } from '../Common/User';
import type { fn_MostActiveScrip, fn_TopGainerScrip } from '../communicator/records';
import {
  fn_MostActiveRequest,
  fn_MultiTouchLineRequest,
  fn_TopGainerRequest,
} from '../communicator/requests';
import { marketData } from './marketData';

let broker: PracticeBroker;
let keyFolder: string;

beforeAll(async () => {
  keyFolder = mkdtempSync(join(tmpdir(), 'market-'));
  broker = await startBroker({ keyFolder });
  Global.URL_TRADINGWCF = `${broker.address}/TradingJSONWCF.svc/`;
  Global.URL_TESSVALWCF = `${broker.address}/TessvalJSONWCF.svc/`;
  Global.User.LoginMode = 1;
});
afterAll(async () => {
  await broker.stop();
  rmSync(keyFolder, { recursive: true });
});

test('A guest gets quotes on request, as if they were live', async () => {
  const quotes: string[] = [];
  Global.pubsub.subscribe('MTLRES', (_, quote) => quotes.push(`${quote.Scrip?.Token} ${quote.LTP}`));
  const [scrip] = broker.world.scrips;
  const request = new fn_MultiTouchLineRequest();
  request.OperationType = 1;
  request.ScripList = [{ MktSegId: scrip!.segment, Token: scrip!.token }];
  marketData.sendTouchLineRequest(request);
  const price = (broker.world.quote(scrip!).last / scrip!.locator).toFixed(2);
  await vi.waitFor(() => expect(quotes).toEqual([`${scrip!.token} ${price}`]));
});

test('Gainers, losers and the most active scrips', async () => {
  const lists: [string, (fn_TopGainerScrip | fn_MostActiveScrip)[]][] = [];
  Global.pubsub.subscribe('TGLRES', (_, { ResponseType, TopGainerData }) =>
    lists.push([ResponseType ?? '', TopGainerData]),
  );
  Global.pubsub.subscribe('MASRES', (_, { MostActiveData }) => lists.push(['active', MostActiveData]));
  const asked = { SegmentId: 1, NoOfRecords: '5' };
  const losers = Object.assign(new fn_TopGainerRequest(), asked, { BroadcastReqType: '2' });
  marketData.sendTopGainerLoserRequest(losers);
  marketData.sendMostActiveRequest(
    Object.assign(new fn_MostActiveRequest(), asked, { BroadcastReqType: '1' }),
  );
  await vi.waitFor(() => expect(lists).toHaveLength(2));
  lists.sort(([a], [b]) => (a < b ? -1 : 1));
  expect(lists.map(([kind]) => kind)).toEqual(['2', 'active']);
  const losses = lists[0]![1].map((row) =>
    Number((row as fn_TopGainerScrip).PercentChanged?.replace(' ', '')),
  );
  expect(losses).toEqual(losses.toSorted((a, b) => a - b));
  expect(lists[1]![1][0]?.ScripDetail).toMatchObject({
    ExchangeName: 'NSE',
    InstrumentName: 'EQUITIES',
    Series: 'EQ',
  });
});

test('The look-up asks within the client’s segments and always answers', async () => {
  const search = (text: string) =>
    new Promise<string | undefined>((settle) => {
      marketData.loadSymbolLookUpData(settle, 7, text, 'EQUITY', 'CASH');
    });
  const { symbol } = broker.world.scrips.find((scrip) => scrip.segment === 1)!;
  const sent = () => broker.received('GetSymbolLookUpApps').at(-1)?.text;

  await search(`${symbol}|7=/`);
  expect(sent()).toBe(`5015=HTML5|1=EQUITY|43=CASH|31=${symbol}7|32=7`);

  Global.User = Object.assign(new fn_User(), { QCToken: 'T', ExchangeAllowedSegment: 9 });
  expect((await search(symbol))?.split('|')[1]).toBe(symbol);
  expect(sent()).toContain('|7=9|32=7');
  Global.User.ClientfacilityDic = new fn_HashTable();
  Global.User.ClientfacilityDic.Add('MOBILE', { Type: 'MOBILE', nBitValue: '1', nAllowedSegment: '8' });
  expect((await search(symbol))?.split('|')[25]).toBe('8');

  const lost = () => Promise.reject(new Error('Failed to fetch the module'));
  vi.doMock('../Trading/tradingMethods', lost);
  expect(await search(symbol)).toBeUndefined();
  expect(takeFailures()).toHaveLength(1);
  vi.doUnmock('../Trading/tradingMethods');

  broker.behave('GetSymbolLookUpApps', { answer: 'error' });
  expect(await search(symbol)).toBeUndefined();
});

test('Indices and charts that no screen asks for yet', async () => {
  const values: unknown[] = [];
  Global.pubsub.subscribe('INDEXINFORES', (_, index) => values.push(index));
  const { segment, token } = broker.world.indices[0]!.scrip;
  marketData.sendIndicesSubscriptionRequest({ Data: `1=${segment}$7=${token}|230=1` });
  marketData.sendIndicesDetailsRequest({ SegmentId: segment });
  await vi.waitFor(() => expect(values).toHaveLength(1));
  await broker.receives('ProcessCommRequest', ({ fields }) => fields['64'] === '224');

  const ByteData = [...deflateSync('bars')];
  broker.behave('GetChartDataApps', { answer: reply('', { ByteData }) });
  const bars = await new Promise((settle) => void marketData.loadChartData(settle, '1001', 1, 2));
  expect(bars).toBe('bars');
  expect(broker.received('GetChartDataApps')[0]!.text).toMatch(/^1=1\|7=1001\|.*\|22=2\|.*\|5015=\w*$/);
});

test('Content of the broker, or the news that there is none', async () => {
  broker.behave('GetAboutUsDetailsApps', {
    answer: { ResponseStatus: true, ResponseString: '<p>Us</p>', ResponseCode: '' },
    times: 1,
  });
  const load = () =>
    new Promise((settle) => {
      marketData.loadAboutUsDetails(
        (reply) => settle(reply.ResponseString),
        () => settle('failed'),
      );
    });
  expect(await load()).toBe('<p>Us</p>');
  broker.behave('GetAboutUsDetailsApps', { answer: 'malformed' });
  expect(await load()).toBe('failed');
});

test('A list names its request, and one that does not come ends it', async () => {
  const answered: unknown[] = [];
  Global.pubsub.subscribe('TGLRES', (_, { Request }) => answered.push(Request));
  const ask = () => {
    const request = Object.assign(new fn_TopGainerRequest(), { SegmentId: 1, unanswered: vi.fn() });
    marketData.sendTopGainerLoserRequest(request);
    return request;
  };
  const request = ask();
  await vi.waitFor(() => expect(answered).toEqual([request]));
  for (const answer of ['error', reply('No such list')] as const) {
    broker.behave('ProcessCommRequest', { answer, times: 1 });
    const { unanswered } = ask();
    await vi.waitFor(() => expect(unanswered).toHaveBeenCalledOnce());
  }
  expect(answered).toHaveLength(1);
  expect(request.unanswered).not.toHaveBeenCalled();
});
