import { Attempt } from '../../Common/attempt';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { isOfShares, segmentSet } from '../../Common/segments';
import { callService, replyOf } from '../../Common/service';
import { together } from '../../Common/together';
import { eachAnswer } from '../../communicator/fields';
import { ProcessLTPMultiTouchLineResponse } from '../../communicator/quotes';
import { SUBSCRIBE } from '../../communicator/requests';
import { fn_WCFParser } from '../../communicator/requestTexts';
import type { DeliveryScope } from '../../DPGateway/delivery';
import type { OrderRow } from '../known/orderRecord';
import type { fn_NetPosition } from '../known/position';
import type { PositionType } from '../known/readPositions';
import { fn_OrderEntryViewModel } from '../order';
import { contractOnExchange } from '../scrips/contractNames';
import { sameScrip } from '../scrips/scrip';
import { inWords } from '../scrips/termWords';
import { ClosedPosition, closable, leftOf, NOT_SENT, UNDER_WAY, whileClosing } from './closing';
import { Held } from './held';
import { openGains } from './openGains';
import { hasLeft, type NamedOrder, refusalOf, sendSeveral } from './severalOrders';
import { closingRefusal, closingText } from './squareOff';

/** Which of his positions a client closes at once. */
export type Closed = 'PROFIT' | 'LOSS' | 'ALL';

export const NOTHING_TO_CLOSE: Readonly<Record<Closed, string>> = {
  PROFIT: 'No profitable position to close.',
  LOSS: 'No losing position to close.',
  ALL: 'No position to close.',
};

export interface Closing extends NamedOrder {
  position: fn_NetPosition;
  /** So much stays open until an order that waits at the exchange has closed it. */
  pending: number;
  /** So much of it is closed by what he holds against it on another exchange. */
  elsewhere: number;
  /** Why no order goes out for it. */
  refusal: string | undefined;
}

const SHARES = segmentSet('NSE_CASH', 'BSE_CASH', 'MSX_CASH', 'DSE_CASH');

/** One order at market for each position, checked before the client is asked and sent on his "Yes". */
export class SquareOffAll {
  private readonly client = Global.User;
  /** The reading with which each position has left, by `Whole`. */
  private leaving: ReadonlyMap<string, Held> | undefined;

  private constructor(
    readonly closings: readonly Closing[],
    /** Nobody knows whether they gain or lose. */
    readonly unjudged: readonly fn_NetPosition[],
    private readonly held: Held,
    private readonly type: PositionType,
    readonly which: Closed,
  ) {}

  /** `positions` have their live gain. Without `orders` nobody knows which of them are being closed already. */
  static async of(
    positions: readonly fn_NetPosition[],
    which: Closed,
    type: PositionType,
    orders: readonly OrderRow[] | undefined,
  ): Promise<SquareOffAll> {
    const held = await Held.of(positions, orders);
    // what is held against another exchange is closed by less there, and what has one name by one order
    const open = positions.filter((each) => held.closable(each) !== 0 && held.find(each) === each);
    if (which !== 'ALL')
      await learnPrices(positions.filter(({ MTM, Net_Qty }) => MTM === undefined && Net_Qty !== 0));
    const gains = openGains(positions);
    const chosen = open.filter((each) => {
      const gain = gains.get(each) ?? 0;
      return which === 'ALL' || (which === 'PROFIT' ? gain > 0 : gain < 0);
    });
    const unjudged = which === 'ALL' ? [] : open.filter((each) => gains.get(each) === undefined);
    const shares = held.shared(chosen);
    const closings = chosen.map((each) =>
      closing(each, nameAmong(chosen, each), held, shares.get(each.Key) ?? 0),
    );
    return new SquareOffAll(await Promise.all(closings), unjudged, held, type, which);
  }

  get sendable(): readonly Closing[] {
    return this.closings.filter(({ refusal }) => refusal === undefined);
  }

  /** Of this moment. */
  get gains(): ReadonlyMap<fn_NetPosition, number | undefined> {
    return openGains(this.held.positions);
  }

  get knowsOrders(): boolean {
    return this.held.knowsOrders;
  }

  /** Of each position that is closed, the stop losses that stay: once it has left, those of that moment. */
  get stops(): readonly (readonly OrderRow[])[] {
    const closed = this.leaving ? this.sendable.filter(hasLeft) : this.sendable;
    const wholes = new Map(closed.map(({ position }) => [position.Whole, position]));
    return [...wholes.values()]
      .map((each) => (this.leaving?.get(each.Whole) ?? this.held).stops(each))
      .filter(({ length }) => length > 0);
  }

  /** False when no order has left, nor may have: another client may have been asked. */
  async send(scope: DeliveryScope): Promise<boolean> {
    const orders = this.sendable;
    if (orders.length === 0 || this.client !== Global.User) return false;
    const leaving = new Map<string, Held>();
    const looks = this.looks(orders.map(({ position }) => position));
    for (const { order, position } of orders) {
      const { Whole } = position;
      const parts = orders.map((each) => each.position).filter((each) => each.Whole === Whole);
      const left = async () => {
        const held = await looks.get(lookOf(position))!();
        if (!held) return undefined;
        const side = order.SelOperation;
        const share = held.shared(parts).get(position.Key) ?? 0;
        const isPending =
          held.isSure(position) && closable(share, side) === 0 && closable(held.closable(position), side) > 0;
        const rest = isPending ? PENDING : leftOf(held, position, share, side);
        if (typeof rest === 'object' && held.knowsOrders) leaving.set(Whole, held);
        return rest;
      };
      order.closes = new ClosedPosition({ left }, Whole, false);
    }
    const wholes = orders.map(({ position }) => position.Whole);
    let isAnySent = false;
    await whileClosing(wholes, scope, async (free) => {
      const isFree = ({ position }: Closing) => free.has(position.Whole);
      const stay = orders
        .filter((each) => !isFree(each))
        .map(({ name }) => `${name}: ${UNDER_WAY}. ${NOT_SENT}`);
      isAnySent = await sendSeveral(orders.filter(isFree), { scope, isAtMarket: true, stay });
    });
    this.leaving = leaving;
    return isAnySent;
  }

  /** Their readings are one where they begin in the same moment: what nothing trades need not wait for the others. */
  private looks(positions: readonly fn_NetPosition[]): ReadonlyMap<string, () => Promise<Held | undefined>> {
    const now = together(() => Held.now(this.type));
    return new Map(
      [...new Set(positions.map(lookOf))].map((name) => {
        const those = positions.filter((each) => lookOf(each) === name);
        return [name, together(() => Held.beforeClosing(this.type, those, true, now))];
      }),
    );
  }

  /** The client has thought better of it. */
  drop(): void {
    for (const { order } of this.closings) order.DestroyView();
  }
}

const PRICES_MS = 5000;

/** On a slow line his tap is quicker than the first prices, and a position would pass for one that does not lose. */
async function learnPrices(positions: readonly fn_NetPosition[]): Promise<void> {
  if (positions.length === 0) return;
  const scrips = positions.map(({ PricedScrip }) => PricedScrip);
  const request = new fn_WCFParser().CreateLTPTouchLineRequest(SUBSCRIBE, scrips);
  const reply = await replyOf(
    callService(Global.URL_TRADINGWCF, 'ProcessCommRequest', request, { limitMs: PRICES_MS }),
  );
  eachAnswer(reply?.ResponseString ?? '', (answer) => {
    const quote = ProcessLTPMultiTouchLineResponse(answer);
    for (const each of positions)
      if (quote?.Scrip && sameScrip(each.PricedScrip, quote.Scrip)) each.take(quote);
  });
}

/** Contracts of one underlying protect each other: none leaves seconds before the others. */
const lookOf = ({ Whole, SegmentId, ScripDetail }: fn_NetPosition): string =>
  isOfShares(SegmentId) ? Whole : ScripDetail.Symbol;

const PENDING = 'An order that closes it is pending';

export const isDelivery = ({ Product_Type, SegmentId }: fn_NetPosition): boolean =>
  Product_Type === Constants.C_S_PRODUCTTYPE_DELIVERY_TEXT && SHARES.has(SegmentId);

/** Nobody delivers shares that he does not own: what stands below 0 was taken from his holdings, and stays sold. */
const isSoldHolding = (position: fn_NetPosition, held: Held): boolean =>
  isDelivery(position) && held.open(position) < 0;

/** With its product where he holds the same in another one, too. */
function nameAmong(positions: readonly fn_NetPosition[], position: fn_NetPosition): string {
  const { ScripDetail, Product_Type } = position;
  const name = contractOnExchange(ScripDetail);
  const isSame = (other: fn_NetPosition) => sameScrip(other.ScripDetail.ScripDet, ScripDetail.ScripDet);
  return positions.filter(isSame).length > 1 ? `${name} in ${inWords(Product_Type)}` : name;
}

async function closing(
  position: fn_NetPosition,
  name: string,
  held: Held,
  quantity: number,
): Promise<Closing> {
  const order = new fn_OrderEntryViewModel();
  const { ExchangeAllowed, LTP, Whole } = position;
  const closes = Math.abs(held.closable(position));
  const pending = closes - Math.abs(quantity);
  const elsewhere = Math.abs(position.ordered.quantity) - closes;
  let refusal = ExchangeAllowed ? closingRefusal(position) : 'Square off not allowed';
  if (isSoldHolding(position, held)) refusal ??= 'Sold from your holdings, and not bought back';
  if (Attempt.isUnderWay(Whole)) refusal ??= UNDER_WAY;
  if (quantity === 0) refusal ??= PENDING;
  if (refusal === undefined) {
    order.PopulateOE(closingText(position, quantity), false);
    order.BuyPrice = numberOr(position.offers.buy, 0);
    order.SellPrice = numberOr(position.offers.sell, 0);
    order.MPLTP = Number(LTP);
    order.SelOrderTypeMod = 'MARKET';
    order.OnOrderTypesChange();
    refusal = await refusalOf(order, true);
  }
  return { position, order, name, refusal, pending, elsewhere };
}
