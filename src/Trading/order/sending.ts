import { alert } from '../../Common/alerts';
import { type Ending, tellLasting } from '../../Common/attempt';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { enteredNumber } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { mayRead } from '../../Common/service';
import { soon } from '../../Common/soon';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { orderWords } from '../../communicator/requestEndings';
import { learnHours, needsHours } from '../exchange/lastDay';
import { sessionOf } from '../exchange/marketSession';
import { isStreamed } from '../exchange/marketStatus';
import { OrderNews } from '../known/orderNews';
import type { OrderRow } from '../known/orderRecord';
import { UNDER_WAY } from '../positions/closing';
import { rowOfNow, takeChanges } from './changedElsewhere';
import { lacksShares, recordAuthorisation } from './depositorySteps';
import { dayIsOver, withDaysLeft } from './gtdDates';
import { askForQuote, atPricesOfNow, needsQuote } from './marketPrice';
import type { fn_OrderEntryViewModel as Order } from './model';
import { asOpened } from './opened';
import { leaveSent, openResult } from './openResult';
import { noteChange } from './ownChanges';
import { attemptOrder, type OrderAttempt, sendOrder, tooLate } from './sendOrder';
import { exchanges } from './session';
import { keepUnheard } from './unheardOrders';

/** From the tap on the form's button to the order's outcome. */

/** Whether the order has passed its check. What it needs to know for that is asked first. */
export type Passed = boolean | Promise<boolean>;

export function SubmitOrder(this: Order, squareOffAll?: boolean): Passed {
  if (this.isUnderWay || !this.EnbDisSubmit) return false;
  if (this.banAsked || this.lotAsked)
    return hearOfContract(this).then((isAsBefore) => isAsBefore && this.SubmitOrder(squareOffAll));
  this.marketTurn = '';
  this.isForNextSession = false;
  // a tap on the button need not leave the field
  this.fillProtection();
  if (lacksProtection(this)) {
    Global.Popup.showAlert('Order Entry', 'Please Enter Protection Percent');
    return false;
  }
  if (!this.bIsBanned || !Global.BannedScriptStatusFlag) return this.PlaceOrder(squareOffAll);
  Global.Popup.showConfirm(
    'Order Entry',
    'Security is in banned list, do you want to place order?',
    () => this.PlaceOrder(),
    () => this.ContextCtrl?.['noCallBackBannedScript']?.(),
  );
  return false;
}

const LONGEST_LOT_MS = 5000;

/** On a slow line a tap may be quicker than the word about the contract. False when he has tapped for something else. */
async function hearOfContract(order: Order): Promise<boolean> {
  const { banAsked, lotAsked, SelMarketLot: lot } = order;
  const isWanted = order.whileContractIsShown();
  const answers = [banAsked && soon(banAsked), lotAsked && soon(lotAsked, LONGEST_LOT_MS)];
  await whileAsked(order, Promise.all(answers));
  // another contract has questions of its own
  if (order.banAsked === banAsked) order.banAsked = undefined;
  if (order.lotAsked === lotAsked) order.lotAsked = undefined;
  return isWanted() && order.SelMarketLot === lot;
}

/** A stop loss at market needs a limit of its own. */
function lacksProtection(order: Order): boolean {
  const isOpen = enteredNumber(order.SelMPPrice) === 0 && enteredNumber(order.SelProdPer) === 0;
  return order.isBracket && order.hasProdPer && isOpen;
}

export function PlaceOrder(this: Order, squareOffAll = false): Passed {
  const check = () => {
    this.ValidateOrder(this.SelExchange, squareOffAll);
    return this.isChecked;
  };
  const questions: ((order: Order) => Promise<boolean>)[] = [];
  if (isBeforeOpening(this)) questions.push(askPreOpenTypes);
  if (needsHours(this)) questions.push(askHours);
  if (needsQuote(this, squareOffAll)) questions.push((order) => askForQuote(order, squareOffAll));
  if (this.closes && !squareOffAll) questions.push(findStops);
  if (questions.length === 0) return check();
  const { SelMarketLot: lot } = this;
  // of another lot he reads on the form
  return askFirst(this, questions).then((isWanted) => isWanted && this.SelMarketLot === lot && check());
}

async function askFirst(
  order: Order,
  questions: readonly ((order: Order) => Promise<boolean>)[],
): Promise<boolean> {
  for (const question of questions) if (!(await question(order))) return false;
  return true;
}

export async function whileAsked(order: Order, answer: Promise<unknown> | undefined): Promise<boolean> {
  order.isUnderWay = true;
  await answer;
  order.isUnderWay = false;
  order.ContextCtrl?.refresh();
  return !order.isGone;
}

/** A stop loss that stays is named before the client confirms. */
const findStops = (order: Order) => whileAsked(order, order.closes?.look(enteredNumber(order.SelQty)));

const askHours = (order: Order) => whileAsked(order, learnHours());

function isBeforeOpening(order: Order): boolean {
  if (!order.isOn(Constants.C_V_MSX_CASH)) return false;
  const { sMCXSXEQSPOSStatus: special, sMCXSXEQStatus: market } = exchanges();
  return special.toUpperCase() === 'SPOS OPEN' || market.toUpperCase() === 'PRE OPEN';
}

/** False when the form has gone meanwhile. Without an answer the exchange decides. */
function askPreOpenTypes(order: Order): Promise<boolean> {
  order.isUnderWay = true;
  return new Promise((resolve) => {
    const answered = (types: readonly string[] = []) => {
      order.isUnderWay = false;
      if (types.length === 2) [order.SPOS, order.POSType] = types;
      resolve(!order.isGone);
      order.ContextCtrl?.refresh();
    };
    exchanges().FetchSPOSStatusForMCXSXEQ(
      order.MapMarketSegmentId,
      order.SelToken,
      ({ ResponseStatus, ResponseString }) => answered(ResponseStatus ? ResponseString.split('|') : []),
      () => answered(),
    );
  });
}

/** The order as it will leave, filled with the end of its check. False when it cannot be written. */
export function prepareSending(order: Order, squareOffAll: boolean): boolean {
  const { dcOrderDetails, closes, client } = order;
  order.attempt = attemptOrder(dcOrderDetails, squareOffAll || order.isBOE, closes?.key, client);
  return order.attempt !== undefined;
}

/**
 * Sends what was checked, once. False when nothing was sent: the client then knows, or is asked again. Of several
 * orders, closed positions or the rows of a bulk order, whoever sends them tells of their `ending`.
 */
export function ConfirmOrder(this: Order, squareOffAll = false): boolean {
  const { attempt, confirmedAt = Date.now() } = this;
  if (!this.isChecked || !attempt) return false;
  this.isChecked = false;
  this.marketTurn = marketTurn(this) || dayIsOver(this);
  if (this.marketTurn || lacksShares(this)) {
    void this.PlaceOrder(squareOffAll);
    return false;
  }
  this.squareOffAll = squareOffAll;
  this.isOrderSend = true;
  this.sent = {};
  this.isUnderWay = true;
  const mayHaveTurned = !squareOffAll && !isStreamed();
  const looksFirst = !this.isBOE && (this.ModifyFlag || mayHaveTurned);
  this.ending = looksFirst ? sendAfterLook(this, attempt, confirmedAt) : send(this, attempt, confirmedAt);
  void recordAuthorisation(this, this.ending);
  if (!squareOffAll) ScenaGlobal.Progress.showLoader();
  return true;
}

export const HAS_OPENED = 'The market has opened.';
export const PRE_OPENS = 'The pre-opening has begun.';

/**
 * An order belongs to the session for which it was confirmed: an exchange refuses it in another one, or worse,
 * trades at once what was to wait.
 */
export function marketTurn({ dcOrderDetails, MarketSegmentId }: Order): string {
  const before = sessionOf(dcOrderDetails.items.MarketStatus);
  const status = Global.ExchManager?.GetMktStatus(MarketSegmentId) ?? '-';
  const now = sessionOf(status);
  if (now === before || ['-', 'UNAVAILABLE'].includes(status.toUpperCase())) return '';
  if (now !== 'OPEN') return 'The market has closed.';
  return status.toUpperCase().startsWith('PRE OPEN') ? PRE_OPENS : HAS_OPENED;
}

/** On a slow line his "Yes" is quicker than the word of a market that has opened. */
const LONGEST_LOOK_MS = 2000;

/** What was changed elsewhere meanwhile is not undone, and no market has turned: else the client is asked with it. */
async function sendAfterLook(
  order: Order,
  attempt: OrderAttempt,
  confirmedAt: number,
): Promise<Ending | undefined> {
  const { ModifyFlag: isChange } = order;
  // one that waits for its market may be too late for that, and no exchange takes it then
  if (sessionOf(order.dcOrderDetails.items.MarketStatus) !== 'OPEN') Global.MarketStatus?.RequestStatus();
  const late = new Promise<void>((end) => setTimeout(end, LONGEST_LOOK_MS));
  let sent: Promise<Ending | undefined> | undefined;
  const tellLate = async (change: string) => {
    if (sent && (await sent)?.end !== 'refused') tellLasting(change);
  };
  const [row] = await Promise.all([
    isChange ? rowOfNow(order, (later) => void tellLate(later)) : undefined,
    Promise.race([Global.MarketStatus?.answered, late]),
  ]);
  const change = takeChanges(order, row) || marketTurn(order);
  if (!change) {
    sent = send(order, attempt, confirmedAt, row);
    return isChange ? noteChange(order, attempt.terms, sent) : sent;
  }
  Object.assign(order, { isOrderSend: false, isUnderWay: false, sent: { end: 'refused' } });
  if (order.isGone) {
    alert(`${change} Your ${isChange ? 'change' : 'order'} was not sent.`);
  } else {
    ScenaGlobal.Progress.hideLoader();
    order.renewalNote = order.marketTurn = change;
    void order.PlaceOrder();
    order.ContextCtrl?.refresh();
  }
  return { end: 'refused' };
}

/** `row`: what stands in the book of an order that is changed. */
async function send(
  order: Order,
  attempt: OrderAttempt,
  confirmedAt: number,
  row?: OrderRow,
): Promise<Ending | undefined> {
  const news = new OrderNews(attempt.terms);
  const { closes, sent, newsOfAll } = order;
  if (newsOfAll) newsOfAll.add(news);
  else news.follow();
  let request = attempt.terms;
  let heard = () => {};
  const ending = await attempt.send(
    async () => {
      const send = () => {
        const delivered = deliver(request, news);
        // behind it: nothing keeps an order from leaving
        if (request.GatewayOrderNo === '') heard = keepUnheard(request);
        return delivered;
      };
      return noted(await (closes ? closes.send(request, send) : send()), request, closes?.notes);
    },
    async (confirmed) => {
      const admitted = closes ? await closes.admit(confirmed) : confirmed;
      if (typeof admitted === 'string') return { end: 'refused', text: admitted };
      const over = dayIsOver(order);
      if (over) return { end: 'refused', text: `${over} It was not sent.` };
      // last: the market moves on while he waits for the books
      const priced = await atPricesOfNow(order, asOpened(admitted, row));
      request = withDaysLeft(priced, order.dcOrderDetails.items);
      news.order = request;
      return tooLate(request, confirmedAt);
    },
  );
  if (!ending && !order.squareOffAll)
    alert(closes ? `${UNDER_WAY}.` : 'An earlier request for this order is still on its way.');
  if (ending) sent!.end = ending.end;
  if (ending?.end !== 'unknown') heard();
  const isUnknown = ending?.end === 'unknown' && !order.squareOffAll;
  const note = closes ? closes.notes : '';
  if (isUnknown)
    news.hearLate(({ MsgData, isRefusal, isAbsent }) => {
      heard();
      const text = MsgData.trim();
      if (isAbsent) attempt.tellLate(text);
      else attempt.tellLate(`There is an answer now. ${isRefusal ? text : withNote(text, note)}`);
    });
  // who has left the form may be sending another order: neither his screen nor his loader is ours
  if (order.squareOffAll) order.DestroyView();
  const { isGone } = order;
  const isDone = ending?.end === 'done';
  const result = !isGone && isDone ? await openResult(news, ending.text, note, closes?.later) : undefined;
  order.isOrderSend = false;
  if (!result && isDone && closes && !order.squareOffAll)
    void closes.later.then((now) => {
      if (now && mayRead(order.client))
        tellLasting(`Your order for ${request.ScripName || request.Symbol} was sent. ${now}`);
    });
  if (newsOfAll) {
    if (ending?.end !== 'done' && ending?.end !== 'unknown') newsOfAll.drop(news);
  } else if (result !== 'shown' && !isUnknown) news.end();
  if (isGone || (order.isGone && !result)) return ending;
  if (result === 'lost') await leaveSent();
  else if (!result && isDone) order.sentBefore = sent;
  // until here no second tap finds the button
  order.isUnderWay = false;
  ScenaGlobal.Progress.hideLoader();
  if (order.isBOE) order.DestroyView();
  order.ContextCtrl?.refresh();
  return ending;
}

const withNote = (text: string, note = ''): string => [text, note].filter(Boolean).join(' ');

/** Who does not know whether it was sent has to think of what stays beside it, too. */
function noted(ending: Ending, request: Readonly<fn_OrderEntryRequest>, note?: string): Ending {
  if (ending.end !== 'unknown' || !note) return ending;
  return { ...ending, text: withNote(ending.text || orderWords(request).unknown, note) };
}

/** So long the answer of the trading service and the word of the gateway may come apart. */
const APART_MS = 2000;
const DONE: Ending = { end: 'done' };
const pause = () => new Promise((resolve) => setTimeout(resolve, APART_MS));

/** On a bad network the gateway tells of an order whose answer is late or lost: it must not be sent again. */
async function deliver(request: Readonly<fn_OrderEntryRequest>, news: OrderNews): Promise<Ending> {
  const answer = sendOrder(request);
  const told = news.arrival.then(pause).then(() => (news.hasArrived ? DONE : answer));
  const ending = await Promise.race([answer, told]);
  if (ending.end !== 'unknown') return ending;
  await Promise.race([news.arrival, pause()]);
  return news.hasArrived ? DONE : ending;
}
