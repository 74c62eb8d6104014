import { expect, test } from 'vitest';
import { dayInWords } from './dates';

test.each([
  ['24-12-2026', '24 Dec 2026'],
  ['5-1-2027 03:27:31', '05 Jan 2027 03:27:31'],
  ['03-JAN-2027', '03 Jan 2027'],
  ['05 Apr,2024', '05 Apr 2024'],
  ['7 MAR 2026', '07 Mar 2026'],
  ['2026-12-24', '2026-12-24'],
  ['01-13-2026', '01-13-2026'],
  ['', ''],
])('The day "%s" of a server reads "%s"', (text, shown) => {
  expect(dayInWords(text)).toBe(shown);
});
