/*
 * Refuses what he asks for his positions, and checks the words he reads against what the books
 * still hold. The table names the expected texts for closing and converting, and refuseEach plays
 * them through. Two tests of their own follow: one loses the stop loss of a filled order while its
 * target lives on, the other closes three positions of which one is refused. In both, the desk is
 * told its treatment before the order leaves.
 */
import { expect, onTestFinished, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { findScrip, placeOrder } from '../orders';
import { refuseEach } from '../refusedWays';
import { button, SHARE, strip } from '../ways';

/** Who wants to close or keep what he holds, and may not: he reads it, and holds what the broker says. */

const road = openRoad();

// The NIFTY patterns leave day, month and year of the contract open, so they hold for whichever
// expiry is in use. Two exchanges mean two sells, of 40 and 60: refused in the answer each has its
// own text, refused later they share "2 orders rejected". When 4 of 150 have traded he reads two
// texts, one for the part sold and one for the rest.
refuseEach(road, {
  'all positions': {
    'in the answer': [/^Sell 150 NIFTY \d\d [A-Z]{3}'\d\d on NSE at market: Margin is short$/],
    'by the gateway': [/^Rejected: Sell 150 NIFTY \d\d [A-Z]{3}'\d\d on NSE at market\. Margin is short$/],
    'late and twice': [/^Rejected: Sell 150 NIFTY .* at market\. Margin is short$/],
    'only in the book': [/^Sell 150 NIFTY \d\d [A-Z]{3}'\d\d on NSE at market: Rejected. Margin is short$/],
    'in a gap': [/^Sell 150 NIFTY \d\d [A-Z]{3}'\d\d on NSE at market: Rejected. Margin is short$/],
    'after a part has traded': [
      /^Sold 4 of 150 NIFTY .* at [\d,.]+$/,
      /^Rejected: Sell 150 NIFTY .* at market, of which 4 have traded\. Margin is short$/,
    ],
    'by the broker himself': [/^Cancelled by the broker: /],
  },
  'a position on two exchanges': {
    'in the answer': [
      /^Sell 40 ABCIND at [\d,.]+: Margin is short$/,
      /^Sell 60 ABCIND at [\d,.]+: Margin is short$/,
    ],
    'late and twice': [/^2 orders rejected$/],
    'in a gap': [/^2 orders rejected$/],
  },
  'a converted position': {
    'in the answer': [
      /^Position not converted: NIFTY .* on NSE is still 150 .* The answer .*: Margin is short$/,
    ],
    'by the gateway': [/Rejected.* Margin is short$/],
    'late and twice': [/Margin is short/],
    'only in the book': [/^Not known yet whether your position was converted: NIFTY .* on NSE is still/],
    'in a gap': [/^Not known yet whether your position was converted: NIFTY .* on NSE is still/],
    'and the answer is lost': [
      /^No answer to your conversion/,
      /^Not known yet whether your position was converted: NIFTY .* on NSE is still/,
    ],
  },
});

test('Whose stop loss the exchange cancels reads it on any screen, and his target still waits', async () => {
  const { world } = road.broker;
  const page = await road.logIn();
  const scrip = findScrip(world, SHARE);
  // Rounds to a multiple of 100. A close of 25037 gives 22533.3 at 0.9 and thus "22500", and
  // 27540.7 at 1.1 and thus "27500".
  const near = (factor: number) => String(Math.round((world.quote(scrip).close * factor) / 100) * 100);
  orders(world).treat({ fill: 'all' });
  const order = await placeOrder(world, scrip, {
    368: 'B',
    491: '0',
    498: '4',
    492: near(0.9),
    493: near(1.1),
  });
  // The cover appears only some time after the order. Until the target is pending, the assertions
  // on cover in the next lines would not hold.
  await expect.poll(() => order.cover?.profit?.status).toBe('PENDING');
  orders(world).end(order.cover!.stopLoss!, 'CANCELLED');
  await page
    .getByText(/^Stop loss cancelled: Sell 10 ABCIND below .* Your position stands without it\.$/)
    .waitFor();
  await road.picture(page, 'stop-loss-lost');
  // Read from the books after the news has arrived: losing one leg has not ended the other.
  expect(order.cover!.profit!.status).toBe('PENDING');
});

test('Of three positions that he closes at once he reads which one stays, also from a broker who repeats no number', async () => {
  const { world } = road.broker;
  const desk = orders(world);
  // The value from before is kept, as the world is shared with the other tests and must be put
  // back as it was.
  const { isSparing } = world;
  Object.assign(world, { isSparing: true, hidesOwnNumbers: true });
  onTestFinished(() => void Object.assign(world, { isSparing, hidesOwnNumbers: false }));
  const { positions } = desk.books(world.accounts[0]!);
  positions.all.length = 0;
  for (const symbol of ['ABCIND', 'OMEGABNK', 'DELTACO']) {
    const scrip = findScrip(world, { segment: 1, symbol });
    positions.of(scrip, 'M').book('B', 30, world.quote(scrip).last);
  }
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  await strip(page, 'Portfolio');
  await button(page, /^Open positions/).tap();
  await button(page, 'Close all').tap();
  // Each call serves one order: two fill and one is refused, the first of them with a delay of 200
  // ms, so the answers need not come in the order of sending.
  desk.treat({ fill: 'all', arrivesLateMs: 200 });
  desk.treat({ refuse: 'Server busy', refusedBy: 'gateway' });
  desk.treat({ fill: 'all' });
  await button(page, 'YES').tap();
  const held = () => positions.all.filter(({ netQuantity }) => netQuantity !== 0);
  await expect.poll(() => held().length).toBe(1);
  // Taken from the position that is left, as it is not fixed which of the three meets the refusal.
  const name = held()[0]!.scrip.symbol;
  await page.getByText(`Rejected: Sell 30 ${name} at market. Server busy`).waitFor();
  await road.picture(page, 'close-all-one-refused');
});
