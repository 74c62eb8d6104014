import { expect, onTestFinished, test } from 'vitest';
import { bookWords } from '../../../practice/orders/words';
import { placeOrder } from '../../../tests/orders';
import { Global } from '../../Common/Global';
import { SendLogOut } from '../../Common/login/sessionEnd';
import { CancelOrders } from '../books/cancellation';
import { openingText } from '../books/modification';
import { ordersNow } from '../known/ordersNow';
import { DAILY } from '../known/readPositions';
import { beside, books, client, desk, openModel, ROADS, scope, trade } from './fixture';
import { Held } from './held';

/** The broker gives two products one name from the next login on, in his books as well or not. */
async function logInWith(names: string, areBooksRenamed = false): Promise<void> {
  const { world } = desk.broker;
  const account = client();
  await SendLogOut('menu');
  await expect.poll(() => Global.IsGuestUser, { interval: 2 }).toBe(true);
  world.productNames = names;
  bookWords(world).areGiven = areBooksRenamed;
  onTestFinished(() => {
    bookWords(world).areGiven = false;
    world.productNames = '';
  });
  await desk.logIn(account);
  desk.desk.alerts.length = 0;
}

const SHARES = [
  { segment: 1, symbol: 'ABCIND' },
  { segment: 3, symbol: 'ABCIND' },
];
const FUTURES = [{ segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' }];

/** What is held of each product, in the order of the rows. */
type Rows = readonly (readonly [product: string, quantity: number])[];
const LONG: Rows = [
  ['M', 150],
  ['D', 75],
];
/** Where the books name them alike, nothing in their rows differs. */
const EQUAL: Rows = [
  ['D', 75],
  ['M', 75],
];
const AGAINST: Rows = [
  ['M', -150],
  ['D', 75],
];
const SHORT: Rows = [
  ['D', -75],
  ['M', -150],
];

const cases = (
  [
    ['DELIVERY:MARGIN', 'built-in', SHARES, ['form', 'bulk', 'all'], [LONG, LONG.toReversed(), AGAINST]],
    ['DELIVERY:MARGIN', 'new', SHARES, ['form', 'bulk'], [LONG, LONG.toReversed()]],
    ['DELIVERY:MARGIN', 'new', SHARES, ['all'], [LONG, EQUAL]],
    ['CARRYFORWARD:INTRADAY', 'built-in', FUTURES, ['form', 'all'], [LONG, LONG.toReversed(), SHORT]],
    ['CARRYFORWARD:Normal;INTRADAY:Normal', 'new', FUTURES, ['form', 'all'], [LONG.toReversed(), SHORT]],
  ] as const
).flatMap(([names, booked, places, roads, held]) =>
  roads.flatMap((road) =>
    held.flatMap((rows) =>
      (road === 'all' ? ['MD'] : ['M', 'D']).map(
        (closed) => [names, booked, road, rows, closed, places] as const,
      ),
    ),
  ),
);

test.each(cases)(
  'With "%s" and %s names in the books, "%s" closes of %j what it says: %s',
  async (...each) => {
    const [names, booked, road, rows, closed, places] = each;
    await logInWith(names, booked === 'new');
    const { world } = desk.broker;
    const { positions } = books();
    positions.all.length = 0;
    const scrips = places.slice(0, road === 'bulk' ? 2 : 1).map((place) => desk.scrip(place));
    for (const [product, quantity] of rows)
      for (const scrip of scrips)
        positions
          .of(scrip, product)
          .book(quantity > 0 ? 'B' : 'S', Math.abs(quantity), world.quote(scrip).last);
    beside.meanwhile = () => {};
    beside.single = places[0]!;
    const chosen = rows.find(([product]) => product === closed);
    beside.quantity = chosen && chosen[1] * scrips.length;
    onTestFinished(() => {
      beside.quantity = undefined;
    });
    await ROADS[road]!();
    await trade();
    for (const { scrip, price } of desk.books.orders) world.trade(scrip, price, 1000);
    const open = rows.map(([product]) => scrips.map((scrip) => positions.of(scrip, product).netQuantity));
    expect(open).toEqual(
      rows.map(([product, held]) => scrips.map(() => (closed.includes(product) ? 0 : held))),
    );
  },
);

test('Each of two products of one name has its own orders, and can become the other one', async () => {
  await logInWith('DELIVERY:MARGIN');
  const { world } = desk.broker;
  const scrip = desk.scrip(SHARES[0]!);
  const { positions } = books();
  positions.all.length = 0;
  const { last } = world.quote(scrip);
  positions.of(scrip, 'M').book('B', 60, last);
  positions.of(scrip, 'D').book('B', 40, last);
  const order = { 11: '2', 12: '10', 14: String(last + 20 * scrip.tick), 368: 'D' };
  await placeOrder(world, scrip, order);

  const held = (await Held.now(DAILY))!;
  expect(held.positions.map((each) => [each.Net_Qty, held.pending(each)])).toEqual([
    [60, 0],
    [40, 10],
  ]);
  CancelOrders((await ordersNow())![0]!, () => {});
  await expect.poll(() => desk.sent).toMatchObject([{ 22: '3', 368: 'D' }]);

  const model = await openModel();
  const form = await model.Convert(model.NpsList.find(({ Net_Qty }) => Net_Qty === 40)!);
  expect(form!.ToProduct.map(({ ProductTypeID }) => ProductTypeID)).toEqual(['M', 'MF']);
  await form!.OnSubmit(scope());
  expect([positions.of(scrip, 'M').netQuantity, positions.of(scrip, 'D').netQuantity]).toEqual([100, 0]);
});

test.each([
  ['M', 'told'],
  ['D', 'told'],
  ['M', 'not told'],
  ['D', 'not told'],
])(
  'Where the books write one name for both, an order of product %s, %s, is changed and withdrawn as what it is',
  async (product, news) => {
    await logInWith('DELIVERY:MARGIN', true);
    const isTold = news === 'told';
    if (isTold) desk.hearNews();
    const { world } = desk.broker;
    const scrip = desk.scrip(SHARES[0]!);
    const price = String(world.quote(scrip).last - 20 * scrip.tick);
    const order = await placeOrder(world, scrip, { 14: price, 368: product });
    if (!isTold) desk.hearNews();
    const [row] = (await ordersNow())!;
    const change = async () => {
      const form = desk.blank();
      form.PopulateOE(openingText(row!));
      form.SelQty = '7';
      await form.SubmitOrder();
      form.ConfirmOrder();
      await expect.poll(() => form.isUnderWay).toBe(false);
      await new Promise((told) => setTimeout(told, 100));
    };
    await change();
    // the gateway says that it knows no such order, and he tries again
    if (order.quantity !== 7 && !isTold) await change();
    expect(order.quantity).toBe(7);
    CancelOrders(row!, () => {});
    await expect.poll(() => order.status).toBe('CANCELLED');
  },
);
