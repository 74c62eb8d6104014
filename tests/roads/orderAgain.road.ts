/*
 * Drives a browser page against the practice broker to check the question that comes before a
 * repeated order. A first order goes out while the desk is silent, then the page is loaded anew
 * and the same order is filled in again. "No" and an order for another symbol must send nothing;
 * "Yes" only leads on to the confirmation, which sends the second. The broker's world is shared by
 * both runs, so whatever a run sets there is put back after it.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { findScrip, orderText } from '../orders';

/** Who has no answer to his order loads the page anew, and orders once more. */

const road = openRoad();
const books = () => orders(road.broker.world);
/**
 * Counts what has reached the broker, whatever the page shows. Other messages pass through the
 * same method, so fields 64 and 22 pick out the new orders.
 */
const sent = () =>
  road.broker
    .received('ProcessCommRequest')
    .filter(({ fields }) => fields['64'] === '121' && fields['22'] === '1');
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

afterEach(() => {
  books().reset();
  road.broker.world.hidesOwnNumbers = false;
});

async function fillIn(page: Page, symbol: string) {
  const text = orderText(road.broker.world, findScrip(road.broker.world, { segment: 1, symbol }));
  await page.evaluate((order) => window.openScreen('Main.OrderEntry', order), text);
  const form = page.locator('[data-screen="Main.OrderEntry"] .screen:not([inert])');
  await form.locator('.order-submit .main').and(page.locator(':enabled')).tap();
}

async function logInAnew(page: Page) {
  await page.reload();
  await page.locator('.invitation').getByRole('button', { name: 'Log in' }).click();
  await road.enterLogin(page);
}

test.each([
  ['names his first one', false, 'Your earlier order has arrived: Buy 1 ABCIND'],
  [
    'keeps no number of his',
    true,
    'It is not known yet whether your earlier order has arrived: Buy 1 ABCIND',
  ],
])('Who orders again is asked before, where the order book %s', async (_, hidesOwnNumbers, words) => {
  const { world } = road.broker;
  world.hidesOwnNumbers = hidesOwnNumbers;
  const page = await road.logIn({ path: '/tests/pages/screens.html', dark: hidesOwnNumbers });
  books().treat({ isSilent: true, fill: 'all' });
  await fillIn(page, 'ABCIND');
  await button(page, 'Confirm buy').tap();
  // Loading the page anew before the request has arrived could leave no first order to be asked
  // about.
  await expect.poll(() => sent().length).toBe(1);
  await logInAnew(page);

  await fillIn(page, 'ABCIND');
  await page.getByRole('alertdialog').getByText(words).waitFor();
  await road.picture(page, `order-again-${hidesOwnNumbers ? 'dark' : 'light'}`);
  await button(page, 'No').tap();
  await fillIn(page, 'OMEGABNK');
  await button(page, 'Confirm buy').waitFor();
  await page.locator('.order-submit .quiet').tap();
  await fillIn(page, 'ABCIND');
  await button(page, 'Yes').tap();
  // Still the one from before the reload: "No", the confirmation left for OMEGABNK and "Yes" have
  // sent nothing.
  expect(sent()).toHaveLength(1);
  await button(page, 'Confirm buy').tap();
  await expect.poll(() => sent().length).toBe(2);
});
