import { guarded, guardedAsync } from '../Common/failures';
import { Global } from '../Common/Global';
import type { RequestTopic } from '../Common/pubsub';
import { CONVERSION_WORDS, deliver, notSent, orderWords } from './delivery';
import { fn_WCFComm } from './httpChannel';
import { forgetMarketStatuses } from './marketStatus';
import type { ScripTexts } from './movers';
import { type NoticeCode, notice, noticeText } from './notices';
import { Polling } from './polling';
import type { SocketChannelId } from './pulse';
import { fn_AppInfoResponse } from './records';
import type { fn_Comm } from './requestHandlers';
import { RequestStore } from './requestStore';
import { ResponseStore } from './responseStore';
import { fn_SocketCom } from './socketChannel';
import { WorkerHelper } from './workerHelper';

const REFRESH_MODE = 1;
const STREAMING_MODE = 2;

// biome-ignore lint/suspicious/noExplicitAny: each topic carries the request of its own handler
type Handler = (communicator: fn_Communicator, request: any) => void;

/** What the screens may ask of the channel. Prices come the way that the session has for them. */
const REQUESTS: Partial<Record<RequestTopic, Handler>> = {
  MTLREQ: (communicator, request) => communicator.prices?.HandleTouchLineRequest(request),
  LTLREQ: (communicator, request) => communicator.prices?.HandleLTPTouchLineRequest(request),
  B5REQ: (communicator, request) => communicator.prices?.HandleBestFiveRequest(request),
  INDEXINFOREQ: (communicator, request) => communicator.prices?.HandleMoreIndicesInfoRequest(request),
  INDEXDETAILSREQ: (communicator, request) => communicator.prices?.HandleIndexDetailsRequest(request),
  TGLREQ: (communicator, request) => communicator.prices?.HandleTopGainerRequest(request),
  MASREQ: (communicator, request) => communicator.prices?.HandleMostActiveRequest(request),
  APPSUSPEND: (communicator) => communicator.prices?.HandleAppSuspendRequest(),
  APPRESUME: (communicator) => {
    communicator.prices?.HandleAppResumeRequest();
    communicator.switchNetwork(true);
  },
  OEREQ: ({ http }, order) =>
    void (http?.HandleOrderEntryRequest(order) ?? deliver(order, orderWords(order), notSent)),
  POSCONVREQ: ({ http }, request) =>
    void (http?.HandlePositionConversionRequest(request) ?? deliver(request, CONVERSION_WORDS, notSent)),
  MKTSTATUSREQ: ({ http }) => http?.ManualMarketStatusRequest(),
  MR: (communicator) => communicator.refresh(),
  SOCKETDISCONNECT: (communicator) => communicator.disconnect(),
};

/** A socket, or the page that holds both where there are none. */
interface Connection extends fn_Comm {
  Deinitilize(): void;
  onNWSwitch?(online: boolean): void;
  renew?(): void;
}

/**
 * The live data channel of the application. One login session has the HTTP channel and, when the client may
 * stream, the interactive socket; a second server, where there is one, brings the prices. As long as no socket
 * does, they are polled.
 */
export class fn_Communicator {
  http: fn_WCFComm | undefined;
  private readonly connections = new Map<SocketChannelId, Connection>();
  private readonly polling: Polling;
  /** Prices of another client, or of a guest, must not pass for this session's. */
  private hasForeignPrices = true;

  /** To this client's orders, in this session or the one that it continues. */
  private hasListened = false;

  constructor(private readonly texts: ScripTexts) {
    this.polling = new Polling(texts);
    for (const topic of Object.keys(REQUESTS) as RequestTopic[]) {
      Global.pubsub.subscribe(topic, (_, request) =>
        guarded(`Handler->${topic}`, 'Communicator', undefined, () => REQUESTS[topic]?.(this, request)),
      );
    }
    Global.pubsub.subscribe('StopAutoRefresh', () => this.stop());
    Global.pubsub.subscribe('NW:SWITCH', (_, online: boolean) => {
      if (Global.User.QCToken !== '') this.switchNetwork(online);
    });
  }

  /** The channel that brings prices now, or at least counts who follows them. */
  get prices(): fn_Comm | undefined {
    if (Global.User.LoginMode === REFRESH_MODE) return this.http;
    return this.connections.get(priceServer()) ?? this.http;
  }

  /** Sets the channels up for the client who has just logged in. */
  LoadCommunicator(): void {
    this.close();
    this.connections.clear();
    if (this.hasForeignPrices) this.forgetPrices();
    this.hasForeignPrices = false;
    this.http = new fn_WCFComm(this.texts);
    const { User } = Global;
    if (!User.StreamingAllowed) {
      this.tell('TSVK97');
      User.LoginMode = REFRESH_MODE;
      return;
    }
    if (typeof WebSocket === 'undefined') {
      if (Global.isFlashON) this.poll('Broadcast');
      else void this.openBridge();
      return;
    }
    if (hasTwoServers()) this.connect('Broadcast', User.QC_BROADCAST_IP_ADDRESS, User.QC_BROADCAST_PORT);
    this.connect('Interactive', User.QC_INTERACTIVE_IP_ADDRESS, User.QC_INTERACTIVE_PORT);
  }

  /**
   * Ends every connection of the session, at once. Until the next login the closed channels go on counting
   * what the screens follow, so that a session that takes this one's place brings exactly that.
   */
  close(): void {
    this.disconnect();
    this.polling.stop();
    forgetMarketStatuses();
  }

  switchNetwork(online: boolean): void {
    for (const connection of this.connections.values()) connection.onNWSwitch?.(online);
  }

  disconnect(): void {
    for (const connection of this.connections.values()) connection.Deinitilize();
  }

  /** Asks for everything once more. */
  refresh(): void {
    this.http?.SubscribeRequests();
    this.http?.ManualMarketStatusRequest();
  }

  private stop(): void {
    this.close();
    this.connections.clear();
    this.http = undefined;
    this.forgetPrices();
    this.hasForeignPrices = true;
    this.hasListened = false;
  }

  private forgetPrices(): void {
    RequestStore.ClearStore();
    ResponseStore.clearPrices();
  }

  private connect(id: SocketChannelId, host: string, port: number): void {
    const socket = new fn_SocketCom({
      id,
      address: `${Global.SecurePort.Protocol}://${host}:${port}`,
      bringsPrices: id === priceServer(),
      missed: () => this.gaveUp(id),
      returned: () => this.returned(id),
      opened: (isFirstAttempt) => this.opened(id, isFirstAttempt),
      died: () => {
        for (const connection of this.connections.values()) connection.renew?.();
      },
    });
    this.connections.set(id, socket);
    socket.SocketConnect();
  }

  private openBridge(): Promise<void> {
    const { http } = this;
    return guardedAsync('InitializeJSComm', 'Communicator', undefined, async () => {
      const { fn_JSComm } = await import('./frameBridge');
      if (http !== this.http) return;
      const bridge = new fn_JSComm({ prices: priceServer(), gaveUp: (id) => this.gaveUp(id) });
      for (const id of ['Interactive', 'Broadcast'] as const) this.connections.set(id, bridge);
    });
  }

  private gaveUp(id: SocketChannelId): void {
    const channel = hasTwoServers() ? `${id} ` : '';
    ResponseStore.SendOnlineResponse(notice(channel + noticeText('TSVK102')));
    if (id === 'Interactive') toast('TSVK100');
    if (id !== priceServer()) return;
    if (Global.dConfigMaster['AUTOREFRESH_ONOFF_STATUS'] === 'ON') {
      this.poll(id);
    } else {
      toast('TSVK101');
      this.enterRefreshMode(id, 1);
      this.http?.SubscribeRequests();
    }
  }

  private poll(id: SocketChannelId): void {
    this.tell('TSVK103');
    this.enterRefreshMode(id, 0);
    this.polling.start();
  }

  private returned(id: SocketChannelId): void {
    toast('TSVK98');
    if (id !== priceServer()) return;
    this.polling.stop();
    Global.User.LoginMode = STREAMING_MODE;
    this.connections.get(id)?.SubscribeRequests();
  }

  /** The interactive server tells what becomes of orders and markets once, to whoever listens then. */
  private opened(id: SocketChannelId, isFirstAttempt: boolean): void {
    if (id !== 'Interactive') return;
    const hasGap = !isFirstAttempt || this.hasListened;
    this.hasListened = true;
    if (!hasGap) return;
    const record = new fn_AppInfoResponse();
    record.AppChannelId = id;
    record.AppChannelStatus = 'Connected';
    WorkerHelper.SendMessageToUI('AIRES', record);
  }

  private enterRefreshMode(id: SocketChannelId, mode: 0 | 1): void {
    Global.User.LoginMode = REFRESH_MODE;
    const record = new fn_AppInfoResponse();
    record.AppMode = mode;
    record.AppChannelId = id;
    WorkerHelper.SendMessageToUI('AIRES', record);
  }

  /** Nobody may take prices for live that are not. */
  private tell(code: NoticeCode): void {
    ResponseStore.SendOnlineResponse(notice(noticeText(code)));
    toast(code);
  }
}

function hasTwoServers(): boolean {
  return Global.User.MULTIQC === 'ON';
}

const priceServer = (): SocketChannelId => (hasTwoServers() ? 'Broadcast' : 'Interactive');

function toast(code: NoticeCode): void {
  Global.ToastMessage.showToastMessage(noticeText(code));
}
