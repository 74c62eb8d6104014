/*
 * Plays a trader in a real browser against a practice broker whose state the tests reach directly.
 * A test books positions into that broker's books, logs in, taps through the pages, and then
 * compares what the page says with what the broker received and what its books hold. The road, and
 * with it the broker's world, is shared by the whole file, so settings made for one test have to
 * be put back. Special answers, delays and fills are arranged before the tap that meets them, and
 * counts of sent orders are taken before the step they judge.
 */
import type { Locator, Page } from 'playwright-core';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { setMarketState } from '../../practice/services/market';
import { orders } from '../../practice/services/orders';
import type { Scrip } from '../../practice/types';
import { LAG_MS } from '../../src/Trading/known/tradeNews';
import { openRoad } from '../harness';
import { findScrip, placeOrder } from '../orders';
import { follow } from '../readings';
import { openConnection } from '../sentTwice';

const road = openRoad();
const SCREENS = '/tests/pages/screens.html';
/**
 * Functions and not constants, so that the broker is looked up while a test runs and not while the
 * file is loading.
 */
const desk = () => orders(road.broker.world);
const books = () => desk().books(road.broker.world.accounts[0]!);
const scripOf = (wanted: Partial<Scrip>) => findScrip(road.broker.world, wanted);

const SHARE = { segment: 1, symbol: 'ABCIND' };
const FUTURE = { segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' };

// Runs after failed tests too. Segment 5 is set back to '1' because the test with pending orders
// sets it to '2', and a later test that holds GOLD would find it so.
afterEach(() => {
  desk().reset();
  setMarketState(road.broker.world, 5, '1');
});

/** As if he had traded it an hour ago. */
function hold(wanted: Partial<Scrip>, quantity: number, product = 'M') {
  // The sign of the quantity chooses the side: 150 books a buy of 150, -20 a sale of 20. It is
  // booked at the last price, so the gain starts from zero, and it goes straight into the
  // positions: no order appears at the desk, and tests may count orders from nothing.
  const scrip = scripOf(wanted);
  const { last } = road.broker.world.quote(scrip);
  books()
    .positions.of(scrip, product)
    .book(quantity > 0 ? 'B' : 'S', Math.abs(quantity), last);
  return scrip;
}

/**
 * A screen that is covered by another may remain in the page as inert. Leaving those out keeps a
 * locator from finding the same text or button twice.
 */
const screen = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([inert])`);

async function openPositions(page: Page) {
  // Waits for a first row, so something must be held before this is called; with no positions it
  // would run into its timeout.
  await page.evaluate(() => window.openScreen('Main.NetPosition'));
  const positions = screen(page, 'NetPosition');
  await positions.locator('.scrip').first().waitFor();
  return positions;
}

test('A position has its live gain, and the total is the sum of the rows', async () => {
  const { world } = road.broker;
  const future = hold(FUTURE, 150);
  hold(SHARE, -20);
  const page = await road.logIn({ path: SCREENS });
  const positions = await openPositions(page);
  const rows = positions.locator('.scrip');
  const row = rows.filter({ hasText: 'NIFTY' }).filter({ hasText: '150 · now' });
  await row.waitFor();
  // Prices are whole paise. The 150 were booked at this last price, so a trade 1000 higher gains
  // 150 × 1000 = 150,000 paise, which the row shows as +1,500.00.
  const { last } = world.quote(future);
  world.trade(future, last + 1000, 75);
  await row.getByText('+1,500.00').waitFor();
  const beyondRows = () =>
    positions.evaluate((root) => {
      // Total and gains are read in one go inside the page, so no price can change between them.
      // The summary has to stand before the rows, because the first figure found is taken as the
      // total. Amounts are rounded to whole paise, which makes the sum exact. The reduce has no
      // start value and needs at least one row.
      const figures = root.querySelectorAll('.summary > strong, .scrip .number strong');
      const [total = Number.NaN, ...gains] = Array.from(figures, ({ textContent }) =>
        Math.round(Number(textContent.replace(/[₹,+]/g, '')) * 100),
      );
      return total - gains.reduce((sum, gain) => sum + gain);
    });
  await expect.poll(beyondRows).toBe(0);
  await road.picture(page, 'positions');

  // with large letters quantity and average stay side by side, and their value stands below
  await page.setViewportSize({ width: 360, height: 844 });
  await page.addStyleTag({ content: 'html { text-size-adjust: 150% !important }' });
  await row.locator('.scrip-line').tap();
  // Turns the cells into line numbers: tops of 10, 10 and 40 become 0, 0 and 1. Numbers follow the
  // order in which a top first occurs. The function is carried over into the page as text, so it
  // can use nothing from outside itself.
  const linesOf = (cells: Element[]) => {
    const tops = cells.map((cell) => Math.round(cell.getBoundingClientRect().top));
    return tops.map((top) => [...new Set(tops)].indexOf(top));
  };
  await expect
    .poll(() => row.locator('.facts > *').evaluateAll(linesOf))
    .toEqual([0, 0, 1, 2, 2, 3, 4, 4, 5]);
});

/**
 * The exact match counts for strings only; Playwright ignores it for a regular expression. It
 * keeps 'Convert' or 'Close all' from also finding longer names that contain them.
 */
const button = (page: Locator | Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true });

/**
 * Reads the broker's record anew at each call. A test keeps the length from before a step and
 * compares it afterwards, which shows whether the step sent an order at all, whatever the page
 * claims.
 */
const sent = () =>
  road.broker
    .received('ProcessCommRequest')
    .filter((call) => call.fields['64'] === '121' && call.fields['22']);

/** Opens the row of a position and what closes it. */
async function squareOff(page: Page, row: string | RegExp) {
  // The row is found by part of its text, and exactly one may match: '50 · now' would also find a
  // row of 150. The tap on the row comes first because it brings out the button.
  const positions = await openPositions(page);
  await positions.locator('.scrip').filter({ hasText: row }).locator('.scrip-line').tap();
  await button(positions, 'Square off').tap();
}

async function confirmClosing(page: Page) {
  // The enabled buttons are picked out before the last one is chosen, so a disabled one further
  // down is not waited for. The same filter on the confirmation waits until it can be given.
  await page.locator('.order-submit .main').and(page.locator(':enabled')).last().tap();
  await button(page, 'Confirm sell').and(page.locator(':enabled')).tap();
}

test('Half of a position is closed, then the rest, and never more than is left', async () => {
  const future = hold(FUTURE, 150);
  const position = books().positions.of(future, 'M');
  const page = await road.logIn({ path: SCREENS });
  desk().treat({ fill: 'all' }, 3);
  await squareOff(page, '150 · now');
  const quantity = screen(page, 'OrderEntry').getByLabel('Quantity', { exact: true });
  await quantity.fill('75');
  await confirmClosing(page);
  await expect.poll(() => position.netQuantity).toBe(75);

  // 150 less the 75 just sold. The form is then expected to offer 75 by itself, what is left and
  // not what was held at first.
  await squareOff(page, '75 · now 2');
  await expect.poll(() => quantity.inputValue()).toBe('75');
  // sold on another device while the form is open
  position.book('S', 75, road.broker.world.quote(future).last);
  // Counted when the first order has already gone, so an unchanged length at the end means that
  // the second confirmation sent nothing.
  const before = sent().length;
  await confirmClosing(page);
  await page.getByText('This position is closed already. The order was not sent.').waitFor();
  expect(sent()).toHaveLength(before);
});

// One test for two ways of closing: through the order form, or through the question that closes
// everything. In the second way `yes` is the button of that question; in the first it is
// undefined, and that decides each later step.
test.each([
  ['by itself', { width: 320, height: 568, dark: true }],
  ['with all others', {}],
])(
  'Who closes a position %s while another order of his sells it bit by bit reads that more may be open',
  async (way, view) => {
    const { world } = road.broker;
    // Empties the list in place, so that what earlier tests left behind is not closed along with
    // this position.
    books().positions.all.length = 0;
    const future = hold(FUTURE, 36_000);
    const position = books().positions.of(future, 'M');
    const page = await road.logIn({ path: SCREENS, ...view });
    const before = sent().length;
    const isAlone = way === 'by itself';
    // Calling closeAll here already opens the question; the locator is only what it hands back.
    const yes = isAlone ? undefined : button(closeAll(page), 'YES');
    await (yes ? yes.waitFor() : squareOff(page, /[\d,]+ · now/));
    if (isAlone) await screen(page, 'OrderEntry').waitFor();
    // given on another device, and so large that it trades on however long he takes
    const price = world.quote(future).last + 20 * future.tick;
    // A sale of 18,000, half of what is held, 20 ticks above the last price: it rests until the
    // trades below reach that price. At 75 every 400 ms it takes 240 trades, about 96 seconds, to
    // fill.
    await placeOrder(world, future, { 11: '2', 12: '18000', 14: String(price), 368: 'M' });
    // the positions lack the last three trades at each moment, also where the broker pauses
    desk().lagMs = 60_000;
    // With the desk's own bookings a minute late, the position moves only by what is booked here.
    // The fourth trade books the first 75, the fifth the second, and so on, which keeps it three
    // trades behind. It stops once his closing order has been sent, so the amounts in the message
    // stay as they are.
    const trade = () => {
      if (sent().length > before) return;
      world.trade(future, price, 75);
      if (desk().trades.length > 3) position.book('S', 75, price);
    };
    // An interval waits before its first run, so one trade is made at once.
    trade();
    const trades = setInterval(trade, 400);
    onTestFinished(() => clearInterval(trades));
    await (yes ? yes.tap() : confirmClosing(page));
    await page
      .getByText(/This order closes [\d,]+ of [\d,]+\. More may be open: see your positions\./)
      .waitFor();
    await road.picture(page, `positions-while-trading-${way.replaceAll(' ', '-')}`);
  },
);

test.each([
  ['by itself', { width: 320, height: 568, dark: true }],
  ['with all others', {}],
])('Who closes a position %s while nobody can say what he holds reads how he gets out', async (way, view) => {
  books().positions.all.length = 0;
  hold(FUTURE, 150);
  hold(SHARE, 60);
  const page = await road.logIn({ path: SCREENS, ...view });
  const yes = way === 'by itself' ? undefined : button(closeAll(page), 'YES');
  await (yes ? yes.waitFor() : squareOff(page, '150 · now'));
  // The form has to be open before the answers turn into errors: opening it reads the positions as
  // well, and only the reading at the confirmation is meant to fail.
  if (!yes) await screen(page, 'OrderEntry').waitFor();
  const readAgain = road.broker.behave('GetNetPositionCalyrApp', { answer: 'error' });
  await (yes ? yes.tap() : confirmClosing(page));
  const told = page.getByText(/Your position could not be read\. The order was not sent\./);
  await told.waitFor();
  // Counts how often the way out is named. Two positions fail when all are closed, and still it
  // may stand there only once. Without any match the length is undefined, which fails the
  // comparison as well.
  const ways = (await told.innerText()).match(/To get out all the same, close it from its quote/g);
  expect([ways?.length, sent().length]).toEqual([1, 0]);
  await road.picture(page, `positions-not-read-${way.replaceAll(' ', '-')}`);
  readAgain();
});

test('A position on two exchanges is closed on both, at an own price on one of them', async () => {
  hold(SHARE, 60);
  hold({ segment: 3, symbol: 'ABCIND' }, 40);
  const page = await road.logIn({ path: SCREENS });
  const positions = await openPositions(page);
  await positions.getByText(/^100 · now \d/).waitFor();
  await button(positions, 'By exchange').tap();
  // The pattern starts at the beginning of the text, so 60 and 40 are found as whole quantities,
  // and the digit after "now" asks for a price.
  for (const quantity of [60, 40]) await positions.getByText(RegExp(`^${quantity} · now \\d`)).waitFor();
  await button(positions, 'All').tap();
  await squareOff(page, '100 · now');
  const bulk = screen(page, 'BulkOrderEntry');
  await bulk.getByText(/Sell 60 at/).waitFor();
  await road.picture(page, 'positions-bulk');
  // the way back shows the price of now
  await page.evaluate(() => window.openScreen('Main.FundsView'));
  const { world } = road.broker;
  const share = scripOf(SHARE);
  world.trade(share, world.quote(share).last + 200 * share.tick, 1);
  await button(screen(page, 'FundsView'), 'Back').tap();
  // Writes paise the way the page does: 123450 becomes 1,234.50.
  const now = (world.quote(share).last / 100).toLocaleString('en-IN', { minimumFractionDigits: 2 });
  await bulk.getByText(`Sell 60 at ${now}`).waitFor();
  await button(bulk, 'Edit the order on BSE').tap();
  const price = page.getByLabel('Price', { exact: true });
  // The field may be empty or zero until the price has come. Reading it earlier would give an own
  // price of -5.
  await expect.poll(() => price.inputValue()).toMatch(/[1-9]/);
  // Whole rupees, 5 below the offered price: 249.65 gives 245. It differs from any price the page
  // would fill in by itself, so finding it later proves that his own was kept.
  const own = String(Math.round(Number(await price.inputValue())) - 5);
  await price.fill(own);
  await road.picture(page, 'positions-bulk-edit');
  await button(page, 'Modify').tap();
  await bulk.getByText(/Sell 40 at/).waitFor();
  await road.picture(page, 'positions-bulk-edited');

  // he finds it as he has left it, and what stands there when he taps is what leaves
  const tick = bulk.getByRole('checkbox', { name: 'Order on NSE' });
  await tick.uncheck();
  await page.evaluate(() => window.openScreen('Main.FundsView'));
  await button(screen(page, 'FundsView'), 'Back').tap();
  const words = Number(own).toLocaleString('en-IN', { minimumFractionDigits: 2 });
  await bulk.getByText(`Sell 40 at ${words}`).waitFor();
  await expect.poll(() => tick.isChecked()).toBe(false);
  await tick.check();
  // The delay keeps the reading before the question under way for a second, long enough to see
  // that the tick cannot be changed meanwhile.
  road.broker.behave('GetBulkOrderEntryScripCalyrApp', { delay: 1000 });
  await button(bulk, 'Submit 2 orders').tap();
  await expect.poll(() => tick.isDisabled()).toBe(true);
  await page.getByText(`Sell 40 ABCIND on BSE at ${words}`).waitFor();
  await road.picture(page, 'positions-bulk-question');
  await button(page, 'Yes').tap();
  await screen(page, 'OrderResult').waitFor();
  await road.picture(page, 'positions-bulk-result');
  // they leave side by side, and either may arrive first
  await expect.poll(() => desk().orders.length).toBe(2);
  // Sorted by quantity, so that 60 comes before 40 whichever order reached the desk first.
  const [most, least] = desk().orders.toSorted((one, other) => other.quantity - one.quantity);
  expect([most!.scrip.exchange, most!.side, most!.quantity]).toEqual(['NSE', 'S', 60]);
  expect([least!.scrip.exchange, least!.side, least!.quantity]).toEqual(['BSE', 'S', 40]);
  expect(least!.price / 100).toBe(Number(own));

  // the way back does not lead to orders that have gone out
  await page.goBack();
  await screen(page, 'MarketMain').waitFor();
});

test('Who has gone on is not called back to close a position', async () => {
  hold(SHARE, 60);
  hold({ segment: 3, symbol: 'ABCIND' }, 40);
  const page = await road.logIn({ path: SCREENS });
  road.broker.behave('GetBulkOrderEntryScripCalyrApp', { delay: 2000 });
  await squareOff(page, '100 · now');
  // He leaves only when the request has reached the broker, with its answer still 2000 ms away.
  // The wait of 2500 ms outlasts that answer, so a screen it might open would be there by the time
  // of the check.
  await road.broker.receives('GetBulkOrderEntryScripCalyrApp');
  await page.evaluate(() => window.openScreen('Main.FundsView'));
  await page.waitForTimeout(2500);
  await screen(page, 'FundsView').waitFor();
  expect(await screen(page, 'BulkOrderEntry').count()).toBe(0);
});

/**
 * One line for each conversion received: segment, quantity, product before and product after. '1
 * 60 M D' is 60 in segment 1 going from M to D.
 */
const conversions = () =>
  road.broker
    .received('ProcessCommRequest')
    .filter((call) => call.fields['64'] === '250')
    .map(({ fields }) => [fields['1'], fields['12'], fields['455'], fields['368']].join(' '));

test('An intraday position becomes a lasting one in part, on each exchange where it lies', async () => {
  const future = hold(FUTURE, 150);
  hold(SHARE, 60);
  hold({ segment: 3, symbol: 'ABCIND' }, 40);
  const page = await road.logIn({ path: SCREENS });
  const convert = async (row: string, quantity: string, name: string) => {
    const positions = await openPositions(page);
    await positions.locator('.scrip').filter({ hasText: row }).locator('.scrip-line').tap();
    await button(positions, 'Convert').tap();
    const form = page.getByRole('dialog', { name: 'Position conversion' });
    await form.getByRole('textbox').fill(quantity);
    await road.picture(page, `positions-convert-${name}`);
    await button(form, 'Convert').tap();
    return form;
  };
  // The form stays open on a wrong quantity, so the same one is corrected twice: 200 is more than
  // the 150 held, 74 is no multiple of the lot of 75, and 75 is accepted.
  const form = await convert('150 · now', '200', 'single');
  await form.getByText('Value greater than original quantity / Lot').waitFor();
  await road.picture(page, 'positions-convert-wrong');
  await form.getByRole('textbox').fill('74');
  await button(form, 'Convert').tap();
  await form.getByText('Entered quantity not in multiples of Market Lot').waitFor();
  await form.getByRole('textbox').fill('75');
  await button(form, 'Convert').tap();
  await page.getByText('Position Converted').waitFor();
  await button(page, 'OK').tap();
  expect(books().positions.of(future, 'D').netQuantity).toBe(75);

  // 70 of the combined 100 take all 60 of the first exchange and then 10 of the 40 on the other,
  // so two conversions are sent.
  await convert('100 · now', '70', 'combined');
  await page.getByText('Position Converted').first().waitFor();
  // those of two exchanges leave side by side
  await expect.poll(() => conversions().toSorted()).toEqual(['1 60 M D', '2 75 M D', '3 10 M D']);
});

test.each([
  ['knows the copy', false, 75],
  ['converts it, too', true, 150],
])(
  'A browser repeats a conversion, and the gateway %s: he reads what has become of it',
  async (_, convertsCopies, moved) => {
    hold(FUTURE, 300);
    const page = await road.logIn({ path: SCREENS, width: 320, dark: true });
    const row = (await openPositions(page)).locator('.scrip').filter({ hasText: '300 · now' });
    await row.locator('.scrip-line').tap();
    await row.getByRole('button', { name: 'Convert' }).tap();
    const form = page.getByRole('dialog', { name: 'Position conversion' });
    await form.getByRole('textbox').fill('75');
    // the service itself knows no copies
    road.broker.copies.treat('taken');
    desk().convertsCopies = convertsCopies;
    await openConnection(page, road.broker);
    road.broker.behave('ProcessCommRequest', { message: '250', answer: 'repeated', times: 1 });
    await form.getByRole('button', { name: 'Convert' }).tap();
    const messages = page.getByRole('alertdialog');
    await messages.getByText('Position Converted').first().waitFor();
    // He tapped once, but two requests must have arrived before the outcome can be judged.
    await expect.poll(conversions).toHaveLength(2);
    const more = messages.getByText(
      /^150 NIFTY \d\d [A-Z]{3}'\d\d on NSE were converted, not 75: it is now 150 Intraday, 150/,
    );
    // A message that should not come cannot be waited for. In that case the test gives it 4.5
    // seconds to appear before counting.
    if (convertsCopies) await more.waitFor();
    else await page.waitForTimeout(4500);
    await road.picture(page, `positions-converted-${moved}`);
    expect(books().positions.of(scripOf(FUTURE), 'D').netQuantity).toBe(moved);
    expect(await more.count()).toBe(convertsCopies ? 1 : 0);
  },
);

test('All losing positions are closed at once, and he reads which was not', async () => {
  const { world } = road.broker;
  const [future, share, gold] = [
    hold(FUTURE, 150),
    hold(SHARE, -20),
    hold({ segment: 5, symbol: 'GOLD' }, 2),
  ];
  // Moves the price by a single trade. The long future falls and the sold share rises, so both
  // lose; GOLD is held long and rises, so it gains and must be left alone.
  const lose = (scrip: Scrip, move: number) => world.trade(scrip, world.quote(scrip).last + move, 1);
  lose(future, -5000);
  lose(share, 3000);
  lose(gold, 5000);
  const page = await road.logIn({ path: SCREENS });
  await page.evaluate(() => window.closeAll('LOSS'));
  const dialog = page.getByRole('alertdialog', { name: 'Are you sure you want to close all' });
  await button(dialog, 'Details').tap();
  await road.picture(page, 'positions-close-all');
  // Bought back elsewhere while the question is open. The share was on the list, but at the tap
  // nothing of it is left to close.
  books().positions.of(share, 'M').book('B', 20, world.quote(share).last);
  await button(dialog, 'YES').tap();
  await page.getByText('This position is closed already. The order was not sent.').waitFor();
  await road.picture(page, 'positions-close-all-told');
  await expect.poll(() => books().positions.of(future, 'M').netQuantity).toBe(0);
  expect(books().positions.of(gold, 'M').netQuantity).toBe(2);
  expect(books().positions.of(share, 'M').netQuantity).toBe(0);
});

test('Where the broker calls two products alike, a client reads which of them he closes', async () => {
  const { world } = road.broker;
  const { productNames } = world;
  world.productNames = 'DELIVERY:MARGIN';
  onTestFinished(() => {
    world.productNames = productNames;
  });
  books().positions.all.length = 0;
  // Different quantities for the two products, 60 in M and 40 in D, so that the button 'Sell 40
  // ABCIND' already shows which one was chosen.
  const share = hold(SHARE, 60);
  hold(SHARE, 40, 'D');
  const page = await road.logIn({ path: SCREENS });
  const dialog = closeAll(page);
  await dialog.getByText('One of them is Margin (Delivery)').waitFor();
  await button(dialog, 'Details').tap();
  await dialog.getByRole('list').getByText('Margin (Delivery)').waitFor();
  await button(dialog, 'NO').tap();
  const positions = await openPositions(page);
  await button(positions, 'By exchange').tap();
  await positions.locator('.scrip').filter({ hasText: 'Margin (Delivery)' }).locator('.scrip-line').tap();
  await button(positions, 'Square off').tap();
  await screen(page, 'OrderEntry').getByText('Margin (Delivery)').waitFor();
  await button(page, 'Market').tap();
  await button(page, 'Sell 40 ABCIND').tap();
  await button(page, 'Confirm sell').tap();
  await expect.poll(() => books().positions.of(share, 'D').netQuantity).toBe(0);
  expect(books().positions.of(share, 'M').netQuantity).toBe(60);
});

/**
 * Opens the question and returns its locator without waiting; the callers wait for what they need.
 * Tests further up can use it although it is declared here, because their bodies run only after
 * the whole file has loaded.
 */
const closeAll = (page: Page) => {
  void page.evaluate(() => window.closeAll('ALL'));
  return page.getByRole('alertdialog', { name: 'Are you sure you want to close all' });
};

test('Who closes all before a price is known reads no gain of 0, and how many of them are delivery', async () => {
  books().positions.all.length = 0;
  hold(FUTURE, 150);
  // Three of the four positions are in product D, yet the question is to count 2: the future in D
  // is not counted together with the two shares.
  hold(FUTURE, 75, 'D');
  for (const symbol of ['ABCIND', 'OMEGABNK']) hold({ segment: 1, symbol }, 30, 'D');
  const page = await road.logIn({ path: SCREENS });
  road.broker.broadcast.refusing = true;
  onTestFinished(() => {
    road.broker.broadcast.refusing = false;
  });
  // Ends the stream the page already has, while the refusal set above keeps it from getting a new
  // one. Both are needed for the page to stay without prices.
  road.broker.broadcast.cut();
  onTestFinished(road.broker.behave('ProcessCommRequest', { message: '347', answer: 'none' }));
  await page.evaluate(() => window.openScreen('Main.MyPortfolio'));
  await button(page, 'Close all').tap();
  const dialog = page.getByRole('alertdialog', { name: 'Are you sure you want to close all' });
  await dialog.getByText('4 orders at market, MTM –').waitFor();
  await dialog.getByText(/^2 of them are (Delivery|Normal)$/).waitFor();
  await road.picture(page, 'positions-close-all-unpriced');
});

test('Closing all repeats no pending order, and he reads which were refused and where the market has closed', async () => {
  const { world } = road.broker;
  books().positions.all.length = 0;
  const [future, gold] = [hold(FUTURE, 150), hold({ segment: 5, symbol: 'GOLD' }, 2)];
  const shares = ['ABCIND', 'OMEGABNK', 'XYZPOWER'].map((symbol) => hold({ segment: 1, symbol }, 30));
  const page = await road.logIn({ path: SCREENS });
  const target = String(world.quote(shares[0]!).last + 100 * shares[0]!.tick);
  // A sale of 20 out of 30, 100 ticks above the last price, so it stays pending. Closing all may
  // then sell only the remaining 10.
  await placeOrder(world, shares[0]!, { 11: '2', 12: '20', 14: target, 368: 'M' });
  const dialog = closeAll(page);
  await dialog.getByText('20 of ABCIND on NSE: an order that closes it is pending').waitFor();

  setMarketState(world, 5, '2');
  // The page has to know of the closed market before he says YES, since it is the page that holds
  // the GOLD order back.
  await expect.poll(() => page.evaluate(() => window.marketStatus(5))).toMatch(/clos|amo/i);
  // Four orders are expected, for the future and three shares: one is refused and three are
  // filled. GOLD is not sent and uses up none of these.
  desk().treat({ refuse: 'Server busy', refusedBy: 'gateway' });
  desk().treat({ fill: 'all' }, 3);
  const read = await follow(page);
  await button(dialog, 'YES').tap();
  await page.getByText(/GOLD.*It was not sent/).waitFor();
  // they leave side by side: refused is whichever arrives first, and he reads which
  const refusal = async () => (await read()).find((text) => text.includes('Server busy')) ?? '';
  await expect.poll(refusal).not.toBe('');
  const refused = await refusal();
  const left = (scrip: Scrip) => books().positions.of(scrip, 'M').netQuantity;
  // What should be left of a position: all of it if it was the refused one, else only what its
  // pending order covers. If ABCIND is refused the four are 0, 30, 0, 0; if the future is, they
  // are 150, 20, 0, 0.
  const stays = (scrip: Scrip, held: number, pending = 0) =>
    refused.includes(scrip.symbol) ? held : pending;
  await expect
    .poll(() => [future, ...shares].map(left))
    .toEqual([stays(future, 150), stays(shares[0]!, 30, 20), stays(shares[1]!, 30), stays(shares[2]!, 30)]);
  expect(left(gold)).toBe(2);
});

test('Closing all buys no shares back that were sold from the holdings', async () => {
  books().positions.all.length = 0;
  const [future, sold] = [hold(FUTURE, 150), hold(SHARE, -20, 'D')];
  const page = await road.logIn({ path: SCREENS });
  const dialog = closeAll(page);
  await dialog.getByText('Sold from your holdings, and not bought back: ABCIND on NSE').waitFor();
  desk().treat({ fill: 'all' }, 2);
  await button(dialog, 'YES').tap();
  await expect.poll(() => books().positions.of(future, 'M').netQuantity).toBe(0);
  // Still short by 20, and the desk has a single order, the one for the future.
  expect(books().positions.of(sold, 'D').netQuantity).toBe(-20);
  expect(desk().orders).toHaveLength(1);
});

/** What the application does after that time waits until the road lets it go on, however slow the machine is. */
async function holdTimers(page: Page, heldMs: number): Promise<() => Promise<void>> {
  // The function that lets the tasks go lives in the page; a handle to it is kept here and called
  // later.
  const held = await page.evaluateHandle((ms) => {
    const { setTimeout, clearTimeout } = window;
    const tasks = new Map<number, () => void>();
    // Held tasks get the numbers -1, -2 and so on. The browser's own are positive, so clearTimeout
    // can tell the two apart.
    let last = 0;
    Object.assign(window, {
      setTimeout(task: () => void, after?: number, ...given: unknown[]) {
        // Only timers of exactly this length are held; any other runs as usual.
        if (after !== ms) return setTimeout(task, after, ...given);
        tasks.set(--last, task);
        return last;
      },
      clearTimeout: (id: number) => tasks.delete(id) || clearTimeout(id),
    });
    return () => {
      // New timers are ordinary ones from here on, also those set by the tasks now released. A
      // task is taken off the list before it runs, and one that an earlier task has cleared is not
      // run at all.
      Object.assign(window, { setTimeout });
      for (const [id, task] of tasks) if (tasks.delete(id)) task();
    };
  }, heldMs);
  return () => held.evaluate((letGo) => letGo());
}

test('When the answer to a closing order is lost, a second one closes nothing more', async () => {
  const future = hold(FUTURE, 150);
  const position = books().positions.of(future, 'M');
  const page = await road.logIn({ path: SCREENS });
  const positions = await openPositions(page);
  const row = positions.locator('.scrip').filter({ hasText: '150 · now' });
  await row.locator('.scrip-line').tap();
  road.broker.behave('GetNetPositionCalyrApp', { answer: 'error', times: 1 });
  await button(positions, 'Square off').tap();
  await page.getByText('Your positions could not be read. Try again.').waitFor();
  await button(page, 'OK').tap();

  await button(positions, 'Square off').tap();
  await page.locator('.order-submit .main').and(page.locator(':enabled')).last().tap();
  road.broker.behave('ProcessCommRequest', { message: '121', answer: 'error', times: 1 });
  // Must come before the confirmation: a timer that was set earlier would not be held.
  const booksHaveIt = await holdTimers(page, LAG_MS);
  await button(page, 'Confirm sell').and(page.locator(':enabled')).tap();
  await page.getByText('No answer to your order').waitFor();
  await button(page, 'OK').tap();
  // it had arrived, and traded
  position.book('S', 150, road.broker.world.quote(future).last);
  const before = sent().length;
  await confirmClosing(page);
  // as long as the books may lag behind what has arrived
  await page.getByText('It is being closed or converted already.').waitFor();
  await button(page, 'OK').tap();
  // Until here the second attempt is turned away because the first may still be on its way. Once
  // the timers are released the positions count again, and they show that nothing is left.
  await booksHaveIt();
  await confirmClosing(page);
  await page.getByText('This position is closed already. The order was not sent.').waitFor();
  expect(sent()).toHaveLength(before);
});

test('Who closes a position and loads the page anew at once does not close it again', async () => {
  const { configuration } = road.broker.world;
  configuration['AUTO_LOGIN_FLAG'] = 'ON';
  onTestFinished(() => void delete configuration['AUTO_LOGIN_FLAG']);
  hold(FUTURE, 150);
  // For a minute the positions keep showing 150 although the order has been filled, so they alone
  // cannot tell the page that it is closed.
  desk().lagMs = 60_000;
  const page = await road.logIn({ path: SCREENS });
  await squareOff(page, '150 · now');
  desk().treat({ fill: 'all' });
  const before = sent().length;
  await confirmClosing(page);
  // Loads the page anew only when the order has been executed; otherwise the reload could overtake
  // it.
  await expect.poll(() => desk().orders.at(-1)?.status).toBe('EXECUTED');
  await page.reload();
  // its login ends with this screen, and would take him back from any other
  await screen(page, 'MarketMain').waitFor();
  await squareOff(page, '150 · now');
  // the positions go on showing it
  await page.waitForTimeout(4000);
  await confirmClosing(page);
  await page.getByText('This position is closed already. The order was not sent.').waitFor();
  await road.picture(page, 'positions-closed-before');
  // One more than before the first confirmation: that order, and none after the reload.
  expect(sent()).toHaveLength(before + 1);
});

test.each(['at once', 'later'])(
  'Whose conversion had no answer reads how it ended, heard %s, and nothing beside it',
  async (heard) => {
    hold(FUTURE, 150);
    const page = await road.logIn({ path: SCREENS });
    const positions = await openPositions(page);
    await positions.locator('.scrip').filter({ hasText: '150 · now' }).locator('.scrip-line').tap();
    await button(positions, 'Convert').tap();
    let hasRead = () => {};
    const isRead = new Promise<void>((resolve) => {
      hasRead = resolve;
    });
    // The desk holds the conversion back until hasRead is called, which happens after he has been
    // told that no answer came. Heard at once, nothing waits for it and the call changes nothing.
    if (heard === 'later') desk().treat({ after: isRead });
    road.broker.behave('ProcessCommRequest', { message: '250', answer: 'lost', times: 1 });
    const read = await follow(page);
    await button(page.getByRole('dialog', { name: 'Position conversion' }), 'Convert').tap();
    const messages = page.getByRole('alertdialog');
    if (heard === 'later')
      await expect.poll(async () => (await read())[0]).toMatch(/^No answer to your conversion/);
    hasRead();
    await messages.getByText('Position Converted').waitFor();
    // Half a second for a second message to turn up; only one may be standing there, the one that
    // says how it ended.
    await page.waitForTimeout(500);
    await road.picture(page, `positions-converted-heard-${heard.replace(' ', '-')}`);
    expect(await messages.count()).toBe(1);
  },
);
