import type { Page } from 'playwright-core';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import type { Scrip } from '../../practice/types';
import { openRoad } from '../harness';
import { findScrip, placeOrder } from '../orders';
import { follow } from '../readings';

const road = openRoad();
const desk = () => orders(road.broker.world);
const share = (symbol: string) => findScrip(road.broker.world, { segment: 1, symbol });
/** Where nothing trades until a test wants it. */
const below = (scrip: Scrip) =>
  String(Math.floor((road.broker.world.quote(scrip).close * 0.95) / scrip.tick) * scrip.tick);

beforeEach(() => desk().reset());

const logIn = () => road.logIn({ path: '/tests/pages/screens.html' });
const notices = (page: Page) => page.locator('.toast').allTextContents();

const placeOf = (words: string, read: readonly string[]) => read.findIndex((text) => text.includes(words));

test('Who buys in many parts reads how much of it he has, and at once that another order was refused', async () => {
  const page = await logIn();
  const { world } = road.broker;
  const gold = findScrip(world, { symbol: 'GOLD', instrument: 'FUTCOM' });
  const order = await placeOrder(world, gold, { 12: '24', 14: below(gold), 368: 'M' });
  const trade = () => world.trade(gold, order.price, 1);
  for (let lot = 0; lot < 16; lot++) trade();
  await page.locator('.toast', { hasText: 'Bought 16 of 24 lots of GOLD' }).waitFor();
  const read = await follow(page, '.toast');
  desk().treat({ refuse: 'Margin is short' });
  await placeOrder(world, share('OMEGABNK'));
  const trades = setInterval(trade, 500);
  onTestFinished(() => clearInterval(trades));
  const refusal = page.locator('.toast', {
    hasText: /^Rejected: Buy 10 OMEGABNK at [\d.,]+. Margin is short$/,
  });
  await refusal.waitFor();
  await road.picture(page, 'notices-parts');
  await expect.poll(read).toContainEqual(expect.stringContaining('Bought 24 of 24 lots of GOLD'));
  expect(placeOf('Rejected', await read())).toBeLessThan(placeOf('Bought 24 of 24', await read()));
});

test('When the day ends, his open orders are told in three lines, and a lost stop loss by its name', async () => {
  const page = await logIn();
  const { world } = road.broker;
  const scrip = share('ABCIND');
  const open = [];
  for (let order = 0; order < 76; order++) open.push(await placeOrder(world, scrip, { 14: below(scrip) }));
  const trigger = below(share('OMEGABNK'));
  const stop = await placeOrder(world, share('OMEGABNK'), { 11: '2', 72: '3', 14: trigger, 15: trigger });
  await page.waitForTimeout(500);
  const read = await follow(page, '.toast');
  for (const order of [...open, stop]) desk().end(order, 'CANCELLED');
  await page.locator('.toast', { hasText: 'Cancelled: Sell 10 OMEGABNK at' }).waitFor();
  await road.picture(page, 'notices-close');
  await page.locator('.toast', { hasText: /^7\d more orders were cancelled$/ }).waitFor();
  await road.picture(page, 'notices-close-sum');
  await expect.poll(() => notices(page)).toEqual([]);
  expect(placeOf('Sell 10 OMEGABNK', await read())).toBeLessThan(placeOf('more orders', await read()));
});

test('Long messages of the broker are read one at a time, and beside them what cannot wait', async () => {
  for (const size of [{}, { width: 320, height: 568, dark: true }]) {
    const page = await road.logIn({ path: '/tests/pages/screens.html', ...size });
    const { world } = road.broker;
    for (const subject of ['Margins', 'Holidays'])
      road.broker.push(`64=907|325=${subject}|19=${'Please read this before you trade. '.repeat(30)}The end`);
    const letters = page.locator('.toast', { hasText: 'Subject:' });
    await letters.waitFor();
    desk().treat({ refuse: 'Margin is short' });
    await placeOrder(world, share('OMEGABNK'));
    // long before the letter would go by itself
    await page.locator('.toast', { hasText: 'Margin is short' }).waitFor();
    expect(await letters.allTextContents()).toEqual([expect.stringContaining('Margins')]);
    const { y } = (await page.locator('.toasts').boundingBox())!;
    expect(y).toBeGreaterThan(0);
    const letter = (await letters.boundingBox())!.height;
    expect(letter).toBeLessThanOrEqual(page.viewportSize()!.height / 2);
    await road.picture(page, `notices-letter-${page.viewportSize()!.width}`);
    await road.checkAccess(page, 'letter');
    await letters.click();
    await letters.filter({ hasText: 'Holidays' }).waitFor();
  }
});

test('What the broker writes to a client is not read by the next one', async () => {
  const page = await logIn();
  road.broker.push(`64=907|325=Margins|19=${'Your account is short. '.repeat(30)}The end`);
  await page.locator('.toast', { hasText: 'Margins' }).waitFor();
  await page.evaluate(() => window.logOut());
  await page.getByRole('button', { name: 'Yes', exact: true }).tap();
  await page.getByText('You have successfully logout!').waitFor();
  // by itself it would go after half a minute
  await expect.poll(() => notices(page), { timeout: 15_000 }).toEqual([]);
});
