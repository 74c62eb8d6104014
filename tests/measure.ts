import { expect, type TestContext } from 'vitest';

/**
 * A benchmark is a test in `tests/bench/`. What it measures is printed by `npm run bench`; a value over its
 * limit fails. In Chromium it uses `openRoad()`, else it runs in Node:
 *
 *     test('Quotes', (context) => {
 *       report(context, { name: 'Parse 1000 quotes', value: medianTime(parseAll), unit: 'ms', limit: 20 });
 *     });
 */
export function report(
  { task }: TestContext,
  measure: { name: string; value: number; unit: string; limit?: number },
): void {
  task.meta.measures = [...(task.meta.measures ?? []), measure];
  if (measure.limit !== undefined) expect(measure.value, measure.name).toBeLessThanOrEqual(measure.limit);
}

/** Milliseconds of one run: the median, after a warm-up. */
export function medianTime(run: () => void, runs = 50): number {
  for (let i = 0; i < runs / 5; i++) run();
  const times = Array.from({ length: runs }, () => {
    const start = performance.now();
    run();
    return performance.now() - start;
  });
  return times.sort((a, b) => a - b)[runs >> 1]!;
}
