import { afterEach, expect, test, vi } from 'vitest';
import { seededRandom } from '../../practice/random';
import { type Behaviour, refusal, type Scrip } from '../../practice/types';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { openChannel } from './fixture';
import type { fn_MultiTouchLineResponse } from './records';
import { fn_MultiTouchLineRequest } from './requests';

/** DAYS=1000 FROM=7 npx vitest run randomDay */
const { DAYS = 6, FROM = 1 } = process.env;
const days = Array.from({ length: Number(DAYS) }, (_, day) => Number(FROM) + day);

const channel = openChannel();
const { setTimeout: wait } = globalThis;
const TURNS = 10;
const EVENTS = 12;

/** So old a price may be unless the client reads that prices stand still. */
const OLDEST = 20;
/** What he reads changes a moment before or after the prices. */
const MOMENT = 10;

interface Price {
  scrip: Scrip;
  first: number;
  /** When what he sees was true. */
  shown: number;
  followedAt: number;
}

let random: () => number;
const one = <Value>(...values: readonly Value[]): Value => values[Math.floor(random() * values.length)]!;

afterEach(() => {
  vi.advanceTimersByTime(5);
  vi.useRealTimers();
  vi.restoreAllMocks();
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

test.each(days.map((day) => [day, day % 3 === 1 ? 'one server' : 'two servers']))(
  'Random day %i with %s: no price is older than the client is told',
  async (seed, servers) => {
    random = seededRandom(Number(seed));
    const spread = seededRandom(Number(seed));
    vi.spyOn(Math, 'random').mockImplementation(spread);
    const { broker } = channel;
    const { world } = broker;
    const isTwo = servers === 'two servers';
    Object.assign(Global.dConfigMaster, {
      AUTOREFRESH_TIMER_VALUE: '10000',
      SOCKET_RECONNECTION_TIME_VALUE: '5000',
      KEEPALIVE_TIMER_VALUE: '30000',
    });
    vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearTimeout', 'clearInterval'] });

    const log: string[] = [];
    let now = 0;
    let isAsleep = false;
    let awakeAt = 0;
    let notice = '';
    let toldAt = 0;
    /** In a list, with its depth, as a last price alone, and one that he looks at now and then. */
    const prices = world.scrips
      .filter(({ segment }) => segment === 1)
      .slice(0, 4)
      .map((scrip) => ({ scrip, first: world.quote(scrip).last, shown: 0, followedAt: 0 }));
    const [listed, deep, last, sometimes] = prices as [Price, Price, Price, Price];
    const token = Global.pubsub.subscribe('MTLRES', (_topic, { LTP, Scrip }: fn_MultiTouchLineResponse) => {
      const price = prices.find(({ scrip }) => scrip.token === String(Scrip?.Token));
      if (price)
        price.shown = Math.round((Number(LTP) * price.scrip.locator - price.first) / price.scrip.tick);
    });

    const answers = async () => {
      await new Promise((done) => wait(done, 2));
      for (let turn = 0; turn < TURNS; turn++) await new Promise((done) => setImmediate(done));
    };

    /** Each price moves each second by a tick: what is shown says when it was true. */
    const passes = async (seconds: number) => {
      for (let second = 0; second < seconds; second++) {
        now++;
        for (const { scrip, first } of prices) world.trade(scrip, first + now * scrip.tick, 1);
        vi.advanceTimersByTime(1000);
        await answers();
        if (notice !== (Global.LiveNotice ?? '')) {
          notice = Global.LiveNotice ?? '';
          log.push(`${now}: "${notice}"`);
          toldAt = now;
        }
        if (isAsleep || notice.includes('stand still')) continue;
        const isPolled = notice.includes('Prices');
        if (now - toldAt <= (isPolled ? OLDEST : MOMENT)) continue;
        for (const { scrip, shown, followedAt } of prices) {
          const age = Math.min(now - shown, now - awakeAt, now - followedAt);
          expect(age, `${log.join('\n')}\n${now}: ${scrip.symbol} of ${shown}`).toBeLessThanOrEqual(OLDEST);
        }
      }
    };

    /** What happens next finds a connection, an answer or a pause at any stage. */
    const moment = async () => {
      for (let tenths = Math.floor(random() * 10); tenths > 0; tenths--) {
        vi.advanceTimersByTime(100);
        for (let turn = Math.floor(random() * TURNS); turn > 0; turn--)
          await new Promise((done) => setImmediate(done));
      }
    };

    const look = (isLooking: boolean) => {
      channel.follow(isLooking ? 1 : 2, sometimes.scrip.token);
      sometimes.followedAt = isLooking ? now : Number.POSITIVE_INFINITY;
    };

    /**
     * Whatever ends the connection of the orders in silence ends that of the prices, too: it stands as well. A single one
     * that has long brought none is missed by nobody.
     */
    const canBeLost = () => (isTwo ? broker.broadcast.connections > 0 : !notice.includes('Prices'));

    const hears = async () => {
      channel.forget();
      broker.push(`64=122|1=1|7=22|31=ABC|11=1|12=10|18=5|28=${now}|20=10|72=1|368=D`);
      await passes(2);
      const isTold = channel.on('OLRES').includes('122') || notice.includes('Order updates');
      expect(isTold, `${log.join('\n')}\n${now}: nothing is told of orders`).toBe(true);
    };

    channel.logIn(isTwo);
    channel.follow(1, listed.scrip.token, deep.scrip.token);
    channel.followDepth(1, deep.scrip.token);
    Global.pubsub.publish(
      'LTLREQ',
      Object.assign(new fn_MultiTouchLineRequest(), {
        OperationType: 1,
        ScripList: [{ MktSegId: 1, Token: last.scrip.token }],
      }),
    );
    look(true);
    await passes(20);
    for (let event = 0; event < EVENTS; event++) {
      const name = one(...(Object.keys(LOSSES) as (keyof typeof LOSSES)[]));
      const both = [broker.interactive, broker.broadcast];
      const isSilent = ['lost', 'silent', 'empty'].includes(name);
      const sockets = one([broker.broadcast], both, isTwo && isSilent ? both : [broker.interactive]);
      if (isSilent && !canBeLost()) sockets.splice(0, 2, broker.broadcast);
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
      if (random() < 0.3) look(sometimes.followedAt > now);
      answersAgain?.();
      for (const end of ends) end?.();
      log.push(`${now}: healthy`);
      // he comes back at any moment of a reconnection
      await passes(Math.floor(random() * 15));
      await moment();
      if (isAsleep) {
        log.push(`${now}: comes back`);
        isAsleep = false;
        awakeAt = now;
        Global.pubsub.publish('APPRESUME');
        await moment();
        const again = one(0, 0, 1, 2, 4);
        await passes(again);
        if (again > 0 && canBeLost()) {
          log.push(`${now}: both lost once more`);
          for (const socket of both) socket.lose();
        }
      }
      const quiet = one(0, 1, 5, 20, 120, 120);
      await passes(quiet);
      if (quiet === 120) await hears();
    }
    await passes(150);
    const ages = prices.map(({ shown, followedAt }) => (followedAt > now ? 0 : now - shown));
    expect([notice, Math.max(...ages) <= 1], log.join('\n')).toEqual(['', true]);
    await hears();
    Global.pubsub.unsubscribe(token);
  },
);
