/*
 * Leads a page of the application by taps to the point where money or shares are about to move.
 * The small helpers find what is in use on the screen, and waysOf builds a table on them: "go"
 * prepares the case and walks up to the question, and "yes" is the label of the button that the
 * caller then has to press. Positions and resting orders are put straight into the broker's world
 * before their screen is opened, so the rows sought by their text depend on the quantities booked
 * just above.
 */
import type { Locator, Page } from 'playwright-core';
import type { Order } from '../practice/orders/order';
import { orders } from '../practice/services/orders';
import type { Fields, Scrip } from '../practice/types';
import type { Road } from './harness';
import { findScrip, placeOrder } from './orders';

export const SHARE = { segment: 1, symbol: 'ABCIND' };
/**
 * The symbol of SHARE in another segment, for a position that is held in two places.
 */
const ON_BSE = { segment: 3, symbol: 'ABCIND' };
const FUTURE = { segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' };

/**
 * Matches enabled buttons only, so a tap waits until the button can be used. With a regular
 * expression "exact" has no effect.
 */
export const button = (place: Page | Locator, name: string | RegExp) =>
  place.getByRole('button', { name, exact: true }).and(place.locator(':enabled'));
/**
 * Screens that are not in use can remain in the page as inert, and would otherwise match as well.
 */
export const shown = (page: Page) => page.locator('.screen:not([inert])');
export const strip = (page: Page, name: string) =>
  page.getByRole('navigation', { name: 'Main screens' }).getByText(name).tap();

export async function openRow(page: Page, screen: string, text: string, tap: string) {
  // The name may carry a tab after a comma: "Orders, Net position" taps Orders and then the tab,
  // while "Watch lists" has no second part and skips it.
  const [entry = ''] = screen.split(', ');
  await strip(page, entry);
  // rows of the screen that leaves may have the same text
  await page.locator('.menu-strip [aria-current]', { hasText: entry }).waitFor();
  const tab = screen.split(', ')[1];
  if (tab) await page.getByRole('tab', { name: tab }).tap();
  const row = shown(page).locator('.scrip:visible').filter({ hasText: text }).first();
  // The row is tapped first, and the button is then sought within that same row, not on the whole
  // screen.
  await row.locator('.scrip-line').tap();
  await button(row, tap).tap();
}

export const submit = (page: Page) =>
  button(shown(page).locator('.order-submit'), /^(Buy|Sell|Modify|Submit)/).tap();

async function openScreen(page: Page, name: string) {
  await strip(page, 'More');
  await page.getByRole('dialog', { name: 'All screens' }).getByText(name, { exact: true }).tap();
}

const openFunds = async (page: Page) => {
  await openScreen(page, 'Funds view');
  await button(shown(page), 'Transfer funds').tap();
};

const form = (page: Page) => page.locator('.slide:not([inert])');
const enterAmount = (page: Page) => form(page).getByLabel('Amount in rupees').fill('400');
/**
 * The button is named by its list, a colon and more text. The colon in the pattern keeps "Bank"
 * from matching "Bank account: •••• 2345".
 */
async function pick(page: Page, list: string, name: string) {
  await form(page)
    .getByRole('button', { name: new RegExp(`^${list}:`) })
    .tap();
  await page.getByRole('option', { name, exact: true }).tap();
}

/** Up to the button that leads to its review. */
export async function fillPlan(page: Page): Promise<Locator> {
  await page.getByRole('textbox', { name: 'Scrip' }).fill('ABC');
  await page
    .getByRole('option', { name: /^ABCIND:EQ/ })
    .first()
    .tap();
  await page.getByRole('textbox', { name: /Quantity|Value/ }).fill('10');
  await button(page, 'Next').tap();
  await page.getByRole('textbox', { name: 'Installments' }).fill('10');
  // Returned without a tap, so that the caller decides when to go on.
  return button(page, 'Submit');
}

/** Each way by which money or shares move, up to the question, and the "Yes" to it. */
export function waysOf(road: Road) {
  // Looks the world up at each call, so it follows the road's broker instead of holding on to an
  // earlier world.
  const desk = () => orders(road.broker.world);
  function hold(wanted: Partial<Scrip>, quantity: number): void {
    const { world } = road.broker;
    const scrip = findScrip(world, wanted);
    // Books into the first account without any order, so the page has to be logged in as that
    // client to show the position.
    const { positions } = desk().books(world.accounts[0]!);
    positions.of(scrip, 'M').book('B', quantity, world.quote(scrip).last);
  }
  function placeBelow(given: Fields = {}): Promise<Order> {
    const { world } = road.broker;
    const scrip = findScrip(world, SHARE);
    // Five percent under the close, rounded down to a whole tick: a close of 12345 with a tick of
    // 5 gives 11727.75 and then 11725.
    const below = Math.floor((world.quote(scrip).close * 0.95) / scrip.tick) * scrip.tick;
    // What is given comes last and wins, even over the price in 14.
    return placeOrder(world, scrip, { 14: String(below), ...given });
  }
  async function placePending(page: Page, tap: string): Promise<void> {
    await placeBelow();
    await openRow(page, 'Orders', 'ABCIND', tap);
  }
  /** Its first leg has traded. */
  async function holdBracket(page: Page, tap: string): Promise<void> {
    const { world } = road.broker;
    const { last } = world.quote(findScrip(world, SHARE));
    // Both prices are reckoned from the last quote, not from the order's own price: at 250000 they
    // are 230000 and 255000.
    const legs = { 491: '0', 492: String(last - 20_000), 493: String(last + 5000), 498: '4' };
    const order = await placeBelow({ 368: 'B', 12: '100', ...legs });
    // The whole quantity of 100 trades at the order's own price; it has to match the "12" above.
    world.trade(order.scrip, order.price, 100);
    await openRow(page, 'Orders', 'ABCIND', tap);
  }
  // The labels are matched as written, so "Yes" and "YES" are different buttons.
  return {
    'an order': {
      yes: 'Confirm buy',
      go: async (page: Page) => {
        await openRow(page, 'Watch lists', 'ABCIND', 'Buy');
        await submit(page);
      },
    },
    'a closed position': {
      yes: 'Confirm sell',
      go: async (page: Page) => {
        hold(FUTURE, 150);
        await openRow(page, 'Orders, Net position', '150 · now', 'Square off');
        await submit(page);
      },
    },
    'a position on two exchanges': {
      yes: 'Yes',
      go: async (page: Page) => {
        hold(SHARE, 60);
        hold(ON_BSE, 40);
        // 60 and 40 are sought as one row of 100, so this also relies on the screen adding up both
        // exchanges.
        await openRow(page, 'Orders, Net position', '100 · now', 'Square off');
        await submit(page);
      },
    },
    'all positions': {
      yes: 'YES',
      go: async (page: Page) => {
        hold(FUTURE, 150);
        await strip(page, 'Portfolio');
        await button(page, /^Open positions/).tap();
        await button(page, 'Close all').tap();
      },
    },
    'a changed order': {
      yes: 'Confirm change',
      go: async (page: Page) => {
        await placePending(page, 'Modify');
        // Changes the order by one tap, so that there is something to confirm.
        await button(page, 'More quantity').tap();
        await submit(page);
      },
    },
    'a cancelled order': { yes: 'Yes', go: (page: Page) => placePending(page, 'Cancel') },
    'an order that stands for days': {
      yes: 'Yes',
      go: async (page: Page) => {
        await placeBelow({ 16: '11', 21: '5' });
        await openScreen(page, 'GTD order book');
        // Until the new screen is there, the first row found could belong to the one that leaves.
        await page.getByRole('heading', { name: 'GTD order book' }).waitFor();
        await shown(page).locator('.scrip-line').first().tap();
        await button(shown(page), 'Withdraw').tap();
      },
    },
    'a bracket order that he leaves': { yes: 'Yes', go: (page: Page) => holdBracket(page, 'Exit') },
    'a bracket order that he keeps': { yes: 'Yes', go: (page: Page) => holdBracket(page, 'Convert') },
    'a plan': {
      yes: 'Confirm',
      go: async (page: Page) => {
        await openScreen(page, 'Systematic order entry');
        await (await fillPlan(page)).tap();
      },
    },
    'a converted position': {
      yes: 'Convert',
      go: async (page: Page) => {
        hold(FUTURE, 150);
        await openRow(page, 'Orders, Net position', '150 · now', 'Convert');
        // Half of the 150 held. The button of the dialog is itself the "yes", so nothing is tapped
        // after this.
        await page.getByRole('dialog', { name: 'Position conversion' }).getByRole('textbox').fill('75');
      },
    },
    'a withdrawal': {
      yes: 'Yes',
      go: async (page: Page) => {
        await openFunds(page);
        await page.getByRole('tab', { name: 'Fund withdrawal' }).tap();
        await button(page, 'Withdraw funds').tap();
        await pick(page, 'Withdraw from', 'Trading');
        await enterAmount(page);
        await button(page, 'Withdraw money').tap();
      },
    },
    'money for another product': {
      yes: 'Move money',
      go: async (page: Page) => {
        await openFunds(page);
        await page.getByRole('tab', { name: 'Fund withdrawal' }).tap();
        await pick(page, 'Move from', 'Trading');
        await pick(page, 'Move to', 'IPO');
        // Ends with the amount, as "Move money" on this form is already the confirmation.
        await enterAmount(page);
      },
    },
    'money for another periodicity': {
      yes: 'Move money',
      go: async (page: Page) => {
        await openFunds(page);
        await page.getByRole('tab', { name: 'Fund withdrawal' }).tap();
        await button(page, 'Periodicities').tap();
        await pick(page, 'Move from', 'Daily');
        await pick(page, 'Move to', 'Monthly');
        await enterAmount(page);
      },
    },
    'a payment': {
      yes: 'Add money',
      go: async (page: Page, says = 'Pay') => {
        await openFunds(page);
        await enterAmount(page);
        // Registered before the caller presses "Add money", since the bank's window opens only
        // then. "once" leaves later windows alone.
        page.once('popup', async (bank) => {
          await bank.getByRole('button', { name: says, exact: true }).click();
          // Only for a button whose label has these words does the bank's window get closed from
          // here, after its thanks; otherwise it is left as it is.
          if (!says.includes('say nothing')) return;
          await bank.getByText('Thank you').waitFor();
          await bank.close();
        });
      },
    },
    'a direct debit': {
      yes: 'Yes',
      go: async (page: Page) => {
        await openFunds(page);
        await pick(page, 'Bank', 'Bank of Baroda');
        // Waits for the account of the chosen bank, so that the form is not sent while it still
        // shows the choice before. Here "Add money" only leads to the question, unlike in a
        // payment.
        await button(page, 'Bank account: •••• 2345').waitFor();
        await enterAmount(page);
        await button(page, 'Add money').tap();
      },
    },
  };
}
