/*
 * Checks that what a client sends once is carried out once, even when its connection breaks and
 * the browser sends a copy. A table of ways describes how to reach each action, how to measure it
 * in the broker's books and what the client should read. The send function takes a way through one
 * or more kinds of trouble, and compares requests, notices and books. For each kind the page
 * arrives first, the books are measured next, and the trouble is set up last, right before the
 * tap.
 */
import type { Locator, Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import type { PracticeBroker } from '../practice/broker';
import { clients } from '../practice/clients';
import type { CopyTreatment } from '../practice/copies';
import type { Books } from '../practice/orders/books';
import { orders } from '../practice/services/orders';
import { methods as plans } from '../practice/services/plans';
import { dayMonthYear } from '../practice/time';
import { type Behaviour, type Call, type Fields, type Reply, refusal } from '../practice/types';
import type { Road, View } from './harness';
import { findScrip } from './orders';
import { follow } from './readings';
import { button, openRow, SHARE, shown, waysOf } from './ways';

/** What becomes of a request when its connection was used before: where it breaks, the browser sends a copy. */
const KINDS = {
  'he has it, and refuses the copy': { answer: 'repeated' },
  'he does not get the first one': { answer: 'cut' },
  'he has it, and answers the copy like the first': { answer: 'repeated', copies: 'answered' },
  'he says no': { answer: refusal('Not today') },
} satisfies Record<string, Behaviour & { copies?: CopyTreatment }>;
type Kind = keyof typeof KINDS;

/** What he reads from the question on, and can tap then. */
type End = [reads: (string | RegExp)[], next?: string];

/**
 * Describes one action. Either come returns the button that sends it, still untapped, or a
 * function that sends it; whatever it books on the way must be done by then, because the books are
 * measured right after it. Where again or refused is left out, a default takes its place.
 */
interface Way {
  client?: string;
  method: string;
  /** Leads to what sends it. */
  come: (page: Page) => Promise<Locator | (() => Promise<unknown>)>;
  /** How much of it stands in the broker's books, and how much each adds. */
  booked: (books: Books) => number;
  /**
   * This is the change expected from one sending, in the unit that booked counts, and it can be
   * negative.
   */
  each: number;
  /** Where nobody says what became of it, and where it is known. */
  unclear: End;
  done: End;
  /** Right after the unclear one. */
  again?: End;
  refused?: End;
  /** What he has refused once is told once more. */
  isToldAgain?: true;
}

/**
 * Each round takes the share at the position given by the number of holdings so far, so four
 * rounds of one client never meet a share that was let go before.
 */
const HELD = ['ABCIND', 'OMEGABNK', 'KAVERISTL', 'DELTACO'];
/** Leads to another story. */
const SELL = 'Confirm sell';
const ASKED = /^Pay ₹400.00 from Bank of Baroda •••• 2345\?$/;
const ASKED_AGAIN = /^It is not known yet whether your payment of ₹400.00 .* Pay ₹400.00 .* all the same\?$/;
const PAID = [/^Paid: Rs. 400.00 from Bank of Baroda/, /^Your funds show/];
const WITHDRAW = /^Withdraw ₹400.00 from Trading to HDFC Bank •••• 5678\?$/;

function waysTo(road: Road): Record<string, Way> {
  const ways = waysOf(road);
  // Walks the shared way up to its question and returns the confirming button without tapping it.
  const by = (name: keyof typeof ways) => async (page: Page) => {
    await ways[name].go(page);
    return button(page, ways[name].yes).last();
  };
  const share = () => findScrip(road.broker.world, SHARE);
  const booksOf = (userId: string) =>
    orders(road.broker.world).books(clients(road.broker.world).get(userId)!.account);

  // Calls the practice service directly instead of over the network, so the broker's list of
  // received requests stays as it was. The call carries just these four fields, despite its type,
  // and borrows the latest session, so somebody must be logged in. Of an answer such as
  // 'head*$*a*$*b' the rows a and b are returned.
  const askPlans = (method: string, fields: Fields): string[] => {
    const { world } = road.broker;
    const call = { text: '', fields, world, session: [...world.sessions].at(-1) } as Partial<Call> as Call;
    return (plans[`EQSIPJSONWCF.svc/${method}`]!(call) as Reply).ResponseString.split('*$*').slice(1);
  };
  // Counts the plans whose row contains the text. An empty text is contained in every row and so
  // counts them all.
  const plansWith = (text: string) =>
    askPlans('GetSystematicOrderBook', { 21024: '0', 21025: '3', 21017: '1' }).filter((row) =>
      row.includes(text),
    ).length;
  // Saves a plan directly at the service, opens the book of plans and unfolds its first row. As a
  // plan is added at every call, no round depends on what an earlier one did to its plan.
  async function openPlan(page: Page, tap: string): Promise<Locator> {
    // A day has 86,400,000 milliseconds, so the plan begins three days from the broker's now.
    const begins = dayMonthYear(road.broker.world.now() + 3 * 86_400_000);
    const terms = { 21001: '1', 21004: '1', 21005: '3', 21006: '0', 21007: '1', 21008: begins, 21009: '10' };
    askPlans('SaveEQSIPOrderDetails', { 1: 'NSEEQ', 7: share().token, ...terms });
    await page.evaluate(() => window.openScreen('Main.SystematicOrderBook'));
    const row = shown(page).locator('.scrip').first();
    await row.locator('.scrip-line').tap();
    return button(row, tap);
  }

  // Both directions share this part. For a release 10 shares are authorised first, before the
  // books are measured, so the release itself shows as minus 10. The holding of 100 is made once
  // and serves the later rounds.
  const atBank = (change: 'hold' | 'release') => ({
    async come(page: Page) {
      const books = booksOf('ASHA01');
      if (books.holdings.length === 0) books.hold(share(), 100);
      if (change === 'release') books.authorise(share().isin, 10);
      // The call in the page is started without handing back its promise; otherwise the evaluation
      // would wait for the bank's answer.
      return () => page.evaluate((asked) => void window.atBank(asked, '10'), change);
    },
    booked: ({ authorised }: Books) => authorised.get(share().isin) ?? 0,
  });

  return {
    'A direct debit': {
      method: 'TBABOBTransaction',
      come: by('a direct debit'),
      // The balance counts hundredths, so 400.00 rupees make a difference of 40000.
      booked: ({ balance }) => balance,
      each: 400_00,
      unclear: [
        [ASKED, 'Not known yet', /^No answer from the bank. .* Bank of Baroda · 400.00 · Success$/],
        'New transfer',
      ],
      again: [[ASKED_AGAIN, ...PAID], 'New transfer'],
      done: [[ASKED, ...PAID], 'New transfer'],
      refused: [[ASKED, 'Nothing was paid', 'Not today'], 'Back'],
    },
    'A withdrawal': {
      method: 'SubmitFundWithdrawalRequest',
      come: by('a withdrawal'),
      booked: ({ withdrawals }) => withdrawals.length,
      each: 1,
      unclear: [
        [WITHDRAW, /^No answer came: .* Your requests of today:.* 400.00 · HDFC Bank · PENDING$/],
        'OK',
      ],
      done: [[WITHDRAW, /^Your withdrawal of Rs. 400.00 is on its way/]],
      refused: [[WITHDRAW, 'Not today'], 'OK'],
    },
    'Money for another product': {
      method: 'SubmitFundAllocationProductRequest',
      come: by('money for another product'),
      booked: ({ setAside }) => setAside.get('IPO') ?? 0,
      each: 400_00,
      unclear: [['Your balances show that it was moved: ₹400.00 from Trading to IPO.']],
      done: [['Rs. 400.00 moved from Trading to IPO.']],
    },
    'Money for another periodicity': {
      method: 'SubmitFundAllocationPeriodicityRequest',
      come: by('money for another periodicity'),
      booked: ({ setAside }) => setAside.get('Monthly') ?? 0,
      each: 400_00,
      unclear: [['Your balances show that it was moved: ₹400.00 from Daily to Monthly.']],
      done: [['Rs. 400.00 moved from Daily to Monthly.']],
    },
    'A plan': {
      method: 'SaveEQSIPOrderDetails',
      come: by('a plan'),
      booked: () => plansWith(''),
      each: 1,
      unclear: [['Plan saved', 'Your plan was saved.'], 'Go to your plans'],
      done: [['Plan saved', /^Your plan P\d+ was saved.$/], 'Go to your plans'],
    },
    'A changed plan': {
      method: 'SaveEQSIPOrderDetails',
      // The plan to be changed is saved on the way, before counting starts. What the change itself
      // adds is a row with 12 installments, so those rows are counted and not the plans.
      async come(page) {
        await (await openPlan(page, 'Modify')).tap();
        await page.getByRole('textbox', { name: 'Installments' }).fill('12');
        await button(page, 'Submit').tap();
        return button(page, 'Confirm');
      },
      booked: () => plansWith('|12|'),
      each: 1,
      unclear: [['Plan saved', 'Your plan was saved.'], 'Go to your plans'],
      done: [['Plan saved', /^Your plan P\d+ was changed.$/], 'Go to your plans'],
    },
    'A stopped plan': {
      method: 'ModifyOrderStatus',
      come: (page) => openPlan(page, 'Stop'),
      booked: () => plansWith('|Stopped|'),
      each: 1,
      unclear: [[/^No answer came: it is not known yet whether your plan was stopped\./], 'OK'],
      done: [[]],
    },
    'A converted position': {
      method: 'ProcessCommRequest',
      // Positions are emptied at the start of each round and the order trades at once, so there is
      // a fresh position to convert and no converted one left from before.
      come(page) {
        booksOf('ASHA01').positions.all.length = 0;
        orders(road.broker.world).treat({ isInstant: true });
        return by('a converted position')(page);
      },
      // Before the conversion there is no position of product D, which counts as 0; afterwards it
      // holds 75. After a refusal it stays 0.
      booked: ({ positions }) => positions.all.find(({ product }) => product === 'D')?.netQuantity ?? 0,
      each: 75,
      unclear: [[/^Position Converted/], 'OK'],
      done: [[/^Position Converted/], 'OK'],
      refused: [[/^"Not today" was the answer/, /^Position not converted: .*: Not today$/], 'OK'],
    },
    'The hold of a sale': {
      client: 'HOLD10',
      method: 'ProcessDPHoldRequest',
      // Asks for 10 more than is authorised already, so that each round needs a new hold of 10.
      // The first round sells 10; when that hold stands unused, the second sells 20. Ten shares
      // are added to the holding each time to keep pace.
      async come(page) {
        const books = booksOf('HOLD10');
        books.hold(share(), 10);
        // what is held for a sale that he did not confirm goes with the next one
        const held = books.authorised.get(share().isin) ?? 0;
        await openRow(page, 'Watch lists', 'ABCIND', 'Sell');
        await shown(page)
          .getByLabel('Quantity', { exact: true })
          .fill(String(held + 10));
        return button(shown(page).locator('.order-submit'), /^Sell/);
      },
      booked: ({ authorised }) => authorised.get(share().isin) ?? 0,
      each: 10,
      unclear: [[], SELL],
      done: [[], SELL],
    },
    "The yes of a client's depository": {
      client: 'CDSL08',
      method: 'UpdateEDISDPHolding',
      // what he has let go needs no other yes
      async come(page) {
        // With nothing held yet the first round takes ABCIND, and with one holding the next takes
        // OMEGABNK.
        const books = booksOf('CDSL08');
        const symbol = HELD[books.holdings.length]!;
        books.hold(findScrip(road.broker.world, { segment: 1, symbol }), 40, { place: 'CDSL' });
        await openRow(page, 'Watch lists', symbol, 'Sell');
        await shown(page).getByLabel('Quantity', { exact: true }).fill('10');
        await button(shown(page).locator('.order-submit'), /^Sell/).tap();
        // Waiting for the new page begins before the tap that opens it, or its opening could be
        // missed.
        const opened = page.context().waitForEvent('page');
        await button(page, 'Authenticate 1').tap();
        const yes = button(await opened, 'Authorise');
        // The yes is given on the depository's page and not on the client's, so a function is
        // returned for it.
        return () => yes.click();
      },
      // The whole holding of 40 is authorised although 10 are to be sold. The sum runs over all
      // shares, because each round lets go of a different one.
      booked: ({ authorised }) => [...authorised.values()].reduce((sum, quantity) => sum + quantity, 0),
      each: 40,
      unclear: [[], SELL],
      done: [[], SELL],
      refused: [[], SELL],
      isToldAgain: true,
    },
    'A hold at a bank': {
      ...atBank('hold'),
      method: 'ProcessDPHoldRequest',
      each: 10,
      unclear: [['No answer came: it is not known whether your shares are held.'], 'OK'],
      done: [[]],
    },
    'A release at a bank': {
      ...atBank('release'),
      method: 'ProcessDPReleaseRequest',
      each: -10,
      unclear: [['No answer came: it is not known whether your shares are released.'], 'OK'],
      done: [[]],
    },
  };
}

/**
 * Picks what the client should read for a kind of trouble. When the first request never arrived,
 * the copy does the work, so the ending is the normal one unless a way says otherwise. A refusal
 * is told as 'Not today' with an OK unless a way has its own words.
 */
const endOf = ({ unclear, done, again = done, refused = [['Not today'], 'OK'] }: Way, kind: Kind): End =>
  ({
    'he has it, and refuses the copy': unclear,
    'he does not get the first one': again,
    'he has it, and answers the copy like the first': done,
    'he says no': refused,
  })[kind];

/** On a new connection a request has no copy. */
export const openConnection = (page: Page, { address }: PracticeBroker) =>
  page.evaluate(async (url) => {
    // The answer is read to its end so that the connection is free again and the next request can
    // travel on it. Without a used connection there would be no copy to test.
    await (await fetch(url, { credentials: 'omit', method: 'POST', body: '{}' })).text();
  }, `${address}/TessvalJSONWCF.svc/GetAppsMenu`);

/** Nothing moves twice, and the client reads what has moved. In a file with a broker of its own. */
export function sendTwice(road: Road): void {
  const kinds = Object.keys(KINDS) as Kind[];
  afterEach(() => orders(road.broker.world).reset());
  // One test takes a way through all the kinds in turn on the same page, so the books and the
  // notices pile up, and each round compares with its own beginning.
  test.each(Object.entries(waysTo(road)))('%s reaches the broker once', (_, way) =>
    send(road, way, kinds, { path: '/tests/pages/screens.html' }),
  );
}

/** The same where the services stand on another host. */
export function sendTwiceFromAfar(road: Road, view: () => View): void {
  const ways = waysTo(road);
  const names = [
    'A direct debit',
    'A withdrawal',
    'Money for another product',
    'A plan',
    'The hold of a sale',
  ];
  const kinds: Kind[] = ['he has it, and refuses the copy', 'he has it, and answers the copy like the first'];
  afterEach(() => orders(road.broker.world).reset());
  // Five ways with two kinds each make ten tests, and each logs in anew. The view is asked for
  // inside the test, so it need not be known while the tests are being listed.
  test.each(names.flatMap((name) => kinds.map((kind) => [name, kind] as const)))(
    '%s reaches the broker once: %s',
    (name, kind) => send(road, ways[name]!, [kind], view()),
  );
}

/**
 * Runs one way through the given kinds. Every comparison carries the kind along, so that a failure
 * says which round it was.
 */
async function send(road: Road, way: Way, kinds: readonly Kind[], view: View): Promise<void> {
  const { world } = road.broker;
  const { account } = clients(world).get(way.client ?? 'ASHA01')!;
  const books = orders(world).books(account);
  books.clear();
  // Puts 10,000.00 rupees on the account, enough for what the ways pay out or move in all rounds.
  books.post('Payment from HDFC Bank', 10_000_00);
  const page = await road.logIn({ ...view, fresh: true }, account);
  const read = await follow(page);
  for (const kind of kinds) {
    const [reads, next] = endOf(way, kind);
    const { answer, copies = 'refused' }: Behaviour & { copies?: CopyTreatment } = KINDS[kind];
    const isRefused = typeof answer === 'object';
    // From the second round on the page returns to the main screen first, so that each way starts
    // outside the screen where the last one ended.
    if (kind !== kinds[0]) await page.evaluate(() => window.openScreen('Main.MarketMain'));
    // The notices read so far are counted before the way begins, and the comparison later leaves
    // them out.
    const known = (await read()).length;
    const sends = await way.come(page);
    if (typeof sends !== 'function') await sends.waitFor();
    // Measured after come, since that may itself add plans, positions or holdings that are not
    // part of what is tested.
    const before = way.booked(books);
    road.broker.copies.treat(copies);
    // This goes directly before the tap. Other traffic in between could take the connection, and
    // the request might then travel on a new one without any copy.
    await openConnection(page, road.broker);
    road.broker.forget();
    const takesBack = road.broker.behave(way.method, { answer, times: 1 });
    await (typeof sends === 'function' ? sends() : sends.tap());

    // A broken request reaches the broker's list twice, as the first and as its copy, while a
    // refusal is an ordinary answer and comes once.
    await expect
      .poll(() => [kind, road.broker.received(way.method).length])
      .toEqual([kind, isRefused ? 1 : 2]);
    takesBack();
    // Plain texts must match in full, and patterns need to match somewhere unless they are
    // anchored.
    const all = reads.map((text) => (typeof text === 'string' ? text : expect.stringMatching(text)));
    const now = async () => [kind, ...(await read()).slice(known)];
    await expect.poll(now).toEqual([kind, ...all]);
    // Screens that are being left are inert but still there, so a button of the same name is taken
    // only outside of them, and the last one if several remain.
    const onward = next && button(page, next).and(page.locator(':not([inert] *)')).last();
    // The confirmation of a sale is awaited but not tapped, because it would place an order and
    // change the books beyond the hold.
    if (onward) await (next === SELL ? onward.waitFor() : onward.tap());
    // A refusal leaves the books as they were, unless the way is told once more and then goes
    // through. A direct debit that started from 1,000,000 must end at 1,040,000, however often its
    // request arrived.
    expect([kind, way.booked(books) - before]).toEqual([kind, isRefused && !way.isToldAgain ? 0 : way.each]);
    // Read again after the last tap, so that a further notice, or one told twice, is caught as
    // well.
    expect(await now()).toEqual([kind, ...all]);
  }
  road.takeErrors();
}
