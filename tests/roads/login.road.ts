/*
 * Plays logins, log-outs and their failures in a real page against the practice broker. A test
 * first tells the broker how to answer a method, then acts in the page, and then compares what the
 * page shows with the sessions and requests the broker has on record. The broker and its clients
 * are shared by the tests, so sessions are ended after each one, and changed codes or passwords
 * have to be put back or allowed for. Where time matters, the page's clock is installed first and
 * moved by hand.
 */
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { captchas } from '../../practice/captchas';
import { clients } from '../../practice/clients';
import { type Behaviour, refusal, reply } from '../../practice/types';
import { CLOCKS, type Clock, openRoad, type View } from '../harness';
import { findScrip, orderText } from '../orders';

const road = openRoad();
const KNOWN = { GuestRegister: '1', Walkthrough: '1' };

/**
 * An unknown user id fails right here, as there is no account to read.
 */
const client = (userId: string) => clients(road.broker.world).get(userId)!.account;
const logIn = (userId: string, view?: View) => road.logIn(view, client(userId));
/**
 * Exact matters: by default Playwright takes a part of the name, ignoring case, so 'Back' would
 * also find 'Back to login'.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const form = (page: Page) => page.locator('form');
/**
 * These are the sessions the broker holds, whatever the page may show.
 */
const sessions = () => [...road.broker.world.sessions].map((session) => session.account.userId);

// The loop goes over a copy, so that ending a session cannot disturb the walk through the set.
// Without this, a session left by one test would spoil the exact session lists that others expect.
afterEach(() => {
  const { world } = road.broker;
  for (const session of [...world.sessions]) world.endSession(session);
});

/** The screen stands, alone. */
async function until(page: Page, screen: string): Promise<void> {
  await page.locator(`[data-screen="Main.${screen}"]`).waitFor();
  // While one screen gives way to another both can be visible; acting before only one is left
  // could hit the wrong one.
  await expect.poll(() => page.locator('.screen:visible').count()).toBe(1);
}

async function enterCode(page: Page, code: string): Promise<void> {
  await page.getByLabel('One-time code').fill(code);
  await button(page, 'Confirm').tap();
}

/** Leaves the market for the login and sends its form. */
async function sendLogin(page: Page, userId: string): Promise<void> {
  await until(page, 'MarketMain');
  await button(page, 'Menu').tap();
  // The search is limited to the menu, because the market screen has a button 'Log in' of its own.
  await page.getByRole('navigation').getByRole('button', { name: 'Log in' }).tap();
  await fillLogin(page, userId);
}

async function fillLogin(page: Page, userId: string, password = 'practice1'): Promise<void> {
  await page.getByLabel('User id').fill(userId);
  // The exact label keeps fields such as 'New password' out, which a partial match would find as
  // well.
  await page.getByLabel('Password', { exact: true }).fill(password);
  await page.getByLabel('Password', { exact: true }).press('Enter');
}

async function logOut(page: Page): Promise<void> {
  await button(page, 'Menu').tap();
  await button(page, 'Log out').tap();
  await button(page, 'Yes').tap();
  // The login screen has to stand before the message over it is closed, so a caller goes on from a
  // settled page.
  await until(page, 'Login');
  await button(page, 'OK').tap();
}

/** Somebody else can log in here at once, and meets nothing of who tried before. */
async function isFree(page: Page): Promise<void> {
  await page.getByRole('heading', { name: 'Log in' }).waitFor();
  // The order counts: first the broker must have let go of the earlier session and the page of its
  // loaders and layers, then a different client logs in. Were something left of the first one, the
  // session list after this login would not be VIKRAM02 alone.
  await expect.poll(sessions).toEqual([]);
  await expect.poll(() => page.locator('.loader, .layer').count()).toBe(0);
  await fillLogin(page, 'VIKRAM02', 'practice2');
  await until(page, 'MarketMain');
  expect(sessions()).toEqual(['VIKRAM02']);
  await logOut(page);
}

describe('Second factor', () => {
  test.each([
    ['CODE01', '123456'],
    ['CODE02', '123456'],
    ['PTN03', '4321'],
    ['CIPHER04', '123456'],
  ])('%s gets in with his code', async (userId, code) => {
    const page = await logIn(userId);
    // Each client makes two failed attempts before the right code: 0000 brings the request to
    // enter the code, 9999 the message that it is wrong. That the third try works shows that
    // neither attempt closes the form.
    await enterCode(page, '0000');
    await page.getByText('Enter the code').waitFor();
    await enterCode(page, '9999');
    await page.getByText('The code is wrong.').waitFor();
    await enterCode(page, code);
    await until(page, 'MarketMain');
  });

  test('Who types a longer PTN than there may be gets in with the new one', async () => {
    const known = clients(road.broker.world).get('PTN03')!;
    // The old code is kept in a variable because the change below reaches the shared client
    // record.
    const { code } = known;
    const page = await logIn('PTN03');
    await enterCode(page, code);
    await until(page, 'MarketMain');
    await button(page, 'Menu').tap();
    await button(page, 'Preferences').tap();
    await page.getByRole('tab', { name: 'Change PTN' }).tap();
    // The digits are typed key by key, as a person would, so a limit on the field's length
    // applies; fill would set the whole value at once.
    await page.getByLabel('Old PTN').pressSequentially(code);
    for (const name of ['New PTN', 'Confirm PTN']) await page.getByLabel(name).pressSequentially('876543');
    // The answer to the captcha check is fixed here, so ABC need not match a picture.
    road.broker.behave('ValidateCaptcha', { answer: reply('') });
    await page.getByLabel('Captcha value').fill('ABC');
    await button(page, 'Change PTN').tap();
    await page.getByText('Your PTN has been changed.').waitFor();
    await page.reload();
    await sendLogin(page, 'PTN03');
    // The same six digits are typed as when the PTN was changed. Whatever the fields make of them,
    // both places have to agree, or the client would be locked out by his own new PTN.
    await page.getByLabel('One-time code').pressSequentially('876543');
    await button(page, 'Confirm').tap();
    await until(page, 'MarketMain');
    // Puts the first code back, as the client's record outlives this test and others log in as
    // PTN03 with 4321.
    known.code = code;
  });

  test('A new cipher can be asked for again after a while', async () => {
    const page = await logIn('CIPHER04');
    await page.getByText('Enter the numbers at A5, C2 and F7').waitFor();
    await button(page, 'New cipher').tap();
    await page.getByText(/^Regenerated on/).waitFor();
    // After one request the button shows a countdown and cannot be tapped, so a second cipher has
    // to wait.
    expect(await page.getByText(/New cipher in \d+ seconds/).isDisabled()).toBe(true);
    await road.picture(page, 'second-factor');
    // The menu strip is missing during the second factor and comes back with the login form;
    // waiting for it shows that the way back is complete.
    expect(await page.locator('.menu-strip').count()).toBe(0);
    await button(page, 'Back to login').tap();
    await page.locator('.menu-strip').waitFor();
    await isFree(page);
  });
});

describe('A login that is broken off', () => {
  const LOST = 'No answer from the server. Try again.';
  // Each row breaks the login at one request, named by step, and gives the message that the client
  // should read. The cases differ in where the login stops, yet all end in the same check that the
  // next client can get in.
  test.each<{ step: string; how: string; behaviour: Behaviour; message: string }>([
    {
      step: 'Login',
      how: 'refused',
      behaviour: { answer: refusal() },
      message: 'The login is not possible at the moment.',
    },
    { step: 'Login', how: 'lost', behaviour: { answer: 'malformed' }, message: LOST },
    { step: 'SetAuthenticationStatus', how: 'refused', behaviour: { answer: refusal() }, message: LOST },
    { step: 'SetAuthenticationStatus', how: 'lost', behaviour: { answer: 'error' }, message: LOST },
    {
      step: 'GetDynamicDateTime',
      how: 'ended',
      behaviour: { answer: 'expired' },
      message: 'You were logged out again at once',
    },
  ])('$step $how', async ({ step, behaviour, message }) => {
    // Once only: the login of the second client in isFree sends the same requests and has to
    // succeed.
    road.broker.behave(step, { ...behaviour, times: 1 });
    const page = await road.open({ stored: KNOWN });
    await sendLogin(page, 'ASHA01');
    await page.getByText(message).waitFor();
    // Not each message is sure to come with an OK button, so it is tapped only where it is
    // visible.
    if (await button(page, 'OK').isVisible()) await button(page, 'OK').tap();
    const { world } = road.broker;
    // the broker has only said so
    if (behaviour.answer === 'expired') for (const session of world.sessions) world.endSession(session);
    await isFree(page);
  });

  test('An answer that never comes gives the form back', async () => {
    const page = await road.open({ stored: KNOWN });
    await until(page, 'MarketMain');
    // The clock is installed once the market stands, so the application has started on real time
    // and only what follows depends on the test's clock.
    await page.clock.install();
    road.broker.behave('Login', { answer: 'none', times: 1 });
    await sendLogin(page, 'ASHA01');
    // The clock may move only after the request has reached the broker; otherwise the time could
    // pass before the wait for an answer has begun.
    await road.broker.receives('Login');
    expect(await button(page, 'Logging in …').isDisabled()).toBe(true);
    // Moves the page 46 seconds ahead without waiting that long, which is enough for the login to
    // be given up.
    await page.clock.runFor(46_000);
    await page.getByText(LOST).waitFor();
    await expect.poll(() => form(page).getByRole('button', { name: 'Log in' }).isEnabled()).toBe(true);
    // The user id stays in the form, so the client need not type it again.
    expect(await page.getByLabel('User id').inputValue()).toBe('ASHA01');
  });

  test('What can also come later keeps nobody out', async () => {
    const page = await road.open({ stored: KNOWN });
    await until(page, 'MarketMain');
    await page.clock.install();
    // These three requests are left without an answer for good, and the market must still appear
    // with no loader over it.
    const late = ['GetClientFacilityTemplateDetailsForApp', 'getDPDetailsForEDIS', 'GetProfileList'];
    for (const method of late) road.broker.behave(method, { answer: 'none' });
    await sendLogin(page, 'ASHA01');
    // All three must have been asked for first, or the test would pass without having held
    // anything back.
    for (const method of late) await road.broker.receives(method);
    await page.clock.runFor(2100);
    await until(page, 'MarketMain');
    expect(await page.locator('.loader').count()).toBe(0);
  });

  test('Who is quicker than the first screen stays where he went, and no way leads back to the login', async () => {
    // The delay keeps the first screen waiting for 1.8 seconds, which leaves time to go to the
    // watch lists before it is due.
    road.broker.behave('GetClientFacilityTemplateDetailsForApp', { delay: 1800 });
    const page = await road.open({ stored: KNOWN, phone: { platform: 'android' } });
    await sendLogin(page, 'ASHA01');
    // it is asked for once he is logged in
    await road.broker.receives('GetProfileList');
    // a real tap takes longer on a busy machine than the first screen
    await page
      .getByRole('navigation', { name: 'Main screens' })
      .getByText('Watch lists')
      .dispatchEvent('click');
    await until(page, 'WatchList');
    // Two seconds outlast the delay of 1.8, so the late answer has arrived by now; the second look
    // shows that it did not pull the client away.
    await page.waitForTimeout(2000);
    await until(page, 'WatchList');
    // With nothing to go back to inside the page, the back key must not bring up the login he came
    // through.
    await page.evaluate(() => window.phone.tell('App', 'backButton', { canGoBack: false }));
    await page.waitForTimeout(300);
    await until(page, 'WatchList');
  });

  test('The back key leaves the second factor first, then the screen', async () => {
    const page = await logIn('CODE01', { phone: { platform: 'android' } });
    await page.getByLabel('One-time code').waitFor();
    const goBack = () => page.evaluate(() => window.phone.tell('App', 'backButton', { canGoBack: false }));
    await goBack();
    await page.getByRole('heading', { name: 'Log in' }).waitFor();
    await expect.poll(sessions).toEqual([]);
    // The broker keeps this answer until the returned function is called, so the test decides when
    // it arrives.
    const answer = road.broker.hold('Login', { times: 1 });
    await fillLogin(page, 'CODE01');
    // The first login led to the second factor, so the count of two proves that the new request is
    // out before the back key is pressed.
    await expect.poll(() => road.broker.received('Login').length).toBe(2);
    await goBack();
    await until(page, 'MarketMain');
    // The answer comes after the client has left. It must neither open the code field over the
    // market nor leave a session at the broker.
    answer();
    await page.waitForTimeout(500);
    expect(await page.getByLabel('One-time code').count()).toBe(0);
    await expect.poll(sessions).toEqual([]);
  });
});

test('The market begins at its top for who has scrolled to the login on a small phone', async () => {
  const page = await road.open({ width: 320, height: 568, stored: KNOWN });
  await until(page, 'MarketMain');
  await page.getByRole('main').getByRole('button', { name: 'Log in' }).tap();
  await fillLogin(page, 'ASHA01');
  await until(page, 'MarketMain');
  // Slides that are inert lie behind the current one, so the scroll position is read from the one
  // in use.
  const top = () => page.locator('.slide:not([inert])').evaluate(({ scrollTop }) => scrollTop);
  await expect.poll(top).toBe(0);
});

test('A login elsewhere ends this session, and says so', async () => {
  const first = await logIn('ASHA01');
  await until(first, 'MarketMain');
  // The first page must be connected before the second login, because it learns over this
  // connection that its session has ended.
  await expect.poll(() => road.broker.interactive.connections).toBe(1);
  const second = await logIn('ASHA01');
  await until(second, 'MarketMain');
  await first.getByText('You have been logged off due to successful login from another device.').waitFor();
  await until(first, 'Login');
  await button(first, 'OK').tap();
  // One session is left, that of the second page; the first has not logged in again by itself.
  expect(sessions()).toEqual(['ASHA01']);
});

test('Nothing that a client was asked or had open outlives his session', async () => {
  const page = await logIn('ASHA01');
  await until(page, 'MarketMain');
  await button(page, 'Menu').tap();
  await button(page, 'Log out').tap();
  await page.getByText('Are you sure you want to logout?').waitFor();
  const { world } = road.broker;
  // The session ends while the question about the log-out is still open, so the test can see
  // whether that question goes away with it.
  world.endSession([...world.sessions][0]!, 7);
  await page.getByText('User Forcefully Disconnected.').waitFor();
  await button(page, 'OK').tap();
  // the closed menu had his name
  await expect.poll(() => page.content()).not.toContain('Asha Rao');
  await isFree(page);
});

test('A client who gives up the login is not sent later to what he had wanted before', async () => {
  const page = await road.open({ stored: KNOWN });
  await until(page, 'MarketMain');
  // Orders needs a login, so the client is sent to the login screen with Orders as his goal. Going
  // to Markets gives that goal up, and the later login has to end at the market.
  await button(page, 'Orders').tap();
  await until(page, 'Login');
  await button(page, 'Markets').tap();
  await sendLogin(page, 'ASHA01');
  await until(page, 'MarketMain');
});

test('The login screen tells the hours of the exchanges and the broker’s memberships', async () => {
  const page = await road.open({ stored: KNOWN });
  await until(page, 'MarketMain');
  await button(page, 'Menu').tap();
  await page.getByRole('navigation').getByRole('button', { name: 'Log in' }).tap();
  // The failure happens once, so 'Try again' gets the real hours.
  road.broker.behave('GetMarketTimingsDetailsApps', { answer: 'error', times: 1 });
  await button(page, 'Exchange timings').tap();
  await button(page, 'Try again').tap();
  await page.getByText('AMO open').first().waitFor();
  await road.picture(page, 'exchange-timings');
  await button(page, 'Close').tap();
  await button(page, 'Memberships').tap();
  await page.getByText('Member id').first().waitFor();
  await button(page, 'Close').tap();
  await page.getByLabel('User id').waitFor();
});

test('An expired password is replaced before the client gets in', async () => {
  const page = await road.open({ stored: KNOWN });
  await sendLogin(page, 'EXPIRED05');
  await page.getByText('Your password has expired.').waitFor();
  await button(page, 'OK').tap();
  // The new password goes in twice and the changed one stays with the shared client, which is why
  // the next test sets its own starting state.
  await page.getByLabel('New password', { exact: true }).fill('fresh2026');
  await page.getByLabel('New password again').fill('fresh2026');
  await road.picture(page, 'expired-password');
  await button(page, 'Change and log in').tap();
  await until(page, 'MarketMain');
});

test('Whose connection breaks while he replaces an expired password gets in with the new one', async () => {
  const expired = clients(road.broker.world).get('EXPIRED05')!;
  // Makes the client expired again with his first password, whatever an earlier test did to him.
  // Object.assign changes the existing records in place, so whoever holds the account sees the
  // same values.
  Object.assign(expired, {
    hasExpired: true,
    account: Object.assign(expired.account, { password: 'practice1' }),
  });
  const page = await road.open({ stored: KNOWN, fresh: true });
  await sendLogin(page, 'EXPIRED05');
  await button(page, 'OK').tap();
  await page.getByLabel('New password', { exact: true }).fill('fresh2027');
  await page.getByLabel('New password again').fill('fresh2027');
  // a browser sends the same once more, and with the old password
  road.broker.behave('Login', { answer: 'repeated', times: 1 });
  await button(page, 'Change and log in').tap();
  await page.getByText('Your new password may be valid already').waitFor();
  await button(page, 'OK').tap();
  // The form is sent as it stands, without typing anything: it must already hold the user id and
  // the new password.
  await form(page).getByRole('button', { name: 'Log in' }).tap();
  await until(page, 'MarketMain');
});

test('A locked client unlocks his account and gets in', async () => {
  const page = await road.open({ stored: KNOWN, dark: true });
  await sendLogin(page, 'LOCKED06');
  await page.getByText('Your account is locked.').waitFor();
  await button(page, 'OK').tap();
  await button(page, 'Forgot password').tap();
  await button(page, 'Unlock').tap();
  // Sending the empty form first shows that a missing PAN is caught before the real details are
  // entered.
  await button(page, 'Submit').tap();
  await page.getByText('Please enter PAN').waitFor();
  await button(page, 'OK').tap();
  // User id and PAN are typed in small letters on purpose; the request checked below has them in
  // capitals.
  await page.getByLabel('User id').fill('locked06');
  await page.getByLabel('Registered e-mail or mobile').fill('nikhil@example.com');
  await page.getByLabel('PAN').fill('abcde1234f');
  await page.getByLabel('Secret answer').fill('Hill/School');
  const picture = page.getByAltText('Characters to copy');
  await picture.waitFor();
  await page.getByLabel('Captcha value').fill('wrong');
  await button(page, 'Submit').tap();
  await page.getByText('The characters are wrong.').waitFor();
  await button(page, 'OK').tap();
  await button(page, 'Other characters').tap();
  // The emptied field is the sign that other characters were asked for. Reading the picture
  // earlier could give the text of the old one.
  await expect.poll(() => page.getByLabel('Captcha value').inputValue()).toBe('');
  await picture.waitFor();
  const shown = await picture.getAttribute('src');
  // Finds the solution backwards: the table leads from text to picture, and the text wanted is the
  // one whose picture the shown source ends with.
  const characters = Object.keys(captchas).find((text) => shown!.endsWith(captchas[text]!))!;
  await page.getByLabel('Captcha value').fill(characters.toLowerCase());
  await road.picture(page, 'unlock-account');
  await button(page, 'Submit').tap();
  await page.getByText('Your account has been unlocked.').waitFor();
  // Fixes the exact text of the request: 'Hill/School' travels as 'Hill#@@#School', as the slash
  // is replaced, and 'abcde1234f' as 'ABCDE1234F'. The first request is the one compared, so the
  // attempt without a PAN cannot have been sent.
  expect(road.broker.received('SendForgotpwdRequest')[0]!.text).toBe(
    '67=LOCKED06|396=|16=nikhil@example.com|17=|18=ABCDE1234F|1122=1|1119=1|1120=Hill#@@#School|1121=9',
  );
  await button(page, 'Back').tap();
  await until(page, 'Login');
  await fillLogin(page, 'LOCKED06');
  await until(page, 'MarketMain');
});

test('Notices are answered one by one; whoever rejects the terms is logged off', async () => {
  const page = await logIn('NOTICE07');
  await page.getByRole('heading', { name: 'Trading hours' }).waitFor();
  await road.picture(page, 'notice');
  await button(page, 'Accept').tap();
  await page.getByRole('heading', { name: 'Risk disclosure' }).waitFor();
  // This notice has a check box; accepting without it brings a reminder and leaves the notice
  // open.
  await button(page, 'Accept').tap();
  await page.getByText('Kindly select the check box.').waitFor();
  await page.getByLabel('I have read the risk disclosure').check();
  await button(page, 'Accept').tap();
  await page.getByRole('heading', { name: 'Terms of use' }).waitFor();
  await button(page, 'Reject').tap();
  // NO returns to the notice, so it can be rejected again; only YES leads to the log-off.
  await button(page, 'NO').tap();
  await button(page, 'Reject').tap();
  await button(page, 'YES').tap();
  await until(page, 'Login');
  await button(page, 'OK').tap();
  await isFree(page);
  // The two accepted notices are reported in their order, while the rejected third one is not
  // reported at all.
  const answers = road.broker.received('SaveNoticeStatusDetails').map(({ fields }) => fields['NoticeId']);
  expect(answers).toEqual(['11', '12']);
});

test('Passwords, codes and tokens stand in no log line, no stored value and no address', async () => {
  const page = await logIn('PTN03');
  await enterCode(page, '4321');
  await until(page, 'MarketMain');
  // The session is picked up before the log-out, since its token is needed afterwards and the
  // broker no longer lists it then.
  const [session] = [...road.broker.world.sessions];
  const kept = await page.evaluate(() => ({
    stored: { ...localStorage, ...sessionStorage },
    addresses: performance.getEntries().map((entry) => entry.name),
  }));
  await logOut(page);
  // Takes methods that begin with Log, except Login itself and those that begin with LogOff. The
  // check for more than none keeps the search below from passing on an empty list.
  const logged = road.broker.received().filter(({ method }) => /^Log(?!in$|Off)/.test(method));
  expect(logged.length).toBeGreaterThan(0);
  const seen = JSON.stringify([kept, logged]);
  for (const secret of ['practice1', session!.token]) expect(seen).not.toContain(secret);
  // ports, times and checksums have any four digits now and then
  expect(seen).not.toMatch(/(?<!\d)4321(?!\d)/);
  // The bodies are searched as they were sent, so the password may not stand readable in any
  // request, the login included.
  const bodies = road.broker.received().map(({ body }) => body);
  expect(bodies.filter((body) => body.includes('practice1'))).toEqual([]);
});

describe('Automatic login', () => {
  // The flag belongs to the shared configuration, so it is set for this group alone and removed
  // after each test; the other logins run without it.
  beforeEach(() => {
    road.broker.world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
  });
  afterEach(() => {
    delete road.broker.world.configuration['AUTO_LOGIN_FLAG'];
  });

  /** A client who was logged in when he left, and starts the application again. */
  async function comeBack(behaviour?: Behaviour, clock: Clock = {}): Promise<Page> {
    const page = await logIn('ASHA01', { clock });
    await until(page, 'MarketMain');
    // The behaviour is set after the first login has succeeded, so it meets only the automatic one
    // that follows the reload.
    if (behaviour) road.broker.behave('Login', behaviour);
    await page.reload();
    return page;
  }

  // Runs once for each clock of the harness, because whether a kept login is of the same day
  // depends on the time the page believes it is.
  test.each(Object.entries(CLOCKS))(
    'The client of the same day is in at once, by a clock %s',
    async (_, clock) => {
      const page = await comeBack(undefined, clock);
      await until(page, 'MarketMain');
      await expect.poll(() => page.locator('.loader').count()).toBe(0);
      await button(page, 'Menu').tap();
      await button(page, 'Log out').waitFor();
    },
  );

  // A refusal leaves the client on the market as a guest, while an expired password takes him to
  // the login screen, where he can replace it.
  test.each<{ how: string; behaviour: Behaviour; screen: string; message?: string }>([
    {
      how: 'is refused',
      behaviour: { answer: reply('70=10003|19=Blocked|') },
      screen: 'MarketMain',
      message: 'Blocked',
    },
    {
      how: 'needs a new password',
      behaviour: { answer: reply('70=10007|19=Expired|') },
      screen: 'Login',
      message: 'Expired',
    },
  ])(
    'A client whose login $how stands on a screen that he can use',
    async ({ behaviour, screen, message }) => {
      const page = await comeBack(behaviour);
      await until(page, screen);
      if (message) {
        await page.getByText(message).waitFor();
        await button(page, 'OK').tap();
      }
      await expect.poll(() => page.locator('.loader, .layer').count()).toBe(0);
      // The form for a new password is already the end of this case; the menu is looked at only
      // where he stands on the market.
      if (screen === 'Login') {
        await page.getByLabel('New password again').waitFor();
        return;
      }
      await button(page, 'Menu').tap();
      await page.getByRole('navigation').getByRole('button', { name: 'Log in' }).waitFor();
    },
  );

  const question = (page: Page) => page.getByText('No answer from the server: you are not logged in.');

  /** Until he is asked whether to go on. */
  async function waitInVain(page: Page): Promise<void> {
    // The login must be on its way before the clock moves by 15 seconds, so the caller has to
    // install the clock and make the broker forget earlier logins first.
    await road.broker.receives('Login');
    await page.clock.runFor(15_000);
    await question(page).waitFor();
  }

  test('A login without an answer keeps nobody out for longer than 15 seconds, and can be tried again', async () => {
    const page = await logIn('ASHA01');
    await until(page, 'MarketMain');
    // Installed before the reload, so the timers of the newly loaded page run on this clock too.
    await page.clock.install();
    // Only the first automatic login stays unanswered; the one that follows 'Yes' is answered as
    // usual.
    road.broker.behave('Login', { answer: 'none', times: 1 });
    road.broker.forget();
    await page.reload();
    await waitInVain(page);
    await road.picture(page, 'automatic-login-unanswered');
    await button(page, 'Yes').tap();
    await page.clock.runFor(5000);
    await button(page, 'Menu').tap();
    await button(page, 'Log out').waitFor();
  });

  test('On a busy morning the late answer to his login lets the client in, and closes the question', async () => {
    const page = await logIn('ASHA01');
    await until(page, 'MarketMain');
    await page.clock.install();
    const answer = road.broker.hold('Login', { times: 1 });
    road.broker.forget();
    await page.reload();
    await waitInVain(page);
    answer();
    // Nobody taps the question: the answer that was held back has to close it.
    await question(page).waitFor({ state: 'detached' });
    await button(page, 'Menu').tap();
    await button(page, 'Log out').waitFor();
    // One login and no log-off: the late answer itself was used, rather than a second attempt or a
    // session thrown away.
    expect([road.broker.received('Login').length, road.broker.received('LogOff')]).toEqual([1, []]);
  });

  // Each row slows down the other side by the given time, so that the connection named in the
  // title is the first to hear of the lost session.
  test.each([
    ['prices', (ms: number) => void road.broker.behave('CheckSession', { delay: ms })],
    [
      'orders',
      (ms: number) => {
        road.broker.broadcast.delay = ms;
      },
    ],
  ])(
    'A phone that wakes after its session has expired goes on with what was entered, also where the connection for %s hears of it first',
    async (_, delayOther) => {
      const phone = { platform: 'android' } as const;
      const page = await logIn('ASHA01', { path: '/tests/pages/screens.html', phone });
      await until(page, 'MarketMain');
      const { broker } = road;
      // Both connections must stand before they are cut; otherwise one of them might never notice
      // the end of the session.
      await expect.poll(() => broker.interactive.connections + broker.broadcast.connections).toBe(2);
      const order = orderText(broker.world, findScrip(broker.world, { segment: 1, symbol: 'ABCIND' }));
      await page.evaluate((text) => window.openScreen('Main.OrderEntry', text), order);
      const quantity = page.getByLabel('Quantity', { exact: true });
      await quantity.fill('7');
      await page.evaluate(() => window.phone.tell('App', 'pause'));
      // The order copies a phone asleep: the application pauses, the session ends, both
      // connections break, and only then does it wake. The requests are forgotten just before
      // that, so what is counted later belongs to the waking alone.
      for (const session of [...broker.world.sessions]) broker.world.endSession(session);
      broker.interactive.cut();
      broker.broadcast.cut();
      delayOther(700);
      broker.forget();
      await page.evaluate(() => window.phone.tell('App', 'resume'));
      await broker.receives('GetProfileList');
      await until(page, 'OrderEntry');
      await expect.poll(() => quantity.inputValue()).toBe('7');
      // Both connections learn of the expired session, yet they must share one renewal.
      expect(broker.received('Login')).toHaveLength(1);
    },
  );

  // With Yes the renewal succeeds and the 7 he typed is still there. With No he logs in by hand
  // and opens the form anew, which starts at 1.
  test.each([
    { answer: 'Yes', quantity: '7', dark: false },
    { answer: 'No', quantity: '1', dark: true },
  ])(
    'A renewal without an answer leaves the order form alone until he has said $answer',
    async ({ answer, quantity, dark }) => {
      const page = await logIn('ASHA01', { path: '/tests/pages/screens.html', dark });
      await until(page, 'MarketMain');
      const { world } = road.broker;
      const order = orderText(world, findScrip(world, { segment: 1, symbol: 'ABCIND' }));
      const openForm = () => page.evaluate((text) => window.openScreen('Main.OrderEntry', text), order);
      const field = page.getByLabel('Quantity', { exact: true });
      await openForm();
      await field.fill('7');
      await page.clock.install();
      road.broker.behave('Login', { answer: 'none', times: 1 });
      road.broker.forget();
      // This message from the broker starts the renewal while the form is open; the login it
      // causes is the one without an answer.
      road.broker.push('64=109|451=2');
      await waitInVain(page);
      await road.picture(page, `renewal-unanswered-${answer}`);
      await button(page, answer).tap();
      await page.clock.runFor(5000);
      if (answer === 'No') {
        await until(page, 'Login');
        await fillLogin(page, 'ASHA01');
        await until(page, 'MarketMain');
        await openForm();
      }
      // Waits for a request that follows a login, so the quantity is read after the renewal and
      // not from a form still waiting for it.
      await road.broker.receives('GetProfileList');
      await until(page, 'OrderEntry');
      await expect.poll(() => field.inputValue()).toBe(quantity);
    },
  );
});
