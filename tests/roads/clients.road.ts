/*
 * Checks that an action begun by one client is not carried out for the next one who logs in on the
 * same page. A case starts something as ASHA01 and leaves an answer of the broker hanging; the
 * test logs him out, logs CDSL08 in and then lets the answer go. After that movesOf must find no
 * order, conversion, withdrawal, alert or PTN change that names CDSL08. The order matters: an
 * answer that came before the second login would prove nothing. The books are shared by the tests
 * and are reset after each.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { clients } from '../../practice/clients';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { findScrip } from '../orders';

const road = openRoad({ now: '2026-03-10T10:00:00+05:30' });
const desk = () => orders(road.broker.world);
const accountOf = (userId: string) => clients(road.broker.world).get(userId)!.account;
/**
 * Several screens and dialogs can hold a button of the same name, so the last one that is enabled
 * is taken.
 */
const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).and(page.locator(':enabled')).last();
const open = (page: Page, state: string) => page.evaluate((name) => window.openScreen(name), state);

afterEach(() => desk().reset());

/** As if he had bought it an hour ago. */
function hold(userId: string, quantity = 150): void {
  const { world } = road.broker;
  const future = findScrip(world, { segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' });
  // The position goes straight into the books without a request, so movesOf does not count it as
  // an order.
  desk().books(accountOf(userId)).positions.of(future, 'M').book('B', quantity, world.quote(future).last);
}

async function openPositions(page: Page): Promise<void> {
  await open(page, 'Main.NetPosition');
  await page.locator('.screen:not([inert]) .scrip').getByText('150 · now').first().waitFor();
}

/** What moves something, whoever it is for. */
const MOVES = ['AddAlert', 'SubmitFundWithdrawalRequest', 'GetChangePTNForTrevianApp'];
const movesOf = (userId: string) =>
  road.broker.received().filter(({ method, fields, text }) => {
    // ProcessCommRequest also carries requests that move nothing, so it counts with '121' or '250'
    // in field 64 alone; the conversion below waits for '250'.
    const isOrder = method === 'ProcessCommRequest' && ['121', '250'].includes(fields['64'] ?? '');
    return (isOrder || MOVES.includes(method)) && text.includes(userId);
  });

interface Begun {
  /**
   * Stands in the title of the test.
   */
  what: string;
  /** Whose answer comes late. */
  waitsFor: string;
  /**
   * Field 64 of the awaited request, for a method that is used for several things. Without it the
   * first request of that method will do.
   */
  message?: string;
  /**
   * Has to return while the answer is still outstanding. If it waited for after itself, the test
   * would hang, because answer is called much later.
   */
  begin(page: Page, after: Promise<void>): Promise<void>;
  /** On the login screen. */
  reads?: string;
}

function awaited(): { after: Promise<void>; answer: () => void } {
  let answer = () => {};
  // The function runs at once, so answer is the real resolver by the time it is returned.
  const after = new Promise<void>((go) => {
    answer = go;
  });
  return { after, answer };
}

async function logOut(page: Page): Promise<void> {
  await open(page, 'Main.MarketMain');
  await page.locator('.screen:not([inert])').getByRole('button', { name: 'Menu' }).tap();
  await button(page, 'Log out').tap();
  await button(page, 'Yes').tap();
  await page.getByText('You have successfully logout!').waitFor();
}

async function readAll(page: Page): Promise<void> {
  // The count does not wait, so this closes the dialogs that are there now, one after the other,
  // and not one that opens later.
  while (await page.getByRole('alertdialog').count()) await button(page, 'OK').tap();
}

async function withdraw(page: Page, after = Promise.resolve()): Promise<void> {
  // Amounts are in hundredths: 1_000_00 is Rs. 1000.00, enough for the 400.50 asked for below.
  desk().books(accountOf('ASHA01')).post('Payment from HDFC Bank', 1_000_00);
  await open(page, 'Main.FundsView');
  await button(page, 'Transfer funds').tap();
  await page.getByRole('tab', { name: 'Fund withdrawal' }).tap();
  await button(page, 'Withdraw funds').tap();
  const form = page.locator('.slide:not([inert])');
  await form.getByRole('button', { name: /^Withdraw from:/ }).tap();
  await page.getByRole('option', { name: 'Trading', exact: true }).tap();
  await form.getByRole('button', { name: 'Bank account: •••• 5678' }).waitFor();
  await form.getByLabel('Amount in rupees').fill('400.50');
  await button(page, 'Withdraw money').tap();
  // Set just before the last tap, so the steps before it are answered as usual. Without an
  // argument, after is already fulfilled and the answer comes at once.
  road.broker.behave('SubmitFundWithdrawalRequest', { after });
  await button(page, 'Yes').tap();
}

test.each<Begun>([
  {
    what: 'the closing of a position',
    waitsFor: 'GetNetPositionCalyrApp',
    reads: 'Your order was not sent.',
    async begin(page, after) {
      hold('ASHA01');
      await openPositions(page);
      await page
        .locator('.screen:not([inert]) .scrip', { hasText: '150 · now' })
        .locator('.scrip-line')
        .tap();
      await button(page, 'Square off').tap();
      await page.locator('.order-submit .main').and(page.locator(':enabled')).last().tap();
      await button(page, 'Confirm sell').waitFor();
      // Set once the confirmation is on the screen. Positions asked for earlier are answered at
      // once, and the request that follows the confirmation is the one left waiting.
      road.broker.behave('GetNetPositionCalyrApp', { after });
      await button(page, 'Confirm sell').tap();
    },
  },
  {
    what: '"Close all"',
    waitsFor: 'GetNetPositionCalyrApp',
    async begin(page, after) {
      hold('ASHA01');
      await open(page, 'Main.MyPortfolio');
      await button(page, 'Close all').tap();
      await button(page, 'YES').waitFor();
      // The portfolio may have asked for positions already. With the record cleared, the wait
      // below is met by a request that came after YES.
      road.broker.forget();
      road.broker.behave('*', { after });
      await button(page, 'YES').tap();
      await road.broker.receives('GetNetPositionCalyrApp');
      // Gives whatever else is sent after YES time to go out while all answers are still held.
      await page.waitForTimeout(300);
      road.broker.behaveWell();
    },
  },
  {
    what: 'a conversion',
    waitsFor: 'ProcessCommRequest',
    message: '250',
    async begin(page, after) {
      hold('ASHA01');
      await openPositions(page);
      const row = page.locator('.screen:not([inert]) .scrip', { hasText: '150 · now' });
      await row.locator('.scrip-line').tap();
      await row.getByRole('button', { name: 'Convert' }).tap();
      const form = page.getByRole('dialog', { name: 'Position conversion' });
      await form.getByRole('button', { name: 'Convert', exact: true }).waitFor();
      road.broker.forget();
      road.broker.behave('ProcessCommRequest', { message: '250', after, times: 1 });
      await form.getByRole('button', { name: 'Convert', exact: true }).tap();
    },
  },
  {
    what: 'a withdrawal',
    waitsFor: 'SubmitFundWithdrawalRequest',
    begin: withdraw,
  },
  {
    what: 'an alert',
    waitsFor: 'AddAlert',
    async begin(page, after) {
      await open(page, 'Main.WatchList');
      await page.locator('.screen:not([inert])').getByRole('button', { name: 'ABCIND' }).first().tap();
      await button(page, 'Set an alert').tap();
      await page.getByRole('textbox', { name: 'Value' }).fill('3000.00');
      road.broker.behave('AddAlert', { after });
      await button(page, 'Save').tap();
    },
  },
  {
    what: 'a new PTN',
    waitsFor: 'ValidateCaptcha',
    async begin(page, after) {
      await open(page, 'Main.Preferences');
      await page.getByRole('tab', { name: 'Change PTN' }).tap();
      await page.getByLabel('Old PTN').fill('4321');
      await page.getByLabel('New PTN').fill('8765');
      await page.getByLabel('Confirm PTN').fill('8765');
      await page.getByLabel('Captcha value').fill('ABC');
      road.broker.behave('ValidateCaptcha', { after });
      await button(page, 'Change PTN').tap();
    },
  },
])('$what that one client has begun does not end in the account of the next', async (begun) => {
  Object.assign(road.broker.world.configuration, {
    CAPTCHA_ACTIVE_STATUS: 'ON',
    CONST_SECONDLEVEL_AUTH_STATUS: 'ON',
  });
  // The next client holds the same position as the first, so an order sent late would find
  // something to close in his account as well.
  hold('CDSL08');
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  const { after, answer } = awaited();
  await begun.begin(page, after);
  const { waitsFor, message } = begun;
  // He logs out once the request has reached the broker, so the action is truly under way.
  await road.broker.receives(waitsFor, ({ fields }) => !message || fields['64'] === message);
  await logOut(page);
  // what is asked from now on has its answer at once
  road.broker.behaveWell();
  if (begun.reads) await page.getByText(begun.reads).waitFor();
  await readAll(page);
  await road.enterLogin(page, accountOf('CDSL08'));
  await openPositions(page);

  answer();
  // Nothing is expected to happen, so there is nothing to wait for but time. Then there may be no
  // move and no dialog for the second client.
  await page.waitForTimeout(1000);
  expect(movesOf('CDSL08')).toEqual([]);
  expect(await page.getByRole('alertdialog').allTextContents()).toEqual([]);
  await openPositions(page);
});

test('Who comes back after another client reads what became of his money, and can move more', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  const { after, answer } = awaited();
  await withdraw(page, after);
  await road.broker.receives('SubmitFundWithdrawalRequest');
  await logOut(page);
  await readAll(page);
  await road.enterLogin(page, accountOf('CDSL08'));
  // The answer comes while the other client is logged in. The message has to be kept for ASHA01
  // and shown at his next login.
  answer();
  await page.waitForTimeout(500);
  await logOut(page);
  await readAll(page);
  await road.enterLogin(page, accountOf('ASHA01'));
  await page.getByText('Your withdrawal of Rs. 400.50 is on its way').waitFor();
  await readAll(page);
  // A second withdrawal goes through, so the first has not left the way blocked.
  await withdraw(page);
  await page.getByText('Your withdrawal of Rs. 400.50 is on its way').waitFor();
});
