import { Global } from '../../Common/Global';
import { fixed, numberOr, sameId } from '../../Common/numbers';
import { orderOf } from '../../communicator/orderNumbers';
import type { fn_MultiTouchLineResponse, fn_OnlineResponse } from '../../communicator/records';
import { fn_MultiTouchLineRequest, SUBSCRIBE, UNSUBSCRIBE } from '../../communicator/requests';
import { meaningOf } from '../known/meaning';
import { GetChangeInRs } from '../scrips/priceChanges';
import { type ScripId, sameScrip, scripKey } from '../scrips/scrip';
import { showChanges } from './changedElsewhere';
import type { fn_OrderEntryViewModel as Order } from './model';

/** The form follows the quotes of its contract, and of an option's underlying as long as it needs them. */

export function SendMultiTouchLineRequest(scrips: readonly ScripId[], operation: 1 | 2): void {
  if (scrips.length === 0) return;
  const request = new fn_MultiTouchLineRequest();
  request.OperationType = operation;
  request.ScripList = [...scrips];
  Global.pubsub.publish('MTLREQ', request);
}

/** Asking once more brings the latest quote again. */
export function CreateAndSendMultiTouchLineRequest(this: Order): void {
  this.releasePrices();
  if (this.MarketSegmentId === undefined || !this.SelToken) return;
  this.scripList = [scripKey(this.MarketSegmentId, this.SelToken)];
  this.RegisterMWResponse();
  SendMultiTouchLineRequest(this.scripList, SUBSCRIBE);
}

export function releasePrices(this: Order): void {
  SendMultiTouchLineRequest(this.scripList, UNSUBSCRIBE);
  this.scripList = [];
}

export function followUnderlying(this: Order, underlying: ScripId): void {
  this.releaseUnderlying();
  this.underlying = underlying;
  this.RegisterMWResponse();
  SendMultiTouchLineRequest([underlying], SUBSCRIBE);
}

export function releaseUnderlying(this: Order): void {
  if (this.underlying) SendMultiTouchLineRequest([this.underlying], UNSUBSCRIBE);
  this.underlying = undefined;
}

/** One subscription, however often prices are asked for. */
export function RegisterMWResponse(this: Order): void {
  if (this.ArrSubTokens.length > 0) return;
  this.ArrSubTokens = [
    Global.pubsub.subscribe('MTLRES', (_topic, quote) => this.HandleMultiTouchResp(quote)),
  ];
}

export function UnRegisterMWResponse(this: Order): void {
  for (const token of this.ArrSubTokens) Global.pubsub.unsubscribe(token);
  this.ArrSubTokens = [];
}

export function HandleMultiTouchResp(this: Order, quote: fn_MultiTouchLineResponse): void {
  const scrip = quote.Scrip;
  if (!scrip) return;
  if (sameId(scrip.MktSegId, this.MarketSegmentId) && sameId(scrip.Token, this.SelToken)) {
    takeQuote(this, quote);
    this.ContextCtrl?.refresh();
  }
  if (!this.IsComputeMPOptionParams || !this.underlying || !sameScrip(scrip, this.underlying)) return;
  this.UnderlyingLTP = numberOr(quote.LTP, 0);
  // one that has not traded yet may do so while the client waits
  if (this.UnderlyingLTP > 0) this.fn_ComputeMPOptionParams();
  this.ContextCtrl?.refresh();
}

/** An order can trade, be changed or be cancelled while the client changes it: he must not take it for what it was. */
export function HearNews(this: Order, record: fn_OnlineResponse): void {
  if (!this.ModifyFlag || this.isOrderSend) return;
  const { GatewayOrderNo = '', ExchangeOrderNo = '', SelToken: TokenNo = '', SelOperation: OrderSide } = this;
  const its = { GatewayOrderNo, ExchangeOrderNo, TokenNo, OrderSide };
  if (record.order !== orderOf(its)) return;
  const { is, about, quantity, isOver } = meaningOf(record);
  const isDenied = this.unsure !== '' && is === 'refused' && about === 'change';
  if (is === 'changed' || isDenied) {
    this.unsure = '';
    this.ContextCtrl?.refresh();
    return void showChanges(this, isDenied);
  }
  // of a trade that is told once more nothing is left
  if (!isOver && quantity === 0) return;
  this.tradedSince += quantity;
  this.isNoteLate = true;
  const traded = `${this.tradedSince} of this order ${this.tradedSince === 1 ? 'has' : 'have'} traded`;
  if (isOver)
    this.renewalNote = `This order was ${is === 'refused' ? 'rejected' : 'cancelled'} since you opened it.`;
  else this.renewalNote = `${traded} since you opened it. The order book shows what is left.`;
  this.ContextCtrl?.refresh();
}

function takeQuote(order: Order, quote: fn_MultiTouchLineResponse): void {
  const decimals = quote.PriceFormat;
  order.MPLTP = numberOr(quote.LTP, 0);
  order.MPClosePrice = numberOr(quote.ClosePrice, 0);
  order.LTPVal = fixed(order.MPLTP, decimals);
  [order.NetChangeInRs, order.PercNetChange, order.LTPTrend] = GetChangeInRs(
    order.MPLTP,
    order.MPClosePrice,
    decimals,
  );
  // the rest of it comes with the next quote, and so does what waits for it
  if (quote.IsLastPrice) return;
  order.BuyPrice = numberOr(quote.BuyPrice, 0);
  order.SellPrice = numberOr(quote.SellPrice, 0);
  order.BuyQty = numberOr(quote.BuyQty, 0);
  order.SellQty = numberOr(quote.SellQty, 0);
  order.quotedAt = Date.now();
  if (quote.DPR) {
    const [low, high] = quote.DPR.split('-');
    order.MPLowPr = numberOr(low, 0);
    order.MPHighPr = numberOr(high, 0);
  }
  if (order.IsPopulatePrice && !order.changesOrder) {
    order.IsPopulatePrice = false;
    order.takeBestPrice();
    // what the client is typing stays as it is
    if (!order.isQtyEntered) order.takeOneAtLeast();
  }
  if (order.IsComputeMPRange) {
    order.IsComputeMPRange = false;
    order.fn_ComputeMPRange();
  }
}
