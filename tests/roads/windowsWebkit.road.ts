/*
 * Plays the shared window cases in WebKit, and adds one about a tab that lies behind another. A
 * single WebKit drives all the windows, so each of them is wrapped as a tab that moves the driver
 * to itself before it acts. Every test begins by clearing the storage, and after it the additional
 * windows are closed, since the browser lives on until the end.
 */
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { hasWebKit } from '../../tools/webkit.mjs';
import { openRoad } from '../harness';
import { WebKit } from '../webkit';
import {
  APPLICATION,
  CASES,
  ELSEWHERE,
  NAME,
  OWN,
  pause,
  SLOW_MS,
  shows,
  type Tab,
  Windows,
} from '../windows';

const road = openRoad();
const windows = new Windows(road);

function tabOfWebKit(webkit: WebKit, handle: string): Tab {
  // The driver has one current window, so the look must come directly before the act. Acts on two
  // tabs have to be awaited one after the other; run side by side, they could land in the wrong
  // one.
  const here = async <Value>(act: () => Promise<Value>): Promise<Value> => {
    await webkit.look(handle);
    return act();
  };
  return {
    open: (path) => here(() => webkit.open(road.broker.address + path)),
    back: () => here(() => webkit.ask('POST', '/back', {})),
    tap: (name) => here(() => webkit.tap('button', name)),
    fill: (label, text) =>
      here(async () => {
        // The tap sets the focus, and selecting what is there makes the typed text replace it
        // instead of being added.
        await webkit.tap('input', label);
        await webkit.run(() => (document.activeElement as HTMLInputElement).select());
        await webkit.type(text);
      }),
    run: (code) => here(() => webkit.run(code)),
    // Nothing is put to sleep here; what should happen meanwhile simply runs.
    sleep: (during) => during(),
  };
}

describe.skipIf(!hasWebKit())('WebKit', () => {
  let webkit: WebKit;
  beforeAll(async () => {
    webkit = await WebKit.start();
  });
  afterEach(async ({ task }) => {
    // The picture is taken before the windows are closed, while the failure can still be seen.
    if (task.result?.state === 'fail') await webkit.picture(`failed-windows-${task.id}`);
    await webkit.closeOthers();
  });
  // If the start failed there is nothing to end, hence the question mark.
  afterAll(() => webkit?.end());

  async function begin(): Promise<void> {
    // Storage belongs to the address of a page, so one of the broker's pages must be open before
    // it can be cleared.
    await webkit.open(road.broker.address + ELSEWHERE);
    await webkit.run(() => {
      sessionStorage.clear();
      localStorage.clear();
      localStorage.setItem('GuestRegister', '1');
      localStorage.setItem('Walkthrough', '1');
      indexedDB.deleteDatabase('kept');
    });
  }

  test('A tab behind another one takes no session: it is renewed when its client is back', async () => {
    const { broker } = road;
    broker.world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
    await begin();
    const [front] = await webkit.windows();
    // The driver can work in the new tab while it stays behind the first one, and that is the
    // state under test.
    const { handle } = await webkit.ask<{ handle: string }>('POST', '/window/new', { type: 'tab' });
    const tab = tabOfWebKit(webkit, handle);
    await tab.open(APPLICATION);
    await windows.logIn(tab, OWN);
    broker.forget();
    // The loop runs over a copy, so ending a session cannot disturb it by changing the collection.
    for (const session of [...broker.world.sessions]) broker.world.endSession(session, 2);
    await pause(SLOW_MS);
    expect(broker.received('Login')).toEqual([]);
    // what is loaded anew there waits as well
    await tab.open(APPLICATION);
    await pause(SLOW_MS);
    expect(broker.received('Login')).toEqual([]);
    // The delete command closes the current window, so the front one is looked at first. With it
    // gone the tab behind comes into view, and its client is logged in again.
    await webkit.look(front!);
    await webkit.ask('DELETE', '/window');
    await shows(tab, OWN);
  });

  test.each(CASES)(NAME, async (given) => {
    await begin();
    // side by side both can be seen
    if (given.beside !== 'nobody') await webkit.ask('POST', '/window/new', { type: 'window' });
    const handles = await webkit.windows();
    await windows.play(
      handles.map((handle) => tabOfWebKit(webkit, handle)),
      given,
    );
  });
});
