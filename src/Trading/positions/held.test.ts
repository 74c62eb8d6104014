import { expect, test } from 'vitest';
import { refusal } from '../../../practice/types';
import { takeFailures } from '../../../tests/setup';
import { ordersNow } from '../books/ordersNow';
import { openOrderDesk } from '../order/fixture';
import { closedPosition } from './held';
import { fn_NetPosition } from './position';
import { DAILY } from './readPositions';

const desk = openOrderDesk();

test('A server that refuses does not say that nothing is held, or that no order is pending', async () => {
  for (const method of ['GetNetPositionCalyrApp', 'GetOrderBookCalyrApp'])
    desk.broker.behave(method, { answer: refusal('Server busy') });
  expect(await closedPosition(DAILY, 'SELL', 1, '22', 'DELIVERY').left()).toBeUndefined();
  expect(await ordersNow()).toBeUndefined();
  expect(takeFailures()).toHaveLength(2);
});

test('The strike of a currency option is scaled by the locator of its own record', () => {
  const data = 'NSECDS,OPTCUR,USDINR,XX,27MAR2026,835000,CE,INTRADAY,1000,25,0.25,0.2,10000,13,5,1,0';
  const amounts = '|1|0.25|||INTRADAY|250|0|1|0|0.25|0|250||10000';
  const position = new fn_NetPosition(`${amounts}|2048|5|OPTCUR|1000|1|1|1|1|${data}|0`);
  expect(position.ScripDetail.StrikePrice).toBe('83.5000');
});
