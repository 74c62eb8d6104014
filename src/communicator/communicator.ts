import type { Ending } from '../Common/attempt';
import { guarded, guardedAsync } from '../Common/failures';
import { Global } from '../Common/Global';
import type { RequestTopic } from '../Common/pubsub';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import type { SocketChannelId } from './heartbeat';
import { fn_WCFComm } from './httpChannel';
import type { ScripTexts } from './movers';
import { NO_NETWORK, type NoticeCode, notice, noticeText, PRICES_STAND_STILL } from './notices';
import { expectNoNumbers } from './orderNumbers';
import { Polling } from './polling';
import { fn_AppInfoResponse } from './records';
import { conversionWords, deliver, notSent, orderWords } from './requestEndings';
import type { fn_Comm } from './requestHandlers';
import { RequestStore } from './requestStore';
import type { Requests } from './requests';
import { ResponseStore } from './responseStore';
import { fn_SocketCom } from './socketChannel';
import { WorkerHelper } from './workerHelper';

declare module '../Common/Global' {
  interface GlobalState {
    /** What a client reads for as long as his prices are not live, or nobody tells him of his orders. */
    LiveNotice?: string;
  }
}

const REFRESH_MODE = 1;
const STREAMING_MODE = 2;

type Handlers = {
  [T in RequestTopic]?: (
    communicator: fn_Communicator,
    request: T extends keyof Requests ? Requests[T] : undefined,
  ) => void;
};

/** What the screens may ask of the channel. Prices come the way that the session has for them. */
const REQUESTS: Handlers = {
  MTLREQ: (communicator, request) => communicator.prices?.HandleTouchLineRequest(request),
  LTLREQ: (communicator, request) => communicator.prices?.HandleLTPTouchLineRequest(request),
  B5REQ: (communicator, request) => communicator.prices?.HandleBestFiveRequest(request),
  INDEXINFOREQ: (communicator, request) => communicator.prices?.HandleMoreIndicesInfoRequest(request),
  INDEXDETAILSREQ: (communicator, request) => communicator.prices?.HandleIndexDetailsRequest(request),
  TGLREQ: (communicator, request) => communicator.prices?.HandleTopGainerRequest(request),
  MASREQ: (communicator, request) => communicator.prices?.HandleMostActiveRequest(request),
  APPSUSPEND: (communicator) => communicator.sleep(),
  APPRESUME: (communicator) => communicator.wake(),
  OEREQ: (communicator, order) =>
    void communicator.expectNews(
      (http) => http?.HandleOrderEntryRequest(order) ?? deliver(order, orderWords(order), notSent),
    ),
  POSCONVREQ: (communicator, request) =>
    void communicator.expectNews(
      (http) =>
        http?.HandlePositionConversionRequest(request) ?? deliver(request, conversionWords(request), notSent),
    ),
  MKTSTATUSREQ: ({ http }, request) => void http?.ManualMarketStatusRequest().then(request?.ended),
  MR: (communicator) => communicator.refresh(),
  SOCKETDISCONNECT: (communicator) => communicator.disconnect(),
};

/** A socket, or the page that holds both where there are none. */
interface Connection extends fn_Comm {
  Deinitilize(): void;
  /** It may have died without a word. */
  putToTest(afterSleep?: boolean): void;
  onNWSwitch?(online: boolean): void;
  readonly heard?: number;
  expectNews?(heard: number): void;
  stands?(): Promise<void> | undefined;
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
  private isAsleep = false;
  /** What he reads of his prices and of his orders. */
  private readonly missing = { network: '', orders: '', prices: '' };

  constructor(private readonly texts: ScripTexts) {
    this.polling = new Polling(texts, (works) =>
      this.tellMissing({ prices: works ? noticeText('TSVK103') : PRICES_STAND_STILL }),
    );
    for (const topic of Object.keys(REQUESTS) as RequestTopic[]) {
      Global.pubsub.subscribe(topic, (_, request) =>
        guarded(`Handler->${topic}`, 'Communicator', undefined, () =>
          REQUESTS[topic]?.(this, request as never),
        ),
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
      ResponseStore.SendOnlineResponse(notice(noticeText('TSVK97')));
      toast('TSVK97');
      this.tellMissing({ prices: noticeText('TSVK97') });
      User.LoginMode = REFRESH_MODE;
      tellOfOrders('Disconnected');
      return;
    }
    if (typeof WebSocket === 'undefined') {
      if (!Global.isFlashON) return void this.openBridge();
      tellOfOrders('Disconnected');
      this.poll('Broadcast');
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
    this.tellMissing({ network: '', orders: '', prices: '' });
  }

  /**
   * What a browser says of its network is a guess, and no connection lives on in another network, whatever it
   * seems: what stands is put to the test.
   */
  switchNetwork(online: boolean): void {
    if (!online && !ScenaGlobal.isNetworkAvailable) {
      for (const connection of this.all) connection.onNWSwitch?.(false);
      this.tellMissing({ network: NO_NETWORK });
      return;
    }
    this.test();
    if (!online) return;
    for (const connection of this.all) connection.onNWSwitch?.(true);
    this.polling.renew();
    this.tellMissing({ network: '' });
  }

  /** Nobody looks: what would come now is neither asked for nor sent. */
  sleep(): void {
    this.isAsleep = true;
    this.asked?.HandleAppSuspendRequest();
  }

  wake(): void {
    this.isAsleep = false;
    if (this.prices === this.http) this.asked?.HandleAppResumeRequest();
    for (const connection of this.all) {
      connection.putToTest(true);
      connection.onNWSwitch?.(true);
    }
  }

  private get all(): Set<Connection> {
    return new Set(this.connections.values());
  }

  /** It asks for prices, and the end of a sleep brings it anyway. */
  private test(silent?: SocketChannelId): void {
    if (this.isAsleep) return;
    for (const connection of this.all)
      if (!silent || connection !== this.connections.get(silent)) connection.putToTest();
  }

  private get asked(): fn_Comm | undefined {
    return this.polling.isRunning ? this.polling : this.prices;
  }

  /** A connection on which nothing is told of what has just been sent is dead. */
  async expectNews(send: (http: fn_WCFComm | undefined) => Promise<Ending | undefined>): Promise<void> {
    const connection = this.connections.get('Interactive');
    const { heard } = connection ?? {};
    const ending = await send(this.http);
    if (ending && ending.end !== 'refused' && heard !== undefined) connection?.expectNews?.(heard);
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
      isAsleep: () => this.isAsleep,
      missed: () => this.gaveUp(id),
      returned: () => this.returned(id),
      pricesMissed: () => this.missPrices(id),
      pricesReturned: () => this.stream(id),
      // what has ended one without a word has mostly ended the other
      wasSilent: () => this.test(id),
      // that of the orders answers no question: while the other one stands, it is noticed when both are dead
      witness: () => (id === priceServer() ? undefined : this.connections.get(priceServer())?.stands?.()),
      opened: (isFirst) => this.opened(id, isFirst),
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
    if (id === 'Interactive') {
      this.tellMissing({ orders: noticeText('TSVK100') });
      tellOfOrders('Disconnected');
    }
    if (id === priceServer()) this.missPrices(id);
  }

  private missPrices(id: SocketChannelId): void {
    if (Global.dConfigMaster['AUTOREFRESH_ONOFF_STATUS'] === 'ON') {
      this.poll(id);
    } else {
      this.tellMissing({ prices: noticeText('TSVK101') });
      this.enterRefreshMode(id, 1);
      this.http?.SubscribeRequests();
    }
  }

  private poll(id: SocketChannelId): void {
    ResponseStore.SendOnlineResponse(notice(noticeText('TSVK103')));
    this.enterRefreshMode(id, 0);
    this.polling.start();
    if (this.isAsleep) this.polling.pause();
  }

  private returned(id: SocketChannelId): void {
    toast('TSVK98');
    if (id === 'Interactive') {
      this.tellMissing({ orders: '' });
      this.opened(id, false);
    }
  }

  private stream(id: SocketChannelId): void {
    this.polling.stop();
    this.tellMissing({ prices: '' });
    Global.User.LoginMode = STREAMING_MODE;
    // it opened while he was away, perhaps, and was told so
    if (!this.isAsleep) this.connections.get(id)?.HandleAppResumeRequest();
  }

  /** The interactive server tells what becomes of orders and markets once, to whoever listens then. */
  private opened(id: SocketChannelId, isFirst: boolean): void {
    if (id !== 'Interactive') return;
    if (!isFirst || this.hasListened) {
      expectNoNumbers();
      tellOfOrders('Connected');
    }
    this.hasListened = true;
  }

  private enterRefreshMode(id: SocketChannelId, mode: 0 | 1): void {
    Global.User.LoginMode = REFRESH_MODE;
    const record = new fn_AppInfoResponse();
    record.AppMode = mode;
    record.AppChannelId = id;
    WorkerHelper.SendMessageToUI('AIRES', record);
  }

  /** Nobody may take prices for live that are not, nor an order for refused by nobody. */
  private tellMissing(texts: Partial<typeof this.missing>): void {
    Object.assign(this.missing, texts);
    const { network, orders, prices } = this.missing;
    const text = network || [orders, prices].filter(Boolean).join('\n');
    if (text === (Global.LiveNotice ?? '')) return;
    Global.LiveNotice = text;
    ScenaGlobal.RootScope?.refresh();
  }
}

/** Whether anything tells of them from now on; whoever shows them asks for what was missed. */
function tellOfOrders(status: 'Connected' | 'Disconnected'): void {
  const record = new fn_AppInfoResponse();
  record.AppChannelId = 'Interactive';
  record.AppChannelStatus = status;
  WorkerHelper.SendMessageToUI('AIRES', record);
}

function hasTwoServers(): boolean {
  return Global.User.MULTIQC === 'ON';
}

const priceServer = (): SocketChannelId => (hasTwoServers() ? 'Broadcast' : 'Interactive');

function toast(code: NoticeCode): void {
  Global.ToastMessage.showToastMessage(noticeText(code));
}
