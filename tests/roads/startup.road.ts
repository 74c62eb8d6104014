/*
 * Runs the start of the application in a browser against the practice broker and checks which
 * requests go out, what stays in localStorage and which screen or notice the client ends on. The
 * tests share one road and its broker: a test sets the broker's behaviour or the stored values
 * first, then opens or reloads the page, waits until a screen is usable, and compares the calls
 * that were recorded. Where a test makes two starts, the recorded calls are dropped in between, so
 * that the comparison sees the later start alone.
 */
import { readdirSync, readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';
import { reply } from '../../practice/types';
import { openRoad } from '../harness';

const road = openRoad();

/**
 * The lists that a start fetches and keeps. Tests filter the recorded calls by these names, so
 * that other requests, such as those of the first screen, do not disturb the comparison.
 */
const MASTERS = [
  'GetAppsMenu',
  'LoadApplicationConfigurationForApps',
  'LoadDefaultExchanges',
  'LoadMessageMasterForApps',
];

/**
 * As the answer to CheckUdID this leads a fresh device to the quick tour instead of the sign-up.
 */
const KNOWN = reply('true|R');

/**
 * Reads the calls anew each time and keeps duplicates, so it can be polled and also shows a
 * request that was sent twice.
 */
const asked = () => road.broker.received().map((call) => call.method);
/**
 * The key is handed over as an argument because the inner function runs in the browser, where
 * variables of the test do not exist. A key that is not set gives null.
 */
const stored = (page: Page, key: string) => page.evaluate((name) => localStorage.getItem(name), key);

/** A screen with something on it, and nothing in front of it. */
async function usable(page: Page, name: string): Promise<void> {
  // Without first() a screen with several matching elements would break the wait, as a locator has
  // to resolve to one element there.
  await page
    .locator(`[data-screen="Main.${name}"] .screen:not([hidden]) :is(ion-content, slide-box)`)
    .first()
    .waitFor();
  // Polled, because these layers may leave later than the content arrives. A start that ends in a
  // dialog fails here, even if a screen lies ready behind it.
  await expect.poll(() => page.locator('.splash, .popup, .loader').count()).toBe(0);
}

/**
 * Lets the running animations of the layers end before the picture is taken, so that no screen is
 * caught halfway. An animation that is cancelled meanwhile rejects its promise and fails the test.
 */
async function picture(page: Page, name: string): Promise<void> {
  // not those of the splash, one of which waits for 15 seconds
  await page.evaluate(() =>
    Promise.all(
      [...document.querySelectorAll('.layers')].flatMap((layers) =>
        layers.getAnimations({ subtree: true }).map((animation) => animation.finished),
      ),
    ),
  );
  await road.picture(page, name);
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

test('A device that nobody knows signs up first, also at its next start', async () => {
  const page = await road.open();
  await usable(page, 'GuestAccount');
  // Both sides are sorted because the requests may arrive in any order. Six are compared: the two
  // checks and the four masters; whatever follows them is left out.
  expect(asked().slice(0, 6).sort()).toEqual(['CheckUdID', 'GetModuleVersionInfoForApps', ...MASTERS].sort());
  expect(road.broker.received('GetAppsMenu')[0]!.text).toBe('67=|396=|4=|397=|5031=1|');
  expect(road.broker.received('LoadDefaultExchanges')[0]!.text).toBe('5015=TESSVALINT|');
  expect(road.broker.received('CheckUdID')[0]!.text).toBe('DXCPU3056');
  // Nothing is kept about a registration yet, which is why the reload has to end at the sign-up
  // again.
  expect(await stored(page, 'GuestRegister')).toBeNull();
  await page.reload();
  await usable(page, 'GuestAccount');
});

test('A known device sees the quick tour once and starts from its caches afterwards', async () => {
  road.broker.behave('CheckUdID', { answer: KNOWN });
  const page = await road.open();
  await usable(page, 'QuickTour');
  road.broker.forget();

  // The second start waits for one answer only.
  road.broker.behave('CheckUdID', { answer: 'none' });
  // CheckUdID gets no answer from here on, so reaching the market proves that this start does not
  // depend on it.
  await page.reload();
  await usable(page, 'MarketMain');
  await road.broker.receives('GetModuleVersionInfoForApps');
  // Checked only after the version request has arrived; any earlier, a missing call could simply
  // be one that had not been sent yet.
  for (const method of MASTERS) expect(asked()).not.toContain(method);
});

test('A new version of one list fetches that list alone', async () => {
  // These two values skip the sign-up and the quick tour, so the start goes straight to the
  // market. With GuestRegister alone it would stop at the tour.
  const page = await road.open({ stored: { GuestRegister: '1', Walkthrough: '1' } });
  await usable(page, 'MarketMain');
  road.broker.forget();
  // Changing a text in the broker's world gives the message list a new version, while the other
  // three lists keep theirs and come from the cache.
  road.broker.world.texts['TSVK3'] = 'Who are you?';
  await page.reload();
  await usable(page, 'MarketMain');
  await road.broker.receives('LoadMessageMasterForApps');
  expect(asked().filter((method) => MASTERS.includes(method))).toEqual(['LoadMessageMasterForApps']);
});

test('A master that cannot be loaded is asked for again, alone', async () => {
  // The returned function ends this behaviour again; it is called before Retry, so that the second
  // attempt can succeed.
  const works = road.broker.behave('LoadMessageMasterForApps', { answer: 'error' });
  const page = await road.open({ dark: true });
  await page.getByText("Our servers can't be reached").waitFor();
  await picture(page, 'start-failed-dark');
  works();
  // Drops the calls of the failed attempt. What remains is what Retry sends, and the three lists
  // that did arrive must not be among it.
  road.broker.forget();
  await button(page, 'Retry').click();
  await usable(page, 'GuestAccount');
  expect(asked().filter((method) => MASTERS.includes(method))).toEqual(['LoadMessageMasterForApps']);
});

test('A server that is gone gets one dialog, and Exit never leaves an empty page', async () => {
  road.broker.behave('*', { answer: 'cut' });
  const page = await road.open();
  await page.getByText("Our servers can't be reached").waitFor();
  // All five requests must have gone out before the dialogs are counted; otherwise a second dialog
  // could still be on its way.
  await expect.poll(asked).toEqual(expect.arrayContaining([...MASTERS, 'CheckUdID']));
  expect(await page.locator('.popup').count()).toBe(1);
  await picture(page, 'start-failed');
  await button(page, 'Exit').click();
  await button(page, 'Retry').waitFor();
  road.broker.behaveWell();
  await button(page, 'Retry').click();
  await usable(page, 'GuestAccount');
  // The versions were asked for again as well, so that the next start can use what this one kept.
  expect(await stored(page, 'MENUINFOVER')).toMatch(/./);
});

test('Whoever waits too long for a silent server can start anew', async () => {
  road.broker.behave('*', { answer: 'none' });
  const page = await road.open();
  // The button is in the page from the start but hidden, so this checks its visibility and not its
  // presence.
  expect(await button(page, 'Try again').isVisible()).toBe(false);
  // The button waits for 15 seconds.
  await page.evaluate(() => {
    // finish() moves an animation to its end at once, its delay included, so the test need not
    // wait. It would throw for an animation that repeats without end.
    for (const animation of document.getAnimations()) animation.finish();
  });
  road.broker.behaveWell();
  await button(page, 'Try again').click();
  await usable(page, 'GuestAccount');
});

test('Caches that cannot be read, or hold something else, are fetched anew', async () => {
  const page = await road.open({ stored: { GuestRegister: '1', Walkthrough: '1' } });
  await usable(page, 'MarketMain');
  // Three kinds of damage: text that breaks off and cannot be parsed, a list with null in it, and
  // an object where a list belongs. Only the first is expected in the log; for the others /^$/
  // demands that no error was reported at all.
  for (const [damaged, log] of [
    ['[{"Key":', /Logged: .*APPINFO/],
    ['[null]', /^$/],
    ['{"Key":1}', /^$/],
  ] as const) {
    await page.evaluate(
      ([keys, value]) => {
        for (const key of keys) localStorage.setItem(key, value);
      },
      [['APPINFO', 'MSGINFO', 'MENUINFO', 'EXCHINFO', 'Preferences'], damaged] as const,
    );
    road.broker.forget();
    await page.reload();
    await usable(page, 'MarketMain');
    expect(asked()).toEqual(expect.arrayContaining(MASTERS));
    // the last one that is read
    if (!log.test('')) await road.broker.receives('LogError', ({ text }) => text.includes('"Preferences"'));
    expect(road.takeErrors().join()).toMatch(log);
  }
});

test('A kept menu that leads nowhere is fetched again where the client tries again', async () => {
  // Builds a kept menu that is well formed and differs only in the controller of its first screen,
  // so reading it succeeds and the failure comes later, when that screen is to be opened.
  const menu = (controller: string) =>
    JSON.stringify([
      { sMenuName: 'Main', nAbstract: '1', nCacheView: '1', sTemplateURL: 'Menu', sController: 'AppCtrl' },
      { sMenuName: 'Main.MarketMain', sTemplateURL: 'MarketMain', sController: controller },
    ]);
  const page = await road.open({
    stored: { GuestRegister: '1', Walkthrough: '1', MENUINFO: menu('HomeCtrl'), MENUINFOVER: 'old' },
  });
  await page.getByText("Our servers can't be reached").waitFor();
  await button(page, 'Retry').click();
  await usable(page, 'MarketMain');
  await page.getByRole('navigation').getByRole('button', { name: 'Watch lists' }).tap();
  await usable(page, 'WatchList');
});

test('One word in the place of the menu costs one more try, and no later start', async () => {
  // Only the first request gets this answer; the one after Retry reaches the real menu.
  road.broker.behave('GetAppsMenu', { answer: reply('The menu is not available now'), times: 1 });
  const page = await road.open();
  await page.getByText("Our servers can't be reached").waitFor();
  await button(page, 'Retry').click();
  await usable(page, 'GuestAccount');
});

test('Lists wait three seconds for versions that do not come, and are asked for again at the next start', async () => {
  road.broker.behave('GetModuleVersionInfoForApps', { answer: 'none' });
  const page = await road.open();
  await usable(page, 'GuestAccount');
  road.broker.behaveWell();
  road.broker.forget();
  await page.reload();
  await usable(page, 'GuestAccount');
  expect(asked()).toEqual(expect.arrayContaining(MASTERS));
  // The first start had no versions to keep. Once the second has both lists and versions, a
  // version must be stored.
  expect(await stored(page, 'MENUINFOVER')).toMatch(/./);
});

test('A lost style sheet leaves the client with words and a button, and no bare page', async () => {
  const context = (await road.open()).context();
  // The first page only supplies the browser context. The route has to be set before the page
  // loads anything, hence a second, still empty page.
  const page = await context.newPage();
  await page.route(/assets\/start.*\.css/, (route) => route.abort());
  await page.goto('/');
  await page.getByText('The application could not be loaded.').waitFor();
  await picture(page, 'start-bare');
  // Without this the new attempt would lose its style sheet again.
  await page.unroute(/assets\/start.*\.css/);
  await button(page, 'Try again').click();
  await usable(page, 'GuestAccount');
});

/** Older engines refuse the whole file, or break off where it is called. */
const TOO_NEW = /\(\?<[=!]|\bstatic ?\{|\b(withResolvers|groupBy|canParse|fromAsync)\(/;

test('The oldest iPhone that the project lets in understands every file', () => {
  const assets = `${inject('site')}/assets`;
  const files = readdirSync(assets).filter((name) => name.endsWith('.js'));
  const refused = files.filter((name) => TOO_NEW.test(readFileSync(`${assets}/${name}`, 'utf8')));
  // Comparing names instead of a count lets a failure show which files are refused. The second
  // value keeps the test from passing on a folder without scripts.
  expect([refused, files.length > 0]).toEqual([[], true]);
});

test('A browser that is too old for the application says that it could not be loaded', async () => {
  // Starts on a plain picture, so that the route is in place before the application is loaded for
  // the first time.
  const page = await road.open({ path: '/icon.svg' });
  const body = 'const tooNew = #;';
  await page.route(/assets\/start.*\.js/, (route) => route.fulfill({ contentType: 'text/javascript', body }));
  await page.goto('/');
  await page.getByText('The application could not be loaded.').waitFor();
  expect(road.takeErrors()).toEqual([expect.stringContaining('SyntaxError')]);
});

test('A full storage only costs the caches', async () => {
  const page = await road.open({ stored: { GuestRegister: '1', Walkthrough: '1' } });
  await usable(page, 'MarketMain');
  await page.evaluate(() => {
    for (const key of Object.keys(localStorage)) if (key.includes('INFO')) localStorage.removeItem(key);
    // Fills the storage with ever smaller pieces, from 4194304 characters down to 1, each size
    // until setItem throws. In the end not even a single character fits under a new key.
    for (let size = 2 ** 22; size >= 1; size /= 2) {
      try {
        for (let part = 0; ; part++) localStorage.setItem(`filler-${size}-${part}`, 'x'.repeat(size));
      } catch {
        // less fits
      }
    }
  });
  await page.reload();
  await usable(page, 'MarketMain');
  expect(await stored(page, 'APPINFO')).toBeNull();
  await road.broker.receives('LogError');
  expect(road.takeErrors().join()).toMatch(/quota/i);
});

test('A menu record that cannot be a screen costs only itself', async () => {
  const { menu } = road.broker.world;
  const template = menu.find((entry) => entry.state === 'Main.WatchList')!;
  // Puts a second record for the market in front of the real one. The record pushed below names
  // "constructor" as its controller, a property that plain objects inherit, so a careless lookup
  // would find something there.
  menu.unshift({ ...template, state: 'Main.MarketMain' });
  menu.push({ ...template, state: 'Main.Odd', name: 'Odd one', controller: 'constructor' });
  const page = await road.open({ stored: { GuestRegister: '1', Walkthrough: '1' } });
  await usable(page, 'MarketMain');
  await button(page, 'Menu').click();
  await page.getByRole('dialog', { name: 'Menu' }).getByText('Odd one').click();
  await usable(page, 'MarketMain');
  // The world outlives this test, so both records are taken out again.
  menu.shift();
  menu.pop();
  await road.broker.receives('LogError');
  expect(road.takeErrors()).toEqual([expect.stringContaining('Second screen Main.MarketMain')]);
});

test('The menu may name templates by their files, or by names that this version does not know', async () => {
  // Asks the broker for its own menu text first, so that only the template names differ from a
  // normal answer.
  const asked = await fetch(`${road.broker.address}/TessvalJSONWCF.svc/GetAppsMenu`, {
    method: 'POST',
    body: JSON.stringify({ strRequest: '' }),
  });
  const { ResponseString: records } = (await asked.json()) as { ResponseString: string };
  const renamed = records
    .replace('$Menu$AppCtrl$', '$SideMenu$AppCtrl$')
    .replace('$WatchList$WatchListCtrl$', '$templates/WatchList.html$WatchListCtrl$')
    .replace('$MarketMain$MarketMainCtrl$', '$templates/Home.html$MarketMainCtrl$');
  road.broker.behave('GetAppsMenu', { answer: reply(renamed) });
  const page = await road.open({ stored: { GuestRegister: '1', Walkthrough: '1' } });
  await page.getByRole('heading', { name: 'Markets', exact: true }).waitFor();
  await page.getByRole('navigation').getByRole('button', { name: 'Watch lists' }).tap();
  await page.getByRole('heading', { name: 'Watch list', exact: true }).waitFor();
  // one line each, however often they are opened
  await expect.poll(() => road.broker.received('LogError').length).toBe(2);
  // Keeps the template's name from each line; a line of another kind becomes undefined and fails
  // the comparison.
  const errors = road.takeErrors().map((line) => /No template (\w+)/.exec(line)?.[1]);
  expect(errors.sort()).toEqual(['Home', 'SideMenu']);
});

test('A phone without a network waits for it, whoever notices first', async () => {
  const page = await road.open({
    phone: { platform: 'android', answers: { 'Network.getStatus': { connected: false } } },
    stored: { GuestRegister: '1', Walkthrough: '1' },
  });
  const notice = page.getByText('No internet connection.');
  await notice.waitFor();
  await picture(page, 'start-offline');
  await button(page, 'Retry').click();
  await notice.waitFor();
  // Neither the start nor Retry may send anything while the phone reports no connection.
  expect(asked()).toEqual([]);
  await page.evaluate(() => window.phone.tell('Network', 'networkStatusChange', { connected: true }));
  await usable(page, 'MarketMain');
  // Exactly one request for versions shows that the start went on once, and not once for each
  // notice.
  expect(asked().filter((method) => method === 'GetModuleVersionInfoForApps')).toHaveLength(1);
});

test('A phone that loses its network during the start goes on when it is back', async () => {
  road.broker.behave('LoadMessageMasterForApps', { answer: 'cut' });
  // Holds the request open until breakOff is called, so that the phone reports the lost network
  // before the request fails. Both events together may show one dialog only.
  const breakOff = road.broker.hold('LoadMessageMasterForApps', { answer: 'cut' });
  const page = await road.open({ phone: { platform: 'android' }, stored: { GuestRegister: '1' } });
  const network = (connected: boolean) =>
    page.evaluate((data) => window.phone.tell('Network', 'networkStatusChange', data), { connected });
  await road.broker.receives('LoadMessageMasterForApps');
  await network(false);
  breakOff();
  await page.getByText('Check your connection and try again.').waitFor();
  expect(await page.locator('.popup').count()).toBe(1);
  road.broker.behaveWell();
  await network(true);
  await usable(page, 'QuickTour');
});
