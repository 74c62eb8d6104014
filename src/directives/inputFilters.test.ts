import { expect, test, vi } from 'vitest';
import { noSpecialChar, validNumber } from './inputFilters';

test.each([
  [2, '12.345', '12.34'],
  [2, '12.5.', '12.5'],
  [2, '1,500.255 Rs', '1500.25'],
  [2, '₹2450,50 ', '2450.50'],
  [2, '1,500', '1500'],
  [2, '1,50,000', '150000'],
  [4, '.0025', '.0025'],
  [2, '12.', '12.'],
  [0, '12.', '12'],
  [0, '1,500.75', '1500'],
])('With %i decimals, "%s" becomes "%s"', (decimals, text, shown) => {
  expect(validNumber(decimals)(text, '')).toBe(shown);
});

test('A phone whose keyboard has a comma for the point can enter a price', () => {
  const type = (filter: typeof noSpecialChar) =>
    [...'2450,50'].reduce((before, key) => filter(before + key, before), '');
  expect(type(validNumber())).toBe('245050');
  vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValue('1,5');
  expect([type(validNumber()), type(validNumber(0))]).toEqual(['2450.50', '245050']);
});

test('Digits alone', () => {
  expect(noSpecialChar('+91 98-00', '')).toBe('919800');
});
