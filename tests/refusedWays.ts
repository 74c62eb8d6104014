/*
 * Drives the built application into refusals of what a client asks for, and checks both what he
 * then reads and what the broker's books hold. The caller of refuseEach gives the expected texts
 * by way and by kind, and each wanted pair becomes a test. Such a test goes up to the last button,
 * notes what belongs to him, prepares the broker and taps. The tests share one broker, so its
 * orders and its refusing of connections are set back after each.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, inject, test } from 'vitest';
import type { PracticeBroker } from '../practice/broker';
import { isOpen, type Treatment } from '../practice/orders/order';
import { orders } from '../practice/services/orders';
import type { World } from '../practice/types';
import type { Road } from './harness';
import { follow } from './readings';
import { button, waysOf } from './ways';

export const refuse = 'Margin is short';

/** Until nothing is refused any more. */
export async function breakOff({ interactive }: PracticeBroker): Promise<void> {
  // Refusing comes before the cut, or the application could connect again at once and the count
  // would not stay at zero. The caller has to allow connections again.
  interactive.refusing = true;
  interactive.cut();
  await expect.poll(() => interactive.connections).toBe(0);
}

/**
 * Matches whole texts, so "Order placed" is left out while a longer text that merely begins so is
 * kept and has to be expected.
 */
const ON_THEIR_WAY =
  /^(Order request sent|Order placed|Pending|2 orders (sent|pending)|2 orders: .*|Bought .*)$/;

/** Beside that it is on its way, and what he has bought before. */
export async function followEnds(page: Page): Promise<() => Promise<string[]>> {
  const read = await follow(page, '.toast, .message .popup-body, .outcome h1');
  return async () => (await read()).filter((text) => !ON_THEIR_WAY.test(text));
}

interface Refusal {
  treatment: Treatment;
  isGap?: true;
  /** The trading service says that something has gone wrong with a conversion. */
  isLost?: true;
  /** It is an order of which so much trades. */
  part?: number;
  /**
   * The broker ends the order without being asked: before the tap where the way is about an order
   * that waits already, otherwise once the tap has made one.
   */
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

/** Everything that a client reads then. */
type Ends = Partial<
  Record<keyof ReturnType<typeof waysOf>, Partial<Record<keyof typeof REFUSALS, RegExp[]>>>
>;

/** What belongs to him, and what waits. */
function owned(world: World) {
  const { orders: all, positions } = orders(world).books(world.accounts[0]!);
  return {
    waiting: all.filter(isOpen).map(({ quantity, traded }) => [quantity, traded]),
    held: positions.all.reduce((sum, { netQuantity }) => sum + netQuantity, 0),
    products: [...new Set(positions.all.map(({ product }) => product))],
  };
}

/** Whatever comes with the answer is the same from a broker who writes no more than he must. */
const isWanted = (kind: string) => !inject('isSparing') || kind !== 'in the answer';

/** In a file with a broker of its own. */
export function refuseEach(road: Road, ends: Ends): void {
  const ways = waysOf(road);
  const screen = (page: Page, name: string) =>
    page.locator(`[data-screen="Main.${name}"] .screen:not([inert])`);
  const cases = Object.entries(ends).flatMap(([way, kinds]) =>
    Object.entries(kinds)
      .filter(([kind]) => isWanted(kind))
      .map(([kind, reads]) => [way, kind, reads] as const),
  );
  afterEach(() => {
    orders(road.broker.world).reset();
    road.broker.interactive.refusing = false;
  });

  test.each(cases)('What is refused of %s %s', async (way, kind, reads) => {
    const { world } = road.broker;
    const desk = orders(world);
    const {
      treatment,
      isGap,
      isLost,
      part = 0,
      isByItself,
    }: Refusal = REFUSALS[kind as keyof typeof REFUSALS];
    const { go, yes } = ways[way as keyof typeof ways];
    desk.books(world.accounts[0]!).positions.all.length = 0;
    const page = await road.logIn({ path: '/tests/pages/screens.html' });
    const hasOrder = way.endsWith('order');
    // Here the part trades before the baseline is taken, so it belongs to what must stay as it
    // was. On the other ways it trades after the tap.
    if (part && hasOrder) desk.treat({ fill: part });
    await go(page);
    await button(page, yes).last().waitFor();
    const before = owned(world);
    const read = await followEnds(page);
    if (isGap) await breakOff(road.broker);
    if (isByItself && hasOrder) desk.end(desk.orders[0]!, 'A.CANCEL');
    // Not earlier, or what the way itself sends to get here would be refused too.
    desk.treat(treatment, 2);
    if (isLost) road.broker.behave('ProcessCommRequest', { message: '250', answer: 'error', times: 1 });
    // Not awaited yet, since it is the tap that sends the request. Without a gap this is false,
    // and awaiting it passes at once.
    const arrives =
      isGap &&
      road.broker.receives('ProcessCommRequest', ({ fields }) => ['121', '250'].includes(fields['64']!));
    await button(page, yes).last().tap();
    await arrives;
    if (isByItself && !hasOrder) {
      await expect.poll(() => owned(world).waiting.length).toBe(1);
      desk.end(desk.orders[0]!, 'A.CANCEL');
    }
    // Ends the gap, after the request has reached the broker; connections allowed any sooner could
    // carry the news.
    road.broker.interactive.refusing = false;
    // the answers to two calls, and the broker's own news, come in any order; a heading may come before the reason, which
    // then stands below it
    const below = async () => (await page.locator('.outcome h1 + p').allInnerTexts()).join('\n').split('\n');
    // Sorted kinds need their expected texts in sorted order too: "Margin is short" stands before
    // "Order rejected", whichever came first. The other kinds are compared in the order of
    // reading.
    const all = async () => {
      if (kind !== 'in the answer') return isByItself ? (await read()).toSorted() : read();
      const reasons = (await below()).filter((line) => line === refuse);
      return [...new Set([...(await read()), ...reasons])].toSorted();
    };
    await expect.poll(all).toEqual(reads.map((text) => expect.stringMatching(text)));
    // A refusal leaves everything as it was, but for the part that traded: of 10 held, a part of 4
    // leaves 6. An order's own part is in the baseline already.
    const after = {
      ...before,
      ...(isByItself && { waiting: [] }),
      held: before.held - (hasOrder ? 0 : part),
    };
    expect(owned(world)).toEqual(after);
    const state = isByItself ? 'Cancelled' : part ? 'Part executed' : 'Pending';
    const [place, stands] = hasOrder ? ['MOrderBook', state] : ['NetPosition', `${after.held} · now`];
    await page.evaluate((name) => window.openScreen(`Main.${name}`), place);
    // With nothing held there is no position to wait for.
    if (after.held || hasOrder) await screen(page, place).getByText(stands).first().waitFor();
    road.takeErrors();
  });
}
