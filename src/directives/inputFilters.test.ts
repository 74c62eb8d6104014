import { expect, test } from 'vitest';
import { noSpecialChar, validNumber } from './inputFilters';

test.each([
  [2, '12.345', '12.34'],
  [2, '12.5.', '12.5'],
  [2, '1,500.255 Rs', '1500.25'],
  [4, '.0025', '.0025'],
  [2, '12.', '12.'],
  [0, '12.', '12'],
  [0, '1,500.75', '1500'],
])('With %i decimals, "%s" becomes "%s"', (decimals, text, shown) => {
  expect(validNumber(decimals)(text, '')).toBe(shown);
});

test('Digits alone', () => {
  expect(noSpecialChar('+91 98-00', '')).toBe('919800');
});
