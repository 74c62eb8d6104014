/*
 * Checks where a guest's prices and lists come from: one of two content vendors, or the broker for
 * what they do not have. A test sets the configuration, opens the page as a guest and trades in
 * the broker's world; isLive then waits until the page shows the trades. The broker's record of
 * requests tells which source was asked. The configuration is shared by the tests, so beforeEach
 * puts the usual values back before each one.
 */
import type { Locator, Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { oneRow } from '../../practice/services/content';
import { refusal, type Scrip, type Texts } from '../../practice/types';
import { openRoad } from '../harness';
import { lastVisited } from '../visited';

/** Prices stand still, but for what a test trades. */
const road = openRoad();

/**
 * With FIRST the requests are expected under /cmots, with SECOND under /accord.
 */
const FIRST: Texts = { CLRA_ACCORD_SERVICE_ONOFF: 'OFF' };
const SECOND: Texts = { ZORVA_CMOTS_API_URL: '' };
let usual: Texts;

beforeEach(() => {
  // Copied once, before the first test has changed anything. Later runs keep that copy, so changes
  // of one test do not become the usual values of the next.
  usual ??= { ...road.broker.world.configuration };
  // The two intervals come after the usual values and so replace them. At 1000 a new price shows
  // soon after its trade.
  Object.assign(road.broker.world.configuration, usual, {
    AUTOREFRESH_TIMER_VALUE: '1000',
    ZORVA_CMOTS_BCAST_INTERVAL: '1000',
  });
});

const screen = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([hidden]):not([inert])`);
const market = (page: Page) => screen(page, 'MarketMain').locator('.slide:not([inert])');
const card = (page: Page, title: string) => market(page).locator('section', { hasText: title });
const button = (place: Locator, name: string) => place.getByRole('button', { name, exact: true });
const tab = async (page: Page, name: string) => {
  await page.getByRole('tab', { name }).tap();
  // The new slide moves in from the side; with its left edge at 0 it has arrived and can be
  // tapped.
  await expect.poll(async () => (await market(page).boundingBox())?.x).toBe(0);
};

const scripOf = (segment: number, symbol: string) =>
  road.broker.world.scrips.find((scrip) => scrip.segment === segment && scrip.symbol === symbol)!;
const indexOf = (name: string) => road.broker.world.indices.find((index) => index.name === name)!.scrip;

/** Trades at so many percent over yesterday's close. */
function move(scrip: Scrip, percent: number): void {
  const { world } = road.broker;
  // The price has to be a multiple of the tick. With a close of 10001, a tick of 5 and 7 percent,
  // 10701.07 becomes 10700, which shows as +6.99%.
  const price = Math.round((world.quote(scrip).close * (1 + percent / 100)) / scrip.tick) * scrip.tick;
  world.trade(scrip, price, scrip.lot);
}

/** Follows a price through two trades. */
async function isLive(place: Locator, scrip: Scrip): Promise<void> {
  // Two different prices are needed: the first could have come with the page's first load, the
  // second has to reach a page that is already open. Afterwards the scrip stands at about +9%.
  for (const percent of [7, 9]) {
    move(scrip, percent);
    await place
      .getByText(new RegExp(`\\+${percent}\\.0\\d%|\\+${percent - 1}\\.99%`))
      .first()
      .waitFor();
  }
}

const openAsGuest = (LastVisited: string, phone?: 'android') =>
  road.open({
    stored: { GuestRegister: '1', Walkthrough: '1', LastVisited },
    ...(phone && { phone: { platform: phone } }),
  });

/** Tokens that the broker's own service was asked for. */
const askedOfBroker = () =>
  road.broker
    .received('ProcessCommRequest')
    .flatMap(({ text }) => Array.from(text.matchAll(/\$7=(\d+)/g), ([, token]) => token));

/** HILLCEM is the ninth company that the vendors know. */
const CODE = '4009';

test.each([
  ['first', FIRST, { CMOTCode: CODE }, 'GET /cmots/*'],
  ['second', SECOND, { FINCode: CODE }, 'GET /accord/*'],
] as const)(
  'A guest sees live prices of the %s vendor, and of the broker where it knows none',
  async (name, configuration, codes, service) => {
    Object.assign(road.broker.world.configuration, configuration);
    const page = await openAsGuest(lastVisited(scripOf(1, 'HILLCEM'), codes));
    const [share, gold] = [scripOf(1, 'HILLCEM'), scripOf(5, 'GOLD')];
    await isLive(card(page, 'Last visited'), share);
    await isLive(market(page).locator('.index-row', { hasText: 'GOLD' }), gold);
    await isLive(market(page).locator('.index-card', { hasText: 'Nifty 50' }), indexOf('Nifty 50'));
    // Taken before the index and the quote are opened, so it covers the first screen alone. There
    // the share and gold must have come from the vendor, while the broker serves the index.
    const asked = askedOfBroker();
    expect(asked).not.toContain(share.token);
    expect(asked).not.toContain(gold.token);
    expect(road.broker.received(service).length).toBeGreaterThan(3);
    await road.picture(page, `content-guest-${name}`);
    await road.checkAccess(page);

    await market(page).locator('.index-card', { hasText: 'Nifty 50' }).tap();
    const index = screen(page, 'Index');
    await isLive(index, indexOf('Nifty 50'));
    await isLive(index.locator('.scrip', { hasText: 'DELTACO' }), scripOf(1, 'DELTACO'));
    await button(index, 'Back').tap();

    const row = card(page, 'Last visited').locator('.scrip');
    await row.locator('.scrip-line').tap();
    await button(row, 'Quote').tap();
    await isLive(screen(page, 'QuoteDetails'), share);
  },
);

test('Prices come back by themselves when the vendor was away', async () => {
  Object.assign(road.broker.world.configuration, FIRST);
  const page = await openAsGuest(lastVisited(scripOf(1, 'HILLCEM'), { CMOTCode: CODE }));
  const [row, share] = [card(page, 'Last visited'), scripOf(1, 'HILLCEM')];
  await isLive(row, share);
  road.broker.behave('GET /cmots/*', { answer: 'error' });
  move(share, 3);
  // Longer than two intervals of 1000, so the page has asked and failed meanwhile. It must keep
  // the old +9.0 and not empty the row.
  await page.waitForTimeout(2500);
  await expect.poll(() => row.textContent()).toContain('+9.0');
  road.broker.behaveWell();
  // Nothing is tapped: the new price has to come with the next round of asking.
  await row.getByText(/\+3\.0|\+2\.99/).waitFor();
  // The browser itself reports each failed load, which is expected here. Any other error would
  // come from the app.
  expect(road.takeErrors().filter((line) => !line.includes('Failed to load resource'))).toEqual([]);
});

test('A phone asks the vendors itself', async () => {
  Object.assign(road.broker.world.configuration, FIRST);
  const page = await openAsGuest(lastVisited(scripOf(1, 'HILLCEM'), { CMOTCode: CODE }), 'android');
  await isLive(card(page, 'Last visited'), scripOf(1, 'HILLCEM'));
  // Calls to CapacitorHttp show that the requests went through the phone's native side and not
  // through the page.
  const native = await page.evaluate(() =>
    window.phone.calls.filter(([service]) => service === 'CapacitorHttp'),
  );
  expect(native.length).toBeGreaterThan(0);
});

test('A scrip that the vendor lists as a mover opens its quote', async () => {
  const share = scripOf(1, 'GANGATEX');
  // Traded before the page opens, so the share has already moved when the vendor's list is first
  // read.
  move(share, 12);
  road.broker.behave('GET /cmots/*', { answer: oneRow });
  const page = await openAsGuest('[]');
  await tab(page, 'Market');
  const movers = card(page, 'Top movers');
  const row = movers.locator('.scrip').first();
  await row.getByText('GANGATEX').waitFor();
  await expect.poll(() => movers.locator('.scrip').count()).toBe(1);
  await isLive(row, share);
  await row.locator('.scrip-line').tap();
  await button(row, 'Quote').tap();
  const quote = screen(page, 'QuoteDetails');
  await quote.locator('ion-title', { hasText: 'GANGATEX' }).waitFor();
  await isLive(quote, share);
  // The scrip comes from the vendor's list, but no request to the broker's world may carry the
  // word "vendor".
  expect(road.broker.received().filter(({ text }) => text.includes('vendor'))).toEqual([]);
});

test('The vendor has the members of an index that the broker does not tell', async () => {
  road.broker.behave('GetIndexConstituentsDetails', { answer: refusal('No such index') });
  const page = await openAsGuest('[]');
  await market(page).locator('.index-card', { hasText: 'SENSEX' }).tap();
  const index = screen(page, 'Index');
  // DELTACO is looked up in segment 3 here, not in segment 1 as for Nifty 50, so the trades must
  // be made in the scrip that this index lists.
  await isLive(index.locator('.scrip', { hasText: 'DELTACO' }), scripOf(3, 'DELTACO'));
});

test('The indices of the world by continent; what could not be had is asked for again', async () => {
  const page = await openAsGuest('[]');
  await tab(page, 'Market');
  const indices = card(page, 'Indices');
  // The label of the field holds the present choice, so the caller has to say which one it starts
  // from.
  const choose = async (from: string, to: string) => {
    await indices.getByLabel(`Indices of: ${from}`).tap();
    await page.getByRole('option', { name: to, exact: true }).tap();
  };
  // One failure is ordered: the first request for Europe is lost and "Try again" gets the list.
  // The error is looked for at the end as status 500.
  road.broker.behave('GET /accord/*', { answer: 'error', times: 1 });
  await choose('Indian', 'European');
  await button(indices, 'Try again').tap();
  await indices.getByText('FTSE 100').waitFor();
  await road.picture(page, 'content-world');
  await road.checkAccess(page);
  await choose('European', 'American');
  await indices.getByText('Dow Jones').waitFor();
  expect(await indices.textContent()).not.toContain('FTSE');
  expect(road.takeErrors().join()).toContain('getGlobalIndices status 500');
});

test('A broker without the second vendor offers no other continent', async () => {
  Object.assign(road.broker.world.configuration, FIRST);
  const page = await openAsGuest('[]');
  await tab(page, 'Market');
  // The count below looks once, so the card has to be filled first; in an empty card the missing
  // field would prove nothing.
  await card(page, 'Indices').locator('.scrip').first().waitFor();
  expect(await card(page, 'Indices').getByLabel('Indices of').count()).toBe(0);
});
