/*
 * These tests walk through the scanner as a client: from a row to alert, watch list, order and
 * quote, from one list to another, and through the renewal of prices. Each opens the scanner
 * through `openScanner` and then works on rows of the active screen. The simulated broker of
 * `road` plays the other side: tests delay, hold or fail its answers, trade in its world and count
 * the requests it received. Because a trade changes the world directly, the expected price is
 * computed from the same quote that the page is to show.
 */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { openRoad } from '../harness';
import { sleep } from '../sleep';

/** Prices stand still, but for what a test trades. */
const road = openRoad({ now: '2026-03-10T12:00:00+05:30' });

/**
 * Other screens may remain in the page while inert or hidden, so rows and buttons are sought only
 * in the active one.
 */
const screen = (page: Page) => page.locator('.screen:not([inert], [hidden])');
const rows = (page: Page) => screen(page).locator('.scrip');
const button = (page: Page, name: string) => screen(page).getByRole('button', { name, exact: true });

async function openScanner(dark = false): Promise<Page> {
  const page = await road.logIn({ path: '/tests/pages/screens.html', dark });
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  await page.evaluate(() => window.openScreen('Main.Scanner'));
  // With the fourth row there, the tests can use the first rows by index without waiting again.
  await rows(page).nth(3).waitFor();
  return page;
}

test('A share of a scanner is bought, watched and looked up like any other', async () => {
  const page = await openScanner();
  await road.checkAccess(page, 'scanner');
  await rows(page).first().locator('.scrip-line').tap();
  await road.picture(page, 'scanner');
  const { world } = road.broker;
  const name = await rows(page).first().locator('.scrip-name strong').innerText();
  // A row may show either the symbol or the company, so both are compared, and only within segment
  // 1.
  const scrip = world.scrips.find(
    ({ segment, symbol, company }) => segment === 1 && [symbol, company].includes(name),
  )!;

  await button(page, 'Set an alert').tap();
  await page.getByRole('dialog').getByRole('textbox', { name: 'Value' }).fill('99999');
  await page.getByRole('button', { name: 'Save', exact: true }).tap();
  await page.getByText('Alert added Successfully').waitFor();
  await page.getByRole('button', { name: 'OK', exact: true }).tap();
  // The method must speak of an alert and the text must carry the token of this share, so a
  // request for another one does not count.
  const added = road.broker
    .received()
    .filter(({ method, text }) => /Alert/.test(method) && text.includes(scrip.token));
  expect(added.length).toBeGreaterThan(0);

  await button(page, 'Add to a watch list').tap();
  await page.getByRole('dialog').getByText('Add to').waitFor();
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).tap();

  await button(page, 'Buy').tap();
  await page.locator('[data-screen="Main.OrderEntry"]').waitFor();
  await screen(page).getByText(scrip.symbol).first().waitFor();
});

test('Of two shares of which he taps "Add to a watch list" the last one is asked about, however late the first is known', async () => {
  const page = await openScanner();
  const record = 'GetTokenFromCMOTDetails';
  // The counts below start from zero: after the tap on row 0 one request is expected, after row 1
  // two.
  road.broker.forget();
  // Only the first request is slowed, so the answer for the second share overtakes it.
  road.broker.behave(record, { delay: 2000, times: 1 });
  for (const row of [0, 1]) {
    await rows(page).nth(row).locator('.scrip-line').tap();
    await button(page, 'Add to a watch list').tap();
    await expect.poll(() => road.broker.received(record).length).toBe(row + 1);
  }
  const question = page.getByRole('dialog');
  await question.waitFor();
  // A second request for the lists shows that both taps have gone on to ask for them. Only then
  // can one "Add" and one "OK" prove that no further question remains.
  await expect.poll(() => road.broker.received('GetDeviceWatchListDetails').length).toBeGreaterThan(1);
  await question.getByRole('button', { name: 'Add', exact: true }).tap();
  await page.getByRole('button', { name: 'OK', exact: true }).tap();
  await expect.poll(() => question.count()).toBe(0);
});

test('Changed fast, only the list that is chosen last is shown, and it is there after a quote', async () => {
  const page = await openScanner(true);
  // The delay hits one request only, that of "Opened lower"; the next list is answered without it.
  road.broker.behave('GET /cmots/*', { delay: 600, times: 1 });
  await button(page, 'Opened lower').tap();
  // another button that has moved under the finger takes no tap for a moment
  await page.waitForTimeout(400);
  await button(page, 'Unusual volume').tap();
  await rows(page).filter({ hasText: /Vol / }).first().waitFor();
  // The late answer is due 600 ms after its request. The pauses of 400 and 700 ms outlast it, so
  // the check below would notice if it replaced the newer list.
  await page.waitForTimeout(700);
  expect(await rows(page).filter({ hasText: 'Opened' }).count()).toBe(0);
  await button(page, 'BSE').tap();
  await rows(page).filter({ hasText: 'BSE' }).first().locator('.scrip-line').tap();
  await button(page, 'Quote').tap();
  await page.locator('[data-screen="Main.QuoteDetails"]').waitFor();
  await button(page, 'Back').tap();
  // The row's text may run over several lines, and the s flag lets the dot match line breaks
  // between "BSE" and "Vol".
  await rows(page)
    .filter({ hasText: /BSE.*Vol /s })
    .first()
    .waitFor();
  await expect.poll(() => button(page, 'Unusual volume').getAttribute('aria-pressed')).toBe('true');

  // One failing answer is enough: "Try again" then meets a normal one. The error is taken from the
  // road afterwards because it was expected.
  road.broker.behave('GET /cmots/*', { answer: 'error', times: 1 });
  await button(page, 'Up for 3 days').tap();
  await button(page, 'Try again').tap();
  await rows(page).first().waitFor();
  expect(road.takeErrors().join()).toContain('getPositiveRunnersForScreener status 500');
  await road.checkAccess(page, 'scanner, dark');
});

test('Prices of a scanner are renewed again and again, but not under an open row; one that is opened meanwhile stays open', async () => {
  const { broker } = road;
  const { world } = broker;
  const former = world.configuration['CLRA_MARKETMOVER_REFTIME']!;
  world.configuration['CLRA_MARKETMOVER_REFTIME'] = '700';
  // This puts the former value back even if an expectation fails before the end of the test.
  onTestFinished(() => {
    world.configuration['CLRA_MARKETMOVER_REFTIME'] = former;
  });
  const page = await openScanner();
  const name = await rows(page).nth(1).locator('.scrip-name strong').innerText();
  // Found by its name and not by its place, the share is still the same one if the renewed list is
  // in another order.
  const share = rows(page).filter({ hasText: name });
  const scrip = world.scrips.find(
    ({ segment, symbol, company }) => segment === 1 && [symbol, company].includes(name),
  )!;
  const price = share.locator('.number strong');
  /** A little higher, so that it stays in the list. */
  const trade = () => {
    // Quotes are in hundredths: with a last price of 123450 and a tick of 5, the trade is made at
    // 123500 and the page has to show "1,235.00".
    const next = world.quote(scrip).last + 10 * scrip.tick;
    world.trade(scrip, next, scrip.lot);
    return (next / 100).toLocaleString('en-IN', { minimumFractionDigits: 2 });
  };
  const follows = async () => {
    const next = trade();
    await expect.poll(() => price.textContent()).toBe(next);
  };
  await follows();
  await follows();

  // The answer is held until the function returned here is called. Meanwhile the row is opened and
  // the share is traded, so the renewal arrives at a row that was closed when it was asked for.
  const answer = broker.hold('GET /cmots/*');
  broker.forget();
  await expect.poll(() => broker.received('GET /cmots/*').length).toBe(1);
  await share.locator('.scrip-line').tap();
  const renewed = trade();
  answer();
  await expect.poll(() => price.textContent()).toBe(renewed);
  // The "Depth" button belongs to the open row; its presence shows that the renewal did not close
  // it.
  await button(page, 'Depth').waitFor();
  // From here on no request for the list may arrive while the row is open. The second tap on the
  // line closes it, and prices have to follow again.
  broker.forget();
  await page.waitForTimeout(1500);
  expect(broker.received('GET /cmots/*')).toEqual([]);
  await share.locator('.scrip-line').tap();
  await follows();
});

test('Who unlocks his phone sees the prices of now in a scanner at once', async () => {
  const { broker } = road;
  const page = await openScanner();
  const name = await rows(page).first().locator('.scrip-name strong').innerText();
  const { world } = broker;
  const scrip = world.scrips.find(
    ({ segment, symbol, company }) => segment === 1 && [symbol, company].includes(name),
  )!;
  const next = world.quote(scrip).last + 10 * scrip.tick;
  // The trade is made before the phone sleeps, so the price to be seen after waking is already
  // fixed.
  world.trade(scrip, next, scrip.lot);
  await sleep(page);
  const price = rows(page).filter({ hasText: name }).locator('.number strong');
  await expect
    .poll(() => price.textContent(), { timeout: 10_000 })
    .toBe((next / 100).toLocaleString('en-IN', { minimumFractionDigits: 2 }));
});
