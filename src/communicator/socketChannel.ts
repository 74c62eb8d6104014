import { guarded, logFailure } from '../Common/failures';
import { Global } from '../Common/Global';
import { intervalOr, numberOr } from '../Common/numbers';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { AddHTTPHeader, FrameReader, messagesOf } from './frames';
import { lossText, type NoticeCode, notice } from './notices';
import { fn_QCSocketParser, fn_WFHParser } from './parser';
import { type SocketChannelId, startPulse } from './pulse';
import { fn_Comm } from './requestHandlers';
import { ResponseStore } from './responseStore';
import { type MessageSource, ProcessPacketString } from './socketMessages';

const RECONNECTION_MS = 5000;
const ANSWER_MS = 10_000;

export interface SocketOptions {
  id: SocketChannelId;
  address: string;
  /** With one server the interactive socket brings the prices, too. */
  bringsPrices: boolean;
  /** The client must know what no longer arrives. */
  lost(what: NoticeCode): void;
  /** No socket will bring prices again in this session. */
  gaveUp(): void;
}

/**
 * One connection to a trading server, for one login session. The broadcast socket connects again after a
 * loss; the interactive one never does: to the server a second socket of a session is an intruder.
 */
export class fn_SocketCom extends fn_Comm implements MessageSource {
  protected readonly QCParser: fn_QCSocketParser | fn_WFHParser;
  private readonly frames = new FrameReader();
  private client: WebSocket | undefined;
  private pulse: ReturnType<typeof setInterval> | undefined;
  private retrying: ReturnType<typeof setInterval> | undefined;
  private attempts = 0;
  private hasBeenOpen = false;
  /** By the server's log-off, by the client's, or because polling has taken over. */
  private isEnded = false;
  private isFirstStatus = true;
  private isAnswered = false;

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

  SocketConnect(): void {
    this.release();
    try {
      this.client = new WebSocket(this.options.address);
    } catch (error) {
      logFailure('SocketConnect', 'SocketCom', `Unable to connect to ${this.options.address}: ${error}`);
      this.options.lost(this.loss);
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
   * A connection can die while the phone sleeps, and the platform notices many minutes later. The broadcast
   * server answers a heartbeat; the interactive one knows none.
   */
  override HandleAppResumeRequest(): void {
    super.HandleAppResumeRequest();
    if (this.isInteractive || !this.isOpen) return;
    const { client } = this;
    this.isAnswered = false;
    this.SendMessage(this.QCParser.CreateAppHeartBeatRequest());
    setTimeout(() => {
      if (client === this.client && !this.isAnswered) this.closed();
    }, ANSWER_MS);
  }

  /** Ends the connection for good. */
  Deinitilize(): void {
    this.isEnded = true;
    this.disconnect();
  }

  onNWSwitch(online: boolean): void {
    if (!online) this.disconnect();
    else if (!this.client && !this.isEnded) this.replace();
  }

  takesFirstStatus(): boolean {
    const isFirst = this.isFirstStatus;
    this.isFirstStatus = false;
    return isFirst;
  }

  logOff(): void {
    this.isEnded = true;
    this.stopRetrying();
    this.client?.close();
  }

  private opened(): void {
    this.hasBeenOpen = true;
    this.frames.clear();
    this.showConnected(true);
    this.SendMessage(this.QCParser.CreateLoginRequest());
    if (this.options.bringsPrices) this.SubscribeRequests();
    this.pulse = startPulse(this.SocketChannelId, this.QCParser, (text) => this.SendMessage(text));
  }

  private received(data: unknown): void {
    this.isAnswered = true;
    if (!(data instanceof ArrayBuffer)) return;
    for (const body of this.frames.DefragPacket(new Uint8Array(data)))
      for (const message of messagesOf(body)) ProcessPacketString(message, this);
  }

  private closed(): void {
    this.release();
    ResponseStore.SendOnlineResponse(notice(lossText(this.SocketChannelId, this.hasBeenOpen)));
    if (this.isEnded || this.retrying) return;
    if (this.hasBeenOpen || this.isInteractive) this.replace();
    else this.options.lost(this.loss);
  }

  private get loss(): NoticeCode {
    if (!this.options.bringsPrices) return 'TSVK100';
    return this.hasBeenOpen ? 'TSVK101' : 'TSVK99';
  }

  /** Finds another way for what the lost connection brought; while the device is offline there is none. */
  private replace(): void {
    if (!ScenaGlobal.isNetworkAvailable) return;
    if (!this.isInteractive) {
      this.retry();
      return;
    }
    this.Deinitilize();
    this.options.lost(this.loss);
    if (this.hasBeenOpen && this.options.bringsPrices) this.options.gaveUp();
  }

  /** An attempt has succeeded when its connection still stands at the next one's time. */
  private retry(): void {
    if (!ScenaGlobal.isNetworkAvailable) return;
    this.retrying ??= setInterval(
      () => guarded('SocketReconnectTimer', 'SocketCom', undefined, () => this.retry()),
      intervalOr(Global.dConfigMaster['SOCKET_RECONNECTION_TIME_VALUE'], RECONNECTION_MS),
    );
    if (this.isOpen) this.stopRetrying();
    if (this.client) return;
    this.attempts++;
    if (this.attempts <= numberOr(Global.dConfigMaster['SOCKET_RECONNECTION_RETRY_COUNT'], 0)) {
      this.SocketConnect();
    } else {
      this.Deinitilize();
      this.options.gaveUp();
    }
  }

  private disconnect(): void {
    this.stopRetrying();
    this.release();
  }

  private stopRetrying(): void {
    clearInterval(this.retrying);
    this.retrying = undefined;
    this.attempts = 0;
  }

  /** A released client delivers nothing more. */
  private release(): void {
    clearInterval(this.pulse);
    this.showConnected(false);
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
