import type { CDPSession, Page } from 'playwright-core';
import { expect, type TestContext } from 'vitest';
import type { Scrip, World } from '../practice/types';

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

/** Down the list and up again. */
export async function scroll(devtools: CDPSession, seconds: number): Promise<void> {
  const end = performance.now() + seconds * 1000;
  for (let down = true; performance.now() < end; down = !down)
    await devtools.send('Input.synthesizeScrollGesture', {
      x: 195,
      y: 500,
      yDistance: down ? -4000 : 4000,
      speed: 4000,
      gestureSourceType: 'mouse',
    });
}

/** Milliseconds between the frames that the page drew. */
export async function framesDuring(page: Page, work: () => Promise<void>): Promise<number[]> {
  await page.evaluate(() => {
    const frames: number[] = [];
    let before = performance.now();
    const next = (now: number) => {
      frames.push(now - before);
      before = now;
      requestAnimationFrame(next);
    };
    requestAnimationFrame(next);
    Object.assign(window, { frames });
  });
  await work();
  return page.evaluate(() => (window as unknown as { frames: number[] }).frames.slice(1));
}

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** Microseconds that the thread itself has worked. */
  tdur?: number;
  args: { name?: string };
}

/**
 * The longest piece of work of the page's own thread, in ms: a frame waits that long at most. The work is done some
 * times, and the median counts, so that what else the machine does hardly does.
 */
export async function longestTask(devtools: CDPSession, work: () => Promise<unknown>): Promise<number> {
  const longest: number[] = [];
  while (longest.length < 5) longest.push(await longestOfOne(devtools, work));
  return longest.sort((a, b) => a - b)[2]!;
}

async function longestOfOne(devtools: CDPSession, work: () => Promise<unknown>): Promise<number> {
  const events: TraceEvent[] = [];
  const collect = ({ value }: { value: object[] }) => events.push(...(value as TraceEvent[]));
  devtools.on('Tracing.dataCollected', collect);
  await devtools.send('Tracing.start', {
    traceConfig: { includedCategories: ['toplevel', '__metadata'], excludedCategories: ['*'] },
    transferMode: 'ReportEvents',
  });
  await work();
  const ended = new Promise((resolve) => devtools.once('Tracing.tracingComplete', resolve));
  await devtools.send('Tracing.end');
  await ended;
  devtools.off('Tracing.dataCollected', collect);
  const threads = events.filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain');
  const tasks = events.filter(
    ({ pid, tid, tdur }) => tdur && threads.some((thread) => thread.pid === pid && thread.tid === tid),
  );
  return Math.max(0, ...tasks.map(({ tdur = 0 }) => tdur)) / 1000;
}

/** Trades that go round all scrips, at their pace also when a timer comes late. */
export function tradeSteadily(world: World, scrips: readonly Scrip[], perSecond: number) {
  const start = performance.now();
  let sent = 0;
  const timer = setInterval(() => {
    const due = ((performance.now() - start) / 1000) * perSecond;
    for (; sent < due; sent++) {
      const scrip = scrips[(sent * 7) % scrips.length]!;
      const { close } = world.quote(scrip);
      world.trade(scrip, close + ((sent % 41) - 20) * scrip.tick, scrip.lot);
    }
  }, 10);
  return {
    end: () => {
      clearInterval(timer);
      return sent;
    },
  };
}

/** What the page's own thread has worked so far. Unlike frames it hardly depends on what else the machine does. */
export async function taskSeconds(devtools: CDPSession): Promise<number> {
  const { metrics } = await devtools.send('Performance.getMetrics');
  return metrics.find(({ name }) => name === 'TaskDuration')!.value;
}
