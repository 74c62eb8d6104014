import { expect, onTestFinished, test } from 'vitest';
import { methods as services } from '../../../practice/services/netPosition';
import type { Call, Reply } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { turnClock } from '../../../tests/turnedClock';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { ordersNow } from '../known/ordersNow';
import { DAILY, EXPIRY, readPositions } from '../known/readPositions';
import { beside, books, connect, desk, heldOf, openModel, pause, ROADS, scope, trade } from './fixture';
import { Held } from './held';

turnClock();

const SHARE = { segment: 1, symbol: 'ABCIND' };
const [BUY, SELL] = ['1', '2'];

function hold(quantity: number, lagMs: number): void {
  const { positions } = books();
  const scrip = desk.scrip(SHARE);
  positions.all.length = 0;
  positions.of(scrip, 'M').book('B', quantity, desk.broker.world.quote(scrip).last);
  desk.hearNews();
  desk.books.lagMs = lagMs;
  beside.single = SHARE;
}

/** Another order of his trades at once. Its message comes so much later, if ever. */
async function order(side: string, quantity: number, toldLateMs = 0): Promise<void> {
  const { world } = desk.broker;
  const { push } = world;
  if (toldLateMs > 0)
    world.push = (...message) => {
      if (toldLateMs < Infinity) setTimeout(() => push(...message), toldLateMs);
    };
  desk.books.treat({ fill: 'all' });
  const sent = await placeOrder(world, desk.scrip(SHARE), { 11: side, 12: String(quantity), 368: 'M' });
  await expect.poll(() => sent.traded, { interval: 1 }).toBe(quantity);
  await pause(20);
  world.push = push;
}

interface Situation {
  before?: (lagMs: number) => Promise<unknown>;
  /** While he is asked. */
  meanwhile?: () => Promise<unknown>;
}

const SITUATIONS = {
  'a sale': { meanwhile: () => order(SELL, 20) },
  'a purchase and a sale of as many, where positions show the one': {
    async before(lagMs) {
      await order(BUY, 20);
      await pause(500);
      await order(SELL, 20);
      await Held.now(DAILY);
      await pause(Math.max(0, lagMs - 400));
    },
  },
  'a sale, 30 s after one that nobody told': {
    async before() {
      await order(SELL, 10, Infinity);
      await pause(30_000);
    },
    meanwhile: () => order(SELL, 20),
  },
  'a sale that is told 20 s later': {
    async before() {
      await order(SELL, 20, 20_000);
      await pause(19_500);
    },
    meanwhile: () => pause(800),
  },
  'a sale that only the book has told, and the next one': {
    async meanwhile() {
      await order(SELL, 10, Infinity);
      await ordersNow();
      await pause(3000);
      await order(SELL, 10);
    },
  },
} satisfies Record<string, Situation>;

const CONVERSION = 'conversion';
const WAYS: Record<string, () => Promise<unknown>> = {
  form: ROADS['form']!,
  bulk: ROADS['bulk']!,
  all: ROADS['all']!,
  async [CONVERSION]() {
    const model = await openModel();
    const form = (await model.Convert(model.NpsList[0]!))!;
    form.OnChangeQty('Net Quantity');
    await beside.meanwhile();
    await form.OnSubmit(scope());
  },
};

type Case = [way: string, situation: keyof typeof SITUATIONS, lagMs: number, answerMs: number];

const BOOKED = 'a sale that only the book has told, and the next one';
const names = Object.keys(SITUATIONS) as (keyof typeof SITUATIONS)[];
const cases: Case[] = [
  ...names
    .filter((name) => name !== BOOKED)
    .flatMap((name) => [300, 3000, 5000, 8000].map((lagMs): Case => [CONVERSION, name, lagMs, 0])),
  ...Object.keys(WAYS).flatMap((way): Case[] => [
    [way, BOOKED, 1000, 0],
    ...[2000, 4000, 12_000].map((answerMs): Case => [way, 'a sale', 1000, answerMs]),
  ]),
];

test.each(cases)(
  'By "%s" no more leaves than is open, beside %s: positions %i ms late, answers after %i',
  async (way, situation, lagMs, answerMs) => {
    const { before, meanwhile }: Situation = SITUATIONS[situation];
    hold(60, lagMs);
    // he has looked at his positions before
    await openModel();
    await pause(4000);
    await before?.(lagMs);
    beside.meanwhile = async () => {
      await meanwhile?.();
      if (answerMs) desk.broker.behave('*', { delay: answerMs });
    };
    onTestFinished(() => {
      beside.meanwhile = () => {};
    });
    await WAYS[way]!();
    await trade();
    await pause(lagMs + 300);
    const [rest, converted] = ['M', 'D'].map((product) => heldOf('ABCIND', product));
    expect(rest).toBeGreaterThanOrEqual(0);
    // who has read no answer in time may try again
    if (way !== CONVERSION && answerMs < 10_000) expect(rest).toBe(0);
    if (way === CONVERSION) expect(Math.min(rest!, converted!)).toBe(0);
  },
);

test.each([
  ['form', 20, 8000, 0, 'Only 40 of 60 were left to close.'],
  ['all', 20, 8000, 0, 'Only 40 of 60 were left to close.'],
  ['form', 60, 8000, 0, 'This position is closed already.'],
  ['all', 60, 8000, 0, 'This position is closed already.'],
  [CONVERSION, 20, 20_000, 0, 'Your positions do not show yet what you have traded. Try again in a moment.'],
  [CONVERSION, 20, 1000, 12_000, 'Your position could not be read.'],
])(
  'By "%s", beside a sale of %i that has ended, he reads what is so: positions %i ms late, answers after %i',
  async (way, quantity, lagMs, delay, words) => {
    hold(60, lagMs);
    await openModel();
    await pause(4000);
    let note = '';
    ScenaGlobal.State.go = async (_screen, parameters) => {
      note = String((parameters as { note?: string }).note);
      return true;
    };
    beside.meanwhile = async () => {
      await order(SELL, quantity);
      if (delay) desk.broker.behave('GetNetPositionCalyrApp', { delay });
    };
    onTestFinished(() => {
      beside.meanwhile = () => {};
    });
    await WAYS[way]!();
    expect([...desk.desk.alerts, note].join()).toContain(words);
  },
);

/** The portfolio shows no trade from now on. */
async function keepPortfolio(): Promise<void> {
  const answer = services['TradingJSONWCF.svc/GetNetPositionCalyrApp']!;
  let kept: Reply | undefined;
  desk.broker.behave('GetNetPositionCalyrApp', {
    answer: async (call: Call) => {
      if (call.fields['5023'] !== String(EXPIRY)) return answer(call);
      kept ??= await answer(call);
      return kept;
    },
  });
  await Held.now(EXPIRY);
}

async function lookAtBoth(): Promise<void> {
  await Held.now(DAILY);
  await Held.now(EXPIRY);
}

async function sellInTwoParts(): Promise<void> {
  const { world } = desk.broker;
  desk.books.treat({ fill: 10 });
  const sent = await placeOrder(world, desk.scrip(SHARE), { 11: SELL, 12: '20', 368: 'M' });
  await pause(600);
  sent.treatment = {};
  world.trade(sent.scrip, sent.price, 10);
  expect(sent.status).toBe('EXECUTED');
  await pause(600);
}

test.each<[string, () => Promise<unknown>, number]>([
  ['at once', () => order(SELL, 20), 0],
  ['in two parts, and he looks at his positions between them', () => sellInTwoParts().then(lookAtBoth), 0],
  ['at once, a minute ago', () => order(SELL, 20), 60_000],
])(
  'Who has sold a part closes all the rest, though his portfolio never shows what he has sold: %s',
  async (_, sell, sinceMs) => {
    hold(60, 1000);
    await keepPortfolio();
    await openModel();
    await pause(4000);
    await sell();
    await pause(1100);
    await lookAtBoth();
    await pause(sinceMs);
    await ROADS['form']!();
    await trade();
    await pause(1100);
    expect(heldOf('ABCIND', 'M')).toBe(0);
  },
);

test('Who opens his positions while he trades elsewhere sells no more than he holds', async () => {
  hold(100, 500);
  await order(BUY, 10, 1200);
  await pause(500);
  beside.meanwhile = async () => {
    await pause(800);
    await order(SELL, 20);
    // his positions show the first sale alone
    await pause(400);
    await order(SELL, 10);
    await pause(100);
  };
  onTestFinished(() => {
    beside.meanwhile = () => {};
  });
  await ROADS['form']!();
  await trade();
  await pause(600);
  expect(heldOf('ABCIND', 'M')).toBe(0);
});

test('Who closes from his portfolio sells no more than he holds, though other positions show his last sale already', async () => {
  hold(60, 1000);
  await keepPortfolio();
  await openModel();
  await pause(4000);
  await order(SELL, 20);
  await pause(1100);
  beside.type = EXPIRY;
  // another screen reads those of the day, and its answers come between the portfolio and the order book
  desk.broker.behave('GetOrderBookCalyrApp', { delay: 100 });
  const reading = setInterval(() => void readPositions(DAILY), 20);
  onTestFinished(() => {
    clearInterval(reading);
    beside.type = undefined;
  });
  await ROADS['form']!();
  await trade();
  await pause(1100);
  expect(heldOf('ABCIND', 'M')).toBe(0);
});

/** Each ends with a look at his portfolio, which lacks a sale that his positions of the day have shown. */
const LOOKS: Record<string, () => Promise<unknown>> = {
  async 'has what another order has bought, too'() {
    await order(SELL, 20, 1000);
    await readPositions(DAILY);
    await pause(5000);
    await order(BUY, 20, 1000);
    await readPositions(EXPIRY);
    await pause(1000);
  },
  async 'never shows it'() {
    await keepPortfolio();
    await order(SELL, 20, 1000);
    await readPositions(DAILY);
    await pause(5000);
    await readPositions(EXPIRY);
  },
  async 'has not shown it for a minute, nor another one that nobody told'() {
    await keepPortfolio();
    await order(SELL, 20);
    await order(SELL, 10, Infinity);
    await pause(5000);
    await readPositions(EXPIRY);
    await pause(60_000);
  },
};

test.each(Object.keys(LOOKS))(
  'Who has sold a part and looked at his portfolio closes all the rest, where it %s',
  async (look) => {
    hold(60, 0);
    connect();
    await openModel();
    await pause(10_000);
    await LOOKS[look]!();
    await ROADS['form']!();
    await trade();
    expect(heldOf('ABCIND', 'M')).toBe(0);
  },
);

test.each(['form', 'all'].flatMap((road) => ['told', 'not told'].map((news) => [road, news] as const)))(
  'Who closes by "%s" what a sale without a word has left sells it once, %s, though his positions are 7 s late',
  async (road, news) => {
    hold(60, 7000);
    connect();
    await openModel();
    await pause(10_000);
    const scrip = desk.scrip(SHARE);
    books().positions.of(scrip, 'M').book('S', 30, desk.broker.world.quote(scrip).last);
    await readPositions(DAILY);
    desk.books.treat({ fill: 'all', ...(news === 'not told' && { told: 'never' }) });
    await ROADS[road]!();
    await expect.poll(() => desk.books.orders[0]?.status, { interval: 2 }).toBe('EXECUTED');
    await pause(4000);
    await ROADS[road]!();
    await trade();
    await pause(7100);
    expect(heldOf('ABCIND', 'M')).toBe(0);
  },
);
