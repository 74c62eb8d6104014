import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import type { Order, Treatment } from '../../practice/orders/order';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { findScrip, orderText, placeOrder } from '../orders';

/** However an order is refused: the broker's books, what its client has read, and his screens say the same. */

const road = openRoad();
const desk = () => orders(road.broker.world);
const share = () => findScrip(road.broker.world, { segment: 1, symbol: 'ABCIND' });
const screen = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([inert])`);
const button = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).and(page.locator(':enabled'));

afterEach(() => {
  desk().reset();
  road.broker.interactive.refusing = false;
});

const refuse = 'Margin is short';
const isRefused: Partial<Order> = { status: 'OMS REJECT', traded: 0 };

interface Kind {
  treatment: Treatment;
  /** What happens while he looks at the result. */
  goesOn?: (order: Order) => void;
  isGap?: true;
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
  'in a gap': { treatment: { refuse }, isGap: true, booked: [isRefused], reads: ['Rejected', refuse] },
  'after a part has traded': {
    treatment: { refuse, refusedBy: 'exchange', fill: 4 },
    booked: [{ status: 'ORDER ERROR', traded: 4 }],
    reads: ['Part executed', `4 of 10 ABCIND bought. The rest was rejected. ${refuse}`],
  },
  'by the broker himself': {
    treatment: { fill: 0 },
    goesOn: (order) => desk().end(order, 'A.CANCEL'),
    booked: [{ status: 'A.CANCEL', traded: 0 }],
    reads: ['Cancelled', '0 of 10 ABCIND bought.'],
  },
};

test.each(Object.entries(KINDS))('An order that is refused %s', async (_, kind) => {
  const { world, interactive } = road.broker;
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  await page.evaluate(
    (text) => window.openScreen('Main.OrderEntry', text),
    orderText(world, share(), { Qty: '10' }),
  );
  const form = screen(page, 'OrderEntry');
  await form.getByLabel('Quantity', { exact: true }).fill('10');
  await form.locator('.order-submit .main').and(page.locator(':enabled')).tap();
  if (kind.isGap) {
    interactive.refusing = true;
    interactive.cut();
    await expect.poll(() => interactive.connections).toBe(0);
  }
  desk().treat(kind.treatment);
  await button(page, 'Confirm buy').tap();
  const result = screen(page, 'OrderResult');
  await result.waitFor();
  if (kind.goesOn) {
    await result.getByRole('heading', { name: 'Pending' }).waitFor();
    kind.goesOn(desk().orders[0]!);
  }
  interactive.refusing = false;
  const [heading, text] = kind.reads;
  await result.getByRole('heading', { name: heading, exact: true }).waitFor();
  await result.getByText(text).first().waitFor();
  expect(desk().orders).toMatchObject(kind.booked);
  await button(page, 'Order book').tap();
  const word = heading === 'Part executed' ? 'Rejected' : heading;
  const row = screen(page, 'MOrderBook').locator('.scrip').filter({ hasText: 'ABCIND' });
  if (kind.booked.length > 0) await row.getByText(word, { exact: true }).waitFor();
  else expect(await row.count()).toBe(0);
  road.takeErrors();
});

/** The order that waits, or the position, which has to stay as it was. */
const WAYS: Record<string, (page: Page) => Promise<() => unknown>> = {
  'A cancellation': async (page) => {
    const order = await openPending(page);
    await button(page, 'Cancel').tap();
    return () => order.status === 'PENDING';
  },
  'A change': async (page) => {
    const order = await openPending(page);
    await button(page, 'Modify').tap();
    await button(page, 'More quantity').tap();
    await button(page, 'Modify order').tap();
    return () => order.status === 'PENDING' && order.quantity === 10;
  },
  'The closing of all positions': async (page) => {
    const { world } = road.broker;
    const { positions } = desk().books(world.accounts[0]!);
    positions.all.length = 0;
    const position = positions.of(share(), 'M');
    position.book('B', 30, world.quote(share()).last);
    void page.evaluate(() => window.closeAll('ALL'));
    return () => position.netQuantity === 30;
  },
};

async function openPending(page: Page): Promise<Order> {
  const { world } = road.broker;
  const { tick } = share();
  const below = Math.floor((world.quote(share()).close * 0.95) / tick) * tick;
  const order = await placeOrder(world, share(), { 14: String(below) });
  await page.evaluate(() => window.openScreen('Main.MOrderBook'));
  const row = screen(page, 'MOrderBook').locator('.scrip').filter({ hasText: 'ABCIND' });
  await row.locator('.scrip-line').tap();
  return order;
}

const REFUSALS: Record<string, Treatment> = {
  'in the answer': { refuse, refusedBy: 'answer' },
  'by the gateway': { refuse, refusedBy: 'gateway' },
  'by message': { refuse },
  late: { refuse, lateMs: 2500 },
  twice: { refuse, told: 'twice' },
};

test.each(
  Object.entries(WAYS).flatMap(([way, go]) =>
    Object.entries(REFUSALS).map(([kind, treatment]) => [way, kind, go, treatment] as const),
  ),
)('%s that is refused %s', async (_way, _kind, go, treatment) => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  const isAsBefore = await go(page);
  const yes = page.getByRole('button', { name: /^(Yes|YES|Confirm change)$/ }).and(page.locator(':enabled'));
  await yes.waitFor();
  desk().treat(treatment);
  await yes.tap();
  await page.getByText(refuse).first().waitFor();
  expect(isAsBefore()).toBe(true);
});
