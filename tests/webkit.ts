import { type ChildProcess, spawn } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { afterAll, afterEach, beforeEach } from 'vitest';
import type { Account } from '../practice/types';
import { root } from '../tools/install.mjs';
import { giveAim } from './aim';
import type { Road } from './harness';

const PATIENCE_MS = 30_000;
/** The application passes over the second half of a double tap. */
const BETWEEN_TAPS_MS = 330;
/** The driver has seen for itself that the page has changed, and has not tapped. */
const NOT_TAPPED = /element click intercepted|stale element reference|element not interactable/;
const ELEMENT = 'element-6066-11e4-a52e-4f735466cecf';

/**
 * The engine of iPhones, as far as its driver for Linux reaches: the page of the application and the windows that it
 * opens. What is sought by its name has to be seen.
 */
export class WebKit {
  private lastTap = 0;
  private programs: readonly ChildProcess[] = [];
  private session = '';

  static async start(): Promise<WebKit> {
    const webkit = new WebKit();
    await webkit.begin();
    return webkit;
  }

  async begin(): Promise<void> {
    const screen = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '800x1000x24', '-nolisten', 'tcp'], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    });
    const display = await new Promise<string>((resolve, reject) => {
      screen.once('error', reject).once('exit', () => reject(new Error('There is no screen for WebKit')));
      screen.stdio[3]!.once('data', (number) => resolve(`:${String(number).trim()}`));
    });
    const port = await freePort();
    const env = {
      ...process.env,
      DISPLAY: display,
      TZ: 'Asia/Kolkata',
      no_proxy: '*',
      GTK_A11Y: 'none',
      // without a graphics card the engine's threads that draw with one crash now and then
      WEBKIT_SKIA_ENABLE_CPU_RENDERING: '1',
    };
    const driver = spawn('WebKitWebDriver', ['-p', String(port)], { stdio: 'ignore', env });
    const sessions = `http://127.0.0.1:${port}/session`;
    await until('The driver of WebKit', () =>
      fetch(`http://127.0.0.1:${port}/status`).catch(() => undefined),
    );
    const { sessionId } = await ask<{ sessionId: string }>('POST', sessions, {
      capabilities: { alwaysMatch: {} },
    });
    this.programs = [driver, screen];
    this.session = `${sessions}/${sessionId}`;
    await this.ask('POST', '/window/rect', { x: 0, y: 0, width: 390, height: 844 });
  }

  /** The engine itself may crash, and takes its session along. */
  isAlive(): Promise<boolean> {
    return this.windows().then(
      () => true,
      () => false,
    );
  }

  async end(): Promise<void> {
    await this.ask('DELETE', '').catch(() => {});
    for (const program of this.programs) program.kill();
  }

  open(url: string): Promise<void> {
    return this.ask('POST', '/url', { url });
  }

  /** The value of a function in the page that is looked at. */
  run<Value, Args extends unknown[]>(code: (...args: Args) => Value, ...args: Args): Promise<Awaited<Value>> {
    return this.ask('POST', '/execute/sync', { script: `return (${code})(...arguments)`, args });
  }

  /** When a finger would: what it aims at stands still, with nothing over it. */
  async tap(selector: string, name = ''): Promise<void> {
    await until(`A hit on ${selector} "${name}"`, async () =>
      this.hits(await this.still(selector, name)).catch((error: Error) => {
        if (!NOT_TAPPED.test(error.message)) throw error;
        return false;
      }),
    );
  }

  private async hits(element: Element): Promise<boolean> {
    await this.ask('POST', '/execute/sync', {
      script: `(${giveAim})(); aim.at(...arguments)`,
      args: [element],
    });
    await this.ask('POST', `/element/${idOf(element)}/click`, {});
    this.lastTap = Date.now();
    // a page that has left with the tap was hit
    return this.run(() => window.aim.hasHit()).catch(() => true);
  }

  /** The second tap comes to the same place, whatever stands there by then. */
  async tapTwice(selector: string, name: string, pauseMs: number): Promise<void> {
    const origin = await this.still(selector, name);
    const tap = [
      { type: 'pointerDown', button: 0 },
      { type: 'pointerUp', button: 0 },
    ];
    const actions = [
      { type: 'pointerMove', origin, x: 0, y: 0, duration: 0 },
      ...tap,
      { type: 'pause', duration: pauseMs },
      ...tap,
    ];
    const finger = { type: 'pointer', id: 'finger', parameters: { pointerType: 'mouse' }, actions };
    await this.ask('POST', '/actions', { actions: [finger] });
    this.lastTap = Date.now();
  }

  private still(selector: string, name: string): Promise<Element> {
    let last: string | undefined;
    return until(`A tap on ${selector} "${name}"`, async () => {
      const [found, place] = (await this.run(findToTap, selector, name)) ?? [];
      const isStill = place !== undefined && place === last;
      last = place;
      if (isStill && Date.now() - this.lastTap > BETWEEN_TAPS_MS) return found;
      await new Promise((next) => setTimeout(next, 50));
      return undefined;
    });
  }

  /** By the keys, wherever the cursor is. */
  async type(text: string): Promise<void> {
    const actions = Array.from(text).flatMap((value) => [
      { type: 'keyDown', value },
      { type: 'keyUp', value },
    ]);
    await this.ask('POST', '/actions', { actions: [{ type: 'key', id: 'keys', actions }] });
  }

  async fill(selector: string, name: string, text: string): Promise<void> {
    await this.tap(selector, name);
    await this.type(text);
  }

  /** Waits until it stands there. */
  async find(selector: string, name = ''): Promise<void> {
    await until(`${selector} "${name}"`, () => this.run(findToTap, selector, name));
  }

  windows(): Promise<string[]> {
    return this.ask('GET', '/window/handles');
  }

  look(handle: string): Promise<void> {
    return this.ask('POST', '/window', { handle });
  }

  /** Leaves the first window alone. The others may just be closing themselves, and must not take it along. */
  async closeOthers(): Promise<void> {
    for (let look = 0; look < 20 && (await this.windows()).length > 1; look++)
      await new Promise((next) => setTimeout(next, 100));
    const [own, ...others] = await this.windows();
    for (const handle of others) {
      await this.look(handle);
      await this.ask('DELETE', '/window');
    }
    await this.look(own!);
  }

  async picture(name: string): Promise<void> {
    const folder = `${root}tests/output`;
    mkdirSync(folder, { recursive: true });
    writeFileSync(`${folder}/${name}.png`, await this.ask<string>('GET', '/screenshot'), 'base64');
  }

  ask<Answer>(method: string, path: string, body?: object): Promise<Answer> {
    return ask<Answer>(method, this.session + path, body);
  }
}

/** One for all tests of a file, started anew where it has crashed, and logged in to the broker of their road. */
export class WebKitRoad extends WebKit {
  constructor(private readonly road: Road) {
    super();
    beforeEach(async () => {
      if (await this.isAlive()) return;
      await this.end();
      await this.begin();
    });
    afterEach(async ({ task }) => {
      if (!(await this.isAlive())) return;
      if (task.result?.state === 'fail') await this.picture(`failed-webkit-${task.id}`);
      await this.closeOthers();
    });
    afterAll(() => this.end());
  }

  async logIn({ userId, password }: Account = this.road.broker.world.accounts[0]!): Promise<void> {
    const { address } = this.road.broker;
    await this.open(`${address}/icon.svg`);
    await this.run(() => {
      localStorage.clear();
      localStorage.setItem('GuestRegister', '1');
      localStorage.setItem('Walkthrough', '1');
      // an order whose answer the road before has not waited for would be asked about
      indexedDB.deleteDatabase('kept');
    });
    await this.open(`${address}/tests/pages/screens.html`);
    await this.tap('.invitation button', 'Log in');
    await this.fill('input', 'User id', userId);
    await this.fill('input', 'Password', password);
    await this.tap('form button', 'Log in');
    await this.find('[data-screen="Main.MarketMain"] .screen');
  }

  openScreen(state: string, parameter?: unknown): Promise<void> {
    return this.run((name, given) => void window.openScreen(name, given), state, parameter);
  }

  /** On a busy phone taps and keys are quicker than what waits for its turn. */
  delayTimers(byMs: number): Promise<void> {
    return this.run((delay) => {
      const { setTimeout } = window;
      const late = (task: () => void, ms = 0) => setTimeout(task, ms + delay);
      Object.assign(window, { setTimeout: late });
    }, byMs);
  }

  /** They are quicker than its next frame, too: none comes until what is returned here is called. */
  async holdFrames(): Promise<() => Promise<void>> {
    await this.run(() => {
      const { requestAnimationFrame } = window;
      const held: FrameRequestCallback[] = [];
      window.requestAnimationFrame = (draw) => held.push(draw);
      window.addEventListener('drawOn', () => {
        window.requestAnimationFrame = requestAnimationFrame;
        for (const draw of held.splice(0)) requestAnimationFrame(draw);
      });
    });
    return () => this.run(() => void window.dispatchEvent(new Event('drawOn')));
  }
}

export const idOf = (element: unknown) => (element as Record<string, string>)[ELEMENT];

/** Runs in the page: what can be seen under a name, and where. */
function findToTap(selector: string, name: string): [Element, string] | undefined {
  const nameOf = (element: Element) =>
    element.getAttribute('aria-label') ??
    document.getElementById(element.getAttribute('aria-labelledby') ?? '')?.textContent ??
    (element as HTMLInputElement).labels?.[0]?.textContent ??
    element.textContent ??
    '';
  for (const element of document.querySelectorAll(selector)) {
    if (element.matches(':disabled, [inert] *')) continue;
    if (getComputedStyle(element).pointerEvents === 'none') continue;
    if (name !== '' && nameOf(element).replace(/\s+/g, ' ').trim() !== name) continue;
    element.scrollIntoView({ block: 'nearest' });
    const { left, top, width, height } = element.getBoundingClientRect();
    const hit = document.elementFromPoint(left + width / 2, top + height / 2);
    if (hit && (element.contains(hit) || hit.contains(element))) return [element, `${left} ${top}`];
  }
  return undefined;
}

async function ask<Answer>(method: string, address: string, body?: object): Promise<Answer> {
  const answer = await fetch(address, { method, ...(body && { body: JSON.stringify(body) }) });
  const { value } = (await answer.json()) as { value: Answer & { error?: string; message?: string } };
  if (!answer.ok)
    throw new Error(`WebKit, ${method} ${new URL(address).pathname}: ${value.error} ${value.message}`);
  return value;
}

/** Waits for what is neither nothing nor false. */
export async function until<Value>(what: string, look: () => Promise<Value>): Promise<NonNullable<Value>> {
  const patience = Date.now() + PATIENCE_MS;
  for (;;) {
    const value = await look();
    if (value) return value;
    if (Date.now() > patience) throw new Error(`${what} did not come`);
    await new Promise((next) => setTimeout(next, 50));
  }
}

function freePort(): Promise<number> {
  return new Promise((resolve) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const { port } = server.address() as { port: number };
      server.close(() => resolve(port));
    });
  });
}
