/*
 * Opens the quote of a scrip from a watch list, from the search or as a guest, and follows it
 * through swipes, exchanges, contracts, orders and sections. Besides what the page shows, the
 * tests ask the practice broker whose depth is subscribed, which proves that the stream moves
 * along with the quote and stops when it is left. Watch lists are written into the broker's world
 * before the login, and their order decides where a swipe leads. Answers are delayed, held,
 * refused or broken on purpose, to show that late or missing ones do not spoil the scrip on view.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { watchLists } from '../../practice/services/watchlist';
import { subscriptions } from '../../practice/subscriptions';
import { refusal } from '../../practice/types';
import { openRoad, type View } from '../harness';
import { openOwnList } from '../ownList';
import { lastVisited } from '../visited';

const road = openRoad();

/**
 * A screen that is hidden or inert may still be in the page, so both are kept out.
 */
const screen = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([hidden]):not([inert])`);
const quote = (page: Page) => screen(page, 'QuoteDetails');
const button = (place: Page | Locator, name: string | RegExp) =>
  place.getByRole('button', { name, exact: true });
const title = (page: Page, text: string) => quote(page).locator('ion-title', { hasText: text });

/** Between the name of the scrip and the edges of its bar. */
const spaceInBar = (page: Page) =>
  quote(page)
    .locator('ion-title')
    .evaluate((title) => {
      // With a bar from 0 to 56, a name that begins at 8 and a small line that ends at 50, the
      // result is 6, the smaller gap. It turns negative when the text runs over an edge.
      const bar = title.closest('ion-toolbar')!.getBoundingClientRect();
      const [first, last] = ['strong', 'small'].map((part) =>
        title.querySelector(part)!.getBoundingClientRect(),
      );
      return Math.min(first!.top - bar.top, bar.bottom - last!.bottom);
    });

/**
 * The exclamation mark just quiets the type: a symbol that the segment does not have gives
 * undefined.
 */
const scrip = (symbol: string, segment = 1) =>
  road.broker.world.scrips.find((each) => each.segment === segment && each.symbol === symbol)!;

/**
 * Read from the broker's side, as segment and symbol, such as '1 ABCIND'. An old subscription that
 * was left open would show up as a second entry.
 */
const followedDepth = () =>
  subscriptions(road.broker.world)
    .followed('depth')
    .map(({ symbol, segment }) => `${segment} ${symbol}`);

/** A quick swipe on the header, to the next scrip or back. */
const swipe = (page: Page, by: 1 | -1, times = 1) =>
  quote(page)
    .locator('.quote-header')
    .evaluate(
      (header, [way, count]) => {
        const touch = (x: number) => new Touch({ identifier: 1, target: header, clientX: x, clientY: 90 });
        // The whole series is dispatched within one call into the page, so the swipes follow each
        // other without waiting for an answer in between.
        for (let i = 0; i < count!; i++) {
          header.dispatchEvent(new TouchEvent('touchstart', { touches: [touch(200)] }));
          // A step of 1 ends at 80, 120 to the left of the start, and leads to the next scrip; -1
          // ends at 320 and leads back.
          header.dispatchEvent(new TouchEvent('touchend', { changedTouches: [touch(200 - way! * 120)] }));
        }
      },
      [by, times],
    );

async function openQuote(symbol: string, view: View = {}): Promise<Page> {
  const { world } = road.broker;
  // The first 25 shares take the places 0 to 24 and the index future comes last, at 25. Tests
  // count their swipes by these places, so the order of the world's scrips matters here.
  const shares = world.scrips.filter(({ segment }) => segment === 1).slice(0, 25);
  const scrips = [...shares, world.scrips.find(({ instrument }) => instrument === 'FUTIDX')!];
  // Must be stored before the login below, after which the application opens the list.
  watchLists(world).set('ASHA01', [{ id: '1', name: 'MINE', scrips }]);
  const page = await road.logIn(view);
  await screen(page, 'MarketMain').waitFor();
  await openOwnList(page);
  const row = screen(page, 'WatchList').locator('.slide:not([inert]) .scrip', { hasText: symbol });
  await row.locator('.scrip-line').tap();
  await button(row, 'Quote').tap();
  await title(page, symbol).waitFor();
  return page;
}

/**
 * Nobody logs in here. The stored values take the guest past the first screens, and the scrip
 * visited last puts a row for it on the market screen.
 */
async function openQuoteAsGuest(): Promise<Page> {
  const page = await road.open({
    stored: { GuestRegister: '1', Walkthrough: '1', LastVisited: lastVisited(scrip('HILLCEM')) },
  });
  const row = screen(page, 'MarketMain').locator('.scrip', { hasText: 'HILLCEM' }).last();
  await row.locator('.scrip-line').tap();
  await button(row, 'Quote').tap();
  await title(page, 'HILLCEM').waitFor();
  return page;
}

test('A quote is live, leads to its neighbours and to an order, and comes back to the scrip shown last', async () => {
  const page = await openQuote('ABCIND');
  const first = scrip('ABCIND');
  await expect.poll(followedDepth).toEqual(['1 ABCIND']);
  // Prices are counted in hundredths, so 1000 above the close has to appear as +10.00.
  road.broker.world.trade(first, road.broker.world.quote(first).close + 1000, 10);
  await quote(page).locator('.quote-price', { hasText: '+10.00' }).waitFor();
  await road.picture(page, 'quote');

  // ABCIND stands at place 0, so twenty swipes end at place 20. Of the scrips passed on the way
  // none may stay subscribed.
  await swipe(page, 1, 20);
  await title(page, scripAt(20)).waitFor();
  await expect.poll(followedDepth).toEqual([`1 ${scripAt(20)}`]);
  await swipe(page, -1);
  await title(page, scripAt(19)).waitFor();
  await expect.poll(followedDepth).toEqual([`1 ${scripAt(19)}`]);

  // The depth has to hold figures before the quote is left, not just an empty table.
  await expect.poll(() => quote(page).locator('.depth .netpricered').first().textContent()).toMatch(/\d/);
  await button(quote(page), 'Buy').tap();
  const order = screen(page, 'OrderEntry');
  await order
    .locator('.order-header strong', { hasText: scripAt(19) })
    .first()
    .waitFor();
  // The order form may follow a scrip of its own, so this asks just that the one swiped away has
  // not come back.
  await expect.poll(followedDepth).not.toContain(`1 ${scripAt(20)}`);
  await button(order, 'Back').tap();
  await title(page, scripAt(19)).waitFor();
  await button(quote(page), 'Back').tap();
  // With the quote closed, no subscription to depth may be left behind.
  await expect.poll(followedDepth).toEqual([]);
});

/**
 * Reads the symbol from the stored list, counting from 0. It is declared below a test that uses
 * it, which works because the body of a test runs after the module has loaded.
 */
const scripAt = (place: number) => watchLists(road.broker.world).get('ASHA01')![0]!.scrips[place]!.symbol;

test('The quote changes to the other exchange and to an option, which is bought; each way back leads there', async () => {
  const page = await openQuote('OMEGABNK');
  await button(quote(page), 'BSE').tap();
  await quote(page).locator('ion-title .tag', { hasText: 'BSE' }).waitFor();
  await expect.poll(followedDepth).toEqual(['3 OMEGABNK']);
  await button(quote(page), 'NSE').tap();
  await expect.poll(followedDepth).toEqual(['1 OMEGABNK']);
  await quote(page).getByText('Face value').waitFor();
  await road.picture(page, 'quote-share');
  const sides = quote(page).locator('.quote-sides button');
  // Buttons in one row share their top edge, so the number of different tops is the number of
  // rows. It has to stay 1 at a width of 320.
  const lines = () =>
    sides.evaluateAll((all) => new Set(all.map((each) => each.getBoundingClientRect().top)).size);
  await page.setViewportSize({ width: 320, height: 568 });
  await expect.poll(lines).toBe(1);
  await page.setViewportSize({ width: 390, height: 844 });

  // with larger letters the offer stands below its bid, figure below figure, and none at the edge
  const large = await page.addStyleTag({ content: 'html { text-size-adjust: 150% !important }' });
  const endsOf = () =>
    quote(page)
      .locator('.depth')
      .evaluate((table) => {
        // A range over the contents measures the figures themselves; the box of the cell would
        // include its padding.
        const range = document.createRange();
        const ends = Array.from(table.querySelectorAll('tbody td'), (cell) => {
          range.selectNodeContents(cell);
          return Math.round(table.getBoundingClientRect().right - range.getBoundingClientRect().right);
        });
        // Figures that line up have the same distance to the right edge, so three different
        // distances mean three columns. The smallest one, 14, shows that nothing touches the edge.
        return { columns: new Set(ends).size, spare: Math.min(...ends) };
      });
  await expect.poll(endsOf).toEqual({ columns: 3, spare: 14 });
  // The larger letters have to go before the next steps and pictures.
  await large.evaluate((style) => style.parentNode!.removeChild(style));

  await button(quote(page), 'FNO').tap();
  const picker = quote(page).getByRole('dialog', { name: 'Choose a contract' });
  await button(picker, 'Options').tap();
  await button(picker, 'PE').tap();
  const strike = picker.locator('.strikes [aria-pressed="true"]');
  // Thousands separators are removed, as Number would make NaN of '1,500'. While no text is there
  // it gives 0, which lies too far below the price to pass the poll.
  const chosen = async () => Number(((await strike.textContent()) ?? '').replaceAll(',', ''));
  // the next strike would lie above the price
  const last = road.broker.world.quote(scrip('OMEGABNK')).last / 100;
  const below = async () => last - (await chosen());
  // A last price of 1512.40 with a strike of 1500 gives 12.40 and passes; a strike of 1520 gives
  // -7.60 and does not.
  await expect.poll(async () => (await below()) > 0 && (await below()) < 25).toBe(true);
  // Read after the poll, when the choice has settled, since the titles further down are compared
  // with it.
  const price = await chosen();
  await road.picture(page, 'quote-contracts');
  // Held back before the tap, so that the loader stays long enough to be seen; calling answer lets
  // the reply go.
  const answer = road.broker.hold('LoadScripDetailsForOptionsForApp', { times: 1 });
  await button(picker, 'Show quote').tap();
  await page.getByRole('img', { name: 'Loading' }).waitFor();
  answer();
  await quote(page)
    .locator('ion-title', { hasText: `${price} PE` })
    .waitFor();
  await expect.poll(followedDepth).toEqual(['2 OMEGABNK']);
  await quote(page).getByText('Contract information').waitFor();
  await expect
    .poll(() => quote(page).locator('.facts', { hasText: 'Spot price' }).textContent())
    .toMatch(/Spot price\s*1,5/);
  await road.picture(page, 'quote-option');
  await page.setViewportSize({ width: 320, height: 568 });
  // The title of an option is a long one, so the narrowest size is where it could run out of its
  // bar.
  expect(await spaceInBar(page)).toBeGreaterThanOrEqual(4);
  await road.picture(page, 'quote-option-small');
  await page.setViewportSize({ width: 390, height: 844 });

  await button(quote(page), 'Buy').tap();
  const order = screen(page, 'OrderEntry');
  await order.locator('.order-header', { hasText: `${price} PE` }).waitFor();
  await button(order, 'Back').tap();
  await quote(page)
    .locator('ion-title', { hasText: `${price} PE` })
    .waitFor();
  // From the option this leads back to the share it belongs to.
  await button(quote(page), 'NSE').tap();
  await expect.poll(followedDepth).toEqual(['1 OMEGABNK']);
  await button(quote(page), 'Add to a watch list').tap();
  await page.getByRole('button', { name: 'Cancel' }).tap();

  // BSE has another symbol for this one
  await swipe(page, 1, 6);
  await title(page, 'KAVERISTL').waitFor();
  await quote(page).getByText('Face value').waitFor();
  await button(quote(page), 'BSE').tap();
  // The other exchange has to be found by something else than an equal symbol, or KAVERI would be
  // missed.
  await expect.poll(followedDepth).toEqual(['3 KAVERI']);
  await road.picture(page, 'quote-other-symbol');
  await button(quote(page), 'NSE').tap();
  await expect.poll(followedDepth).toEqual(['1 KAVERISTL']);
});

test('A share of BSE leads to no contracts on another company that has its symbol on NSE', async () => {
  const [bank, textiles] = [scrip('OMEGABNK', 3), scrip('GANGATEX', 3)];
  const named = [bank.symbol, textiles.symbol];
  // Gives the textile company on BSE the symbol that the bank has on NSE, and the bank a different
  // one.
  [bank.symbol, textiles.symbol] = ['OMEGA', 'OMEGABNK'];
  // The scrips belong to the world that the other tests use too, so their symbols are put back
  // even when this test fails.
  onTestFinished(() => {
    [bank.symbol, textiles.symbol] = named as [string, string];
  });
  const { world } = road.broker;
  watchLists(world).set('ASHA01', [{ id: '1', name: 'MINE', scrips: [textiles, bank, scrip('ABCIND', 3)] }]);
  // nor before he is told whose it is
  road.broker.behave('LoadAppScripDetailsForEQ', { delay: 2000 });
  const page = await road.logIn();
  await openOwnList(page);
  // The s flag lets the dot pass line breaks between the symbol and the tag in the row.
  const row = screen(page, 'WatchList').locator('.slide:not([inert]) .scrip', { hasText: /OMEGABNK.*BSE/s });
  await row.locator('.scrip-line').tap();
  await button(row, 'Quote').tap();
  await quote(page).getByText('Face value').waitFor();
  // The pauses add up: the second look comes at 3500 ms, after the answer that is delayed by 2000,
  // and the first one before it.
  for (const moment of [500, 3000]) {
    await page.waitForTimeout(moment);
    expect(await button(quote(page), 'FNO').count()).toBe(0);
  }
  await swipe(page, 1, 2);
  await title(page, 'ABCIND').waitFor();
  // The proof to the contrary: a BSE share whose company does have contracts shows the button, so
  // its absence above means something.
  await button(quote(page), 'FNO').waitFor();
});

test('What was asked for one scrip never shows on the next one', async () => {
  const page = await openQuote('OMEGABNK');
  // Waits until the first quote is complete, so that the delays set next are not used up by its
  // own requests.
  await button(quote(page), 'FNO').waitFor();
  road.broker.behave('GetSecurityInfoForApps', { delay: 1200, times: 1 });
  road.broker.behave('LoadAppScripDetailsForEQ', { delay: 1200, times: 1 });
  await swipe(page, 1);
  // Follows at once: the two slow answers are meant for the scrip in between, which is no longer
  // shown when they arrive.
  await swipe(page, 1);
  await title(page, 'DELTACO').waitFor();
  await quote(page).getByText('Face value').waitFor();
  // Longer than the delay of 1200, so the late answers have come by now. Had one of them been
  // taken over, BSE would lead to the wrong company.
  await page.waitForTimeout(1500);
  await button(quote(page), 'BSE').tap();
  await expect.poll(followedDepth).toEqual(['3 DELTACO']);

  // a contract that has expired since its expiry was listed
  road.broker.behave('LoadScripDetailsForFuturesForApp', { answer: refusal(), times: 1 });
  await button(quote(page), 'FNO').tap();
  await button(quote(page).getByRole('dialog', { name: 'Choose a contract' }), 'Show quote').tap();
  await page.getByText('Scrip not available.').waitFor();
  // A refused contract leaves the quote where it was, with its subscription untouched.
  expect(followedDepth()).toEqual(['3 DELTACO']);
});

test('Sections tell of the company that is shown, and say when they know nothing or cannot be had', async () => {
  const page = await openQuote('OMEGABNK', { dark: true });
  // Looked up anew at each use, so it stands for whichever section is open at that moment.
  const section = quote(page).locator('.slide:not([inert])');
  const open = (name: string) => quote(page).getByRole('tab', { name }).tap();
  await open('Company overview');
  await section.locator('.facts', { hasText: 'Omega' }).waitFor();
  await road.picture(page, 'quote-company');
  await swipe(page, 1);
  await section.locator('.facts', { hasText: 'Xyz' }).waitFor();
  await open('Results');
  await section.getByText('Net profit').waitFor();
  await button(section, 'Consolidated').tap();
  await section.getByText('5,200.00').waitFor();
  await road.picture(page, 'quote-results');
  for (const name of ['Share holding', 'Balance sheet', 'Financial ratios', 'Mutual fund']) {
    await open(name);
    await section.locator('.figures').waitFor();
    // The first word names the picture: 'Balance sheet' becomes quote-balance.
    await road.picture(page, `quote-${name.split(' ')[0]!.toLowerCase()}`);
  }
  // Fails one time, so the second request, from Try again, gets its answer.
  road.broker.behave('GET /cmots/*', { answer: 'error', times: 1 });
  await open('Profit & loss');
  await button(section, 'Try again').tap();
  await section.getByText('Profit after tax').waitFor();
  expect(road.takeErrors().join()).toContain('getCompanyProfitLoss status 500');
  // Has no limit of times, unlike the error above: the reply succeeds but is empty, which must
  // read as nothing known and not as a failure.
  road.broker.behave('GetCMOTCodeFromTokenSymbol', {
    answer: { ResponseStatus: true, ResponseString: '', ResponseCode: '' },
  });
  await swipe(page, 1);
  await section.getByText('nothing is known').waitFor();

  // an index has no such section: its last one takes the place
  await open('Mutual fund');
  // More swipes than the list has places left, so the quote has to stop at its end, where
  // openQuote has put the index future.
  await swipe(page, 1, 25);
  await title(page, 'NIFTY').waitFor();
  await section.getByText(/news/i).waitFor();
});

test('While the price stream stands still, a quote shows what its list knew, and it is live again after it', async () => {
  const { world, broadcast } = road.broker;
  const page = await road.logIn();
  const { symbol } = scrip('ABCIND');
  await button(page, 'Search').click();
  await page.getByRole('searchbox').fill(symbol);
  const found = page.locator('.screen:not([inert]) .scrip', { hasText: symbol }).first();
  await found.locator('.scrip-line').tap();
  const known = found.locator('.number strong');
  // The row must have a price before the stream falls silent, as the quote has nothing else to
  // show.
  await expect.poll(() => known.textContent()).toMatch(/\d\.\d\d/);
  broadcast.silent = true;
  await button(found, 'Quote').tap();
  await title(page, symbol).waitFor();
  const price = quote(page).locator('.quote-price strong');
  await expect.poll(() => price.textContent()).toMatch(/\d\.\d\d/);
  const time = quote(page).locator('.quote-price time');
  // No time is shown, since the price comes from the list and not from the stream.
  expect(await time.textContent()).toBe('');

  broadcast.silent = false;
  // Sending again is not enough for this test: the connection is cut too, so the application has
  // to connect anew and subscribe again.
  broadcast.cut();
  await expect.poll(() => time.textContent()).toMatch(/\d/);
  const next = world.quote(scrip(symbol)).last + 500;
  world.trade(scrip(symbol), next, 1);
  // A next price of 150500 has to read 1,505.00, with the grouping of en-IN and two decimals.
  await expect
    .poll(() => price.textContent())
    .toBe((next / 100).toLocaleString('en-IN', { minimumFractionDigits: 2 }));
});

test('A guest has live prices, is sent to log in when he orders, and comes back to the same quote', async () => {
  const page = await openQuoteAsGuest();
  await expect.poll(() => quote(page).locator('.facts').first().textContent()).toMatch(/Open\s*[1-9]/);
  await quote(page).getByText('Log in to see the best bids and offers live.').waitFor();
  await road.picture(page, 'quote-guest');
  await button(quote(page), 'BSE').tap();
  await quote(page).locator('ion-title .tag', { hasText: 'BSE' }).waitFor();
  await button(quote(page), 'Buy').tap();
  const form = screen(page, 'Login').locator('form');
  const { userId, password } = road.broker.world.accounts[0]!;
  await form.getByLabel('User id').fill(userId);
  await form.getByLabel('Password', { exact: true }).fill(password);
  await button(form, 'Log in').click();
  await quote(page).locator('ion-title', { hasText: 'HILLCEM' }).waitFor();
  // The exchange chosen as a guest has survived the login as well, and the depth, which he was
  // told to log in for, is followed now.
  await expect.poll(followedDepth).toEqual(['3 HILLCEM']);
});
