/*
 * Compares what the portfolio, the depository and the stock view show with the books of a practice
 * broker. The tests set up holdings, positions and prices directly in the broker's world, partly
 * while the page is open, and then trade through the page or wait for it to follow. Since these
 * books are shared state, they are reset after every test.
 */
import type { Locator, Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { clients } from '../../practice/clients';
import { methods as holdingServices } from '../../practice/services/holdings';
import { orders } from '../../practice/services/orders';
import type { Scrip } from '../../practice/types';
import { openRoad } from '../harness';
import { findScrip, placeOrder } from '../orders';

const road = openRoad();
/**
 * These are functions so that the broker's world is read when a test runs, not while the modules
 * are loaded.
 */
const desk = () => orders(road.broker.world);
const books = () => desk().books(road.broker.world.accounts[0]!);
/**
 * The share in segment 1, which the portfolio shows as NSE; the tests take the one on BSE from
 * segment 3.
 */
const share = (symbol: string): Scrip => findScrip(road.broker.world, { segment: 1, symbol });

afterEach(() => desk().reset());

const screen = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([inert])`);
const button = (page: Locator | Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true });
/**
 * Finds rows by any part of their text, so a symbol with two rows, such as LOTUSPHRM, would match
 * both.
 */
const holding = (place: Locator, symbol: string) => place.locator('.scrip').filter({ hasText: symbol });

/**
 * Returns as soon as the first sum is there. The rows may come later, so a test that needs one
 * waits for it.
 */
async function openPortfolio(page: Page): Promise<Locator> {
  await button(page.getByRole('navigation', { name: 'Main screens' }), 'Portfolio').tap();
  const portfolio = screen(page, 'MyPortfolio');
  await portfolio.getByText(/^₹/).first().waitFor();
  return portfolio;
}

/** The sums on top, and the same sums of the rows, in paise. A figure that nobody knows counts nothing. */
const sums = (place: Locator) =>
  place.evaluate((root) => {
    // Whole paise can be compared without rounding errors: "₹1,234.50" becomes 123450. Text that
    // is no number gives NaN, which counts as 0.
    const paise = (text = '') => Math.round((Number.parseFloat(text.replace(/[₹,+]/g, '')) || 0) * 100);
    const texts = (selector: string) =>
      Array.from(root.querySelectorAll(selector), ({ textContent }) => textContent.trim());
    const sum = (selector: string) => texts(selector).reduce((total, text) => total + paise(text), 0);
    // Limited to the list right after the sort heads, so that other lists on the screen add
    // nothing. In a row, the large figure is the value and the small one the gain.
    const rows = '.sort-heads + [role=list] .scrip .number';
    const [, gain] = texts('.summary .pair b');
    return {
      onTop: [texts('.summary .facts > span')[0]?.replace('Shares', ''), gain].map(paise),
      below: [sum(`${rows} strong`), sum(`${rows} small`)],
    };
  });

const names = (place: Locator) =>
  place.locator('.sort-heads + [role=list] .scrip-name strong').allInnerTexts();

test('The portfolio is the sum of its rows while prices move, sorted as the client likes', async () => {
  const { world } = road.broker;
  const page = await road.logIn();
  const portfolio = await openPortfolio(page);
  await holding(portfolio, 'ABCIND').waitFor();
  for (const move of [500, -300, 1500]) {
    // Prices are in paise: the moves are 5 rupees up, 3 down and 15 up, each from the last price.
    world.trade(share('ABCIND'), world.quote(share('ABCIND')).last + move, 5);
    // Groups digits the Indian way. 40 shares at 250000 paise are 250000 × 40 / 100, shown as
    // 1,00,000.00.
    const value = new Intl.NumberFormat('en-IN', { minimumFractionDigits: 2 });
    await holding(portfolio, 'ABCIND')
      .getByText(value.format((world.quote(share('ABCIND')).last * 40) / 100))
      .waitFor();
    // What the top shows beyond its rows, for value and gain. It is polled, as the two may be
    // drawn at different moments, and has to come to 0 for both.
    const beyondRows = async () => {
      const { onTop, below } = await sums(portfolio);
      return onTop.map((sum, at) => sum - below[at]!);
    };
    await expect.poll(beyondRows).toEqual([0, 0]);
  }
  await road.checkAccess(page);
  // a share and its bond have one symbol
  await expect
    .poll(() => names(portfolio))
    .toEqual(['LOTUSPHRM EQ', 'OMEGABNK', 'ABCIND', 'KAVERISTL', 'LOTUSPHRM N5', 'DELTACO']);
  await button(portfolio, /^Gain/).tap();
  // nobody knows what the first one has earned: it stands below what the screen shows
  await expect
    .poll(async () => (await names(portfolio)).slice(0, 5))
    .toEqual(['OMEGABNK', 'LOTUSPHRM N5', 'DELTACO', 'KAVERISTL', 'ABCIND']);

  await holding(portfolio, 'ABCIND').locator('.scrip-line').tap();
  await button(portfolio, 'Buy').tap();
  await button(screen(page, 'OrderEntry'), 'Buy 1 ABCIND').waitFor();
});

test.each([
  ['the broker may deliver his shares', 'ASHA01'],
  ['the depository has to be asked', 'CDSL08'],
])('A part of a holding is sold, and what is left of it stands there: %s', async (_, userId) => {
  const client = clients(road.broker.world).get(userId)!;
  const own = desk().books(client.account);
  // Starts from empty books, so that the 65 shares are all he has. Where they lie differs between
  // the two clients and decides whether the depository is asked.
  own.clear();
  own.hold(share('OMEGABNK'), 65, { price: 1300, place: client.depository });
  const page = await road.logIn({}, client.account);
  const portfolio = await openPortfolio(page);
  await holding(portfolio, 'OMEGABNK').locator('.scrip-line').tap();
  await button(portfolio, 'Sell').tap();
  const quantity = screen(page, 'OrderEntry').getByLabel('Quantity', { exact: true });
  // The form proposes the whole holding; 25 is filled in over it after that, or the proposal could
  // overwrite it.
  await expect.poll(() => quantity.inputValue()).toBe('65');
  desk().treat({ fill: 'all' });
  await quantity.fill('25');
  await page.locator('.order-submit .main').and(page.locator(':enabled')).last().tap();
  if (userId === 'CDSL08') {
    // The wait for the new page begins before the tap and is awaited after it. Begun later, it
    // could miss a page that opens at once.
    const opened = page.context().waitForEvent('page');
    await button(page, /^Authenticate/).tap();
    await button(await opened, 'Authorise').click();
  }
  await button(page, 'Confirm sell').and(page.locator(':enabled')).tap();
  await button(screen(page, 'OrderResult'), 'Back').tap();
  await openPortfolio(page);
  // 65 less 25 leaves 40. Selling doesn't change the price at which the rest was bought.
  await holding(portfolio, 'OMEGABNK').getByText('40 at 1,300.00').waitFor();
  // the broker's log follows what the depository is asked
  expect(road.takeErrors().filter((line) => !line.includes('EDIS Req'))).toEqual([]);
});

test('Dashboard, portfolio and depository tell the same; the depository knows the transactions of last month', async () => {
  // a broker may have the application keep this screen
  road.broker.world.menu.find(({ state }) => state === 'Main.DP')!.cached = true;
  const page = await road.logIn({ dark: true });
  await screen(page, 'MarketMain').getByText('My holdings').waitFor();
  const dashboard = screen(page, 'MarketMain').locator('.worth');
  await dashboard.waitFor();
  // The currency sign is cut off, so that the bare figure can be looked for in the portfolio; for
  // the depository it is put back.
  const value = (await dashboard.locator('strong').first().innerText()).slice(1);
  const portfolio = await openPortfolio(page);
  await holding(portfolio, 'ABCIND').waitFor();
  await portfolio.getByText(value).waitFor();
  await button(portfolio, 'Menu').tap();
  await button(page, 'Holdings and reports').tap();
  await button(page, 'DP gateway').tap();
  const depository = screen(page, 'DP');
  await depository.getByText(`₹${value}`).waitFor();
  await holding(depository, 'KAVERISTL').locator('.scrip-line').tap();
  // The last figure is what remains of the first: 500 less 120 is 380.
  await depository.getByRole('row', { name: 'Depository 500 120 380' }).waitFor();
  await road.checkAccess(page, 'holdings');
  await road.picture(page, 'depository');

  await depository.getByRole('tab', { name: 'Transaction report' }).tap();
  await depository.getByText('No Data Found!').waitFor();
  // The period shown at first has no transactions, so it is widened to three months to reach those
  // of last month.
  await button(depository, 'Change').tap();
  await button(page, '3 months').tap();
  await road.picture(page, 'depository-filter');
  await button(page, 'Submit').tap();
  await depository.getByText('Arya Paints Ltd').tap();
  await depository.getByText('INE714P01014').waitFor();
  await road.checkAccess(page, 'transactions');
  await road.picture(page, 'depository-transactions');

  await openPortfolio(page);
  await button(portfolio, 'Menu').tap();
  await button(page, 'DP gateway').tap();
  // Neither the tab nor the period is chosen again: the kept screen has to come back with the
  // report as it was left.
  await depository.getByText('Arya Paints Ltd').waitFor();
});

test('What is missing is said, and a trade that comes while the list is loaded is in it', async () => {
  const { broker } = road;
  // This one fails once, the next one until its behaviour is replaced. The first retry therefore
  // mends one notice and leaves the other standing.
  broker.behave('GetMyPortfolio', { answer: 'error', times: 1 });
  broker.behave('FetchMyHoldingDetails', { answer: 'error' });
  const page = await road.logIn();
  await button(page.getByRole('navigation', { name: 'Main screens' }), 'Portfolio').tap();
  const portfolio = screen(page, 'MyPortfolio');
  await portfolio.getByText('Your holdings could not be loaded').waitFor();
  await portfolio.getByText('Your funds could not be loaded').waitFor();
  await road.picture(page, 'portfolio-failed');
  await button(portfolio, 'Try again').first().tap();
  await portfolio.getByText(/^₹/).first().waitFor();

  // the depository answers, and the broker's own books don't
  broker.behave('FetchMyHoldingDetails', {
    // Lets the practice service answer and takes one part out, so the rest stays as it would be.
    // The answer carries JSON as a string, which has to be parsed and written again.
    answer: async (call) => {
      const reply = await holdingServices['PGDPJSONWCF.svc/FetchMyHoldingDetails']!(call);
      const told = { ...JSON.parse(reply.ResponseString), StockViewData: null };
      return { ...reply, ResponseString: JSON.stringify(told) };
    },
  });
  // Playwright refuses to tap when several elements match, so this also needs the other notice to
  // be gone.
  await button(portfolio, 'Try again').tap();
  await portfolio.getByText('A part of your shares could not be read').waitFor();
  await holding(portfolio, 'KAVERISTL').waitFor();
  await road.picture(page, 'portfolio-partial');

  // The list is under way for at least 600 ms, and the order below is filled in the meantime. The
  // 30 shares have to show, whether or not the late list knows of them.
  broker.behave('FetchMyHoldingDetails', { delay: 600 });
  await button(portfolio, 'Try again').tap();
  desk().treat({ fill: 'all' });
  await placeOrder(broker.world, share('XYZPOWER'), { 368: 'D', 12: '30' });
  await holding(portfolio, 'XYZPOWER').scrollIntoViewIfNeeded();
  await holding(portfolio, 'XYZPOWER').getByText('30 at').waitFor();

  books().clear();
  await button(portfolio, 'Reload').tap();
  await portfolio.getByText('My Holdings Data Not Available!').waitFor();
  // An empty portfolio has to show zero for both sums, not the last figures.
  await expect.poll(async () => (await sums(portfolio)).onTop).toEqual([0, 0]);
  await road.picture(page, 'portfolio-empty');
  // The failures were brought about on purpose, so the errors that they left are taken away here.
  road.takeErrors();
});

test('The positions that lose are closed from the portfolio', async () => {
  const { world } = road.broker;
  const positions = books().positions;
  // Empties the array in place; the books go on using the same one.
  positions.all.length = 0;
  const { last } = world.quote(share('ABCIND'));
  // Bought 5 rupees above the last price, 20 shares lose 100 rupees. The 40 on the other exchange
  // were bought 5 below the same price and gain.
  positions.of(share('ABCIND'), 'M').book('B', 20, last + 500);
  const elsewhere = findScrip(world, { segment: 3, symbol: 'ABCIND' });
  positions.of(elsewhere, 'M').book('B', 40, last - 500);
  positions.of(share('OMEGABNK'), 'M').book('B', 30, world.quote(share('OMEGABNK')).last - 500);
  const against = findScrip(world, { segment: 3, symbol: 'OMEGABNK' });
  // 10 sold on BSE stand against the 30 bought on NSE, which matters when the profitable ones are
  // closed.
  positions.of(against, 'M').book('S', 10, world.quote(share('OMEGABNK')).last);
  const page = await road.logIn();
  const portfolio = await openPortfolio(page);
  await portfolio.getByText('2 with a profit, 1 with a loss').tap();
  // The names are picked by " on ", which stands between symbol and exchange.
  const group = (name: string) => portfolio.getByRole('group', { name }).getByText(/ on /);
  await expect.poll(() => group('Losing').allTextContents()).toEqual(['ABCIND on NSE']);
  expect(await group('Most profitable').allTextContents()).toContain('ABCIND on BSE');
  await road.picture(page, 'portfolio-positions');
  desk().treat({ fill: 'all' });
  await button(portfolio, 'Close losing').tap();
  await button(page, 'YES').tap();
  // Asks the broker's books, not the page: the position must really be closed there.
  await expect.poll(() => positions.of(share('ABCIND'), 'M').netQuantity).toBe(0);
  await portfolio.getByText('2 with a profit', { exact: true }).waitFor();
  // The profitable positions must not have been touched by closing the losing one.
  expect([share('OMEGABNK'), elsewhere].map((scrip) => positions.of(scrip, 'M').netQuantity)).toEqual([
    30, 40,
  ]);
  await button(portfolio, 'Close profitable').tap();
  // Of the 30 on NSE, 10 are already offset by the sale on BSE. Selling them too would close them
  // twice, so he is told that they are left out.
  await page.getByText('10 of OMEGABNK on NSE: already closed on another exchange').waitFor();
});

test('The stock view knows where shares lie, and sells what was bought today by itself', async () => {
  const { world } = road.broker;
  const { last } = world.quote(share('XYZPOWER'));
  // he has some of them, of a bonus issue too, and some of a company that nobody trades any more
  const client = world.accounts[1]!;
  // Bought today, these 40 are a position for delivery that stands beside the older shares.
  desk().books(client).positions.of(share('XYZPOWER'), 'D').book('B', 40, last);
  const page = await road.logIn({}, client);
  await button(screen(page, 'MarketMain'), 'Menu').tap();
  await button(page, 'Holdings and reports').tap();
  await button(page, 'Holdings').tap();
  const view = screen(page, 'StockView');
  await holding(view, 'XYZPOWER').getByText('220 at').waitFor();
  await holding(view, 'OLDMILLS').locator('.scrip-line').tap();
  await road.picture(page, 'stock-view');
  await road.checkAccess(page);
  // Looked for within the panel of the open tab, since the other tab has a Sell of its own. No
  // order can be made for this company, and he is told so.
  await button(view.getByRole('tabpanel', { name: 'Combined view' }), 'Sell').tap();
  await page.getByText('Script details not available').waitFor();
  await button(page, 'OK').tap();
  await view.getByRole('tab', { name: 'SAR + today holding' }).tap();
  const recent = view.getByRole('tabpanel', { name: 'SAR + today holding' });
  // Found by its free quantity, as the symbol may stand in more than one row.
  await holding(recent, '40 free').locator('.scrip-line').tap();
  await road.picture(page, 'stock-view-today');
  await button(recent, 'Sell').tap();
  const quantity = screen(page, 'OrderEntry').getByLabel('Quantity', { exact: true });
  // The form proposes the 40 bought today, not the 220 of the combined view.
  await expect.poll(() => quantity.inputValue()).toBe('40');
});
