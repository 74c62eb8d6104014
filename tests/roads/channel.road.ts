import type { Page } from 'playwright-core';
import { beforeEach, describe, expect, test } from 'vitest';
import { methods } from '../../practice/services/login';
import type { Call, Reply } from '../../practice/types';
import { openRoad } from '../harness';

const road = openRoad();
const order = '1=1|7=1001|31=ABCIND|32=EQ|11=1|12=10|14=245050|18=901|25=55|72=1|101=24505.00|368=D|399=100';

/** The same login at a broker whose interactive server brings the prices, too. */
async function withOneServer(call: Call): Promise<Reply> {
  const reply = await methods['TessvalJSONWCF.svc/Login']!(call);
  return { ...reply, ResponseString: reply.ResponseString.replace('|5046=ON|', '|5046=OFF|') };
}

const toasts = (page: Page) => page.locator('.toast').allTextContents();
const connections = () => [road.broker.interactive.connections, road.broker.broadcast.connections];
/** Session tokens with which the sockets have logged on. */
const logOns = () =>
  [...road.broker.interactive.received, ...road.broker.broadcast.received]
    .filter(({ code }) => code === '255' || code === '101')
    .map(({ fields }) => fields['4']);

describe.each([
  { servers: 'one server', open: [1, 0] },
  { servers: 'two servers', open: [1, 1] },
])('With $servers', ({ servers, open }) => {
  beforeEach(() => {
    delete road.broker.world.configuration['AUTO_LOGIN_FLAG'];
    if (servers === 'one server') road.broker.behave('Login', { answer: withOneServer });
  });

  test('A session from login to logout', async () => {
    const page = await road.logIn();
    await expect.poll(connections).toEqual(open);
    await expect.poll(logOns).toHaveLength(open[0]! + open[1]!);

    road.broker.push(`64=124|${order}`);
    await expect.poll(() => toasts(page)).toEqual([expect.stringContaining('ABCIND EQ  BOUGHT')]);

    road.broker.interactive.cut();
    const { TSVK100, TSVK101, TSVK103 } = road.broker.world.texts;
    const told = servers === 'one server' ? [TSVK101, TSVK103] : [TSVK100];
    await expect.poll(async () => (await toasts(page)).slice(1)).toEqual(told);

    await page.getByRole('button', { name: 'Menu', exact: true }).tap();
    await page.getByRole('button', { name: 'Log out' }).tap();
    await page.getByRole('button', { name: 'Yes' }).tap();
    await expect.poll(connections).toEqual([0, 0]);
  });

  test('A session that takes the place of an expired one', async () => {
    road.broker.world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
    const page = await road.logIn();
    await expect.poll(connections).toEqual(open);
    await expect.poll(logOns).toHaveLength(open[0]! + open[1]!);
    const [before] = logOns();
    road.broker.forget();

    road.broker.push('64=109|451=2');
    await expect.poll(logOns, { timeout: 10_000 }).toHaveLength(open[0]! + open[1]!);
    expect(new Set(logOns()).size).toBe(1);
    expect(logOns()).not.toContain(before);
    await page.waitForTimeout(300);
    expect(connections()).toEqual(open);
  });
});
