import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { rupees } from '../practice/records';
import { orders } from '../practice/services/orders';
import type { Scrip } from '../practice/types';
import type { Road } from './harness';
import { button, shown } from './ways';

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
export async function buy(road: Road, page: Page, read = ''): Promise<Scrip> {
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

export async function choose(place: Locator, label: string, name: string): Promise<void> {
  await place.getByLabel(label).tap();
  await place.page().getByRole('option', { name, exact: true }).tap();
}

/** Buys from a row, or from what its tap opens, and comes back to the list. */
export async function buyFrom(road: Road, page: Page, row: Locator, opened: Locator): Promise<Scrip> {
  await row.locator('.scrip-line').tap();
  // until the price of the underlying has come, the strike may move and nobody can buy
  await button(opened, 'Buy').waitFor();
  // a list of movers learns the strike of a currency option after its price
  await opened
    .locator('.scrip-name', { hasNotText: /'\d\d\s+[CP]E/ })
    .first()
    .waitFor();
  const read = await shownName(opened);
  await button(opened, 'Buy').tap();
  const bought = await buy(road, page, read);
  await button(shown(page), 'Back').tap();
  return bought;
}
