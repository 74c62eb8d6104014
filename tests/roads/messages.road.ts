/*
 * Drives the messages screen in a browser against a practice broker. One test narrows the exchange
 * messages by hours and by exchange, then lets the broker's list fail once; the other scrolls
 * through order messages while new orders keep adding to them. Both use one road, whose clock
 * stands at noon in India on a set day.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openRoad } from '../harness';
import { findScrip, placeOrder } from '../orders';

const road = openRoad({ now: '2026-03-10T12:00:00+05:30' });
const share = () => findScrip(road.broker.world, { segment: 1, symbol: 'ABCIND' });
const slide = (page: Page) =>
  page.locator('[data-screen="Main.Messages"] .screen:not([inert]) .slide:not([inert])');
const texts = (page: Page) => slide(page).locator('.told p').allTextContents();

const openMessages = (page: Page) => page.evaluate(() => window.openScreen('Main.Messages'));

test('What an exchange has told in the last three hours, and what the broker says', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  await openMessages(page);
  await page.getByRole('tab', { name: 'Exchange messages' }).tap();
  await expect.poll(() => texts(page)).toHaveLength(1);
  await page.getByLabel('Hours back').fill('3');
  await page.getByRole('button', { name: 'Go', exact: true }).tap();
  await expect.poll(() => texts(page)).toHaveLength(3);
  await page.getByRole('button', { name: /^Exchange: / }).tap();
  await page.getByRole('option').nth(1).tap();
  // The hours must survive the change of exchange: the new request carries another exchange than 1
  // and still the 3 typed above.
  await road.broker.receives(
    'GetExchangeMessagesApps',
    ({ fields }) => fields['1'] !== '1' && fields['6001'] === '3',
  );

  // Set before the tab is opened and for one request only, so the list fails first and the retry
  // gets the ordinary answer.
  road.broker.behave('GetBrokerMessagesApps', { answer: 'error', times: 1 });
  await page.getByRole('tab', { name: 'Broker messages' }).tap();
  await page.getByRole('button', { name: 'Try again' }).tap();
  await expect.poll(() => texts(page)).toContain('Your statement of last month is ready.');
});

test('Messages of the own orders follow each other without a double, also when new ones come in', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html', dark: true });
  const { world } = road.broker;
  // Five percent under the close, rounded down to whole ticks: a close of 1003 with a tick of 5
  // gives 952.85, then 190 ticks, so 950.
  const price = String(Math.floor((world.quote(share()).close * 0.95) / share().tick) * share().tick);
  const place = (quantity: number) => placeOrder(world, share(), { 12: String(quantity), 14: price });
  for (let quantity = 1; quantity <= 12; quantity++) await place(quantity);
  await openMessages(page);
  // New orders count from 100, so no text of theirs can start with "Buy 1 ABCIND", the oldest
  // message, which ends the scrolling.
  let [next, before] = [100, 0];
  await expect
    .poll(
      async () => {
        // one for each page that has come: on a slow line none would ever reach the end of more
        const { length } = await texts(page);
        if (length > before) await place(next++);
        before = length;
        await slide(page).evaluate((list) => {
          for (const each of [list, ...list.querySelectorAll('*')]) each.scrollTop += 400;
        });
        return (await texts(page)).some((text) => text.startsWith('Buy 1 ABCIND'));
      },
      { timeout: 60_000 },
    )
    .toBe(true);
  // Quantities never repeat between orders, so equal texts here point to one message listed twice.
  const told = await slide(page).locator('.told').filter({ hasText: 'ABCIND' }).allInnerTexts();
  expect(new Set(told).size).toBe(told.length);
});
