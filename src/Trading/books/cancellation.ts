import { alert } from '../../Common/alerts';
import { atSessionEnd, duringSession } from '../../Common/atSessionEnd';
import { Attempt, type Ending } from '../../Common/attempt';
import { whileBusy } from '../../Common/busy';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { readSegmentList } from '../exchange/tradedSegments';
import { isBuy } from '../known/bookedOrder';
import { isExitOf } from '../known/orderCodes';
import type { OrderRow } from '../known/orderRecord';
import { isAtExchange, wordOfStatus } from '../known/orderStatus';
import { ordersNow } from '../known/ordersNow';
import { askedAbout } from '../known/orderWords';
import { asOpened } from '../order/opened';
import { type OrderDetails, type OrderDetailValues, orderDetails } from '../order/orderDetails';
import { attemptOrder, type OrderAttempt, placedOrder, sendOrder, tooLate } from '../order/sendOrder';
import { ORDER_ERROR } from '../rules/refusals';
import { type ExitPrices, exitPricesOf } from './exitPrices';

/** Runs after an order was sent, whatever became of it. */
export type Sent = (ending: Ending) => void;

const USUAL_PROTECTION = 5;

/** One request for an order is on its way, whichever screen sent it. */
export const isUnderWay = ({ orderGatewayID }: OrderRow): boolean =>
  Attempt.isUnderWay(placedOrder(orderGatewayID)) || leaving.has(orderGatewayID);

/** Asks, and cancels the order that the client was asked about. */
export function CancelOrders(row: OrderRow, sent: Sent): void {
  const attempt = isAllowed(row) ? attemptOrder(withdrawalDetails(row)) : undefined;
  if (!attempt) return;
  Global.Popup.showConfirm('Cancel Order', askedAbout('Do you want to Cancel the order(s)?', row), () =>
    withdraw(attempt, sent),
  );
}

/** Leaves the position of a bracket order at the prices of the moment. */
export function ExitOption(row: OrderRow, sent: Sent): void {
  if (row.exitOptFlag === '') {
    const name = Global.dConfigMaster['BRACKET_ORDER_TEXT'] ?? Constants.C_S_PRODUCTTYPE_BRACKET_ORDER_TXT;
    alert(`Exit Option is allowed only for partially or fully executed ${name}`);
    return;
  }
  if (!isAllowed(row)) return;
  const question = askedAbout('Do you want to Exit the order?', row);
  Global.Popup.showConfirm('Exit Order', question, () => void leave(row, sent));
}

/** Bracket orders that wait for the price at which their position is left. */
const leaving = new Set<string>();
atSessionEnd((isRenewed) => isRenewed || leaving.clear());

async function leave(row: OrderRow, sent: Sent): Promise<void> {
  if (isUnderWay(row)) return;
  leaving.add(row.orderGatewayID);
  let confirmedAt = Date.now();
  const client = Global.User;
  const scrip = row.ScriptName.ScripDet;
  const prices = await whileBusy(exitPricesOf(scrip));
  if (client !== Global.User) return;
  leaving.delete(row.orderGatewayID);
  const leaveAt = (now: ExitPrices) => {
    const attempt = attemptOrder(withdrawalDetails(row, { ...now, IsExit: true }));
    if (attempt) withdraw(attempt, sent, confirmedAt);
  };
  if (prices) return leaveAt(prices);
  const question = askedAbout(
    'No price is known at the moment. Do you want to Exit the order all the same?',
    row,
  );
  let answered = () => {};
  const isAnswered = new Promise<void>((end) => {
    answered = end;
  });
  // on a slow network it comes while he reads
  const late = exitPricesOf(scrip, isAnswered);
  const yes = () => {
    confirmedAt = Date.now();
    answered();
    void late.then((now = NO_PRICES) => leaveAt(now));
  };
  Global.Popup.showConfirm('Exit Order', question, yes, answered);
}

const NO_PRICES: ExitPrices = {
  MPLTP: 0,
  MPClosePrice: 0,
  BuyPrice: 0,
  SellPrice: 0,
  MPLowPr: 0,
  MPHighPr: 0,
};

/** Sends it, and says what became of the order when no answer comes. Not long after `confirmedAt`, where that is given. */
export function withdraw(attempt: OrderAttempt, sent: Sent, confirmedAt?: number): void {
  let request = attempt.terms;
  const complete = async () => {
    if (!isAtExchange(request.ExchangeOrderNo)) request = asOpened(request, await rowSoon(request));
    return confirmedAt === undefined ? undefined : tooLate(request, confirmedAt);
  };
  void attempt.send(() => sendAndLookUp(request), complete).then((ending) => ending && sent(ending));
}

const LONGEST_LOOK_MS = 2000;

async function rowSoon({ GatewayOrderNo }: Readonly<fn_OrderEntryRequest>): Promise<OrderRow | undefined> {
  const late = new Promise<undefined>((end) => setTimeout(end, LONGEST_LOOK_MS));
  const book = await Promise.race([ordersNow(), late]);
  return book?.find(({ orderGatewayID }) => orderGatewayID === GatewayOrderNo);
}

/** The book knows soon what has become of a request that has arrived, not at once. */
const BOOK_LAGS_MS = 500;

/** When no answer comes, the order book may know what has become of the order. */
async function sendAndLookUp(request: Readonly<fn_OrderEntryRequest>): Promise<Ending> {
  const ending = await sendOrder(request);
  if (ending.end !== 'unknown') return ending;
  await new Promise((settled) => setTimeout(settled, BOOK_LAGS_MS));
  const book = await duringSession(ordersNow());
  const order = book?.find((row) => row.orderGatewayID === request.GatewayOrderNo);
  if (!order) return ending;
  // an earlier one may have been refused, and its position stands
  if (book?.some((row) => isExitOf(order, row) && wordOfStatus(row.Status) !== 'Rejected'))
    return { end: 'done' };
  // what a bracket order has traded is still held, also when the rest of it was cancelled before
  if (order.exitOptFlag !== '')
    return {
      end: 'unknown',
      text: 'It is not known whether the exit has arrived. The order book shows none so far.',
    };
  const state = wordOfStatus(order.Status) ?? order.Status;
  if (state === 'Cancelled') return { end: 'done' };
  return {
    end: 'unknown',
    text: `It is not known whether the order was cancelled. The order book shows it as ${state.toLowerCase()} now.`,
  };
}

function isAllowed({ ScriptName }: OrderRow): boolean {
  const { MktSegId } = ScriptName.ScripDet;
  if (readSegmentList(Global.User.LoginAllowedVal).has(String(MktSegId))) return true;
  Global.Popup.showAlert(ORDER_ERROR, 'You are currently not allowed to cancel order in this segment');
  return false;
}

/** In percent: for a bracket order as the client prefers it, for others as they were placed. */
function protectionOf({ ScriptData: { product, protection }, ScriptName }: OrderRow): number {
  if (product !== Constants.C_S_PRODUCTTYPE_BRACKET_ORDER_TXT) return numberOr(protection, 0) / 100;
  const preferences = Global.User.OrderPrefDic?.getItem(String(ScriptName.ScripDet.MktSegId));
  return numberOr(preferences?.['nBOProtPerc'], 0) || USUAL_PROTECTION;
}

/** Books write it in paise or in rupees, and have several words for none. */
const strikeOf = ({ ScriptName: { StrikePrice } }: OrderRow): string =>
  StrikePrice === 'NA' ? '' : StrikePrice;

/** The order as it stands in the book, to be withdrawn. */
export function withdrawalDetails(row: OrderRow, more?: Partial<OrderDetailValues>): OrderDetails {
  const order = row.ScriptData;
  const details: Partial<OrderDetailValues> = {
    SelOperation: isBuy(order) ? 'BUY' : 'SELL',
    SelExchange: order.exchange,
    SelInstrument: order.instrument,
    MarketSegmentId: row.ScriptName.ScripDet.MktSegId,
    MapMarketSegmentId: ' ',
    SelSymbol: order.symbol,
    SelSeries: order.series,
    SelExpire: order.expiry,
    SelStrikePrice: strikeOf(row),
    SelOptionType: order.optionType,
    SelOrderTypes: order.orderType,
    SelProdPer: protectionOf(row),
    SelQty: order.quantity,
    SelPrice: order.price,
    SelDiscQty: order.disclosed,
    SelTriggerPrice: order.trigger,
    SelDay: order.days,
    SelValidity: order.validity,
    SelProduct: order.product,
    SelMarketLot: order.marketLot,
    SelDecimalloc: order.decimalLocator,
    SelPriceTick: order.priceTick,
    SelToken: order.token,
    SelMPMFFlag: ' ',
    IsSpread: false,
    ModifyFlag: false,
    CancelFlag: true,
    FIILimit: '',
    NRILimit: '',
    AMOID: '',
    ExchangeOrderNo: order.exchangeNumber,
    ClientOrderNumber: order.clientNumber,
    GatewayOrderNo: order.gatewayNumber,
    OrderTime: order.orderTime,
    ParticipantID: ' ',
    SelCOL: order.COL,
    SLJumpPrice: order.SLJumpPrice,
    LTPJumpPrice: order.LTPJumpPrice,
    ProfitOrderPrice: order.ProfitOrderPrice,
    SLOrderPrice: order.SLOrderPrice,
    SLTriggerPrice: order.SLTriggerPrice,
    BracketOrderId: order.BracketOrderId,
    LegIndicator: order.LegIndicator,
    ...more,
  };
  return orderDetails(details);
}
