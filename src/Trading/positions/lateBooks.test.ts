import { expect, onTestFinished, test } from 'vitest';
import { placeOrder } from '../../../tests/orders';
import { turnClock } from '../../../tests/turnedClock';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { ordersNow } from '../known/ordersNow';
import { DAILY } from '../known/readPositions';
import { beside, books, desk, heldOf, openModel, pause, ROADS, scope, trade } from './fixture';
import { Held } from './held';

turnClock();

const SHARE = { segment: 1, symbol: 'ABCIND' };
const [BUY, SELL] = ['1', '2'];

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
    const { positions } = books();
    positions.all.length = 0;
    positions.of(desk.scrip(SHARE), 'M').book('B', 60, desk.broker.world.quote(desk.scrip(SHARE)).last);
    desk.hearNews();
    desk.books.lagMs = lagMs;
    // he has looked at his positions before
    await openModel();
    await pause(4000);
    await before?.(lagMs);
    beside.single = SHARE;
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
    const { positions } = books();
    positions.all.length = 0;
    positions.of(desk.scrip(SHARE), 'M').book('B', 60, desk.broker.world.quote(desk.scrip(SHARE)).last);
    desk.hearNews();
    desk.books.lagMs = lagMs;
    await openModel();
    await pause(4000);
    let note = '';
    ScenaGlobal.State.go = async (_screen, parameters) => {
      note = String((parameters as { note?: string }).note);
      return true;
    };
    beside.single = SHARE;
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
