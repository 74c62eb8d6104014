import type { CDPSession, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { longestTask, report, scroll, taskSeconds } from '../measure';
import { placeOrder } from '../orders';

/** Of a phone. Reckoned, not played: on a busy machine a slowed processor measures the others. */
const SLOWDOWN = 4;
const ORDERS = 500;
const RUNS = 5;

const road = openRoad();

test('A long order book', async (context) => {
  const { world } = road.broker;
  const desk = orders(world);
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  const shares = world.scrips.filter(({ segment, instrument }) => segment === 1 && instrument === 'EQUITIES');
  const placed = Array.from({ length: ORDERS }, (_, n) => {
    const isRefused = n % 9 === 0;
    desk.treat({
      isSilent: true,
      fill: n % 3 ? 0 : 'all',
      refuse: isRefused ? 'Margin is short' : undefined,
    });
    return placeOrder(world, shares[n % shares.length]!, { 12: String(10 + n) });
  });
  await Promise.all(placed);
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });

  const times: number[] = [];
  for (let run = 0; run <= RUNS; run++) times.push(await openingWork(page, devtools));
  const name = `${ORDERS} orders, processor ${SLOWDOWN} times slower`;
  // the first time also loads the code
  const median = times.slice(1).sort((a, b) => a - b)[RUNS >> 1]!;
  report(context, {
    name: `${name}: work until the first rows`,
    value: median,
    unit: 'ms',
    limit: 300,
  });
  const scrolled = await longestTask(devtools, () => scroll(devtools, 2));
  report(context, {
    name: `${name}: longest task while scrolling`,
    value: scrolled * SLOWDOWN,
    unit: 'ms',
    limit: 50,
  });
  await page.getByRole('button', { name: 'Filter' }).tap();
  const symbol = page.getByRole('textbox', { name: 'Symbol' });
  await symbol.focus();
  await page.waitForTimeout(500);
  const filtered = await longestTask(devtools, async () => {
    for (const key of ['A', 'B', 'Backspace', 'Backspace']) {
      await page.keyboard.press(key);
      await page.waitForTimeout(500);
    }
  });
  report(context, {
    name: `${name}: longest task while filtering`,
    value: filtered * SLOWDOWN,
    unit: 'ms',
    limit: 50,
  });
  expect(await page.getByRole('button', { name: `Show ${ORDERS} of ${ORDERS}` }).count()).toBe(1);
});

/** What the page works from the tap until the first rows are drawn, in ms. */
async function openingWork(page: Page, devtools: CDPSession): Promise<number> {
  await page.evaluate(() => window.openScreen('Main.MarketMain'));
  await page.waitForTimeout(1000);
  const before = await taskSeconds(devtools);
  await page.evaluate(async () => {
    void window.openScreen('Main.MOrderBook');
    const rows = () =>
      document.querySelectorAll('[data-screen="Main.MOrderBook"] .screen:not([inert]) .slide .scrip');
    while (rows().length === 0) await new Promise(requestAnimationFrame);
  });
  return ((await taskSeconds(devtools)) - before) * 1000 * SLOWDOWN;
}
