/*
 * Drives a browser against the practice broker by random steps drawn from a seed, and searches the
 * broker's record of logins for one that should not have come. The test at the end makes one Desk
 * per seed; a Desk takes a step, answers the popups of its windows, then compares the logins with
 * the log-outs it has noted. The road and the tally of results are shared by the desks, so they
 * run one after another, and each resets the broker's behaviour and sessions when it is done. A
 * walk that fails is written down as a fault, and the next seed still gets its turn.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';
import { clients } from '../../practice/clients';
import { seededRandom } from '../../practice/random';
import type { Behaviour } from '../../practice/types';
import { openRoad } from '../harness';
import { startBrowser } from '../ownBrowser';
import type { Walked } from './walk.config';

/**
 * Two clients at one computer log in and out in several windows, which are left, loaded anew and killed while answers are
 * lost: `WALK=windows npm run walk`, with the settings of the other one. After a log-out that one of them has read as
 * done, nothing logs him in without his password.
 */
const steps = Number(process.env['STEPS'] ?? 2000);
/**
 * Looked at between steps and between seeds only, so a step that has begun is still finished.
 */
const lastMoment = Date.now() + Number(process.env['MINUTES'] ?? 24 * 60) * 60_000;
/**
 * Steps of one desk, after which the next seed starts with a new folder. Without failures 2000
 * steps make 33 desks of 60 and a last one of 20.
 */
const LIFE = 60;
const [firstSeed, walkers] = [inject('firstSeed'), inject('walkers')];
const road = openRoad();

const APPLICATION = '/tests/pages/screens.html';
const ELSEWHERE = '/icon.svg';
const CLIENTS = ['ASHA01', 'VIKRAM02'];
const MOST_WINDOWS = 3;
const DONE = 'You have successfully logout!';
/** He stands on the login screen without a log-out: there is none to be had. */
const GIVEN_UP =
  /^(No answer from the server: you are not|You were logged out again at once|The server has ended your session again)/;

const LOSSES: readonly Behaviour[] = [
  { answer: 'error', times: 1 },
  { answer: 'lost', times: 1 },
  { answer: 'cut', times: 1 },
  { answer: 'expired', times: 1 },
  { delay: 1500, times: 1 },
];

const pause = (ms: number) => new Promise<void>((next) => setTimeout(next, ms));

const walked: Walked = { seeds: [], steps: 0, seen: {}, faults: [] };
const count = (name: string, more = 1) => {
  walked.seen[name] = (walked.seen[name] ?? 0) + more;
};

/** What stands over the screens; `answer` presses one of its buttons. */
function readMessage(answer: string): string {
  // Runs inside the page through evaluate, so it can use nothing else of this module. Of several
  // popups the last in the document is taken.
  const popup = Array.from(document.querySelectorAll<HTMLElement>('.popup')).at(-1);
  const buttons = Array.from(popup?.querySelectorAll('button') ?? []);
  // Where no button has the wanted label the last one is pressed, so "OK" put to a popup with
  // other buttons still answers it.
  const wanted = buttons.find(({ textContent }) => textContent === answer) ?? buttons.at(-1);
  const text = popup?.querySelector('.popup-body')?.textContent.trim() ?? '';
  wanted?.click();
  return text;
}

interface LogOut {
  client: string;
  page: Page;
  /** When he has said so, and when he has read that it is done. */
  said: number;
  read?: number;
}

class Desk {
  private readonly trail: string[] = [];
  private readonly folder = mkdtempSync(join(tmpdir(), 'walk-'));
  /**
   * Does nothing until a browser runs, so that the tidying at the end of walk works even where
   * start has failed.
   */
  private kill = async () => {};
  private windows: Page[] = [];
  private readonly logOuts: LogOut[] = [];
  private readonly random: () => number;

  constructor(private readonly seed: number) {
    this.random = seededRandom(seed);
  }

  private pick<T>(values: readonly T[]): T {
    return values[Math.floor(this.random() * values.length)]!;
  }

  private note(step: string): void {
    // Minutes to milliseconds of the ISO time, such as 34:56.789.
    this.trail.push(`${new Date().toISOString().slice(14, 23)} ${step}`);
    if (this.trail.length > 60) this.trail.shift();
  }

  async walk(length: number): Promise<void> {
    const { broker } = road;
    broker.forget();
    broker.world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
    // The desk's random choices come from one generator, so a draw added or moved here shifts the
    // later ones of the same seed.
    const streams = this.random() < 0.5;
    broker.interactive.refusing = broker.broadcast.refusing = !streams;
    this.note(streams ? 'with streaming' : 'without streaming');
    try {
      await this.start();
      for (let step = 0; step < length && Date.now() < lastMoment; step++) {
        walked.steps++;
        await this.step();
        for (const page of this.windows) await this.answer(page, this.pick(['Yes', 'No']));
        this.check();
      }
    } catch (error) {
      const told = `seed ${this.seed}\n${(error as Error).stack}\n  ${this.trail.join('\n  ')}`;
      walked.faults.push(told);
      console.log(told);
    }
    const automatic = broker.received('Login').filter(({ fields }) => fields['autologin'] === 'true');
    count('automatic logins', automatic.length);
    // The browser goes first, as it may still be writing into the folder; the retries allow for
    // files that are let go late.
    await this.kill();
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 5 });
    broker.behaveWell();
    // Copied first, so that ending a session cannot disturb the loop.
    for (const session of [...broker.world.sessions]) broker.world.endSession(session);
    broker.interactive.refusing = broker.broadcast.refusing = false;
    road.takeErrors();
  }

  private async start(): Promise<void> {
    const { page, kill } = await startBrowser(this.folder);
    // Kept before the page is opened, so that walk can still kill the browser when the load fails.
    this.kill = kill;
    this.windows = [page];
    await this.open(page, APPLICATION);
  }

  private async open(page: Page, path: string): Promise<void> {
    await page.goto(road.broker.address + path);
  }

  private clientIn(page: Page): Promise<string> {
    // Empty if nobody is logged in, but also if the page lacks the function or is just changing;
    // step takes all of these as logged out.
    return page.evaluate(() => window.client?.() ?? '').catch(() => '');
  }

  private async step(): Promise<void> {
    const page = this.pick(this.windows);
    const client = await this.clientIn(page);
    // One draw decides by bands: a width of 0.4 to log in or out, 0.15 to end a session, 0.2 to
    // start anew, and so on. With a single window 0.82 closes nothing and falls through to the
    // funds.
    const chance = this.random();
    if (chance < 0.4) {
      if (client === '') return this.logIn(page);
      await this.logOut(page, client);
      // whoever comes next
      await pause(this.pick([0, 1500, 4000]));
      return this.startAnew(page);
    }
    if (chance < 0.55) return this.expire();
    if (chance < 0.75) return this.startAnew(page);
    if (chance < 0.8) {
      this.note(`${this.nameOf(page)} is left and comes back`);
      await this.open(page, ELSEWHERE);
      await pause(this.pick([0, 700]));
      await page.goBack();
    } else if (chance < 0.85 && this.windows.length > 1) {
      this.note(`${this.nameOf(page)} is closed`);
      this.windows = this.windows.filter((other) => other !== page);
      await page.close();
    } else if (chance < 0.95) {
      this.note(`${this.nameOf(page)} shows the funds`);
      await page.evaluate(() => void window.openScreen?.('Main.FundsView'));
    } else await pause(this.pick([300, 1500, 4000]));
  }

  private async startAnew(page: Page): Promise<void> {
    this.loseAnswers('Login');
    // "reload" stands twice to be likelier, and a drawn "window" becomes a reload too once three
    // are open.
    const how = this.pick(['reload', 'reload', 'window', 'kill']);
    if (how === 'kill') {
      this.note('the browser is killed');
      await this.kill();
      await this.start();
    } else if (how === 'window' && this.windows.length < MOST_WINDOWS) {
      this.note('a new window');
      // Opened in the same context, so it shares cookies and storage with the windows already
      // there.
      const opened = await page.context().newPage();
      this.windows.push(opened);
      await this.open(opened, APPLICATION);
    } else {
      this.note(`${this.nameOf(page)} is loaded anew`);
      await this.open(page, APPLICATION);
    }
  }

  private nameOf = (page: Page): string => `window ${this.windows.indexOf(page) + 1}`;

  private loseAnswers(...methods: string[]): void {
    for (const method of methods) {
      if (this.random() < 0.5) continue;
      const loss = this.pick(LOSSES);
      this.note(`  ${method} ${JSON.stringify(loss)}`);
      road.broker.behave(method, loss);
    }
  }

  private async logIn(page: Page): Promise<void> {
    const id = this.pick(CLIENTS);
    const { password } = clients(road.broker.world).get(id)!.account;
    this.note(`${this.nameOf(page)}: ${id} logs in`);
    road.broker.behaveWell();
    await page.evaluate(() => void window.openScreen?.('Main.Login'));
    const form = page.locator('form', { has: page.getByLabel('User id') }).last();
    try {
      await form.getByLabel('User id').fill(id, { timeout: 3000 });
      await form.getByLabel('Password', { exact: true }).fill(password, { timeout: 1000 });
    } catch {
      return;
    }
    await form.evaluate((element: HTMLFormElement) => element.requestSubmit()).catch(() => {});
    // A login that has not come within five seconds is no fault: the walk goes on with whoever is
    // in.
    await expect
      .poll(() => this.clientIn(page), { timeout: 5000 })
      .toBe(id)
      .catch(() => {});
  }

  /** Who reads of no answer does it again, at once or a little later. */
  private async logOut(page: Page, client: string): Promise<void> {
    for (let times = this.pick([1, 2, 2]); times > 0; times--) {
      this.loseAnswers('LogOff', 'CheckSession');
      this.note(`${this.nameOf(page)}: ${client} logs out`);
      // Noted before the log-out is asked for, so that a later login by password falls after this
      // time.
      this.logOuts.push({ client, page, said: Date.now() });
      await page.evaluate(() => window.logOut());
      // Looks up to twenty times for the question. Other messages that come before it are answered
      // with "Yes" as well.
      for (let tries = 0; tries < 20 && !(await this.answer(page, 'Yes')).includes('logout?'); tries++)
        await pause(50);
      await pause(this.pick([50, 700, 1500, 4000]));
      await this.answer(page, 'OK');
      if ((await this.clientIn(page)) !== client) return;
    }
  }

  private async expire(): Promise<void> {
    const { world } = road.broker;
    const [session] = [...world.sessions];
    if (!session) return;
    this.loseAnswers('Login', 'GetDynamicDateTime');
    const reason = this.pick([undefined, 2, 2]);
    this.note(`the session of ${session.account.userId} ends, ${reason}`);
    world.endSession(session, reason);
    await pause(this.pick([0, 300, 3000]));
  }

  private async answer(page: Page, button: string): Promise<string> {
    const message = await page.evaluate(readMessage, button).catch(() => '');
    if (message)
      this.note(`${this.nameOf(page)} says: ${message}${message.endsWith('?') ? ` ${button}` : ''}`);
    // A question counts as giving up only when answered with "No"; a matching message that asks
    // nothing counts whatever was pressed.
    if (GIVEN_UP.test(message) && !(message.endsWith('?') && button !== 'No')) await this.giveUp(page);
    if (message !== DONE) return message;
    count('log-outs read as done');
    // Marks the earlier attempts of this window too, whose own answer may have been lost. A time
    // already set stays.
    for (const logOut of this.logOuts) if (logOut.page === page) logOut.read ??= Date.now();
    return message;
  }

  /** Another window may go on, and be loaded anew. */
  private async giveUp(page: Page): Promise<void> {
    const { fields } = road.broker.received('Login').at(-1)!;
    if (fields['autologin'] !== 'true' || this.windows.length > 1) return;
    count('logins given up');
    // Gives a login that is already on its way time to arrive before the moment noted as read.
    await pause(500);
    this.logOuts.push({ client: fields['67']!, page, said: Date.now(), read: Date.now() });
  }

  private check(): void {
    const logins = road.broker.received('Login');
    for (const { client, said, read } of this.logOuts) {
      if (read === undefined) continue;
      // Only the first login that counts is judged, so one with a password clears the automatic
      // ones after it. Said at 1000 and read at 3000: an automatic login at 2000 is passed over,
      // one at 3500 is a fault, unless a password came at 2500.
      const next = logins.find(({ fields, at }) => {
        const isAutomatic = fields['autologin'] === 'true';
        return fields['67'] === client && at > (isAutomatic ? read : said);
      });
      if (next?.fields['autologin'] === 'true')
        throw new Error(`${client} was logged in without his password`);
    }
  }
}

test(`${steps} steps`, async ({ task }) => {
  task.meta.walked = walked;
  // Steps by the number of walkers, so that those with neighbouring first seeds share none: from 5
  // with 4 walkers come 5, 9, 13.
  for (let seed = firstSeed; walked.steps < steps && Date.now() < lastMoment; seed += walkers) {
    walked.seeds.push(seed);
    await new Desk(seed).walk(Math.min(LIFE, steps - walked.steps));
    console.log(`seed ${seed}: ${walked.steps} steps`, walked.seen);
  }
  task.meta.walked = walked;
  expect(walked.faults).toHaveLength(0);
});
