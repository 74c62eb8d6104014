import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, onTestFinished, test } from 'vitest';
import { clients } from '../../practice/clients';
import { hasWebKit } from '../../tools/webkit.mjs';
import { openRoad } from '../harness';
import { startBrowser } from '../ownBrowser';
import { WebKit } from '../webkit';

const road = openRoad();
const APPLICATION = '/tests/pages/screens.html';
const ELSEWHERE = '/icon.svg';
const OWN = 'ASHA01';
const OTHER = 'VIKRAM02';
const SLOW_MS = 2000;

const pause = (ms: number) => new Promise<void>((next) => setTimeout(next, ms));

/** A window of either engine. */
interface Tab {
  open(path: string): Promise<void>;
  back(): Promise<void>;
  tap(button: string): Promise<void>;
  fill(field: string, text: string): Promise<void>;
  run<Value>(code: () => Value): Promise<Awaited<Value>>;
  /** Nothing of it runs meanwhile, where the engine lets tests do that. */
  sleep(during: () => Promise<void>): Promise<void>;
}

function tabOfChromium(page: Page): Tab {
  return {
    open: async (path) => void (await page.goto(road.broker.address + path)),
    back: async () => void (await page.goBack()),
    tap: (name) => page.getByRole('button', { name, exact: true }).last().click(),
    fill: (label, text) => page.getByLabel(label, { exact: true }).fill(text),
    run: (code) => page.evaluate(code) as never,
    async sleep(during) {
      const session = await page.context().newCDPSession(page);
      await session.send('Page.setWebLifecycleState', { state: 'frozen' });
      await during();
      await session.send('Page.setWebLifecycleState', { state: 'active' });
    },
  };
}

function tabOfWebKit(webkit: WebKit, handle: string): Tab {
  const here = async <Value>(act: () => Promise<Value>): Promise<Value> => {
    await webkit.look(handle);
    return act();
  };
  return {
    open: (path) => here(() => webkit.open(road.broker.address + path)),
    back: () => here(() => webkit.ask('POST', '/back', {})),
    tap: (name) => here(() => webkit.tap('button', name)),
    fill: (label, text) =>
      here(async () => {
        await webkit.tap('input', label);
        await webkit.run(() => (document.activeElement as HTMLInputElement).select());
        await webkit.type(text);
      }),
    run: (code) => here(() => webkit.run(code)),
    sleep: (during) => during(),
  };
}

const clientIn = (tab: Tab) => tab.run(() => window.client?.());
const shows = (tab: Tab, client: string) =>
  expect.poll(() => clientIn(tab).catch(() => undefined)).toBe(client);

async function logIn(tab: Tab, userId: string): Promise<void> {
  await expect.poll(() => tab.run(() => document.querySelector('.screen') !== null)).toBe(true);
  await tab.run(() => void window.openScreen('Main.Login'));
  await tab.fill('User id', userId);
  await tab.fill('Password', clients(road.broker.world).get(userId)!.account.password);
  await tab.run(() => document.querySelector('form')!.requestSubmit());
  await shows(tab, userId);
}

async function logOut(tab: Tab): Promise<void> {
  await sayLogOut(tab);
  await road.broker.receives('LogOff');
}

/** His session may end while he is asked. */
async function sayLogOut(tab: Tab): Promise<void> {
  await tab.run(() => window.logOut());
  // nobody taps in a window that lies behind another one, and it draws nothing: its question is answered all the same
  const sayYes = () =>
    tab.run(() => {
      const answers = Array.from(document.querySelectorAll<HTMLElement>('.popup-buttons button'));
      const yes = answers.find(({ textContent }) => textContent === 'Yes');
      yes?.click();
      return yes !== undefined || window.client() === '';
    });
  await expect.poll(sayYes).toBe(true);
}

interface Case {
  /** In a second window. */
  beside: 'nobody' | 'the same client' | 'another client';
  end: 'log-out' | 'expiry';
  /** What becomes of the first window, before or after the server's answer. */
  then: 'is loaded anew' | 'comes back' | 'wakes' | 'starts again';
  answer: 'before' | 'after';
  automatic: 'ON' | 'OFF';
  /** In the first window. */
  client: string;
}

/** Each two of these meet once. */
const CASES = (
  [
    ['nobody', 'log-out', 'is loaded anew', 'before', 'ON', ''],
    ['nobody', 'expiry', 'comes back', 'after', 'OFF', ''],
    ['nobody', 'log-out', 'wakes', 'after', 'ON', ''],
    ['nobody', 'expiry', 'starts again', 'before', 'ON', OWN],
    ['the same client', 'expiry', 'is loaded anew', 'after', 'ON', OWN],
    ['the same client', 'log-out', 'comes back', 'before', 'ON', ''],
    ['the same client', 'expiry', 'wakes', 'before', 'OFF', ''],
    ['the same client', 'log-out', 'starts again', 'after', 'OFF', ''],
    ['another client', 'expiry', 'is loaded anew', 'before', 'OFF', ''],
    ['another client', 'log-out', 'comes back', 'after', 'ON', ''],
    ['another client', 'expiry', 'wakes', 'after', 'ON', ''],
    ['another client', 'log-out', 'starts again', 'before', 'OFF', ''],
  ] as const
).map(([beside, end, then, answer, automatic, client]): Case => {
  return { beside, end, then, answer, automatic, client };
});

async function endSession(tab: Tab, { end, answer, automatic }: Case): Promise<void> {
  const { broker } = road;
  broker.forget();
  if (answer === 'before')
    for (const method of ['LogOff', 'Login']) broker.behave(method, { delay: SLOW_MS });
  // whose connection stands hears at once that his session has ended
  if (end === 'expiry') await pause(1000);
  if (end === 'log-out') await logOut(tab);
  else
    for (const session of [...broker.world.sessions])
      if (session.account.userId === OWN) broker.world.endSession(session, 2);
  if (answer === 'after') await (end === 'log-out' ? shows(tab, '') : pause(SLOW_MS));
  else if (end === 'expiry' && automatic === 'ON') await broker.receives('Login');
}

/** Both want to renew the session of one client: whichever loses it says why. */
async function oneGoesOn(first: Tab, second: Tab): Promise<void> {
  const clientsIn = async () => [await clientIn(first), await clientIn(second)];
  await expect.poll(async () => (await clientsIn()).sort()).toEqual(['', OWN]);
  const left = (await clientIn(first)) === '' ? first : second;
  await expect
    .poll(() => left.run(() => document.querySelector('.popup')?.textContent))
    .toMatch(/another (window|device)/);
}

/** Where another window takes his place, the first one is left before that. */
async function play([first, second]: Tab[], given: Case): Promise<void> {
  const { beside, then } = given;
  road.broker.world.configuration['AUTO_LOGIN_FLAG'] = given.automatic;
  const isSame = beside === 'the same client';
  const neighbour = isSame ? OWN : OTHER;
  for (const tab of second ? [first!, second] : [first!]) await tab.open(APPLICATION);
  await logIn(first!, OWN);
  const end = async () => {
    if (second) await logIn(second, neighbour);
    await endSession(isSame ? second! : first!, given);
  };
  const leave = () => first!.open(ELSEWHERE);
  if (then === 'wakes' && isSame) await first!.sleep(end);
  else if (then === 'wakes') {
    await end();
    await first!.sleep(() => pause(500));
  } else if (then === 'is loaded anew') {
    await end();
    await first!.open(APPLICATION);
  } else {
    if (isSame) await leave();
    await end();
    if (!isSame) await leave();
    await (then === 'comes back' ? first!.back() : first!.open(APPLICATION));
  }
  await pause(SLOW_MS + 1000);
  if (isSame && given.client !== '') await oneGoesOn(first!, second!);
  else await shows(first!, given.client);
  if (second && !isSame) await shows(second, neighbour);
  if (given.end === 'log-out') expect(road.broker.received('Login')).toEqual([]);
}

afterEach(() => {
  const { world } = road.broker;
  delete world.configuration['AUTO_LOGIN_FLAG'];
  for (const session of [...world.sessions]) world.endSession(session);
});

const NAME =
  'Beside $beside, after $end, $answer its answer, a window that $then shows its own client or nobody; automatic login $automatic';

test.each(CASES)(NAME, async (given) => {
  const page = await road.open({ path: ELSEWHERE, stored: { GuestRegister: '1', Walkthrough: '1' } });
  const pages = given.beside === 'nobody' ? [page] : [page, await page.context().newPage()];
  await play(pages.map(tabOfChromium), given);
});

test.each([
  { what: 'has not arrived', answer: 'error', streams: true },
  { what: 'has not arrived', answer: 'error', streams: false },
  { what: 'has lost its answer', answer: 'lost', streams: true },
  { what: 'has lost its answer', answer: 'lost', streams: false },
] as const)(
  'Who logs out again where his log-out $what is logged in by no start; streaming: $streams',
  async ({ answer, streams }) => {
    const { broker } = road;
    broker.world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
    broker.interactive.refusing = broker.broadcast.refusing = !streams;
    onTestFinished(() => {
      broker.interactive.refusing = broker.broadcast.refusing = false;
    });
    const page = await road.open({ path: APPLICATION, stored: { GuestRegister: '1', Walkthrough: '1' } });
    const tab = tabOfChromium(page);
    await logIn(tab, OWN);
    broker.behave('LogOff', { answer, times: 1 });
    await logOut(tab);
    // what the page asks for beside it may tell that his session has ended
    const told = await page.getByText(/^(No answer from|You have successfully)/).innerText();
    if (told.startsWith('No')) await sayLogOut(tab);
    await shows(tab, '');
    // until the first one would have been taken back
    await pause(4000);
    broker.forget();
    await tab.open(APPLICATION);
    await page.locator('[data-screen="Main.MarketMain"]').waitFor();
    expect([await clientIn(tab), broker.received('Login')]).toEqual(['', []]);
    expect(road.takeErrors().filter((error) => !error.includes('WebSocket connection to'))).toEqual([]);
  },
);

describe.skipIf(!hasWebKit())('WebKit', () => {
  let webkit: WebKit;
  beforeAll(async () => {
    webkit = await WebKit.start();
  });
  afterEach(async ({ task }) => {
    if (task.result?.state === 'fail') await webkit.picture(`failed-windows-${task.id}`);
    await webkit.closeOthers();
  });
  afterAll(() => webkit?.end());

  async function begin(): Promise<void> {
    await webkit.open(road.broker.address + ELSEWHERE);
    await webkit.run(() => {
      sessionStorage.clear();
      localStorage.clear();
      localStorage.setItem('GuestRegister', '1');
      localStorage.setItem('Walkthrough', '1');
      indexedDB.deleteDatabase('kept');
    });
  }

  test('A tab behind another one takes no session: it is renewed when its client is back', async () => {
    const { broker } = road;
    broker.world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
    await begin();
    const [front] = await webkit.windows();
    const { handle } = await webkit.ask<{ handle: string }>('POST', '/window/new', { type: 'tab' });
    const tab = tabOfWebKit(webkit, handle);
    await tab.open(APPLICATION);
    await logIn(tab, OWN);
    broker.forget();
    for (const session of [...broker.world.sessions]) broker.world.endSession(session, 2);
    await pause(SLOW_MS);
    expect(broker.received('Login')).toEqual([]);
    // what is loaded anew there waits as well
    await tab.open(APPLICATION);
    await pause(SLOW_MS);
    expect(broker.received('Login')).toEqual([]);
    await webkit.look(front!);
    await webkit.ask('DELETE', '/window');
    await shows(tab, OWN);
  });

  test.each(CASES)(NAME, async (given) => {
    await begin();
    // side by side both can be seen
    if (given.beside !== 'nobody') await webkit.ask('POST', '/window/new', { type: 'window' });
    const handles = await webkit.windows();
    await play(
      handles.map((handle) => tabOfWebKit(webkit, handle)),
      given,
    );
  });
});

/** It is there a moment after the login. */
const isKept = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<boolean>((told) => {
        const opening = indexedDB.open('kept');
        opening.onsuccess = () => {
          const { result } = opening;
          const reading = result.transaction('records').objectStore('records').get('autoLoginDetails');
          reading.onsuccess = () => {
            result.close();
            told(reading.result?.isLoggedOff === false);
          };
        };
      }),
  );

test.each([
  { what: 'is told of his log-out', client: '', at: 'You have successfully logout!' },
  { what: 'has said that he logs out', client: '', at: '' },
  { what: 'goes on trading', client: OWN, at: undefined },
])('An application that is killed when its client $what', async ({ client, at }) => {
  const folder = mkdtempSync(join(tmpdir(), 'killed-'));
  road.broker.world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
  let { page, kill } = await startBrowser(folder);
  const tab = tabOfChromium(page);
  await tab.open(APPLICATION);
  await logIn(tab, OWN);
  await expect.poll(() => isKept(page)).toBe(true);
  if (at === '') road.broker.behave('LogOff', { answer: 'none' });
  if (at !== undefined) await logOut(tab);
  if (at) await page.getByText(at).waitFor();
  await kill();
  ({ page, kill } = await startBrowser(folder));
  await page.goto(road.broker.address + APPLICATION);
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  await shows(tabOfChromium(page), client);
  await kill();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

test('Who is at his bank when the application is killed is asked before he pays again', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'killed-'));
  const pay = async (page: Page) => {
    const tab = tabOfChromium(page);
    await tab.open(APPLICATION);
    await logIn(tab, OWN);
    await tab.run(() => void window.openScreen('Main.FundsView'));
    await tab.tap('Transfer funds');
    await page.getByRole('button', { name: 'Bank account: •••• 5678' }).waitFor();
    await page.locator('.slide:not([inert])').getByLabel('Amount in rupees').fill('300');
    await tab.tap('Add money');
  };
  const first = await startBrowser(folder);
  const bank = first.page.context().waitForEvent('page');
  await pay(first.page);
  await (await bank).getByRole('button', { name: 'Pay', exact: true }).waitFor();
  await first.kill();
  const next = await startBrowser(folder);
  await pay(next.page);
  await next.page.getByText('whether your payment of ₹300.00 from HDFC Bank •••• 5678 was made').waitFor();
  await next.kill();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});
