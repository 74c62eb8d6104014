/*
 * Runs the chart cache inside a browser page, where it hangs on window, and compares what it gives
 * back with what was kept. Plain numbers take the place of bars, so order, limits and dropped
 * entries can be read straight from the results.
 */
import { expect, test } from 'vitest';
import { openRoad } from '../harness';

const road = openRoad();

test('Daily bars are given as long as there are enough of them', async () => {
  const page = await road.open({ path: '/tests/pages/chartCache.html' });
  const seen = await page.evaluate(async () => {
    const { cache } = window;
    await cache.keepDays('1', [30, 10, 20]);
    await cache.keepDays('1', [20, 40]);
    await cache.keepDays('11', [7]);
    // The two lists are merged without the double 20 and in order, so the newest two are 30 and
    // 40.
    const newest = await cache.days('1', 2);
    const whole = await cache.days('1', 0);
    const tooFew = await cache.days('1', 5);
    // Even one bar is refused here, because the list was dropped when a request before could not
    // be met. The list of '11' stays, though its key begins with '1'.
    const dropped = await cache.days('1', 1);
    return [newest, whole, tooFew, dropped, await cache.days('11', 1)];
  });
  expect(seen).toEqual([[30, 40], [], [], [], [7]]);
});

test('Bars of a day serve that day, each interval its own', async () => {
  const page = await road.open({ path: '/tests/pages/chartCache.html' });
  const seen = await page.evaluate(async () => {
    const { cache } = window;
    const now = Math.floor(Date.now() / 10_000);
    // Times count in steps of ten seconds. Three are given with a limit of 2, so the oldest goes
    // and -1 and 0 remain.
    await cache.keepMinutes(1, [now - 2, now - 1, now], 2);
    // 100,000 steps are over eleven days, so this bar is not of today and is not given out.
    await cache.keepMinutes(5, [now - 100_000], 1);
    const today = (await cache.minutes(1)).map((time) => time - now);
    return [today, await cache.minutes(5), await cache.minutes(5)];
  });
  expect(seen).toEqual([[-1, 0], [], []]);
});
