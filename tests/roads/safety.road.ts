/*
 * These two tests check what the page lets run and what it keeps: injected script sources must not
 * execute, and a login must leave neither its screen nor its text in the fields. Both wait for the
 * market screen before they act.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openRoad } from '../harness';

const road = openRoad();
const KNOWN = { GuestRegister: '1', Walkthrough: '1' };

const until = (page: Page, screen: string) =>
  page.locator(`[data-screen="Main.${screen}"] .screen:not([inert])`).first().waitFor();

test('A script that slips into the page does not run', async () => {
  const page = await road.open({ stored: KNOWN });
  await until(page, 'MarketMain');
  const ran = await page.evaluate(async () => {
    const place = document.createElement('div');
    place.innerHTML = '<img src="x:" onerror="ran.push(1)"><a href="javascript:ran.push(2)">Link</a>';
    const scripts = ['', 'data:text/javascript,ran.push(4)'].map((src) => {
      const script = document.createElement('script');
      if (src) script.src = src;
      else script.textContent = 'ran.push(3)';
      return script;
    });
    // Each source pushes its own number from 1 to 4, so a failure names those that ran. The array
    // must be on the window before anything is appended.
    const marks: number[] = [];
    Object.assign(window, { ran: marks });
    document.body.append(place, ...scripts);
    place.querySelector('a')!.click();
    // Image errors and external scripts come later than the append, so an immediate look would
    // prove nothing.
    await new Promise((settle) => setTimeout(settle, 300));
    return marks;
  });
  expect(ran).toEqual([]);
  road.takeErrors();
});

test('Nothing of a login stays in the page, also where the menu wants every screen kept', async () => {
  for (const entry of road.broker.world.menu) entry.cached = true;
  const page = await road.logIn();
  await until(page, 'MarketMain');
  await expect.poll(() => page.locator('.screen').count()).toBe(1);
  const fields = await page
    .locator('input')
    .evaluateAll((all) => all.map((field) => (field as HTMLInputElement).value));
  expect(fields).not.toContain('practice1');
});
