import { expect, onTestFinished, test } from 'vitest';
import { Global } from '../../Common/Global';
import { SendLogOut } from '../../Common/login/sessionEnd';
import { beside, books, client, desk, ROADS, trade } from './fixture';

/** The broker gives two products one name from the next login on. */
async function logInWith(names: string): Promise<void> {
  const { world } = desk.broker;
  const account = client();
  await SendLogOut('menu');
  await expect.poll(() => Global.IsGuestUser, { interval: 2 }).toBe(true);
  world.productNames = names;
  onTestFinished(() => {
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
    ['DELIVERY:MARGIN', SHARES, ['form', 'bulk', 'all'], [LONG, LONG.toReversed(), AGAINST]],
    ['CARRYFORWARD:INTRADAY', FUTURES, ['form', 'all'], [LONG, LONG.toReversed(), SHORT]],
  ] as const
).flatMap(([names, places, roads, held]) =>
  roads.flatMap((road) =>
    held.flatMap((rows) =>
      (road === 'all' ? ['MD'] : ['M', 'D']).map((closed) => [names, road, rows, closed, places] as const),
    ),
  ),
);

test.each(cases)('With "%s" the road "%s" closes of %j what it names: %s', async (...each) => {
  const [names, road, rows, closed, places] = each;
  await logInWith(names);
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
});
