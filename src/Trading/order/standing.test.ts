import { expect, test } from 'vitest';
import { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { fn_OnlineResponse } from '../../communicator/records';
import { standingOf } from './standing';

const order = (terms: Partial<fn_OrderEntryRequest> = {}) =>
  Object.assign(new fn_OrderEntryRequest(), {
    OrderSide: 'BUY',
    Qty: '10',
    Symbol: 'ABCIND',
    MarketSegID: 1,
    ...terms,
  });
const told = (record: Partial<fn_OnlineResponse>) => Object.assign(new fn_OnlineResponse(), record);
const pending = told({ MsgCode: '122', SubMsgCategory: '5' });
const trade = (Quantity: number) => told({ MsgCode: '124', Quantity });

/** The newest is told first. */
test.each<[string, fn_OnlineResponse[], string | undefined, string]>([
  ['nothing is known', [], undefined, ''],
  ['it waits', [pending], 'Pending', 'It waits at the exchange.'],
  ['a part has traded', [trade(4), pending], 'Part executed', '4 of 10 ABCIND bought.'],
  ['all has traded', [trade(6), trade(4), pending], 'Executed', '10 ABCIND bought.'],
  [
    'the rest has lapsed',
    [told({ MsgCode: '122', SubMsgCategory: '6' }), trade(4), pending],
    'Cancelled',
    '4 of 10 ABCIND bought.',
  ],
  [
    'it was refused',
    [told({ MsgCode: '122', SubMsgCategory: '10', isRefusal: true, Reason: 'Margin is short' })],
    'Rejected',
    'Margin is short',
  ],
])('Of a new order the client reads that %s', (_case, records, title, text) => {
  expect(standingOf(order(), records)).toEqual({ title, text });
});

test('A refused change is no refused order', () => {
  const refusal = told({ MsgCode: '122', RequestType: '2', isRefusal: true, Reason: 'Too late' });
  expect(standingOf(order({ ModifyFlag: true }), [refusal])).toEqual({
    title: 'The change was refused',
    text: 'Too late',
    now: 'See the order book for how it stands.',
  });
});
