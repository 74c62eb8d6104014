import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';

/** Money comes in and goes out once, by the account that the client has read, and he always reads what became of it. */

const road = openRoad();
const SCREENS = '/tests/pages/screens.html';
const open = (page: Page, state: string) => page.evaluate((name) => window.openScreen(name), state);
const screen = (page: Page, state: string) =>
  page.locator(`[data-screen="Main.${state}"] .screen:not([inert])`);
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const books = () => {
  const { world } = road.broker;
  return orders(world).books(world.accounts[0]!);
};
const shown = (paise: number) =>
  (paise / 100).toLocaleString('en-IN', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

afterEach(() => orders(road.broker.world).reset());

test.each([false, true])('Trading limits agree with the books; dark: %s', async (dark) => {
  const page = await road.logIn({ path: SCREENS, dark });
  road.broker.behave('GetProductBalanceTable', { answer: 'error', times: 1 });
  books().clear();
  books().post('Payment from HDFC Bank', 1_24_310_50);
  books().keep('IPO', 24_310_50);
  await open(page, 'Main.FundsView');
  const view = screen(page, 'FundsView');
  await view.locator('.summary').getByText('₹1,00,000.00').waitFor();
  await button(page, 'Try again').tap();
  await view.locator('.scrip').filter({ hasText: 'Trading' }).locator('.scrip-line').tap();
  await view.getByText('Kept back').waitFor();
  await view.locator('.scrip').filter({ hasText: 'IPO' }).getByText(shown(24_310_50)).waitFor();
  await road.picture(page, `funds-view-${dark ? 'dark' : 'light'}`);
  await road.checkAccess(page);

  books().post('Payment from HDFC Bank', 500_00);
  await button(page, 'Reload').tap();
  await view.locator('.summary').getByText('₹1,00,500.00').waitFor();
  expect(await view.locator('.scrip').first().innerText()).toContain('1,00,500.00');
});
