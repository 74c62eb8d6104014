/*
 * Checks which scrips a `PriceRows` asks for and how quotes change its `fn_MWData` rows. Requests
 * go through the real `Global.pubsub`, where a subscriber on 'MTLREQ' turns each into a short text
 * in `asked`. Quotes skip the pubsub and go straight to `take`. The `asked` list and `Global.User`
 * are shared by the tests, so both are reset before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Global } from '../../Common/Global';
import { fn_User } from '../../Common/User';
import { fn_MultiTouchLineResponse } from '../../communicator/records';
import type { fn_MultiTouchLineRequest } from '../../communicator/requests';
import { fn_Scrip, scripKey } from '../scrips/scrip';
import { fn_MWData, PriceRows } from './priceRows';

const asked: string[] = [];
Global.pubsub.subscribe('MTLREQ', (_, { OperationType, ScripList }: fn_MultiTouchLineRequest) =>
  asked.push(`${OperationType}: ${ScripList.map((key) => `${key.MktSegId}/${key.Token}`).join(' ')}`),
);
/**
 * Returns the requests and empties the list, so each expectation sees only those since the
 * previous call.
 */
const askedSince = () => asked.splice(0);

const row = (segment: number, token: string) =>
  new fn_MWData(Object.assign(new fn_Scrip(), { ScripDet: scripKey(segment, token) }));

const quote = (segment: number, token: string, prices: Partial<fn_MultiTouchLineResponse>) =>
  Object.assign(new fn_MultiTouchLineResponse(), { Scrip: { MktSegId: segment, Token: token } }, prices);

beforeEach(() => {
  // With an empty token `onChannel` publishes nothing, and the first test leaves it empty.
  Global.User = Object.assign(new fn_User(), { QCToken: 'TOKEN' });
  askedSince();
});

test('Rows are followed while they are live, each scrip once, and never let go before others are asked for', () => {
  const refresh = vi.fn();
  const rows = new PriceRows({ refresh, refreshSoon: refresh }, 3);
  const [a, b, c, d] = [row(1, '22'), row(3, '22'), row(1, '22'), row(1, '7')] as const;
  rows.show([a, b, c, d]);
  expect(askedSince()).toEqual([]);
  rows.start();
  expect(askedSince()).toEqual(['1: 1/22 3/22']);
  // Of the followed 1/22 and 3/22 only 3/22 remains wanted, so 1/7 is asked for and then 1/22
  // ends.
  rows.show([d, b]);
  expect(askedSince()).toEqual(['1: 1/7', '2: 1/22']);
  rows.show([b, d]);
  expect(askedSince()).toEqual([]);
  // `replace` stops before it starts again, so even 1/7, shown before and after, is ended and
  // asked for anew.
  rows.replace([row(1, '7')]);
  expect(askedSince()).toEqual(['2: 3/22 1/7', '1: 1/7']);
  rows.stop();
  rows.stop();
  expect(askedSince()).toEqual(['2: 1/7']);

  Global.User.QCToken = '';
  rows.start();
  expect(askedSince()).toEqual([]);
});

test.each([
  { LTP: '95.50', ClosePrice: '100.00', change: ['-4.50', '(-4.50%)', 'netpricered', '-4.50'] },
  { LTP: '102.25', ClosePrice: '100.00', change: ['2.25', '(2.25%)', 'netpricegreen', '2.25'] },
  {
    LTP: '74.1250',
    ClosePrice: '74.0000',
    PriceFormat: 4,
    change: ['0.1250', '(0.17%)', 'netpricegreen', '0.17'],
  },
  { LTP: '9999.95', ClosePrice: '10000.00', change: ['-0.05', '(-0.00%)', 'netpricered', '-0.00'] },
])('A quote of $LTP after $ClosePrice reaches all rows of its scrip', ({ change, ...prices }) => {
  const refresh = vi.fn();
  const rows = new PriceRows({ refresh, refreshSoon: refresh });
  const [other, first, second] = [row(3, '22'), row(1, '22'), row(1, '22')] as const;
  rows.show([other, first, second]);
  // `show` has already called `refresh`, which here also stands for `refreshSoon`.
  refresh.mockClear();
  rows.take(quote(1, '22', prices));
  expect(refresh).toHaveBeenCalledOnce();
  const { NetChangeInRs, PercNetChange, PercChngDataTrend, PercNetChangeRaw } = first;
  expect([NetChangeInRs, PercNetChange, PercChngDataTrend, PercNetChangeRaw]).toEqual(change);
  expect([other.LTP, first.LTP, second.LTP]).toEqual(['0.00', prices.LTP, prices.LTP]);
});

test('A last price leaves the offers of a row as they are', () => {
  const shown = row(1, '22');
  shown.take(quote(1, '22', { LTP: '100.00', ClosePrice: '99.00', BuyPrice: '99.95', HighPrice: '101.00' }));
  shown.take(quote(1, '22', { LTP: '100.10', ClosePrice: '99.00', IsLastPrice: true }));
  expect([shown.LTP, shown.BuyPrice, shown.HighPrice]).toEqual(['100.10', '99.95', '101.00']);
});

test('A price moves against the one before, and changes against the close', () => {
  const moving = row(1, '22');
  const moves = ['100', '101', '101', '99.5'].map((LTP) => {
    // `LTP` must be set first: the method calculates from it and keeps its argument only for the
    // next comparison. At 99.5 the move is -1.5 from 101, the change -0.50 from the close.
    Object.assign(moving, { LTP, ClosePrice: '100' }).setLTPTrend(LTP);
    return [moving.LTPTrend, moving.PercChngDataTrend, moving.NetChangeInRs, moving.PercNetChange].join(' ');
  });
  expect(moves).toEqual([
    'mwgridnochg mwgridnochg 0.00 0.00',
    'mwgridbuy mwgridbuy 1.00 1.00',
    'mwgridnochg mwgridbuy 1.00 1.00',
    'mwgridsell mwgridsell -0.50 -0.50',
  ]);
});
