import type { BrowserContext, CDPSession, Locator, Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import type { Account } from '../../practice/types';
import { openRoad, type View } from '../harness';
import { placeOrder } from '../orders';
import { findWrongRows } from './books';
import { Confirmations } from './confirmed';
import { Evening, setMarkets } from './evening';
import { KNOWN_GAPS, MOODS, TELLING, TRADING } from './moods';
import { findStillPrices, followedScrips } from './prices';
import { OTHERS, SlowDay } from './slowDay';
import type { Walked } from './walk.config';

/**
 * Clients who tap, type, turn their phone and go back without a thought, while whatever can go wrong around them
 * does: `npm run walk`. STEPS says how far, MINUTES how long at most, WALKERS how many walk side by side; each client
 * walks LIFE steps from a seed of his own, and SEED repeats him.
 */
const steps = Number(process.env['STEPS'] ?? 2000);
const lastMoment = Date.now() + Number(process.env['MINUTES'] ?? 24 * 60) * 60_000;
const LIFE = Number(process.env['LIFE'] ?? 1000);
const [firstSeed, walkers] = [inject('firstSeed'), inject('walkers')];
const road = openRoad({ pace: 2000 });

let state = firstSeed;
/** From 0 up to 1: mulberry32. */
function random(): number {
  state = (state + 0x6d2b79f5) | 0;
  let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
  mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
  return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
}
const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)]!;

/** So late may positions be where nobody tells of trades. */
const BELIEVED_MS = 3500;

interface Place {
  name: string;
  x: number;
  y: number;
  isField: boolean;
  isEmpty: boolean;
  /** It leads to another screen, from wherever he is. */
  isWay: boolean;
  /** It opens what can be done with a scrip. */
  isRow: boolean;
  /** It opens what can be done with a position. */
  isPosition: boolean;
  /** It opens a list to choose from, or stands in it. */
  isList: boolean;
  isOption: boolean;
  isLink: boolean;
}

interface Sight {
  places: Place[];
  title: string;
  /** A button that can be tapped in a moment: a question has to be read first. */
  isWaiting: boolean;
}

/** What a finger reaches: nothing else lies on it. */
function look(): Sight {
  const places: Place[] = [];
  let isWaiting = false;
  for (const element of document.querySelectorAll<HTMLElement>(
    'button, a[href], input, select, textarea, [role=tab], [role=option], ion-button',
  )) {
    const { left, top, width, height } = element.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    if (width === 0 || x < 0 || y < 0 || x > innerWidth || y > innerHeight) continue;
    const there = document.elementFromPoint(x, y);
    if (!there || !(element.contains(there) || element.closest('label')?.contains(there))) continue;
    const inner = element.shadowRoot?.querySelector('button');
    const label = element.getAttribute('aria-label') ?? inner?.getAttribute('aria-label');
    const name = label ?? element.textContent.replace(/\s+/g, ' ').trim().slice(0, 40);
    if ((element as HTMLButtonElement).disabled) {
      isWaiting ||= /^confirm/i.test(name);
      continue;
    }
    const type = element.getAttribute('type');
    const isField = element.matches('textarea, input') && type !== 'checkbox' && type !== 'radio';
    const row = isField && !name && element.closest('.entry, .named, label')?.textContent.trim();
    const isEmpty = isField && !(element as HTMLInputElement).value;
    places.push({
      name: row || name,
      x,
      y,
      isField,
      isEmpty,
      isWay: element.closest('nav') !== null,
      isRow: element.matches('.scrip-tap'),
      isPosition: /· now /.test(element.closest('.scrip-line')?.textContent ?? ''),
      isList: element.ariaHasPopup === 'listbox',
      isLink: element.localName === 'a',
      isOption: element.role === 'option' && element.ariaSelected !== 'true',
    });
  }
  const titles = Array.from(document.querySelectorAll<HTMLElement>('.screen ion-title, .popup, h1'));
  const title = titles.filter((each) => each.checkVisibility()).at(-1);
  return { places, title: title?.textContent.replace(/\s+/g, ' ').trim().slice(0, 60) ?? '', isWaiting };
}

/** Three times as fast as a finger on glass, for which the browser draws several pictures. */
function tapAt([clientX, clientY]: readonly [number, number]): void {
  let element = document.elementFromPoint(clientX, clientY);
  while (element?.shadowRoot?.elementFromPoint(clientX, clientY) !== element && element?.shadowRoot)
    element = element.shadowRoot.elementFromPoint(clientX, clientY);
  if (element instanceof HTMLElement && element.matches('input, textarea')) element.focus();
  const tap = { clientX, clientY, detail: 1, bubbles: true, composed: true, cancelable: true, view: window };
  element?.dispatchEvent(new MouseEvent('click', tap));
}

/** A finger finds what is there; the pictures that nobody sees cost more than all else. */
function drawNothing(): void {
  addEventListener('DOMContentLoaded', () => {
    document.documentElement.style.opacity = '0';
  });
}

/** What leads to an order or a payment: he is here to trade. */
const LEADS_ON =
  /^(buy|sell|confirm|submit|square off|close|yes|ok|convert|cancel|change order|withdraw|modify|exit|save)\b/i;
/** What leads out of a position. */
const CLOSES =
  /^(close (all|profitable|losing)|square off|convert|submit \d+ orders?|(sell|buy) \d.*|confirm (sell|buy)|yes|ok)$/i;
const BEGINS = /^(watch lists|markets|orders|portfolio|transfer funds|net position|buy|sell)/i;
/** What he comes for now and then, by its way through the menu. */
const ERRANDS: readonly (readonly [group: string, entry: string])[] = [
  ['Funds', 'Transfer funds'],
  ['Funds', 'Transfer funds'],
  ['Trading', 'Net position'],
  ['Trading', 'Net position'],
  ['Trading', 'Systematic order entry'],
  ['Trading', 'Systematic order book'],
  ['Trading', 'GTD order book'],
  ['Holdings and reports', 'Holdings'],
];
const AMOUNTS = /quantity|amount|qty/i;
const SOUND = ['1', '2', '10', '25', '100', '500'];
const TYPED = [
  ...SOUND,
  '0',
  '-3',
  '1,00,000',
  '12.345',
  'ABCIND',
  'nifty',
  'gold',
  '|=^$',
  '',
  '99999999999',
];

const VIEWS: readonly View[] = [
  {},
  { dark: true },
  { width: 320, height: 568 },
  { width: 820, height: 1180 },
  { phone: { platform: 'android' } },
  { phone: { platform: 'ios' }, dark: true },
];
const CLIENTS = ['ASHA01', 'ASHA01', 'VIKRAM02', 'CDSL08', undefined];

/** A screen that follows no scrip. */
const RESTS_ON = 'About us';

/** Of a page at rest, with the screens that it keeps: about twice of what was ever seen. */
const MOST = { nodes: 15_000, listeners: 800, megabytes: 25 };

/** What a client stumbled over ends his walk. */
class Fault extends Error {}

const walked: Walked = { seeds: [], steps: 0, seen: {}, faults: [] };
const count = (name: string, more = 1) => {
  walked.seen[name] = (walked.seen[name] ?? 0) + more;
};

class Client {
  private readonly trail: string[] = [];
  private readonly confirmations = new Confirmations(road.broker.world);
  private account: Account | undefined;
  private readonly view = pick(VIEWS);
  private readonly hasFinger = random() < 0.3;
  private context!: BrowserContext;
  private devtools!: CDPSession;
  private page!: Page;
  private calm: (() => unknown) | undefined;
  private mood = '';
  private cutAt = 0;
  private steps = 0;
  private title = '';
  /** He does not wait for what he sees to change. */
  private isHasty = false;
  /** Only messages tell how late the positions are: without them, and after a gap, the time has to. */
  private isLateDay = false;
  /** So many steps he still wants to trade or to pay, and not only to look around. */
  private intent = 0;

  constructor(private readonly seed: number) {
    const id = pick(CLIENTS);
    this.account = road.broker.world.accounts.find(({ userId }) => userId === id);
  }

  private note(step: string): void {
    this.trail.push(step);
    if (this.trail.length > 40) this.trail.shift();
  }

  async walk(length: number): Promise<void> {
    try {
      await this.arrive();
      for (this.steps = 1; this.steps <= length && Date.now() < lastMoment; this.steps++) {
        walked.steps++;
        await this.step();
        this.check();
        if (this.steps % 100 === 50) await this.checkPrices();
        if (this.steps % 100 === 20) await this.closeInTheEvening();
        if (this.steps % 100 === 70) await this.closeOnSlowDay();
        if (this.steps % 100 === 85) await this.checkBooks();
        if (this.steps % 250 === 0) await this.rest();
      }
    } catch (error) {
      const who = `${this.account?.userId ?? 'guest'} ${JSON.stringify(this.view)}`;
      const text = error instanceof Fault ? error.message : `The walk broke off: ${(error as Error).stack}`;
      const told = `seed ${this.seed}, step ${this.steps}, ${who}\n${text}\n  ${this.trail.join('\n  ')}`;
      walked.faults.push(told);
      console.log(told);
      await this.takePicture().catch(() => {});
    }
    await this.soothe();
    const { world } = road.broker;
    setMarkets(world, '1');
    for (const session of [...world.sessions]) world.endSession(session);
    for (const [name, compared] of this.confirmations.compared) count(`${name} as confirmed`, compared);
    await this.context?.close();
    road.takeErrors();
  }

  /** Of a bank or a depository: he does there what he likes, and closes it. */
  private async visit(page: Page): Promise<void> {
    const buttons = await page.getByRole('button').all();
    if (buttons.length > 0 && random() < 0.8) {
      const button = pick(buttons);
      this.note(`  on another page: ${await button.textContent()}`);
      await button.click({ timeout: 3000 });
      await page.waitForTimeout(pick([300, 1500]));
    }
    await page.close();
  }

  private async takePicture(): Promise<void> {
    await this.page.evaluate(() => {
      document.documentElement.style.opacity = '';
    });
    await road.picture(this.page, `walk-${this.seed}`);
  }

  private async arrive(): Promise<void> {
    const stored = { GuestRegister: '1', Walkthrough: '1' };
    const view = { ...this.view, stored, path: '/favicon.ico', scale: 0.5 };
    this.page = await road.open(view);
    this.context = this.page.context();
    await this.confirmations.listen(this.context);
    this.context.on('page', (other) => void this.visit(other).catch(() => {}));
    await this.context.addInitScript(drawNothing);
    this.devtools = await this.context.newCDPSession(this.page);
    // most have no patience for movements, and get further
    if (random() < 0.8) await this.page.emulateMedia({ reducedMotion: 'reduce' });
    await this.page.goto('/');
    if (!this.account) return;
    const { page } = this;
    // on a tablet the menu stands open
    if ((this.view.width ?? 0) < 768) await page.getByRole('button', { name: 'Menu', exact: true }).click();
    await page.getByRole('navigation').getByRole('button', { name: 'Log in' }).click();
    await this.logIn(30_000);
    await this.trade();
  }

  /** He has traded this morning: there is something to convert, to close and to cancel. */
  private async trade(): Promise<void> {
    const { world } = road.broker;
    await expect.poll(() => [...world.sessions].length).toBeGreaterThan(0);
    const shares = world.scrips.filter(({ segment }) => segment === 1);
    for (const share of [shares[0]!, shares[1]!, pick(shares)]) await placeOrder(world, share);
    await placeOrder(world, shares[2]!, { 14: '100' });
  }

  /** Whoever logs in on a device may be another one than before, with all that is still under way there. */
  private async logIn(timeout = 1000): Promise<void> {
    if (this.steps > 0 && random() < 0.5) {
      const id = pick(CLIENTS);
      this.account = road.broker.world.accounts.find(({ userId }) => userId === id) ?? this.account;
      this.note(`  as ${this.account?.userId}`);
    }
    const { userId, password } = this.account ?? road.broker.world.accounts[0]!;
    const form = this.page.locator('form', { has: this.page.getByLabel('User id') }).last();
    await form.getByLabel('User id').fill(userId, { timeout });
    await form.getByLabel('Password', { exact: true }).fill(password, { timeout });
    await form.getByRole('button', { name: 'Log in' }).click({ timeout });
    this.confirmations.client = userId;
  }

  /** In the middle of whatever he has begun. */
  private async logOut(): Promise<void> {
    this.note('log out');
    const menu = (await this.sight()).places.find(({ name }) => name === 'Menu');
    if (menu) await this.tap(menu);
    for (const name of ['Log out', 'Yes'])
      await this.page
        .getByRole('button', { name, exact: true })
        .tap({ timeout: 1500 })
        .catch(() => {});
  }

  /** Also while a page is being opened anew. */
  private async look(): Promise<Sight> {
    try {
      return await this.page.evaluate(look);
    } catch (error) {
      if (!/context|navigat/i.test(String(error))) throw error;
      await this.page.waitForLoadState();
      return this.page.evaluate(look);
    }
  }

  /** What he can do next. He waits for a page that is busy, and for what he has to read. */
  private async sight(): Promise<Sight> {
    let sight = await this.look();
    const patience = Date.now() + 70_000;
    while (sight.places.length === 0 && Date.now() < patience) {
      await this.page.waitForTimeout(100);
      // a way back without a network ends late, and on no page of the application
      if (this.page.url() !== `${road.broker.address}/`) await this.open();
      sight = await this.look();
    }
    if (sight.places.length === 0) throw new Fault('No way out');
    if (sight.isWaiting && random() < 0.7) {
      await this.page.waitForTimeout(300);
      sight = await this.look();
    }
    this.title = sight.title;
    return sight;
  }

  private async step(): Promise<void> {
    const { places } = await this.sight();
    if (places.length === 0) return;
    const chance = random();
    if (chance < 0.03) await this.goBack();
    else if (chance < 0.045) await this.turn();
    else if (chance < 0.065) await this.changeMood();
    else if (chance < 0.12) await this.scroll();
    else if (chance < 0.14 && this.account && this.intent < 0) await this.begin(pick(ERRANDS));
    else if (chance < 0.145 && this.account) await this.logOut();
    else if (chance < (this.account ? 0.85 : 0.3) && places.some(({ name }) => name.startsWith('User id'))) {
      this.note('log in');
      await this.logIn().catch(() => {});
    } else await this.touch(this.choose(places));
  }

  /** Now and then he means to trade or to pay, and does for some steps what leads to it. */
  private choose(places: readonly Place[]): Place {
    if (this.intent < 0 && random() < 0.08) {
      this.intent = 12;
      const begins = places.filter(({ name }) => BEGINS.test(name));
      if (begins.length > 0) return pick(begins);
    }
    const lists = places.filter(({ isList }) => isList);
    const wanted = [
      places.filter(({ isOption }) => isOption),
      places.filter(({ name, isEmpty }) => isEmpty && AMOUNTS.test(name)),
      random() < 0.4 ? lists : [],
      places.filter(({ name }) => LEADS_ON.test(name)),
      places.filter(({ isRow }) => isRow),
    ].find((group) => group.length > 0);
    // what ends a form stands at its foot
    if (this.intent-- > 0 && wanted)
      return wanted[0]!.isRow || random() < 0.5 ? pick(wanted) : wanted.at(-1)!;
    const here = places.filter(({ isWay }) => !isWay);
    return pick(here.length > 0 && random() < 0.85 ? here : places);
  }

  private async touch(place: Place): Promise<void> {
    this.note(`${this.steps} ${this.title} > ${place.isField ? 'type into' : 'tap'} ${place.name}`);
    await this.tap(place);
    if (place.isField) {
      await this.page.keyboard.press('Control+A');
      await this.page.keyboard.insertText(pick(this.intent > 0 ? SOUND : TYPED));
      // no finger finds the next button before the page shows what was typed
      // a page behind another one draws nothing
      await this.page.evaluate(
        () => new Promise((drawn) => void [requestAnimationFrame(drawn), setTimeout(drawn, 300)]),
      );
    } else if (random() < (this.isHasty ? 0.2 : 0.03)) {
      this.note('  and once more');
      await this.tap(place);
    }
  }

  private async tap({ x, y, isLink }: Place): Promise<void> {
    // a link follows a tap by script also where no finger would reach it
    if (this.hasFinger || isLink) await this.page.touchscreen.tap(x, y);
    else await this.page.evaluate(tapAt, [x, y] as const);
  }

  private async goBack(): Promise<void> {
    this.note('back');
    if (this.view.phone) {
      await this.page.evaluate(() => window.phone.tell('App', 'backButton', { canGoBack: false }));
      return;
    }
    await this.page.goBack({ timeout: 2000 }).catch(() => {});
    // he has left the application, and opens it again
    if (this.page.url() !== `${road.broker.address}/`) await this.open();
  }

  private async open(): Promise<void> {
    await this.context.setOffline(false);
    await this.page.goto('/');
  }

  private async scroll(): Promise<void> {
    const { width, height } = this.page.viewportSize()!;
    const way = pick([300, 700, -500]);
    this.note(`scroll ${way}`);
    await this.page.mouse.move(width / 2, height / 2);
    await this.page.mouse.wheel(0, way);
  }

  private async turn(): Promise<void> {
    this.note('turn');
    const { width, height } = this.page.viewportSize()!;
    await this.page.setViewportSize({ width: height, height: width });
  }

  private async soothe(): Promise<void> {
    if (/cut|lost|network/.test(this.mood)) this.cutAt = Date.now();
    await this.calm?.();
    this.calm = undefined;
    this.mood = '';
  }

  /** What others order while a question stands, he reads of on the result alone. */
  private async finish(): Promise<void> {
    await this.soothe();
    // what he has just sent arrives first, also that he logs out, and a question may still be on its way
    await this.page.waitForTimeout(3000);
    const { places } = await this.sight();
    // as the confirmation of an order has it
    const no = places.find(({ name }) => /^(no|back)$/i.test(name));
    if (no) await this.tap(no);
  }

  private async changeMood(moods = MOODS): Promise<void> {
    await this.soothe();
    if (random() < 0.55) return this.note('all is well again');
    const mood = pick(moods);
    this.note(mood.name);
    this.mood = mood.name;
    this.calm = mood.begin(road.broker, this.context) ?? undefined;
  }

  private check(): void {
    const { broker } = road;
    const isResent = /cut|lost|network/.test(this.mood) || Date.now() - this.cutAt < 5000;
    const unconfirmed = this.confirmations.check(broker.received(), isResent);
    if (unconfirmed.length > 0) throw new Fault(unconfirmed.join('\n'));
    // the first is that of the empty page before the application
    const errors = road
      .takeErrors()
      .filter(
        (error) => !/SecurityError|net::ERR_|WebSocket connection|EDIS Req|Failed to fetch/.test(error),
      );
    if (errors.length > 0) throw new Fault(errors.join('\n'));
  }

  private async checkPrices(): Promise<void> {
    await this.soothe();
    const { moved, still } = await findStillPrices(this.page, road.broker.world);
    count('prices seen to move', moved);
    this.note(`  ${moved} prices have moved`);
    if (still.length > 0) throw new Fault(`Prices stand still:\n${still.join('\n')}`);
  }

  /** Another device of his trades while he may hear nothing of it: the list before his eyes says so by itself. */
  private async checkBooks(): Promise<void> {
    await this.finish();
    const { world } = road.broker;
    const account = [...world.sessions].at(-1)?.account;
    const way = (await this.sight()).places.find(({ name }) => name === 'Orders');
    if (!way || !account || account.userId !== this.confirmations.client) return;
    await this.tap(way);
    const tab = pick(['Order book', 'Net position']);
    this.note(`looks at "${tab}" while another device trades`);
    await this.page
      .getByRole('tab', { name: tab })
      .last()
      .tap({ timeout: 1500 })
      .catch(() => {});
    await this.page.waitForTimeout(pick([0, 1500]));
    await this.changeMood(KNOWN_GAPS);
    const desk = orders(world);
    const share = pick(world.scrips.filter(({ segment }) => segment === 1).slice(0, 3));
    for (const fill of ['all', 4, 0] as const) {
      desk.treat({ fill });
      const order = await placeOrder(world, share, { 368: 'M' });
      if (fill === 0) desk.end(order, 'CANCELLED');
    }
    await this.page.waitForTimeout(pick([0, 2000]));
    await this.soothe();
    const { right, wrong } = await findWrongRows(this.page, world, account);
    count('rows as the books have them', right);
    if (wrong.length > 0) throw new Fault(`The books say otherwise:\n${wrong.join('\n')}`);
  }

  /** Finds his way to a screen that follows no scrip: nothing may be followed there, and nothing have grown. */
  private async rest(): Promise<void> {
    await this.soothe();
    this.note('looks for "About us"');
    for (let tries = 0; this.title !== RESTS_ON; tries++) {
      if (tries > 40) throw new Fault(`No way from "${this.title}" to the menu`);
      const { places } = await this.sight();
      const way = ['Menu', 'OK', 'No', 'NO', 'Cancel', 'Close', 'Back', 'Done']
        .map((name) => places.find((place) => place.name === name))
        .find((place) => place !== undefined);
      if (way) {
        this.note(`  tap ${way.name}`);
        await this.tap(way);
      } else if (!places.some(({ name }) => name === 'Holdings and reports')) await this.goBack();
      await this.page.waitForTimeout(350);
      await this.openAboutUs();
    }
    await this.checkFollowed();
    await this.checkSizes();
    await this.lookAtPrices();
  }

  /** Those of his watch list. */
  private async lookAtPrices(): Promise<void> {
    const lists = (await this.sight()).places.find(({ name }) => name === 'Watch lists');
    if (lists) await this.tap(lists);
    const row = this.page.locator('.scrips .scrip:visible').first();
    await row.waitFor({ timeout: 5000 }).catch(() => {});
    await this.checkPrices();
  }

  /** He wants to be rid of what he holds after the close, by whatever way and more than once. */
  private async closeInTheEvening(): Promise<void> {
    await this.finish();
    const { world } = road.broker;
    const account = [...world.sessions].at(-1)?.account;
    if (!account || account.userId !== this.confirmations.client) return;
    // now there is somebody who has a list
    await this.lookAtPrices();
    const clients = world.accounts.filter(({ userId }) => CLIENTS.includes(userId));
    const evening = await Evening.begin(world, clients, this.confirmations);
    this.note('closes in the evening');
    for (let steps = 0; steps < 40; steps++) {
      walked.steps++;
      await this.close();
      this.check();
    }
    await this.soothe();
    await this.page.waitForTimeout(3000);
    count('closed in the evening', evening.waiting);
    const turned = await evening.open();
    if (turned.length > 0) throw new Fault(`Closed more than once: ${turned.join('\n')}`);
  }

  /** The same while the positions lag behind his trades: he believes what he sees, and taps again. */
  private async closeOnSlowDay(): Promise<void> {
    await this.finish();
    const { world } = road.broker;
    const account = [...world.sessions].at(-1)?.account;
    if (!account || account.userId !== this.confirmations.client) return;
    const clients = world.accounts.filter(({ userId }) => CLIENTS.includes(userId));
    const lagMs = Math.round(random() * 8000);
    const other = pick([undefined, ...OTHERS]);
    this.isLateDay = lagMs > BELIEVED_MS;
    if (this.isLateDay) {
      await this.begin(['Trading', 'Net position']);
      await this.page.waitForTimeout(BELIEVED_MS + 1000);
      // it has them since each contract was opened, not those of the day
      const portfolio = (await this.sight()).places.find(({ name }) => name === 'Portfolio');
      if (portfolio) await this.tap(portfolio);
      await this.page.waitForTimeout(BELIEVED_MS + 1000);
    }
    const day = await SlowDay.begin(world, clients, this.confirmations, lagMs, other);
    this.note(`closes on a slow day, ${lagMs} ms behind, beside ${JSON.stringify(other) ?? 'nothing'}`);
    this.isHasty = true;
    for (let steps = 0; steps < 40; steps++) {
      walked.steps++;
      if (random() < 0.08) await this.convertBracket();
      else await this.close();
      this.check();
    }
    this.isHasty = this.isLateDay = false;
    await this.soothe();
    await this.page.waitForTimeout(3000);
    const turned = await day.end();
    count('slow days');
    if (turned.length > 0) throw new Fault(`Closed or converted more than once: ${turned.join('\n')}`);
  }

  private async convertBracket(): Promise<void> {
    this.note('looks for his bracket order');
    const { places } = await this.sight();
    const way = places.find(({ name }) => name === 'Orders');
    if (!way) return this.goBack();
    await this.tap(way);
    const order = this.page.locator('.scrip:visible').filter({ hasText: 'Bracket' }).first();
    const tap = (place: Locator) => place.tap({ timeout: 1000 }).catch(() => {});
    await tap(order.locator('.scrip-line'));
    const convert = this.page.getByRole('button', { name: 'Convert', exact: true });
    if (!(await convert.first().isVisible())) return;
    this.note('  converts it');
    count('bracket orders to convert');
    await tap(convert.first());
  }

  private async close(): Promise<void> {
    const { places } = await this.sight();
    const chance = random();
    if (chance < 0.03) return this.goBack();
    if (chance < 0.07) return this.changeMood(this.isLateDay ? TELLING : TRADING);
    if (chance < 0.08 && !this.isLateDay) return this.logOut();
    if (places.some(({ name }) => name.startsWith('User id'))) {
      this.note('log in');
      return this.logIn().catch(() => {});
    }
    const named = (names: RegExp) => places.filter(({ name }) => names.test(name));
    const yes = named(/^(yes|confirm (sell|buy))$/i);
    const isHere = /position|portfolio|square off|bulk|convert|close|place the order/i.test(this.title);
    if (yes.length > 0 && isHere && random() < 0.8) {
      await this.touch(pick(yes));
      // then he has another look, at once or when everybody knows of it
      if (random() < 0.6) await this.page.waitForTimeout(this.isHasty ? pick([100, 700, 2000]) : 3000);
      return;
    }
    const kinds = named(/^(net|bought|sold) [\d,]+( lots?)?$/i);
    if (kinds.length > 0 && random() < 0.5) return this.touch(pick(kinds));
    const closings = named(CLOSES);
    const rows = places.filter(({ isPosition }) => isPosition);
    const ways = closings.length > 0 && random() < 0.7 ? closings : rows.length > 0 ? rows : closings;
    const leaves = named(/^(no|cancel|close|back|done)$/i);
    if (ways.length > 0 && isHere && random() < 0.95) await this.touch(pick(ways));
    else if (isHere && random() < 0.6) await this.page.waitForTimeout(400);
    else if (leaves.length > 0) await this.touch(pick(leaves));
    else if (random() < 0.5) await this.begin(['Trading', 'Net position']);
    else await this.touch(places.find(({ name }) => name === 'Portfolio') ?? pick(places));
  }

  private async begin([group, entry]: readonly [string, string]): Promise<void> {
    this.note(`has come for "${entry}"`);
    const { places } = await this.sight();
    const menu = places.find(({ name }) => name === 'Menu');
    if (menu) await this.tap(menu);
    await this.page.waitForTimeout(350);
    await this.chooseInMenu(group, entry);
    this.intent = 25;
  }

  private async chooseInMenu(group: string, entry: string): Promise<void> {
    const menu = this.page.locator('.side-menu').last();
    const choose = (name: string) => menu.getByRole('button', { name, exact: true }).tap({ timeout: 1500 });
    if (!(await menu.isVisible())) return;
    if (!(await menu.getByRole('button', { name: entry, exact: true }).isVisible()))
      await choose(group).catch(() => {});
    await choose(entry).catch(() => {});
  }

  private async openAboutUs(): Promise<void> {
    await this.chooseInMenu('Help', RESTS_ON);
    for (let tries = 0; tries < 20 && this.title !== RESTS_ON; tries++) {
      await this.page.waitForTimeout(100);
      await this.sight();
    }
  }

  private async checkFollowed(): Promise<void> {
    const end = Date.now() + 5000;
    let followed = followedScrips(road.broker.world);
    while (followed.length > 0 && Date.now() < end) {
      await this.page.waitForTimeout(100);
      followed = followedScrips(road.broker.world);
    }
    count('looks for what nobody shows');
    if (followed.length > 0) throw new Fault(`Nobody shows, and it is followed:\n${followed.join('\n')}`);
  }

  private async checkSizes(): Promise<void> {
    await this.devtools.send('HeapProfiler.collectGarbage');
    const { nodes, jsEventListeners } = await this.devtools.send('Memory.getDOMCounters');
    const { usedSize } = await this.devtools.send('Runtime.getHeapUsage');
    const sizes = { nodes, listeners: jsEventListeners, megabytes: usedSize / 2 ** 20 };
    this.note(JSON.stringify(sizes));
    count('looks at what grows');
    const grown = Object.entries(sizes).filter(([name, size]) => size > MOST[name as keyof typeof sizes]);
    if (grown.length > 0) throw new Fault(`The page grows: ${JSON.stringify(sizes)}`);
  }
}

test(`${steps} steps`, async ({ task }) => {
  task.meta.walked = walked;
  const { broker } = road;
  for (let seed = firstSeed; walked.steps < steps && Date.now() < lastMoment; seed += walkers) {
    state = seed;
    walked.seeds.push(seed);
    orders(broker.world).reset();
    const before = walked.steps;
    const start = Date.now();
    await new Client(seed).walk(Math.min(LIFE, steps - walked.steps));
    const perSecond = ((walked.steps - before) / (Date.now() - start)) * 1000;
    console.log(
      `seed ${seed}: ${walked.steps - before} steps, ${perSecond.toFixed(1)} a second`,
      walked.seen,
    );
    // clients who cannot even begin would try for ever
    if (walked.steps === before) break;
  }
  task.meta.walked = walked;
  expect(walked.faults).toHaveLength(0);
});
