/*
 * Opens the report screens and checks their figures, either against sums worked out from the
 * practice broker's own books or against fixed amounts. The ledger is sorted, filtered, made to
 * fail once and kept open over two changes of day. The other tests cover profit and loss, a client
 * without entries, and mutual funds, where they also search storage, log and cache for what must
 * not be kept. Books are in paise and screens in rupees, so expected texts are divided by 100 and
 * written the Indian way.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { setMarketState } from '../../practice/services/market';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';

const road = openRoad();
/**
 * Takes the full name, as in "Main.Ledger", while screen and rows below add "Main." themselves and
 * take "Ledger".
 */
const open = (page: Page, state: string) => page.evaluate((name) => window.openScreen(name), state);
const screen = (page: Page, state: string) =>
  page.locator(`[data-screen="Main.${state}"] .screen:not([inert])`);
const rows = (page: Page, state: string) => screen(page, state).locator('.scrip');
/**
 * With a string, exact keeps a name from matching as part of a longer one; with a regular
 * expression it has no effect.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const SCREENS = '/tests/pages/screens.html';

/** "4,679.17 Dr" as -4679.17 */
const amounts = async (page: Page) => {
  // The strong part is the amount alone. The whole of .number also holds the balance after it, and
  // the digits of both would run together.
  const texts = await rows(page, 'Ledger').locator('.number strong').allTextContents();
  // the rest is drawn when it comes into view
  return texts
    .slice(0, 8)
    .map((text) => Number(text.replace(/[^\d.]/g, '')) * (text.includes('Dr') ? -1 : 1));
};

test('The ledger agrees with the books, is sorted by amount and narrowed to transfers', async () => {
  const page = await road.logIn({ path: SCREENS });
  const { world } = road.broker;
  const books = orders(world).books(world.accounts[0]!);
  // Each book has a balance of its own, and the ledger opens with equity.
  const own = books.ledger.filter(({ book }) => book === 'equity');
  await open(page, 'Main.Ledger');
  const balance = own.reduce((sum, { paise }) => sum + paise, 0) / 100;
  // Two digits at least keep the zeros: 100000 paise read 1,000.00. The Indian grouping turns
  // 12345678 paise into 1,23,456.78.
  const shown = balance.toLocaleString('en-IN', { minimumFractionDigits: 2 });
  await screen(page, 'Ledger').locator('.summary').getByText(`₹${shown}`).waitFor();

  // the newest first, each with the balance that it has left
  const money = (paise: number) => (paise / 100).toLocaleString('en-IN', { minimumFractionDigits: 2 });
  // Adds up from the oldest entry. After 100000 and -25050 paise the lines are "1,000.00 Cr
  // 1,000.00" and "250.50 Dr 749.50"; they are turned round below, as the screen begins with the
  // newest.
  let running = 0;
  const booked = own.map(({ paise }) => {
    running += paise;
    return `${money(Math.abs(paise))} ${paise < 0 ? 'Dr' : 'Cr'} ${money(running)}`;
  });
  const figures = async () => {
    const texts = await rows(page, 'Ledger').locator('.number').allInnerTexts();
    // Amount and balance may stand on separate lines, so white space is reduced to single blanks
    // before comparing.
    return texts.slice(0, 8).map((text) => text.replace(/\s+/g, ' '));
  };
  await expect.poll(figures).toEqual(booked.reverse().slice(0, 8));

  await button(page, 'Amount').tap();
  await expect
    .poll(async () => {
      // Sorted by size whatever the sign. More than three rows are required, because every() is
      // true for an empty list and would pass before anything is drawn.
      const sizes = (await amounts(page)).map(Math.abs);
      return sizes.length > 3 && sizes.every((size, at) => at === 0 || size >= sizes[at - 1]!);
    })
    .toBe(true);
  await rows(page, 'Ledger').first().locator('.scrip-line').tap();
  await rows(page, 'Ledger').first().getByText('Cheque').waitFor();

  const period = screen(page, 'Ledger').locator('.filtered');
  // Kept to show that picking JV changes nothing on the screen below: a choice counts only once
  // Apply is tapped.
  const before = await period.innerText();
  await button(page, 'Change').tap();
  await button(page, 'JV').tap();
  await road.picture(page, 'reports-filter');
  expect(await period.innerText()).toBe(before);
  await button(page, 'Close').tap();
  await button(page, 'Change').tap();
  await button(page, 'Transfers').tap();
  await button(page, 'Apply').tap();
  // A set with one name says that no other kind of entry is left among the drawn rows, and an
  // empty list does not pass for it.
  await expect
    .poll(async () => new Set(await rows(page, 'Ledger').locator('.scrip-name strong').allTextContents()))
    .toEqual(new Set(['Receipt']));
  await button(page, 'Commodity').tap();
  // the broker has told the balance of the other book
  const summary = screen(page, 'Ledger').locator('.summary');
  await expect.poll(async () => (await summary.innerText()).replace(/\s+/g, ' ')).toMatch(/^Balance – /);
  await road.picture(page, 'reports-ledger');
  // Set before the tap that asks for the ledger. It fails a single time, so "Try again" gets the
  // rows.
  road.broker.behave('POST /backoffice/getFinancialstatement', { answer: 'error', times: 1 });
  await button(page, 'Equity').tap();
  await button(page, 'Try again').tap();
  await rows(page, 'Ledger').first().waitFor();
  road.takeErrors();
});

test('A ledger that is open over night tells the balance of the new day', async () => {
  const page = await road.logIn({ path: SCREENS });
  const { broker } = road;
  const { world } = broker;
  const books = orders(world).books(world.accounts[0]!);
  const fromMenu = async (...entries: string[]) => {
    await page.locator('.screen:not([inert])').getByRole('button', { name: 'Menu' }).tap();
    for (const entry of entries)
      await page
        .getByRole('dialog', { name: 'Menu' })
        .getByRole('button', { name: entry, exact: true })
        .tap();
  };
  // Adds up the books anew at each call, so it waits for a balance that includes the latest
  // payment.
  const tells = () => {
    const balance = books.ledger.reduce((sum, { paise, book }) => sum + (book === 'equity' ? paise : 0), 0);
    const shown = (balance / 100).toLocaleString('en-IN', { minimumFractionDigits: 2 });
    return screen(page, 'Ledger').locator('.summary').getByText(`₹${shown}`).waitFor();
  };
  /** The servers tell the time with all that they say. */
  const nextDay = async (state: '1' | '2', name: string) => {
    // Each new day brings another 1,000 rupees. Without them the old balance would still be right,
    // and a ledger that was never refreshed would pass.
    books.post('Payment from HDFC Bank', 1_000_00);
    broker.setTime(world.now() + 24 * 60 * 60 * 1000);
    // The change of state comes after the change of time, so that the message about it carries the
    // new day. The page has received it once its market status has changed.
    setMarketState(world, 1, state);
    await page.waitForFunction((told) => window.marketStatus(1) === told, name);
  };
  await fromMenu('Funds', 'Ledger');
  await tells();
  await nextDay('2', 'AMO');
  await fromMenu('Ledger');
  await tells();
  await nextDay('1', 'Open');
  // This time the ledger stays open and nothing is tapped: the page is told that its visibility
  // has changed, and that must be enough to renew the figures.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await tells();
});

test('Profit and loss of shares, derivatives and commodities; a new client has none yet', async () => {
  const page = await road.logIn({ path: SCREENS, dark: true });
  await open(page, 'Main.GlobalReports');
  await rows(page, 'GlobalReports').first().waitFor();
  // The text of the first share serves as a mark: once the last card no longer contains it, the
  // other kind's report has replaced this one.
  const share = await rows(page, 'GlobalReports').first().innerText();
  for (const kind of ['F&O', 'Commodity']) {
    await button(page, kind).tap();
    await expect
      .poll(() => screen(page, 'GlobalReports').locator('.card').last().innerText())
      .not.toContain(share);
  }
  // The failure falls on a screen that has just shown commodities, whose figures must not stay
  // under the heading of equity.
  road.broker.behave('POST /backoffice/getCashGlobalreport', { answer: 'error', times: 1 });
  await button(page, 'Equity').tap();
  await button(page, 'Try again').waitFor();
  // no figures of the report before
  expect(await screen(page, 'GlobalReports').locator('.summary').innerText()).not.toMatch(/\d/);
  await road.picture(page, 'reports-lost');
  await road.checkAccess(page);
  road.takeErrors();
  await open(page, 'Main.UltiDel');
  await rows(page, 'UltiDel').first().locator('.scrip-line').tap();
  await rows(page, 'UltiDel').first().getByText('To receive').waitFor();

  const { world } = road.broker;
  const account = world.accounts[1]!;
  // Emptied before this client logs in, so that his first request already finds nothing.
  orders(world).books(account).clear();
  const later = await road.logIn({ path: SCREENS }, account);
  await open(later, 'Main.Ledger');
  await later.getByText('No entries in this period').waitFor();
});

test('Mutual funds with their categories; the password of the partner lies in no storage and no log, his answers in no cache', async () => {
  const page = await road.logIn({ path: SCREENS });
  await open(page, 'Main.MutualFund');
  await screen(page, 'MutualFund').getByText('6,22,416.50').waitFor();
  await button(page, 'Return').tap();
  await rows(page, 'MutualFund').filter({ hasText: '14.2% a year' }).getByText('+68,420.50').waitFor();
  await button(page, 'Categories').tap();
  await rows(page, 'MutualFund').filter({ hasText: 'Gold' }).getByText('47,880.75').waitFor();
  // Read from the broker's configuration, so the search below is for the value actually in use.
  const secret = road.broker.world.configuration['MFINVESTWELL_MEMBER_PASSWORD']!;
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage, ...sessionStorage }))).not.toContain(
    secret,
  );
  expect(JSON.stringify(road.broker.received('LogBQBackOfficeRequest'))).not.toContain(secret);
  const inCache = await page.evaluate(async () => {
    const asked = performance
      .getEntriesByType('resource')
      .filter(({ name }) => name.includes('/Portfolio.svc/'));
    // With only-if-cached the browser answers from its HTTP cache or not at all, and it allows
    // this only in same-origin mode. A failed or rejected fetch thus means that the answer was not
    // kept.
    const cached = ({ name }: PerformanceEntry) =>
      fetch(name, { cache: 'only-if-cached', mode: 'same-origin' }).then(
        ({ ok }) => ok,
        () => false,
      );
    return Promise.all(asked.map(cached));
  });
  // The first value makes sure that requests were found at all, since an empty list would contain
  // no true either.
  expect([inCache.length > 0, inCache.includes(true)]).toEqual([true, false]);
  // Handed to the next login, which so starts with what this one left in local storage.
  const stored = await page.evaluate(() => ({ ...localStorage }));

  // memory alone has held it: the next start asks for it again
  const later = await road.logIn({ path: SCREENS, stored });
  await open(later, 'Main.MutualFund');
  await screen(later, 'MutualFund').getByText('6,22,416.50').waitFor();
  const other = await road.logIn({ path: SCREENS }, road.broker.world.accounts[1]);
  await open(other, 'Main.MutualFund');
  await other.getByText('You have no mutual funds with us yet').waitFor();
});
