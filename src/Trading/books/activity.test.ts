import { expect, test } from 'vitest';
import { placeOrder } from '../../../tests/orders';
import { ordersNow } from '../known/ordersNow';
import { openOrderDesk } from '../order/fixture';
import { RecommendedOrders } from '../recommendations/orders';
import { GetOrderActivity } from './activity';

const desk = openOrderDesk();

test('Nobody who has gone on is told to try again what he had asked on another screen', async () => {
  await placeOrder(desk.broker.world, desk.scrip({ segment: 1, symbol: 'ABCIND' }));
  const [row] = (await ordersNow())!;
  desk.desk.screens.push('Main.MOrderBook');
  desk.broker.behave('*', { answer: 'cut', delay: 50 });
  const recommended = new RecommendedOrders();
  const ask = () => [
    GetOrderActivity(row!),
    recommended.open({ side: 'BUY', segment: '1', token: '22', id: '7', price: '10' }),
  ];
  const left = ask();
  desk.desk.screens.push('Main.OrderEntry');
  recommended.drop();
  await Promise.all(left);
  expect(desk.desk.alerts).toEqual([]);
  await Promise.all(ask());
  expect(desk.desk.alerts).toEqual(Array(2).fill('No answer from the server. Try again.'));
});
