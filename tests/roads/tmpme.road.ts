/*
 * Drives the app on a narrow phone through a chart and then through deals, funds, portfolio and
 * ledger screens, and saves pictures on the way. Nothing is compared with an expected value: a
 * step fails when the element it waits for does not come. Both tests share one road, whose broker
 * world is filled before the login, so that the client finds the list or the position when he
 * comes in.
 */
import { test } from 'vitest';
import { watchLists } from '../../practice/services/watchlist';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { findScrip } from '../orders';
const road = openRoad();
const P = '/tests/pages/screens.html';
/**
 * The callback runs in the browser, where s and p do not exist, so they travel inside the one
 * argument that evaluate takes: 'Ledger' arrives as 'Main.Ledger' with p undefined.
 */
const open = (page: any, s: string, p?: unknown) => page.evaluate(([a, b]: any) => window.openScreen(a, b), [`Main.${s}`, p]);
test('charts', async () => {
  const gold = findScrip(road.broker.world, { segment: 5, symbol: 'GOLD' });
  watchLists(road.broker.world).set('ASHA01', [{ id: '1', name: 'MINE', scrips: [gold] }]);
  const page = await road.logIn({ width: 320, height: 640, scale: 2 });
  await page.getByRole('navigation', { name: 'Main screens' }).getByRole('button', { name: 'Watch lists' }).click();
  await page.getByRole('navigation', { name: 'Watch lists' }).getByRole('button', { name: 'MINE' }).click();
  const row = page.locator('[data-screen="Main.WatchList"] .slide:not([inert]) .scrip:visible').first();
  await row.locator('.scrip-line').tap();
  await row.getByRole('button', { name: 'Chart' }).tap();
  await page.locator('area-chart svg').waitFor();
  await page.locator('area-chart svg').tap();
  await page.waitForTimeout(300);
  await road.picture(page, 'z-area');
  console.log(await page.getByRole('button').allInnerTexts(), await page.evaluate(() => Array.from(document.querySelectorAll('.screen:not([hidden]) ion-button')).map((e) => e.ariaLabel)));
  await page.getByRole('button', { name: /kind|type/i }).tap();
  await page.waitForTimeout(300);
  await page.getByText(/Candle/i).first().tap();
  await page.waitForTimeout(1500);
  await road.picture(page, 'z-candle');
  await page.setViewportSize({ width: 640, height: 320 });
  await page.waitForTimeout(600);
  await road.picture(page, 'z-candle-land');
});
test('screens', async () => {
  const { world } = road.broker;
  const f = findScrip(world, { segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' });
  // Bought at 1.2 times the last quote, rounded to a whole number: with a last of 1,000 the
  // position costs 1,200 and stands at a loss, which gives 'Close losing' something to work on.
  orders(world).books(world.accounts[0]!).positions.of(f, 'M').book('B', 150, Math.round(world.quote(f).last * 1.2));
  const page = await road.logIn({ path: P, width: 320, height: 740 });
  for (const s of ['BulkBlockDeals', 'TransferFunds', 'FundsView', 'MyPortfolio', 'Ledger']) {
    await open(page, s);
    await page.waitForTimeout(900);
    await road.picture(page, `z-${s}`);
    if (s === 'MyPortfolio') {
      await page.getByRole('button', { name: 'Close losing' }).first().tap();
      await page.waitForTimeout(1500);
      await page.screenshot({ path: 'tests/output/z-losing.png' });
      // The question has to be answered before the loop goes on to the ledger.
      await page.getByRole('button', { name: 'NO', exact: true }).tap();
    }
  }
  await page.getByRole('button', { name: 'Commodity', exact: true }).last().tap();
  await page.waitForTimeout(900);
  await road.picture(page, 'z-Ledger2');
});
