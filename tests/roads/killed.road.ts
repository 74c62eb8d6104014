/*
 * Starts a browser of its own on a temporary profile folder, kills it at a chosen moment and
 * starts another on the same folder. What the second browser still knows of the client has to come
 * from that folder or from the broker, which runs on throughout. The first group of cases looks at
 * who is logged in afterwards, the last test at a payment left open at the bank. Each kill comes
 * only after a wait for the state it is meant to interrupt.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openRoad } from '../harness';
import { startBrowser } from '../ownBrowser';
import { APPLICATION, OWN, shows, Windows } from '../windows';

const road = openRoad();
const windows = new Windows(road);

/** It is there a moment after the login. */
const isKept = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<boolean>((told) => {
        const opening = indexedDB.open('kept');
        opening.onsuccess = () => {
          const { result } = opening;
          const reading = result.transaction('records').objectStore('records').get('autoLoginDetails');
          // A record that is not there yet gives undefined, which counts as not kept; only an
          // explicit false in isLoggedOff counts as kept.
          reading.onsuccess = () => {
            result.close();
            told(reading.result?.isLoggedOff === false);
          };
        };
      }),
  );

// The value of at chooses the course: a text is waited for after the log-out, an empty one means a
// log-out whose request gets no answer, and undefined means no log-out at all.
test.each([
  { what: 'is told of his log-out', client: '', at: 'You have successfully logout!' },
  { what: 'has said that he logs out', client: '', at: '' },
  { what: 'goes on trading', client: OWN, at: undefined },
])('An application that is killed when its client $what', async ({ client, at }) => {
  const folder = mkdtempSync(join(tmpdir(), 'killed-'));
  road.broker.world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
  let { page, kill } = await startBrowser(folder);
  const tab = windows.tabOfChromium(page);
  await tab.open(APPLICATION);
  await windows.logIn(tab, OWN);
  // Without this wait the kill could come before the login is stored, and the last case would then
  // find nobody logged in.
  await expect.poll(() => isKept(page)).toBe(true);
  if (at === '') road.broker.behave('LogOff', { answer: 'none' });
  if (at !== undefined) await windows.logOut(tab);
  if (at) await page.getByText(at).waitFor();
  await kill();
  // Both names are bound anew, because the old page and kill belong to the browser that is gone.
  ({ page, kill } = await startBrowser(folder));
  await page.goto(road.broker.address + APPLICATION);
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  await shows(windows.tabOfChromium(page), client);
  await kill();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

test('Who is at his bank when the application is killed is asked before he pays again', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'killed-'));
  const pay = async (page: Page) => {
    const tab = windows.tabOfChromium(page);
    await tab.open(APPLICATION);
    await windows.logIn(tab, OWN);
    await tab.run(() => void window.openScreen('Main.FundsView'));
    await tab.tap('Transfer funds');
    await page.getByRole('button', { name: 'Bank account: •••• 5678' }).waitFor();
    await page.locator('.slide:not([inert])').getByLabel('Amount in rupees').fill('300');
    await tab.tap('Add money');
  };
  const first = await startBrowser(folder);
  // The wait for the bank's page begins before the payment, since a page that opens during pay
  // would otherwise be missed.
  const bank = first.page.context().waitForEvent('page');
  await pay(first.page);
  await (await bank).getByRole('button', { name: 'Pay', exact: true }).waitFor();
  await first.kill();
  const next = await startBrowser(folder);
  await pay(next.page);
  await next.page.getByText('whether your payment of ₹300.00 from HDFC Bank •••• 5678 was made').waitFor();
  await next.kill();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});
