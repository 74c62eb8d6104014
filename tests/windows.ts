import type { Page } from 'playwright-core';
import { afterEach, expect } from 'vitest';
import { clients } from '../practice/clients';
import type { Road } from './harness';

export const APPLICATION = '/tests/pages/screens.html';
export const ELSEWHERE = '/icon.svg';
export const OWN = 'ASHA01';
export const OTHER = 'VIKRAM02';
export const SLOW_MS = 2000;

export const pause = (ms: number) => new Promise<void>((next) => setTimeout(next, ms));

/** A window of either engine. */
export interface Tab {
  open(path: string): Promise<void>;
  back(): Promise<void>;
  tap(button: string): Promise<void>;
  fill(field: string, text: string): Promise<void>;
  run<Value>(code: () => Value): Promise<Awaited<Value>>;
  /** Nothing of it runs meanwhile, where the engine lets tests do that. */
  sleep(during: () => Promise<void>): Promise<void>;
}

export const clientIn = (tab: Tab) => tab.run(() => window.client?.());
export const shows = (tab: Tab, client: string) =>
  expect.poll(() => clientIn(tab).catch(() => undefined)).toBe(client);

/** In a page. One that stands still in the middle of a change keeps all others from the disk. */
function canWrite(): Promise<boolean> {
  return new Promise((tell) => {
    setTimeout(() => tell(false), 2000);
    const opening = indexedDB.open('kept');
    opening.onsuccess = () => {
      opening.result.transaction('records', 'readwrite').oncomplete = () => {
        opening.result.close();
        tell(true);
      };
    };
  });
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
export const CASES = (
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

export const NAME =
  'Beside $beside, after $end, $answer its answer, a window that $then shows its own client or nobody; automatic login $automatic';

/** Both want to renew the session of one client: whichever loses it says why. The one that is loaded anew begins empty. */
async function oneGoesOn(...tabs: [Tab, Tab]): Promise<void> {
  const whoOrWhy = (tab: Tab) =>
    tab.run(() => {
      const why = /another (window|device)/.exec(document.querySelector('.popup')?.textContent ?? '');
      return window.client?.() || (why ? 'elsewhere' : '');
    });
  await expect
    .poll(async () => [await whoOrWhy(tabs[0]), await whoOrWhy(tabs[1])].sort())
    .toEqual([OWN, 'elsewhere']);
}

/** Clients at one browser, whose windows are left, loaded anew and put to sleep: `windows.road.ts` and those beside it. */
export class Windows {
  constructor(private readonly road: Road) {
    afterEach(() => {
      const { world } = this.road.broker;
      delete world.configuration['AUTO_LOGIN_FLAG'];
      for (const session of [...world.sessions]) world.endSession(session);
    });
  }

  tabOfChromium(page: Page): Tab {
    return {
      open: async (path) => void (await page.goto(this.road.broker.address + path)),
      back: async () => void (await page.goBack()),
      tap: (name) => page.getByRole('button', { name, exact: true }).last().click(),
      fill: (label, text) => page.getByLabel(label, { exact: true }).fill(text),
      run: (code) => page.evaluate(code) as never,
      async sleep(during) {
        // a browser without a screen freezes no page
        const session = await page.context().newCDPSession(page);
        const neighbour = page
          .context()
          .pages()
          .find((each) => each !== page);
        let wake = async () => {};
        do {
          await wake();
          await pause(1000);
          await session.send('Debugger.enable');
          const paused = new Promise((stands) => session.once('Debugger.paused', stands));
          await session.send('Debugger.pause');
          const woken = session.send('Runtime.evaluate', { expression: '0' });
          await paused;
          wake = async () => {
            await session.send('Debugger.disable');
            await woken;
          };
        } while (neighbour && !(await neighbour.evaluate(canWrite)));
        await during();
        await wake();
      },
    };
  }

  async logIn(tab: Tab, userId: string): Promise<void> {
    await expect.poll(() => tab.run(() => document.querySelector('.screen') !== null)).toBe(true);
    await tab.run(() => void window.openScreen('Main.Login'));
    await tab.fill('User id', userId);
    await tab.fill('Password', clients(this.road.broker.world).get(userId)!.account.password);
    await tab.run(() => document.querySelector('form')!.requestSubmit());
    await shows(tab, userId);
    // on a busy machine his login is still on its way to the disk
    await expect.poll(() => tab.run(canWrite)).toBe(true);
  }

  async logOut(tab: Tab): Promise<void> {
    await this.sayLogOut(tab);
    await this.road.broker.receives('LogOff');
  }

  /** His session may end while he is asked. */
  async sayLogOut(tab: Tab): Promise<void> {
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

  private async endSession(tab: Tab, { end, answer, automatic }: Case): Promise<void> {
    const { broker } = this.road;
    broker.forget();
    if (answer === 'before')
      for (const method of ['LogOff', 'Login']) broker.behave(method, { delay: SLOW_MS });
    // whose connection stands hears at once that his session has ended
    if (end === 'expiry') await pause(1000);
    if (end === 'log-out') await this.logOut(tab);
    else
      for (const session of [...broker.world.sessions])
        if (session.account.userId === OWN) broker.world.endSession(session, 2);
    if (answer === 'after') await (end === 'log-out' ? shows(tab, '') : pause(SLOW_MS));
    else if (end === 'expiry' && automatic === 'ON') await broker.receives('Login');
  }

  /** Where another window takes his place, the first one is left before that. */
  async play([first, second]: Tab[], given: Case): Promise<void> {
    const { beside, then } = given;
    this.road.broker.world.configuration['AUTO_LOGIN_FLAG'] = given.automatic;
    const isSame = beside === 'the same client';
    const neighbour = isSame ? OWN : OTHER;
    for (const tab of second ? [first!, second] : [first!]) await tab.open(APPLICATION);
    await this.logIn(first!, OWN);
    const end = async () => {
      if (second) await this.logIn(second, neighbour);
      await this.endSession(isSame ? second! : first!, given);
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
    if (given.end === 'log-out') expect(this.road.broker.received('Login')).toEqual([]);
  }
}
