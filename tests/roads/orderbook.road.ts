/*
 * Checks the order book, the trade book and the positions as a client sees them, against a
 * practice broker in the same process. A test mostly logs in, places orders straight in the
 * broker's world instead of through the form, opens the book and taps on its rows. It then moves
 * the market with world.trade and compares the page with the Order object, which the broker
 * changes in place. Lost, late or refused answers are staged with behave, hold and treat. The
 * tests share one broker, so the desk is reset before each.
 */
import type { Locator, Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { orderResponse } from '../../practice/orders/notifications';
import type { Order } from '../../practice/orders/order';
import { methods as orderBook } from '../../practice/services/orderBook';
import { orders } from '../../practice/services/orders';
import { reply, type Scrip } from '../../practice/types';
import { groupDigits } from '../../src/Trading/scrips/prices';
import { openRoad } from '../harness';
import { findScrip, placeOrder } from '../orders';

const road = openRoad();
const desk = () => orders(road.broker.world);
const share = (symbol = 'ABCIND') => findScrip(road.broker.world, { segment: 1, symbol });

/** Below the market, where nothing trades until a test wants it. */
const below = (scrip: Scrip) =>
  String(Math.floor((road.broker.world.quote(scrip).close * 0.95) / scrip.tick) * scrip.tick);

// The reset comes first, so that the trade at the close meets no order of the test before. Many
// prices below are reckoned from the quote of ABCIND.
beforeEach(() => {
  desk().reset();
  const { world } = road.broker;
  world.trade(share(), world.quote(share()).close, 1);
});

const logIn = () => road.logIn({ path: '/tests/pages/screens.html' });
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * Screens and slides that are not in use stay in the document as inert and may hold the same
 * symbol, so they are left out. Several orders or trades of one symbol give several matches; a
 * caller that needs one of them takes first() or nth().
 */
const row = (page: Page, symbol: string) =>
  page
    .locator('[data-screen="Main.MOrderBook"] .screen:not([inert]) .slide:not([inert]) .scrip')
    .filter({ hasText: symbol });

/**
 * Also unfolds the first row of the symbol, because the buttons that the tests tap next, such as
 * "Modify", "Cancel" and "Exit", belong to an unfolded row. The symbol must have a row, or the tap
 * waits until it times out.
 */
async function openBook(page: Page, symbol = 'ABCIND') {
  await page.evaluate(() => window.openScreen('Main.MOrderBook'));
  await row(page, symbol).first().locator('.scrip-line').tap();
}

/**
 * Gives a function, since expect.poll has to read the order afresh at each try. Status, traded
 * part, quantity and price are compared as one text, such as "PENDING 0/100 9500".
 */
const state = (order: Order) => () => `${order.status} ${order.traded}/${order.quantity} ${order.price}`;

test('An order is found in the book, changed, seen to trade in part, and its rest cancelled', async () => {
  const page = await logIn();
  const { world } = road.broker;
  const price = below(share());
  // Terms are given by field number: 12 is the quantity and 14 the price. The broker reckons in
  // hundredths, the form in whole units with two decimals, so 9505 must stand there as 95.05.
  const order = await placeOrder(world, share(), { 12: '100', 14: price });
  await openBook(page);
  await button(page, 'Modify').tap();
  const field = page.getByLabel('Price', { exact: true });
  await expect.poll(() => field.inputValue()).toBe((Number(price) / 100).toFixed(2));
  // One tick lower is still below the market, so the changed order keeps waiting: with a tick of
  // 5, 9505 becomes 9500 and is typed as 95.00.
  const changed = Number(price) - share().tick;
  await field.fill((changed / 100).toFixed(2));
  await page.locator('.order-submit .main').tap();
  await button(page, /^Confirm/).tap();
  await expect.poll(state(order)).toBe(`PENDING 0/100 ${changed}`);
  await button(page, 'Order book').tap();

  // Fills 40 of the 100 at exactly the changed price. The cancellation then ends only the other
  // 60, and the order keeps its full quantity: CANCELLED 40/100.
  world.trade(share(), changed, 40);
  await row(page, 'ABCIND').getByText('Part executed').waitFor();
  await row(page, 'ABCIND').locator('.scrip-line').tap();
  await button(page, 'Cancel').tap();
  await page
    .getByText(/^Do you want to Cancel the order\(s\)\?.*Buy 100 ABCIND .* 40 have traded$/)
    .waitFor();
  await button(page, 'Yes').tap();
  await expect.poll(state(order)).toBe(`CANCELLED 40/100 ${changed}`);
  await row(page, 'ABCIND').getByText('Cancelled').waitFor();
});

test.each([
  ['at market', { 72: '2', 14: '0' }],
  ['with a limit that was not reached', {}],
])('An order that has traded tells what was paid: %s', async (kind, terms) => {
  const { world } = road.broker;
  // Three percent above the close, rounded down to a whole tick, so that a buy order trades at
  // once and for less than its limit. Only then can the page be caught showing the limit in place
  // of what was paid.
  const limit = Math.floor((world.quote(share()).close * 1.03) / share().tick) * share().tick;
  const page = await logIn();
  const order = await placeOrder(world, share(), { 14: String(limit), ...terms });
  await expect.poll(() => order.status).toBe('EXECUTED');
  // Holds back the answer with the trades until answer() is called. The book thus stands first
  // without the price paid, and the place of "Activity" can be measured before and after it comes.
  const answer = road.broker.hold('GetTradeBookCalyrApp');
  await openBook(page);
  await expect.poll(() => page.locator('.screen.new').count()).toBe(0);
  const activity = await button(page, 'Activity').boundingBox();
  answer();
  const trades = desk().trades.filter((trade) => trade.order === order);
  // Sum of quantity times price, in hundredths. Three at 9990 and seven at 10000 give 99970;
  // divided by 1000, for ten shares and a hundred hundredths, that is an average of 99.97.
  const value = trades.reduce((sum, { quantity, price }) => sum + quantity * price, 0);
  // Proves that at least a part was bought under the limit, so that the average on the page cannot
  // be mistaken for the limit.
  expect(value).toBeLessThan(10 * limit);
  await row(page, 'ABCIND')
    .getByText(`10 at ${groupDigits((value / 1000).toFixed(2))}`, { exact: true })
    .waitFor();
  if (kind !== 'at market') await page.getByText(`Limit${groupDigits((limit / 100).toFixed(2))}`).waitFor();
  // what he is about to tap has not moved
  expect(await button(page, 'Activity').boundingBox()).toEqual(activity);
  await road.picture(page, kind === 'at market' ? 'order-book-paid' : 'order-book-limit');
  await button(page, 'Activity').tap();
  const asked = kind === 'at market' ? '10 at market' : `10 at ${groupDigits((limit / 100).toFixed(2))}`;
  await page.getByText(asked, { exact: true }).first().waitFor();
});

test('An order that trades while it is being changed is told as bought, not as refused', async () => {
  const { world } = road.broker;
  const page = await logIn();
  const order = await placeOrder(world, share(), { 12: '20', 14: below(share()) });
  await openBook(page);
  await button(page, 'Modify').tap();
  const form = page.locator('[data-screen="Main.OrderEntry"]');
  await form.waitFor();
  const quantity = form.getByLabel('Quantity', { exact: true });
  // A box measured while the screen is still marked as new could differ later for that reason
  // alone, and not because of the message about trades.
  await expect.poll(() => page.locator('.screen.new').count()).toBe(0);
  await road.picture(page, 'order-being-changed');
  const place = await quantity.boundingBox();
  // Leaves 8 of the 20 open. The message must not push the quantity field away from under the
  // finger, so its box has to be the same afterwards.
  world.trade(share(), order.price, 12);
  await form.getByText('12 of this order have traded since you opened it.').waitFor();
  expect(await quantity.boundingBox()).toEqual(place);
  await road.picture(page, 'order-traded-since');
  await button(page, 'More quantity').tap();
  await button(page, 'Modify order').tap();
  await button(page, 'Confirm change').waitFor();
  // The rest trades between the form and the confirmation, so nothing is left to change and the
  // broker refuses. The page counts from the opening of the form: 12 and 8 make the 20 that it
  // tells.
  world.trade(share(), order.price, 8);
  const confirmation = page.locator('.layer').filter({ hasText: 'Confirm the change' });
  await confirmation.getByText('20 of this order have traded since you opened it.').waitFor();
  await road.picture(page, 'order-change-traded');
  await button(page, 'Confirm change').tap();
  await page.getByRole('heading', { name: 'The change was refused' }).waitFor();
  await page.getByText(/Executed: 20 bought/).waitFor();
  await road.picture(page, 'order-change-refused');
});

test('What a dealer has made of an order stands on its form, and is not undone by the next change', async () => {
  const { world } = road.broker;
  const page = await logIn();
  const order = await placeOrder(world, share(), { 12: '100', 13: '40', 14: below(share()) });
  await openBook(page);
  await button(page, 'Modify').tap();
  const form = page.locator('[data-screen="Main.OrderEntry"]');
  await form.waitFor();
  await expect.poll(() => page.locator('.screen.new').count()).toBe(0);
  // Changes the order at the broker behind the back of the page; only the push in the next step
  // tells the page of it. The form was opened with 100 and has to take over the 50.
  Object.assign(order, { quantity: 50 });
  world.push(orderResponse(order, '2'), 'interactive', order.account.userId);
  await form.getByText('The order was changed elsewhere: quantity 50, was 100.').waitFor();
  await expect.poll(() => form.getByLabel('Quantity', { exact: true }).inputValue()).toBe('50');
  await road.picture(page, 'order-changed-elsewhere');
  // of this one nobody tells
  const { price } = Object.assign(order, { quantity: 60 });
  await button(page, 'Less price').tap();
  await button(page, 'Modify order').tap();
  await button(page, 'Confirm change').tap();
  await page.getByText('The order was changed elsewhere: quantity 60, was 50.').first().waitFor();
  // The first confirmation must not have changed the order: the page has found the quantity of 60
  // and asks again, so the price is still the old one.
  expect(order.price).toBe(price);
  await road.picture(page, 'order-change-asked-again');
  await button(page, 'Confirm change').tap();
  await expect.poll(() => order.price).toBe(price - share().tick);
  // The change of price carries the 60 that it found last, not the 50 or 100 that the form held
  // before, and leaves the disclosed 40 of field 13 alone.
  expect(order).toMatchObject({ quantity: 60, disclosed: 40 });
});

test('The stop loss of an option that was bought is moved while no price of its underlying comes', async () => {
  const { world } = road.broker;
  const page = await logIn();
  const option = findScrip(world, { segment: 2, instrument: 'OPTSTK', symbol: 'ABCIND' });
  // A part of the last price, rounded to the nearest tick: with a last price of 2010 and a tick of
  // 5, at(0.97) takes 1949.7 to 1950.
  const at = (part: number) =>
    String(Math.round((world.quote(option).last * part) / option.tick) * option.tick);
  const legs = { 368: 'B', 498: '3', 492: at(0.97), 491: at(0.95), 493: at(1.03) };
  desk().treat({ fill: 'all' });
  const order = await placeOrder(world, option, { 12: String(option.lot), 14: at(1.01), ...legs });
  await expect.poll(() => order.status).toBe('EXECUTED');
  road.broker.behave('GetMarginPlusParamForOptions', { answer: reply('1=1|7=99999999|34=100#200') });
  await openBook(page);
  await button(page, 'Modify').tap();
  const trigger = page.getByLabel('Trigger price', { exact: true });
  // The stop of a bought option sells when the price falls to its trigger. One at 1.2 times the
  // last price would fire at once, and the page objects until "OK"; one at 0.96 lies below the
  // price and goes through.
  const [beyond, right] = [at(1.2), at(0.96)];
  await page.getByText('Waiting for a price …').first().waitFor();
  await trigger.fill((Number(beyond) / 100).toFixed(2));
  await button(page, 'Modify order').tap();
  await button(page, 'OK').tap();
  await road.picture(page, 'order-stop-fires-at-once');
  await trigger.fill((Number(right) / 100).toFixed(2));
  await button(page, 'Modify order').tap();
  await button(page, 'Confirm change').tap();
  await expect.poll(() => order.cover?.stopLoss?.trigger).toBe(Number(right));
});

/** Its main leg has traded, in two parts. */
async function placeBracket() {
  const { world } = road.broker;
  const order = await placeOrder(world, share(), {
    ...{ 368: 'B', 12: '100', 14: below(share()) },
    ...{
      491: '0',
      498: '4',
      492: String(Number(below(share())) - 10_000),
      493: String(world.quote(share()).last),
    },
  });
  // Two trades at one price, 40 and 60, complete the main leg and leave a position of 100 to exit
  // or convert. The trade book has to gather both under one row.
  world.trade(share(), order.price, 40);
  world.trade(share(), order.price, 60);
  await expect.poll(() => order.status).toBe('EXECUTED');
  return order;
}

test('The position of a bracket order is left, and its trades are told with their average price', async () => {
  // a broker may have the application keep this screen
  road.broker.world.menu.find(({ state }) => state === 'Main.MOrderBook')!.cached = true;
  const page = await logIn();
  const order = await placeBracket();
  await openBook(page);
  // With its main leg fully traded the order has nothing left to cancel; its position can only be
  // left.
  await expect.poll(() => button(page, 'Cancel').count()).toBe(0);
  await button(page, 'Exit').tap();
  await button(page, 'Yes').tap();
  await expect.poll(() => order.cover?.exit?.quantity).toBe(100);
  await row(page, 'ABCIND').locator('.leg').getByText('Exit').waitFor();

  await page.getByRole('tab', { name: 'Trade book' }).tap();
  // Entry and exit both have a row for ABCIND, and the price of the entry tells them apart. The
  // text is grouped in the Indian manner, as the page shows it.
  const trades = row(page, 'ABCIND').filter({ hasText: (order.price / 100).toLocaleString('en-IN') });
  // that of the exit comes above it
  await row(page, 'ABCIND').nth(1).waitFor();
  await trades.locator('.scrip-line').tap();
  await expect.poll(() => trades.locator('.plain').count()).toBe(2);

  // The screen was marked as cached above, so this leaves it and comes back, and the leg of the
  // exit must still be there.
  await page.evaluate(() => window.openScreen('Main.WatchList'));
  await openBook(page);
  await row(page, 'ABCIND').locator('.leg').getByText('Exit').waitFor();
});

test('A cancellation whose answer is lost is told with what the book says, and its order stays where it was', async () => {
  const page = await logIn();
  const { world } = road.broker;
  // The refusal is meant for OMEGABNK alone: ABCIND, which is placed after it, must stay open so
  // that it can be cancelled.
  desk().treat({ refuse: 'More money is needed' });
  await placeOrder(world, share('OMEGABNK'));
  const order = await placeOrder(world, share(), { 14: below(share()) });
  await openBook(page);
  await row(page, 'OMEGABNK').getByText('More money is needed').waitFor();

  desk().treat({ isSilent: true, isInstant: true });
  // The broker carries out the cancellation, but its answer never arrives, and the desk is silent
  // as well. With times at 1 the next requests are answered again, and the page can learn from the
  // book what became of the order.
  road.broker.behave('ProcessCommRequest', { message: '121', answer: 'lost', times: 1 });
  await button(page, 'Cancel').tap();
  await button(page, 'Yes').tap();
  await expect.poll(() => order.status).toBe('CANCELLED');
  await row(page, 'ABCIND').getByText('Cancelled').waitFor();
});

/** Where its first row stands on the screen, in px. */
const place = async (row: Locator) => Math.round((await row.boundingBox())!.y);

test('What comes new waits above the order that he looks at, and news of orders cover no row', async () => {
  const page = await logIn();
  const { world } = road.broker;
  const order = await placeOrder(world, share(), { 12: '100', 14: below(share()) });
  await openBook(page);
  const before = await place(row(page, 'ABCIND'));
  desk().treat({ refuse: 'More money is needed' });
  await placeOrder(world, share('OMEGABNK'));
  const news = button(page, '1 new order');
  await news.waitFor();
  world.trade(share(), order.price, 40);
  await row(page, 'ABCIND').getByText('Part executed').waitFor();
  // a notice comes a little later than the row
  await page.waitForTimeout(1000);
  expect(await place(row(page, 'ABCIND'))).toBe(before);
  expect(await page.locator('.toast', { hasText: 'ABCIND' }).count()).toBe(0);
  // what the filter offers to show has it, too
  await button(page, 'Filter').tap();
  // Counts the refused order too, although it still waits behind "1 new order"; showing the result
  // brings its row in and takes that button away.
  await button(page, 'Show 2 of 2').tap();
  await news.waitFor({ state: 'detached' });
  await row(page, 'OMEGABNK').getByText('More money is needed').waitFor();

  // far below what he sees
  const other = share('XYZPOWER');
  // Twelve newer rows push ABCIND out of sight. The same kind of news that brought no notice while
  // its row was seen must now bring one.
  for (let more = 0; more < 12; more++) await placeOrder(world, other, { 14: below(other) });
  await button(page, '12 new orders').tap();
  await row(page, 'XYZPOWER').first().waitFor();
  // The other 60 of the 100, after the 40 from before.
  world.trade(share(), order.price, 60);
  await page.locator('.toast', { hasText: 'ABCIND' }).waitFor();
});

test('An order that trades before "Yes" is not cancelled, and he reads why; of two others each is cancelled once', async () => {
  const page = await logIn();
  const { world } = road.broker;
  const symbols = ['ABCIND', 'OMEGABNK', 'XYZPOWER'];
  const [traded, ...others] = await Promise.all(
    symbols.map((symbol) => placeOrder(world, share(symbol), { 14: below(share(symbol)) })),
  );
  await openBook(page);
  // Unfolds the row only where "Cancel" is not seen yet, and tries again until it is, as a tap may
  // go unheard. It ends with the question on the page but not answered, so that a test can let
  // something happen before "Yes".
  const ask = async (symbol: string) => {
    const cancel = row(page, symbol).getByRole('button', { name: 'Cancel' });
    // a screen that has just come takes no taps yet
    const open = async () => {
      if (!(await cancel.isVisible())) await row(page, symbol).locator('.scrip-line').tap();
      await page.waitForTimeout(500);
      return cancel.isVisible();
    };
    await expect.poll(open).toBe(true);
    await cancel.tap();
    await page.getByText(`Buy 10 ${symbol}`).waitFor();
  };
  await ask('ABCIND');
  // Trades after the question and before the answer. The 1000 is far more than the 10 of the
  // order, so nothing of it stays open.
  world.trade(share(), traded!.price, 1000);
  await expect.poll(() => traded!.status).toBe('EXECUTED');
  await button(page, 'Yes').tap();
  await page.getByText('The order is no longer open').waitFor();
  await row(page, 'ABCIND').getByText('Executed').waitFor();

  // Both answers take 1.5 seconds, so the second cancellation can be asked for while the first is
  // still under way. Neither may be lost or sent twice.
  road.broker.behave('ProcessCommRequest', { message: '121', delay: 1500, times: 2 });
  for (const symbol of symbols.slice(1)) {
    await ask(symbol);
    await button(page, 'Yes').tap();
  }
  for (const order of others) await expect.poll(() => order.status).toBe('CANCELLED');
  for (const symbol of symbols.slice(1)) await row(page, symbol).getByText('Cancelled').waitFor();
  // Field 22 is '3' in a cancellation, and field 28 names the order. The traded one is in the list
  // as well, since its "Yes" did reach the broker and was refused there. A request sent twice
  // would make the list longer.
  const sent = road.broker.received('ProcessCommRequest').filter(({ fields }) => fields['22'] === '3');
  expect(sent.map(({ fields }) => fields['28'])).toEqual(
    [traded!, ...others].map(({ gatewayNumber }) => gatewayNumber),
  );
});

test('A bracket order becomes a lasting position: he reads so once, and nothing is left to exit', async () => {
  const page = await logIn();
  const order = await placeBracket();
  await openBook(page);
  await button(page, 'Convert').tap();
  await button(page, 'Yes').tap();
  await page.getByText('Position Converted').waitFor();
  await button(page, 'OK').tap();
  await expect.poll(() => page.getByRole('alertdialog').count()).toBe(0);
  await expect.poll(() => button(page, 'Exit').count()).toBe(0);
  expect(order.cover?.status).toBe('CONVERTED');
});

test('A stop loss that the broker cancels by himself is told wherever the client is', async () => {
  const page = await logIn();
  const { last } = road.broker.world.quote(share());
  // A buy stop waits above the market: five percent over the last price, rounded down to a tick,
  // so 10010 with a tick of 5 gives 10510. It stays untouched until the desk ends it.
  const stop = String(Math.floor((last * 1.05) / share().tick) * share().tick);
  const order = await placeOrder(road.broker.world, share(), { 12: '5', 72: '3', 14: stop, 15: stop });
  // On the watch list no row of the book can tell of the cancellation, so the notice has to.
  await page.evaluate(() => window.openScreen('Main.WatchList'));
  desk().end(order, 'A.CANCEL');
  await page.locator('.toast').getByText('Cancelled by the broker: ').waitFor();
  await road.picture(page, 'order-cancelled-by-broker');
  await openBook(page);
  await row(page, 'ABCIND').getByText('Cancelled', { exact: true }).waitFor();
});

test('An order that its exchange has frozen still says how much of it is pending', async () => {
  const page = await logIn();
  const order = await placeOrder(road.broker.world, share(), { 14: below(share()) });
  // Set before the book is opened and without any push, so the book brings the order with this
  // status from the start.
  order.status = 'FROZEN' as Order['status'];
  await openBook(page);
  await row(page, 'ABCIND').getByText(`Pending${order.quantity}`).waitFor();
});

test('A book that is lost is asked for again, and one that is half unreadable shows the rest', async () => {
  const page = await logIn();
  const { world } = road.broker;
  await placeOrder(world, share('OMEGABNK'), { 14: below(share('OMEGABNK')) });
  await placeOrder(world, share(), { 14: below(share()) });
  // also for whoever reads it beside the screen
  road.broker.behave('GetOrderBookCalyrApp', { answer: 'error' });
  await page.evaluate(() => window.openScreen('Main.MOrderBook'));
  await page.getByText('Your orders could not be loaded').waitFor();
  road.broker.behave('GetOrderBookCalyrApp', {
    answer: async (call) => {
      // Takes the true answer of the practice service and spoils only its first record, cut to 40
      // characters; "$" parts the records. The newest order comes first, so ABCIND is cut and
      // OMEGABNK stays whole.
      const whole = await orderBook[`${call.service}/${call.method}`]!(call);
      const [first, second] = whole.ResponseString.split('$');
      return { ...whole, ResponseString: `${first!.slice(0, 40)}$${second}` };
    },
  });
  await button(page, 'Try again').tap();
  await row(page, 'OMEGABNK').waitFor();
  // count() does not wait and would be 0 on an empty screen, too. It means something only because
  // the row of OMEGABNK has come before.
  expect(await row(page, 'ABCIND').count()).toBe(0);
  const logged = () => road.broker.received('LogError').filter(({ text }) => !text.includes('missedNews'));
  // The page reports the unreadable record once for the whole book. Reports of missed news are
  // left out, as they have nothing to do with it.
  await expect.poll(logged).toHaveLength(1);
  expect(logged()[0]!.text).toContain('1 of 2 records');
  road.takeErrors();
});

test('Whoever comes back from an order that he did not change finds the orders that he had filtered', async () => {
  const page = await logIn();
  for (const scrip of [share(), share('OMEGABNK')])
    await placeOrder(road.broker.world, scrip, { 14: below(scrip) });
  await page.evaluate(() => window.openScreen('Main.MOrderBook'));
  await row(page, 'ABCIND').waitFor();
  await button(page, 'Filter').tap();
  await page.getByRole('textbox', { name: 'Symbol' }).fill('OMEGA');
  await button(page, 'Show 1 of 2').tap();
  await row(page, 'OMEGABNK').locator('.scrip-line').tap();
  await button(page, 'Modify').tap();
  await page.locator('[data-screen="Main.OrderEntry"]').waitFor();
  // The book and the form may both be in the document, so "Back" is looked for only in the screen
  // that is not inert.
  await page.locator('.screen:not([inert])').getByRole('button', { name: 'Back' }).tap();
  await row(page, 'OMEGABNK').waitFor();
  expect(await row(page, 'ABCIND').count()).toBe(0);
});

test('While the book cannot be renewed, he reads over all his orders that they may be others by now', async () => {
  const page = await logIn();
  const { world } = road.broker;
  for (let order = 0; order < 13; order++) await placeOrder(world, share(), { 14: below(share()) });
  // it trades alone, and its row says so: no notice
  const higher = String(Number(below(share())) + share().tick);
  // One tick above the thirteen others, so that a trade at its price reaches this one alone: at
  // 9510 the orders at 9505 go on waiting.
  const newest = await placeOrder(world, share(), { 14: higher });
  await page.evaluate(() => window.openScreen('Main.MOrderBook'));
  await row(page, 'Pending').nth(9).waitFor();
  // Begins only when the book has been loaded, so the page has rows to keep. The trade makes it
  // ask again, and that request fails.
  road.broker.behave('GetOrderBookCalyrApp', { answer: 'error' });
  world.trade(share(), newest.price, 10);
  const told = page.getByText('These are not the latest: no answer came');
  await told.waitFor();
  const { bottom } = await told.evaluate((element) => element.getBoundingClientRect());
  // The book holds fourteen orders, so a message at its end could lie below what he sees. Its
  // lower edge must be within the window without scrolling.
  expect(bottom).toBeLessThan(page.viewportSize()!.height);
  await road.checkForAll(page, 'aged orders');
  road.broker.behaveWell();
  // the book may come by itself just then
  await button(page, 'Try again')
    .tap({ timeout: 1000 })
    .catch(() => {});
  await row(page, 'Executed').first().waitFor();
  await expect.poll(() => told.count()).toBe(0);
});

test.each([
  ['Order book', 'Executed'],
  ['Trade book', '10'],
  ['Net position', '10'],
])(
  'What happened while no connection stood is seen in the %s, also of an order from elsewhere',
  async (tab, text) => {
    const page = await logIn();
    const { world, interactive } = road.broker;
    const order = await placeOrder(world, share('OMEGABNK'), { 14: below(share('OMEGABNK')) });
    await page.evaluate(() => window.openScreen('Main.MOrderBook'));
    await row(page, 'OMEGABNK').getByText('Pending').waitFor();
    await page.getByRole('tab', { name: tab }).tap();
    const shown = page.locator('.screen:not([inert]) .slide:not([inert])');
    // The tab must have loaded before the connection is cut. Otherwise its first answer could
    // already hold the trade, and nothing would have been missed.
    await expect.poll(() => shown.locator('.spinner').count()).toBe(0);
    // Refusing comes before the cut, or the page could connect again at once and hear of the
    // trade. The trade then waits until no connection is left.
    interactive.refusing = true;
    interactive.cut();
    await expect.poll(() => interactive.connections).toBe(0);
    world.trade(order.scrip, order.price, 10);
    expect(order.status).toBe('EXECUTED');
    interactive.refusing = false;
    await row(page, 'OMEGABNK').getByText(text).first().waitFor();
  },
);

test.each([150, 40, 10])(
  'With a wheel, the first of %i orders is reached at the end of the book, also after a filter',
  async (count) => {
    const page = await road.logIn({ path: '/tests/pages/screens.html', slowdown: 4 });
    const { world } = road.broker;
    // Placed first and therefore at the very end, since the book begins with the newest. The other
    // orders, 149 of 150, all stand above it.
    await placeOrder(world, share('OMEGABNK'), { 14: below(share('OMEGABNK')) });
    for (let order = 1; order < count; order++) await placeOrder(world, share(), { 14: below(share()) });
    await page.evaluate(() => window.openScreen('Main.MOrderBook'));
    const scrollToEnd = async () => {
      // The wheel turns whatever lies under the mouse, so the mouse is brought over the list
      // first.
      await row(page, 'ABCIND').first().hover();
      const first = row(page, 'OMEGABNK');
      // The number of turns is limited, so that a row that never comes fails the test in waitFor
      // instead of keeping the loop running for ever.
      for (let turn = 0; turn < 300 && !(await first.isVisible()); turn++) await page.mouse.wheel(0, 2000);
      await first.waitFor();
    };
    await scrollToEnd();
    await button(page, 'Filter').tap();
    await page.getByRole('textbox', { name: 'Symbol' }).fill('OMEGA');
    await button(page, `Show 1 of ${count}`).tap();
    // Waits until the filter has taken hold. Otherwise "Show all" could be tapped while the full
    // list still stands, and the second way to the end would prove nothing.
    await row(page, 'ABCIND').first().waitFor({ state: 'detached' });
    await page.locator('.filtered').getByRole('button', { name: 'Show all' }).tap();
    await scrollToEnd();
  },
);
