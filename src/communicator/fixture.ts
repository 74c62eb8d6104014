import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, vi } from 'vitest';
import { WebSocket as Socket } from 'ws';
import { type PracticeBroker, startBroker } from '../../practice/broker';
import { subscriptions } from '../../practice/subscriptions';
import type { Session } from '../../practice/types';
import { encryptSessionToken } from '../Common/encryption';
import { storeIn } from '../Common/fixture';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { settings } from '../Common/settings';
import { fn_User } from '../Common/User';
import type { ScreenScope } from '../framework/types';
import { fn_MarketStatusModel } from '../Trading/exchange/marketStatus';
import { TradingGlobal } from '../Trading/tradingMethods';
import { fn_Communicator } from './communicator';
import { fn_BestFiveRequest, fn_MultiTouchLineRequest } from './requests';

/** As in a browser, a socket that is closed while it connects tells nobody. */
export class BrowserSocket extends Socket {
  constructor(address: string) {
    super(address);
    this.on('error', () => {});
  }
}

const TOPICS = ['MTLRES', 'B5RES', 'OLRES', 'AIRES', 'MKTSTATUSRES', 'APPHEARTBEATRES'] as const;

export const PACE = {
  SOCKET_RECONNECTION_TIME_VALUE: '20',
  SOCKET_RECONNECTION_RETRY_COUNT: '3',
  AUTOREFRESH_ONOFF_STATUS: 'ON',
  AUTOREFRESH_TIMER_VALUE: '20',
  KEEPALIVE_TIMER_VALUE: '30',
  APP_HEARTBEAT_REQUEST_TIMER_VALUE: '60000',
};

export const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
export const until = (check: () => void | Promise<void>) => vi.waitFor(check, { interval: 5 });

/** The live data channel without a page, against a practice broker. */
export class Channel {
  broker!: PracticeBroker;
  communicator!: fn_Communicator;
  session!: Session;
  readonly toasts: string[] = [];
  readonly alerts: string[] = [];
  /** What stood on the screen of prices and orders that are not live, one after the other. */
  readonly notices: string[] = [];
  private readonly published = new Map<string, unknown[]>();

  async open(keyFolder: string): Promise<void> {
    this.broker = await startBroker({ keyFolder });
    settings.rsaPublicKey = this.broker.publicKey;
    vi.stubGlobal('WebSocket', BrowserSocket);
    Object.assign(Global, {
      URL_TRADINGWCF: `${this.broker.address}/TradingJSONWCF.svc/`,
      URL_TESSVALWCF: `${this.broker.address}/TessvalJSONWCF.svc/`,
      SecurePort: { Protocol: 'ws' },
      ToastMessage: { showToastMessage: (text: string) => this.toasts.push(text) },
      Popup: { showAlert: (_: string, text: string) => this.alerts.push(text) },
    });
    const refresh = () => void this.notices.push(Global.LiveNotice ?? '');
    ScenaGlobal.RootScope = { refresh } as ScreenScope;
    Global.MarketStatus = new fn_MarketStatusModel();
    this.communicator = new fn_Communicator(TradingGlobal.TradingMethods);
    for (const topic of TOPICS)
      Global.pubsub.subscribe(topic, (_, record) => {
        this.published.set(topic, [...this.on(topic), record.MsgCode || record.Scrip?.Token || record]);
      });
  }

  /** Codes, tokens or records that were published since the test began. */
  on(topic: string): unknown[] {
    return this.published.get(topic) ?? [];
  }

  forget(): void {
    storeIn(new Map());
    this.published.clear();
    this.toasts.length = 0;
    this.alerts.length = 0;
    this.notices.length = 0;
    this.broker.forget();
  }

  logIn(twoServers: boolean, userId = 'ASHA01'): void {
    const { world, interactive, broadcast } = this.broker;
    this.session = world.startSession(world.accounts.find((account) => account.userId === userId)!);
    Global.IsGuestUser = false;
    Global.isSessionExpired = false;
    Global.User = Object.assign(new fn_User(), {
      UserId: userId,
      QCToken: this.session.token,
      EncryptedQCToken: encryptSessionToken(this.session.token),
      LoginMode: 2,
      StreamingAllowed: true,
      MULTIQC: twoServers ? 'ON' : 'OFF',
      QC_INTERACTIVE_IP_ADDRESS: '127.0.0.1',
      QC_INTERACTIVE_PORT: interactive.port,
      QC_BROADCAST_IP_ADDRESS: '127.0.0.1',
      QC_BROADCAST_PORT: broadcast.port,
    });
    this.communicator.LoadCommunicator();
  }

  follow(operation: 1 | 2, ...tokens: string[]): void {
    const request = new fn_MultiTouchLineRequest();
    request.OperationType = operation;
    request.ScripList = tokens.map((Token) => ({ MktSegId: 1, Token }));
    Global.pubsub.publish('MTLREQ', request);
  }

  followDepth(operation: number, Token: string): void {
    const request = new fn_BestFiveRequest();
    Object.assign(request.Scrip.ScripDet, { MktSegId: 1, Token });
    Object.assign(request, { OperationType: operation, ByPassRequestStore: false });
    Global.pubsub.publish('B5REQ', request);
  }

  /** What the servers stream to the client. */
  get followed(): string[] {
    return subscriptions(this.broker.world)
      .followed('touchline')
      .map((scrip) => scrip.token);
  }

  /** Tokens of shares. */
  get cash(): string[] {
    return this.broker.world.scrips.filter((scrip) => scrip.segment === 1).map((scrip) => scrip.token);
  }

  get connections(): number[] {
    return [this.broker.interactive.connections, this.broker.broadcast.connections];
  }
}

export function openChannel(): Channel {
  const channel = new Channel();
  let keyFolder: string;
  beforeAll(async () => {
    keyFolder = mkdtempSync(join(tmpdir(), 'session-'));
    await channel.open(keyFolder);
  });
  beforeEach(() => {
    Object.assign(Global.dConfigMaster, PACE);
    channel.forget();
  });
  afterEach(async () => {
    Global.pubsub.publish('StopAutoRefresh');
    await pause(1);
    await vi.waitFor(() => expect(channel.connections).toEqual([0, 0]));
    channel.broker.behaveWell();
    channel.broker.forget();
  });
  afterAll(async () => {
    await channel.broker.stop();
    rmSync(keyFolder, { recursive: true });
  });
  return channel;
}
