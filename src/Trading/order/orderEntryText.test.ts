import { afterEach, beforeEach, expect, test } from 'vitest';
import { Constants, resetRenamedConstants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import type { fn_ExchManager } from '../exchange/manager';
import { TradingGlobal } from '../tradingMethods';
import { CreateBuyOrderString, FormOEPopulationString, orderEntryText } from './orderEntryText';

const t = TradingGlobal.TradingMethods;

afterEach(resetRenamedConstants);

test.each([
  ['5', 'PENDING '],
  ['11', ' ORDER ERROR '],
  ['9', ' '],
])('order status %s reads %j', (code, text) => {
  expect(t.GetOrderStatus(code)).toBe(text);
  expect(t.GetOrderStatusValue(text)).toBe(text === ' ' ? '' : code);
});

test('order types', () => {
  expect([1, 4, 11, 12, Number.NaN].map(t.GetOrderType)).toEqual(['RL', 'SL MKT', 'CA', '', '']);
  expect(['', 'SL MKT', 'sl'].map(t.GetOrderTypeValue)).toEqual(['1', '4', '0']);
});

test.each([
  [1, ['DAY', 'GTD', 'GTC', 'IOC', '', '', 'GTD1']],
  [3, ['EOSESS', 'EOTODY', 'EOSTLM', 'IOC', '', '', 'GTD1']],
  [4, ['DAY', 'GTD', 'GTC', 'IOC', '', '', '']],
  [5, ['DAY', 'GTD', 'GTC', 'IOC', 'EOS', 'FillOrKill', '']],
  [2, ['DAY', 'GTD', 'GTC', 'IOC', 'EOS', '', '']],
])('validities of segment %s', (segment, texts) => {
  const codes = [1, 2, 3, 4, 5, 6, 11];
  expect(codes.map((code) => t.GetValdDesc(segment, code))).toEqual(texts);
  expect(codes.map((code) => t.GetValdDesc(String(segment), code))).toEqual(texts);
});

test('validity texts of every exchange become codes', () => {
  const texts = ['EOSTLM', 'FILLORKILL', 'FillOrKill', 'GTD1', 'day'];
  expect(texts.map(t.GetValidityValue)).toEqual([3, 6, 6, 0, 0]);
});

test.each([
  ['M', 2, '10.0.0.3', 'INTRADAY'],
  ['M', 2, '9.1.0.5', 'MARGIN'],
  ['M', 1, '10.0.0.3', 'MARGIN'],
  ['D', 9, '10.0.0.5', 'DELIVERY'],
  ['AD', 5, '9.1.0.5++', 'AMO CARRYFORWARD'],
  ['Q', 1, '', ''],
])('product %s on %s of manager %j is %j', (code, segment, manager, text) => {
  expect(t.GetProductType(code, segment, manager)).toBe(text);
  expect(t.GetProductTypeValue(` ${text} `)).toBe(text && code);
});

test('products go by the names that the login gave them', () => {
  Constants.C_S_PRODUCTTYPE_DELIVERY_TEXT = 'CASH AND CARRY';
  expect(t.GetProductType('D', 1, '', 'ORDERRESP')).toBe('CASH AND CARRY ProductType');
  expect(['CASH AND CARRY', 'DELIVERY', 'OFS'].map(t.GetProductTypeValue)).toEqual(['D', '', '']);
});

const EVERY_TAG =
  '11 200 43 31 32 33 34 35 47 12 48 6 3 399 1 5026 7 462 416 468 469 470 13 15 72 368 16 21 18 10 28 254 9999 2 5 8 76 57 489 490 491 492 493 494 513 110018 496 498 486 503';

test('the order entry text holds fifty fields in order, each position under its tag', () => {
  const positions = Array.from({ length: 55 }, (_, index) => `p${index + 1}`);
  positions[14] = '3';
  const fields = FormOEPopulationString(...positions)
    .split('|')
    .map((field) => field.split('='));
  expect(fields.map(([tag]) => tag).join(' ')).toBe(EVERY_TAG);
  const byTag = Object.fromEntries(fields);
  expect(byTag).toMatchObject({ 1: '3', 5026: '8', 7: 'p16', 12: 'p10', 6: 'p12', 3: 'p13' });
  expect(byTag).toMatchObject({ 9999: 'p28', 28: 'p29', 10: 'p30', 18: 'p31', 254: 'p32', 503: 'p49' });
});

test('named values write the same text as positions', () => {
  const text = FormOEPopulationString('BUY', 'NSE', 'EQUITIES', 'TCS');
  expect(text).toBe(orderEntryText({ BuySell: 'BUY', ExchName: 'NSE', InstName: 'EQUITIES', Symbol: 'TCS' }));
  expect(text).toContain('|32=undefined|');
});

beforeEach(() => {
  const instruments = new fn_HashTable<string>();
  instruments.Add('NSE', 'EQUITIES$FUTIDX$');
  Global.ExchManager = {
    ArrExch: ['NSE', 'BSE'],
    InstrumentMaster: instruments,
    GetMarketSegmentId: (exchange: string) => (exchange === 'NSE' ? 1 : undefined),
  } as unknown as fn_ExchManager;
  return () => {
    Global.ExchManager = null;
  };
});

test('a blank order starts with the first exchange and instrument', () => {
  const fields = CreateBuyOrderString().split('|');
  expect(fields.slice(0, 4)).toEqual(['11=BUY', '200=NSE', '43=EQUITIES', '31=']);
  expect(fields).toEqual(expect.arrayContaining(['1=1', '5026=1', '9999=MANUAL', '254=', '503=undefined']));
});

const row = (cells: Record<string, string>) => ({
  dtCells: Object.entries(cells).map(([CellId, CellValue]) => ({ CellId: CellId.trim(), CellValue })),
});

test('a shown book row becomes the order that it stands for', () => {
  const shown = {
    ...{ 1: ' BSE ', 11: 'S', 12: '1,500', 14: '2,450.50', 16: 'EOSESS', 20: 'PENDING ', 31: 'TCS' },
    ...{ 33: 'NA', 35: 'NA', 43: 'EQUITIES', 72: 'RL', 254: '00:01:00', 368: 'DELIVERY', 486: '5' },
    ...{ 901: '02-01-1980', SegmentId: '8' },
  };
  expect(t.CreateOrderEntryRequest(row(shown), true, false, 3)).toMatchObject({
    ...{ Exchange: 'BSE', OrderSide: 'SELL', Qty: 1500, OrigQty: 1500, Price: 2450.5, Validity: 1 },
    ...{ OrderStatus: '5', Symbol: 'TCS', ExpDate: '', OptionType: '', Instrument: '', OrderType: '1' },
    ...{ OrderTime: 86460, ProductType: 'D', ProtPerc: '', MarketSegID: 3, MapMktSegID: 8 },
    ...{ PageSource: '3', ModifyFlag: true, CancelFlag: false },
  });
});

test('a strike is scaled by the locator known so far; a margin plus order is modified from its other side', () => {
  const strikeFirst = { ' 34': '72.5', nDecimalLocator: '10000', 11: 'B', 368: 'MARGINPLUS', 1: 'NSE' };
  const order = t.CreateOrderEntryRequest(row(strikeFirst), true, false, '');
  expect(order).toMatchObject({ StrikePrice: '7250', OrderSide: 'SELL', MarketSegID: 1, MapMktSegID: 1 });
  const locatorFirst = { nDecimalLocator: '10000', ' 34': '72.5', 486: '5' };
  expect(t.CreateOrderEntryRequest(row(locatorFirst), false, true, '')).toMatchObject({
    StrikePrice: '725000',
    ProtPerc: '5',
  });
});
