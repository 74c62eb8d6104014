import { Constants } from '../../Common/constants';
import { numberOr, sameId } from '../../Common/numbers';
import { BRACKET_TOLD, ORDER_ACKNOWLEDGED, STOP_LOSS_TRIGGERED } from '../../communicator/messageCodes';
import { ORDER_STATUSES } from '../../communicator/orderTerms';
import type { fn_OnlineResponse } from '../../communicator/records';
import { inWords, NOT_LEFT, orderInShort } from '../../communicator/requestEndings';
import { ResponseStore } from '../../communicator/responseStore';
import { contractInWords } from '../scrips/contractNames';
import { groupDigits } from '../scrips/prices';
import { ConvertScripDetailStringToObj } from '../scrips/scripText';
import { catchUp, isAllHeard } from './heardTrades';
import { bookOfClient, CHANGE, type KnownOrder, NEW } from './knownOrders';
import { meaningOf } from './meaning';
import { COVERED } from './orderCodes';
import { statusName, wordOfCode } from './orderStatus';
import { orderInWords, paidInWords, sentInWords, tradedPart } from './orderWords';

/** As the exchange has taken them, of orders whose trades are all known. */
const quantities = new WeakMap<KnownOrder, number>();
/** Those of which he has read here. */
const trades = new WeakMap<KnownOrder, Set<fn_OnlineResponse>>();

/**
 * Over his screen, and on the result of an order, a client reads what has become of which order: messages say so last,
 * behind all else that they know. `askBook` learns what has traded unheard.
 */
export function wordNotices(askBook: () => Promise<unknown>): void {
  ResponseStore.readFirst((record) => {
    const { order: numbers, OrderQuantity, RequestType, Quantity, isBooked, isUnexpected } = record;
    if (!numbers) return;
    const order = bookOfClient().of(numbers);
    const { is, isOver } = meaningOf(record);
    const areAllKnown = order.isCounted || RequestType === NEW;
    if (OrderQuantity > 0 && is !== 'refused' && areAllKnown) quantities.set(order, OrderQuantity);
    if (isBooked) return;
    if (is === 'traded') {
      // what he has read before has none left
      if (Quantity > 0) record.Notice = inParts(order, record);
      return;
    }
    const name = nameOf(order, record);
    if (!name) return;
    if (is === 'refused' || isUnexpected || isTriggered(record)) {
      // what the gateway refuses has never been at the exchange
      const mayHaveTraded = isOver && record.MsgCode !== ORDER_ACKNOWLEDGED;
      const tell = () => {
        const what = mayHaveTraded ? name + tradedOf(order) : name;
        record.Notice = `${outcomeOf(order, record)}: ${[what, record.Reason].filter(Boolean).join('. ')}`;
      };
      tell();
      if (mayHaveTraded && !isAllHeard(order))
        record.isComplete = catchUp(askBook).then(() => {
          if (record.order === numbers) tell();
        });
    } else if (wordOfCode(record.SubMsgCategory) && !isChangedBracket(record))
      record.Notice = asItStands(name, record);
  });
}

/** What he takes for cancelled as a whole he may sell once more. */
const tradedOf = (order: KnownOrder): string =>
  isAllHeard(order) ? tradedPart(order.traded) : '. See the order book for what has traded';

const isTriggered = ({ MsgCode }: fn_OnlineResponse): boolean => MsgCode === STOP_LOSS_TRIGGERED;

/** He may have changed the prices of its legs, which only the exchange's line tells. */
const isChangedBracket = ({ MsgCode, RequestType }: fn_OnlineResponse): boolean =>
  MsgCode === BRACKET_TOLD && RequestType === CHANGE;

/**
 * "Sell 10 ABCIND at 2,382.65, trigger 2,387.65". Beside it stands one word for all that is pending: "Waits for the
 * broker: Buy 10 ABCIND at 2,392.65".
 */
function asItStands(name: string, { SubMsgCategory, Terms }: fn_OnlineResponse): string {
  const state = statusName(ORDER_STATUSES[SubMsgCategory] ?? '');
  const opening = state === wordOfCode(SubMsgCategory) ? '' : `${state}: `;
  const trigger = Terms?.type === 'SL' ? `, trigger ${groupDigits(Terms.trigger)}` : '';
  return opening + name + trigger;
}

const MAIN_LEG = Constants.C_V_BRACKET_MAIN_LEG_INDICATOR;

const REFUSED = { order: 'Rejected', change: 'Not changed', cancellation: 'Not cancelled' };

function outcomeOf({ sent }: KnownOrder, record: fn_OnlineResponse): string {
  const { is, about } = meaningOf(record);
  if (is === 'refused') return about === 'cancellation' && sent?.IsExit ? NOT_LEFT : REFUSED[about];
  if (isTriggered(record)) return 'Stop loss triggered';
  return is === 'cancelled' ? statusName(ORDER_STATUSES[record.SubMsgCategory] ?? '') : 'Changed';
}

function nameOf(order: KnownOrder, record: fn_OnlineResponse): string {
  const { Terms, OrderSide, OrderQuantity } = record;
  const scrip = Terms && ConvertScripDetailStringToObj(Terms.contract);
  if (!scrip) return nameForGateway(order, record);
  return orderInWords({
    Buy_Sell: OrderSide === 'SELL' ? 'SELL' : 'BUY',
    Qty: String(OrderQuantity),
    ScriptName: scrip,
    Price: Terms.price,
    // it waits for no price any more
    Trigger_Price: isTriggered(record) ? '' : Terms.trigger,
    ScriptData: { orderType: Terms.type },
  });
}

/** It names no order that a client would know. One that was not changed stands at the price of before. */
function nameForGateway({ sent, row, before }: KnownOrder, record: fn_OnlineResponse): string {
  const stands = row ?? before;
  if (sent && meaningOf(record).about === 'order') return sentInWords(sent);
  return stands ? orderInWords(stands) : sent ? orderInShort(sent) : '';
}

/** He may have changed a leg, too. */
const isEntered = ({ sent }: KnownOrder): boolean =>
  sent !== undefined && (sent.GatewayOrderNo === '' || sameId(sent.LegIndicator, MAIN_LEG));

/**
 * "Bought 4 of 10 ABCIND at 2,392.65", then "Bought 8 of 10 ABCIND, the last 4 at 2,390.00", and of the whole order
 * "Bought 10 ABCIND at 2,391.40 on average".
 */
function inParts(order: KnownOrder, record: fn_OnlineResponse): string {
  const { OrderSide, Terms, Quantity, order: numbers } = record;
  const { traded, isCounted, row } = order;
  const told = trades.get(order) ?? new Set();
  trades.set(order, told.add(record));
  const scrip = Terms && ConvertScripDetailStringToObj(Terms.contract);
  const isLeg = COVERED.includes(numbers?.product ?? '') && !isEntered(order);
  // a leg grows with what it protects, and nobody tells it
  const all = isLeg ? 0 : (quantities.get(order) ?? (isCounted ? numberOr(row?.Qty, 0) : 0));
  const isPart = traded < all;
  const parts = (isPart ? [traded, all] : [traded]).map((part) => groupDigits(String(part)));
  const side = OrderSide === 'SELL' ? 'Sold' : 'Bought';
  const name = scrip ? contractInWords(scrip) : '';
  const done = inWords(side, parts.join(' of '), scrip?.ScripDet.MktSegId, name);
  if (!Number(Terms?.price)) return done;
  // some may have turned out to be another order's
  const own = [...told].filter((each) => each.order === numbers);
  const paid = all > 0 && !isPart && paidInWords(traded, own);
  if (paid) return `${done} ${paid}`;
  const last = traded > Quantity ? `, the last ${groupDigits(String(Quantity))}` : '';
  return `${done}${last} at ${groupDigits(Terms!.price)}`;
}
