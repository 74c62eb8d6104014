import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Treatment } from '../../../practice/orders/order';
import type { Scrip } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { turnClock } from '../../../tests/turnedClock';
import { Attempt } from '../../Common/attempt';
import { Global } from '../../Common/Global';
import { fn_UpdateProductType } from '../../Common/login/loginTerms';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { CONVERSION_ENDED } from '../../communicator/messageCodes';
import { ResponseStore } from '../../communicator/responseStore';
import type { DeliveryScope } from '../../DPGateway/delivery';
import { ReleasedShares } from '../../DPGateway/releasedShares';
import { convertPosition } from '../books/conversion';
import { LATEST_MS } from '../known/absentOrders';
import { LONGEST_WAIT_MS } from '../known/holds';
import { GetProductTypeValue } from '../known/orderCodes';
import { canConvert, withLegs } from '../known/orderRecord';
import { ordersNow } from '../known/ordersNow';
import { DAILY } from '../known/readPositions';
import { LAG_MS } from '../known/tradeNews';
import { openOrderDesk } from '../order/fixture';
import { SquareOffAll } from './closeAll';
import type { QuantityKind } from './conversion';
import { fn_NetPosModel } from './netPositions';

turnClock();

const desk = openOrderDesk();
const scope = () => ScenaGlobal.RootScope.child() as unknown as DeliveryScope;
const NIFTY = { segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' };
const SHARE = { segment: 1, symbol: 'ABCIND' };
const SAME_SHARE = { segment: 3, symbol: 'ABCIND' };

const books = () => desk.books.books(desk.broker.world.accounts[0]!);
const pause = (ms: number) => new Promise((end) => setTimeout(end, ms));
const last = (scrip: Scrip) => desk.broker.world.quote(scrip).last;
const heldIn = (product: string, wanted: Partial<Scrip> = NIFTY) =>
  books().positions.of(desk.scrip(wanted), product).netQuantity;

function trade(wanted: Partial<Scrip>, bought: number, sold = 0, product = 'M'): void {
  const scrip = desk.scrip(wanted);
  const position = books().positions.of(scrip, product);
  if (bought) position.book('B', bought, last(scrip));
  if (sold) position.book('S', sold, last(scrip));
}

async function sell(wanted: Partial<Scrip>, quantity: number, product = 'M'): Promise<() => void> {
  const scrip = desk.scrip(wanted);
  const target = last(scrip) + 20 * scrip.tick;
  await placeOrder(desk.broker.world, scrip, {
    11: '2',
    12: String(quantity),
    14: String(target),
    368: product,
  });
  return () => desk.broker.world.trade(scrip, target, 1000);
}

/** As the broker has them. */
const conversions = () =>
  desk.broker
    .received('ProcessCommRequest')
    .map(({ fields }) => fields)
    .filter(({ 64: code }) => code === '250');

/** What the client was asked, and his answer. */
let asked: string[] = [];
let answer: (times: number) => boolean | Promise<boolean>;
beforeEach(() => {
  books().positions.all.length = 0;
  asked = [];
  answer = () => true;
  const { showConfirm } = Global.Popup;
  onTestFinished(() => {
    Global.Popup.showConfirm = showConfirm;
  });
  Global.Popup.showConfirm = (_title, text, yes, no) => {
    asked.push(String(text));
    void Promise.resolve(answer(asked.length)).then((isWanted) => (isWanted ? yes : no)?.());
    return undefined as never;
  };
});

// conversions are told for half a minute, and to nobody else
afterEach(() => {
  desk.broker.world.accounts[0]!.groupId += '+';
});

async function openPositions(): Promise<fn_NetPosModel> {
  const model = new fn_NetPosModel(ScenaGlobal.RootScope.child());
  onTestFinished(() => model.DestroyView());
  await model.Load();
  return model;
}

async function openForm(kind: QuantityKind, wanted: Partial<Scrip> = NIFTY, product = 'M') {
  const model = await openPositions();
  model.OnNetPositionFilterChange('ALL');
  const position = model.NpsList.find(
    ({ ScripDetail, SegmentId, Product_Type }) =>
      ScripDetail.Symbol === wanted.symbol &&
      SegmentId === wanted.segment &&
      GetProductTypeValue(Product_Type) === product,
  );
  const form = (await model.Convert(position!))!;
  form.OnChangeQty(kind);
  return form;
}

const OPEN = [300, 150] as const;
const CLOSED = [150, 150] as const;
const convertAll = async (kind: QuantityKind) => (await openForm(kind)).OnSubmit(scope());

test.each<[QuantityKind, readonly [bought: number, sold: number], string, [M: number, D: number]]>([
  ['Net Quantity', OPEN, '', [0, 150]],
  ['Buy Quantity', OPEN, 'are short 150 of NIFTY* in Intraday and hold 300 in Carry forward', [-150, 300]],
  ['Sell Quantity', OPEN, 'hold 300 of NIFTY* in Intraday and are short 150 in Carry forward', [300, -150]],
  ['Buy Quantity', CLOSED, 'are short 150 of NIFTY* in Intraday and hold 150 in Carry forward', [-150, 150]],
  ['Buy Quantity', [150, 0], '', [0, 150]],
])(
  'Who converts the "%s" of %j reads before his "Yes" what both products hold',
  async (kind, held, read, then) => {
    trade(NIFTY, ...held);
    answer = () => false;
    await convertAll(kind);
    const question = read && `After this you ${read}. Convert all the same?`;
    expect(asked.join().replace(/ \d\d [A-Z]{3}'\d\d on NSE/, '*')).toBe(question);
    // he knows his own "No"
    expect(desk.desk.alerts).toEqual([]);
    answer = () => true;
    if (read) await convertAll(kind);
    await expect.poll(() => [heldIn('M'), heldIn('D')], { interval: 5 }).toEqual(then);
  },
);

test.each<QuantityKind>(['Net Quantity', 'Buy Quantity'])(
  'Who converts the "%s" reads of the order that would open a new position',
  async (kind) => {
    trade(NIFTY, 150);
    await sell(NIFTY, 150);
    answer = () => false;
    await convertAll(kind);
    expect(asked.join()).toMatch(
      /^An order for 150 of NIFTY .* on NSE stays: cancel it, or a new position opens when it trades\. Convert all the same\?$/,
    );
    expect(heldIn('M')).toBe(150);
  },
);

test.each([false, true])(
  'What is converted under a number of another exchange is recorded where it lies, joined: %s',
  async (isJoined) => {
    const [given, sold] = [SHARE, SAME_SHARE].map((wanted) => desk.scrip(wanted));
    const word = {
      eDISReqId: 'N1',
      sDepository: 'NSDL',
      sDPId: '',
      nTotalAvailableQty: 10,
      nApprovedFreeQty: 10,
    };
    const place = { sISINCode: given!.isin, sMktsegId: given!.segment, sToken: given!.token };
    ReleasedShares.ofClient().block({ ...word, ...place });
    books().authorise(given!.isin, 10);
    Global.User.UserPOA = false;
    trade(SAME_SHARE, 0, 10);
    const joined = async () => {
      const model = await openPositions();
      return (await model.Convert(model.NpsList.find(({ IsCombined }) => IsCombined)!))!;
    };
    await (isJoined ? await joined() : await openForm('Net Quantity', SAME_SHARE)).OnSubmit(scope());
    const { text } = await desk.broker.receives('InsertEDISReqResponse');
    expect(JSON.parse(text)).toMatchObject({ eDISReqId: 'N1', sMktsegId: 3, sToken: String(sold!.token) });
  },
);

test('Who converts what he has sold into a product in which he has bought reads of the order that waits there', async () => {
  trade(NIFTY, 0, 150);
  trade(NIFTY, 150, 0, 'D');
  await sell(NIFTY, 75, 'D');
  answer = () => false;
  await convertAll('Net Quantity');
  expect(asked.join()).toMatch(
    /^An order for 75 of NIFTY .* on NSE stays: cancel it, or a new position opens/,
  );
});

test.each<[string, typeof answer, string[], Treatment?]>([
  ['No', () => false, ['D', 'MF']],
  ['Yes', () => true, ['D', 'MF', 'D']],
  ['Yes, once it was made', () => pause(20_000).then(() => true), ['D', 'MF']],
  // he has read that it was not converted
  [
    'No, where the service answers in words of its own',
    () => false,
    ['D', 'MF'],
    { says: 'With the dealer' },
  ],
])(
  'While a busy gateway has his conversion he is asked before the same one leaves again, and before no other; he says "%s"',
  async (_, reply, sent, treatment) => {
    desk.hearNews();
    trade(SHARE, 60);
    const convert = async (product: string) => {
      const form = await openForm('Net Quantity', SHARE);
      form.ModifiedQuantity = '20';
      form.SelToProd = form.ToProduct.find(({ ProductTypeID }) => ProductTypeID === product);
      await form.OnSubmit(scope());
    };
    answer = reply;
    desk.books.treat({ lateMs: 25_000, ...treatment });
    for (const product of ['D', 'MF']) await convert(product);
    await desk.logIn(desk.broker.world.accounts[0]!);
    await convert('D');
    expect(conversions().map(({ 368: product }) => product)).toEqual(sent);
    expect(asked).toEqual([
      'It is not known yet whether 20 of it were converted before. Convert all the same?',
    ]);
  },
);

test('Of a bracket order whose conversion a busy gateway has he is asked before it leaves again', async () => {
  const scrip = desk.scrip(SHARE);
  const near = (factor: number) => String(Math.round((last(scrip) * factor) / 100) * 100);
  desk.books.treat({ fill: 'all' });
  await placeOrder(desk.broker.world, scrip, {
    368: 'B',
    491: '0',
    498: '4',
    492: near(0.9),
    493: near(1.1),
  });
  const row = async () => withLegs((await ordersNow()) ?? []).find(canConvert);
  await expect.poll(row, { interval: 5 }).toBeDefined();
  desk.books.treat({ lateMs: 25_000 });
  const convert = async () => convertPosition((await row())!, scope());
  await convert();
  await pause(LONGEST_WAIT_MS);
  for (const again of [false, true]) {
    asked = [];
    answer = (times) => times < 2 || again;
    await convert();
    expect(asked).toEqual([
      expect.stringMatching(/^Convert Position option/),
      expect.stringMatching(/^It is not known yet whether your last conversion .* Convert Position option/),
    ]);
    expect(conversions()).toHaveLength(again ? 2 : 1);
  }
});

test('An order that closes what stays on the other exchange opens nothing', async () => {
  trade(SHARE, 60);
  trade(SAME_SHARE, 40);
  await sell(SAME_SHARE, 40);
  await (await openForm('Net Quantity', SHARE)).OnSubmit(scope());
  expect(asked).toEqual([]);
  expect(desk.desk.alerts).toEqual([]);
});

test('What one exchange has converted is awaited, though nothing has left for the other one', async () => {
  desk.hearNews();
  trade(SHARE, 60);
  trade(SAME_SHARE, 40);
  const model = await openPositions();
  const position = model.NpsList.find(({ IsCombined, Net_Qty }) => IsCombined && Net_Qty === 100);
  const form = await model.Convert(position!);
  const deliver = Global.pubsub.deliver.bind(Global.pubsub);
  let sent = 0;
  vi.spyOn(Global.pubsub, 'deliver').mockImplementation((topic, request) =>
    topic === 'POSCONVREQ' && sent++ === 0 ? false : deliver(topic, request),
  );
  onTestFinished(() => void vi.restoreAllMocks());
  desk.books.treat({ lateMs: 400 });
  await form!.OnSubmit(scope());
  expect([heldIn('D', SHARE), heldIn('D', SAME_SHARE)]).toEqual([0, 40]);
  expect(desk.desk.alerts[0]).toBe('60 ABCIND on NSE: Your position conversion was not sent.');
});

test('Of a position on two exchanges he reads what a slow gateway has made of both', async () => {
  desk.hearNews();
  trade(SHARE, 60);
  trade(SAME_SHARE, 40);
  const model = await openPositions();
  const form = await model.Convert(model.NpsList.find(({ IsCombined }) => IsCombined)!);
  desk.books.treat({ lateMs: 12_000, refuse: 'Margin is short' });
  desk.books.treat({ lateMs: 13_000 });
  await form!.OnSubmit(scope());
  const read = () => desk.desk.alerts.at(-1);
  expect(read()).toMatch(
    /^Not known yet .* NSE is still 60 Margin<br>Not known yet .* BSE is still 40 Margin$/,
  );
  await expect
    .poll(read, { interval: 5 })
    .toMatch(/Rejected .* NSE .*Margin is short<br>Position Conver.* BSE .* 40 /);
});

test('Shares are converted under a name that futures have for another product', async () => {
  fn_UpdateProductType('INTRADAY:DELIVERY');
  trade(SHARE, 60, 0, 'D');
  const form = await openForm('Net Quantity', SHARE);
  expect(form.ToProduct.map(({ ProductTypeName }) => ProductTypeName)).toContain('MARGIN');
  form.SelToProd = form.ToProduct.find(({ ProductTypeName }) => ProductTypeName === 'MARGIN');
  await form.OnSubmit(scope());
  expect([heldIn('M', SHARE), heldIn('D', SHARE)]).toEqual([60, 0]);
});

test('Shares that are sold into Delivery come from his holdings', async () => {
  trade(SHARE, 10, 30);
  answer = () => false;
  await (await openForm('Sell Quantity', SHARE)).OnSubmit(scope());
  expect(asked.join()).toMatch(/and have sold 30 in Delivery from your holdings/);
});

test.each<[string, Treatment, (text: string) => string]>([
  ['by the gateway', { refusedBy: 'gateway' }, String],
  ['by a busy gateway', { refusedBy: 'gateway', lateMs: 4500 }, String],
  ['later', {}, String],
  ['without naming it', {}, (text) => text.replace(/\|7=\d+/, '|7=')],
])('What was refused %s is held by nothing', async (how, treatment, write) => {
  desk.hearNews();
  const { world } = desk.broker;
  const { push } = world;
  world.push = (text, ...more) => push(write(text), ...more);
  trade(NIFTY, 150);
  const form = await openForm('Net Quantity');
  desk.books.treat({ refuse: `Refused ${how}`, ...treatment });
  const askedAt = performance.now();
  void form.OnSubmit(scope());
  await desk.broker.receives('ProcessCommRequest');
  const isHeld = () => Attempt.isUnderWay(form.position.Whole);
  await expect.poll(isHeld, { interval: 5 }).toBe(false);
  expect(performance.now() - askedAt).toBeLessThan(LONGEST_WAIT_MS / 2);
});

/** Both of the same share. */
async function twoConversions(other: string) {
  desk.hearNews();
  trade(SHARE, 60);
  trade(SHARE, 40, 0, 'PT');
  const into = async (from: string, to: string) => {
    const form = await openForm('Net Quantity', SHARE, from);
    form.SelToProd = form.ToProduct.find(({ ProductTypeID }) => ProductTypeID === to);
    return form;
  };
  return [await into('M', 'D'), await into('PT', other)] as const;
}

type Form = Awaited<ReturnType<typeof openForm>>;
const isHeld = ({ position }: Form) => Attempt.isUnderWay(position.Whole);
let times = 0;
async function send(form: Form, how: Treatment): Promise<void> {
  const before = conversions().length;
  // the broker's clock stands still, and what is told twice at one time is heard once
  const words = (['refuse', 'says'] as const).filter((term) => how[term]);
  const own = words.map((term) => [term, `${how[term]} ${++times}`]);
  desk.books.treat({ ...how, ...Object.fromEntries(own) });
  void form.OnSubmit(scope());
  await expect.poll(() => conversions().length, { interval: 5 }).toBe(before + 1);
}

test.each<[string, string, Treatment]>([
  ['a message tells', 'MF', { refuse: 'No margin' }],
  ['a message tells', 'D', { refuse: 'No margin' }],
  ['only the positions tell', 'MF', { refuse: 'No margin', told: 'never', says: 'No margin' }],
  ['only the positions tell', 'D', { refuse: 'No margin', told: 'never', says: 'No margin' }],
])(
  'Of two conversions of one share one is refused, as %s, into "%s": the other one is held until it is made',
  async (_, product, how) => {
    const [made, refused] = await twoConversions(product);
    await send(made, { lateMs: 8000 });
    await send(refused, how);
    await expect.poll(() => isHeld(refused), { interval: 5 }).toBe(false);
    expect(isHeld(made)).toBe(true);
    await expect.poll(() => heldIn('D', SHARE), { interval: 5 }).toBe(60);
  },
);

test.each<[string, string, Treatment, number, string]>([
  ['A refusal that comes late', 'MF', { refuse: 'Too late', lateMs: 12_000 }, 11_000, 'Too late'],
  ['What only the positions tell of a conversion', 'M', { told: 'never' }, 1000, 'ABCIND is now'],
])('%s frees no other one of the same share', async (_, product, how, aheadMs, told) => {
  const [made, earlier] = await twoConversions(product);
  await send(earlier, how);
  await pause(aheadMs);
  await send(made, { lateMs: 9500 });
  await expect.poll(() => desk.desk.alerts.join(), { interval: 5 }).toContain(told);
  await pause(LAG_MS + 100);
  expect([isHeld(earlier), isHeld(made)]).toEqual([false, true]);
});

test.each([false, true])(
  'A refusal that names the product that stays is told once and frees the position, after a conversion into it: %s',
  async (isOther) => {
    const { world } = desk.broker;
    const [refused, made] = await twoConversions('M');
    const { push } = world;
    world.push = (text, ...to) => push(text.replace('|368=D|', '|368=M|'), ...to);
    if (isOther) {
      await send(made, {});
      await expect.poll(() => isHeld(made), { interval: 5 }).toBe(false);
    }
    const told = vi.spyOn(ResponseStore, 'SendOnlineResponse');
    const sentAt = performance.now();
    await send(refused, { refuse: 'No margin' });
    await expect.poll(() => isHeld(refused), { interval: 5 }).toBe(false);
    expect(performance.now() - sentAt).toBeLessThan(1000);
    await pause(LATEST_MS + LAG_MS);
    const refusals = told.mock.calls.filter(
      ([record]) => record?.MsgCode === CONVERSION_ENDED && record.isRefusal,
    );
    expect(refusals).toHaveLength(1);
  },
);

/** All that is open, or more. */
const AMOUNTS: readonly (readonly [QuantityKind, readonly [bought: number, sold: number]])[] = [
  ['Net Quantity', [300, 150]],
  ['Buy Quantity', [300, 150]],
  ['Sell Quantity', [0, 150]],
];

/** `side` closes it. */
const order = (side: 'B' | 'S', ticks: number) => {
  const scrip = desk.scrip(NIFTY);
  const price = last(scrip) + ticks * scrip.tick * (side === 'B' ? -1 : 1);
  const terms = { 11: side === 'B' ? '1' : '2', 12: '150', 14: String(price), 368: 'M' };
  return placeOrder(desk.broker.world, scrip, terms);
};

async function closeAll(): Promise<void> {
  const model = await openPositions();
  const closing = await SquareOffAll.of((await model.PositionsNow()) ?? [], 'ALL', DAILY, await ordersNow());
  await closing.send(scope());
  closing.drop();
}

type Convert = () => Promise<unknown>;
const SITUATIONS: Record<string, (convert: Convert, side: 'B' | 'S') => Promise<unknown>> = {
  async 'an order that waits'(convert, side) {
    await order(side, 20);
    await convert();
  },
  async 'a dealer whose trade nobody tells, and the positions do not show yet'(convert, side) {
    desk.books.treat({ fill: 'all', bookedLateMs: 700 });
    await order(side, 0);
    await expect.poll(() => desk.books.trades.length, { interval: 1 }).toBe(1);
    await convert();
  },
  async 'a dealer who closes it while the client reads'(convert, side) {
    await order(side, 20);
    answer = async (times) => {
      if (times > 1) return true;
      desk.books.treat({ fill: 'all', bookedLateMs: 700 });
      await order(side, 0);
      await expect.poll(() => desk.books.trades.length, { interval: 1 }).toBe(1);
      return true;
    };
    await convert();
  },
  async 'slow answers, a second tap and "Close all"'(convert) {
    desk.books.treat({ lateMs: 1200 }, 2);
    const converted = convert();
    await pause(500);
    await Promise.all([convert(), closeAll()]);
    await converted;
  },
  async 'books that are slow to show it'(convert) {
    await closeAll();
    await convert();
  },
};

const cases = AMOUNTS.flatMap(([kind, held]) =>
  Object.keys(SITUATIONS).map((situation) => [kind, held, situation] as const),
);

test.each(cases)(
  'Who says yes to all ends with nothing that he has not read: "%s" of %j beside %s',
  async (kind, held, name) => {
    if (!name.includes('nobody tells')) desk.hearNews();
    trade(NIFTY, ...held);
    const way = Math.sign(heldIn('M'));
    const forms = [await openForm(kind), await openForm(kind)];
    if (name.startsWith('books')) desk.books.treat({ fill: 'all', bookedLateMs: 700 });
    await SITUATIONS[name]!(async () => forms.shift()?.OnSubmit(scope()), way > 0 ? 'S' : 'B');
    await pause(800);
    const both = () => [heldIn('M'), heldIn('D')];
    const isPart = () => both().every((each) => each * way >= 0) && Math.abs(both()[0]! + both()[1]!) <= 150;
    const words = both().map((each) => `${each < 0 ? 'are short' : 'hold'} ${Math.abs(each) || 'nothing'}`);
    if (!isPart()) expect(asked.at(-1)).toMatch(new RegExp(words.join('.* and ')));
    const before = both();
    const scrip = desk.scrip(NIFTY);
    for (const ticks of [0, 40, -40]) desk.broker.world.trade(scrip, last(scrip) + ticks * scrip.tick, 1000);
    await pause(50);
    const isWarned = asked.join().includes('or a new position opens');
    if (!isPart() && !isWarned) expect(both()).toEqual(before);
  },
);
