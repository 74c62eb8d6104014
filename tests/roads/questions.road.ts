/*
 * Taps twice on one spot of a phone-sized page, to open a question and again 100 to 850 ms later,
 * and checks that the second tap neither answers nor closes it. A table of ways tells what the
 * practice broker must hold first, which steps lead to the opening button and which answer says
 * yes. One test runs through it, trying three pairs of pause and screen size per way and judging
 * by the moves that the broker has received. Since the ways share one world, it is put back before
 * a test begins. A last test looks for the question on an enlarged page.
 */
import type { Locator, Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { clients } from '../../practice/clients';
import { setMarketState } from '../../practice/services/market';
import { orders } from '../../practice/services/orders';
import { methods as plans } from '../../practice/services/plans';
import { dayMonthYear } from '../../practice/time';
import type { Call, Fields, Scrip } from '../../practice/types';
import { openRoad } from '../harness';
import { findScrip, orderText, placeOrder } from '../orders';
import { isMove } from '../walk/confirmed';
import { button, fillPlan, SHARE } from '../ways';

/** Nobody has read a question when his second tap comes, wherever its buttons happen to stand on his phone. */

const road = openRoad();
const FUTURE = { segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' };
/** The first one is a small phone, and slow. */
const SIZES = [
  [360, 640],
  [384, 854],
  [390, 844],
  [393, 852],
  [412, 915],
  [414, 896],
  [430, 932],
] as const;
/** Each way takes three in a row: as the sizes are seven, each pair of both comes up once in 63 tries. */
const PAUSES = [100, 400, 700, 200, 500, 800, 300, 600, 850];
const TRIES = 3;
/** From then on a tap is an answer; a busy machine may come to it later than it was meant. */
const ANSWERS_MS = 900;

/**
 * A function, so that the world is looked up at the moment of use and not while the module loads.
 */
const desk = () => orders(road.broker.world);
const scripOf = (wanted: Partial<Scrip>) => findScrip(road.broker.world, wanted);
const accountOf = (userId: string) => clients(road.broker.world).get(userId)!.account;
const screen = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([inert])`);
/**
 * The function run in the page takes a single argument, so state and parameter travel in one
 * array.
 */
const open = (page: Page, name: string, parameter?: string) =>
  page.evaluate(([state, given]) => window.openScreen(state!, given), [`Main.${name}`, parameter]);

/** By now the page of the road before has gone. At its end an order may still be leaving, where a late tap was an answer. */
beforeEach(() => {
  desk().reset();
  setMarketState(road.broker.world, SHARE.segment, '1');
  // Cutting the length to zero empties the very array that the books keep, instead of putting a
  // new one beside it.
  desk().books(accountOf('ASHA01')).positions.all.length = 0;
});

interface Way {
  /**
   * The account that logs in; ASHA01 where none is given.
   */
  client?: string;
  /**
   * Runs once, after the login and before the first try, so it may rely on a session, as savePlan
   * does.
   */
  prepare?: () => unknown;
  /** Leads to the button that opens the question. */
  come: (page: Page) => Promise<Locator>;
  /** What says yes to it. */
  yes: string;
  /**
   * Closes the question without an answer, so that the next try can begin. Escape is pressed where
   * this is not given.
   */
  leave?: (page: Page) => Promise<unknown>;
}

/** As if he had bought it an hour ago, with so many percent of gain. */
function hold(wanted: Partial<Scrip>, quantity: number, percent = 0): void {
  const scrip = scripOf(wanted);
  // A gain means that he paid less than the last price: from a last of 10000, a percent of 20
  // books 8000, and -20 books 12000.
  const paid = Math.round(road.broker.world.quote(scrip).last * (1 - percent / 100));
  desk().books(accountOf('ASHA01')).positions.of(scrip, 'M').book('B', quantity, paid);
}

/** So far from the price of now that it waits. */
function wait(wanted: Partial<Scrip>, given: Fields = {}) {
  const scrip = scripOf(wanted);
  const { last } = road.broker.world.quote(scrip);
  // Sixty ticks away: above the last price if field 11 is '2', otherwise below it. With a last of
  // 100000 and a tick of 5 that makes 100300 or 99700.
  const price = last + (given['11'] === '2' ? 60 : -60) * scrip.tick;
  // What is given is spread last, so a field 14 in it would replace the price reckoned here.
  return placeOrder(road.broker.world, scrip, { 14: String(price), ...given });
}

/** Its first leg has traded. */
async function holdBracket(): Promise<void> {
  const { world } = road.broker;
  const { last } = world.quote(scripOf(SHARE));
  const legs = { 491: '0', 492: String(last - 20_000), 493: String(last), 498: '4' };
  const order = await wait(SHARE, { 368: 'B', 12: '100', ...legs });
  // The order waits 60 ticks below the last price until this trade, at its own price and for its
  // whole 100, reaches it. The screen is opened after the status has become EXECUTED.
  world.trade(order.scrip, order.price, 100);
  await expect.poll(() => order.status).toBe('EXECUTED');
}

/**
 * Returns the button without tapping it, for the caller to tap or to hand on as the opener. A row
 * whose actions already show is not tapped first.
 */
async function inRow(page: Page, name: string, tap: string): Promise<Locator> {
  await open(page, name);
  const row = screen(page, name).locator('.scrip:visible').first();
  await row.waitFor();
  if (!(await row.locator('.actions').first().isVisible())) await row.locator('.scrip-line').tap();
  return button(row, tap);
}

/**
 * Matches the button while it is enabled, so whoever taps it waits until the form can be
 * submitted.
 */
const submitOf = (page: Page, name = 'OrderEntry') =>
  screen(page, name).locator('.order-submit .main:enabled');

async function newOrder(page: Page, BuySell: string): Promise<Locator> {
  await open(page, 'OrderEntry', orderText(road.broker.world, scripOf(SHARE), { BuySell, Qty: '10' }));
  await screen(page, 'OrderEntry').getByLabel('Quantity', { exact: true }).fill('10');
  return submitOf(page);
}

/**
 * Makes the ways that start from the portfolio. They differ in the button and in the gain of the
 * position, which decides whether it is a profitable or a losing one.
 */
const closing = (name: string, percent = 0): Way => ({
  prepare: () => hold(FUTURE, 150, percent),
  come: async (page) => {
    await open(page, 'MyPortfolio');
    return button(page, name);
  },
  yes: 'YES',
});

async function pick(page: Page, list: string, name: string): Promise<void> {
  // The name of the button goes on behind the colon with what is chosen at the moment, so its
  // beginning alone is matched.
  await button(page, RegExp(`^${list}:`)).tap();
  await page.getByRole('option', { name, exact: true }).tap();
}

/**
 * Returns the field and not a button: the callers still have to choose a bank or a purpose, and
 * fill in the amount after that.
 */
async function transfer(page: Page, tab: string): Promise<Locator> {
  await open(page, 'FundsView');
  await button(screen(page, 'FundsView'), 'Transfer funds').tap();
  await page.getByRole('tab', { name: tab }).tap();
  return page.locator('.slide:not([inert])').getByLabel('Amount in rupees');
}

const PLAN = { 1: 'NSEEQ', 21001: '1', 21004: '1', 21005: '3', 21006: '0', 21007: '1', 21009: '10' };

/** It has not begun, and can be changed. */
function savePlan(): void {
  const { world } = road.broker;
  // The last session in the world is the one the plan is saved under, so somebody must have logged
  // in before this runs.
  const session = [...world.sessions].at(-1)!;
  // Three days of 86,400,000 ms ahead on the broker's clock, which need not agree with that of the
  // machine.
  const begins = dayMonthYear(world.now() + 3 * 86_400_000);
  const fields: Fields = { ...PLAN, 7: scripOf(SHARE).token, 21008: begins };
  // Calls the handler of the service directly, with no request from the page. The cast lets a call
  // pass that has just these four parts.
  plans['EQSIPJSONWCF.svc/SaveEQSIPOrderDetails']!({
    text: '',
    fields,
    world,
    session,
  } as Partial<Call> as Call);
}

/**
 * The question about a plan has a Back button in the footer. Waiting for Submit makes sure that
 * the next try finds its opener again.
 */
async function stepBack(page: Page): Promise<void> {
  await button(page.locator('ion-footer'), 'Back').tap();
  await button(page, 'Submit').waitFor();
}

const WAYS: Record<string, Way> = {
  Buy: { come: (page) => newOrder(page, 'BUY'), yes: 'Confirm buy' },
  Sell: { come: (page) => newOrder(page, 'SELL'), yes: 'Confirm sell' },
  'Buy while the market is closed': {
    // Holds for this test alone, as beforeEach sets the state to '1' again before the next.
    prepare: () => setMarketState(road.broker.world, SHARE.segment, '5'),
    come: (page) => newOrder(page, 'BUY'),
    yes: 'Yes',
  },
  'Sell what the depository keeps': {
    client: 'CDSL08',
    prepare: () => {
      const books = desk().books(accountOf('CDSL08'));
      // beforeEach empties the positions of ASHA01 and not of this account, so its books are
      // cleared here.
      books.clear();
      books.hold(scripOf(SHARE), 40);
    },
    come: (page) => newOrder(page, 'SELL'),
    yes: 'Authenticate 1',
  },
  'Change an order': {
    prepare: () => wait(SHARE),
    come: async (page) => {
      await (await inRow(page, 'MOrderBook', 'Modify')).tap();
      await button(page, 'More quantity').tap();
      return submitOf(page);
    },
    yes: 'Confirm change',
  },
  'Cancel an order': {
    prepare: () => wait(SHARE),
    come: (page) => inRow(page, 'MOrderBook', 'Cancel'),
    yes: 'Yes',
  },
  'Withdraw an order that stands for days': {
    prepare: () => wait(SHARE, { 16: '11', 21: '5' }),
    come: (page) => inRow(page, 'GTDOrderBook', 'Withdraw'),
    yes: 'Yes',
  },
  'Leave a bracket order': {
    prepare: holdBracket,
    come: (page) => inRow(page, 'MOrderBook', 'Exit'),
    yes: 'Yes',
  },
  'Convert a bracket order': {
    prepare: holdBracket,
    come: (page) => inRow(page, 'MOrderBook', 'Convert'),
    yes: 'Yes',
  },
  'Close a position': {
    prepare: () => hold(FUTURE, 150),
    come: async (page) => {
      await (await inRow(page, 'NetPosition', 'Square off')).tap();
      return submitOf(page);
    },
    yes: 'Confirm sell',
  },
  'Close a position on two exchanges': {
    prepare: () => {
      hold(SHARE, 60);
      // The same symbol in a second segment: squaring off then leads to BulkOrderEntry and not to
      // OrderEntry.
      hold({ ...SHARE, segment: 3 }, 40);
    },
    come: async (page) => {
      await (await inRow(page, 'NetPosition', 'Square off')).tap();
      return submitOf(page, 'BulkOrderEntry');
    },
    yes: 'Yes',
  },
  'Close all': closing('Close all'),
  'Close profitable': closing('Close profitable', 20),
  'Close losing': closing('Close losing', -20),
  'Convert a position': {
    prepare: () => hold(FUTURE, 150),
    come: (page) => inRow(page, 'NetPosition', 'Convert'),
    yes: 'Convert',
  },
  'Convert what an order is to close': {
    prepare: async () => {
      hold(FUTURE, 150);
      // An order over the whole 150 already waits, so the Convert of the row opens a dialog first,
      // and the Convert in that dialog is what opens the question.
      await wait(FUTURE, { 11: '2', 12: '150', 368: 'M' });
    },
    come: async (page) => {
      await (await inRow(page, 'NetPosition', 'Convert')).tap();
      return button(page.getByRole('dialog', { name: 'Position conversion' }), 'Convert');
    },
    yes: 'Yes',
  },
  'Submit a plan': {
    come: async (page) => {
      await open(page, 'SystematicOrderEntry');
      return fillPlan(page);
    },
    yes: 'Confirm',
    leave: stepBack,
  },
  'Change a plan': {
    prepare: savePlan,
    come: async (page) => {
      // Opens the plan by its id, so the one that savePlan has stored must bear it.
      await open(page, 'SysOBModification', 'P1001');
      return button(page, 'Submit');
    },
    yes: 'Confirm',
    leave: stepBack,
  },
  'Add money by direct debit': {
    come: async (page) => {
      const amount = await transfer(page, 'To Morvane account');
      await pick(page, 'Bank', 'Bank of Baroda');
      await button(page, 'Bank account: •••• 2345').waitFor();
      await amount.fill('250');
      return button(page, 'Add money');
    },
    yes: 'Yes',
  },
  'Withdraw money': {
    come: async (page) => {
      const amount = await transfer(page, 'Fund withdrawal');
      await button(page, 'Withdraw funds').tap();
      await pick(page, 'Withdraw from', 'Trading');
      await button(page, 'Bank account: •••• 5678').last().waitFor();
      await amount.fill('100');
      return button(page, 'Withdraw money');
    },
    yes: 'Yes',
  },
};

/** When the page heard of it, on its own clock: never, where a button is off that still stands there. */
async function tapAt(page: Page, x: number, y: number): Promise<number> {
  // Taken before the tap, to tell this tap from an earlier one that the page still remembers.
  const since = await page.evaluate(() => performance.now());
  await page.touchscreen.tap(x, y);
  // If no tap is heard within five seconds this gives NaN, and so does a difference reckoned with
  // it. NaN is not greater than ANSWERS_MS, so the test goes on to check that the question still
  // stands.
  return page
    .waitForFunction(
      (start) => {
        // False until a later tap is noted, and then its time, which ends the wait and becomes the
        // result.
        const at = window.finger.lastTapAt;
        return at > start && at;
      },
      since,
      { timeout: 5000 },
    )
    .then((heard) => heard.jsonValue() as Promise<number>)
    .catch(() => Number.NaN);
}

test.each(Object.entries(WAYS))('%s: two taps are no answer', async (name, way) => {
  const { client = 'ASHA01', prepare, come, yes } = way;
  const leave = way.leave ?? ((page) => page.keyboard.press('Escape'));
  const page = await road.logIn({ path: '/tests/pages/screens.html' }, accountOf(client));
  const processor = await page.context().newCDPSession(page);
  await prepare?.();
  // The third way begins at try 6: pauses of 300, 600 and 850 ms, at widths of 430, 360 and 384. A
  // new way put in between shifts the pairs of those behind it.
  const first = Object.keys(WAYS).indexOf(name) * TRIES;
  let opener: Locator | undefined;
  for (let at = first; at < first + TRIES; at++) {
    const pause = PAUSES[at % PAUSES.length]!;
    const [width, height] = SIZES[at % SIZES.length]!;
    await page.setViewportSize({ width, height });
    // Closing the question often leaves its button in view; the way there is gone again if it does
    // not.
    if (!(await opener?.isVisible())) opener = await come(page);
    // A trial waits until the button is visible, at rest, enabled and not covered, but does not
    // click. The box measured below is then the place where the taps land.
    await opener!.click({ trial: true });
    // Set anew in each try, so that the slowness of the smallest phone ends with the try after it.
    await processor.send('Emulation.setCPUThrottlingRate', { rate: width === SIZES[0][0] ? 4 : 1 });
    // Marks where this try begins in the broker's log; what came earlier is cut off below.
    const before = road.broker.received().filter(isMove).length;
    const box = (await opener!.boundingBox())!;
    const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
    const opened = await tapAt(page, x, y);
    await page.waitForTimeout(pause);
    const apart = Math.round((await tapAt(page, x, y)) - opened);
    // Such a late tap may have said yes, so the tries that remain are given up: the books may have
    // changed under them.
    if (apart > ANSWERS_MS) {
      // it was an answer: the broker's log follows what a depository is asked
      await Promise.all((await page.requests()).map((request) => request.response()));
      expect(road.takeErrors().filter((line) => !line.includes('EDIS Req'))).toEqual([]);
      break;
    }
    const told = `${name}, ${apart} ms apart at ${width}x${height}`;
    // what opens a question may be called like its answer
    const answer = page.getByRole('button', { name: yes, exact: true }).and(page.locator(':not(.scrip *)'));
    await expect.poll(() => answer.last().isVisible(), { message: told }).toBe(true);
    expect(road.broker.received().filter(isMove).slice(before), told).toEqual([]);
    await leave(page);
  }
});

test('Who has enlarged the page with two fingers sees the question', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  hold(FUTURE, 150, -20);
  await open(page, 'MyPortfolio');
  const opener = button(page, 'Close losing').first();
  await opener.waitFor();
  const fingers = await page.context().newCDPSession(page);
  // Enlarges around the lower left corner, so that the middle of the page falls outside what is
  // seen.
  await fingers.send('Input.synthesizePinchGesture', { x: 1, y: 843, scaleFactor: 2.5 });
  expect(await page.evaluate(() => visualViewport!.scale)).toBeGreaterThan(2);
  // Sent to the element itself, as the button need not lie within the enlarged part.
  await opener.dispatchEvent('click');
  const question = page.getByRole('alertdialog', { name: /^Are you sure/ });
  await question.waitFor();
  const middle = () =>
    question.evaluate((element) => {
      const { offsetLeft, offsetTop, width, height } = visualViewport!;
      const box = element.getBoundingClientRect();
      // The box is measured from the layout viewport, so the offset of the visible part is taken
      // off. At scale 2.5 a page 390 wide shows 156: with no offset, a middle at 195 would be out
      // of sight.
      const [x, y] = [(box.left + box.right) / 2 - offsetLeft, (box.top + box.bottom) / 2 - offsetTop];
      return x > 0 && x < width && y > 0 && y < height;
    });
  await expect.poll(middle).toBe(true);

  // of one that is larger than what he sees: its beginning
  await page.keyboard.press('Escape');
  await (await newOrder(page, 'BUY')).dispatchEvent('click');
  const heading = page.getByRole('dialog').getByText('Confirm your order');
  const isRead = () =>
    heading.evaluate((element) => {
      const { offsetLeft, offsetTop, height } = visualViewport!;
      const { left, top, bottom } = element.getBoundingClientRect();
      // The right edge is not asked for, since the dialog may be wider than the visible part.
      return left >= offsetLeft && top >= offsetTop && bottom <= offsetTop + height;
    });
  await expect.poll(isRead).toBe(true);
});
