/*
 * Drives the funds screens in a browser against a simulated broker and compares what the client
 * reads with the broker's own books. The tests share the road and its world, so a test first sets
 * the balance it counts on, tells the broker how to answer, and then taps through the form. What
 * the page says is checked first, and then how many requests arrived or what the books hold.
 * Helpers open the transfer form with ₹1,000.00 in the account, fill its lists, and follow a
 * payment to the page of the bank. Amounts in the books are whole paise, while the screens show
 * rupees.
 */
import type { FrameLocator, Page } from 'playwright-core';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { methods } from '../../practice/services/payments';
import { refusal, reply } from '../../practice/types';
import { CLOCKS, openRoad, type View } from '../harness';
import { findScrip, placeOrder } from '../orders';

/** Money comes in and goes out once, by the account that the client has read, and he always reads what became of it. */

const road = openRoad();
/**
 * This page has to be loaded before open() works, because openScreen is looked up on its window.
 */
const SCREENS = '/tests/pages/screens.html';
const open = (page: Page, state: string) => page.evaluate((name) => window.openScreen(name), state);
/**
 * A screen that was left may still stand in the document as inert, so it is passed over. The state
 * is given here without the prefix "Main.", which open() needs.
 */
const screen = (page: Page, state: string) =>
  page.locator(`[data-screen="Main.${state}"] .screen:not([inert])`);
/**
 * Playwright ignores exact when the name is a regular expression, so such a pattern has to bring
 * its own anchors, as the one in submit() does.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * The books are looked up in the broker's world at every call, so a figure read after a tap is the
 * one of that moment and not one kept from the start of the test.
 */
const books = () => {
  const { world } = road.broker;
  return orders(world).books(world.accounts[0]!);
};
/**
 * Turns paise into rupees with Indian grouping and two decimals, without the currency sign:
 * 24_310_50 becomes 24,310.50.
 */
const shown = (paise: number) =>
  (paise / 100).toLocaleString('en-IN', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

// The world outlives a single test, and one test lets an order wait unfilled. Without this reset
// its orders would reach the tests that follow.
afterEach(() => orders(road.broker.world).reset());

// The two runs differ in more than colour: the dark one gets a refusal and the light one an error
// for the same call, and both have to end at "Try again".
test.each([false, true])('Trading limits agree with the books; dark: %s', async (dark) => {
  const page = await road.logIn({ path: SCREENS, dark });
  // a refusal is no empty account
  const answer = dark ? refusal('Server busy') : 'error';
  // The failure holds for one call, so the tap on "Try again" gets the usual answer. The summary
  // has to show its figure before that tap, while the table of products has still failed.
  road.broker.behave('GetProductBalanceTable', { answer, times: 1 });
  books().clear();
  // The separators group the digits as lakh, thousand, rupees and paise. ₹1,24,310.50 less the
  // ₹24,310.50 kept for the IPO leaves the ₹1,00,000.00 that the summary must show.
  books().post('Payment from HDFC Bank', 1_24_310_50);
  books().keep('IPO', 24_310_50);
  await open(page, 'Main.FundsView');
  const view = screen(page, 'FundsView');
  await view.locator('.summary').getByText('₹1,00,000.00').waitFor();
  await button(page, 'Try again').tap();
  await view.getByText('Kept back').first().waitFor();
  const product = (name: string) => view.getByRole('listitem').filter({ hasText: name });
  await product('IPO').getByText(shown(24_310_50)).first().waitFor();
  await road.picture(page, `funds-view-${dark ? 'dark' : 'light'}`);
  await road.checkAccess(page);

  books().post('Payment from HDFC Bank', 500_00);
  await button(page, 'Reload').tap();
  await view.locator('.summary').getByText('₹1,00,500.00').waitFor();
  // The row of the product is polled, as it may be drawn later than the summary that was just
  // awaited.
  await expect.poll(() => product('Trading').innerText()).toContain('1,00,500.00');

  // an order that only waits keeps money back
  const { world } = road.broker;
  // With a fill of 0 the order stays open, so its money is held back instead of being spent.
  orders(world).treat({ fill: 0 });
  await placeOrder(world, findScrip(world, { segment: 1, symbol: 'ABCIND' }));
  await view
    .locator('.summary')
    .getByText(`₹${shown(books().available)}`)
    .waitFor();
  // Guards the wait above: had the order kept nothing back, the summary would still show
  // ₹1,00,500.00, equal to the books, and that wait would pass without proving anything.
  expect(books().available).toBeLessThan(1_00_500_00);
});

// Coming from the portfolio with one wish, the client is told where to find the other. By way of
// the funds view the same form has to offer both tabs.
test('Who comes to "Transfer funds" for one way of the money finds the other one', async () => {
  const page = await road.logIn({ path: SCREENS });
  for (const [wanted, other] of [
    ['Withdraw', 'add'],
    ['Add money', 'withdraw'],
  ]) {
    await open(page, 'Main.MyPortfolio');
    await screen(page, 'MyPortfolio').getByRole('button', { name: wanted!, exact: true }).tap();
    await page.getByText(`To ${other} money, start from the funds view.`).waitFor();
    await button(page, 'Go to funds view').tap();
    await button(page, 'Transfer funds').tap();
    await expect.poll(() => page.getByRole('tab').count()).toBe(2);
  }
});

test('Each of a crore stands under its own name, also on a narrow phone', async () => {
  const page = await road.logIn({ path: SCREENS, width: 360 });
  books().clear();
  // Figures of this length test the width of the columns: ₹1,45,24,310.50 less ₹24,24,310.50
  // leaves ₹1,21,00,000.00 available.
  books().post('Payment from HDFC Bank', 1_45_24_310_50);
  books().keep('IPO', 24_24_310_50);
  await open(page, 'Main.FundsView');
  await page.getByText('Kept back').first().waitFor();
  const names = page.locator('.balance').filter({ hasText: 'Mutual funds' }).locator('small');
  expect(await names.allInnerTexts()).toEqual(['Ledger', 'Today', 'Kept back', 'Available']);
  // Collects the right edge of every cell, row by row. The figures stand under their names when
  // each row has the same list of edges as the first one. Rounding to whole pixels keeps fractions
  // from counting as a difference.
  const ends = await page
    .locator('.balance')
    .evaluateAll((rows) =>
      rows.map((row) =>
        Array.from(row.querySelectorAll('span'), (cell) => Math.round(cell.getBoundingClientRect().right)),
      ),
    );
  expect(ends).toEqual(ends.map(() => ends[0]));
  await road.picture(page, 'funds-view-crores');

  // another broker names nothing
  const answer = reply('', { ResponseObject: 'Trading|1.00|2.00$IPO|3.00|4.00^ON' });
  // In this answer "$" parts the products and "|" the cells, and no names of columns come with it.
  // The rows then have to show the bare figures, without the names from the test above, and
  // nothing of the "^ON" at the end.
  road.broker.behave('GetProductBalanceTable', { answer, times: 1 });
  await button(page, 'Reload').tap();
  const rows = page.locator('.balance');
  // Rows are joined by a comma and stripped of white space, so that the layout of the markup does
  // not matter. Polling is needed because the former rows stay until the reload has been answered.
  await expect
    .poll(() => rows.allTextContents().then((all) => all.join().replace(/\s/g, '')))
    .toBe('Trading1.002.00,IPO3.004.00');
});

/**
 * Both names share one path and differ in the verb: the GET is counted when the page of the bank
 * is opened, the POST when the client pays on it.
 */
const PAY = 'GET /pages/PaymentGateway/ProcessSendData.aspx';
const PAID = 'POST /pages/PaymentGateway/ProcessSendData.aspx';
const form = (page: Page) => page.locator('.slide:not([inert])');
/**
 * One tap serves the three ways of the form, whose button is named after what it does. Depending
 * on the way, a question, a message or the page of the bank follows.
 */
const submit = (page: Page) => button(page, /^(Add|Withdraw|Move) money$/).tap();
const outcome = (page: Page) => page.locator('.modal');

/**
 * The button of a list is named "list: value". The anchor and the colon keep "Bank" from also
 * matching "Bank account: •••• 5678".
 */
async function pick(page: Page, list: string, name: string) {
  await form(page)
    .getByRole('button', { name: new RegExp(`^${list}:`) })
    .tap();
  await page.getByRole('option', { name, exact: true }).tap();
}

/**
 * Waits until a list shows this value and can be used. Tests call it before they submit, because a
 * choice of bank, product or route may fetch the accounts anew.
 */
const picked = (page: Page, list: string, name: string) =>
  form(page)
    .getByRole('button', { name: `${list}: ${name}`, exact: true })
    .and(page.locator(':enabled'))
    // a screen that is built anew stands over the former one for a moment
    .last()
    .waitFor();

/**
 * Every call sets the books back to ₹1,000.00, also the second one in a test that opens the
 * application twice. The totals expected further down start from this sum.
 */
async function openTransfer(view: View = {}, tab?: 'Fund withdrawal'): Promise<Page> {
  books().clear();
  books().post('Payment from HDFC Bank', 1_000_00);
  const page = await road.logIn({ path: SCREENS, ...view });
  await open(page, 'Main.FundsView');
  await button(page, 'Transfer funds').tap();
  if (tab) await page.getByRole('tab', { name: tab }).tap();
  return page;
}

/** The page of the bank, which the tap opens: another window, or what the phone puts over the application. */
async function bankPage(page: Page, pay: () => Promise<void>): Promise<Page | FrameLocator> {
  // The phone shows the bank in a frame within a dialog, so no new page event would come there.
  // The result is then a FrameLocator, which has no url() or close(); tests that need those run in
  // the browser view and cast to Page.
  if (await page.evaluate(() => 'phone' in window)) {
    await pay();
    return page.frameLocator('dialog iframe');
  }
  // The wait for the window starts before the tap. In the opposite order a window that opens
  // during the tap would be missed, and the test would wait until it times out.
  const [opened] = await Promise.all([page.context().waitForEvent('page'), pay()]);
  return opened;
}

const VIEWS: [string, View][] = [
  ['browser', {}],
  ['phone', { phone: { platform: 'android' } }],
];

test.each(VIEWS)('A lakh comes in by net banking, once: %s', async (name, view) => {
  const page = await openTransfer(view);
  await picked(page, 'Bank account', '•••• 5678');
  await form(page).getByLabel('Amount in rupees').fill('1,00,000');
  await pick(page, 'Route', 'Atom');
  await page.getByText('₹1,00,009.00').waitFor();
  // The route is chosen after the account, and that fetches the accounts again, so the account has
  // to be back before the form is sent.
  await picked(page, 'Bank account', '•••• 5678');
  await road.picture(page, `funds-pay-in-${name}`);
  await road.checkAccess(page);

  const bank = await bankPage(page, () => submit(page));
  await bank.getByRole('heading', { name: 'ATOMPG: pay Rs. 100009' }).waitFor();
  await bank.getByText('50100012345678').waitFor();
  await bank.getByRole('button', { name: 'Pay', exact: true }).click();
  await outcome(page).getByText('Paid: Rs. 1,00,009.00 from ATOMPG').waitFor();
  await outcome(page).getByText('HDFC Bank •••• 5678').waitFor();
  await road.picture(page, `funds-paid-${name}`);
  await road.checkAccess(page);
  await button(page, 'Go to funds view').tap();
  // The route adds ₹9.00 to the lakh, and the whole sum is credited: ₹1,000.00 and ₹1,00,009.00
  // make ₹1,01,009.00.
  await screen(page, 'FundsView').locator('.summary').getByText('₹1,01,009.00').waitFor();
  expect(road.broker.received(PAID)).toHaveLength(1);
});

test('A bank that keeps silent, or has not decided yet: its client is asked before he pays again', async () => {
  const page = await openTransfer({ dark: true });
  await button(page, 'UPI').tap();
  await picked(page, 'Bank account', '•••• 5678');
  await form(page).getByLabel('Amount in rupees').fill('500.50');
  await form(page).getByLabel('UPI id').fill('asha&co@bank');
  const bank = (await bankPage(page, () => submit(page))) as Page;
  await bank.getByText('50100012345678').waitFor();
  // The "&" in the id is there on purpose. Put into the address without encoding, it would end the
  // parameter, and the bank would read "asha".
  expect(new URL(bank.url()).searchParams.get('UPIID')).toBe('asha&co@bank');
  await button(page, 'Waiting for your bank').and(page.locator(':disabled')).waitFor();
  // The bank books the payment but does not tell the application. "Thank you" is awaited before
  // the window closes, so that the payment has gone through by then.
  await bank.getByRole('button', { name: 'Pay, and say nothing' }).click();
  await bank.getByText('Thank you').waitFor();
  await bank.close();
  await outcome(page).getByRole('heading', { name: 'Not known yet' }).waitFor();
  await outcome(page).getByText('₹500.50').waitFor();
  await road.picture(page, 'funds-unknown');
  await road.checkAccess(page);

  // the next payment goes the same way, and nothing of it is typed twice
  await button(page, 'New transfer').tap();
  await form(page).getByLabel('Amount in rupees').fill('700');
  await submit(page);
  await page
    .getByText('whether your payment of ₹500.50 from HDFC Bank •••• 5678 was made. Pay ₹700.00')
    .waitFor();
  const undecided = (await bankPage(page, () => button(page, 'Yes').tap())) as Page;
  await undecided.getByRole('button', { name: 'Decide later' }).click();
  await outcome(page).getByText('your bank has not decided yet').waitFor();
  await button(page, 'New transfer').tap();
  await form(page).getByLabel('Amount in rupees').fill('800');
  await submit(page);
  await page.getByText('whether your payment of ₹700.00').waitFor();
  await button(page, 'No').tap();
  // Two pages of the bank were opened, for ₹500.50 and ₹700.00; the "No" stopped the third payment
  // before it got there. The silent payment is in the books, the undecided one is not: ₹1,000.00
  // and ₹500.50 make ₹1,500.50.
  expect([road.broker.received(PAY).length, books().balance]).toEqual([2, 1_500_50]);
});

test('A page of another origin hides that it has paid: the client reads what the broker knows', async () => {
  const products = 'GetToBrokerAccountProductList';
  // Both names lead to the same server, but for a browser they are two origins, so the application
  // cannot read the page of the bank.
  const origin = road.broker.address.replace('127.0.0.1', 'localhost');
  road.broker.behave(products, {
    // The usual method still makes the answer; the call merely carries the other origin, so the
    // address of the bank page is built from that one.
    answer: (call) => methods[`PGDPJSONWCF.svc/${products}`]!({ ...call, origin }),
  });
  const page = await openTransfer();
  const pay = async (amount: string) => {
    await picked(page, 'Bank account', '•••• 5678');
    await form(page).getByLabel('Amount in rupees').fill(amount);
    await submit(page);
  };
  const bank = (await bankPage(page, () => pay('300'))) as Page;
  await bank.getByRole('button', { name: 'Pay', exact: true }).click();
  await bank.getByText('Paid: Rs. 300.00').waitFor();
  // Makes sure that the bank really stood on the other origin. On the same one the application
  // could have read the result, and the test would prove nothing.
  expect(new URL(bank.url()).origin).toBe(origin);
  await bank.close();
  await outcome(page).getByRole('heading', { name: 'Not known yet' }).waitFor();
  await outcome(page).getByText('Payment from HDFC Bank · 300.00 · Success').waitFor();
  await road.picture(page, 'funds-unread');
  await road.checkAccess(page);
  await button(page, 'New transfer').tap();
  await pay('300');
  await page.getByText('whether your payment of ₹300.00 from HDFC Bank •••• 5678 was made').waitFor();
});

test('An application that has ended behind the page of the bank asks before the next payment', async () => {
  const pay = async (page: Page) => {
    await picked(page, 'Bank account', '•••• 5678');
    await form(page).getByLabel('Amount in rupees').fill('300');
    await submit(page);
  };
  const page = await openTransfer();
  await bankPage(page, () => pay(page));
  // The copy of the local storage is taken while the bank is still open, and the next page starts
  // with it. That is how the later application can know of a payment whose end the first one did
  // not see.
  const stored = await page.evaluate(() => ({ ...localStorage }));
  await page.close();

  const next = await openTransfer({ stored });
  await pay(next);
  await next.getByText('whether your payment of ₹300.00 from HDFC Bank •••• 5678 was made').waitFor();
  const bank = await bankPage(next, () => button(next, 'Yes').tap());
  await bank.getByRole('button', { name: 'Pay', exact: true }).click();
  await outcome(next).getByText('Paid: Rs. 300.00').waitFor();
  await button(next, 'New transfer').tap();
  // The second payment was heard of, so this one goes straight to the bank. If the question came
  // once more, no window would open and the wait would fail.
  await bankPage(next, () => pay(next));
});

test('Who is quicker than the lists of the form pays all the same, with one tap', async () => {
  // Every call is slowed down, and the test fills in the amount without waiting for the lists. The
  // single tap has to be kept until they have arrived.
  road.broker.behave('*', { delay: 400 });
  const page = await openTransfer();
  await form(page).getByLabel('Amount in rupees').fill('100');
  const bank = (await bankPage(page, () => submit(page))) as Page;
  await bank.getByRole('button', { name: 'Refuse', exact: true }).click();
  await outcome(page).getByText('Failed: your bank has not paid').waitFor();
});

test('Whose finger lies on the list of banks while that is on its way opens it all the same', async () => {
  road.broker.behave('GetToBrokerAccountProductList', { delay: 500 });
  road.broker.behave('GetBankListForSelectedProduct', { delay: 1000 });
  const page = await openTransfer();
  // The delay is the time between press and release. The products arrive after about 500 ms, while
  // the finger is still down, and the banks later still. A button replaced in between would lose
  // the click.
  await form(page)
    .getByRole('button', { name: /^Bank:/ })
    .click({ delay: 700 });
  await page.getByRole('option', { name: 'ICICI Bank', exact: true }).waitFor();
});

test('The bank that is chosen pays, however late the accounts of another one come', async () => {
  road.broker.behave('GetBankAccountList', { answer: refusal('Server busy'), times: 1 });
  const page = await openTransfer();
  await form(page).getByText('Server busy').waitFor();
  await form(page).getByLabel('Amount in rupees').fill('100');
  await submit(page);
  await road.picture(page, 'funds-accounts-refused');
  // Accounts that could not be fetched are not the same as a client without an account, so the
  // form must not claim the latter.
  expect(await form(page).getByText('Bank account does not exist').count()).toBe(0);
  await button(page, 'Bank account: try again').tap();
  await picked(page, 'Bank account', '•••• 5678');
  await form(page).getByLabel('Amount in rupees').fill('100');
  // The returned function ends the delay for later calls. The accounts asked for by the change of
  // route stay on their way for 1500 ms, while those of ICICI Bank, asked for after behaveWell(),
  // come at once.
  const behaveWell = road.broker.behave('GetBankAccountList', { delay: 1500 });
  await pick(page, 'Route', 'Atom');
  await button(page, 'Add money').and(page.locator(':disabled')).waitFor();
  behaveWell();
  await pick(page, 'Bank', 'ICICI Bank');
  await picked(page, 'Bank account', '•••• 4567');
  // Longer than the 1500 ms of the delay, so the late accounts of the former bank have arrived
  // before the tap. Without this pause the test would pass even if they replaced the chosen one.
  await page.waitForTimeout(1600);
  const bank = (await bankPage(page, () => submit(page))) as Page;
  await bank.getByRole('heading', { name: 'ICI: pay Rs. 100' }).waitFor();
  const { searchParams } = new URL(bank.url());
  expect(['BankID', 'BankAcctNo', 'Amount'].map((name) => searchParams.get(name))).toEqual([
    'ICI',
    '000401234567',
    '100',
  ]);
  await bank.getByRole('button', { name: 'Refuse', exact: true }).click();
  await outcome(page).getByText('your bank has not paid').waitFor();
  expect(books().balance).toBe(1_000_00);
});

test('Five taps on a frozen phone pay once, and an answer that is lost is not known', async () => {
  const page = await openTransfer();
  await pick(page, 'Bank', 'Bank of Baroda');
  await picked(page, 'Bank account', '•••• 2345');
  await form(page).getByLabel('Amount in rupees').fill('250');
  await form(page).getByText('85,000.00').first().waitFor();
  await road.picture(page, 'funds-direct');
  // A lost answer means that the broker carries out the payment and the client hears nothing, so
  // the outcome has to come from what the broker has on record.
  road.broker.behave('TBABOBTransaction', { answer: 'lost', delay: 500 });
  // The five clicks run in one go within the page, so nothing can be redrawn between them. A
  // button that is disabled by the next drawing comes too late to stop the second click.
  const taps = (name: string) =>
    page.evaluate((text) => {
      const button = [...document.querySelectorAll('button')].find(
        (each) => each.textContent?.trim() === text,
      );
      for (let tap = 0; tap < 5; tap++) button!.click();
    }, name);
  await taps('Add money');
  await page.getByText('Pay ₹250.00 from Bank of Baroda •••• 2345?').waitFor();
  await taps('Yes');
  await outcome(page).getByText('Payment from Bank of Baroda · 250.00 · Success').waitFor();
  expect([road.broker.received('TBABOBTransaction').length, books().balance]).toEqual([1, 1_250_00]);
});

test('A connection that breaks takes one direct debit with it, not one for each that lies idle', async () => {
  const page = await openTransfer();
  await pick(page, 'Bank', 'Bank of Baroda');
  await picked(page, 'Bank account', '•••• 2345');
  await form(page).getByLabel('Amount in rupees').fill('250');
  // Four calls at once leave several connections idle. A browser may send a request again by
  // itself when a connection it has reused breaks before an answer, which here would be a second
  // debit.
  await page.evaluate(() => {
    const call = {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: '{"strRequest":"1"}',
    };
    return Promise.all([1, 2, 3, 4].map(() => fetch('/TessvalJSONWCF.svc/GetAppsMenu', call)));
  });
  road.broker.behave('TBABOBTransaction', { answer: 'cut' });
  await submit(page);
  await button(page, 'Yes').tap();
  await outcome(page).getByText('No answer from the bank.').waitFor();
  expect(road.broker.received('TBABOBTransaction')).toHaveLength(1);
});

test('A phone sends by itself what moves money, and a connection that breaks repeats none of it', async () => {
  const page = await openTransfer({ phone: { platform: 'android' } });
  // Notes the last part of each address that the page itself requests from here on, to tell its
  // calls from those that the phone sends.
  const sentByPage: string[] = [];
  page.on('request', (request) => void sentByPage.push(request.url().split('/').pop()!));
  await pick(page, 'Bank', 'Bank of Baroda');
  await picked(page, 'Bank account', '•••• 2345');
  await form(page).getByLabel('Amount in rupees').fill('250');
  const moves = ['TBABOBTransaction', 'SubmitFundWithdrawalRequest', 'SubmitFundAllocationProductRequest'];
  // Unlike a lost answer, a cut one leaves the books as they were: Trading still shows ₹1,000.00
  // further down. No count limits it, so a repeated request would be cut as well and show up among
  // those received.
  for (const method of moves) road.broker.behave(method, { answer: 'cut' });
  await submit(page);
  await button(page, 'Yes').tap();
  await outcome(page).getByText('No answer from the bank.').waitFor();
  await button(page, 'New transfer').tap();

  await page.getByRole('tab', { name: 'Fund withdrawal' }).tap();
  await pick(page, 'Move from', 'Trading');
  await pick(page, 'Move to', 'IPO');
  await form(page).getByLabel('Amount in rupees').fill('300');
  await submit(page);
  await page.getByText('Your balances now: Trading ₹1,000.00, IPO ₹0.00.').waitFor();
  await button(page, 'OK').tap();
  await button(page, 'Withdraw funds').tap();
  await pick(page, 'Withdraw from', 'Trading');
  await picked(page, 'Bank account', '•••• 5678');
  await form(page).getByLabel('Amount in rupees').fill('100');
  await submit(page);
  await button(page, 'Yes').tap();
  await page
    .getByText('The broker has no request of today yet. Look again before you withdraw once more.')
    .waitFor();
  expect(moves.map((method) => road.broker.received(method).length)).toEqual([1, 1, 1]);
  expect(sentByPage.filter((method) => moves.includes(method))).toEqual([]);
  // Shows that the listener does hear the calls of the page; otherwise the empty list above could
  // simply mean that nothing was recorded.
  expect(sentByPage).toContain('GetFundsReport');
});

test('The session ends while the page of the bank is open: what became of the payment is told all the same', async () => {
  const page = await openTransfer();
  await picked(page, 'Bank account', '•••• 5678');
  await form(page).getByLabel('Amount in rupees').fill('300');
  const bank = await bankPage(page, () => submit(page));
  // After this message the application shows its log-in screen. The outcome still has to appear
  // over it, and closing that leads to the field for the user id.
  road.broker.push('64=109|451=2');
  await page.getByRole('heading', { name: 'Log in' }).waitFor();
  await bank.getByRole('button', { name: 'Pay', exact: true }).click();
  await outcome(page).getByText('Paid: Rs. 300.00').waitFor();
  await button(page, 'Close').tap();
  await page.getByLabel('User id').waitFor();
});

test.each(Object.entries(CLOCKS))(
  'A part is withdrawn, then all the rest; without an answer the client reads what the broker has, by a clock %s',
  async (_, clock) => {
    const page = await openTransfer({ clock }, 'Fund withdrawal');
    await button(page, 'Withdraw funds').tap();
    const withdraw = async (amount: string) => {
      await pick(page, 'Withdraw from', 'Trading');
      await picked(page, 'Bank account', '•••• 5678');
      await form(page).getByLabel('Amount in rupees').fill(amount);
      await submit(page);
    };
    // One paisa more than the ₹1,000.00 in the account, to test the very edge of the limit.
    await withdraw('1000.01');
    await page.getByText('The amount is more than you can withdraw.').waitFor();
    await road.picture(page, 'funds-withdrawal');
    await road.checkAccess(page);
    await form(page).getByLabel('Amount in rupees').fill('400.50');
    await submit(page);
    await page.getByText('Withdraw ₹400.50 from Trading to HDFC Bank •••• 5678?').waitFor();
    await button(page, 'Yes').tap();
    await page.getByText('Your withdrawal of Rs. 400.50 is on its way').waitFor();

    const [request] = road.broker.received('SubmitFundWithdrawalRequest');
    // The request carries the available sum with its comma and two decimals, then the amount, the
    // bank and the full number of the account, of which the screen shows four digits.
    expect(request!.text).toMatch(/\|1\|Trading\|1,000\.00\|400\.50\|HDF\|50100012345678$/);

    road.broker.behave('SubmitFundWithdrawalRequest', { answer: 'lost', times: 1 });
    // Exactly what the first request has left: ₹1,000.00 less ₹400.50. The broker files it
    // although its answer is lost, so its number W000002 can be shown to the client.
    await withdraw('599.50');
    await button(page, 'Yes').tap();
    await page.getByText('it is not known whether your withdrawal of ₹599.50').waitFor();
    await page.getByRole('alertdialog').getByText('W000002').waitFor();
    await road.picture(page, 'funds-withdrawal-unknown');
    await button(page, 'OK').tap();
    expect(books().withdrawals.map(({ paise, bank }) => [paise, bank])).toEqual([
      [400_50, 'HDFC Bank'],
      [599_50, 'HDFC Bank'],
    ]);
    await open(page, 'Main.FundsView');
    await screen(page, 'FundsView').locator('.summary').getByText('₹0.00').waitFor();
  },
);

test('A withdrawal is told where the client looks by then: at the foot of a long form, or over the other tab', async () => {
  const page = await openTransfer({ width: 360, height: 560 }, 'Fund withdrawal');
  await button(page, 'Withdraw funds').tap();
  const withdraw = async (amount: string, text: string) => {
    const answer = { ResponseStatus: true, ResponseString: text, ResponseCode: '' };
    // Holds the answer back and returns the function that lets it go, so that a caller decides
    // what the client is looking at when it arrives.
    const tells = road.broker.hold('SubmitFundWithdrawalRequest', { answer, times: 1 });
    await pick(page, 'Withdraw from', 'Trading');
    await picked(page, 'Bank account', '•••• 5678');
    await form(page).getByLabel('Amount in rupees').fill(amount);
    // Brings the foot of the form into view, because the message has to be seen from there without
    // scrolling.
    await form(page).getByRole('button', { name: 'Clear' }).scrollIntoViewIfNeeded();
    await submit(page);
    const requests = () => road.broker.received('SubmitFundWithdrawalRequest').length;
    const before = requests();
    await button(page, 'Yes').tap();
    // one that arrives after the hold has ended gets the usual answer
    await expect.poll(requests).toBe(before + 1);
    return tells;
  };
  (await withdraw('10', ''))();
  const told = page.getByText('taken your request: ₹10.00 from Trading to HDFC Bank •••• 5678.');
  await told.waitFor();
  await road.picture(page, 'funds-withdrawn-small');
  await road.checkAccess(page);
  expect(await told.evaluate((line) => line.getBoundingClientRect().bottom < innerHeight)).toBe(true);

  // the first tap may be taken for a second one of the request that he has just sent
  const tapAgain = async () => {
    await submit(page);
    return told.count();
  };
  // Each round taps again and then counts the message, so it ends with the first tap that the form
  // accepts as a new one.
  await expect.poll(tapAgain, { interval: 500 }).toBe(0);

  const tells = await withdraw('20', 'Filed as W000009.');
  await page.getByRole('tab', { name: 'To Morvane account' }).tap();
  // The change of tab has to be complete before the answer is let go, or the message could still
  // find the client on the form he left.
  await page.getByRole('tab', { name: 'To Morvane account', selected: true }).waitFor();
  tells();
  await page.getByRole('alertdialog').getByText('Filed as W000009.').waitFor();
});

test('Who loads the page anew while his money is being moved is asked before he moves more', async () => {
  const move = async (page: Page, amount: string) => {
    await pick(page, 'Withdraw from', 'Trading');
    await picked(page, 'Bank account', '•••• 5678');
    await form(page).getByLabel('Amount in rupees').fill(amount);
    await submit(page);
  };
  const sent = () => road.broker.received('SubmitFundWithdrawalRequest').length;
  const first = await openTransfer({}, 'Fund withdrawal');
  await button(first, 'Withdraw funds').tap();
  // The function that would release the answer is not kept, so the first page closes without
  // having heard of its ₹400.00.
  road.broker.hold('SubmitFundWithdrawalRequest', { times: 1 });
  await move(first, '400');
  await button(first, 'Yes').tap();
  // The storage may be copied once the request has reached the broker; earlier the page might not
  // have got as far as sending.
  await expect.poll(sent).toBe(1);
  const stored = await first.evaluate(() => ({ ...localStorage }));
  await first.close();

  const page = await openTransfer({ stored }, 'Fund withdrawal');
  await button(page, 'Withdraw funds').tap();
  await move(page, '300');
  await page
    .getByText('not known yet what became of this: ₹400.00 from Trading to HDFC Bank •••• 5678.')
    .waitFor();
  await road.picture(page, 'funds-unheard');
  // The question came before anything was sent: the broker still knows the first request alone.
  // One "Yes" then settles both the warning and the ₹300.00.
  expect(sent()).toBe(1);
  await button(page, 'Yes').tap();
  await page.getByText('Your withdrawal of Rs. 300.00 is on its way').waitFor();
  // of that one he has heard
  await move(page, '200');
  // The exact match asks for the plain question, with no word left about an earlier withdrawal.
  await page.getByText('Withdraw ₹200.00 from Trading to HDFC Bank •••• 5678?', { exact: true }).waitFor();
});

test('On the smallest phone each list of a withdrawal stays in its card, however long the name of the bank', async () => {
  const sBankName = 'Jammu and Kashmir Grameen Bank Limited';
  const Table1 = [
    { sBankName: 'Select Bank', sMasterBankId: 'Select Bank' },
    { sBankName, sMasterBankId: 'HDF' },
  ];
  const Table2 = [{ PGDefaultBank: 'HDF|50100012345678|9' }];
  const answer = reply(JSON.stringify({ Table1, Table2 }));
  const page = await openTransfer({ width: 320 }, 'Fund withdrawal');
  await button(page, 'Withdraw funds').tap();
  // Lists the texts of the dropdowns whose right edge passes that of their row; an empty result
  // means that they fit. It is measured with the first placeholders and again with the long name.
  const outside = () =>
    form(page)
      .locator('.entry .dropdown')
      .evaluateAll((lists) =>
        lists.flatMap((list) => {
          const [own, row] = [list, list.closest('.entry')!].map(
            (each) => each.getBoundingClientRect().right,
          );
          return own! > row! ? [list.textContent] : [];
        }),
      );
  await form(page).getByText('Select Bank Account').waitFor();
  expect(await outside()).toEqual([]);
  // Set after the first measurement, so the long name comes with the banks that are fetched once a
  // product is picked.
  road.broker.behave('GetBankListForSelectedProduct', { answer });
  await pick(page, 'Withdraw from', 'Trading');
  await picked(page, 'Bank', sBankName);
  expect(await outside()).toEqual([]);
  await road.picture(page, 'funds-long-bank');
});

test('A renewed session leaves the form as it was filled in, and says that nothing was sent', async () => {
  road.broker.world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
  // The world is shared, so the flag is removed even if the test fails. Left on, it would turn the
  // end of a session into a renewal for later tests.
  onTestFinished(() => void delete road.broker.world.configuration['AUTO_LOGIN_FLAG']);
  const page = await openTransfer({}, 'Fund withdrawal');
  await button(page, 'Withdraw funds').tap();
  await pick(page, 'Withdraw from', 'Trading');
  await pick(page, 'Bank', 'ICICI Bank');
  await picked(page, 'Bank account', '•••• 4567');
  await form(page).getByLabel('Amount in rupees').fill('250');
  road.broker.push('64=109|451=2');
  await page.getByText('Your session was renewed. Nothing was sent.').waitFor();
  // The account of the bank he chose has to be back, and not that of the default bank, before the
  // form is sent.
  await picked(page, 'Bank account', '•••• 4567');
  await road.picture(page, 'funds-renewed');
  await submit(page);
  await page.getByText('Withdraw ₹250.00 from Trading to ICICI Bank •••• 4567?').waitFor();
});

test('Money moves from product to product and from day to month', async () => {
  const page = await openTransfer({ dark: true }, 'Fund withdrawal');
  // The target comes first among the parameters, although the source is picked first on the form.
  const move = async (to: string, from: string, amount: string) => {
    await pick(page, 'Move from', from);
    await pick(page, 'Move to', to);
    await form(page).getByLabel('Amount in rupees').fill(amount);
    await submit(page);
    await page.getByText(`moved from ${from} to ${to}.`).waitFor();
  };
  await move('IPO', 'Trading', '300');
  await road.picture(page, 'funds-moved');
  // without an answer the new balances tell
  road.broker.behave('SubmitFundAllocationProductRequest', { answer: 'lost', times: 1 });
  await pick(page, 'Move from', 'IPO');
  await pick(page, 'Move to', 'Mutual funds');
  await form(page).getByLabel('Amount in rupees').fill('100');
  await submit(page);
  await page.getByText('Your balances show that it was moved: ₹100.00 from IPO to Mutual funds.').waitFor();
  await button(page, 'Periodicities').tap();
  await move('Monthly', 'Daily', '200.25');
  // ₹300.00 went to the IPO and ₹100.00 of that on to the mutual funds, which leaves ₹200.00
  // there. The pairs are compared in order. With ₹200.25 set aside for the month, ₹499.75 of the
  // ₹1,000.00 remains available.
  expect([...books().setAside]).toEqual([
    ['IPO', 200_00],
    ['Mutual funds', 100_00],
    ['Monthly', 200_25],
  ]);
  expect(books().available).toBe(499_75);
});

test('Who comes from his portfolio to add money sees that alone, and who comes to withdraw sees no payment', async () => {
  const page = await road.logIn({ path: SCREENS });
  for (const [press, tab] of [
    ['Add money', 'To Morvane account'],
    ['Withdraw', 'Fund withdrawal'],
  ]) {
    await open(page, 'Main.MyPortfolio');
    await screen(page, 'MyPortfolio').getByRole('button', { name: press!, exact: true }).tap();
    await screen(page, 'TransferFunds').getByRole('tab', { name: tab! }).waitFor();
    // The list of tabs must hold this one alone; a count of the wanted tab would not notice a
    // second one beside it.
    await expect.poll(() => screen(page, 'TransferFunds').getByRole('tab').allTextContents()).toEqual([tab]);
    // the button at the foot has that place to itself
    expect(await page.getByRole('navigation', { name: 'Main screens' }).isVisible()).toBe(false);
  }
  // Relies on "Withdraw" being the last round of the loop, whose form is still open here.
  await screen(page, 'TransferFunds').getByText('Withdraw from').waitFor();
});
