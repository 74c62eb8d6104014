import { expect, test } from 'vitest';
import { orderEntryText } from './orderEntryText';
import { readOrderText } from './readOrderText';

test.each([
  ['the market watch', 1, '2450.50', '25'],
  ['the order book', 3, '2450.50', ''],
  ['several orders at once', 15, '2450.50', ''],
  ['the till-date orders', 18, '2450.50', ''],
  ['a position', 5, undefined, ''],
])('What an order from %s starts with', (_from, PageSource, price, quantity) => {
  const offers = { SellPrice: '2450.50', BuyPrice: '2449', Qty: '', MarketLot: '25' };
  const order = readOrderText(orderEntryText({ BuySell: 'BUY', PageSource, ...offers }));
  expect([order.price, order.quantity]).toEqual([price, quantity]);
});
