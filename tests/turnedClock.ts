import { afterAll, vi } from 'vitest';

/**
 * For a file whose tests wait for seconds, as a client would: a millisecond is a turn of the event loop, soon over, and as
 * long on a busy machine.
 */
export function turnClock(): void {
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'performance'],
  });
  let turns = setImmediate(function turn() {
    vi.advanceTimersByTime(1);
    turns = setImmediate(turn);
  });
  afterAll(() => clearImmediate(turns));
}
