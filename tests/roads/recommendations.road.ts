/*
 * Follows advice on scrips from the notifications and from a quote into the order form, and checks
 * that scrip, side and price arrive there as advised. The advised figures are read from the page
 * before the tap and compared with the fields of the form afterwards. Delayed answers show that
 * the last tap wins and that a client who has left is not fetched back. Further tests cover the
 * return to a former place in a list and notifications whose text holds markup.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { refusal, reply } from '../../practice/types';
import { openRoad } from '../harness';
import { findScrip } from '../orders';
import { lastVisited } from '../visited';

const road = openRoad({ now: '2026-03-10T12:00:00+05:30' });
const SCREENS = '/tests/pages/screens.html';

const screen = (page: Page) => page.locator('.screen:not([inert], [hidden])');
/**
 * Inert slides are the tabs not in use, so this follows a change of tab by itself.
 */
const part = (page: Page) => screen(page).locator('.slide:not([inert])');
const row = (page: Page, text: string) => part(page).locator('.scrip', { hasText: text }).first();

async function openRecommendations(dark = false): Promise<Page> {
  const page = await road.logIn({ path: SCREENS, dark });
  // The start screen has to stand first; a screen opened earlier could be replaced by it.
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  await page.evaluate(() => window.openScreen('Main.Notification'));
  await screen(page).getByRole('tab', { name: 'Recommendations' }).tap();
  await row(page, 'ABCIND').waitFor();
  return page;
}

const open = (page: Page, text: string) => row(page, text).locator('.scrip-tap').tap();

const priceOf = async (page: Page, leg: number, name = 'Price') => {
  const price = part(page).locator('.advice').nth(leg).locator('.facts span', { hasText: name });
  // The text holds the label and then the figure, so the label is cut off by its length: 'Price
  // 1,540.00' leaves '1,540.00'. Legs are counted from 0.
  return (await price.innerText()).slice(name.length).trim();
};

async function showsOrder(page: Page, symbol: string, side: string, price: string): Promise<void> {
  await page.locator('[data-screen="Main.OrderEntry"]').waitFor();
  await screen(page).getByText(symbol).first().waitFor();
  await screen(page).locator('.order-submit .main', { hasText: side }).waitFor();
  // The form shows plain digits where the advice has separators, so '1,540.00' is compared as
  // '1540.00'. It is polled because the field may be filled after the screen has opened.
  await expect
    .poll(() => screen(page).getByLabel('Price', { exact: true }).inputValue())
    .toBe(price.replaceAll(',', ''));
}

test('Each leg of a recommendation opens its own order, on every exchange', async () => {
  const page = await openRecommendations();
  await open(page, 'ABCIND');
  await road.checkAccess(page, 'recommendations');
  await road.picture(page, 'recommendations');
  // Leg 1, the second, is the one that sells; its price must be read before the tap leaves this
  // screen.
  const price = await priceOf(page, 1);
  await part(page).getByRole('button', { name: 'Sell', exact: true }).tap();
  await showsOrder(page, 'ABCIND', 'Sell', price);
  await screen(page).locator('.order-submit .main').tap();
  await page.getByRole('button', { name: 'Confirm sell' }).tap();
  // Waits for the call the broker gets, so the order is judged by what was sent and not by what
  // the form shows.
  const { fields } = await road.broker.receives('ProcessCommRequest', (call) => call.fields['64'] === '121');
  expect(fields['495']).toBe('12');

  for (const symbol of ['GOLD', 'OMEGABNK']) {
    // The order form has taken the place of the list, so the way in starts over for the next
    // scrip.
    await page.evaluate(() => window.openScreen('Main.Notification'));
    await screen(page).getByRole('tab', { name: 'Recommendations' }).tap();
    await open(page, symbol);
    const advised = await priceOf(page, 0);
    await part(page).locator('.advice .actions button').first().tap();
    await showsOrder(page, symbol, symbol === 'GOLD' ? 'Sell' : 'Buy', advised);
  }
});

test('Of two taps the last one counts, and none after the client has left', async () => {
  const page = await openRecommendations(true);
  await open(page, 'ABCIND');
  const price = await priceOf(page, 1);
  // Slows just the first answer, which belongs to the Buy; the one for the Sell comes before it.
  road.broker.behave('LoadScripDetailsForApp', { delay: 600, times: 1 });
  // faster than the loader
  await part(page).evaluate((list) => {
    // Both clicks happen within one call into the page, before a loader could cover the second
    // button.
    for (const button of list.querySelectorAll<HTMLElement>('.advice .buy, .advice .sell')) button.click();
  });
  await showsOrder(page, 'ABCIND', 'Sell', price);
  // By now the slow answer of 600 ms has come as well. The form must still show the Sell, which is
  // why the same check is made again.
  await page.waitForTimeout(700);
  await showsOrder(page, 'ABCIND', 'Sell', price);

  await page.evaluate(() => window.openScreen('Main.Notification'));
  await screen(page).getByRole('tab', { name: 'Recommendations' }).tap();
  await open(page, 'ABCIND');
  road.broker.behave('LoadScripDetailsForApp', { delay: 2000, times: 1 });
  await part(page).getByRole('button', { name: 'Buy', exact: true }).tap();
  await page.evaluate(() => window.openScreen('Main.WatchList'));
  // Outlasts the delay of 2000, so the answer arrives while the watch list is open. It may neither
  // open the order form nor leave a loader standing.
  await page.waitForTimeout(2300);
  await page.locator('[data-screen="Main.WatchList"]').waitFor();
  expect(await page.locator('.loader').count()).toBe(0);
});

test('Whoever comes back stands where he was: on his tab, and as far down his list', async () => {
  const page = await openRecommendations();
  await open(page, 'ABCIND');
  await part(page).getByRole('button', { name: 'Buy', exact: true }).tap();
  await page.locator('[data-screen="Main.OrderEntry"]').waitFor();
  await screen(page).getByRole('button', { name: 'Back' }).tap();
  await row(page, 'ABCIND').waitFor();
  expect(await screen(page).getByRole('tab', { selected: true }).innerText()).toBe('Recommendations');

  await page.evaluate(() => window.openScreen('Main.Index'));
  // The tenth row, far enough down that coming back to the top of the list could be told from
  // coming back to it.
  const far = screen(page).locator('.scrip').nth(9);
  // rows are filled when they come near
  await far.scrollIntoViewIfNeeded();
  await expect.poll(() => far.innerText()).not.toBe('');
  // The first word in the row is the symbol. By it the same row is found again after the return,
  // whatever its place.
  const [symbol = ''] = (await far.innerText()).split(/\s/);
  const member = screen(page).locator('.scrip', { hasText: symbol });
  await member.locator('.scrip-tap').tap();
  await member.getByRole('button', { name: 'Quote' }).tap();
  await page.locator('[data-screen="Main.QuoteDetails"]').waitFor();
  await screen(page).getByRole('button', { name: 'Back' }).tap();
  const top = () => member.evaluate((element) => element.getBoundingClientRect().top);
  const { height } = page.viewportSize()!;
  // The top edge of the row has to lie within the window, without a demand for the exact spot.
  await expect.poll(async () => (await top()) > 0 && (await top()) < height).toBe(true);
});

test('A quote tells what is advised of its scrip, and the order has the stop loss and the target', async () => {
  // a broker may have the application keep this screen
  road.broker.world.menu.find(({ state }) => state === 'Main.QuoteDetails')!.cached = true;
  const page = await road.logIn({ path: SCREENS });
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  const quote = (symbol: string) =>
    page.evaluate(
      (scrips) => window.openScreen('Main.QuoteDetails', JSON.parse(scrips)[0]),
      lastVisited(findScrip(road.broker.world, { segment: 1, symbol })),
    );
  await quote('HILLCEM');
  await screen(page).getByRole('tab', { name: 'Recommendations' }).tap();
  await part(page).getByText('No recommendations').waitFor();

  await page.evaluate(() => window.openScreen('Main.WatchList'));
  await page.locator('[data-screen="Main.WatchList"]').waitFor();
  await quote('ABCIND');
  await screen(page).getByRole('tab', { name: 'Recommendations' }).tap();
  // Both are read before the tap: the price goes to the order itself and the target to its profit
  // order.
  const [price, target] = [await priceOf(page, 0), await priceOf(page, 0, 'Target')];
  await road.checkAccess(page, 'what is advised of a scrip');
  await road.picture(page, 'quote-recommendations');
  await part(page).getByRole('button', { name: 'Buy', exact: true }).tap();
  await showsOrder(page, 'ABCIND', 'Buy', price);
  const field = screen(page).getByRole('textbox', { name: 'Profit order price' });
  await expect.poll(() => field.inputValue()).toBe(target.replaceAll(',', ''));
  await road.picture(page, 'order-recommended');
});

test('Notifications are shared, and none of their markup acts', async () => {
  const told =
    'Buy <b>now</b><img src=x onerror="alert(1)"><form><input></form>|2026-03-10 09:05:07|A|Offer|SystemX';
  // The first request is refused, so that Try again appears; the answer with the markup is set
  // just before it is tapped.
  road.broker.behave('GetNotification', { answer: refusal('Try later'), times: 1 });
  const page = await road.open({
    path: SCREENS,
    stored: { GuestRegister: '1', Walkthrough: '1' },
    phone: { platform: 'ios' },
  });
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  await page.evaluate(() => window.openScreen('Main.Notification'));
  const again = part(page).getByRole('button', { name: 'Try again' });
  await again.waitFor();
  road.broker.behave('GetNotification', { answer: reply(told), times: 1 });
  await again.tap();
  await row(page, 'General · 10 Mar 2026 09:05').waitFor();
  // Tags in the text may not become elements: an image would run its onerror, and a form could
  // take input.
  expect(await part(page).locator('img, input, form').count()).toBe(0);
  // A guest gets these two tabs and not the one with recommendations.
  await expect.poll(() => page.getByRole('tab').allInnerTexts()).toEqual(['All', 'My']);
  await open(page, 'Offer');
  await road.picture(page, 'notifications');
  await part(page).getByRole('button', { name: 'Share' }).tap();
  // Counts the calls that reached the Share service of the phone. Exactly one is expected for one
  // tap.
  const shared = () =>
    page.evaluate(() => window.phone.calls.filter(([service]) => service === 'Share').length);
  await expect.poll(shared).toBe(1);
  await page.getByRole('tab', { name: 'My' }).tap();
  await part(page).getByText('No notifications').waitFor();
});
