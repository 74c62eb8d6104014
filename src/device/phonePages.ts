import { AppLauncher } from '@capacitor/app-launcher';
import { InAppBrowser, ToolBarType } from '@capgo/capacitor-inappbrowser';
import { originOf, outsideAddress, strictAddress, webAddress } from './addresses';
import type { PageOptions, Pages, PageWindow } from './types';

const ANSWER_MS = 3000;

/** Each stands here by the ids of all its pages. */
const windows = new Map<string, PhoneWindow>();
/** Where a page is before its window knows its id. */
const early = new Map<string, string>();
let listening = false;
/** iOS shows one thing at a time over the application: what comes before the last page has slid away is lost. */
let free: Promise<void> = Promise.resolve();
const SLIDES_MS = 500;

export const whenFree = (): Promise<void> => free;

export const phonePages: Pages = {
  open(address, { addressBar = true, title = '', isAwaited = false, heard } = {}) {
    const url = webAddress(address);
    if (!url) return undefined;
    if (!isAwaited && url.startsWith('http:')) {
      void phonePages.openOutside(url);
      return undefined;
    }
    listen();
    const opening = free.then(() =>
      InAppBrowser.openWebView({
        url: strictAddress(url),
        // without a title the bar follows the host of the page
        title,
        toolbarType: addressBar ? ToolBarType.NAVIGATION : ToolBarType.COMPACT,
        persistWebViewData: false,
      }),
    );
    const page = new PhoneWindow(opening, originOf(url), heard);
    free = new Promise((resolve) => page.onExit(() => setTimeout(resolve, SLIDES_MS)));
    return page;
  },
  async openOutside(address) {
    const url = outsideAddress(address);
    if (!url) return false;
    const opened = await AppLauncher.openUrl({ url: strictAddress(url) }).catch(() => undefined);
    return opened?.completed ?? false;
  },
  forget() {
    // a payment may still be under way in a page of the client who has gone
    void free.then(() => InAppBrowser.clearAllCookies()).catch(() => {});
  },
};

function listen(): void {
  if (listening) return;
  listening = true;
  void InAppBrowser.addListener('closeEvent', ({ id = '' }) => windows.get(id)?.left(id));
  void InAppBrowser.addListener('urlChangeEvent', ({ id = '', url }) => {
    const window = windows.get(id);
    if (window) window.moved(id, url);
    else early.set(id, url);
  });
  void InAppBrowser.addListener('messageFromWebview', ({ id = '', detail }) =>
    windows.get(id)?.told(id, detail),
  );
  void InAppBrowser.addListener('popupWindowOpened', ({ id, parentId = '', url }) =>
    windows.get(parentId)?.shows(id, url),
  );
}

class PhoneWindow implements PageWindow {
  closed = false;
  private readonly exits: (() => void)[] = [];
  private readonly answers = new Map<string, (value?: unknown) => void>();
  private readonly id: Promise<string | undefined>;
  /**
   * Its pages, the newest last: a bank may open others over the first. Each has the origin that the phone tells; a
   * page could say anything of itself.
   */
  private readonly pages = new Map<string, string | undefined>();

  constructor(
    opening: Promise<{ id: string }>,
    origin: string | undefined,
    private readonly heard: PageOptions['heard'],
  ) {
    this.id = opening.then(
      ({ id }) => {
        this.pages.set(id, origin);
        this.shows(id);
        return id;
      },
      () => {
        this.exited();
        return undefined;
      },
    );
  }

  onExit(task: () => void): void {
    this.exits.push(task);
  }

  async run(expression: string, origin?: string): Promise<unknown> {
    await this.id;
    const isWanted = (id: string) => this.pages.has(id) && (!origin || this.pages.get(id) === origin);
    const asked = [...this.pages.keys()].filter(isWanted);
    const values = await Promise.all(asked.map((id) => this.ask(id, expression)));
    return values.findLast((value, at) => isWanted(asked[at]!) && value !== undefined && value !== '');
  }

  /** The page answers by message, under a name that it cannot guess beforehand. */
  private async ask(id: string, expression: string): Promise<unknown> {
    const name = crypto.randomUUID();
    const answer = new Promise<unknown>((resolve) => this.answers.set(name, resolve));
    const timer = setTimeout(() => this.answers.get(name)?.(), ANSWER_MS);
    const code = `(function () {
      var value = null;
      try { value = (${expression}); } catch (error) {}
      window.mobileApp.postMessage({ detail: { name: '${name}', value: value } });
    })()`;
    InAppBrowser.executeScript({ id, code }).catch(() => this.answers.get(name)?.());
    const value = await answer;
    clearTimeout(timer);
    this.answers.delete(name);
    return value;
  }

  close(): void {
    void this.id.then(async () => {
      for (const id of [...this.pages.keys()].reverse())
        await InAppBrowser.close({ id, isAnimated: false }).catch(() => {});
      this.exited();
    });
  }

  shows(id: string, address?: string): void {
    windows.set(id, this);
    const now = early.get(id) ?? address;
    if (now || !this.pages.has(id)) this.pages.set(id, originOf(now ?? ''));
    early.delete(id);
  }

  moved(id: string, address: string): void {
    this.pages.set(id, originOf(address));
  }

  told(id: string, detail: Record<string, unknown> | undefined): void {
    const answer = this.answers.get(String(detail?.['name']));
    const origin = this.pages.get(id);
    if (answer) answer(detail?.['value'] ?? undefined);
    else if (origin) this.heard?.(detail, origin);
  }

  /** The others would stay over the application after the first. */
  left(id: string): void {
    const [first] = this.pages.keys();
    this.pages.delete(id);
    windows.delete(id);
    if (id === first) this.close();
  }

  private exited(): void {
    if (this.closed) return;
    this.closed = true;
    for (const id of this.pages.keys()) windows.delete(id);
    this.pages.clear();
    for (const settle of this.answers.values()) settle();
    for (const task of this.exits.splice(0)) task();
  }
}
