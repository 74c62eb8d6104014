/*
 * Follows an order from the form through the confirmation to its result, and checks what the
 * client reads on the way against what the practice broker receives. open() shows the form with
 * the text of an order, place() submits and confirms it and returns the broker's own Order, and
 * sent() lists the order messages that really went out. The road and its world are shared by the
 * tests, so a test that changes the market state, a lot, the configuration or the silence of the
 * connections puts it back. The screens slide in and out, which is why the helpers wait with
 * atRest() before they touch or picture anything. Later tests cover changes, lost answers, renewed
 * sessions, double taps and the layout on narrow phones.
 */
import type { Locator, Page } from 'playwright-core';
import { afterEach, beforeEach, describe, expect, onTestFinished, test } from 'vitest';
import type { Order } from '../../practice/orders/order';
import { rupees } from '../../practice/records';
import { setMarketState } from '../../practice/services/market';
import { orders } from '../../practice/services/orders';
import type { Scrip } from '../../practice/types';
import type { OrderEntryValues } from '../../src/Trading/order/orderEntryText';
import { groupDigits } from '../../src/Trading/scrips/prices';
import { openRoad } from '../harness';
import { findScrip, orderText, placeOrder } from '../orders';
import { strip } from '../ways';

const road = openRoad();
const SCREENS = '/tests/pages/screens.html';
/**
 * sent() counts a request as an order when its field 64 holds one of these numbers. Other messages
 * use the same request, such as the 206 that a test below lets fail, and they must not be counted.
 */
const ORDERS = ['121', '421', '521'];

const books = () => orders(road.broker.world);
const sent = () =>
  road.broker.received('ProcessCommRequest').filter((call) => ORDERS.includes(call.fields['64'] ?? ''));

const scripOf = (wanted: Partial<Scrip>) => findScrip(road.broker.world, wanted);

const textOf = (scrip: Scrip, more?: Partial<OrderEntryValues>) => orderText(road.broker.world, scrip, more);

/** Until the screen that leaves has gone, whose form is on the page meanwhile, and the new one takes taps. */
const atRest = (page: Page) =>
  page.evaluate(async () => {
    // The first pause gives a change of screens time to begin its animations. A cancelled
    // animation rejects its finished promise, which is caught so that it counts as over. Then the
    // loop looks every 50 ms until no screen is marked new.
    const pause = () => new Promise((done) => setTimeout(done, 50));
    await pause();
    await Promise.all(document.getAnimations().map((each) => each.finished.catch(() => {})));
    do await pause();
    while (document.querySelector('.screen.new'));
  });

async function open(page: Page, text?: string) {
  await page.evaluate((order) => window.openScreen('Main.OrderEntry', order), text);
  await atRest(page);
}

/** Until the field has the whole tap: its click can come after a key that the test presses at once. */
async function enter(field: Locator) {
  // The listener is asked for before the tap and awaited after it; the other way round, the click
  // could pass before anyone listens.
  const clicked = field.evaluate(
    (input) => new Promise<void>((done) => input.addEventListener('click', () => done(), { once: true })),
  );
  // The tap falls 2 px from the left edge, where a caret would stand before the first digit.
  // Typing then replaces the old value only if the field selects it when it is entered.
  await field.tap({ position: { x: 2, y: 20 } });
  await clicked;
}

/**
 * exact holds for names given as a string; Playwright ignores it for a regular expression.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });

async function picture(page: Page, name: string) {
  await atRest(page);
  await road.picture(page, name);
}

const SHARE: Partial<Scrip> = { segment: 1, symbol: 'ABCIND' };
/**
 * Each entry is a filter for findScrip, not a scrip. Where a symbol is missing, as for commodity
 * and currency, the test takes what findScrip returns; a test that needs a certain one adds its
 * symbol.
 */
const KINDS: Record<string, Partial<Scrip>> = {
  equity: SHARE,
  future: { segment: 2, instrument: 'FUTSTK', symbol: 'ABCIND' },
  option: { segment: 2, instrument: 'OPTIDX', symbol: 'NIFTY' },
  commodity: { segment: 5, instrument: 'FUTCOM' },
  currency: { segment: 13, instrument: 'FUTCUR' },
};

/** The client's way from the form to the result; the practice broker's order when the exchange has it. */
async function place(page: Page) {
  await page.locator('.order-submit .main').tap();
  return confirm(page);
}

async function confirm(page: Page) {
  // The number of orders before the tap is the index of the new one: with two in the book it will
  // be orders[2]. It has to be read first, and nothing else may place an order meanwhile.
  const orders = books().orders.length;
  await button(page, 'Confirm buy').tap();
  await page.locator('[data-screen="Main.OrderResult"]').waitFor();
  // The order may not be in the book yet, hence the question mark. A digit in its exchange number
  // means that the exchange has it, and that it can be returned.
  await expect.poll(() => books().orders[orders]?.exchangeNumber).toMatch(/\d/);
  return books().orders[orders]!;
}

test('A buy from the watch list', async () => {
  const page = await road.logIn({ path: SCREENS });
  await page.evaluate(() => window.openScreen('Main.WatchList'));
  // Leaves out a screen that is inert: it may still be on the page but takes no taps.
  const watchList = page.locator('[data-screen="Main.WatchList"] .screen:not([inert])');
  await watchList.getByRole('button', { name: 'ABCIND' }).first().tap();
  await button(page, 'Buy').tap();
  await page.locator('[data-screen="Main.OrderEntry"]').waitFor();
  await atRest(page);
  const order = await place(page);
  expect(order.scrip.symbol).toBe('ABCIND');
  expect(sent()).toHaveLength(1);
});

test('On a tablet "Back" leads from a second order to the list where it was begun', async () => {
  const page = await road.logIn({ width: 1024, height: 768 });
  const screen = (name: string) => page.locator(`[data-screen="Main.${name}"] .screen:not([inert])`);
  // With 'Quote' the way leads over the details of the share, with 'Buy' straight to the form.
  // Both end on a form that is at rest.
  const buyFromList = async (symbol: string, way: 'Quote' | 'Buy') => {
    await page.getByRole('navigation').getByRole('button', { name: 'Watch lists' }).tap();
    await screen('WatchList').getByRole('button', { name: symbol }).first().tap();
    await button(page, way).tap();
    if (way === 'Quote') await screen('QuoteDetails').getByRole('button', { name: 'Buy', exact: true }).tap();
    await page.locator('.order-submit .main').waitFor();
    await atRest(page);
  };
  // The first form is left without being sent. "Back" from the result of the second order must
  // lead to the watch list, and neither to the quote nor to the form of ABCIND.
  await buyFromList('ABCIND', 'Quote');
  await buyFromList('OMEGABNK', 'Buy');
  await place(page);
  await screen('OrderResult').getByText('Back', { exact: true }).tap();
  await screen('WatchList').getByRole('button', { name: 'OMEGABNK' }).first().waitFor();
});

test('On a tablet the menu leads to an empty order form, also from the form and the result of another order', async () => {
  const page = await road.logIn({ path: SCREENS, width: 1024, height: 768 });
  const scrip = scripOf(SHARE);
  // Polls for the empty symbol, as the form with the former order may still stand there just after
  // the tap.
  const openEmpty = async () => {
    await page.getByRole('navigation').getByRole('button', { name: 'Order entry', exact: true }).tap();
    await expect.poll(() => page.getByLabel('Symbol', { exact: true }).inputValue()).toBe('');
  };
  await open(page, textOf(scrip));
  await page.getByRole('navigation').getByRole('button', { name: 'Trading' }).tap();
  await openEmpty();
  await open(page, textOf(scrip));
  await place(page);
  await openEmpty();
});

test('The result of an order tells its trade, and no notice covers it', async () => {
  const page = await road.logIn({ path: SCREENS });
  // a slow screen may come after the trade and its notice; here it stands before
  books().treat({ fill: 0 });
  await open(page, textOf(scripOf(SHARE)));
  const order = await place(page);
  // The order was placed with fill: 0 and would not trade. Taking this treatment off lets the next
  // trade at its price fill it.
  order.treatment = {};
  road.broker.world.trade(order.scrip, order.price, 1);
  await page.locator('.news').getByText('Traded').waitFor();
  // A second message that must be told. Once it is there, a count of one shows that the trade had
  // no notice; a count of zero without it could merely mean that nothing had come yet.
  road.broker.push('64=907|325=News|19=The market closes early');
  const notice = page.locator('.toast').filter({ hasText: 'The market closes early' });
  await notice.waitFor();
  expect(await page.locator('.toast').count()).toBe(1);
});

describe('A hand-filled order', () => {
  // The last column holds the fields that the order message must carry. Field 12 is the quantity:
  // the future starts with 250 and the option with 75, while the commodity and the currency start
  // with 1.
  test.each<[string, string, string, string, Record<string, string>]>([
    ['share', 'NSE', 'Shares', 'ABCIND', { 1: '1', 12: '1', 32: 'EQ' }],
    ['future', 'NSE', 'Stock futures', 'ABCIND', { 1: '2', 12: '250', 43: 'FUTSTK' }],
    ['option', 'NSE', 'Index options', 'NIFTY', { 1: '2', 12: '75', 35: 'CE' }],
    ['commodity', 'MCX', 'Commodity futures', 'GOLD', { 1: '5', 12: '1', 43: 'FUTCOM' }],
    ['currency', 'NSECDS', 'Currency futures', 'USDINR', { 1: '13', 12: '1', 43: 'FUTCUR' }],
  ])('%s: %s %s', async (_kind, exchange, instrument, symbol, message) => {
    const page = await road.logIn({ path: SCREENS });
    await strip(page, 'More');
    await page.getByRole('dialog', { name: 'All screens' }).getByText('Order entry', { exact: true }).tap();
    await page.locator('[data-screen="Main.OrderEntry"]').waitFor();
    await atRest(page);
    for (const [label, name] of [
      ['Exchange', exchange],
      ['Instrument', instrument],
    ]) {
      await page.getByLabel(label!).tap();
      await page.getByRole('option', { name, exact: true }).tap();
      // The name of the control contains its choice, for example "Exchange: NSE". Waiting for it
      // shows that the choice was taken before the next list is opened.
      await page.getByLabel(`${label}: ${name}`).waitFor();
      await atRest(page);
    }
    // Typed in small letters, while the message must carry the symbol in capitals.
    await page.getByLabel('Symbol').fill(symbol.toLowerCase());
    await page.keyboard.press('Enter');
    // A digit other than zero means that the scrip was found and a price has arrived; submitting
    // sooner would test an unfinished form.
    await expect.poll(() => page.getByLabel('Price', { exact: true }).inputValue()).toMatch(/[1-9]/);
    await page.locator('.order-submit .main').tap();
    // Reads the quantity and the price from the confirmation, which must happen before confirm()
    // leaves it. The words are compared with the broker's order and then looked for in the order
    // book, so the client reads the same terms in both places.
    const said = (label: string) => page.locator('.plain').filter({ hasText: label }).locator('strong');
    const terms = `${await said('Quantity').innerText()} at ${await said('Price').innerText()}`;
    const order = await confirm(page);
    // The list must match in length too, so exactly one order went out; the fields not named here
    // are left open.
    expect(sent().map((call) => call.fields)).toMatchObject([{ 31: symbol, 72: '1', ...message }]);
    expect(terms.replaceAll(',', '')).toMatch(
      new RegExp(`^${order.quantity}( lots?)? at ${rupees(order.scrip, order.price)}$`),
    );
    await button(page, 'Order book').tap();
    await page
      .locator('.scrip')
      .filter({ hasText: symbol })
      .getByText(terms, { exact: true })
      .first()
      .waitFor();
  });
});

test('What the client types takes the place of what stands there, at once and after the market has moved', async () => {
  const page = await road.logIn({ path: SCREENS });
  const { world } = road.broker;
  const scrip = scripOf(SHARE);
  await open(page, textOf(scrip));
  const quantity = page.getByLabel('Quantity', { exact: true });
  await enter(quantity);
  // Digits added to the old value would give something like 125 or 251; 25 alone shows that it was
  // replaced.
  await page.keyboard.type('25');
  expect(await quantity.inputValue()).toBe('25');
  const price = page.getByLabel('Price', { exact: true });
  await button(page, 'Sell').tap();
  await enter(price);
  const before = await price.inputValue();
  // A trade 20 ticks higher moves the quote while the cursor is already in the price field. The
  // test waits until the field has followed, and then typing must still replace the whole new
  // value.
  world.trade(scrip, world.quote(scrip).last + 20 * scrip.tick, 1);
  await expect.poll(() => price.inputValue()).not.toBe(before);
  await page.keyboard.type('2400');
  expect(await price.inputValue()).toBe('2400');
});

test('A bracket order takes its stop loss and its target along', async () => {
  const page = await road.logIn({ path: SCREENS });
  await open(page, textOf(scripOf(SHARE)));
  await button(page, 'Bracket order').tap();
  const stop = page.getByLabel('SL price', { exact: true });
  // Three ranges of this form must stand on the page, which they do once the quote is there.
  await expect.poll(() => page.getByText(/^[\d,.]+ to [\d,.]+$/).count()).toBe(3);
  await enter(stop);
  await page.keyboard.type('2250');
  await place(page);
  // The stop loss was typed in rupees and is sent as a hundred times that: 2250 becomes 225000 in
  // field 491.
  expect(sent().map((call) => call.fields)).toMatchObject([{ 64: '421', 368: 'B', 471: '9', 491: '225000' }]);
});

test('No field moves away from the client while he types in it', async () => {
  const page = await road.logIn({ path: SCREENS });
  await open(page, textOf(scripOf(SHARE)));
  await button(page, 'Bracket order').tap();
  await button(page, 'Market').tap();
  const stop = page.getByLabel('SL price', { exact: true });
  const protection = page.getByLabel('Protection in per cent');
  await protection.waitFor();
  await enter(stop);
  const top = async () => (await stop.boundingBox())!.y;
  const before = await top();
  await page.keyboard.type('2');
  // The protection field goes away when a stop loss is typed. The distance of the stop loss field
  // from the top must be the same before and after, or the client's finger would meet another
  // field.
  await protection.waitFor({ state: 'detached' });
  expect(await top()).toBe(before);
});

test('What is wrong with a bracket order stands at its fields, until they are changed', async () => {
  const { world } = road.broker;
  // Set before the login, and the next step waits until the page itself knows of the state; the
  // warning about the product depends on it.
  setMarketState(world, 1, '2');
  const page = await road.logIn({ path: SCREENS });
  await page.waitForFunction(() => window.marketStatus(1) === 'AMO');
  await open(page, textOf(scripOf(SHARE)));
  await button(page, 'Bracket order').tap();
  await page.getByText('This product may be refused until it opens.').waitFor();
  const profit = page.getByLabel('Profit order price', { exact: true });
  await expect.poll(() => profit.inputValue()).toMatch(/[1-9]/);
  // A buy cannot take a profit at 1.00, far below its price, so submitting has to be refused and
  // the field marked.
  await profit.fill('1.00');
  await page.locator('.order-submit .main').tap();
  await button(page, 'OK').tap();
  await expect.poll(() => profit.getAttribute('aria-invalid')).toBe('true');
  await profit.scrollIntoViewIfNeeded();
  await picture(page, 'order-wrong');
  // One step up from 1.00 is still no sensible target, yet the mark must go: it stands until the
  // field is changed, not until the value is right.
  await button(page, 'More profit order price').tap();
  await expect.poll(() => profit.getAttribute('aria-invalid')).toBe('false');
  // The world is shared, and the tests that follow expect an open market.
  setMarketState(world, 1, '1');
});

/** As the order book opens it. */
const changeOf = ({ scrip, ...order }: Order) =>
  textOf(scrip, {
    PageSource: 3,
    Qty: order.quantity,
    SellPrice: rupees(scrip, order.price),
    BuyPrice: rupees(scrip, order.price),
    OrderType: 'RL',
    ProductType: 'DELIVERY',
    Validity: 'DAY',
    ExchangeOrderNo: order.exchangeNumber,
    GatewayOrderNo: order.gatewayNumber,
    ClientOrderNumber: order.clientNumber,
    OrderTime: order.orderTime,
  });

test('A pending order is changed, and stays the same order', async () => {
  const page = await road.logIn({ path: SCREENS });
  // Without a fill the order stays pending, which it must be to be changed.
  books().treat({ fill: 0 });
  await open(page, textOf(scripOf(SHARE)));
  const order = await place(page);
  // Clears what the broker has received, so the single message counted below is the change and not
  // the first order.
  road.broker.forget();
  await page.evaluate(() => window.openScreen('Main.MarketMain'));
  await open(page, changeOf(order));
  await button(page, 'More quantity').tap();
  await picture(page, 'order-change');
  await button(page, 'Modify order').tap();
  await button(page, 'Confirm change').tap();
  // order is the broker's object from the first placing. Its quantity going from 1 to 2 shows that
  // the change reached that same order and made no new one.
  await expect.poll(() => order.quantity).toBe(2);
  expect(sent()).toHaveLength(1);
  // the book may say nothing at first
  const answersAgain = road.broker.behave('GetOrderBookCalyrApp', { answer: 'error' });
  // For two seconds the order book answers with an error. The result must get over that and still
  // say "Pending" once the book answers again.
  await page.waitForTimeout(2000);
  answersAgain();
  await page.getByRole('heading', { name: 'Pending' }).waitFor();
  road.takeErrors();
});

test('Of an order that the close has ended he reads so, also when he changes it', async () => {
  const { world } = road.broker;
  onTestFinished(() => setMarketState(world, 1, '1'));
  const page = await road.logIn({ path: SCREENS });
  books().treat({ fill: 0 });
  await open(page, textOf(scripOf(SHARE)));
  const order = await place(page);
  await page.getByText('It waits at the exchange.').waitFor();
  // The state turns while the result is on the screen, so the text there has to change by itself,
  // without a new order or another screen.
  setMarketState(world, 1, '2');
  const ended = page.getByText('The market has closed: an order of the day trades no more.');
  await ended.waitFor();
  await open(page, changeOf(order));
  await button(page, 'More quantity').tap();
  await button(page, 'Modify order').tap();
  await button(page, 'Confirm change').waitFor();
  await picture(page, 'order-ended-change');
  // A closed market would make a new order an after-market one. For the change of an order that
  // the close has ended this would be wrong, so the first text must stand there once and the other
  // not at all.
  expect([await ended.count(), await page.getByText('an after-market order').count()]).toEqual([1, 0]);
});

test('After the market has closed, an order waits for the next session, and says so', async () => {
  const { world } = road.broker;
  setMarketState(world, 1, '2');
  const page = await road.logIn({ path: SCREENS });
  await page.waitForFunction(() => window.marketStatus(1) === 'AMO');
  await open(page, textOf(scripOf(SHARE)));
  await page.locator('.order-submit .main').tap();
  await page.getByText('Closed: an after-market order').waitFor();
  await button(page, 'Confirm buy').tap();
  await page.getByText('The after-market order waits for the next session.').waitFor();
  // at(-1) is the order just placed: after the close it is booked with its own product and status.
  expect(books().orders.at(-1)).toMatchObject({ product: 'AD', status: 'AMO SUBMITTED' });

  // the first that the servers say of the market in this session
  await open(page, textOf(scripOf(SHARE)));
  await page.locator('.order-submit .main').tap();
  await page.getByText('Closed: an after-market order').waitFor();
  // Counted after the first order and before the market opens. The confirmation was read as one
  // for an after-market order, so confirming it now must send nothing, and the count must stay as
  // it is.
  const before = sent().length;
  setMarketState(world, 1, '1');
  await page.waitForFunction(() => window.marketStatus(1) === 'Open');
  await button(page, 'Confirm buy').tap();
  await page.getByText('The market has opened.').waitFor();
  expect(sent()).toHaveLength(before);
});

test.each([false, true])(
  'Where no price is known, none is shown, and the client decides, dark: %s',
  async (dark) => {
    const page = await road.logIn({ path: SCREENS, dark });
    const mode = dark ? 'dark' : 'light';
    // Silences both connections so that no quote can arrive. The text below also leaves out the
    // three prices it could bring along, and the form then has no source for a price.
    road.broker.interactive.silent = road.broker.broadcast.silent = true;
    await open(page, textOf(scripOf(SHARE), { SellPrice: '', BuyPrice: '', LTP: '' }));
    expect(await page.locator('.order-header, .order-fields').first().textContent()).not.toContain('0.00');
    expect(await page.getByLabel('Price', { exact: true }).inputValue()).toBe('');
    await picture(page, `order-unpriced-${mode}`);
    await button(page, 'Market').tap();
    // One failing answer to message 206, while the confirmation must open all the same and say
    // that no price is known.
    road.broker.behave('ProcessCommRequest', { message: '206', answer: 'error', times: 1 });
    await page.locator('.order-submit .main').tap();
    await page.getByText('No price is known.').waitFor();
    await picture(page, `order-unpriced-confirmation-${mode}`);
    await button(page, 'Confirm buy').tap();
    // Field 72 is '2' for this order at market; the hand-filled orders above, which have a price,
    // carry '1'.
    await expect.poll(() => sent().map((call) => call.fields['72'])).toEqual(['2']);
    road.broker.interactive.silent = road.broker.broadcast.silent = false;
  },
);

describe('When the session is renewed beneath the form', () => {
  beforeEach(() => {
    // The flag belongs to the shared configuration and is taken out again after each test, since
    // the other tests run without it.
    road.broker.world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
  });
  afterEach(() => {
    delete road.broker.world.configuration['AUTO_LOGIN_FLAG'];
  });

  test.each([false, true])('what was entered stays, and is asked about again, dark: %s', async (dark) => {
    const page = await road.logIn({ path: SCREENS, dark });
    await open(page, textOf(scripOf(SHARE)));
    await button(page, 'Sell').tap();
    await page.getByLabel('Quantity', { exact: true }).fill('7');
    await page.getByLabel('Price', { exact: true }).fill('2500.00');
    await page.locator('.order-submit .main').tap();
    await button(page, 'Confirm sell').and(page.locator(':enabled')).waitFor();
    // Keeps the session of this login, to show later that it is gone from the world and that
    // another was really made.
    const [before] = [...road.broker.world.sessions];
    road.broker.push('64=109|451=2');
    await page.getByText('Your session was renewed. Nothing was sent').waitFor();
    await atRest(page);
    // The confirmation must be gone: it was given under the old session, and a tap meant for it
    // may send nothing.
    expect(await button(page, 'Confirm sell').count()).toBe(0);
    expect([...road.broker.world.sessions]).not.toContain(before);
    await picture(page, `order-renewed-${dark ? 'dark' : 'light'}`);
    expect(sent()).toEqual([]);
    // The button's name is made of the entries, so finding "Sell 7 ABCIND" shows that the side and
    // the quantity outlived the renewal.
    await button(page, 'Sell 7 ABCIND').tap();
    await button(page, 'Confirm sell').tap();
    // The entries as they are sent: the sale is '2' in field 11, the quantity 7, and the price of
    // 2500.00 becomes 250000.
    await expect
      .poll(() => sent().map((call) => call.fields))
      .toMatchObject([{ 11: '2', 12: '7', 14: '250000' }]);
  });
});

test.each([
  ['a list', 'Buy 1 lot GOLD', 'Confirm buy', false],
  ['the order book', 'Modify order', 'Confirm change', true],
] as const)(
  'Who comes from %s of yesterday reads that the lot has changed before he is asked',
  async (_, name, question, dark) => {
    const { world } = road.broker;
    const gold = scripOf({ segment: 5, instrument: 'FUTCOM', symbol: 'GOLD' });
    const { lot } = gold;
    // The lot is changed in the scrip that other tests use as well, so it is put back even when
    // this one fails.
    onTestFinished(() => {
      gold.lot = lot;
    });
    const page = await road.logIn({ path: SCREENS, dark });
    // Must be made before the lot changes: the text then carries yesterday's lot, as a list would
    // that was loaded the day before.
    const text = textOf(gold);
    // dark also chooses the way. The dark run places an order and comes from the order book, the
    // light one opens the form with the old text.
    if (dark) {
      books().reset();
      books().treat({ fill: 0 });
      await placeOrder(world, gold, { 12: '1' });
      await page.evaluate(() => window.openScreen('Main.OrderBook'));
      const screen = page.locator('[data-screen="Main.OrderBook"] .screen:not([inert])');
      await screen.locator('.scrip-line:visible', { hasText: 'GOLD' }).tap();
      await button(page, 'Modify').waitFor();
    }
    gold.lot = 10 * lot;
    // Held before the tap, so that "Checking …" stands long enough to be read; answer() lets the
    // new lot come.
    const answer = road.broker.hold('GetDeviceWatchListDetails');
    if (dark) await button(page, 'Modify').tap();
    else await open(page, text);
    await button(page, name).tap();
    await page.getByText('Checking …').waitFor();
    answer();
    await page.getByText(`One lot is ${10 * lot} now, and was ${lot}. Check the quantity.`).waitFor();
    expect(await button(page, question).count()).toBe(0);
    await picture(page, `order-lot-changed-${dark ? 'dark' : 'light'}`);
    // Read after the lot was corrected. The second tap must lead to the question, and the
    // confirmation must name this same cost.
    const cost = await page.locator('.order-submit strong').textContent();
    await button(page, name).tap();
    await button(page, question).and(page.locator(':enabled')).waitFor();
    await page.locator('#confirmed-order', { hasText: cost!.trim() }).waitFor();
  },
);

test('A double tap sends one order, and confirms nothing unread', async () => {
  const page = await road.logIn({ path: SCREENS });
  await open(page, textOf(scripOf(SHARE)));
  // Measured once, because the taps go to a point and not to an element. The second one meets
  // whatever lies there by then, as a real finger would.
  const submit = (await page.locator('.order-submit .main').first().boundingBox())!;
  const twice = async () => {
    const [x, y] = [submit.x + submit.width / 2, submit.y + submit.height / 2];
    await Promise.all([page.touchscreen.tap(x, y), page.touchscreen.tap(x, y)]);
  };
  await twice();
  await button(page, 'Confirm buy').waitFor();
  // Gives a wrongly confirmed order time to reach the broker before none is counted.
  await page.waitForTimeout(500);
  expect(sent()).toHaveLength(0);
  // While something in the confirmation is marked as unread or covered, the button is not ready to
  // take a tap; the second pair must come after that.
  await page.locator('.unread, [data-covered]').first().waitFor({ state: 'detached' });
  // The delay keeps the first order without an answer while the second tap arrives, which is when
  // a second order could slip out.
  road.broker.behave('ProcessCommRequest', { message: '121', delay: 300 });
  await twice();
  await page.locator('[data-screen="Main.OrderResult"]').waitFor();
  expect(sent()).toHaveLength(1);
});

test('The second half of a double tap chooses nothing that has moved under the finger', async () => {
  const page = await road.logIn({ path: SCREENS });
  await open(page, textOf(scripOf(SHARE)));
  const market = button(page, 'Market');
  // The two clicks are made in the page, as their times must be exact: the second has a stamp 150
  // ms after the first, however long the page takes to draw.
  await market.evaluate(async (chosen) => {
    const { left, top } = chosen.getBoundingClientRect();
    const place = { clientX: left + 20, clientY: top + 20 };
    // long after the taps that led here
    const start = performance.now() + 1000;
    for (const ms of [start, start + 150]) {
      const tap = new MouseEvent('click', { ...place, detail: 1, bubbles: true, cancelable: true });
      // timeStamp cannot be assigned, so an own property with the wanted time is laid over it.
      Object.defineProperty(tap, 'timeStamp', { value: ms });
      // Looks up the element anew for each click. Choosing "Market" may move the form, and the
      // second click then falls on what has come under the finger.
      document.elementFromPoint(place.clientX, place.clientY)!.dispatchEvent(tap);
      // Two frames let the page draw the result of the first click before the second one is aimed.
      await new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)));
    }
  });
  expect(await market.getAttribute('aria-pressed')).toBe('true');
});

describe('The client knows what is known', () => {
  test.each([
    ['of an order that was refused', false],
    ['of an order that was refused before its result was on the screen', true],
  ])('%s', async (_case, isInstant) => {
    const page = await road.logIn({ path: SCREENS });
    // isInstant decides whether the refusal comes before the result is on the screen or after it.
    // The client must read the same heading and the same reason in both cases.
    books().treat({ refuse: 'Margin is short by Rs. 1,200.00', isInstant });
    await open(page, textOf(scripOf(SHARE)));
    await page.locator('.order-submit .main').tap();
    await button(page, 'Confirm buy').tap();
    await page.getByRole('heading', { name: 'Rejected' }).waitFor();
    await page.getByText('Margin is short by Rs. 1,200.00', { exact: true }).waitFor();
  });

  test.each([
    ['of an order without an answer', { answer: 'cut' }, 'No answer to your order'],
    ['of an order that met a broken server', { answer: 'error' }, 'No answer to your order'],
  ] as const)('%s', async (_case, behaviour, text) => {
    const page = await road.logIn({ path: SCREENS });
    await open(page, textOf(scripOf(SHARE)));
    await page.locator('.order-submit .main').tap();
    // Names no message and so meets whatever this request carries next. It is set after the form
    // was submitted, so that it strikes the order and not what the form asks on the way to the
    // confirmation.
    road.broker.behave('ProcessCommRequest', behaviour);
    await button(page, 'Confirm buy').tap();
    await page.getByText(text).waitFor();
    await button(page, 'OK').tap();
    // After the lost answer the form must be usable again, and not stay locked on an order whose
    // fate is unknown.
    await expect.poll(() => page.locator('.order-submit .main').isEnabled()).toBe(true);
    // a browser repeats a request by itself when a used connection breaks: its number keeps it one order
    expect(new Set(sent().map((call) => call.fields['10'])).size).toBe(1);
  });

  test('of a lost network: nothing was sent', async () => {
    const page = await road.logIn({ path: SCREENS, phone: { platform: 'android' } });
    await open(page, textOf(scripOf(SHARE)));
    await page.locator('.order-submit .main').tap();
    await page.evaluate(() => window.phone.tell('Network', 'networkStatusChange', { connected: false }));
    await page.getByText('There is no connection to the internet').waitFor();
    // The notice about the network must have finished coming in before the tap at the corner puts
    // it away. Then the confirmation beneath can be reached.
    await expect.poll(() => page.locator('.layer.new').count()).toBe(0);
    await page.touchscreen.tap(10, 10);
    await atRest(page);
    await button(page, 'Confirm buy').tap();
    await page.getByText('Your order was not sent.').waitFor();
    expect(sent()).toHaveLength(0);
  });
});

test('The narrowest phone and large letters show every digit, and the field above its keyboard', async () => {
  const page = await road.logIn({ path: SCREENS, width: 320, height: 568 });
  // Lists the fields whose text is wider than their box, with name and value, so a failure shows
  // which digits were cut. An empty list is the goal.
  const cut = () =>
    page.evaluate(() =>
      Array.from(document.querySelectorAll<HTMLInputElement>('.stepper input'))
        .filter((field) => field.scrollWidth > field.clientWidth)
        .map((field) => `${field.ariaLabel} ${field.value}`),
    );
  await open(page, textOf(scripOf(KINDS['commodity']!)));
  expect(await cut()).toEqual([]);
  await page.evaluate(() => window.openScreen('Main.MarketMain'));
  await open(page, textOf(scripOf(SHARE)));
  await button(page, 'Bracket order').tap();
  const target = page.getByLabel('Profit order price', { exact: true });
  await expect.poll(() => target.inputValue()).not.toBe('');
  expect(await cut()).toEqual([]);
  // At both widths the letters grow to 130 per cent. The style is taken out again at the end of
  // each round, so the next width begins with letters of normal size.
  for (const width of [320, 390]) {
    await page.setViewportSize({ width, height: 568 });
    const large = await page.addStyleTag({ content: 'html { text-size-adjust: 130% !important }' });
    expect(await cut()).toEqual([]);
    await large.evaluate((style) => (style as HTMLElement).remove());
  }
  await page.setViewportSize({ width: 320, height: 568 });
  await target.tap();
  await page.setViewportSize({ width: 320, height: 315 });
  const top = async (place: Locator) => (await place.boundingBox())!.y;
  // The way from the top of the field down to the last footer, with 315 px of height left by the
  // keyboard. More than 44 px means that the field stands above the footer and is not hidden by
  // it.
  const room = async () => (await top(page.locator('ion-footer').last())) - (await top(target));
  await expect.poll(room).toBeGreaterThan(44);
});

/** Its decimals are those of the tick. */
const bandOf = (scrip: Scrip) => {
  // Builds the line the form should show, for example "Tick 0.05 · 2,250.00 to 2,750.00", from the
  // broker's own quote; the tests compare it as exact text.
  const { lowerCircuit, upperCircuit } = road.broker.world.quote(scrip);
  const shown = (price: number) => groupDigits(rupees(scrip, price));
  return `Tick ${shown(scrip.tick)} · ${shown(lowerCircuit)} to ${shown(upperCircuit)}`;
};

test.each([
  { width: 360, letters: 100 },
  { width: 360, letters: 120 },
  { width: 360, letters: 130 },
  { width: 360, letters: 150 },
  { width: 320, letters: 100 },
  { width: 320, letters: 200 },
])('The price band comes with the first quote and moves nothing below it: %o', async ({ width, letters }) => {
  const page = await road.logIn({ path: SCREENS, width, height: 568 });
  const { broadcast } = road.broker;
  await page.evaluate(
    (size) => document.documentElement.style.setProperty('text-size-adjust', size, 'important'),
    `${letters}%`,
  );
  const price = page.getByLabel('Price', { exact: true });
  // The lower edge of the price row, measured from the top of its page in whole pixels. Scrolling
  // moves both alike and does not change it.
  const foot = () =>
    page
      .locator('.entry')
      .filter({ has: price })
      .evaluate((row) =>
        Math.round(row.getBoundingClientRect().bottom - row.closest('.page')!.getBoundingClientRect().top),
      );
  const emptyLines = () =>
    page.locator('.order-best > *, .below').evaluateAll((places) =>
      places
        .filter((place) => {
          // Compares the height of the text with the room inside the padding. With letters of 16
          // px, a place 40 px high that holds 20 px of text has 20 left, more than half a letter,
          // and is reported as having an empty line.
          const text = document.createRange();
          text.selectNodeContents(place);
          const { paddingTop, paddingBottom, fontSize } = getComputedStyle(place);
          const room = place.clientHeight - Number.parseFloat(paddingTop) - Number.parseFloat(paddingBottom);
          return room - text.getBoundingClientRect().height > Number.parseFloat(fontSize) / 2;
        })
        .map((place) => place.textContent),
    );
  for (const kind of ['equity', 'future', 'option', 'commodity', 'currency']) {
    const scrip = scripOf(KINDS[kind]!);
    // Must be silent before the form opens, so that it first shows the tick alone. The edge
    // measured then is the one that the arriving band may not move.
    broadcast.silent = true;
    await open(page, textOf(scrip));
    await page.getByText(/^Tick [\d.]+$/).waitFor();
    const before = await foot();
    broadcast.silent = false;
    // One lot at the last price brings a quote without moving the price.
    road.broker.world.trade(scrip, road.broker.world.quote(scrip).last, scrip.lot);
    await page.getByText(bandOf(scrip), { exact: true }).waitFor();
    expect(await foot(), kind).toBe(before);
    // Follows aria-describedby from the field to its text, to check that a screen reader is told
    // the same band that stands on the page.
    const told = (field: Element) =>
      document.getElementById(field.getAttribute('aria-describedby')!)?.textContent;
    expect(await price.evaluate(told)).toBe(bandOf(scrip));
    expect(await emptyLines(), kind).toEqual([]);
    await price.fill('999999');
    const outside = page.getByText(/^Outside today's band · [\d,.]+ or less$/).first();
    // While he is still typing nothing is said about the band. The warning comes when he leaves
    // the field, and it too must fit without moving the row.
    expect(await outside.count()).toBe(0);
    await price.blur();
    await outside.waitFor();
    expect(await foot(), kind).toBe(before);
    await page.evaluate(() => window.openScreen('Main.MarketMain'));
  }
});

test('Who goes from the keyboard straight to the button reads before he confirms that his price lies outside the band', async () => {
  const page = await road.logIn({ path: SCREENS });
  await open(page, textOf(scripOf(SHARE)));
  await page.getByText(bandOf(scripOf(SHARE)), { exact: true }).waitFor();
  await enter(page.getByLabel('Price', { exact: true }));
  await page.keyboard.type('9000');
  // Tapped straight from the field, so there is no quiet moment for the form's own warning; the
  // confirmation has to say it.
  await page.locator('.order-submit .main').tap();
  const outside = page.getByText(/^The price lies outside today's band: [\d,.]+ or less\.$/);
  await outside.waitFor();
  await page.locator('.modal').getByRole('button', { name: 'Back' }).tap();
  // An order at market has no price of its own, so the warning must be gone when he is asked
  // again.
  await button(page, 'Market').tap();
  await page.locator('.order-submit .main').tap();
  await page.getByText('At market', { exact: true }).waitFor();
  expect(await outside.count()).toBe(0);
});

test.each([320, 390])(
  'A price band in lakhs takes one line with the largest letters, also %i px wide',
  async (width) => {
    const page = await road.logIn({ path: SCREENS, width, height: 568 });
    await page.addStyleTag({ content: 'html { text-size-adjust: 200% !important }' });
    const scrip = scripOf({ ...KINDS['commodity'], symbol: 'SILVER' });
    await open(page, textOf(scrip));
    const band = page.getByText(bandOf(scrip), { exact: true });
    await band.waitFor();
    // Height divided by line height gives the number of lines: 30 px at a line height of 30 is
    // one, 60 px is two. The comparison below lets it stray from 1 by less than 0.05.
    const lines = (place: HTMLElement) =>
      place.clientHeight / Number.parseFloat(getComputedStyle(place).lineHeight);
    expect(await band.evaluate(lines)).toBeCloseTo(1, 1);
  },
);

/** At phone width, light and dark. */
test.each([false, true])('How order entry looks, dark: %s', async (dark) => {
  const mode = dark ? 'dark' : 'light';
  const page = await road.logIn({ path: SCREENS, dark });
  for (const [kind, wanted] of Object.entries(KINDS)) {
    await open(page, textOf(scripOf(wanted)));
    // Waits for a digit among the best prices, or the picture would show a form that still lacks
    // its quote.
    await expect.poll(() => page.locator('.order-best').textContent()).toMatch(/\d/);
    await picture(page, `order-${kind}-${mode}`);
    // Leaves the form between two kinds, so that the next one is opened afresh.
    await page.evaluate(() => window.openScreen('Main.MarketMain'));
  }
  await open(page, textOf(scripOf(SHARE)));
  await button(page, 'Bracket order').tap();
  const target = page.getByLabel('Profit order price', { exact: true });
  await expect.poll(() => target.inputValue()).not.toBe('');
  await page.getByLabel('SL price', { exact: true }).fill('2250');
  await target.scrollIntoViewIfNeeded();
  await picture(page, `order-bracket-${mode}`);
  await page.locator('.order-submit .main').tap();
  // The button is there before it can be used; waiting until it is enabled gives the picture its
  // final state.
  await button(page, 'Confirm buy').and(page.locator(':enabled')).waitFor();
  await picture(page, `order-confirmation-${mode}`);
  await button(page, 'Confirm buy').tap();
  await page.locator('.news').first().waitFor();
  await picture(page, `order-result-${mode}`);
});
