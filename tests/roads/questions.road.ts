import type { Locator, Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { findScrip, orderText, placeOrder } from '../orders';

/** Nobody has read a question when his second tap comes, wherever its buttons happen to stand on his phone. */

const road = openRoad();
const SIZES = [
  [384, 854],
  [390, 844],
  [393, 852],
  [412, 915],
  [414, 896],
  [430, 932],
] as const;
const PAUSES = [100, 200, 300, 400, 500, 600, 700, 800, 850];
/** From then on a tap is an answer; a busy machine may come to it later than it was meant. */
const ANSWERS_MS = 900;

const desk = () => orders(road.broker.world);
const share = () => findScrip(road.broker.world, { segment: 1, symbol: 'ABCIND' });
const future = () => findScrip(road.broker.world, { segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' });
const button = (place: Page | Locator, name: string | RegExp) =>
  place.getByRole('button', { name, exact: true });
const screen = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([inert])`);
const open = (page: Page, name: string, parameter?: string) =>
  page.evaluate(([state, given]) => window.openScreen(state!, given), [`Main.${name}`, parameter]);

afterEach(() => desk().reset());

/** Whatever reached the broker and changes something there. */
const moved = () => [
  ...desk().orders.map(({ clientNumber, status }) => `${clientNumber} ${status}`),
  ...['SaveEQSIPOrderDetails', 'FundTransfer', 'PayOutRequest'].flatMap((name) => road.broker.received(name)),
];

/** When the page heard of it, on its own clock. */
async function tapAt(page: Page, x: number, y: number): Promise<number> {
  await page.touchscreen.tap(x, y);
  return page.evaluate(() => window.lastTap!.at);
}

interface Way {
  prepare?: () => unknown;
  /** Leads to the button that opens the question. */
  come: (page: Page) => Promise<Locator>;
  leave: (page: Page) => Promise<void>;
}

const refuse = (page: Page) => button(page.locator('.layers'), /^(No|NO|Cancel|Back)$/).tap();

async function rowOf(page: Page, state: string): Promise<Locator> {
  const row = screen(page, state).locator('.scrip:visible').first();
  const actions = row.locator('.actions:visible');
  await row.waitFor();
  if ((await actions.count()) === 0) await row.locator('.scrip-line').tap();
  return row;
}

const holdLoss = () =>
  desk()
    .books(road.broker.world.accounts[0]!)
    .positions.of(future(), 'M')
    .book('B', 150, Math.round(road.broker.world.quote(future()).last * 1.2));

const WAYS: Record<string, Way> = {
  'Close losing': {
    prepare: holdLoss,
    come: async (page) => {
      await open(page, 'MyPortfolio');
      return button(page, 'Close losing').first();
    },
    leave: refuse,
  },
  'Convert a position': {
    prepare: holdLoss,
    come: async (page) => {
      await open(page, 'NetPosition');
      return button(await rowOf(page, 'NetPosition'), 'Convert');
    },
    leave: refuse,
  },
  'Cancel an order': {
    prepare: () =>
      placeOrder(road.broker.world, share(), { 14: String(road.broker.world.quote(share()).last - 1000) }),
    come: async (page) => {
      await open(page, 'MOrderBook');
      return button(await rowOf(page, 'MOrderBook'), 'Cancel');
    },
    leave: refuse,
  },
  'Buy a share': {
    come: async (page) => {
      const form = screen(page, 'OrderEntry');
      if ((await form.count()) === 0)
        await open(page, 'OrderEntry', orderText(road.broker.world, share(), { Qty: '10' }));
      return form.locator('.order-submit .main').and(page.locator(':enabled'));
    },
    leave: refuse,
  },
  'Submit a plan': {
    come: async (page) => {
      await open(page, 'SystematicOrderEntry');
      await page.getByRole('textbox', { name: 'Scrip' }).fill('ABC');
      await page
        .getByRole('option', { name: /^ABCIND:EQ/ })
        .first()
        .tap();
      await page.getByRole('textbox', { name: /Quantity|Value/ }).fill('10');
      await button(page, 'Next').tap();
      return button(page, 'Submit');
    },
    leave: async (page) => {
      await open(page, 'MarketMain');
    },
  },
};

test.each(Object.entries(WAYS))('%s: two taps are no answer', async (name, { prepare, come, leave }) => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  await prepare?.();
  for (const [at, pause] of PAUSES.entries()) {
    const [width, height] = SIZES[at % SIZES.length]!;
    await page.setViewportSize({ width, height });
    const opener = await come(page);
    await opener.waitFor();
    await page.waitForTimeout(350);
    const before = moved();
    const { x, y, width: w, height: h } = (await opener.boundingBox())!;
    const [left, top] = [x + w / 2, y + h / 2];
    const first = await tapAt(page, left, top);
    await page.waitForTimeout(pause);
    const second = await tapAt(page, left, top);
    if (second - first > ANSWERS_MS) break;
    await page.waitForTimeout(600);
    expect(moved(), `${name}, ${Math.round(second - first)} ms apart at ${width}x${height}`).toEqual(before);
    await leave(page);
  }
});

test('Who has enlarged the page with two fingers sees the question', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  holdLoss();
  await open(page, 'MyPortfolio');
  const opener = button(page, 'Close losing').first();
  await opener.waitFor();
  const fingers = await page.context().newCDPSession(page);
  await fingers.send('Input.synthesizePinchGesture', { x: 1, y: 843, scaleFactor: 2.5 });
  expect(await page.evaluate(() => visualViewport!.scale)).toBeGreaterThan(2);
  await opener.dispatchEvent('click');
  const question = page.getByRole('alertdialog', { name: /^Are you sure/ });
  await question.waitFor();
  const middle = () =>
    question.evaluate((element) => {
      const { offsetLeft, offsetTop, width, height } = visualViewport!;
      const box = element.getBoundingClientRect();
      const [x, y] = [(box.left + box.right) / 2 - offsetLeft, (box.top + box.bottom) / 2 - offsetTop];
      return x > 0 && x < width && y > 0 && y < height;
    });
  await expect.poll(middle).toBe(true);
});
