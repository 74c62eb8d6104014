import { expect, test, vi } from 'vitest';
import { fetchWithin } from './fetchWithin';

test('An answer that came while the phone slept is read, though its time has passed', async () => {
  let now = 0;
  const timers = new Map<number, { due: number; task: () => void }>();
  vi.stubGlobal('setTimeout', (task: () => void, ms: number) => {
    timers.set(timers.size, { due: now + ms, task });
    return timers.size - 1;
  });
  vi.stubGlobal('clearTimeout', (timer: number) => void timers.set(timer, NEVER));
  const wakeAfter = (ms: number) => {
    now += ms;
    for (const [timer, { due, task }] of [...timers])
      if (due <= now) {
        timers.set(timer, NEVER);
        task();
      }
  };
  let answer = (_: Response) => {};
  vi.stubGlobal('fetch', () => new Promise<Response>((come) => (answer = come)));
  const asked = fetchWithin('/', 45_000, {}, (response) => response.text());
  // browsers run the timers that are due before they hand over what has arrived
  wakeAfter(60_000);
  answer(new Response('done'));
  expect(await asked).toBe('done');

  const lost = fetchWithin('/', 45_000, {}, (response) => response.text());
  wakeAfter(60_000);
  wakeAfter(3000);
  await expect(lost).rejects.toThrow('There was no answer');
});

test('What leaves while nobody sees the page is answered, also where a server allows no workers', async () => {
  vi.stubGlobal('document', { hidden: true });
  const Refused = class {
    constructor() {
      throw new Error('The operation is insecure.');
    }
  };
  vi.stubGlobal('Worker', Refused);
  vi.stubGlobal('fetch', async () => new Response('done'));
  expect(await fetchWithin('/', 45_000, {}, (response) => response.text(), true)).toBe('done');
});

const NEVER = { due: Number.POSITIVE_INFINITY, task: () => {} };
