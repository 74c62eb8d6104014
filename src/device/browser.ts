import { outsideAddress, webAddress } from './addresses';
import { fetchWithin } from './fetchWithin';
import type { Device, Network, OutsideAnswer, Pages, PageWindow, Speech } from './types';

const POSITION_MS = 10_000;
const WINDOW_LOOK_MS = 250;
/** Looks at a closed window: on a busy phone its last message comes after its end. */
const LAST_LOOKS = 4;

/** The device bridge of a plain browser, which has no messages and no splash of its own. */
export function browserDevice(): Device {
  return {
    platform: 'browser',
    facts: async () => ({ version: '1.0.0', manufacturer: 'CHROME', model: 'TEST', id: 'DXCPU3056' }),
    application: async () => undefined,
    position,
    network,
    life: {
      onPause: (task) => onVisibility('hidden', task),
      onResume: (task) => onVisibility('visible', task),
      ...pageLife,
      onBack,
      exit: () => window.close(),
    },
    display: {
      hideSplash: () => {},
      lockPortrait: () => {},
      lockLandscape: () => {},
      overlayStatusBar: () => {},
    },
    keyboard: { shown: false, watch: () => () => {}, close: closeKeyboard, showAccessoryBar: () => {} },
    pages,
    speech,
    canShare: Boolean(globalThis.navigator?.share),
    async share({ title, text }) {
      if (!navigator.share) throw new Error('Sharing is not available here');
      await navigator.share({ title, text }).catch((error: Error) => {
        if (error.name !== 'AbortError') throw error;
      });
    },
    get: (address, limitMs) => ask(address, limitMs, { cache: 'no-store' }),
    askJson: (address, limitMs, body) =>
      ask(address, limitMs, {
        method: body === undefined ? 'GET' : 'POST',
        cache: 'no-store',
        headers: JSON_TYPE,
        ...(body !== undefined && { body }),
      }),
    askForm: (address, limitMs, body) => ask(address, limitMs, { method: 'POST', headers: FORM_TYPE, body }),
  };
}

export const pageLife = {
  onLeave: (task: () => void) => addEventListener('pagehide', task),
  onReturn: (task: () => void) =>
    addEventListener('pageshow', ({ persisted }) => {
      if (persisted) task();
    }),
  whileHidden: () =>
    document.hidden
      ? new Promise<void>((seen) => {
          const look = () => {
            if (document.hidden) return;
            document.removeEventListener('visibilitychange', look);
            seen();
          };
          document.addEventListener('visibilitychange', look);
        })
      : undefined,
};

export const JSON_TYPE = { 'Content-Type': 'application/json; charset=utf-8' };
export const FORM_TYPE = { 'Content-Type': 'application/x-www-form-urlencoded' };

async function ask(address: string, limitMs: number, init: RequestInit): Promise<OutsideAnswer | undefined> {
  try {
    return await fetchWithin(address, limitMs, init, async (answer) => ({
      status: answer.status,
      content: readContent(await answer.text()),
    }));
  } catch {
    return undefined;
  }
}

export function readContent(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

export function closeKeyboard(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

/**
 * The browser's own way back would leave the page, and the session with it: it meets an entry of the page
 * first. Browsers skip one that was not made by a tap, so going back twice without a tap still leaves.
 */
function onBack(task: () => void): void {
  const isCaught = () => history.state?.isCaught === true;
  addEventListener('click', () => isCaught() || history.pushState({ isCaught: true }, ''), true);
  addEventListener('popstate', () => isCaught() || task());
}

function onVisibility(state: DocumentVisibilityState, task: () => void): void {
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === state) task();
  });
}

function position(): Promise<{ latitude: number; longitude: number } | undefined> {
  return new Promise((resolve) => {
    if (!navigator.geolocation) return resolve(undefined);
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => resolve({ latitude: coords.latitude, longitude: coords.longitude }),
      () => resolve(undefined),
      { timeout: POSITION_MS, enableHighAccuracy: false },
    );
  });
}

const network: Network = {
  get online() {
    return navigator.onLine;
  },
  watch(changed) {
    const [up, down] = [() => changed(true), () => changed(false)];
    addEventListener('online', up);
    addEventListener('offline', down);
    return () => {
      removeEventListener('online', up);
      removeEventListener('offline', down);
    };
  },
};

const pages: Pages = {
  open(address, { heard } = {}) {
    const allowed = webAddress(address);
    if (!allowed) return undefined;
    const ear = heard && emptyFrame();
    const opened = (ear?.contentWindow ?? window).open('about:blank');
    if (!opened) {
      ear?.remove();
      return undefined;
    }
    if (heard)
      ear!.contentWindow!.addEventListener('message', ({ data, origin, source }) => {
        if (source === opened) heard(data, origin);
      });
    else opened.opener = null;
    opened.location.href = allowed;
    const page = new BrowserWindow(opened);
    page.onExit(() => ear?.remove());
    return page;
  },
  async openOutside(address) {
    const allowed = outsideAddress(address);
    // "noopener" would hide whether a window has come
    const opened = allowed && window.open(allowed);
    if (!opened) return false;
    opened.opener = null;
    return true;
  },
  // the browser is the client's own
  forget() {},
};

/**
 * A page answers to its opener, and may lead that away to a copy of the application. So an empty frame opens it,
 * which hears the messages and has nothing to lose.
 */
function emptyFrame(): HTMLIFrameElement {
  const frame = document.createElement('iframe');
  frame.hidden = true;
  document.body.append(frame);
  return frame;
}

class BrowserWindow implements PageWindow {
  private readonly exits: (() => void)[] = [];
  private looksLeft = LAST_LOOKS;
  private readonly look = setInterval(() => {
    if (!this.opened.closed || --this.looksLeft > 0) return;
    clearInterval(this.look);
    for (const task of this.exits.splice(0)) task();
  }, WINDOW_LOOK_MS);

  constructor(private readonly opened: Window) {}

  get closed(): boolean {
    return this.opened.closed;
  }

  onExit(task: () => void): void {
    this.exits.push(task);
  }

  async run(expression: string, origin?: string): Promise<unknown> {
    try {
      if (origin && this.opened.location.origin !== origin) return undefined;
      return (this.opened as Window & typeof globalThis).eval(expression);
    } catch {
      return undefined;
    }
  }

  close(): void {
    if (!this.closed) this.opened.close();
  }
}

interface Recognition extends EventTarget {
  lang: string;
  maxAlternatives: number;
  start(): void;
  onresult: (event: { results: ArrayLike<ArrayLike<{ transcript: string }>> }) => void;
  onerror: (event: { error: string }) => void;
  onend: () => void;
}

function recognition(): (new () => Recognition) | undefined {
  const host = globalThis as Record<string, unknown>;
  return (host['SpeechRecognition'] ?? host['webkitSpeechRecognition']) as
    | (new () => Recognition)
    | undefined;
}

const speech: Speech = {
  available: async () => recognition() !== undefined,
  listen: ({ language, most }) =>
    new Promise((resolve, reject) => {
      const Recognizer = recognition();
      if (!Recognizer) return reject(new Error('Speech recognition is not available here'));
      const recognizer = new Recognizer();
      recognizer.lang = language;
      recognizer.maxAlternatives = most;
      recognizer.onresult = ({ results }) =>
        resolve(Array.from(results[0] ?? [], ({ transcript }) => transcript.trim()));
      recognizer.onerror = ({ error }) => reject(new Error(error));
      recognizer.onend = () => resolve([]);
      recognizer.start();
    }),
};
