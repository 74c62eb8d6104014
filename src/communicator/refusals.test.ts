import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { acknowledgement } from '../../practice/orders/notifications';
import { orders } from '../../practice/services/orders';
import type { NamedNumbers } from '../../practice/types';
import type { Ending } from '../Common/attempt';
import { Global } from '../Common/Global';
import { fn_UpdateProductType } from '../Common/login/loginTerms';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { OrderResultCtrl, type OrderResultScope } from '../Controllers/order/ctrl_OrderResult';
import { showNotices } from '../start/noticesOnScreen';
import { tellAnswers } from '../Trading/known/answerWords';
import { holdWhileClosing } from '../Trading/known/holds';
import { followOrders } from '../Trading/known/missedNews';
import { NewsOfSeveral, OrderNews } from '../Trading/known/orderNews';
import { openChannel } from './fixture';
import { fn_OrderEntryRequest } from './orderRequest';

const channel = openChannel();
const desk = () => orders(channel.broker.world);
const { setTimeout: wait } = globalThis;
let now = Date.now();

beforeAll(() => {
  ScenaGlobal.Timeout = ((task: () => void, ms: number) =>
    setTimeout(task, ms)) as unknown as typeof ScenaGlobal.Timeout;
  followOrders();
  tellAnswers();
  showNotices();
});
beforeEach(() => {
  desk().reset();
  fn_UpdateProductType('INTRADAY:DELIVERY');
  vi.useFakeTimers({
    now,
    toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'performance', 'Date'],
  });
});
afterEach(() => {
  now = Date.now() + 1000;
  vi.useRealTimers();
});

/** Servers answer in real time. */
async function passes(ms: number, step = 20): Promise<void> {
  for (let passed = 0; passed < ms; passed += step) {
    vi.advanceTimersByTime(step);
    await new Promise((done) => wait(done, 1));
    for (let turn = 0; turn < 10; turn++) await new Promise((done) => setImmediate(done));
  }
}

const SHARES = ['ABCIND', 'OMEGABNK', 'XYZPOWER'];
const PLACES = ['on the result', 'over another screen', 'after "Close all"'] as const;
const NUMBERS = ['own', 'gateway', 'both', 'none'] as const;
const REFUSED_BY = ['answer', 'gateway', 'order management', 'exchange'] as const;

function requestOf(share: string, quantity: number, closes: boolean): fn_OrderEntryRequest {
  const { world } = channel.broker;
  const scrip = world.scrips.find((each) => each.segment === 1 && each.symbol === share)!;
  if (closes) desk().books(channel.session.account).positions.of(scrip, 'D').book('B', quantity, 100);
  const { token: TokenNo, symbol, series: Series, tick: PriceTick, locator: DecimalLocator } = scrip;
  return {
    ...new fn_OrderEntryRequest(),
    ...{ MarketSegID: 1, TokenNo, Symbol: symbol, Series, PriceTick, DecimalLocator, MarketLot: 1 },
    ...{ OrderSide: closes ? 'SELL' : 'BUY', Qty: quantity, Price: world.quote(scrip).last / 100 },
    ...{ OrderType: 1, Validity: 1, ProductType: 'D', ClientOrderNumber: ++Global.User.ClientOrderNumber },
  };
}
const deliver = (request: fn_OrderEntryRequest) =>
  new Promise<Ending>((ended) => Global.pubsub.publish('OEREQ', { ...request, ended }));

function openResult(news: NewsOfSeveral): OrderResultScope {
  const moves = new Map<string, (move: object) => void>();
  const scope = {
    on: (name: string, run: (move: object) => void) => void moves.set(name, run),
    after: (ms: number, run: () => void) => void setTimeout(run, ms),
    refresh: () => {},
  } as unknown as OrderResultScope;
  OrderResultCtrl(scope);
  moves.get('ScreenEnter')!({ params: { news, answer: '' } });
  return scope;
}

interface Case {
  place: (typeof PLACES)[number];
  refusedBy: (typeof REFUSED_BY)[number];
  numbers: NamedNumbers;
  refused: number;
  areAlike: boolean;
  told?: 'twice';
}

/** What the gateway refuses stands in no book, and its word names no scrip: there every case counts. */
const CASES: Case[] = PLACES.flatMap((place) => [
  ...NUMBERS.flatMap((numbers) =>
    [2, 3].flatMap((refused) =>
      [true, false].flatMap((areAlike): Case[] => [
        { place, refusedBy: 'gateway', numbers, refused, areAlike },
        { place, refusedBy: 'gateway', numbers, refused, areAlike, told: 'twice' },
      ]),
    ),
  ),
  ...NUMBERS.flatMap((numbers): Case[] => [
    { place, refusedBy: 'order management', numbers, refused: 3, areAlike: true, told: 'twice' },
    { place, refusedBy: 'exchange', numbers, refused: 2, areAlike: true, told: 'twice' },
  ]),
  { place, refusedBy: 'answer', numbers: 'both', refused: 2, areAlike: true },
]);

/** Refused orders are told in every way that a broker may choose: each is read once, by name, with its reason. */
test.each(CASES)(
  '$refused of three orders, refused by the $refusedBy: their news name $numbers, alike: $areAlike, told: $told, read $place',
  async ({ place, refusedBy, numbers, refused, areAlike, told }) => {
    const { broker, toasts } = channel;
    // a sparing one leaves out what others write as 0
    Object.assign(broker.world, { isSparing: refused === 3, numbersInNews: numbers });
    channel.logIn(true);
    await passes(400);
    const closes = place === 'after "Close all"';
    const requests = SHARES.map((share, at) => requestOf(share, 10 * (at + 1), closes));
    const reasons = requests.map((_, at) => (areAlike ? 'Server busy' : `Margin is short by ${at + 1}`));
    const all = new NewsOfSeveral();
    for (const [at, request] of requests.entries()) {
      const of = String(request.ClientOrderNumber);
      const by = refusedBy === 'order management' ? undefined : refusedBy;
      desk().treat(at < refused ? { of, refuse: reasons[at]!, refusedBy: by, told } : { of, fill: 'all' });
      if (place === 'on the result') all.add(new OrderNews(request));
      if (closes) void holdWhileClosing(request.Symbol, request, () => deliver(request));
      else void deliver(request);
    }
    const scope = place === 'on the result' ? openResult(all) : undefined;
    await passes(1000);
    await passes(30_000, 500);
    const lines = scope?.all?.lines.map((line, at) => `${SHARES[at]}: ${line}`) ?? [];
    all.end();
    const read = [...lines, ...toasts].filter(
      (text) =>
        !/Executed|^Bought|^Sold/.test(text) &&
        // whether the words of the service mean no, only the book knows
        !(refusedBy === 'answer' && /not in the order book/i.test(text)),
    );
    const about = SHARES.map((share) => read.filter((text) => text.includes(share)));
    expect(about).toEqual(
      reasons.map((reason, at) => (at < refused ? [expect.stringContaining(reason)] : [])),
    );
    // without numbers the same words may be one refusal: until the book tells which, he knows that there is one
    const isDoubtful = refusedBy === 'gateway' && numbers === 'none' && areAlike;
    expect(read.length - about.flat().length).toBe(isDoubtful ? 1 : 0);
  },
);

test.each(['gateway', 'answer'] as const)(
  'Two orders for one share that are refused by the %s in the same words are told apart by their prices',
  async (refusedBy) => {
    const { broker, toasts } = channel;
    Object.assign(broker.world, { isSparing: false, numbersInNews: 'both' });
    channel.logIn(true);
    await passes(400);
    for (const Price of [2400, 2390.5]) {
      desk().treat({ refuse: 'Server busy', refusedBy });
      void deliver({ ...requestOf('ABCIND', 10, false), Price });
      await passes(200);
    }
    await passes(10_000);
    const refused =
      refusedBy === 'gateway'
        ? 'Rejected: Buy 10 ABCIND at %. Server busy'
        : 'Buy 10 ABCIND at %: Server busy';
    expect(toasts).toEqual(['2,400.00', '2,390.50'].map((price) => refused.replace('%', price)));
  },
);

test('A refusal without numbers that comes once more says nothing of the order that has left meanwhile', async () => {
  const { broker, toasts } = channel;
  Object.assign(broker.world, { isSparing: true, numbersInNews: 'none' });
  channel.logIn(true);
  // both in one second
  await passes(400 + 1000 - (Date.now() % 1000));
  const send = (share: string, refuse: string, arrivesLateMs = 0) => {
    const request = requestOf(share, 10, false);
    desk().treat({ of: String(request.ClientOrderNumber), refuse, refusedBy: 'gateway', arrivesLateMs });
    void deliver(request);
  };
  send('ABCIND', 'Server busy');
  await passes(200);
  send('OMEGABNK', 'Margin is short', 2000);
  broker.push(acknowledgement({ 22: '1' }, '', 'Server busy'));
  await passes(3000);
  expect(toasts).toEqual([
    expect.stringMatching(/^Rejected: Buy 10 ABCIND at [\d,.]+\. Server busy$/),
    expect.stringMatching(/^Rejected: Buy 10 OMEGABNK at [\d,.]+\. Margin is short$/),
  ]);
});
