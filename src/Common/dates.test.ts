import { expect, test } from 'vitest';
import { dayInWords } from './dates';

test('Days of the server stand in words', () => {
  const texts = [
    '24-12-2026',
    '5-1-2027 03:27:31',
    '03-JAN-2027',
    '05 Apr,2024',
    '2026-12-24',
    '01-13-2026',
    '',
  ];
  expect(texts.map(dayInWords)).toEqual([
    '24 Dec 2026',
    '05 Jan 2027 03:27:31',
    '03 Jan 2027',
    '05 Apr 2024',
    ...texts.slice(4),
  ]);
});
