import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { clients } from '../../practice/clients';
import { isOpen } from '../../practice/orders/order';
import { seededRandom } from '../../practice/random';
import { sharesAt } from '../../practice/services/depository';
import type { Scrip } from '../../practice/types';
import { placeOrder } from '../../tests/orders';
import { takeFailures } from '../../tests/setup';
import { Attempt } from '../Common/attempt';
import { Global } from '../Common/Global';
import { fn_LoginModel } from '../Common/login/LoginModel';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { fn_PosConvRequest } from '../communicator/requests';
import { useDevice } from '../device';
import { FakeDevice, type FakeWindow } from '../device/fake';
import { CancelOrders } from '../Trading/books/cancellation';
import { modificationText } from '../Trading/books/modification';
import { ordersNow } from '../Trading/known/ordersNow';
import type { fn_OrderEntryViewModel } from '../Trading/order';
import { openOrderDesk } from '../Trading/order/fixture';
import { sendConversion } from '../Trading/order/sendOrder';
import { deliverConversion } from '../Trading/positions/depositorySteps';
import { fn_Scrip, scripKey } from '../Trading/scrips/scrip';
import type { DeliveryScope } from './delivery';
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

const one = <Value>(...values: readonly Value[]): Value => values[Math.floor(random() * values.length)]!;
const upTo = (most: number): number => 1 + Math.floor(random() * most);

beforeEach(() => {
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
  let respdata = one(answers[0]!, answers[0]!, answers[0]!, answers[1]!, no, '');
  if (respdata && isNsdl)
    respdata = await (await fetch(window.address, { method: 'POST', body: respdata })).text();
  const isRead = respdata !== '' && (!isNsdl || orders.broker.world.isSparing || random() < 0.8);
  if (respdata) {
    const { Status, ScripDetails } = JSON.parse(respdata);
    if (Status === 'Success')
      for (const { ISIN, Qty } of JSON.parse(ScripDetails))
        authorised.set(ISIN, (authorised.get(ISIN) ?? 0) + Qty);
  }
  if (isRead) window.tell({ messageCode: 'EDISResp', respdata }, new URL(window.address).origin);
  else window.close();
}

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

const DELIVERY_FAULT = /^(Your depository has authorised|No \w+ are left under)/;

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
    orders.hearNews();
    const client = clients(broker.world).get(userId)!;
    // what he has let go holds all day
    client.account.groupId = `DAY${seed}`;
    const login = new fn_LoginModel();
    Object.assign(login, { UserId: userId, UserPassword: 'practice1' });
    await login.Login();
    await expect.poll(() => Global.User.OrderPrefDic, { interval: 2 }).toBeDefined();
    const books = desk.books(client.account);
    books.clear();
    const shares = SYMBOLS.map((symbol) => orders.scrip({ segment: 1, symbol }));
    const listings = broker.world.scrips.filter(
      ({ isin, segment }) => segment <= 3 && shares.some((share) => share.isin === isin),
    );
    for (const share of shares) books.hold(share, HELD, { place: client.depository });
    const asked: string[] = [];
    /** Why each conversion or change was refused; empty where it was done. */
    const reasons: string[] = [];
    const { push } = broker.world;
    broker.world.push = (text, ...more) => {
      if (/^64=252\||^64=122\|.*\|23=2(\||$)/.test(text)) reasons.push(/\|19=([^|]*)/.exec(text)?.[1] ?? '');
      push(text, ...more);
    };
    let soldElsewhere = 0;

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

    /** On another device, which has its own visits to the depository. */
    const sellElsewhere = async (share: Scrip, quantity: number) => {
      const missing = client.hasAttorney ? 0 : quantity - books.deliverable(share);
      const { free, approved } = sharesAt(books, share.isin);
      if (missing > free - approved) return;
      const reference = `OTHER${++soldElsewhere}`;
      if (missing > 0) {
        books.authorise(share.isin, missing, { reference });
        authorised.set(share.isin, (authorised.get(share.isin) ?? 0) + missing);
      }
      const isNumbered = missing > 0 && client.depository === 'NSDL';
      await placeOrder(broker.world, share, {
        11: '2',
        12: String(quantity),
        ...(isNumbered && { 9014: reference }),
      });
    };

    /** A short position of the day becomes a delivery of own shares. */
    const convert = async (share: Scrip, quantity: number) => {
      books.positions.of(share, 'M').book('S', quantity, broker.world.quote(share).last);
      const scope = ScenaGlobal.RootScope.child<DeliveryScope>({
        OpenCDSLSummaryModal: (summary) =>
          new Promise<void>((closed) => {
            summary.close = closed;
            void choose(summary);
          }),
      });
      const before = reasons.length;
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
      if (ending?.end === 'done') await expect.poll(() => reasons.length).toBeGreaterThan(before);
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
        await expect.poll(() => form.MPLTP > 0 && form.canBeSubmitted, { interval: 1 }).toBe(true);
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
        await sellElsewhere(share, upTo(Math.min(saleable, 25)));
      else if (saleable > 0 && act === 'convert') await convert(share, upTo(Math.min(saleable, 15)));
      broker.behaveWell();
      await expect
        .poll(() => desk.orders.some(({ status }) => status === 'OMS XMITTED'), { interval: 1 })
        .toBe(false);
    }
    // what was lost on the way is told by now
    await new TodaysShares().load();

    expect(asked).toEqual([]);
    const refusals = [...books.orders.map(({ reason }) => reason), ...reasons].filter(Boolean);
    expect(refusals.filter((reason) => !DELIVERY_FAULT.test(reason))).toEqual([]);
    // only another device can take what this one has kept
    expect(refusals.length, refusals.join()).toBeLessThanOrEqual(soldElsewhere);
    expect(books.orders.filter(({ side }) => side === 'S').length).toBeGreaterThan(STEPS / 10);
    for (const share of client.hasAttorney || client.hasAutoHold ? [] : shares) {
      const yes = authorised.get(share.isin) ?? 0;
      expect(books.authorised.get(share.isin) ?? 0).toBe(yes);
    }
  },
);
