import { expect, test } from 'vitest';
import { Constants } from './constants';
import {
  ConvertFromMappedSegmentIdToNormal,
  GetExchangeColor,
  GetExchangeName,
  GetExchangeNameDesc,
  GetMappedMarketSegmentId,
  GetMarketSegmentID,
  GetSpotFutureSegmentId,
  GetSpotMarketSegmentId,
  isCombinedMktSegId,
} from './segments';

const SEGMENTS = [
  1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 25, 26, 31, 32, 33, 38, 39,
];

test('a market segment keeps its identity through its mapped id', () => {
  const lostByOneConverter = [20, 22, 26];
  for (const id of SEGMENTS) {
    const mapped = GetMappedMarketSegmentId(id);
    expect(ConvertFromMappedSegmentIdToNormal(mapped), `segment ${id}`).toBe(id);
    expect(GetMarketSegmentID(mapped), `segment ${id}`).toBe(lostByOneConverter.includes(id) ? -1 : id);
  }
});

test.each([
  // the two numberings share values that name different segments
  [GetMappedMarketSegmentId, [8, 16], [128, 4096]],
  [GetMarketSegmentID, [8, 16], [3, 5]],
  // what is no segment
  [GetMappedMarketSegmentId, [0, 27], [-1, -1]],
  [GetMarketSegmentID, [2097152], [-1]],
  [ConvertFromMappedSegmentIdToNormal, [999, 4102], [1, 1]],
  // combined segments are the same in both numberings
  [GetMappedMarketSegmentId, [521, 268438528], [521, 268438528]],
  [GetMarketSegmentID, [4102], [4102]],
  // where the underlying is traded
  [GetSpotMarketSegmentId, [2, 16, 38, 5], [1, 15, 39, 6]],
  [GetSpotMarketSegmentId, [1, 18], [-1, -1]],
])('%o of %j gives %j', (convert, given, expected) => {
  expect(given.map((id) => convert(id))).toEqual(expected);
});

test('a spot segment is allowed through its derivatives', () => {
  expect(['32', '257', '256', '2097153'].map(GetSpotFutureSegmentId)).toEqual([
    '16',
    '256',
    '256',
    '2097153',
  ]);
});

test('the mask of a login list counts only segments with a bit of their own', () => {
  const mask = '1$2$3$10$'
    .split('$')
    .reduce((sum, id) => sum + GetMappedMarketSegmentId(Number.parseInt(id, 10), true), 0);
  expect(mask).toBe(11);
  expect(GetMappedMarketSegmentId(Constants.C_V_MCX_SPOT, true)).toBe(32);
});

test('combined segments are recognised as number and text', () => {
  expect([521, '4102', 268438528, 520, 1].map(isCombinedMktSegId)).toEqual([true, true, true, false, false]);
});

test.each([
  [1, 'NSE', 'NSE CASH', 'nse'],
  [8, 'NCDEX', 'NCDEX FUTURES', 'ncdex'],
  [11, 'MSE', 'MSEI CURRENCY', 'ncdex'],
  [12, 'MSE', '', 'ncdex'],
  [18, 'NMCE', 'NMCE FUTURES', 'nmce'],
  [19, 'UCX', 'UCX FUTURES', 'nse'],
  [33, 'NSE-OTS', 'NSE-OTS', 'nse'],
  [39, 'BSECDS', 'BSECDS', 'bse'],
  [521, '', '', 'nse'],
  [-1, '', '', 'nse'],
])('segment %s is called %j, %j and wears the badge %j', (id, name, description, badge) => {
  expect([GetExchangeName(id), GetExchangeNameDesc(id), GetExchangeColor(id)]).toEqual([
    name,
    description,
    badge,
  ]);
});
