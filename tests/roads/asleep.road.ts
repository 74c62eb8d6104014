import type { Page } from 'playwright-core';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { setMarketState } from '../../practice/services/market';
import { orders } from '../../practice/services/orders';
import { Line } from '../deadLine';
import { openRoad } from '../harness';
import { findScrip, placeOrder } from '../orders';
import { follow } from '../readings';
import { breakOff } from '../refusedWays';
import { doze, lookAway, sleep, sleepDeeply } from '../sleep';
import { button, openRow, SHARE, shown, submit, waysOf } from '../ways';

/** Who confirms and locks his phone: what has not left by then never leaves by itself. */

const road = openRoad();
const ways = waysOf(road);
const desk = () => orders(road.broker.world);
const sent = () =>
  road.broker
    .received('ProcessCommRequest')
    .filter(({ fields }) => ['121', '250', '421'].includes(fields['64']!));

afterEach(() => {
  desk().reset();
  desk().books(road.broker.world.accounts[0]!).positions.all.length = 0;
  road.broker.interactive.refusing = false;
  setMarketState(road.broker.world, 1, '1');
});

const SCREENS = '/tests/pages/screens.html';
const TOO_LATE = 'Too long has passed since you confirmed it.';

/** What becomes of what he was waiting for, how he comes to the question once more, and how many requests it takes. */
const CONFIRMED: [
  way: keyof typeof ways,
  answers: string,
  goAgain: (page: Page) => Promise<void>,
  requests: number,
][] = [
  ['an order', 'late', submit, 1],
  ['a changed order', 'lost', submit, 1],
  ['a closed position', 'lost', submit, 1],
  ['a position on two exchanges', 'late', (page) => button(page, 'Submit 2 orders').tap(), 2],
  ['all positions', 'lost', (page) => button(page, 'Close all').tap(), 1],
  ['a bracket order that he leaves', 'late', (page) => button(shown(page), 'Exit').tap(), 1],
  [
    'a converted position',
    'late',
    async (page) => {
      await button(shown(page), 'Convert').tap();
      await page.getByRole('dialog', { name: 'Position conversion' }).getByRole('textbox').fill('75');
    },
    1,
  ],
];

test.each(CONFIRMED)(
  'The phone sleeps after the "Yes" to %s, and answers are %s: nothing leaves, he reads why, and a new "Yes" sends once',
  async (way, are, goAgain, requests) => {
    const { go, yes } = ways[way];
    const page = await road.logIn({ path: SCREENS });
    await go(page);
    await button(page, yes).last().waitFor();
    const read = await follow(page);
    const isNew = way === 'an order';
    const isExit = way === 'a bracket order that he leaves';
    if (isNew) await breakOff(road.broker);
    const { broadcast, world } = road.broker;
    // an exit waits for its price
    broadcast.silent = isExit;
    const isLost = are === 'lost';
    const answers = road.broker.hold('*', isLost ? { answer: 'cut' } : {});
    road.broker.forget();
    // where nothing streams, an order waits for the word of its market
    if (isNew) await road.broker.receives('ProcessCommRequest', ({ fields }) => fields['64'] === '110');
    await button(page, yes).last().tap();
    await page.waitForTimeout(300);
    await sleep(page, async () => {
      if (isLost) answers();
      broadcast.silent = false;
      if (isExit) world.trade(findScrip(world, SHARE), world.quote(findScrip(world, SHARE)).last, 1);
      await page.waitForTimeout(500);
    });
    answers();
    await expect.poll(async () => (await read()).join()).toContain(TOO_LATE);
    expect((await read()).join()).toContain(isExit ? 'You have not left the position.' : 'not sent');
    await road.picture(page, `asleep-${way.replaceAll(' ', '-')}`);
    road.broker.interactive.refusing = false;
    await button(page, 'OK').last().tap();
    await goAgain(page);
    await button(page, yes).last().waitFor();
    expect(sent()).toHaveLength(0);
    await button(page, yes).last().tap();
    await expect.poll(() => sent().length).toBe(requests);
    await page.waitForTimeout(1000);
    expect(sent()).toHaveLength(requests);
    road.takeErrors();
  },
);

test.each([
  ['an order', 0, 'No answer to your order of'],
  ['a bracket order that he leaves', 0, 'It is not known whether the exit has arrived.'],
  ['a cancelled order', 1, ''],
] as const)(
  'The phone sleeps while %s is on a dead line, and the browser sends again what it has lost: %d arrive',
  async (way, times, words) => {
    const { go, yes } = ways[way];
    const line = new Line();
    onTestFinished(() => line.close());
    const page = await road.logIn({ path: SCREENS, line: await line.open() });
    await go(page);
    await button(page, yes).last().waitFor();
    const read = await follow(page);
    road.broker.forget();
    // on a locked phone nobody sees the page, and its timers come late
    await page.evaluate(() => Object.assign(window, { setInterval: () => 0 }));
    const hasDied = line.dieWith('ProcessCommRequest');
    await button(page, yes).last().tap();
    await hasDied;
    // also a busy machine is quicker
    line.connectMs = 1000;
    await sleepDeeply(page, () => line.comeBack());
    await expect.poll(async () => (await read()).join()).toContain(words);
    await expect.poll(() => sent().length).toBe(times);
    await page.waitForTimeout(2000);
    expect(sent()).toHaveLength(times);
    road.takeErrors();
  },
);

test('Who looks at another application while a slow line has his order has ordered once, and reads so', async () => {
  const { go, yes } = ways['an order'];
  const page = await road.logIn({ path: SCREENS });
  await go(page);
  await button(page, yes).last().waitFor();
  const read = await follow(page);
  road.broker.forget();
  desk().treat({ told: 'never' });
  road.broker.behave('ProcessCommRequest', { message: '121', delay: 4500 });
  await button(page, yes).last().tap();
  await lookAway(page, 3000);
  await expect.poll(async () => (await read()).join()).toContain('Order request sent');
  expect((await read()).join()).not.toContain('No answer');
  expect(sent()).toHaveLength(1);
});

test('A cancellation leaves, however long the phone has slept', async () => {
  const { world } = road.broker;
  // before its market opens an order has no number there, and the book is asked for it first
  setMarketState(world, 1, '2');
  const page = await road.logIn({ path: SCREENS });
  const order = await placeOrder(world, findScrip(world, SHARE), { 368: 'AD' });
  await openRow(page, 'Orders', 'ABCIND', 'Cancel');
  await button(page, 'Yes').waitFor();
  const read = await follow(page);
  road.broker.forget();
  const answer = road.broker.hold('GetOrderBookCalyrApp');
  await button(page, 'Yes').tap();
  await page.waitForTimeout(300);
  expect(sent()).toHaveLength(0);
  await sleep(page);
  answer();
  await expect.poll(() => order.status).toBe('AMO CANCELLED');
  expect((await read()).join()).not.toMatch(/not (sent|cancelled)/);
  road.takeErrors();
});

test.each([
  ['a plan', 'SaveEQSIPOrderDetails', 'Your plan P1001 was saved.'],
  ['a withdrawal', 'SubmitFundWithdrawalRequest', 'Your withdrawal of Rs. 400.00 is on its way.'],
  ['a direct debit', 'TBABOBTransaction', 'Paid: Rs. 400.00 from Bank of Baroda'],
  ['a payment', 'POST /pages/PaymentGateway/ProcessSendData.aspx', 'Paid: Rs. 400.00 from HDFC'],
] as const)('%s leaves in the tap, and ends as ever when the phone has slept', async (way, method, end) => {
  const { go, yes } = ways[way];
  desk().books(road.broker.world.accounts[0]!).post('Payment from HDFC Bank', 1_000_00);
  const page = await road.logIn({ path: SCREENS, fresh: true });
  await go(page);
  await button(page, yes).last().waitFor();
  const read = await follow(page);
  road.broker.forget();
  road.broker.behave('*', { delay: 1200 });
  await button(page, yes).last().tap();
  await page.waitForTimeout(300);
  await sleep(page);
  await expect.poll(async () => (await read()).join()).toContain(end);
  expect((await read()).join()).not.toMatch(/not sent/);
  expect(road.broker.received(method)).toHaveLength(1);
  road.takeErrors();
});

test('What is confirmed leaves while the phone still hears, or never', async () => {
  const { go, yes } = ways['a closed position'];
  const page = await road.logIn({ path: SCREENS });
  await go(page);
  await button(page, yes).last().waitFor();
  road.broker.forget();
  road.broker.behave('GetNetPositionCalyrApp', { delay: 1200 });
  await button(page, yes).last().tap();
  await page.waitForTimeout(300);
  await doze(page, () => expect.poll(() => sent().length, { timeout: 5000 }).toBe(1));
  await page.waitForTimeout(1000);
  expect(sent()).toHaveLength(1);
  road.takeErrors();
});
