import { expect, test } from 'vitest';
import { figure, financialYear, readDay } from './values';

test.each([
  ['2026-03-31', '2025-2026'],
  ['2026-04-01', '2026-2027'],
  ['2027-02-15', '2026-2027'],
])('On %s it is the financial year %s', (day, name) => {
  expect(financialYear(new Date(`${day}T12:00:00`)).name).toBe(name);
});

test('Days and figures of the back office in all their forms', () => {
  const day = new Date(2026, 3, 5).getTime();
  for (const text of ['2026-04-05T00:00:00', '05/04/2026', '5-4-2026', `/Date(${day})/`])
    expect(readDay(text)?.getTime()).toBe(day);
  expect([readDay('soon'), figure('1,234.50'), figure('0.00'), figure(undefined)]).toEqual([
    undefined,
    1234.5,
    0,
    0,
  ]);
});
