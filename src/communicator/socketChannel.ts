import { guarded, logFailure } from '../Common/failures';
import { Global } from '../Common/Global';
import { askForSession } from '../Common/login/sessionEnd';
import { intervalOr, numberOr } from '../Common/numbers';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { AddHTTPHeader, FrameReader, messagesOf } from './frames';
import { lossText, notice } from './notices';
import { type SocketChannelId, startPulse } from './pulse';
import { fn_Comm } from './requestHandlers';
import { RequestStore } from './requestStore';
import { fn_QCSocketParser, fn_WFHParser } from './requestTexts';
import { ResponseStore } from './responseStore';
import { type MessageSource, ProcessPacketString } from './socketMessages';

const PAUSE_MS = 5000;
const LONGEST_PAUSE_MS = 60_000;
/** For a connection to open and to say something. */
const ANSWER_MS = 10_000;
/** So long a client goes without what the connection brings before he hears of it, and gets it another way. */
const PATIENCE_MS = 7000;

export interface SocketOptions {
  id: SocketChannelId;
  address: string;
  /** With one server the interactive socket brings the prices, too. */
  bringsPrices: boolean;
  /** The client has gone without it for too long. It goes on trying. */
  missed(): void;
  /** It stands again after that. */
  returned(): void;
  opened(isFirstAttempt: boolean): void;
  /** The phone slept, and the connection with it. */
  died(): void;
}

/**
 * One connection to a trading server, for one login session. What is lost is made anew, with growing pauses,
 * as long as the session lives. To the server a second socket of a session is an intruder, so the old one is
 * closed first.
 */
export class fn_SocketCom extends fn_Comm implements MessageSource {
  protected readonly QCParser: fn_QCSocketParser | fn_WFHParser;
  private readonly frames = new FrameReader();
  private client: WebSocket | undefined;
  private pulse: ReturnType<typeof setInterval> | undefined;
  /** What comes next unless the connection speaks first: its end, another attempt, or its success. */
  private next: ReturnType<typeof setTimeout> | undefined;
  private patience: ReturnType<typeof setTimeout> | undefined;
  /** Since the last connection that stood. */
  private attempts = 0;
  private hasBeenOpen = false;
  private isAnswered = false;
  private isMissed = false;
  /** By the server's log-off or by the client's. */
  private isEnded = false;
  private isFirstStatus = true;

  constructor(private readonly options: SocketOptions) {
    super();
    this.QCParser = this.isInteractive ? new fn_QCSocketParser() : new fn_WFHParser();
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

  /** Polled prices give way only to a stream that speaks. */
  private get owesAnswer(): boolean {
    return !this.isAnswered && this.options.bringsPrices && (this.isMissed || RequestStore.isUsed);
  }

  SocketConnect(): void {
    this.release();
    this.attempts ||= 1;
    this.startPatience();
    this.after(ANSWER_MS, () => this.closed());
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
    if (!this.isOpen) return;
    const compressed = Global.dConfigMaster['CONST_VAL_COMPRESSION_REQUEST'] === 'ON';
    const frame = AddHTTPHeader(text, compressed, this.isInteractive);
    if (frame) this.client?.send(frame);
  }

  /**
   * A connection can die while the phone sleeps, and the platform notices many minutes later. What is followed
   * is answered at once, and the broadcast server answers a heartbeat, too.
   */
  override HandleAppResumeRequest(): void {
    super.HandleAppResumeRequest();
    if (!this.isOpen) return;
    this.isAnswered = false;
    if (!this.isInteractive) this.SendMessage(this.QCParser.CreateAppHeartBeatRequest());
    else if (!this.owesAnswer) return;
    this.after(ANSWER_MS, () => this.options.died());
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

  /** Whether the platform still takes it for alive or not. */
  renew(): void {
    if (this.client) this.closed();
  }

  takesFirstStatus(): boolean {
    const isFirst = this.isFirstStatus;
    this.isFirstStatus = false;
    return isFirst;
  }

  logOff(): void {
    this.isEnded = true;
    this.stopTimers();
    this.client?.close();
  }

  private opened(): void {
    this.frames.clear();
    this.showConnected(true);
    this.SendMessage(this.QCParser.CreateLoginRequest());
    if (this.options.bringsPrices && !this.isMissed) this.SubscribeRequests();
    this.pulse = startPulse(this.SocketChannelId, this.QCParser, (text) => this.SendMessage(text));
    if (!this.owesAnswer) this.proveItself();
    this.options.opened(!this.hasBeenOpen && this.attempts === 1);
    this.hasBeenOpen = true;
  }

  private received(data: unknown): void {
    if (!this.isAnswered) {
      this.isAnswered = true;
      this.proveItself();
    }
    if (!(data instanceof ArrayBuffer)) return;
    for (const body of this.frames.DefragPacket(new Uint8Array(data)))
      for (const message of messagesOf(body)) ProcessPacketString(message, this);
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
    if (this.attempts === 0) void this.SocketReconnectAfterSessionCheck();
    else this.after(this.pauseMs, () => void this.SocketReconnectAfterSessionCheck());
  }

  /** Whose session has ended meanwhile is told so by the question itself. */
  private async SocketReconnectAfterSessionCheck(): Promise<void> {
    this.attempts++;
    if (this.isInteractive) {
      const turn = this.after(ANSWER_MS, () => this.tryAgain());
      const { outcome } = await askForSession();
      if (turn !== this.next) return;
      if (outcome !== 'reply') return this.tryAgain();
    }
    this.SocketConnect();
  }

  /** A connection that still stands after the pause of its attempt has succeeded. */
  private proveItself(): void {
    this.after(this.pauseMs, () => {
      this.attempts = 0;
      if (!this.isMissed) return;
      this.isMissed = false;
      this.options.returned();
    });
  }

  private get pauseMs(): number {
    const first = intervalOr(Global.dConfigMaster['SOCKET_RECONNECTION_TIME_VALUE'], PAUSE_MS);
    return Math.min(first * 2 ** Math.max(0, this.attempts - 1), LONGEST_PAUSE_MS);
  }

  private startPatience(): void {
    this.patience ??= setTimeout(() => {
      this.patience = undefined;
      if (!this.isOpen || this.owesAnswer) this.miss();
    }, PATIENCE_MS);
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
    clearTimeout(this.patience);
    this.next = undefined;
    this.patience = undefined;
  }

  private disconnect(): void {
    this.stopTimers();
    this.release();
  }

  /** A released client delivers nothing more. */
  private release(): void {
    clearInterval(this.pulse);
    this.showConnected(false);
    this.isAnswered = false;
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
