import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { menu } from '../practice/services/menu';
import { watchLists } from '../practice/services/watchlist';
import { fileOf } from '../src/screens';
import type { Road } from './harness';
import { findScrip, placeOrder } from './orders';

/** Where any screen can be opened by its name. */
export const SCREENS = '/tests/pages/screens.html';

const controllers = Object.keys(import.meta.glob('../src/Controllers/*/ctrl_*.ts')).join();

/** Every screen of the menu that is built, one for each controller. */
const STANDING = [...new Map(menu.map((entry) => [entry.controller, entry])).values()]
  .filter(({ shown, controller }) => shown !== false && controllers.includes(`/${fileOf(controller)}.ts`))
  .map(({ state }) => state.slice('Main.'.length));

/** A few a test: none comes near its time limit on a busy machine. */
const A_TEST = 4;
const inParts = (all: readonly string[]) =>
  all.flatMap((_, at) => {
    const names = all.slice(at, at + A_TEST);
    return at % A_TEST === 0 ? [{ names, title: names.join(', ') }] : [];
  });

/** In two halves, which are checked side by side. */
const half = STANDING.indexOf('Notification');
export const TRADING = inParts(STANDING.slice(0, half));
export const RESEARCH = inParts(STANDING.slice(half));

export const screen = (page: Page) => page.locator('.screen:not([inert], [hidden])');

/** What can be pressed now, in a dialog or a drawer where one is open. */
export const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).and(page.locator(':not([inert] *)')).first();

export const untilLoaded = (page: Page) =>
  expect.poll(() => screen(page).locator('.placeholder.loading:not([inert] *)').count()).toBe(0);

/** Opens a screen and waits until its content has come. */
export async function open(page: Page, name: string, parameter?: unknown): Promise<void> {
  await page.evaluate(([to, handed]) => window.openScreen(to as string, handed), [`Main.${name}`, parameter]);
  await page.locator(`[data-screen="Main.${name}"]`).waitFor();
  await expect.poll(() => page.locator('.screen:visible').count()).toBe(1);
  await untilLoaded(page);
}

/** The screen as it stands, or each of its tabs. */
export async function checkScreen(road: Road, page: Page, name: string): Promise<void> {
  const tabs = await screen(page).getByRole('tab').all();
  if (tabs.length === 0) await road.checkForAll(page, name);
  for (const tab of tabs) {
    await tab.tap();
    await untilLoaded(page);
    await road.checkForAll(page, `${name}, ${await tab.innerText()}`);
  }
}

/** With a watch list, an order that waits and one that trades. */
export async function logInWithOrders(road: Road): Promise<Page> {
  const { world } = road.broker;
  const scrips = world.scrips.filter(({ segment }) => segment === 1).slice(0, 12);
  watchLists(world).set('ASHA01', [{ id: '1', name: 'MINE', scrips }]);
  const page = await road.logIn({ path: SCREENS });
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  const share = findScrip(world, { segment: 1, symbol: 'ABCIND' });
  await placeOrder(world, share, { 12: '100', 14: String(world.quote(share).last - 50 * share.tick) });
  await placeOrder(world, share);
  return page;
}

export async function checkScreens(road: Road, names: readonly string[]): Promise<void> {
  const page = await logInWithOrders(road);
  for (const name of names) {
    await open(page, name);
    await checkScreen(road, page, name);
  }
}
