import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { html, refusal, reply } from '../../practice/types';
import { openRoad } from '../harness';

const road = openRoad();
const PAGES = 3;

beforeEach(() => {
  road.broker.behave('GetMessages', {
    answer: ({ fields }) => {
      const page = Number(fields['page']);
      const rows = Array.from({ length: page < PAGES ? 20 : 5 }, (_, row) => `Message ${page}.${row + 1}`);
      return reply(rows.join('|'));
    },
  });
});

/** Of another origin than the application, as every bank is. */
function depository(host = 'localhost'): string {
  const session = road.broker.world.startSession(road.broker.world.accounts[0]!);
  const request = `sessionID=${session.token}&depository=CDSL&ScripDetails=[{ISIN:'INE1',Quantity:5,ISINName:'TCS'}]`;
  const address = new URL(`/pages/depository?enct=${btoa(request)}`, road.broker.address);
  address.hostname = host;
  return address.href;
}

const open = (address: string, view = {}) =>
  road.open({ path: `/tests/pages/blocks.html?page=${encodeURIComponent(address)}`, ...view });

async function authorise(page: Page): Promise<Page> {
  const opened = page.waitForEvent('popup');
  await page.getByRole('button', { name: 'Authorise' }).click();
  return opened;
}

const outcome = (page: Page, text: string) =>
  page.getByRole('status').getByText(text, { exact: true }).waitFor();

test('A list grows as the client scrolls; a page that was lost comes when he asks for it', async () => {
  const page = await open('');
  await page.getByText('Message 1.20').waitFor();
  await page.getByText('Message 2.20').scrollIntoViewIfNeeded();
  await page.getByText('Message 3.5').waitFor();
  expect(await page.locator('.plain').count()).toBe(45);
  expect(road.broker.received('GetMessages')).toHaveLength(PAGES);

  road.broker.behave('GetMessages', { answer: refusal('Later') });
  for (const dark of [false, true]) {
    const empty = await open('', { dark });
    await empty.getByText('Your messages could not be loaded').waitFor();
    await road.picture(empty, `list-lost-${dark ? 'dark' : 'light'}`);
    road.broker.behave('GetMessages', { answer: reply(Array(20).fill('Message').join('|')), times: 1 });
    await empty.getByRole('button', { name: 'Try again' }).click();
    await empty.getByText('Not everything could be loaded').scrollIntoViewIfNeeded();
    await road.picture(empty, `list-end-${dark ? 'dark' : 'light'}`);
    const asked = road.broker.received('GetMessages').length;
    await empty.getByRole('button', { name: 'Try again' }).click();
    await expect.poll(() => road.broker.received('GetMessages').length).toBe(asked + 1);
  }
});

test('A page of another origin tells the application what the client did there', async () => {
  const page = await open(depository());
  const opened = await authorise(page);
  await outcome(page, 'Waiting');
  await opened.getByRole('button', { name: 'Authorise', exact: true }).click();
  await outcome(page, 'Success, closed');
  await expect.poll(() => opened.isClosed()).toBe(true);
  expect(road.broker.received('GET /pages/depository')).toHaveLength(1);

  // a window that is closed before it has a page may stay open for good
  const again = await authorise(page);
  await again.getByRole('button', { name: 'Authorise', exact: true }).waitFor();
  await again.close();
  await outcome(page, 'Not known, closed');
});

test('What the page says just before it closes itself counts, also on a busy phone', async () => {
  const said = `opener.postMessage({ respdata: '{"Status":"Success"}' }, '*')`;
  road.broker.behave('GET /pages/depository', {
    answer: html(`<h1>Bank</h1><script>setTimeout(() => { ${said}; close(); }, 200)</script>`),
  });
  for (let visit = 0; visit < 6; visit++) {
    const page = await open(depository());
    await authorise(page);
    await page.evaluate(() => {
      const end = performance.now() + 2000;
      const work = () => {
        const pause = performance.now() + 50;
        while (performance.now() < pause);
        if (pause < end) setTimeout(work);
      };
      work();
    });
    await outcome(page, 'Success, closed');
    await page.close();
  }
});

test('A page of another origin cannot lead the application away', async () => {
  const hostile = `<h1 onclick="
    for (const target of [opener, opener.top, opener.parent])
      try { target.location = '/pages/tour' } catch {}
    opener.postMessage({ respdata: '{&quot;Status&quot;:&quot;Tried&quot;}' }, '*')">Bank</h1>`;
  road.broker.behave('GET /pages/depository', { answer: html(hostile) });
  const page = await open(depository());
  await (await authorise(page)).locator('h1').click();
  await outcome(page, 'Tried, closed');
  expect(road.broker.received('GET /pages/tour')).toEqual([]);
});

test('On a phone the result is read from the page', async () => {
  const page = await open(depository('127.0.0.1'), { phone: { platform: 'android' } });
  await page.getByRole('button', { name: 'Authorise' }).click();
  const opened = page.frameLocator('dialog iframe');
  await opened.getByRole('button', { name: 'Authorise', exact: true }).click();
  await outcome(page, 'Success, closed');

  await page.getByRole('button', { name: 'Authorise' }).click();
  await opened.getByRole('button', { name: 'Refuse', exact: true }).waitFor();
  await page.getByRole('button', { name: 'Done' }).click();
  await outcome(page, 'Not known, closed');
});
