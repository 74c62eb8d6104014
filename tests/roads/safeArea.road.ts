/*
 * Gives the page a lower inset through the browser's debugging protocol and measures how far above
 * the window's edge the last button ends, once with the menu strip and once without.
 */
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { button, open, SCREENS } from '../access';
import { openRoad } from '../harness';

const road = openRoad();

/** What an iPhone without a button keeps for itself at the lower edge. */
const BAR = 34;

test('The foot of a screen stands clear of the phone’s own bar, and right above the menu strip', async () => {
  const page = await road.logIn({ path: SCREENS });
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  const phone = await page.context().newCDPSession(page);
  // Set before the measured screens are opened, so they are laid out with the inset.
  await phone.send('Emulation.setSafeAreaInsetsOverride', { insets: { bottom: BAR } });
  // Distance from the window's lower edge: a button ending at 760 in a window of 800 gives 40,
  // which clears the 34.
  const below = (place: Locator) =>
    place.evaluate((element) => innerHeight - element.getBoundingClientRect().bottom);

  await open(page, 'FundsView');
  const strip = page.getByRole('navigation', { name: 'Main screens' });
  const { height } = (await strip.boundingBox())!;
  // An upper limit: above a strip of 80 the button must end less than 96 from the edge, so the
  // inset is not added twice.
  await expect.poll(() => below(button(page, 'Transfer funds'))).toBeLessThan(height + 16);

  await open(page, 'TransferFunds');
  // The strip must have gone first, as with it the button would stand high enough anyway.
  await expect.poll(() => strip.isVisible()).toBe(false);
  await expect.poll(() => below(button(page, 'Add money'))).toBeGreaterThan(BAR);
});
