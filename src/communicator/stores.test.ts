import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { takeFailures } from '../../tests/setup';
import { Global } from '../Common/Global';
import { notice } from './notices';
import { ProcessMultiTouchLineResponse } from './quotes';
import type { fn_MultiTouchLineResponse, fn_OnlineResponse } from './records';
import { RequestStore } from './requestStore';
import { ResponseStore } from './responseStore';
import { fn_Scrip, type Id } from './scrip';
import { ScripMap } from './scripMap';

const published: string[] = [];
for (const topic of ['MTLRES', 'TERRES', 'OLRES'] as const)
  Global.pubsub.subscribe(topic, (_, record: Partial<fn_MultiTouchLineResponse & fn_OnlineResponse>) => {
    published.push(`${topic} ${record.Scrip?.Token ?? record.MsgData ?? ''}`.trim());
  });

beforeEach(() => {
  vi.useFakeTimers();
  Global.IsGuestUser = false;
  RequestStore.ClearStore();
  ResponseStore.clearPrices();
  published.length = 0;
});
afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
});

const A = { MktSegId: 1, Token: '22' };
const B = { MktSegId: 1, Token: '33' };
const { GetTouchLineScripList } = RequestStore;

test('Only the first subscriber and the last to leave reach the server', () => {
  expect(GetTouchLineScripList(1, [A, A, B])).toEqual([A, B]);
  expect(GetTouchLineScripList('1', [{ MktSegId: '1', Token: 22 }])).toEqual([]);
  expect(GetTouchLineScripList(2, [A, { MktSegId: 2, Token: '22' }, B])).toEqual([
    expect.objectContaining(B),
  ]);
  expect(GetTouchLineScripList(3, [A])).toEqual([]);
  expect(RequestStore.SendTouchLineRequest(1).ScripList).toEqual([expect.objectContaining(A)]);
  expect(GetTouchLineScripList(2, [A, A])).toEqual([expect.objectContaining(A)]);
  expect(GetTouchLineScripList(2, [A])).toEqual([]);
});

test('A second subscriber gets the latest quote at once; a withdrawn scrip has none', () => {
  GetTouchLineScripList(1, [A]);
  ProcessMultiTouchLineResponse('64=209|1=1|7=22|8=100');
  GetTouchLineScripList(1, [A]);
  expect(published).toEqual([]);
  vi.runAllTimers();
  expect(published).toEqual(['MTLRES 22', 'TERRES']);
  GetTouchLineScripList(2, [A, A]);
  expect(ResponseStore.GetTouchLineResponseObject(A, false)).toBeUndefined();
  expect(ProcessMultiTouchLineResponse('64=209|1=1|7=22|8=100')).toBeUndefined();
});

test('A screen may change its key after subscribing', () => {
  const key = { ...A };
  GetTouchLineScripList(1, [key]);
  key.Token = '44';
  expect(GetTouchLineScripList(2, [A])).toEqual([expect.objectContaining(A)]);
});

test('Depth is counted scrip by scrip, and each one is renewed', () => {
  const scrips = ['22', '33'].map((Token) => {
    const scrip = new fn_Scrip();
    Object.assign(scrip.ScripDet, { MktSegId: 1, Token });
    return scrip;
  });
  const [first] = scrips as [fn_Scrip];
  const asked = [1, 1, 2, 2, 2].map((operation) => RequestStore.GetBest5ScripList(operation, first));
  expect(asked).toEqual([true, false, false, true, false]);
  for (const scrip of scrips) RequestStore.GetBest5ScripList(1, scrip);
  const renewed = RequestStore.SendBest5Requests(1).map((request) => request.Scrip.ScripDet.Token);
  expect(renewed).toEqual(['22', '33']);
});

test('Indices count as quotes only where the broker sends them so', () => {
  RequestStore.GetMoreIndicesScripList(1, [A]);
  expect(ProcessMultiTouchLineResponse('64=209|1=1|7=22|8=100')).toBeUndefined();
  Global.dConfigMaster['CONST_INDEXSUBSCRIPTION_MODE'] = '1';
  expect(ProcessMultiTouchLineResponse('64=209|1=1|7=22|8=100')).toBeDefined();
  delete Global.dConfigMaster['CONST_INDEXSUBSCRIPTION_MODE'];
});

test('A notification passes once', () => {
  const send = (text: string, time: string) =>
    ResponseStore.SendOnlineResponse(Object.assign(notice(text), { MsgTime: time }));
  send('Order  sent', '10:00:00');
  send('Order sent', '10:00:00 ');
  send('Order sent', '10:00:01');
  vi.runAllTimers();
  expect(published).toEqual(['OLRES Order  sent', 'OLRES Order sent']);
  // its time names no day
  vi.setSystemTime(Date.now() + 86_400_000);
  send('Order sent', '10:00:00');
  vi.runAllTimers();
  expect(published).toHaveLength(3);
});

test('A screen that breaks over one result keeps no other back', () => {
  const token = Global.pubsub.subscribe('OLRES', (_, { MsgData }) => {
    if (MsgData === 'first') throw new Error('No such row');
  });
  for (const text of ['first', 'second']) ResponseStore.SendOnlineResponse(notice(text));
  vi.runAllTimers();
  expect(published).toEqual(['OLRES second']);
  expect(takeFailures()).toHaveLength(1);
  Global.pubsub.unsubscribe(token);
});

test('Tokens as numbers and as texts', () => {
  const map = new ScripMap<string>();
  const at = (MktSegId: Id, Token: Id) => ({ MktSegId, Token });
  map.add(at(1, '22'), 'a');
  map.add(at(1, '022'), 'b');
  map.add(at(2, 22), 'c');
  map.add(at(1, 'X'), 'd');
  const found = [at('1', '22'), at(1, 22), at(1, '022'), at(2, '022'), at(1, 'X'), at(1, 'Y')];
  expect(found.map((scrip) => map.get(scrip))).toEqual(['a', 'a', 'b', 'c', 'd', undefined]);
  map.delete(at(1, '22'));
  expect(map.get(at(1, '022'))).toBe('b');
  expect(map.values()).toEqual(['b', 'c', 'd']);
});
