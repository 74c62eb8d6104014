/*
 * Plays push messages into the application and follows them to the order form, the login or the
 * notification list. `window.phone.tell` delivers an event in the page, the application asks the
 * broker for the scrip, and `showsOrder` checks the form that results. Many tests turn on timing:
 * answers are delayed or held so that a message meets a login, a logout or an open confirmation.
 * The road and its broker are shared by the tests, and the automatic login flag is removed after
 * each of them.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { openRoad } from '../harness';
import { playPhone } from '../phone';

const road = openRoad();

/**
 * With these stored values the application opens on MarketMain. Without them it begins with
 * GuestAccount, as the first test shows.
 */
const KNOWN = { GuestRegister: '1', Walkthrough: '1' };

/** What the phone tells when a button of a message is tapped. */
const tapOf = (callbackData: object) => ({
  actionId: 'yes',
  notification: { data: { callbackData: JSON.stringify(callbackData) } },
});

/**
 * `tapOf` is called on the side of the test and its finished result is handed over, since a
 * function evaluated in the page can't reach it.
 */
const tap = (page: Page, callbackData: object) =>
  page.evaluate(
    (event) => window.phone.tell('PushNotifications', 'pushNotificationActionPerformed', event),
    tapOf(callbackData),
  );

const register = (page: Page) =>
  page.evaluate(() => window.phone.tell('PushNotifications', 'registration', { value: 'apns' }));

/** Topics joined and left, in their order. */
const topics = (page: Page) =>
  page.evaluate(() =>
    window.phone.calls
      .filter(([service, method]) => service === 'FCM' && method !== 'getToken')
      .map(([, method, options]) => `${method} ${(options as { topic: string }).topic}`),
  );

/**
 * `first` is needed because Playwright refuses to wait on a locator that matches several elements,
 * and more than one screen of a name may be free of `inert`.
 */
const shown = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([inert])`).first().waitFor();

/**
 * The symbol is looked up within segment 1, so an entry of the same symbol in another segment
 * isn't taken by mistake.
 */
const share = (symbol: string) =>
  road.broker.world.scrips.find((scrip) => scrip.segment === 1 && scrip.symbol === symbol)!;

/**
 * Fills in without sending, so that a test can still change the broker's behaviour before
 * `submitLogin`.
 */
async function fillLogin(page: Page): Promise<void> {
  await page.getByLabel('User id').fill('ASHA01');
  await page.getByLabel('Password', { exact: true }).fill('practice1');
}

const submitLogin = (page: Page) =>
  page
    .locator('form', { has: page.getByLabel('User id') })
    .getByRole('button', { name: 'Log in' })
    .tap();

/** The form holds what the message recommends, and nothing of an earlier one. */
async function showsOrder(page: Page, symbol: string, side: 'Buy' | 'Sell', price: string): Promise<void> {
  await shown(page, 'OrderEntry');
  // Narrows the search to the usable screen that has a submit button, so texts on other screens
  // don't count. The price is polled because it may be filled in after the screen has appeared. It
  // is shown with two decimals: a message with 2301.5 must give "2301.50".
  const form = page.locator('.screen:not([inert])', { has: page.locator('.order-submit') });
  await form.getByText(symbol).first().waitFor();
  await form.locator('.order-submit .main', { hasText: side }).waitFor();
  await expect.poll(() => form.getByLabel('Price', { exact: true }).inputValue()).toBe(price);
}

// Runs after a failed test too, so a flag that was left on can't log in the client of the next
// one.
afterEach(() => {
  delete road.broker.world.configuration['AUTO_LOGIN_FLAG'];
});

test('A device gets the messages of its kind of user, also one that nobody knows yet', async () => {
  const page = await road.open({ phone: { platform: 'android' } });
  await shown(page, 'GuestAccount');
  await expect.poll(() => topics(page)).toEqual(['subscribeTo guest']);

  const known = await road.open({ phone: { platform: 'ios' }, stored: KNOWN });
  await shown(known, 'MarketMain');
  // A device that is already known leaves the topic of registered users before it joins that of
  // the guests. The new one above had nothing to leave.
  await expect.poll(() => topics(known)).toEqual(['unsubscribeFrom registered', 'subscribeTo guest']);
  await register(known);
  const key = await road.broker.receives('SetMobileRegKeyForApp');
  // The registration event said "apns", but the key that goes to the broker is the token of the
  // FCM service.
  expect(key.text).toBe('397=|5004=|5006=A|31=PHONE-1|32=fcm-token|33=2');
  // Skips the two entries made before the registration. These three must follow it, in this order.
  await expect
    .poll(async () => (await topics(known)).slice(2))
    .toEqual(['subscribeTo broker_notices', 'subscribeTo research', 'subscribeTo ios_updates']);
  await known.evaluate(() => {
    const data = { title: 'New issue', message: 'Opens today' };
    window.phone.tell('PushNotifications', 'pushNotificationReceived', { data });
  });
  await known.getByRole('alertdialog', { name: 'New issue Opens today' }).waitFor();
});

test('A guest who taps "buy" logs in first, then the order stands ready and goes out as recommended', async () => {
  const page = await road.open({ phone: { platform: 'ios' }, stored: KNOWN });
  await shown(page, 'MarketMain');
  const { token } = share('ABCIND');
  // The first scrip carries a separator and a further field. The second message fails by its small
  // letters: a BUY without recoId and price is accepted in a later test.
  for (const unreadable of [
    { action: 'BUY', scrip: `1$${token}|12=9999`, recoId: '7', price: '100' },
    { action: 'buy', scrip: `1$${token}` },
  ]) {
    await tap(page, unreadable);
    await page.getByText("Your broker's advice can't be read, and nothing was ordered.").waitFor();
    await road.picture(page, 'push-unreadable');
    await page.getByRole('button', { name: 'OK', exact: true }).tap();
  }
  await tap(page, { action: 'BUY', scrip: `1$${token}`, recoId: '7', price: '2301.5' });
  await shown(page, 'Login');
  // Exactly one request for a scrip: the two unreadable messages were stopped before anything was
  // asked of the broker.
  expect(road.broker.received('LoadScripDetailsForApp').map((call) => call.text)).toEqual([
    `5015=TESSVALINT|1=1$7=${token}|`,
  ]);
  // One report for each unreadable message. The poll makes sure that both have come before they
  // are taken.
  await expect.poll(() => road.broker.received('LogError')).toHaveLength(2);
  road.takeErrors();

  await fillLogin(page);
  await submitLogin(page);
  await showsOrder(page, 'ABCIND', 'Buy', '2301.50');
  await road.picture(page, 'push-order');
  await page.locator('.order-submit .main').tap();
  await page.getByRole('button', { name: 'Confirm buy' }).tap();
  await shown(page, 'OrderResult');
  const sent = road.broker.received('ProcessCommRequest').map(({ fields }) => fields);
  // The price goes out in hundredths: 2301.5 becomes 230150. The recoId of the message, 7, travels
  // along in field 495.
  expect(sent.find((fields) => fields['64'] === '121')).toMatchObject({
    31: 'ABCIND',
    14: '230150',
    495: '7',
  });
});

test('The last tapped message is the order that a client sees', async () => {
  const page = await road.logIn({ phone: { platform: 'ios' } });
  await shown(page, 'MarketMain');
  const [first, second] = [share('ABCIND'), share('DELTACO')];
  await tap(page, { action: 'BUY', scrip: `1$${first.token}`, recoId: '7', price: '2301.5' });
  await showsOrder(page, first.symbol, 'Buy', '2301.50');

  // The scrip of an older tap comes after that of a newer one.
  road.broker.behave('LoadScripDetailsForApp', { delay: 400, times: 1 });
  await tap(page, { action: 'BUY', scrip: `1$${first.token}`, recoId: '8', price: '2000' });
  await tap(page, { action: 'SELL', scrip: `1$${second.token}`, recoId: '9', price: '500' });
  await showsOrder(page, second.symbol, 'Sell', '500.00');
  // Outlasts the delay of 400, so the late scrip of the older tap has arrived by now. The check
  // before could pass too early to notice that it replaced the newer order.
  await page.waitForTimeout(500);
  await showsOrder(page, second.symbol, 'Sell', '500.00');

  // Forms of earlier messages may still be in the page, and the one opened last comes last.
  await page.locator('.order-submit .main').last().tap();
  await page.getByRole('button', { name: 'Confirm sell' }).tap();
  await shown(page, 'OrderResult');
  await tap(page, { action: 'BUY', scrip: `1$${first.token}`, recoId: '7', price: '2301.5' });
  await showsOrder(page, first.symbol, 'Buy', '2301.50');
});

test('The order of a message that comes late waits while the client confirms his own', async () => {
  const page = await road.logIn({ phone: { platform: 'ios' } });
  await shown(page, 'MarketMain');
  const [first, second] = [share('ABCIND'), share('DELTACO')];
  await tap(page, { action: 'SELL', scrip: `1$${first.token}`, recoId: '7', price: '2301.5' });
  await showsOrder(page, first.symbol, 'Sell', '2301.50');
  // The answer waits until `answer` is called. A fixed delay couldn't ensure that it arrives while
  // the confirmation is open.
  const answer = road.broker.hold('LoadScripDetailsForApp', { times: 1 });
  await tap(page, { action: 'BUY', scrip: `1$${second.token}`, recoId: '9', price: '500' });
  await page.locator('.order-submit .main').last().tap();
  await page.getByRole('button', { name: 'Confirm sell' }).waitFor();
  answer();
  await page.getByText('The order of your message is ready').waitFor();
  await road.picture(page, 'push-ready');
  await page.getByRole('button', { name: 'OK', exact: true }).tap();
  await page.getByRole('button', { name: 'Confirm sell' }).tap();
  await shown(page, 'OrderResult');
  const sent = road.broker.received('ProcessCommRequest').map(({ fields }) => fields);
  // The message about the second share came in between, yet the order sent is for the share that
  // the client was confirming.
  expect(sent.find((fields) => fields['64'] === '121')).toMatchObject({ 31: first.symbol });
});

/** The session has its token then, and is none yet. */
function slowLogin(): void {
  // If both requests start together, the scrip is there after 300 and the login still lacks its
  // answer until 600. An order shown at the first chance would therefore come too early.
  road.broker.behave('GetDynamicDateTime', { delay: 600 });
  road.broker.behave('LoadScripDetailsForApp', { delay: 300 });
}

test('A tap that starts the application waits for the automatic login', async () => {
  road.broker.world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
  const page = await road.logIn({ phone: { platform: 'ios' } });
  await shown(page, 'MarketMain');

  // Comes after the first login, which runs at normal speed. The slow answers are meant for the
  // automatic login that follows the reload.
  slowLogin();
  const { token } = share('ABCIND');
  const event = tapOf({ action: 'SELL', scrip: `1$${token}`, recoId: '7', price: '2400' });
  const waiting = { 'PushNotifications.pushNotificationActionPerformed': event };
  // An init script runs before the scripts of the page, so the tap is already waiting when the
  // application starts after the reload.
  await page.addInitScript(playPhone, { platform: 'ios' as const, waiting });
  await page.reload();
  await showsOrder(page, 'ABCIND', 'Sell', '2400.00');
  // The form must survive the end of the login as well, so it is looked at again after a pause.
  await page.waitForTimeout(300);
  await showsOrder(page, 'ABCIND', 'Sell', '2400.00');
  expect(await page.locator('.loader').count()).toBe(0);
});

test('A tap during a login leaves the login alone', async () => {
  const page = await road.open({ phone: { platform: 'ios' }, stored: KNOWN });
  await shown(page, 'MarketMain');
  const { token } = share('ABCIND');
  await tap(page, { action: 'BUY', scrip: `1$${token}` });
  await shown(page, 'Login');
  await fillLogin(page);
  slowLogin();
  await submitLogin(page);
  // From here on the login is certainly under way and its answer is still held back, so the second
  // tap falls into the middle of it.
  await road.broker.receives('GetDynamicDateTime');
  await tap(page, { action: 'SELL', scrip: `1$${token}`, recoId: '7', price: '2400' });
  await showsOrder(page, 'ABCIND', 'Sell', '2400.00');
  // Getting the newer order isn't enough: the running login must not have been broken off with a
  // LogOff to get it.
  expect(road.broker.received('LogOff')).toEqual([]);
});

test('A message leads nobody away who is still asked for his second factor', async () => {
  const page = await road.open({ phone: { platform: 'android' }, stored: KNOWN });
  await page.locator('.invitation').getByRole('button', { name: 'Log in' }).tap();
  await page.getByLabel('User id').fill('CODE01');
  await page.getByLabel('Password', { exact: true }).fill('practice1');
  await page.getByLabel('Password', { exact: true }).press('Enter');
  await page.getByLabel('One-time code').fill('123456');
  // The message arrives between typing the code and confirming it, when leaving the screen would
  // lose the entry.
  await page.evaluate(() => {
    const data = { title: 'New issue', message: 'Opens today' };
    window.phone.tell('PushNotifications', 'pushNotificationReceived', { data });
  });
  const message = page.getByRole('alertdialog', { name: 'New issue Opens today' });
  // Elsewhere a message also offers "Go to Notification." Here that button must be missing,
  // because it would lead away from the open question.
  await expect.poll(() => message.getByRole('button').allTextContents()).toEqual(['Ok']);
  await message.getByRole('button', { name: 'Ok' }).tap();
  await page.getByRole('button', { name: 'Confirm' }).tap();
  await shown(page, 'MarketMain');
});

// `next` is the index of another account that logs in instead. Where it is left out, the same
// client comes back.
test.each([
  { how: 'logs in again, and finds the order', flag: 'OFF' },
  { how: 'is logged in again by himself, and finds the order', flag: 'ON' },
  { how: 'leaves no order to the next one', flag: 'OFF', next: 1 },
])('A client whose session has ended meanwhile $how', async ({ flag, next }) => {
  const { world } = road.broker;
  world.configuration['AUTO_LOGIN_FLAG'] = flag;
  const page = await road.logIn({ phone: { platform: 'ios' } });
  await shown(page, 'MarketMain');
  // The loop runs over a copy, so it doesn't depend on what ending a session does to the
  // collection. The page isn't told: the tap that follows is the first to meet the ended session.
  for (const session of [...world.sessions]) world.endSession(session);
  await tap(page, { action: 'BUY', scrip: `1$${share('ABCIND').token}`, recoId: '7', price: '2301.5' });
  if (next !== undefined) {
    await shown(page, 'Login');
    await page.waitForTimeout(500);
    await road.enterLogin(page, world.accounts[next]);
    await shown(page, 'MarketMain');
    return;
  }
  // With the flag on, the application logs in by itself and there is no form to fill in.
  if (flag === 'OFF') {
    await shown(page, 'Login');
    await fillLogin(page);
    await submitLogin(page);
  }
  await showsOrder(page, 'ABCIND', 'Buy', '2301.50');

  if (flag === 'OFF') return;
  // Once more, while he reads the form.
  road.broker.push('64=109|451=2');
  // Nothing is awaited between the push and this line, so the record is emptied before the Login
  // that the push causes can be entered in it.
  road.broker.forget();
  await road.broker.receives('Login');
  await showsOrder(page, 'ABCIND', 'Buy', '2301.50');
  await page.waitForTimeout(500);
  await showsOrder(page, 'ABCIND', 'Buy', '2301.50');
});

test.each([
  { who: 'He himself', at: 0, finds: true },
  { who: 'The next client', at: 1, finds: false },
])('A client logs out while his order is on its way. $who finds it: $finds', async ({ at, finds }) => {
  const page = await road.logIn({ phone: { platform: 'ios' } });
  await shown(page, 'MarketMain');
  const { token } = share('ABCIND');
  const data = { title: 'Research', message: 'Sell ABCIND' };
  // Keeps the scrip on its way until the logout has happened. It is released when the login screen
  // is already there.
  const answer = road.broker.hold('LoadScripDetailsForApp', { times: 1 });
  await tap(page, { action: 'BUY', scrip: `1$${token}`, recoId: '7', price: '2301.5' });
  await page.evaluate((message) => {
    window.phone.tell('PushNotifications', 'pushNotificationReceived', { data: message });
  }, data);
  await page.getByText(data.message).waitFor();
  road.broker.push('64=109|451=1');
  await shown(page, 'Login');
  answer();
  // The text of the message belonged to the client who has left and has to disappear with him.
  await expect.poll(() => page.getByText(data.message).count()).toBe(0);
  await page.getByRole('button', { name: 'OK', exact: true }).tap();
  await road.enterLogin(page, road.broker.world.accounts[at]);
  if (finds) return showsOrder(page, 'ABCIND', 'Buy', '2301.50');
  await shown(page, 'MarketMain');
  // That no order appears can't be awaited directly. The pause gives a wrong one time to open
  // before the screen is checked again.
  await page.waitForTimeout(2000);
  await shown(page, 'MarketMain');
});

test('Android shows no buttons in a message: the opened one has them', async () => {
  const { token } = share('ABCIND');
  const data = {
    title: 'Research',
    message: 'Buy <b>ABCIND</b> above 2,450<img src=x onerror="alert(1)">',
    callbackData: JSON.stringify({ action: 'BUY', scrip: `1$${token}`, recoId: '7', price: '2450' }),
  };
  // The action "tap" means that the message itself was opened, unlike "yes" for one of its
  // buttons. So the application has to offer "Buy" itself.
  const waiting = {
    'PushNotifications.pushNotificationActionPerformed': { actionId: 'tap', notification: { data } },
  };
  const page = await road.open({ phone: { platform: 'android', waiting }, stored: KNOWN });
  await page.getByRole('button', { name: 'Buy' }).tap();
  await shown(page, 'Login');
  await fillLogin(page);
  await submitLogin(page);
  await showsOrder(page, 'ABCIND', 'Buy', '2450.00');

  data.callbackData = '{"action":"BUY","scrip":"1$22|12=5"}';
  // The data is copied into the page at the call. Changing `callbackData` beforehand therefore
  // affects this message and not those delivered earlier.
  await page.evaluate(
    (notification) => {
      window.phone.tell('PushNotifications', 'pushNotificationReceived', notification);
    },
    { data },
  );
  await page.getByText('above 2,450').waitFor();
  // The scrip with a further field can't be read, so the message keeps its text but gets no button
  // to buy.
  await expect
    .poll(() => page.locator('.popup button').allInnerTexts())
    .toEqual(['Ok', 'Go to Notification.']);
  await road.broker.receives('LogError');
  expect(road.takeErrors()).toEqual([expect.stringContaining('A recommendation holds')]);

  await page.getByRole('button', { name: 'Ok', exact: true }).tap();
  // No recoId and no price this time: the action and the scrip are enough for the "Sell" button.
  data.callbackData = JSON.stringify({ action: 'SELL', scrip: `1$${token}` });
  await page.evaluate(
    (notification) => {
      window.phone.tell('PushNotifications', 'pushNotificationReceived', notification);
    },
    { data },
  );
  await page.getByRole('button', { name: 'Sell', exact: true }).last().waitFor();
  await page.waitForTimeout(300);
  await road.picture(page, 'push-message');

  const lead = page.getByRole('button', { name: 'Go to Notification.' });
  await lead.tap();
  await shown(page, 'Notification');
  await road.broker.receives('GetNotification');
  // another one comes while he reads
  road.broker.forget();
  await page.evaluate(
    (notification) => {
      window.phone.tell('PushNotifications', 'pushNotificationReceived', notification);
    },
    { data },
  );
  // The list is already open, so the tap has to fetch it again. The record was emptied before, and
  // an earlier GetNotification can't pass for the new one.
  await lead.tap();
  await road.broker.receives('GetNotification');
});
