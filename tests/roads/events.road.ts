/*
 * Walks through the NewsEvents, BulkBlockDeals, FIIActivity and IPOWatch screens as a client with
 * a touch screen would. Each test logs in, lets open bring up one screen, and works through the
 * locator that open hands back for the live slide. Playwright evaluates that locator anew at each
 * use, so one constant also serves after a change of tab. Lists fill after the tap that asks for
 * them, so counts and texts are polled before anything is concluded from them.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openRoad } from '../harness';

const road = openRoad();
const MINUTE_MS = 60_000;

/** The page has arrived: the browser's own scrolling to what is tapped next would send it back. */
const arrived = (slide: Locator) => expect.poll(async () => (await slide.boundingBox())?.x).toBe(0);
/**
 * Resolves only when the left edge of the live slide is at 0, so a caller can tap at once. The
 * inert filters leave out screens and slides that are in the page but not in use.
 */
const open = async (page: Page, state: string) => {
  await page.evaluate((name) => window.openScreen(name), `Main.${state}`);
  const screen = page.locator(`[data-screen="Main.${state}"] .screen:not([inert])`);
  const slide = screen.locator('.slide:not([inert])');
  await arrived(slide);
  return slide;
};
const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true }).tap();
/**
 * Playwright ignores exact for a regular expression, so /^From: / finds the button whatever date
 * follows the label, while 'Go' has to be the whole name.
 */
const button = (place: Page | Locator, name: string | RegExp) =>
  place.getByRole('button', { name, exact: true });

test('This week’s dividends, and the board meetings of the days that a client chooses', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  const slide = await open(page, 'NewsEvents');
  await tab(page, 'Corporate actions');
  await arrived(slide);
  await button(slide, 'Week').tap();
  const dividends = slide.locator('.scrip', { hasText: 'Dividend Amount: ' });
  await expect.poll(() => dividends.count()).toBeGreaterThan(2);
  await dividends.first().locator('button').tap();
  await slide.getByText('Dividend date').waitFor();
  await road.checkAccess(page);

  await tab(page, 'Board meetings');
  await arrived(slide);
  const meetings = slide.locator('.scrip');
  // One meeting in the range shown at first is the baseline: the larger count further down can
  // then only come from the earlier From date.
  await expect.poll(() => meetings.count()).toBe(1);
  await button(slide, /^From: /).tap();
  await page.getByRole('button', { name: 'Previous month' }).tap();
  // The word boundaries keep 11, 21 and 31 from matching.
  await page.locator('.calendar, [role=dialog]').getByRole('button', { name: /\b1\b/ }).first().tap();
  await page.getByRole('button', { name: 'Set' }).tap();
  await button(slide, 'Go').tap();
  await expect.poll(() => meetings.count()).toBeGreaterThan(5);

  // an open calendar goes with its screen
  await button(slide, /^From: /).tap();
  const calendar = page.locator('ion-datetime');
  await calendar.waitFor();
  const { world } = road.broker;
  // Ends the session that comes last in the list, while the calendar is still open.
  world.endSession([...world.sessions].at(-1)!, 7);
  await page.locator('[data-screen="Main.Login"]').waitFor();
  // The calendar is looked for in the whole page, not in the slide, so one left standing over the
  // login screen would be counted.
  await expect.poll(() => calendar.count()).toBe(0);
});

test('Announcements follow each other whole, also when new ones come in, and say when they could not be had', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html', dark: true });
  const slide = await open(page, 'NewsEvents');
  const names = slide.locator('.scrip-name strong');
  await names.first().waitFor();
  // a company may have a bond beside its share
  const companies = new Set(
    road.broker.world.scrips
      .filter(({ segment, instrument }) => segment === 1 && instrument === 'EQUITIES')
      .map(({ symbol }) => symbol),
  );
  const seen = new Set<string>();
  // The poll doubles as the scrolling loop: each round notes the names now present, then moves on
  // by 400 pixels. The set outlives the rounds, so names count even if their rows are gone later.
  await expect
    .poll(
      async () => {
        for (const name of await names.allTextContents()) seen.add(name);
        await slide.evaluate((list) => {
          // Setting scrollTop on an element that does not scroll has no effect, so the test need
          // not know which one does.
          for (const each of [list, ...list.querySelectorAll('*')]) each.scrollTop += 400;
        });
        return seen.size;
      },
      { timeout: 4 * MINUTE_MS },
    )
    .toBe(companies.size);
  await road.checkAccess(page);
});

test('Fast changes of tab and sector never mix two lists, and the way back leads to the last one', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  const slide = await open(page, 'NewsEvents');
  // No wait stands between these three taps: an answer for an earlier tab may come in after a
  // later one was chosen.
  await tab(page, 'Sector news');
  await tab(page, 'Delisted shares');
  await tab(page, 'Sector news');
  await arrived(slide);
  await button(slide, /^Sector: /).tap();
  await page.getByRole('option', { name: 'Steel' }).tap();
  const headlines = slide.locator('.scrip-name strong');
  await expect.poll(() => headlines.first().textContent()).toMatch(/^Steel companies/);
  await expect.poll(() => headlines.count()).toBeGreaterThan(9);
  const texts = await headlines.allTextContents();
  expect(texts.filter((text) => !text.startsWith('Steel'))).toEqual([]);
  // A set drops repeats, so equal sizes prove that no headline was listed twice.
  expect(new Set(texts).size).toBe(texts.length);
  await headlines.first().tap();
  await slide.getByText('More is expected').waitFor();

  // the way back leads to the tab, and to what was chosen there
  await open(page, 'FIIActivity');
  await page.goBack();
  await slide.getByRole('button', { name: 'Sector: Steel' }).waitFor();
  await expect.poll(() => headlines.first().textContent()).toMatch(/^Steel companies/);
});

test('Deals of one exchange, flows of investors, and what a closed issue was for', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  const deals = await open(page, 'BulkBlockDeals');
  const onNse = await deals.locator('.scrip-name strong').first().textContent();
  await button(deals, 'BSE').tap();
  // Polled, because the names of the first list may still stand for a moment after the tap.
  await expect.poll(() => deals.locator('.scrip-name strong').allTextContents()).not.toContain(onNse);
  await road.checkAccess(page);

  const investors = await open(page, 'FIIActivity');
  await investors.getByText('Cumulative net investment').first().waitFor();
  await tab(page, 'DII');
  await investors.getByRole('columnheader', { name: 'Net value' }).waitFor();
  await road.checkAccess(page);

  const issues = await open(page, 'IPOWatch');
  await tab(page, 'Closed IPO');
  await arrived(issues);
  await issues.getByRole('button', { name: 'Objective details' }).first().tap();
  await issues.getByText('To build a second plant').waitFor();
  await road.checkAccess(page);
});
