import { guarded } from '../Common/failures';
import { RequestStore } from './requestStore';

/** Prices that have come all along and do not for so long may have been cut off. */
const QUIET_MS = 4000;

interface Connection {
  /** Nobody looks at what it brings. */
  isAsleep(): boolean;
  /** A heartbeat, where it sends any. True where the server answers them: then it need not be asked for prices. */
  beat(): boolean;
  /** Asks for all that is followed. */
  renew(): void;
  /** It is made anew unless it says something soon. */
  expectWord(orElse: () => void): void;
}

/** Whether a connection brings the prices that the screens follow: it can stand and bring none. */
export class PriceWatch {
  /** Since it opened. */
  private haveCome = false;
  /** It stands, and they come another way. */
  areMissed = false;
  /** A new connection brings none either where the server has none of what is followed. */
  private areNowhere = false;
  /** The next ones are an answer, with none to follow while the market is closed. */
  private isAsked = false;
  private quotes = 0;
  /** What the screens have asked for, counted. */
  private requests = 0;

  constructor(private readonly connection: Connection) {}

  get areLacking(): boolean {
    return !this.haveCome && RequestStore.isUsed && !this.connection.isAsleep();
  }

  /** True for the first one since the connection opened. */
  hear(): boolean {
    this.quotes++;
    if (this.haveCome) return false;
    this.areNowhere = false;
    this.haveCome = true;
    return true;
  }

  noteRequest(): void {
    this.requests++;
  }

  /** The connection has ended. */
  forget(): void {
    this.haveCome = false;
    this.isAsked = false;
  }

  /**
   * Until the next heartbeat old prices would pass for live ones. The longer none have come, the seldomer it asks, but
   * at least every `longestMs`.
   */
  begin(longestMs: number): ReturnType<typeof setInterval> {
    let { quotes, requests } = this;
    let [pause, turns] = [1, 0];
    return setInterval(
      () =>
        guarded('watch', 'PriceWatch', undefined, () => {
          const isQuiet = this.quotes === quotes || this.isAsked;
          this.isAsked = false;
          if (!isQuiet || this.requests !== requests) [pause, turns] = [1, 0];
          if (isQuiet && !this.connection.isAsleep() && ++turns >= pause) {
            pause = this.areLacking ? 2 : Math.min(2 * pause, longestMs / QUIET_MS);
            turns = 0;
            this.ask();
          }
          ({ quotes, requests } = this);
        }),
      QUIET_MS,
    );
  }

  /** Who answers no heartbeat, such as a server that also takes orders, answers what is followed. */
  private ask(): void {
    const hasToAnswer = !this.connection.beat() && !this.areNowhere && RequestStore.isUsed;
    if (hasToAnswer || this.areMissed) this.connection.renew();
    if (!hasToAnswer) return;
    this.isAsked = true;
    this.connection.expectWord(() => {
      this.areNowhere = true;
    });
  }
}
