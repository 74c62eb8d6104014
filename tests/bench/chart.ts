import type { CDPSession, Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { openRoad } from '../harness';
import { longestTask, report } from '../measure';

const SLOWDOWN = 4;
/** The least of them counts: it is the one that the rest of the machine has disturbed least. */
const RUNS = 9;

const road = openRoad();

/** From the end of the server's answer until the chart has been drawn. */
async function drawn(range: Locator): Promise<number> {
  return range.evaluate(async (button) => {
    const calls = () =>
      performance
        .getEntriesByType('resource')
        .filter(({ name }) => name.endsWith('GetChartDataApps')) as PerformanceResourceTiming[];
    const before = calls().length;
    const line = () => document.querySelector('area-chart .line');
    (button as HTMLElement).click();
    while (calls().length === before || !line()) await new Promise(requestAnimationFrame);
    return performance.now() - calls().at(-1)!.responseEnd;
  });
}

/** A finger draws the chart along. */
async function pan(chart: Locator, devtools: CDPSession): Promise<void> {
  const { x, y, width } = (await chart.boundingBox())!;
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', place?: number) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: place === undefined ? [] : [{ x: x + place, y: y + 200 }],
    });
  await touch('touchStart', 40);
  for (let step = 1; step <= 30; step++) await touch('touchMove', 40 + (step / 30) * (width - 120));
  await touch('touchEnd');
}

test('The chart of a scrip', async (context) => {
  const page = await road.logIn();
  const screen = (name: string) =>
    page.locator(`[data-screen="Main.${name}"] .screen:not([hidden]):not([inert])`);
  const button = (name: string) => screen('Chart').getByRole('button', { name, exact: true });
  await screen('MarketMain').waitFor();
  await page
    .getByRole('navigation', { name: 'Main screens' })
    .getByRole('button', { name: 'Watch lists' })
    .click();
  const row = screen('WatchList').locator('.slide:not([inert]) .scrip').first();
  await row.locator('.scrip-line').tap();
  await row.getByRole('button', { name: 'Chart' }).tap();
  await screen('Chart').locator('area-chart svg').waitFor();
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
  const name = `Chart, processor ${SLOWDOWN} times slower`;
  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    times.push(await drawn(button('Intraday')));
    await button('1Y').tap();
    await screen('Chart').locator('area-chart svg').waitFor();
  }
  report(context, {
    name: `${name}: a day after its answer`,
    value: Math.min(...times),
    unit: 'ms',
    limit: 200,
  });

  await button('Back').tap();
  await row.getByRole('button', { name: 'Quote' }).tap();
  await screen('QuoteDetails').getByRole('button', { name: 'Enlarge the chart' }).tap();
  await screen('TVChartView').getByRole('button', { name: '1D', exact: true }).tap();
  const candles = screen('TVChartView').locator('candle-chart');
  await expect.poll(() => candles.getAttribute('aria-label')).toMatch(/\w{3} \d{4} to /);
  await page.waitForTimeout(1000);
  // the first time also makes room for its pictures
  await pan(candles, devtools);
  report(context, {
    name: `${name}: longest frame while 1,300 days are panned`,
    value: await longestTask(devtools, () => pan(candles, devtools)),
    unit: 'ms',
    limit: 50,
  });
});

test('The small lines of a list', async (context) => {
  const page = await road.open({ path: '/tests/pages/sparklines.html', slowdown: SLOWDOWN });
  await page.waitForFunction(() => window.measureLines);
  const { lines, touched } = await page.evaluate(() => window.measureLines!());
  report(context, { name: '50 lines of a day come into a list', value: lines, unit: 'ms', limit: 16 });
  report(context, { name: 'Rows that a live price draws', value: touched, unit: 'row', limit: 1 });
  expect(touched).toBe(1);
});
