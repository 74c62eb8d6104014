/*
 * Books a position in each of up to 200 scrips and measures the open positions screen while 1000
 * quotes a second are asked for. After two seconds to settle, it takes the share of time spent in
 * tasks over five seconds, then the longest task while scrolling. Both are measured at full speed
 * and multiplied for the slower processor.
 */
import { expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { subscriptions } from '../../practice/subscriptions';
import { openRoad } from '../harness';
import { longestTask, report, scroll, taskSeconds, tradeSteadily } from '../measure';

const POSITIONS = 200;
const PER_SECOND = 1000;
/** Of a phone. Reckoned, not played: on a busy machine a slowed processor measures the others. */
const SLOWDOWN = 4;
const SECONDS = 5;

const road = openRoad();

test('Many positions in a busy market', async (context) => {
  const { world } = road.broker;
  const { positions } = orders(world).books(world.accounts[0]!);
  // Empties the array in place, so whoever holds the same array sees it empty too.
  positions.all.length = 0;
  const scrips = world.scrips.filter(({ segment }) => segment <= 3).slice(0, POSITIONS);
  for (const scrip of scrips) positions.of(scrip, 'M').book('B', scrip.lot * 3, world.quote(scrip).last);
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  await page.evaluate(() => window.openScreen('Main.NetPosition'));
  await page.locator('[data-screen="Main.NetPosition"] .scrip').first().waitFor();
  await expect.poll(() => subscriptions(world).followed('lastPrice').length).toBeGreaterThanOrEqual(100);
  const devtools = await page.context().newCDPSession(page);
  // Thread ticks count the processor time of the thread, not the time on the clock, so waiting for
  // a busy machine adds nothing.
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });

  const quotes = tradeSteadily(world, scrips, PER_SECOND);
  await page.waitForTimeout(2000);
  const before = await taskSeconds(devtools);
  await page.waitForTimeout(SECONDS * 1000);
  // One second of tasks in five gives 0.2, which is reported as 80 % after the factor of 4. The
  // reported figure can therefore pass 100 %.
  const busy = ((await taskSeconds(devtools)) - before) / SECONDS;
  const longest = await longestTask(devtools, () => scroll(devtools, 2));
  // The quotes have also run while the page settled and scrolled, so a sender that keeps its pace
  // passes 5000 easily. One that fell far behind fails here instead of giving a flattering result.
  expect(quotes.end()).toBeGreaterThan(PER_SECOND * SECONDS);
  const name = `${POSITIONS} positions, ${PER_SECOND} quotes a second, processor ${SLOWDOWN} times slower`;
  report(context, { name: `${name}: work`, value: busy * SLOWDOWN * 100, unit: '%', limit: 85 });
  report(context, { name: `${name}: longest task`, value: longest * SLOWDOWN, unit: 'ms', limit: 50 });
});
