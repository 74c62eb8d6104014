import { Global } from '../Common/Global';
import { intervalOr } from '../Common/numbers';
import type { ServiceOutcome } from '../Common/service';
import { fn_WCFComm } from './httpChannel';

const INTERVAL_MS = 10_000;
const LONGEST_ROUND_MS = 45_000;

/**
 * Asks for everything that the screens follow, round by round, as long as nothing streams it. What is lost on
 * the way costs its own round: the next one begins in time.
 */
export class Polling extends fn_WCFComm {
  private timer: ReturnType<typeof setInterval> | undefined;
  private hasLost = false;

  start(): void {
    const interval = intervalOr(Global.dConfigMaster['AUTOREFRESH_TIMER_VALUE'], INTERVAL_MS);
    this.stop();
    this.limitMs = limitOf(interval);
    this.timer = setInterval(() => this.ask(interval), interval);
    this.ask(interval);
  }

  stop(): void {
    clearInterval(this.timer);
  }

  /** A network that is too slow for one interval gets longer rounds, else none would ever be answered. */
  private ask(interval: number): void {
    if (this.isWaiting) return;
    this.limitMs = this.hasLost ? Math.min(2 * this.limitMs!, LONGEST_ROUND_MS) : limitOf(interval);
    this.hasLost = false;
    this.SubscribeRequests();
    this.ManualMarketStatusRequest();
  }

  protected override async call(text: string, request?: object): Promise<ServiceOutcome> {
    const result = await super.call(text, request);
    if (result.outcome === 'failed') this.hasLost = true;
    return result;
  }
}

/** Over before the next round is due. */
const limitOf = (interval: number) => 0.9 * interval;
