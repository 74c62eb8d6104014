import { beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { orders } from '../../../practice/services/orders';
import { placeOrder } from '../../../tests/orders';
import { Global } from '../../Common/Global';
import { openChannel, pause, until } from '../../communicator/fixture';
import { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { fn_OnlineResponse } from '../../communicator/records';
import { fn_PosConvRequest } from '../../communicator/requests';
import { followConversions } from './missedConversion';
import { followOrders } from './missedNews';

const channel = openChannel();
const desk = () => orders(channel.broker.world);
let heard: string[] = [];

beforeAll(() => {
  followOrders();
  followConversions();
  Global.pubsub.subscribe('OLRES', (_topic, { MsgCode, isRefusal, MsgData }: fn_OnlineResponse) => {
    if (['122', '124'].includes(MsgCode)) heard.push(`${MsgCode}${isRefusal ? ' refused' : ''} ${MsgData}`);
  });
});

beforeEach(() => {
  heard = [];
  desk().reset();
});

const scrip = () => channel.broker.world.scrips.find(({ segment }) => segment === 1)!;

function send(): void {
  const order = Object.assign(new fn_OrderEntryRequest(), {
    OrderSide: 'BUY',
    MarketSegID: 1,
    TokenNo: scrip().token,
    Symbol: scrip().symbol,
    Series: scrip().series,
    MarketLot: 1,
    PriceTick: scrip().tick,
    DecimalLocator: scrip().locator,
    Qty: 10,
    Price: (scrip().tick * Math.round(channel.broker.world.quote(scrip()).last / scrip().tick)) / 100,
    OrderType: 1,
    Validity: 1,
    ProductType: 'D',
    ClientOrderNumber: ++Global.User.ClientOrderNumber,
  });
  Global.pubsub.publish('OEREQ', order);
}

/** The interactive connection is gone, and comes back after `during`. */
async function afterGap(during: () => Promise<void> | void): Promise<void> {
  const { interactive } = channel.broker;
  interactive.refusing = true;
  interactive.cut();
  await pause(30);
  await during();
  interactive.refusing = false;
  await until(() => expect(interactive.connections).toBe(1));
}

const TREATED = [
  [{ refuse: 'Margin is short' }, 'OMS REJECT', /^122 refused BUY 10 .*: OMS REJECT. Margin is short$/],
  [{ fill: 'all' }, 'EXECUTED', /^124 BUY 10 .*: EXECUTED$/],
  [{ fill: 4 }, 'PENDING', /^124 BUY 10 .*: 4 EXECUTED, PENDING$/],
  [{ fill: 0 }, 'PENDING', /^122 BUY 10 .*: PENDING$/],
] as const;

test.each([
  { server: 'names every number', isSparing: false },
  { server: 'names few numbers', isSparing: true },
])(
  'A server that $server tells of orders once: at once, or after the gap in which nobody listened',
  async ({ isSparing }) => {
    const { world } = channel.broker;
    world.isSparing = isSparing;
    onTestFinished(() => {
      world.isSparing = false;
    });
    channel.logIn(true);
    await channel.broker.receivesMessage('255');
    desk().treat({ fill: 4 });
    send();
    await until(() => expect(heard).toHaveLength(2));
    heard = [];
    await afterGap(async () => {
      for (const [treatment, status] of TREATED) {
        desk().treat(treatment);
        send();
        await until(() => expect(desk().orders.at(-1)?.status).toBe(status));
      }
      await pause(100);
    });
    const told = TREATED.map(([, , text]) => expect.stringMatching(text));
    await until(() => expect(heard).toEqual(expect.arrayContaining(told)));
    expect(heard).toHaveLength(told.length);
  },
);

test.each([
  [{ refuse: 'Not now' }, /not converted: .* is still 10 MARGIN/],
  [{}, /is now 10 DELIVERY/],
])('What became of a conversion in a gap: %s', async (treatment, text) => {
  const { world } = channel.broker;
  const told: string[] = [];
  const token = Global.pubsub.subscribe('OLRES', (_topic, { MsgCode, MsgData }: fn_OnlineResponse) => {
    if (MsgCode === '252') told.push(MsgData);
  });
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  desk().treat({ fill: 'all' });
  await placeOrder(world, scrip(), { 368: 'M' });
  await until(() => expect(desk().orders[0]?.status).toBe('EXECUTED'));
  await afterGap(async () => {
    desk().treat(treatment);
    const { segment, token: Token, symbol, series } = scrip();
    const request = { MktSegID: segment, Token, Symbol: symbol, Series: series, Quantity: 10, BuySell: '1' };
    Global.pubsub.publish('POSCONVREQ', {
      ...new fn_PosConvRequest(),
      ...request,
      ...{ SourceProductType: 'M', ProductType: 'D' },
    });
    await channel.broker.receives('ProcessCommRequest', ({ fields }) => fields['64'] === '250');
    await pause(100);
  });
  await until(() => expect(told).toEqual([expect.stringMatching(text)]));
  Global.pubsub.unsubscribe(token);
});
