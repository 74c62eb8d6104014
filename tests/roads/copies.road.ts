/*
 * Breaks the connection around a payment and checks that the client is asked before he pays again,
 * and that his money is booked once. `ROUTES` gives the ways of paying; the same test runs for
 * each, collecting with `follow` what the client reads. `sendTwice` is given the same road and its
 * broker.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { pages } from '../../practice/services/payments';
import type { PageMethod } from '../../practice/types';
import { openRoad } from '../harness';
import { follow } from '../readings';
import { sendTwice } from '../sentTwice';
import { button, shown } from '../ways';

/** Connections break while money and shares move: the broker's books, what the client reads and what he can do agree. */

const road = openRoad();

sendTwice(road);

const BANK = '/pages/PaymentGateway/ProcessSendData.aspx';
const form = (page: Page) => page.locator('.slide:not([inert])');

/** What he chooses to pay on a page. */
const ROUTES: Record<string, (page: Page) => Promise<unknown>> = {
  'the page of his bank': async () => {},
  'a page that never tells': async (page) => {
    await button(page, 'UPI').tap();
    await form(page).getByLabel('UPI id').fill('asha@bank');
  },
  'a page that stands apart': async (page) => {
    await form(page)
      .getByRole('button', { name: /^Bank:/ })
      .tap();
    await page.getByRole('option', { name: 'ING Vysya Bank', exact: true }).tap();
  },
};

/**
 * What is read comes in pairs here, a heading and a sentence that must begin as given.
 */
const UNKNOWN = ['Not known yet', expect.stringMatching(/^Your bank hasn't said whether it paid\./)];
const ASKED = /^It is not known yet whether your payment of ₹400.00 .* Pay ₹400.00 .* all the same\?$/;

test.each(Object.entries(ROUTES))(
  'Whose connection to %s breaks is asked before he pays again',
  async (_, choose) => {
    const { broker } = road;
    const books = orders(broker.world).books(broker.world.accounts[0]!);
    // The balance starts from cleared books, so that 400 rupees at the end can only be one
    // payment.
    books.clear();
    const page = await road.logIn({ path: '/tests/pages/screens.html' });
    await page.evaluate(() => window.openScreen('Main.FundsView'));
    await button(shown(page), 'Transfer funds').tap();
    await choose(page);
    const read = await follow(page);
    // The wait for the new window begins before the tap; a window that opened at once would
    // otherwise be missed.
    const bankAfter = async (tap: string) => {
      const opened = page.context().waitForEvent('page');
      await button(page, tap).last().tap();
      return opened;
    };

    // In the first attempt the page of the bank gets no answer and is closed, so nothing is paid,
    // yet the client can be told only that the outcome is not known.
    const comesBack = broker.behave(`GET ${BANK}`, { answer: 'cut' });
    await form(page).getByLabel('Amount in rupees').fill('400');
    await (await bankAfter('Add money')).close();
    await expect.poll(read).toEqual(UNKNOWN);
    comesBack();

    // it pays, and no word of it arrives
    const pay = pages[`POST ${BANK}`]!;
    // The real handler runs first and books the money; then a promise that never settles keeps the
    // answer back. The broker has been paid while the client's side hears nothing.
    const answer: PageMethod = async (request) => {
      await pay(request);
      return new Promise(() => {});
    };
    broker.behave(`POST ${BANK}`, { answer });
    await button(page, 'New transfer').tap();
    await form(page).getByLabel('Amount in rupees').fill('400');
    await button(page, 'Add money').tap();
    // With one payment still open, "Add money" leads to a question instead of the bank. The window
    // opens after "Yes".
    const bank = await bankAfter('Yes');
    await button(bank, 'Pay').click();
    await expect.poll(() => books.balance).toBe(400_00);
    await bank.close();
    // The readings add up over the whole test: the first pair, the question, and the same pair
    // again for the second payment.
    await expect.poll(read).toEqual([...UNKNOWN, expect.stringMatching(ASKED), ...UNKNOWN]);
    await button(page, 'New transfer').waitFor();
    // Still 40,000 paise after everything has been shown: the payment was not booked a second
    // time.
    expect(books.balance).toBe(400_00);
    road.takeErrors();
  },
);
