import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { type Client, clients } from '../../practice/clients';
import { soldByNumber } from '../../practice/orders/blocked';
import type { Books } from '../../practice/orders/books';
import { isOpen } from '../../practice/orders/order';
import { seededRandom } from '../../practice/random';
import { sharesAt } from '../../practice/services/depository';
import type { Fields, Message, Scrip } from '../../practice/types';
import { placeOrder } from '../../tests/orders';
import { takeFailures } from '../../tests/setup';
import { Attempt } from '../Common/attempt';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { clientId } from '../communicator/orderNumbers';
import { fn_PosConvRequest } from '../communicator/requests';
import { useDevice } from '../device';
import { FakeDevice, type FakeWindow } from '../device/fake';
import { CancelOrders } from '../Trading/books/cancellation';
import { modificationText } from '../Trading/books/modification';
import { ordersNow } from '../Trading/known/ordersNow';
import type { fn_OrderEntryViewModel } from '../Trading/order';
import { isQuoted, openOrderDesk } from '../Trading/order/fixture';
import { sendConversion } from '../Trading/order/sendOrder';
import { deliverConversion } from '../Trading/positions/depositorySteps';
import { fn_Scrip, scripKey } from '../Trading/scrips/scrip';
import type { DeliveryScope } from './delivery';
import { isNoteOpen } from './notes';
import type { fn_EDISRequestSummaryViewModel } from './summary';
import { TodaysShares } from './todaysShares';

const orders = openOrderDesk();
const SYMBOLS = ['ABCIND', 'KAVERISTL'];
const HELD = 150;
const STEPS = 40;

let phone: FakeDevice;
let random: () => number;
/** What the depository has said yes to, by ISIN. */
let authorised: Map<string, number>;
/** He authorises whatever he is asked for. */
let isWilling = false;

const one = <Value>(...values: readonly Value[]): Value => values[Math.floor(random() * values.length)]!;
const upTo = (most: number): number => 1 + Math.floor(random() * most);

beforeEach(() => {
  isWilling = false;
  authorised = new Map();
  phone = new FakeDevice();
  const { open } = phone.pages;
  phone.pages.open = (...page) => {
    const window = open(...page);
    void visit(window);
    return window;
  };
  useDevice(phone);
  Global.dConfigMaster['EDIS_REQUEST_NEWTESSVAL_URL'] = `${orders.broker.address}/pages/depository`;
});
afterEach(() => {
  ScenaGlobal.isNetworkAvailable = true;
  // the broker's log follows each request
  takeFailures();
});

/** The client at his depository: he authorises all, half or nothing, or closes the page. */
async function visit(window: FakeWindow): Promise<void> {
  const page = await (await fetch(window.address)).text();
  const answers = [...page.matchAll(/data-first="(.*?)"/g)].map(([, text = '']) =>
    text.replace(/&#(\d+);/g, (_, code) => String.fromCharCode(code)),
  );
  expect(answers.length, page).toBeGreaterThan(0);
  const isNsdl = page.includes('<title>NSDL');
  // the no of a depository that blocks shares says that there is nothing more to block
  const no = isNsdl ? '' : answers[2]!;
  let respdata = isWilling ? answers[0]! : one(answers[0]!, answers[0]!, answers[0]!, answers[1]!, no, '');
  if (respdata && isNsdl)
    respdata = await (await fetch(window.address, { method: 'POST', body: respdata })).text();
  const isRead = respdata !== '' && (isWilling || !isNsdl || orders.broker.world.isSparing || random() < 0.8);
  if (respdata) {
    const { Status, ScripDetails } = JSON.parse(respdata);
    if (Status === 'Success')
      for (const { ISIN, Qty } of JSON.parse(ScripDetails))
        authorised.set(ISIN, (authorised.get(ISIN) ?? 0) + Qty);
  }
  if (isRead) window.tell({ messageCode: 'EDISResp', respdata }, new URL(window.address).origin);
  else window.close();
}

const openSummary = (summary: fn_EDISRequestSummaryViewModel) =>
  new Promise<void>((closed) => {
    summary.close = closed;
    void choose(summary);
  });

async function choose(summary: fn_EDISRequestSummaryViewModel): Promise<void> {
  let isOpen = true;
  const { close } = summary;
  summary.close = () => {
    isOpen = false;
    close();
  };
  for (let tries = upTo(3); isOpen && tries > 0; tries--) {
    summary.SelectAllRecords(random() < 0.5);
    if (random() < 0.8) for (const row of summary.chosen) row.nEDISQty = row.least || upTo(row.most);
    await summary.Authenticate();
  }
  if (isOpen) summary.CancelRequest();
}

/** One client's day at his broker. */
interface Day {
  client: Client;
  books: Books;
  shares: readonly Scrip[];
  listings: readonly Scrip[];
  /** Why each conversion or change was refused; empty where it was done. */
  reasons: string[];
  soldElsewhere: number;
}

/** Steps of orders, changes and cancellations that the broker has still to take. */
let steps = 0;

function countSteps(): void {
  const { world } = orders.broker;
  const after = world.after.bind(world);
  onTestFinished(() => {
    world.after = after;
  });
  steps = 0;
  world.after = (ms, task) => {
    steps++;
    after(ms, () => {
      steps--;
      task();
    });
  };
}

async function begin(userId: string, name: string): Promise<Day> {
  const { broker } = orders;
  orders.hearNews();
  countSteps();
  const client = clients(broker.world).get(userId)!;
  // what he has let go holds all day
  client.account.groupId = name;
  await orders.logIn(client.account);
  const books = orders.books.books(client.account);
  books.clear();
  const shares = SYMBOLS.map((symbol) => orders.scrip({ segment: 1, symbol }));
  const listings = broker.world.scrips.filter(
    ({ isin, segment }) => segment <= 3 && shares.some((share) => share.isin === isin),
  );
  for (const share of shares) books.hold(share, HELD, { place: client.depository });
  const reasons: string[] = [];
  const { push } = broker.world;
  broker.world.push = (text, ...more) => {
    if (/^64=252\||^64=122\|.*\|23=2(\||$)/.test(text)) reasons.push(/\|19=([^|]*)/.exec(text)?.[1] ?? '');
    push(text, ...more);
  };
  return { client, books, shares, listings, reasons, soldElsewhere: 0 };
}

const keyOfKept = () => `${clientId()}_BlockedShares`;

/** The application is opened anew, and knows what the device has kept. */
async function reopen({ client }: Day, kept: object): Promise<void> {
  client.account.groupId += '+';
  await orders.logIn(client.account);
  ScenaGlobal.SafeStorage.setObject(keyOfKept(), kept);
}

/** On another device, which has its own visits to the depository. */
async function sellElsewhere(day: Day, share: Scrip, quantity: number): Promise<void> {
  const { client, books } = day;
  const missing = client.hasAttorney
    ? 0
    : soldByNumber.has(books)
      ? quantity
      : quantity - books.deliverable(share);
  const { free, approved } = sharesAt(books, share.isin);
  if (missing > free - approved) return;
  // the broker tells sums alone: he would seem to have heard of a yes that was lost on its way
  if (missing > 0 && isNoteOpen(share.isin)) return;
  const reference = `OTHER${++day.soldElsewhere}`;
  if (missing > 0) {
    books.authorise(share.isin, missing, { reference });
    authorised.set(share.isin, (authorised.get(share.isin) ?? 0) + missing);
  }
  const isNumbered = missing > 0 && client.depository === 'NSDL';
  await placeOrder(orders.broker.world, share, {
    11: '2',
    12: String(quantity),
    ...(isNumbered && { 9014: reference }),
  });
}

const NOTE = 'InsertEDISReqResponse';

/** A short position of the day becomes a delivery of own shares. */
async function convert({ books, reasons }: Day, share: Scrip, quantity: number): Promise<void> {
  orders.books.treat({ fill: 'all', isInstant: true });
  await placeOrder(orders.broker.world, share, { 11: '2', 12: String(quantity), 368: 'M' });
  const scope = ScenaGlobal.RootScope.child<DeliveryScope>({
    OpenCDSLSummaryModal: openSummary,
  });
  const before = reasons.length;
  const [noted, releases] = [orders.broker.received(NOTE).length, books.releasesToday(share)];
  const converted = releases.map((release) => release.converted);
  const request = Object.assign(new fn_PosConvRequest(), {
    ...{ MktSegID: share.segment, Token: share.token, Symbol: share.symbol, Series: share.series },
    ...{ Quantity: quantity, BuySell: '2', ProductType: 'D', SourceProductType: 'M' },
  });
  const scrip = Object.assign(new fn_Scrip(), {
    ...{ ScripDet: scripKey(share.segment, share.token), Symbol: share.symbol },
    ...{ ExchangeName: share.exchange, InstrumentName: share.instrument },
  });
  const ending = await deliverConversion(
    new Attempt(request, request),
    { scrip, product: 'DELIVERY', quantity, side: 'SELL' },
    scope,
    (request) => sendConversion(request, () => {}),
  );
  if (ending?.end !== 'done') return;
  await expect.poll(() => reasons.length).toBeGreaterThan(before);
  // the record of an earlier sale may come late
  const notes = orders.broker
    .received(NOTE)
    .slice(noted)
    .map(({ text }) => JSON.parse(text))
    .filter(({ sRequestType }) => sRequestType === 'Pos.Conversion');
  if (notes.length === 0 || reasons.at(-1)) return;
  // it names no number, but the broker hears of it
  for (const [at, release] of releases.entries()) release.converted = converted[at]!;
  for (const { eDISReqId, nOrderQty } of notes) {
    const release = books.releasesToday(share).find(({ reference }) => reference === eDISReqId);
    if (release) release.converted = (release.converted ?? 0) + Number(nOrderQty);
  }
}

/** What has left is carried out: otherwise each run of a day would be another one. */
const quiet = () => expect.poll(() => steps, { interval: 1 }).toBe(0);

const DELIVERY_FAULT = /^(Your depository has authorised|No \w+ are (left under|sold without))/;

test.each([
  ['CDSL08', false, 1],
  ['NSDL09', false, 2],
  ['HOLD10', false, 3],
  ['ASHA01', false, 4],
  ['CDSL08', true, 5],
  // of what this depository blocks, the broker hears with the first order that names it
  ['NSDL09', true, 6],
])(
  'On any day of %s, sparing: %s, his sales have the shares that he has let go, each once',
  async (userId, isSparing, seed) => {
    random = seededRandom(seed);
    const { broker, books: desk } = orders;
    broker.world.isSparing = isSparing;
    onTestFinished(() => {
      broker.world.isSparing = false;
    });
    const day = await begin(userId, `DAY${seed}`);
    const { client, books, shares, listings, reasons } = day;
    const asked: string[] = [];
    /** Whether it has gone out. */
    const submit = async (form: fn_OrderEntryViewModel, more: number): Promise<boolean> => {
      const share = broker.world.scrip(form.MarketSegmentId, form.SelToken)!;
      const noteAsked = () => {
        if (books.deliverable(share) >= more) asked.push(`${more} ${share.symbol}, free already`);
      };
      form.ContextCtrl!['OpenCDSLSummaryModal'] = (summary: fn_EDISRequestSummaryViewModel) => {
        noteAsked();
        return new Promise<void>((closed) => {
          summary.close = closed;
          void choose(summary);
        });
      };
      const [windows, before] = [phone.windows.length, orders.confirmations];
      if (random() < 0.2)
        broker.behave('UpdateEDISDPHolding', { answer: one('lost', 'cut'), times: upTo(2) });
      form.SubmitOrder();
      await expect.poll(() => form.isUnderWay, { interval: 1 }).toBe(false);
      if (client.depository === 'NSDL' && phone.windows.length > windows + 1) asked.push('two pages');
      if (orders.confirmations === before || random() < 0.2) return false;
      const isOffline = random() < 0.2;
      Object.assign(ScenaGlobal, { DevicePlatform: 'Android', isNetworkAvailable: !isOffline });
      desk.treat({ fill: one<'all' | number>('all', 0, 3), isInstant: true });
      form.ConfirmOrder();
      const ending = await form.ending;
      ScenaGlobal.isNetworkAvailable = true;
      if (!isOffline) return ending?.end === 'done';
      await new Promise((nextTap) => setTimeout(nextTap));
      // the same order again, with the shares that he has let go for it
      const pages = phone.windows.length;
      form.SubmitOrder();
      await expect.poll(() => form.isUnderWay, { interval: 1 }).toBe(false);
      if (phone.windows.length > pages) asked.push(`${more} ${share.symbol} again, after no order had left`);
      form.ConfirmOrder();
      return (await form.ending)?.end === 'done';
    };

    for (let step = 0; step < STEPS; step++) {
      const share = one(...listings);
      const saleable = books.saleable(share);
      const row = one(...((await ordersNow()) ?? []));
      const order = desk.orders.find(({ gatewayNumber }) => gatewayNumber === row?.orderGatewayID);
      const act = one('sell', 'sell', 'sell', 'buy', 'change', 'cancel', 'authorise', 'convert', 'elsewhere');
      if (act === 'authorise') {
        if (client.hasAttorney || random() < 0.7) continue;
        const todays = new TodaysShares();
        await todays.load();
        for (const row of todays.summary.chosen) row.nEDISQty = upTo(row.most);
        if (todays.summary.chosen.length > 0) await todays.summary.Authenticate();
      } else if (act === 'cancel' && order && isOpen(order)) {
        await new Promise<unknown>((sent) => CancelOrders(row!, sent));
      } else if (act === 'change' && order && isOpen(order) && order.side === 'S' && saleable > 0) {
        const form = orders.blank();
        form.PopulateOE(modificationText(row!));
        await expect.poll(() => isQuoted(form) && form.canBeSubmitted, { interval: 1 }).toBe(true);
        const [quantity, more] = [order.quantity, Math.min(upTo(25), books.saleable(order.scrip))];
        form.SelQty = String(quantity + more);
        const before = reasons.length;
        if (await submit(form, more)) {
          await expect.poll(() => reasons.length).toBeGreaterThan(before);
          expect(order.quantity).toBe(quantity + (reasons.at(-1) === '' ? more : 0));
        }
        form.DestroyView();
      } else if (act === 'buy' || (act === 'sell' && saleable > 0)) {
        const quantity = act === 'buy' ? upTo(15) : upTo(Math.min(saleable, 25));
        const form = await orders.open(share, { BuySell: act === 'buy' ? 'BUY' : 'SELL' });
        form.SelQty = String(quantity);
        await submit(form, quantity);
        form.DestroyView();
      } else if (saleable > 0 && act === 'elsewhere')
        await sellElsewhere(day, share, upTo(Math.min(saleable, 25)));
      else if (saleable > 0 && act === 'convert') await convert(day, share, upTo(Math.min(saleable, 15)));
      broker.behaveWell();
      await quiet();
    }
    // what was lost on the way is told by now
    await new TodaysShares().load();

    expect(asked).toEqual([]);
    const refusals = [...books.orders.map(({ reason }) => reason), ...reasons].filter(Boolean);
    expect(refusals.filter((reason) => !DELIVERY_FAULT.test(reason))).toEqual([]);
    // only another device can take what this one has kept
    expect(refusals.length, refusals.join()).toBeLessThanOrEqual(day.soldElsewhere);
    const sales = books.orders.filter(({ side, product }) => side === 'S' && product === 'D');
    expect(sales.length).toBeGreaterThan(STEPS / 10);
    for (const share of client.hasAttorney || client.hasAutoHold ? [] : shares) {
      const yes = authorised.get(share.isin) ?? 0;
      expect(books.authorised.get(share.isin) ?? 0).toBe(yes);
    }
  },
);

const OFTEN = Array.from({ length: 10 }, () => 'sell');

/** Beside them, a broker may refuse a sale for any other reason. */
test.each(
  [19, 20, 21, 22, 23, 24, 25, 26].flatMap((seed): [string, boolean, number][] => [
    ['NSDL09', false, seed],
    ['NSDL09', true, seed],
    ...(seed % 4 ? [] : [['CDSL08', false, seed] satisfies [string, boolean, number]]),
  ]),
)(
  'On any day of %s, no sale is refused for its number twice in a row; broker insists on it: %s, seed %i',
  async (userId, insists, seed) => {
    random = seededRandom(1000 + seed);
    isWilling = true;
    const day = await begin(userId, `REFUSALS${seed}${insists}`);
    const { broker, books: desk } = orders;
    const { books, reasons } = day;
    if (insists) soldByNumber.add(books);
    const { isin } = one(...day.shares);
    const listings = day.listings.filter((share) => share.isin === isin);
    const buys = random() < 0.25;
    // with the broker lie some that need no depository, and another order has them until it is cancelled
    books.hold(listings[0]!, 40, { place: 'POOL' });
    desk.treat({ fill: 0, isInstant: true });
    const offer = await placeOrder(broker.world, listings[0]!, { 11: '2', 12: '40' });
    const cancelledAt = 5 + upTo(25);
    let isRefusing = false;
    const sales: string[] = [];

    const sell = async (share: Scrip, quantity: number) => {
      const form = await orders.open(share, { BuySell: 'SELL' });
      form.SelQty = String(quantity);
      form.ContextCtrl!['OpenCDSLSummaryModal'] = openSummary;
      // a limit stands for a while
      if (random() < (isRefusing ? 0.4 : 0.2)) isRefusing = !isRefusing;
      if (random() < 0.1) broker.behave('GetOrderBookCalyrApp', { answer: 'error', times: upTo(3) });
      const shown = orders.confirmations;
      form.SubmitOrder();
      await expect.poll(() => form.isUnderWay, { interval: 1 }).toBe(false);
      if (orders.confirmations === shown) return;
      const refusal = {
        refuse: 'Beyond your limit of today',
        refusedBy: one('gateway', 'exchange'),
      } as const;
      const fill = isRefusing ? one(0, 0, 3) : one<'all' | number>('all', 'all', 0, 3);
      desk.treat({ fill, isInstant: true, ...(isRefusing && refusal) });
      if (random() < 0.1) broker.behave('ProcessCommRequest', { answer: 'lost', message: '121', times: 1 });
      const [sent, placed] = [orders.sent.length, desk.orders.length];
      form.ConfirmOrder();
      const kept = structuredClone(ScenaGlobal.SafeStorage.getObject<object>(keyOfKept(), {}));
      await form.ending;
      await quiet();
      form.DestroyView();
      // the phone has closed the application in the wait: of that sale he has heard nothing
      const isClosed = random() < 0.1;
      if (isClosed) await reopen(day, kept);
      if (orders.sent.length === sent) return;
      const { reason = '' } = desk.orders[placed] ?? {};
      const wasBought = books.orders.some(({ side, traded }) => side === 'B' && traded > 0);
      sales.push(`${wasBought ? '' : reason} (${quantity} under "${orders.sent.at(-1)?.['9014']}")`);
      if (isClosed) sales.push('closed');
    };

    const convertElsewhere = async (share: Scrip, quantity: number) => {
      desk.treat({ fill: 'all', isInstant: true });
      const terms = { 11: '2', 12: String(quantity) };
      const { clientNumber } = await placeOrder(broker.world, share, { ...terms, 368: 'M' });
      const place = { 1: String(share.segment), 7: share.token };
      const fields: Fields = { ...terms, ...place, 10: `${clientNumber}9`, 368: 'D', 455: 'M' };
      const before = reasons.length;
      desk.convert({ fields, session: [...broker.world.sessions].at(-1)! } as Message);
      await expect.poll(() => reasons.length, { interval: 1 }).toBeGreaterThan(before);
    };

    for (let step = 0; step < 30; step++) {
      if (step === cancelledAt) desk.end(offer, 'CANCELLED');
      const share = one(...listings);
      const quantity = Math.min(one(6, 6, upTo(12)), books.saleable(share));
      if (quantity <= 0) continue;
      const act = one(...OFTEN, 'elsewhere', 'elsewhere', 'converted', 'convert', 'cancel', 'buy', 'login');
      if (act === 'sell') await sell(share, quantity);
      else if (act === 'elsewhere') {
        desk.treat({ fill: 'all', isInstant: true });
        await sellElsewhere(day, share, quantity);
      } else if (act === 'converted') {
        // only this device knows the numbers on which the broker insists
        if (!insists && books.deliverable(share) >= quantity) await convertElsewhere(share, quantity);
      } else if (act === 'convert') await convert(day, share, quantity);
      else if (act === 'cancel') {
        const row = (await ordersNow())?.find(({ isPending }) => isPending);
        if (row) await new Promise<unknown>((sent) => CancelOrders(row, sent));
      } else if (act === 'login') await orders.logIn(day.client.account);
      else if (buys) {
        desk.treat({ fill: 'all', isInstant: true });
        await placeOrder(broker.world, share, { 12: String(quantity) });
      }
      await quiet();
      broker.behaveWell();
    }
    expect(sales.length).toBeGreaterThan(3);
    const isFault = (sale = '') => DELIVERY_FAULT.test(sale);
    expect(
      sales.filter((sale, n) => isFault(sale) && isFault(sales[n - 1])),
      sales.join('\n'),
    ).toEqual([]);
  },
);

test('What was converted without a number may have been blocked under any: the broker is asked before more is sold', async () => {
  random = () => 0;
  isWilling = true;
  const day = await begin('NSDL09', 'UNNUMBERED');
  const [share] = day.shares as [Scrip];
  const sell = async (quantity: number, isConfirmed: boolean) => {
    const form = await orders.open(share, { BuySell: 'SELL' });
    form.SelQty = String(quantity);
    form.SubmitOrder();
    await expect.poll(() => form.isUnderWay, { interval: 1 }).toBe(false);
    orders.books.treat({ fill: 'all', isInstant: true }, Number(isConfirmed));
    if (isConfirmed) form.ConfirmOrder();
    if (isConfirmed) await form.ending;
    form.DestroyView();
  };
  await sell(10, false);
  await sellElsewhere(day, share, 10);
  await sell(10, true);
  await sell(10, false);
  await convert(day, share, 8);
  await sell(5, true);
  expect(day.books.orders.map(({ reason }) => reason).filter(Boolean)).toEqual([
    'Your depository has authorised 0 ABCIND',
  ]);
});
