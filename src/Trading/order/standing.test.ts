import { expect, test } from 'vitest';
import { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { fn_OnlineResponse } from '../../communicator/records';
import type { OrderRow } from '../books/orderRecord';
import { OrderNews } from './news';
import { standingOf, standingOfAll } from './standing';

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
const refused = (RequestType: string, Reason = 'Outside the band') =>
  told({ MsgCode: '122', SubMsgCategory: '11', isRefusal: true, RequestType, Reason });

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
  [
    'the rest was refused',
    [refused('1'), trade(4), pending],
    'Part executed',
    '4 of 10 ABCIND bought. The rest was rejected. Outside the band',
  ],
  ['a change of it was refused', [refused('2'), trade(10), pending], 'Executed', '10 ABCIND bought.'],
  ['its cancellation was refused', [refused('3'), pending], 'Pending', 'It waits at the exchange.'],
  [
    'it was made larger elsewhere',
    [trade(10), told({ MsgCode: '122', SubMsgCategory: '5', OrderQuantity: 30 }), pending],
    'Part executed',
    '10 of 30 ABCIND bought.',
  ],
  [
    'the broker has cancelled it',
    [told({ MsgCode: '122', SubMsgCategory: '17' }), pending],
    'Cancelled',
    '0 of 10 ABCIND bought.',
  ],
])('Of a new order the client reads that %s', (_case, records, title, text) => {
  expect(standingOf(order(), records)).toEqual({ title, text });
});

test('An earlier change that is refused late takes nothing from the one that was accepted', () => {
  const accepted = told({ MsgCode: '122', RequestType: '2', SubMsgCategory: '5' });
  const change = order({ ModifyFlag: true, Qty: 12, Price: '2450.00', TriggerPrice: '' });
  const title = (Qty: string, records: fn_OnlineResponse[]) => {
    const row = { Qty, Pending_Qty: Qty, Price: '2,450.00', Trigger_Price: '0.00', Status: 'PENDING' };
    const named = { ScriptData: { orderType: 'RL' }, ScriptName: { ScripDet: { MktSegId: 1 } } };
    return standingOf(change, records, { ...row, ...named } as OrderRow).title;
  };
  expect([title('12', [refused('2'), accepted]), title('10', [refused('2'), accepted])]).toEqual([
    'Pending',
    'The change was refused',
  ]);
});

test('Of orders that have left together the heading counts, and each has its line', () => {
  const on = (Exchange: string, ...records: fn_OnlineResponse[]) =>
    Object.assign(new OrderNews(order({ Exchange, OrderSide: 'SELL' })), { records });
  expect(standingOfAll([on('NSE', trade(10)), on('BSE', refused('1'))])).toEqual({
    title: '2 orders: 1 executed, 1 rejected',
    lines: ['NSE: Executed. 10 ABCIND sold.', 'BSE: Rejected. Outside the band'],
  });
  expect(standingOfAll([on('NSE'), on('BSE')]).title).toBe('2 orders sent');
});

test('A refused change is no refused order', () => {
  const refusal = told({ MsgCode: '122', RequestType: '2', isRefusal: true, Reason: 'Too late' });
  expect(standingOf(order({ ModifyFlag: true }), [refusal])).toEqual({
    title: 'The change was refused',
    text: 'Too late',
    now: 'See the order book for how it stands.',
  });
});
