import { expect, test } from 'vitest';
import { refusal } from '../../../practice/types';
import { takeFailures } from '../../../tests/setup';
import { ordersNow } from '../books/ordersNow';
import { openOrderDesk } from '../order/fixture';
import { closedPosition } from './held';
import { DAILY } from './readPositions';

const desk = openOrderDesk();

test('A server that refuses does not say that nothing is held, or that no order is pending', async () => {
  for (const method of ['GetNetPositionCalyrApp', 'GetOrderBookCalyrApp'])
    desk.broker.behave(method, { answer: refusal('Server busy') });
  expect(await closedPosition(DAILY, 'SELL', 1, '22', 'DELIVERY').left()).toBeUndefined();
  expect(await ordersNow()).toBeUndefined();
  expect(takeFailures()).toHaveLength(2);
});
