import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';
import type { Treatment } from '../../practice/orders/order';
import { seededRandom } from '../../practice/random';
import { orders } from '../../practice/services/orders';
import { type Behaviour, refusal } from '../../practice/types';
import { openRoad } from '../harness';
import { follow } from '../readings';
import { button, shown, waysOf } from '../ways';
import { MOODS } from './moods';
import type { Walked } from './walk.config';

/**
 * A client goes every way by which money or shares move, while the broker refuses and connections fail at once:
 * `WALK=ways npm run walk`, with the settings of the others. What he reads in the end is what the broker has done.
 */
const steps = Number(process.env['STEPS'] ?? 2000);
const lastMoment = Date.now() + Number(process.env['MINUTES'] ?? 24 * 60) * 60_000;
const [firstSeed, walkers] = [inject('firstSeed'), inject('walkers')];
const road = openRoad({ pace: 0 });

const REASON = 'Margin is short';
const REFUSALS: readonly Treatment[] = [
  {},
  { refusedBy: 'gateway' },
  { refusedBy: 'answer' },
  { told: 'twice' },
  { told: 'never' },
  { lateMs: 2500 },
].map((treatment) => ({ ...treatment, refuse: REASON }) as Treatment);
const LATE: readonly Treatment[] = [
  {},
  { lateMs: 2500 },
  { told: 'never' },
  { isSilent: true },
  { toldLateMs: 4000 },
];

/** Money has no desk: its services refuse by themselves, or their answer is lost. */
const MONEY: Readonly<Record<string, string | undefined>> = {
  'a withdrawal': 'SubmitFundWithdrawalRequest',
  'money for another product': 'SubmitFundAllocationProductRequest',
  'money for another periodicity': 'SubmitFundAllocationPeriodicityRequest',
  'a direct debit': 'TBABOBTransaction',
};
const ANSWERS: readonly Behaviour[] = [
  { answer: refusal(REASON) },
  { answer: refusal(REASON), delay: 2500 },
  { answer: 'lost' },
  { answer: 'repeated' },
  { answer: 'cut' },
  { answer: 'error' },
  { delay: 4000 },
];
/** What he taps on the page of his bank. */
const AT_BANK = ['Pay', 'Refuse', 'Refuse twice', 'Pay, and say nothing', 'Refuse, and say nothing'];

const NO = new RegExp(
  `${REASON}|rejected|refused|not in the order book|nothing was|not paid|not (sent|cancelled|changed|converted|moved|left)`,
  'i',
);
const OPEN = /not known|no answer|was the answer to|hasn't said/i;
/** What says neither. */
const NEITHER = /^(connected|order request sent|order placed|see the order book|your funds show)/i;

/** Who is logged in by himself goes on after his session has expired. */
const TROUBLES = MOODS.filter(({ name }) => !/market|session ends 7/.test(name));

const PATIENCE_MS = 80_000;
const walked: Walked = { seeds: [], steps: 0, seen: {}, faults: [] };
const count = (name: string) => {
  walked.seen[name] = (walked.seen[name] ?? 0) + 1;
};

/** All that a "yes" changes. What was refused changes nothing. */
function owned(): string {
  const { world } = road.broker;
  const books = orders(world).books(world.accounts[0]!);
  const stands = books.orders.filter(
    ({ status }) => !['OMS XMITTED', 'OMS REJECT', 'ORDER ERROR'].includes(status),
  );
  return JSON.stringify([
    stands.map(({ gatewayNumber, status, quantity, price, traded }) => [
      gatewayNumber,
      status,
      quantity,
      price,
      traded,
    ]),
    books.positions.all.map(({ product, netQuantity }) => [product, netQuantity]),
    books.withdrawals.map(({ paise, state }) => [paise, state]),
    [...books.setAside],
    books.ledger.length,
  ]);
}

/** What he believes after all that he has read. */
function believes(read: readonly string[]): 'yes' | 'no' | 'open' | 'nothing' {
  // a notice that gave way to a question comes once more
  const isNew = (text: string, at: number) => read.indexOf(text) === at;
  const said = read.filter((text, at) => isNew(text, at) && !NEITHER.test(text)).at(-1);
  if (!said) return 'nothing';
  return OPEN.test(said) ? 'open' : NO.test(said) ? 'no' : 'yes';
}

async function go(seed: number): Promise<void> {
  const random = seededRandom(seed);
  const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)]!;
  const { broker } = road;
  const { world } = broker;
  const desk = orders(world);
  desk.reset();
  desk.books(world.accounts[0]!).positions.all.length = 0;
  world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
  world.isSparing = random() < 0.3;
  world.numbersInNews = pick([undefined, undefined, 'own', 'gateway', 'both', 'none'] as const);
  const ways = Object.entries(waysOf(road)).filter(([name]) => name !== 'a plan');
  const [name, way] = pick(ways);
  const trail = [`${name}, sparing ${world.isSparing}, numbers ${world.numbersInNews}`];
  const page: Page = await road.logIn({ path: '/tests/pages/screens.html' });
  const context = page.context();
  let calm: (() => unknown) | undefined;
  try {
    const atBank = pick(AT_BANK);
    await way.go(page, atBank);
    if (name === 'a payment') await button(page, 'Bank account: •••• 5678').first().waitFor();
    await button(page, way.yes).last().waitFor();
    const before = owned();
    desk.lagMs = pick([0, 0, 2000]);
    const read = await follow(page);
    const treatment = pick(random() < 0.5 ? REFUSALS : LATE);
    const [method, behaviour] = [MONEY[name], pick(ANSWERS)];
    const isOfMoney = method !== undefined || name === 'a payment';
    const mood = random() < 0.6 ? pick(TROUBLES) : undefined;
    // the page of a bank has to come first
    const pause = name === 'a payment' ? 1000 : pick([0, 0, 100, 500]);
    const does = name === 'a payment' ? atBank : JSON.stringify(method ? behaviour : treatment);
    trail.push(`${does}, ${mood?.name ?? 'all is well'} after ${pause} ms`);
    if (method) broker.behave(method, { ...behaviour, times: 1 });
    else desk.treat(treatment, 2);
    if (pause === 0) calm = mood?.begin(broker, context);
    // a session that is renewed just then takes the question away
    const isSaid = await button(page, way.yes)
      .last()
      .tap()
      .then(
        () => true,
        () => false,
      );
    await page.waitForTimeout(pause);
    if (pause > 0) calm = mood?.begin(broker, context);
    await page.waitForTimeout(pick([500, 2000, 6000]));
    await calm?.();
    calm = undefined;
    await page.waitForTimeout(2000);
    // where a bank says nothing more, he closes its page
    for (const other of context.pages()) if (other !== page) await other.close();
    const end = Date.now() + PATIENCE_MS;
    let isRight = false;
    // news wait behind a message, and one question may lead to the next
    const next = button(page.locator('.message'), /^(OK|Yes)$/);
    while (!isRight && Date.now() < end) {
      await page.waitForTimeout(500);
      if (await next.isVisible()) await next.tap();
      const isDone = owned() !== before;
      // nobody tells him of what he has cancelled himself: he looks there, as he was told
      const isSeen =
        isDone && (await shown(page).locator('.chip', { hasText: 'Cancelled' }).first().isVisible());
      const believed = isSeen ? 'yes' : believes(await read());
      // the books know each order, and nobody what a bank has done
      isRight = isDone
        ? !['no', isOfMoney ? 'no' : 'open'].includes(believed)
        : !isSaid || ['no', 'open'].includes(believed);
    }
    const texts = await read();
    count(`${name}: ${owned() === before ? 'not done' : 'done'}, he reads ${believes(texts)}`);
    if (!isRight) throw new Error(`Before ${before}\nNow    ${owned()}\n  reads ${texts.join('\n  reads ')}`);
  } catch (error) {
    const told = `seed ${seed}: ${trail.join('\n')}\n${(error as Error).message}`;
    walked.faults.push(told);
    console.log(told);
    await road.picture(page, `ways-${seed}`).catch(() => {});
  }
  await calm?.();
  await context.close();
  broker.behaveWell();
  for (const session of [...world.sessions]) world.endSession(session);
  road.takeErrors();
}

test(`${steps} ways`, async ({ task }) => {
  task.meta.walked = walked;
  for (let seed = firstSeed; walked.steps < steps && Date.now() < lastMoment; seed += walkers) {
    walked.seeds.push(seed);
    walked.steps++;
    await go(seed);
  }
  Object.assign(road.broker.world, { isSparing: false, numbersInNews: undefined });
  task.meta.walked = walked;
  expect(walked.faults).toHaveLength(0);
});
