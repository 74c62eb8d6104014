/*
 * Scrolls a watch list of up to 300 scrips for ten seconds while quotes arrive, and reports the
 * longest frame, the share of late frames and the processor time. The list is set before the
 * login, and the quotes start once at least 300 scrips are followed. Only the processor time has a
 * limit.
 */
import { expect, test } from 'vitest';
import { watchLists } from '../../practice/services/watchlist';
import { subscriptions } from '../../practice/subscriptions';
import { openRoad } from '../harness';
import { framesDuring, report, scroll, taskSeconds, tradeSteadily } from '../measure';

const SCRIPS = 300;
const PER_SECOND = 1000;
const SECONDS = 10;
const SLOWDOWN = 4;
/** A frame is late when the screen has shown the one before it twice. */
const LATE_MS = (1000 / 60) * 1.5;

const road = openRoad();

test('A long watch list scrolls while quotes arrive', async (context) => {
  const { world } = road.broker;
  const scrips = world.scrips.filter(({ segment }) => segment <= 3).slice(0, SCRIPS);
  watchLists(world).set('ASHA01', [{ id: '1', name: 'LONG', scrips }]);
  const page = await road.logIn();
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  await page
    .getByRole('navigation', { name: 'Main screens' })
    .getByRole('button', { name: 'Watch lists' })
    .click();
  await page.getByRole('button', { name: 'LONG' }).click();
  await expect.poll(() => subscriptions(world).followed('touchline').length).toBeGreaterThanOrEqual(SCRIPS);
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });
  // The page really runs slowed here, so the figures below are reported without a factor.
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });

  const quotes = tradeSteadily(world, scrips, PER_SECOND);
  // Scrolls for a while before the first reading, so the work of getting started is not measured.
  await scroll(devtools, 2);
  const before = await taskSeconds(devtools);
  const frames = await framesDuring(page, () => scroll(devtools, SECONDS));
  const busy = ((await taskSeconds(devtools)) - before) / SECONDS;
  // At least 9500 quotes must have gone out, or the page was not under the load that the names of
  // the results state.
  expect(await quotes.end()).toBeGreaterThan(PER_SECOND * SECONDS * 0.95);

  // The bound is 25 ms: a frame of 16.7 ms is in time, one of 33.3 ms is late. With 6 late frames
  // in 600 the share reported is 1 %.
  const late = frames.filter((frame) => frame > LATE_MS).length;
  const name = `${SCRIPS} scrips, ${PER_SECOND} quotes a second, scrolling`;
  report(context, { name: `${name}: longest frame`, value: Math.max(...frames), unit: 'ms' });
  report(context, { name: `${name}: late frames`, value: (late / frames.length) * 100, unit: '%' });
  report(context, { name: `${name}: processor time`, value: busy * 100, unit: '%', limit: 85 });
});
