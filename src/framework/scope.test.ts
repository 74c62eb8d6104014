/*
 * Checks how scopes inherit values, run their watches, schedule redraws and end. A new root scope
 * is made before each test, and its error callback writes into one shared array, so a test reads
 * there what went wrong while the code under test carries on. The clock is faked: a refresh is
 * merely a request, and its effect can be checked once the test has moved time forward. What a
 * test stores on the root is therefore gone for the next one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createRootScope, nodeOf } from './scope';
import type { ScreenScope } from './types';

const failures: string[] = [];
let root: ScreenScope;

beforeEach(() => {
  vi.useFakeTimers();
  failures.length = 0;
  root = createRootScope((operation, error) => failures.push(`${operation}: ${(error as Error).message}`));
});

afterEach(() => {
  vi.useRealTimers();
});

const frame = () => vi.advanceTimersByTime(20);

test('Reads go through to the parent, a write stays on its scope', () => {
  root.IsLoggedIn = true;
  root.DefaultIndices = ['root'];
  const screen = root.child({ title: 'Orders' });
  const widget = screen.child();
  expect([widget.IsLoggedIn, widget.title]).toEqual([true, 'Orders']);
  widget.title = 'Trades';
  screen.DefaultIndices = ['screen'];
  expect([screen.title, widget.DefaultIndices, root.DefaultIndices]).toEqual([
    'Orders',
    ['screen'],
    ['root'],
  ]);
  root.IsLoggedIn = false;
  expect(widget.IsLoggedIn).toBe(false);
});

test('A watch whose value is not there yet neither breaks its screen nor stays silent later', () => {
  const seen: unknown[] = [];
  root.watch(
    () => root.model.price,
    (price) => seen.push(price),
    true,
  );
  // With no model on the root, reading its price throws inside the watch. The error is logged and
  // the watch marked broken, which also keeps the immediate call from passing undefined on.
  expect(failures).toHaveLength(1);
  root.model = { price: 5 };
  root.refresh();
  frame();
  expect([seen, failures.length]).toEqual([[5], 1]);
});

test('Watches run once a frame, see what other watches changed, and look as deep as they are told', () => {
  const seen: string[] = [];
  root.quantity = 1;
  root.rows = [{ price: 1 }];
  root.watch(
    () => root.total,
    (total) => seen.push(`total ${total}`),
  );
  root.watch(
    () => root.quantity,
    (quantity: number, before) => {
      root.total = quantity * 100;
      seen.push(`quantity ${before} ${quantity}`);
    },
  );
  root.watch(
    () => root.rows,
    () => seen.push('rows'),
    false,
    1,
  );
  root.watch(
    () => root.rows,
    () => seen.push('prices'),
    true,
    2,
  );
  expect(seen.splice(0)).toEqual(['prices']);

  root.quantity = 2;
  root.refresh();
  root.quantity = 3;
  root.refresh();
  expect(seen).toEqual([]);
  frame();
  // Both refreshes fall into one frame, so the value 2 is skipped and the handler gets 1 and 3.
  // The watch on the total was added first and has already been looked at when 300 is set; it
  // takes another pass to notice.
  expect(seen.splice(0)).toEqual(['quantity 1 3', 'total 300']);

  // The array and its row are still the same objects. At depth 1 the copy holds the row itself and
  // finds no difference; at depth 2 the row was copied too, with its old price 1.
  root.rows[0].price = 2;
  root.refresh();
  frame();
  expect(seen.splice(0)).toEqual(['prices']);
  root.rows.push({ price: 3 });
  root.refresh();
  frame();
  expect(seen.splice(0)).toEqual(['rows', 'prices']);
});

test('Live figures are redrawn at most ten times a second, the last one too, and hold up nothing else', () => {
  const seen: number[] = [];
  root.price = 0;
  root.watch(
    () => root.price,
    (price) => seen.push(price),
  );
  for (let quote = 1; quote <= 60; quote++) {
    root.price = quote;
    root.refreshSoon();
    vi.advanceTimersByTime(5);
  }
  // Sixty quotes 5 ms apart take 300 ms, which leaves room for three redraws at ten a second.
  expect(seen.length).toBeLessThanOrEqual(3);
  vi.advanceTimersByTime(120);
  expect(seen.at(-1)).toBe(60);
  root.price = 61;
  root.refreshSoon();
  root.refresh();
  frame();
  expect(seen.at(-1)).toBe(61);
});

test('Two watches that change each other do not hang the screen; one that cannot be read is logged once', () => {
  root.a = 0;
  root.b = 0;
  root.watch(
    () => root.a,
    () => root.b++,
  );
  root.watch(
    () => root.b,
    () => root.a++,
  );
  root.model = { price: 1 };
  root.watch(
    () => root.model.price,
    () => {},
  );
  // From here the getter throws in each of the three frames, but the broken flag lets the first
  // error alone be logged.
  root.model = undefined;
  for (let i = 0; i < 3; i++) {
    root.a++;
    root.refresh();
    frame();
  }
  expect(failures).toHaveLength(1);
});

test('Timers and what a scope owns end with it, newest first; what breaks stops nothing else', () => {
  const done: string[] = [];
  const screen = root.child();
  const dialog = screen.child();
  screen.own(() => done.push('first'));
  screen.own(() => {
    throw new Error('broken end');
  });
  screen.own(() => done.push('last'));
  dialog.own(() => done.push('dialog'));
  screen.every(100, () => done.push('tick'));
  screen.after(250, () => done.push('late'));
  screen.after(50, () => done.push('once')).cancel();
  vi.advanceTimersByTime(220);
  nodeOf(screen).end();
  vi.advanceTimersByTime(500);
  // Ticks fall at 100 and 200 ms; the end at 220 comes before the late task at 250. The child ends
  // first, then the endings run backwards past the one that throws.
  expect(done).toEqual(['tick', 'tick', 'dialog', 'last', 'first']);
  expect(failures).toEqual(['end: broken end']);

  // A late reply may still speak to the scope.
  screen.refresh();
  screen.after(10, () => done.push('after the end'));
  // Owning something on an ended scope runs its ending immediately, so a late caller leaves
  // nothing open.
  screen.own(() => done.push('at once'));
  frame();
  expect(done.at(-1)).toBe('at once');
  expect([screen.ended, dialog.ended, root.ended]).toEqual([true, true, false]);
});
