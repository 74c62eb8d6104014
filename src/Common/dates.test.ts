import { expect, test } from 'vitest';
import { dayInWords } from './dates';

test('Days of the server stand in words', () => {
  const texts = ['24-12-2026', '5-1-2027 03:27:31', '2026-12-24', '01-13-2026', ''];
  expect(texts.map(dayInWords)).toEqual(['24 Dec 2026', '05 Jan 2027 03:27:31', ...texts.slice(2)]);
});
