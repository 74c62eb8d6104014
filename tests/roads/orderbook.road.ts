import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import type { Order } from '../../practice/orders/order';
import { orders } from '../../practice/services/orders';
import type { Scrip } from '../../practice/types';
import { openRoad } from '../harness';
import { findScrip, placeOrder } from '../orders';

const road = openRoad();
const desk = () => orders(road.broker.world);
const share = (symbol = 'ABCIND') => findScrip(road.broker.world, { segment: 1, symbol });

/** Below the market, where nothing trades until a test wants it. */
const below = (scrip: Scrip) =>
  String(Math.floor((road.broker.world.quote(scrip).last * 0.95) / scrip.tick) * scrip.tick);

beforeEach(() => desk().reset());

const logIn = () => road.logIn({ path: '/tests/pages/screens.html' });
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const row = (page: Page, symbol: string) =>
  page.locator('[data-screen="Main.MOrderBook"] .screen:not([inert]) .scrip').filter({ hasText: symbol });

async function openBook(page: Page, symbol = 'ABCIND') {
  await page.evaluate(() => window.openScreen('Main.MOrderBook'));
  await row(page, symbol).first().locator('.scrip-line').tap();
}

const state = (order: Order) => () => `${order.status} ${order.traded}/${order.quantity} ${order.price}`;

test('An order is found in the book, changed, seen to trade in part, and its rest cancelled', async () => {
  const page = await logIn();
  const { world } = road.broker;
  const price = below(share());
  const order = await placeOrder(world, share(), { 12: '100', 14: price });
  await openBook(page);
  await button(page, 'Modify').tap();
  const field = page.getByLabel('Price', { exact: true });
  await expect.poll(() => field.inputValue()).toBe((Number(price) / 100).toFixed(2));
  const changed = Number(price) - share().tick;
  await field.fill((changed / 100).toFixed(2));
  await page.locator('.order-submit .main').tap();
  await button(page, /^Confirm/).tap();
  await expect.poll(state(order)).toBe(`PENDING 0/100 ${changed}`);
  await button(page, 'Order book').tap();

  world.trade(share(), changed, 40);
  await row(page, 'ABCIND').getByText('Part executed').waitFor();
  await row(page, 'ABCIND').locator('.scrip-line').tap();
  await button(page, 'Cancel').tap();
  await page
    .getByText(/^Do you want to Cancel the order\(s\)\?.*Buy 100 ABCIND .* 40 have traded$/)
    .waitFor();
  await button(page, 'Yes').tap();
  await expect.poll(state(order)).toBe(`CANCELLED 40/100 ${changed}`);
  await row(page, 'ABCIND').getByText('Cancelled').waitFor();
});
