import { expect, onTestFinished, test, vi } from 'vitest';
import type { Treatment } from '../../../practice/orders/order';
import { Global } from '../../Common/Global';
import { SendLogOut } from '../../Common/login/sessionEnd';
import { openOrderDesk, untilQuoted } from './fixture';

const orders = openOrderDesk();

async function order(Qty: string, symbol = 'ABCIND', BuySell: 'BUY' | 'SELL' = 'BUY') {
  const form = await orders.open(orders.scrip({ segment: 1, symbol }), { Qty, BuySell });
  await form.SubmitOrder();
  await expect.poll(() => form.isUnderWay, { interval: 2 }).toBe(false);
  return form;
}

/** The page that has sent the first order is gone, and so much time has passed. */
function loadAnew(ms: number): void {
  const { timeOrigin } = performance;
  vi.spyOn(performance, 'timeOrigin', 'get').mockReturnValue(timeOrigin + 1);
  for (const clock of [performance, Date]) {
    const now = clock.now.bind(clock);
    vi.spyOn(clock, 'now').mockImplementation(() => now() + ms);
  }
}

async function logInAs(position: number): Promise<void> {
  await SendLogOut('menu');
  await expect.poll(() => Global.IsGuestUser, { interval: 2 }).toBe(true);
  await orders.logIn(orders.broker.world.accounts[position]!);
}

/** Beside what the first page would say if it still stood. */
const questions = () => orders.desk.alerts.filter((text) => text.endsWith(' Send this one all the same?'));

const LOST = { isSilent: true };
const MINUTE = 60_000;
const ARRIVED = 'Your earlier order has arrived: Buy 10 ABCIND';
const UNKNOWN = 'It is not known yet whether your earlier order has arrived: Buy 10 ABCIND.';

interface Situation {
  first?: Treatment;
  ms?: number;
  meanwhile?: () => unknown;
  next?: [symbol: string, side?: 'SELL'];
  asked?: string;
}

test.each<[string, Situation]>([
  ['has traded', { first: { ...LOST, fill: 'all' }, asked: ARRIVED }],
  ['waits at its exchange', { first: { ...LOST, fill: 0 }, ms: 10 * MINUTE, asked: ARRIVED }],
  ['may still come', { first: { ...LOST, arrivesLateMs: 60_000 }, asked: UNKNOWN }],
  ['has never come', { first: { ...LOST, arrivesLateMs: 60_000 }, ms: MINUTE }],
  ['was refused', { first: { ...LOST, refuse: 'Margin is short' } }],
  ['was answered', { first: { fill: 'all' } }],
  ['is hours old', { ms: 120 * MINUTE }],
  ['is for another share', { next: ['OMEGABNK'] }],
  ['is for the other side', { next: ['ABCIND', 'SELL'] }],
  ['is of another client', { meanwhile: () => logInAs(1) }],
  ['is his, also after a login', { meanwhile: () => logInAs(0), asked: ARRIVED }],
  [
    'stands in a book that does not answer',
    { meanwhile: () => orders.broker.behave('GetOrderBookCalyrApp', { answer: 'none' }), asked: UNKNOWN },
  ],
  [
    'stands in a book without his own numbers',
    { ms: MINUTE, meanwhile: () => hideNumbers(), asked: UNKNOWN },
  ],
])('Who loads the page anew and orders again is asked where his first order %s', async (_, situation) => {
  const { first = { ...LOST, fill: 'all' }, ms = 0, meanwhile, next = ['ABCIND'], asked } = situation;
  onTestFinished(() => void vi.restoreAllMocks());
  orders.books.treat(first);
  const form = await order('10');
  form.ConfirmOrder();
  await expect.poll(() => orders.sent.length, { interval: 2 }).toBe(1);
  if (!first.isSilent) await form.ending;
  if (!first.arrivesLateMs)
    await expect.poll(() => orders.books.orders[0]?.status, { interval: 2 }).toMatch(/EXEC|PEND|REJ/);
  loadAnew(ms);
  await meanwhile?.();
  orders.desk.alerts.length = orders.confirmations = 0;

  orders.desk.saysYes = false;
  await order('5', ...next);
  expect(questions()).toEqual(asked ? [expect.stringContaining(asked)] : []);
  expect(orders.confirmations).toBe(asked ? 0 : 1);
  orders.desk.saysYes = true;
  await order('5', ...next);
  await order('5', ...next);
  // his "Yes" is asked for once
  expect(questions()).toHaveLength(asked ? 2 : 0);
  expect(orders.confirmations).toBe(asked ? 2 : 3);
});

test('What he changes on the form while the book is asked is what he confirms, and another contract is not', async () => {
  onTestFinished(() => void vi.restoreAllMocks());
  orders.books.treat({ ...LOST, fill: 'all' });
  (await order('10')).ConfirmOrder();
  await expect.poll(() => orders.sent.length, { interval: 2 }).toBe(1);
  loadAnew(0);
  orders.desk.alerts.length = orders.confirmations = 0;

  const form = orders.blank();
  form.PopulateOE(null);
  const choose = async (symbol: string) => {
    form.SelSymbol = symbol;
    form.OnSymbolTyped();
    form.OnSelSymbolChange();
    await untilQuoted(form);
  };
  const submitAnd = async (change: () => unknown) => {
    const letGo = orders.broker.hold('GetOrderBookCalyrApp');
    await form.SubmitOrder();
    expect(form.isUnderWay).toBe(true);
    await change();
    letGo();
    await expect.poll(() => form.isUnderWay, { interval: 2 }).toBe(false);
  };
  await choose('ABCIND');
  await submitAnd(() => choose('OMEGABNK'));
  expect([questions().length, orders.confirmations]).toEqual([0, 0]);
  await choose('ABCIND');
  await submitAnd(() => {
    form.SelQty = '7';
  });
  expect([questions().length, orders.confirmations]).toEqual([1, 1]);
  form.ConfirmOrder();
  await expect.poll(() => orders.sent.map((sent) => sent['12']), { interval: 2 }).toEqual(['10', '7']);
});

function hideNumbers(): void {
  const { world } = orders.broker;
  world.hidesOwnNumbers = true;
  onTestFinished(() => {
    world.hidesOwnNumbers = false;
  });
}
