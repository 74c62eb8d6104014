/*
 * Holds the state of one practice broker: instruments and their live prices, a clock that can be
 * frozen, timers, login sessions and the merged texts and menus. The constructor sets the clock,
 * opens the keys, lists scrips and indices with the market and then lays the capabilities' entries
 * over the defaults. Price questions go on to the market, while lookups by id use one map that
 * scrips and indices share. Both setTime and a timer at midnight lead to turnDays, which ends each
 * passed day at its own midnight.
 */
import * as defaults from './defaults';
import { KeyPair } from './keys';
import { Market } from './prices';
import { seededRandom } from './random';
import { makeIndices, makeListings, segmentOfMapped } from './scrips';
import { DAY_MS, nextMidnight } from './time';
import type {
  Account,
  BrokerOptions,
  Change,
  Index,
  MenuEntry,
  Quote,
  Scrip,
  ServiceFile,
  Session,
  Texts,
  World,
} from './types';

/** As the reason of a message that ends sessions: whoever may log in without his password does. */
const ENDED_OVER_NIGHT = 2;

const ACCOUNTS: Account[] = [
  {
    userId: 'ASHA01',
    password: 'practice1',
    groupId: 'HO',
    userCode: '1001',
    groupCode: '11',
    name: 'Asha Rao',
  },
  {
    userId: 'VIKRAM02',
    password: 'practice2',
    groupId: 'HO',
    userCode: '1002',
    groupCode: '11',
    name: 'Vikram Shah',
  },
];

export class PracticeWorld implements World {
  readonly scrips: readonly Scrip[];
  readonly indices: readonly Index[];
  readonly accounts = ACCOUNTS.map((account) => ({ ...account }));
  readonly configuration: Texts = { ...defaults.configuration };
  readonly texts: Texts = { ...defaults.texts };
  readonly menu: MenuEntry[] = [];
  readonly random: () => number;
  readonly seed: number;
  isSparing: boolean;
  hidesOwnNumbers = false;
  numbersInNews: World['numbersInNews'];
  productNames: string;
  interactivePort = 0;
  broadcastPort = 0;
  push: World['push'] = () => {};

  private readonly byKey = new Map<string, Scrip>();
  private readonly market: Market;
  private readonly open = new Map<string, Session>();
  private readonly tokens = new Map<string, string | undefined>();
  private readonly timers = new Set<NodeJS.Timeout>();
  private readonly keys: KeyPair;
  private readonly dayListeners: (() => void)[] = [];
  private frozenAt: number | null = null;
  /** The midnights up to here have been told. */
  private turnedUntil = Number.POSITIVE_INFINITY;

  constructor(options: BrokerOptions, files: ServiceFile[]) {
    this.seed = options.seed ?? 1;
    this.isSparing = options.isSparing ?? false;
    this.productNames = options.productNames ?? '';
    this.random = seededRandom(this.seed);
    // Must come before the market and the listings, because makeListings is given the world's
    // time. With turnedUntil still at infinity no midnight passes here, when there is no market
    // yet whose day could start.
    this.setTime(options.now ?? null);
    this.keys = KeyPair.open(options.keyFolder ?? '.practice');
    this.market = new Market(this.seed, this.random, () => this.now());

    const listings = makeListings(this.now());
    this.scrips = listings.map(({ scrip }) => scrip);
    for (const { scrip, price } of listings) {
      this.market.list(scrip, price);
      this.byKey.set(keyOf(scrip.segment, scrip.token), scrip);
    }
    const indices = makeIndices(this.scrips);
    this.indices = indices.map(({ index }) => index);
    for (const { index, price } of indices) {
      this.market.listIndex(index, price);
      this.byKey.set(keyOf(index.scrip.segment, index.scrip.token), index.scrip);
    }

    for (const file of files) {
      // Where two files use the same key the later one wins, and both win over the defaults; menus
      // are only appended.
      Object.assign(this.configuration, file.configuration);
      Object.assign(this.texts, file.texts);
      this.menu.push(...(file.menu ?? []));
    }
    if (options.pace) this.every(options.pace, () => this.market.walk());
    this.awaitMidnight();
  }

  get publicKey(): string {
    return this.keys.xml;
  }

  scrip(segment: number | string | undefined, token: number | string | undefined): Scrip | undefined {
    return this.byKey.get(keyOf(segment, token));
  }

  scripOfMapped(
    mappedSegment: number | string | undefined,
    token: number | string | undefined,
  ): Scrip | undefined {
    return this.scrip(segmentOfMapped(Number(mappedSegment)), token);
  }

  quote(scrip: Scrip): Quote {
    return this.market.quote(scrip);
  }

  trade(scrip: Scrip, price: number, quantity: number): void {
    this.market.trade(scrip, price, quantity);
  }

  onTrade(listener: (scrip: Scrip, quote: Quote) => void): void {
    this.market.onTrade(listener);
  }

  now(): number {
    return this.frozenAt ?? Date.now();
  }

  setTime(now: string | number | null): void {
    const time = typeof now === 'string' ? Date.parse(now) : now;
    if (Number.isNaN(time)) throw new Error(`No time: ${now}`);
    this.frozenAt = time;
    this.turnDays();
  }

  onDay(listener: () => void): void {
    this.dayListeners.push(listener);
  }

  /** For each midnight that has passed it is midnight once more. A clock set back turns no day. */
  private turnDays(): void {
    const { frozenAt } = this;
    const now = this.now();
    const from = this.turnedUntil;
    this.turnedUntil = now;
    try {
      // From 10:00 on 10 March to 10:00 on 12 March, exchange time, this ends two days, at the
      // midnights that begin the 11th and the 12th. The clock stands at each midnight while the
      // listeners run, and is put back even when one of them throws.
      for (let midnight = nextMidnight(from); midnight <= now; midnight += DAY_MS) {
        this.frozenAt = midnight;
        this.endDay();
      }
    } finally {
      this.frozenAt = frozenAt;
    }
  }

  private endDay(): void {
    // Listeners run in the order they were added and before the market starts its new day, so they
    // still find it as the old day left it.
    for (const listener of this.dayListeners) listener();
    this.market.startDay();
  }

  night(changes: readonly Change[] = []): void {
    this.endDay();
    // Written into the existing scrip objects, so whoever holds one sees the new lot or name at
    // once.
    for (const { scrip, ...change } of changes) Object.assign(scrip, change);
    for (const session of [...this.open.values()]) this.endSession(session, ENDED_OVER_NIGHT);
  }

  private awaitMidnight(): void {
    // Waits by the real clock even when the world's is frozen; turnDays then finds no midnight
    // passed and ends no day.
    this.after(nextMidnight(Date.now()) - Date.now(), () => {
      this.turnDays();
      this.awaitMidnight();
    });
  }

  after(ms: number, task: () => void): void {
    const timer = setTimeout(() => {
      this.timers.delete(timer);
      task();
    }, ms);
    this.timers.add(timer);
  }

  private every(ms: number, task: () => void): void {
    this.timers.add(setInterval(task, ms));
  }

  stop(): void {
    for (const timer of this.timers) clearTimeout(timer);
    this.timers.clear();
  }

  get sessions(): Iterable<Session> {
    return this.open.values();
  }

  startSession(account: Account): Session {
    // Draws 32 hex digits from the world's own random sequence, so the same seed and the same
    // calls before it give the same token. A draw of 0.7 becomes 11 and then "B".
    let token = '';
    while (token.length < 32)
      token += Math.floor(this.random() * 16)
        .toString(16)
        .toUpperCase();
    const session = { token, account, startedAt: this.now() };
    this.open.set(token, session);
    return session;
  }

  endSession(session: Session, reason?: number): void {
    // Goes out before the session is removed, and only with a reason; without one the session just
    // disappears.
    if (reason !== undefined) this.push(`64=109|451=${reason}`, 'all', session.account.userId);
    this.open.delete(session.token);
  }

  session(token: string | undefined): Session | undefined {
    return token ? this.open.get(token) : undefined;
  }

  /** The session of `strQCToken`; every call of a login carries the same text. */
  sessionOfEncrypted(encrypted: string): Session | undefined {
    // Asks with `has` because undefined, for a text that yields no token, is remembered too. Only
    // the token is kept here, so a session that has ended is not found again.
    if (!this.tokens.has(encrypted)) this.tokens.set(encrypted, this.keys.token(encrypted));
    return this.session(this.tokens.get(encrypted));
  }

  password(escaped: string | undefined): string | undefined {
    return escaped ? this.keys.password(escaped) : undefined;
  }
}

/** "22", 22 and "022" name the same token. */
function keyOf(segment: number | string | undefined, token: number | string | undefined): string {
  // A missing id turns into NaN instead of throwing: segment 1 without a token asks for the key
  // "1/NaN".
  return `${Number(segment)}/${Number(token)}`;
}
