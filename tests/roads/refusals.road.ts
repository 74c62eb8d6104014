import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { isOpen, type Order, type Treatment } from '../../practice/orders/order';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { findScrip, orderText } from '../orders';
import { follow } from '../readings';
import { button, waysOf } from '../ways';

/** However money and shares are refused: the broker's books, what their client has read, and his screens say the same. */

const road = openRoad();
const desk = () => orders(road.broker.world);
const share = () => findScrip(road.broker.world, { segment: 1, symbol: 'ABCIND' });
const screen = (page: Page, name: string) =>
  page.locator(`[data-screen="Main.${name}"] .screen:not([inert])`);
const ways = waysOf(road);
const SCREENS = '/tests/pages/screens.html';

afterEach(() => {
  desk().reset();
  road.broker.interactive.refusing = false;
});

const refuse = 'Margin is short';

/** Until nothing is refused any more. */
async function breakOff(): Promise<void> {
  const { interactive } = road.broker;
  interactive.refusing = true;
  interactive.cut();
  await expect.poll(() => interactive.connections).toBe(0);
}

const ON_THEIR_WAY = /^(Order request sent|Pending|2 orders (sent|pending)|2 orders: .*)$/;

/** Beside that it is on its way. */
async function followEnds(page: Page): Promise<() => Promise<string[]>> {
  const read = await follow(page, '.toast, .message .popup-body, .outcome h1');
  return async () => (await read()).filter((text) => !ON_THEIR_WAY.test(text));
}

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
  await form.locator('.order-submit .main').and(page.locator(':enabled')).tap();
  if (kind.isGap) await breakOff();
  desk().treat(kind.treatment);
  await button(page, 'Confirm buy').waitFor();
  const read = await followEnds(page);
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
  expect(await read()).toEqual([heading]);
  expect(desk().orders).toMatchObject(kind.booked);
  await button(page, 'Order book').tap();
  const word = heading === 'Part executed' ? 'Rejected' : heading;
  const row = screen(page, 'MOrderBook').locator('.scrip').filter({ hasText: 'ABCIND' });
  if (kind.booked.length > 0) await row.getByText(word, { exact: true }).waitFor();
  else expect(await row.count()).toBe(0);
  road.takeErrors();
});

interface Refusal {
  treatment: Treatment;
  isGap?: true;
  /** The trading service says that something has gone wrong. */
  isLost?: true;
  /** It is an order of which so much trades. */
  part?: number;
  isByItself?: true;
}

const REFUSALS = {
  'in the answer': { treatment: { refuse, refusedBy: 'answer' } },
  'by the gateway': { treatment: { refuse, refusedBy: 'gateway' } },
  'late and twice': { treatment: { refuse, lateMs: 2500, told: 'twice' } },
  'only in the book': { treatment: { refuse, told: 'never' } },
  'in a gap': { treatment: { refuse }, isGap: true },
  'and the answer is lost': { treatment: {}, isLost: true },
  'after a part has traded': { treatment: { refuse, refusedBy: 'exchange', fill: 4 }, part: 4 },
  'by the broker himself': { treatment: { fill: 0 }, isByItself: true },
} satisfies Record<string, Refusal>;

/** What else moves money or shares, with the refusals that it knows, and everything that its client reads then. */
const WAYS: Partial<Record<keyof typeof ways, Partial<Record<keyof typeof REFUSALS, RegExp[]>>>> = {
  'a cancelled order': {
    'in the answer': [/^Buy 10 ABCIND: Margin is short$/, /^Not cancelled: Buy 10 ABCIND at/],
    'by the gateway': [/^Not cancelled: Buy 10 ABCIND. Margin is short$/],
    'late and twice': [/^Cancel Order .* Margin is short$/],
    'only in the book': [/^Not cancelled: Buy 10 ABCIND at/],
    'in a gap': [/^Not cancelled: Buy 10 ABCIND at/],
    'after a part has traded': [/^Cancel Order .* Margin is short$/],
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
  'all positions': {
    'in the answer': [/^Sell 150 NIFTY 31 DEC'26: Margin is short$/],
    'by the gateway': [/^Rejected: Sell 150 NIFTY 31 DEC'26. Margin is short$/],
    'late and twice': [/^New Order .* Margin is short$/],
    'only in the book': [/^Sell 150 NIFTY 31 DEC'26 at market: Rejected. Margin is short$/],
    'in a gap': [/^Sell 150 NIFTY 31 DEC'26 at market: Rejected. Margin is short$/],
    'after a part has traded': [/^Trade .* SOLD .* 4 at/, /^New Order .* Margin is short$/],
    'by the broker himself': [/^Cancelled by the broker: /],
  },
  'a position on two exchanges': {
    'in the answer': [/^Sell 60 ABCIND: Margin is short$/, /^Sell 40 ABCIND: Margin is short$/],
    'late and twice': [/^2 orders rejected$/],
    'in a gap': [/^2 orders rejected$/],
  },
  'a converted position': {
    'in the answer': [/^Convert 75 NIFTY 31 DEC'26: Margin is short$/],
    'by the gateway': [/Rejected.* Margin is short$/],
    'late and twice': [/Margin is short/],
    'only in the book': [/^Position not converted: NIFTY is still/],
    'in a gap': [/^Position not converted: NIFTY is still/],
    'and the answer is lost': [/^No answer to your conversion/, /^Position not converted: NIFTY is still/],
  },
};

/** What belongs to him, and what waits. */
function owned() {
  const { orders: all, positions } = desk().books(road.broker.world.accounts[0]!);
  return {
    waiting: all.filter(isOpen).map(({ quantity, traded }) => [quantity, traded]),
    held: positions.all.reduce((sum, { netQuantity }) => sum + netQuantity, 0),
    products: [...new Set(positions.all.map(({ product }) => product))],
  };
}

test.each(
  Object.entries(WAYS).flatMap(([way, kinds]) =>
    Object.entries(kinds).map(([kind, reads]) => [way, kind, reads] as const),
  ),
)('What is refused of %s %s', async (way, kind, reads) => {
  const { world } = road.broker;
  const { treatment, isGap, isLost, part = 0, isByItself }: Refusal = REFUSALS[kind as keyof typeof REFUSALS];
  const { go, yes } = ways[way as keyof typeof ways];
  desk().books(world.accounts[0]!).positions.all.length = 0;
  const page = await road.logIn({ path: SCREENS });
  const hasOrder = way.endsWith('order');
  if (part && hasOrder) desk().treat({ fill: part });
  await go(page);
  await button(page, yes).last().waitFor();
  const before = owned();
  const read = await followEnds(page);
  if (isGap) await breakOff();
  if (isByItself && hasOrder) desk().end(desk().orders[0]!, 'A.CANCEL');
  desk().treat(treatment, 2);
  if (isLost) road.broker.behave('ProcessCommRequest', { answer: 'error', times: 1 });
  const arrives =
    isGap &&
    road.broker.receives('ProcessCommRequest', ({ fields }) => ['121', '250'].includes(fields['64']!));
  await button(page, yes).last().tap();
  await arrives;
  if (isByItself && !hasOrder) {
    await expect.poll(() => owned().waiting.length).toBe(1);
    desk().end(desk().orders[0]!, 'A.CANCEL');
  }
  road.broker.interactive.refusing = false;
  await expect.poll(read).toEqual(reads.map((text) => expect.stringMatching(text)));
  const after = { ...before, ...(isByItself && { waiting: [] }), held: before.held - (hasOrder ? 0 : part) };
  expect(owned()).toEqual(after);
  const state = isByItself ? 'Cancelled' : part ? 'Part executed' : 'Pending';
  const [place, stands] = hasOrder ? ['MOrderBook', state] : ['NetPosition', `${after.held} · now`];
  await page.evaluate((name) => window.openScreen(`Main.${name}`), place);
  if (after.held || hasOrder) await screen(page, place).getByText(stands).first().waitFor();
  road.takeErrors();
});
