import { afterEach, beforeEach, expect, test } from 'vitest';
import { takeFailures } from '../../tests/setup';
import { Constants, resetRenamedConstants } from '../Common/constants';
import { Global } from '../Common/Global';
import { fn_HashTable } from '../Common/HashTable';
import { TradingGlobal } from './tradingMethods';

const t = TradingGlobal.TradingMethods;

beforeEach(() => {
  Global.dMsgMaster = {
    TSVK63: ' paise',
    TSVK215: 'Not at this price',
    TSVK357: '{0} is zero, {0}',
    TSVK358: '{0} has more than {1} decimals',
    TSVK359: '{0} is no multiple of ',
    TSVK370: '{0}: no price',
    TSVK374: '{0}: wrong price',
  };
  return () => {
    Global.dMsgMaster = {};
    Global.dConfigMaster = {};
    Global.User.ClientfacilityDic = undefined;
  };
});
afterEach(resetRenamedConstants);

test('a field is found by its whole name, also by one that holds a blank', () => {
  const alert = 'Parameter=Last Traded Price|Use Value=2450.50|Modes Allowed = 56|7=22';
  const found = ['Use Value', 'Modes Allowed', 'UseValue', ' 7 '].map((name) => t.FindValue(alert, name));
  expect(found).toEqual(['2450.50', '56', '', '22']);
});

test('price messages fill the first placeholder only', () => {
  expect(t.PriceCanNotBeZeroMsg('SL $& Price')).toBe('SL $& Price is zero, {0}');
  expect(t.PriceNotInDecDigitsMsg('Price', 2)).toBe('Price has more than 2 decimals');
  expect(t.PriceNotInPriceTickMsg('Price', 5, true)).toBe('Price is no multiple of 5 paise');
  expect(t.PriceNotInPriceTickMsg('Price', '0.0025')).toBe('Price is no multiple of 0.0025');
  expect(t.PriceGreaterInt32MaxMsg('Price', 100, 2)).toBe('Price should be less than 21474836.47');
});

test('a message that the server does not know shows its code, so that no check ends in silence', () => {
  expect(t.PriceOutOfRangeMsg('Price')).toBe('TSVK360');
  expect(t.MPNotAllowedMsg('MARGINPLUS')).toBe('TSVK220');
});

test('bracket orders are told apart by the name that the login gave them', () => {
  Constants.C_S_PRODUCTTYPE_BRACKET_ORDER_TXT = 'COVER';
  expect([0, '0', '', 101.5].map((price) => t.MPNotAllowedForLTPMsg('COVER', price))).toEqual([
    'COVER: no price',
    'COVER: no price',
    'COVER: no price',
    'COVER: wrong price',
  ]);
  expect(t.MPNotAllowedForLTPMsg('BRACKET ORDER', 0)).toBe('Not at this price');
});

test('server times are the same on every device', () => {
  const zone = process.env.TZ;
  for (const place of ['Asia/Kolkata', 'America/New_York', 'Pacific/Auckland']) {
    process.env.TZ = place;
    expect([0, 3661, 86399, 86400.9].map(t.ConvertToTime)).toEqual([
      '00:00:00',
      '01:01:01',
      '23:59:59',
      '00:00:00',
    ]);
    expect(t.ConvertToDate(1189296000)).toBe('8Sep2017');
    expect(t.ConvertToDate(1189299661, 'dd mmm yyyy HH:MM:ss')).toBe('08 Sep 2017 01:01:01');
    expect(t.GetFormattedDate(0)).toBe('01Jan1980');
    expect(t.ConvertToDateObj(1189296000)).toEqual(new Date(2017, 8, 8));
    expect(t.ConvertToSeconds('01/02/1980', '00:01:00')).toBe(86460);
  }
  process.env.TZ = zone;
});

test('what is no date gives none', () => {
  expect(t.ConvertToDate(Number.NaN)).toBe('');
  expect(t.ConvertToSeconds('31/12/2019', '00:00:00')).toBeNaN();
  expect(t.ConvertToSeconds('12/31/1979', '00:00:00')).toBe(86400);
  expect([t.getNumericMonth('SEP'), t.getNumericMonth('Sep')]).toEqual(['08', '']);
  expect([0, 11, 12].map(t.getAlphaMonth)).toEqual(['JAN', 'DEC', '']);
});

test('the time of the last index update', () => {
  const pattern = /^(\d\d)(\d\d)(\d{4}) (\d\d)(\d\d)(\d\d)$/;
  expect(t.FormatDisplayDate('05032021 093015', pattern)).toBe('05-03-2021 | 09:30:15');
  expect(t.FormatDisplayDate('yesterday', pattern)).toBe('');
  expect(takeFailures()).toMatchObject([{ operation: 'FormatDisplayDate()' }]);
});

test('each alert parameter names what it may be compared with', () => {
  const records = t.SetAlertString().split('|');
  expect(records).toHaveLength(12);
  expect(records[3]).toBe('Last Traded Quantity:Previous Volume$Use Value');
  expect(records[9]).toMatch(/^Average Traded Price:Previous Close\$.*\$Last Traded Price\$.*\$Use Value$/);
  expect(records.map((record) => t.GetAlertParamValue(record.split(':')[0]!))).toEqual([
    0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11,
  ]);
});

test('alert parameters and operators outside the tables', () => {
  expect(['24', 25, Number.NaN].map(t.GetAlertParamString)).toEqual(['Use Value', '0', '0']);
  expect([t.GetAlertParamValue('Price'), t.GetOperatorValue('!='), t.GetOperatorString(5)]).toEqual([
    0,
    0,
    '',
  ]);
});

test.each([
  ['0', '2', '24', '1,234.5', 1, 'Last Traded Price > 1234.50'],
  ['0', '2', '24', '82.5', 13, 'Last Traded Price > 82.5000'],
  ['1', '4', '24', '0.25', 16, 'Bid Price = 0.25'],
  ['1', '4', '24', '0.25', 1024, 'Bid Price = 0.25'],
  ['9', '3', '12', '', 1, 'Average Traded Price < Previous Close'],
  ['6', '0', '24', '25000.0', 1, 'Volume >= 25000'],
  ['8', '1', '24', '2', 1, '% Change <= 2.00'],
  ['12', '4', '24', '5', 1, 'Previous Close = '],
])('alert %s %s %s of %s on segment %s reads %j', (first, operator, second, value, segment, text) => {
  expect(t.FormAlertCondition(first, operator, second, value, segment)).toBe(text);
});

test.each([
  [0, 13, '82.5', '82.5000'],
  [0, 16, '82.5', '82.5000'],
  [1, 1, '100', '100.00'],
  [6, 1, '1200', '1200'],
  [12, 1, '5', ''],
])('the value of alert parameter %s on segment %s', (parameter, segment, value, text) => {
  expect(t.ReturnFromattedUseValue(parameter, segment, value, '10000')).toBe(text);
});

test('message modes add up', () => {
  expect([['SMS', 'Email'], ['SMS', 'SMS'], [], undefined].map(t.GetSelectedMsgMode)).toEqual([6, 8, 0, 0]);
});

test('the compact chart text expands to plain numbers', () => {
  expect(t.DecryptChartData('bbghgajg;=bacf:^!bcde;\r\n')).toBe('1167609600=10250,50,0,0,123400\r\n');
  expect(t.DecryptChartData('{~}%)')).toBe(',+10,-5,,0,0,0,0,');
});

test('compressed text comes back byte for byte; damaged bytes give nothing', () => {
  const text = `t=1,2\r\n\u00e9${'0'.repeat(20000)}`;
  const bytes = t.CompressData(text)!;
  expect(t.UnCompressData([...bytes])).toBe(text);
  expect(t.UnCompressData([...bytes.subarray(0, 5)])).toBeUndefined();
});

function allowed(...segments: number[]): fn_HashTable<string> {
  const table = new fn_HashTable<string>();
  for (const id of segments) table.Add(id, 'ON');
  return table;
}

test('allowed segments are listed in their fixed order', () => {
  const table = allowed(13, 3, 1);
  table.Add(2, 'OFF');
  table.Add(4, 'on');
  expect(t.GetExchangeswithMappedSegmentId(table)).toEqual([
    { ExchangeDesc: 'NSE CASH', MappedMarketSegmentId: 1, MarketSegmentId: 1 },
    { ExchangeDesc: 'BSE CASH', MappedMarketSegmentId: 8, MarketSegmentId: 3 },
    { ExchangeDesc: 'NSECDS', MappedMarketSegmentId: 2048, MarketSegmentId: 13 },
  ]);
});

test('margins of all exchanges are offered when the five main ones are allowed', () => {
  const names = (...segments: number[]) =>
    t.AllowedExchForSpanMargin(allowed(...segments)).map(({ ExchangeDesc }) => ExchangeDesc);
  expect(names(2, 4, 5, 7, 11)).toEqual(['NSE F&O', 'BSE F&O', 'MCX', 'NCDEX', 'MCXSX CURR', 'ALL']);
  expect(names(2, 4, 5, 11, 18)).not.toContain('ALL');
});

test.each([
  [1, [1, 2], { 0: 'EQUITIES', 1: 'FUTURES', 3: 'OPTIONS' }],
  [2, [1, 2], {}],
  [9, [], { 8: 'SPTCOM', 13: 'AUCBI', 14: 'AUCSO', 15: 'AUCTBI', 16: 'AUCTSO' }],
  [11, [11], { 9: 'FUTCUR', 12: 'OPTCUR' }],
  [13, [13], { 9: 'FUTURES', 12: 'OPTIONS' }],
  [21, [], { 5: 'FUTCOM', 23: 'OPTCOM' }],
])('instruments offered on segment %s', (segment, segments, instruments) => {
  Global.dConfigMaster = { INTEGRATED_MANAGER_B2: 'ON', MCXSX_OPTCUR_ACTIVE: 'ON' };
  expect({ ...t.GetExchangeInstruments(segment, allowed(...segments)).items }).toEqual(instruments);
});

test.each([
  ['NSE', 'FUTIVX', '2'],
  ['BSE', 'FUTIVX', ''],
  ['MCX', 'SPOT', '1'],
  ['NCDEX', 'SPOT', '2'],
  ['NSE', 'equities', ''],
  ['NSE', 'constructor', ''],
  ['DGCX', 'FUTCOM', '2'],
  ['DFM', '', '31'],
  ['1', 'EQUITIES', ''],
])('market type of %s %s is %j', (exchange, instrument, type) => {
  expect(t.GetMktType(exchange, instrument)).toBe(type);
});

test('configuration and client facilities switch views, charts and segments', () => {
  expect(t.GetMKTWatchViews()).toEqual([]);
  expect(t.IsAdvancedChartAllowed()).toBe(false);
  Global.dConfigMaster = { MARKETWATCH_MULTIVIEW: '15', ADVANCE_CHART: 'Y' };
  expect(t.GetMKTWatchViews()).toEqual(['Grid', 'Block', 'Heat Map']);
  expect(t.IsAdvancedChartAllowed()).toBe(true);

  const facilities = new fn_HashTable<{ Type: string; nBitValue: string; nAllowedSegment: string }>();
  facilities.Add('ADVCHARTS', { Type: 'ADVCHARTS', nBitValue: '0', nAllowedSegment: '3' });
  facilities.Add('MOBILE', { Type: 'MOBILE', nBitValue: '1', nAllowedSegment: '11' });
  Global.User.ClientfacilityDic = facilities;
  expect(t.IsAdvancedChartAllowed()).toBe(false);
  expect(['ADVCHARTS', 'MOBILE', 'TABLET'].map(t.GetAllowedSegmentFromClientFacility)).toEqual([0, 11, 0]);
});
