/*
 * Sends orders to a practice broker that has been told beforehand how to refuse them, then
 * compares the desk's orders with what the client's screens and news say. The first test runs once
 * for each row of a table that holds the treatment, the expected book and the expected words. The
 * second closes three positions at once and holds back the broker's answers, to see what can be
 * told before the order book arrives. In both, the treatment and the follower of the news must be
 * in place before the tap that sends. The closing table leaves cancelled and changed orders to
 * refuseEach.
 */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import type { Order, Treatment } from '../../practice/orders/order';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { findScrip, orderText } from '../orders';
import { breakOff, followEnds, refuse, refuseEach } from '../refusedWays';
import { button, strip } from '../ways';

/** However money and shares are refused: the broker's books, what their client has read, and his screens say the same. */

const road = openRoad();
/**
 * Looked up anew at each call, so it goes by the world that the road's broker has at that moment.
 */
const desk = () => orders(road.broker.world);
const share = () => findScrip(road.broker.world, { segment: 1, symbol: 'ABCIND' });
/**
 * A screen marked inert takes no input and is passed over, so the locator finds the one he can
 * use.
 */
const screen = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([inert])`);
const SCREENS = '/tests/pages/screens.html';

const isRefused: Partial<Order> = { status: 'OMS REJECT', traded: 0 };

/**
 * One row of the table: what the desk is told to do with the order, and what must then stand in
 * the book and on the screens.
 */
interface Kind {
  treatment: Treatment;
  /** What happens while he looks at the result. */
  goesOn?: (order: Order) => void;
  /**
   * The connection is broken off before he confirms, so the refusal falls into the gap.
   */
  isGap?: true;
  /**
   * Compared by toMatchObject, which looks at the named fields alone but wants arrays of the same
   * length. An empty list therefore proves that no order was booked.
   */
  booked: Partial<Order>[];
  reads: [heading: string, text: string];
}

const KINDS: Record<string, Kind> = {
  'in the answer': {
    treatment: { refuse, refusedBy: 'answer' },
    booked: [],
    reads: [refuse, 'See the order book'],
  },
  'by message': { treatment: { refuse }, booked: [isRefused], reads: ['Rejected', refuse] },
  late: { treatment: { refuse, lateMs: 2500 }, booked: [isRefused], reads: ['Rejected', refuse] },
  twice: { treatment: { refuse, told: 'twice' }, booked: [isRefused], reads: ['Rejected', refuse] },
  'only in the book': {
    treatment: { refuse, told: 'never' },
    booked: [isRefused],
    reads: ['Rejected', refuse],
  },
  'in a gap': { treatment: { refuse }, isGap: true, booked: [isRefused], reads: ['Rejected', refuse] },
  'after a part has traded': {
    treatment: { refuse, refusedBy: 'exchange', fill: 4 },
    booked: [{ status: 'ORDER ERROR', traded: 4 }],
    reads: ['Part executed', `4 of 10 ABCIND bought. The rest was rejected. ${refuse}`],
  },
  'by the broker himself': {
    treatment: { fill: 0 },
    // With fill 0 the order stays pending, which leaves the desk something to end while he looks
    // at it.
    goesOn: (order) => desk().end(order, 'A.CANCEL'),
    booked: [{ status: 'A.CANCEL', traded: 0 }],
    reads: ['Cancelled', '0 of 10 ABCIND bought.'],
  },
};

test.each(Object.entries(KINDS))('An order that is refused %s', async (_, kind) => {
  const { world, interactive } = road.broker;
  const page = await road.logIn({ path: SCREENS });
  await page.evaluate(
    (text) => window.openScreen('Main.OrderEntry', text),
    orderText(world, share(), { Qty: '10' }),
  );
  const form = screen(page, 'OrderEntry');
  await form.getByLabel('Quantity', { exact: true }).fill('10');
  // Joined with :enabled, the locator finds nothing while the button is disabled, so the tap waits
  // until the form accepts the order.
  await form.locator('.order-submit .main').and(page.locator(':enabled')).tap();
  if (kind.isGap) await breakOff(road.broker);
  desk().treat(kind.treatment);
  await button(page, 'Confirm buy').waitFor();
  // Started before the confirming tap, so that an end told at once is not missed.
  const read = await followEnds(page);
  await button(page, 'Confirm buy').tap();
  const result = screen(page, 'OrderResult');
  await result.waitFor();
  // The pending result must have been drawn first. Ended earlier, the order might show its end as
  // the first result, and the change on an open screen would go untested.
  if (kind.goesOn) {
    await result.getByRole('heading', { name: 'Pending' }).waitFor();
    kind.goesOn(desk().orders[0]!);
  }
  interactive.refusing = false;
  const [heading, text] = kind.reads;
  await result.getByRole('heading', { name: heading, exact: true }).waitFor();
  if (kind.goesOn) await result.locator('.news .chip').getByText(heading, { exact: true }).waitFor();
  await result.getByText(text).first().waitFor();
  // Exactly one end is read, also where the desk tells the refusal twice.
  expect(await read()).toEqual([heading]);
  expect(desk().orders).toMatchObject(kind.booked);
  await button(page, 'Order book').tap();
  // The result and the order book use different words for a part: with 4 of 10 traded the heading
  // is "Part executed", while the row in the book says "Rejected".
  const word = heading === 'Part executed' ? 'Rejected' : heading;
  const row = screen(page, 'MOrderBook').locator('.scrip').filter({ hasText: 'ABCIND' });
  if (kind.booked.length > 0) await row.getByText(word, { exact: true }).waitFor();
  else expect(await row.count()).toBe(0);
  road.takeErrors();
});

test.each(['own', 'none'] as const)(
  'Of three positions that he closes at once two stay: he reads which, and why, where news name %s of their numbers',
  async (numbersInNews) => {
    const { world } = road.broker;
    world.numbersInNews = numbersInNews;
    // These settings lie in the world and not in the page, so they are put back even when the test
    // fails.
    onTestFinished(() => {
      world.numbersInNews = undefined;
      world.setTime(null);
      desk().reset();
    });
    const { positions } = desk().books(world.accounts[0]!);
    // Emptied in place, so that whoever holds this array sees the change. Afterwards there are
    // three positions of 30 each.
    positions.all.length = 0;
    for (const symbol of ['ABCIND', 'OMEGABNK', 'XYZPOWER']) {
      const scrip = findScrip(world, { segment: 1, symbol });
      positions.of(scrip, 'M').book('B', 30, world.quote(scrip).last);
    }
    const page = await road.logIn({ path: SCREENS });
    await strip(page, 'Portfolio');
    await button(page, /^Open positions/).tap();
    await button(page, 'Close all').tap();
    await button(page, 'YES').waitFor();
    const read = await followEnds(page);
    // The 2 spends this treatment on two orders, and the next one fills the third. Which symbols
    // are refused is left open.
    desk().treat({ refuse: 'Server busy', refusedBy: 'gateway' }, 2);
    desk().treat({ fill: 'all' });
    // refusals of the same second and in the same words may be one, until the book says which they are
    world.setTime(world.now());
    // A hold gives back the function that lets the answers go. The order book stays held until
    // books() is called, so the texts before that come without its help.
    const books = road.broker.hold('GetOrderBookCalyrApp');
    // who refuses one before the others have left can mean only that
    const gateway = road.broker.hold('ProcessCommRequest', { message: '121' });
    await button(page, 'YES').tap();
    const sent = () =>
      road.broker.received('ProcessCommRequest').filter(({ fields }) => fields['64'] === '121');
    // All three must have left before the gateway answers, as a refusal that comes sooner could be
    // matched by elimination.
    await expect.poll(sent).toHaveLength(3);
    gateway();
    // A closed position stays in the list with a net quantity of 0, so the list's length alone
    // would not tell.
    const open = () => positions.all.filter(({ netQuantity }) => netQuantity !== 0);
    await expect.poll(() => open().length).toBe(2);
    // Built from what the books still hold, as either pair of the three may have been refused.
    const names = open().map(({ scrip }) => `Rejected: Sell 30 ${scrip.symbol} at market. Server busy`);
    const refusals = async () => (await read()).filter((text) => text.includes('Server busy')).toSorted();
    // Without numbers, two refusals alike in second and words become one unnamed text. Once the
    // book arrives the two named ones join it, which makes three texts; with own numbers there are
    // just the two named.
    const unnamed = numbersInNews === 'none' ? ['One of your orders was refused. Server busy'] : [];
    if (unnamed.length > 0) await expect.poll(refusals).toEqual(unnamed);
    books();
    await expect.poll(refusals).toEqual([...unnamed, ...names].toSorted());
  },
);

// The outer key says what he asked for, the inner one how it is refused, and the patterns what he
// then reads. A pattern without $ fixes the beginning alone, as for a cancellation whose refusal
// stands only in the book.
refuseEach(road, {
  'a cancelled order': {
    'in the answer': [/^Not cancelled: Buy 10 ABCIND at .* The answer to your request was: Margin is short$/],
    'by the gateway': [/^Not cancelled: Buy 10 ABCIND at [\d,.]+\. Margin is short$/],
    'late and twice': [/^Not cancelled: Buy 10 ABCIND at .*\. Margin is short$/],
    'only in the book': [/^Not cancelled: Buy 10 ABCIND at/],
    'in a gap': [/^Not cancelled: Buy 10 ABCIND at/],
    'after a part has traded': [/^Not cancelled: Buy 10 ABCIND at .*\. Margin is short$/],
    'by the broker himself': [/^Cancelled by the broker: /, /no longer open$/],
  },
  'a changed order': {
    'in the answer': [/^Margin is short$/, /^The change was refused$/],
    'by the gateway': [/^The change was refused$/],
    'late and twice': [/^The change was refused$/],
    'only in the book': [/^The change was refused$/],
    'in a gap': [/^The change was refused$/],
    'after a part has traded': [/^The change was refused$/],
    'by the broker himself': [/^Cancelled by the broker: /, /^The change was refused$/],
  },
});
