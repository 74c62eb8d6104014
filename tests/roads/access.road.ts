import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { menu } from '../../practice/services/menu';
import { orders } from '../../practice/services/orders';
import { watchLists } from '../../practice/services/watchlist';
import { fileOf } from '../../src/screens';
import { openRoad } from '../harness';
import { findScrip, orderText, placeOrder } from '../orders';

const road = openRoad();
const SCREENS = '/tests/pages/screens.html';
const KNOWN = { GuestRegister: '1', Walkthrough: '1' };

const controllers = Object.keys(import.meta.glob('../../src/Controllers/*/ctrl_*.ts')).join();

/** Every screen of the menu that is built, one for each controller. */
const STANDING = [...new Map(menu.map((entry) => [entry.controller, entry])).values()]
  .filter(({ shown, controller }) => shown !== false && controllers.includes(`/${fileOf(controller)}.ts`))
  .map(({ state }) => state.slice('Main.'.length));

afterEach(() => orders(road.broker.world).reset());

const share = () => findScrip(road.broker.world, { segment: 1, symbol: 'ABCIND' });
const screen = (page: Page) => page.locator('.screen:not([inert], [hidden])');
const button = (page: Page, name: string | RegExp) =>
  screen(page).getByRole('button', { name, exact: true }).first();

/** Opens a screen and waits until its content has come. */
async function open(page: Page, name: string, parameter?: unknown): Promise<void> {
  await page.evaluate(([to, handed]) => window.openScreen(to as string, handed), [`Main.${name}`, parameter]);
  await page.locator(`[data-screen="Main.${name}"]`).waitFor();
  await expect.poll(() => page.locator('.screen:visible').count()).toBe(1);
  await untilLoaded(page);
}

const untilLoaded = (page: Page) =>
  expect.poll(() => screen(page).locator('.placeholder.loading:not([inert] *)').count()).toBe(0);

/** The screen as it stands, or each of its tabs. */
async function check(page: Page, name: string): Promise<void> {
  const tabs = await screen(page).getByRole('tab').all();
  if (tabs.length === 0) await road.checkAccess(page, name);
  for (const tab of tabs) {
    await tab.tap();
    await untilLoaded(page);
    await road.checkAccess(page, `${name}, ${await tab.innerText()}`);
  }
}

const FOR_GUESTS = [
  ...['QuickTour', 'GuestAccount', 'GuestLogin', 'GuestSignUp', 'GuestForgotPassword', 'CreateAccount'],
  ...['Login', 'ForgotPassword', 'WatchList', 'MarketMain'],
];

test.each([false, true])('A guest can read and use every screen, dark %s', async (dark) => {
  const page = await road.open({ path: SCREENS, dark, stored: KNOWN });
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  for (const name of FOR_GUESTS) {
    await open(page, name);
    await check(page, name);
  }
  await button(page, 'Menu').tap();
  await road.checkAccess(page, 'menu');
});

async function logInWithOrders(dark: boolean): Promise<Page> {
  const { world } = road.broker;
  const scrips = world.scrips.filter(({ segment }) => segment === 1).slice(0, 12);
  watchLists(world).set('ASHA01', [{ id: '1', name: 'MINE', scrips }]);
  const page = await road.logIn({ path: SCREENS, dark });
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  await placeOrder(world, share(), { 12: '100', 14: String(world.quote(share()).last - 50 * share().tick) });
  await placeOrder(world, share());
  return page;
}

test.each([false, true])('A client can read and use every screen, dark %s', async (dark) => {
  const page = await logInWithOrders(dark);
  for (const name of STANDING) {
    await open(page, name);
    await check(page, name);
  }
});

test.each([false, true])('A client can read and use what leads to an order, dark %s', async (dark) => {
  const page = await logInWithOrders(dark);
  const firstRow = () => screen(page).locator('.scrip-tap:not([inert] *)').first();
  await page.getByRole('button', { name: 'More', exact: true }).tap();
  await road.checkAccess(page, 'all screens');
  await open(page, 'SymbolLookUp');
  await page.getByRole('searchbox').fill('ABC');
  await firstRow().tap();
  await road.checkAccess(page, 'look-up');
  await open(page, 'MOrderBook');
  await firstRow().tap();
  await button(page, 'Filter').tap();
  await road.checkAccess(page, 'orders and their filter');
  await open(page, 'WatchList');
  await button(page, 'Edit').tap();
  await road.checkAccess(page, 'edited list');
  await button(page, 'Done').tap();
  await firstRow().tap();
  await road.checkAccess(page, 'open row');
  await button(page, 'Quote').tap();
  await page.locator('[data-screen="Main.QuoteDetails"]').waitFor();
  await check(page, 'quote');

  await open(page, 'OrderEntry', orderText(road.broker.world, share()));
  await road.checkAccess(page, 'order form');
  await screen(page).locator('.order-submit .main:enabled').tap();
  await road.checkAccess(page, 'confirmation');
  await page.getByRole('button', { name: 'Confirm buy' }).and(page.locator(':enabled')).tap();
  await page.locator('[data-screen="Main.OrderResult"]').waitFor();
  await road.checkAccess(page, 'result');
});

/** The name of what has the focus, as it is read out. */
const heard = (page: Page) =>
  page.evaluate(() => {
    const { ariaLabel, textContent } = document.activeElement!;
    return (ariaLabel || textContent || '').trim();
  });
const isLedTo = (page: Page, name: string) => expect.poll(() => heard(page)).toBe(name);

test('Who listens is led through a login and an order', async () => {
  const { world } = road.broker;
  const page = await road.open({ path: SCREENS, stored: KNOWN });
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  await page.getByRole('button', { name: 'Menu', exact: true }).tap();
  await page.getByRole('dialog', { name: 'Menu' }).getByRole('button', { name: 'Log in' }).tap();
  await expect.poll(() => page.title()).toMatch(/^Log in – /);
  await isLedTo(page, 'Log in');

  const send = async (password: string) => {
    await page.getByLabel('User id').fill('ASHA01');
    await page.getByLabel('Password', { exact: true }).fill(password);
    await page.getByLabel('Password', { exact: true }).press('Enter');
  };
  await send('wrong');
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).tap();
  await expect.poll(() => page.evaluate(() => document.activeElement!.closest('form') !== null)).toBe(true);
  await send('practice1');
  await isLedTo(page, 'Markets');
  await page
    .getByRole('navigation', { name: 'Main screens' })
    .getByRole('button', { name: 'Watch lists' })
    .tap();
  await isLedTo(page, 'Watch list');

  await open(page, 'OrderEntry', orderText(world, share()));
  const form = screen(page);
  await form.getByLabel('Quantity', { exact: true }).fill('10');
  await form.getByRole('button', { name: 'More quantity' }).tap();
  await form.getByRole('status').filter({ hasText: /^11$/ }).waitFor({ state: 'attached' });
  await form.locator('.order-submit .main:enabled').tap();
  await isLedTo(page, 'Confirm your order');
  await page.getByRole('button', { name: 'Confirm buy' }).and(page.locator(':enabled')).tap();
  await isLedTo(page, 'Order request sent');
  await screen(page).getByRole('status').getByText('Traded').first().waitFor();
});
