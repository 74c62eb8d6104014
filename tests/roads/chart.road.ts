/*
 * Drives the chart screens in a browser page against a simulated broker, with the time set to
 * 13:00 on 10 March 2026. Most tests begin with openRow, which fills the watch list, logs in and
 * opens the row, and go on from there to the Chart, QuoteDetails or TVChartView screen. Line
 * charts are read through tapped, which touches a place and reads the text of its bar; candle
 * charts are drawn on canvases, so their range is read from the aria-label. The requests that the
 * broker has received, and answers that are delayed or held back, show what is fetched and which
 * answer wins.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { watchLists } from '../../practice/services/watchlist';
import { openRoad, type View } from '../harness';
import { findScrip } from '../orders';
import { openOwnList } from '../ownList';

const road = openRoad({ now: '2026-03-10T13:00:00+05:30' });

/**
 * Several screens can be in the page at once, so the name alone could match one that is hidden or
 * inert and takes no taps.
 */
const screen = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([hidden]):not([inert])`);
const button = (place: Page | Locator, name: string | RegExp) =>
  place.getByRole('button', { name, exact: true });

/** A watch list with one scrip, its row open. */
async function openRow(symbol: string, view: View = {}, segment = 1) {
  const { world } = road.broker;
  const scrip = findScrip(world, { symbol, segment });
  // The list is stored before the login, so it is there whenever the page first asks for it.
  watchLists(world).set('ASHA01', [{ id: '1', name: 'MINE', scrips: [scrip] }]);
  const page = await road.logIn(view);
  await screen(page, 'MarketMain').waitFor();
  await openOwnList(page);
  const row = screen(page, 'WatchList').locator('.slide:not([inert]) .scrip', { hasText: symbol });
  await row.locator('.scrip-line').tap();
  return { page, row, scrip };
}

/** What the tap at that place tells of its bar. */
async function tapped(chart: Locator, x: number): Promise<string> {
  // x counts from the left edge of the drawing: 1 touches the oldest bar and 331 the newest. On
  // the year chart these are a day in March 2025 and 10 Mar 2026.
  await chart.locator('area-chart svg').tap({ position: { x, y: 150 } });
  // The parts of the text can stand on lines of their own; with single spaces between them one
  // pattern can cover the date, the price and the volume.
  return (await chart.locator('.touched').innerText()).replace(/\s+/g, ' ');
}

test('The chart of a row opens at a year with the live price of the row, goes to today, five years and back', async () => {
  const { page, row, scrip } = await openRow('ABCIND');
  const { world } = road.broker;
  // Prices are whole hundredths, so 1000 over the close is a change of 10.00, and the row's price
  // is then found by the text "+10.00".
  world.trade(scrip, world.quote(scrip).close + 1000, 10);
  const price = row.locator('.number', { hasText: '+10.00' });
  const shown = (await price.innerText()).replace(/\s+/g, ' ');
  await button(row, 'Chart').tap();
  const chart = screen(page, 'Chart');
  const header = chart.locator('.charted-price');
  await expect.poll(async () => (await header.innerText()).replace(/\s+/g, ' ')).toBe(shown);
  await expect.poll(() => tapped(chart, 331)).toMatch(/^10 Mar 2026 Close 2,46\d\.\d\d Vol/);
  await expect.poll(() => tapped(chart, 1)).toMatch(/^1\d Mar 2025/);
  await road.picture(page, 'chart-year');
  await road.checkAccess(page, 'chart');

  // This trade comes while the chart is open, so "-10.00" in its header shows that the header
  // follows the price and does not keep what it opened with.
  world.trade(scrip, world.quote(scrip).close - 1000, 10);
  await header.getByText('-10.00').waitFor();
  await button(chart, 'Intraday').tap();
  await expect.poll(() => tapped(chart, 1)).toMatch(/^10 Mar 2026 09:1\d LTP/);
  await road.picture(page, 'chart-today');
  await button(chart, '5Y').tap();
  await expect.poll(() => tapped(chart, 1)).toMatch(/^\d\d Mar 2021 Close/);
  await button(chart, '1Y').tap();
  await expect.poll(() => tapped(chart, 1)).toMatch(/^1\d Mar 2025/);
  // Four ranges were shown, but three requests are expected: 260 for the year at the opening, 0
  // for Intraday and 1300, five times 260, for 5Y. The way back to 1Y must do without a new
  // request.
  expect(road.broker.received('GetChartDataApps').map(({ fields }) => fields['24'])).toEqual([
    '260',
    '0',
    '1300',
  ]);

  // 5Y differs from the range that the chart opens with, so a first bar in March 2021 after Buy
  // and Back proves that the choice was kept.
  await button(chart, '5Y').tap();
  await button(chart, 'Buy').tap();
  await screen(page, 'OrderEntry').locator('.order-header', { hasText: 'ABCIND' }).waitFor();
  await button(screen(page, 'OrderEntry'), 'Back').tap();
  await chart.locator('ion-title', { hasText: 'ABCIND' }).waitFor();
  await expect.poll(() => tapped(chart, 1)).toMatch(/^\d\d Mar 2021 Close/);
  await button(chart, 'Back').tap();
  await row.waitFor();
});

test('Candles are seen to come while their code is loaded', async () => {
  const { page, row } = await openRow('ABCIND');
  await button(row, 'Chart').tap();
  const chart = screen(page, 'Chart');
  await chart.locator('area-chart svg').waitFor();
  let answer = () => {};
  // The function given to a Promise runs at once, so answer is already the real resolver when the
  // route below is set.
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // The route is set after the line chart is drawn, so it holds back what is loaded from here on.
  // That keeps the loading sign in place long enough to be found and pictured.
  await page.route(/\/assets\//, async (route) => {
    await answered;
    await route.continue();
  });
  await button(page, 'Kind of chart: Line').tap();
  await button(page, 'Candle').tap();
  await chart.locator('candle-chart .loading').waitFor();
  await road.picture(page, 'candles-coming');
  answer();
  await chart.locator('candle-chart canvas').first().waitFor();
  await expect.poll(() => chart.locator('candle-chart .placeholder').count()).toBe(0);

  const candles = chart.locator('candle-chart');
  const shown = async () => (await candles.getAttribute('aria-label')) ?? '';
  await expect.poll(shown).toMatch(/, 1\d Mar 2025 to 10 Mar 2026$/);
  const whole = await shown();
  // Fingers moving together at the whole range must change nothing. A change that should not come
  // cannot be polled for, so a pause gives it time to show before the labels are compared.
  await pinch(page, candles, false);
  await page.waitForTimeout(300);
  expect(await shown()).toBe(whole);
  await pinch(page, candles);
  await expect.poll(shown).not.toBe(whole);
  // however far he goes, he gets to the whole range and no further
  for (let times = 0; times < 5; times++) await pinch(page, candles, false);
  await expect.poll(shown).toBe(whole);
  await button(chart, '1M').tap();
  await expect.poll(shown).toMatch(/ Jan 2026 to 10 Mar 2026$/);
  const month = await shown();
  // A month is not narrowed any further: fingers moving apart leave the label as it was.
  await pinch(page, candles);
  await page.waitForTimeout(300);
  expect(await shown()).toBe(month);
});

test('The chart of a quote opens at today, follows the scrip that is shown, and leads to all ranges', async () => {
  const { page, row } = await openRow('OMEGABNK');
  await button(row, 'Quote').tap();
  const quote = screen(page, 'QuoteDetails');
  await expect.poll(() => tapped(quote, 1)).toMatch(/^10 Mar 2026 09:1\d LTP/);
  await road.picture(page, 'quote-chart');
  await button(quote, '1Y').tap();
  await expect.poll(() => tapped(quote, 1)).toMatch(/^1\d Mar 2025 Close/);
  // the answer for the first exchange comes after the client has gone on to the other one
  const answer = road.broker.hold('GetChartDataApps', { times: 1 });
  // Earlier requests are dropped from the record, so the list compared below holds just two: the
  // one for Max on the first exchange and the one after the change to BSE.
  road.broker.forget();
  await button(quote, 'Max').tap();
  // BSE is tapped after the request for Max has reached the broker. Otherwise the single held
  // answer could be the one for BSE.
  await road.broker.receives('GetChartDataApps');
  await button(quote, 'BSE').tap();
  await expect.poll(() => tapped(quote, 1)).toMatch(/^10 Mar 2026 09:1\d LTP/);
  answer();
  // If the late answer were drawn, the bar at the left edge would be years old. The pause gives it
  // time to do so.
  await page.waitForTimeout(500);
  expect(await tapped(quote, 1)).toMatch(/^10 Mar 2026/);
  expect(road.broker.received('GetChartDataApps').map(({ fields }) => [fields['1'], fields['22']])).toEqual([
    ['1', '2'],
    ['8', '1'],
  ]);
  // The choice of 3M has to outlive the visit to the Chart screen: three months and the bars
  // before them put the first bar between October and December 2025.
  await button(quote, '3M').tap();
  await button(quote, 'All ranges').tap();
  const chart = screen(page, 'Chart');
  await chart.locator('ion-title .tag', { hasText: 'BSE' }).waitFor();
  await button(chart, 'Back').tap();
  await expect.poll(() => tapped(quote, 1)).toMatch(/^\d\d (Oct|Nov|Dec) 2025 Close/);

  // in a browser the large one turns with the phone alone
  await button(quote, 'Enlarge the chart').tap();
  const full = screen(page, 'TVChartView');
  const buyBelow = full.locator('ion-footer').getByRole('button', { name: 'Buy' });
  await buyBelow.waitFor();
  expect(await button(full, 'Turn to landscape').count()).toBe(0);
  const upright = page.viewportSize()!;
  // With width and height exchanged, Buy moves from the footer to the header. The count comes
  // after the wait for the header, because count looks once and does not wait.
  await page.setViewportSize({ width: upright.height, height: upright.width });
  await full.locator('ion-header').getByRole('button', { name: 'Buy' }).waitFor();
  expect(await buyBelow.count()).toBe(0);
  await page.setViewportSize(upright);
  await buyBelow.waitFor();
});

/** Two fingers on the chart move apart, or together. */
async function pinch(page: Page, chart: Locator, isApart = true): Promise<void> {
  // The box is null for a chart that is not drawn, so a caller has to wait for the chart before it
  // pinches.
  const box = (await chart.boundingBox())!;
  // Playwright's touchscreen has one finger, so two are sent through a DevTools session, which
  // works in Chromium alone.
  const fingers = await page.context().newCDPSession(page);
  // With 20 the fingers lie 20 pixels left and right of the chart's middle, 120 below its top.
  // With 0 the list is empty, as touchEnd needs it: no finger is left on the glass.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', apart = 0) =>
    fingers.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: apart
        ? [-apart, apart].map((x, id) => ({ id, x: box.x + box.width / 2 + x, y: box.y + 120 }))
        : [],
    });
  await touch('touchStart', isApart ? 20 : 110);
  // Moving apart, each finger's distance from the middle goes from 20 over 30 to 100. Moving
  // together it starts at 110 and goes from 130 - 30 = 100 down to 130 - 100 = 30.
  for (let step = 30; step <= 100; step += 10) await touch('touchMove', isApart ? step : 130 - step);
  await touch('touchEnd');
}

/** As quickly as a finger, also on a busy machine: the second tap does not wait until the first is told. */
async function tapTwice(page: Page, place: Locator): Promise<void> {
  const { x, y } = (await place.boundingBox())!;
  const tap = () => page.touchscreen.tap(x + 150, y + 100);
  // Both taps are sent before either is awaited. Waiting in between could stretch the gap until
  // they count as two single taps.
  await Promise.all([tap(), tap()]);
}

/** Whether the chart is drawn in the colours that the page has now. */
const hasColours = (candles: Locator) =>
  candles.evaluate((element) => {
    // The colour has to be written as # and six hex digits: #336699 becomes 3368601, the number
    // that the same red, green and blue make when shifted together below. A value like rgb(...)
    // would give NaN, which equals no pixel.
    const line = Number.parseInt(getComputedStyle(element).getPropertyValue('--line').trim().slice(1), 16);
    return Array.from(element.querySelectorAll('canvas')).some((canvas) => {
      // Four bytes make a pixel, hence the steps of 4; the fourth, the opacity, is not compared.
      // One exact pixel is enough, so blended edges of lines do no harm.
      const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
      for (let at = 0; at < data.length; at += 4)
        if (((data[at]! << 16) | (data[at + 1]! << 8) | data[at + 2]!) === line) return true;
      return false;
    });
  });

test('The full chart opens from a quote at today, is turned and pinched, and starts an order', async () => {
  const { page, row } = await openRow('ABCIND', { phone: { platform: 'android' } });
  await button(row, 'Quote').tap();
  const quote = screen(page, 'QuoteDetails');
  // a tap on what still moves would scroll its page away
  await expect.poll(async () => (await quote.boundingBox())?.x).toBe(0);
  await button(quote, 'Enlarge the chart').tap();
  const full = screen(page, 'TVChartView');
  const candles = full.locator('candle-chart');
  const shown = async () => (await candles.getAttribute('aria-label')) ?? '';
  // The last minute is 12:59, the one before the 13:00 at which the road stands.
  await expect.poll(shown).toMatch(/^ABCIND on NSE, 10 Mar 2026 \d\d:\d\d to 10 Mar 2026 12:59$/);
  await expect(page.getByRole('navigation', { name: 'Main screens' }).count()).resolves.toBe(0);

  await button(full, '1W').tap();
  await expect.poll(shown).toMatch(/ to 09 Mar 2026$/);
  const before = await shown();
  await pinch(page, candles);
  await expect.poll(shown).not.toBe(before);
  // Takes the first date out of the label: "ABCIND on NSE, 02 Mar 2026 to 09 Mar 2026" gives "02
  // Mar 2026". A later start with the fingers apart means that the range became shorter.
  const start = (text: string) => Date.parse(text.split(', ')[1]!.split(' to ')[0]!);
  expect(start(await shown())).toBeGreaterThan(start(before));
  await tapTwice(page, candles);
  await expect.poll(shown).toBe(before);

  // Pixels on a canvas do not follow a change of style by themselves, so the chart has to draw
  // itself anew for both schemes.
  for (const colorScheme of ['dark', 'light'] as const) {
    await page.emulateMedia({ colorScheme });
    await expect.poll(() => hasColours(candles)).toBe(true);
  }

  await button(full, 'Turn to landscape').tap();
  await page.setViewportSize({ width: 844, height: 390 });
  await button(full, 'Studies').tap();
  await page.getByLabel('Moving averages').tap();
  // what has just opened takes no taps yet
  await page.waitForTimeout(500);
  await button(page, 'Close').tap();
  await expect
    .poll(() =>
      candles
        .locator('canvas')
        .first()
        .evaluate((canvas) => canvas.clientWidth),
    )
    .toBeGreaterThan(700);
  await road.picture(page, 'full-chart-landscape');
  await road.checkAccess(page, 'full chart');
  await button(full, 'Buy').tap();
  await screen(page, 'OrderEntry').locator('.order-header', { hasText: 'ABCIND' }).waitFor();
  const locks = await page.evaluate(() =>
    window.phone.calls.filter(([service]) => service === 'ScreenOrientation').map(([, , options]) => options),
  );
  // The list is read after the order screen has opened, so its last entry shows that leaving the
  // turned chart sets the phone upright again.
  expect(locks.slice(-3)).toEqual(
    ['portrait', 'landscape', 'portrait'].map((orientation) => ({ orientation })),
  );
  await button(screen(page, 'OrderEntry'), 'Back').tap();
  await full.locator('ion-title', { hasText: 'ABCIND' }).waitFor();
  await expect.poll(shown).toMatch(/ to 09 Mar 2026$/);
  await button(full, 'Studies').tap();
  await expect(page.getByLabel('Moving averages').isChecked()).resolves.toBe(true);

  // with large letters a row takes the height of its words, not that of its neighbour
  await page.addStyleTag({ content: 'html { text-size-adjust: 200% !important }' });
  await page.setViewportSize({ width: 320, height: 568 });
  // Counts the rows whose content is higher than they are. One pixel is allowed, since both
  // heights are rounded to whole numbers.
  const beyond = () =>
    full
      .locator('.drawer-panel > .entry')
      .evaluateAll((rows) => rows.filter((row) => row.scrollHeight > row.clientHeight + 1).length);
  await expect.poll(beyond).toBe(0);
});

test('An index, of which nothing is traded, has a chart with its live value and no orders', async () => {
  const page = await road.logIn();
  const markets = screen(page, 'MarketMain');
  await markets.locator('.index-card', { hasText: 'Nifty 50' }).tap();
  const index = screen(page, 'Index');
  const shown = () => index.locator('.index-value strong').innerText();
  await expect.poll(shown).toMatch(/\d/);
  const before = await shown();
  await index.getByLabel('Index: Nifty 50').tap();
  await page.getByRole('option', { name: 'Nifty Bank', exact: true }).tap();
  await index.getByLabel('Index: Nifty Bank').waitFor();
  // The new name can stand there before the new value. The value is kept for the comparison once
  // it differs from the old one and has digits again.
  await expect.poll(shown).not.toBe(before);
  await expect.poll(shown).toMatch(/\d/);
  const value = await shown();
  await button(index.locator('.index-header'), 'Chart').tap();
  const chart = screen(page, 'Chart');
  await expect.poll(() => tapped(chart, 331)).toMatch(/^10 Mar 2026 Close [\d,.]+ Vol 0$/);
  await expect.poll(() => chart.locator('.charted-price strong').innerText()).toBe(value);
  await expect.poll(() => chart.locator('.bar-title').innerText()).toBe('Nifty Bank');
  expect(await button(chart, 'Buy').count()).toBe(0);
  await road.picture(page, 'chart-index');
});

test('A contract on an index has its whole name over its chart, and is traded there', async () => {
  const { page, row } = await openRow('NIFTY', {}, 2);
  await button(row, 'Chart').tap();
  const chart = screen(page, 'Chart');
  // The s flag lets the dot match line breaks too, so the name may be spread over several lines of
  // the title.
  await chart.locator('ion-title', { hasText: /NIFTY.*26 MAR'26 FUT/s }).waitFor();
  await button(chart, 'Buy').tap();
  await screen(page, 'OrderEntry').locator('.order-header', { hasText: 'NIFTY' }).waitFor();
});

test('Of ranges chosen fast only the last one shows, and a lost one can be tried again', async () => {
  const { page, row } = await openRow('ABCIND', { dark: true });
  // The two slow answers are for the year, with which the chart opens, and for 5Y. Intraday is
  // answered at once, so both come in after it.
  road.broker.behave('GetChartDataApps', { delay: 600, times: 2 });
  await button(row, 'Chart').tap();
  const chart = screen(page, 'Chart');
  await button(chart, '5Y').tap();
  await button(chart, 'Intraday').tap();
  await expect.poll(() => tapped(chart, 1)).toMatch(/^10 Mar 2026 09:1/);
  // 800 is longer than the delay of 600, so the late answers have arrived when the chart is read
  // again.
  await page.waitForTimeout(800);
  expect(await tapped(chart, 1)).toMatch(/^10 Mar 2026 09:1/);
  await road.picture(page, 'chart-today-dark');
  await road.checkAccess(page, 'chart in the dark');
  // One failure is ordered, so the request for Max is lost and the one from "Try again" succeeds.
  road.broker.behave('GetChartDataApps', { answer: 'error', times: 1 });
  await button(chart, 'Max').tap();
  await road.picture(page, 'chart-lost');
  await button(chart, 'Try again').tap();
  await expect.poll(() => tapped(chart, 1)).toMatch(/^\d\d Mar 2021/);
});

test('On a Saturday the hours are told with their day', async () => {
  const { world } = road.broker;
  const { page, row } = await openRow('ABCIND');
  const day = screen(page, 'QuoteDetails').locator('area-chart .touched');
  // with the first price the phone knows which day it is
  await row.locator('.number', { hasText: /\d/ }).first().waitFor();
  await button(row, 'Quote').tap();
  await screen(page, 'QuoteDetails').locator('area-chart svg').waitFor();
  // Nothing has been touched yet, and bars of the present day need no date, so the line is empty.
  expect(await day.textContent()).toBe('');
  // 14 March 2026 is a Saturday. After the new login the newest bars are those of Friday, and
  // their date has to show without a tap.
  world.setTime('2026-03-14T11:00:00+05:30');
  const later = await openRow('ABCIND');
  await button(later.row, 'Quote').tap();
  const friday = screen(later.page, 'QuoteDetails').locator('area-chart .touched');
  await friday.getByText('13 Mar 2026').waitFor();
  await road.picture(later.page, 'chart-saturday');
});
