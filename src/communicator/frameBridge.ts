import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { FindValue } from './fields';
import { type SocketChannelId, startHeartbeat } from './heartbeat';
import { LOGGED_ON } from './messageCodes';
import { lossText, notice } from './notices';
import { ProcessLogonResponse } from './notifications';
import { fn_Comm } from './requestHandlers';
import { fn_QCParser } from './requestTexts';
import { ResponseStore } from './responseStore';
import { type MessageSource, ProcessPacketString } from './socketMessages';

const PAGE = 'Trading/communicator/Communicator';

interface BridgePage extends Window {
  fn_SendRequestFromHTML5?(request: string): void;
}

export interface BridgeOptions {
  /** The server that brings the prices. */
  prices: SocketChannelId;
  gaveUp(id: SocketChannelId): void;
}

/**
 * Live data on a host without WebSocket: a page of the broker in a hidden frame holds the connections to both
 * servers. It takes each request as a text, and tells every message and event of the servers as one.
 */
export class fn_JSComm extends fn_Comm implements MessageSource {
  protected readonly QCParser = new fn_QCParser();
  SocketChannelId: SocketChannelId | '' = '';
  private readonly frame = document.createElement('iframe');
  private readonly subscription: string;
  private readonly pulses = new Map<SocketChannelId, ReturnType<typeof setInterval> | undefined>();
  private UnloadFlash = false;

  private readonly events: Record<string, ((packet: string) => void) | undefined> = {
    [LOGGED_ON]: (packet) => this.loggedOn(packet),
    SD: (packet) => this.ProcessSocketDisconnect(packet),
    RC: (packet) => this.ProcessReconnectFailure(packet),
    MC: (packet) => this.options.gaveUp(this.GetChannelId(packet)),
    UL: (packet) => this.ProcessUnableToLoadFlash(packet),
  };

  constructor(private readonly options: BridgeOptions) {
    super();
    this.subscription = Global.pubsub.subscribe('FlashResponse', (_, packet) =>
      guarded('ProcessPacketString', 'JSComm', undefined, () => this.ProcessPacketString(packet)),
    );
    window.addEventListener('message', this.receive);
    this.frame.id = 'myIframeComm';
    this.frame.hidden = true;
    this.frame.src = new URL(PAGE, new URL(Global.VirtualDirectory ?? '', document.baseURI)).href;
    // The page logs on with the session that its first request names.
    this.frame.onload = () => this.SendMessage(this.QCParser.CreateKeepAliveRequest());
    document.body.append(this.frame);
  }

  /** The page tests its connections by itself. */
  putToTest(): void {
    this.HandleAppResumeRequest();
  }

  /** What is asked for before the page has logged on is asked for again then. */
  SendMessage(text: string): void {
    guarded('SendMessage', 'JSComm', undefined, () => this.page?.fn_SendRequestFromHTML5?.(text));
  }

  Deinitilize(): void {
    for (const pulse of this.pulses.values()) clearInterval(pulse);
    Global.pubsub.unsubscribe(this.subscription);
    window.removeEventListener('message', this.receive);
    this.frame.remove();
  }

  /** The connections are the page's to close. */
  logOff(): void {}

  private get page(): BridgePage | null {
    return this.frame.contentWindow;
  }

  private readonly receive = ({ source, origin, data }: MessageEvent): void => {
    const isFromPage = source === this.page && origin === new URL(this.frame.src).origin;
    if (isFromPage && typeof data === 'string') Global.pubsub.publish('FlashResponse', data);
  };

  private ProcessPacketString(packet: string): void {
    const own = this.events[FindValue(packet, 64)];
    if (own) own(packet);
    else ProcessPacketString(packet, this);
  }

  private loggedOn(packet: string): void {
    if (FindValue(packet, 'T') === '') return;
    const id = this.GetChannelId(packet);
    this.stopPulse(id);
    this.pulses.set(
      id,
      startHeartbeat(id, this.QCParser, (text) => this.SendMessage(text)),
    );
    if (id === this.options.prices) this.SubscribeRequests();
    ResponseStore.SendOnlineResponse(ProcessLogonResponse(packet, id));
  }

  private ProcessSocketDisconnect(packet: string): void {
    const id = this.GetChannelId(packet);
    this.stopPulse(id);
    ResponseStore.SendOnlineResponse(notice(lossText(id, true)));
  }

  private ProcessReconnectFailure(packet: string): void {
    const server = FindValue(packet, 'T');
    const id = server === '2' || server === '4' ? 'Broadcast' : 'Interactive';
    const isRefusedByProxy = server === '3' || server === '4';
    if (this.UnloadFlash && id === this.options.prices) this.options.gaveUp(id);
    this.tell(packet, lossText(id, false) + (isRefusedByProxy ? '. Incorrect proxy UserID or Password' : ''));
  }

  /** The page cannot reach any server. */
  private ProcessUnableToLoadFlash(packet: string): void {
    this.UnloadFlash = true;
    this.tell(packet, FindValue(packet, 'T'));
  }

  private tell(packet: string, text: string): void {
    ResponseStore.SendOnlineResponse(Object.assign(notice(text), { MsgCode: FindValue(packet, 64) }));
  }

  private stopPulse(id: SocketChannelId): void {
    clearInterval(this.pulses.get(id));
  }

  /** The server that a text of the page is about. */
  private GetChannelId(packet: string): SocketChannelId {
    const server = FindValue(packet, 'T');
    const id = server === '2' ? 'Broadcast' : 'Interactive';
    if (server === '1' || server === '2') this.SocketChannelId = id;
    return id;
  }
}
