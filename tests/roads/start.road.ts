/*
 * Opens the application through the shared harness and checks that it gets past its splash, and
 * that the harness collects both page errors and logged ones.
 */
import { expect, test } from 'vitest';
import { openRoad } from '../harness';

const road = openRoad();

test('The application opens its first screen', async () => {
  const page = await road.open();
  await page.locator('.splash').waitFor({ state: 'detached' });
  await road.picture(page, 'first-screen');
});

test('An error in the page or in the log of the broker fails a road', async () => {
  const page = await road.open();
  await page.evaluate(async () => {
    setTimeout(() => {
      throw new Error('Broken page');
    });
    const body = JSON.stringify({ strRequest: 'MESSAGE=Broken model' });
    await fetch('/TessvalJSONWCF.svc/LogError', { method: 'POST', body });
  });
  // The s flag lets the pattern cross line breaks; the page's error must come first.
  expect(road.takeErrors().join()).toMatch(/Broken page.*Broken model/s);
});
