/*
 * These tests check the frame around the screens: menu, bottom strip, way back, loading of code,
 * offers of a new version, quick tour and layout in several sizes. A test opens a page as guest or
 * client, moves by taps or by events of a simulated phone, and waits for the next screen by its
 * data-screen name. What the application hands to the system is read from the calls recorded in
 * `window.phone`. Menu and configuration belong to the broker's world, so tests change them before
 * the page opens.
 */
import type { Locator, Page } from 'playwright-core';
import { afterEach, describe, expect, test } from 'vitest';
import { openRoad, type View } from '../harness';

const road = openRoad({ now: '2026-03-10T10:00:00+05:30' });
/**
 * With both entries stored the application starts at the market. Without "Walkthrough" it starts
 * with the quick tour, which the tour tests rely on.
 */
const KNOWN = { GuestRegister: '1', Walkthrough: '1' };
const PHONE: View = { phone: { platform: 'android' }, stored: KNOWN };

afterEach(() => {
  const { world } = road.broker;
  // The loop runs over a copy, so it does not matter if ending a session removes it from the
  // collection.
  for (const session of [...world.sessions]) world.endSession(session);
});

/**
 * A screen that was left may stay in the page as inert; this finds the one that can be used.
 */
const shown = (page: Page) => page.locator('.screen:not([inert])');
const button = (page: Page | Locator, name: string) => page.getByRole('button', { name, exact: true });
const strip = (page: Page) => page.getByRole('navigation', { name: 'Main screens' });

/**
 * This waits for the named screen to be visible but does not ask whether it is inert. Tests that
 * act inside a screen narrow it down with `shown`.
 */
async function until(page: Page, screen: string): Promise<void> {
  await page.locator(`[data-screen="Main.${screen}"]`).waitFor();
}

const picture = (page: Page, name: string) => road.picture(page, `shell-${name}`);

/** What the application hands to the system: its dialler, mail and store. */
const opened = (page: Page) =>
  page.evaluate(() =>
    window.phone.calls
      .filter(([service]) => service === 'AppLauncher')
      .map(([, , options]) => (options as { url: string }).url),
  );

test('A guest who wants a screen for clients gets it after his login', async () => {
  const page = await road.open({ stored: KNOWN, width: 768, height: 1024 });
  await until(page, 'MarketMain');
  const menu = page.getByRole('navigation');
  await menu.getByRole('button', { name: 'Trading' }).tap();
  await menu.getByRole('button', { name: 'Trade book' }).tap();
  await until(page, 'Login');
  await road.enterLogin(page);
  await until(page, 'TradeBook');
  await menu.getByText('Asha Rao').waitFor();
  // The mark stands on the group "Trading" and not on "Trade book", the entry within it that was
  // tapped.
  await expect.poll(() => menu.locator('.here').innerText()).toBe('Trading');
  await picture(page, 'tablet-upright');
});

test('What the menu opens past a login has its button, and what that screen opens leads back', async () => {
  const page = await road.open({ stored: KNOWN });
  await until(page, 'MarketMain');
  await strip(page).getByText('Portfolio').tap();
  await until(page, 'Login');
  await road.enterLogin(page);
  await until(page, 'MyPortfolio');
  // The login in between must not count as a step: the portfolio was opened from the strip and so
  // has "Menu", while "Funds view", opened from within it, has "Back".
  await button(shown(page), 'Menu').waitFor();
  await button(shown(page), 'Funds view').tap();
  await until(page, 'FundsView');
  await button(shown(page), 'Back').tap();
  await until(page, 'MyPortfolio');
  await button(shown(page), 'Menu').waitFor();
});

test('The strip leads between the main screens and opens all others', async () => {
  const page = await road.open({ stored: KNOWN });
  await until(page, 'MarketMain');
  await expect.poll(() => strip(page).locator('[aria-current]').innerText()).toBe('Markets');
  await strip(page).getByText('Watch lists').tap();
  await until(page, 'WatchList');
  await strip(page).getByText('More').tap();
  const all = page.getByRole('dialog', { name: 'All screens' });
  await all.getByText('Exchange timings').tap();
  await until(page, 'ExchangeTime');
  await all.waitFor({ state: 'hidden' });
  // what the menu has opened leads on to the menu
  await button(shown(page), 'Menu').waitFor();

  // This plays a swipe upwards over the strip, from 820 to 700, which must open the list of all
  // screens just as "More" does. The end is given in changedTouches because a lifted finger is no
  // longer among the touches.
  await strip(page).evaluate((target) => {
    const touch = (clientY: number) => [new Touch({ identifier: 1, target, clientX: 200, clientY })];
    target.dispatchEvent(new TouchEvent('touchstart', { touches: touch(820) }));
    target.dispatchEvent(new TouchEvent('touchend', { changedTouches: touch(700) }));
  });
  await all.getByText('Branch locator').scrollIntoViewIfNeeded();
  // Even with the list scrolled to a late entry, the top of "Close" may not lie above the top of
  // the dialog. With the dialog at 100 and the button at 108 it is in sight; at 60 it would have
  // scrolled away.
  const isInSight = async () => (await button(all, 'Close').boundingBox())!.y >= (await all.boundingBox())!.y;
  await expect.poll(isInSight).toBe(true);
  await all.getByText('Branch locator').tap();
  await until(page, 'BranchLocator');
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
});

test('Main screens without room at the bottom stand under "More"', async () => {
  const { menu } = road.broker.world;
  const more = menu.filter(({ name }) =>
    ['Offers', 'Savings', 'Preferences', 'eDIS authentication'].includes(name),
  );
  // The four entries are raised to main screens with the sequences 5 to 8, which gives the strip
  // more than narrow widths can hold.
  more.forEach((entry, place) => {
    Object.assign(entry, { level: 0, sequence: 5 + place });
  });
  for (const width of [320, 390, 600]) {
    const page = await road.open({ stored: KNOWN, width });
    await until(page, 'MarketMain');
    const entries = strip(page).locator('div > button');
    const left = () => entries.evaluateAll((all: HTMLElement[]) => all.filter((entry) => entry.inert).length);
    // Entries without room are inert, not removed. The strip may need a moment to find out how
    // many fit, hence the poll; at 600 no entry has to give way.
    if (width < 600) await expect.poll(left).toBeGreaterThan(0);
    // The strip has eight entries here. If three are inert, five remain, and the check below
    // expects exactly five times true.
    const shown = 8 - (await left());
    const whole = await entries.evaluateAll((all: HTMLElement[]) =>
      all
        .filter((entry) => !entry.inert)
        .map((entry) => {
          const label = entry.querySelector('span')!;
          // An entry counts as whole if it is at least 44 pixels wide and its label is not cut
          // off: text wider than its box would make scrollWidth exceed clientWidth.
          return entry.clientWidth >= 44 && label.scrollWidth <= label.clientWidth;
        }),
    );
    expect(whole).toEqual(Array(shown).fill(true));
    await picture(page, `strip-${width}`);
    await strip(page).getByText('More').tap();
    const all = page.getByRole('dialog', { name: 'All screens' });
    await all.getByText('Preferences').waitFor();
    if (width < 600) await picture(page, `strip-${width}-more`);
  }
  // The entries are shared with later tests and give up their raised place here.
  for (const entry of more) Object.assign(entry, { level: undefined, sequence: undefined });
});

test('What is no screen is done at once', async () => {
  const page = await road.open(PHONE);
  await until(page, 'MarketMain');
  for (const name of [
    'Call us',
    'Technical care',
    'Send feedback',
    'Rate this application',
    'Share this application',
  ]) {
    // None of these five opens a screen, so each round starts again from the strip of the same
    // page.
    await strip(page).getByText('More').tap();
    const all = page.getByRole('dialog', { name: 'All screens' });
    // for who has no application that calls or writes
    await all.getByText('feedback@broker.test').scrollIntoViewIfNeeded();
    if (name === 'Call us') await road.picture(page, 'contacts');
    await all.getByText(name).tap();
  }
  // Five entries are tapped but only four go through the launcher; sharing uses a service of its
  // own and is looked up separately below. The addresses come in the order of the taps.
  await expect.poll(() => opened(page)).toHaveLength(4);
  const [call, technical, mail, store] = await opened(page);
  expect([call, technical, store]).toEqual([
    'tel:1800 000 111',
    'tel:1800 000 0001',
    'market://details?id=com.broker.trading&utm_source=android',
  ]);
  // Reading the subject through URL decodes it, so the pattern can be written in plain text. It
  // ends in "Guest" because nobody has logged in.
  const subject = new URL(mail!).searchParams.get('subject');
  expect(subject).toMatch(/ - Android version:8\.1\.0 -App Version:2\.1\.0 - Feedback - User:Guest$/);
  await expect
    .poll(() => page.evaluate(() => window.phone.calls.find(([service]) => service === 'Share')?.[2]))
    .toMatchObject({ text: expect.stringContaining('id=com.broker.trading&utm_source') });
});

test('A menu offers what the device can do, and its screen about the network says how things are', async () => {
  const network = road.broker.world.menu.find(({ state }) => state === 'Main.Network')!;
  // The entry is made visible under another name before the page opens, because the menu is to
  // show what the broker sends.
  Object.assign(network, { shown: true, name: 'Connection' });
  const page = await road.open({ stored: KNOWN });
  await until(page, 'MarketMain');
  await strip(page).getByText('More').tap();
  const all = page.getByRole('dialog', { name: 'All screens' });
  await all.getByText('Rate this application').waitFor();
  // This page is opened without a phone. "Rate this application" has been waited for, so the menu
  // is filled and the missing entry is truly absent.
  expect(await all.getByText('Share this application').count()).toBe(0);
  await all.getByText('Connection').tap();
  await page.getByText('You are connected to the internet').waitFor();
  await picture(page, 'network');
  // The whole context goes offline while the screen stays open; its text has to follow both ways
  // without being opened again.
  await page.context().setOffline(true);
  await page.getByText('There is no connection to the internet').waitFor();
  await page.context().setOffline(false);
  await page.getByText('You are connected to the internet').waitFor();
  await strip(page).getByText('Markets').tap();
  await until(page, 'MarketMain');
  network.shown = false;
});

test('The back key leads back, and from the first screen out of the application', async () => {
  const page = await road.open(PHONE);
  await until(page, 'MarketMain');
  // The system's back key reaches the application as an event of the phone, not as a step in the
  // browser's history.
  const back = () => page.evaluate(() => window.phone.tell('App', 'backButton', {}));
  await strip(page).getByText('Watch lists').tap();
  await until(page, 'WatchList');
  await back();
  await until(page, 'MarketMain');
  // On the market nothing is left to go back to, so the second press asks. Only after "Yes" may
  // `exitApp` be the last call to the phone.
  await back();
  await page.getByText('Are you sure you want to exit the application?').waitFor();
  await button(page, 'Yes').tap();
  await expect.poll(() => page.evaluate(() => window.phone.calls.at(-1)?.[1])).toBe('exitApp');
});

test('The way back leads to the index that was shown, and to an order as it was left', async () => {
  // At this width the menu stands beside the screens and stays in reach while the test moves from
  // one to the next.
  const page = await road.logIn({ ...PHONE, width: 834, height: 1112 });
  const menu = page.getByRole('navigation');
  const back = () => page.evaluate(() => window.phone.tell('App', 'backButton', {}));
  // Several screens may be in the page at once, so the active one is sought by name as well.
  const screen = (name: string) => page.locator(`[data-screen="Main.${name}"] .screen:not([inert])`);
  const market = screen('MarketMain');
  await market.getByRole('tab', { name: 'Market' }).tap();
  await market.getByRole('button', { name: /^Nifty IT/ }).tap();
  await screen('Index').getByText('NOVASOFT').waitFor();
  await menu.getByRole('button', { name: 'Watch lists' }).tap();
  const row = screen('WatchList').locator('.scrip', { hasText: 'XYZPOWER' });
  await row.locator('.scrip-line').tap();
  await row.getByRole('button', { name: 'Buy' }).tap();
  const order = screen('OrderEntry');
  // The quantity is what the way back has to preserve: the button reading "Buy 7 XYZPOWER" proves
  // that the form was not started afresh.
  await order.getByLabel('Quantity', { exact: true }).fill('7');
  await menu.getByRole('button', { name: 'Portfolio' }).tap();
  await until(page, 'MyPortfolio');

  // The three presses undo the path in reverse: from portfolio to order, to watch list, to the
  // index that was chosen before.
  await back();
  await order.getByRole('button', { name: 'Buy 7 XYZPOWER' }).waitFor();
  await back();
  await until(page, 'WatchList');
  await back();
  await screen('Index').getByRole('button', { name: 'Nifty IT' }).waitFor();
});

test('In a browser, too, the way back leads to the screen before, and ends no session', async () => {
  const page = await road.logIn();
  await strip(page).getByText('Watch lists').tap();
  await until(page, 'WatchList');
  // Here the browser's own history is used. The first step leads to the market; the second has to
  // close the open list of screens.
  await page.goBack();
  await until(page, 'MarketMain');
  await strip(page).getByText('More').tap();
  await page.getByRole('dialog', { name: 'All screens' }).waitFor();
  await page.goBack();
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
});

test('A screen that cannot be loaded is tried again, and one that takes long is seen to come', async () => {
  const page = await road.open({ stored: KNOWN });
  await until(page, 'MarketMain');
  const open = async () => {
    await strip(page).getByText('More').tap();
    await page.getByRole('dialog', { name: 'All screens' }).getByText('Fair value of futures').tap();
  };
  // Only the code of the calculators is touched, so the rest of the application keeps working
  // while this screen fails.
  const code = /\/calculators.*\.js/;
  await page.route(code, (route) => route.abort());
  await open();
  await page.getByText('This screen could not be loaded. Try again.').waitFor();
  // The report to the broker is awaited first, so the failure has been noticed by the time the
  // errors are taken.
  await road.broker.receives('LogError');
  expect(road.takeErrors()).not.toEqual([]);

  // The failing rule has to go before the slow one is set, so that the second attempt is delayed
  // and not aborted.
  await page.unroute(code);
  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    // The promise runs its function at once, so `answer` already releases the request when `open`
    // is called below.
    answer = resolve;
  });
  await page.route(code, async (route) => {
    await answered;
    await route.continue();
  });
  await open();
  const isBusy = () => page.locator('.ground').getAttribute('aria-busy');
  // While the code is held back the ground must say that it is busy, and once the screen is there
  // it must stop saying so.
  await expect.poll(isBusy).toBe('true');
  answer();
  await until(page, 'FairValueCal');
  await expect.poll(isBusy).toBe('false');
});

test('What a tap loads is seen to come, opens once, and only where it was asked for', async () => {
  const code = /\/alerts-.*\.js/;
  // Each call logs in on a page of its own and holds its own request for the code. It returns
  // while the alert is still loading, so the caller decides what happens before the release.
  const openList = async () => {
    const page = await road.logIn({ stored: KNOWN });
    await strip(page).getByText('Watch lists').tap();
    await until(page, 'WatchList');
    const row = shown(page).locator('.scrip', { hasText: 'ABCIND' });
    await row.locator('.scrip-line').tap();
    let answer = () => {};
    const answered = new Promise<void>((resolve) => {
      answer = resolve;
    });
    await page.route(code, async (route) => {
      await answered;
      await route.continue();
    });
    await button(row, 'Set an alert').tap();
    // Without this wait the test could go on before the tap has started to load anything.
    await page.locator('.ground[aria-busy="true"]').waitFor();
    return { page, answer, bell: button(row, 'Set an alert') };
  };
  const left = await openList();
  await strip(left.page).getByText('Portfolio').tap();
  await until(left.page, 'MyPortfolio');
  left.answer();
  // The code must have had time to arrive; counting at once would find no popup even if one were
  // about to open over the portfolio.
  await left.page.waitForLoadState('networkidle');
  expect(await left.page.locator('.popup').count()).toBe(0);

  const { page, answer, bell } = await openList();
  // The second tap falls into the same wait. Both are answered by one release, and still only one
  // dialog may open.
  await bell.tap();
  answer();
  await page.getByRole('dialog', { name: 'Add alert' }).waitFor();
  await page.waitForLoadState('networkidle');
  expect(await page.locator('.popup').count()).toBe(1);
});

test('Whoever meets files of a version that is gone is asked to load the application anew', async () => {
  const page = await road.logIn({ stored: KNOWN });
  await until(page, 'MarketMain');
  const code = /\/assets\//;
  // Every file under assets is answered with 404, as after files have been replaced on the server.
  await page.route(code, (route) => route.fulfill({ status: 404 }));
  const open = async () => {
    await strip(page).getByText('More').tap();
    await page.getByRole('dialog', { name: 'All screens' }).getByText('Fair value of futures').tap();
  };
  await open();
  await page.getByText('This screen could not be loaded. Try again.').waitFor();
  // The first failure only offers another try; it is the second one that brings the question
  // whether to load anew.
  await open();
  const question = page.getByRole('alertdialog', { name: 'Load the application anew?' });
  await question.getByText('You will have to log in again. What you have entered is lost.').waitFor();
  await picture(page, 'load-anew');
  // The rule must be lifted before the tap, or the fresh load would meet the same 404 answers.
  await page.unroute(code);
  await button(question, 'Load anew').tap();
  await until(page, 'MarketMain');
  // The "Log in" button shows that the client is a guest again, as the question had warned.
  await button(page, 'Log in').first().waitFor();
  road.takeErrors();
});

test('A newer version is offered, or insisted on', async () => {
  const { configuration } = road.broker.world;
  const before = { ...configuration };
  // The simulated phone reports 2.1.0, as the subject of the feedback shows, so 2.1.10 counts as
  // newer.
  configuration['CLRA_ANDROID_APPVERSION'] = '2.1.10';
  const offered = await road.open(PHONE);
  await offered.getByText('A newer version of the application is available.').waitFor();
  await picture(offered, 'update');
  await button(offered, 'Later').tap();
  await expect.poll(() => offered.locator('.popup').count()).toBe(0);

  // With the force mode set as well, a second page has to insist: no "Later", and neither the tap
  // on "Update now" nor the back key removes the question.
  configuration['CLRA_APPVERSION_FORCEMODE'] = '1';
  const forced = await road.open(PHONE);
  await button(forced, 'Update now').tap();
  await forced.evaluate(() => window.phone.tell('App', 'backButton', {}));
  expect(await button(forced, 'Update now').isVisible()).toBe(true);
  expect(await button(forced, 'Later').count()).toBe(0);
  // The tap must have opened one address, while the question remains for whoever returns without
  // the update.
  await expect.poll(() => opened(forced)).toHaveLength(1);
  Object.assign(configuration, before);
});

test('Whoever closes the page about savings goes on to the fund partner', async () => {
  const page = await road.logIn({ stored: KNOWN });
  await until(page, 'MarketMain');
  // The first request fails, so the page is also checked for its "Try again" before its contents
  // appear.
  road.broker.behave('GetBigSavingInfo', { answer: 'error', times: 1 });
  await strip(page).getByText('More').tap();
  await page.getByRole('dialog', { name: 'All screens' }).getByText('Savings').tap();
  await button(page, 'Try again').tap();
  await page.getByRole('heading', { name: 'Let idle money work' }).waitFor();
  await page.getByRole('cell', { name: '6.9%' }).waitFor();
  await picture(page, 'savings');
  // The wait for the new window is set up before the tap, since the window may open before the
  // next line runs.
  const partner = page.waitForEvent('popup');
  await button(page, 'Close').last().tap();
  await (await partner).getByText('asha01@example.com').waitFor();
  await expect.poll(() => page.locator('.loader, .modal').count()).toBe(0);

  // it does not stand over the login when the session ends
  await strip(page).getByText('More').tap();
  await page.getByRole('dialog', { name: 'All screens' }).getByText('Savings').tap();
  await page.getByRole('heading', { name: 'Let idle money work' }).waitFor();
  const { world } = road.broker;
  // The newest session is ended while the page about savings is open. The login has to appear
  // without a modal left over it.
  world.endSession([...world.sessions].at(-1)!, 7);
  await until(page, 'Login');
  await expect.poll(() => page.locator('.modal').count()).toBe(0);
});

test('The quick tour stands once before the market', async () => {
  // "Walkthrough" is left out on purpose; with it the application would go straight to the market.
  const page = await road.open({ stored: { GuestRegister: '1' } });
  await until(page, 'QuickTour');
  expect(await strip(page).count()).toBe(0);
  await button(page, 'Skip intro').waitFor();
  // Six taps on "Next" lead through seven slides, and each is pictured before it is left; the last
  // one gets its picture after the loop.
  for (let slide = 1; slide <= 6; slide++) {
    await picture(page, `tour-${slide}`);
    await button(page, 'Next').tap();
    // The quotient is the index of the slide: at a width of 390, a scroll of 1170 gives 3. The
    // poll waits until the movement has come to rest on a whole number.
    await expect
      .poll(() => page.locator('.slides').evaluate((box) => box.scrollLeft / box.clientWidth))
      .toBe(slide);
    await expect.poll(() => page.locator('.dots i').nth(slide).getAttribute('class')).toBe('now');
  }
  await picture(page, 'tour-7');
  // "Skip intro" is back on the slide before the last, and "Next" leads to the last again, where
  // "Got it" ends the tour at the login.
  await button(page, 'Back').tap();
  await button(page, 'Skip intro').waitFor();
  await button(page, 'Next').tap();
  await button(page, 'Got it').tap();
  await until(page, 'Login');
});

test('A small tablet may be turned while its menu is open', async () => {
  const [upright, lying] = [
    { width: 744, height: 1133 },
    { width: 1133, height: 744 },
  ];
  const page = await road.open({ stored: KNOWN, ...upright });
  await until(page, 'MarketMain');
  await button(page, 'Menu').tap();
  await page.setViewportSize(lying);
  // Lying, the tablet shows its menu beside the screen, so the open dialog has to go; left behind,
  // it would cover what is tapped next.
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
  await page.getByRole('tab', { name: 'News' }).tap();
  await page.getByRole('navigation').getByRole('button', { name: 'Watch lists' }).tap();
  await until(page, 'WatchList');
  // Turned upright again, the tablet must bring back the strip and a menu that opens as a dialog.
  await page.setViewportSize(upright);
  await strip(page).getByText('Markets').tap();
  await until(page, 'MarketMain');
  await button(page, 'Menu').first().tap();
  await page.getByRole('dialog', { name: 'Menu' }).getByText('Watch lists').waitFor();
});

test('On the smallest phone with large letters everything stays in its place', async () => {
  const small = { width: 320, height: 568 };
  // The rule doubles the text of the loaded page, standing in for a system setting of large
  // letters; !important lets it win over the page's own style.
  const enlarge = (page: Page) => page.addStyleTag({ content: 'html { text-size-adjust: 200% !important }' });
  const page = await road.open({ ...small, stored: KNOWN });
  await until(page, 'MarketMain');
  const labels = strip(page).locator('span');
  // Equal heights fall together in the set, so a single value means that all labels are equally
  // high. The first value is kept to see whether the letters have really grown.
  const heights = () => labels.evaluateAll((all) => [...new Set(all.map((label) => label.clientHeight))]);
  const [line] = await heights();
  await enlarge(page);
  await expect.poll(async () => (await heights())[0]).toBeGreaterThan(line!);
  expect(await heights()).toHaveLength(1);
  // The right edge of the last element may not pass 320, or "More" could no longer be reached.
  expect(
    await strip(page).evaluate((all) => all.lastElementChild!.getBoundingClientRect().right),
  ).toBeLessThanOrEqual(small.width);

  const tour = await road.open({ ...small, stored: { GuestRegister: '1' } });
  await until(tour, 'QuickTour');
  await enlarge(tour);
  const slides = tour.locator('.slide');
  for (let slide = 0; slide < 7; slide++) {
    if (slide > 0) await button(tour, 'Next').tap();
    const width = () => slides.nth(slide).evaluate((box) => box.scrollWidth);
    // scrollWidth grows beyond the box as soon as something inside sticks out, so exactly 320
    // means that nothing on the slide is cut off at the side.
    await expect.poll(width).toBe(small.width);
  }
});

// Each view is pictured for a guest and for a client, with its menu open. The pictures go through
// `picture`, whose names are built from view, visitor and state so that none overwrites another.
describe('Look', () => {
  const views: [string, View][] = [
    ['phone', {}],
    ['phone-dark', { dark: true }],
    ['tablet', { width: 1024, height: 768 }],
    ['tablet-dark', { width: 1024, height: 768, dark: true }],
  ];

  test.each(views)('%s', async (name, view) => {
    for (const who of ['guest', 'client'] as const) {
      const page = who === 'guest' ? await road.open({ ...view, stored: KNOWN }) : await road.logIn(view);
      await until(page, 'MarketMain');
      await picture(page, `${name}-${who}`);
      // Views without a width are phones, with a menu button and a strip; the wide ones have their
      // menu in view, and there a group is opened instead.
      if (!view.width) {
        await button(page, 'Menu').tap();
        await picture(page, `${name}-${who}-menu`);
        // While the drawer carries the class "new" it is not yet ready, so the tap beside it has
        // to wait.
        await expect.poll(() => page.locator('slide-drawer.new').count()).toBe(0);
        // A tap near the right edge, outside the drawer, must close it; otherwise it would stand
        // over the strip that is tapped next.
        await page.touchscreen.tap(380, 400);
        await page.getByRole('dialog').first().waitFor({ state: 'hidden' });
        await strip(page).getByText('More').tap();
        await picture(page, `${name}-${who}-all`);
      } else {
        await page.getByRole('button', { name: 'Tools' }).tap();
        await picture(page, `${name}-${who}-group`);
      }
      const menus = page.getByRole('navigation');
      // Each button in the navigation needs readable text; one with only an icon would fail here.
      for (const text of await menus.getByRole('button').allInnerTexts()) expect(text.trim()).not.toBe('');
    }
  });
});
