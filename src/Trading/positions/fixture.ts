import { expect, onTestFinished } from 'vitest';
import { setMarketState } from '../../../practice/services/market';
import type { Account, Scrip } from '../../../practice/types';
import { placeOrder } from '../../../tests/orders';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { whatStays } from '../../Controllers/positions/squareOffAll';
import { fn_AppInfoResponse } from '../../communicator/records';
import type { DeliveryScope } from '../../DPGateway/delivery';
import { ordersNow } from '../known/ordersNow';
import { DAILY, type PositionType } from '../known/readPositions';
import { openOrderDesk, untilQuoted } from '../order/fixture';
import { fn_BulkOrderEntryModel } from './bulkOrders';
import { type Closed, SquareOffAll } from './closeAll';
import { stopsStay } from './closing';
import { fn_NetPosModel } from './netPositions';
import type { BulkOrders } from './squareOff';

export const desk = openOrderDesk();
/** Who is logged in. */
export const client = () => [...desk.broker.world.sessions].at(-1)!.account;
export const books = (account = client()) => desk.books.books(account);
export const pause = (ms: number) => new Promise((end) => setTimeout(end, ms));

/** From then on news tell of orders, and nobody has to ask for them. */
export function connect(): void {
  for (const AppChannelStatus of ['Disconnected', 'Connected'])
    Global.pubsub.publish('AIRES', Object.assign(new fn_AppInfoResponse(), { AppChannelStatus }));
}

/** A future on one exchange, and a share on two. */
export const HELD: readonly (readonly [Partial<Scrip>, number])[] = [
  [{ segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' }, 150],
  [{ segment: 1, symbol: 'ABCIND' }, 60],
  [{ segment: 3, symbol: 'ABCIND' }, 40],
];
export const scrips = () => HELD.map(([wanted]) => desk.scrip(wanted));

/** In intraday products, bought so that all of them gain or lose. */
export function hold(isGain: boolean): void {
  const { world } = desk.broker;
  books().positions.all.length = 0;
  for (const [wanted, quantity] of HELD) {
    const scrip = desk.scrip(wanted);
    const price = isGain ? 0.9 : 1.1;
    books()
      .positions.of(scrip, 'M')
      .book('B', quantity, world.quote(scrip).last * price);
  }
}

export const heldOf = (symbol: string, product: string, account?: Account) =>
  scrips()
    .filter((scrip) => scrip.symbol === symbol)
    .reduce((sum, scrip) => sum + books(account).positions.of(scrip, product).netQuantity, 0);

export async function openModel(isPriced = true): Promise<fn_NetPosModel> {
  const model = new fn_NetPosModel(ScenaGlobal.RootScope.child());
  model.selectedPostype = beside.type ?? DAILY;
  onTestFinished(() => model.DestroyView());
  await model.Load();
  const areAllPriced = () => model.NpsList.every(({ MTM }) => MTM !== undefined);
  if (isPriced) await expect.poll(areAllPriced, { interval: 5 }).toBe(true);
  return model;
}

/** What "Square off" opens, for one exchange or for all; of several products the one that holds `quantity`. */
export async function squareOff({ symbol, segment }: Partial<Scrip>, quantity?: number): Promise<unknown> {
  let opened: unknown;
  ScenaGlobal.State.openWith = async (_screen, parameter) => {
    opened = parameter;
    return true;
  };
  const model = await openModel();
  model.OnNetPositionFilterChange(segment ? 'ALL' : 'ALL Combined');
  const position = model.NpsList.find(
    ({ ScripDetail, SegmentId, Net_Qty }) =>
      ScripDetail.Symbol === symbol &&
      SegmentId === (segment ?? SegmentId) &&
      Net_Qty === (quantity ?? Net_Qty),
  );
  if (position) await model.SquareOff(position);
  return opened;
}

export const beside: {
  /** Between the question and the "Yes". */
  meanwhile: () => unknown;
  /** What the form closes. */
  single: Partial<Scrip>;
  /** In which of its products, by what is held there. */
  quantity?: number | undefined;
  /** As the portfolio reads them, or as "Net position" does. */
  type?: PositionType | undefined;
} = { meanwhile: () => {}, single: {} };

export const scope = () => ScenaGlobal.RootScope.child() as unknown as DeliveryScope;

/** Each gives what the client has read before his "Yes". */
export const ROADS: Record<string, () => Promise<string>> = {
  async form() {
    const text = await squareOff(beside.single, beside.quantity);
    if (!text) return desk.desk.alerts.join();
    const form = desk.blank();
    form.PopulateOE(text);
    await untilQuoted(form);
    form.SelOrderTypeMod = 'MARKET';
    form.OnOrderTypesChange();
    await form.SubmitOrder();
    const read = form.closes?.stays ?? '';
    await beside.meanwhile();
    form.ConfirmOrder();
    await form.ending;
    return read;
  },
  async bulk() {
    const bulk = (await squareOff({ symbol: 'ABCIND' }, beside.quantity)) as BulkOrders | undefined;
    if (!bulk?.CombinedData.length) return desk.desk.alerts.join();
    const model = new fn_BulkOrderEntryModel(scope(), bulk);
    onTestFinished(() => model.DestroyView());
    const { showConfirm } = Global.Popup;
    let answer: Promise<void> | undefined;
    Global.Popup.showConfirm = (title, text, yes) => {
      const say = async () => {
        await beside.meanwhile();
        showConfirm(title, text, yes);
      };
      answer = say();
      return undefined as never;
    };
    await model.OnSubmitBulkOrder();
    Global.Popup.showConfirm = showConfirm;
    await answer;
    await expect.poll(() => model.boolEnbDisSubmit).toBe(true);
    return desk.desk.alerts.join();
  },
  all: () => closeAll('ALL'),
  losing: () => closeAll('LOSS'),
  profitable: () => closeAll('PROFIT'),
};

export async function askToClose(which: Closed, isPriced = true): Promise<SquareOffAll> {
  const model = await openModel(isPriced);
  const orders = await ordersNow();
  const positions = (await model.PositionsNow()) ?? [];
  return SquareOffAll.of(positions, which, model.selectedPostype, orders);
}

export async function closeAll(which: Closed): Promise<string> {
  const closing = await askToClose(which);
  const read = [...whatStays(closing), ...closing.stops.map(stopsStay)].join();
  await beside.meanwhile();
  await closing.send(scope());
  closing.drop();
  return read;
}

export async function setMarkets(state: '1' | '2'): Promise<void> {
  for (const { segment } of scrips()) setMarketState(desk.broker.world, segment, state);
  Global.MarketStatus?.RequestStatus();
  const shown = state === '1' ? 'Open' : 'AMO';
  await expect.poll(() => Global.ExchManager?.GetMktStatus(2), { interval: 2 }).toBe(shown);
}

/** Everything that waits trades, but for stop losses. */
export async function trade(): Promise<void> {
  const { world } = desk.broker;
  const isOnItsWay = () => desk.books.orders.some(({ status }) => status === 'OMS XMITTED');
  // on a busy machine the broker has the last one a moment after his answer
  await pause(50);
  await expect.poll(isOnItsWay, { interval: 5 }).toBe(false);
  await pause(50);
  for (const scrip of scrips())
    for (const rise of [0, 40]) world.trade(scrip, world.quote(scrip).last + rise * scrip.tick, 1000);
}

export const sell = (more = {}) =>
  Promise.all(
    scrips()
      .slice(0, 2)
      .map((scrip) => {
        const target = String(desk.broker.world.quote(scrip).last + 20 * scrip.tick);
        const order = { 11: '2', 12: String(scrip.lot), 14: target, 368: 'M', ...more };
        return placeOrder(desk.broker.world, scrip, order);
      }),
  );

/** The exchange has refused an order when 4 had traded: only the trades say so, and nobody tells them. */
export async function refuseInPart(scrip: Scrip): Promise<void> {
  const { broker } = desk;
  broker.world.isSparing = true;
  onTestFinished(() => {
    broker.world.isSparing = false;
  });
  desk.books.treat({ refuse: 'No', refusedBy: 'exchange', fill: 4, told: 'never' });
  await placeOrder(broker.world, scrip, { 11: '2', 12: '30', 368: 'M' });
  broker.behave('GetTradeBookCalyrApp', { answer: 'none' });
}
