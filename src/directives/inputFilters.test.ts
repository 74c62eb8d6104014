import { expect, test } from 'vitest';
import { readNumber } from '../Common/numbers';
import { noSpecialChar, validNumber } from './inputFilters';

/** One key after the other, or pasted; then the client leaves the field. */
function entered(text: string, decimals: number): string | undefined {
  const { filter, counts } = validNumber(decimals);
  const typed = [...text].reduce((before, key) => filter!(before + key, before), '');
  const pasted = filter!(text, '');
  expect(counts!(typed)).toBe(counts!(pasted));
  return counts!(typed);
}

test.each([
  [2, '12.345', '12.34'],
  [2, '12.5.', '12.5'],
  [2, '1,500.255 Rs', '1500.25'],
  [2, '₹2440,50 ', '2440.50'],
  [2, '1,500', '1500'],
  [2, '1,00,000', '100000'],
  [4, '86,3825', '86.3825'],
  [4, '.0025', '.0025'],
  [2, '12.', '12.'],
  [0, '12.', '12'],
  [0, '1,500.00', '1500'],
  [0, '1.5', '1.5'],
  [0, '2440,50', undefined],
  [2, '2440,', undefined],
  [2, '24,5,0', undefined],
  [2, '2440,505', undefined],
  [2, '1.500,00', undefined],
  [2, '0,500', undefined],
])('With %i decimals, "%s" says %s', (decimals, text, says) => {
  expect(entered(text, decimals)).toBe(says);
});

test.each(['Rs. 500', 'Rs.500/-', 'LTP: ₹ 500'])('"%s" from another page says 500', (text) => {
  const { filter, counts } = validNumber(2);
  expect(counts!(filter!(text, ''))).toBe('500');
});

test.each([
  ['-2', true, '-2'],
  ['−2,5 %', true, '-2.5'],
  ['-1,00,000', true, '-100000'],
  ['LTP - 500', true, '500'],
  ['5-2', true, '52'],
  ['-2', false, '2'],
])('"%s" where a minus is taken: %s, says %s', (text, isSigned, says) => {
  const { filter, counts } = validNumber(4, isSigned);
  expect(counts!(filter!(text, ''))).toBe(says);
});

test.each([
  ['86,385', 4, '86.385'],
  ['1,5', 4, '1.5'],
  ['1,00,000', 4, undefined],
  ['86,385.5', 4, undefined],
  ['86,385', 2, undefined],
])('"%s" rupees for a currency with %i decimals are %s', (text, decimals, says) => {
  const { filter, counts } = validNumber(decimals, false, false);
  const entered = filter!(text, '');
  expect(counts!(entered)).toBe(says);
  // it stands in the record as it was entered: no order and no alert reads a price where the client reads none
  if (says === undefined) expect(readNumber(entered)).toBeUndefined();
});

test('Digits alone', () => {
  expect(noSpecialChar('+91 98-00', '')).toBe('919800');
});
