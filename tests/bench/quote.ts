/*
 * Measures the quote screen in two parts: how soon a tap in the watch list leads to a price, and
 * how long the frames get while trades arrive for the scrip shown. The first part ends with the
 * quote still open, and the second relies on that to find the one scrip whose depth is followed.
 */
import { expect, test } from 'vitest';
import { subscriptions } from '../../practice/subscriptions';
import { openRoad } from '../harness';
import { report } from '../measure';

const SLOWDOWN = 4;
const RUNS = 7;
const PER_SECOND = 50;
const SECONDS = 5;

const road = openRoad();

test('The quote', async (context) => {
  const { world } = road.broker;
  const page = await road.logIn();
  // Leaves out hidden and inert screens, so waiting for a name means waiting until that screen can
  // be used.
  const screen = (name: string) =>
    page.locator(`[data-screen="Main.${name}"] .screen:not([hidden]):not([inert])`);
  await screen('MarketMain').waitFor();
  await page
    .getByRole('navigation', { name: 'Main screens' })
    .getByRole('button', { name: 'Watch lists' })
    .click();
  const row = screen('WatchList').locator('.slide:not([inert]) .scrip').first();
  const button = row.getByRole('button', { name: 'Quote' });
  await row.locator('.scrip-line').tap();
  const devtools = await page.context().newCDPSession(page);
  const times: number[] = [];
  // The bound is inclusive: eight rounds are made, the first is dropped below, and index 3 of the
  // remaining seven is the median.
  for (let run = 0; run <= RUNS; run++) {
    // what the client comes back to closes the row a moment later
    await page.waitForTimeout(400);
    if (!(await button.isVisible())) await row.locator('.scrip-line').tap();
    await button.waitFor();
    await page.waitForTimeout(400);
    // Only the tap and the wait for its price run slowed. Going back and opening the row again
    // would otherwise just make the test longer.
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
    times.push(
      await button.evaluate(async (element) => {
        const start = performance.now();
        (element as HTMLElement).click();
        while (!/\d/.test(document.querySelector('.quote-price strong')?.textContent ?? ''))
          await new Promise(requestAnimationFrame);
        return performance.now() - start;
      }),
    );
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: 1 });
    // No way back after the last round, because the trades below need the open quote.
    if (run < RUNS) {
      await screen('QuoteDetails').getByRole('button', { name: 'Back' }).tap();
      await screen('WatchList').waitFor();
    }
  }
  // the first time also loads the code
  const median = times.slice(1).sort((a, b) => a - b)[RUNS >> 1]!;
  const name = `Quote, processor ${SLOWDOWN} times slower`;
  report(context, { name: `${name}: from the tap to its price`, value: median, unit: 'ms', limit: 200 });

  await expect.poll(() => subscriptions(world).followed('depth')).toHaveLength(1);
  const [scrip] = subscriptions(world).followed('depth');
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
  const { close } = world.quote(scrip!);
  let sent = 0;
  // A trade every 20 ms. The price climbs from the close in steps of 5 up to 95 above it and then
  // starts again, so each trade differs from the one before.
  const trades = setInterval(() => world.trade(scrip!, close + (sent++ % 20) * 5, 1), 1000 / PER_SECOND);
  // what opening has left to do
  await page.waitForTimeout(1500);
  const longest: number[] = [];
  for (let second = 0; second < SECONDS; second++)
    longest.push(
      await page.evaluate(async () => {
        let [before, most] = [await new Promise(requestAnimationFrame), 0];
        // Adds up nothing but keeps the widest gap between two frames until about a second has
        // passed. At 60 frames a second an undisturbed gap is about 16.7 ms; a 40 ms task would
        // show as a wider one.
        for (const end = before + 1000; before < end; ) {
          const now = await new Promise<number>(requestAnimationFrame);
          most = Math.max(most, now - before);
          before = now;
        }
        return most;
      }),
    );
  clearInterval(trades);
  // The median of the five longest frames is reported, so a single disturbed second does not
  // decide the result.
  report(context, {
    name: `${name}: longest frame of a second, ${PER_SECOND} updates a second`,
    value: longest.sort((a, b) => a - b)[SECONDS >> 1]!,
    unit: 'ms',
    limit: 50,
  });
});
