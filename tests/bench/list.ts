/*
 * Times 20 of 200 rows drawn by refresh() against the same number written by hand, and allows
 * three times the hand-written figure, so the limit moves with the speed of the machine.
 */
import { test } from 'vitest';
import { openRoad } from '../harness';
import { report } from '../measure';

const road = openRoad();

test('Live list', async (context) => {
  const page = await road.open({ path: '/tests/pages/list.html', slowdown: 4 });
  await page.waitForFunction(() => window.measure);
  const { drawn, written } = await page.evaluate(() => window.measure());
  report(context, { name: '20 of 200 rows written by hand', value: written, unit: 'ms' });
  report(context, {
    name: '20 of 200 rows drawn by refresh()',
    value: drawn,
    unit: 'ms',
    limit: 3 * written,
  });
});
