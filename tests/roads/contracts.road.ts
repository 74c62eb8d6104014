import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { rupees } from '../../practice/records';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { findScrip } from '../orders';
import { button, openRow, shown, strip } from '../ways';

const road = openRoad();

/** From the open form to the exchange: what the client confirms is what the broker gets. */
async function buy(page: Page): Promise<void> {
  const form = shown(page).filter({ has: page.locator('.order-submit') });
  await expect.poll(() => form.getByLabel('Price', { exact: true }).inputValue()).toMatch(/[1-9]/);
  await button(form.locator('.order-submit'), /^Buy /).tap();
  const said = (label: string) => page.locator('.plain').filter({ hasText: label }).locator('strong');
  const terms = `${await said('Quantity').innerText()} at ${await said('Price').innerText()}`;
  const { orders: before } = orders(road.broker.world);
  const count = before.length;
  await button(page, 'Confirm buy').tap();
  await expect.poll(() => before[count]?.exchangeNumber).toMatch(/\d/);
  const { scrip, quantity, price } = before[count]!;
  expect(terms.replaceAll(',', '')).toMatch(new RegExp(`^${quantity}( lots?)? at ${rupees(scrip, price)}$`));
}

async function choose(place: Locator, label: string, name: string): Promise<void> {
  await place.getByLabel(label).tap();
  await place.page().getByRole('option', { name, exact: true }).tap();
}

test.each(['Most active', 'Top movers'])('%s', async (list) => {
  const page = await road.logIn();
  await page.getByRole('tab', { name: 'Market' }).tap();
  const card = shown(page).locator('.movers', { hasText: list });
  await choose(card, 'Market', 'BSECDS');
  await card.locator('.scrip').filter({ hasText: 'BCDS' }).first().locator('.scrip-line').tap();
  await button(card, 'Buy').tap();
  await buy(page);
});

test('A list asks once for the terms of its contracts, and a tap asks again when none have come', async () => {
  road.broker.world.configuration['CLRA_MARKETMOVER_REFTIME'] = '700';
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
  await page.waitForTimeout(2000);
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
