import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import type { Scrip } from '../../practice/types';
import { openRoad } from '../harness';
import { findScrip } from '../orders';

const road = openRoad();
const SCREENS = '/tests/pages/screens.html';
const desk = () => orders(road.broker.world);
const books = () => desk().books(road.broker.world.accounts[0]!);
const scripOf = (wanted: Partial<Scrip>) => findScrip(road.broker.world, wanted);

const SHARE = { segment: 1, symbol: 'ABCIND' };
const FUTURE = { segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' };

afterEach(() => desk().reset());

/** As if he had traded it an hour ago. */
function hold(wanted: Partial<Scrip>, quantity: number, product = 'M') {
  const scrip = scripOf(wanted);
  const { last } = road.broker.world.quote(scrip);
  books()
    .positions.of(scrip, product)
    .book(quantity > 0 ? 'B' : 'S', Math.abs(quantity), last);
  return scrip;
}

const screen = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([inert])`);

async function openPositions(page: Page) {
  await page.evaluate(() => window.openScreen('Main.NetPosition'));
  const positions = screen(page, 'NetPosition');
  await positions.locator('.scrip').first().waitFor();
  return positions;
}

test('A position has its live gain, and the total is the sum of the rows', async () => {
  const { world } = road.broker;
  const future = hold(FUTURE, 150);
  hold(SHARE, -20);
  const page = await road.logIn({ path: SCREENS });
  const positions = await openPositions(page);
  const rows = positions.locator('.scrip');
  const row = rows.filter({ hasText: 'NIFTY' }).filter({ hasText: '150 · now' });
  await row.waitFor();
  const { last } = world.quote(future);
  world.trade(future, last + 1000, 75);
  await row.getByText('+1,500.00').waitFor();
  const [total, ...gains] = await positions.evaluate((root) => {
    const figures = root.querySelectorAll('.summary > strong, .scrip .number strong');
    return Array.from(figures, ({ textContent }) =>
      Math.round(Number(textContent.replace(/[₹,+]/g, '')) * 100),
    );
  });
  expect(total).toBe(gains.reduce((sum, gain) => sum + gain));
  await road.picture(page, 'positions');
});
