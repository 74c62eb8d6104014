import { expect, test } from 'vitest';
import { seededRandom } from '../../practice/random';
import type { Ending } from '../Common/attempt';
import { Global } from '../Common/Global';
import { awaitNumber, completeNumbers, orderInBook, orderOf } from './orderNumbers';
import { fn_OrderEntryRequest } from './orderRequest';
import { fn_OnlineResponse } from './records';

type Told = Partial<fn_OnlineResponse>;

let clients = 0;

const TOLD_BY = {
  acknowledgement: { MsgCode: '123', RequestType: '1' },
  exchange: { MsgCode: '122', RequestType: '1' },
  trade: { MsgCode: '124' },
};

/** Four that leave side by side, each for another quantity, and what is told of them. */
function ordersOf(random: () => number) {
  const pick = <T>(...all: T[]): T => all[Math.floor(random() * all.length)]!;
  const isFalling = pick(true, false);
  return [1, 2, 3, 4].map((place) => {
    const Qty = 10 * (isFalling ? 5 - place : place);
    const scrip = { TokenNo: pick('1', '1', '2'), OrderSide: pick('BUY', 'BUY', 'SELL') };
    const taken = { ...TOLD_BY.exchange, OrderQuantity: Qty };
    const trades = pick([Qty], [4, Qty - 4]).map((Quantity) => ({ ...TOLD_BY.trade, Quantity }));
    const news: Told[] = pick<Told[]>(
      [{ ...TOLD_BY.acknowledgement, isRefusal: true, Reason: 'Server busy' }],
      [TOLD_BY.acknowledgement, taken, ...trades],
      [TOLD_BY.acknowledgement, ...trades],
      [taken, ...trades],
    );
    const terms = { ...scrip, Qty, ProductType: 'D', ClientOrderNumber: 100 + place };
    return {
      ...{ request: Object.assign(new fn_OrderEntryRequest(), terms), news },
      ...{ own: String(100 + place), gateway: String(200 + place), exchange: String(300 + place) },
    };
  });
}

test.each(['own', 'gateway', 'both', 'none'])(
  'The book says which order each message was about, whose news name %s of its numbers',
  (named) => {
    const wrong: number[] = [];
    for (let seed = 0; seed < 400; seed++) {
      Global.User.UserId = `Client ${++clients}`;
      const random = seededRandom(seed);
      const all = ordersOf(random);
      for (const { request } of all) void awaitNumber(request, () => new Promise<Ending>(() => {}));
      const isBooked = new Set(all.filter(({ news }) => !news[0]!.isRefusal));
      const records: [(typeof all)[number], fn_OnlineResponse][] = [];
      for (let open = all; open.length > 0; open = all.filter(({ news }) => news.length > 0)) {
        const order = open[Math.floor(random() * open.length)]!;
        const told = order.news.shift()!;
        const isAcknowledged = told.MsgCode === '123';
        const record = Object.assign(new fn_OnlineResponse(), told, {
          ClientOrderNumber: ['own', 'both'].includes(named) ? order.own : '',
          GatewayOrderNo: ['gateway', 'both'].includes(named) ? order.gateway : '',
          ...(!isAcknowledged && {
            ...{ ExchangeOrderNo: order.exchange, Token: order.request.TokenNo },
            OrderSide: order.request.OrderSide,
          }),
        });
        completeNumbers(record);
        // a trade alone says too little
        const isVague = isAcknowledged || (named === 'none' && told.MsgCode === '124');
        if (!isVague) records.push([order, record]);
      }
      const rowOf = ({ own, gateway, exchange, request }: (typeof all)[number]) => {
        const { TokenNo: token, OrderSide: side, Qty } = request;
        const scrip = { token: String(token), side };
        return orderInBook({ own, gateway, exchange, ...scrip, quantity: Number(Qty) }, true);
      };
      for (const order of isBooked) rowOf(order);
      const isRight =
        [...isBooked].every((order) => rowOf(order) === orderOf(order.request)) &&
        records.every(([{ request }, { order }]) => !order || order === orderOf(request));
      if (!isRight) wrong.push(seed);
    }
    expect(wrong).toEqual([]);
  },
);
