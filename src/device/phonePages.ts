import { AppLauncher } from '@capacitor/app-launcher';
import { InAppBrowser, ToolBarType } from '@capgo/capacitor-inappbrowser';
import { originOf, outsideAddress, webAddress } from './addresses';
import type { PageOptions, Pages, PageWindow } from './types';

const ANSWER_MS = 3000;

const windows = new Map<string, PhoneWindow>();
let listening = false;

export const phonePages: Pages = {
  open(address, { addressBar = true, title, heard } = {}) {
    const url = webAddress(address);
    if (!url) return undefined;
    listen();
    return new PhoneWindow(
      InAppBrowser.openWebView({
        url,
        title: title ?? (addressBar ? new URL(url).host : ''),
        toolbarType: addressBar ? ToolBarType.NAVIGATION : ToolBarType.COMPACT,
      }),
      originOf(url),
      heard,
    );
  },
  async openOutside(address) {
    const url = outsideAddress(address);
    if (!url) return false;
    const opened = await AppLauncher.openUrl({ url }).catch(() => undefined);
    return opened?.completed ?? false;
  },
};

function listen(): void {
  if (listening) return;
  listening = true;
  void InAppBrowser.addListener('closeEvent', ({ id }) => windows.get(id ?? '')?.exited());
  void InAppBrowser.addListener('urlChangeEvent', (event: { id?: string; url: string }) =>
    windows.get(event.id ?? '')?.moved(event.url),
  );
  void InAppBrowser.addListener('messageFromWebview', ({ id, detail }) =>
    windows.get(id ?? '')?.told(detail),
  );
}

class PhoneWindow implements PageWindow {
  closed = false;
  private readonly exits: (() => void)[] = [];
  private readonly answers = new Map<string, (value?: unknown) => void>();
  private readonly id: Promise<string | undefined>;

  constructor(
    opening: Promise<{ id: string }>,
    /** The phone says which page is loaded; a page could say anything of itself. */
    private origin: string | undefined,
    private readonly heard: PageOptions['heard'],
  ) {
    this.id = opening.then(
      ({ id }) => {
        windows.set(id, this);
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

  /** The page answers by message, under a name that it cannot guess beforehand. */
  async run(expression: string, origin?: string): Promise<unknown> {
    const id = await this.id;
    const isWanted = () => !origin || this.origin === origin;
    if (this.closed || !id || !isWanted()) return undefined;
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
    return isWanted() ? value : undefined;
  }

  close(): void {
    void this.id.then((id) => {
      if (!this.closed && id) InAppBrowser.close({ id }).finally(() => this.exited());
    });
  }

  moved(address: string): void {
    this.origin = originOf(address);
  }

  told(detail: Record<string, unknown> | undefined): void {
    const answer = this.answers.get(String(detail?.['name']));
    if (answer) answer(detail?.['value'] ?? undefined);
    else if (this.origin) this.heard?.(detail, this.origin);
  }

  exited(): void {
    if (this.closed) return;
    this.closed = true;
    for (const [id, window] of windows) if (window === this) windows.delete(id);
    for (const settle of this.answers.values()) settle();
    for (const task of this.exits.splice(0)) task();
  }
}
