/*
 * Builds the application for production into a temporary folder and serves it from a small server
 * of its own, while the services stay at the address of the road's broker. Pages therefore talk
 * across origins, under the headers that the README advises. The build comes before the server
 * listens, and the address is known after that. All tests share the folder, and the last one
 * builds into it again, so a test that needs the first build belongs before it.
 */
import { execFile } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { clients } from '../../practice/clients';
import { sendSite } from '../../practice/http';
import { orders } from '../../practice/services/orders';
import { root } from '../../tools/install.mjs';
import { openRoad } from '../harness';
import { findScrip } from '../orders';
import { sendTwiceFromAfar } from '../sentTwice';

/** As a brokerage has it: a web server with the headers of the README, and the services on another host. */

const road = openRoad();
const site = mkdtempSync(join(tmpdir(), 'site-'));
const server = createServer(async (request, response) => {
  // Headers go on before sendSite writes, since they cannot be changed once the response has
  // begun. Reading them per request also means that the broker's address is asked for when it is
  // needed, not while the file loads.
  for (const [name, value] of advised()) response.setHeader(name, value);
  const isThere = await sendSite(site, new URL(request.url!, 'http://localhost').pathname, response);
  if (!isThere) response.writeHead(404).end();
});
let address: string;

beforeAll(async () => {
  await build();
  // Port 0 lets the system pick a free one, which can be read after listening has begun.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  address = `http://localhost:${(server.address() as AddressInfo).port}/`;
});
afterAll(() => {
  server.close();
  rmSync(site, { recursive: true });
});

function advised(): [string, string][] {
  // Takes the name and the quoted value from each matching line: add_header A "b"; becomes the
  // pair A and b. A line written without the quotes or the semicolon is passed over.
  const lines = readFileSync(`${root}README.md`, 'utf8').matchAll(/add_header (\S+) "(.+)";/g);
  // Puts the local addresses in place of the example host. Whatever follows the host in the text,
  // such as a port, stays as it is.
  const here = (text: string) =>
    text
      .replaceAll('https://trade.example.in', road.broker.address)
      .replaceAll('wss://trade.example.in', 'ws://127.0.0.1');
  return Array.from(lines, ([, name, value]) => [name!, here(value!)]);
}

/** The command line refuses a second build at a time, and other roads have theirs. */
const BUILD = `import { build } from 'vite';
await build({ logLevel: 'warn', build: { outDir: process.argv[1], emptyOutDir: false } });`;

/** The files of the version before stay where they are. */
async function build(settings: Record<string, string> = {}) {
  const { address: services, publicKey } = road.broker;
  // The settings come last and so win over the values before them.
  const env = { VITE_BASE_URL: `${services}/`, VITE_RSA_PUBLIC_KEY: publicKey, ...settings };
  // Runs the script in a Node process of its own. With -e there is no script path, so the folder
  // is argv[1]. A build that exits with an error rejects the promise and fails the caller.
  await promisify(execFile)(process.execPath, ['--input-type=module', '-e', BUILD, site], {
    cwd: root,
    env: { ...process.env, NODE_ENV: 'production', ...env },
  });
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/**
 * Starts waiting for the new page before the tap. The other way round, a page that opens quickly
 * could be missed.
 */
async function pageAfter(page: Page, tap: () => Promise<void>): Promise<Page> {
  const [opened] = await Promise.all([page.context().waitForEvent('page'), tap()]);
  return opened;
}

test('A client pays on the page of his bank and sells with the yes of his depository', async () => {
  const { world } = road.broker;
  const { account, depository } = clients(world).get('CDSL08')!;
  // The shares are held at the depository before the login: 40 of them, of which 10 are sold
  // below.
  orders(world)
    .books(account)
    .hold(findScrip(world, { segment: 1, symbol: 'ABCIND' }), 40, { place: depository });
  const page = await road.logIn({ path: address, fresh: true }, account);
  await button(page, 'More').tap();
  await page.locator('.all-screens').getByText('Funds view').tap();
  await page.getByRole('contentinfo').getByText('Transfer funds').tap();
  // Slides out of view are inert; the selector keeps the amount from going into one of those.
  await page.locator('.slide:not([inert])').getByLabel('Amount in rupees').fill('300');
  const bank = await pageAfter(page, () => button(page, 'Add money').tap());
  await button(bank, 'Pay').click();
  await bank.getByText('Paid: Rs. 300.00').waitFor();
  await bank.close();
  await page.getByText('Payment from HDFC Bank · 300.00 · Success').waitFor();
  await button(page, 'Go to funds view').tap();

  await page.getByRole('navigation', { name: 'Main screens' }).getByText('Watch lists').tap();
  await page.locator('.scrip-line:visible').filter({ hasText: 'ABCIND' }).first().tap();
  await button(page, 'Sell').tap();
  await page.getByLabel('Quantity', { exact: true }).fill('10');
  await page.locator('.order-submit .main').last().tap();
  const there = await pageAfter(page, () => page.getByRole('button', { name: /^Authenticate/ }).tap());
  await button(there, 'Authorise').click();
  await button(page, 'Confirm sell').tap();
  await page.locator('[data-screen="Main.OrderResult"]').waitFor();
  // Any text with a digit will do: together with the empty reason it shows that the order got a
  // number and was not rejected.
  const exchangeNumber = expect.stringMatching(/\d/);
  await expect
    .poll(() => orders(world).orders)
    .toMatchObject([{ side: 'S', quantity: 10, reason: '', exchangeNumber }]);
  // the broker's log follows what goes to a depository
  expect(road.takeErrors()).toEqual([expect.stringContaining('EDIS Req')]);
});

// The view is given as a function because this line runs while the file loads, when beforeAll has
// not yet set the address.
sendTwiceFromAfar(road, () => ({ path: address }));

test('The next start is one of the new version', async () => {
  // The address of the module script serves as the mark of a build, to be compared before and
  // after.
  const program = (page: Page) => page.locator('script[type="module"]').getAttribute('src');
  const page = await road.logIn({ path: address, fresh: true });
  await button(page, 'Menu').tap();
  const { version } = JSON.parse(readFileSync(`${root}package.json`, 'utf8'));
  await page.getByText(`Version ${version}`).waitFor();
  const before = await program(page);

  // A changed setting makes the built program differ, so its script gets another name.
  await build({ VITE_NEWS_CLIENT_CODE: 'ZZ' });
  // A second page in the same context shares storage and cache with the first, as a new start on
  // the same device would.
  const next = await page.context().newPage();
  await next.goto(address);
  expect(await program(next)).not.toBe(before);
  await next.locator('[data-screen="Main.MarketMain"]').waitFor();
});
