/*
 * Drives the application in a browser and buys contracts from several of the places where they are
 * listed: watch lists, the search, holdings, index members, lists of movers and what was visited
 * last. The tests share one `road`, whose broker holds the world of contracts, quotes and books
 * that they both prepare and check. A test seeds this world or the device's storage first, then
 * logs in, taps its way to a row and lets `buyFrom` do the purchase. The last three tests look at
 * the details: when a list asks for contract terms, where a position is closed, and how a typed
 * price is read.
 */
import { afterEach, expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { watchLists } from '../../practice/services/watchlist';
import type { Scrip } from '../../practice/types';
import { buy, buyFrom, choose } from '../contracts';
import { openRoad } from '../harness';
import { findScrip } from '../orders';
import { lastVisited } from '../visited';
import { button, openRow, shown, strip } from '../ways';

const road = openRoad();

// The tests share one world, and some look at `orders.at(-1)`, so orders of one test must not be
// left for the next.
afterEach(() => orders(road.broker.world).reset());

/** Each segment in which clients trade, and each kind of contract that several exchanges list. */
const CONTRACTS: Partial<Scrip>[] = [
  ...[1, 3, 15].map((segment) => ({ segment, symbol: 'ABCIND' })),
  ...[2, 4].map((segment) => ({ segment, instrument: 'FUTSTK', symbol: 'ABCIND' })),
  ...[2, 4, 16].map((segment) => ({ segment, instrument: 'OPTIDX' })),
  ...[5, 7, 18].map((segment) => ({ segment, instrument: 'FUTCOM' })),
  ...[5, 7].map((segment) => ({ segment, instrument: 'OPTFUT' })),
  ...[11, 13, 38].flatMap((segment) => [
    { segment, instrument: 'FUTCUR' },
    { segment, instrument: 'OPTCUR' },
  ]),
  { segment: 11, instrument: 'FUTIRF' },
  { segment: 13, instrument: 'FUTIRC' },
  { segment: 16, instrument: 'FUTIDX' },
  // nobody else lists what these do
  ...[9, 17, 19, 25, 33].map((segment) => ({ segment })),
];

test('From a watch list', async () => {
  const { world } = road.broker;
  // One contract is looked up for each entry of the table. The list is put into the world before
  // the login, and its order matters: the row at place `at` is expected to be the scrip at place
  // `at`.
  const scrips = CONTRACTS.map((wanted) => findScrip(world, wanted));
  watchLists(world).get('ASHA01')!.push({ id: '9', name: 'ALL', scrips });
  const page = await road.logIn();
  await strip(page, 'Watch lists');
  await button(page, 'ALL').tap();
  for (const [at, scrip] of scrips.entries()) {
    const row = shown(page).locator('.scrips .scrip').nth(at);
    // `toBe` compares identity, so the purchase has to end in the very scrip object that was put
    // into the list, not in one that merely has the same symbol on another exchange.
    expect(await buyFrom(road, page, row, row)).toBe(scrip);
  }
});

test('From the search', async () => {
  const page = await road.logIn();
  await page.getByRole('button', { name: 'Search' }).tap();
  // The number is how many exchanges list the symbol in that segment. It serves twice: as the
  // count of rows to wait for, and as the number of rounds, so that a purchase is made from each
  // row.
  for (const [segment, symbol, exchanges] of [
    ['Equity', 'ABCIND', 4],
    ['Equity future', 'ABCIND', 2],
    ['Equity option', 'SENSEX', 1],
    ['Currency future', 'USDINR', 3],
    ['Currency option', 'USDINR', 3],
    ['Commodity future', 'GUARSEED', 1],
    ['Commodity option', 'GOLD', 1],
  ] as const)
    for (let at = 0; at < exchanges; at++) {
      await button(page, segment).tap();
      await page.getByLabel('Symbol or company').fill(symbol);
      const rows = shown(page).locator('.scrip');
      // `nth(at)` is used only once the count is right; a list still being filled could give
      // another row.
      await expect.poll(() => rows.count()).toBe(exchanges);
      const picker = page.locator('.drawer-panel');
      const isShare = segment === 'Equity';
      // A share is bought in its own row. For a future or an option the order starts from the end
      // of the sheet in the drawer panel, which is then closed so that the next round finds the
      // search uncovered.
      await buyFrom(road, page, rows.nth(at), isShare ? rows.nth(at) : picker.locator('.sheet-end'));
      if (!isShare) await button(picker, 'Close').tap();
    }
});

test('From the holdings, the members of an index, and what was visited last', async () => {
  // The device's storage is filled before the login, so that "Last visited" has a row in it
  // although this client has opened nothing yet.
  const visited = findScrip(road.broker.world, { segment: 38, instrument: 'FUTCUR', symbol: 'EURINR' });
  const page = await road.logIn({ stored: { LastVisited: lastVisited(visited) } });
  for (const list of ['My holdings', 'Last visited']) {
    const row = shown(page)
      .locator('.slide:not([inert]) section', { hasText: list })
      .locator('.scrip')
      .first();
    await buyFrom(road, page, row, row);
  }
  // The card of one index leads to the screen of members, where the other two are chosen by name.
  await shown(page).locator('.index-card', { hasText: 'Nifty 50' }).tap();
  for (const index of ['SENSEX', 'MCX METAL']) {
    await choose(shown(page), 'Index', index);
    const row = shown(page).locator('.scrips .scrip').first();
    await buyFrom(road, page, row, row);
  }
});

test('A list asks once for the terms of its contracts, and a tap asks again when none have come', async () => {
  road.broker.world.configuration['CLRA_MARKETMOVER_REFTIME'] = '4000';
  const asked = () => road.broker.received('LoadScripDetailsForApp').length;
  // `behave` returns the function that ends the behaviour. Until `lost()` is called, requests for
  // contract details get no answer, which gives the message awaited below.
  const lost = road.broker.behave('LoadScripDetailsForApp', { answer: 'cut' });
  const page = await road.logIn();
  await page.getByRole('tab', { name: 'Market' }).tap();
  const card = shown(page).locator('.movers', { hasText: 'Most active' });
  await choose(card, 'Market', 'BSECDS');
  await choose(card, 'Instrument', 'Currency options');
  const first = card.locator('.scrip').filter({ hasText: 'BCDS' }).first().locator('.scrip-line');
  await first.tap();
  await button(card, 'Quote').tap();
  await page.getByText('No answer from the server').waitFor();
  lost();
  await button(card, 'Set an alert').tap();
  // The pattern wants a strike of two digits that begins with 8, perhaps with decimals, and then
  // CE or PE, as in " 85.5 CE". Such a name can be shown only after the terms of the contract have
  // come.
  await page
    .getByRole('dialog')
    .getByText(/ 8\d(\.\d+)? [CP]E/)
    .waitFor();
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).tap();
  // a row that stands open holds its list still
  await first.tap();
  await card
    .getByText(/ 8\d(\.\d+)? [CP]E/)
    .nth(2)
    .waitFor();
  // The count is taken after a third name has appeared in the card. The five seconds that follow
  // are longer than the 4000 configured above, and in them the number of requests must not grow.
  const before = asked();
  await page.waitForTimeout(5000);
  expect(asked()).toBe(before);
});

test('A position is closed where it was bought, though prices are finer where its own price is from', async () => {
  const { world } = road.broker;
  const [onNse, onBse] = [1, 3].map((segment) => findScrip(world, { segment, symbol: 'TARAMEDIA' }));
  // The trade puts the price on segment 1 at 2343 paise, while the position is held on segment 3.
  // The sale must go to segment 3 at 2345, so 23.43 is expected to become 23.45.
  world.trade(onNse!, 2343, 10);
  const { positions } = orders(world).books(world.accounts[0]!);
  const position = positions.of(onBse!, 'M');
  // The position is booked straight into the books without an order, so the last order found at
  // the end can only be the one that closes it.
  position.book('B', 40, world.quote(onBse!).last);
  const page = await road.logIn();
  await openRow(page, 'Orders, Net position', 'TARAMEDIA', 'Square off');
  await button(page, 'Submit 1 order').tap();
  await page.getByText('Sell 40 at 23.45').last().waitFor();
  await button(page, 'Yes').tap();
  await expect.poll(() => orders(world).orders.at(-1)).toMatchObject({ scrip: onBse, price: 2345 });
});

test('On a phone whose keys have a comma, a currency is bought at the price that was typed', async () => {
  const { world } = road.broker;
  const page = await road.logIn();
  await strip(page, 'Watch lists');
  await button(page, 'FNO').tap();
  await shown(page).locator('.scrip').filter({ hasText: 'USDINR' }).locator('.scrip-line').tap();
  await button(page, 'Buy').tap();
  // Without `exact` a longer label that contains the word, such as "Trigger price", would match as
  // well.
  const price = page.getByLabel('Price', { exact: true });
  // The form fills in a price by itself. Typing before that has happened could lose the typed
  // value.
  await expect.poll(() => price.inputValue()).toMatch(/^\d\d\.\d+/);
  await price.fill('86,385');
  await buy(road, page);
  // The comma is read as a decimal point: "86,385" is 86.385, and times 10,000,000 that is
  // 863,850,000. Currency prices are kept in this finer unit, unlike the share price of 2345
  // above, which is in paise.
  expect(orders(world).orders.at(-1)).toMatchObject({ price: 863_850_000 });
});
