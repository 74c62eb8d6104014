/*
 * Walks a guest and a client through the application on a phone and has the road check whether
 * everybody can read and use what is shown. The first three tests open screens by name and then
 * whatever lies over them, such as menus, filters and questions. The last one follows the focus
 * through a login and an order, as somebody who listens would. All of them use one road, whose
 * orders are reset after each test.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { button, checkScreen, logInWithOrders, open, SCREENS, screen } from '../access';
import { openRoad } from '../harness';
import { findScrip, orderText } from '../orders';

const road = openRoad();
/**
 * With these stored, the application comes up on the markets, which is what the tests wait for
 * first.
 */
const KNOWN = { GuestRegister: '1', Walkthrough: '1' };

afterEach(() => orders(road.broker.world).reset());

/**
 * A function, so that the broker's world is asked when a test runs and not while the tests are
 * being collected.
 */
const share = () => findScrip(road.broker.world, { segment: 1, symbol: 'ABCIND' });

/**
 * The markets stay last, because the menu is opened from wherever this list ends.
 */
const FOR_GUESTS = [
  ...['QuickTour', 'GuestAccount', 'GuestLogin', 'GuestSignUp', 'GuestForgotPassword', 'CreateAccount'],
  ...['Login', 'ForgotPassword', 'WatchList', 'MarketMain'],
];

test('A guest can read and use every screen', async () => {
  const page = await road.open({ path: SCREENS, stored: KNOWN });
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  for (const name of FOR_GUESTS) {
    await open(page, name);
    await checkScreen(road, page, name);
  }
  await button(page, 'Menu').tap();
  await road.checkAccess(page, 'menu');
  // The menu is still open, so the same one is checked again in the width of a tablet.
  await page.setViewportSize({ width: 834, height: 1112 });
  await road.checkAccess(page, 'menu of a tablet');
});

/**
 * Rows inside anything inert are passed over, as they are in the page but cannot be tapped.
 */
const firstRow = (page: Page) => screen(page).locator('.scrip-tap:not([inert] *)').first();

/** What opens over the screen, and goes with Escape. */
async function look(page: Page, name: string, ...way: (string | RegExp)[]): Promise<void> {
  // The steps are tapped in turn and the check follows the last one, so what opens on the way is
  // not checked by itself.
  for (const step of way) await button(page, step).tap();
  await road.checkForAll(page, name);
  await page.keyboard.press('Escape');
}

test('A client can read and use what opens over his books and reports', async () => {
  const page = await logInWithOrders(road);
  await look(page, 'all screens', 'More');
  await open(page, 'MOrderBook');
  await look(page, 'filter of orders', 'Filter');
  await screen(page).locator('.scrip-tap', { hasText: 'ABCIND' }).last().tap();
  await look(page, 'cancellation', 'Cancel');
  await open(page, 'NetPosition');
  await firstRow(page).tap();
  await look(page, 'conversion', 'Convert');
  await open(page, 'Ledger');
  await look(page, 'filter of a report', 'Filter');
  await look(page, 'calendar', 'Filter', /^From/);

  await open(page, 'MarketMain');
  // The news comes after the screen does; without this wait the check could run before there is
  // any.
  await screen(page).locator('.info-cards').getByRole('listitem').first().waitFor();
  await road.checkForAll(page, 'markets, with news for the client');
  // Stops at the question: Escape instead of a yes.
  await look(page, 'end of the session', 'Menu', 'Log out');
});

test('A client can read and use what leads to an order', async () => {
  const page = await logInWithOrders(road);
  const check = (name: string) => road.checkForAll(page, name);
  await open(page, 'SymbolLookUp');
  await page.getByRole('searchbox').fill('ABC');
  await firstRow(page).tap();
  await check('look-up');

  await open(page, 'WatchList');
  await look(page, 'order of a list', 'Sort');
  await look(page, 'lists', 'All watch lists');
  // Editing changes the list itself and lays nothing over it, so it is left with Done and not
  // through look.
  await button(page, 'Edit').tap();
  await check('edited list');
  await button(page, 'Done').tap();
  await firstRow(page).tap();
  await check('open row');
  await look(page, 'alert', /alert/i);
  await button(page, 'Quote').tap();
  await page.locator('[data-screen="Main.QuoteDetails"]').waitFor();
  await checkScreen(road, page, 'quote');

  await open(page, 'OrderEntry', orderText(road.broker.world, share()));
  await check('order form');
  await screen(page).locator('.order-submit .main:enabled').tap();
  await check('confirmation');
  await page.getByRole('button', { name: 'Confirm buy' }).and(page.locator(':enabled')).tap();
  await page.locator('[data-screen="Main.OrderResult"]').waitFor();
  await check('result');
});

/** The name of what has the focus, as it is read out. */
const heard = (page: Page) =>
  page.evaluate(() => {
    // An empty label falls back to the text. Where nothing has the focus, the active element is
    // the body, and the text of the whole page equals none of the names waited for.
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

  // Sends the form with Enter, as somebody without sight of the button would. The wrong password
  // comes first, to see that closing the message leads the focus back into the form.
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
  // 10 and one tap make 11. Being attached is enough, since a status meant for the ear need not be
  // visible.
  await form.getByRole('status').filter({ hasText: /^11$/ }).waitFor({ state: 'attached' });
  await form.locator('.order-submit .main:enabled').tap();
  await isLedTo(page, 'Confirm your order');
  await page.getByRole('button', { name: 'Confirm buy' }).and(page.locator(':enabled')).tap();
  // How far the order has come when the focus arrives depends on the broker's speed, so any of the
  // three will do.
  await expect.poll(() => heard(page)).toMatch(/^(Order request sent|Pending|Executed)$/);
  await screen(page).getByRole('status').getByText('Traded').first().waitFor();
});
