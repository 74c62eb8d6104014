/*
 * Sends orders from each list that offers them and counts the taps by making exactly those: the
 * row, its side, the submit button and the confirmation. A shared helper makes the last two, waits
 * until the broker's desk holds one order more, and goes back, where the row must be visible
 * again. The desk is emptied after each test.
 */
import type { Locator, Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';

/** In a falling market each tap counts: a row, its side, the order, the yes; and the next order begins where this one did. */

const road = openRoad();
const desk = () => orders(road.broker.world);
const button = (place: Page | Locator, name: string | RegExp) =>
  place.getByRole('button', { name, exact: true });
const screen = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([inert])`);
const open = (page: Page, name: string) => page.evaluate((state) => window.openScreen(state), `Main.${name}`);

afterEach(() => desk().reset());

/** The last two taps, from the form as it opens; then the way back. */
async function send(page: Page): Promise<void> {
  const sent = desk().orders.length;
  // Matches the button only once it is enabled, so a form that is still loading does not swallow
  // the tap.
  await screen(page, 'OrderEntry').locator('.order-submit .main').and(page.locator(':enabled')).tap();
  await button(page, /^Confirm (buy|sell)$/)
    .and(page.locator(':enabled'))
    .tap();
  // Counted from the number before, as one test sends several orders in a row.
  await expect.poll(() => desk().orders.length).toBe(sent + 1);
  await button(screen(page, 'OrderResult'), 'Back').tap();
}

const SHARES = '.scrip:visible';

test.each([
  ['the watch list', 'WatchList', `.slide:not([inert]) ${SHARES}`, 'Buy'],
  ['the shares on the first screen', 'MarketMain', `.card:has(h2:text-is("My holdings")) ${SHARES}`, 'Buy'],
  ['the portfolio', 'MyPortfolio', `.card:has(.sort-heads) ${SHARES}`, 'Buy'],
  ['the holdings', 'StockView', `.slide:not([inert]) ${SHARES}`, 'Buy'],
  ['the depository', 'DP', `.slide:not([inert]) ${SHARES}`, 'Buy'],
  ['a scanner', 'Scanner', SHARES, 'Buy'],
  ['the positions', 'NetPosition', `${SHARES}:has-text("NATURALGAS")`, 'Square off'],
])('From %s an order is sent with four taps, and leads back there', async (_name, state, rows, side) => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  await open(page, state);
  // Looked up on the active screen only, so waiting for it at the end proves that the way back led
  // here and not elsewhere.
  const row = screen(page, state).locator(rows).first();
  await row.locator('.scrip-line').tap();
  await button(row, side).tap();
  await send(page);
  await row.waitFor();
});

test('From movers, members of an index and a quote an order leads back, too; the quote needs one tap less', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  const from = async (state: string) => {
    const row = screen(page, state).locator(SHARES).nth(1);
    await row.locator('.scrip-line').tap();
    await button(row, 'Buy').tap();
    await send(page);
    await row.waitFor();
    // Hands the row back so that the caller can go on from it to the quote.
    return row;
  };
  await screen(page, 'MarketMain').locator('.index-card').first().tap();
  const member = await from('Index');
  await member.locator('.scrip-line').tap();
  await button(member, 'Quote').tap();
  const quote = screen(page, 'QuoteDetails');
  await button(quote, 'Sell').waitFor();
  // The quote has its own Buy button, so the tap on a row falls away.
  await button(quote, 'Buy').tap();
  await send(page);
  await button(quote, 'Buy').waitFor();
  await open(page, 'MarketMain');
  await page.getByRole('tab', { name: 'Market', exact: true }).tap();
  await button(page, 'View all: Top movers').tap();
  await from('TopGL');
});
