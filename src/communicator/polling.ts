import { Global } from '../Common/Global';
import { intervalOr } from '../Common/numbers';
import type { ServiceOutcome } from '../Common/service';
import { bringsPrices, fn_WCFComm } from './httpChannel';
import type { ScripTexts } from './movers';
import { RequestStore } from './requestStore';

const INTERVAL_MS = 10_000;
/** A network that is too slow for one interval gets longer rounds, and prices are back soon after it. */
const LONGEST_ROUND_MS = 15_000;
/** So late an answer may be until the client reads that prices stand still. */
const LATE_MS = 3000;

/**
 * Asks for everything that the screens follow, round by round, as long as nothing streams it. What is lost on
 * the way costs its own round: the next one begins in time.
 */
export class Polling extends fn_WCFComm {
  private round: ReturnType<typeof setTimeout> | undefined;
  private doubt: ReturnType<typeof setTimeout> | undefined;
  isRunning = false;
  /** Nobody looks: whatever comes meanwhile, the network or a late answer, begins no round. */
  private isPaused = false;
  private pauseMs = INTERVAL_MS;
  private hasLost = false;
  private isAnswered = false;

  /** `told` hears whether the rounds bring anything. */
  constructor(
    texts: ScripTexts,
    private readonly told: (works: boolean) => void,
  ) {
    super(texts);
  }

  start(): void {
    this.stop();
    this.isRunning = true;
    this.isPaused = false;
    this.renew();
  }

  /** Whatever is still waited for: the network is back, or the client. */
  renew(): void {
    if (!this.isRunning || this.isPaused) return;
    this.pauseMs = intervalMs();
    this.expectAnswer(LATE_MS);
    this.ask();
  }

  override HandleAppSuspendRequest(): void {
    super.HandleAppSuspendRequest();
    this.pause();
  }

  override HandleAppResumeRequest(): void {
    this.isPaused = false;
    this.SendMessage(this.QCParser.CreateAppResumeRequest());
    this.renew();
  }

  pause(): void {
    this.isPaused = true;
    clearTimeout(this.round);
    clearTimeout(this.doubt);
  }

  stop(): void {
    this.pause();
    this.isRunning = false;
  }

  private expectAnswer(ms: number): void {
    clearTimeout(this.doubt);
    this.doubt = setTimeout(() => this.told(false), ms);
  }

  private ask(): void {
    clearTimeout(this.round);
    this.hasLost = false;
    this.isAnswered = false;
    // over before the next round is due
    this.limitMs = 0.9 * this.pauseMs;
    this.round = setTimeout(() => this.askAgain(), this.pauseMs);
    this.SubscribeRequests();
    this.ManualMarketStatusRequest();
  }

  private askAgain(): void {
    const interval = intervalMs();
    const longest = Math.max(interval, LONGEST_ROUND_MS);
    this.pauseMs = this.hasLost ? Math.min(2 * this.pauseMs, longest) : interval;
    this.ask();
  }

  protected override async call(text: string, request?: object): Promise<ServiceOutcome> {
    const result = await super.call(text, request);
    if (result.outcome === 'failed') this.hasLost = true;
    // a refusal, and the state of the markets, are none
    const isAnswer = RequestStore.isUsed ? bringsPrices(result) : result.outcome === 'reply';
    if (isAnswer && !this.isPaused && !this.isAnswered) {
      this.isAnswered = true;
      this.expectAnswer(this.pauseMs + LATE_MS);
      this.told(true);
    }
    return result;
  }
}

const intervalMs = () => intervalOr(Global.dConfigMaster['AUTOREFRESH_TIMER_VALUE'], INTERVAL_MS);
