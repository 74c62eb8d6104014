/*
 * Measures how long the order form takes to open for the first time after a login, to open again,
 * and to redraw after a tap on its quantity button. Five fresh logins give the first figure, and
 * the page of the last one serves for all the others. The processor stays slowed throughout, so no
 * result is multiplied afterwards.
 */
import type { Page } from 'playwright-core';
import { test } from 'vitest';
import { openRoad } from '../harness';
import { report } from '../measure';
import { findScrip, orderText } from '../orders';

const SLOWDOWN = 4;
const RUNS = 9;
/** Each with a login of its own. */
const FIRST_RUNS = 5;

const road = openRoad();

/**
 * Sorts the given array in place, so its order is lost to the caller. Nine times give index 4 and
 * five give index 2; an empty array would give undefined in spite of the type.
 */
const medianOf = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]!;

test('The order form', async (context) => {
  const { world } = road.broker;
  const text = orderText(world, findScrip(world, { segment: 1, symbol: 'ABCIND' }));
  const firstTimes: number[] = [];
  let page!: Page;
  for (let run = 0; run < FIRST_RUNS; run++) {
    // There is no page yet in the first run, and the optional chain then skips the whole call.
    await page?.context().close();
    // The loop goes over a copy, so ending a session cannot disturb it if that shortens the
    // collection.
    for (const session of [...world.sessions]) world.endSession(session);
    page = await road.logIn({ path: '/tests/pages/screens.html' });
    const devtools = await page.context().newCDPSession(page);
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
    firstTimes.push((await openingTimes(page, text))[0]);
  }
  const times: [built: number, drawn: number][] = [];
  for (let run = 0; run < RUNS; run++) times.push(await openingTimes(page, text));
  const median = (part: 0 | 1) => medianOf(times.map((time) => time[part]));

  const name = `Order form, processor ${SLOWDOWN} times slower`;
  report(context, { name: `${name}: loaded and built`, value: medianOf(firstTimes), unit: 'ms', limit: 200 });
  report(context, { name: `${name}: built again`, value: median(0), unit: 'ms', limit: 120 });
  report(context, { name: `${name}: on the screen again`, value: median(1), unit: 'ms', limit: 300 });
  report(context, { name: `${name}: redrawn`, value: await redrawTime(page), unit: 'ms', limit: 8 });
});

/** From the tap. */
async function openingTimes(page: Page, text: string): Promise<[built: number, drawn: number]> {
  // Each opening starts from the market screen, and the pause keeps the work of going there out of
  // the measured time.
  await page.evaluate(() => window.openScreen('Main.MarketMain'));
  await page.waitForTimeout(400);
  return page.evaluate(async (order) => {
    const start = performance.now();
    await window.openScreen('Main.OrderEntry', order);
    const built = performance.now() - start;
    // A frame callback runs before its frame is painted. The timeout set inside it runs in a later
    // task, so the time of drawing is counted too.
    await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
    return [built, performance.now() - start];
  }, text);
}

/** The application draws between the two frame tasks of this page. */
function redrawTime(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const more = document.querySelector<HTMLElement>('[aria-label="More quantity"]')!;
    const times: number[] = [];
    for (let run = 0; run < 20; run++) {
      // Frame callbacks run in the order they were requested. This one is requested before the
      // click and the next one after it, so a redraw that the click's handlers request at once
      // runs between them. The start is read in a microtask straight after the first callback,
      // which leaves the wait for the frame out.
      const before = new Promise<number>(requestAnimationFrame);
      const start = before.then(() => performance.now());
      more.click();
      await new Promise(requestAnimationFrame);
      times.push(performance.now() - (await start));
    }
    // Index 10 of 20 sorted times is the upper of the two middle ones.
    return times.sort((a, b) => a - b)[10]!;
  });
}
