import { expect, test } from 'vitest';
import { decimalPlaces, enteredNumber, leadingInteger, priceUnits, readNumber } from './numbers';

test('a comma separates thousands and never stands for a decimal point', () => {
  const texts = ['1,500', '12,34,567.50', '1,234,567', '101,5', '1,50', ',500', '0,500', '10,,000'];
  expect(texts.map(readNumber)).toEqual([
    1500,
    1234567.5,
    1234567,
    undefined,
    undefined,
    undefined,
    undefined,
    undefined,
  ]);
});

test('an empty field counts as 0, a text that is no number never does', () => {
  expect([undefined, null, '', '  ', '0.00', 12.5, ' 7 '].map(enteredNumber)).toEqual([
    0, 0, 0, 0, 0, 12.5, 7,
  ]);
  expect(['.', '-', 'abc', '1.2.3', Number.NaN].map(enteredNumber)).toEqual(Array(5).fill(Number.NaN));
});

test('a quantity keeps its thousands', () => {
  const texts = ['1,500', '12,34,567.50', '12 days', '-7.9', 1500.7, '', 'none'];
  expect(texts.map(leadingInteger)).toEqual([1500, 1234567, 12, -7, 1500, undefined, undefined]);
});

test('prices are counted in whole units without the errors of binary fractions', () => {
  expect([priceUnits(1.005, 100), priceUnits(101.125, 100), priceUnits(74.123, 10000)]).toEqual([
    101, 10113, 741230,
  ]);
  expect([10.5, 7, 0.0025, 1e-7].map(decimalPlaces)).toEqual([1, 0, 4, 7]);
});
