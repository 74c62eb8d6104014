/*
 * Takes plans through the entry form, the review and the book of plans, against a practice broker
 * that can be told to delay, refuse, lose or withhold its answers. A test fills the first step
 * with fillGeneral, goes on with the helpers for buttons, choices and dates, and then compares
 * what the page says with the requests that the broker received. A behaviour has to be set before
 * the tap that sends its request. Where an answer is missing, the tests ask for two things: the
 * page must not claim a saving that it can't find in the book, and must not send a second plan
 * unasked.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { refusal, reply } from '../../practice/types';
import { inIndia } from '../../src/Common/dates';
import { CLOCKS, openRoad } from '../harness';
import { heard, listen } from '../keys';

const road = openRoad();
const SCREENS = '/tests/pages/screens.html';
const DAY_MS = 86_400_000;

/**
 * The function runs in the browser and can't see variables of the test, so the name of the screen
 * is handed over as an argument.
 */
const open = (page: Page, state: string) => page.evaluate((name) => window.openScreen(name), state);
/**
 * A screen that has been left can stay in the document as inert; without the exclusion a locator
 * could find the fields of both.
 */
const screen = (page: Page, state: string) =>
  page.locator(`[data-screen="Main.${state}"] .screen:not([inert])`);
/**
 * Several plans may be for one scrip. This takes the row that the book lists first, so a test that
 * needs a certain one has to know its place.
 */
const row = (page: Page, symbol = 'ABCIND') =>
  screen(page, 'SystematicOrderBook').locator('.scrip').filter({ hasText: symbol }).first();
/**
 * Playwright heeds exact for a string and ignores it for a pattern, which is why the patterns
 * passed here begin with ^.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * The name of such a button ends with its present choice, as in "Day: Monday", so it is found by
 * what stands before the colon. The label becomes part of a pattern unescaped and must hold no
 * special characters.
 */
const choose = async (page: Page, label: string, option: string) => {
  await button(page, new RegExp(`^${label}: `)).tap();
  await page.getByRole('option', { name: option, exact: true }).tap();
};
/**
 * Counts requests, not plans: one that was refused or cut off is in here as well.
 */
const saved = () => road.broker.received('SaveEQSIPOrderDetails');

/** It is saved, and the connection breaks before the answer. */
const saveUnheard = () => road.broker.behave('SaveEQSIPOrderDetails', { answer: 'lost', times: 1 });

/**
 * Leaves the form on its first step, with scrip and amount filled in; the caller may still switch
 * to a value and has to tap Next himself.
 */
async function fillGeneral(page: Page, amount: string) {
  await open(page, 'Main.SystematicOrderEntry');
  // opened anew, it still stands beside the one that it replaces
  const form = screen(page, 'SystematicOrderEntry');
  await form.getByRole('textbox', { name: 'Scrip' }).fill('ABC');
  await page
    .getByRole('option', { name: /^ABCIND:EQ/ })
    .first()
    .tap();
  // The field is called by what is counted at the moment, quantity or value, so either name will
  // do.
  await form.getByRole('textbox', { name: /Quantity|Value/ }).fill(amount);
}

/** A day of next month, at which the calendar opens or gets after one step. */
async function startNextMonth(page: Page, day: number) {
  await button(page, /^Start date: /).tap();
  const calendar = page.locator('ion-datetime');
  const next = inIndia();
  // The day is set to 1 in the same call. With the month alone, 31 January would become 31
  // February, which a Date turns into 3 March, and a month would be skipped. In December the month
  // 12 rolls over to January of the next year.
  next.setMonth(next.getMonth() + 1, 1);
  const shown = calendar.locator('.calendar-month-year');
  const month = next.toLocaleString('en-IN', { month: 'long', year: 'numeric' });
  if (!(await shown.innerText()).includes(month)) {
    await calendar.locator('.calendar-next-prev ion-button').last().tap();
    await shown.getByText(month).waitFor();
    await page.waitForTimeout(600);
  }
  // getMonth counts from 0 and the calendar from 1. The month is part of the selector because the
  // same day number can stand in the calendar for a neighbouring month, too.
  await calendar.locator(`.calendar-day[data-day="${day}"][data-month="${next.getMonth() + 1}"]`).tap();
  await button(page, 'Set').tap();
}

test('Who is quicker than the days of his frequency submits his plan all the same, with one tap', async () => {
  const page = await road.logIn({ path: SCREENS });
  await fillGeneral(page, '10');
  await button(page, 'Next').tap();
  await page.getByRole('textbox', { name: 'Installments' }).fill('12');
  // Choosing the frequency is what asks for the days, so the delay comes first. Submit is then
  // tapped while they are on their way, and Confirm has to appear without another tap.
  road.broker.behave('GetFrequencyDetails', { delay: 1500 });
  await choose(page, 'Frequency', 'Monthly');
  await button(page, 'Submit').tap();
  await button(page, 'Confirm').waitFor();
});

test('A monthly plan by value is reviewed, saved once, and changed while its first installment is to come', async () => {
  const page = await road.logIn({ path: SCREENS });
  await fillGeneral(page, '5,000');
  // The amount is typed before the kind is switched, and has to survive it: "5,000" as a quantity
  // goes out as the value 5000 in field 21005.
  await button(page, 'Value').tap();
  await button(page, 'Next').tap();
  // Going back a step and on again must not lose what was entered.
  await page.goBack();
  await button(page, 'Next').tap();
  // nor by a look at something else
  await open(page, 'Main.FundsView');
  // While screens change, two of them are visible. Going back waits until one is left.
  await expect.poll(() => page.locator('.screen:visible').count()).toBe(1);
  await page.goBack();
  await choose(page, 'Frequency', 'Monthly');
  await choose(page, 'Days', 'Specific date');
  await choose(page, 'Date', '5');
  await startNextMonth(page, 4);
  // 3 lies below the range of 6 to 60 and is refused at the review; 12 lies within it and passes.
  await page.getByRole('textbox', { name: 'Installments' }).fill('3');
  await button(page, 'Submit').tap();
  await page.getByText('No. of Installments must be between 6 and 60').waitFor();
  await page.getByRole('textbox', { name: 'Installments' }).fill('12');
  await button(page, 'Submit').tap();
  // At a price of some 2,400 a share, 5000 pays for two, so the warning has no place here.
  expect(await page.getByText('Too little for one share').count()).toBe(0);
  // Two taps in quick succession must send one request, which the count below checks.
  await button(page, 'Confirm').dblclick();
  await page.getByText('Plan saved').waitFor();
  expect(saved()).toHaveLength(1);
  const first = saved()[0]!.fields;
  expect(first).toMatchObject({ 21004: '2', 21005: '5000', 21007: '4', 21022: '5', 21023: '2' });

  await button(page, 'Go to your plans').tap();
  await row(page).locator('.scrip-line').tap();
  // Label and date follow one another without a space in the text. The plan starts on the 4th and
  // buys on the 5th, so its next date begins with 05.
  await row(page)
    .getByText(/^Next05 /)
    .waitFor();
  await button(page, 'Modify').tap();
  await page.getByRole('textbox', { name: 'Value' }).waitFor();
  await page.goBack();
  // the plan is open as he has left it
  await button(page, 'Modify').tap();
  await page.getByRole('textbox', { name: 'Value' }).fill('7500');
  // which days count is all that the record of a monthly plan doesn't tell
  await choose(page, 'Days', 'Specific date');
  await button(page, 'Submit').tap();
  await button(page, 'Confirm').tap();
  await page.getByText('Plan saved').waitFor();
  const second = saved()[1]!.fields;
  // A change goes through the same service as a new plan and repeats all that was sent before. The
  // later keys win over the spread ones: the value is now 7500, and 21018 names the plan that is
  // changed.
  expect(second).toMatchObject({ ...first, 21005: '7500', 21018: 'P1001' });

  // from the menu the book shows again what is due
  await open(page, 'Main.SystematicOrderBook');
  await page.getByText(/^No plans with a next date from 01 /).waitFor();
});

test('Who waits for scrips or days reads or hears so, and another try may be answered sooner', async () => {
  const page = await road.logIn({ path: SCREENS, width: 320 });
  // Listening begins before the first message, because the check at the end asks for messages that
  // have long left the screen by then.
  await listen(page);
  const again = button(page, 'Try again');
  await open(page, 'Main.SystematicOrderEntry');
  // Without an answer the page goes on waiting, long enough for the picture. As this holds for one
  // request, the next try is answered.
  road.broker.behave('LoadScripSymbols', { answer: 'none', times: 1 });
  await page.getByRole('textbox', { name: 'Scrip' }).fill('ABC');
  await page.getByText('Looking up scrips …').waitFor();
  await road.picture(page, 'plan-looking-up');
  expect(await button(page, 'Next').isDisabled()).toBe(true);
  await again.tap();
  await page
    .getByRole('option', { name: /^ABCIND:EQ/ })
    .first()
    .tap();
  await page.getByRole('textbox', { name: 'Quantity' }).fill('10');
  await button(page, 'Next').tap();
  road.broker.behave('GetFrequencyDetails', { answer: 'none', times: 1 });
  await choose(page, 'Frequency', 'Weekly');
  await page.getByText('Loading the days …').waitFor();
  await road.picture(page, 'plan-loading-days');
  await again.tap();
  await button(page, 'Day: Monday').waitFor();
  // Once the days have come there is nothing left to try again.
  await expect.poll(() => again.count()).toBe(0);
  // Here the request is answered, but with a refusal. That has to offer another try as well, and
  // is the source of the last of the three messages below.
  road.broker.behave('LoadScripSymbols', { answer: refusal('Server busy'), times: 1 });
  await page.goBack();
  await page.getByRole('textbox', { name: 'Scrip' }).fill('XYZ');
  await again.tap();
  await page.getByRole('option', { name: /^XYZPOWER:EQ/ }).waitFor();
  for (const text of ['Looking up scrips …', 'Loading the days …', 'The scrips could not be looked up.'])
    await expect.poll(() => heard(page)).toContain(text);
});

test('Who gives less than one share costs reads so before he confirms, also when its price comes late', async () => {
  const page = await road.logIn({ path: SCREENS });
  // The price comes four seconds late, so the review can stand before it is known; the warning
  // then has to be added to it. 500 is less than one share at 2,4xx.
  road.broker.behave('GetLTPDetails', { delay: 4000 });
  await fillGeneral(page, '500');
  await button(page, 'Value').tap();
  await button(page, 'Next').tap();
  await page.getByRole('textbox', { name: 'Installments' }).fill('12');
  await button(page, 'Submit').tap();
  await page.getByText(/^Too little for one share at today's price of 2,4\d\d\.\d\d$/).waitFor();
  await road.picture(page, 'plan-too-little');
});

test('A daily plan by quantity buys as the days pass, is stopped and started again', async () => {
  const page = await road.logIn({ path: SCREENS, dark: true });
  await fillGeneral(page, '3');
  await button(page, 'Next').tap();
  await page.getByRole('textbox', { name: 'Installments' }).fill('10');
  await button(page, 'Submit').tap();
  await button(page, 'Confirm').tap();
  await button(page, 'Go to your plans').tap();
  await row(page).locator('.scrip-line').tap();
  // The broker's clock goes on by a week before the details are asked for. Any seven days hold
  // five weekdays, hence more than three installments.
  road.broker.setTime(Date.now() + 7 * DAY_MS);
  await button(page, 'Details').tap();
  const installments = page.locator('.modal .scrip');
  await expect.poll(() => installments.count()).toBeGreaterThan(3);
  for (const fact of [/^PlanP\d+$/, 'BasketABCIND plan'])
    await page.locator('.modal').getByText(fact).waitFor();
  await road.picture(page, 'plan-details');
  await button(page, 'Close').tap();

  await button(page, 'Stop').tap();
  // Start can't be used until the stopping is done. The tap below waits for an enabled button, so
  // it doesn't overtake the stop.
  await expect.poll(() => button(page, 'Start').isDisabled()).toBe(true);
  await row(page).getByText('Stopped').waitFor();
  await button(page, 'Start').tap();
  await row(page).getByText('Running').waitFor();
  road.broker.setTime(null);
});

// Runs once for each clock: the name goes into the title, the value to the browser. Whether a plan
// is found in the book must not hang on the client's clock being right.
test.each(Object.entries(CLOCKS))(
  'After a lost answer the book tells whether this plan is there, not one like it, by a clock %s',
  async (_, clock) => {
    const page = await road.logIn({ path: SCREENS, clock });
    const fill = async () => {
      await fillGeneral(page, '17');
      await button(page, 'Next').tap();
      await page.getByRole('textbox', { name: 'Installments' }).fill('20');
      await button(page, 'Submit').tap();
      // The book is asked for at the review, before anything is saved. Waiting for that request
      // keeps a book answer that is set for one time from being spent on it, instead of on the
      // look after the lost answer.
      await road.broker.receives('GetSystematicOrderBook');
    };
    await fill();
    saveUnheard();
    await button(page, 'Confirm').tap();
    await page.getByText('Plan saved').waitFor();
    expect(saved()).toHaveLength(1);

    // the services may still be saving what the book doesn't show: a second one would buy every month, too
    for (const book of [undefined, refusal('Busy')]) {
      // The same scrip, quantity and installments as the first plan, which is in the book by now
      // and must not be taken for this one.
      await fill();
      road.broker.behave('SaveEQSIPOrderDetails', { answer: 'cut', delay: 500 });
      // In the first round the book answers and doesn't show the plan, in the second it can't be
      // read. Neither proves that nothing was saved.
      if (book) road.broker.behave('GetSystematicOrderBook', { answer: book, times: 1 });
      await button(page, 'Confirm').tap();
      await page.getByText('Not known yet').waitFor();
      // Without Confirm on the screen, he can't send the plan a second time from here.
      expect(await button(page, 'Confirm').count()).toBe(0);
    }
    // the browser has not sent them again on another connection
    expect(saved()).toHaveLength(3);
  },
);

test('Who loads the page anew while his plan is being saved is asked before he saves another one', async () => {
  const first = await road.logIn({ path: SCREENS });
  const save = async (page: Page, quantity: string) => {
    await fillGeneral(page, quantity);
    await button(page, 'Next').tap();
    await page.getByRole('textbox', { name: 'Installments' }).fill('20');
    await button(page, 'Submit').tap();
    await button(page, 'Confirm').tap();
  };
  road.broker.hold('SaveEQSIPOrderDetails', { times: 1 });
  await save(first, '19');
  // The request has to have reached the broker before the page is closed, or there would be no
  // saving in doubt.
  await expect.poll(() => saved().length).toBe(1);
  // What the application remembers of the open request is carried over by hand into the next
  // login. The spread makes a plain object of the storage, which evaluate can return.
  const stored = await first.evaluate(() => ({ ...localStorage }));
  await first.close();

  const page = await road.logIn({ path: SCREENS, stored });
  await save(page, '20');
  await page.getByText('not known yet whether your plan for ABCIND:EQ was saved').waitFor();
  await road.picture(page, 'plan-unheard');
  // Still the first request alone: the question comes before the second is sent.
  expect(saved()).toHaveLength(1);
  road.broker.behave('SaveEQSIPOrderDetails', { answer: refusal('Busy'), times: 1 });
  await button(page, 'Yes').tap();
  await page.getByRole('alertdialog').getByText('Busy').waitFor();
  await button(page, 'OK').tap();
  // a refusal says nothing of the first one
  await button(page, 'Confirm').tap();
  await button(page, 'Yes').tap();
  await page.getByText('Plan saved').waitFor();
  // of that one he has heard
  await save(page, '21');
  // The plan for 19 that was held, the one for 20 refused and then saved, and the one for 21 make
  // four.
  await expect.poll(saved).toHaveLength(4);
  await page.getByText('Plan saved').waitFor();
});

test('A change that is lost is not told as saved, and a plan for all dates keeps them', async () => {
  const page = await road.logIn({ path: SCREENS });
  await fillGeneral(page, '23');
  await button(page, 'Next').tap();
  await choose(page, 'Frequency', 'Monthly');
  await choose(page, 'Days', 'All dates');
  await startNextMonth(page, 4);
  await page.getByRole('textbox', { name: 'Installments' }).fill('12');
  await button(page, 'Submit').tap();
  await screen(page, 'SystematicOrderEntry').getByText('All dates').waitFor();
  await button(page, 'Confirm').tap();
  await button(page, 'Go to your plans').tap();
  await row(page).locator('.scrip-line').tap();
  await button(page, 'Modify').tap();
  // Changing the start alone is not enough: the form asks for the days again before it lets the
  // plan be reviewed.
  await startNextMonth(page, 6);
  await button(page, 'Submit').tap();
  await page.getByText('Choose on which days the plan is to run.').waitFor();
  await choose(page, 'Days', 'All dates');
  await button(page, 'Submit').tap();
  // The plan stands in the book with its old dates, so finding it there doesn't prove that the
  // change was saved.
  road.broker.behave('SaveEQSIPOrderDetails', { answer: 'error', times: 1 });
  await button(page, 'Confirm').tap();
  await page.getByText('Not known yet').waitFor();
  await button(page, 'Go to your plans').tap();
  await row(page).locator('.scrip-line').tap();
  await button(page, 'Modify').tap();
  await startNextMonth(page, 6);
  await choose(page, 'Days', 'All dates');
  await button(page, 'Submit').tap();
  // The same change again, this time saved without an answer. The book now shows it, and the page
  // may say so.
  saveUnheard();
  await button(page, 'Confirm').tap();
  await page.getByText('Plan saved').waitFor();
  expect(saved().at(-1)!.fields).toMatchObject({
    21005: '23',
    21023: '3',
    21010: '1',
    21011: '1',
    21022: '1',
  });
});

test('Scrips of the former exchange and days that did not come make no plan', async () => {
  const page = await road.logIn({ path: SCREENS });
  await open(page, 'Main.SystematicOrderEntry');
  road.broker.behave('LoadScripSymbols', { delay: 1200, times: 1 });
  await page.getByRole('textbox', { name: 'Scrip' }).fill('ABC');
  // The request for the first exchange has to be out before the exchange is changed; otherwise no
  // late answer would come.
  await road.broker.receives('LoadScripSymbols');
  await choose(page, 'Exchange', 'BSE');
  // Longer than the delay of 1200, so the late answer has had time to arrive before its absence
  // from the list is checked.
  await page.waitForTimeout(1500);
  expect(await page.getByRole('listbox', { name: 'Scrips' }).count()).toBe(0);
  await fillGeneral(page, '3');
  await button(page, 'Next').tap();
  road.broker.behave('GetFrequencyDetails', { answer: 'error', times: 1 });
  await choose(page, 'Frequency', 'Weekly');
  await page.getByRole('textbox', { name: 'Installments' }).fill('12');
  await button(page, 'Submit').tap();
  await page.getByText('The days could not be loaded. Choose the frequency again.').waitFor();
  road.broker.behave('GetFrequencyDetails', { answer: reply(''), times: 1 });
  // Choosing the same frequency once more has to load the days anew, as the message told him.
  await choose(page, 'Frequency', 'Weekly');
  await button(page, 'Day: Monday').waitFor();
  await button(page, 'Submit').tap();
  await button(page, 'Confirm').waitFor();
});

test('Two plans are stopped one right after the other, also when the filter could not be loaded', async () => {
  const page = await road.logIn({ path: SCREENS });
  for (const quantity of ['4', '5']) {
    await fillGeneral(page, quantity);
    await button(page, 'Next').tap();
    await page.getByRole('textbox', { name: 'Installments' }).fill('10');
    await button(page, 'Submit').tap();
    await button(page, 'Confirm').tap();
    await page.getByText('Plan saved').waitFor();
  }
  road.broker.behave('GetSystematicOrderBookFilter', { answer: 'error', times: 1 });
  await open(page, 'Main.SystematicOrderBook');
  const rows = screen(page, 'SystematicOrderBook').locator('.scrip');
  for (const place of [0, 1]) {
    await rows.nth(place).locator('.scrip-line').tap();
    // The second Stop is tapped without waiting for the first to be done, and neither may get
    // lost.
    await rows.nth(place).getByRole('button', { name: 'Stop' }).tap();
  }
  for (const place of [0, 1]) await rows.nth(place).getByText('Stopped').waitFor();
});
