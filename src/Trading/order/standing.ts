import { numberOr } from '../../Common/numbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { fn_OnlineResponse } from '../../communicator/records';
import type { OrderRow } from '../books/orderRecord';
import { type OrderWord, orderInWords, stateOf, tradedQuantity } from '../books/orderWords';
import { countsLots, shownQuantity } from '../exchange/lotSizes';

/** How an order stands that was just sent, in the words of the order book. */
export interface Standing {
  /** None while nothing is known of it. */
  title: OrderWord | 'The change was refused' | undefined;
  text: string;
  /** How the order stands whose change was refused. */
  now?: string;
}

export type SentRequest = Readonly<fn_OrderEntryRequest>;

const TRADED = '124';
const [PENDING, CANCELLED, EXECUTED, AFTER_MARKET] = ['5', '6', '7', '18'];
const LOOK_UP = 'See the order book for how it stands.';

/** Of a new order all is told. The exchange tells of a change; what has traded before it, the book knows. */
export function standingOf(
  request: SentRequest | undefined,
  records: readonly fn_OnlineResponse[],
  row?: OrderRow,
): Standing {
  if (!request) return { title: undefined, text: '' };
  return request.ModifyFlag ? changed(records, row) : entered(request, records);
}

const wordOfTrade = (side: string): string => (side === 'SELL' ? 'sold' : 'bought');

function entered(request: SentRequest, records: readonly fn_OnlineResponse[]): Standing {
  const refusal = records.find(({ isRefusal }) => isRefusal);
  if (refusal) return { title: 'Rejected', text: refusal.Reason || LOOK_UP };
  const { Qty, Symbol: symbol, OrderSide, MarketSegID } = request;
  const whole = numberOr(Qty, 0);
  const traded = records.reduce((sum, { MsgCode, Quantity }) => sum + (MsgCode === TRADED ? Quantity : 0), 0);
  const shown = (quantity: number) => shownQuantity(quantity, countsLots(MarketSegID));
  const done = `${traded} of ${shown(whole)} ${symbol} ${wordOfTrade(OrderSide)}.`;
  const status = records.find(({ SubMsgCategory }) => SubMsgCategory !== '')?.SubMsgCategory;
  if (status === EXECUTED || (whole > 0 && traded >= whole))
    return { title: 'Executed', text: `${shown(whole)} ${symbol} ${wordOfTrade(OrderSide)}.` };
  if (status === CANCELLED) return { title: 'Cancelled', text: done };
  if (traded > 0) return { title: 'Part executed', text: done };
  if (status === AFTER_MARKET)
    return { title: 'Pending', text: 'The after-market order waits for the next session.' };
  if (status === PENDING) return { title: 'Pending', text: 'It waits at the exchange.' };
  return { title: undefined, text: '' };
}

function changed(records: readonly fn_OnlineResponse[], row: OrderRow | undefined): Standing {
  const traded = row ? tradedQuantity(row) : 0;
  const state = row && stateOf(row);
  const amount = traded > 0 ? `${traded} ${wordOfTrade(row!.Buy_Sell)}` : row && orderInWords(row);
  const now = state ? `${state}: ${amount}.` : LOOK_UP;
  const refusal = records.find(({ isRefusal, RequestType }) => isRefusal && RequestType === '2');
  if (refusal) {
    return { title: 'The change was refused', text: refusal.Reason, now };
  }
  return records.length > 0
    ? { title: state, text: state ? `${amount}.` : LOOK_UP }
    : { title: undefined, text: '' };
}
