/*
 * Pushes 5000 quotes a second for a minute through one socket into a test page, and checks that
 * none is lost and that the last price of each scrip is right. Along the way it compares the
 * page's task time and memory before and after. The stream is opened and the page's message
 * received before anything is sent, and five seconds of quotes pass before the first reading.
 */
import { expect, test } from 'vitest';
import { touchlineText } from '../../practice/records';
import { openRoad } from '../harness';
import { report } from '../measure';

const SCRIPS = 500;
const PER_SECOND = 5000;
const SECONDS = 60;
const STEP_MS = 20;

const road = openRoad();

test('A busy market on one socket', async (context) => {
  const { world, interactive } = road.broker;
  const page = await road.open({ path: '/tests/pages/stream.html' });
  await page.waitForFunction(() => window.openStream);
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Performance.enable');
  const metrics = async () => {
    // Collecting first leaves only what is still held in the heap, so the difference of two
    // readings shows growth and not waste.
    await devtools.send('HeapProfiler.collectGarbage');
    const { metrics } = await devtools.send('Performance.getMetrics');
    const value = (name: string) => metrics.find((metric) => metric.name === name)!.value;
    return { busy: value('TaskDuration'), megabytes: value('JSHeapUsedSize') / 2 ** 20 };
  };

  const [scrip] = world.scrips;
  // A copy, because its last price is overwritten for every message and the world's own quote must
  // stay as it is.
  const quote = structuredClone(world.quote(scrip!));
  const tokens = Array.from({ length: SCRIPS }, (_, index) => String(10_000 + index));
  const { token: QCToken, account } = world.startSession(world.accounts[0]!);
  await page.evaluate(([user, list]) => window.openStream(user, list), [
    {
      QCToken,
      UserId: account.userId,
      QC_INTERACTIVE_IP_ADDRESS: '127.0.0.1',
      QC_INTERACTIVE_PORT: interactive.port,
    },
    tokens,
  ] as const);
  await road.broker.receivesMessage('206');

  let sent = 0;
  const lastPrices: Record<string, string> = {};
  /** Keeps the pace also when a timer comes late. */
  const stream = async (seconds: number) => {
    const start = performance.now();
    const before = sent;
    while (performance.now() - start < seconds * 1000) {
      // What is due follows from the clock, not from the number of timers. After 20 ms 100 quotes
      // are due; if the timer comes only at 50 ms, 250 are, and the loop below sends the missing
      // 150 at once.
      const due = before + Math.floor(((performance.now() - start) / 1000) * PER_SECOND);
      for (; sent < due; sent++) {
        // 7 and 500 have no common factor, so any 500 quotes in a row reach each token once, in
        // the order 0, 7, 14 and so on.
        const token = tokens[(sent * 7) % SCRIPS]!;
        // Runs from 200000 to 289999, kept for the comparison as 2000.00 to 2899.99.
        quote.last = 200_000 + (sent % 90_000);
        lastPrices[token] = (quote.last / 100).toFixed(2);
        road.broker.push(touchlineText({ ...scrip!, token }, quote));
      }
      await new Promise((resolve) => setTimeout(resolve, STEP_MS));
    }
  };

  await stream(5);
  const before = await metrics();
  await page.evaluate(() => window.lookAtStream());
  await stream(SECONDS);
  const { frameTime } = await page.evaluate(() => window.lookAtStream());
  const after = await metrics();

  // The page may still be reading when the last quote is sent. The exact comparison below has to
  // wait for it, and it includes the quotes of the first five seconds.
  await page.waitForFunction((count) => window.lookAtStream().quotes >= count, sent);
  const { quotes, lastPrices: shown } = await page.evaluate(() => window.lookAtStream());
  expect(quotes).toBe(sent);
  expect(shown).toEqual(lastPrices);

  const name = `${PER_SECOND} quotes a second`;
  report(context, {
    name: `${name}, page busy`,
    value: ((after.busy - before.busy) / SECONDS) * 100,
    unit: '%',
  });
  report(context, { name: `${name}, 999 of 1000 frames`, value: frameTime, unit: 'ms', limit: 50 });
  report(context, {
    name: `${name}, memory grown in a minute`,
    value: after.megabytes - before.megabytes,
    unit: 'MB',
    limit: 2,
  });
});
