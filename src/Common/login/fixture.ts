import { afterAll, afterEach, beforeAll, beforeEach } from 'vitest';
import { type PracticeBroker, startBroker } from '../../../practice/broker';
import { useDevice } from '../../device';
import { FakeDevice } from '../../device/fake';
import { createRootScope } from '../../framework/scope';
import type { GoOptions, ModalDialog, PopupService, StateParams } from '../../framework/types';
import { storeIn } from '../fixture';
import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';
import { settings } from '../settings';
import { fn_User } from '../User';
import { handInSessionParts } from './sessionParts';

/** The application without a page: it stands at a practice broker, and says what it would have shown. */
export class Desk {
  broker!: PracticeBroker;
  screens: string[] = [];
  alerts: string[] = [];
  stored = new Map<string, string>();
  /** What is kept of the client for automatic login. */
  disk = new Map<string, unknown>();
  window = new Map<string, string>();
  dialogs: { isShown: boolean }[] = [];
  isLoading = false;
  saysYes = true;

  get screen(): string | undefined {
    return this.screens.at(-1);
  }

  /** Methods that the broker was asked for, in their order; audit and log lines left out. */
  get asked(): string[] {
    return this.broker
      .received()
      .map((call) => call.method)
      .filter((method) => !method.startsWith('Log') || method === 'Login' || method === 'LogOff');
  }
}

export function openDesk(): Desk {
  const desk = new Desk();
  const calls = new Set<Promise<unknown>>();
  const { fetch } = globalThis;
  beforeAll(async () => {
    globalThis.fetch = (...call) => {
      const answer = fetch(...call);
      calls.add(answer);
      return answer;
    };
    desk.broker = await startBroker();
    settings.rsaPublicKey = desk.broker.publicKey;
    Global.URL_TESSVALWCF = `${desk.broker.address}/TessvalJSONWCF.svc/`;
    Global.URL_TRADINGWCF = `${desk.broker.address}/TradingJSONWCF.svc/`;
    Global.URL_PGDPWCF = `${desk.broker.address}/PGDPJSONWCF.svc/`;
  });
  beforeEach(() => seat(desk));
  afterEach(async () => {
    // what a session still asks for when its test ends would be found among the calls of the next one
    await Promise.race([Promise.allSettled(calls), new Promise((resolve) => setTimeout(resolve, 2000))]);
    calls.clear();
    for (const session of [...desk.broker.world.sessions]) desk.broker.world.endSession(session);
    desk.broker.behaveWell();
    desk.broker.forget();
  });
  afterAll(() => {
    globalThis.fetch = fetch;
    return desk.broker.stop();
  });
  return desk;
}

function seat(desk: Desk): void {
  Object.assign(desk, {
    screens: ['Main.Login'],
    alerts: [],
    stored: new Map(),
    disk: new Map(),
    window: new Map(),
    dialogs: [],
    isLoading: false,
    saysYes: true,
  });
  const { configuration, texts } = desk.broker.world;
  Global.dConfigMaster = { ...configuration };
  Global.dMsgMaster = { ...texts };
  Global.User = new fn_User();
  Object.assign(Global, { IsGuestUser: true, isSessionExpired: false, AutoLoginFlag: false });
  Object.assign(Global, { AutoLoginChangePwdFlag: false, QuickTourInfo: '0', IBTServerTime: '10-3-2026' });
  handInSessionParts(async () => ({}));
  useDevice(new FakeDevice());

  const show = (text: unknown) => void desk.alerts.push(String(text));
  Global.Popup = {
    showAlert: (_title: unknown, text: unknown) => {
      show(text);
      return { close() {} };
    },
    showConfirm: (_title: unknown, text: unknown, yes?: () => void, no?: () => void) => {
      show(text);
      if (desk.saysYes) yes?.();
      else no?.();
      return { close() {} };
    },
    dropMessages() {},
  } as unknown as PopupService;
  Global.ToastMessage = { showToastMessage: show };

  storeIn(desk.stored, desk);
  const load = (isLoading: boolean) => () => {
    desk.isLoading = isLoading;
  };
  Object.assign(ScenaGlobal, {
    RedirectState: '',
    SharedObject: null,
    RootScope: createRootScope((_operation, error) => {
      throw error;
    }),
    Progress: {
      showLoader: load(true),
      hideLoader: load(false),
      showAutoLoginLoader: load(true),
      hideAutoLoginLoader: load(false),
    },
    State: {
      get current() {
        return { name: desk.screen ?? '', params: {} };
      },
      go: async (name: string, _params?: StateParams, options?: GoOptions) => {
        desk.screens.push(options?.reload && name === desk.screen ? `${name} again` : name);
        return true;
      },
      arrived: async () => {},
      onChanged: () => () => {},
    },
    scenaHistory: { clearHistory() {}, clearCache() {}, nextViewOptions() {} },
    Timeout: (task: () => void, ms = 0) => {
      const timer = setTimeout(task, ms);
      return { cancel: () => clearTimeout(timer) };
    },
    ModalDialog: { create: () => dialog(desk) },
  });
}

export function dialog(desk: Desk): ModalDialog {
  const made = {
    isShown: false,
    show: () => {
      made.isShown = true;
    },
    hide: () => {
      made.isShown = false;
    },
    remove: () => {
      made.isShown = false;
    },
  };
  desk.dialogs.push(made);
  return made;
}
