import type { BrowserContext } from 'playwright-core';
import type { PracticeBroker } from '../../practice/broker';
import { setMarketState } from '../../practice/services/market';
import type { Behaviour, SocketChannel } from '../../practice/types';

/** What goes wrong around a client, one thing at a time. */
interface Mood {
  name: string;
  /** Gives what ends it. */
  begin(broker: PracticeBroker, context: BrowserContext): (() => unknown) | undefined;
}

const answers = (behaviour: Behaviour): Mood => ({
  name: `answers ${JSON.stringify(behaviour)}`,
  begin: (broker) => broker.behave('*', behaviour),
});

const BOTH = ['interactive', 'broadcast'] as const;

/** A silent server holds its connections. */
const sockets = (
  setting: 'silent' | 'refusing' | 'stalling',
  names: readonly SocketChannel[] = BOTH,
): Mood => ({
  name: `${names.join(' and ')} ${setting}`,
  begin(broker) {
    const meant = names.map((name) => broker[name]);
    for (const socket of meant) socket[setting] = true;
    if (setting !== 'silent') for (const socket of meant) socket.cut();
    return () => {
      for (const socket of meant) {
        socket[setting] = false;
        // what was left without an answer is not answered later either
        if (setting === 'stalling') socket.cut();
      }
    };
  },
});

const market = (state: '0' | '2' | '4' | '5'): Mood => ({
  name: `market ${state}`,
  begin({ world }) {
    const segments = [...new Set(world.scrips.map(({ segment }) => segment))];
    for (const segment of segments) setMarketState(world, segment, state);
    return () => {
      for (const segment of segments) setMarketState(world, segment, '1');
    };
  },
});

/** Why the broker ends a session; without a reason the next call hears of it. */
const ends = (reason?: number): Mood => ({
  name: `session ends ${reason ?? ''}`,
  begin({ world }) {
    for (const session of [...world.sessions]) world.endSession(session, reason);
  },
});

export const MOODS: readonly Mood[] = [
  answers({ answer: 'error' }),
  answers({ answer: 'none', times: 3 }),
  answers({ answer: 'lost' }),
  answers({ answer: 'cut' }),
  answers({ answer: 'malformed' }),
  answers({ answer: 'expired', times: 2 }),
  answers({ delay: 400 }),
  answers({ delay: 2500 }),
  sockets('silent'),
  sockets('silent', ['broadcast']),
  sockets('silent', ['interactive']),
  sockets('refusing'),
  sockets('stalling'),
  {
    name: 'sockets cut',
    begin({ interactive, broadcast }) {
      interactive.cut();
      broadcast.cut();
    },
  },
  {
    name: 'no network',
    begin(_, context) {
      void context.setOffline(true);
      return () => context.setOffline(false);
    },
  },
  ends(),
  ends(7),
  market('2'),
  market('5'),
  market('0'),
];

export const TRADING = MOODS.filter(({ name }) => !name.startsWith('market'));
/** His session goes on, and he knows of what he has not heard: no connection that stands loses a message. */
export const KNOWN_GAPS = TRADING.filter(({ name }) => !/session|expired|silent/.test(name));
/** Whatever trades is told. */
export const TELLING = MOODS.filter(({ name }) => /^answers (?!.*expired)/.test(name));
