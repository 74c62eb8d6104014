import { Constants } from '../../Common/constants';
import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { enteredNumber, leadingInteger } from '../../Common/numbers';
import { isSendable, messageText, tagValues } from '../../Common/text';
import { holdsDeliveries } from '../../DPGateway/autoHold';
import { isOver } from '../exchange/lastDay';
import { sessionOf } from '../exchange/marketSession';
import {
  CONTRACT_OVER,
  NO_PRICE,
  NOT_ALLOWED,
  NOT_CHECKED,
  NOT_SENDABLE,
  ORDER_ERROR,
} from '../rules/refusals';
import { detailsOf } from './detailsOfForm';
import { readFaults } from './faults';
import { daysUntil } from './gtdDates';
import type { fn_OrderEntryViewModel as Order } from './model';
import { isInstitution } from './orderForm';
import { needsPrice } from './orderTypes';
import { prepareSending, whileAsked } from './sending';
import { exchanges, SOURCE } from './session';
import { doubtsAbout, forgetUnheard, type Unheard, unheardLike } from './unheardOrders';

/** Between the form and the confirmation: an order that is refused goes no further. */

interface Refusal {
  text: string;
  /** Shown also for a row of a bulk order, which gets other texts back. */
  isAlwaysShown?: true;
}

/** `isChecked` says whether the order has passed; it then stands in `dcOrderDetails` until it is sent. */
export function ValidateOrder(this: Order, exchange: string, squareOffAll = false): string | undefined {
  this.isChecked = false;
  this.faults = {};
  const unchecked: Refusal = { text: NOT_CHECKED, isAlwaysShown: true };
  const refusal = guarded('ValidateOrder()', SOURCE, unchecked, () => {
    completeTerms(this);
    this.dcOrderDetails = detailsOf(this);
    const refused = findRefusal(this, exchange, squareOffAll);
    if (refused && !this.isBOE) this.faults = readFaults(this);
    return refused ?? (prepareSending(this, squareOffAll) ? undefined : unchecked);
  });
  Global.Validations.RemoveAllErrors();
  if (refusal) {
    this.SendMktReqFlag = false;
    if (this.isBOE && !refusal.isAlwaysShown) return refusal.text;
    Global.Popup.showAlert(ORDER_ERROR, refusal.text);
    return undefined;
  }
  this.isChecked = true;
  if (this.isValidBOE) this.ConfirmOrder();
  else if (!this.isBOE && !squareOffAll) {
    const before = this.closes ? [] : unheardLike(this.attempt!.terms);
    if (before.length > 0) void askAboutUnheard(this, before);
    else askToConfirm(this);
  }
  return undefined;
}

/** The form is his while the book is asked: what stands there then is checked once more. */
async function askAboutUnheard(order: Order, before: readonly Unheard[]): Promise<void> {
  const isWanted = order.whileContractIsShown();
  const doubts = doubtsAbout(before);
  await whileAsked(order, doubts);
  if (!isWanted()) return;
  const goOn = () => {
    forgetUnheard(before);
    void order.PlaceOrder();
  };
  const text = await doubts;
  if (text === '') goOn();
  else Global.Popup.showConfirm('Order Entry', `${text} Send this one all the same?`, goOn);
}

function completeTerms(order: Order): void {
  const isGtd = order.SelValidity === order.gtdValidity;
  if (!order.ModifyFlag) order.IsGTD = isGtd;
  order.SelDay = isGtd && order.SelDate ? daysUntil(order.SelDate) : '';
}

function findRefusal(order: Order, exchange: string, squareOffAll: boolean): Refusal | undefined {
  const { Validations } = Global;
  // what an answer about another product has left there
  Validations.RemoveAllErrors();
  const refusal = (field: string, text: string): Refusal => {
    Validations.AddError(field, text);
    return { text: Validations.GetErrorMessage() };
  };
  const shown = (field: string, text: string): Refusal => ({ ...refusal(field, text), isAlwaysShown: true });

  const isGtd = order.isOnCash && order.SelValidity === order.gtdValidity;
  if (isGtd && order.SelOrderTypeMod === 'MARKET')
    return shown('Validity', 'Market orders not allowed for Validity GTD');
  if (order.isManual && !order.SelToken) return refusal('Symbol', 'Choose a contract first.');
  if (!isSendable(tagValues([['symbol', order.SelSymbol]]))) return refusal('Symbol', NOT_SENDABLE);
  if (!order.ModifyFlag && isOver(order)) return refusal('Symbol', CONTRACT_OVER);
  if (exchanges().ValidateOrder(exchange, order.dcOrderDetails))
    return { text: Validations.GetErrorMessage() };
  if (!squareOffAll && lacksPrice(order)) return refusal('Price', NO_PRICE);
  if (!order.isSegmentAllowed) return shown('Exchange', NOT_ALLOWED);
  if (sellsTooMuch(order))
    return refusal('Quantity', 'Entered quantity is greater than the original quantity');
  const lowered = loweredBid(order, exchange);
  return lowered && shown('Price', `Entered ${lowered} is less than the original ${lowered}`);
}

/** The price of a margin-plus order is that of its second leg. */
function lacksPrice(order: Order): boolean {
  const isLimit = needsPrice(order.SelOrderTypeMod) && !order.isAtCutOff;
  return isLimit && (order.isBOE || !order.isMarginPlus) && enteredNumber(order.SelPrice) === 0;
}

function sellsTooMuch(order: Order): boolean {
  const isDelivery =
    order.SelProduct === Constants.C_S_PRODUCTTYPE_DELIVERY_TEXT && order.SelOperation === 'SELL';
  const isBound =
    order.isFrom(Constants.C_V_NETPOSITION_PAGENO) ||
    (order.isFrom(Constants.C_V_STOCKVIEW_PAGENO) && isDelivery && !holdsDeliveries());
  const held = leadingInteger(order.sOriginalQty);
  return isBound && held !== undefined && (leadingInteger(order.SelQty) ?? 0) > held;
}

/** Institutions that bid with a fixed margin may raise their bids only. */
function loweredBid(order: Order, exchange: string): 'quantity' | 'price' | undefined {
  const isFixed = order.SelMargin === Constants.C_S_FIXED_MARGIN && isInstitution();
  const isBid = exchange === Constants.C_S_OTSTXT_EXCHANGE_TEXT;
  if (!isFixed || !isBid || !order.isFrom(Constants.C_V_ORDERBOOK_PAGENO)) return undefined;
  if ((leadingInteger(order.SelQty) ?? 0) < (leadingInteger(order.TempQty) ?? 0)) return 'quantity';
  return enteredNumber(order.SelPrice) < enteredNumber(order.TempPrice) ? 'price' : undefined;
}

function askToConfirm(order: Order): void {
  if (sessionOf(order.dcOrderDetails.items.MarketStatus) !== 'CLOSE' || order.isForNextSession) {
    order.CheckAutoHoldQty();
    return;
  }
  const question = messageText(Global.dMsgMaster, 'TSVK247');
  const agree = () => {
    // the exchange may have changed the lot meanwhile
    if (!order.isChecked) return;
    order.isForNextSession = true;
    order.CheckAutoHoldQty();
  };
  Global.Popup.showConfirm('Order Entry', question, agree);
}
