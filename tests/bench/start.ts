/*
 * Adds up the compressed size of what the page loads until its splash is gone, once for a new
 * device and once for a known one.
 */
import { gzipSync } from 'node:zlib';
import { test } from 'vitest';
import { openRoad } from '../harness';
import { report } from '../measure';

const road = openRoad();

test.for<[string, Record<string, string>]>([
  ['of a new device', {}],
  ['of a known one', { GuestRegister: '1', Walkthrough: '1' }],
])('First screen %s', async ([device, stored], context) => {
  // The listener is attached after this first address, so the icon's own response is not in the
  // sum.
  const page = await road.open({ path: '/icon.svg', stored });
  const loading: Promise<number>[] = [];
  page.on('response', (response) => {
    const size = response.body().then((body) => gzipSync(body).length);
    // A response whose body cannot be read counts as nothing instead of failing the test.
    loading.push(size.catch(() => 0));
  });
  await page.goto('/');
  await page.locator('.splash').waitFor({ state: 'detached' });
  const sizes = await Promise.all(loading);
  const total = sizes.reduce((sum, size) => sum + size, 0) / 1024;
  report(context, { name: `Loaded before the first screen ${device}`, value: total, unit: 'KB', limit: 200 });
});
