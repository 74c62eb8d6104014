/*
 * Tests how shares kept at a depository are released before a sale, in a browser and on a phone,
 * and what happens when an answer is lost, refused or late. `logIn` fills a client's books,
 * `openSale` prepares an order, `submit` starts the release, `depository` finds the page on which
 * the client says yes or no, and `confirm` sends the order. Two flows run through the tests: for
 * `CDSL08` several holdings are authorised in a dialog of the application, while for `NSDL09`
 * submitting opens the depository and its reference travels with the order. For `HOLD10` the
 * broker reserves the shares himself. The checks compare the desk's orders, the authorised
 * quantities and the number of visits to the depository.
 */
import type { FrameLocator, Page } from 'playwright-core';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { clients } from '../../practice/clients';
import { methods as depositoryMethods } from '../../practice/services/depository';
import { orders } from '../../practice/services/orders';
import { openRoad, type View } from '../harness';
import { findScrip, orderText, placeOrder } from '../orders';

/** A client who has kept his shares to himself lets them go before he sells, and always reads whether he has sold. */

const road = openRoad();
const desk = () => orders(road.broker.world);
const accountOf = (userId: string) => clients(road.broker.world).get(userId)!.account;
/**
 * The default client is the one who authorises quantities in advance; tests of the other two flows
 * name theirs.
 */
const books = (userId = 'CDSL08') => desk().books(accountOf(userId));
/** What the other depository has given the client with its last yes. */
const referenceGiven = () => books('NSDL09').releases.at(-1)?.reference;
const share = (symbol = 'ABCIND') => findScrip(road.broker.world, { segment: 1, symbol });
const button = (page: Page | FrameLocator, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true });

/** The broker's log follows each request, and no session token may get into it. */
afterEach(async () => {
  // Both filters must come out empty. The first finds lines with the token of a current session,
  // the second finds lines that do not have the expected form of a request to the depository. The
  // desk is cleared last, so that the next test can compare its whole list of orders.
  await road.broker.hasAll();
  const tokens = [...road.broker.world.sessions].map(({ token }) => token);
  const lines = road.takeErrors();
  expect(lines.filter((line) => tokens.some((token) => line.includes(token)))).toEqual([]);
  expect(lines.filter((line) => !/EDIS Req .*userCode-\d+&.*ScripDetails-/.test(line))).toEqual([]);
  desk().reset();
});

/** The exchange has it: nobody has refused it, and nobody will. */
const accepted = { reason: '', exchangeNumber: expect.stringMatching(/\d/) };
const NOT_SENT = 'Your order was not sent.';
const SCREENS = '/tests/pages/screens.html';
/**
 * Counting these requests tells how often a client was sent to his depository, which many tests
 * want to be exactly once.
 */
const VISIT = 'GET /pages/depository';
const CLOSED = 'The page of your depository was closed before it had an answer.';

const VIEWS: [string, View][] = [
  ['browser', {}],
  ['phone', { phone: { platform: 'android' } }],
];

/**
 * Five shares, and so the button reads "Authenticate 5" as long as none is authorised.
 */
const HELD = ['ABCIND', 'OMEGABNK', 'KAVERISTL', 'DELTACO', 'XYZPOWER'];

/**
 * The books are filled before the login: 40 of each share, at the depository that belongs to this
 * client. Whatever earlier tests left in his books is cleared first.
 */
async function logIn(userId = 'CDSL08', view: View = {}): Promise<Page> {
  books(userId).clear();
  const place = clients(road.broker.world).get(userId)!.depository;
  for (const symbol of HELD) books(userId).hold(share(symbol), 40, { place });
  return road.logIn({ path: SCREENS, ...view }, accountOf(userId));
}

/**
 * The quantity is typed only once the submit button is enabled, that is, when the form has taken
 * over the order; it then replaces what the form put there. An inert form of an earlier sale is
 * passed over.
 */
async function openSale(page: Page, quantity: string, scrip = share()) {
  const text = orderText(road.broker.world, scrip, { BuySell: 'SELL' });
  await page.evaluate((order) => window.openScreen('Main.OrderEntry', order), text);
  const form = page.locator('[data-screen="Main.OrderEntry"] .screen:not([inert])');
  await form.locator('.order-submit .main').and(page.locator(':enabled')).waitFor();
  await form.getByLabel('Quantity', { exact: true }).fill(quantity);
}

const submit = (page: Page) => page.locator('.order-submit .main').last().tap();

/** The page of the depository, which the tap opens: another window, or what the phone puts over the application. */
async function depository(page: Page, open: () => Promise<void>): Promise<Page | FrameLocator> {
  // On the phone the page appears in a frame of the same window, so there is no event to wait for.
  // In the browser the wait has to begin together with the tap.
  if (await page.evaluate(() => 'phone' in window)) {
    await open();
    return page.frameLocator('dialog iframe');
  }
  const [opened] = await Promise.all([page.context().waitForEvent('page'), open()]);
  return opened;
}

const authenticate = (page: Page) => depository(page, () => button(page, /^Authenticate/).tap());

/**
 * The button may be there while it cannot be used yet, for example until an authorisation has been
 * noted.
 */
async function confirm(page: Page) {
  await button(page, 'Confirm sell').and(page.locator(':enabled')).tap();
  await page.locator('[data-screen="Main.OrderResult"]').waitFor();
}

test.each(VIEWS)('Shares are authorised on the way to the order: %s', async (_, view) => {
  const page = await logIn('CDSL08', view);
  await openSale(page, '10');
  await submit(page);
  // All five holdings are offered although ten of a single one are being sold.
  await button(page, 'Authenticate 5').waitFor();
  await road.picture(page, 'depository-order');
  await road.checkAccess(page);
  const there = await authenticate(page);
  await button(there, 'Authorise').click();
  await confirm(page);
  await expect.poll(() => desk().orders).toMatchObject([{ side: 'S', quantity: 10, ...accepted }]);
});

test.each(VIEWS)(
  'Five holdings are authorised at once, and one is sold later without a question: %s',
  async (_, view) => {
    const page = await logIn('CDSL08', view);
    await page.evaluate(() => window.openScreen('Main.eDISAuthentication'));
    await button(page, 'Authenticate 5').waitFor();
    // More than the 40 that he holds, so the request must be stopped before the depository is
    // opened. The 25 entered afterwards fits.
    await page.getByLabel('Quantity of Abc Industries Ltd').fill('50');
    await button(page, 'Authenticate 5').tap();
    await page.getByText('eDIS quantity should be less than equal to DP quantity.').waitFor();
    await road.picture(page, 'depository-wrong');
    await page.getByLabel('Quantity of Abc Industries Ltd').fill('25');
    const there = await authenticate(page);
    await button(there, 'Authorise').click();
    await expect.poll(() => books().authorised.size).toBe(5);
    await page.getByText('DP qty 40 · Approved qty 25').waitFor();
    await road.picture(page, 'depository-authorised');

    await openSale(page, '20');
    await submit(page);
    await confirm(page);
    // Of the 25 authorised shares 20 are already taken by the first order. The remaining 5 do not
    // cover 10, so he is asked again, this time for this one share, and the desk still has one
    // order.
    await openSale(page, '10');
    await submit(page);
    await button(page, 'Authenticate 1').waitFor();
    expect(desk().orders).toMatchObject([{ quantity: 20, ...accepted }]);
  },
);

test('Shares that one order takes let no other one out', async () => {
  const page = await logIn();
  // Ten shares bought today come on top of the 40 at the depository, and can be sold without an
  // authorisation.
  books().positions.of(share(), 'D').book('B', 10, road.broker.world.quote(share()).last);
  // With nothing filled, the first sale stays open but still takes up the ten bought today. The
  // second sale of ten must therefore come from the 40 at the depository.
  desk().treat({ fill: 0 });
  await openSale(page, '10');
  await submit(page);
  await confirm(page);
  await openSale(page, '10');
  await submit(page);
  await button(page, 'Authenticate 5').waitFor();
  expect(await page.getByLabel('Quantity of Abc Industries Ltd').inputValue()).toBe('40');
});

test('After a no, and after a closed page, he sees anew what is authorised', async () => {
  const page = await logIn();
  await page.evaluate(() => window.openScreen('Main.eDISAuthentication'));
  await button(await authenticate(page), 'Refuse').click();
  await page.getByText('Your depository has not authorised the delivery.').waitFor();
  // One request when the screen opened and one after the refusal: the rows are loaded again and
  // not taken from what was known before.
  await expect.poll(() => road.broker.received('FetchEDISRequestSummary')).toHaveLength(2);
  const there = await authenticate(page);
  // the broker may hear of a yes before the page is read
  books().authorise(share().isin, 40);
  // Closing counts as no answer for the page, yet one share has been authorised in the books
  // meanwhile. Of five shares four are left to ask for.
  await (there as Page).close();
  await page.getByText(CLOSED).waitFor();
  await button(page, 'Authenticate 4').waitFor();
});

test('A session that is renewed leaves him at his depository, and the screen waits for its answer', async () => {
  const { configuration } = road.broker.world;
  configuration['AUTO_LOGIN_FLAG'] = 'ON';
  // The world is used by the following tests too, and with this flag a session that ends would not
  // lead them to the login.
  onTestFinished(() => void delete configuration['AUTO_LOGIN_FLAG']);
  const page = await logIn('CDSL08', { phone: { platform: 'android' } });
  await page.evaluate(() => window.openScreen('Main.eDISAuthentication'));
  const there = await authenticate(page);
  // A handle stays with this one element, while a locator would find the rebuilt screen. That is
  // how the wait below can see the old screen disappear.
  const screen = await page
    .locator('[data-screen="Main.eDISAuthentication"] .screen:not([inert])')
    .elementHandle();
  road.broker.push('64=109|451=2');
  // for the new session it is built anew
  await screen!.waitForElementState('hidden');
  // The new summary is held back until `answers()` is called, so that a choice can be made while
  // the rows are still missing.
  const answers = road.broker.hold('FetchEDISRequestSummary');
  await button(there, 'Authorise').click();
  // what he chooses before the new rows have come stays chosen
  await button(page, 'All').tap();
  answers();
  await page.getByText('DP qty 40 · Approved qty 40').first().waitFor();
});

test.each(VIEWS)('A short position becomes a delivery of own shares: %s', async (_, view) => {
  const page = await logIn('CDSL08', view);
  const scrip = share();
  const { positions } = books();
  // Sold without being held under `M`, the 15 have to be delivered once the position becomes `D`.
  // This is why a conversion leads to the depository.
  positions.of(scrip, 'M').book('S', 15, road.broker.world.quote(scrip).last);
  await page.evaluate(() => window.openScreen('Main.NetPosition'));
  const screen = page.locator('[data-screen="Main.NetPosition"] .screen:not([inert])');
  await screen.locator('.scrip').filter({ hasText: '15 · now' }).locator('.scrip-line').tap();
  await screen.getByRole('button', { name: 'Convert', exact: true }).tap();
  await page
    .getByRole('dialog', { name: 'Position conversion' })
    .getByRole('button', { name: 'Convert', exact: true })
    .tap();
  const there = await authenticate(page);
  await button(there, 'Authorise').click();
  await page.getByText('Position Converted').waitFor();
  // The short quantity has moved over whole, and the note to the broker says that it came from a
  // conversion and not from an order.
  expect(positions.of(scrip, 'D').netQuantity).toBe(-15);
  expect(await road.broker.receives('InsertEDISReqResponse')).toMatchObject({
    text: expect.stringContaining('Pos.Conversion'),
  });
});

const busy = { ResponseStatus: false, ResponseString: 'Server busy', ResponseCode: '' };

// The three cases differ in what the broker knows: with "lost" the note has arrived and its answer
// has not, with "cut" the note has not arrived, and with `busy` it was turned down. The client
// must notice none of it.
test.each([
  ['is lost on its way back', 'lost'],
  ['never arrives', 'cut'],
  ['is refused', busy],
] as const)('A yes of the depository whose note %s is told again: one visit, one sale', async (_, answer) => {
  const page = await logIn('CDSL08', { phone: { platform: 'android' } });
  // Addresses that the page itself requests are collected, to show further down that on the phone
  // the note does not go out through the page.
  const sentByPage: string[] = [];
  page.on('request', (request) => void sentByPage.push(request.url()));
  road.broker.behave('UpdateEDISDPHolding', { answer, times: 1 });
  await openSale(page, '10');
  await submit(page);
  await button(await authenticate(page), 'Authorise').click();
  await confirm(page);
  await expect.poll(() => desk().orders).toMatchObject([{ quantity: 10, ...accepted }]);
  // The note may reach the broker twice, but 40 shares remain 40 and do not become 80.
  expect(books().authorised.get(share().isin)).toBe(40);
  expect(road.broker.received(VISIT)).toHaveLength(1);
  expect(sentByPage.filter((address) => address.endsWith('UpdateEDISDPHolding'))).toEqual([]);
});

test('A yes that the broker refuses twice may be asked for anew', async () => {
  const page = await logIn();
  // Two refusals use up both the first note and its repetition. After that the client reads the
  // broker's reason, and a new visit to the depository succeeds, which makes two in all.
  road.broker.behave('UpdateEDISDPHolding', { answer: busy, times: 2 });
  await openSale(page, '10');
  await submit(page);
  await button(await authenticate(page), 'Authorise').click();
  await page.getByText('but the broker has refused it: Server busy').waitFor();
  await road.picture(page, 'depository-refused');
  await button(await authenticate(page), 'Authorise').click();
  await button(page, 'Confirm sell').waitFor();
  expect(road.broker.received(VISIT)).toHaveLength(2);
});

test('Who closes the application after the yes of his depository sells without another visit', async () => {
  const page = await logIn();
  road.broker.behave('UpdateEDISDPHolding', { answer: 'none', times: 1 });
  await openSale(page, '10');
  await submit(page);
  await button(await authenticate(page), 'Authorise').click();
  // The application is closed only after the note has left. The broker gives no answer to it, so
  // the page cannot have had a confirmation.
  await road.broker.receives('UpdateEDISDPHolding');
  // The copy of the storage is what the device keeps when the application closes. Giving it to the
  // next login makes that the same device.
  const stored = await page.evaluate(() => ({ ...localStorage }));
  await page.close();

  const next = await road.logIn({ path: SCREENS, stored }, accountOf('CDSL08'));
  await openSale(next, '10');
  await submit(next);
  await confirm(next);
  await expect.poll(() => desk().orders).toMatchObject([{ quantity: 10, ...accepted }]);
  expect(road.broker.received(VISIT)).toHaveLength(1);
});

test.each([false, true])('The entry of the menu leads to the shares; dark: %s', async (dark) => {
  const page = await logIn('CDSL08', { path: '/', dark });
  await button(page, 'Menu').tap();
  await page.getByRole('navigation').getByRole('button', { name: 'eDIS authentication' }).tap();
  await button(page, 'Authenticate 5').waitFor();
  // The emptied quantity belongs to a share that is still selected, and this alone brings the
  // message. The share whose box is tapped next is no longer part of the request.
  await page.getByLabel('Quantity of Omega Bank Ltd').fill('');
  await page.getByRole('checkbox', { name: 'Delta Company Ltd' }).tap();
  await page.getByText('eDIS quantity can not be zero or blank for selected scrip.').waitFor();
  await road.picture(page, `depository-${dark ? 'dark' : 'light'}`);
  await road.checkAccess(page);
});

test('The other depository is asked for each order, and its reference travels with it', async () => {
  const page = await logIn('NSDL09');
  await openSale(page, '10');
  // Here submitting opens the depository directly, without the list of holdings in between.
  const there = await depository(page, () => submit(page));
  await button(page, 'Waiting for your depository …').waitFor();
  await button(there, 'Authorise').click();
  await button(page, 'Confirm sell').waitFor();
  // another price is the same order for the depository
  await page.locator('.order-submit .quiet').tap();
  await button(page, 'More price').tap();
  await submit(page);
  await confirm(page);
  // The order is picked out of the other calls by its field 22, and field 9014 must carry the
  // reference that came with the depository's yes.
  const sent = await road.broker.receives('ProcessCommRequest', (call) => call.fields['22'] === '1');
  expect(sent.fields).toMatchObject({ 12: '10', 9014: referenceGiven() });
  await openSale(page, '5');
  // The reference was given for the ten that have been sold, so five more lead to the depository
  // again. As this visit gets no answer, the desk keeps its single order.
  await depository(page, () => submit(page));
  await expect.poll(() => desk().orders).toMatchObject([{ quantity: 10, ...accepted }]);
});

test('Who closes the application before he confirms sells under the reference that he has, also in parts', async () => {
  const page = await logIn('NSDL09');
  await openSale(page, '10');
  const there = await depository(page, () => submit(page));
  await button(there, 'Authorise').click();
  await button(page, 'Confirm sell').waitFor();
  const stored = await page.evaluate(() => ({ ...localStorage }));
  await page.close();

  const next = await road.logIn({ path: SCREENS, stored }, accountOf('NSDL09'));
  // Seven and three use up exactly the ten that were let go, both under the one reference and
  // without a second visit.
  for (const quantity of [7, 3]) {
    await openSale(next, String(quantity));
    await submit(next);
    await confirm(next);
  }
  const deliveryReference = referenceGiven();
  await expect
    .poll(() => desk().orders)
    .toMatchObject([
      { quantity: 7, deliveryReference },
      { quantity: 3, deliveryReference },
    ]);
  expect(road.broker.received(VISIT)).toHaveLength(1);
  // they have left, and what the device still knows of them lets nothing more go
  await openSale(next, '1');
  await depository(next, () => submit(next));
  await expect.poll(() => road.broker.received(VISIT).length).toBe(2);
});

test('What a refused sale has not sold is sold under the same reference, also in parts', async () => {
  const page = await logIn('NSDL09');
  // The order is partly filled before it is refused, so some of the shares have left and the rest
  // can still be sold.
  desk().treat({ refuse: 'Margin is short', fill: 2 });
  await openSale(page, '10');
  const there = await depository(page, () => submit(page));
  await button(there, 'Authorise').click();
  await confirm(page);
  await expect.poll(() => desk().orders[0]?.status).toBe('OMS REJECT');
  // With 2 of the 10 traded, 8 are left and are sold as 5 and 3. The list then reads 10, 5, 3,
  // each with the same reference.
  const left = 10 - desk().orders[0]!.traded;
  desk().treat({ fill: 0 }, 2);
  for (const quantity of [left - 3, 3]) {
    await openSale(page, String(quantity));
    await submit(page);
    await confirm(page);
  }
  await expect
    .poll(() => desk().orders.map((order) => [order.quantity, order.deliveryReference]))
    .toEqual([10, left - 3, 3].map((quantity) => [quantity, referenceGiven()]));
});

test('Shares that he has let go on one exchange are sold on another one under the same number', async () => {
  const page = await logIn('NSDL09');
  await openSale(page, '10');
  const there = await depository(page, () => submit(page));
  await button(there, 'Authorise').click();
  await button(page, 'Confirm sell').waitFor();
  // The same ISIN on segment 3 is the same share on another exchange. What was released belongs to
  // the share and not to the place of trading.
  const other = findScrip(road.broker.world, { segment: 3, isin: share().isin });
  await openSale(page, '10', other);
  await submit(page);
  await confirm(page);
  await expect
    .poll(() => desk().orders)
    .toMatchObject([{ scrip: other, ...accepted, deliveryReference: referenceGiven() }]);
  expect(road.broker.received(VISIT)).toHaveLength(1);
  const { text } = await road.broker.receives('InsertEDISReqResponse');
  // The note to the broker names the exchange and token of the order that was really sent, not
  // those of the form on which the depository was asked.
  expect(JSON.parse(text)).toMatchObject({ sMktsegId: 3, sToken: other.token, nOrderQty: '10' });
});

test('After a sale on another device one is refused here, and the next one leads to the depository', async () => {
  const page = await logIn('NSDL09');
  await openSale(page, '10');
  const there = await depository(page, () => submit(page));
  await button(there, 'Authorise').click();
  await button(page, 'Confirm sell').waitFor();
  // This order goes straight to the broker with the reference, as if from elsewhere, so the page
  // does not know that part of the released shares is used. Its own sale of ten is therefore sent
  // and rejected.
  await placeOrder(road.broker.world, share(), { 11: '2', 9014: String(referenceGiven()) });
  await openSale(page, '10');
  await submit(page);
  await confirm(page);
  await page.getByRole('heading', { name: 'Rejected' }).waitFor();
  await road.picture(page, 'depository-sold-elsewhere');
  // The rejection tells the page that its reference no longer covers the sale. The same ten lead
  // to a new visit, and the order carries the new reference.
  await openSale(page, '10');
  await button(await depository(page, () => submit(page)), 'Authorise').click();
  await confirm(page);
  await expect
    .poll(() => desk().orders.at(-1))
    .toMatchObject({ reason: '', deliveryReference: referenceGiven() });
  expect(road.broker.received(VISIT)).toHaveLength(2);
});

test('What was cancelled while the application was closed is sold under the number that it had', async () => {
  const page = await logIn('NSDL09');
  desk().treat({ fill: 0 });
  await openSale(page, '10');
  await button(await depository(page, () => submit(page)), 'Authorise').click();
  await confirm(page);
  await page.getByRole('heading', { name: 'Pending' }).waitFor();
  const stored = await page.evaluate(() => ({ ...localStorage }));
  await page.close();
  // The order ends while no page is open, so the application has to learn of it after the next
  // login and count the ten shares as unsold again.
  desk().end(desk().orders[0]!, 'CANCELLED');

  const next = await road.logIn({ path: SCREENS, stored }, accountOf('NSDL09'));
  await openSale(next, '10');
  await submit(next);
  await confirm(next);
  await expect.poll(() => desk().orders.at(-1)?.deliveryReference).toBe(referenceGiven());
  // Two orders but one visit: the cancelled sale has given its reference back.
  expect([desk().orders.length, road.broker.received(VISIT).length]).toEqual([2, 1]);
});

test('Also a sale that was refused in the answer itself leaves the next one its reference', async () => {
  const page = await logIn('NSDL09');
  // The refusal comes in the reply to the request, and such an order does not get into the desk's
  // list. That is why a single order is expected at the end.
  desk().treat({ refuse: 'Margin is short', refusedBy: 'answer' });
  await openSale(page, '10');
  const there = await depository(page, () => submit(page));
  await button(there, 'Authorise').click();
  await confirm(page);
  await page.getByRole('heading', { name: 'Margin is short' }).waitFor();
  await openSale(page, '10');
  await submit(page);
  await confirm(page);
  await expect.poll(() => desk().orders).toMatchObject([{ deliveryReference: referenceGiven() }]);
});

test('Who has to log in again before he confirms keeps the word of his depository', async () => {
  const page = await logIn('NSDL09');
  await openSale(page, '10');
  const there = await depository(page, () => submit(page));
  await button(there, 'Authorise').click();
  await button(page, 'Confirm sell').waitFor();
  // Without the flag for automatic login this message ends the session and leads to the login. The
  // page stays open, so no storage has to be carried over.
  road.broker.push('64=109|451=2');
  await page.getByRole('heading', { name: 'Log in' }).waitFor();
  await road.enterLogin(page, accountOf('NSDL09'));
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  await openSale(page, '10');
  await submit(page);
  await confirm(page);
  // The order sent after the second login must still have the reference that was given before it.
  const sent = await road.broker.receives('ProcessCommRequest', (call) => call.fields['22'] === '1');
  expect(sent.fields).toMatchObject({ 12: '10', 9014: referenceGiven() });
});

test('The broker reserves the shares himself where he may', async () => {
  const page = await logIn('HOLD10');
  await openSale(page, '10');
  await submit(page);
  await confirm(page);
  // No question was asked on the way: the broker has set aside exactly the ten of this order.
  expect(books('HOLD10').authorised.get(share().isin)).toBe(10);
  await expect.poll(() => desk().orders).toMatchObject([{ quantity: 10, ...accepted }]);
  const ResponseString = 'The bank is closed.';
  // A refused reservation is told to the client but does not stop him; after "OK" he can still
  // confirm the sale.
  road.broker.behave('ProcessDPHoldRequest', {
    answer: { ResponseStatus: false, ResponseString, ResponseCode: '' },
  });
  await openSale(page, '5');
  await submit(page);
  await page.getByText(ResponseString).waitFor();
  await button(page, 'OK').tap();
  await button(page, 'Confirm sell').waitFor();
});

// Each row gives how the answer fails, when the books can be looked at, what the client is told,
// and how many shares are reserved in the end. "cut" means that the request has not reached the
// broker, "lost" that only its answer is missing. He gets a message just where the books show
// nothing or cannot be read.
test.each([
  ['cut', 'read', ['No answer came: the broker has not reserved your shares so far.'], 0],
  ['cut', 'late', [], 10],
  ['lost', 'read', [], 10],
  ['lost', 'unread', ['No answer came: it is not known whether your shares are reserved.'], 10],
] as const)(
  'A phone reserves shares once; when the answer is "%s", and the books are %s, he reads %j',
  async (answer, look, read, held) => {
    const page = await logIn('HOLD10', { phone: { platform: 'android' } });
    const sentByPage: string[] = [];
    page.on('request', (request) => void sentByPage.push(request.url()));
    // The reservation is held open so that the look into the books can be prepared before its
    // answer fails.
    const ends = road.broker.hold('ProcessDPHoldRequest', { answer });
    await openSale(page, '10');
    await submit(page);
    await road.broker.receives('ProcessDPHoldRequest');
    if (look === 'unread') road.broker.behave('GetDPAutoHoldStockDetails', { answer: 'error' });
    ends();
    if (look === 'late') {
      // The first look finds nothing. The shares are then entered in the books before a later one,
      // so the application must look more than once before it tells him that nothing was reserved.
      await expect.poll(() => road.broker.received('GetDPAutoHoldStockDetails')).toHaveLength(2);
      books('HOLD10').authorise(share().isin, 10);
    }
    await button(page, 'Confirm sell').waitFor();
    // Whatever has failed, the reservation is not sent a second time; the doubt is settled by
    // reading the books.
    expect(road.broker.received('ProcessDPHoldRequest')).toHaveLength(1);
    expect(sentByPage.filter((address) => address.endsWith('ProcessDPHoldRequest'))).toEqual([]);
    const alerts = await page.evaluate(() => window.phone.calls.filter(([, method]) => method === 'alert'));
    expect(alerts.map(([, , options]) => (options as { message: string }).message)).toEqual(read);
    // A share without a reservation has no entry at all, and this is counted as zero.
    expect(books('HOLD10').authorised.get(share().isin) ?? 0).toBe(held);
  },
);

// Each entry gives a name for the title, the device, and the way in which the visit ends without a
// yes. The functions also wait for the message that the client must then read.
test.each<[string, View, (page: Page, there: Page | FrameLocator) => Promise<void>]>([
  [
    'closes the page',
    {},
    async (page, there) => {
      await (there as Page).close();
      await page.getByText(CLOSED).waitFor();
      await road.picture(page, 'depository-closed');
      await page.locator('.modal').getByRole('button', { name: 'Close', exact: true }).tap();
      await page.getByText(NOT_SENT).waitFor();
    },
  ],
  [
    'closes the page on his phone',
    { phone: { platform: 'ios' } },
    async (page) => {
      await button(page, 'Done').tap();
      await page.getByText(CLOSED).waitFor();
    },
  ],
  [
    'is refused',
    {},
    async (page, there) => {
      await button(there, 'Refuse').click();
      await page.getByText('Your depository has not authorised the delivery.').waitFor();
    },
  ],
  [
    'goes to another screen',
    {},
    async (page, there) => {
      // The application has to close the window of the depository itself when the client leaves
      // the order, so the test waits for it from before the change of screen.
      const isClosed = (there as Page).waitForEvent('close');
      await page.evaluate(() => window.openScreen('Main.MarketMain'));
      await isClosed;
      await page.getByText(`${CLOSED} ${NOT_SENT}`).waitFor();
    },
  ],
  [
    'is logged off',
    {},
    async (page) => {
      road.broker.push('64=109|451=2');
      await page.getByRole('heading', { name: 'Log in' }).waitFor();
      await page.getByText(`${CLOSED} ${NOT_SENT}`).waitFor();
    },
  ],
])('Who %s reads that nothing was sold', async (_, view, happens) => {
  const page = await logIn('CDSL08', view);
  await openSale(page, '10');
  await submit(page);
  // The argument is evaluated first: the depository is already open when `happens` starts.
  await happens(page, await authenticate(page));
  // Neither an order nor an authorisation may be left, however the visit ended.
  expect([desk().orders, books().authorised.size]).toEqual([[], 0]);
});

test('A second answer changes nothing, and an order goes out once', async () => {
  const page = await logIn();
  await openSale(page, '10');
  await submit(page);
  const there = await authenticate(page);
  await button(there, 'Authorise, then refuse').click();
  await button(page, 'Confirm sell').waitFor();
  // Gives the second answer time to arrive before the sale is confirmed. If the refusal counted,
  // the sale could not go on.
  await page.waitForTimeout(1500);
  await confirm(page);
  await expect.poll(() => desk().orders).toMatchObject([{ quantity: 10, ...accepted }]);
  // One note to the broker, although the page of the depository has answered twice.
  expect(road.broker.received('UpdateEDISDPHolding')).toHaveLength(1);
});

test('A summary that is lost can be asked for again, and a sale without its answer stays on the form', async () => {
  const page = await logIn();
  // One failure only, so that "Try again" gets a proper answer.
  road.broker.behave('FetchEDISRequestSummary', { answer: 'error', times: 1 });
  await page.evaluate(() => window.openScreen('Main.eDISAuthentication'));
  await page.getByText('Your shares could not be loaded').waitFor();
  await road.picture(page, 'depository-failed');
  await button(page, 'Try again').tap();
  await button(page, 'Authenticate 5').waitFor();
  // Another request is made to fail now, the one for the details behind a sale. The client stays
  // on the form, and nothing reaches the desk.
  road.broker.behave('FetchEDISDetails', { answer: 'error', times: 1 });
  await openSale(page, '10');
  await submit(page);
  await page.getByText(`No answer about your depository account. ${NOT_SENT}`).waitFor();
  expect(desk().orders).toEqual([]);
});

test('Whoever holds 500 shares is led to the one that he cannot authorise', async () => {
  road.broker.behave('FetchEDISRequestSummary', {
    answer: async (call) => {
      // The real method answers first, and its answer is reworked. Fields that are not replaced
      // here stay as the broker sends them.
      const { ResponseString, ...whole } = await depositoryMethods[`${call.service}/${call.method}`]!(call);
      const { DPQtyTable, EDISCDSLValidation, ...more } = JSON.parse(ResponseString);
      // All 500 rows are copies of the first one with their own code and name. The one at place
      // 400 already has 40 approved, so it is the row that cannot be authorised again.
      const shares = Array.from({ length: 500 }, (_, place) => ({
        ...DPQtyTable[0],
        ...{ sISINCode: `INE${place}`, sSecurityDesc: `Share ${place}`, ClosePrice: 1 },
        ApprovedQuantity: place === 400 ? 40 : 0,
      }));
      const limits = [{ ...EDISCDSLValidation[0], DPCheck: 0 }];
      const answer = { ...more, DPQtyTable: shares, EDISCDSLValidation: limits };
      return { ...whole, ResponseString: JSON.stringify(answer) };
    },
  });
  const page = await logIn();
  await page.evaluate(() => window.openScreen('Main.eDISAuthentication'));
  await button(page, 'All').tap();
  await page.getByLabel('Select all').tap();
  // The page holds fewer than 50 fields for 500 shares, so the row at place 400 has no element
  // until the list is moved to it.
  expect(await page.getByLabel(/^Quantity of/).count()).toBeLessThan(50);
  await button(page, 'Authenticate 500').tap();
  const field = page.getByLabel('Quantity of Share 400');
  // The tap must bring the list to the faulty row and put the focus into its field. Being in the
  // page is not enough, so the position is checked too.
  await expect.poll(() => field.evaluate((input) => input === document.activeElement)).toBe(true);
  const top = async () => (await field.boundingBox())!.y;
  // Between 56 and 700 from the top the field is in sight; outside this range it would have the
  // focus where he may not see it.
  await expect.poll(async () => (await top()) > 56 && (await top()) < 700).toBe(true);
  await road.picture(page, 'depository-many');
});

/** Bought days ago, it lies at the depository. */
function carried(
  segment: number,
  quantity: number,
  wanted: { symbol: string; instrument?: string },
  userId = 'CDSL08',
) {
  const scrip = findScrip(road.broker.world, { segment, ...wanted });
  const { last } = road.broker.world.quote(scrip);
  const position = books(userId).positions.of(scrip, 'D');
  // Booked first and then carried, since there must be a position before it can be taken over into
  // another day.
  position.book('B', quantity, last);
  position.carry(last);
  return position;
}

async function closeOnBoth(userId: string): Promise<Page> {
  // The login comes before the positions because `logIn` clears the books of the client.
  const page = await logIn(userId);
  for (const segment of [1, 3]) carried(segment, 20, { symbol: 'ABCIND' }, userId);
  await page.evaluate(() => window.openScreen('Main.NetPosition'));
  const positions = page.locator('[data-screen="Main.NetPosition"] .screen:not([inert])');
  // Twenty on each of the two exchanges are shown as one row of 40. Squaring it off still makes
  // two orders, one for each exchange.
  await positions.locator('.scrip').filter({ hasText: '40 · now' }).locator('.scrip-line').tap();
  await button(page, 'Square off').tap();
  await button(page, 'Submit 2 orders').tap();
  await button(page, 'Yes').tap();
  return page;
}

test('The broker reserves the shares of all orders that leave together', async () => {
  const page = await closeOnBoth('HOLD10');
  await page.locator('[data-screen="Main.OrderResult"]').waitFor();
  // 40 is the sum of both orders, asked for in a single request.
  expect(books('HOLD10').authorised.get(share().isin)).toBe(40);
  // a second request for as many more could be refused as a copy
  expect(road.broker.received('ProcessDPHoldRequest')).toHaveLength(1);
});

test('Shares on two exchanges are authorised together before their orders leave', async () => {
  const page = await closeOnBoth('CDSL08');
  await button(page, 'Authenticate 5').waitFor();
  // Neither order may leave before the shares for both are authorised.
  expect(desk().orders).toEqual([]);
  await road.picture(page, 'depository-bulk');
  await button(await authenticate(page), 'Authorise').click();
  await page.locator('[data-screen="Main.OrderResult"]').waitFor();
  await expect
    .poll(() => desk().orders.map(({ quantity, reason }) => [quantity, reason]))
    .toEqual([
      [20, ''],
      [20, ''],
    ]);
});

test('Who closes all positions keeps the shares that he does not authorise, and only those', async () => {
  const page = await logIn();
  const shares = carried(1, 20, { symbol: 'ABCIND' });
  const future = carried(2, 75, { symbol: 'NIFTY', instrument: 'FUTIDX' });
  // The future is closed in the first round and the shares in the second, so the treatment has to
  // last for two orders.
  desk().treat({ fill: 'all' }, 2);
  const closeAll = async () => {
    // Not awaited, because the questions that follow have to be answered while the call is still
    // running.
    void page.evaluate(() => window.closeAll('ALL'));
    await button(page, 'YES').tap();
    await button(page, 'Authenticate 5').waitFor();
  };
  await closeAll();
  // The future needs no depository and is closed while the dialog about the shares is still open.
  await expect.poll(() => future.netQuantity).toBe(0);
  await page.locator('.modal').getByRole('button', { name: 'Close', exact: true }).tap();
  await page.getByText(/ABCIND.*Your order was not sent\./).waitFor();
  await button(page, 'OK').tap();
  // The one order is that of the future. The shares were left unsold when the dialog was closed,
  // and the client was told so by name.
  expect(desk().orders).toHaveLength(1);
  // what has just been closed is left alone until it is booked
  await page.waitForTimeout(2500);
  await closeAll();
  // In the second round only the shares are open, and with the yes of the depository they are sold
  // as well.
  await button(await authenticate(page), 'Authorise').click();
  await expect.poll(() => shares.netQuantity).toBe(0);
});
