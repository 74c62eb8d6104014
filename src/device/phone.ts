import { App } from '@capacitor/app';
import {
  Capacitor,
  CapacitorHttp,
  type HttpOptions,
  type HttpResponse,
  registerPlugin,
} from '@capacitor/core';
import { Device as Facts } from '@capacitor/device';
import { Dialog } from '@capacitor/dialog';
import { Geolocation } from '@capacitor/geolocation';
import { Keyboard as KeyboardPlugin } from '@capacitor/keyboard';
import { type ConnectionStatus, Network as NetworkPlugin } from '@capacitor/network';
import { ScreenOrientation } from '@capacitor/screen-orientation';
import { Share } from '@capacitor/share';
import { SplashScreen } from '@capacitor/splash-screen';
import { StatusBar } from '@capacitor/status-bar';
import { SpeechRecognition, type SpeechRecognitionStartOptions } from '@capgo/capacitor-speech-recognition';
import { strictAddress } from './addresses';
import { closeKeyboard, FORM_TYPE, JSON_TYPE, pageLife, readContent } from './browser';
import { phonePages, whenFree } from './phonePages';
import { phonePush } from './phonePush';
import type { Analytics, Device, Keyboard, Network, OutsideAnswer, Speech } from './types';

const POSITION_MS = 10_000;
const CONNECT_MS = 10_000;

/** What cannot be had is `undefined`, and what cannot be done is left out. */
const answer = <T>(call: Promise<T>): Promise<T | undefined> => call.catch(() => undefined);
const attempt = (call: Promise<unknown>): void => void answer(call);

export async function phoneDevice(): Promise<Device> {
  const platform = Capacitor.getPlatform() === 'ios' ? 'iOS' : 'Android';
  return {
    platform,
    async facts() {
      const [info, identity] = await Promise.all([answer(Facts.getInfo()), answer(Facts.getId())]);
      if (!info || !identity) return undefined;
      const { osVersion: version, manufacturer, model } = info;
      return { version, manufacturer, model, id: identity.identifier };
    },
    async application() {
      const info = await answer(App.getInfo());
      return info && { version: info.version, packageId: info.id };
    },
    async position() {
      const options = { timeout: POSITION_MS, enableHighAccuracy: false };
      return (await answer(Geolocation.getCurrentPosition(options)))?.coords;
    },
    network: await phoneNetwork(),
    life: {
      onPause: (task) => attempt(App.addListener('pause', task)),
      onResume: (task) => attempt(App.addListener('resume', task)),
      ...pageLife,
      onBack: (task) => attempt(App.addListener('backButton', task)),
      exit: () => attempt(App.exitApp()),
    },
    display: {
      hideSplash: () => attempt(SplashScreen.hide()),
      lockPortrait: () => attempt(ScreenOrientation.lock({ orientation: 'portrait' })),
      lockLandscape: () => attempt(ScreenOrientation.lock({ orientation: 'landscape' })),
      overlayStatusBar: (overlay) => attempt(StatusBar.setOverlaysWebView({ overlay })),
    },
    keyboard: phoneKeyboard(),
    pages: phonePages,
    speech,
    canShare: true,
    async share({ title, text }) {
      await Share.share({ title, text }).catch((error: Error) => {
        if (!/cancel/i.test(error.message)) throw error;
      });
    },
    async alert({ title, text, button }) {
      await whenFree();
      await answer(Dialog.alert({ title, message: plainText(text), buttonTitle: button }));
    },
    // a project without a Firebase file is made without them
    push: ['PushNotifications', 'FCM'].every(Capacitor.isPluginAvailable) ? phonePush(platform) : undefined,
    analytics: analytics(),
    get: (address, limitMs) => ask(limitMs, { url: address, headers: { 'Cache-Control': 'no-cache' } }),
    askJson: (address, limitMs, body) =>
      ask(limitMs, {
        url: address,
        method: body === undefined ? 'GET' : 'POST',
        headers: JSON_TYPE,
        ...(body !== undefined && { data: body }),
      }),
    askForm: (address, limitMs, data) =>
      ask(limitMs, { url: address, method: 'POST', headers: FORM_TYPE, data }),
    // the engine of iPhones repeats no POST
    postOnce: platform === 'Android' ? postOnce : undefined,
  };
}

/** A native alert draws no markup. */
function plainText(text: string): string {
  const lines = text.replace(/<br\s*\/?>|<\/?p>/gi, '\n');
  return new DOMParser().parseFromString(lines, 'text/html').body.textContent?.trim() ?? '';
}

/** The phone's own limits begin anew with each piece of an answer; this one ends the whole. */
async function ask(limitMs: number, asked: HttpOptions): Promise<OutsideAnswer | undefined> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<undefined>((resolve) => {
    timer = setTimeout(() => resolve(undefined), limitMs);
  });
  const url = strictAddress(asked.url);
  const options = { ...asked, url, connectTimeout: limitMs, readTimeout: limitMs };
  const given = await Promise.race([answer(CapacitorHttp.request(options)), late]);
  clearTimeout(timer);
  return given && readAnswer(given);
}

/**
 * The web view would send it again on another connection; the phone's own client keeps no copy. No clock of the page
 * ends it: it could still leave after the client has read that the broker knows of nothing.
 */
async function postOnce(url: string, limitMs: number, data: string): Promise<OutsideAnswer | undefined> {
  const given = await answer(
    CapacitorHttp.request({
      url,
      method: 'POST',
      headers: { ...JSON_TYPE, Connection: 'close' },
      data,
      connectTimeout: CONNECT_MS,
      readTimeout: limitMs,
    }),
  );
  return given && readAnswer(given);
}

const readAnswer = ({ status, data }: HttpResponse): OutsideAnswer => ({
  status,
  content: typeof data === 'string' ? readContent(unescaped(data)) : data,
});

/** Of an answer that is one JSON text, Android takes the quotes off and leaves what they have escaped. */
function unescaped(data: string): string {
  if (Capacitor.getPlatform() !== 'android') return data;
  try {
    return JSON.parse(`"${data}"`);
  } catch {
    return data;
  }
}

/**
 * Android calls a network connected only after a test of its own, which fails for a moment with every change
 * of network, and for good where an office blocks it. The broker may be reached all the same.
 */
const hasNetwork = ({ connected, connectionType = 'none' }: Partial<ConnectionStatus>): boolean =>
  connected || connectionType !== 'none';

async function phoneNetwork(): Promise<Network> {
  const status = await answer(NetworkPlugin.getStatus());
  let online = status && hasNetwork(status);
  let type = status?.connectionType;
  const watchers = new Set<(online: boolean) => void>();
  attempt(
    NetworkPlugin.addListener('networkStatusChange', (now) => {
      // Android says so at each change of the signal, too
      if (hasNetwork(now) === online && now.connectionType === type) return;
      online = hasNetwork(now);
      type = now.connectionType;
      for (const changed of watchers) changed(online);
    }),
  );
  return {
    get online() {
      return online;
    },
    watch(changed) {
      watchers.add(changed);
      return () => void watchers.delete(changed);
    },
  };
}

function phoneKeyboard(): Keyboard {
  let shown = false;
  const watchers = new Set<(shown: boolean) => void>();
  const tell = (now: boolean) => () => {
    shown = now;
    for (const changed of watchers) changed(now);
  };
  attempt(KeyboardPlugin.addListener('keyboardDidShow', tell(true)));
  attempt(KeyboardPlugin.addListener('keyboardDidHide', tell(false)));
  return {
    get shown() {
      return shown;
    },
    watch(changed) {
      watchers.add(changed);
      return () => void watchers.delete(changed);
    },
    close: closeKeyboard,
    showAccessoryBar: (isVisible) => attempt(KeyboardPlugin.setAccessoryBarVisible({ isVisible })),
  };
}

const FIRST_WORD_MS = 8000;
const SILENCE_MS = 1500;

/** iOS listens until it is told to stop, and says meanwhile what it has understood. */
async function untilSilence(options: SpeechRecognitionStartOptions): Promise<string[]> {
  let heard: string[] = [];
  let stop = () => {};
  const silence = new Promise<void>((resolve) => {
    stop = resolve;
  });
  let timer = setTimeout(stop, FIRST_WORD_MS);
  const listeners = await Promise.all([
    SpeechRecognition.addListener('partialResults', ({ matches = [] }) => {
      if (matches.length > 0) heard = matches;
      clearTimeout(timer);
      timer = setTimeout(stop, SILENCE_MS);
    }),
    SpeechRecognition.addListener('listeningState', ({ state }) => {
      if (state === 'stopped') stop();
    }),
  ]);
  try {
    await SpeechRecognition.start({ ...options, partialResults: true });
    await silence;
    await answer(SpeechRecognition.stop());
    return heard;
  } finally {
    clearTimeout(timer);
    for (const listener of listeners) void listener.remove();
  }
}

/** What Android refuses with when the client closes its dialog. */
const CLOSED = '0';

const speech: Speech = {
  available: async () => (await answer(SpeechRecognition.available()))?.available ?? false,
  async listen({ language, prompt, most }) {
    const { speechRecognition } = await SpeechRecognition.requestPermissions();
    if (speechRecognition !== 'granted') throw new Error('The microphone may not be used');
    const options = { language, prompt, maxResults: most };
    if (Capacitor.getPlatform() === 'ios') return untilSilence(options);
    return SpeechRecognition.start({ ...options, popup: true }).then(
      ({ matches }) => matches ?? [],
      (error: Error) => {
        if (error.message !== CLOSED) throw error;
        return [];
      },
    );
  },
};

interface Tracker {
  setCollectionEnabled(options: { enabled: boolean }): Promise<void>;
  setScreenName(options: { screenName: string }): Promise<void>;
  logEvent(options: { name: string; params: Record<string, string> }): Promise<void>;
  setUserId(options: { userId: string }): Promise<void>;
  setUserProperty(options: { name: string; value: string }): Promise<void>;
}

/** A build that wants its use counted adds a tracker plugin under this name; without one nothing is sent. */
function analytics(): Analytics | undefined {
  const name = 'FirebaseAnalytics';
  if (!Capacitor.isPluginAvailable(name)) return undefined;
  const tracker = registerPlugin<Tracker>(name);
  return {
    collect: (enabled) => tracker.setCollectionEnabled({ enabled }),
    screen: (screenName) => tracker.setScreenName({ screenName }),
    event: (event, params) => tracker.logEvent({ name: event, params }),
    user: (userId) => tracker.setUserId({ userId }),
    property: (property, value) => tracker.setUserProperty({ name: property, value }),
  };
}
