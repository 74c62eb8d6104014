/*
 * Checks the notices (.toast) that tell a client about trades, refusals, cancellations and letters
 * of the broker: in what order they come, when they wait, when they go, and that they cover
 * nothing he needs. The tests share one road with its practice broker, whose orders are reset
 * before each test. A typical test logs in, places orders that rest below the market, and then
 * makes news by trading, refusing or pushing a message. Two tools carry most checks: follow, which
 * gathers the notice texts in the order of reading, and isFree, which probes whether an element
 * can be touched. The dialogs and popups that notices must respect are opened through the tables
 * DIALOGS and READ.
 */
import type { Locator, Page } from 'playwright-core';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { clients } from '../../practice/clients';
import { orders } from '../../practice/services/orders';
import type { Scrip } from '../../practice/types';
import { openRoad, type View } from '../harness';
import { findScrip, placeOrder } from '../orders';
import { follow } from '../readings';
import { button, openRow, shown, submit } from '../ways';

const road = openRoad();
/**
 * A function, because the world is looked up when a test calls it and not while the module loads.
 */
const desk = () => orders(road.broker.world);
const share = (symbol: string) => findScrip(road.broker.world, { segment: 1, symbol });
/** Where nothing trades until a test wants it. */
const below = (scrip: Scrip) =>
  String(Math.floor((road.broker.world.quote(scrip).close * 0.95) / scrip.tick) * scrip.tick);

beforeEach(() => desk().reset());

const logIn = () => road.logIn({ path: '/tests/pages/screens.html' });
const notices = (page: Page) => page.locator('.toast').allTextContents();

/**
 * Gives the index of the first text with these words, or -1 where none has them. As -1 is less
 * than a real index, the words on the left of a comparison must have been waited for before.
 */
const placeOf = (words: string, read: readonly string[]) => read.findIndex((text) => text.includes(words));

test('Who buys in many parts reads how much of it he has, and at once that another order was refused', async () => {
  const page = await logIn();
  const { world } = road.broker;
  const gold = findScrip(world, { symbol: 'GOLD', instrument: 'FUTCOM' });
  // The 24 in field 12 is the number of lots that the notices count up to. The price from below
  // keeps the order open until the test trades at it.
  const order = await placeOrder(world, gold, { 12: '24', 14: below(gold), 368: 'M' });
  const trade = () => world.trade(gold, order.price, 1);
  // Sixteen trades of one lot give "16 of 24". The timer below adds one lot each half second, so
  // the remaining 8 take about four seconds, and the refusal has to be read within that time.
  for (let lot = 0; lot < 16; lot++) trade();
  await page.locator('.toast', { hasText: 'Bought 16 of 24 lots of GOLD' }).waitFor();
  // Must start before the refusal: the order of reading is compared at the end, when the earlier
  // notices may have gone.
  const read = await follow(page, '.toast');
  desk().treat({ refuse: 'Margin is short' });
  await placeOrder(world, share('OMEGABNK'));
  const trades = setInterval(trade, 500);
  // Stops the timer also when an expectation fails, or it would go on trading in the world of the
  // next test.
  onTestFinished(() => clearInterval(trades));
  const refusal = page.locator('.toast', {
    hasText: /^Rejected: Buy 10 OMEGABNK at [\d.,]+. Margin is short$/,
  });
  await refusal.waitFor();
  await road.picture(page, 'notices-parts');
  await expect.poll(read).toContainEqual(expect.stringContaining('Bought 24 lots of GOLD'));
  expect(placeOf('Rejected', await read())).toBeLessThan(placeOf('Bought 24 lots', await read()));
});

test('When the day ends, his open orders are told in three lines, and a lost stop loss by its name', async () => {
  const page = await logIn();
  const { world } = road.broker;
  const scrip = share('ABCIND');
  const open = [];
  // These 76 orders stay open because their price lies below the market. With the stop loss that
  // follows, 77 orders are cancelled.
  for (let order = 0; order < 76; order++) open.push(await placeOrder(world, scrip, { 14: below(scrip) }));
  const trigger = below(share('OMEGABNK'));
  const stop = await placeOrder(world, share('OMEGABNK'), { 11: '2', 72: '3', 14: trigger, 15: trigger });
  await page.waitForTimeout(500);
  const read = await follow(page, '.toast');
  // The stop loss is ended last and must still be read before the sum. The sum may name 70 to 79
  // orders, which leaves room for a few of the 77 to be told by themselves.
  for (const order of [...open, stop]) desk().end(order, 'CANCELLED');
  await page.locator('.toast', { hasText: 'Cancelled: Sell 10 OMEGABNK at' }).waitFor();
  await road.picture(page, 'notices-close');
  await page.locator('.toast', { hasText: /^7\d more orders were cancelled$/ }).waitFor();
  await road.picture(page, 'notices-close-sum');
  // Waits until the last notice has gone; read still knows the texts that were there.
  await expect.poll(() => notices(page)).toEqual([]);
  expect(placeOf('Sell 10 OMEGABNK', await read())).toBeLessThan(placeOf('more orders', await read()));
});

test('Long messages of the broker are read one at a time, and beside them what cannot wait', async () => {
  // The empty size stands for the road's usual view; the second round logs in again on a small
  // dark screen.
  for (const size of [{}, { width: 320, height: 568, dark: true }]) {
    const page = await road.logIn({ path: '/tests/pages/screens.html', ...size });
    const { world } = road.broker;
    // Two letters of more than a thousand characters arrive together, so the second has to wait
    // for the first.
    for (const subject of ['Margins', 'Holidays'])
      road.broker.push(`64=907|325=${subject}|19=${'Please read this before you trade. '.repeat(30)}The end`);
    const letters = page.locator('.toast', { hasText: 'Subject:' });
    await letters.waitFor();
    desk().treat({ refuse: 'Margin is short' });
    await placeOrder(world, share('OMEGABNK'));
    // long before the letter would go by itself
    await page.locator('.toast', { hasText: 'Margin is short' }).waitFor();
    // The locator asks for "Subject:", which leaves the refusal out. One match named Margins means
    // that Holidays still waits while the refusal already stands beside the first letter.
    expect(await letters.allTextContents()).toEqual([expect.stringContaining('Margins')]);
    const { y } = (await page.locator('.toasts').boundingBox())!;
    expect(y).toBeGreaterThan(0);
    const letter = (await letters.boundingBox())!.height;
    // A letter may take half of the screen at most: 284 px on the screen that is 568 px high.
    expect(letter).toBeLessThanOrEqual(page.viewportSize()!.height / 2);
    await road.picture(page, `notices-letter-${page.viewportSize()!.width}`);
    await road.checkAccess(page, 'letter');
    // The click puts the first letter away, and that lets the second one come.
    await letters.click();
    await letters.filter({ hasText: 'Holidays' }).waitFor();
  }
});

test('What the broker writes to a client is not read by the next one', async () => {
  const page = await logIn();
  road.broker.push(`64=907|325=Margins|19=${'Your account is short. '.repeat(30)}The end`);
  await page.locator('.toast', { hasText: 'Margins' }).waitFor();
  // The notice is still on the screen when he logs out. The limit of 15 seconds at the end is
  // shorter than the notice's own time, so one that merely ran out would come too late to pass.
  await page.evaluate(() => window.logOut());
  await page.getByRole('button', { name: 'Yes', exact: true }).tap();
  await page.getByText('You have successfully logout!').waitFor();
  // by itself it would go after half a minute
  await expect.poll(() => notices(page), { timeout: 15_000 }).toEqual([]);
});

/** Whether a finger reaches it wherever it is seen. */
const isFree = (places: Locator) =>
  places.evaluateAll(
    (all) =>
      all.length > 0 &&
      all.every((place) => {
        // Nine points are probed, at 10, 50 and 90 per cent of the width and of the height. A
        // button 100 px wide that begins at 20 is touched at 30, 70 and 110. Outside the viewport
        // elementFromPoint gives null, and contains(null) is false, so a place that is out of
        // sight is not free. A locator without a match is not free either.
        const { left, top, width, height } = place.getBoundingClientRect();
        const hits = [0.1, 0.5, 0.9].flatMap((x) =>
          [0.1, 0.5, 0.9].map((y) => document.elementFromPoint(left + x * width, top + y * height)),
        );
        // contains also accepts the place itself and what lies inside it, such as the text of a
        // button.
        return hits.every((hit) => place.contains(hit));
      }),
  );

const openScreen = (page: Page, name: string) => page.evaluate((to) => window.openScreen(to), `Main.${name}`);

/**
 * Each entry opens a dialog and names the button that leaves it and the one that acts. field names
 * an input to type in; the keyboard test skips an entry without it. The names go into a regular
 * expression between ^ and $, so they must be the whole accessible names.
 */
const DIALOGS: Record<string, { open(page: Page): Promise<void>; no: string; yes: string; field?: string }> =
  {
    'Add alert': {
      async open(page) {
        await openScreen(page, 'WatchList');
        await shown(page).getByRole('button', { name: 'ABCIND' }).first().tap();
        await button(page, 'Set an alert').tap();
      },
      no: 'Close',
      yes: 'Save',
      field: 'Remark',
    },
    'Position conversion': {
      async open(page) {
        await openScreen(page, 'NetPosition');
        // Finds the row by the position of 150 that holder() books, so this dialog needs a login
        // with that account.
        await shown(page).locator('.scrip', { hasText: '150 · now' }).locator('.scrip-line').tap();
        await button(shown(page), 'Convert').tap();
      },
      no: 'Cancel',
      yes: 'Convert',
      field: 'Quantity',
    },
    'Close all': {
      // void drops what closeAll returns. Were that a promise, evaluate would wait for it while
      // the dialog is still open.
      open: (page) => page.evaluate(() => void window.closeAll('ALL')),
      no: 'NO',
      yes: 'YES',
    },
  };

const dialog = (page: Page) => page.locator('.popup');

/** A client who keeps his shares to himself, with a position. */
function holder() {
  const { world } = road.broker;
  const { account, depository } = clients(world).get('CDSL08')!;
  const books = desk().books(account);
  // The account outlives a single test. Without this a second call could add its 150 to the 150
  // already booked, and the row would no longer be found by that number.
  books.clear();
  books.hold(share('ABCIND'), 40, { place: depository });
  const future = findScrip(world, { segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' });
  books.positions.of(future, 'M').book('B', 150, world.quote(future).last);
  return account;
}

test.each([
  { width: 360, height: 640 },
  { width: 320, height: 568, dark: true },
])('Buttons stay in sight and take the tap while trades are told: %o', async (size) => {
  const { world } = road.broker;
  const page = await road.logIn({ path: '/tests/pages/screens.html', ...size }, holder());
  const gold = findScrip(world, { symbol: 'GOLD', instrument: 'FUTCOM' });
  const order = await placeOrder(world, gold, { 12: '24', 14: below(gold), 368: 'M' });
  // Counts what has been bought so far, and must keep step with the trades, as the expected text
  // is made from it. The eight calls of trade() below lead from 1 to 9 of 24, so the order stays
  // open to the end.
  let lots = 1;
  world.trade(gold, order.price, lots);
  await page.locator('.toast').waitFor();
  // Trades at once but hands back a locator without waiting for it. The caller decides when the
  // notice has to be there: after the dialog has closed, or right away.
  const trade = () => {
    world.trade(gold, order.price, 1);
    return page.locator('.toast', { hasText: `Bought ${++lots} of 24 lots of GOLD` });
  };

  for (const [name, { open, no, yes }] of Object.entries(DIALOGS)) {
    await open(page);
    const buttons = dialog(page).getByRole('button', { name: new RegExp(`^(${no}|${yes})$`) });
    await expect.poll(() => isFree(buttons)).toBe(true);
    // The trade happens while the dialog is open. One second later no notice may stand there, and
    // once the dialog is left the same news must still come: it is put off, not lost.
    const news = trade();
    // by then it would stand there
    await page.waitForTimeout(1000);
    expect(await notices(page)).toEqual([]);
    await road.picture(page, `notices-${name}-${size.width}`);
    await button(dialog(page), no).tap();
    await news.waitFor();
  }

  await openRow(page, 'Watch lists', 'OMEGABNK', 'Buy');
  const price = shown(page).getByRole('textbox', { name: 'Price', exact: true });
  await price.tap();
  // what a keyboard leaves
  await page.setViewportSize({ width: size.width, height: 300 });
  // With 300 px of height left, the notice must find a place that leaves the price field
  // touchable.
  await trade().waitFor();
  await expect.poll(() => isFree(price)).toBe(true);
  await road.picture(page, `notices-typing-${size.width}`);
  await page.setViewportSize(size);
  await submit(page);
  await expect.poll(() => isFree(button(page, 'Confirm buy'))).toBe(true);
  // he may decide otherwise when he reads it
  await trade().waitFor();
  // Asked once, without polling: the poll above has let the confirmation settle, and the notice
  // that has just come may not cover the button even for a moment.
  expect(await isFree(button(page, 'Confirm buy'))).toBe(true);
  await road.picture(page, `notices-confirm-${size.width}`);
  await button(page.locator('.layer'), 'Back').tap();

  for (const [name, main] of [
    ['FundsView', 'Transfer funds'],
    ['eDISAuthentication', /^Authenticate 1$/],
    ['Preferences', 'Save'],
  ] as const) {
    await openScreen(page, name);
    await button(shown(page), main).waitFor();
    await trade().waitFor();
    // The screen's name goes along as the message of the expectation, so a failure tells which of
    // the three it was.
    expect(await isFree(button(shown(page), main)), name).toBe(true);
    await road.picture(page, `notices-${name}-${size.width}`);
  }
});

test('Buttons that come under a notice stay free, also those of the page beside it', async () => {
  // With this error the screen shows "Try again" in place of its form. Save therefore appears
  // later, beneath a notice that is already standing; speakAgain() ends the error.
  const speakAgain = road.broker.behave('GetUserPreferencesForApp', { answer: 'error' });
  const page = await road.logIn({ path: '/tests/pages/screens.html', width: 360, height: 640 });
  await openScreen(page, 'Preferences');
  await button(shown(page), 'Try again').waitFor();
  road.broker.push(`64=907|325=Margins|19=${'Your account is short. '.repeat(30)}The end`);
  await page.locator('.toast', { hasText: 'Margins' }).waitFor();
  speakAgain();
  await button(shown(page), 'Try again').tap();
  const save = button(shown(page), 'Save');
  await expect.poll(() => isFree(save)).toBe(true);
  await page.getByRole('tab', { name: 'Information' }).tap();
  // a finger that comes sooner was on its way to what lies below
  await page.waitForTimeout(500);
  await page.locator('.toast').tap();
  // This letter comes while the Information tab is open. Back on General, Save must be free
  // although it was not in view when the notice took its place.
  road.broker.push(`64=907|325=Holidays|19=${'The market is closed. '.repeat(30)}The end`);
  await page.locator('.toast', { hasText: 'Holidays' }).waitFor();
  await page.getByRole('tab', { name: 'General' }).tap();
  await expect.poll(() => isFree(save)).toBe(true);
  expect(await notices(page)).toEqual([expect.stringContaining('Holidays')]);
  await page.setViewportSize({ width: 568, height: 320 });
  const order = await placeOrder(road.broker.world, share('ABCIND'), { 14: below(share('ABCIND')) });
  road.broker.world.trade(order.scrip, order.price, 1);
  await page.locator('.toast').nth(1).waitFor();
  // isFree looks at both notices, so this also shows that neither lies on the other in the low,
  // wide window.
  expect(await isFree(page.locator('.toast'))).toBe(true);
});

test.each([100, 200])(
  'Who searches with the keyboard open sees what he types, and all notices below it, with letters of %i %',
  async (percent) => {
    const page = await road.logIn({ path: '/tests/pages/screens.html', width: 320, height: 568 });
    await openScreen(page, 'SymbolLookUp');
    await page.addStyleTag({ content: `html { text-size-adjust: ${percent}% !important }` });
    const field = shown(page).getByLabel('Symbol or company');
    await field.tap();
    await page.setViewportSize({ width: 320, height: 300 });
    road.broker.push(`64=907|325=Margins|19=${'Your account is short. '.repeat(30)}The end`);
    await page.locator('.toast', { hasText: 'Margins' }).waitFor();
    desk().treat({ refuse: 'Margin is short' });
    await placeOrder(road.broker.world, share('OMEGABNK'));
    await page.locator('.toast', { hasText: 'Margin is short' }).waitFor();
    // long before one of them goes
    const areFree = () => isFree(field.or(page.locator('.toast')));
    // or() joins the field and both notices into one set. It passes when none of the three covers
    // another and none reaches out of the 300 px that the keyboard leaves.
    await expect.poll(areFree, { timeout: 2000 }).toBe(true);
    expect(await notices(page)).toHaveLength(2);
    await road.picture(page, `notices-search-${percent}`);
    await page.waitForTimeout(500);
    await page.locator('.toast', { hasText: 'Margin is short' }).tap();
    await expect.poll(() => notices(page)).toHaveLength(1);
    // Putting a notice away must not take the focus from the field, since on a phone the keyboard
    // would close with it.
    expect(await field.evaluate((input) => input === document.activeElement)).toBe(true);
  },
);

/**
 * Ways to a popup that is read rather than answered. The keys are also the words in the titles of
 * the tests that use them.
 */
const READ: Record<string, (page: Page) => Promise<void>> = {
  async 'the market depth'(page) {
    await openScreen(page, 'WatchList');
    await shown(page).getByRole('button', { name: 'ABCIND' }).first().tap();
    await button(page, 'Depth').tap();
  },
  async "an order's activity"(page) {
    await openScreen(page, 'MOrderBook');
    // Takes the first line of the order book, so the test has to place an order before it calls
    // this.
    await shown(page).locator('.scrip-line').first().tap();
    await button(shown(page), 'Activity').tap();
  },
};

test.each([
  ['the market depth', 100],
  ['the market depth', 200],
  ["an order's activity", 200],
])(
  'Who watches %s hears at once what becomes of his orders, and nothing lies on it, with letters of %i %',
  async (what, percent) => {
    const { world } = road.broker;
    const view: View = { path: '/tests/pages/screens.html', width: 320, height: 568, dark: percent === 200 };
    const page = await road.logIn(view);
    await page.addStyleTag({ content: `html { text-size-adjust: ${percent}% !important }` });
    const { tick } = share('OMEGABNK');
    // One per cent below the last price, rounded down to a whole tick: a last price of 100003 with
    // a tick of 5 gives 99002.97 and then 99000. The stop therefore rests until the test trades at
    // that price.
    const trigger = String(Math.floor((world.quote(share('OMEGABNK')).last * 0.99) / tick) * tick);
    const stop = await placeOrder(world, share('OMEGABNK'), { 11: '2', 72: '3', 14: trigger, 15: trigger });
    const order = await placeOrder(world, share('ABCIND'), { 14: below(share('ABCIND')) });
    await READ[what]!(page);
    await dialog(page).waitFor();
    // Measures the popup's place and height in the layout. Notices may come and go beside it, but
    // both numbers must be the same at the end as before the first trade.
    const place = () => dialog(page).evaluate((popup: HTMLElement) => [popup.offsetTop, popup.offsetHeight]);
    const before = await place();
    world.trade(order.scrip, order.price, 10);
    await page.locator('.toast', { hasText: 'ABCIND' }).waitFor();
    await expect.poll(() => isFree(dialog(page)), { timeout: 1500 }).toBe(true);
    await road.picture(page, `notices-reading-${what}-${percent}`);
    world.trade(stop.scrip, stop.price, 1);
    await page.locator('.toast', { hasText: /triggered.*OMEGABNK/ }).waitFor();
    // Waits until the notices have gone, so the last measure shows whether the popup stayed put
    // over their whole life.
    await expect.poll(() => notices(page)).toEqual([]);
    expect(await place()).toEqual(before);
  },
);

test('Whose tap comes too late for a notice goes on watching the market depth', async () => {
  const page = await logIn();
  const order = await placeOrder(road.broker.world, share('OMEGABNK'), { 14: below(share('OMEGABNK')) });
  await READ['the market depth']!(page);
  await dialog(page).waitFor();
  road.broker.world.trade(order.scrip, order.price, 10);
  await page.locator('.toast').waitFor();
  // Runs as one script in the page, because a round trip to the test would take longer than the
  // moment in question. The observer wakes when the list of notices changes, and the click falls
  // on the shade behind the dialog right after that.
  await page.evaluate(async () => {
    const notices = document.querySelector('.toasts')!;
    await new Promise((gone) => new MutationObserver(gone).observe(notices, { childList: true }));
    document.querySelector<HTMLElement>('.layer.shade')!.click();
  });
  expect(await dialog(page).count()).toBe(1);
  await page.waitForTimeout(500);
  // The same click half a second later does close the dialog. It shows that the first one was
  // passed over for its timing, and not because the shade takes no clicks.
  await page.evaluate(() => document.querySelector<HTMLElement>('.layer.shade')!.click());
  expect(await dialog(page).count()).toBe(0);
});

test('What answers a tap in a dialog is read at once, beside its buttons', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html', width: 360, height: 640 });
  await DIALOGS['Add alert']!.open(page);
  await dialog(page).getByRole('textbox', { name: 'Value' }).fill('9999');
  // Loses one answer, which makes the tap on Save end in "No answer"; times: 1 leaves later
  // requests alone.
  road.broker.behave('GetBhavCopyData', { answer: 'lost', times: 1 });
  await button(dialog(page), 'Save').tap();
  await page.locator('.toast', { hasText: 'No answer' }).waitFor();
  await button(dialog(page), 'Save').waitFor();
  expect(await isFree(button(dialog(page), 'Save'))).toBe(true);
  expect(await notices(page)).toHaveLength(1);
  await road.picture(page, 'notices-answer');
});

test.each([100, 200])(
  'A field that is used and the buttons below it are seen while the keyboard is open, with letters of %i %',
  async (percent) => {
    const view: View = { path: '/tests/pages/screens.html', width: 320, height: 568 };
    // The iOS phone is needed for the calls that hasDone reads, and the holder's account for the
    // position that can be converted.
    const page = await road.logIn({ ...view, phone: { platform: 'ios' } }, holder());
    // the key of an iPhone that closes its number keyboard
    const hasDone = () =>
      page.evaluate(
        () => window.phone.calls.findLast(([, method]) => method === 'setAccessoryBarVisible')?.[2],
      );
    await page.evaluate(
      (size) => document.documentElement.style.setProperty('text-size-adjust', size, 'important'),
      `${percent}%`,
    );
    for (const [name, { open, no, yes, field }] of Object.entries(DIALOGS)) {
      if (!field) continue;
      await open(page);
      // hasDone looks at the last call that set the bar. It must be true while a dialog with a
      // number field is open and false again after it has closed, so opening and leaving are both
      // checked.
      await expect.poll(hasDone, { message: name }).toEqual({ isVisible: true });
      const input = dialog(page).getByRole('textbox', { name: field });
      const buttons = dialog(page).getByRole('button', { name: new RegExp(`^(${no}|${yes})$`) });
      await expect.poll(() => isFree(buttons)).toBe(true);
      await input.tap();
      await page.setViewportSize({ width: 320, height: 300 });
      // The field and both buttons must fit together into the 300 px above the keyboard, at double
      // letter size too.
      await expect.poll(() => isFree(input.or(buttons))).toBe(true);
      await road.picture(page, `dialog-typing-${name}-${percent}`);
      await page.setViewportSize({ width: 320, height: 568 });
      await button(dialog(page), no).tap();
      await expect.poll(hasDone).toEqual({ isVisible: false });
    }
  },
);
