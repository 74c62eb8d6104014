import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import type { Behaviour } from '../../practice/types';
import { openRoad } from '../harness';

/**
 * A client who taps, types, turns his phone and goes back without a thought, while the broker is slow, silent or
 * refuses: `npm run walk`. SEED repeats a walk, STEPS says how long it is.
 */
const seed = Number(process.env['SEED'] ?? Date.now() % 100_000);
const steps = Number(process.env['STEPS'] ?? 2000);
const road = openRoad();

let state = seed;
/** From 0 up to 1: mulberry32. */
function random(): number {
  state = (state + 0x6d2b79f5) | 0;
  let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
  mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
  return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
}
const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)]!;

interface Place {
  name: string;
  x: number;
  y: number;
  isField: boolean;
}

/** What a finger reaches: nothing else lies on it. */
function reachable(): Place[] {
  const places: Place[] = [];
  for (const element of document.querySelectorAll<HTMLElement>(
    'button, a[href], input, select, textarea, [role=tab], [role=option], ion-button',
  )) {
    const { left, top, width, height } = element.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    if (width === 0 || x < 0 || y < 0 || x > innerWidth || y > innerHeight) continue;
    if ((element as HTMLButtonElement).disabled) continue;
    const there = document.elementFromPoint(x, y);
    if (!there || !(element.contains(there) || element.closest('label')?.contains(there))) continue;
    const name = element.getAttribute('aria-label') ?? element.textContent.trim().slice(0, 40);
    const type = element.getAttribute('type');
    const isField = element.matches('textarea, input') && type !== 'checkbox' && type !== 'radio';
    places.push({ name, x, y, isField });
  }
  return places;
}

/** What leads to an order or a payment: he is here to trade. */
const LEADS_ON = /^(buy|sell|confirm|submit|square off|yes|ok|set|go)\b/i;

const TYPED = ['1', '0', '25', '-3', '1,00,000', '12.345', 'ABCIND', 'nifty', '|=^$', '', '99999999999'];
const MOODS: Behaviour[] = [
  { answer: 'error' },
  { answer: 'none' },
  { answer: 'lost' },
  { delay: 3000 },
  { answer: 'expired' },
];

async function logInAgain(page: Page): Promise<void> {
  const account = road.broker.world.accounts[0]!;
  const form = page.locator('form', { has: page.getByLabel('User id') }).last();
  await form.getByLabel('User id').fill(account.userId, { timeout: 1000 });
  await form.getByLabel('Password', { exact: true }).fill(account.password, { timeout: 1000 });
  await form.getByRole('button', { name: 'Log in' }).click({ timeout: 1000 });
}

test(`A walk of ${steps} steps, seed ${seed}`, async () => {
  const { broker } = road;
  const page = await road.logIn();
  const trail: string[] = [];
  const note = (step: string) => trail.push(step) > 60 && trail.shift();
  let calm: (() => void) | undefined;
  let confirmed = 0;
  const told = () => `seed ${seed}, the last steps:\n${trail.join('\n')}`;
  page.context().on('page', (other) => void other.close());

  for (let step = 1; step <= steps; step++) {
    let places = await page.evaluate(reachable);
    const patience = Date.now() + 60_000;
    while (places.length === 0 && Date.now() < patience) {
      await page.waitForTimeout(200);
      places = await page.evaluate(reachable);
    }
    expect(places.length, `No way out: ${told()}`).toBeGreaterThan(0);
    const chance = random();
    if (chance < 0.03) {
      note('back');
      await page.goBack({ timeout: 2000 }).catch(() => {});
      // he has left the application, and opens it again
      if (!page.url().startsWith(broker.address)) await page.goto('/');
    } else if (chance < 0.04) {
      const { width, height } = page.viewportSize()!;
      note('turn');
      await page.setViewportSize({ width: height, height: width });
    } else if (chance < 0.06) {
      calm?.();
      const mood = random() < 0.5 ? undefined : pick(MOODS);
      note(`the broker: ${JSON.stringify(mood ?? 'as always')}`);
      calm = mood && broker.behave('*', mood);
    } else if (places.some(({ name }) => name === 'User id') && chance < 0.5) {
      note('log in');
      await logInAgain(page).catch(() => {});
    } else {
      const leading = places.filter(({ name }) => LEADS_ON.test(name));
      const place = pick(leading.length > 0 && random() < 0.3 ? leading : places);
      note(`${step} ${place.isField ? 'type into' : 'tap'} ${place.name}`);
      if (LEADS_ON.test(place.name)) confirmed++;
      await page.touchscreen.tap(place.x, place.y);
      if (place.isField) {
        await page.keyboard.press('Control+A');
        await page.keyboard.type(pick(TYPED));
      }
    }
    await page.waitForTimeout(30);
    // of the empty page before the application
    const errors = road.takeErrors().filter((error) => !error.includes('SecurityError'));
    expect(errors, told()).toEqual([]);
    const numbers = orders(broker.world).orders.map(({ clientNumber }) => clientNumber);
    expect(new Set(numbers).size, `An order left twice: ${told()}`).toBe(numbers.length);
    expect(numbers.length === 0 || confirmed > 0, `Nobody confirmed an order: ${told()}`).toBe(true);
    if (step % 100 === 0) {
      const nodes = await page.evaluate(() => document.querySelectorAll('*').length);
      expect(nodes, `The page grows: ${told()}`).toBeLessThan(20_000);
      console.log(`${step} steps, ${numbers.length} orders, ${nodes} elements`);
    }
  }
});
