import { afterEach, beforeEach, vi } from 'vitest';
// the application loads these later, and the quick clock would not wait for them
import './bookRequest';
import './lostLegs';
import './ordersNow';
import './readPositions';
import './tradeRecord';

/** Servers answer in real time: the test's own clock goes on in small steps, and gives each some turns to answer in. */
const [TURNS, STEP_MS] = [10, 20];
const { setTimeout: wait } = globalThis;

/** So that what takes a minute is over in a second or two. */
export function openQuickClock(): void {
  let now = Date.now();
  let stop = () => {};
  beforeEach(() => {
    let isOver = false;
    stop = () => {
      isOver = true;
    };
    vi.useFakeTimers({
      now,
      toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'performance', 'Date'],
    });
    const run = async () => {
      while (!isOver) {
        await new Promise((done) => wait(done, 1));
        for (let turn = 0; turn < TURNS; turn++) await new Promise((done) => setImmediate(done));
        if (!isOver) vi.advanceTimersByTime(STEP_MS);
      }
    };
    void run();
  });
  afterEach(() => {
    stop();
    // what is told twice in a second passes for one message
    now = Date.now();
    vi.useRealTimers();
  });
}
