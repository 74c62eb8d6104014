import { afterEach, describe, expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { hasWebKit } from '../../tools/webkit.mjs';
import { openRoad } from '../harness';
import { findScrip, placeOrder } from '../orders';
import { until, WebKitRoad } from '../webkit';

/** Safari breaks off the calls and connections of a page that is left, and shows it again as it was. */
describe.skipIf(!hasWebKit())('WebKit shows a page again', () => {
  const road = openRoad({ pace: 300 });
  const webkit = new WebKitRoad(road);

  afterEach(() => orders(road.broker.world).reset());

  const leave = () => webkit.open(`${road.broker.address}/icon.svg`);
  const comeBack = () => webkit.ask('POST', '/back', {});

  test('Who has logged out, and left the page before the answer, is logged out and reads nothing else', async () => {
    await webkit.logIn();
    await webkit.run(() => window.logOut());
    const answers = road.broker.behave('LogOff', { delay: 5000 });
    await webkit.tap('button', 'Yes');
    await road.broker.receives('LogOff');
    await leave();
    answers();
    await comeBack();
    await webkit.find('.message .popup-body', 'You have successfully logout!');
    expect(await webkit.run(() => document.querySelectorAll('.toast, .message').length)).toBe(1);
    road.takeErrors();
  });

  test('What the bank has said meanwhile is read', async () => {
    await webkit.logIn();
    await webkit.openScreen('Main.FundsView');
    await webkit.tap('button', 'Transfer funds');
    await webkit.fill('input', 'Amount in rupees', '100');
    const [own] = await webkit.windows();
    await webkit.tap('button', 'Add money');
    const bank = await until('The bank', async () => (await webkit.windows()).find((each) => each !== own));
    await leave();
    await webkit.look(bank);
    await webkit.tap('button', 'Pay');
    await road.broker.receives('POST /pages/PaymentGateway/ProcessSendData.aspx');
    await webkit.look(own!);
    await comeBack();
    await webkit.find('h1 b', 'Paid');
    road.takeErrors();
  });

  test('What has traded meanwhile is told, and prices move again', async () => {
    const { world } = road.broker;
    await webkit.logIn();
    const scrip = findScrip(world, { segment: 1, symbol: 'ABCIND' });
    const below = Math.floor((world.quote(scrip).close * 0.95) / scrip.tick) * scrip.tick;
    const order = await placeOrder(world, scrip, { 14: String(below) });
    // the book is read once after a login: what had traded before is no news
    await road.broker.receives('GetOrderBookCalyrApp');
    await leave();
    world.trade(scrip, order.price, order.quantity);
    await comeBack();
    await webkit.openScreen('Main.WatchList');
    const price = () => webkit.run(() => document.querySelector('.screen:not([inert]) .scrip')?.textContent);
    const before = await until('A price', price);
    await until('Another price', async () => (await price()) !== before);
    await until('The trade', () =>
      webkit.run(() => document.querySelector('.toast')?.textContent?.includes('Executed')),
    );
    road.takeErrors();
  });
});
