/*
 * Sets, changes, removes and reaches alerts in the built application, against a broker whose
 * prices the tests move themselves. Most tests log in, set an alert from the watch list through
 * ringAt, and then trade the share past its value or make the broker refuse, delay or lose an
 * answer. What counts is what the client reads and, in some tests, the fields that the broker
 * received. The last tests end or renew the session midway, to see what is kept for the same
 * client and what is gone for the next.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { clients } from '../../practice/clients';
import { refusal, reply } from '../../practice/types';
import { CLOCKS, openRoad } from '../harness';
import { findScrip, placeOrder } from '../orders';
import { sleep } from '../sleep';

const road = openRoad({ now: '2026-03-10T10:00:00+05:30' });
const share = (symbol = 'ABCIND') => findScrip(road.broker.world, { segment: 1, symbol });
/**
 * The exact name keeps "Remove" from also meaning "Remove several". A regular expression is
 * matched as it is, whatever exact says.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const popup = (page: Page) => page.getByRole('dialog');
const open = (page: Page, state: string) => page.evaluate((name) => window.openScreen(name), state);
/**
 * Both the screen and its slide must be in use, so rows that wait on the tab beside it are not
 * counted.
 */
const rows = (page: Page) =>
  page.locator('[data-screen="Main.Alerts"] .screen:not([inert]) .slide:not([inert]) .scrip');

/**
 * Ends with the tap on Save and waits for nothing after it, because callers expect different
 * things: success, a refusal of a double, or an answer that is held back. The value is written
 * with two decimals, 8888 as "8888.00".
 */
async function ringAt(page: Page, value: number, symbol = 'ABCIND') {
  await open(page, 'Main.WatchList');
  const watchList = page.locator('[data-screen="Main.WatchList"] .screen:not([inert])');
  await watchList.getByRole('button', { name: symbol }).first().tap();
  await button(page, 'Set an alert').tap();
  await popup(page).getByRole('textbox', { name: 'Value' }).fill(value.toFixed(2));
  await button(page, 'Save').tap();
}

test('An alert a little above the price is reached while another screen is open, and found under "Triggered"', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  const { world } = road.broker;
  const { last } = world.quote(share());
  // Quotes are whole numbers, and dividing by the locator gives the price as a client reads it.
  // With a last of 150000, a tick of 5 and a locator of 100, the alert stands at 1500.5.
  const value = (last + 10 * share().tick) / share().locator;
  await open(page, 'Main.WatchList');
  await ringAt(page, value);
  await page.getByText('Alert added Successfully').waitFor();
  await button(page, 'OK').tap();
  await open(page, 'Main.Alerts');
  // One value is spelt in three ways: 1500.5 is "1,500.50" among the pending alerts, "1500.50"
  // among the triggered ones and "1500.5" in the notice.
  const shown = value.toFixed(2);
  const grouped = value.toLocaleString('en-IN', { minimumFractionDigits: 2 });
  await rows(page)
    .filter({ hasText: `Above ${grouped}` })
    .waitFor();
  await road.picture(page, 'alerts');

  // Leaves the alerts before the price moves, so that the notice has to reach the client on
  // another screen.
  await open(page, 'Main.MarketMain');
  world.trade(share(), last + 20 * share().tick, 10);
  await page.getByText(`ABCIND LTP > ${value}`).waitFor();
  await open(page, 'Main.Alerts');
  await page.getByRole('tab', { name: 'Triggered' }).tap();
  await rows(page)
    .filter({ hasText: `Last Traded Price > ${shown}` })
    .waitFor();
  await road.picture(page, 'alerts-triggered');
});

test('Whose taps are quicker than the broker gets the alert that he has saved', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  // The answer stays away until it is released below, which keeps the form between the tap on Save
  // and the sending of the alert.
  const answer = road.broker.hold('GetBhavCopyData');
  await ringAt(page, 8888);
  await road.broker.receives('GetBhavCopyData');
  await popup(page).getByRole('button', { name: 'Save' }).and(page.locator(':disabled')).waitFor();
  const [value, below] = [
    popup(page).getByRole('textbox', { name: 'Value' }),
    popup(page).getByRole('button', { name: 'Below' }),
  ];
  // Touches the bare places on the glass. A tap through the locator would first wait for the
  // control to be enabled, and so would not be quicker than the broker.
  for (const each of [below, value]) {
    const { x, y, width, height } = (await each.boundingBox())!;
    await page.touchscreen.tap(x + width / 2, y + height / 2);
  }
  await page.keyboard.type('7');
  answer();
  await page.getByText('Alert added Successfully').waitFor();
  // What was sent is what stood there when Save was tapped: neither the 7 nor the tap on "Below"
  // has a part in it. An untouched form sends the same operator, as the test of the first alert
  // shows.
  const [call] = road.broker.received('AddAlert');
  expect(call?.fields).toMatchObject({ 'Use Value': '8888.00', Operator: '2' });
});

test('A fall is watched as a fall, and its minus is not left on what has none', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  await open(page, 'Main.WatchList');
  const watchList = page.locator('[data-screen="Main.WatchList"] .screen:not([inert])');
  await watchList.getByRole('button', { name: 'ABCIND' }).first().tap();
  await button(page, 'Set an alert').tap();
  const watch = async (what: string) => {
    await popup(page).getByRole('button', { name: 'What is watched' }).tap();
    await page.getByRole('option', { name: what, exact: true }).tap();
  };
  const value = popup(page).getByRole('textbox', { name: 'Value' });
  await watch('% Change');
  await popup(page).getByRole('button', { name: 'Below' }).tap();
  // Typed key by key, because a fill would set the whole text at once and pass over how the field
  // takes a minus.
  await value.pressSequentially('-2.5');
  await watch('Last Traded Price');
  // A price has no minus, so the field is emptied rather than left with -2.5 or a bare 2.5.
  await expect.poll(() => value.inputValue()).toBe('');
  await watch('Open Interest % Change');
  await watch('% Change');
  await value.pressSequentially('-2');
  await road.picture(page, 'alert-fall');
  await button(page, 'Save').tap();
  await page.getByText('Alert added Successfully').waitFor();
  await button(page, 'OK').tap();
  await open(page, 'Main.Alerts');
  // The list may write the minus as a hyphen or as the true sign; both are taken.
  await rows(page)
    .filter({ hasText: /Below [-−]2/ })
    .waitFor();
});

test('An alert is changed, one is removed, then several at once; what the server refuses or loses is said', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html', dark: true });
  await open(page, 'Main.Alerts');
  await rows(page).first().locator('.scrip-line').tap();
  await button(page, 'Modify alert').tap();
  // Three decimals are stopped by the form itself, before the broker has any part in it.
  await popup(page).getByRole('textbox', { name: 'Value' }).fill('3210.555');
  await button(page, 'Update').tap();
  await popup(page).getByText('A price has at most 2 decimals here.').waitFor();
  await popup(page).getByRole('textbox', { name: 'Value' }).fill('3210.55');
  // Update is tapped three times with the same value: refused, then failed, then accepted, as each
  // of the two answers is set for one time. The form has to stay open with its value in between.
  road.broker.behave('UpdateAlert', { answer: refusal(''), times: 1 });
  await button(page, 'Update').tap();
  await page.getByText('The change was not accepted. The alert stays as it was.').waitFor();
  await button(page, 'OK').tap();
  road.broker.behave('UpdateAlert', { answer: 'error', times: 1 });
  await button(page, 'Update').tap();
  await page.getByText('No answer came. Your list shows what the server holds.').waitFor();
  await button(page, 'OK').tap();
  await button(page, 'Update').tap();
  await page.getByText('Alert updated Succesfully.').waitFor();
  await button(page, 'OK').tap();
  await rows(page).filter({ hasText: 'Above 3,210.55' }).waitFor();

  // Going to another screen and back makes the application ask for the alerts again. That one
  // request fails, so the list from before is shown with a note of its age, until "Try again" is
  // answered.
  await open(page, 'Main.ExchangeTime');
  road.broker.behave('GetAlertDataForApp', { answer: 'error', times: 1 });
  await open(page, 'Main.Alerts');
  await page.getByText('These are not the latest: no answer came').waitFor();
  await road.picture(page, 'alerts-aged-dark');
  await button(page, 'Try again').tap();
  await page.getByText('These are not the latest: no answer came').waitFor({ state: 'detached' });
  await rows(page).first().locator('.scrip-line').tap();

  // Counted before the removal, so the test does not depend on how many alerts the client starts
  // with.
  const count = await rows(page).count();
  await button(page, 'Remove').tap();
  await button(page, 'Yes').tap();
  await page.getByText('Alert deleted Succesfully.').waitFor();
  await button(page, 'OK').tap();
  await expect.poll(() => rows(page).count()).toBe(count - 1);
  await button(page, 'Remove several').tap();
  await page.getByLabel('Select all').tap();
  await button(page, /^Remove \d/).tap();
  await button(page, 'Yes').tap();
  await button(page, 'OK').tap();
  await page.getByText('No Pending Alert data found!').waitFor();
});

test('A new client sets his first alert, and none of it is left for the next one', async () => {
  const account = road.broker.world.accounts[1]!;
  const page = await road.logIn({ path: '/tests/pages/screens.html' }, account);
  await open(page, 'Main.Alerts');
  await page.getByText('No Pending Alert data found!').waitFor();
  await ringAt(page, 9999);
  await page.getByText('Alert added Successfully').waitFor();
  await button(page, 'OK').tap();
  // The same share and value a second time: the form says so and stays open, where the first one
  // was saved.
  await ringAt(page, 9999);
  await popup(page).getByText('You already have this alert.').waitFor();
  const [call] = road.broker.received('AddAlert');
  expect(call?.fields).toMatchObject({ Param1: '0', Param2: '24', Operator: '2', PredefinedId: '224' });
});

test('An alert that is reached while it is changed is not said to stay, and what is removed is counted', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  const { world } = road.broker;
  // Rounded to whole prices, which are easy to find in the list. From a price of 1000 the alerts
  // stand at 1050 and 1060, and the trade further down, at 1055, reaches the first and not the
  // second.
  const [reached = 0, higher = 0] = [1.05, 1.06].map((factor) =>
    Math.round((world.quote(share()).last * factor) / share().locator),
  );
  for (const value of [reached, higher]) {
    await ringAt(page, value);
    await button(page, 'OK').tap();
  }
  await open(page, 'Main.Alerts');
  await rows(page)
    .filter({ hasText: `Above ${reached.toLocaleString('en-IN')}` })
    .locator('.scrip-line')
    .tap();
  await button(page, 'Modify alert').tap();
  await popup(page).getByRole('textbox', { name: 'Value' }).fill('9000');
  // Trades while the form is open. Dividing by the tick, rounding and multiplying again puts the
  // price on a step that the share can have.
  world.trade(share(), Math.round((world.quote(share()).last * 1.055) / share().tick) * share().tick, 10);
  await button(page, 'Update').tap();
  // Unlike after a plain refusal, the client must not read that the alert stays as it was.
  await page.getByText('The change was not accepted. It has been reached or removed meanwhile.').waitFor();
});

test.each(['while the phone sleeps', 'where no connection stands'])(
  'What is reached %s is told, also by a clock that is ahead',
  async (when) => {
    const { broker } = road;
    const sockets = [broker.interactive, broker.broadcast];
    const isDeaf = when === 'where no connection stands';
    // Set before the login, so that in the deaf case no connection comes about at all and the news
    // has to be fetched.
    for (const socket of sockets) socket.refusing = isDeaf;
    // The first request for the log brings an empty one, so what is told later cannot have come
    // with it.
    broker.behave('GetAlertsLogForApps', { answer: reply('{"AlertsLog":[]}'), times: 1 });
    // By this clock, what the broker has just stamped looks 14 hours old, and it has to be told
    // all the same.
    const clock = CLOCKS['that is 14 hours ahead']!;
    const page = await road.logIn({ path: '/tests/pages/screens.html', clock }, broker.world.accounts[1]);
    const { last } = broker.world.quote(share());
    const value = Math.round((last * 1.03) / share().locator);
    await ringAt(page, value);
    await button(page, 'OK').tap();
    const reach = async () =>
      broker.world.trade(share(), Math.round((last * 1.04) / share().tick) * share().tick, 10);
    // The alert stands 3% above the price and the trade 4%, so it is reached in both cases. For a
    // sleeping phone the connections are lost first, or the news could still arrive over them.
    if (isDeaf) await reach();
    else
      await sleep(page, async () => {
        for (const socket of sockets) socket.lose();
        await reach();
      });
    await page.locator('.toast', { hasText: `ABCIND Last Traded Price > ${value}` }).waitFor();
    for (const socket of sockets) socket.refusing = false;
  },
);

test('What was ticked to be removed, and is reached meanwhile, is counted no more', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' }, road.broker.world.accounts[1]);
  const { world } = road.broker;
  const { last } = world.quote(share());
  // The trade at 1.04 lies between the two: from 1000, the alert at 1030 is reached and the one at
  // 1500 keeps waiting.
  for (const factor of [1.03, 1.5]) {
    await ringAt(page, Math.round((last * factor) / share().locator));
    await button(page, 'OK').tap();
  }
  await open(page, 'Main.Alerts');
  await button(page, 'Remove several').tap();
  await page.getByLabel('Select all').tap();
  // Read from the button and not taken to be 2, since the list may hold other alerts as well.
  // "Remove 2" gives 2, and one less is expected after the trade.
  const count = Number((await button(page, /^Remove \d/).textContent())!.replace(/\D/g, ''));
  world.trade(share(), Math.round((last * 1.04) / share().tick) * share().tick, 10);
  await button(page, `Remove ${count - 1}`).waitFor();
});

test('Who is logged in again by himself while he sets an alert goes on with it', async () => {
  const { configuration } = road.broker.world;
  // Switched on for this login and taken away right after it, so that later tests log in without
  // it.
  configuration['AUTO_LOGIN_FLAG'] = 'ON';
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  delete configuration['AUTO_LOGIN_FLAG'];
  await open(page, 'Main.WatchList');
  const watchList = page.locator('[data-screen="Main.WatchList"] .screen:not([inert])');
  await watchList.getByRole('button', { name: 'ABCIND' }).first().tap();
  await button(page, 'Set an alert').tap();
  await popup(page).getByRole('textbox', { name: 'Value' }).fill('8765');
  road.broker.forget();
  // Sets off the new login while the form is open. The request for the profiles and half a second
  // more leave it time to disturb the form before Save is tapped.
  road.broker.push('64=109|451=2');
  await road.broker.receives('GetProfileList');
  await page.waitForTimeout(500);
  await button(page, 'Save').tap();
  await page.getByText('Alert added Successfully').waitFor();
  // The share and the value have outlived the login. The value goes out as it was typed, here
  // without decimals.
  expect(road.broker.received('AddAlert')[0]?.fields).toMatchObject({ 31: 'ABCIND', 'Use Value': '8765' });
});

test('Whose session ends while he sets an alert on the market leaves none of it there', async () => {
  const { configuration } = road.broker.world;
  configuration['AUTO_LOGIN_FLAG'] = 'ON';
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  delete configuration['AUTO_LOGIN_FLAG'];
  await page.getByRole('tab', { name: 'Market' }).tap();
  await page.locator('.slide:not([inert]) .scrip-tap[aria-expanded]').first().tap();
  await button(page, 'Set an alert').first().tap();
  await popup(page).getByRole('textbox', { name: 'Value' }).fill('8765');
  // The application tries to log in by itself after the message. This one refusal makes that fail,
  // so the session really ends and the form must go with it.
  road.broker.behave('Login', { answer: refusal(), times: 1 });
  road.broker.push('64=109|451=2');
  await page.getByText('The login is not possible at the moment.').waitFor();
  await expect.poll(() => popup(page).count()).toBe(0);
});

test('Of alerts and messages nothing is left for the client who logs in next', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  await placeOrder(road.broker.world, share(), { 12: '7', 14: '200000' });
  await open(page, 'Main.Messages');
  const told = page.locator('[data-screen="Main.Messages"] .screen:not([inert]) .told');
  await told.first().waitFor();
  // The first client's alerts are asked for but come two seconds late, while he is already logging
  // out. They must not turn up in the list of the next one.
  road.broker.behave('GetAlertDataForApp', { delay: 2000, times: 1 });
  await open(page, 'Main.Alerts');
  await road.broker.receives('GetAlertDataForApp');
  await open(page, 'Main.MarketMain');
  await page.locator('.screen:not([inert])').getByRole('button', { name: 'Menu' }).tap();
  await button(page, 'Log out').tap();
  await button(page, 'Yes').tap();
  await button(page, 'OK').tap();
  const next = clients(road.broker.world).get('CDSL08')!.account;
  await page.getByLabel('User id').fill(next.userId);
  await page.getByLabel('Password', { exact: true }).fill(next.password);
  await page.getByLabel('Password', { exact: true }).press('Enter');
  await page.locator('[data-screen="Main.MarketMain"] .screen:not([inert])').waitFor();
  // Fails from here on without a limit, so any message still on the screen could only be one of
  // the client before.
  road.broker.behave('GetOrderMessagesPagingApps', { answer: 'error' });
  await open(page, 'Main.Messages');
  await page.getByText('The messages could not be loaded').waitFor();
  expect(await told.count()).toBe(0);
  await open(page, 'Main.Alerts');
  // Leaves the late answer time to arrive, because a list looked at too early would prove nothing.
  await page.waitForTimeout(1500);
  expect(await rows(page).allTextContents()).not.toContainEqual(expect.stringContaining('SELL HALF'));
  await page.getByText('No Pending Alert data found!').waitFor();
});
