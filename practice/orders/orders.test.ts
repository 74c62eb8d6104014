/*
 * Drives one practice broker from outside and inside: requests go over HTTP, answers are taken
 * from a socket, and the desk and books are then read directly. The broker is shared by all tests,
 * while the session, socket, starting price and holdings are renewed before each one. Most tests
 * place an order with send or pending, move the price with move, and wait for a message before
 * they look at the state, because an order is worked on after its request has been answered.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { type PracticeBroker, startBroker } from '../broker';
import { readFields } from '../fields';
import { setMarketState } from '../services/market';
import { orders } from '../services/orders';
import { connect, type SocketClient } from '../socketClient';
import type { Fields, Scrip, Session } from '../types';
import type { Books } from './books';
import type { OrderDesk } from './desk';
import type { Order } from './order';

/** Prices stand still: they move when a test trades. */
let broker: PracticeBroker;
let keyFolder: string;
let session: Session;
let client: SocketClient;
let desk: OrderDesk;
let books: Books;
let share: Scrip;
let last: number;

// The clock is set to a trading morning, so that day orders are taken and after-market ones
// refused.
beforeAll(async () => {
  keyFolder = mkdtempSync(join(tmpdir(), 'practice-'));
  broker = await startBroker({ now: '2026-03-10T10:00:00+05:30', keyFolder });
  desk = orders(broker.world);
  share = broker.world.scrip(1, 1001)!;
});
beforeEach(async () => {
  session = broker.world.startSession(broker.world.accounts[0]!);
  client = await connect(broker, 'interactive');
  client.send(`63=DX3.0|64=255|65=1|66=10:00:00|67=ASHA01|68=|4=${session.token}`);
  await client.take(102);
  // A trade at the close undoes the price moves of the test before. The last price is read only
  // after it, since the tests state their prices relative to it.
  broker.world.trade(share, broker.world.quote(share).close, 1);
  last = broker.world.quote(share).last;
  books = desk.books(session.account);
  books.clear();
  books.hold(share, 100);
});
// Tests find orders by their index in the desk, so none may be left over from an earlier one.
afterEach(() => {
  client.socket.close();
  desk.reset();
});
// The broker stops before the folder it was given for its keys goes away.
afterAll(async () => {
  await broker.stop();
  rmSync(keyFolder, { recursive: true });
});

/**
 * Runs on through the whole file and is never set back, as a client number that was used before is
 * refused.
 */
let clientNumber = 0;

/** A new limit order to buy ten shares, but for the given fields. */
async function send(given: Fields, scrip = share): Promise<string> {
  // The given fields come last and so replace the defaults. The price is that of the share even
  // when another scrip is passed; a test to which that matters gives tag 14 itself.
  const fields: Fields = {
    64: '121',
    471: '0',
    1: String(scrip.segment),
    4: session.token,
    7: scrip.token,
    72: '1',
    11: '1',
    12: '10',
    13: '0',
    14: String(last),
    15: '0',
    16: '1',
    59: 'ASHA01',
    368: 'D',
    22: '1',
    43: scrip.instrument === 'EQUITIES' ? '' : scrip.instrument,
    31: scrip.symbol,
    32: scrip.series,
    33: scrip.expiry,
    34: String(scrip.strike),
    35: scrip.optionType,
    47: String(scrip.lot),
    48: String(scrip.tick),
    254: '0',
    10: String(++clientNumber),
    462: '0',
    486: '0',
    9014: '',
    5015: 'TESSVALINT',
    ...given,
  };
  return ask('ProcessCommRequest', fields);
}

/**
 * Values are joined as they are, so one that contains "|" would be read as further fields.
 */
async function ask(method: string, fields: Fields): Promise<string> {
  const strRequest = Object.entries(fields)
    .map(([tag, value]) => `${tag}=${value}`)
    .join('|');
  const answer = await fetch(`${broker.address}/TradingJSONWCF.svc/${method}`, {
    method: 'POST',
    body: JSON.stringify({ strRequest }),
  });
  return ((await answer.json()) as { ResponseString: string }).ResponseString;
}

/** A change names its order by all of these. */
const numbersOf = (order: Order): Fields => ({
  18: order.exchangeNumber,
  28: order.gatewayNumber,
  10: order.clientNumber,
  254: order.orderTime,
});

/**
 * A thousand is more than the orders here ask for, so a move fills them unless a smaller quantity
 * is given.
 */
const move = (price: number, quantity = 1000) => broker.world.trade(share, price, quantity);

/**
 * Waits for the order's response and finds the order by its gateway number. What it returns is the
 * desk's own object, so later changes show in it. Bracket orders are answered with 422, and the
 * code must say so.
 */
async function pending(given: Fields, code = 122): Promise<Order> {
  await send(given);
  const { 28: gatewayNumber } = await client.take(code);
  return desk.orders.find((order) => order.gatewayNumber === gatewayNumber)!;
}

test('A limit order is acknowledged, waits for its price and trades in parts', async () => {
  expect(await send({ 14: String(last - 100) })).toBe('64=121|5022=Order request sent');
  expect(await client.take(123)).toMatchObject({ 22: '1', 19: '' });
  expect(await client.take(122)).toMatchObject({
    ...{ 1: '1', 7: '1001', 31: 'ABCIND', 32: 'EQ', 399: '100', 11: '1', 12: '10', 14: String(last - 100) },
    ...{ 16: '1', 20: '5', 23: '1', 72: '1', 368: 'D' },
  });
  // Five above the limit nothing trades. At the limit only 4 are on offer, and of the next 50 the
  // order takes the 6 it still lacks.
  move(last - 95);
  move(last - 100, 4);
  expect(await client.take(124)).toMatchObject({ 12: '4', 14: String(last - 100), 11: '1' });
  expect(desk.orders[0]).toMatchObject({ status: 'PENDING', traded: 4 });
  move(last - 105, 50);
  // The second part trades at the order's own limit, not at the lower price of the move. Dividing
  // by the locator of 100 gives rupees.
  const value = ((6 * (last - 100)) / 100).toFixed(2);
  expect(await client.take(124)).toMatchObject({ 12: '6', 101: value, 18: desk.orders[0]!.exchangeNumber });
  expect(desk.orders[0]!.steps.map(({ status, quantity }) => [status, quantity])).toEqual([
    ['OMS XMITTED', 10],
    ['PENDING', 10],
    ['EXECUTED', 4],
    ['EXECUTED', 6],
  ]);
});

// The sale is made one tick below the last price. The position shows -1, as the hundred shares
// held do not count in it.
test('A market order trades at once; the first of its two responses is marked as a copy', async () => {
  await send({ 72: '2', 14: '0', 11: '2', 12: '1' });
  expect(await client.take(122)).toHaveProperty('457');
  expect(await client.take(122)).not.toHaveProperty('457');
  expect(await client.take(124)).toMatchObject({ 11: '2', 12: '1', 14: String(last - share.tick) });
  expect(books.positions.all[0]!.day).toMatchObject({
    netQuantity: -1,
    averageSell: (last - share.tick) / 100,
  });
});

test('A stop-loss order sleeps until its trigger price', async () => {
  // A sale that wakes at 200 below the last price and accepts down to 300 below. At 150 below it
  // still sleeps; once awake it trades one tick under the trigger, well within its limit.
  await pending({ 72: '3', 11: '2', 15: String(last - 200), 14: String(last - 300) });
  move(last - 150);
  expect(desk.trades).toEqual([]);
  move(last - 200);
  expect(await client.take(150)).toMatchObject({ 15: String(last - 200), 11: '2' });
  expect(await client.take(124)).toMatchObject({ 14: String(last - 200 - share.tick) });
});

// The gateway refuses in its acknowledgement, 123. The order management refuses later, in a 122
// with status 10, and the order stays on the desk.
describe('Refused', () => {
  test.each<[string, Fields, string]>([
    ['another contract than the token', { 31: 'OMEGABNK' }, 'Token 1001 is ABCIND'],
    ['unknown scrip', { 7: '77' }, 'Unknown scrip 1/77'],
    ['client order number twice', { 10: '1' }, 'Client order number 1 was used before'],
    ['another client', { 59: 'VIKRAM02' }, 'The order names the client VIKRAM02'],
  ])('by the gateway: %s', async (_, given, reason) => {
    // Only the row with a client number sends twice: the first request uses the number up, and its
    // acknowledgement is taken out of the way so that the second one is checked.
    if (given[10]) await send(given);
    await send(given);
    if (given[10]) await client.take(123);
    expect((await client.take(123))[19]).toContain(reason);
  });

  // The last column picks a segment, of which the first scrip is used. In the wrong-side row a
  // purchase would wake at 250000 but could pay no more than 245000.
  test.each<[string, Fields, string, number?]>([
    ['price off the tick', { 14: '245001' }, 'no multiple of the tick'],
    ['price outside the day range', { 14: '100' }, 'outside the range'],
    ['no trigger price', { 72: '3' }, 'no trigger price'],
    ['trigger on the wrong side', { 72: '3', 15: '250000', 14: '245000' }, 'wrong side'],
    ['after-market product by day', { 368: 'AD' }, 'The market is open'],
    ['no product', { 368: '' }, 'No product'],
    ['part of a lot', { 12: '100' }, 'no multiple of 250', 2],
    ['spot instrument', {}, 'takes no orders', 6],
  ])('by the order management: %s', async (_, given, reason, segment = 1) => {
    await send(
      given,
      broker.world.scrips.find((scrip) => scrip.segment === segment),
    );
    const answer = await client.take(122);
    expect(answer[20]).toBe('10');
    expect(answer[19]).toContain(reason);
    expect(desk.orders[0]).toMatchObject({ status: 'OMS REJECT' });
  });
});

test('An order is changed and cancelled by its numbers', async () => {
  const order = await pending({ 14: String(last - 100) });
  // The wrong order time alone keeps this change from finding its order, though the other numbers
  // are right, so the price stays.
  await send({ ...numbersOf(order), 22: '2', 254: '1', 14: String(last - 50) });
  await client.take(123);
  expect(order.price).toBe(last - 100);

  await send({ ...numbersOf(order), 22: '2', 12: '20', 14: String(last - 50) });
  expect(await client.take(123)).toMatchObject({ 22: '2', 28: order.gatewayNumber });
  expect(await client.take(122)).toMatchObject({ 23: '2', 12: '20', 14: String(last - 50), 20: '5' });

  await send({ ...numbersOf(order), 22: '3' });
  expect(await client.take(122)).toMatchObject({ 23: '3', 20: '6' });
  // The second cancellation is answered with status 10, but that belongs to the answer only: the
  // order itself stays CANCELLED.
  await send({ ...numbersOf(order), 22: '3' });
  expect(await client.take(122)).toMatchObject({ 23: '3', 20: '10', 19: 'The order is no longer open' });
  expect(order.status).toBe('CANCELLED');
});

// A trade while the market is closed leaves the order alone. Opening it gives the order the
// product D, which its trade then reports. The market must be open again at the end, as later
// tests share the broker.
test('An after-market order waits for its market', async () => {
  const close = { method: 'POST', body: JSON.stringify({ state: '2', segment: 1 }) };
  await fetch(`${broker.address}/practice/market`, close);
  const order = await pending({ 368: 'AD' });
  expect(order).toMatchObject({ status: 'AMO SUBMITTED', exchangeNumber: '' });
  move(last);
  expect(order.traded).toBe(0);
  setMarketState(broker.world, 1, '1');
  move(last);
  expect(await client.take(124)).toMatchObject({ 368: 'D' });
});

describe('Bracket order', () => {
  // Buys up to 50 above the last price, with the stop loss triggered 500 below and the profit
  // taken 600 above. Tests spread it into their changes too and override single terms.
  const bracket = (): Fields => ({
    ...{ 64: '421', 471: '9', 368: 'B', 14: String(last + 50), 498: '3', 497: '0' },
    ...{ 491: String(last - 550), 492: String(last - 500), 493: String(last + 600), 489: '0', 490: '0' },
  });
  // The main leg is made to trade in full at once. Its response and trade are both taken here, so
  // the next 124 a test takes belongs to another leg.
  const place = async () => {
    desk.treat({ fill: 'all' });
    const order = await pending(bracket(), 422);
    await client.take(124);
    return order;
  };
  const legs = () => desk.orders.map(({ leg, status }) => `${leg} ${status}`);

  test('Its legs follow the main leg, and the one that trades ends the other', async () => {
    await place();
    expect(legs()).toEqual(['9 EXECUTED', '10 PENDING', '11 PENDING']);
    move(last + 600);
    expect(await client.take(124)).toMatchObject({ 471: '11', 11: '2', 12: '10', 14: String(last + 600) });
    expect(legs()).toEqual(['9 EXECUTED', '10 CANCELLED', '11 EXECUTED']);
    expect(desk.orders[0]!.cover!.status).toBe('COMPLETED');
    // Bought at 50 above and sold at 600 above, a share earns 550 hundredths, or 5.50 rupees; ten
    // of them earn 55.
    expect(books.positions.all[0]!.day.realised).toBeCloseTo((600 - 50) / 10);
  });

  test('The book has its legs behind it, and says what may be done with each', async () => {
    await place();
    await pending({ 14: String(last - 100) });
    const rows = (await ask('GetOrderBookCalyrApp', { 4: session.token })).split('$');
    const shown = rows.map((row) => {
      const fields = row.split('|');
      const data = fields.at(-1)!.split(',');
      // Items 33 and 34 of the order data are the leg and the bits of what may be changed. With
      // the main leg traded, 2 for the stop loss and 4 for the profit make 6; a plain order has 0
      // for both.
      return [...fields.slice(0, 4), fields[8], fields[9], data[33], data[34]].join(' ');
    });
    expect(shown).toEqual([
      'True True   PENDING 10 0 0',
      'True  True True EXECUTED 0 9 6',
      '    PENDING 10 10 6',
      '    PENDING 10 11 6',
    ]);
  });

  test('A change does what its bits name; the stop loss follows the price', async () => {
    const order = await place();
    // The profit price of 1 is sent but not named in the bits 4 and 8, so the profit leg keeps its
    // price.
    const change = { ...bracket(), 22: '2', 492: String(last - 400), 491: String(last - 400), 493: '1' };
    await send({ ...change, ...numbersOf(order), 489: '50', 490: '100', 497: String(4 + 8) });
    // The change is carried out after the request has been answered, hence the polling.
    await expect.poll(() => desk.orders[1]!.trigger, { interval: 5 }).toBe(last - 400);
    expect(desk.orders[2]!.price).toBe(last + 600);
    // The rise holds two whole jumps of 100, each of which lifts the stop loss by 50: from 400
    // below to 300 below, trigger and price alike. The fall afterwards does not lower it again.
    move(last + 250);
    expect(desk.orders[1]).toMatchObject({ trigger: last - 300, price: last - 300 });
    move(last + 100);
    expect(desk.orders[1]!.trigger).toBe(last - 300);
  });

  // The exit is a fourth order, leg 12, that sells the position; the two waiting legs are
  // cancelled and not traded.
  test('An exit leaves the position at market', async () => {
    const order = await place();
    await send({ ...bracket(), ...numbersOf(order), 22: '3', 460: String(last - 1000) });
    expect(await client.take(124)).toMatchObject({ 471: '12', 11: '2' });
    await expect.poll(() => books.positions.all[0]!.netQuantity).toBe(0);
    expect(legs()).toEqual(['9 EXECUTED', '10 CANCELLED', '11 CANCELLED', '12 EXECUTED']);
  });

  // First 251 says the conversion is on its way, then 252 that it is done. The bracket position
  // stays in the list with a quantity of 0, since converting moves the quantity and removes no
  // position.
  test('A conversion ends its legs', async () => {
    const order = await place();
    await send({ 64: '250', 12: '10', 368: 'D', 455: 'B', 496: order.gatewayNumber });
    expect(await client.take(251)).toMatchObject({ 20: '3' });
    expect(await client.take(252)).toMatchObject({ 20: '22', 12: '10', 368: 'D', 43: '' });
    expect(legs()).toEqual(['9 EXECUTED', '10 CANCELLED', '11 CANCELLED']);
    expect(books.positions.all.map(({ product, netQuantity }) => [product, netQuantity])).toEqual([
      ['B', 0],
      ['D', 10],
    ]);
  });
});

// The stop loss is a separate order on the other side, with leg 0. Cancelling it does not leave
// the shares unprotected but sells them, so the position ends at 0.
test('A margin-plus order buys at market and keeps a stop loss, whose end closes the position', async () => {
  desk.treat({ fill: 'all' });
  await pending({ 368: 'MP', 72: '3', 14: String(last - 300), 15: String(last - 200), 463: String(last) });
  expect(await client.take(124)).toMatchObject({ 11: '1', 12: '10' });
  const stopLoss = desk.orders[1]!;
  expect(stopLoss).toMatchObject({ side: 'S', type: 3, trigger: last - 200, status: 'PENDING', leg: 0 });
  await send({ ...numbersOf(stopLoss), 368: 'MP', 22: '3', 11: '2' });
  await expect.poll(() => books.positions.all[0]!.netQuantity).toBe(0);
  expect(stopLoss.status).toBe('CANCELLED');
});

test('An order till date has an id of its own in the long-term book', async () => {
  const order = await pending({ 64: '521', 16: '11', 21: '7', 14: String(last - 100) });
  expect(order).toMatchObject({ longTermId: expect.stringMatching(/^\d+$/), days: 7, validity: 11 });
});

// Asks for five more than the best offer holds, at exactly that price. The offer is bought, and
// the five left over are cancelled and not kept waiting.
test('An immediate order keeps nothing open', async () => {
  const depth = broker.world.quote(share).asks[0]!;
  const order = await pending({ 16: '4', 12: String(depth.quantity + 5), 14: String(depth.price) });
  expect(await client.take(124)).toMatchObject({ 12: String(depth.quantity) });
  expect(await client.take(122)).toMatchObject({ 20: '6' });
  expect(order.status).toBe('CANCELLED');
});

// One lot is worth the price times the lot size, while the average price stays that of a single
// unit.
test('Lots are counted where the exchange counts them', async () => {
  const gold = broker.world.scrips.find(({ symbol, segment }) => symbol === 'GOLD' && segment === 5)!;
  await send({ 72: '2', 14: '0', 12: '1' }, gold);
  const { 14: price, 101: value } = await client.take(124);
  expect(Number(value)).toBe((Number(price) / 100) * gold.lot);
  expect(books.positions.all[0]!.day.averageBuy).toBe(Number(price) / 100);
});

describe('Steered', () => {
  test('refused with a text', async () => {
    // Both signs have a meaning in messages: "=" arrives as "@^" and "|" as a space.
    desk.treat({ refuse: 'Margin = 0|short' });
    await send({});
    expect((await client.take(122))[19]).toBe('Margin @^ 0 short');
  });

  // The columns are the treatment, the text of the HTTP answer, how often the refusal comes on the
  // socket, and the status left on the desk. A refusal in the answer leaves no order at all, hence
  // undefined.
  test.each([
    [{ refusedBy: 'answer' }, 'Not today', 0, undefined],
    [{ told: 'twice' }, 'Order request sent', 2, 'OMS REJECT'],
    [{ told: 'never' }, 'Order request sent', 0, 'OMS REJECT'],
    [{ refusedBy: 'exchange', fill: 4 }, 'Order request sent', 1, 'ORDER ERROR'],
  ] as const)('refused: %o', async (treatment, answer, times, status) => {
    desk.treat({ refuse: 'Not today', isInstant: true, ...treatment });
    expect(readFields(await send({}))[5022]).toBe(answer);
    // Marks the end: the refusals are sent before the request is answered, so once this message is
    // the last one received the count is final, even when it is 0.
    broker.push('64=0');
    await expect.poll(() => client.messages.at(-1), { interval: 5 }).toContain('|64=0');
    expect(client.messages.filter((text) => text.includes('19=Not today'))).toHaveLength(times);
    expect(desk.orders[0]?.status).toBe(status);
  });

  test('carried out in silence', async () => {
    desk.treat({ isSilent: true });
    expect(await send({ 72: '2', 14: '0' })).toBe('');
    await expect.poll(() => desk.trades.length, { interval: 5 }).toBeGreaterThan(0);
    // This request is refused as usual, so the treatment covered only the order before it. Its 123
    // being the sole message shows that the silent order sent none.
    await send({ 7: '77' });
    expect(readFields((await client.until(1))[0]!)[64]).toBe('123');
    expect(client.messages).toHaveLength(1);
  });

  // The three trade at the limit although the market is 500 away. Even a move to that limit brings
  // the other seven nothing.
  test('traded in part, and no more', async () => {
    desk.treat({ fill: 3 });
    await pending({ 14: String(last - 500) });
    expect(await client.take(124)).toMatchObject({ 12: '3', 14: String(last - 500) });
    move(last - 500);
    expect(desk.orders[0]!.traded).toBe(3);
  });
});
