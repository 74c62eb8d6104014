import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Global } from '../Common/Global';
import { forgetMarketStatuses } from './marketStatusMessages';
import { ProcessPacketString } from './socketMessages';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function source(SocketChannelId: string) {
  let isFirst = true;
  const takesFirstStatus = () => {
    const first = isFirst;
    isFirst = false;
    return first;
  };
  return { SocketChannelId, takesFirstStatus, logOff: vi.fn() };
}

test('No market status overtakes another', () => {
  const statuses: string[] = [];
  const token = Global.pubsub.subscribe('MKTSTATUSRES', (_, { ResponseString }) => {
    statuses.push(ResponseString.slice(-1));
  });
  const interactive = source('Interactive');
  const broadcast = source('Broadcast');
  const status = (name: string) => `63=DX3.0|64=110|1=${name}`;

  ProcessPacketString(`63=DX3.0|64=102|70=1|${status('1')}`, interactive);
  ProcessPacketString(status('2'), interactive);
  ProcessPacketString(status('3'), broadcast);
  vi.advanceTimersByTime(1100);
  expect(statuses).toEqual(['1']);
  ProcessPacketString(status('4'), interactive);
  vi.advanceTimersByTime(10);
  expect(statuses).toEqual(['1', '2', '3', '4']);

  ProcessPacketString(status('5'), source('Interactive'));
  vi.advanceTimersByTime(4900);
  expect(statuses).toHaveLength(4);
  vi.advanceTimersByTime(200);
  expect(statuses).toHaveLength(5);

  ProcessPacketString(status('6'), source('Interactive'));
  forgetMarketStatuses();
  vi.runAllTimers();
  expect(statuses).toHaveLength(5);
  Global.pubsub.unsubscribe(token);
});
