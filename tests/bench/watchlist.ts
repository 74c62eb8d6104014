import type { CDPSession, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { watchLists } from '../../practice/services/watchlist';
import { subscriptions } from '../../practice/subscriptions';
import { openRoad } from '../harness';
import { report } from '../measure';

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
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });

  const quotes = stream(scrips);
  await scroll(devtools, 2);
  const before = await taskSeconds(devtools);
  const frames = await framesDuring(page, () => scroll(devtools, SECONDS));
  const busy = ((await taskSeconds(devtools)) - before) / SECONDS;
  expect(await quotes.end()).toBeGreaterThan(PER_SECOND * SECONDS * 0.95);

  const late = frames.filter((frame) => frame > LATE_MS).length;
  const name = `${SCRIPS} scrips, ${PER_SECOND} quotes a second, scrolling`;
  report(context, { name: `${name}: longest frame`, value: Math.max(...frames), unit: 'ms' });
  report(context, { name: `${name}: late frames`, value: (late / frames.length) * 100, unit: '%' });
  report(context, { name: `${name}: processor time`, value: busy * 100, unit: '%', limit: 85 });
});

/** Trades that go round all scrips, at their pace also when a timer comes late. */
function stream(scrips: typeof road.broker.world.scrips) {
  const { world } = road.broker;
  const start = performance.now();
  let sent = 0;
  const timer = setInterval(() => {
    const due = ((performance.now() - start) / 1000) * PER_SECOND;
    for (; sent < due; sent++) {
      const scrip = scrips[(sent * 7) % scrips.length]!;
      const { close } = world.quote(scrip);
      world.trade(scrip, close + ((sent % 41) - 20) * scrip.tick, scrip.lot);
    }
  }, 10);
  return {
    end: () => {
      clearInterval(timer);
      return sent;
    },
  };
}

/** What the page's own thread has worked so far. Unlike frames it hardly depends on what else the machine does. */
async function taskSeconds(devtools: CDPSession): Promise<number> {
  const { metrics } = await devtools.send('Performance.getMetrics');
  return metrics.find(({ name }) => name === 'TaskDuration')!.value;
}

/** Down the list and up again. */
async function scroll(devtools: CDPSession, seconds: number): Promise<void> {
  const end = performance.now() + seconds * 1000;
  for (let down = true; performance.now() < end; down = !down)
    await devtools.send('Input.synthesizeScrollGesture', {
      x: 195,
      y: 500,
      yDistance: down ? -4000 : 4000,
      speed: 4000,
      gestureSourceType: 'mouse',
    });
}

/** Milliseconds between the frames that the page drew. */
async function framesDuring(page: Page, work: () => Promise<void>): Promise<number[]> {
  await page.evaluate(() => {
    const frames: number[] = [];
    let before = performance.now();
    const next = (now: number) => {
      frames.push(now - before);
      before = now;
      requestAnimationFrame(next);
    };
    requestAnimationFrame(next);
    Object.assign(window, { frames });
  });
  await work();
  return page.evaluate(() => (window as unknown as { frames: number[] }).frames.slice(1));
}
