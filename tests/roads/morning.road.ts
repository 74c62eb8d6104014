import type { Page } from 'playwright-core';
import { afterEach, beforeAll, expect, test } from 'vitest';
import type { Order } from '../../practice/orders/order';
import { setMarketState } from '../../practice/services/market';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { findScrip } from '../orders';

/** Logins are renewed only on the day of the last one, by the clock of the device. */
const today = new Date().toLocaleDateString('sv', { timeZone: 'Asia/Kolkata' });
const at = (time: string) => `${today}T${time}:00+05:30`;

const road = openRoad({ now: at('09:14') });
const desk = () => orders(road.broker.world);
const share = (symbol: string) => findScrip(road.broker.world, { segment: 1, symbol });
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const row = (page: Page, symbol: string) =>
  page.locator('.screen:not([inert]) .slide:not([inert]) .scrip:visible', { hasText: symbol });

beforeAll(() => {
  road.broker.world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
});

/** A browser reports each connection that is refused. */
afterEach(() => {
  const errors = road.takeErrors();
  expect(errors.filter((error) => !error.includes('WebSocket connection to'))).toEqual([]);
});

/** What he read before he said yes, and what the books have of it. */
interface Confirmed {
  side: string;
  symbol: string;
  quantity: string;
  price: string;
  isAfterMarket: boolean;
}

const inBooks = ({ side, scrip, quantity, price, product }: Order): Confirmed => ({
  side: side === 'B' ? 'Buy' : 'Sell',
  symbol: scrip.symbol,
  quantity: String(quantity),
  price: (price / scrip.locator).toLocaleString('en-IN', { minimumFractionDigits: 2 }),
  isAfterMarket: product.startsWith('A'),
});

/** From the list to the question whether the order is to go out. */
async function ask(page: Page, side: 'Buy' | 'Sell', quantity: string, symbol: string): Promise<void> {
  const back = page.locator('.screen:not([inert])').getByRole('button', { name: 'Back', exact: true });
  if (await back.isVisible()) await back.tap();
  await button(page, 'Watch lists').tap();
  await row(page, symbol).first().locator('.scrip-line').tap();
  await button(page, side).tap();
  const amount = page.getByLabel('Quantity', { exact: true });
  await amount.fill(quantity);
  await check(page, side);
}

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
  broker.broadcast.refusing = true;
  const page = await road.logIn({ path: '/tests/pages/screens.html', phone: { platform: 'android' } });
  await button(page, 'Watch lists').tap();
  await row(page, 'ABCIND').first().waitFor();
  trade('ABCIND', 245_000);
  await row(page, 'ABCIND').first().getByText('2,450.00').waitFor();

  // the market opens while he reads
  await ask(page, 'Buy', '5', 'ABCIND');
  await page.getByText('Closed: an after-market order').waitFor();
  broker.setTime(at('09:15'));
  broker.broadcast.refusing = false;
  setMarketState(world, 1, '1');
  await page.waitForFunction(() => window.marketStatus(1) === 'Open');
  await confirm(page);
  await page.getByText('The market has opened.').waitFor();
  expect(desk().orders).toEqual([]);
  desk().treat({ fill: 'all' });
  confirmed.push(await confirm(page));
  await result('Traded');

  // an order waits for its price, and meets it while the phone goes from one network to another
  await ask(page, 'Buy', '10', 'OMEGABNK');
  desk().treat({ fill: 0 });
  confirmed.push(await confirm(page));
  await result('Pending');
  await hasNetwork(page, false);
  await page.getByText('There is no connection to the internet').waitFor();
  const waiting = desk().orders[1]!;
  waiting.treatment = {};
  trade('OMEGABNK', waiting.price);
  await hasNetwork(page, true);
  await result('Traded');

  // the answer to an order is lost with the network
  await ask(page, 'Buy', '3', 'ABCIND');
  desk().treat({ fill: 0 });
  broker.forget();
  const answersAgain = broker.behave('ProcessCommRequest', { delay: 1500, answer: 'lost' });
  confirmed.push(await confirm(page));
  await broker.receives('ProcessCommRequest', ({ fields }) => fields['64'] === '121');
  await hasNetwork(page, false);
  await page.getByText('No answer. Check the order book').waitFor();
  answersAgain();
  await hasNetwork(page, true);
  await page.getByText(/There is an answer now. BUY 3 ABCIND.*PENDING/).waitFor();
  await button(page, 'OK').tap();
  expect(await page.getByText('No answer.').count()).toBe(0);

  // the session is renewed while he reads
  await ask(page, 'Sell', '2', 'ABCIND');
  broker.push('64=109|451=2');
  await page.getByText('Your session was renewed. Nothing was sent').waitFor();
  await check(page, 'Sell');
  desk().treat({ refuse: 'Margin is short by Rs. 1,200.00' });
  confirmed.push(await confirm(page));
  await result('Rejected');

  // what was sent in the old session is told in the new one
  const late = desk().orders[2]!;
  late.treatment = {};
  trade('ABCIND', late.price);
  await told(/ABCIND EQ +BOUGHT/);

  expect(desk().orders.map(inBooks)).toEqual(confirmed);
  await button(page, 'Order book').tap();
  const rows = page.locator('.screen:not([inert]) .slide:not([inert]) .scrip:visible');
  const states = ['Rejected', 'Executed', 'Executed', 'Executed'];
  await expect.poll(() => rows.locator('.chip').allTextContents()).toEqual(states);
});
