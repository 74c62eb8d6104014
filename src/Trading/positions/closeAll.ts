import { Constants } from '../../Common/constants';
import { numberOr } from '../../Common/numbers';
import { segmentSet } from '../../Common/segments';
import type { DeliveryScope } from '../../DPGateway/delivery';
import type { OrderRow } from '../books/orderRow';
import { wordOfStatus } from '../books/orderStatus';
import { sameScrip } from '../helpers/scrip';
import { fn_OrderEntryViewModel } from '../order';
import type { fn_NetPosition } from './position';
import type { PositionType } from './readPositions';
import { type NamedOrder, refusalOf, sendSeveral } from './severalOrders';
import { closingOrder, closingRefusal } from './squareOff';

/** Which of his positions a client closes at once. */
export type Closed = 'PROFIT' | 'LOSS' | 'ALL';

export const NOTHING_TO_CLOSE: Readonly<Record<Closed, string>> = {
  PROFIT: 'No profitable position to close.',
  LOSS: 'No losing position to close.',
  ALL: 'No position to close.',
};

interface Closing extends NamedOrder {
  position: fn_NetPosition;
  /** So much of it is closed by orders that wait at the exchange. */
  pending: number;
  /** Why no order goes out for it. */
  refusal: string | undefined;
}

const CLOSED = ['AMO', 'CLOSE'];

const SHARES = segmentSet('NSE_CASH', 'BSE_CASH', 'MSX_CASH', 'DSE_CASH');

/** Nobody delivers shares that he does not own: what stands below 0 was taken from his holdings, and stays sold. */
const isSoldHolding = ({ Net_Qty, Product_Type, SegmentId }: fn_NetPosition): boolean =>
  Net_Qty < 0 && Product_Type === Constants.C_S_PRODUCTTYPE_DELIVERY_TEXT && SHARES.has(SegmentId);

/** One order at market for each position, checked before the client is asked and sent on his "Yes". */
export class SquareOffAll {
  private constructor(
    readonly closings: readonly Closing[],
    /** Nobody knows whether they gain or lose. */
    readonly unjudged: readonly fn_NetPosition[],
  ) {}

  static async of(
    positions: readonly fn_NetPosition[],
    which: Closed,
    type: PositionType,
    orders: readonly OrderRow[],
  ): Promise<SquareOffAll> {
    const open = positions.filter(({ Net_Qty }) => Net_Qty !== 0);
    const chosen = open.filter(({ MTM = 0 }) => which === 'ALL' || (which === 'PROFIT' ? MTM > 0 : MTM < 0));
    const unjudged = which === 'ALL' ? [] : open.filter(({ MTM }) => MTM === undefined);
    return new SquareOffAll(await Promise.all(chosen.map((each) => closing(each, type, orders))), unjudged);
  }

  private get sendable(): readonly Closing[] {
    return this.closings.filter(({ refusal }) => refusal === undefined);
  }

  /** In how many of them the market is closed. */
  get afterMarket(): number {
    const isClosed = ({ order }: Closing) =>
      CLOSED.includes(order.dcOrderDetails.items.MarketStatus?.toUpperCase() ?? '');
    return this.sendable.filter(isClosed).length;
  }

  /** False when there was nothing to send. */
  async send(scope: DeliveryScope): Promise<boolean> {
    const orders = this.sendable;
    await sendSeveral(orders, { scope, isAtMarket: true });
    return orders.length > 0;
  }

  /** The client has thought better of it. */
  drop(): void {
    for (const { order } of this.closings) order.DestroyView();
  }
}

/** What orders that wait at the exchange will close of it: a second one would open the opposite position. */
function pendingOf(
  { Net_Qty, Product_Type, ScripDetail }: fn_NetPosition,
  orders: readonly OrderRow[],
): number {
  const side = Net_Qty > 0 ? 'SELL' : 'BUY';
  const pending = orders
    .filter(({ Status, Buy_Sell }) => wordOfStatus(Status) === 'Pending' && Buy_Sell === side)
    .filter((row) => row.Product_Type === Product_Type)
    .filter(({ ScriptName }) => sameScrip(ScriptName.ScripDet, ScripDetail.ScripDet))
    .reduce((sum, { Pending_Qty }) => sum + numberOr(Pending_Qty, 0), 0);
  return Math.min(pending, Math.abs(Net_Qty));
}

async function closing(
  position: fn_NetPosition,
  type: PositionType,
  orders: readonly OrderRow[],
): Promise<Closing> {
  const order = new fn_OrderEntryViewModel();
  const { ScripDetail, ExchangeAllowed, LTP, Net_Qty } = position;
  const name = `${ScripDetail.DisplaySymbol} ${ScripDetail.DisplayExchange}`;
  const pending = pendingOf(position, orders);
  const quantity = Net_Qty - Math.sign(Net_Qty) * pending;
  let refusal = ExchangeAllowed ? closingRefusal(position) : 'Square off not allowed';
  if (isSoldHolding(position)) refusal ??= 'Sold from your holdings, and not bought back';
  if (quantity === 0) refusal ??= 'An order that closes it is pending';
  if (refusal === undefined) {
    order.PopulateOE(closingOrder(position, type, quantity), false);
    order.BuyPrice = numberOr(position.offers.buy, 0);
    order.SellPrice = numberOr(position.offers.sell, 0);
    order.MPLTP = Number(LTP);
    order.SelOrderTypeMod = 'MARKET';
    order.OnOrderTypesChange();
    refusal = await refusalOf(order, true);
  }
  return { position, order, name, refusal, pending };
}
