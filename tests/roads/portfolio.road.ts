import type { Locator, Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import type { Scrip } from '../../practice/types';
import { openRoad } from '../harness';
import { findScrip } from '../orders';

const road = openRoad();
const desk = () => orders(road.broker.world);
const share = (symbol: string): Scrip => findScrip(road.broker.world, { segment: 1, symbol });

afterEach(() => desk().reset());

const screen = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([inert])`);
const button = (page: Locator | Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true });
const holding = (place: Locator, symbol: string) => place.locator('.scrip').filter({ hasText: symbol });

async function openPortfolio(page: Page): Promise<Locator> {
  await button(page.getByRole('navigation', { name: 'Main screens' }), 'Portfolio').tap();
  const portfolio = screen(page, 'MyPortfolio');
  await portfolio.getByText(/^₹/).first().waitFor();
  return portfolio;
}

/** The sums on top, and the same sums of the rows, in paise. A figure that nobody knows counts nothing. */
const sums = (place: Locator) =>
  place.evaluate((root) => {
    const paise = (text = '') => Math.round((Number.parseFloat(text.replace(/[₹,+]/g, '')) || 0) * 100);
    const texts = (selector: string) =>
      Array.from(root.querySelectorAll(selector), ({ textContent }) => textContent.trim());
    const sum = (selector: string) => texts(selector).reduce((total, text) => total + paise(text), 0);
    const rows = '.sort-heads + [role=list] .scrip .number';
    const [, gain] = texts('.summary .pair b');
    return {
      onTop: [texts('.summary .facts > span')[0]?.replace('Stocks', ''), gain].map(paise),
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
    world.trade(share('ABCIND'), world.quote(share('ABCIND')).last + move, 5);
    const value = new Intl.NumberFormat('en-IN', { minimumFractionDigits: 2 });
    await holding(portfolio, 'ABCIND')
      .getByText(value.format((world.quote(share('ABCIND')).last * 40) / 100))
      .waitFor();
    const { onTop, below } = await sums(portfolio);
    expect(onTop).toEqual(below);
  }
  await road.checkAccess(page);
  expect(await names(portfolio)).toEqual(['LOTUSPHRM', 'OMEGABNK', 'ABCIND', 'KAVERISTL', 'DELTACO']);
  await button(portfolio, /^Gain/).tap();
  // nobody knows what the first one has earned
  await expect
    .poll(() => names(portfolio))
    .toEqual(['OMEGABNK', 'KAVERISTL', 'DELTACO', 'ABCIND', 'LOTUSPHRM']);
});

test('A part of a holding is sold, and what is left of it stands there after the trade', async () => {
  const page = await road.logIn();
  const portfolio = await openPortfolio(page);
  await holding(portfolio, 'OMEGABNK').locator('.scrip-line').tap();
  await button(portfolio, 'Sell').tap();
  const quantity = screen(page, 'OrderEntry').getByLabel('Quantity', { exact: true });
  await expect.poll(() => quantity.inputValue()).toBe('65');
  await road.picture(page, 'portfolio-sell');
  desk().treat({ fill: 'all' });
  await quantity.fill('25');
  await page.locator('.order-submit .main').and(page.locator(':enabled')).last().tap();
  await button(page, 'Confirm sell').and(page.locator(':enabled')).tap();
  await button(screen(page, 'OrderResult'), 'Back').tap();
  await openPortfolio(page);
  await holding(portfolio, 'OMEGABNK').getByText('40 at').waitFor();
  await road.picture(page, 'portfolio-sold');
});

test('Dashboard, portfolio and depository tell the same', async () => {
  const page = await road.logIn();
  const dashboard = screen(page, 'MarketMain').locator('.card', { hasText: 'My holdings' });
  const worth = await dashboard.locator('.worth strong').first().innerText();
  const portfolio = await openPortfolio(page);
  await holding(portfolio, 'ABCIND').waitFor();
  const [stocks] = (await sums(portfolio)).below;
  expect(Math.round(Number(worth.replace(/[₹,]/g, '')) * 100)).toBe(stocks);
});
