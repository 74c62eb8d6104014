/*
 * Goes from a client's own watch list to a quote and on through the contract picker while the
 * broker runs at pace 0, and checks after each step that price and depth are filled. The same path
 * runs for a share, a share future and a gold future. Each choice is made twice, because the
 * second one leads to the contract that is already on show.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { watchLists } from '../../practice/services/watchlist';
import { openRoad } from '../harness';
import { findScrip } from '../orders';
import { openOwnList } from '../ownList';

/** After the close no price moves: what is asked for has to be told, or it never comes. */

const road = openRoad({ pace: 0 });
const screen = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([hidden]):not([inert])`);
const quote = (page: Page) => screen(page, 'QuoteDetails');
const button = (place: Page | Locator, name: string) => place.getByRole('button', { name, exact: true });

async function hasFigures(page: Page): Promise<void> {
  await expect.poll(() => quote(page).locator('.quote-price strong').textContent()).toMatch(/\d\.\d\d/);
  // The best row needs two prices, one for each side; the s flag allows for line breaks between
  // its cells.
  const best = quote(page).locator('.depth tbody tr').first();
  await expect.poll(() => best.innerText()).toMatch(/\d\.\d\d.*\d\.\d\d/s);
}

test.each([
  ['a share', { segment: 1, symbol: 'OMEGABNK' }],
  ['a future on a share', { segment: 2, symbol: 'OMEGABNK', instrument: 'FUTSTK' }],
  ['gold', { segment: 5, symbol: 'GOLD', instrument: 'FUTCOM' }],
])(
  'From %s a client goes to its future, to the same one again, and to an option near the price',
  async (_name, wanted) => {
    const { world } = road.broker;
    watchLists(world).set('ASHA01', [{ id: '1', name: 'MINE', scrips: [findScrip(world, wanted)] }]);
    const page = await road.logIn();
    await openOwnList(page);
    const row = screen(page, 'WatchList').locator('.slide:not([inert]) .scrip');
    await row.locator('.scrip-line').tap();
    await button(row, 'Quote').tap();
    await hasFigures(page);
    const picker = quote(page).getByRole('dialog', { name: 'Choose a contract' });
    const show = async () => {
      await button(picker, 'Show quote').tap();
      await picker.waitFor({ state: 'hidden' });
      await hasFigures(page);
    };
    for (const _time of ['first', 'again']) {
      await button(quote(page), 'FNO').tap();
      await show();
    }
    const chosen: (string | null)[] = [];
    for (const _time of ['first', 'again']) {
      await button(quote(page), 'FNO').tap();
      await button(picker, 'Options').tap();
      const strikes = picker.locator('.strikes button');
      const strike = picker.locator('.strikes [aria-pressed="true"]');
      // The first strike in the list would mean that the picker stayed at its edge instead of
      // moving near the price.
      await expect.poll(() => strike.textContent()).not.toBe(await strikes.first().textContent());
      chosen.push(await strike.textContent());
      await show();
    }
    // The second choice starts from the option itself and must still propose the same strike.
    expect(chosen[1]).toBe(chosen[0]);
  },
);
