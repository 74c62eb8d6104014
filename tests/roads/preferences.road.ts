/*
 * Drives the preferences, password, notification, branch and voice command screens in a real page
 * against a scripted broker. A test logs in through `road`, jumps to a screen with `open`, works
 * the controls by their accessible names, and then checks both what the page says and what the
 * broker received. Failures are set up with `behave` before the tap that is to meet them. The
 * broker's world outlives a single login, so the tests that change a password or a configuration
 * flag put it back themselves.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { refusal } from '../../practice/types';
import { openRoad } from '../harness';
import { findScrip, orderText } from '../orders';

const road = openRoad();
const SCREENS = '/tests/pages/screens.html';
/**
 * The function runs inside the browser and can't see the variables of the test, so the state and
 * its parameter travel as one serialisable argument.
 */
const open = (page: Page, state: string, parameter?: unknown) =>
  page.evaluate(([name, given]) => window.openScreen(name, given), [state, parameter] as const);
/**
 * A screen marked inert can't be used, so it is left out even when it carries the same state name.
 */
const screen = (page: Page, state: string) =>
  page.locator(`[data-screen="Main.${state}"] .screen:not([inert])`);
/**
 * Playwright ignores `exact` for a pattern. For plain text it keeps a short name such as "No" from
 * matching longer names that contain it.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * The name of such a button is its label, a colon and the present value, as in "Watch list:
 * ENERGY". Matching the beginning alone finds it whatever is chosen now. The label becomes part of
 * a pattern, so it must be free of characters that are special there.
 */
const choose = async (page: Page, label: string, option: string) => {
  await button(page, new RegExp(`^${label}: `)).tap();
  await page.getByRole('option', { name: option, exact: true }).tap();
};

test('What a client prefers stands in his next order form, also after the next login', async () => {
  const page = await road.logIn({ path: SCREENS });
  await open(page, 'Main.Preferences');
  await choose(page, 'Product', 'Margin');
  // Zero is the edge that is just refused: the message asks for more than 0. The same form must
  // then accept 7.5.
  await page.getByLabel('Protection percentage').fill('0');
  await button(page, 'Save').tap();
  await page.getByText('Protection Percentage should be greater than 0').waitFor();
  await page.getByLabel('Protection percentage').fill('7.5');
  await choose(page, 'Watch list', 'ENERGY');
  // One failure, then normal answers. The second tap on "Save" follows without filling in anything
  // again, so the form has to keep its entries after the failed try.
  road.broker.behave('SaveUserPreferencesForApp', { answer: 'error', times: 1 });
  await button(page, 'Save').tap();
  await page.getByText('Preferences Update Un-Successful.').waitFor();
  await button(page, 'Save').tap();
  await page.getByText('Preferences Updated Successfully.').waitFor();

  // Takes the page as a parameter because it is asked twice, before and after the second login.
  // The anchored pattern accepts a pressed choice whose whole text is "Margin", not a longer one
  // that contains the word.
  const hasMargin = async (where: Page) => {
    const share = findScrip(road.broker.world, { segment: 1, symbol: 'ABCIND' });
    await open(where, 'Main.OrderEntry', orderText(road.broker.world, share));
    await screen(where, 'OrderEntry')
      .locator('[aria-pressed="true"]', { hasText: /^Margin$/ })
      .waitFor();
  };
  await hasMargin(page);
  const later = await road.logIn({ path: SCREENS });
  await hasMargin(later);
  await open(later, 'Main.Preferences');
  // `inputValue` reads once and doesn't wait for a particular value, so the poll repeats it until
  // the stored 7.5 has arrived in the field.
  await expect.poll(() => later.getByLabel('Protection percentage').inputValue()).toBe('7.5');
  await button(later, 'Watch list: ENERGY').waitFor();
});

test('On a short screen the keyboard leaves the field in sight, above "Save"', async () => {
  const page = await road.logIn({ path: SCREENS, width: 360, height: 640 });
  await open(page, 'Main.Preferences');
  const field = page.getByLabel('Protection percentage');
  // Free space between the lower edge of the field and the upper edge of the foot. With the foot
  // at 300 and a field at 220 that is 40 high, it is 300 - 220 - 40 = 40. A negative result means
  // that the foot covers part of the field.
  const room = async () =>
    (await page.locator('.in-reach').boundingBox())!.y -
    (await field.boundingBox())!.y -
    (await field.boundingBox())!.height;
  await field.tap();
  // The smaller viewport plays the keyboard, which takes 640 - 358 = 282 pixels here. The tap
  // comes first, because it is the focused field that has to stay in sight.
  await page.setViewportSize({ width: 360, height: 358 });
  await expect.poll(room).toBeGreaterThan(0);

  // large letters make the foot higher
  await page.setViewportSize({ width: 360, height: 640 });
  // `!important` lets this rule win over an ordinary one of the page. The height went back to 640
  // before, so the tap and the shrinking are repeated from the same start.
  await page.addStyleTag({ content: 'html { text-size-adjust: 150% !important }' });
  await field.tap();
  await page.setViewportSize({ width: 360, height: 358 });
  await expect.poll(room).toBeGreaterThan(0);
});

test('What is chosen for one exchange is still there after a look at another, and all of it is saved', async () => {
  const page = await road.logIn({ path: SCREENS });
  await open(page, 'Main.Preferences');
  const protection = page.getByLabel('Protection percentage');
  await page.getByRole('button', { name: /^Exchange: / }).tap();
  // The names come from the list itself, so the test needs no fixed exchanges. Two are enough to
  // switch between.
  const exchanges = (await page.getByRole('option').allInnerTexts()).slice(0, 2);
  await page.getByRole('option', { name: exchanges[1]!, exact: true }).tap();
  for (const [at, exchange] of exchanges.entries()) {
    await choose(page, 'Exchange', exchange);
    // The first exchange gets 2 and the second 3: both are above the refused 0, and they differ,
    // so a mix-up would show.
    await protection.fill(String(at + 2));
  }
  await choose(page, 'Exchange', exchanges[0]!);
  await expect.poll(() => protection.inputValue()).toBe('2');
  road.broker.behave('SaveUserPreferencesForApp', { answer: 'error', times: 1 });
  await button(page, 'Save').tap();
  await page.getByText('Preferences Update Un-Successful.').waitFor();
  await button(page, 'Save').tap();
  await page.getByText('Preferences Updated Successfully.').waitFor();
  // Two exchanges and one failure make three requests. If the second "Save" also repeated what had
  // been accepted, there would be more.
  expect(road.broker.received('SaveUserPreferencesForApp').length).toBe(3);
  await road.picture(page, 'preferences-saved');
  // Without `times` the error lasts until the returned function is called. It is set before the
  // login, so that the reading of the preferences fails and "Try again" has to appear.
  const speakAgain = road.broker.behave('GetUserPreferencesForApp', { answer: 'error' });
  const later = await road.logIn({ path: SCREENS });
  await open(later, 'Main.Preferences');
  await button(later, 'Try again').waitFor();
  speakAgain();
  await button(later, 'Try again').tap();
  for (const [at, exchange] of exchanges.entries()) {
    await choose(later, 'Exchange', exchange);
    await expect.poll(() => later.getByLabel('Protection percentage').inputValue()).toBe(String(at + 2));
  }
});

test('What a client has chosen and not saved yet is still there when he is logged in again by himself', async () => {
  const { configuration } = road.broker.world;
  // The flag is on while the login runs and is deleted right after it, so that it doesn't stay in
  // the shared configuration for later tests.
  configuration['AUTO_LOGIN_FLAG'] = 'ON';
  const page = await road.logIn({ path: SCREENS });
  delete configuration['AUTO_LOGIN_FLAG'];
  await open(page, 'Main.Preferences');
  await choose(page, 'Product', 'MTF');
  await page.getByLabel('Protection percentage').fill('6.5');
  // Clears the recorded requests. Otherwise the wait below could be satisfied by a GetProfileList
  // of the first login.
  road.broker.forget();
  road.broker.push('64=109|451=2');
  await road.broker.receives('GetProfileList');
  // Leaves the page time to settle after the new login, so that a form emptied by it would be
  // noticed at "Save".
  await page.waitForTimeout(500);
  await button(page, 'Save').tap();
  await page.getByText('Preferences Updated Successfully.').waitFor();
  const saved = road.broker.received('SaveUserPreferencesForApp').map(({ fields }) => fields);
  // Matching against an array also checks its length: exactly one request, with the values chosen
  // before the new login.
  expect(saved).toMatchObject([{ 368: 'MTF', 486: '6.5' }]);
});

test('Preferences that the service refuses to tell are replaced after a question, and for one exchange alone', async () => {
  road.broker.behave('GetUserPreferencesForApp', { answer: refusal('Server busy') });
  const page = await road.logIn({ path: SCREENS, dark: true });
  await open(page, 'Main.Preferences');
  const protection = page.getByLabel('Protection percentage');
  const question = page.getByText('Your saved preferences could not be read. Save these in their place?');
  // Reads the record afresh at each call, so it can be polled. The percentages stand in the order
  // of saving.
  const sent = () => road.broker.received('SaveUserPreferencesForApp').map(({ fields }) => fields['486']);
  await protection.fill('6');
  // The second click falls while the first is being dealt with. One "No" must be enough to remove
  // the question, so two of them must not pile up.
  await button(page, 'Save').dblclick();
  await question.waitFor();
  await road.picture(page, 'preferences-unread');
  await button(page, 'No').tap();
  await question.waitFor({ state: 'detached' });
  expect(sent()).toEqual([]);
  await button(page, 'Save').tap();
  await button(page, 'Yes').tap();
  await expect.poll(sent).toEqual(['6']);
  await page.getByText('Preferences Updated Successfully.').waitFor();
  // these are known now
  await protection.fill('8');
  await button(page, 'Save').tap();
  await expect.poll(sent).toEqual(['6', '8']);
  // The answer "Yes" counted for the first exchange alone. For the second one the question
  // returns, and while it stands the list of sent values stays at 6 and 8.
  await page.getByRole('button', { name: /^Exchange: / }).tap();
  await page.getByRole('option').nth(1).tap();
  await protection.fill('9');
  await button(page, 'Save').tap();
  await question.waitFor();
  expect(sent()).toEqual(['6', '8']);
});

test('A client changes his password and logs in with it; a lost answer tells which one to try', async () => {
  const account = road.broker.world.accounts[1]!;
  // Logs in with the password that `account` holds at that moment, so the test has to keep
  // `account.password` in step with each change. The returned `fill` belongs to the returned page:
  // after a second call the first pair is out of date.
  const openForm = async () => {
    const page = await road.logIn({ path: SCREENS }, account);
    await open(page, 'Main.Preferences');
    await page.getByRole('tab', { name: 'Change password' }).tap();
    const fill = (name: string, text: string) => page.getByLabel(name, { exact: true }).fill(text);
    return [page, fill] as const;
  };
  const [page, fill] = await openForm();
  const fresh = 'Winter2026';
  const former = account.password;
  await fill('Old password', former);
  await fill('New password', 'lettersonly');
  // the login would refuse it
  await expect.poll(() => button(page, 'Change password').isDisabled()).toBe(true);
  await fill('New password', fresh);
  await fill('Confirm password', fresh);
  // Changing the password involves a Login request. When its answer is lost, the client can't know
  // which password counts, and the message tells him to try the new one first.
  road.broker.behave('Login', { answer: 'error', times: 1 });
  await button(page, 'Change password').tap();
  await page.getByText(/may be valid already: log in with the new one first/).waitFor();
  await button(page, 'OK').tap();
  await button(page, 'Change password').tap();
  await page.getByText('Password changed').waitFor();
  account.password = fresh;
  const { world } = road.broker;
  // The spread makes an array of the sessions, which `find` needs. The session is recognised by
  // the identity of the account object.
  world.endSession([...world.sessions].find((session) => session.account === account)!, 7);
  await page.locator('[data-screen="Main.Login"]').waitFor();
  // `isVisible` doesn't wait: the message has to be there still at the moment when the login
  // screen has appeared.
  expect(await page.getByText('Password changed').isVisible(), 'he may not have read it yet').toBe(true);

  const [later, fillAgain] = await openForm();
  await fillAgain('Old password', fresh);
  await fillAgain('New password', former);
  await fillAgain('Confirm password', former);
  // Unlike a lost answer, an expired session leaves no doubt, so the text says plainly that
  // nothing was changed.
  road.broker.behave('Login', { answer: 'expired', times: 1 });
  await button(later, 'Change password').tap();
  await later.locator('[data-screen="Main.Login"]').waitFor();
  await later.getByText('Your session had ended: your password was not changed.').waitFor();
  // `account.password` still holds the new password here. The former one is put back after this
  // login, for whoever uses the account next.
  await road.logIn({ path: SCREENS }, account);
  account.password = former;
});

test('Only a phone that can be reached has topics: one that is switched off is left after the server has agreed', async () => {
  const page = await road.logIn({ path: SCREENS, phone: { platform: 'android' } });
  const left = () =>
    page.evaluate(() => window.phone.calls.filter(([, method]) => method === 'unsubscribeFrom').length);
  await open(page, 'Main.Preferences');
  const onDevice = page.getByRole('switch', { name: 'On this device' });
  await page.getByText('Notifications are not allowed on this phone').waitFor();
  expect([await onDevice.isChecked(), await onDevice.isDisabled()]).toEqual([false, true]);
  expect(road.broker.received('getPushNotificationStatus')).toEqual([]);
  await page.evaluate(() => window.phone.tell('PushNotifications', 'registration', { value: 'key' }));
  // Going to another screen and back opens the preferences anew, now that the phone has
  // registered.
  await open(page, 'Main.ExchangeTime');
  await open(page, 'Main.Preferences');
  const research = page.getByRole('switch', { name: 'Research calls' });
  // The registration may have made the phone leave topics already, so the later counts are
  // compared with this one and not with zero.
  const before = await left();
  // The refused change has to turn the switch on again and must not reach the phone. After the
  // accepted one the count rises by exactly one.
  road.broker.behave('FCMSetUserTopicList', { answer: 'error', times: 1 });
  // a tap on a screen that still moves would scroll it away
  await page.waitForTimeout(600);
  await research.tap();
  await page.getByText('Unable to Update Topics!').waitFor();
  await expect.poll(() => research.isChecked()).toBe(true);
  expect(await left()).toBe(before);
  await research.tap();
  await page.getByText('Topics Updated Successfully!').waitFor();
  await expect.poll(left).toBe(before + 1);
  await expect.poll(() => research.isChecked()).toBe(false);
});

test('The nearest branch stands first and is called; without a map the list says it all', async () => {
  const answers = { 'Geolocation.getCurrentPosition': { coords: { latitude: 18.5, longitude: 73.9 } } };
  const page = await road.logIn({ path: SCREENS, phone: { platform: 'android', answers } });
  await open(page, 'Main.BranchLocator');
  await button(page, 'City: Pune').waitFor();
  // Leaflet draws a shape that lies out of view as the empty path "M0 0". Without this exclusion
  // the tap could match several markers, which Playwright refuses.
  await page.locator('.branch-map .leaflet-interactive:not([d="M0 0"])').tap();
  await page.locator('.leaflet-popup').getByText('Shivajinagar').waitFor();
  await page.locator('.leaflet-popup').getByRole('button', { name: 'Call +91 20 5550 0220' }).tap();
  // A recorded call holds service, method and options, and the last one made is read here. The
  // spaces of the number on the button are gone in the link.
  const [, , call] = await page.evaluate(() => window.phone.calls.at(-1)!);
  expect(call).toEqual({ url: 'tel:+912055500220' });
});

// The last column is the number of "not found" messages expected: none after silence, one where
// listening isn't available.
test.each([
  ['who says nothing reads nothing', true, 0],
  ['where nobody listens, he reads so', false, 1],
])('The voice command: %s', async (_, available, told) => {
  const answers = {
    'SpeechRecognition.available': { available },
    'SpeechRecognition.requestPermissions': { speechRecognition: available ? 'granted' : 'denied' },
    'SpeechRecognition.start': 'No speech input',
  };
  const page = await road.logIn({ path: SCREENS, phone: { platform: 'android', answers } });
  await open(page, 'Main.VoiceCommand');
  await button(page, 'Speak now').tap();
  await page.getByText('Tap, and say where to go').waitFor();
  // For the case that expects none, the poll would succeed at once. The pause gives an unwanted
  // message the time to appear.
  await page.waitForTimeout(300);
  await expect.poll(() => page.getByText('not found').count()).toBe(told);
});

test.each(['android', 'ios'] as const)('A client says where he wants to go: %s', async (platform) => {
  // The first guess is misheard and the second one fits, so the application has to look beyond the
  // first match.
  const heard = { matches: ['order boot', 'Order book'] };
  const answers = {
    'SpeechRecognition.available': { available: true },
    'SpeechRecognition.requestPermissions': { speechRecognition: 'granted' },
    // iOS tells what it hears, and listens until it is told to stop
    'SpeechRecognition.start': platform === 'android' ? heard : {},
  };
  const page = await road.logIn({ path: SCREENS, phone: { platform, answers } });
  await open(page, 'Main.VoiceCommand');
  await button(page, 'Speak now').tap();
  if (platform === 'ios') {
    const calls = () =>
      page.evaluate(() =>
        window.phone.calls.flatMap(([service, method]) => (service === 'SpeechRecognition' ? [method] : [])),
      );
    // The words are told after `start` has been called, because before that nobody would be
    // listening for them.
    await expect.poll(calls).toContain('start');
    await page.evaluate((event) => window.phone.tell('SpeechRecognition', 'partialResults', event), heard);
    await expect.poll(calls).toContain('stop');
  }
  await page.getByRole('tab', { name: 'Trade book' }).waitFor();
});
