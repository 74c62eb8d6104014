/*
 * Asks for money in several ways, has each request refused, and checks that the account ends as it
 * began: 1,000 rupees, all available, nothing set aside and no withdrawal pending. Two tables, one
 * for requests to the broker and one for payments through a bank's page, are joined into one list
 * of cases for a single test. A broker's refusal is arranged before the last tap, or done in the
 * books after it; a bank's is chosen on the way to that tap.
 */
import { afterEach, expect, test } from 'vitest';
import type { Books } from '../../practice/orders/books';
import { orders } from '../../practice/services/orders';
import { type Behaviour, refusal } from '../../practice/types';
import { openRoad } from '../harness';
import { follow } from '../readings';
import { button, waysOf } from '../ways';

/** However money is refused: the broker's books, what their client has read, and his balances say the same. */

const road = openRoad();
const books = () => {
  const { world } = road.broker;
  return orders(world).books(world.accounts[0]!);
};
const ways = waysOf(road);

// The desk outlives a single case, so what one case has booked is removed before the next.
afterEach(() => orders(road.broker.world).reset());

const answer = refusal('Not today');

/** What the broker does with a request, and what of it by himself later. */
const KINDS: Record<string, Behaviour & { later?: (books: Books) => void }> = {
  'in the answer': { answer },
  late: { answer, delay: 2500 },
  'and the answer is lost': { answer: 'cut' },
  'by the broker himself': { later: (books) => books.cancel(books.withdrawals[0]!) },
};

/**
 * The request that each way sends. A payment through a bank has no entry, so the test neither sets
 * a behaviour nor counts requests for it.
 */
const METHODS = {
  'a withdrawal': 'SubmitFundWithdrawalRequest',
  'money for another product': 'SubmitFundAllocationProductRequest',
  'a direct debit': 'TBABOBTransaction',
} as const;

/**
 * A withdrawal that the broker cancels himself reads as accepted here, because he cancels it only
 * after this text has been seen.
 */
const ENDS: [way: keyof typeof METHODS, kind: string, reads: (string | RegExp)[]][] = [
  ['a withdrawal', 'in the answer', ['Not today']],
  ['a withdrawal', 'late', ['Not today']],
  [
    'a withdrawal',
    'and the answer is lost',
    [
      /^No answer came: .* The broker has no request of today yet\. Look again before you withdraw once more\.$/,
    ],
  ],
  ['a withdrawal', 'by the broker himself', [/^Your withdrawal of Rs. 400.00 is on its way/]],
  ['money for another product', 'in the answer', ['Not today']],
  ['money for another product', 'late', ['Not today']],
  [
    'money for another product',
    'and the answer is lost',
    [/^No answer came: .* Trading ₹1,000.00, IPO ₹0.00/],
  ],
  ['a direct debit', 'in the answer', ['Nothing was paid', 'Not today']],
  ['a direct debit', 'late', ['Nothing was paid', 'Not today']],
  ['a direct debit', 'and the answer is lost', ['Not known yet', /^No answer from the bank. .* no payment/]],
];

/** What a bank says on its page. */
const BANKS: [kind: string, says: string, reads: (string | RegExp)[]][] = [
  ['in the answer', 'Refuse', ['Failed: your bank has not paid', /^Your funds show/]],
  ['twice', 'Refuse twice', ['Failed: your bank has not paid', /^Your funds show/]],
  ['late', 'Decide later', ['Pending: your bank has not decided yet', /^Your funds show/]],
  [
    'only in the book',
    'Refuse, and say nothing',
    ['Not known yet', /Payment from HDFC Bank · 400.00 · Failure/],
  ],
];

/**
 * Where says is set, the bank's page decides and kind is no more than a name for the case.
 */
interface Case {
  way: keyof typeof ways;
  kind: string;
  says?: string;
  reads: (string | RegExp)[];
}
const CASES: Case[] = [
  ...ENDS.map(([way, kind, reads]) => ({ way, kind, reads })),
  ...BANKS.map(([kind, says, reads]) => ({ way: 'a payment' as const, kind, says, reads })),
];

test.each(CASES)('What is refused of $way $kind', async ({ way, kind, says, reads }) => {
  // Cleared first, then paid in, as the other order would wipe the payment. Amounts are in paise:
  // 1_000_00 is shown as ₹1,000.00.
  books().clear();
  books().post('Payment from HDFC Bank', 1_000_00);
  const page = await road.logIn({ path: '/tests/pages/screens.html', fresh: true });
  const { go, yes } = ways[way];
  await go(page, says!);
  // before that a tap pays nothing
  if (says) await button(page, 'Bank account: •••• 5678').first().waitFor();
  await button(page, yes).last().waitFor();
  // Must be following before the tap, or an answer that comes at once could be missed.
  const read = await follow(page);
  const method = METHODS[way as keyof typeof METHODS];
  // A bank's kinds, such as "twice", have no entry in KINDS, and taking undefined apart would
  // throw; hence the empty object whenever says is set.
  const { later, ...behaviour } = says ? {} : KINDS[kind]!;
  if (method && behaviour.answer) road.broker.behave(method, behaviour);
  await button(page, yes).last().tap();
  await expect
    .poll(read)
    .toEqual(reads.map((text) => (typeof text === 'string' ? text : expect.stringMatching(text))));
  // By now the text has been read, so the withdrawal is booked and withdrawals[0] is there to be
  // cancelled.
  later?.(books());
  // One request and no more: even after a lost answer the app must not send it again by itself.
  if (method) expect(road.broker.received(method)).toHaveLength(1);

  const { balance, available, setAside, withdrawals } = books();
  const waiting = withdrawals.filter(({ state }) => state === 'PENDING');
  // A cancelled withdrawal may stay in the list, so only those still PENDING count.
  expect([balance, available, [...setAside], waiting]).toEqual([1_000_00, 1_000_00, [], []]);
  await page.evaluate(() => window.openScreen('Main.FundsView'));
  await page.locator('[data-screen="Main.FundsView"] .summary').getByText('₹1,000.00').waitFor();
  // he has read no more since
  expect(await read()).toHaveLength(reads.length);
  road.takeErrors();
});
