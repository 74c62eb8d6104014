import type { Page } from 'playwright-core';

/** To the client's list MINE. The rows of the list before stay until its own have come. */
export async function openOwnList(page: Page): Promise<void> {
  const within = (place: string) => page.getByRole('navigation', { name: place, exact: true });
  await within('Main screens').getByRole('button', { name: 'Watch lists', exact: true }).click();
  await within('Watch lists').getByRole('button', { name: 'MINE', exact: true }).click();
  const chosen = page.locator('.own-lists [aria-pressed="true"]', { hasText: 'MINE' });
  await page.locator('.slide:not([inert])', { has: chosen }).locator('[aria-busy="false"]').waitFor();
}
