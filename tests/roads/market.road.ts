/*
 * Follows the market screens from the client's and the guest's side: the three slides, an index
 * with its members, the movers and the most active scrips. What the page shows is held against
 * what it costs, read from the world's subscriptions for a client and from the requests received
 * for a guest. Prices move only through move(), which trades in the simulated world, so a test
 * knows which row must come first. The helpers look only at the slide or screen that is in use,
 * and tab() has to finish before anything on a slide is tapped. Later tests delay, lose or
 * withhold answers, and the last group takes pictures and measures the layout.
 */
import type { Locator, Page } from 'playwright-core';
import { beforeEach, describe, expect, test } from 'vitest';
import { type Kind, subscriptions } from '../../practice/subscriptions';
import { openRoad } from '../harness';
import { lastVisited } from '../visited';

/** Prices stand still, but for what a test trades. */
const road = openRoad();

const KNOWN = { GuestRegister: '1', Walkthrough: '1' };

// Set before each test because two of them write 700 here to see the movers renewed. With 60000
// the lists keep still while the other tests read them.
beforeEach(() => {
  road.broker.world.configuration['CLRA_MARKETMOVER_REFTIME'] = '60000';
});

/** The screen that the client sees; kept ones stand beside it. */
const screen = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([hidden]):not([inert])`);
/**
 * The slides lie side by side in one screen, and those out of sight are inert.
 */
const market = (page: Page) => screen(page, 'MarketMain').locator('.slide:not([inert])');
/** The page has arrived: the browser's own scrolling to what is tapped next would send it back. */
const tab = async (page: Page, name: string) => {
  await page.getByRole('tab', { name }).tap();
  // A slide has arrived when its left edge is at 0. While no box can be measured the value is
  // undefined, which isn't 0 either, so the poll goes on.
  await expect.poll(async () => (await market(page).boundingBox())?.x).toBe(0);
};
const card = (page: Page, title: string) => market(page).locator('section', { hasText: title });
const symbols = (place: Locator) => place.locator('.scrip-name strong');
/** Without the series beside them. */
const names = (place: Locator): Promise<string[]> =>
  symbols(place).evaluateAll((nodes) =>
    nodes.map((node) =>
      Array.from(node.childNodes, (part) => (part.nodeType === 3 ? part.nodeValue : '')).join(''),
    ),
  );
/**
 * Takes the percentage out of the brackets: '12.30 (+7.50%)' is cut to '+7.50%)' and read as 7.5.
 * A text without a bracket gives NaN.
 */
const changes = async (place: Locator) =>
  (await place.locator('.scrip .number small').allTextContents()).map((text) =>
    Number.parseFloat(text.split('(')[1]!),
  );
/** No number while there are no rows. */
const highest = async (place: Locator) => (await changes(place)).toSorted((a, b) => b - a)[0] ?? Number.NaN;
/**
 * The label is looked for within the place, but the options on the whole page, since the opened
 * list need not lie inside the card.
 */
const choose = async (place: Locator, label: string, name: string) => {
  await place.getByLabel(label).tap();
  await place.page().getByRole('option', { name, exact: true }).tap();
};

/**
 * The segment is needed beside the symbol, because derivatives carry the symbol of their share.
 */
const scripOf = (segment: number, symbol: string) =>
  road.broker.world.scrips.find((scrip) => scrip.segment === segment && scrip.symbol === symbol)!;

/** Trades a share at so many percent over yesterday's close. */
function move(symbol: string, percent: number): void {
  const { world } = road.broker;
  const scrip = scripOf(1, symbol);
  // Rounded to a price that can be traded. A close of 20010 plus 7.5 percent is 21510.75; with a
  // tick of 5 that becomes 21510, which is 7.496 percent and still reads as +7.50%.
  const price = Math.round((world.quote(scrip).close * (1 + percent / 100)) / scrip.tick) * scrip.tick;
  world.trade(scrip, price, scrip.lot);
}

/**
 * Sorted, so that the order of subscribing doesn't matter. Repeated symbols are kept, as
 * LOTUSPHRM, which is held twice, shows below.
 */
const followed = (kind: Kind) =>
  subscriptions(road.broker.world)
    .followed(kind)
    .map(({ symbol }) => symbol)
    .sort();

/** What the first slide follows: the strip, the holdings for their sum, and those of them that it lists. */
const STRIP = ['GOLD', 'Nifty 50', 'Nifty Bank', 'SENSEX', 'USDINR'];
const SUMMED = ['ABCIND', 'DELTACO', 'KAVERISTL', 'LOTUSPHRM', 'LOTUSPHRM', 'OMEGABNK'];
/**
 * Sorted by the same rule as followed(), or equal contents would not compare as equal. The five of
 * the strip and six holdings make eleven.
 */
const LAST_PRICES = [...STRIP, ...SUMMED].sort();
const HELD = ['ABCIND', 'DELTACO', 'KAVERISTL'];

describe('Three slides, of which only the shown one costs anything', () => {
  // Must stay in the order of a plain sort(), where capitals come before small letters: 'NCDEX
  // AGRI' stands before 'Nifty 50'.
  const INDICES = [
    'BSE 100',
    'India VIX',
    'MCX METAL',
    'NCDEX AGRI',
    'Nifty 50',
    'Nifty Bank',
    'Nifty IT',
    'SENSEX',
  ];

  test('for a client', async () => {
    const page = await road.logIn();
    await market(page).getByText('My holdings').waitFor();
    await expect.poll(() => followed('lastPrice')).toEqual(LAST_PRICES);
    await expect.poll(() => followed('touchline')).toEqual(HELD);
    await tab(page, 'Market');
    await expect.poll(() => followed('lastPrice')).toEqual(INDICES);
    await market(page).locator('.movers .scrip').nth(5).waitFor();
    const movers = await names(market(page).locator('.movers'));
    // A share can stand in more than one row of movers but is followed once, hence the set.
    await expect.poll(() => followed('touchline')).toEqual([...new Set(movers)].sort());
    await tab(page, 'News');
    await expect.poll(() => [...followed('lastPrice'), ...followed('touchline')]).toEqual([]);
    // Scrips do stand on the news slide, so the empty subscriptions above don't merely come from
    // an empty page.
    await market(page).locator('.scrip').first().waitFor();
  });

  test('for a guest', async () => {
    const { configuration } = road.broker.world;
    // Both intervals are made shorter than the 1300 for which asked() listens, so what is
    // refreshed at all shows up in that time.
    Object.assign(configuration, { AUTOREFRESH_TIMER_VALUE: '300', ZORVA_CMOTS_BCAST_INTERVAL: '1000' });
    const page = await road.open({ stored: KNOWN });
    /** Of the broker and of the content vendor. */
    const asked = async () => {
      // Earlier requests are dropped first. Otherwise those of the slide just left would still be
      // counted.
      road.broker.forget();
      const tokens = new Set<string>();
      await page.waitForTimeout(1300);
      for (const { text } of road.broker.received('GET /cmots/*'))
        if (/Quote|Index-Details/.test(text)) tokens.add(text);
      for (const { text } of road.broker.received('ProcessCommRequest'))
        if (/^64=206|\|64=262|^63/.test(text))
          for (const [, token] of text.matchAll(/\$7=(\d+)/g)) tokens.add(token!);
      return tokens.size;
    };
    await market(page).locator('.index-card').first().waitFor();
    await expect.poll(asked).toBe(5);
    await tab(page, 'Market');
    await market(page).locator('.scrip').nth(5).waitFor();
    // The eight indices and the six movers in sight, 14 together.
    await expect.poll(asked).toBe(INDICES.length + 6);
    await tab(page, 'News');
    // Nothing at all may be asked for during a whole window, which is how a guest's hidden slides
    // are known to rest.
    await expect.poll(asked).toBe(0);
  });
});

test('An index opens with its members, sorts them and follows them', async () => {
  const page = await road.logIn();
  await market(page).locator('.index-card', { hasText: 'SENSEX' }).tap();
  const index = screen(page, 'Index');
  await index.getByLabel('Index: SENSEX').waitFor();
  // the index and its 30 members
  await expect.poll(() => followed('touchline')).toHaveLength(31);
  await expect.poll(() => names(index)).not.toHaveLength(0);
  // Remembered as the row at the top, to see its price followed now and dropped once it has been
  // scrolled away.
  const [highestRow] = await names(index);
  await expect.poll(() => followed('lastPrice')).toContain(highestRow);
  // Of the 30 members only those near the view have their last price followed. The bound is loose,
  // as the number depends on the height of rows and screen.
  await expect.poll(() => followed('lastPrice').length).toBeLessThan(15);
  await index.locator('.scrips').evaluate((list) => list.scrollIntoView({ block: 'end' }));
  await expect.poll(() => followed('lastPrice')).not.toContain(highestRow);
  // Rows at the end must have taken the place of those at the top; dropping the first alone would
  // not do.
  await expect.poll(() => followed('lastPrice').length).toBeGreaterThan(3);
  await choose(index, 'Index: SENSEX', 'Nifty Bank');
  await expect.poll(() => symbols(index).count()).toBe(10);
  // Large enough to make this share the extreme of the list, so its place after sorting is known
  // beforehand.
  move('OMEGABNK', 7.5);
  await index.locator('.scrip', { hasText: 'OMEGABNK' }).getByText('(+7.50%)').waitFor();

  await index.getByRole('button', { name: 'Sort' }).tap();
  await index.getByRole('button', { name: 'Change', exact: true }).tap();
  await index.getByRole('button', { name: 'Ascending' }).tap();
  // The choices in the sheet take effect with its main button.
  await index.locator('.sheet .main').tap();
  await expect.poll(async () => (await names(index)).at(-1)).toBe('OMEGABNK');
  const sorted = await changes(index);
  // Compared with a sorted copy of itself, so the test needs no fixed figures. toSorted() leaves
  // the list that was read untouched.
  expect(sorted).toEqual(sorted.toSorted((a, b) => a - b));
  await index.getByRole('button', { name: /Up$/ }).tap();
  await expect.poll(async () => (await names(index))[0]).toBe('OMEGABNK');

  const order = await names(index);
  await symbols(index).first().tap();
  await index.getByRole('button', { name: 'Quote' }).tap();
  await screen(page, 'QuoteDetails').waitFor();
  // The index is kept beneath the quote, but its subscriptions have to be given up while it cannot
  // be seen.
  await expect.poll(() => [...followed('lastPrice'), ...followed('touchline')]).toEqual([]);
  await screen(page, 'QuoteDetails').getByRole('button', { name: 'Back' }).tap();
  await index.getByLabel('Index: Nifty Bank').waitFor();
  await expect.poll(() => names(index)).toEqual(order);
  // The index and its ten members are followed again after the return, in the order that was
  // chosen before.
  await expect.poll(() => followed('touchline')).toHaveLength(11);
  await expect.poll(() => followed('lastPrice').length).toBeGreaterThan(3);
  // A price that changes after the return proves that the rows really receive it and don't just
  // show the old one.
  move('OMEGABNK', 7);
  await index.locator('.scrip', { hasText: 'OMEGABNK' }).getByText('(+7.00%)').waitFor();
  await index.getByRole('button', { name: 'Back' }).tap();
  await expect.poll(() => followed('lastPrice')).toEqual(LAST_PRICES);
  await expect.poll(() => followed('touchline')).toEqual(HELD);
});

test('Movers are asked for again and again', async () => {
  road.broker.world.configuration['CLRA_MARKETMOVER_REFTIME'] = '700';
  const page = await road.open({ stored: KNOWN });
  await tab(page, 'Market');
  const gainers = card(page, 'Top movers');
  await gainers.locator('.scrip').first().waitFor();
  for (const [symbol, percent] of [
    ['HILLCEM', 8],
    ['NOVASOFT', 9],
  ] as const) {
    // The second share rises further than the first, 9 percent against 8, so it can only reach the
    // top if the list is asked for once more.
    move(symbol, percent);
    await expect.poll(async () => (await names(gainers))[0]).toBe(symbol);
  }
});

test('A mover that stands open keeps its place, until it is closed', async () => {
  road.broker.world.configuration['CLRA_MARKETMOVER_REFTIME'] = '700';
  const page = await road.open({ stored: KNOWN });
  await tab(page, 'Market');
  const gainers = card(page, 'Top movers');
  const first = gainers.locator('.scrip').first();
  await first.locator('.scrip-line').tap();
  const before = await names(gainers);
  // Ten percent would bring this share to the top with the next answer, if no row stood open.
  move('ZENMOTORS', 10);
  // Time for at least two rounds at 700 each, so an unchanged order is no matter of luck.
  await page.waitForTimeout(2000);
  expect(await names(gainers)).toEqual(before);
  // A second tap on the line closes the row, and the order held back may now be taken over.
  await first.locator('.scrip-line').tap();
  await expect.poll(async () => (await names(gainers))[0]).toBe('ZENMOTORS');
});

test('The most active options are options, with figures that can be read', async () => {
  const page = await road.logIn();
  await tab(page, 'Market');
  const active = card(page, 'Most active');
  await choose(active, 'Market', 'NSE derivatives');
  for (const [instrument, kind] of [
    ['Options', / [CP]E /],
    ['Futures', / FUT /],
  ] as const) {
    await choose(active, 'Instrument', instrument);
    // The count has to come first: every() is true for an empty list, so the names would pass
    // while nothing is loaded.
    await expect.poll(() => active.locator('.scrip').count()).toBe(3);
    await expect
      .poll(async () =>
        (await active.locator('.scrip-name').allInnerTexts()).every((text) => kind.test(text)),
      )
      .toBe(true);
  }
  await road.picture(page, 'market-active-futures');
});

/** Opens a row and orders from it: the form is about this scrip and this side. */
async function order(page: Page, row: Locator, side: 'Buy' | 'Sell'): Promise<void> {
  // rows are filled when they come near
  await expect.poll(() => names(row)).toHaveLength(1);
  // Read before the tap, because the form covers the row. The name is what ties the form to the
  // row it came from.
  const [symbol] = await names(row);
  await row.locator('.scrip-line').tap();
  await row.getByRole('button', { name: side, exact: true }).tap();
  const form = screen(page, 'OrderEntry');
  await form.locator('.order-header strong', { hasText: symbol }).first().waitFor();
  await expect.poll(() => form.locator('.order-sides [aria-pressed="true"]').textContent()).toContain(side);
  // At least one digit other than 0 is wanted, so an empty field or '0.00' doesn't pass as a
  // price.
  await expect.poll(() => form.getByLabel('Price', { exact: true }).inputValue()).toMatch(/[1-9]/);
  // Ends where it began, so a caller can go on to the next row.
  await form.getByRole('button', { name: 'Back' }).tap();
}

test('Every row opens an order for its scrip', async () => {
  // The stored visit fills the card 'Last visited' without a search having to come before.
  const page = await road.logIn({ stored: { LastVisited: lastVisited(scripOf(1, 'HILLCEM')) } });
  await order(page, card(page, 'My holdings').locator('.scrip').nth(1), 'Sell');
  await order(page, card(page, 'Last visited').locator('.scrip').first(), 'Buy');
  await tab(page, 'Market');
  await order(page, card(page, 'Top movers').locator('.scrip').nth(2), 'Buy');
  await tab(page, 'Market');
  await order(page, card(page, 'Most active').locator('.scrip').nth(1), 'Sell');
  await tab(page, 'Market');
  await card(page, 'Most active').getByRole('button', { name: 'View all' }).tap();
  const list = screen(page, 'MAS');
  await choose(list, 'Market', 'BSE cash');
  await list.getByRole('button', { name: 'Value' }).tap();
  // Rows are picked by the words of the new choice. Those of the list before it could still be
  // there when the fifth row is sought.
  await order(page, list.locator('.scrip', { hasText: 'BSE Value' }).nth(4), 'Buy');
  // the way back leads to the list that was left
  await list.locator('.scrip', { hasText: 'BSE Value' }).first().waitFor();
  await list.getByRole('button', { name: 'Back' }).tap();
  await tab(page, 'Overview');
  await market(page).locator('.index-card').first().tap();
  await order(page, screen(page, 'Index').locator('.scrip').nth(3), 'Sell');
});

test('What opens from a row is of its scrip, and of one that was looked up only once the broker has told what it is now', async () => {
  const { broker } = road;
  const [record] = JSON.parse(lastVisited(scripOf(1, 'HILLCEM')));
  // Only symbol and ISIN differ from the real record. What is stored on the device thus
  // contradicts what the broker will say of the scrip.
  const former = { ...record, Symbol: 'OLDCO', ISIN: 'INE999X01011' };
  // The answer is held back until answer() is called further down, which leaves room to tap while
  // it is still due.
  const answer = broker.hold('GetDeviceWatchListDetails');
  const page = await road.logIn({ stored: { LastVisited: JSON.stringify([former]) } });
  const open = async (row: Locator, name: string) => {
    // The line is tapped only where the actions aren't open, since a second tap would close them
    // again.
    if (!(await row.locator('.actions').count())) await row.locator('.scrip-line').tap();
    await row.getByRole('button', { name, exact: true }).tap();
  };
  const visited = card(page, 'Last visited').locator('.scrip', { hasText: 'OLDCO' });
  for (const name of ['Depth', 'Set an alert', 'Add to a watch list']) await open(visited, name);
  // Nothing may open on the strength of the stored record alone. Half a second is left for a
  // dialog that comes too early.
  await page.waitForTimeout(500);
  expect(await page.getByRole('dialog').count()).toBe(0);
  answer();
  await page.getByText("OLDCO can't be opened from here any more. Search for it again.").waitFor();
  await page.getByRole('button', { name: 'OK', exact: true }).tap();
  // None of the three taps may be made good later: once the broker has contradicted the record, no
  // depth is followed.
  expect(followed('depth')).toEqual([]);

  const adds = async (row: Locator) => {
    await open(row, 'Add to a watch list');
    const lists = page.getByRole('dialog').filter({ hasText: 'Add to' });
    await lists.getByRole('button', { name: 'Cancel' }).tap();
    await expect.poll(() => lists.count()).toBe(0);
  };
  // For rows that come from the broker itself the dialog opens, unlike for the stored one above.
  await adds(card(page, 'My holdings').locator('.scrip').nth(1));
  await tab(page, 'Market');
  const mover = card(page, 'Top movers').locator('.scrip').nth(1);
  await adds(mover);
  const [symbol] = await names(mover);
  await open(mover, 'Depth');
  // Exactly one symbol, that of the tapped row: the depth is neither another scrip's nor followed
  // twice.
  await expect.poll(() => followed('depth')).toEqual([symbol]);
});

test('A guest sees an index, logs in for an order, and then gets one', async () => {
  const page = await road.open({ stored: KNOWN });
  await market(page).locator('.index-card', { hasText: 'Nifty 50' }).tap();
  const row = screen(page, 'Index').locator('.scrip').nth(2);
  // The percent sign shows that the row has been filled; before that the tap could meet an empty
  // one.
  await row.locator('.scrip-line', { hasText: '%' }).tap();
  await row.getByRole('button', { name: 'Buy', exact: true }).tap();
  const { userId, password } = road.broker.world.accounts[0]!;
  await page.getByLabel('User id').fill(userId);
  await page.getByLabel('Password', { exact: true }).fill(password);
  await page.getByLabel('Password', { exact: true }).press('Enter');
  // After the login he stands on the overview as a client, so the index is opened once more for
  // the order.
  await card(page, 'My holdings').locator('.scrip').first().waitFor();
  await expect.poll(() => followed('lastPrice')).toContain('Nifty 50');
  await market(page).locator('.index-card', { hasText: 'Nifty 50' }).tap();
  await order(page, screen(page, 'Index').locator('.scrip').nth(2), 'Buy');
});

describe('No list stands under the name of another', () => {
  test('when answers cross', async () => {
    const page = await road.logIn();
    await tab(page, 'Market');
    const movers = card(page, 'Top movers');
    const pick = (name: string) => movers.getByRole('button', { name }).tap();
    await movers.locator('.scrip').nth(2).waitFor();
    // Holds up one answer, the one for the losers picked next. The gainers are asked for right
    // after and answered sooner.
    road.broker.behave('ProcessCommRequest', { message: '157', delay: 600, times: 1 });
    await pick('Losers');
    await pick('Gainers');
    await movers.locator('.scrip').nth(2).waitFor();
    // Beyond the delay of 600, so the losers have arrived before the list is judged.
    await page.waitForTimeout(900);
    expect(await highest(movers)).toBeGreaterThan(0);
    // Asked for again without a delay, the losers do come: the positive figure above was no sign
    // of a dead button.
    await pick('Losers');
    await expect.poll(() => highest(movers)).toBeLessThan(0);

    await tab(page, 'Overview');
    road.broker.behave('GetIndexConstituentsDetails', { delay: 600, times: 1 });
    await market(page).locator('.index-card', { hasText: 'SENSEX' }).tap();
    const index = screen(page, 'Index');
    // Chosen while the members of SENSEX are still on their way. Ten rows are counted before and
    // after their late arrival.
    await choose(index, 'Index: SENSEX', 'Nifty Bank');
    await expect.poll(() => symbols(index).count()).toBe(10);
    await page.waitForTimeout(900);
    await expect.poll(() => symbols(index).count()).toBe(10);
    await choose(index, 'Index: Nifty Bank', 'SENSEX');
    await expect.poll(() => followed('touchline')).toHaveLength(31);
  });

  test('when answers are lost', async () => {
    const page = await road.logIn();
    await tab(page, 'Market');
    const movers = card(page, 'Top movers');
    await movers.locator('.scrip').nth(2).waitFor();
    road.broker.behave('ProcessCommRequest', { message: '157', answer: 'error', times: 1 });
    await movers.getByRole('button', { name: 'Losers' }).tap();
    // The message has to take the place of the gainers, who would otherwise stand under the name
    // of the losers.
    await movers.getByText('This could not be loaded').waitFor();
    await movers.getByRole('button', { name: 'Try again' }).tap();
    await expect.poll(() => highest(movers)).toBeLessThan(0);

    await tab(page, 'Overview');
    await market(page).locator('.index-card', { hasText: 'SENSEX' }).tap();
    const index = screen(page, 'Index');
    await index.locator('.scrip').first().waitFor();
    // Set only after the first index has its rows, so that the one error falls on the change to
    // the other.
    road.broker.behave('GetIndexConstituentsDetails', { answer: 'error', times: 1 });
    await choose(index, 'Index: SENSEX', 'Nifty Bank');
    await index.getByRole('button', { name: 'Try again' }).tap();
    await expect.poll(() => symbols(index).count()).toBe(10);
  });

  test('when the names of the indices are lost', async () => {
    // Without times the error stays for the whole test. The index is then named by the card that
    // was tapped, and its members still get their prices.
    road.broker.behave('GetIndexDetails', { answer: 'error' });
    const page = await road.open({ stored: KNOWN });
    await market(page).locator('.index-card', { hasText: 'SENSEX' }).tap();
    const index = screen(page, 'Index');
    await index.getByLabel('Index: SENSEX').waitFor();
    await index.locator('.scrip', { hasText: '%' }).first().waitFor();
  });
});

describe('Look', () => {
  /** Once the screen stands still: else the list is scrolled to get at the row. */
  const openRow = async (place: Locator, position: number) => {
    await place.locator('.scrip-line').nth(position).waitFor();
    await place.page().waitForTimeout(300);
    await place.locator('.scrip-line').nth(position).tap();
  };
  const picture = async (page: Page, name: string) => {
    // Movements on the page need to have ended, or two runs would give different pictures.
    await page.waitForTimeout(400);
    await road.picture(page, `market-${name}`);
  };

  test.each([false, true])('dark: %s', async (dark) => {
    const mode = dark ? 'dark' : 'light';
    const guest = await road.open({ stored: KNOWN, dark });
    await market(guest).getByText('%').nth(4).waitFor();
    await picture(guest, `guest-${mode}`);

    const page = await road.logIn({ dark });
    await card(page, 'My holdings').locator('.scrip').nth(2).waitFor();
    await picture(page, `overview-${mode}`);
    await tab(page, 'Market');
    await openRow(card(page, 'Top movers'), 1);
    await picture(page, `movers-${mode}`);
    await card(page, 'Indices').getByLabel('Indices of').scrollIntoViewIfNeeded();
    await choose(card(page, 'Indices'), 'Indices of', 'Asian');
    // One name from the chosen list shows that it has replaced the one before.
    await card(page, 'Indices').getByText('Nikkei 225').waitFor();
    await picture(page, `indices-${mode}`);
    await tab(page, 'News');
    await picture(page, `news-${mode}`);
    await tab(page, 'Market');
    await card(page, 'Most active').getByRole('button', { name: 'View all' }).tap();
    await openRow(screen(page, 'MAS'), 2);
    await picture(page, `list-${mode}`);
    await screen(page, 'MAS').getByRole('button', { name: 'Back' }).tap();
    await tab(page, 'Overview');
    await market(page).locator('.index-card').first().tap();
    await openRow(screen(page, 'Index'), 1);
    await picture(page, `index-${mode}`);
  });

  test('No figure is cut off on the smallest phone with large letters', async () => {
    const page = await road.logIn({ width: 320, height: 1400 });
    await page.addStyleTag({ content: 'html { text-size-adjust: 130% !important }' });
    // Returns the texts that reach beyond the right edge of their card. The range measures the
    // text itself, whose box may be narrower than what is written in it. With the card ending at
    // 312, a figure up to 318 is returned, while one up to 300 gives '' and is filtered out.
    const cutOff = (place: Locator) =>
      place.locator('.card').evaluateAll((cards) =>
        cards.flatMap((box) => {
          const edge = box.getBoundingClientRect().right;
          return Array.from(box.querySelectorAll('strong, .number, .facts span'), (figure) => {
            const text = document.createRange();
            text.selectNodeContents(figure);
            return text.getBoundingClientRect().right > edge ? figure.textContent : '';
          }).filter(Boolean);
        }),
      );
    // Filled rows are needed first: a page without cards would give an empty list, too, and pass.
    await card(page, 'My holdings').locator('.scrip', { hasText: '%' }).nth(2).waitFor();
    expect(await cutOff(market(page))).toEqual([]);
    await market(page).locator('.index-card', { hasText: 'SENSEX' }).tap();
    await screen(page, 'Index').locator('.scrip', { hasText: '%' }).first().waitFor();
    expect(await cutOff(screen(page, 'Index'))).toEqual([]);
    // Added after the first rule with the same weight, so this one wins.
    await page.addStyleTag({ content: 'html { text-size-adjust: 200% !important }' });
    await page.setViewportSize({ width: 320, height: 1200 });
    expect(await cutOff(screen(page, 'Index'))).toEqual([]);
  });

  test.each([
    ['loading', 'none'],
    ['failed', 'error'],
  ] as const)('%s', async (state, answer) => {
    // 'none' leaves the questions open and the page loading; 'error' makes them fail. The content
    // vendor is treated alike, so no card gets figures from the other source.
    for (const method of ['LoadBlockIndices', 'ZorvaLoadAllIndices', 'ProcessCommRequest'])
      road.broker.behave(method, { answer });
    road.broker.behave('GET /cmots/*', { answer });
    const page = await road.open({ stored: KNOWN });
    await page.getByRole('tab').first().waitFor();
    await picture(page, `overview-${state}`);
    await tab(page, 'Market');
    await picture(page, `movers-${state}`);
    // While answers are merely due there is nothing to try again, so this state ends with its
    // pictures.
    if (state === 'loading') return;
    road.broker.behaveWell();
    // Each card failed by itself and has its own button, so one tap doesn't bring back the others.
    for (const title of ['Top movers', 'Most active', 'Indices'])
      await card(page, title).getByRole('button', { name: 'Try again' }).tap();
    await market(page).locator('.movers .scrip').nth(5).waitFor();
    // Errors about the content vendor's addresses were caused on purpose. Any other line would be
    // a fault of the page.
    expect(road.takeErrors().filter((line) => !line.includes('/cmots/'))).toEqual([]);
  });
});
