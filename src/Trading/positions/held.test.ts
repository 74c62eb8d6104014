import { expect, onTestFinished, test } from 'vitest';
import type { Treatment } from '../../../practice/orders/order';
import { setMarketState } from '../../../practice/services/market';
import { positionRecords } from '../../../practice/services/netPosition';
import { type Fields, refusal, type Scrip } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { takeFailures } from '../../../tests/setup';
import { Global } from '../../Common/Global';
import { GetInteropSettings } from '../exchange/interoperability';
import { ordersNow } from '../known/ordersNow';
import { DAILY } from '../known/readPositions';
import { openOrderDesk } from '../order/fixture';
import { closedBy } from './closing';
import { Held } from './held';
import { closingText } from './squareOff';

const desk = openOrderDesk();

function hold(wanted: Partial<Scrip>, quantity: number): Scrip {
  const scrip = desk.scrip(wanted);
  const { positions } = desk.books.books(desk.broker.world.accounts[0]!);
  positions.all.length = 0;
  positions.of(scrip, 'M').book('B', quantity, desk.broker.world.quote(scrip).last);
  return scrip;
}

test('A server that refuses does not say that nothing is held, or that no order is pending', async () => {
  for (const method of ['GetNetPositionCalyrApp', 'GetOrderBookCalyrApp'])
    desk.broker.behave(method, { answer: refusal('Server busy') });
  const position = closedBy('SELL', DAILY, 'position 1 22 DELIVERY');
  expect(await Promise.all([position.left(), ordersNow()])).toEqual([undefined, undefined]);
  expect(takeFailures()).toHaveLength(2);
});

const TILL_CANCELLED = { 16: '3' };
const ELSEWHERE = { segment: 3, symbol: 'ABCIND' };

const LOTUS = { segment: 1, symbol: 'LOTUSPHRM' };

interface Waiting {
  held?: Partial<Scrip>;
  treatment?: Treatment;
  terms?: Fields;
  isClosed?: true;
  scrip?: Partial<Scrip>;
}

test.each<[string, Waiting, number]>([
  ['that the exchange has frozen closes', { treatment: { isFrozen: true } }, 10],
  ['that ended with an error closes nothing', { treatment: { refuse: 'No', refusedBy: 'exchange' } }, 0],
  ['of the day closes nothing after the close', { isClosed: true }, 0],
  ['till cancelled closes after the close, too', { isClosed: true, terms: TILL_CANCELLED }, 10],
  ['on an exchange where nothing is held closes, too', { scrip: ELSEWHERE }, 10],
  [
    'under the other symbol of its share closes, too',
    { held: { segment: 1, symbol: 'KAVERISTL' }, scrip: { segment: 3, symbol: 'KAVERI' } },
    10,
  ],
  ['for a bond of its symbol closes nothing', { held: LOTUS, scrip: { ...LOTUS, series: 'N5' } }, 0],
  [
    'for a bond of its symbol closes nothing on another exchange',
    { held: { ...LOTUS, segment: 3 }, scrip: { ...LOTUS, series: 'N5' } },
    0,
  ],
])('An order %s', async (_name, waiting, pending) => {
  const { treatment = {}, terms, isClosed, scrip: other, held: wanted } = waiting;
  await GetInteropSettings();
  const { world } = desk.broker;
  const scrip = hold(wanted ?? { segment: 1, symbol: 'ABCIND' }, 60);
  const ordered = other ? desk.scrip(other) : scrip;
  const target = String(world.quote(ordered).last + 200 * scrip.tick);
  desk.books.treat(treatment);
  await placeOrder(world, ordered, { 11: '2', 14: target, 368: 'M', ...terms });
  if (isClosed) {
    onTestFinished(() => setMarketState(world, 1, '1'));
    setMarketState(world, 1, '2');
    Global.MarketStatus?.RequestStatus();
    await expect.poll(() => Global.ExchManager?.GetMktStatus(1), { interval: 2 }).toBe('AMO');
  }
  const held = await Held.now(DAILY);
  const [position] = held!.positions;
  expect([held!.open(position!), held!.pending(position!)]).toEqual([60, pending]);
});

test('An order counts lots, also where the record of the position counts units', async () => {
  const records = positionRecords(desk.broker.world);
  onTestFinished(() => {
    records.inUnits = false;
  });
  records.inUnits = true;
  hold({ segment: 5, symbol: 'GOLD' }, 2);
  const held = await Held.now(DAILY);
  const [position] = held!.positions;
  expect(position!.Net_Qty).toBeGreaterThan(2);
  expect(closingText(position!, held!.closable(position!))).toMatch(/\|12=2\|/);
});
