/*
 * Visits the screens in turn and then asks the browser's debugger which screen elements are out of
 * the document but still in memory. The names of those screens come back to the test, which
 * tolerates one leftover of a name and fails on a second.
 */
import type { CDPSession } from 'playwright-core';
import { expect, test } from 'vitest';
import { open, RESEARCH, SCREENS, TRADING } from '../access';
import { openRoad } from '../harness';

const road = openRoad();

/** Screens that are out of the page and still held by something. */
async function heldScreens(session: CDPSession): Promise<string[]> {
  const objectGroup = 'screens';
  const prototype = await session.send('Runtime.evaluate', {
    expression: 'HTMLDivElement.prototype',
    objectGroup,
  });
  const { objects } = await session.send('Runtime.queryObjects', {
    prototypeObjectId: prototype.result.objectId!,
    objectGroup,
  });
  // This text runs inside the page, with the array of found elements as its this; only the titles
  // cross back, as plain values.
  const names = `function () {
    const left = this.filter((each) => each.classList.contains('screen') && !each.isConnected);
    return left.map((each) => each.querySelector('ion-title')?.textContent.trim());
  }`;
  const { result } = await session.send('Runtime.callFunctionOn', {
    objectId: objects.objectId!,
    functionDeclaration: names,
    returnByValue: true,
  });
  // what was found would be held from here
  await session.send('Runtime.releaseObjectGroup', { objectGroup });
  return result.value as string[];
}

test('However often a screen is opened, none stays behind each time', async () => {
  const page = await road.logIn({ path: SCREENS });
  const session = await page.context().newCDPSession(page);
  // Two rounds are needed: a screen that is held after each visit then shows up twice, while one
  // that is merely remembered shows up once.
  for (let visit = 0; visit < 2; visit++)
    for (const { names } of [...TRADING, ...RESEARCH]) for (const name of names) await open(page, name);
  await open(page, 'MarketMain');
  // something may remember the last one that it has served
  const piled = async () => {
    const held = await heldScreens(session);
    // Keeps each name beyond its first occurrence: of A, B, A only the second A remains, as its
    // index 2 differs from the first index 0.
    return held.filter((name, at) => held.indexOf(name) !== at);
  };
  await expect.poll(piled, { timeout: 60_000, interval: 1000 }).toEqual([]);
});
