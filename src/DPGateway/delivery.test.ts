import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Treatment } from '../../practice/orders/order';
import { placeOrder } from '../../tests/orders';
import { takeFailures } from '../../tests/setup';
import { turnClock } from '../../tests/turnedClock';
import { Attempt } from '../Common/attempt';
import { inIndia } from '../Common/dates';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { fn_User } from '../Common/User';
import { clientId } from '../communicator/orderNumbers';
import { fn_PosConvRequest } from '../communicator/requests';
import { ResponseStore } from '../communicator/responseStore';
import { useDevice } from '../device';
import { FakeDevice } from '../device/fake';
import { nodeOf } from '../framework/scope';
import type { Move } from '../framework/types';
import { CancelOrders } from '../Trading/books/cancellation';
import { convertPosition } from '../Trading/books/conversion';
import { fn_OrderBookViewModel } from '../Trading/books/orderBook';
import { withLegs } from '../Trading/known/orderRecord';
import { ordersNow } from '../Trading/known/ordersNow';
import type { fn_OrderEntryViewModel } from '../Trading/order';
import { openOrderDesk } from '../Trading/order/fixture';
import { sendConversion } from '../Trading/order/sendOrder';
import { deliverConversion } from '../Trading/positions/depositorySteps';
import { fn_Scrip, scripKey } from '../Trading/scrips/scrip';
import { depositoryAccounts } from './accounts';
import type { DeliveryScope } from './delivery';
import { noteShares } from './notes';
import type { fn_EDISRequestSummaryViewModel } from './summary';
import { TodaysShares } from './todaysShares';

turnClock();

const orders = openOrderDesk();
const NOT_SENT = 'Your order was not sent.';
const HALF = 'Your depository has authorised only 5 of 10. Up to 5 can go now.';
let phone: FakeDevice;
let summary: fn_EDISRequestSummaryViewModel | undefined;
let group = 0;

beforeEach(() => {
  // what a client's depository has said holds all day
  Global.User.GroupId = `GROUP${++group}`;
  for (const account of orders.broker.world.accounts) account.groupId = Global.User.GroupId;
  phone = new FakeDevice();
  useDevice(phone);
  summary = undefined;
  Global.dConfigMaster['EDIS_REQUEST_NEWTESSVAL_URL'] = 'https://depository.example/edis';
});
// the broker's log follows each request
afterEach(() => void takeFailures());

const share = () => orders.scrip({ segment: 1, symbol: 'ABCIND' });
const keyOfKept = () => `${clientId()}_BlockedShares`;
const books = () => orders.books.books(orders.broker.world.accounts[0]!);

/** Ten shares for sale by a client who authorises them himself; the summary is taken as it comes. */
async function sell(more: Partial<fn_OrderEntryViewModel> = {}) {
  Global.User.UserPOA = false;
  const form = await orders.open(share(), { BuySell: 'SELL' });
  Object.assign(form, { SelQty: '10', ...more });
  form.ContextCtrl!['OpenCDSLSummaryModal'] = openSummary;
  form.SubmitOrder();
  return form;
}

const openSummary = (opened: fn_EDISRequestSummaryViewModel) =>
  new Promise<void>((closed) => {
    summary = opened;
    opened.close = closed;
  });

const page = () => phone.windows.at(-1)!;

async function authenticate() {
  await expect.poll(() => summary, { interval: 2 }).toBeDefined();
  const before = phone.windows.length;
  void summary!.Authenticate();
  await expect.poll(() => phone.windows.length, { interval: 2 }).toBe(before + 1);
}

function answer(status = 'Success', Qty = 10, window = page()): void {
  const ScripDetails = JSON.stringify([{ ISIN: share().isin, Status: status, Qty, RefNo: 'R1' }]);
  const respdata = JSON.stringify({ Status: status, ScripDetails });
  window.tell({ messageCode: 'EDISResp', respdata }, new URL(window.address).origin);
}

const leave = (form: fn_OrderEntryViewModel) => {
  nodeOf(form.ContextCtrl!).deliver('ScreenBeforeLeave', {
    from: 'Main.OrderEntry',
    to: 'Main.Login',
  } as Move);
  // a dialog goes with its screen
  summary?.close();
  form.DestroyView();
};

test('The first answer counts, and only from the page that was opened', async () => {
  await sell();
  await authenticate();
  page().tell({ messageCode: 'EDISResp', respdata: '{"Status":"Success"}' }, 'https://other.example');
  answer();
  answer('Failure');
  await expect.poll(() => orders.confirmations).toBe(1);
  expect(orders.broker.received('UpdateEDISDPHolding')).toHaveLength(1);
  expect(books().authorised.get(share().isin)).toBe(10);
  expect(orders.desk.alerts).toEqual([]);
});

/** What the client reads; whether the order can be confirmed. */
test.each<[string, (form: fn_OrderEntryViewModel) => void | Promise<void>, string[], number]>([
  [
    'the page is closed without an answer, and then the summary',
    async () => {
      page().close();
      await expect.poll(() => summary!.note).toContain('closed before it had an answer');
      summary!.CancelRequest();
    },
    [NOT_SENT],
    0,
  ],
  [
    'half of the shares are authorised',
    async () => {
      answer('Success', 5);
      await expect.poll(() => summary!.note).toBe(HALF);
      expect(summary!.arryReqDataToDisplay[0]).toMatchObject({ ApprovedQuantity: 5, least: 5 });
      summary!.CancelRequest();
    },
    [NOT_SENT],
    0,
  ],
  [
    'he leaves the form before the answer',
    (form) => leave(form),
    [`The page of your depository was closed before it had an answer. ${NOT_SENT}`],
    0,
  ],
  [
    'he leaves the form after his yes',
    (form) => {
      answer();
      leave(form);
    },
    [`Your depository has authorised the delivery for today. ${NOT_SENT}`],
    0,
  ],
  [
    'his session ends',
    (form) => {
      Global.User = new fn_User();
      leave(form);
    },
    [`The page of your depository was closed before it had an answer. ${NOT_SENT}`],
    0,
  ],
  [
    'another client has logged in when the answer comes',
    (form) => {
      Global.User = Object.assign(new fn_User(), { UserId: 'VIKRAM02', QCToken: 'T' });
      answer();
      leave(form);
    },
    [],
    0,
  ],
  [
    'the broker does not answer that he has noted it',
    () => {
      orders.broker.behave('UpdateEDISDPHolding', { answer: 'lost' });
      answer();
    },
    [],
    1,
  ],
  [
    'the broker does not hear of it, and then does not answer that he has noted it',
    () => {
      orders.broker.behave('UpdateEDISDPHolding', { answer: 'lost' });
      // before that
      orders.broker.behave('UpdateEDISDPHolding', { answer: 'cut', times: 1 });
      answer();
    },
    [],
    1,
  ],
  [
    'the broker has not noted it',
    async () => {
      orders.broker.behave('UpdateEDISDPHolding', { answer: 'error' });
      answer();
      await expect.poll(() => summary!.note).toContain('does not know of it yet');
      summary!.CancelRequest();
    },
    [NOT_SENT],
    0,
  ],
])('When %s, the client knows whether his order can go', async (_, happens, read, confirmations) => {
  const form = await sell();
  await authenticate();
  await happens(form);
  await expect.poll(() => form.isUnderWay).toBe(false);
  await expect.poll(() => orders.confirmations).toBe(confirmations);
  expect(orders.desk.alerts).toEqual(read);
});

const UNKNOWN = 'Nobody could say whether your depository has to authorise this.';
const UNREADABLE = 'The broker did not say what your depository has to authorise.';
const refused = (more: object = {}) => ({
  ResponseStatus: false,
  ResponseString: '',
  ResponseCode: '',
  ...more,
});
const said = (ResponseString: string) => refused({ ResponseStatus: true, ResponseString });

test.each([
  ['getDPDetailsForEDIS', 'error', UNKNOWN],
  ['getDPDetailsForEDIS', refused({ ResponseString: 'The service is not available.' }), UNKNOWN],
  ['FetchEDISDetails', 'error', 'No answer about your depository account.'],
  ['FetchEDISDetails', refused({ Messages: ['{1} sells none today.'] }), 'EQ Combined sells none today.'],
  ['FetchEDISDetails', said('{"DPDetails":[],"DPQtyTable":[]}'), UNREADABLE],
  ['FetchEDISDetails', said('<html>'), UNREADABLE],
] as const)('Who hears nothing of use from %s has sold nothing: %o', async (method, answer, reason) => {
  delete Global.User.DPDetails;
  orders.broker.behave(method, { answer, times: 1 });
  const form = await sell();
  await expect.poll(() => orders.desk.alerts).toEqual([`${reason} ${NOT_SENT}`]);
  expect([orders.confirmations, form.isUnderWay]).toEqual([0, false]);
  form.SubmitOrder();
  await expect.poll(() => summary).toBeDefined();
});

test.each([
  ['the broker refuses to ask, without a word', 'FetchEDISDetails', refused({ Messages: [''] })],
  ['he has no account at a depository', 'getDPDetailsForEDIS', said('{"Table1":[]}')],
  [
    'none of the shares lie there',
    'FetchEDISDetails',
    said('{"DPDetails":[{"ISIN":"INE1","QuantityToHold":"-1"}],"DPQtyTable":[]}'),
  ],
])('A client need not authorise what he sells when %s', async (_, method, answer) => {
  delete Global.User.DPDetails;
  orders.broker.behave(method, { answer });
  await sell();
  await expect.poll(() => orders.confirmations).toBe(1);
  expect([summary, orders.desk.alerts]).toEqual([undefined, []]);
});

test('A changed order asks for what it adds, and for nothing when only its price changes', async () => {
  await sell({ ModifyFlag: true, sOriginalQty: '10', GatewayOrderNo: '7' });
  expect(orders.confirmations).toBe(1);
  await sell({ ModifyFlag: true, sOriginalQty: '10', SelQty: '14', GatewayOrderNo: '7' });
  await authenticate();
  expect(summary!.arryReqDataToDisplay[0]).toMatchObject({ isOrdered: true, least: 4 });
});

/** The other depository authorises each order by itself, and gives it a number. */
function atOtherDepository(): void {
  const account = { BeneficiaryId: 'IN300476#10234567', sDepository: 'NSDL', sDPBankId: 'HDF', nPriority: 1 };
  delete Global.User.DPDetails;
  orders.broker.behave('getDPDetailsForEDIS', { answer: said(JSON.stringify({ Table1: [account] })) });
}

const tell = (result: object) => page().tell(JSON.stringify(result), new URL(page().address).origin);

test('A browser that opens no window after a while is asked again in a tap', async () => {
  atOtherDepository();
  const { open } = phone.pages;
  let tries = 0;
  Object.assign(phone.pages, {
    open: (...given: Parameters<typeof open>) => (tries++ ? open(...given) : undefined),
  });
  const form = await sell();
  await expect.poll(() => phone.windows.length).toBe(1);
  expect(orders.desk.alerts).toEqual(['Your depository has to authorise this delivery. Open its page?']);
  tell({ Status: 'Success', RefNum: 'N1', BlkQty: 10 });
  await expect.poll(() => orders.confirmations).toBe(1);
  // another quantity is another delivery
  form.SelQty = '11';
  form.SubmitOrder();
  await expect.poll(() => phone.windows.length).toBe(2);
});

test('Shares that are blocked for an order stay so until it has left, and the broker hears of it then', async () => {
  atOtherDepository();
  const DPDetails = [{ ISIN: 'INE1', QuantityToHold: '1,500', SecurityDescription: null }];
  orders.broker.behave('FetchEDISDetails', { answer: said(JSON.stringify({ DPDetails })) });
  books().hold(share(), 2000);
  const form = await sell({ SelQty: '1500' });
  await expect.poll(() => phone.windows.length).toBe(1);
  const asked = Buffer.from(page().address.split('enct=')[1]!, 'base64').toString();
  expect(asked).toContain('quantity=1500&');
  expect(asked).toContain("[{ISIN:'INE1',Quantity:1500,ISINName:'INE1'}]");
  // only the first depository has a list to be read
  tell({ Status: 'Success', RefNum: 'N1', BlkQty: 2000, ScripDetails: "[{ISIN:'INE1'}]" });
  await expect.poll(() => orders.confirmations).toBe(1);

  Object.assign(ScenaGlobal, { DevicePlatform: 'Android', isNetworkAvailable: false });
  form.ConfirmOrder();
  expect(await form.ending).toMatchObject({ end: 'refused' });
  ScenaGlobal.isNetworkAvailable = true;
  await new Promise((nextTap) => setTimeout(nextTap));
  form.SubmitOrder();
  expect([orders.confirmations, phone.windows.length]).toEqual([2, 1]);
  expect(orders.broker.received('InsertEDISReqResponse')).toEqual([]);
  form.ConfirmOrder();
  const { text } = await orders.broker.receives('InsertEDISReqResponse');
  expect(JSON.parse(text)).toMatchObject({
    eDISReqId: 'N1',
    nTotalAvailableQty: 2000,
    nApprovedFreeQty: 1500,
    nClientOrderNo: Number(orders.sent[0]?.['10']),
  });
  expect(orders.sent).toMatchObject([{ 12: '1500', 9014: 'N1' }]);
});

test.each([
  [0, 5, HALF],
  [7, 2, 'Your depository has authorised only 2 of 3. Up to 7 can go now.'],
])(
  'Of a sale for which the other depository, after %i, blocks only %i, as many as he reads go at once',
  async (before, more, text) => {
    atOtherDepository();
    const sellWith = async (wanted: number, quantity: number, RefNum: string) => {
      const visits = phone.windows.length + 1;
      const form = await sell({ SelQty: String(wanted) });
      await expect.poll(() => phone.windows.length).toBe(visits);
      books().authorise(share().isin, quantity, { reference: RefNum });
      tell({ Status: 'Success', RefNum, BlkQty: quantity });
      await expect.poll(() => form.isUnderWay).toBe(false);
      return form;
    };
    if (before > 0) await sellWith(before, before, 'N1');
    const form = await sellWith(10, more, 'N2');
    const asked = [orders.confirmations, phone.windows.length];
    expect(orders.desk.alerts).toEqual([`${text} ${NOT_SENT}`]);
    form.SelQty = String(Math.max(before, more));
    form.SubmitOrder();
    expect([orders.confirmations, phone.windows.length]).toEqual([asked[0]! + 1, asked[1]]);
    form.ConfirmOrder();
    await expect.poll(() => orders.sent).toMatchObject([{ 12: form.SelQty, 9014: before > 0 ? 'N1' : 'N2' }]);
  },
);

test('A change that never left keeps the number of the shares that were blocked for it', async () => {
  atOtherDepository();
  const form = await sell({ ModifyFlag: true, sOriginalQty: '10', SelQty: '14', GatewayOrderNo: '7' });
  await expect.poll(() => phone.windows.length).toBe(1);
  tell({ Status: 'Success', RefNum: 'N1', BlkQty: 4 });
  await expect.poll(() => orders.confirmations).toBe(1);
  Object.assign(ScenaGlobal, { DevicePlatform: 'Android', isNetworkAvailable: false });
  form.ConfirmOrder();
  expect(await form.ending).toMatchObject({ end: 'refused' });
  ScenaGlobal.isNetworkAvailable = true;
  await new Promise((nextTap) => setTimeout(nextTap));
  form.SubmitOrder();
  expect([orders.confirmations, phone.windows.length]).toEqual([2, 1]);
  form.ConfirmOrder();
  await expect.poll(() => orders.sent).toMatchObject([{ 12: '14', 9014: 'N1' }]);
});

test('What a device has kept in its former way is sold under the number that it has', async () => {
  const day = inIndia().toDateString();
  const word = { eDISReqId: 'N1', sISINCode: share().isin, sDepository: 'NSDL', nTotalAvailableQty: 25 };
  const place = { sMktsegId: 1, sToken: share().token };
  ScenaGlobal.SafeStorage.setObject(keyOfKept(), [
    ['Mon Jan 05 2026 SELL DELIVERY 1 1001 left  N0', { EDISReqRes: { ...word, eDISReqId: 'N0' }, left: 25 }],
    [`${day} SELL DELIVERY 1 1001 left  N1`, { EDISReqRes: { ...word, ...place }, left: 10 }],
  ]);
  const form = await sell();
  expect(orders.confirmations).toBe(1);
  form.ConfirmOrder();
  await expect.poll(() => orders.sent).toMatchObject([{ 12: '10', 9014: 'N1' }]);
  atOtherDepository();
  await sell({ SelQty: '1' });
  await expect.poll(() => phone.windows.length).toBe(1);
});

/** Ten shares of a number are sold and wait at the exchange. */
async function sellUnderNumber(BlkQty: number, treatment: Treatment = {}) {
  atOtherDepository();
  orders.hearNews();
  orders.books.treat({ fill: 0, ...treatment });
  const form = await sell();
  await expect.poll(() => phone.windows.length).toBe(1);
  tell({ Status: 'Success', RefNum: 'N1', BlkQty });
  await expect.poll(() => orders.confirmations).toBe(1);
  form.ConfirmOrder();
  expect(await form.ending).toMatchObject({ end: 'done' });
  const status = () => orders.books.orders.map((order) => order.status);
  await expect.poll(status).toEqual(['PENDING']);
  const book = new fn_OrderBookViewModel(ScenaGlobal.RootScope.child());
  onTestFinished(() => book.DestroyView());
  await book.GetOrderBook();
  const cancel = () => new Promise<unknown>((sent) => CancelOrders(book.OrdList[0]!, sent));
  return { status, cancel };
}

test('Who cancels a sale after a gap in the connection sells its shares under the number that they have', async () => {
  // he repeats no number of the client's own
  orders.broker.world.isSparing = true;
  onTestFinished(() => {
    orders.broker.world.isSparing = false;
  });
  const { status, cancel } = await sellUnderNumber(10, { told: 'never' });
  await cancel();
  await expect.poll(status).toEqual(['CANCELLED']);
  (await sell()).ConfirmOrder();
  await expect.poll(() => orders.sent.at(-1)).toMatchObject({ 22: '1', 12: '10', 9014: 'N1' });
  expect([orders.sent.length, phone.windows.length]).toEqual([3, 1]);
});

test('Who has only looked at another sale sells what he cancels without a new question to his depository', async () => {
  const { status, cancel } = await sellUnderNumber(10);
  orders.broker.behave('FetchEDISDetails', { delay: 100, times: 1 });
  const asked = () => orders.broker.received('FetchEDISDetails').length;
  const before = asked();
  const form = await sell({ SelQty: '5' });
  await expect.poll(asked, { interval: 2 }).toBe(before + 1);
  leave(form);
  await expect.poll(() => form.isUnderWay).toBe(false);
  await cancel();
  await expect.poll(status).toEqual(['CANCELLED']);
  await sell();
  await expect.poll(() => orders.confirmations).toBe(2);
  expect(phone.windows).toHaveLength(1);
});

test('A sale whose cancellation is refused keeps its shares, and the others under its number stay free', async () => {
  const { cancel } = await sellUnderNumber(25);
  const refused = new Promise((heard) => {
    const token = Global.pubsub.subscribe('OLRES', (_topic, { isRefusal }) => isRefusal && heard(token));
  });
  orders.books.treat({ refuse: 'Too late' });
  await cancel();
  Global.pubsub.unsubscribe((await refused) as string);
  await sell({ SelQty: '15' });
  expect([orders.confirmations, phone.windows.length]).toEqual([2, 1]);
  await sell({ SelQty: '16' });
  await expect.poll(() => phone.windows.length).toBe(2);
});

test('Shares that the exchange has refused to convert are sold under the number that they have', async () => {
  atOtherDepository();
  orders.hearNews();
  Global.User.UserPOA = false;
  const { segment, token, symbol, series, exchange, instrument } = share();
  books().positions.of(share(), 'M').book('S', 10, 100);
  orders.books.treat({ refuse: 'Not possible' });
  const request = Object.assign(new fn_PosConvRequest(), {
    ...{ MktSegID: segment, Token: token, Symbol: symbol, Series: series },
    ...{ Quantity: 10, BuySell: '2', ProductType: 'D', SourceProductType: 'M' },
  });
  const scrip = Object.assign(new fn_Scrip(), {
    ...{ ScripDet: scripKey(segment, token), Symbol: symbol },
    ...{ ExchangeName: exchange, InstrumentName: instrument },
  });
  const refusal = new Promise((heard) => {
    const token = Global.pubsub.subscribe(
      'OLRES',
      (_topic, { MsgCode }) => MsgCode === '252' && heard(token),
    );
  });
  const converted = deliverConversion(
    new Attempt(request, request),
    { scrip, product: 'DELIVERY', quantity: 10, side: 'SELL' },
    ScenaGlobal.RootScope.child<DeliveryScope>({}),
    (terms, refused) => sendConversion({ ...terms, refused }, () => {}),
  );
  await expect.poll(() => phone.windows.length).toBe(1);
  tell({ Status: 'Success', RefNum: 'N1', BlkQty: 10 });
  expect(await converted).toMatchObject({ end: 'done' });
  Global.pubsub.unsubscribe((await refusal) as string);

  const form = await sell();
  await expect.poll(() => phone.windows.length).toBe(2);
  // nothing more can be blocked
  tell({ Status: 'Failure' });
  await expect.poll(() => [orders.confirmations, orders.desk.alerts]).toEqual([1, []]);
  form.ConfirmOrder();
  await expect.poll(() => orders.sent).toMatchObject([{ 12: '10', 9014: 'N1' }]);
});

test('A refused sale is sent again under its number, and without it only where others may have sold its shares', async () => {
  atOtherDepository();
  orders.hearNews();
  const refuse = async (form: fn_OrderEntryViewModel) => {
    await expect.poll(() => form.isUnderWay).toBe(false);
    orders.books.treat({ refuse: 'Beyond your limit of today', isInstant: true });
    form.ConfirmOrder();
    await form.ending;
    await orders.broker.hasAll();
  };
  const first = await sell();
  await expect.poll(() => phone.windows.length).toBe(1);
  books().authorise(share().isin, 11, { reference: 'N1' });
  tell({ Status: 'Success', RefNum: 'N1', BlkQty: 11 });
  await refuse(first);
  for (let n = 0; n < 2; n++) await refuse(await sell());
  await placeOrder(orders.broker.world, share(), { 11: '2', 12: '1' });
  for (let n = 0; n < 2; n++) await refuse(await sell());
  expect(orders.sent.map((sent) => sent['9014'])).toEqual(['N1', 'N1', 'N1', '', 'N1']);
  expect(phone.windows).toHaveLength(1);
});

test('What a refused sale has sold before nobody else has sold, also where no message told him of it', async () => {
  atOtherDepository();
  orders.hearNews();
  const { pass } = ResponseStore;
  const missed = vi
    .spyOn(ResponseStore, 'pass')
    .mockImplementation((record) => record.MsgCode !== '124' && pass.call(ResponseStore, record));
  onTestFinished(() => missed.mockRestore());
  const first = await sell();
  await expect.poll(() => phone.windows.length).toBe(1);
  books().authorise(share().isin, 10, { reference: 'N1' });
  tell({ Status: 'Success', RefNum: 'N1', BlkQty: 10 });
  await expect.poll(() => orders.confirmations).toBe(1);
  orders.books.treat({ refuse: 'Margin is short', fill: 2, isInstant: true });
  first.ConfirmOrder();
  await first.ending;
  await orders.broker.hasAll();
  const next = await sell({ SelQty: '8' });
  await expect.poll(() => next.isUnderWay).toBe(false);
  next.ConfirmOrder();
  await next.ending;
  expect(orders.sent.map((sent) => [sent['12'], sent['9014']])).toEqual([
    ['10', 'N1'],
    ['8', 'N1'],
  ]);
});

/** He sells ten, and then ten more of shares that lie with the broker, too. */
test.each<[string, number, Treatment, string]>([
  ['is used up goes with no sale', 10, { fill: 'all' }, ''],
  ['has enough left goes with the next one', 20, { fill: 'all' }, 'N1'],
  ['has sold nothing goes with the next one', 10, { refuse: 'Margin is short' }, 'N1'],
])('Who closes the application while he sells: a number that %s', async (_, BlkQty, treatment, number) => {
  atOtherDepository();
  orders.hearNews();
  const first = await sell();
  await expect.poll(() => phone.windows.length).toBe(1);
  books().authorise(share().isin, BlkQty, { reference: 'N1' });
  tell({ Status: 'Success', RefNum: 'N1', BlkQty });
  await expect.poll(() => orders.confirmations).toBe(1);
  orders.books.treat({ isInstant: true, ...treatment });
  first.ConfirmOrder();
  const kept = structuredClone(ScenaGlobal.SafeStorage.getObject(keyOfKept(), {}));
  await first.ending;

  // nothing but that is known of another client
  Global.User.GroupId = `GROUP${++group}`;
  ScenaGlobal.SafeStorage.setObject(keyOfKept(), kept);
  books().hold(share(), 40, { place: 'POOL' });
  const next = await sell();
  await expect.poll(() => next.isUnderWay).toBe(false);
  next.ConfirmOrder();
  await next.ending;
  expect(orders.sent.map((sent) => sent['9014'])).toEqual(['N1', number]);
});

test('Of blocked shares that a changed order may have taken, the broker is asked before they are sold', async () => {
  atOtherDepository();
  await sell({ SelQty: '14' });
  await expect.poll(() => phone.windows.length).toBe(1);
  tell({ Status: 'Success', RefNum: 'N1', BlkQty: 14 });
  await expect.poll(() => orders.confirmations).toBe(1);
  orders.broker.behave('FetchEDISDetails', { answer: refused(), times: 1 });
  const change = await sell({ ModifyFlag: true, sOriginalQty: '10', SelQty: '14', GatewayOrderNo: '7' });
  await expect.poll(() => orders.confirmations).toBe(2);
  change.ConfirmOrder();
  await expect.poll(() => orders.sent).toMatchObject([{ 12: '14', 9014: 'N1' }]);
  await sell({ SelQty: '11' });
  await expect.poll(() => phone.windows.length).toBe(2);
});

test('A yes of which the broker has not heard is told him after another login, and not asked for again', async () => {
  const hears = orders.broker.behave('UpdateEDISDPHolding', { answer: 'error' });
  const form = await sell();
  await authenticate();
  answer();
  await expect.poll(() => summary!.note).toContain('does not know of it yet');
  leave(form);
  hears();
  Global.User = Object.assign(new fn_User(), Global.User);
  await sell();
  await expect.poll(() => orders.confirmations).toBe(1);
  expect(phone.windows).toHaveLength(1);
});

test('Shares whose yes is still on its way to the broker are no part of the next visit', async () => {
  orders.broker.behave('UpdateEDISDPHolding', { answer: 'none' });
  void noteShares([{ sISINCode: share().isin, Quantity: 10 }], []);
  Global.User.UserPOA = false;
  const other = orders.scrip({ segment: 1, symbol: 'KAVERISTL' });
  const form = await orders.open(other, { BuySell: 'SELL' });
  form.SelQty = '10';
  form.ContextCtrl!['OpenCDSLSummaryModal'] = openSummary;
  form.SubmitOrder();
  await authenticate();
  const asked = Buffer.from(page().address.split('enct=')[1]!, 'base64').toString();
  expect(asked).toContain(`ISIN:'${other.isin}'`);
  expect(asked).not.toContain(share().isin);
});

test('A no in words ends the visit', async () => {
  await sell();
  await authenticate();
  tell({ Status: 'Failure', ScripDetails: 'Wrong PIN' });
  await expect.poll(() => summary!.note).toBe('Your depository has not authorised the delivery.');
});

test('A yes that comes after the session was renewed beneath the form holds for the same order there', async () => {
  const form = await sell();
  await authenticate();
  form.DestroyView();
  summary!.close();
  answer();
  const read = `Your depository has authorised the delivery for today. ${NOT_SENT}`;
  await expect.poll(() => orders.desk.alerts).toEqual([read]);
  await sell();
  expect(orders.confirmations).toBe(1);
  expect(phone.windows).toHaveLength(1);
});

test.each([
  ['Success', 40, ''],
  ['Success', 15, 'not authorised all that you asked for'],
  ['Failure', 0, 'not authorised all that you asked for'],
])('Of several shares the last one has a %s for %i: he reads "%s"', async (Status, Qty, note) => {
  Global.User.UserPOA = false;
  const shares = ['ABCIND', 'KAVERISTL'].map((symbol) => orders.scrip({ segment: 1, symbol }));
  books().clear();
  for (const each of shares) books().hold(each, 40, { place: 'CDSL' });
  const today = new TodaysShares();
  await today.load();
  const asked = today.summary.Authenticate();
  const [first, last] = shares.map(({ isin }) => ({ ISIN: isin, Status: 'Success', Qty: 40, RefNo: 'R1' }));
  const ScripDetails = JSON.stringify([first, { ...last, Status, Qty }]);
  tell({ Status: 'Success', ScripDetails });
  await asked;
  expect(today.summary.note).toContain(note);
  expect(today.summary.arryReqDataToDisplay.map(({ most }) => most)).toEqual(Qty < 40 ? [40 - Qty] : []);
  expect(today.summary.note === '').toBe(note === '');
});

test('The account with the lowest number counts, of equals the last; a refusal is asked again', async () => {
  const account = (BeneficiaryId: string, nPriority: number) => ({ BeneficiaryId, nPriority });
  const Table1 = [account('A', 2), account('B', 1), account('C', 1)];
  const answers = { ResponseCode: '', ResponseString: JSON.stringify({ Table1 }) };
  const ask = async (ResponseStatus: boolean) => {
    orders.broker.behave('getDPDetailsForEDIS', { answer: { ...answers, ResponseStatus }, times: 1 });
    const [accounts] = await Promise.all([depositoryAccounts(), depositoryAccounts()]);
    return accounts?.map(({ ClientBenfId }) => ClientBenfId);
  };
  delete Global.User.DPDetails;
  expect([await ask(false), await ask(true), await ask(false)]).toEqual([undefined, ['C'], ['C']]);
  expect(orders.broker.received('getDPDetailsForEDIS')).toHaveLength(2);
});

test('Of a bracket order that trades on while he authorises its shares, he authorises the others, too', async () => {
  Global.User.UserPOA = false;
  const { world } = orders.broker;
  const price = world.quote(share()).last + 2 * share().tick;
  const near = (factor: number) => String(Math.round((price * factor) / 100) * 100);
  const terms = { 11: '2', 14: String(price), 368: 'B', 491: '0', 498: '4', 492: near(1.1), 493: near(0.9) };
  const order = await placeOrder(world, share(), terms);
  world.trade(share(), price, 4);
  await expect.poll(() => order.traded).toBe(4);
  const row = withLegs((await ordersNow())!).find(
    ({ orderGatewayID }) => orderGatewayID === order.gatewayNumber,
  );
  const scope = ScenaGlobal.RootScope.child<DeliveryScope>({ OpenCDSLSummaryModal: openSummary });
  void convertPosition(row!, scope);
  await authenticate();
  world.trade(share(), price, 6);
  answer('Success', 4);
  summary = undefined;
  await authenticate();
  answer('Success', 6);
  const held = () => books().positions.of(share(), 'D').netQuantity;
  await expect.poll(held).toBe(-10);
});
