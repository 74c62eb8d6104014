import { afterAll, vi } from 'vitest';

/** Where nothing else runs, turns take no time, and a call would be given up before its answer can be there. */
const SHORTEST_TURN_MS = 1 / 40;

/**
 * For a file whose tests wait for seconds, as a client would: a millisecond is a turn of the event loop, soon over, and as
 * long on a busy machine.
 */
export function turnClock(): void {
  const now = performance.now.bind(performance);
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'performance', 'Date'],
  });
  let last = now();
  let turns = setImmediate(function turn() {
    if (now() - last >= SHORTEST_TURN_MS) {
      vi.advanceTimersByTime(1);
      last = now();
    }
    turns = setImmediate(turn);
  });
  afterAll(() => clearImmediate(turns));
}
