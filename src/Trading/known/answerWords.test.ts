import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { Treatment } from '../../../practice/orders/order';
import { orders } from '../../../practice/services/orders';
import { forgetSession } from '../../Common/atSessionEnd';
import { Global } from '../../Common/Global';
import { openChannel, until } from '../../communicator/fixture';
import { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { Awaited } from '../../communicator/requestEndings';
import { fn_PosConvRequest } from '../../communicator/requests';
import { tellAnswers, wordsUnlessTaken } from './answerWords';
import { followConversions } from './missedConversion';
import { followOrders } from './missedNews';

const channel = openChannel();
const desk = () => orders(channel.broker.world);
const told: string[] = [];

beforeAll(() => {
  followOrders();
  followConversions();
  tellAnswers();
  Global.pubsub.subscribe('OLRES', (_topic, { MsgCode, MsgData, Notice, isBooked, isRefusal }) => {
    if (MsgCode === '121' && Notice) told.push(Notice);
    if (isBooked && isRefusal && MsgCode !== '252') told.push(MsgData);
  });
});

// a second try begins with empty books, too
beforeEach(() => {
  told.length = 0;
  desk().reset();
  forgetSession();
});

const scrips = () => channel.broker.world.scrips.filter(({ segment }) => segment === 1);

const request = (place: number, terms: Partial<fn_OrderEntryRequest> = {}): fn_OrderEntryRequest => {
  const scrip = scrips()[place]!;
  return {
    ...new fn_OrderEntryRequest(),
    ...{ OrderSide: 'BUY', MarketSegID: 1, TokenNo: scrip.token, Symbol: scrip.symbol, Series: scrip.series },
    ...{ MarketLot: 1, PriceTick: scrip.tick, DecimalLocator: scrip.locator, OrderType: 1, Validity: 1 },
    ...{ Qty: 10, Price: channel.broker.world.quote(scrip).last / 100, ProductType: 'D' },
    ...terms,
  };
};

/** Once it is answered: what the client reads of that comes later. */
async function send<T extends object>(
  topic: 'OEREQ' | 'POSCONVREQ',
  sent: T & Awaited,
  treatment: Treatment,
): Promise<{ words: Promise<string> }> {
  desk().treat(treatment);
  const { text } = await new Promise<{ text?: string }>((ended) => {
    Global.pubsub.publish(topic, Object.assign(sent, { ended }) as never);
  });
  return { words: wordsUnlessTaken(sent as never, text) };
}

const NO = 'Try again after 10:00';
/** What is done with a request, and what he reads of the service's answer. */
const TREATMENTS: [Treatment, string][] = [
  [{ says: 'Order placed', fill: 0 }, ''],
  [{ says: 'Order placed', fill: 0, told: 'never' }, ''],
  // said of what was refused, they are none that he need not read
  [{ says: NO, refuse: NO, refusedBy: 'gateway' }, ''],
  [{ refuse: NO, refusedBy: 'answer' }, NO],
];

const place = (terms: Partial<fn_OrderEntryRequest>, treatment: Treatment) =>
  send(
    'OEREQ',
    { ...new fn_OrderEntryRequest(), ...terms, ClientOrderNumber: ++Global.User.ClientOrderNumber },
    treatment,
  );

/** Of an order that waits. */
const ask = (asked: Partial<fn_OrderEntryRequest>) => async (terms: fn_OrderEntryRequest, how: Treatment) => {
  await place(terms, { fill: 0 });
  const order = await vi.waitFor(() => {
    const sent = desk().orders.find(({ scrip }) => scrip.token === terms.TokenNo);
    expect(sent?.status).toBe('PENDING');
    return sent!;
  });
  const { clientNumber: ClientOrderNumber, gatewayNumber: GatewayOrderNo, orderTime: OrderTime } = order;
  const numbers = { ClientOrderNumber, GatewayOrderNo, OrderTime, ExchangeOrderNo: order.exchangeNumber };
  const { Key } = new fn_OrderEntryRequest();
  return send('OEREQ', { ...terms, ...numbers, ...asked, Key }, how);
};

const convert = ({ TokenNo: Token, Symbol: symbol, Series }: fn_OrderEntryRequest, how: Treatment) => {
  const { positions } = desk().books(channel.session.account);
  positions.of(channel.broker.world.scrip('1', String(Token))!, 'M').book('B', 10, 240_000);
  const terms = { MktSegID: 1, Token, Symbol: symbol, Series, Quantity: 10, BuySell: '1' };
  const products = {
    SourceProductType: 'M',
    ProductType: 'D',
    before: { type: 1 as const, source: 10, target: 0, targetNet: 0 },
  };
  return send('POSCONVREQ', { ...new fn_PosConvRequest(), ...terms, ...products }, how);
};

const REQUESTS = [place, ask({ ModifyFlag: true, Qty: 5 }), ask({ CancelFlag: true }), convert];

test('No word of the service decides anything: he reads it only where nothing else shows that it took his request', async () => {
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  const cases = REQUESTS.flatMap((run) => TREATMENTS.map(([how, words]) => ({ run, how, words })));
  const read: Promise<string>[] = [];
  // each has a share of its own
  for (const { run, how } of cases) read.push((await run(request(read.length), how)).words);
  expect(await Promise.all(read)).toEqual(cases.map(({ words }) => words));
  await until(() =>
    expect(told.toSorted()).toEqual([
      expect.stringMatching(`^Buy 10 .*: ${NO}$`),
      expect.stringMatching(`^Not cancelled: Buy 10 .* The answer to your request was: ${NO}$`),
      expect.stringMatching(`^Not changed: Buy 10 .* The answer to your request was: ${NO}$`),
    ]),
  );
});
