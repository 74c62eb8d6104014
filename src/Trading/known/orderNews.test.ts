import { expect, test } from 'vitest';
import type { Ending } from '../../Common/attempt';
import { Global } from '../../Common/Global';
import { awaitNumber, completeNumbers, orderInBook } from '../../communicator/orderNumbers';
import { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { fn_OnlineResponse } from '../../communicator/records';
import { OrderNews } from './orderNews';

const request = (values: Partial<fn_OrderEntryRequest>) => Object.assign(new fn_OrderEntryRequest(), values);

/** The news of a new order that leaves now. */
function send(ClientOrderNumber: number, end: Ending['end'] = 'done'): OrderNews {
  const order = request({ ClientOrderNumber });
  const news = new OrderNews(order);
  news.follow();
  void awaitNumber(order, async () => ({ end }));
  return news;
}

function tell(MsgCode: string, MsgData: string, numbers: Partial<fn_OnlineResponse>) {
  const record = Object.assign(new fn_OnlineResponse(), { MsgCode, MsgData, ...numbers });
  completeNumbers(record);
  Global.pubsub.deliver('OLRES', record);
}

const texts = (orders: readonly OrderNews[]) =>
  orders.map(({ records }) => records.map(({ MsgData }) => MsgData));

test.each([
  ["by the client's number", { ClientOrderNumber: '5' }, { ClientOrderNumber: '6' }],
  ['in the order of their sending', {}, {}],
])(
  'Two orders under way are told apart %s, then by the number of the gateway or the exchange',
  async (name, first, second) => {
    // each case has numbers of its own at the gateway
    const number = (id: string) => `${name.length}${id}`;
    // of an earlier session, whose numbers began at 1, too
    const older = { ClientOrderNumber: '5', GatewayOrderNo: number('12') };
    orderInBook({ own: '5', gateway: number('12') });
    const orders = [send(5), send(6)];
    tell('124', 'Older', { ...older });
    // some servers say everything twice
    for (let times = 0; times < 2; times++)
      tell('123', '', { ...first, GatewayOrderNo: number('70'), RequestType: '1' });
    tell('123', 'No margin', {
      ...second,
      GatewayOrderNo: number('71'),
      RequestType: '1',
      isRefusal: true,
    });
    tell('122', 'Pending', { GatewayOrderNo: number('70'), ExchangeOrderNo: number('901') });
    tell('124', 'Traded', { ExchangeOrderNo: number('901') });
    tell('124', 'Older', { ...older });
    // which order was refused may be known only now
    await expect.poll(() => texts(orders)).toEqual([['Traded', 'Pending'], ['No margin']]);
    for (const order of orders) order.end();
  },
);

test('The next client hears nothing of an order that had no answer, and all of his own', () => {
  Global.User.UserId = 'ASHA01';
  const lost = send(5, 'unknown');
  const heard: string[] = [];
  lost.hearLate(({ MsgData }) => heard.push(MsgData));
  Global.User.UserId = 'VIKRAM02';
  const next = send(5);
  tell('122', 'Traded', { ClientOrderNumber: '5', GatewayOrderNo: '80' });
  expect([heard, ...texts([next])]).toEqual([[], ['Traded']]);
  Global.User.UserId = 'ASHA01';
  tell('122', 'Pending', { ClientOrderNumber: '5', GatewayOrderNo: '81' });
  expect(heard).toEqual(['Pending']);
  next.end();
  Global.User.UserId = '';
});

test('A trade says nothing of a cancellation that is under way', async () => {
  const cancellation = new OrderNews(request({ GatewayOrderNo: '70', CancelFlag: true }));
  cancellation.follow();
  let hasArrived = false;
  void cancellation.arrival.then(() => {
    hasArrived = true;
  });
  tell('124', 'Traded', { GatewayOrderNo: '70' });
  await Promise.resolve();
  expect(hasArrived).toBe(false);
  tell('122', 'Cancelled', { GatewayOrderNo: '70', RequestType: '3' });
  await cancellation.arrival;
  cancellation.end();
});

test('An order without an answer is heard of once, and takes no answer of a later one', async () => {
  const lost = send(5, 'unknown');
  const heard: string[] = [];
  lost.hearLate(({ MsgData }) => heard.push(MsgData));
  await Promise.resolve();
  const next = send(6);
  tell('123', '', { GatewayOrderNo: '91', RequestType: '1' });
  tell('122', 'Next', { GatewayOrderNo: '91', RequestType: '1' });
  expect([heard, ...texts([next])]).toEqual([[], ['Next']]);
  // the book knows it first
  orderInBook({ own: '5', gateway: '90' });
  for (const text of ['Pending', 'Changed'])
    tell('122', text, { ClientOrderNumber: '5', GatewayOrderNo: '90' });
  expect(heard).toEqual(['Pending']);
  next.end();
});

test.each([true, false])(
  'An order of another session that has the same number is not taken for his own; named first: %s',
  (isFirst) => {
    const order = request({ ClientOrderNumber: 5, TokenNo: '1234', OrderSide: 'BUY' });
    const own = new OrderNews(order);
    own.follow();
    void awaitNumber(order, async () => ({ end: 'done' }));
    const number = { ClientOrderNumber: '5' };
    const other = { ...number, GatewayOrderNo: `${isFirst}201`, Token: '999', OrderSide: 'BUY' };
    const ours = { ...number, GatewayOrderNo: `${isFirst}202`, Token: '1234', OrderSide: 'BUY' };
    const named = [other, ours].map(({ GatewayOrderNo }) => ({
      ...number,
      GatewayOrderNo,
      RequestType: '1',
    }));
    for (const each of isFirst ? named : named.reverse()) tell('123', '', each);
    tell('124', 'Bought elsewhere', other);
    tell('124', 'Sold elsewhere', { ...other, Token: '1234', OrderSide: 'SELL' });
    tell('122', 'Refused', { ...ours, isRefusal: true });
    expect(texts([own])).toEqual([['Refused']]);
    own.end();
  },
);

test.each([
  ['the only one of its terms', [10], ['Refused']],
  ['the first of two alike', [10, 10], ['Refused']],
  ['of another quantity', [20], []],
])('An order that a server tells without its number, and nothing before it: %s', (name, sent, heard) => {
  const orders = sent.map((Qty, at) => {
    const order = request({ ClientOrderNumber: 30 + at, TokenNo: '77', OrderSide: 'BUY', Qty });
    const news = new OrderNews(order);
    news.follow();
    void awaitNumber(order, async () => ({ end: 'done' }));
    return news;
  });
  const GatewayOrderNo = `7${name.length}`;
  const terms = { Token: '77', OrderSide: 'BUY', OrderQuantity: 10, RequestType: '1' };
  tell('122', 'Refused', { GatewayOrderNo, ...terms });
  expect(orders[0]!.records.map(({ MsgData }) => MsgData)).toEqual(heard);
  for (const order of orders) {
    order.end();
    const own = String(order.order!.ClientOrderNumber);
    orderInBook({ own, gateway: `${GatewayOrderNo}${own}` });
  }
});
