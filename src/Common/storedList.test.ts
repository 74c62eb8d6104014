/*
 * Takes a stored list through a load and the comparison after it, with different pairs of a kept
 * version and one told by the server. The map `kept` stands for the device's storage, a mock
 * counts the fetches, and fake timers hold the comparison back, so that the state before and after
 * it can be checked apart.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { storeIn } from './fixture';
import { Global } from './Global';
import { StoredList } from './storedList';

const kept = new Map<string, string>();
const fetch = vi.fn(async () => ({ list: [{ from: 'server' }] }));
const list = new StoredList<{ from: string }>('LIST', fetch, ({ length }) => length > 0);

beforeEach(() => {
  vi.useFakeTimers();
  kept.clear();
  storeIn(kept);
  fetch.mockClear();
  // A reply without a ResponseDictionary fills in nothing, so the versions stay as the case has
  // set them.
  vi.stubGlobal('fetch', async () => Response.json({ ResponseStatus: true }));
});
afterEach(() => {
  vi.useRealTimers();
  // Global.ModuleVersion outlives a case: a version left there would reach the next one that
  // expects none.
  delete Global.ModuleVersion['LIST'];
});

/** An empty version belongs to a list that came without one, and none to a device that has no list. */
test.each([
  ['5', '5', 'device', 'device', '5'],
  ['5', '6', 'device', 'server', '6'],
  ['5', undefined, 'device', 'server', '5'],
  ['', '5', 'server', 'server', '5'],
  ['', undefined, 'server', 'server', ''],
  [undefined, '5', 'server', 'server', '5'],
  [undefined, undefined, 'server', 'server', ''],
])(
  'Version %j here and %j there: a start with the list of the %s, and the next one with that of the %s',
  async (here, there, now, next, version) => {
    if (here !== undefined) kept.set('LIST', '[{"from":"device"}]').set('LISTVER', here);
    if (there) Global.ModuleVersion['LIST'] = there;
    expect(await list.load()).toEqual([{ from: now }]);
    expect(fetch).toHaveBeenCalledTimes(now === 'server' ? 1 : 0);
    await vi.runAllTimersAsync();
    expect(fetch).toHaveBeenCalledTimes(next === 'server' ? 1 : 0);
    expect([list.last, kept.get('LISTVER')]).toEqual([[{ from: next }], version]);
  },
);
