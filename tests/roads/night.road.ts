/*
 * Plays one page through the change of a trading day, once with a renewed session and once with a
 * new login. It puts the practice world into a known state and gives the page a stored list of
 * last visited scrips. Then it leaves an order unanswered while world.night alters three scrips,
 * and compares the page with the new day. The order of the steps carries the test: the request is
 * held before the night and answered after it. The scrip objects belong to the shared world, so
 * what the night writes into them is put back at the end.
 */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { findScrip, orderText, placeOrder } from '../orders';
import { lastVisited } from '../visited';

/**
 * In UTC this is still 20:00 of 9 March; in India the date stays 10 March when the clock later
 * jumps to 09:20.
 */
const road = openRoad({ now: '2026-03-10T01:30:00+05:30' });
const visited = (page: Page) => page.locator('.card:has(h2:text("Last visited")) .scrip');

/** The application stays open while the broker makes his books anew. */
test.each(['a renewed session', 'a new login'])(
  'Nothing of yesterday meets an order of today, with %s',
  async (how) => {
    const { broker } = road;
    const { world } = broker;
    const desk = orders(world);
    desk.reset();
    world.night();
    world.configuration['AUTO_LOGIN_FLAG'] = how === 'a new login' ? 'OFF' : 'ON';
    const share = (symbol: string) => findScrip(world, { segment: 1, symbol });
    const [renamed, sold, abc, omega] = ['HILLCEM', 'DELTACO', 'ABCIND', 'OMEGABNK'].map(share);
    const gold = findScrip(world, { segment: 5, symbol: 'GOLD', instrument: 'FUTCOM' });
    // The live object stands beside a shallow copy of its fields. Object.assign later writes the
    // copy back into that same object, so whoever else holds the scrip sees the old values again.
    const before = [renamed!, sold!, gold].map((scrip) => ({ scrip, ...scrip }));
    onTestFinished(() => {
      for (const { scrip, ...was } of before) Object.assign(scrip, was);
    });
    const books = desk.books(world.accounts[0]!);
    books.clear();
    const future = findScrip(world, { segment: 2, symbol: 'NIFTY', instrument: 'FUTIDX' });
    books.positions.of(future, 'D').book('B', 75, world.quote(future).last);

    // The stored records carry the ISIN, expiry and lot from before the night, which the page must
    // later hold against the new ones.
    const looked = [renamed!, sold!, gold].flatMap((scrip) => {
      const [record] = JSON.parse(lastVisited(scrip));
      const { isin: ISIN, expiry, lot } = scrip;
      return { ...record, ISIN, ExpiryDate: expiry || 'NA', MarketLot: String(lot) };
    });
    const page = await road.logIn({
      path: '/tests/pages/screens.html',
      stored: { LastVisited: JSON.stringify(looked) },
    });
    // DELTACO has to be seen now, or its absence after the night would prove nothing.
    await visited(page).filter({ hasText: 'DELTACO' }).waitFor();
    desk.treat({ fill: 3 });
    const yesterdays = await placeOrder(world, abc!);
    await page.locator('.toast').filter({ hasText: 'ABCIND' }).first().waitFor();

    const text = orderText(world, future, { Qty: String(future.lot) });
    await page.evaluate((order) => window.openScreen('Main.OrderEntry', order), text);
    await page.locator('.order-submit .main').and(page.locator(':enabled')).last().tap();
    // Must stand before the confirming tap: from here the order's request hangs until answer() is
    // called, after the night.
    const answer = broker.hold('ProcessCommRequest', { message: '121', answer: 'error' });
    await page.getByRole('button', { name: 'Confirm buy' }).and(page.locator(':enabled')).tap();
    await broker.receives('ProcessCommRequest', ({ fields }) => fields['64'] === '121');

    broker.forget();
    // HILLCEM changes its symbol and keeps its ISIN, DELTACO changes both, and GOLD keeps its name
    // with ten times the lot. Of three stored entries two remain: HILLNEW and GOLD.
    world.night([
      { scrip: renamed!, symbol: 'HILLNEW' },
      { scrip: sold!, symbol: 'OTHERCO', isin: 'INE999X01011' },
      { scrip: gold, lot: 10 * gold.lot },
    ]);
    broker.setTime('2026-03-10T09:20:00+05:30');
    answer();
    // true also where the order book has none of yesterday's orders
    await page.getByText(/order of 10 Mar 2026: buy 75 NIFTY 26 MAR'26 on NSE.*the till-date book/).waitFor();
    await road.picture(page, `night-unanswered-${how.replace(/ /g, '-')}`);
    await page.getByRole('button', { name: 'OK', exact: true }).tap();
    if (how === 'a new login') {
      await page.getByLabel('User id').waitFor();
      await road.enterLogin(page);
    }
    // what the book had before this login is no news; the session that has ended asks for it, too
    await broker.receives(
      'GetOrderBookCalyrApp',
      ({ body }) => !!world.sessionOfEncrypted(JSON.parse(body).strQCToken),
    );
    await page.waitForTimeout(500);

    // a refusal that is told while he has no connection, under the number of yesterday's order
    broker.interactive.refusing = true;
    // Refusing is switched on first, so the page cannot connect again before the refusal is told.
    broker.interactive.cut();
    await expect.poll(() => broker.interactive.connections).toBe(0);
    desk.treat({ refuse: 'Margin is short by Rs. 1,200.00' });
    const refused = await placeOrder(world, omega!);
    // The premise of the check below: orders of two days share one number, so a mix-up would name
    // ABCIND.
    expect(refused.gatewayNumber).toBe(yesterdays.gatewayNumber);
    broker.interactive.refusing = false;
    await page.locator('.toast').filter({ hasText: 'OMEGABNK' }).waitFor();

    expect(await page.locator('.toast', { hasText: 'ABCIND' }).count()).toBe(0);

    await page.evaluate(() => window.openScreen('Main.NetPosition'));
    await page.locator('.scrip:visible', { hasText: 'NIFTY' }).getByText('75').first().waitFor();
    await page.evaluate(() => window.openScreen('Main.MarketMain'));
    await visited(page).filter({ hasText: 'HILLNEW' }).waitFor();
    await expect.poll(() => visited(page).count()).toBe(2);
    const row = visited(page).filter({ hasText: 'GOLD' });
    await row.locator('.scrip-line').tap();
    await row.getByRole('button', { name: 'Buy', exact: true }).tap();
    // Reads the live scrip, thus the lot after the night; the old one returns when the test has
    // finished.
    await page.getByText(`1 lot is ${gold.lot}`).waitFor();
  },
);
