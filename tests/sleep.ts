import type { Page } from 'playwright-core';
import { standStillDuring } from './stalls';

declare global {
  interface Window {
    /** By how much the day has gone on without the page. */
    sleptMs?: number;
    beginTimers?: () => void;
  }
}

const NIGHT_MS = 90_000;

/** The day goes on while a phone sleeps; `performance.now` and timers stand still. */
function letDayGoOn(ms: number): void {
  if (window.sleptMs === undefined) {
    const { now } = Date;
    window.sleptMs = 0;
    globalThis.Date = class extends Date {
      constructor(...parts: []) {
        super(...((parts.length > 0 ? parts : [Date.now()]) as []));
      }
      static override now = () => now() + window.sleptMs!;
    } as DateConstructor;
  }
  window.sleptMs += ms;
}

/** The screen is off, or on again, and the page hears of it. */
function show(isShown: boolean): void {
  Object.defineProperty(document, 'hidden', { configurable: true, value: !isShown });
  Object.defineProperty(document, 'visibilityState', {
    configurable: true,
    value: isShown ? 'visible' : 'hidden',
  });
  document.dispatchEvent(new Event('visibilitychange', { bubbles: true }));
}

/**
 * He locks his phone, and unlocks it a minute and a half later. Nothing of the page runs meanwhile; what has come by then
 * it gets when it wakes.
 */
export async function sleep(page: Page, during = () => page.waitForTimeout(500)): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await page.evaluate(show, false);
  await page.evaluate(letDayGoOn, NIGHT_MS);
  await session.send('Page.setWebLifecycleState', { state: 'frozen' });
  await during();
  await session.send('Page.setWebLifecycleState', { state: 'active' });
  await page.evaluate(show, true);
}

/** He looks at something else, and nothing sleeps. */
export async function lookAway(page: Page, ms: number): Promise<void> {
  await page.evaluate(show, false);
  await page.waitForTimeout(ms);
  await page.evaluate(show, true);
}

/** Not before the phone sleeps. */
function beginNight(ms: number): void {
  const dusk = performance.now() + 200;
  Object.defineProperty(window, 'sleptMs', { get: () => (performance.now() > dusk ? ms : 0) });
}

/**
 * The same of the whole phone, with its connections: what these have begun goes on when it wakes. Before and after that it
 * runs for a moment while nobody looks.
 */
export async function sleepDeeply(page: Page, during: () => void): Promise<void> {
  await page.evaluate(show, false);
  await page.waitForTimeout(1000);
  await page.evaluate(letDayGoOn, 0);
  await page.evaluate(beginNight, NIGHT_MS);
  await standStillDuring(async () => {
    await new Promise((night) => setTimeout(night, 500));
    during();
  });
  await page.waitForTimeout(1500);
  await page.evaluate(show, true);
}

/** From now on no timer begins, until the page wakes. */
function holdTimers(): void {
  const { setTimeout, clearTimeout } = window;
  const held = new Map<number, () => void>();
  let last = 0;
  Object.assign(window, {
    setTimeout(...timer: Parameters<typeof setTimeout>) {
      held.set(--last, () => setTimeout(...timer));
      return last;
    },
    clearTimeout: (id: number) => held.delete(id) || clearTimeout(id),
    beginTimers() {
      Object.assign(window, { setTimeout, clearTimeout });
      for (const begin of held.values()) begin();
    },
  });
}

/** The same of a phone that dozes first: it still hears what comes, but begins no timer any more. */
export async function doze(page: Page, during: () => Promise<unknown>): Promise<void> {
  await page.evaluate(show, false);
  await page.evaluate(holdTimers);
  try {
    await during();
  } finally {
    await page.evaluate(letDayGoOn, NIGHT_MS);
    await page.evaluate(() => window.beginTimers?.());
  }
  await page.evaluate(show, true);
}
