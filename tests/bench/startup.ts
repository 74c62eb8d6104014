import type { Page } from 'playwright-core';
import { test } from 'vitest';
import { openRoad } from '../harness';
import { report } from '../measure';

const road = openRoad();
const STARTS = 7;

/** Longer than any start. Whoever looks for an element meanwhile measures his own search too. */
const UNSEEN_MS = 2000;

/** Milliseconds from opening the address. */
async function shownAfter(page: Page): Promise<number> {
  await page.waitForTimeout(UNSEEN_MS);
  return page.evaluate(() => performance.getEntriesByName('Main.MarketMain')[0]!.startTime);
}

test('Start from caches', async (context) => {
  const page = await road.open({ slowdown: 4, stored: { GuestRegister: '1', Walkthrough: '1' } });
  await shownAfter(page);
  const times: number[] = [];
  const requests: string[] = [];
  for (let start = 0; start < STARTS; start++) {
    requests.length = 0;
    const began = Date.now();
    const note = (request: { url(): string }) => {
      const name = new URL(request.url()).pathname.split('/').pop() || 'page';
      requests.push(`${String(Date.now() - began).padStart(5)} ms  ${name}`);
    };
    page.on('request', note);
    // a client comes from elsewhere: what an old page has to end is no part of it
    await page.goto('/icon.svg');
    await page.goto('/', { waitUntil: 'commit' });
    times.push(await shownAfter(page));
    page.off('request', note);
  }
  console.log(`Requests of the last start:\n${requests.join('\n')}`);
  const value = times.sort((a, b) => a - b)[STARTS >> 1]!;
  report(context, {
    name: 'First screen with cached masters, 4 times slower',
    value,
    unit: 'ms',
    limit: 300,
  });
});
