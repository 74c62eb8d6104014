/*
 * Follows news through the app: headlines on the dashboard, their text in a dialog, sharing,
 * loading on while scrolling, the broker's commentary page by page and the news of a single quote.
 * One test logs in, the others open the app as a guest with stored values. Answers are bent for a
 * single request with behave, and results are judged by the page or by the requests the broker
 * received.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { reply } from '../../practice/types';
import { openRoad } from '../harness';
import { findScrip } from '../orders';
import { lastVisited } from '../visited';

const road = openRoad({ now: '2026-03-10T12:00:00+05:30' });
const KNOWN = { GuestRegister: '1', Walkthrough: '1' };
const SCREENS = '/tests/pages/screens.html';

const part = (page: Page) => page.locator('.screen:not([inert], [hidden]) .slide:not([inert])');
const headlines = (page: Page) => part(page).locator('.scrip-name strong').allInnerTexts();
const dialog = (page: Page) => page.getByRole('dialog');
/**
 * Goes by the queries the server got, so a test can tell that a kind was asked for whatever the
 * list shows at that moment.
 */
const asked = (kind: string) =>
  road.broker.received('GET /accord/*').filter(({ text }) => text.includes(`SubSecId=${kind}`)).length;

async function openMarketNews(page: Page) {
  await page.getByRole('tab', { name: 'News' }).tap();
  await expect.poll(() => headlines(page)).not.toHaveLength(0);
}

test('A headline of the dashboard leads to its text and to a share sheet', async () => {
  const page = await road.open({ stored: KNOWN, phone: { platform: 'ios' } });
  await openMarketNews(page);
  await road.picture(page, 'news-market');
  // the list leaves out the text of the fifth
  await part(page).locator('.scrip-tap').nth(4).tap();
  await dialog(page).getByText('calm').waitFor();
  await road.checkAccess(page, 'news text');
  await road.picture(page, 'news-text');
  await dialog(page).getByRole('button', { name: 'Share' }).tap();
  const shared = () =>
    page.evaluate(() => window.phone.calls.filter(([service]) => service === 'Share').map((call) => call[2]));
  // One tap must make exactly one call to the phone's share service; what was shared is the third
  // element of that call.
  await expect.poll(shared).toHaveLength(1);
  expect(JSON.stringify(await shared())).toContain('Traders expect calm dealings');
  await dialog(page).getByRole('button', { name: 'Close' }).tap();
  await expect.poll(() => dialog(page).count()).toBe(0);
});

test('Who reads for long hears of his account, and goes on reading when his session is renewed', async () => {
  const { configuration } = road.broker.world;
  // On for this login only. The world is shared with the tests that follow, so the flag goes out
  // again as soon as it has served.
  configuration['AUTO_LOGIN_FLAG'] = 'ON';
  const page = await road.logIn();
  delete configuration['AUTO_LOGIN_FLAG'];
  await openMarketNews(page);
  await part(page).locator('.scrip-tap').first().tap();
  await dialog(page).getByText('calm').waitFor();
  // this browser has no sheet to share with
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await dialog(page).getByRole('button', { name: 'Share' }).tap();
  await page.locator('.toast', { hasText: 'Copied' }).waitFor();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain('calm dealings');
  await road.picture(page, 'news-copied');
  road.broker.push('64=907|325=Margins|19=Your account is short');
  await page.locator('.toast', { hasText: 'Margins' }).waitFor();
  // The login may have asked for the profiles already. With the record cleared, the wait below can
  // only be met by the renewed session.
  road.broker.forget();
  road.broker.push('64=109|451=2');
  await road.broker.receives('GetProfileList');
  // The dialog is open before the renewal too, so a check made at once would prove nothing. The
  // pause gives a redraw time to close it.
  await page.waitForTimeout(1000);
  await expect.poll(() => dialog(page).getByText('calm').count()).toBe(1);
});

test('News load on without a double, and those of another kind never stand between them', async () => {
  const page = await road.open({ stored: KNOWN, dark: true });
  await openMarketNews(page);
  await expect
    .poll(async () => {
      // Scrolls the list and everything inside it, so it doesn't matter which element does the
      // scrolling. Each round can bring in more, until the headline numbered 34 is there.
      await part(page).evaluate((list) => {
        for (const each of [list, ...list.querySelectorAll('*')]) each.scrollTop += 900;
      });
      return (await headlines(page)).some((text) => text.endsWith('(34)'));
    })
    .toBe(true);
  const choose = async (name: string) => {
    await part(page)
      .getByRole('button', { name: /^News: / })
      .tap();
    await page.getByRole('option', { name, exact: true }).tap();
  };
  // Holds back the answer for Economy while Closing Bell is chosen, so the older answer comes in
  // after the newer choice.
  road.broker.behave('GET /accord/*', { delay: 700, times: 1 });
  await choose('Economy');
  await choose('Closing Bell');
  await expect.poll(() => asked('42')).toBeGreaterThan(0);
  // Longer than the delay of 700, so the late answer has had its chance to push in before the
  // first headline is read.
  await page.waitForTimeout(900);
  await expect
    .poll(async () => (await headlines(page))[0])
    .toBe('Rupee & bonds steady against the dollar (1)');
  // "Rupee & bonds steady against the dollar (1)" gives 1. A headline without a number gives NaN,
  // which a Set keeps once, so two of those would count as a double as well.
  const numbers = (await headlines(page)).map((text) => Number(/\((\d+)\)$/.exec(text)?.[1]));
  expect(new Set(numbers).size).toBe(numbers.length);
  await road.checkAccess(page, 'market news');
});

test('What the broker writes about the markets, page by page', async () => {
  const page = await road.open({ path: SCREENS, stored: KNOWN });
  const screen = page.locator('[data-screen="Main.ClosingBell"] .screen:not([inert], [hidden])');
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  await page.evaluate(() => window.openScreen('Main.ClosingBell'));
  const first = screen.locator('.scrip').first();
  await first.getByText('Shares of “ABC Industries” in demand').waitFor();
  await first.getByRole('button').tap();
  await first.getByRole('link', { name: 'The whole story' }).waitFor();
  await road.checkAccess(page, 'commentary');
  await road.picture(page, 'news-commentary');
  // Set on the context and not on the page, because the link opens a window of its own that needs
  // the answer too.
  await page.context().route('https://news.example/**', (route) => route.fulfill({ body: 'The story' }));
  // The wait for the new window starts together with the tap; begun afterwards it could miss the
  // event.
  const [outside] = await Promise.all([page.waitForEvent('popup'), first.getByRole('link').tap()]);
  await outside.getByText('The story').waitFor();
  await outside.close();

  // its quotes stand as references too
  const page2 =
    '{&quot;Value&quot;:[{&quot;Date&quot;:&quot;09-Mar-2026&quot;,&quot;Heading&quot;:&quot;R&amp;D pays&quot;}]}';
  // Only the first request for page 2 gets this answer. Its heading must be shown as R&D, with the
  // inner reference resolved too.
  road.broker.behave('GetNewsDetailsForApps', { answer: reply(page2), times: 1 });
  await screen.getByRole('button', { name: 'Next' }).tap();
  await screen.getByText('R&D pays').waitFor();
  await page.getByRole('navigation', { name: 'Main screens' }).getByText('Watch lists').tap();
  await page.locator('[data-screen="Main.WatchList"]').waitFor();
  // Coming back must lead to page 2 again and not to the start; its ordinary answer now brings the
  // entry numbered 9.
  await page.goBack();
  await screen.getByText('(9)').waitFor();
  road.broker.behave('GetNewsDetailsForApps', { answer: 'error', times: 1 });
  await screen.getByRole('button', { name: 'Previous' }).tap();
  await screen.getByRole('button', { name: 'Try again' }).tap();
  await screen.getByText('(8)').waitFor();
  await expect.poll(() => screen.getByRole('button', { name: 'Previous' }).isDisabled()).toBe(true);
  // The full record in order: page 1 on opening, 2 by Next, 2 again on the return, 1 by Previous,
  // which fails, and 1 by the retry. An extra request would show here.
  expect(road.broker.received('GetNewsDetailsForApps').map(({ text }) => text)).toEqual(
    [1, 2, 2, 1, 1].map((number) => `1=QY|2=CLOBEL|3=${number}`),
  );
});

// The three scrips take the same way from the last visited card to the News tab; only the headline
// to expect differs, and for the commodity one of several will do.
test.each([
  { of: 'a company', segment: 1, symbol: 'ABCIND', headline: /results of the quarter/ },
  { of: 'a commodity', segment: 5, symbol: 'GOLD', headline: /Markets open|Rains|Rupee|Refiners/ },
  { of: 'a currency', segment: 13, symbol: 'USDINR', headline: /\(1\)/ },
])('The quote of $of has its news', async ({ segment, symbol, headline }) => {
  const scrip = findScrip(road.broker.world, { segment, symbol });
  const page = await road.open({ stored: { ...KNOWN, LastVisited: lastVisited(scrip) } });
  // no server has told a guest the time, and by the clock of this machine his contract may be over
  await page.clock.setFixedTime(road.broker.world.now());
  // The page had already started by the clock of the machine; loading it again lets the app begin
  // with the time of the practice world.
  await page.reload();
  const visited = page.locator('.card', { has: page.getByRole('heading', { name: 'Last visited' }) });
  const row = visited.locator('.scrip', { hasText: symbol });
  await row.locator('.scrip-line').tap();
  await row.getByRole('button', { name: 'Quote', exact: true }).tap();
  await page.locator('[data-screen="Main.QuoteDetails"]').waitFor();
  await page.locator('.screen:not([inert], [hidden])').getByRole('tab', { name: 'News' }).tap();
  await part(page).getByText(headline).first().tap();
  await dialog(page).getByText('calm').waitFor();
});
