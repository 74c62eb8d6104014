/*
 * Tests the harness itself by causing the troubles it is meant to notice. Each of these tests
 * provokes errors in a page and then collects them with takeErrors, comparing them with what
 * should have been reported. The login test checks instead that a session and the first messages
 * reach the broker.
 */
import { expect, test } from 'vitest';
import { openRoad } from '../harness';

const road = openRoad();

test('An error in the page or in the log of the broker fails a road', async () => {
  const page = await road.open();
  await page.evaluate(async () => {
    // Thrown from a timer, the error is uncaught in the page. Thrown directly, it would reject
    // evaluate and end the test here.
    setTimeout(() => {
      throw new Error('Broken page');
    });
    const body = JSON.stringify({ strRequest: 'MESSAGE=Broken model' });
    await fetch('/TessvalJSONWCF.svc/LogError', { method: 'POST', body });
  });
  // The s flag lets the dot match line breaks, so the two reports may be several lines apart;
  // their order still counts.
  expect(road.takeErrors().join()).toMatch(/Broken page.*Broken model/s);
});

test('A connection that the broker refuses is the application’s to handle, one to anywhere else fails a road', async () => {
  const page = await road.open();
  const { interactive } = road.broker;
  interactive.refusing = true;
  const fails = (port: number) =>
    page.evaluate((to) => {
      const socket = new WebSocket(`ws://127.0.0.1:${to}/`);
      // Resolves on the error event, so evaluate returns once the connection has failed.
      return new Promise<void>((failed) => socket.addEventListener('error', () => failed()));
    }, port);
  const site = Number(new URL(road.broker.address).port);
  await fails(interactive.port);
  await fails(site);
  const told: string[] = [];
  await expect
    .poll(() => {
      // Gathers what every poll takes, so that errors arriving at different moments end up in one
      // list. It must hold a single entry, for the site's port; the refused interactive port adds
      // none.
      told.push(...road.takeErrors());
      return told;
    })
    .toEqual([expect.stringContaining(`:${site}/`)]);
});

test('A client logs in and is joined to both sockets', async () => {
  await road.logIn();
  expect([...road.broker.world.sessions].map((session) => session.account.userId)).toEqual(['ASHA01']);
  await road.broker.receivesMessage('255');
  await road.broker.receivesMessage('101');
});

test('Text that nobody can read to its end fails a road', async () => {
  const page = await road.open({ width: 320 });
  // Five faults and two exceptions. With its margin of 280 pixels the third text runs past the
  // screen of 320 and makes the page scroll sideways too. "below" has no height, so "above" is
  // drawn over it. The last two are cut by an ellipsis or can be scrolled, and must not be
  // reported.
  await page.setContent(`<meta name="viewport" content="width=device-width, initial-scale=1"><main style="width: 300px; font: 16px sans-serif">
    <p style="width: 40px; overflow: hidden; white-space: nowrap">cut off</p>
    <p style="height: 10px; overflow: hidden">too low</p>
    <p style="margin-left: 280px; white-space: nowrap">beyond the edge</p>
    <p style="height: 0; margin: 0">below</p><p style="margin: 0">above</p>
    <p style="width: 40px; overflow: hidden; white-space: nowrap; text-overflow: ellipsis">meant to end early</p>
    <p style="width: 40px; overflow: auto; scrollbar-width: none; white-space: nowrap">a strip to be swiped</p>
  </main>`);
  await road.checkAccess(page);
  const told = road.takeErrors().filter((error) => error.startsWith('Text'));
  expect(told.map((error) => error.replace('Text, page: ', ''))).toEqual([
    '"cut off" in p is cut at the side by p',
    '"too low" in p is cut in its height by p',
    '"beyond the edge" in p is beyond the screen',
    '"below" and "above" lie on each other',
    'The page scrolls sideways',
  ]);
});
