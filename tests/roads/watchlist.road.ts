/*
 * Plays the work of a client and of a guest with watch lists in a browser, and compares what the
 * screen shows with what the practice broker holds. openList logs in, goes to the watch lists and
 * waits until the rows agree with the broker's list; from there the tests tap, drag and type, and
 * shows polls the symbols until they match. One road and its broker world are shared. The world is
 * also changed directly, to make trades, failures, delays or the work of another device, and lists
 * pushed into it are taken out again in finally.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { watchLists } from '../../practice/services/watchlist';
import { subscriptions } from '../../practice/subscriptions';
import type { Scrip } from '../../practice/types';
import { openRoad, type View } from '../harness';

const road = openRoad();

const button = (place: Page | Locator, name: string | RegExp) =>
  place.getByRole('button', { name, exact: true });
const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true });
const lists = (page: Page) => page.getByRole('navigation', { name: 'Watch lists', exact: true });
const row = (page: Page, symbol: string) => page.locator('.scrip:visible', { hasText: symbol });
const names = (page: Page) => page.locator('.slide:not([inert]) .scrip-name:visible strong');

/** Symbols from top to bottom, without the series beside each. */
const symbols = (page: Page) =>
  names(page).evaluateAll((all) =>
    all.map((name) => {
      // The series is in an element of its own, so keeping the bare text nodes leaves 'ABCIND'
      // where innerText would give the series as well.
      const texts = [...name.childNodes].filter((node) => node instanceof Text);
      return texts.map((text) => text.data).join('');
    }),
  );

/**
 * Reads the rows again until they agree, since they change some time after the tap that causes it.
 * The order counts, and so does a symbol that stands twice.
 */
const shows = (page: Page, expected: string[]) => expect.poll(() => symbols(page)).toEqual(expected);

const scrip = (symbol: string): Scrip =>
  road.broker.world.scrips.find((each) => each.segment === 1 && each.symbol === symbol)!;

/**
 * Hands out the broker's own list, not a copy: a scrip pushed into it is part of what the broker
 * holds. The account and the name have to exist, as the ! lets undefined through and the next
 * access would throw.
 */
const serverList = (name: string) =>
  watchLists(road.broker.world)
    .get('ASHA01')!
    .find((list) => list.name === name)!;
const onServer = (name: string) => serverList(name).scrips.map(({ symbol }) => symbol);

async function openWatchList(page: Page): Promise<void> {
  const screens = page.getByRole('navigation', { name: 'Main screens' });
  await button(screens, 'Watch lists').click();
  await page.locator('[data-screen="Main.WatchList"]').waitFor();
}

/**
 * Waits for the first screen before it goes on, then for the rows to equal the broker's, so that a
 * test starts with the chosen list and not with the rows of the one shown before.
 */
async function openList(name: string, view: View = {}): Promise<Page> {
  const page = await road.logIn(view);
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  await openWatchList(page);
  await button(lists(page), name).click();
  await shows(page, onServer(name));
  return page;
}

/**
 * Finds the popup by its text, since two can follow each other, and waits until it is detached, so
 * that the next step cannot hit the old one. The parameter button hides the helper of the same
 * name, which is why getByRole is called directly; the name is matched here as a part, not in
 * full.
 */
async function answer(page: Page, text: string, button = 'OK'): Promise<void> {
  const popup = page.getByRole('alertdialog').filter({ hasText: text });
  await popup.getByRole('button', { name: button }).click();
  await popup.waitFor({ state: 'detached' });
}

test('A client makes a list, puts scrips into it, gives it another name and removes it, prices always live', async () => {
  const page = await openList('ENERGY');
  const power = scrip('XYZPOWER');
  // The world counts prices in hundredths: 35,000 is shown as 350.00.
  road.broker.world.trade(power, 35_000, 10);
  await row(page, 'XYZPOWER').getByText('350.00').waitFor();

  // clients are impatient: what they tap twice happens once
  await button(page, 'All watch lists').dblclick();
  const drawer = dialog(page, 'Watch lists');
  await drawer.getByPlaceholder('New watch list').fill('mine');
  await button(drawer, 'Add').click();
  await answer(page, 'Watchlist added successfully.');
  // Typed as 'mine', the list has to come back as 'MINE'; the exact match finds nothing if the
  // name is not put into capitals.
  await button(drawer, 'MINE').click();
  await page.getByText('There are no scrips in this list').waitFor();
  await road.picture(page, 'watchlist-empty');

  // from a list that is not his own
  await button(lists(page), 'MY STOCK').click();
  for (const symbol of ['ABCIND', 'OMEGABNK']) {
    await row(page, symbol).locator('.scrip-line').click();
    await button(row(page, symbol), 'Add to a watch list').click();
    const popup = page.getByRole('dialog').filter({ hasText: 'Add to' });
    // and() asks for one element that has both the name and the pressed state, so this waits until
    // MINE is the chosen list before Add is tapped.
    await button(popup, 'MINE').and(page.locator('[aria-pressed="true"]')).waitFor();
    await button(popup, 'Add').dblclick();
    await answer(page, 'New Scrip successfully added to watchlist(MINE).');
  }
  await button(lists(page), 'MINE').click();
  await shows(page, ['ABCIND', 'OMEGABNK']);
  road.broker.world.trade(scrip('OMEGABNK'), 160_000, 10);
  await row(page, 'OMEGABNK').getByText('1,600.00').waitFor();
  // XYZPOWER belongs to ENERGY, which is no longer shown, so its prices must have been let go when
  // the client went to another list.
  const followed = subscriptions(road.broker.world)
    .followed('touchline')
    .map(({ symbol }) => symbol);
  expect(followed).not.toContain('XYZPOWER');

  await button(page, 'All watch lists').click();
  const entry = drawer.locator('.one-list', { hasText: 'MINE' });
  await button(entry, 'Rename').click();
  await drawer.getByLabel('New name').fill('best');
  await button(drawer, 'Rename').last().click();
  await answer(page, 'Profile renamed successfully');
  await button(drawer.locator('.one-list', { hasText: 'BEST' }), 'Remove').click();
  await answer(page, 'Do you want to delete the profile: BEST', 'Yes');
  await answer(page, 'Profile deleted successfully');
  expect(watchLists(road.broker.world).get('ASHA01')).toHaveLength(2);
  await expect.poll(() => button(lists(page), 'BEST').count()).toBe(0);
});

test('Who adds a scrip before his lists have come is asked into which of them', async () => {
  // once after the login, and once for the screen
  road.broker.behave('GetProfileList', { answer: 'error', times: 2 });
  const page = await road.logIn();
  await button(page, 'Search').click();
  await page.getByRole('searchbox').fill('ABCIND');
  const found = row(page, 'ABCIND').first();
  await found.locator('.scrip-line').tap();
  // Both failures must be used up before the tap below, so that a further request for the lists
  // gets the regular answer.
  await expect.poll(() => road.broker.received('GetProfileList').length).toBe(2);
  await button(found, 'Add to a watch list').tap();
  const popup = page.getByRole('dialog').filter({ hasText: 'Add to' });
  await button(popup, 'ENERGY').waitFor();
});

test('Deleting, sorting and moving scrips keeps what another device has added meanwhile', async () => {
  const page = await openList('ENERGY');
  await row(page, 'SURYAENRG').locator('.scrip-line').click();
  await button(row(page, 'SURYAENRG'), 'Delete').click();
  await expect.poll(() => onServer('ENERGY')).not.toContain('SURYAENRG');

  await button(page, 'Sort').click();
  await button(dialog(page, 'Sort by'), 'Descending').click();
  await button(dialog(page, 'Sort by'), 'Sort').click();
  await shows(page, ['YAMUNAGAS', 'XYZPOWER', 'PRITHVIMN', 'PAVANWIND', 'ABCIND']);

  await button(page, 'Edit').click();
  await page.getByRole('heading').or(page.locator('ion-title:visible')).getByText('Edit ENERGY').waitFor();
  // Plays the other device: the broker's list gets NOVASOFT while this client edits an older state
  // of it. His rows stay at five until he has saved.
  serverList('ENERGY').scrips.push(scrip('NOVASOFT'));
  await button(page, 'Move ABCIND on NSE').hover();
  const handle = await button(page, 'Move ABCIND on NSE').boundingBox();
  const top = await button(page, 'Move YAMUNAGAS on NSE').boundingBox();
  await page.mouse.down();
  await page.mouse.move(handle!.x + 20, handle!.y - 60, { steps: 4 });
  await page.mouse.move(top!.x + 20, top!.y + 5, { steps: 8 });
  await page.mouse.up();
  await shows(page, ['ABCIND', 'YAMUNAGAS', 'XYZPOWER', 'PRITHVIMN', 'PAVANWIND']);
  // From here the order is ABCIND, XYZPOWER, YAMUNAGAS, PRITHVIMN, PAVANWIND. The deletion takes
  // out the fourth, and after saving NOVASOFT stands at the end, which gives the five rows
  // expected below.
  await button(page, 'Move YAMUNAGAS on NSE').press('ArrowDown');
  await button(page, 'Delete PRITHVIMN on NSE').click();
  await answer(page, 'Are you Sure to delete scrip?', 'Yes');
  await button(page, 'Done').click();
  await answer(page, 'Some changes are made in scrip order.', 'Yes');
  await answer(page, 'Watchlist updated successfully.');
  await shows(page, ['ABCIND', 'XYZPOWER', 'YAMUNAGAS', 'PAVANWIND', 'NOVASOFT']);
  expect(onServer('ENERGY')).toEqual(await symbols(page));
});

test('A scrip that is dragged to the edge of the screen goes on beyond it', async () => {
  const { world } = road.broker;
  // This is the array that the broker itself uses, so push and pop change it in place. The pop
  // stands in finally because a failed step would otherwise leave the list to the tests that come
  // later.
  const own = watchLists(world).get('ASHA01')!;
  own.push({
    id: '9',
    name: 'FULL',
    scrips: world.scrips.filter(({ segment }) => segment === 1).slice(0, 50),
  });
  try {
    const page = await road.logIn();
    await page.locator('[data-screen="Main.MarketMain"]').waitFor();
    await openWatchList(page);
    // "Edit" is for the list that he has chosen, not for the one that still stands there
    road.broker.behave('GetProfileScripsForApps', { delay: 1500, times: 1 });
    // The scrips of FULL come 1.5 seconds late, so Edit is clicked while they are still on their
    // way.
    await button(lists(page), 'FULL').click();
    await button(page, 'Edit').click();
    const [first] = onServer('FULL');
    await button(page, `Move ${first} on NSE`).hover();
    await page.mouse.down();
    const scroller = page.locator('.slide:not([inert]):visible');
    let step = 0;
    await expect
      .poll(
        async () => {
          // A pointer that rests sends no events, so each poll moves it between 740 and 741 while
          // the button is held. The list has to scroll on by itself: 300 pixels are far more than
          // these moves cover.
          await page.mouse.move(360, 740 + (step++ % 2), { steps: 5 });
          return scroller.evaluate((element) => element.scrollTop);
        },
        { interval: 20 },
      )
      .toBeGreaterThan(300);
    await page.mouse.up();
    // More than 14 means that at least fifteen rows now stand above the scrip that was first.
    await expect.poll(async () => (await symbols(page)).indexOf(first!)).toBeGreaterThan(14);
  } finally {
    own.pop();
  }
});

test('A list that does not come says so and can be asked for again', async () => {
  const page = await openList('ENERGY');
  road.broker.behave('GetProfileScripsForApps', { answer: 'error', times: 1 });
  await button(lists(page), 'FNO').click();
  await page.getByText('This watch list could not be loaded').waitFor();
  await road.picture(page, 'watchlist-failed');
  await button(page, 'Try again').click();
  await row(page, 'GOLD').waitFor();
});

test('The dashboard opens the holdings among the lists, and the way back leads there; their order can be changed on the screen', async () => {
  const page = await road.logIn();
  const held = page.locator('section.card:visible', { hasText: 'My holdings' });
  await held.locator('.scrip').first().waitFor();
  await button(held, 'View all').click();
  await expect.poll(() => lists(page).locator('[aria-pressed="true"]').innerText()).toBe('MY STOCK');
  const before = ['ABCIND', 'OMEGABNK', 'LOTUSPHRM', 'LOTUSPHRM', 'KAVERISTL', 'DELTACO'];
  await shows(page, before);
  await button(page, 'Edit').click();
  await button(page, 'Move OMEGABNK on NSE').press('ArrowUp');
  // No question is answered here, unlike after the edit of ENERGY: the new order of the holdings
  // lives on the screen and is not kept, as the old one is back below.
  await button(page, 'Done').click();
  await shows(page, ['OMEGABNK', 'ABCIND', ...before.slice(2)]);

  await button(page, 'Back').click();
  await held.waitFor();
  await openWatchList(page);
  await shows(page, before);
  await button(page, 'Menu').waitFor();
});

test('A client comes back from an order to the row where he was, however he turned the phone, and prices go on', async () => {
  const { world } = road.broker;
  const own = watchLists(world).get('ASHA01')!;
  own.push({
    id: '9',
    name: 'LONG',
    scrips: world.scrips.filter(({ segment }) => segment <= 3).slice(0, 300),
  });
  try {
    // a narrower one breaks the names of contracts as their prices come, and rows move by that
    const upright = { width: 430, height: 844 };
    const page = await road.logIn(upright);
    await page.locator('[data-screen="Main.MarketMain"]').waitFor();
    await openWatchList(page);
    await button(lists(page), 'LONG').click();
    // Counts the scrips whose prices are followed: the list of 300 has to bring it to 300 or more,
    // leaving for the order to less than 5, and coming back to 300 again.
    const followed = () => subscriptions(world).followed('touchline').length;
    await expect.poll(followed).toBeGreaterThanOrEqual(300);
    const scroller = page.locator('.slide:not([inert]):visible');
    await scroller.evaluate((element) => element.scrollTo({ top: 6000 }));
    const top = async (row: Locator) => (await row.boundingBox())!.y;
    const opened = page.locator('.scrip:visible', { has: page.locator('.actions') });
    await expect
      .poll(async () => {
        // The first tap may come to nothing while the list still scrolls, so it is repeated, but
        // not once a row is open, where another tap could close it.
        if ((await opened.count()) === 0) await page.touchscreen.tap(100, 420);
        return opened.count();
      })
      .toBe(1);
    const contract = await opened.locator('.scrip-name').innerText();
    const before = await top(opened);
    await page.setViewportSize({ width: 844, height: 390 });
    await opened.locator('.actions').first().waitFor();
    await page.setViewportSize(upright);
    await button(opened, 'Buy').click();
    await page.locator('[data-screen="Main.OrderEntry"]').waitFor();
    await expect.poll(followed).toBeLessThan(5);

    await button(page, 'Back').click();
    await expect.poll(followed).toBeGreaterThanOrEqual(300);
    // innerText can have line breaks between the parts of a name, while hasText compares with
    // white space drawn together, so each run becomes one space.
    const row = page.locator('.scrip:visible', { hasText: contract.replace(/\s+/g, ' ') });
    // rows have half pixels, a scrolled list has none
    await expect.poll(async () => Math.abs((await top(row)) - before)).toBeLessThan(2);
    const scripOfRow = own.at(-1)!.scrips;
    // Trades every scrip of the list, so the row gets a price whichever one the tap has opened;
    // 123,400 is shown as 1,234.00.
    for (const each of scripOfRow) world.trade(each, 123_400, each.lot);
    await row.getByText('1,234.00').waitFor();
  } finally {
    own.pop();
  }
});

test('What opens near the bottom is seen, and an order from there ends where it began', async () => {
  const page = await openList('ENERGY');
  await button(lists(page), 'NIFTY 50').click();
  await expect.poll(() => names(page).count()).toBeGreaterThan(9);
  const last = page.locator('.slide:not([inert]) .scrip:visible').nth(8);
  const symbol = (await symbols(page))[8]!;
  await last.locator('.scrip-line').tap();
  const buy = button(last, 'Buy');
  const bar = page.getByRole('navigation', { name: 'Main screens' });
  // Space between the lower edge of the Buy button and the upper edge of the bar. With the button
  // at 600 and 40 high and the bar at 700 it is 60; below 0 the bar would reach over the button.
  const bottom = async () => {
    const [row, edge] = [await buy.boundingBox(), await bar.boundingBox()];
    return edge!.y - row!.y - row!.height;
  };
  await expect.poll(bottom).toBeGreaterThanOrEqual(0);
  await road.picture(page, 'watchlist-opened-below');
  await buy.tap();
  await page.getByLabel('Quantity', { exact: true }).fill('1');
  await page.getByRole('button', { name: `Buy 1 ${symbol}` }).tap();
  await button(page, 'Confirm buy').tap();
  await page.locator('[data-screen="Main.OrderResult"]').waitFor();
  await button(page.locator('.screen:not([inert])'), 'Back').tap();
  await page.locator('[data-screen="Main.WatchList"]').waitFor();
  await expect.poll(() => lists(page).locator('[aria-pressed="true"]').innerText()).toBe('NIFTY 50');
});

test('A guest keeps scrips on the device and finds them after a restart', async () => {
  const page = await road.open({ stored: { GuestRegister: '1', Walkthrough: '1' } });
  await page.locator('.index-card', { hasText: 'Nifty 50' }).tap();
  for (const symbol of ['ABCIND', 'DELTACO']) {
    await row(page, symbol).locator('.scrip-line').tap();
    await button(row(page, symbol), 'Add to a watch list').tap();
    await answer(page, 'Do you want to add this scrip in Device Watchlist?', 'Yes');
    await answer(page, 'New Scrip successfully added to watchlist.');
  }
  await button(row(page, 'DELTACO'), 'Depth').tap();
  const depth = page.getByRole('dialog');
  await depth.locator('.bid + .netpricegreen', { hasText: /\d/ }).first().waitFor();
  await road.picture(page, 'market-depth-guest');
  await button(depth, 'Close').tap();
  // Two starts in a row: the first shows that the list was written, the second that reading it has
  // not spoilt it.
  for (const start of ['first', 'second']) {
    await page.goto('/');
    await openWatchList(page);
    await shows(page, ['ABCIND', 'DELTACO']);
    if (start === 'first') await road.picture(page, 'watchlist-guest');
  }
  await row(page, 'ABCIND').locator('.scrip-line').click();
  await button(row(page, 'ABCIND'), 'Buy').click();
  await page.locator('[data-screen="Main.Login"]').waitFor();
});

test('A scrip of the device that has no token gets it from the broker, and one that he does not know goes', async () => {
  const named = (name: string) => ({
    MktSegId: 1,
    Token: '0',
    ScripDet: {
      MktSegId: 1,
      MapMktSegId: 1,
      Token: '0',
      ExchangeName: 'NSE',
      InstrumentName: 'EQUITIES',
      Symbol: name,
    },
  });
  // Neither has a usable token, as '0' stands for none here, so the symbol is what the broker can
  // find them by.
  const list = JSON.stringify([named('ABCIND'), named('NOSUCH')]);
  const page = await road.open({
    stored: { GuestRegister: '1', Walkthrough: '1', _DeviceWatchList: list },
  });
  await openWatchList(page);
  await shows(page, ['ABCIND']);
  const kept = await page.evaluate(() => JSON.parse(localStorage.getItem('_DeviceWatchList')!));
  // toMatchObject wants arrays of equal length, so NOSUCH must be gone from the storage too, not
  // merely from the screen.
  expect(kept).toMatchObject([{ Token: scrip('ABCIND').token }]);
});

test('The market depth opens from the rows of any list, is live, and let go however it closes', async () => {
  const { world } = road.broker;
  const abc = scrip('ABCIND');
  const followed = () =>
    subscriptions(world)
      .followed('depth')
      .map(({ symbol }) => symbol);
  const page = await openList('ENERGY', { path: '/tests/pages/screens.html' });
  const depth = page.getByRole('dialog');
  const opened = page.locator('.scrip:visible', { has: page.locator('.actions') });
  // Tapping Depth must both open the dialog and make this symbol the single one followed.
  // hasClosed is the counterpart and wants both undone, since a dialog can vanish and still leave
  // its subscription behind.
  const open = async (symbol: string) => {
    await button(opened, 'Depth').tap();
    await expect.poll(followed).toEqual([symbol]);
    await depth.locator('.depth').waitFor();
  };
  const hasClosed = async () => {
    await expect.poll(() => depth.count()).toBe(0);
    await expect.poll(followed).toEqual([]);
  };
  await row(page, 'ABCIND').locator('.scrip-line').tap();
  await open('ABCIND');
  // Two prices, so that the second proves an update and not just the first filling. The bid stands
  // 0.05 under the trade: 250,000 is 2,500.00 and gives 2,499.95.
  for (const [price, bid] of [
    [250_000, '2,499.95'],
    [251_000, '2,509.95'],
  ] as const) {
    world.trade(abc, price, 10);
    await depth.getByRole('cell', { name: bid }).waitFor();
  }
  await road.picture(page, 'market-depth');
  await road.checkForAll(page, 'market depth');
  await button(depth, 'Close').tap();
  await hasClosed();
  await open('ABCIND');
  // the second half of a double tap closes nothing
  await page.waitForTimeout(350);
  await page.touchscreen.tap(195, 20);
  await hasClosed();
  await open('ABCIND');
  await page.keyboard.press('Escape');
  await hasClosed();
  await open('ABCIND');
  // Going to another screen must close the dialog too, or its subscription would outlive the row
  // it belongs to.
  await page.evaluate(() => window.openScreen('Main.Scanner'));
  await hasClosed();

  // its vendor has no tokens
  const share = page.locator('[data-screen="Main.Scanner"] .screen:not([inert], [hidden]) .scrip').first();
  const name = await share.locator('.scrip-name strong').innerText();
  // The row may carry the symbol or the company's name, so both are compared to find the symbol
  // that the broker follows.
  const { symbol } = world.scrips.find((each) => [each.symbol, each.company].includes(name))!;
  await share.locator('.scrip-line').tap();
  await open(symbol);
  await depth.locator('.bid + .netpricegreen', { hasText: /\d/ }).first().waitFor();
  await button(depth, 'Close').tap();
  await hasClosed();
});

test('The name of the list that is shown stands whole in the strip, also after that of another index', async () => {
  const page = await openList('FNO');
  for (const name of ['SENSEX', 'MCX METAL']) {
    await button(page, 'All watch lists').click();
    await button(dialog(page, 'Watch lists'), name).click();
    const shown = button(lists(page), name);
    // On a screen 390 wide, a pill whose right edge is at 400 is cut off; it passes once the strip
    // has brought that edge to 390 or less.
    await expect
      .poll(() => shown.evaluate((pill) => pill.getBoundingClientRect().right <= window.innerWidth))
      .toBe(true);
  }
});

test('The watch list as a client sees it', async () => {
  for (const dark of [false, true]) {
    const shade = dark ? '-dark' : '';
    const page = await openList('FNO', { dark });
    await page.locator('.scrip-line:visible').nth(1).click();
    await road.picture(page, `watchlist${shade}`);
    await button(page, 'All watch lists').click();
    await road.picture(page, `watchlist-lists${shade}`);
    await button(dialog(page, 'Watch lists'), 'Close').click();
    await button(page, 'Edit').click();
    await page.waitForTimeout(500);
    await road.picture(page, `watchlist-edit${shade}`);
  }
});
