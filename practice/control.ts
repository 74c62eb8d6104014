import type { PracticeBroker } from './broker';
import { segmentIds } from './scrips';
import { setMarketState } from './services/market';

const SOCKET_SETTINGS = [
  ...(['silent', 'empty', 'refusing', 'stalling', 'delay', 'breaking', 'beating'] as const),
  ...(['framing', 'compressed'] as const),
];

/**
 * The broker's test bench over HTTP, for whoever has no hold of the broker itself: a browser, curl, a phone.
 *
 *     POST /practice/behave   {"method": "Login", "delay": 800, "answer": "error", "times": 1}
 *     POST /practice/sockets  {"channel": "interactive", "silent": true, "framing": "cut"} or {..., "cut": true}
 *     POST /practice/push     {"text": "64=109|451=7", "channel": "all", "userId": "ASHA01"}
 *     POST /practice/time     {"now": "2026-03-10T10:00:00+05:30"}
 *     POST /practice/night    {"changes": [{"segment": 1, "token": 1001, "symbol": "ABCNEW"}]}: the books of the next day
 *     POST /practice/market   {"state": "2", "segment": 1}: 2 after-market orders only, 1 open; no segment, all
 *     POST /practice/copies   {"are": "answered"}: what a browser sends again; or "refused", or "taken" as another request
 *     POST /practice/reset    takes every behaviour back
 *     GET  /practice/received?method=Login
 */
export function control(broker: PracticeBroker, verb: string, url: URL, body: string): unknown {
  const action = `${verb} ${url.pathname.slice('/practice/'.length)}`;
  const given = body ? JSON.parse(body) : {};
  switch (action) {
    case 'POST behave': {
      const { method = '*', ...behaviour } = given;
      broker.behave(method, behaviour);
      break;
    }
    case 'POST sockets': {
      const { channel, cut, ...settings } = given;
      const socket = channel === 'broadcast' ? broker.broadcast : broker.interactive;
      for (const name of SOCKET_SETTINGS)
        if (name in settings) Object.assign(socket, { [name]: settings[name] });
      if (cut) socket.cut();
      break;
    }
    case 'POST push':
      broker.push(given.text, given.channel, given.userId);
      break;
    case 'POST time':
      broker.setTime(given.now);
      break;
    case 'POST night':
      broker.world.night(
        (given.changes ?? []).map(({ segment, token, ...change }: Record<string, string>) => ({
          scrip: broker.world.scrip(segment, token)!,
          ...change,
        })),
      );
      break;
    case 'POST market':
      for (const segment of given.segment ? [Number(given.segment)] : segmentIds)
        setMarketState(broker.world, segment, given.state);
      break;
    case 'POST copies':
      broker.copies.treat(given.are);
      break;
    case 'POST reset':
      broker.behaveWell();
      break;
    case 'GET received':
      return broker.received(url.searchParams.get('method') ?? undefined);
    default:
      return undefined;
  }
  return { done: true };
}
