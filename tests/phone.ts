import type { HttpOptions } from '@capacitor/core';

/** What a test sees of the phone that the page runs in. */
export interface PlayedPhone {
  /** Calls of native services, such as ['FCM', 'subscribeTo', { topic: 'guest' }]. */
  calls: [service: string, method: string, options: unknown][];
  /** Lets a native service tell something: ('Network', 'networkStatusChange', { connected: false }). */
  tell(service: string, event: string, data?: unknown): void;
}

declare global {
  interface Window {
    phone: PlayedPhone;
    /** Its own HTTP client, which is none of the browser's. */
    sendFromPhone?: typeof sendFromPhone;
  }
}

export interface PhoneSettings {
  platform: 'android' | 'ios';
  /** What services answer, by 'Service.method'; a text is why they refuse. */
  answers?: Record<string, unknown>;
  /** What services tell as soon as somebody listens, by 'Service.event': a tap that started the application. */
  waiting?: Record<string, unknown>;
}

/** Runs in Node: what the phone sends by itself knows nothing of the page, its origin and its connections. */
export async function sendFromPhone(url: string, asked: RequestInit) {
  const answer = await fetch(url, asked);
  return {
    status: answer.status,
    isJson: answer.headers.get('Content-Type')?.includes('json'),
    text: await answer.text(),
  };
}

/**
 * Stands in the place of the native side of a phone. The application finds its plug-ins there and runs its
 * own code for phones. Runs in the page before anything else, so it stands by itself.
 */
export function playPhone({ platform, answers = {}, waiting = {} }: PhoneSettings): void {
  const services: Record<string, string> = {
    App: 'getInfo exitApp',
    AppLauncher: 'openUrl',
    CapacitorHttp: 'request',
    CapgoInAppBrowser: 'openWebView executeScript close clearAllCookies',
    Device: 'getInfo getId',
    Dialog: 'alert',
    FCM: 'getToken subscribeTo unsubscribeFrom',
    Geolocation: 'getCurrentPosition',
    Keyboard: 'setAccessoryBarVisible',
    LocalNotifications: 'registerActionTypes',
    Network: 'getStatus',
    PushNotifications: 'requestPermissions register',
    ScreenOrientation: 'lock',
    Share: 'share',
    SplashScreen: 'hide',
    SpeechRecognition: 'available requestPermissions start stop',
    StatusBar: 'setOverlaysWebView',
  };
  const known: Record<string, unknown> = {
    'App.getInfo': { version: '2.1.0', id: 'com.broker.trading' },
    'AppLauncher.openUrl': { completed: true },
    'Device.getInfo': { osVersion: '8.1', manufacturer: 'Maker', model: 'Phone 5' },
    'Device.getId': { identifier: 'PHONE-1' },
    'Network.getStatus': { connected: true, connectionType: 'wifi' },
    'PushNotifications.requestPermissions': { receive: 'granted' },
    'FCM.getToken': { token: 'fcm-token' },
    ...answers,
  };
  const refuse = (message: string) => {
    throw new Error(message);
  };
  const method = (rtype: string) => (name: string) => ({ name, rtype });
  const listeners: { service: string; event: string; callback: (data: unknown) => void }[] = [];
  const phone: PlayedPhone = {
    calls: [],
    tell(service, event, data) {
      for (const listener of listeners)
        if (listener.service === service && listener.event === event) listener.callback(data);
    },
  };
  const host: Record<string, unknown> =
    platform === 'android' ? { androidBridge: {} } : { webkit: { messageHandlers: { bridge: {} } } };

  /** A page of the broker stands over the application, with what the phone gives it and a button to close it. */
  const opened = new Map<string, HTMLElement>();
  const isBehindPage = () => platform === 'ios' && opened.size > 0;
  function openPage(id: string, address: string): void {
    if (isBehindPage()) refuse('Failed to present webview');
    if (new URL(address).origin !== globalThis.location?.origin) return;
    const [view, done, frame] = ['dialog', 'button', 'iframe'].map((name) => document.createElement(name));
    done!.textContent = 'Done';
    done!.onclick = () => closePage(id);
    view!.style.cssText = 'position:fixed;inset:0;z-index:99;display:grid;grid-template-rows:44px 1fr;';
    view!.style.cssText += 'width:100%;height:100%;max-width:none;max-height:none;padding:0;border:0';
    frame!.style.cssText = 'width:100%;height:100%;border:0';
    frame!.onload = () => {
      const page = (frame as HTMLIFrameElement).contentWindow!;
      phone.tell('CapgoInAppBrowser', 'urlChangeEvent', { id, url: page.location.href });
      const postMessage = (message: object) =>
        phone.tell('CapgoInAppBrowser', 'messageFromWebview', { ...message, id });
      Object.assign(page, { mobileApp: { postMessage } });
    };
    (frame as HTMLIFrameElement).src = address;
    view!.append(done!, frame!);
    document.body.append(view!);
    opened.set(id, view!);
  }
  function closePage(id: string): void {
    opened.get(id)?.remove();
    if (opened.delete(id)) phone.tell('CapgoInAppBrowser', 'closeEvent', { id });
  }
  const native: Record<string, (options: never, id: string) => unknown> = {
    async 'CapacitorHttp.request'({ url, method = 'GET', headers = {}, data }: HttpOptions) {
      const asked = { method, headers, ...(data && { body: data }) };
      const send = globalThis.window?.sendFromPhone ?? sendFromPhone;
      // the build of the roads names no host, as that for a phone has to
      const address = new URL(url, globalThis.location?.href).href;
      const { status, isJson, text } = await send(address, asked);
      const isQuoted = platform === 'android' && /^".*"$/.test(text);
      return {
        status,
        data: !isJson ? text : isQuoted ? text.slice(1, -1) : JSON.parse(text),
      };
    },
    // never, behind a page
    'Dialog.alert': () => (isBehindPage() ? new Promise(() => {}) : {}),
    'App.exitApp': () => platform === 'ios' && refuse('not implemented'),
    'Keyboard.setAccessoryBarVisible': () => platform === 'android' && refuse('not implemented'),
    'CapgoInAppBrowser.openWebView': ({ url }: { url: string }, id) => openPage(id, url),
    'CapgoInAppBrowser.close': ({ id }: { id: string }) => closePage(id),
    'CapgoInAppBrowser.executeScript'({ id, code }: { id: string; code: string }) {
      const page = opened.get(id)?.querySelector('iframe')?.contentWindow as typeof globalThis | undefined;
      if (page && 'mobileApp' in page) page.eval(code);
    },
  };

  Object.assign(globalThis, host, {
    phone,
    Capacitor: {
      PluginHeaders: Object.entries(services).map(([name, methods]) => ({
        name,
        methods: [
          ...methods.split(' ').map(method('promise')),
          ...['addListener', 'removeListener'].map(method('callback')),
        ],
      })),
      async nativePromise(service: string, name: string, options: unknown) {
        const id = String(phone.calls.push([service, name, options]));
        const given = known[`${service}.${name}`];
        if (typeof given === 'string') return refuse(given);
        return given ?? (await native[`${service}.${name}`]?.(options as never, id)) ?? { id };
      },
      nativeCallback(
        service: string,
        _name: string,
        { eventName }: { eventName: string },
        callback?: (data: unknown) => void,
      ) {
        if (callback) listeners.push({ service, event: eventName, callback });
        const told = waiting[`${service}.${eventName}`];
        if (told) setTimeout(() => callback?.(told), 0);
        return String(listeners.length);
      },
    },
  });
}
