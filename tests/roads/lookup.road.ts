/*
 * Drives the search field and what opens from it in a browser page: rows that lead to an order,
 * the option picker, watch lists, and, apart from these, two calculators. Tests of the search
 * begin with search(), which ends with the text typed into a focused field, while the calculators
 * are reached through the menu. Steps are taken on the page, and several results are then checked
 * in the world behind road.broker, where lists and prices can be read directly. The tests share
 * one road, so a broker behaviour set for a test is limited to a single answer with times: 1.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { watchLists } from '../../practice/services/watchlist';
import { openRoad, type View } from '../harness';
import { findScrip } from '../orders';

const road = openRoad();

/**
 * With a string, exact asks for the whole name in the same case, so 'Add' doesn't hit 'Add to
 * list'. Playwright ignores exact for a regular expression.
 */
const button = (place: Page | Locator, name: string | RegExp) =>
  place.getByRole('button', { name, exact: true });
/**
 * Screens that are left can stay in the document as inert, and their rows must not be counted
 * among the results.
 */
const names = (page: Page) => page.locator('.screen:not([inert]) .scrip-name strong');
const picker = (page: Page) =>
  page.locator('.screen:not([inert])').getByRole('dialog', { name: 'Search contract' });
const field = (page: Page) => page.getByRole('searchbox', { name: 'Symbol or company' });

/**
 * Opens the search as a client or as a guest and types the text. The view is spread last for a
 * guest, so a view with its own stored would replace the two stored marks entirely, not add to
 * them.
 */
async function search(text: string, isClient: boolean, view: View = {}): Promise<Page> {
  const page = isClient
    ? await road.logIn(view)
    : await road.open({ stored: { GuestRegister: '1', Walkthrough: '1' }, ...view });
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  await button(page, 'Search').click();
  // The keyboard types into whatever has the focus. Without this wait the first letters could go
  // to the page and the search would be for less than the text.
  await expect.poll(() => field(page).evaluate((input) => input === document.activeElement)).toBe(true);
  await page.keyboard.type(text);
  return page;
}

/**
 * Waits until the box is gone, not only tapped away, so that the next step neither hits the box
 * nor takes the old message for a new one.
 */
async function answer(page: Page, text: string | RegExp): Promise<void> {
  const popup = page.getByRole('alertdialog').filter({ hasText: text });
  await popup.getByRole('button', { name: 'OK' }).click();
  await popup.waitFor({ state: 'detached' });
}

test.each([false, true])('Three letters lead to an order, dark: %s', async (dark) => {
  const page = await search('abc', true, { dark });
  await names(page).filter({ hasText: 'ABCIND' }).first().click();
  await page.locator('.screen:not([inert]) .scrip .number', { hasText: /\d\.\d\d/ }).waitFor();
  await road.picture(page, `look-up${dark ? '-dark' : ''}`);
  await button(page, 'Depth').tap();
  const depth = page.getByRole('dialog', { name: 'ABCIND on' });
  // The element directly after a bid must hold a digit: the dialog can stand there before its
  // figures have come.
  await depth.locator('.bid + .netpricegreen', { hasText: /\d/ }).first().waitFor();
  await button(depth, 'Close').tap();
  await button(page, 'Buy').click();
  await page.locator('[data-screen="Main.OrderEntry"]').waitFor();
  await expect.poll(() => page.locator('.screen:not([inert])').innerText()).toContain('ABCIND');
});

test.each([false, true])('An option is chosen beside the price of its underlying, dark: %s', async (dark) => {
  const { world } = road.broker;
  const share = findScrip(world, { segment: 1, symbol: 'ABCIND' });
  const page = await search('ABCIND', true, { dark });
  await button(page, 'Equity option').click();
  await field(page).fill('ABC');
  await names(page).filter({ hasText: 'ABCIND' }).first().click();
  const chosen = () => picker(page).locator('.strikes [aria-pressed="true"]').innerText();
  // Calls on this very share only. The puts are left out because one kind is enough to learn the
  // strikes.
  const strikes = world.scrips.filter((each) => each.assetToken === share.token && each.optionType === 'CE');
  // The picker is expected to begin with the highest strike strictly below the last price. With
  // strikes 9500, 10000 and 10500 and a last price of 10200, this gives 10000.
  const nearest = Math.max(
    ...strikes.map(({ strike }) => strike).filter((strike) => strike < world.quote(share).last),
  );
  // The page shows a hundredth of the world's figure, with commas: '1,250.00' becomes 1250 and
  // then 125000. It is polled because the choice can come after the picker.
  await expect.poll(async () => Number((await chosen()).replaceAll(',', '')) * 100).toBe(nearest);
  await road.picture(page, `contract-picker${dark ? '-dark' : ''}`);

  await button(picker(page), 'PE').click();
  await button(picker(page), 'Add to list').click();
  await answer(page, /watchlist/);
  // The lists are joined because it doesn't matter which of them took the option. Its strike shows
  // that the change to PE kept the strike chosen before.
  const added = watchLists(world)
    .get('ASHA01')!
    .flatMap(({ scrips }) => scrips)
    .find(({ optionType }) => optionType === 'PE');
  expect(added).toMatchObject({ symbol: 'ABCIND', strike: nearest });
  await button(picker(page), 'Sell').click();
  await page.locator('[data-screen="Main.OrderEntry"]').waitFor();
  // the next option is one tap away
  await page.goBack();
  // Coming back from the order, the picker must still stand open at the same strike, or the second
  // order would need a new search.
  await expect.poll(async () => Number((await chosen()).replaceAll(',', '')) * 100).toBe(nearest);
  await button(picker(page), 'Buy').click();
  await page.locator('[data-screen="Main.OrderEntry"]').waitFor();
  await page.goBack();
  await picker(page).getByRole('button', { name: 'Close' }).click();
  await names(page).filter({ hasText: 'ABCIND' }).first().waitFor();
});

test('Who needs large letters chooses his option on the smallest phone, too', async () => {
  const page = await search('ABC', true);
  await page.addStyleTag({ content: 'html { text-size-adjust: 200% !important }' });
  await page.setViewportSize({ width: 320, height: 568 });
  await button(page, 'Equity option').tap();
  await field(page).fill('ABC');
  await names(page).filter({ hasText: 'ABCIND' }).first().tap();
  // Buy is there before it can be used; the layout is tried only once a contract can be ordered.
  await button(picker(page), 'Buy').and(page.locator(':enabled')).waitFor();
  // a finger needs them free of what stays at the foot
  const uncovered = { timeout: 30_000 };
  // Playwright taps only where the button itself would receive the touch. One that stays covered
  // fails here when the time is over.
  await button(picker(page), 'PE').tap(uncovered);
  const strike = picker(page).locator('.strikes button').nth(2);
  // Read before the tap, to be compared with the order form. The form writes the strike without
  // commas, so '1,250' is looked for as '1250 PE'.
  const price = await strike.innerText();
  await strike.tap(uncovered);
  await button(picker(page), 'Buy').tap(uncovered);
  await page.locator('.order-header', { hasText: `${price.replaceAll(',', '')} PE` }).waitFor();
});

test('A scrip that a list has, and one more than it can hold, are refused, and he reads which', async () => {
  const { world } = road.broker;
  // ABCIND is kept out of the filling, so the first refusal can only be about the number of scrips
  // and not about a duplicate.
  const shares = world.scrips.filter(({ segment, symbol }) => segment <= 3 && symbol !== 'ABCIND');
  const share = findScrip(world, { segment: 1, symbol: 'ABCIND' });
  const lists = watchLists(world).get('ASHA01')!;
  const before = [...lists];
  // Changed in place, since the world holds this same array; a new array in the variable would
  // leave the account as it was. The copy in before serves to put the lists back.
  lists.splice(0, lists.length, { id: '71', name: 'FULL', scrips: shares.slice(0, 50) });
  const page = await search('ABCIND', true);
  await names(page).first().click();
  const add = async () => {
    await button(page, 'Add to a watch list').click();
    await button(page, 'FULL').click();
    await button(page, 'Add').click();
  };
  await add();
  await answer(page, /50/);
  expect(lists[0]!.scrips).toHaveLength(50);
  // Two scrips go and ABCIND comes in their place: 50 - 2 + 1 = 49. There is room now, so only the
  // duplicate can be the reason for the next refusal.
  lists[0]!.scrips.splice(48, 2, share);
  // The chooser still stands open with FULL chosen after the first refusal, so a single click
  // repeats the attempt.
  await button(page, 'Add').click();
  await answer(page, /already/i);
  expect(lists[0]!.scrips).toHaveLength(49);
  lists.splice(0, lists.length, ...before);
});

test('A guest keeps a scrip on his device, once', async () => {
  const page = await search('ABCIND', false);
  await names(page).first().click();
  await button(page, 'Add to a watch list').click();
  await answer(page, 'New Scrip successfully added to Device Watchlist.');
  await button(page, 'Add to a watch list').click();
  await answer(page, 'Scrip already exist in Device Watchlist !');
  await button(page, 'Buy').click();
  await page.locator('[data-screen="Main.Login"]').waitFor();
});

test('What stands in the field is what was searched, whatever order the answers come in', async () => {
  const page = await search('', true);
  // Slows one lookup only: that for ABC, which is awaited at the broker before POWER is typed. The
  // later question is thus answered first.
  road.broker.behave('GetSymbolLookUpApps', { delay: 600, times: 1 });
  await field(page).fill('ABC');
  await road.broker.receives('GetSymbolLookUpApps');
  await field(page).fill('POWER');
  await names(page).filter({ hasText: 'POWER' }).first().waitFor();
  // Longer than the delay of 600, so the late answer has had its time to do harm before the rows
  // are counted.
  await page.waitForTimeout(700);
  expect(await names(page).filter({ hasNotText: 'POWER' }).count()).toBe(0);

  road.broker.behave('GetSymbolLookUpApps', { answer: 'error', times: 1 });
  await field(page).fill('ABC');
  await button(page, 'Try again').click();
  await names(page).filter({ hasText: 'ABCIND' }).first().waitFor();
  await field(page).fill('ZZZ');
  await page.getByText('Nothing found for ZZZ').waitFor();
});

test.each([false, true])(
  'The calculators say what they cannot use, and what they found, dark: %s',
  async (dark) => {
    const page = await road.open({ dark, stored: { GuestRegister: '1', Walkthrough: '1' } });
    await page.locator('[data-screen="Main.MarketMain"]').waitFor();
    const open = async (name: string) => {
      await button(page, 'Menu').click();
      await button(page, 'Tools').waitFor();
      // isVisible() answers at once without waiting, which is why Tools is awaited first. Tools is
      // clicked only where the entry isn't in sight already.
      if (!(await button(page, name).isVisible())) await button(page, 'Tools').click();
      await button(page, name).click();
    };
    const entry = (label: string) => page.locator('.screen:not([inert])').getByLabel(label);
    await open('Option value');
    await button(page, 'Calculate').click();
    await page.getByText('Please Enter Valid Spot Price').waitFor();
    const values = ['110', '100', '25', '8', '0', '90'];
    const labels = [
      'Spot price',
      'Strike price',
      'Volatility',
      'Interest rate',
      'Dividend yield',
      'Days until',
    ];
    // Values and labels are paired by position: 110 goes to the spot price, 90 to the days. Both
    // arrays must keep the same order.
    for (const [place, label] of labels.entries()) await entry(label).fill(values[place]!);
    await road.picture(page, `option-value-form${dark ? '-dark' : ''}`);
    await button(page, 'Calculate').click();
    // The Black-Scholes value of a call fits this, with 90/365 of a year: 110 × 0.8386 less 98.05
    // × 0.8064 is about 13.18.
    await page.getByText('13.1838').waitFor();
    await road.picture(page, `option-value${dark ? '-dark' : ''}`);
    // the key leads back to the form, too
    if (dark) await page.goBack();
    else await button(page, 'Change the values').click();
    expect(await entry('Spot price').inputValue()).toBe('110');

    await open('Fair value of futures');
    await entry('Index price').fill('10000');
    await entry('Interest rate').fill('8');
    await entry('Dividend').fill('0');
    await entry('Contract days').fill('30');
    await button(page, 'Submit').click();
    await page.getByText('10,065.7681').waitFor();
    await road.picture(page, `fair-value${dark ? '-dark' : ''}`);
    await button(page, 'Clear').click();
    await entry('Index price').click();
    // Typed key by key, because fill() replaces the content and would hide a digit left over by
    // Clear.
    await page.keyboard.type('100');
    expect(await entry('Index price').inputValue()).toBe('100');
    // also where a key has led there: what he taps later is a place in his own number
    await button(page, 'Clear').click();
    await entry('Index price').focus();
    await page.keyboard.type('10');
    await entry('Index price').click();
    await page.keyboard.type('5');
    // Only the length is checked: the 5 may land before, between or after the digits of 10, but
    // none of them may be lost.
    expect(await entry('Index price').inputValue()).toHaveLength(3);
    // commas take no place of a digit, and a number that is too long is never another one
    await button(page, 'Clear').click();
    await entry('Index price').click();
    await page.keyboard.type('24,843.36');
    await entry('Interest rate').click();
    // Leaving the field by the click on another one is what settles the number, hence the poll.
    await expect.poll(() => entry('Index price').inputValue()).toBe('24843.36');
    // Sixteen digits are refused as a whole: the field goes back to 24843.36 and doesn't keep a
    // shortened number.
    await entry('Index price').fill('1234567890123456');
    await expect.poll(() => entry('Index price').inputValue()).toBe('24843.36');
  },
);
