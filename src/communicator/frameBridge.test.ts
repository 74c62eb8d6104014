// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Global } from '../Common/Global';
import { fn_User } from '../Common/User';
import { fn_JSComm } from './frameBridge';
import type { SocketChannelId } from './heartbeat';

const told: string[] = [];
const gaveUp = vi.fn();
let bridge: fn_JSComm;

Global.pubsub.subscribe('OLRES', (_, { MsgCode, MsgData }) => told.push(`${MsgCode}: ${MsgData}`));

function open(prices: SocketChannelId): void {
  Global.User = Object.assign(new fn_User(), { MULTIQC: prices === 'Broadcast' ? 'ON' : 'OFF' });
  bridge = new fn_JSComm({ prices, gaveUp });
}

function page(...packets: string[]): void {
  for (const packet of packets) Global.pubsub.publish('FlashResponse', `63=DX3.0|${packet}`);
  vi.advanceTimersByTime(10);
}

beforeEach(() => {
  vi.useFakeTimers();
  told.length = 0;
});
afterEach(() => {
  bridge.Deinitilize();
  vi.useRealTimers();
});

test.each<[SocketChannelId, string, string]>([
  ['Broadcast', '64=SD|T=1', ': Order updates disconnected'],
  ['Broadcast', '64=RC|T=3', 'RC: Order updates disconnected. Incorrect proxy UserID or Password'],
  ['Broadcast', '64=RC|T=2', 'RC: Live prices disconnected'],
  ['Interactive', '64=SD|T=1', ': Socket disconnected'],
  ['Interactive', '64=RC|T=1', 'RC: Could not connect to live prices'],
  ['Interactive', '64=UL|T=No plug-in', 'UL: No plug-in'],
  ['Broadcast', '64=102|70=1|T=2', '102:  Broadcast Connected'],
])('With prices from the %s server the page tells %s', (prices, packet, notification) => {
  open(prices);
  page(packet);
  expect(told).toEqual([notification]);
  expect(gaveUp).not.toHaveBeenCalled();
});

test('Prices are polled when no server is reached any more, or none can be', () => {
  open('Broadcast');
  page('64=MC|T=2', '64=UL|T=No plug-in', '64=RC|T=2');
  expect(gaveUp.mock.calls).toEqual([['Broadcast'], ['Broadcast']]);
});

test('Nobody but the page speaks for the servers', () => {
  open('Broadcast');
  const frame = document.querySelector('iframe')!;
  const say = (source: Window | null, origin: string, data: unknown) => {
    window.dispatchEvent(new MessageEvent('message', { source, origin, data }));
    vi.advanceTimersByTime(10);
  };
  const { origin } = new URL(frame.src);
  const alert = '63=DX3.0|64=907|325=News|19=Sell';
  say(window, origin, alert);
  say(frame.contentWindow, 'https://other.example', alert);
  say(frame.contentWindow, origin, { text: alert });
  expect(told).toEqual([]);
  say(frame.contentWindow, origin, alert);
  expect(told).toHaveLength(1);
});
