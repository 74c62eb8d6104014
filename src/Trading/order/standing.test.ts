import { expect, onTestFinished, test } from 'vitest';
import { Global } from '../../Common/Global';
import { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { fn_OnlineResponse } from '../../communicator/records';
import type { OrderRow } from '../known/orderRecord';
import { standingOf, standingOfAll, wordOfNews } from './standing';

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
const trade = (Quantity: number, price = '') =>
  told({ MsgCode: '124', Quantity, Terms: { contract: '', price, trigger: '', type: '' } });
const refused = (RequestType: string, Reason = 'Outside the band') =>
  told({ MsgCode: '122', SubMsgCategory: '11', isRefusal: true, RequestType, Reason });

const WAITS = { Status: 'PENDING', Validity: 'DAY', Product_Type: 'DELIVERY' };

/** The newest is told first. */
test.each<[string, fn_OnlineResponse[], string | undefined, string]>([
  ['nothing is known', [], undefined, ''],
  ['it waits', [pending], 'Pending', 'It waits at the exchange.'],
  ['a part has traded', [trade(4), pending], 'Part executed', '4 of 10 ABCIND bought.'],
  ['all has traded', [trade(6), trade(4), pending], 'Executed', '10 ABCIND bought.'],
  ['at what price', [trade(6, '2392.65'), trade(4, '2392.65')], 'Executed', '10 ABCIND bought at 2,392.65.'],
  [
    'at what price on average',
    [trade(7, '2390.00'), trade(3, '2392.65'), pending],
    'Executed',
    '10 ABCIND bought at 2,390.80 on average.',
  ],
  [
    'as finely as its exchange tells it',
    [trade(6, '84.1225'), trade(4, '84.1300')],
    'Executed',
    '10 ABCIND bought at 84.1255 on average.',
  ],
  ['also below nothing', [trade(10, '-37.63')], 'Executed', '10 ABCIND bought at -37.63.'],
  ['where no price was told of a part', [trade(6, '2392.65'), trade(4)], 'Executed', '10 ABCIND bought.'],
  [
    'where a part was not told',
    [trade(6, '2392.65'), told({ MsgCode: '122', SubMsgCategory: '7' })],
    'Executed',
    '10 ABCIND bought.',
  ],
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
  [
    'the rest was refused, in one record with what has traded',
    [told({ ...trade(4), SubMsgCategory: '11', isRefusal: true, Reason: 'Outside the band' }), pending],
    'Part executed',
    '4 of 10 ABCIND bought. The rest was rejected. Outside the band',
  ],
  ['a change of it was refused', [refused('2'), trade(10), pending], 'Executed', '10 ABCIND bought.'],
  ['its cancellation was refused', [refused('3'), pending], 'Pending', 'It waits at the exchange.'],
  [
    'it was made larger elsewhere',
    [trade(4000), told({ MsgCode: '122', SubMsgCategory: '5', OrderQuantity: 10_000 }), pending],
    'Part executed',
    '4,000 of 10,000 ABCIND bought.',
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

test.each<[string, Partial<fn_OrderEntryRequest>, boolean]>([
  ['Close', {}, true],
  ['AMO', {}, true],
  ['Open', {}, false],
  ['Post Closing', {}, false],
  // nobody has told yet
  ['-', {}, false],
  ['Unavailable', {}, false],
  ['Close', { Validity: 11 }, false],
  ['AMO', { ProductType: 'AD' }, false],
])(
  'While his market is "%s", he reads of the order %j that the close has ended it: %s',
  (status, terms, isEnded) => {
    Global.ExchManager = { GetMktStatus: () => status } as unknown as typeof Global.ExchManager;
    onTestFinished(() => {
      delete Global.ExchManager;
    });
    const ended = 'The market has closed: an order of the day trades no more.';
    const sent = order({ Validity: 1, ProductType: 'D', ...terms });
    expect([pending, trade(4)].map((news) => standingOf(sent, [news]).text)).toEqual(
      isEnded
        ? [ended, `4 of 10 ABCIND bought. ${ended}`]
        : ['It waits at the exchange.', '4 of 10 ABCIND bought.'],
    );
  },
);

test.each<[string, Partial<OrderRow>, Partial<OrderRow['ScriptData']>, string]>([
  ['as he asked', {}, {}, 'Pending'],
  ['with another quantity', { Qty: '10', Pending_Qty: '10' }, {}, 'The change was refused'],
  ['with another disclosed quantity', {}, { disclosed: '0' }, 'The change was refused'],
  ['with another validity', {}, { validity: 'DAY', days: '0' }, 'The change was refused'],
  ['with another last day', {}, { days: '3' }, 'The change was refused'],
])('Of two changes one was refused, and the order stands %s', (_case, now, data, title) => {
  const accepted = told({ MsgCode: '122', RequestType: '2', SubMsgCategory: '5' });
  const terms = { Qty: 12, Price: '2450.00', TriggerPrice: '', DiscQty: 5, Validity: 11, Days: 7 };
  const row = { Qty: '12', Pending_Qty: '12', Price: '2,450.00', Trigger_Price: '0.00', ...WAITS };
  const ScriptData = { orderType: 'RL', disclosed: '5', validity: 'GTD1', days: '7', ...data };
  const named = { ScriptData, ScriptName: { ScripDet: { MktSegId: 1 } } };
  const change = order({ ModifyFlag: true, ...terms });
  const standing = standingOf(change, [refused('2'), accepted], { ...row, ...named, ...now } as OrderRow);
  expect(standing.title).toBe(title);
});

test.each<[string, fn_OnlineResponse, string | undefined]>([
  ['the broker cancels it', told({ MsgCode: '122', SubMsgCategory: '17' }), 'Cancelled'],
  ['it is on its way', told({ MsgCode: '122', SubMsgCategory: '4' }), undefined],
  ['its cancellation was refused', refused('3'), 'Cancellation refused'],
  ['it was refused', refused('1'), 'Rejected'],
])('At the message that %s has its word', (_case, record, word) => expect(wordOfNews(record)).toBe(word));

test('Of orders that have left together the heading counts, and each has its line', () => {
  const on = (Exchange: string, ...records: fn_OnlineResponse[]) => ({
    order: order({ Exchange, OrderSide: 'SELL' }),
    records,
  });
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
