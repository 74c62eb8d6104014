import { Global } from '../Common/Global';
import { numberOr } from '../Common/numbers';
import type { fn_QCParser } from './requestTexts';

export type SocketChannelId = 'Interactive' | 'Broadcast';

export const HEARTBEAT_MS = 60_000;

/** How often a server of prices is asked whether it is there; 0: never. */
export const heartbeatMs = (): number =>
  numberOr(Global.dConfigMaster['APP_HEARTBEAT_REQUEST_TIMER_VALUE'] || HEARTBEAT_MS, 0);

/** Servers end a session that says nothing. What the interactive one hears is written once a connection. */
export function startHeartbeat(
  id: SocketChannelId,
  parser: fn_QCParser,
  send: (text: string) => void,
): ReturnType<typeof setInterval> | undefined {
  const keepAlive = id === 'Interactive' ? parser.CreateKeepAliveRequest() : undefined;
  const ms = keepAlive ? numberOr(Global.dConfigMaster['KEEPALIVE_TIMER_VALUE'], 0) : heartbeatMs();
  if (ms <= 0) return undefined;
  return setInterval(() => send(keepAlive ?? parser.CreateAppHeartBeatRequest()), ms);
}
