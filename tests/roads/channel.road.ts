import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { methods } from '../../practice/services/login';
import { type Kind, subscriptions } from '../../practice/subscriptions';
import type { Call } from '../../practice/types';
import { groupDigits } from '../../src/Trading/scrips/prices';
import { openRoad } from '../harness';
import { findScrip, orderText } from '../orders';

const road = openRoad();

/** The same login at a broker whose interactive server brings the prices, too. */
/** The usual login, but for one field. */
const loginWith = (usual: string, given: string) => async (call: Call) => {
  const reply = await methods['TessvalJSONWCF.svc/Login']!(call);
  return { ...reply, ResponseString: reply.ResponseString.replace(`|${usual}|`, `|${given}|`) };
};
const withOneServer = loginWith('5046=ON', '5046=OFF');

/** What the first screen shows of this client. */
const FIRST_SCREEN = [
  ['ABCIND', 'DELTACO', 'KAVERISTL'],
  [
    ...['ABCIND', 'DELTACO', 'GOLD', 'KAVERISTL', 'LOTUSPHRM', 'LOTUSPHRM'],
    ...['Nifty 50', 'Nifty Bank', 'OMEGABNK', 'SENSEX', 'USDINR'],
  ],
];

const followed = (kind: Kind) =>
  subscriptions(road.broker.world)
    .followed(kind)
    .map(({ symbol }) => symbol)
    .sort();
const onTheWire = () => [followed('touchline'), followed('lastPrice')];
const connections = () => [road.broker.interactive.connections, road.broker.broadcast.connections];
/** Session tokens with which the sockets have logged on. */
const logOns = () =>
  [...road.broker.interactive.received, ...road.broker.broadcast.received]
    .filter(({ code }) => code === '255' || code === '101')
    .map(({ fields }) => fields['4']);

/** Every notice from now on, also those that have had their time. */
async function notices(page: Page): Promise<() => Promise<string[]>> {
  const told = await page.evaluateHandle(() => {
    const texts: string[] = [];
    const look = (records: MutationRecord[]) => {
      for (const { addedNodes } of records)
        texts.push(...Array.from(addedNodes, (node) => node.textContent!));
    };
    new MutationObserver(look).observe(document.querySelector('.toasts')!, { childList: true });
    return texts;
  });
  // a price that a test makes can reach an alert that the client has
  return async () => (await told.jsonValue()).filter((text) => !/LTP|Last Traded Price/.test(text));
}
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

async function logIn(page: Page): Promise<void> {
  await page.getByLabel('User id').fill('ASHA01');
  await page.getByLabel('Password', { exact: true }).fill('practice1');
  await page.getByLabel('Password', { exact: true }).press('Enter');
}

async function logOut(page: Page): Promise<void> {
  await button(page, 'Menu').tap();
  await button(page, 'Log out').tap();
  await button(page, 'Yes').tap();
  await button(page, 'OK').tap();
}

let price = 200_000;

/** A trade reaches the screen, whichever way prices take now. */
async function showsTrades(page: Page): Promise<void> {
  const { world } = road.broker;
  price += 500;
  world.trade(world.scrips.find(({ symbol }) => symbol === 'ABCIND')!, price, 10);
  const rupees = (price / 100).toLocaleString('en-IN', { minimumFractionDigits: 2 });
  await page.locator('.scrip:visible', { hasText: 'ABCIND' }).first().getByText(rupees).waitFor();
}

test.each([
  { servers: 'one server', prices: 'interactive', streaming: [1, 0], polling: [0, 0] },
  { servers: 'two servers', prices: 'broadcast', streaming: [1, 1], polling: [1, 0] },
] as const)('A client’s day with $servers', async ({ prices, streaming, polling }) => {
  const { broker } = road;
  const { TSVK100, TSVK103 } = broker.world.texts;
  const hasOneServer = prices === 'interactive';
  Object.assign(broker.world.configuration, {
    AUTO_LOGIN_FLAG: 'ON',
    AUTOREFRESH_TIMER_VALUE: '200',
    SOCKET_RECONNECTION_TIME_VALUE: '100',
    SOCKET_RECONNECTION_RETRY_COUNT: '2',
  });
  if (hasOneServer) broker.behave('Login', { answer: withOneServer });

  const page = await road.logIn();
  const toasts = await notices(page);
  const streams = async () => {
    await expect.poll(connections).toEqual(streaming);
    await expect.poll(onTheWire).toEqual(FIRST_SCREEN);
    await showsTrades(page);
  };
  const polls = async () => {
    await expect.poll(connections).toEqual(polling);
    expect(onTheWire()).toEqual([[], []]);
    await showsTrades(page);
  };
  const notice = page.locator('.live-notice');
  const losesItsPrices = async () => {
    broker[prices].refusing = true;
    broker[prices].cut();
    await polls();
    await expect
      .poll(() => notice.textContent())
      .toBe([...(hasOneServer ? [TSVK100] : []), TSVK103].join('\n'));
    broker[prices].refusing = false;
    await streams();
    await expect.poll(() => notice.textContent()).toBe('');
  };
  const startsAnew = async (expire: () => void) => {
    const [before] = [...broker.world.sessions];
    broker.forget();
    expire();
    await expect.poll(logOns).toHaveLength(streaming[0] + streaming[1]);
    expect(logOns()).not.toContain(before!.token);
    await streams();
  };

  await streams();
  const trade =
    '1=1|7=1001|31=ABCIND|32=EQ|11=1|12=10|14=245050|18=901|25=55|72=1|101=24505.00|368=D|399=100';
  broker.push(`64=124|${trade}`);
  await expect.poll(toasts).toEqual(['Bought 10 ABCIND at 2,450.50']);

  if (!hasOneServer) {
    broker.forget();
    broker.broadcast.cut();
    await broker.receivesMessage('101');
    await streams();
  }
  await losesItsPrices();
  await expect.poll(async () => (await toasts()).slice(1)).toEqual(['Connected']);

  await logOut(page);
  await expect.poll(connections).toEqual([0, 0]);
  broker.forget();
  await page.waitForTimeout(500);
  expect(broker.received('ProcessCommRequest')).toEqual([]);

  await logIn(page);
  await streams();
  await startsAnew(() => broker.push('64=109|451=2'));
  await losesItsPrices();
  await startsAnew(() => {
    for (const session of [...broker.world.sessions]) broker.world.endSession(session);
    broker.interactive.cut();
  });
  await logOut(page);
  await expect.poll(connections).toEqual([0, 0]);
});

const withoutWebSocket = (page: Page) =>
  page.evaluate(() => void Reflect.deleteProperty(window, 'WebSocket'));

test('A phone without WebSocket polls its prices', async () => {
  road.broker.world.configuration['AUTOREFRESH_TIMER_VALUE'] = '200';
  const page = await road.open({ stored: { GuestRegister: '1', Walkthrough: '1' } });
  await withoutWebSocket(page);
  const toasts = await notices(page);
  await button(page, 'Menu').tap();
  await page.getByRole('navigation').getByRole('button', { name: 'Log in' }).tap();
  await logIn(page);
  await page.locator('.scrip:visible', { hasText: 'ABCIND' }).first().waitFor();
  await showsTrades(page);
  expect(connections()).toEqual([0, 0]);
  expect(await toasts()).toEqual([]);
  const notice = page.locator('.live-notice');
  await expect.poll(() => notice.textContent()).toBe(road.broker.world.texts['TSVK103']);
  expect(await page.locator('iframe').count()).toBe(0);
});

test('Any other browser without it streams through the broker’s page, and polls when that gives up', async () => {
  const { broker } = road;
  const { world, broadcast } = broker;
  const scrips = world.scrips.filter(({ segment }) => segment === 1).slice(0, 3);
  const page = await road.open({ path: '/tests/pages/stream.html' });
  await page.waitForFunction(() => window.openStream);
  await withoutWebSocket(page);
  const { token: QCToken, account } = world.startSession(world.accounts[0]!);
  await page.evaluate(([user, tokens]) => window.openStream(user, tokens), [
    { QCToken, UserId: account.userId, MULTIQC: 'ON' },
    scrips.map(({ token }) => token),
  ] as const);
  const showsTrade = async (rupees: number) => {
    world.trade(scrips[0]!, rupees * 100, 10);
    const shown = () => page.evaluate(() => window.lookAtStream().lastPrices);
    await expect.poll(shown).toMatchObject({ [scrips[0]!.token]: `${rupees}.00` });
  };
  const streams = async () => {
    await broker.receivesMessage('206');
    expect(new Set(subscriptions(world).followed('touchline'))).toEqual(new Set(scrips));
    broker.forget();
  };
  await streams();
  await showsTrade(1234);
  expect(broker.received('ProcessCommRequest')).toEqual([]);

  broadcast.cut();
  await streams();
  broadcast.refusing = true;
  broadcast.cut();
  await broker.receives('ProcessCommRequest');
  await showsTrade(1235);
});

test('Whose plan has no live prices reads so for as long as he looks, and confirms what his order costs now', async () => {
  const { broker } = road;
  const { world } = broker;
  broker.behave('Login', { answer: loginWith('5023=True', '5023=False') });
  const page = await road.logIn({ path: '/tests/pages/screens.html', polls: true });
  const scrip = findScrip(world, { segment: 1, symbol: 'ABCIND' });
  const order = orderText(world, scrip, { Qty: '10' });
  await page.evaluate((text) => window.openScreen('Main.OrderEntry', text), order);
  const notice = page.locator('.live-notice');
  await expect.poll(() => notice.textContent()).toBe(world.texts['TSVK97']);
  await button(page, 'Market').tap();
  await page.locator('.order-submit .main').tap();
  await button(page, 'Confirm buy').waitFor();
  for (const rise of [1.02, 1.04]) {
    const { last } = world.quote(scrip);
    const price = Math.round((last * rise) / scrip.tick) * scrip.tick;
    world.trade(scrip, price, 1);
    await page
      .locator('#confirmed-order')
      .getByText(`₹${groupDigits((price / 10).toFixed(2))}`)
      .waitFor();
  }
  await road.picture(page, 'no-live-prices');
  await button(page, 'Close').tap();
  await road.picture(page, 'no-live-prices-form');
  const asked = broker.received('ProcessCommRequest').length;
  await page.waitForTimeout(3000);
  expect(broker.received('ProcessCommRequest')).toHaveLength(asked);
});
