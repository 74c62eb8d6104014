import { expect, test } from 'vitest';
import { CalculateMTM, GetChangeInRs, GetPLValues } from './priceChanges';
import {
  CalculateValue,
  ConvertToRe,
  ConvertToReWithPrice,
  FormatNegativeValues,
  FormatNumber,
  GetPriceFormatter,
  GetPriceFormatterWithDLAndMksSegID,
  groupDigits,
  RoundDown,
  RoundNearestPriceTick,
  RoundUp,
} from './prices';
import { fn_Scrip, scripKey } from './scrip';

const LOCATORS = ['0', '100', '1000', '10000', '10000000'];

test.each([
  ['MCX or MSE derivatives', 16, [2, 2, 2, 4, 4], [2, 2, 2, 4, 4]],
  ['MSE currency', 11, [4, 2, 2, 4, 4], [4, 2, 2, 4, 4]],
  ['NSE currency, mapped', 2048, [4, 2, 2, 4, 4], [4, 2, 2, 4, 4]],
  ['BFX, mapped', 262144, [2, 2, 3, 4, 2], [2, 2, 3, 4, 2]],
  ['MSE cash, mapped', 512, [0, 2, 3, 4, 7], [2, 2, 3, 4, 7]],
  ['MCX', 5, [2, 2, 2, 2, 2], [2, 2, 2, 2, 2]],
])('decimals on %s by locator', (_, segment, decimals, withoutInstrument) => {
  expect(LOCATORS.map((locator) => GetPriceFormatter(locator, segment, ''))).toEqual(decimals);
  expect(LOCATORS.map((locator) => GetPriceFormatterWithDLAndMksSegID(locator, segment))).toEqual(
    withoutInstrument,
  );
});

test('an index among currencies shows two decimals', () => {
  expect(GetPriceFormatter('10000', 14, 'INDEX')).toBe(2);
  expect(GetPriceFormatter('10000', 14, 'FUTCUR')).toBe(4);
  expect(GetPriceFormatterWithDLAndMksSegID('10000', 14)).toBe(4);
});

test('a locator counts the same as number and text', () => {
  expect(GetPriceFormatter(10000, 11)).toBe(4);
  expect(GetPriceFormatter(100, 16)).toBe(2);
});

test('a blank around the zero decides only where the locator is not trimmed', () => {
  expect(GetPriceFormatter(' 0', 11)).toBe(2);
  expect(GetPriceFormatterWithDLAndMksSegID(' 0', 11)).toBe(4);
});

test.each([
  ['', 1, '100', '0.00'],
  [undefined, 1, '100', '0.00'],
  ['0', 1, '100', '0.00'],
  ['12345', 1, '10000', '123.45'],
  ['12345', 1024, '0', '1.2345'],
  ['12345', 512, '0', '123.45'],
  ['12345', 262144, '1000', '12.345'],
  ['123456789', 2048, '0', '12.3457'],
  // rows without a locator take the usual one
  ['725000000', 2048, undefined, '72.5000'],
  ['725000', 268435456, undefined, '72.5000'],
  ['15000', 4096, undefined, '150.00'],
])('%s on segment %s with locator %s is Rs. %s', (price, segment, locator, rupees) => {
  expect(ConvertToRe(price, segment, locator)).toBe(rupees);
});

test('paise become rupees', () => {
  expect([ConvertToReWithPrice('1999'), ConvertToReWithPrice('')]).toEqual(['19.99', '0.00']);
});

test.each([
  [1234567.891, 2, '12,34,567.89'],
  [100000, 2, '1,00,000.00'],
  [1000, 2, '1,000.00'],
  [123, 2, '123.00'],
  [-40, 4, '-40.0000'],
  [-100000, 2, '-1,00,000.00'],
  [Number.NaN, 2, ''],
])('%s with %s decimals is written %j', (value, decimals, text) => {
  expect(FormatNumber(value, decimals)).toBe(text);
});

test('A figure that the server has grouped, and a text that is none, stay as they are', () => {
  const texts = ['1,234.50', '-12,34,567', 'No price today', '–'];
  expect(texts.map(groupDigits)).toEqual(texts);
  expect(groupDigits('-1234567.5')).toBe('-12,34,567.5');
});

test('only losses stand in brackets', () => {
  expect([-1234.5, '-1,234.50', 12, ''].map((value) => FormatNegativeValues(value))).toEqual([
    '(1234.50)',
    '(1234.50)',
    12,
    '',
  ]);
});

test.each([
  [RoundDown(7.9, 1, 'F0'), 7],
  [RoundDown(-2.5, 1, 'F0'), -2],
  [RoundDown(0.3, 0.1, 'F2'), 0.3],
  [RoundUp(7.1, 1, 'F0'), 8],
  [RoundUp(5, 1, 'F0'), 5],
  [RoundNearestPriceTick(101.23, 0.05), 101.25],
  [RoundNearestPriceTick(82.5011, 0.0025), 82.5],
  [RoundNearestPriceTick(1.005, 0.01), 1.01],
  [RoundNearestPriceTick(101.23, 0), 101.23],
])('rounded to %s', (given, expected) => expect(given).toBe(expected));

test('the traded value of shares is in lakhs, that of lots is not known', () => {
  const scrip = new fn_Scrip();
  scrip.ScripDet = scripKey(1, 2885);
  expect(CalculateValue(250, 4000, scrip)).toBe('10.00');
  expect(CalculateValue(250, 0, scrip)).toBe('');
  scrip.ScripDet = scripKey(5, 1);
  expect(CalculateValue(250, 4000, scrip)).toBe('');
});

test.each([
  ['', '100.00', 2, ['0.00', '(0.00%)', 'mwgridnochg', '0.00']],
  [0, '100.00', 4, ['0.0000', '(0.00%)', 'mwgridnochg', '0.00']],
  ['101.50', '100.00', 2, ['1.50', '(1.50%)', 'netpricegreen', '1.50']],
  ['98.00', '100.00', 2, ['-2.00', '(-2.00%)', 'netpricered', '-2.00']],
  ['100.00', '100.00', 2, ['0.00', '(0.00%)', 'mwgridnochg', '0.00']],
  ['12.00', '0', 2, ['12.00', '(0.00%)', 'netpricegreen', '0.00']],
  ['99999.95', '100000.00', 2, ['-0.05', '(-0.00%)', 'netpricered', '-0.00']],
  ['99.999', '100.00', 2, ['0.00', '(0.00%)', 'mwgridnochg', '0.00']],
  ['0', '100.00', 2, ['-100.00', '(-100.00%)', 'netpricered', '-100.00']],
  ['-', '100.00', 2, ['0.00', '(0.00%)', 'mwgridnochg', '0.00']],
  ['1,170.00', '1,200.00', 2, ['-30.00', '(-2.50%)', 'netpricered', '-2.50']],
])('from %s against %s', (ltp, close, decimals, change) => {
  expect(GetChangeInRs(ltp, close, decimals, true)).toEqual(change);
  expect(GetChangeInRs(ltp, close, decimals)).toEqual(change.slice(0, 3));
});

test.each([
  [110, 10, 100, ['100.00', '(10.00%)', 'netpricegreen', '10.00']],
  [90, 10, 100, ['-100.00', '(-10.00%)', 'netpricered', '-10.00']],
  [110, 0, 100, ['0.00', '(0.00%)', 'mwgridnochg', '0.00']],
  [110, 10, 0, ['0.00', '(0.00%)', 'mwgridnochg', '0.00']],
  [Number.NaN, 10, 100, ['0.00', '(0.00%)', 'mwgridnochg', '0.00']],
])('at %s, %s shares bought at %s', (ltp, quantity, average, result) => {
  expect(GetPLValues(ltp, quantity, average, 2)).toEqual(result);
});

test.each([
  ['MCX counts lots', 16, [10, 1, 1, 1, 1], 500],
  ['NSE derivatives do not', 2, [10, 1, 1, 1, 1], -1300],
  ['NCDEX has a price multiplier only', 64, [10, 5, 1, 3, 1], -900],
  ['an unknown segment is plain', 999, [10, 1, 1, 1, 1], -1300],
  ['a multiplier without denominator counts as 1', 16, [10, 1, 0, 0, 0], 500],
  ['a row without a lot counts single units', 16, [0, 1, 1, 1, 1], -1300],
])('mark to market: %s', (_, segment, [lot, generalNum, generalDen, priceNum, priceDen], worth) => {
  const mtm = (ltp: number) =>
    CalculateMTM(0, 2, ltp, lot!, generalNum!, generalDen!, priceNum!, priceDen!, 1500, segment);
  expect(mtm(100)).toBe(worth);
  expect(mtm(0)).toBe(0);
});
