import { Constants } from '../../Common/constants';
import { sameId } from '../../Common/numbers';
import { ORDER_STATUSES } from '../../communicator/orderTerms';
import type { fn_OnlineResponse } from '../../communicator/records';
import { inWords, NOT_LEFT, orderInShort } from '../../communicator/requestEndings';
import { ResponseStore } from '../../communicator/responseStore';
import { contractInWords } from '../scrips/contractNames';
import { groupDigits } from '../scrips/prices';
import { ConvertScripDetailStringToObj } from '../scrips/scripText';
import { bookOfClient, type KnownOrder, NEW } from './knownOrders';
import { meaningOf } from './meaning';
import { COVERED } from './orderCodes';
import { statusName } from './orderStatus';
import { orderInWords } from './orderWords';

/** As the exchange has taken them, of orders whose trades are all known. */
const quantities = new WeakMap<KnownOrder, number>();

/** Over his screen a client reads what has become of which order: messages say so last, behind all else that they know. */
export function wordNotices(): void {
  ResponseStore.readFirst((record) => {
    const { order: numbers, OrderQuantity, RequestType, Quantity, isBooked, isUnexpected } = record;
    if (!numbers) return;
    const order = bookOfClient().of(numbers);
    const { is } = meaningOf(record);
    const areAllKnown = order.isCounted || RequestType === NEW;
    if (OrderQuantity > 0 && is !== 'refused' && areAllKnown) quantities.set(order, OrderQuantity);
    if (isBooked) return;
    if (is === 'traded') {
      // of the first part the message tells the price, too
      if (order.traded > Quantity) record.Notice = inParts(order, record);
    } else if (is === 'refused' || isUnexpected) {
      const name = nameOf(order, record);
      if (name)
        record.Notice = `${outcomeOf(order, record)}: ${[name, record.Reason].filter(Boolean).join('. ')}`;
    }
  });
}

const MAIN_LEG = Constants.C_V_BRACKET_MAIN_LEG_INDICATOR;

const REFUSED = { order: 'Rejected', change: 'Not changed', cancellation: 'Not cancelled' };

function outcomeOf({ sent }: KnownOrder, record: fn_OnlineResponse): string {
  const { is, about } = meaningOf(record);
  if (is === 'refused') return about === 'cancellation' && sent?.IsExit ? NOT_LEFT : REFUSED[about];
  return is === 'cancelled' ? statusName(ORDER_STATUSES[record.SubMsgCategory] ?? '') : 'Changed';
}

/** The gateway names no order that a client would know. */
function nameOf({ sent, row }: KnownOrder, { Terms, OrderSide, OrderQuantity }: fn_OnlineResponse): string {
  const scrip = Terms && ConvertScripDetailStringToObj(Terms.contract);
  if (!scrip) return sent ? orderInShort(sent) : row ? orderInWords(row) : '';
  return orderInWords({
    Buy_Sell: OrderSide === 'SELL' ? 'SELL' : 'BUY',
    Qty: String(OrderQuantity),
    ScriptName: scrip,
    Price: Terms.price,
    Trigger_Price: Terms.trigger,
    ScriptData: { orderType: Terms.type },
  });
}

/** He may have changed a leg, too. */
const isEntered = ({ sent }: KnownOrder): boolean =>
  sent !== undefined && (sent.GatewayOrderNo === '' || sameId(sent.LegIndicator, MAIN_LEG));

/** "Bought 16 of 24 lots of GOLD 05 FEB'27 on MCX" */
function inParts(order: KnownOrder, { OrderSide, Terms, order: numbers }: fn_OnlineResponse): string {
  const scrip = Terms && ConvertScripDetailStringToObj(Terms.contract);
  const isLeg = COVERED.includes(numbers?.product ?? '') && !isEntered(order);
  // a leg grows with what it protects, and nobody tells it
  const all = !isLeg && (quantities.get(order) ?? (order.isCounted && order.row?.Qty));
  const parts = [order.traded, ...(all ? [all] : [])].map((part) => groupDigits(String(part)));
  const side = OrderSide === 'SELL' ? 'Sold' : 'Bought';
  return inWords(side, parts.join(' of '), scrip?.ScripDet.MktSegId, scrip ? contractInWords(scrip) : '');
}
