import type { Page } from 'playwright-core';
import { test } from 'vitest';
import { openRoad } from '../harness';
import { report } from '../measure';

const road = openRoad();
const LOGINS = 7;
/** Of a phone on the move, for each call of a service. */
const LATENCY_MS = 150;

/** Milliseconds from the tap on "Log in" until the market shows prices. */
const logIn = (page: Page) =>
  page.evaluate(async () => {
    const started = performance.now();
    document.querySelector<HTMLElement>('form button.main')!.click();
    const isPriced = () => {
      const market = document.querySelector<HTMLElement>(
        '[data-screen="Main.MarketMain"] .screen:not([inert])',
      );
      return /\d\.\d\d/.test(market?.textContent ?? '');
    };
    while (!isPriced()) await new Promise(requestAnimationFrame);
    return performance.now() - started;
  });

test('Login', async (context) => {
  road.broker.behave('*', { delay: LATENCY_MS });
  const { world } = road.broker;
  const times: number[] = [];
  for (let login = 0; login < LOGINS; login++) {
    const page = await road.open({ slowdown: 4, stored: { GuestRegister: '1', Walkthrough: '1' } });
    await page.getByRole('button', { name: 'Menu', exact: true }).click();
    await page.getByRole('navigation').getByRole('button', { name: 'Log in' }).click();
    await page.getByLabel('User id').fill('ASHA01');
    await page.getByLabel('Password', { exact: true }).fill('practice1');
    times.push(await logIn(page));
    await page.context().close();
    // an open session would make the next login a second one
    for (const session of [...world.sessions]) world.endSession(session);
  }
  const value = times.sort((a, b) => a - b)[LOGINS >> 1]!;
  report(context, {
    name: 'From login to the market with prices, 4 times slower',
    value,
    unit: 'ms',
    limit: 550,
  });
});
