/*
 * Puts 3000 entries into the ledger of one account, opens its screen and measures the longest task
 * while the entries are sorted by amount and while they are scrolled. Both figures are taken at
 * full speed and multiplied by the slowdown, with the same limit.
 */
import { expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { longestTask, report, scroll } from '../measure';

/** Of a phone. Reckoned, not played: on a busy machine a slowed processor measures the others. */
const SLOWDOWN = 4;
const ENTRIES = 3000;
const HOUR = 3_600_000;

const road = openRoad();

test('A long ledger', async (context) => {
  const { world } = road.broker;
  const { ledger } = orders(world).books(world.accounts[0]!);
  // Counts down, so the oldest entry, 3000 hours back, is pushed first. The remainder scatters the
  // amounts between -250000 and 249999 paise: n = 1 gives -242081 and n = 100 gives 41900, so
  // sorting has real work to do.
  for (let n = ENTRIES; n > 0; n--)
    ledger.push({
      at: world.now() - n * HOUR,
      text: `Bill ${n}`,
      paise: ((n * 7919) % 500_000) - 250_000,
      kind: n % 5 ? 'BL' : 'RE',
      book: 'equity',
      exchange: 'NSE',
    });
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  await page.evaluate(() => window.openScreen('Main.Ledger'));
  const screen = page.locator('[data-screen="Main.Ledger"] .screen:not([inert])');
  await screen.locator('.scrip').first().waitFor();
  await page.waitForTimeout(1000);
  const devtools = await page.context().newCDPSession(page);
  const name = `${ENTRIES} entries of a ledger, processor ${SLOWDOWN} times slower`;

  // The place of the button is found beforehand, so that the search for it does not count as work
  // of the page.
  const amount = (await screen.getByRole('button', { name: 'Amount' }).boundingBox())!;
  const first = () => screen.locator('.scrip').first().innerText();
  const before = await first();
  const sorted = await longestTask(devtools, async () => {
    await page.touchscreen.tap(amount.x + amount.width / 2, amount.y + amount.height / 2);
    await page.waitForTimeout(700);
  });
  // A tap that missed would leave the order as it was and report a pleasantly short task.
  expect(await first()).not.toBe(before);
  report(context, {
    name: `${name}: longest task while they are sorted`,
    value: sorted * SLOWDOWN,
    unit: 'ms',
    limit: 50,
  });
  const scrolled = await longestTask(devtools, () => scroll(devtools, 2));
  report(context, {
    name: `${name}: longest task while scrolling`,
    value: scrolled * SLOWDOWN,
    unit: 'ms',
    limit: 50,
  });
});
