import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { enteredNumber } from '../../Common/numbers';
import { callService } from '../../Common/service';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { ProcessMultiTouchLineResponse } from '../../communicator/quotes';
import { SUBSCRIBE } from '../../communicator/requests';
import { fn_WCFParser } from '../../communicator/requestTexts';
import { isStreamed } from '../exchange/marketStatus';
import { scripKey } from '../scrips/scrip';
import { orderAtPricesOf } from './fillOrderRequest';
import type { fn_OrderEntryViewModel as Order } from './model';
import { type OrderDetailValues, orderDetails } from './orderDetails';
import { isSpread } from './orderForm';
import { needsPrice } from './orderTypes';

/** Exchanges take an order at market at a price that follows from its quotes. */

type Priced = Pick<
  Partial<OrderDetailValues>,
  'SelExchange' | 'SelOrderTypes' | 'SelPrice' | 'IsSpread' | (typeof QUOTED)[number]
>;

const QUOTED = ['BuyPrice', 'SellPrice', 'MPLTP', 'MPClosePrice'] as const;

/** Spreads and bids go without a price. */
function followsMarket(order: Priced): boolean {
  const isAtMarket = order.SelOrderTypes === 'RL' && enteredNumber(order.SelPrice) === 0;
  return isAtMarket && !isSpread(order.IsSpread) && order.SelExchange !== Constants.C_S_OTSTXT_EXCHANGE_TEXT;
}

/** Whether an order at market has nothing to go by. */
export const lacksMarketPrice = (order: Priced): boolean =>
  followsMarket(order) && QUOTED.every((price) => enteredNumber(order[price]) === 0);

/** Longer than a round of polled prices: the phone has slept, or the network was away. */
const OLD_MS = 15_000;

/** Without a price of now nobody sees that a stop loss would close the position at once. */
const movesBlindly = ({ isFirstLegDone, keepsStopTrigger, quotedAt, MPLTP }: Order): boolean =>
  isFirstLegDone && !keepsStopTrigger && (MPLTP === 0 || Date.now() - quotedAt > OLD_MS);

/** The first quote fills the price. */
export const awaitsPrice = ({ changesOrder, IsPopulatePrice, isLimitOrder, SelPrice }: Order): boolean =>
  !changesOrder && IsPopulatePrice && isLimitOrder && SelPrice === '';

/** What closes a position proposes no other one: on a busy phone his tap is quicker. */
const closesUnpriced = (order: Order): boolean => order.closes !== undefined && awaitsPrice(order);

/** Positions that are closed all at once go out at market, whatever their form says. What has traded needs no price. */
export const needsQuote = (order: Order, squareOffAll: boolean): boolean =>
  movesBlindly(order) ||
  (!squareOffAll && closesUnpriced(order)) ||
  (order.hasQty && (squareOffAll || !needsPrice(order.SelOrderTypeMod)) && lacksMarketPrice(order));

const LONGEST_WAIT_MS = 5000;

/** False when the form has gone on meanwhile. Without an answer the client decides. */
export async function askForQuote(order: Order, squareOffAll = false): Promise<boolean> {
  order.isUnderWay = true;
  // what closes all positions stays at market: the quote is no limit for it
  if (order.isLimitOrder && (squareOffAll || !closesUnpriced(order))) order.IsPopulatePrice = false;
  const isWanted = await takeNewQuote(order, LONGEST_WAIT_MS);
  order.isUnderWay = false;
  order.ContextCtrl?.refresh();
  return isWanted;
}

/** An order that is sent needs it also when the client has left its form. */
async function takeNewQuote(order: Order, limitMs: number, isSent = false): Promise<boolean> {
  const isShown = order.whileContractIsShown();
  const isWanted = () => isSent || isShown();
  if (order.scripList.length === 0 && !order.isGone) order.CreateAndSendMultiTouchLineRequest();
  const scrips = [scripKey(order.MarketSegmentId ?? '', order.SelToken ?? '')];
  const request = new fn_WCFParser().CreateTouchLineRequest(SUBSCRIBE, scrips);
  const result = await callService(Global.URL_TRADINGWCF, 'ProcessCommRequest', request, { limitMs });
  if (!isWanted()) return false;
  const answer = result.outcome === 'reply' ? result.reply.ResponseString : '';
  const quote = answer ? ProcessMultiTouchLineResponse(answer) : undefined;
  if (quote) order.HandleMultiTouchResp(quote);
  return true;
}

const underWay = new WeakSet<Order>();

/** For who reads what he is about to confirm: where nothing streams, its price is as old as the form. */
export async function renewQuote(order: Order): Promise<void> {
  if (isStreamed() || underWay.has(order)) return;
  underWay.add(order);
  await takeNewQuote(order, LONGEST_WAIT_MS);
  underWay.delete(order);
}

/** A stream that has said nothing for so long may have died. */
const QUIET_MS = 5000;
/** The client has confirmed: he waits no longer for a better price. */
const SHORT_WAIT_MS = 2000;

/** Minutes may pass before the client confirms: an order at market goes out at the prices of that moment. */
export async function atPricesOfNow(
  order: Order,
  confirmed: Readonly<fn_OrderEntryRequest>,
): Promise<Readonly<fn_OrderEntryRequest>> {
  const { items } = order.dcOrderDetails;
  // of an order that has traded only the legs can change
  if (!order.hasQty || !followsMarket(items)) return confirmed;
  const age = Date.now() - order.quotedAt;
  const isLive = isStreamed() && !order.isGone && age >= 0 && age < QUIET_MS;
  if (!isLive) await takeNewQuote(order, SHORT_WAIT_MS, true);
  const { BuyPrice, SellPrice, MPLTP, MPClosePrice, MPLowPr, MPHighPr } = order;
  const now = { BuyPrice, SellPrice, MPLTP, MPClosePrice, MPLowPr, MPHighPr };
  return orderAtPricesOf(orderDetails({ ...items, ...now }), confirmed);
}
