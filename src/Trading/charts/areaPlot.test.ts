import { expect, test } from 'vitest';
import { markAt, plotOf } from './areaPlot';
import type { Bar } from './chartData';

const bar = (day: string, Close: number, TradeQuantity = 0): Bar => ({
  Date: day,
  time: Date.parse(`${day}Z`),
  Open: Close,
  High: Close,
  Low: Close,
  Close,
  TradeQuantity,
});

const minutes = (...bars: [minute: number, close: number, soFar: number][]) =>
  bars.map(([minute, close, soFar]) => bar(`2026-03-10T10:${minute}:00`, close, soFar));

/** Consecutive days, the newest first. */
const days = (count: number) =>
  Array.from({ length: count }, (_, back) =>
    bar(new Date(Date.UTC(2026, 2, 10 - back)).toISOString().slice(0, 10), 100 + back, 7),
  );

const labels = (ticks: readonly { label: string }[] = []) => ticks.map(({ label }) => label);

test('A day is drawn by time; what was traded is the difference of the sums, and never less than nothing', () => {
  const plot = plotOf(minutes([30, 5, 5000], [30, 4, 4900], [25, 3, 4200], [20, 6, 4300]), 358, 174)!;
  expect(plot.marks.map(({ close, volume, x }) => [close, volume, x])).toEqual([
    [4, 700, 300],
    [3, 0, 150],
    [6, 4300, 0],
  ]);
  expect([plot.marks[2]!.y, plot.marks[1]!.y]).toEqual([10, 110]);
  expect(labels(plot.times)).toEqual(['10:20', '10:22', '10:24', '10:26', '10:28', '10:30']);
  expect(labels(plot.prices)).toEqual(['3', '4', '5', '6']);
});

test.each([
  { count: 65, first: 'Mar 10', last: 'Jan 05' },
  { count: 66, first: 'Mar 2026', last: 'Jan 2026' },
  { count: 500, first: '2026', last: '2024' },
])('$count days are drawn side by side, from $last on', ({ count, first, last }) => {
  const plot = plotOf(days(count), 358, 174)!;
  const texts = labels(plot.times);
  expect([texts[0], texts.at(-1)]).toEqual([first, last]);
  expect(plot.marks[0]!.x - plot.marks[1]!.x).toBeCloseTo(300 / (count + 0.1));
});

test.each([
  { why: 'one bar', bars: minutes([30, 5, 0]) },
  { why: 'an index, of which nothing is traded, at one price', bars: days(3).map((one) => bar(one.Date, 8)) },
])('What cannot be scaled is drawn all the same: $why', ({ bars }) => {
  const { line, area, volumes, marks } = plotOf(bars, 358, 174)!;
  expect(line + area + volumes).not.toMatch(/NaN|Infinity/);
  expect(marks[0]!.y).toBe(10);
});

test('A tap finds the nearest bar, of two the newer one, and none beside the plot', () => {
  const plot = plotOf(minutes([30, 5, 0], [25, 3, 0], [20, 6, 0]), 358, 174)!;
  const found = [0, 74, 75, 225, 300, 301].map((x) => markAt(plot, x)?.close);
  expect(found).toEqual([6, 6, 3, 5, 5, undefined]);
  expect(plotOf([], 358, 174)).toBeUndefined();
  expect(plotOf(days(3), 0, 0)).toBeUndefined();
});
