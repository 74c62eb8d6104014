import { guarded, logFailure } from '../Common/failures';
import { Global } from '../Common/Global';
import { askForSession } from '../Common/login/sessionEnd';
import { intervalOr, numberOr } from '../Common/numbers';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { AddHTTPHeader, FrameReader, messagesOf } from './frames';
import { HEARTBEAT_MS, heartbeatMs, type SocketChannelId, startHeartbeat } from './heartbeat';
import { lossText, notice } from './notices';
import { PriceWatch } from './priceWatch';
import { fn_Comm, isPolled } from './requestHandlers';
import { RequestStore } from './requestStore';
import { UNSUBSCRIBE } from './requests';
import { fn_QCSocketParser, fn_WFHParser } from './requestTexts';
import { ResponseStore } from './responseStore';
import { type MessageSource, ProcessPacketString } from './socketMessages';

const PAUSE_MS = 5000;
const LONGEST_PAUSE_MS = 60_000;
/** For a connection to open and to say something. */
const ANSWER_MS = 10_000;
/** For what is told of an order that has just left. */
const NEWS_MS = 15_000;
/** For a word of a connection that has brought prices. */
const WORD_MS = 6000;
/** So long a client goes without what the connection brings before he hears of it, and gets it another way. */
const PATIENCE_MS = 7000;
/** The same where he has gone without it for a while already. */
const SHORT_PATIENCE_MS = 3000;
/** For an answer that is still owed when another server has answered a later question. */
const OVERTAKEN_MS = 500;
/** So long the connection of the orders waits for that of the prices. */
const WITNESS_MS = 4000;
/** The clients of a server that was away do not all come back at the same moment. */
const SPREAD = 0.2;

export interface SocketOptions {
  id: SocketChannelId;
  address: string;
  /** With one server the interactive socket brings the prices, too. */
  bringsPrices: boolean;
  /** Nobody looks at what it brings. */
  isAsleep(): boolean;
  /** The client has gone without it for too long. It goes on trying. */
  missed(): void;
  /** It stands again after that. */
  returned(): void;
  /** The same for its prices: a connection can stand and bring none of what is followed. */
  pricesMissed(): void;
  pricesReturned(): void;
  /** It stood and owed a word that never came, or speaks again after that: whatever else stood then may be dead. */
  wasSilent(): void;
  /** What has to stand before it is made anew. */
  witness(): Promise<void> | undefined;
  /** What was told before it is lost, unless it is the first connection of all. */
  opened(isFirst: boolean): void;
}

/**
 * One connection to a trading server, for one login session. What is lost, or has fallen silent, is made anew, with
 * growing pauses, as long as the session lives. To the server a second socket of a session is an intruder, so the old
 * one is closed first.
 */
export class fn_SocketCom extends fn_Comm implements MessageSource {
  protected readonly QCParser: fn_QCSocketParser | fn_WFHParser;
  private readonly frames = new FrameReader();
  private client: WebSocket | undefined;
  private pulses: (ReturnType<typeof setInterval> | undefined)[] = [];
  /** What comes next unless the connection speaks first: its end, another attempt, or its success. */
  private next: ReturnType<typeof setTimeout> | undefined;
  private patience: ReturnType<typeof setTimeout> | undefined;
  /** The end of a connection that owes a word. */
  private silence: ReturnType<typeof setTimeout> | undefined;
  private silenceMs = 0;
  private openedAt = 0;
  /** How late its first word came: on a slow network each answer needs so much more time. */
  private lateMs = 0;
  /** Since the last connection that stood. */
  private attempts = 0;
  private connections = 0;
  private hasBeenOpen = false;
  private isAnswered = false;
  private isMissed = false;
  /** By the server's log-off or by the client's. */
  private isEnded = false;
  /** Only a server that has ever said something can be silent. */
  private hasSpoken = false;
  /** The last one that did not speak up. */
  private hasBeenSilent = false;
  /** The word that it owes is an answer. */
  private isAsked = false;
  private stood: (() => void) | undefined;
  private answersHeartbeats = false;
  /** Nothing where it brings none. */
  private readonly prices: PriceWatch | undefined;
  /** Ends what it was asked for: it does not hear what the client leaves while prices come another way. */
  private withdraw: (() => void) | undefined;
  /** Whatever the server sent, counted. */
  heard = 0;

  constructor(private readonly options: SocketOptions) {
    super();
    this.QCParser = this.isInteractive ? new fn_QCSocketParser() : new fn_WFHParser();
    if (options.bringsPrices)
      this.prices = new PriceWatch({
        isAsleep: options.isAsleep,
        beat: () => this.beat(),
        renew: () => this.SubscribeRequests(),
        expectWord: (orElse) =>
          this.expectWord(WORD_MS, () => {
            orElse();
            this.fellSilent();
          }),
      });
  }

  get SocketChannelId(): SocketChannelId {
    return this.options.id;
  }

  private get isInteractive(): boolean {
    return this.options.id === 'Interactive';
  }

  private get isOpen(): boolean {
    return this.client?.readyState === WebSocket.OPEN;
  }

  /** What took its place gives way only to a server that speaks. */
  private get owesAnswer(): boolean {
    if (this.isAnswered) return false;
    return this.isMissed || (this.prices ? RequestStore.isUsed : this.hasSpoken);
  }

  SocketConnect(): void {
    this.release();
    this.attempts ||= 1;
    this.connections++;
    this.startPatience();
    this.after(ANSWER_MS, () => this.fallSilent());
    try {
      this.client = new WebSocket(this.options.address);
    } catch (error) {
      logFailure('SocketConnect', 'SocketCom', `Unable to connect to ${this.options.address}: ${error}`);
      this.Deinitilize();
      this.miss();
      return;
    }
    this.client.binaryType = 'arraybuffer';
    this.client.onopen = () =>
      guarded('OnSocketConnectCompleted', 'SocketCom', undefined, () => this.opened());
    this.client.onmessage = ({ data }) => this.received(data);
    this.client.onclose = () => guarded('OnSocketDisconnected', 'SocketCom', undefined, () => this.closed());
  }

  /** While the socket is not open the text is dropped: subscriptions are sent again when it opens. */
  SendMessage(text: string): void {
    this.prices?.noteRequest();
    this.write(text);
  }

  private write(text: string): void {
    if (!this.isOpen) return;
    const compressed = Global.dConfigMaster['CONST_VAL_COMPRESSION_REQUEST'] === 'ON';
    const frame = AddHTTPHeader(text, compressed, this.isInteractive);
    if (frame) this.client?.send(frame);
  }

  /** Not every server answers what it sends already: it ends that first. */
  override SubscribeRequests(): void {
    this.withdraw?.();
    super.SubscribeRequests();
    this.withdraw = isPolled() ? this.renewal(UNSUBSCRIBE) : () => this.renewal(UNSUBSCRIBE)();
  }

  /**
   * A connection can die while the phone sleeps, and the platform notices many minutes later. What is followed is
   * answered at once, and so is a heartbeat; where neither can be asked for, only a new connection is surely alive.
   */
  putToTest(afterSleep = false): void {
    // phones close some without telling the page
    if (this.client && this.client.readyState > WebSocket.OPEN) this.closed();
    if (!this.isOpen) return;
    // what was owed before may have come, and waits to be read
    if (afterSleep) this.stopSilence();
    if (this.prices) this.HandleAppResumeRequest();
    if (this.answersHeartbeats) this.write(this.QCParser.CreateAppHeartBeatRequest());
    if (this.answersHeartbeats || (this.prices && RequestStore.isUsed)) {
      this.expectAnswer(WORD_MS);
    } else if (this.isInteractive) this.closed();
  }

  /** Resolves once it stands. Whoever asks has just been answered by another server. */
  stands(): Promise<void> | undefined {
    if (this.isMissed || this.isEnded || (this.isAnswered && !this.isAsked)) return undefined;
    if (this.isAsked) this.expectAnswer(OVERTAKEN_MS);
    return new Promise((stood) => {
      this.stood = stood;
    });
  }

  /** Who is asked again has no more time for it. */
  private expectAnswer(ms: number): void {
    if (this.silenceMs > ms) this.stopSilence();
    this.isAsked = true;
    this.expectWord(ms, () => this.fallSilent());
  }

  private fallSilent(): void {
    this.startPatience(SHORT_PATIENCE_MS);
    this.hasBeenSilent = true;
    this.closed();
  }

  private fellSilent(): void {
    this.fallSilent();
    // of one that has brought nothing all along, it says nothing of any other
    if (!this.prices?.areMissed) this.options.wasSilent();
  }

  private endSilence(): void {
    if (this.hasBeenSilent) this.options.wasSilent();
    this.hasBeenSilent = false;
  }

  /** It has `ms` to say anything at all. */
  private expectWord(ms: number, orElse = () => this.fellSilent()): void {
    if (this.silence) return;
    this.silenceMs = ms;
    this.silence = setTimeout(() => {
      this.silence = undefined;
      guarded('expectWord', 'SocketCom', undefined, orElse);
    }, ms + this.lateMs);
  }

  /** What becomes of an order is told within a moment; `heard` is from before it was sent. */
  expectNews(heard: number): void {
    if (this.isOpen && this.heard === heard) this.expectWord(NEWS_MS);
  }

  /** Ends the connection for good. */
  Deinitilize(): void {
    this.isEnded = true;
    this.disconnect();
  }

  /** Also after a sleep: who waits for the next attempt waits no longer. */
  onNWSwitch(online: boolean): void {
    if (!online) {
      this.disconnect();
    } else if (!this.client && !this.isEnded) {
      this.attempts = 0;
      this.tryAgain();
    }
  }

  answersHeartbeat(): void {
    this.answersHeartbeats = true;
  }

  answersFollower(): void {
    if (!this.prices?.hear()) return;
    this.stopPatience();
    this.endSilence();
    if (!this.prices.areMissed || this.isMissed) return;
    this.prices.areMissed = false;
    this.options.pricesReturned();
  }

  logOff(endsSession: boolean): void {
    if (!endsSession) {
      this.closed();
      return;
    }
    this.isEnded = true;
    this.stopTimers();
    this.client?.close();
  }

  private opened(): void {
    this.openedAt = performance.now();
    this.frames.clear();
    this.showConnected(true);
    this.write(this.QCParser.CreateLoginRequest());
    if (this.prices) {
      if (this.options.isAsleep()) this.HandleAppSuspendRequest();
      else this.SubscribeRequests();
    }
    this.startPulses();
    if (!this.owesAnswer) this.proveItself();
    if (!this.isMissed) this.options.opened(this.connections === 1);
    this.hasBeenOpen = true;
  }

  private startPulses(): void {
    if (this.isInteractive)
      this.pulses.push(startHeartbeat('Interactive', this.QCParser, (text) => this.write(text)));
    if (!this.prices) return;
    const ms = heartbeatMs();
    this.pulses.push(this.prices.begin(ms > 0 ? ms : HEARTBEAT_MS));
    if (!this.beats) return;
    // its answer tells whether the server has any
    this.write(this.QCParser.CreateAppHeartBeatRequest());
    this.pulses.push(setInterval(() => guarded('beat', 'SocketCom', undefined, () => this.beat()), ms));
  }

  private get beats(): boolean {
    return !this.isInteractive && heartbeatMs() > 0;
  }

  /** True where the server answers it. */
  private beat(): boolean {
    if (this.beats) this.write(this.QCParser.CreateAppHeartBeatRequest());
    if (this.beats && this.answersHeartbeats) this.expectWord(WORD_MS);
    return this.answersHeartbeats;
  }

  private received(data: unknown): void {
    this.heard++;
    if (this.silence || !this.isAnswered) this.answered();
    if (!(data instanceof ArrayBuffer)) return;
    for (const body of this.frames.DefragPacket(new Uint8Array(data)))
      for (const message of messagesOf(body)) ProcessPacketString(message, this);
  }

  private answered(): void {
    this.stopSilence();
    this.stood?.();
    if (this.isAnswered) return;
    this.lateMs = Math.min(performance.now() - this.openedAt, WORD_MS);
    this.isAnswered = true;
    this.hasSpoken = true;
    this.proveItself();
    if (!this.prices?.areMissed) this.endSilence();
  }

  private closed(): void {
    this.release();
    ResponseStore.SendOnlineResponse(notice(lossText(this.SocketChannelId, this.hasBeenOpen)));
    if (!this.isEnded) this.tryAgain();
  }

  /** At once after a connection that stood, else after a pause; while the device is offline there is no way. */
  private tryAgain(): void {
    if (!ScenaGlobal.isNetworkAvailable) {
      this.stopTimers();
      return;
    }
    this.startPatience();
    if (this.attempts > numberOr(Global.dConfigMaster['SOCKET_RECONNECTION_RETRY_COUNT'], 0)) this.miss();
    const spread = Math.random() * SPREAD;
    const pause = this.attempts === 0 ? spread * this.firstPauseMs : (1 + spread) * this.pauseMs;
    this.after(pause, () => void this.SocketReconnectAfterSessionCheck());
  }

  /** Whose session has ended meanwhile is told so by the question itself. */
  private async SocketReconnectAfterSessionCheck(): Promise<void> {
    this.attempts++;
    if (this.isInteractive) {
      const turn = this.after(ANSWER_MS, () => this.tryAgain());
      const { outcome } = await askForSession();
      if (turn !== this.next) return;
      if (outcome !== 'reply') return this.tryAgain();
      const last = this.after(WITNESS_MS, () => this.SocketConnect());
      await this.options.witness();
      if (last !== this.next) return;
    }
    this.SocketConnect();
  }

  /**
   * A connection that still stands after a while is back, and has succeeded when it does so after the pause of its
   * attempt: one that breaks off each time is made anew ever more seldom.
   */
  private proveItself(): void {
    if (!this.prices?.areLacking) this.stopPatience();
    const { firstPauseMs, pauseMs } = this;
    this.after(firstPauseMs, () => {
      this.after(pauseMs - firstPauseMs, () => {
        this.attempts = 0;
      });
      if (!this.isMissed) return;
      this.isMissed = false;
      this.options.returned();
      if (!this.prices) return;
      this.prices.areMissed = this.prices.areLacking;
      if (!this.prices.areMissed) this.options.pricesReturned();
    });
  }

  private get firstPauseMs(): number {
    return intervalOr(Global.dConfigMaster['SOCKET_RECONNECTION_TIME_VALUE'], PAUSE_MS);
  }

  private get pauseMs(): number {
    return Math.min(this.firstPauseMs * 2 ** Math.max(0, this.attempts - 1), LONGEST_PAUSE_MS);
  }

  /** It begins with the loss, whatever is tried meanwhile. */
  private startPatience(ms = PATIENCE_MS): void {
    this.patience ??= setTimeout(() => {
      this.patience = undefined;
      if (!this.isOpen || this.owesAnswer) this.miss();
      else if (this.prices?.areLacking && !this.isMissed && !this.prices.areMissed) {
        this.prices.areMissed = true;
        this.withdraw = this.renewal(UNSUBSCRIBE);
        this.options.pricesMissed();
      }
    }, ms);
  }

  private stopPatience(): void {
    clearTimeout(this.patience);
    this.patience = undefined;
  }

  private miss(): void {
    if (this.isMissed) return;
    this.isMissed = true;
    this.options.missed();
  }

  private after(ms: number, step: () => void): ReturnType<typeof setTimeout> {
    clearTimeout(this.next);
    this.next = setTimeout(() => guarded('SocketReconnectTimer', 'SocketCom', undefined, step), ms);
    return this.next;
  }

  private stopTimers(): void {
    clearTimeout(this.next);
    this.next = undefined;
    this.stopPatience();
  }

  private stopSilence(): void {
    clearTimeout(this.silence);
    this.silence = undefined;
    this.isAsked = false;
  }

  private disconnect(): void {
    this.stopTimers();
    this.release();
  }

  /** A released client delivers nothing more. */
  private release(): void {
    for (const pulse of this.pulses) clearInterval(pulse);
    this.pulses = [];
    this.stopSilence();
    this.showConnected(false);
    this.isAnswered = false;
    this.prices?.forget();
    this.withdraw = undefined;
    if (!this.client) return;
    this.client.onopen = null;
    this.client.onmessage = null;
    this.client.onclose = null;
    this.client.close();
    this.client = undefined;
  }

  /** The preferences show both connections. */
  private showConnected(connected: boolean): void {
    if (this.isInteractive) Global.interactiveSocketConnected = connected;
    else Global.brodcastSocketConnected = connected;
  }
}
