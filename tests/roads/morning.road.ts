/*
 * Plays two trading mornings through the phone screens against a practice broker, each as one long
 * run whose later steps build on the orders and prices left by earlier ones. The helpers lead from
 * the watch list to the question and on to the yes, and hand back what was read there. The fate of
 * an order is a treatment, set on the desk before the yes or changed on a waiting order
 * afterwards. Both tests share one road and one world, so the second has to clear orders and
 * positions before it starts.
 */
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import type { Order } from '../../practice/orders/order';
import { setMarketState } from '../../practice/services/market';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { findScrip } from '../orders';

/** Logins are renewed only on the day of the last one, by the clock of the device. */
const today = new Date().toLocaleDateString('sv', { timeZone: 'Asia/Kolkata' });
/**
 * The Swedish locale writes year-month-day, so at('09:14') is an ISO time on today's date with the
 * offset of India.
 */
const at = (time: string) => `${today}T${time}:00+05:30`;

const road = openRoad({ now: at('09:14') });
const desk = () => orders(road.broker.world);
const share = (symbol: string) => findScrip(road.broker.world, { segment: 1, symbol });
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * The symbol is looked for anywhere in the text of a row, so several rows can match and callers
 * have to narrow them down.
 */
const row = (page: Page, symbol: string) =>
  page.locator('.screen:not([inert]) .slide:not([inert]) .scrip:visible', { hasText: symbol });

// Stands before any login of this file, because the first test has its session renewed halfway.
beforeAll(() => {
  road.broker.world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
});

/** What he read before he said yes, and what the books have of it. */
interface Confirmed {
  side: string;
  symbol: string;
  quantity: string;
  /**
   * With Indian grouping and at least two decimals, as in 2,450.00; the texts are compared as they
   * stand.
   */
  price: string;
  isAfterMarket: boolean;
}

/**
 * Puts an order of the books into the words of the question, so both can be compared whole. The
 * books keep whole numbers: 245000 with a locator of 100 becomes 2,450.00. A product that starts
 * with A is an after-market order.
 */
const inBooks = ({ side, scrip, quantity, price, product }: Order): Confirmed => ({
  side: side === 'B' ? 'Buy' : 'Sell',
  symbol: scrip.symbol,
  quantity: String(quantity),
  price: (price / scrip.locator).toLocaleString('en-IN', { minimumFractionDigits: 2 }),
  isAfterMarket: product.startsWith('A'),
});

async function openWatchLists(page: Page): Promise<void> {
  await button(page, 'Watch lists').tap();
  await page.locator('[data-screen="Main.WatchList"] .screen:not([inert])').waitFor();
}

/** From the list to the question whether the order is to go out. */
async function ask(page: Page, side: 'Buy' | 'Sell', quantity: string, symbol: string): Promise<void> {
  const back = page.locator('.screen:not([inert])').getByRole('button', { name: 'Back', exact: true });
  // The step before may have left a screen with a Back button open. Where there is none the tap is
  // skipped, since isVisible answers at once instead of waiting.
  if (await back.isVisible()) await back.tap();
  await openWatchLists(page);
  await row(page, symbol).first().locator('.scrip-line').tap();
  await button(page, side).tap();
  const amount = page.getByLabel('Quantity', { exact: true });
  await amount.fill(quantity);
  await check(page, side);
}

/**
 * Goes from a filled form to the question. It stands apart from ask so that a form which kept its
 * entries can be sent on without filling it again. Both buttons must be enabled, so the call
 * returns only when the yes can really be tapped.
 */
async function check(page: Page, side: 'Buy' | 'Sell'): Promise<void> {
  await page.locator('.order-submit .main').and(page.locator(':enabled')).last().tap();
  await button(page, `Confirm ${side.toLowerCase()}`).and(page.locator(':enabled')).waitFor();
}

/** Reads the question and says yes. */
async function confirm(page: Page): Promise<Confirmed> {
  const yes = button(page, /^Confirm (buy|sell)$/).and(page.locator(':enabled'));
  await yes.waitFor();
  const question = page.locator('.layer', { has: yes });
  const term = (label: string) =>
    question.locator('.plain', { has: page.getByText(label, { exact: true }) }).locator('strong');
  // Everything is read before the tap, while the question is sure to be there. The symbol is the
  // first word of its line, and the mere presence of a Market term marks an after-market order.
  const read = {
    side: (await question.locator('.bs').textContent())!.trim(),
    symbol: (await question.locator('.confirmed-scrip').textContent())!.trim().split(/\s/)[0]!,
    quantity: (await term('Quantity').textContent())!,
    price: (await term('Price').textContent())!,
    isAfterMarket: (await term('Market').count()) > 0,
  };
  await yes.tap();
  return read;
}

/** The phone between two networks: nothing gets through, and the server learns nothing of that. */
async function hasNetwork(page: Page, connected: boolean): Promise<void> {
  // Both halves are needed: setOffline cuts the traffic of the browser, and the event brings the
  // app the news as its phone would.
  await page.context().setOffline(!connected);
  await page.evaluate((now) => window.phone.tell('Network', 'networkStatusChange', now), { connected });
}

test('A bad morning', async () => {
  const { broker } = road;
  const { world } = broker;
  const confirmed: Confirmed[] = [];
  const told = (text: string | RegExp) => page.locator('.toast').filter({ hasText: text }).waitFor();
  const result = (state: string) => page.locator('.news .chip', { hasText: state }).first().waitFor();
  const trade = (symbol: string, paise: number) => world.trade(share(symbol), paise, 100);

  // 9:14, and nobody answers at the price server
  setMarketState(world, 1, '2');
  // Refuses before the login, so the prices fail from the start; the trade at 2,450.00 must show
  // in the row all the same.
  broker.broadcast.refusing = true;
  const page = await road.logIn({ path: '/tests/pages/screens.html', phone: { platform: 'android' } });
  await openWatchLists(page);
  await row(page, 'ABCIND').first().waitFor();
  trade('ABCIND', 245_000);
  await row(page, 'ABCIND').first().getByText('2,450.00').waitFor();

  // the market opens while he reads
  await ask(page, 'Buy', '5', 'ABCIND');
  await page.getByText('Closed: an after-market order').waitFor();
  broker.setTime(at('09:15'));
  broker.broadcast.refusing = false;
  setMarketState(world, 1, '1');
  // Waits until the app itself knows of the opening. A yes given earlier would still answer the
  // after-market question.
  await page.waitForFunction(() => window.marketStatus(1) === 'Open');
  // This yes must send nothing, as the question it answers is out of date. Its reading is
  // therefore dropped, the books must be empty, and only the reading of the renewed question goes
  // into the list.
  await confirm(page);
  await page.getByText('The market has opened.').waitFor();
  expect(desk().orders).toEqual([]);
  desk().treat({ fill: 'all' });
  confirmed.push(await confirm(page));
  await result('Traded');

  // an order waits for its price, and meets it while the phone goes from one network to another
  await ask(page, 'Buy', '10', 'OMEGABNK');
  // With a fill of 0 the order is taken but stays pending until its treatment is emptied.
  desk().treat({ fill: 0 });
  confirmed.push(await confirm(page));
  await result('Pending');
  await hasNetwork(page, false);
  await page.getByText('There is no connection to the internet').waitFor();
  // Index 1 is the second order, OMEGABNK. Freed of its treatment it is filled by a trade at its
  // own price, and that happens while the phone is offline, so the app can learn of it only after
  // the return.
  const waiting = desk().orders[1]!;
  waiting.treatment = {};
  trade('OMEGABNK', waiting.price);
  await hasNetwork(page, true);
  await result('Traded');

  // the answer to an order is lost with the network
  await ask(page, 'Buy', '3', 'ABCIND');
  desk().treat({ fill: 0 });
  // Clears the record of requests; otherwise an earlier order could satisfy the wait for message
  // 121 below.
  broker.forget();
  const answersAgain = broker.behave('ProcessCommRequest', { message: '121', delay: 1500, answer: 'lost' });
  confirmed.push(await confirm(page));
  // The order has to reach the broker before the network goes. Cut off sooner, it would be an
  // order never sent, not one whose answer is lost.
  await broker.receives('ProcessCommRequest', ({ fields }) => fields['64'] === '121');
  await hasNetwork(page, false);
  await page.getByText('No answer to your order').waitFor();
  answersAgain();
  await hasNetwork(page, true);
  await page.getByText(/There is an answer now. Buy 3 ABCIND.*Pending/).waitFor();
  await button(page, 'OK').tap();
  expect(await page.getByText('No answer').count()).toBe(0);

  // the session is renewed while he reads
  await ask(page, 'Sell', '2', 'ABCIND');
  broker.push('64=109|451=2');
  await page.getByText('Your session was renewed. Nothing was sent').waitFor();
  // The form still holds the 2 shares to sell, so only the question is asked again; ask would
  // start over from the watch list.
  await check(page, 'Sell');
  desk().treat({ refuse: 'Margin is short by Rs. 1,200.00' });
  confirmed.push(await confirm(page));
  await result('Rejected');

  // what was sent in the old session is told in the new one
  const late = desk().orders[2]!;
  // The third order, the one whose answer was lost, is still pending with a fill of 0. The trade
  // at its price now fills it under the renewed session.
  late.treatment = {};
  trade('ABCIND', late.price);
  await told(/^Bought 3 ABCIND at [\d,.]+$/);

  // Four readings against four orders, in the order they were given. One sent twice, or sent by a
  // yes that should have sent nothing, would break the match.
  expect(desk().orders.map(inBooks)).toEqual(confirmed);
  await button(page, 'Order book').tap();
  const rows = page.locator('.screen:not([inert]) .slide:not([inert]) .scrip:visible');
  // The newest stands on top: the refused sale first, then the three purchases.
  const states = ['Rejected', 'Executed', 'Executed', 'Executed'];
  await expect.poll(() => rows.locator('.chip').allTextContents()).toEqual(states);
});

test('A falling market', async () => {
  const { broker } = road;
  const { world } = broker;
  desk().reset();
  broker.setTime(at('10:30'));
  setMarketState(world, 1, '1');
  const books = desk().books(world.accounts[0]!);
  // Emptied in place, so whoever holds this array sees it empty too.
  books.positions.all.length = 0;
  const held = books.positions.of(share('ABCIND'), 'M');
  // Bought at the last price, so there is no loss until the fall below.
  held.book('B', 20, world.quote(share('ABCIND')).last);
  const page = await road.logIn({ path: '/tests/pages/screens.html', phone: { platform: 'android' } });
  const screen = (name: string) => page.locator(`[data-screen="Main.${name}"] .screen:not([inert])`);
  const result = screen('OrderResult');
  const backTo = async (name: string) => {
    // Takes the Back of the result screen alone, as a screen beneath may have one as well.
    await button(page, 'Back').and(result.getByRole('button')).tap();
    await screen(name).waitFor();
  };

  // prices fall far: two taps end the loss
  await button(page, 'Portfolio').tap();
  // Seven percent down, rounded to full hundreds: 246000 gives 228780 and then 228800.
  const fallen = Math.round((world.quote(share('ABCIND')).last * 0.93) / 100) * 100;
  world.trade(share('ABCIND'), fallen, 100);
  await page.getByText('1 with a loss').waitFor();
  desk().treat({ fill: 'all' });
  await button(page, 'Close losing').tap();
  await button(page, 'YES').tap();
  await expect.poll(() => held.netQuantity).toBe(0);
  await screen('MyPortfolio').getByText('None', { exact: true }).waitFor();

  // he buys more than he has money for
  await ask(page, 'Buy', '500', 'ABCIND');
  desk().treat({ refuse: 'Margin is short by Rs. 1,200.00' });
  await confirm(page);
  await result.getByRole('heading', { name: 'Rejected' }).waitFor();
  await result.getByText('Margin is short by Rs. 1,200.00', { exact: true }).waitFor();
  await backTo('WatchList');

  // fewer, at a price that the market meets while he changes his mind
  await ask(page, 'Buy', '10', 'ABCIND');
  desk().treat({ fill: 0 });
  await confirm(page);
  await result.getByRole('heading', { name: 'Pending' }).waitFor();
  await backTo('WatchList');
  await button(page, 'Orders').tap();
  const order = desk().orders.at(-1)!;
  await row(page, 'ABCIND').filter({ hasText: 'Pending' }).locator('.scrip-line').tap();
  await button(page, 'Modify').tap();
  await page.getByLabel('Quantity', { exact: true }).fill('20');
  await page.locator('.order-submit .main').and(page.locator(':enabled')).last().tap();
  const yes = button(page, 'Confirm change').and(page.locator(':enabled'));
  await yes.waitFor();
  // The order is filled between question and yes, so the change to 20 arrives when nothing is left
  // to change. The result must tell of the 10 bought.
  order.treatment = {};
  world.trade(share('ABCIND'), order.price, 10);
  await yes.tap();
  await result.getByRole('heading', { name: 'The change was refused' }).waitFor();
  await result.getByText('Executed: 10 bought.').waitFor();
  await backTo('MOrderBook');

  // more money: his bank refuses it
  await button(page, 'Portfolio').tap();
  await button(page, 'Add money').tap();
  // Serves twice: the form is ready only when the account button is enabled, at first and again
  // after the refused payment.
  const account = button(page, 'Bank account: •••• 5678').and(page.locator(':enabled'));
  await account.waitFor();
  await page.getByLabel('Amount in rupees').fill('5,000');
  await button(page, 'Add money').last().tap();
  const bank = page.frameLocator('dialog iframe');
  await bank.getByRole('button', { name: 'Refuse', exact: true }).click();
  await page.getByRole('heading', { name: 'your bank has not paid' }).waitFor();
  await road.picture(page, 'day-payment-refused');
  await button(page, 'New transfer').tap();
  await account.waitFor();

  // two minutes without a network, in which an order that waits meets its price
  await ask(page, 'Buy', '5', 'OMEGABNK');
  desk().treat({ fill: 0 });
  await confirm(page);
  await result.getByRole('heading', { name: 'Pending' }).waitFor();
  await backTo('WatchList');
  // Kept before the next question is opened; the last line of the test compares against this very
  // order.
  const waiting = desk().orders.at(-1)!;
  await ask(page, 'Buy', '7', 'ABCIND');
  await hasNetwork(page, false);
  const notice = page.getByText('There is no connection to the internet');
  await notice.waitFor();
  // a notice that has just come takes no taps yet
  await page.waitForTimeout(500);
  await page.touchscreen.tap(200, 60);
  await notice.waitFor({ state: 'hidden' });
  await confirm(page);
  await page.getByText('Your order was not sent.').waitFor();
  await button(page, 'OK').tap();
  await page.getByText('Prices stand still: this device has no network.').waitFor();
  await page.clock.install();
  // Jumps two minutes ahead instead of waiting; timers that fall due on the way fire at most once.
  await page.clock.fastForward('02:00');
  waiting.treatment = {};
  world.trade(share('OMEGABNK'), waiting.price, 100);
  // Makes sure the order was filled while the phone was still offline, so the toast has to come
  // from catching up.
  await expect.poll(() => waiting.status).toBe('EXECUTED');
  await hasNetwork(page, true);
  await page
    .locator('.toast')
    .filter({ hasText: /Buy 5 OMEGABNK.*Executed/i })
    .waitFor();
  await page.getByText('Prices stand still').waitFor({ state: 'hidden' });
  await road.picture(page, 'day-network-back');
  expect(await page.getByLabel('Quantity', { exact: true }).inputValue()).toBe('7');
  // The waiting order is still the last one in the books, so the 7 shares confirmed without a
  // network never reached the desk.
  expect(desk().orders.at(-1)).toBe(waiting);
});
