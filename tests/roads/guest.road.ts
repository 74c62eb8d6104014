/*
 * Walks through the guests' screens of the app as a visitor would, tapping by label and role while
 * the broker of the road answers. Each test opens its own page, waits for a screen with until, and
 * then checks what the page shows, what it keeps in localStorage or what the broker received. The
 * helpers askForCode and enterCode carry the two steps of registration and can be called again
 * after a refusal. Answers that should differ from the usual ones have to be set with behave
 * before the step that asks for them.
 */
import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { guests } from '../../practice/services/guests';
import { refusal, reply } from '../../practice/types';
import { openRoad } from '../harness';

const road = openRoad();

beforeEach(() => {
  // Runs before each test, so the answer is in place before any page is opened.
  road.broker.behave('CheckUdID', { answer: reply('false') });
});

/**
 * The exact name keeps "Log in" apart from "Log in as a client", and "Submit" from "Submit form".
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/**
 * Waits in two steps: first for the named screen to be visible, then for it to be the sole visible
 * one. While two screens overlap, a label such as "Mobile number", which several of them use,
 * could match twice, and Playwright refuses to act on a locator with more than one match.
 */
async function until(page: Page, screen: string): Promise<void> {
  await page.locator(`[data-screen="Main.${screen}"]`).waitFor();
  await expect.poll(() => page.locator('.screen:visible').count()).toBe(1);
}

/**
 * Starts from GuestAccount, so the caller must be on that screen or on its way there. Since fill
 * replaces the old content, a second call corrects a number that was refused.
 */
async function askForCode(page: Page, number = '9812345678'): Promise<void> {
  await until(page, 'GuestAccount');
  await page.getByLabel('Mobile number').fill(number);
  await button(page, 'Continue').tap();
}

async function enterCode(page: Page, code: string): Promise<void> {
  await page.locator('.modal input').fill(code);
  await button(page, 'Submit').tap();
}

test('A visitor confirms his number, sees the tour once and is known from then on', async () => {
  const page = await road.open();
  // Five digits are turned down with a message, and the form stays open for the second try.
  await askForCode(page, '98123');
  await page.getByText('Please enter proper mobile number').waitFor();
  await button(page, 'OK').tap();
  await askForCode(page);
  await enterCode(page, '12');
  await page.getByText('Please enter proper 6 digit OTP').waitFor();
  await button(page, 'OK').tap();
  await enterCode(page, '000000');
  // "12" was refused for its length and cost no attempt. "000000" has the right length but is
  // wrong, so it is the first of three and leaves 2.
  await page.getByText('Invalid OTP, attempts remaining 2').waitFor();
  await road.picture(page, 'guest-code');
  await enterCode(page, '123456');
  await until(page, 'QuickTour');
  // The ten digits typed as 9812345678 must go out with +91 before them, in three fields of the
  // request.
  const [request] = road.broker.received('GuestLogin');
  expect(request!.text).toContain(
    '5000=0|67=+919812345678|68=|666=|667=+919812345678|668=+919812345678|669=INDIA|',
  );
  expect(await page.evaluate(() => [localStorage.GuestRegister, localStorage.Walkthrough])).toEqual([
    '1',
    '1',
  ]);
  // Both marks were stored by now, so the reload must pass over the registration and the tour and
  // land on the market.
  await page.reload();
  await until(page, 'MarketMain');
});

test('The third wrong code ends the dialog; the number can be sent again', async () => {
  const page = await road.open({ dark: true });
  await askForCode(page);
  // Two wrong codes count down to 2 and then 1; the third, after the loop, brings the final
  // message instead of a count.
  for (const left of [2, 1]) {
    await enterCode(page, '000000');
    await page.getByText(`attempts remaining ${left}`).waitFor();
  }
  await enterCode(page, '000000');
  await page.getByText('Your have exceeded max attempt').waitFor();
  await button(page, 'OK').tap();
  // The dialog has to be gone before the number is sent again, or enterCode could fill the input
  // of the old one.
  await expect.poll(() => page.locator('.modal').count()).toBe(0);
  await askForCode(page);
  await enterCode(page, '123456');
  await until(page, 'QuickTour');
});

test('Another code can be asked for when the first has had its time', async () => {
  const page = await road.open();
  await until(page, 'GuestAccount');
  // The clock is replaced before the code is asked for, so that the countdown starts on timers
  // that runFor can drive.
  await page.clock.install();
  await askForCode(page);
  await page.getByRole('button', { name: /Resend in \d+ s/ }).waitFor();
  // Moves the page's time on by 30.5 seconds without a real wait, after which the button is named
  // plainly "Resend".
  await page.clock.runFor(30_500);
  await button(page, 'Resend').tap();
  // One request came from asking for the first code, the second from the tap on "Resend".
  await expect.poll(() => road.broker.received('OTPValidate').length).toBe(2);
});

test('A road that breaks off leaves the form as it was', async () => {
  road.broker.behave('GuestValidation', { answer: 'error', times: 1 });
  const page = await road.open();
  await askForCode(page);
  await page.getByText('No answer from the server. Try again.').waitFor();
  await expect.poll(() => page.getByLabel('Mobile number').inputValue()).toBe('9812345678');

  await askForCode(page);
  // The request that belongs to asking for the code must have arrived first. Otherwise it would
  // use up the single error set on the next line, which is meant for the submitted code.
  await road.broker.receives('OTPValidate');
  road.broker.behave('OTPValidate', { answer: 'error', times: 1 });
  await enterCode(page, '123456');
  // Submit can be tapped again after the error, and the code is still in the field: the next tap
  // sends it without typing it anew.
  await expect.poll(() => button(page, 'Submit').isEnabled()).toBe(true);
  road.broker.behave('GuestLogin', { answer: refusal('9'), times: 1 });
  await button(page, 'Submit').tap();
  // An exact match, because the earlier message "No answer from the server. Try again." contains
  // the same words.
  await page.getByText('Try again', { exact: true }).waitFor();
  await button(page, 'OK').tap();
  await until(page, 'GuestAccount');
  // A refused GuestLogin must leave no mark, or the next start would treat the visitor as
  // registered.
  expect(await page.evaluate(() => localStorage.GuestRegister)).toBeUndefined();
});

test('A known guest signs in with his number alone, and an unknown one is told so', async () => {
  // This number is made known before the page opens; 9000000000 is not added and so meets the
  // refusal.
  guests(road.broker.world).add('9812345678');
  const page = await road.open();
  await until(page, 'GuestAccount');
  await button(page, 'I have been here before').tap();
  await until(page, 'GuestLogin');
  await page.getByLabel('Mobile number').fill('9000000000');
  await button(page, 'Log in').tap();
  await page.getByText('Invalid User ID & Password').waitFor();
  await button(page, 'OK').tap();
  await page.getByLabel('Mobile number').fill('9812345678');
  await button(page, 'Log in').tap();
  await until(page, 'MarketMain');

  await button(page, 'Menu').tap();
  // Looked for inside the navigation, so that a "Log in" button on a screen cannot be taken for
  // the menu's entry.
  await page.getByRole('navigation').getByRole('button', { name: 'Log in' }).tap();
  await button(page, 'Look around as a guest').tap();
  await button(page, 'I have been here before').tap();
  await until(page, 'GuestLogin');
  await button(page, 'Markets').tap();
  await until(page, 'MarketMain');
});

test('Whoever only looks at the guests’ screens finds his way back to the market', async () => {
  // With both marks stored beforehand the page starts at the market, without registration or tour.
  const page = await road.open({ stored: { GuestRegister: '1', Walkthrough: '1' } });
  await until(page, 'MarketMain');
  await button(page, 'Menu').tap();
  await page.getByRole('navigation').getByRole('button', { name: 'Log in' }).tap();
  await button(page, 'Look around as a guest').tap();
  // The login offers to open an account as well.
  await until(page, 'GuestAccount');
  await button(page, 'Open an account').tap();
  await until(page, 'CreateAccount');
  await button(page, 'Markets').tap();
  await until(page, 'MarketMain');
});

test('A client’s first login on a device leaves no guest’s screen behind the market', async () => {
  const page = await road.open({ phone: { platform: 'android' } });
  await until(page, 'GuestAccount');
  await button(page, 'Log in as a client').tap();
  await page.getByLabel('User id').fill('ASHA01');
  await page.getByLabel('Password', { exact: true }).fill('practice1');
  await page.getByLabel('Password', { exact: true }).press('Enter');
  await until(page, 'MarketMain');
  // Plays the phone's back button with no history left. The question about leaving shows that the
  // market is the last screen; a guest's screen behind it would have appeared instead.
  await page.evaluate(() => window.phone.tell('App', 'backButton', { canGoBack: false }));
  await page.getByText('Are you sure you want to exit the application?').waitFor();
});

test('A trading account is asked for with a complete form only', async () => {
  const page = await road.open();
  await until(page, 'GuestAccount');
  await button(page, 'Open an account').tap();
  await until(page, 'CreateAccount');
  await page.getByLabel('User name').fill("asha d'rao jr.");
  // One digit short, while all the other fields are filled: the PIN code alone keeps the form from
  // being submitted.
  await page.getByLabel('PIN code').fill('56001');
  await page.getByLabel('E-mail').fill('asha@example.com');
  await page.getByLabel('Mobile number').fill('9812345678');
  await page.getByLabel('I agree to the terms & conditions').check();
  await expect.poll(() => button(page, 'Submit form').isDisabled()).toBe(true);
  await page.getByText('Six digits').waitFor();
  await page.getByLabel('PIN code').fill('560001');
  // The name typed as "asha d'rao jr." is held in capitals, without the apostrophe and the full
  // stop.
  await expect.poll(() => page.getByLabel('User name').inputValue()).toBe('ASHA DRAO JR');
  await road.picture(page, 'open-account');
  // The words of the checkbox are a button as well, which opens the terms; the role tells the two
  // apart.
  await button(page, 'I agree to the terms & conditions').tap();
  await page.getByText('Prices are delayed for guests.').waitFor();
  await button(page, 'Close').tap();
  await button(page, 'Submit form').tap();
  await page.getByText('Your request has been sent.').waitFor();
});
