/*
 * Checks one client's books on a practice broker whose clock the tests set by hand. Most tests
 * book trades straight into `positions`, while the last sends an order over HTTP; moving the clock
 * past midnight then settles the day, and what the books showed before is compared with what is
 * left after. One broker serves all tests, so each starts with the clock back on Monday and the
 * books reset.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type PracticeBroker, startBroker } from '../broker';
import { setMarketState } from '../services/market';
import { orders } from '../services/orders';
import type { Scrip } from '../types';
import type { Books } from './books';
import { tradeValue } from './order';

let broker: PracticeBroker;
let keyFolder: string;
let books: Books;
let share: Scrip;

const MONDAY = '2026-03-09T10:00:00+05:30';
const TUESDAY = '2026-03-10T10:00:00+05:30';

beforeAll(async () => {
  keyFolder = mkdtempSync(join(tmpdir(), 'practice-'));
  broker = await startBroker({ now: MONDAY, keyFolder });
  share = broker.world.scrip(1, 1001)!;
});
beforeEach(() => {
  broker.setTime(MONDAY);
  orders(broker.world).reset();
  books = orders(broker.world).books(broker.world.accounts[0]!);
});
afterAll(async () => {
  await broker.stop();
  rmSync(keyFolder, { recursive: true });
});

/**
 * Takes the first scrip listed with that symbol in the segment. The `!` checks nothing at run
 * time: an unknown symbol gives undefined and fails only where it is used.
 */
const contract = (symbol: string, segment = 2) =>
  broker.world.scrips.find((scrip) => scrip.segment === segment && scrip.symbol === symbol)!;
const lastOf = (scrip: Scrip) => broker.world.quote(scrip).last;

test('What the funds show in the evening is what the ledger holds in the morning', () => {
  const future = contract('ABCIND');
  const rupee = contract('USDINR', 13);
  books.positions.of(share, 'D').book('B', 30, lastOf(share) - 105);
  books.positions.of(share, 'M').book('S', 7, lastOf(share) + 35);
  books.positions.of(future, 'D').book('S', 250, lastOf(future) - 55);
  books.positions.of(rupee, 'M').book('B', 3, lastOf(rupee) + 25_000);
  // 1,000.50 rupees in paise. It lowers `available` at once, but `balance` only when the day is
  // settled.
  books.withdraw(1_000_50, 'HDFC Bank');
  const { available, margin, balance } = books.funds;
  expect(available).not.toBe(balance);
  broker.setTime(TUESDAY);
  // Margin is only kept back and never posted to the ledger, so it is added again. This works only
  // while no open order reserves money and nothing is set aside.
  expect(books.balance).toBe(available + margin);
  expect(books.funds.available + books.funds.margin).toBe(books.balance);
});

test('A day makes stock of deliveries, carries contracts at their close and ends the rest', () => {
  books.clear();
  books.hold(share, 40, { price: 2000 });
  const future = contract('ABCIND');
  books.positions.of(share, 'D').book('B', 10, 250_000);
  books.positions.of(share, 'M').book('B', 5, 250_000);
  books.positions.of(future, 'D').book('B', 500, 240_000);
  books.positions.of(future, 'D').book('S', 250, 241_000);
  // 40 shares at 2000 and 10 at 2500 average 2100, but until the day ends the price stays at 2000.
  expect(books.holdings).toMatchObject([{ total: 50, today: 10, price: 2000 }]);

  broker.setTime(TUESDAY);
  expect(books.holdings).toMatchObject([
    { total: 50, today: 0, price: 2100, places: { SAR: { total: 10 } } },
  ]);
  // The five shares in product M are sold off at the last price when the day is settled, so only
  // the future's 500 - 250 is carried.
  expect(books.positions.all.map(({ scrip, netQuantity }) => [scrip, netQuantity])).toEqual([[future, 250]]);
  const [{ day, whole }] = books.positions.all as [Books['positions']['all'][0]];
  // A carried position starts its new day as if bought at the last price, while `whole` keeps the
  // real averages.
  expect(day.buyValue).toBe(tradeValue(future, 250, lastOf(future)));
  expect(whole).toMatchObject({ buyQuantity: 500, averageBuy: 2400, sellQuantity: 250, averageSell: 2410 });

  broker.setTime('2026-03-26T23:00:00+05:30');
  expect(books.positions.all).toHaveLength(1);
  broker.setTime('2026-03-27T09:00:00+05:30');
  expect(books.positions.all).toEqual([]);
  expect(books.stock).toMatchObject([{ place: 'CDSL', quantity: 50 }]);
});

test('A sale takes the shares of one place after the other, and none that are pledged', () => {
  books.clear();
  const [first, second] = [books.hold(share, 40), books.hold(share, 20, { place: 'NSDL' })];
  first.blocked = 10;
  books.positions.of(contract('ABCIND', 3), 'D').book('S', 35, 250_000);
  // The first place has 40 - 10 = 30 free and gives them all, the second gives the other 5. The
  // sale is on another exchange and counts because the ISIN is the same.
  expect([books.held(first), books.held(second), books.saleable(share)]).toEqual([10, 15, 15]);
  broker.setTime(TUESDAY);
  expect([first.quantity, second.quantity, books.saleable(share)]).toEqual([10, 15, 15]);
});

test('The first client has a past that adds up', () => {
  const { ledger, deals, holdings, positions } = books;
  // Ninety days back turns 1 April into 1 January, so the calendar year tells financial years
  // apart.
  const years = new Set(deals.map(({ at }) => new Date(at - 90 * 86_400_000).getFullYear()));
  expect(years.size).toBe(3);
  let balance = 0;
  for (const { at, paise } of ledger) {
    balance += paise;
    expect(balance).toBeGreaterThan(0);
    expect(at).toBeLessThan(broker.world.now());
  }
  // Holdings without a known price are left out, as there is no cost to compare.
  for (const { scrip, price, total } of holdings.filter((holding) => holding.price)) {
    const traded = deals.filter(({ turnover }) => turnover.scrip === scrip);
    expect(traded.reduce((sum, { turnover }) => sum + turnover.netQuantity, 0)).toBe(total);
    expect(traded.at(-1)!.turnover.averageBuy).toBeCloseTo(price!);
  }
  expect(positions.all.map(({ netQuantity }) => netQuantity)).toEqual([250, -75, 1]);
  expect(books.available).toBeGreaterThan(0);
});

test('An order till date goes on with what the day has left, until it is bought or its date has come', async () => {
  books.clear();
  const session = broker.world.startSession(books.account);
  const { last } = broker.world.quote(share);
  const desk = orders(broker.world);
  desk.treat({ fill: 40, isInstant: true });
  const contract = `1=1|7=${share.token}|31=${share.symbol}|32=EQ|43=|33=|34=0|35=`;
  const terms = `11=1|12=100|13=0|14=${last}|15=0|16=11|21=2|72=1|368=D`;
  const strRequest = `64=521|4=${session.token}|59=ASHA01|22=1|10=1|${contract}|${terms}`;
  await fetch(`${broker.address}/TradingJSONWCF.svc/ProcessCommRequest`, {
    method: 'POST',
    body: JSON.stringify({ strRequest }),
  });
  // The trade may come after the response, so this waits for it.
  await expect.poll(() => books.trades.length, { interval: 5 }).toBe(1);
  setMarketState(broker.world, 1, '2');
  const days = () =>
    [...books.tillDate.values()][0]!.map(({ status, quantity, traded, tradedBefore }) =>
      [status, quantity, traded, tradedBefore].join(' '),
    );

  broker.setTime(TUESDAY);
  // Monday's order ends with 40 of 100 traded; a new one takes the other 60 and remembers the 40.
  expect(days()).toEqual(['CANCELLED 100 40 0', 'PENDING 60 0 40']);
  expect(books.orders).toHaveLength(1);
  broker.setTime('2026-03-11T10:00:00+05:30');
  expect(days().at(-1)).toBe('PENDING 60 0 40');
  broker.setTime('2026-03-12T10:00:00+05:30');
  // Monday, Tuesday and Wednesday have one each; Thursday adds none.
  expect(days()).toHaveLength(3);
  expect(books.orders).toEqual([]);
  setMarketState(broker.world, 1, '1');
});
