import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { formatDate, inIndia } from '../Common/dates';
import { Global } from '../Common/Global';
import { ProcessPacketString } from './socketMessages';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const source = { SocketChannelId: 'Interactive', logOff: vi.fn() };

test('Orders leave by the newest state of the markets, also right after the log-on', () => {
  const statuses: string[] = [];
  const token = Global.pubsub.subscribe('MKTSTATUSRES', (_, { ResponseString }) => {
    statuses.push(ResponseString.slice(-1));
  });
  const status = (name: string) => `63=DX3.0|64=110|1=${name}`;
  ProcessPacketString(`63=DX3.0|64=102|70=1|${status('1')}`, source);
  ProcessPacketString(status('2'), source);
  vi.advanceTimersByTime(10);
  expect(statuses).toEqual(['1', '2']);
  Global.pubsub.unsubscribe(token);
});

test('The broker has the day and the time that its servers tell, also when the client sets his clock right', () => {
  Global.User.ServerDiff = '60';
  const now = () => formatDate(inIndia(), 'dd-mm-yyyy HH:MM:ss');
  const hears = (code: number, time: string) =>
    ProcessPacketString(`63=DX3.0|64=${code}|65=1|66=${time}|1=1`, source);

  vi.setSystemTime('2026-12-24T05:00:00Z');
  hears(102, '24-Dec-2026 235830');
  expect(now()).toBe('24-12-2026 23:59:30');
  vi.advanceTimersByTime(60_000);
  expect(now()).toBe('25-12-2026 00:00:30');
  expect(formatDate(inIndia(new Date()), 'HH:MM')).toBe('10:31');

  vi.setSystemTime('2026-12-24T18:31:00Z');
  hears(350, '25-Dec-2026 000000');
  expect(now()).toBe('25-12-2026 00:01:00');
  for (const time of ['', '0', '000000', '25-Dec-2026', '31-Foo-2026 101500', '24-Dec-2026 996000'])
    hears(110, time);
  expect(now()).toBe('25-12-2026 00:01:00');
  hears(110, '26-12-2026 000000');
  expect(now()).toBe('26-12-2026 00:01:00');
});
