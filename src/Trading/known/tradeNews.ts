import { atSessionEnd } from '../../Common/atSessionEnd';
import { Global } from '../../Common/Global';
import {
  BRACKET_TOLD,
  BROKER_TOLD,
  CONVERSION_ENDED,
  ORDER_ANSWERED,
  ORDER_TOLD,
  STOP_LOSS_TRIGGERED,
  TRADED,
} from '../../communicator/messageCodes';
import type { fn_AppInfoResponse, fn_OnlineResponse } from '../../communicator/records';
import { onNewDay } from './newDay';

/** "false" where no answer came, "true" where it told something new; nobody has to say either. */
type Ask = () => unknown;
type Timer = ReturnType<typeof setTimeout>;

/** Mostly the books know soon what has become of an order. */
const SOON_MS = 500;
/** Mostly they lag behind the news by no more. */
export const LAG_MS = 3500;
/** At worst, on a morning when all trade. */
export const LONGEST_LAG_MS = 60_000;
/** News come in bursts, which one question answers. */
const BURST_MS = 400;

/** After a gap, and again and again while nothing tells of orders, ever more seldom. */
const LONGEST_PAUSE_MS = 60_000;

const askers = new Set<Ask>();
/** Those without an answer in this round. */
let waiting = new Set<Ask>();
let isDeaf = false;
/** Whoever comes back is told what he has missed. */
let isAsleep = false;
let pauseMs = LAG_MS;
let round: Timer | undefined;

function begin(): void {
  pauseMs = LAG_MS;
  waiting = new Set(askers);
  planRound();
}

function planRound(): void {
  clearTimeout(round);
  if (isAsleep) return;
  round = setTimeout(() => {
    if (isDeaf) waiting = new Set(askers);
    pauseMs = Math.min(2 * pauseMs, LONGEST_PAUSE_MS);
    if (waiting.size === 0) return;
    for (const ask of waiting) void askOnce(ask, waiting);
    planRound();
  }, pauseMs);
}

async function askOnce(ask: Ask, asked: Set<Ask>): Promise<void> {
  if (!askers.has(ask)) return void asked.delete(ask);
  const answer = await ask();
  if (answer !== false) asked.delete(ask);
  if (answer === true && isDeaf) begin();
}

function stop(): void {
  clearTimeout(round);
  waiting = new Set();
  isDeaf = false;
}

atSessionEnd(stop);
const again = () => {
  if (isDeaf || waiting.size > 0) begin();
};
Global.pubsub.subscribe('AIRES', (_topic, { AppChannelStatus }: fn_AppInfoResponse) => {
  if (AppChannelStatus === '') return;
  isDeaf = AppChannelStatus === 'Disconnected';
  begin();
});
Global.pubsub.subscribe('APPSUSPEND', () => {
  isAsleep = true;
  clearTimeout(round);
});
Global.pubsub.subscribe('APPRESUME', () => {
  isAsleep = false;
  again();
});
for (const topic of ['OEREQ', 'POSCONVREQ'] as const) Global.pubsub.subscribe(topic, again);

/**
 * What becomes of orders is told once, on the interactive connection. Whoever shows it, or tells it himself, asks
 * when the connection stands again after a gap, and as long as there is none. The result ends it.
 */
export function afterGap(ask: Ask): () => void {
  askers.add(ask);
  return () => void askers.delete(ask);
}

/**
 * For whoever has sent something: where nothing is told of it though the connection stands, he asks ever more seldom,
 * and not for ever. Of what was refused on the spot, no book says a word.
 */
export function whileUnanswered(isWaiting: () => boolean, ask: Ask, firstMs = 2 * LAG_MS): () => void {
  let timer: Timer | undefined;
  const plan = (ms: number) => {
    clearTimeout(timer);
    if (ms > LONGEST_PAUSE_MS) return;
    timer = setTimeout(async () => {
      if (!isWaiting()) return;
      await ask();
      plan(2 * ms);
    }, ms);
  };
  atSessionEnd((isRenewed) => isRenewed || clearTimeout(timer));
  return () => plan(firstMs);
}

/** Trades and conversions. */
const TRADES = [TRADED, CONVERSION_ENDED];
/** Also requests that have arrived, orders, triggered stop losses and bracket orders. */
const NEWS = [...TRADES, ORDER_ANSWERED, ORDER_TOLD, STOP_LOSS_TRIGGERED, BRACKET_TOLD];
/** Price alerts that were reached; the broker's own messages come under the same code. */
const ALERTS = [BROKER_TOLD];

let newest = Number.NEGATIVE_INFINITY;
let newestTrade = Number.NEGATIVE_INFINITY;
/** Behind which the books may lag, for whoever is loaded after they were told. */
let recent: { record: fn_OnlineResponse; at: number }[] = [];
export const recentTrades = () => recent.filter(({ at }) => performance.now() - at < LAG_MS);
Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => {
  if (!NEWS.includes(record.MsgCode)) return;
  newest = performance.now();
  if (!TRADES.includes(record.MsgCode)) return;
  newestTrade = newest;
  recent = [...recentTrades(), { record, at: newest }];
});
atSessionEnd((isRenewed) => {
  if (!isRenewed) recent = [];
});

/** For whatever any news of an order changes. */
export const afterNews = (ask: Ask): (() => void) => follow(ask, NEWS, newest);

/** For whatever a trade or a conversion changes. */
export const afterTrades = (ask: Ask): (() => void) => follow(ask, TRADES, newestTrade);

/** For whatever an alert that was reached changes. */
export const afterAlerts = (ask: Ask): (() => void) => follow(ask, ALERTS, Number.NEGATIVE_INFINITY);

/** For what counts both. */
export const afterNewsAndAlerts = (ask: Ask): (() => void) => follow(ask, [...NEWS, ...ALERTS], newest);

/** Also when the news came before anybody looked: then the first answer may be older than they are. */
function follow(ask: Ask, codes: readonly string[], latest: number): () => void {
  const timers = new Set<Timer>();
  const dues = new Map<number, number>();
  const plan = (lag: number, ms = lag) => {
    const due = performance.now() + ms;
    if ((dues.get(lag) ?? 0) > due - BURST_MS) return;
    dues.set(lag, due);
    const timer = setTimeout(() => {
      timers.delete(timer);
      if (dues.get(lag) === due) dues.delete(lag);
      void ask();
    }, ms);
    timers.add(timer);
  };
  const news = Global.pubsub.subscribe('OLRES', (_topic, { MsgCode }: fn_OnlineResponse) => {
    if (!codes.includes(MsgCode)) return;
    plan(SOON_MS);
    plan(LAG_MS);
  });
  const gaps = Global.pubsub.subscribe('AIRES', (_topic, { AppChannelStatus }: fn_AppInfoResponse) => {
    if (AppChannelStatus === 'Connected') plan(SOON_MS);
  });
  const sinceNews = performance.now() - latest;
  if (sinceNews < LAG_MS) plan(LAG_MS, LAG_MS - sinceNews);
  const ends = [afterGap(ask), onNewDay(ask)];
  return () => {
    for (const token of [news, gaps]) Global.pubsub.unsubscribe(token);
    for (const timer of timers) clearTimeout(timer);
    for (const end of ends) end();
  };
}
