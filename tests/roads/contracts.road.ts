import type { Locator, Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { rupees } from '../../practice/records';
import { orders } from '../../practice/services/orders';
import { watchLists } from '../../practice/services/watchlist';
import type { Scrip } from '../../practice/types';
import { openRoad } from '../harness';
import { findScrip } from '../orders';
import { lastVisited } from '../visited';
import { button, openRow, shown, strip } from '../ways';

const road = openRoad();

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

const MARKS: Readonly<Record<number, string | undefined>> = {
  2: 'NSE FO',
  4: 'BSE FO',
  11: 'MCDS',
  13: 'NCDS',
  16: 'MSE FO',
  38: 'BCDS',
};

/** As lists, form and confirmation name it. */
function nameOf(scrip: Scrip): string {
  const { symbol, series, instrument, segment, exchange, expiry, strike, optionType } = scrip;
  const mark = MARKS[segment] ?? exchange;
  if (instrument === 'EQUITIES') return `${symbol} ${series} ${mark} `;
  const day = expiry.replace(/(..)(...)..(..)/, "$1 $2'$3").toUpperCase();
  const terms = optionType ? `${Number(rupees(scrip, strike))} ${optionType}` : 'FUT';
  return `${symbol} ${mark} ${day} ${terms}`;
}

const shownName = async (place: Locator) =>
  (await place.locator('.scrip-name').first().innerText())
    .replace(/\s+/g, ' ')
    .replace(/(\.\d*[1-9])0+ /, '$1 ');

/** From what a list shows to the exchange: what the client reads and confirms is what the broker gets. */
async function buy(page: Page, read = ''): Promise<Scrip> {
  const form = shown(page).filter({ has: page.locator('.order-submit') });
  await expect.poll(() => form.getByLabel('Price', { exact: true }).inputValue()).toMatch(/[1-9]/);
  await button(form.locator('.order-submit'), /^Buy /).tap();
  const confirm = button(page, 'Confirm buy');
  await confirm.waitFor();
  const confirmed = await shownName(page.locator('.confirmed-scrip'));
  const said = (label: string) => page.locator('.plain').filter({ hasText: label }).locator('strong');
  const terms = `${await said('Quantity').innerText()} at ${await said('Price').innerText()}`;
  const { orders: before } = orders(road.broker.world);
  const count = before.length;
  await confirm.tap();
  await expect.poll(() => before[count]?.exchangeNumber).toMatch(/\d/);
  const { scrip, quantity, price } = before[count]!;
  const name = nameOf(scrip);
  expect([read || confirmed, confirmed].map((text) => text.slice(0, name.length))).toEqual([name, name]);
  expect(terms.replaceAll(',', '')).toMatch(new RegExp(`^${quantity}( lots?)? at ${rupees(scrip, price)}$`));
  return scrip;
}

async function choose(place: Locator, label: string, name: string): Promise<void> {
  await place.getByLabel(label).tap();
  await place.page().getByRole('option', { name, exact: true }).tap();
}

/** Buys from a row, or from what its tap opens, and comes back to the list. */
async function buyFrom(page: Page, row: Locator, opened: Locator): Promise<Scrip> {
  await row.locator('.scrip-line').tap();
  // until the price of the underlying has come, the strike may move and nobody can buy
  await button(opened, 'Buy').waitFor();
  const read = await shownName(opened);
  await button(opened, 'Buy').tap();
  const bought = await buy(page, read);
  await button(shown(page), 'Back').tap();
  return bought;
}

test('From a watch list', async () => {
  const { world } = road.broker;
  const scrips = CONTRACTS.map((wanted) => findScrip(world, wanted));
  watchLists(world).get('ASHA01')!.push({ id: '9', name: 'ALL', scrips });
  const page = await road.logIn();
  await strip(page, 'Watch lists');
  await button(page, 'ALL').tap();
  for (const [at, scrip] of scrips.entries()) {
    const row = shown(page).locator('.scrips .scrip').nth(at);
    expect(await buyFrom(page, row, row)).toBe(scrip);
  }
});

test('From the search', async () => {
  const page = await road.logIn();
  await page.getByRole('button', { name: 'Search' }).tap();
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
      await expect.poll(() => rows.count()).toBe(exchanges);
      const picker = page.locator('.drawer-panel');
      const isShare = segment === 'Equity';
      await buyFrom(page, rows.nth(at), isShare ? rows.nth(at) : picker.locator('.sheet-end'));
      if (!isShare) await button(picker, 'Close').tap();
    }
});

/** As lists of movers call them, with the segment that each is. */
const MARKETS: [market: string, segment: number, ...instruments: string[]][] = [
  ['NSE cash', 1],
  ['BSE cash', 3],
  ['MSEI cash', 15],
  ['NSE derivatives', 2, 'Futures', 'Options'],
  ['BSE derivatives', 4, 'Futures', 'Options'],
  ['MSEI derivatives', 16, 'Futures', 'Options'],
  ['MCX derivatives', 5, 'Commodity futures'],
  ['NCDEX futures', 7],
  ['NMCE futures', 18],
  ['NSECDS', 13, 'Currency futures', 'Currency options'],
  ['BSECDS', 38, 'Currency futures', 'Currency options'],
  ['MSEI currency', 11, 'Currency futures', 'Currency options'],
];

test.each(['Most active', 'Top movers'])('From "%s"', async (list) => {
  const page = await road.logIn();
  const card = shown(page).locator('.movers', { hasText: list });
  for (const [market, segment, ...instruments] of MARKETS)
    for (const instrument of instruments.length > 0 ? instruments : [undefined]) {
      await page.getByRole('tab', { name: 'Market' }).tap();
      await choose(card, 'Market', market);
      if (instrument) await choose(card, 'Instrument', instrument);
      await card.locator('.scrip, .none').first().waitFor();
      // on some days nothing rises
      if (await card.locator('.none').isVisible())
        await button(card, /^(Gainers|Losers)$/)
          .and(card.locator('[aria-pressed="false"]'))
          .tap();
      const row = card.locator('.scrip').first();
      const bought = await buyFrom(page, row, row);
      expect([bought.segment, bought.optionType !== '']).toEqual([segment, /ptions/.test(instrument ?? '')]);
    }
});

test('From the holdings, the members of an index, and what was visited last', async () => {
  const visited = findScrip(road.broker.world, { segment: 38, instrument: 'FUTCUR', symbol: 'EURINR' });
  const page = await road.logIn({ stored: { LastVisited: lastVisited(visited) } });
  for (const list of ['My holdings', 'Last visited']) {
    const row = shown(page)
      .locator('.slide:not([inert]) section', { hasText: list })
      .locator('.scrip')
      .first();
    await buyFrom(page, row, row);
  }
  await shown(page).locator('.index-card', { hasText: 'Nifty 50' }).tap();
  for (const index of ['SENSEX', 'MCX METAL']) {
    await choose(shown(page), 'Index', index);
    const row = shown(page).locator('.scrips .scrip').first();
    await buyFrom(page, row, row);
  }
});

test('A list asks once for the terms of its contracts, and a tap asks again when none have come', async () => {
  road.broker.world.configuration['CLRA_MARKETMOVER_REFTIME'] = '4000';
  const asked = () => road.broker.received('LoadScripDetailsForApp').length;
  const lost = road.broker.behave('LoadScripDetailsForApp', { answer: 'cut' });
  const page = await road.logIn();
  await page.getByRole('tab', { name: 'Market' }).tap();
  const card = shown(page).locator('.movers', { hasText: 'Most active' });
  await choose(card, 'Market', 'BSECDS');
  await choose(card, 'Instrument', 'Currency options');
  await card.locator('.scrip').filter({ hasText: 'BCDS' }).first().locator('.scrip-line').tap();
  await button(card, 'Quote').tap();
  await page.getByText('No answer from the server').waitFor();
  lost();
  await button(card, 'Set an alert').tap();
  await page
    .getByRole('dialog')
    .getByText(/ 8\d(\.\d+)? [CP]E/)
    .waitFor();
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).tap();
  await card
    .getByText(/ 8\d(\.\d+)? [CP]E/)
    .nth(2)
    .waitFor();
  const before = asked();
  await page.waitForTimeout(5000);
  expect(asked()).toBe(before);
});

test('A position is closed where it was bought, though prices are finer where its own price is from', async () => {
  const { world } = road.broker;
  const [onNse, onBse] = [1, 3].map((segment) => findScrip(world, { segment, symbol: 'TARAMEDIA' }));
  world.trade(onNse!, 2343, 10);
  const { positions } = orders(world).books(world.accounts[0]!);
  const position = positions.of(onBse!, 'M');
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
  const price = page.getByLabel('Price', { exact: true });
  await expect.poll(() => price.inputValue()).toMatch(/^\d\d\.\d+/);
  await price.fill('86,385');
  await buy(page);
  expect(orders(world).orders.at(-1)).toMatchObject({ price: 863_850_000 });
});
