import { afterEach, expect, test, vi } from 'vitest';
import { seededRandom } from '../../practice/random';
import { type Behaviour, refusal } from '../../practice/types';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { openChannel } from './fixture';
import type { fn_MultiTouchLineResponse } from './records';

const channel = openChannel();
const { setTimeout: wait } = globalThis;
const TURNS = 10;
const EVENTS = 12;

/** So old a price may be that nobody has told is old: a connection that has died in silence is missed by then. */
const LIVE = 55;
/** The same for one that is "refreshed at intervals". */
const POLLED = 20;
/** What he reads changes a moment before or after the prices. */
const MOMENT = 10;

let random: () => number;
const one = <Value>(...values: readonly Value[]): Value => values[Math.floor(random() * values.length)]!;

afterEach(() => {
  vi.advanceTimersByTime(5);
  vi.useRealTimers();
  ScenaGlobal.isNetworkAvailable = true;
});

function switchNetwork(online: boolean): void {
  ScenaGlobal.isNetworkAvailable = online;
  Global.pubsub.publish('NW:SWITCH', online);
}

/** What may happen to a connection, each with its end. */
const LOSSES = {
  cut: (socket) => socket.cut(),
  lost: (socket) => socket.lose(),
  refused(socket) {
    socket.refusing = true;
    socket.cut();
    return () => {
      socket.refusing = false;
    };
  },
  silent(socket) {
    socket.silent = true;
    return () => {
      socket.silent = false;
    };
  },
  empty(socket) {
    socket.lose();
    socket.empty = true;
    return () => {
      socket.empty = false;
    };
  },
  stalled(socket) {
    socket.stalling = true;
    socket.cut();
    return () => {
      socket.stalling = false;
      socket.cut();
    };
  },
} satisfies Record<string, (socket: typeof channel.broker.interactive) => unknown>;

test.each([
  [1, 'one server'],
  [2, 'two servers'],
  [3, 'two servers'],
  [4, 'one server'],
  [5, 'two servers'],
  [6, 'two servers'],
])('Random day %i with %s: no price is older than the client is told', async (seed, servers) => {
  random = seededRandom(seed);
  const { broker } = channel;
  const { world } = broker;
  const isTwo = servers === 'two servers';
  const scrip = world.scrips.find(({ segment }) => segment === 1)!;
  Object.assign(Global.dConfigMaster, {
    AUTOREFRESH_TIMER_VALUE: '10000',
    SOCKET_RECONNECTION_TIME_VALUE: '5000',
    KEEPALIVE_TIMER_VALUE: '30000',
  });
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearTimeout', 'clearInterval'] });

  const log: string[] = [];
  let now = 0;
  let shown = 0;
  let isAsleep = false;
  let awakeAt = 0;
  let notice = '';
  let toldAt = 0;
  const first = world.quote(scrip).last;
  const token = Global.pubsub.subscribe('MTLRES', (_topic, { LTP }: fn_MultiTouchLineResponse) => {
    shown = Math.round((Number(LTP) * scrip.locator - first) / scrip.tick);
  });

  /** The price moves each second by a tick: what is shown says when it was true. */
  const passes = async (seconds: number) => {
    for (let second = 0; second < seconds; second++) {
      world.trade(scrip, first + ++now * scrip.tick, 1);
      vi.advanceTimersByTime(1000);
      await new Promise((done) => wait(done, 2));
      for (let turn = 0; turn < TURNS; turn++) await new Promise((done) => setImmediate(done));
      if (notice !== (Global.LiveNotice ?? '')) {
        notice = Global.LiveNotice ?? '';
        log.push(`${now}: "${notice}"`);
        toldAt = now;
      }
      if (isAsleep || notice.includes('stand still')) continue;
      const isPolled = notice.includes('Prices');
      if (now - toldAt <= (isPolled ? POLLED : MOMENT)) continue;
      const age = Math.min(now - shown, now - awakeAt);
      expect(age, `${log.join('\n')}\n${now}: age ${now - shown}`).toBeLessThanOrEqual(
        isPolled ? POLLED : LIVE,
      );
    }
  };

  channel.logIn(isTwo);
  channel.follow(1, scrip.token);
  await passes(20);
  const back = () => {
    isAsleep = false;
    awakeAt = now;
    Global.pubsub.publish('APPRESUME');
  };
  for (let event = 0; event < EVENTS; event++) {
    const name = one(...(Object.keys(LOSSES) as (keyof typeof LOSSES)[]));
    const both = [broker.interactive, broker.broadcast];
    // whatever ends the connection of the orders in silence ends that of the prices, too
    const isSilent = ['lost', 'silent', 'empty'].includes(name);
    const sockets = one([broker.broadcast], both, isTwo && isSilent ? both : [broker.interactive]);
    log.push(`${now}: ${name} ${sockets.map(({ channel: id }) => id)}`);
    const ends = sockets.map((socket) => LOSSES[name](socket) as (() => void) | undefined);
    const answersAgain =
      random() < 0.2
        ? broker.behave(
            'ProcessCommRequest',
            one<Behaviour>({ answer: 'error' }, { answer: refusal('Busy') }),
          )
        : undefined;
    const act = one('sleep', 'sleep', 'network', 'another network', 'none');
    await passes(one(1, 3, 10, 30, 60));
    if (act === 'sleep') {
      log.push(`${now}: sleeps`);
      isAsleep = true;
      Global.pubsub.publish('APPSUSPEND');
      await passes(one(1, 3, 8, 20));
    } else if (act === 'network') {
      log.push(`${now}: no network`);
      switchNetwork(false);
      await passes(one(1, 10));
      switchNetwork(true);
    } else if (act === 'another network') {
      log.push(`${now}: another network`);
      for (const socket of [broker.interactive, broker.broadcast]) socket.lose();
      switchNetwork(true);
    }
    answersAgain?.();
    for (const end of ends) end?.();
    log.push(`${now}: healthy`);
    // he comes back at any moment of a reconnection
    await passes(Math.floor(random() * 15));
    if (isAsleep) {
      log.push(`${now}: comes back`);
      back();
    }
    await passes(one(1, 5, 20, 120));
  }
  await passes(150);
  expect([notice, now - shown <= 1], log.join('\n')).toEqual(['', true]);
  channel.forget();
  broker.push('64=122|1=1|7=22|31=ABC|11=1|12=10|18=5|20=10|72=1|368=D');
  await passes(2);
  expect(channel.on('OLRES'), log.join('\n')).toContain('122');
  Global.pubsub.unsubscribe(token);
});
