import { expect, test } from 'vitest';
import { Global } from '../../Common/Global';
import { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { fn_OnlineResponse } from '../../communicator/records';
import { OrderNews } from './news';

const request = (values: Partial<fn_OrderEntryRequest>) => Object.assign(new fn_OrderEntryRequest(), values);

function tell(MsgCode: string, MsgData: string, numbers: Partial<fn_OnlineResponse>) {
  const record = Object.assign(new fn_OnlineResponse(), { MsgCode, MsgData, ...numbers });
  Global.pubsub.deliver('OLRES', record);
}

test.each([
  ["by the client's number", { ClientOrderNumber: '5' }, { ClientOrderNumber: '6' }],
  ['in the order of their sending', {}, {}],
])('Two orders under way are told apart %s, then by their number at the gateway', (_case, first, second) => {
  const orders = [
    new OrderNews(request({ ClientOrderNumber: 5 })),
    new OrderNews(request({ ClientOrderNumber: 6 })),
  ];
  for (const order of orders) order.follow();
  tell('123', '', { ...first, GatewayOrderNo: '70', RequestType: '1' });
  tell('123', 'No margin', { ...second, GatewayOrderNo: '71', RequestType: '1', isRefusal: true });
  tell('124', 'Traded', { GatewayOrderNo: '70' });
  // of an earlier session, whose numbers began at 1, too
  tell('124', 'Older', { ClientOrderNumber: '5', GatewayOrderNo: '12' });
  expect(orders.map(({ records }) => records.map(({ MsgData }) => MsgData))).toEqual([
    ['Traded'],
    ['No margin'],
  ]);
  for (const order of orders) order.end();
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

test('An order without an answer is heard of once, and takes no answer of a later one', () => {
  const lost = new OrderNews(request({ ClientOrderNumber: 5 }));
  const next = new OrderNews(request({ ClientOrderNumber: 6 }));
  const heard: string[] = [];
  lost.follow();
  lost.hearLate((text) => heard.push(text));
  next.follow();
  tell('123', '', { GatewayOrderNo: '71', RequestType: '1' });
  tell('122', 'Next', { GatewayOrderNo: '71', RequestType: '1' });
  expect([heard, next.records.map(({ MsgData }) => MsgData)]).toEqual([[], ['Next']]);
  for (const text of ['Pending', 'Changed'])
    tell('122', text, { ClientOrderNumber: '5', GatewayOrderNo: '70' });
  expect(heard).toEqual(['Pending']);
  next.end();
});
