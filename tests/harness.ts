import { mkdirSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type axe from 'axe-core';
import type { Browser, BrowserContext, Disposable, Page, Request } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, inject, type TestContext } from 'vitest';
import { type PracticeBroker, startBroker } from '../practice/broker';
import { clients } from '../practice/clients';
import type { Account, BrokerOptions } from '../practice/types';
import { keyFolder } from '../tools/build.mjs';
import { root } from '../tools/install.mjs';
import { setClock } from './clock.mjs';
import { tapLikeFingers } from './fingers';
import { findCutText } from './fit';
import { type PhoneSettings, playPhone, sendFromPhone } from './phone';
import { makeSlow } from './slowPhone';

// an import would look through their megabytes for names first, in each worker
const load = createRequire(import.meta.url);
const { chromium } = load('playwright-core') as typeof import('playwright-core');
const axeSource = readFileSync(load.resolve('axe-core/axe.min.js'), 'utf8');

export interface View {
  /** Below the broker's address; the application itself when left out. */
  path?: string;
  width?: number;
  height?: number;
  dark?: boolean;
  /** Of the picture: half the size is drawn in a quarter of the work. */
  scale?: number;
  /** Makes the processor that many times slower. */
  slowdown?: number;
  /** What the device keeps from earlier runs: local storage by key. */
  stored?: Record<string, string>;
  clock?: Clock;
  /** The application runs inside this phone; `window.phone` plays its services. */
  phone?: PhoneSettings;
  /** With connections and files of its own. Others may go on with those of an earlier road. */
  fresh?: boolean;
  /** Who logs in gets no socket, and none is waited for. */
  polls?: boolean;
  /** By which it reaches the broker: the address of a `Line`. */
  line?: string;
}

/** Of the device. The broker's day goes on as it is. */
export interface Clock {
  zone?: string;
  aheadHours?: number;
}

/** What has to do with days is the same for each. */
export const CLOCKS: Record<string, Clock> = {
  'in India': {},
  'in New York': { zone: 'America/New_York' },
  'that is 14 hours ahead': { aheadHours: 14 },
};

/**
 * The real application in Chromium against a practice broker of its own:
 *
 *     const road = openRoad({ now: '2026-03-10T10:00:00+05:30' });
 *
 *     test('A lost reply leaves the list usable', async () => {
 *       road.broker.behave('GetProfileList', { answer: 'none' });
 *       const page = await road.open({ dark: true });
 *       ...
 *       await road.picture(page, 'watch-list-lost');
 *     });
 *
 * A page error, an error line in the console or in the broker's log fails the test, unless the test takes
 * it with `takeErrors()`. One broker serves the tests of a file; its behaviours and log start anew for each.
 */
export function openRoad(options: BrokerOptions = {}): Road {
  const road = new Road(options);
  beforeAll(() => road.start());
  afterEach((context) => road.endTest(context));
  afterAll(() => road.end());
  return road;
}

async function atRest(): Promise<void> {
  const pause = (ms: number) => new Promise((end) => setTimeout(end, ms));
  await pause(50);
  // nobody can have read a question sooner
  while (document.querySelector('.unread, [data-covered]')) await pause(50);
  const ending = document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations !== Infinity);
  await Promise.race([Promise.allSettled(ending.map(({ finished }) => finished)), pause(1000)]);
  // pages side by side scroll to their place
  const places = () =>
    Array.from(document.querySelectorAll('.slides'), ({ scrollLeft }) => scrollLeft).join();
  for (let [before, frames] = ['', 0]; before !== places() && frames < 20; frames++) {
    before = places();
    await pause(50);
  }
}

/** A busy machine may still be drawing the page for the size that it has now. */
async function lasting(page: Page, find: () => Promise<string[]>): Promise<string[]> {
  let faults = await find();
  for (let tries = 0; faults.length > 0 && tries < 5; tries++) {
    await page.waitForTimeout(300);
    await page.evaluate(atRest);
    faults = await find();
  }
  return faults;
}

/** One line for each rule that the page breaks, with the first places and what is wrong there. */
async function findBarriers(rules: string[] | undefined): Promise<string[]> {
  const { violations } = await window.axe.run(document, {
    // frames show pages of others
    iframes: false,
    resultTypes: ['violations'],
    ...(rules && { runOnly: rules }),
  });
  return violations.map(({ id, help, nodes }) => {
    const places = nodes.slice(0, 5).map(({ target, html, any, all, none }) => {
      const reasons = [...any, ...all, ...none].map(({ message }) => message);
      return `\n  ${target.join(' ')}\n    ${html.slice(0, 200)}\n    ${reasons.join('; ')}`;
    });
    return `${help} (${id}, ${nodes.length})${places.join('')}`;
  });
}

/** The rules that another size can break. */
const OF_SIZES = ['scrollable-region-focusable', 'target-size'];

declare global {
  interface Window {
    axe: typeof axe;
  }
}

/**
 * Each frame costs what a price does. Signs that turn for as long as something is awaited stand still, and what moves by
 * a few pixels or fades has two frames, in the time that it takes on a phone.
 */
function drawLittle(): void {
  const easing = 'steps(2)';
  const few = new CSSStyleSheet();
  few.replaceSync(`
    .spinner, .ground::after { animation: none !important }
    .shade, .popup, .popover, .choices, .loader, .toast { animation-timing-function: ${easing} !important }
  `);
  document.adoptedStyleSheets = [few];
  const { animate } = Element.prototype;
  Element.prototype.animate = function (frames, options) {
    return animate.call(this, frames, { ...(options as KeyframeAnimationOptions), easing });
  };
}

const sizeOf = ({ width = 390, height = 844 }: View) => ({ width, height });

/** Opened as most are; what others set can't be taken back. */
const isPlain = ({ scale, slowdown, clock, fresh, line }: View) =>
  !(scale || slowdown || clock || fresh || line);

/** What a road does with these stays in the page or its browser. */
const LASTING = [
  'addCookies',
  'addInitScript',
  'clock',
  'exposeBinding',
  'exposeFunction',
  'grantPermissions',
  'newCDPSession',
  'on',
  'once',
  'route',
  'routeWebSocket',
  'setExtraHTTPHeaders',
  'setGeolocation',
  'setOffline',
];

function noteMarks(page: Page, marked: () => void): void {
  for (const subject of [page, page.context()] as unknown as Record<string, unknown>[])
    for (const name of LASTING) {
      const value = subject[name];
      const get = () => {
        marked();
        return value;
      };
      if (value) Object.defineProperty(subject, name, { get });
    }
}

function store(stored: Record<string, string>): void {
  for (const key in stored) if (localStorage.getItem(key) === null) localStorage.setItem(key, stored[key]!);
}

async function forget(): Promise<void> {
  localStorage.clear();
  sessionStorage.clear();
  const deleted = ({ name }: IDBDatabaseInfo) =>
    new Promise((done) => {
      const deleting = indexedDB.deleteDatabase(name!);
      deleting.onsuccess = deleting.onerror = done;
    });
  await Promise.all((await indexedDB.databases()).map(deleted));
}

/** Parts of the browser's own window: drawing them costs more than the application does. */
const UNSEEN_PARTS = ['WebUIOmniboxPopup', 'WebUIOmniboxAimPopup', 'SpareRendererForSitePerProcess'];

let browser: Promise<Browser> | undefined;

/** One for each worker, for all of its roads: a single one would draw for all workers. */
const openBrowser = () =>
  (browser ??= chromium.launch({
    executablePath: inject('chromium'),
    args: [
      '--no-sandbox',
      '--force-color-profile=srgb',
      '--font-render-hinting=none',
      `--disable-features=${[...UNSEEN_PARTS, 'PaintHolding'].join()}`,
    ],
  }));

export class Road {
  broker!: PracticeBroker;
  private browser!: Browser;
  private readonly contexts = new Set<BrowserContext>();
  /** Of earlier roads, left as they found them: a browser that has read the application once opens it in half the work. */
  private readonly free: Page[] = [];
  /** Contexts in which no road has done what lasts, and what each was given. */
  private readonly unmarked = new Map<BrowserContext, (Disposable | undefined)[]>();
  private errors: string[] = [];
  /** Requests without an answer yet. */
  private readonly underWay = new Set<Request>();

  constructor(private readonly options: BrokerOptions) {}

  async start(): Promise<void> {
    [this.broker, this.browser] = await Promise.all([
      startBroker({
        site: inject('site'),
        keyFolder,
        isSparing: inject('isSparing'),
        productNames: inject('productNames'),
        lateMs: Number(process.env['LATE_ANSWERS'] ?? 0),
        ...this.options,
      }),
      openBrowser(),
    ]);
  }

  async open(view: View = {}): Promise<Page> {
    const page = (await this.takeFree(view)) ?? (await this.openNew(view));
    const context = page.context();
    const { stored, phone } = view;
    const given = [
      stored && (await page.addInitScript(store, stored)),
      phone && (await page.exposeFunction('sendFromPhone', sendFromPhone)),
      phone && (await page.addInitScript(playPhone, phone)),
    ];
    if (isPlain(view)) this.unmarked.set(context, given);
    await page.goto(view.path ?? '/');
    return page;
  }

  /** A browser tells of each connection that fails, also of one that is given up on a slow machine. */
  private isOfSockets(text: string): boolean {
    const port = Number(/^WebSocket connection to 'ws:\/\/[^/]*:(\d+)/.exec(text)?.[1]);
    return [this.broker.interactive.port, this.broker.broadcast.port].includes(port);
  }

  private async takeFree(view: View): Promise<Page | undefined> {
    const page = isPlain(view) ? this.free.pop() : undefined;
    if (!page) return undefined;
    this.contexts.add(page.context());
    await page.setViewportSize(sizeOf(view));
    await page.emulateMedia({ colorScheme: view.dark ? 'dark' : 'light' });
    return page;
  }

  /** Whether the next road finds nothing there that this one has done. */
  private async leave(context: BrowserContext): Promise<boolean> {
    const [page, ...others] = context.pages();
    const given = this.unmarked.get(context);
    if (!page || !given || others.length > 0) return false;
    for (const each of given) await each?.dispose();
    await page.goto('/icon.svg');
    await page.evaluate(forget);
    await context.clearCookies();
    this.free.push(page);
    return true;
  }

  private async openNew(view: View): Promise<Page> {
    const context = await this.browser.newContext({
      baseURL: this.broker.address,
      viewport: sizeOf(view),
      deviceScaleFactor: view.scale ?? Number(process.env['PICTURE_SCALE'] ?? 1),
      isMobile: true,
      hasTouch: true,
      colorScheme: view.dark ? 'dark' : 'light',
      locale: 'en-IN',
      timezoneId: view.clock?.zone ?? 'Asia/Kolkata',
      ...(view.line && { proxy: { server: view.line } }),
    });
    this.contexts.add(context);
    context.setDefaultTimeout(30_000);
    const aheadMs = Number(process.env['CLOCK_AHEAD_MS'] ?? 0) + (view.clock?.aheadHours ?? 0) * 3_600_000;
    if (aheadMs !== 0) await context.addInitScript(setClock, aheadMs);
    await context.addInitScript(drawLittle);
    if (process.env['SLOW_PHONE']) await makeSlow(context);
    const page = await context.newPage();
    await tapLikeFingers(page);
    const isWatched = () => this.contexts.has(context);
    page.on('request', (request) => isWatched() && this.underWay.add(request));
    const ended = (request: Request) => this.underWay.delete(request);
    page.on('requestfinished', ended).on('requestfailed', ended);
    page.on('pageerror', (error) => {
      if (isWatched()) this.errors.push(`Page error: ${error.stack || `${error.name} ${error.message}`}`);
    });
    page.on('console', (line) => {
      // what the broker refuses is the application's to handle; a missing file of its own is not
      const { url } = line.location();
      const isCall = url.includes('.svc/') || this.isOfSockets(line.text());
      // the browser looks for an icon beside a page that names none
      const isIcon = url.endsWith('/favicon.ico');
      // the sanitiser meets the handlers in outside markup before it drops them, and the browser tells of each
      const isDropped = line.text().startsWith('Executing inline event handler violates');
      if (line.type() === 'error' && isWatched() && !isCall && !isIcon && !isDropped)
        this.errors.push(`Console: ${line.text()} ${url}`);
    });
    if (view.slowdown) {
      const session = await context.newCDPSession(page);
      await session.send('Emulation.setCPUThrottlingRate', { rate: view.slowdown });
    }
    if (isPlain(view)) noteMarks(page, () => this.unmarked.delete(context));
    return page;
  }

  /** The application on a device that was in use before, with a client logged in through the login screen. */
  async logIn(view: View = {}, account: Account = this.broker.world.accounts[0]!): Promise<Page> {
    const stored = { GuestRegister: '1', Walkthrough: '1', ...view.stored };
    const page = await this.open({ ...view, stored });
    await page.locator('.invitation').getByRole('button', { name: 'Log in' }).click();
    await this.enterLogin(page, account, view);
    return page;
  }

  /** On the login screen, however the client has come there. */
  async enterLogin(
    page: Page,
    account: Account = this.broker.world.accounts[0]!,
    { polls }: View = {},
  ): Promise<void> {
    const form = page.locator('form', { has: page.getByLabel('User id') });
    await form.getByLabel('User id').fill(account.userId);
    await form.getByLabel('Password', { exact: true }).fill(account.password);
    await form.getByRole('button', { name: 'Log in' }).click();
    await form.waitFor({ state: 'detached' });
    if (!polls) await this.untilJoined(account);
  }

  /** On a busy machine the first screen is there before the socket, and what the broker tells until then is lost. */
  private async untilJoined(account: Account): Promise<void> {
    const { world, interactive } = this.broker;
    const owesCode = (clients(world).get(account.userId)?.vendor ?? '0') !== '0';
    if (owesCode || interactive.refusing || interactive.stalling) return;
    const isMissing = () =>
      [...world.sessions].some(
        (each) => each.account.userId === account.userId && !interactive.reaches(each),
      );
    await expect.poll(isMissing, { interval: 10, message: 'His socket has not logged on' }).toBe(false);
  }

  /** Whatever keeps a client from reading or using the page, open dialogs included, fails the test. */
  async checkAccess(page: Page, name = 'page', rules?: string[]): Promise<void> {
    await this.untilAnswered();
    await page.evaluate(atRest);
    if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axeSource);
    const barriers = await lasting(page, () => page.evaluate(findBarriers, rules));
    this.errors.push(...barriers.map((barrier) => `Access, ${name}: ${barrier}`));
    await this.checkText(page, name);
  }

  /** What comes a moment after the screen belongs to it. */
  private async untilAnswered(): Promise<void> {
    const patience = Date.now() + 1000;
    while (this.underWay.size > 0 && Date.now() < patience) await new Promise((next) => setTimeout(next, 20));
  }

  private async checkText(page: Page, name: string): Promise<void> {
    const cut = await lasting(page, () => page.evaluate(findCutText));
    this.errors.push(...cut.map((fault) => `Text, ${name}: ${fault}`));
  }

  /** The same for everybody: also in the dark, on a tablet, and on the smallest phone with letters twice as large. */
  async checkForAll(page: Page, name: string): Promise<void> {
    const [usual, letters] = [page.viewportSize()!, 'text-size-adjust'];
    const enlarge = (size: string) =>
      page.evaluate(
        ([property, value]) => document.documentElement.style.setProperty(property!, value!, 'important'),
        [letters, size],
      );
    await this.checkAccess(page, name);
    await page.emulateMedia({ colorScheme: 'dark' });
    await this.checkAccess(page, `${name}, dark`, ['color-contrast']);
    await page.emulateMedia({ colorScheme: 'light' });
    await page.setViewportSize({ width: 834, height: 1112 });
    await this.checkAccess(page, `${name}, tablet`, OF_SIZES);
    await page.setViewportSize({ width: 320, height: 568 });
    await enlarge('200%');
    await this.checkAccess(page, `${name}, large letters`, OF_SIZES);
    // the largest with which things still stand side by side
    await enlarge('120%');
    await this.checkText(page, `${name}, larger letters`);
    await page.setViewportSize(usual);
    await enlarge('150%');
    await this.checkText(page, `${name}, larger letters on a usual phone`);
    await enlarge('100%');
  }

  /** A PNG in tests/output, taken when nothing moves any more. */
  async picture(page: Page, name: string): Promise<void> {
    const folder = `${root}tests/output`;
    mkdirSync(folder, { recursive: true });
    await page.evaluate(atRest);
    await page.screenshot({ path: `${folder}/${name}.png` });
  }

  /** The error lines so far. A test that expects some takes them. */
  takeErrors(): string[] {
    const logged = this.broker.received('LogError').map((call) => `Logged: ${call.text}`);
    const errors = [...this.errors, ...logged, ...this.broker.failures];
    this.errors = [];
    this.broker.failures.length = 0;
    this.broker.forget();
    return errors;
  }

  /** Elements whose code was never loaded stand in the page and do nothing. */
  private async findDeadElements(): Promise<void> {
    for (const context of this.contexts)
      for (const page of context.pages()) {
        const names = await page
          .evaluate(() => Array.from(document.querySelectorAll(':not(:defined)'), (node) => node.localName))
          .catch(() => []);
        if (names.length > 0) this.errors.push(`Not defined: ${[...new Set(names)].join(', ')}`);
      }
  }

  async endTest({ task }: TestContext): Promise<void> {
    await this.findDeadElements();
    const hasFailed = task.result?.state === 'fail';
    if (hasFailed) {
      const name = task.name.replace(/\W+/g, '-').toLowerCase();
      for (const context of this.contexts)
        for (const page of context.pages()) await this.picture(page, `failed-${name}`).catch(() => {});
    }
    const errors = this.takeErrors();
    const contexts = [...this.contexts];
    this.contexts.clear();
    const left = contexts.map(async (context) => {
      const isFree = !hasFailed && (await this.leave(context).catch(() => false));
      if (!isFree) await context.close();
    });
    await Promise.all(left);
    await this.broker.hasAll();
    errors.push(...this.broker.failures.splice(0));
    // what the application says of a page that is left belongs to nobody
    this.broker.forget();
    this.broker.behaveWell();
    this.underWay.clear();
    const unanswered = [...new Set(this.broker.unanswered.splice(0))];
    if (unanswered.length > 0) console.warn(`The practice broker has no answer to ${unanswered.join(', ')}`);
    if (errors.length > 0) throw new Error(`Unexpected errors:\n${errors.join('\n')}`);
  }

  async end(): Promise<void> {
    await Promise.all([...this.free.map((page) => page.context().close()), this.broker?.stop()]);
  }
}
