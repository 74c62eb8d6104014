/*
 * These tests follow an order from the form to the broker's book and check what the client is told
 * on the way. `openOrder` opens the form, `check` leads to the confirmation and `place` confirms;
 * `sent` then shows which requests reached the broker and `books` what became of them. In between,
 * the tests change the state of the market, cut the connection, end the session, or delay and lose
 * the answer. Book and market state are shared through the broker's world and therefore reset
 * after each test.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { setMarketState } from '../../practice/services/market';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { findScrip, orderText } from '../orders';

/** What the client confirmed is what the broker gets, and he reads what became of it, wherever he is by then. */

const road = openRoad();
const books = () => orders(road.broker.world);
/**
 * Other requests use the same method, so only those with 121 in field 64 and something in field 22
 * are counted. The list is read anew at each call, which lets it be polled.
 */
const sent = () =>
  road.broker
    .received('ProcessCommRequest')
    .filter((call) => call.fields['64'] === '121' && call.fields['22']);
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

// Several tests change how orders are treated or the state of segment 1; the next one must not
// inherit either.
afterEach(() => {
  books().reset();
  setMarketState(road.broker.world, 1, '1');
});

async function openOrder(page: Page, symbol = 'ABCIND') {
  const scrip = findScrip(road.broker.world, { segment: 1, symbol });
  await page.evaluate(
    (text) => window.openScreen('Main.OrderEntry', text),
    orderText(road.broker.world, scrip),
  );
  // The form can be there before its button may be used; both conditions must hold for the same
  // element.
  await screen(page, 'OrderEntry').locator('.order-submit .main').and(page.locator(':enabled')).waitFor();
}

/**
 * It stops before anything is confirmed, so that a test can change the market between the reading
 * and the tap.
 */
async function check(page: Page) {
  await page.locator('.order-submit .main').last().tap();
  await button(page, 'Confirm buy').and(page.locator(':enabled')).waitFor();
}

async function place(page: Page) {
  await check(page);
  await button(page, 'Confirm buy').tap();
}

const screen = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([inert])`);

// A row holds the state before, the state after, the status the page then shows, words of the
// notice and the expected order. In the first, "2" turns into "1", the status becomes "Open" and
// the order is booked with product D.
test.each([
  ['opens', '2', '1', 'Open', 'The market has opened', { product: 'D' }],
  ['is about to open', '2', '0', 'Pre Open', 'pre-opening has begun. The order goes', { product: 'D' }],
  ['closes', '1', '2', 'AMO', 'The market has closed', { product: 'AD', status: 'AMO SUBMITTED' }],
] as const)(
  'When the market %s before the tap, the client is asked again',
  async (_, before, after, state, words, order) => {
    const { world } = road.broker;
    setMarketState(world, 1, before);
    const page = await road.logIn({ path: '/tests/pages/screens.html' });
    // The page must first know the old state. An undefined status, "-" or already the later one
    // would mean that there is no change for the client to be asked about.
    await page.waitForFunction((was) => ![undefined, '-', was].includes(window.marketStatus(1)), state);
    await openOrder(page);
    await check(page);
    setMarketState(world, 1, after);
    await page.waitForFunction((now) => window.marketStatus(1) === now, state);
    await button(page, 'Confirm buy').tap();
    await page.getByText(words).waitFor();
    // The first tap only brings up the notice. The order leaves with the second one, given after
    // the client has seen what changed.
    expect(sent()).toHaveLength(0);
    await road.picture(page, `order-market-${state.replace(' ', '-')}`);
    await button(page, 'Confirm buy').and(page.locator(':enabled')).tap();
    // An array matches only at equal length, so this also proves that the order was booked once.
    await expect.poll(() => books().orders).toMatchObject([order]);
  },
);

test.each([
  ['before the form opens', true],
  ['while the client reads', false],
])('Also where no connection tells it, a market that opens %s is open for the order', async (_, isBefore) => {
  const { world, interactive } = road.broker;
  setMarketState(world, 1, '2');
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  await page.waitForFunction(() => window.marketStatus(1) === 'AMO');
  if (!isBefore) await openOrder(page);
  // New connections are refused before the old one is cut; otherwise the page could connect again
  // at once and be told of the opening.
  interactive.refusing = true;
  // until the page knows it, it counts on being told
  const connectsAnew = page.waitForEvent('websocket');
  // The wait for the websocket is set up before the cut, so that a quick new attempt is not
  // missed.
  interactive.cut();
  await connectsAnew;
  setMarketState(world, 1, '1');
  // Opened after the change, the form learns the new status itself and one confirmation is enough.
  // Opened before it, the client is asked a second time.
  if (isBefore) {
    await openOrder(page);
    await page.waitForFunction(() => window.marketStatus(1) === 'Open');
  }
  await place(page);
  if (!isBefore) {
    await page.getByText('The market has opened').waitFor();
    expect(sent()).toHaveLength(0);
    await button(page, 'Confirm buy').and(page.locator(':enabled')).tap();
  }
  await expect.poll(() => books().orders).toMatchObject([{ product: 'D' }]);
  // Connections are accepted again, and the test ends only when the page has one, so the refusal
  // does not reach the next test.
  interactive.refusing = false;
  await expect.poll(() => interactive.connections).toBe(1);
});

test.each([
  ['the login screen', 'OFF'],
  ['the screen of a renewed session', 'ON'],
])('An order that met the end of its session is told on %s, until it is read', async (_, renews) => {
  const { configuration } = road.broker.world;
  configuration['AUTO_LOGIN_FLAG'] = renews;
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  // The flag is needed for this login only; deleted here, it does not carry over to later tests.
  delete configuration['AUTO_LOGIN_FLAG'];
  await openOrder(page);
  // The login above is forgotten, so the "Login" awaited below can only be the renewal.
  road.broker.forget();
  road.broker.behave('ProcessCommRequest', { message: '121', answer: 'expired', times: 1 });
  await place(page);
  if (renews === 'ON') await road.broker.receives('Login');
  else await page.getByRole('heading', { name: 'Log in' }).waitFor();
  // The message must still stand after a second, when the login or the renewed session has had
  // time to settle.
  await page.waitForTimeout(1000);
  await road.picture(page, `order-lost-with-session-${renews}`);
  await page.getByText('Your order was not sent.').waitFor();
  await button(page, 'OK').tap();
});

test('An order that fails after the session has ended is told there, too', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  await openOrder(page);
  road.broker.behave('ProcessCommRequest', { message: '121', answer: 'error', delay: 2000, times: 1 });
  await place(page);
  // The order has to be on its way before the session ends, or there would be no late failure to
  // tell of.
  await expect.poll(() => sent().length).toBe(1);
  road.broker.push('64=109|451=2');
  await page.getByText('Your session has ended. Log in to go on.').waitFor();
  await page.getByText('No answer to your order').waitFor();
});

test('The answer to one order says nothing of the next one', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  await openOrder(page);
  road.broker.behave('ProcessCommRequest', { message: '121', delay: 2500, times: 1 });
  await place(page);
  await expect.poll(() => sent().length).toBe(1);
  await page.evaluate(() => window.openScreen('Main.MarketMain'));
  // The first answer takes 2500 ms, the second 5000 ms, so the first one comes while the client
  // waits for the other.
  road.broker.behave('ProcessCommRequest', { message: '121', delay: 5000, times: 1 });
  await openOrder(page, 'OMEGABNK');
  await place(page);
  // One booked order shows that the first has been dealt with and the second has not. A result
  // screen now would belong to the wrong order.
  await expect.poll(() => books().orders.length).toBe(1);
  await page.waitForTimeout(1000);
  expect(await screen(page, 'OrderResult').count()).toBe(0);
  await screen(page, 'OrderResult').waitFor();
  expect(books().orders.map(({ scrip }) => scrip.symbol)).toEqual(['ABCIND', 'OMEGABNK']);
});

test('An order whose answer was lost has arrived when the exchange tells of it', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  books().treat({ fill: 0, isInstant: true });
  await openOrder(page);
  // The answer is lost but the order arrives; the chip "Pending" must come from the exchange's
  // news, and no toast may claim a failure.
  road.broker.behave('ProcessCommRequest', { message: '121', answer: 'lost', delay: 300, times: 1 });
  await place(page);
  await page.locator('.news .chip', { hasText: 'Pending' }).waitFor();
  await page.waitForTimeout(1000);
  expect(await page.locator('.toast').allTextContents()).toEqual([]);
  expect(books().orders).toHaveLength(1);
});

test('Who has left the form hears on any screen that his order was refused', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  books().treat({ refuse: 'Margin is short by Rs. 1,200.00' });
  await openOrder(page);
  // The answer is held until the form has been left, so the refusal has to reach the client on the
  // market screen.
  const answer = road.broker.hold('ProcessCommRequest', { message: '121' });
  await place(page);
  await page.evaluate(() => window.openScreen('Main.MarketMain'));
  answer();
  await page.getByText('Margin is short by Rs. 1,200.00').waitFor();
});

test('What the service answers beside its yes, and what the gateway refuses, is read with the name of the order', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  const refuse = 'Not allowed for this scrip';
  books().treat({ refuse, refusedBy: 'answer' });
  await openOrder(page);
  await place(page);
  await page.getByRole('heading', { name: refuse }).waitFor();
  await road.picture(page, 'order-refused-in-answer');
  for (const refusedBy of ['answer', 'gateway'] as const) {
    books().treat({ refuse, refusedBy });
    await openOrder(page);
    const answer = road.broker.hold('ProcessCommRequest', { message: '121' });
    await place(page);
    await page.evaluate(() => window.openScreen('Main.MarketMain'));
    answer();
    // Both ways must name the order, in different words: "Buy 1 ABCIND at 1,234.50: " for an
    // answer, "Rejected: Buy 1 ABCIND at 1,234.50. " for the gateway. The filter then asks for the
    // reason in the same message.
    const text =
      refusedBy === 'answer' ? /^Buy 1 ABCIND at [\d,.]+: / : /^Rejected: Buy 1 ABCIND at [\d,.]+\. /;
    await page.getByText(text).filter({ hasText: refuse }).waitFor();
  }
});
