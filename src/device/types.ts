/**
 * What the application asks of the device that it runs on. A service that is missing or fails never stops
 * the application: calls do not throw, and answers that cannot be had are `undefined`. Only `share` and
 * `speech.listen` reject, because their callers tell the client.
 */
export interface Device {
  readonly platform: 'Android' | 'iOS' | 'browser';
  facts(): Promise<DeviceFacts | undefined>;
  /** The installed application; nothing in a browser. */
  application(): Promise<{ version: string; packageId: string } | undefined>;
  position(): Promise<{ latitude: number; longitude: number } | undefined>;
  readonly network: Network;
  readonly life: Life;
  readonly display: Display;
  readonly keyboard: Keyboard;
  readonly pages: Pages;
  readonly speech: Speech;
  /** Not every browser has a sheet to share with. */
  readonly canShare: boolean;
  /** The device's own sheet. A client who closes it has not failed. */
  share(message: { title: string; text: string }): Promise<void>;
  /** The device's own alert, where it has one. */
  readonly alert?: (message: { title: string; text: string; button: string }) => Promise<void>;
  readonly push?: Push;
  readonly analytics?: Analytics;
  /**
   * What an outside service answers to a GET, within the limit. On phones the device asks by itself: such
   * services need not allow the application's own origin.
   */
  get(address: string, limitMs: number): Promise<OutsideAnswer | undefined>;
  /** The same from a service that speaks JSON both ways; with a body it is a POST. */
  askJson(address: string, limitMs: number, body?: string): Promise<OutsideAnswer | undefined>;
  /** The same with what a form would send: "a=1&b=2". */
  askForm(address: string, limitMs: number, form: string): Promise<OutsideAnswer | undefined>;
  /**
   * A POST of JSON that the device sends once, whatever becomes of the connection, and ends by itself. Where there is
   * none, `fetch` has to do.
   */
  readonly postOnce?: (address: string, limitMs: number, body: string) => Promise<OutsideAnswer | undefined>;
}

export interface OutsideAnswer {
  status: number;
  /** What the JSON of the answer says; another text as it is. */
  content: unknown;
}

export interface DeviceFacts {
  version: string;
  manufacturer: string;
  model: string;
  id: string;
}

export interface Network {
  /** `undefined` when the device does not say. */
  readonly online: boolean | undefined;
  /** Online is told once more when another network has taken the place of the first. */
  watch(changed: (online: boolean) => void): () => void;
}

export interface Life {
  onPause(task: () => void): void;
  onResume(task: () => void): void;
  /** The page ends, or is put aside as it is: browsers show it again on the way back. */
  onLeave(task: () => void): void;
  onReturn(task: () => void): void;
  /** Ends when the client looks at the page. Nothing while it can be seen. */
  whileHidden(): Promise<void> | undefined;
  /** The hardware back key. */
  onBack(task: () => void): void;
  /** Ends the application where the platform lets it. */
  exit(): void;
}

export interface Display {
  hideSplash(): void;
  lockPortrait(): void;
  lockLandscape(): void;
  /** Whether the web view also fills the place of the status bar. */
  overlayStatusBar(on: boolean): void;
}

export interface Keyboard {
  readonly shown: boolean;
  watch(changed: (shown: boolean) => void): () => void;
  close(): void;
  /** The bar with "Done" that iOS puts over the keyboard: one for numbers has no other key that closes it. */
  showAccessoryBar(on: boolean): void;
}

export interface Pages {
  /**
   * A window of its own over the application; nothing for an address that is not http or https, and nothing
   * when a browser lets no window open, because no tap asked for it.
   */
  open(address: string, options?: PageOptions): PageWindow | undefined;
  /**
   * Hands an address to the system: its browser, dialler, mail or store. False where nothing took it, also when a
   * browser lets no window open, because no tap asked for it.
   */
  openOutside(address: string): Promise<boolean>;
  /** What pages have kept on the device of a client who has gone, once none of them is open any more. */
  forget(): void;
}

export interface PageOptions {
  addressBar?: boolean;
  title?: string;
  /** Somebody waits for what becomes of it. On phones, pages without https leave the application otherwise. */
  isAwaited?: boolean;
  /** The page may send messages; each comes with the origin of the page that sent it. */
  heard?: (message: unknown, origin: string) => void;
}

export interface PageWindow {
  readonly closed: boolean;
  /** Runs once, whether the client or the application closed the window. */
  onExit(task: () => void): void;
  /**
   * The value of an expression in the loaded page; nothing when the page cannot be read or has gone, or is not of
   * the wanted origin: a page may lead on to others.
   */
  run(expression: string, origin?: string): Promise<unknown>;
  close(): void;
}

export interface Speech {
  available(): Promise<boolean>;
  /** What the client may have said, the likeliest first. */
  listen(options: { language: string; prompt: string; most: number }): Promise<string[]>;
}

export interface PushMessage {
  title?: string;
  message?: string;
  /** What the buttons of a message hand over: the broker's own record, or its JSON text. */
  callbackData?: unknown;
}

export interface PushEvents {
  registered(id: string): void;
  received(message: PushMessage): void;
  /** A button of a message was tapped. Android has none. */
  acted(message: PushMessage): void;
  failed(error: unknown): void;
}

export interface Push {
  /** Rejects when the device takes no messages. */
  start(events: PushEvents): Promise<void>;
  join(topic: string): Promise<void>;
  leave(topic: string): Promise<void>;
}

export interface Analytics {
  collect(on: boolean): Promise<void>;
  screen(name: string): Promise<void>;
  event(name: string, parameters: Record<string, string>): Promise<void>;
  user(id: string): Promise<void>;
  property(name: string, value: string): Promise<void>;
}
