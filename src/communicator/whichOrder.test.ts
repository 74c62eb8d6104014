import { beforeEach, expect, test } from 'vitest';
import type { Ending } from '../Common/attempt';
import { Global } from '../Common/Global';
import { ORDER_ACKNOWLEDGED, ORDER_TOLD, TRADED } from './messageCodes';
import { awaitNumber, completeNumbers, orderOf } from './orderNumbers';
import { fn_OrderEntryRequest } from './orderRequest';
import { fn_OnlineResponse } from './records';

let clients = 0;
beforeEach(() => {
  Global.User.UserId = `Seller ${++clients}`;
});

const NOT_ANSWERED = new Promise<Ending>(() => {});

/** Ten of a share; where the connection breaks, nobody knows whether it has arrived. */
async function sell(share: string, isLost = false): Promise<fn_OrderEntryRequest> {
  const terms = { TokenNo: share, OrderSide: 'SELL', Qty: 10, ProductType: 'D' } as const;
  const request = Object.assign(new fn_OrderEntryRequest(), terms);
  const sent = awaitNumber(request, async () => (isLost ? { end: 'unknown' } : NOT_ANSWERED));
  if (isLost) await sent;
  return request;
}

function hear(told: Partial<fn_OnlineResponse>): unknown {
  const record = Object.assign(new fn_OnlineResponse(), { RequestType: '1', ...told });
  completeNumbers(record);
  return record.order;
}

/** The gateway names no scrip, and the exchange not the client's own number. */
const acknowledge = (GatewayOrderNo = '', isRefusal = false) =>
  hear({ MsgCode: ORDER_ACKNOWLEDGED, GatewayOrderNo, isRefusal });
const tell = (Token: string, ExchangeOrderNo: string, GatewayOrderNo = '') =>
  hear({ MsgCode: ORDER_TOLD, OrderSide: 'SELL', OrderQuantity: 10, Token, ExchangeOrderNo, GatewayOrderNo });
const trade = (Token: string, ExchangeOrderNo: string) =>
  hear({ MsgCode: TRADED, OrderSide: 'SELL', Quantity: 10, Token, ExchangeOrderNo });

test('Who sends a lost order again hears of the second one', async () => {
  await sell('ABC', true);
  const again = await sell('ABC');
  acknowledge('201');
  expect(tell('ABC', '301')).toBe(orderOf(again));
});

test('Of two alike the first has traded, and the exchange names the second', async () => {
  const [first, second] = [await sell('ABC'), await sell('ABC')];
  expect(trade('ABC', '301')).toBe(orderOf(first));
  expect(tell('ABC', '302')).toBe(orderOf(second));
});

test('Who closes again what was refused hears of the second closing', async () => {
  for (const share of ['ABC', 'DEF', 'XYZ']) await sell(share);
  acknowledge('201', true);
  acknowledge('202', true);
  acknowledge('203');
  tell('XYZ', '303', '203');
  const again = [await sell('ABC'), await sell('DEF')];
  acknowledge('204', true);
  acknowledge('205');
  expect(tell('DEF', '305', '205')).toBe(orderOf(again[1]!));
});
