/*
 * Adds 2000 companies whose symbols begin with RE to the practice market and measures how the
 * search page copes with them. Five timed searches run on a slowed processor and give the median
 * time from the answer to the first rows. The longest tasks while typing and while scrolling are
 * then taken at full speed and multiplied.
 */
import { test } from 'vitest';
import { openRoad } from '../harness';
import { longestTask, report, scroll } from '../measure';

const SLOWDOWN = 4;
const RUNS = 5;
const ROWS = 2000;

const road = openRoad();

test('A search with many results', async (context) => {
  const { world } = road.broker;
  const shares = world.scrips.filter(({ segment, instrument }) => segment === 1 && instrument === 'EQUITIES');
  // more companies than any test needs, each with a name of its own
  const listed = Array.from({ length: ROWS }, (_, n) => {
    // The real shares are used in turn: with 300 of them, n = 301 would copy the share at index 1.
    // The tokens run from 700000 to 701999, so no two copies share one.
    const share = shares[n % shares.length]!;
    return { ...share, symbol: `RE${share.symbol.slice(0, 4)}${n}`, token: String(700_000 + n) };
  });
  // The copies go into the world's own array, before the login. The cast is there only to let the
  // test push to it.
  (world.scrips as typeof listed).push(...listed);
  const page = await road.logIn();
  await page.getByRole('button', { name: 'Search', exact: true }).click();
  // by its role the page would be searched each time, and that would count as the application's work
  const field = page.locator('#look-up');
  await field.fill('R');
  const devtools = await page.context().newCDPSession(page);
  const times: number[] = [];
  // the wait for a frame is as long on a phone
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
  for (let run = 0; run < RUNS; run++) {
    await page.waitForTimeout(500);
    const waited = await page.evaluate(async () => {
      // Without this, find() below could return the answer of an earlier run, and the time since
      // then would be far too long.
      performance.clearResourceTimings();
      const input = document.querySelector<HTMLInputElement>('#look-up')!;
      input.value = 'RE';
      input.dispatchEvent(new Event('input', { bubbles: true }));
      // The rows are looked for once a frame, so the time found also includes the wait for the
      // next frame.
      while (!document.querySelector('.screen:not([inert]) .page[data-handle] .scrip'))
        await new Promise(requestAnimationFrame);
      const calls = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
      const answer = calls.find(({ name }) => name.endsWith('/GetSymbolLookUpApps'))!;
      return performance.now() - answer.responseEnd;
    });
    times.push(waited);
    await page.waitForTimeout(1000);
    // Puts the field back to one letter, so that the RE of the next run is a change again. The
    // last run needs no such step.
    if (run < RUNS - 1) await field.fill('R');
  }
  // The slowdown has to end here, because the longest tasks below are multiplied by SLOWDOWN and
  // would otherwise be slowed twice.
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  const typed = await longestTask(devtools, async () => {
    await field.fill('R');
    await field.fill('RE');
    await page.waitForTimeout(1200);
  });
  const name = `${ROWS} results, processor ${SLOWDOWN} times slower`;
  const median = times.sort((a, b) => a - b)[RUNS >> 1]!;
  report(context, {
    name: `${name}: from the answer to the first rows`,
    value: median,
    unit: 'ms',
    limit: 100,
  });
  report(context, {
    name: `${name}: longest task while they are read`,
    value: typed * SLOWDOWN,
    unit: 'ms',
    limit: 50,
  });
  const longest = await longestTask(devtools, () => scroll(devtools, 2));
  report(context, {
    name: `${name}: longest task while scrolling`,
    value: longest * SLOWDOWN,
    unit: 'ms',
    limit: 50,
  });
});
