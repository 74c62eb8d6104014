import { expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { openRoad } from '../harness';
import { findScrip, placeOrder } from '../orders';
import { refuseEach } from '../refusedWays';
import { SHARE } from '../ways';

/** Who wants to close or keep what he holds, and may not: he reads it, and holds what the broker says. */

const road = openRoad();

refuseEach(road, {
  'all positions': {
    'in the answer': [/^Sell 150 NIFTY \d\d [A-Z]{3}'\d\d on NSE: Margin is short$/],
    'by the gateway': [/^Rejected: Sell 150 NIFTY \d\d [A-Z]{3}'\d\d on NSE. Margin is short$/],
    'late and twice': [/^New Order .* Margin is short$/],
    'only in the book': [/^Sell 150 NIFTY \d\d [A-Z]{3}'\d\d on NSE at market: Rejected. Margin is short$/],
    'in a gap': [/^Sell 150 NIFTY \d\d [A-Z]{3}'\d\d on NSE at market: Rejected. Margin is short$/],
    'after a part has traded': [/^Trade .* SOLD .* 4 at/, /^New Order .* Margin is short$/],
    'by the broker himself': [/^Cancelled by the broker: /],
  },
  'a position on two exchanges': {
    'in the answer': [/^Sell 40 ABCIND: Margin is short$/, /^Sell 60 ABCIND: Margin is short$/],
    'late and twice': [/^2 orders rejected$/],
    'in a gap': [/^2 orders rejected$/],
  },
  'a converted position': {
    'in the answer': [/^Position not converted: NIFTY is still 150 .* The answer .*: Margin is short$/],
    'by the gateway': [/Rejected.* Margin is short$/],
    'late and twice': [/Margin is short/],
    'only in the book': [/^Position not converted: NIFTY is still/],
    'in a gap': [/^Position not converted: NIFTY is still/],
    'and the answer is lost': [/^No answer to your conversion/, /^Position not converted: NIFTY is still/],
  },
});

test('Whose stop loss the exchange cancels reads it on any screen, and his target still waits', async () => {
  const { world } = road.broker;
  const page = await road.logIn();
  const scrip = findScrip(world, SHARE);
  const near = (factor: number) => String(Math.round((world.quote(scrip).close * factor) / 100) * 100);
  orders(world).treat({ fill: 'all' });
  const order = await placeOrder(world, scrip, {
    368: 'B',
    491: '0',
    498: '4',
    492: near(0.9),
    493: near(1.1),
  });
  await expect.poll(() => order.cover?.profit?.status).toBe('PENDING');
  orders(world).end(order.cover!.stopLoss!, 'CANCELLED');
  await page
    .getByText(/^Stop loss cancelled: Sell 10 ABCIND below .* Your position stands without it\.$/)
    .waitFor();
  await road.picture(page, 'stop-loss-lost');
  expect(order.cover!.profit!.status).toBe('PENDING');
});
