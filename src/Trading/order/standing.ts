import { Constants } from '../../Common/constants';
import { numberOr, sameId } from '../../Common/numbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { fn_OnlineResponse } from '../../communicator/records';
import { countsLots, shownQuantity } from '../exchange/lotSizes';
import { type Meaning, meaningOf } from '../known/meaning';
import { isAsAsked } from '../known/missedNews';
import { GetValdDesc } from '../known/orderCodes';
import type { OrderNews } from '../known/orderNews';
import type { OrderRow } from '../known/orderRecord';
import { countsAsPending, wordOfCode, wordOfStatus } from '../known/orderStatus';
import { type OrderWord, orderInWords, paidInWords, stateOf, tradedQuantity } from '../known/orderWords';
import { ENDED_BY_CLOSE, isEndedByClose, stillTrades } from '../known/stillTrades';
import { groupDigits } from '../scrips/prices';
import { validityOf } from './fillOrderRequest';
import type { Entered } from './orderDetails';
import { CalculateDiscQty } from './requestCodes';

/** How an order stands that was just sent, in the words of the order book. */
export interface Standing {
  /** None while nothing is known of it. */
  title: OrderWord | 'The change was refused' | 'Not in the order book' | undefined;
  text: string;
  /** How the order stands whose change was refused. */
  now?: string;
}

export type SentRequest = Readonly<fn_OrderEntryRequest>;

const [PENDING, AFTER_MARKET] = ['5', '18'];
const TILL_DATE: readonly number[] = [Constants.C_V_ORDER_GTD, Constants.C_V_ORDER_EQUITY_GTD];
const LOOK_UP = 'See the order book for how it stands.';

/** Of a new order all is told. The exchange tells of a change; what has traded before it, the book knows. */
export function standingOf(
  request: SentRequest | undefined,
  records: readonly fn_OnlineResponse[],
  row?: OrderRow,
): Standing {
  if (!request) return { title: undefined, text: '' };
  return request.ModifyFlag ? changed(request, records, row) : entered(request, records);
}

/** Orders that have left together: the heading counts them, and each has its line. */
export function standingOfAll(orders: readonly Pick<OrderNews, 'order' | 'records'>[]): {
  title: string;
  lines: string[];
} {
  const all = orders.map(({ order, records }) => ({ on: order!.Exchange, ...standingOf(order, records) }));
  const counts = new Map<string, number>();
  for (const { title = 'Sent' } of all) counts.set(title, (counts.get(title) ?? 0) + 1);
  const words = [...counts].map(([word, count]) => `${count} ${word.toLowerCase()}`);
  return {
    title:
      counts.size === 1 ? words[0]!.replace(' ', ' orders ') : `${all.length} orders: ${words.join(', ')}`,
    lines: all.map(({ on, title = 'Sent', text }) => `${on}: ${title}. ${text}`.trim()),
  };
}

/** They leave the order as it is. */
const REFUSALS: Readonly<Record<Meaning['about'], string | undefined>> = {
  order: undefined,
  change: 'Change refused',
  cancellation: 'Cancellation refused',
};

/** What one message says; nothing while the order is on its way. */
export function wordOfNews(record: fn_OnlineResponse): string | undefined {
  const { is, about } = meaningOf(record);
  if (is === 'refused') return REFUSALS[about] ?? 'Rejected';
  return is === 'traded' ? 'Traded' : wordOfCode(record.SubMsgCategory);
}

/** What it says beside that word: the exchange's whole line where there is none, or where it says why. */
export const textOfNews = ({ Notice, MsgData, Reason }: fn_OnlineResponse): string =>
  ((Reason === '' && Notice) || MsgData).trim();

const wordOfTrade = (side: string): string => (side === 'SELL' ? 'sold' : 'bought');

function entered(request: SentRequest, all: readonly fn_OnlineResponse[]): Standing {
  const { Qty, Symbol: symbol, ScripName: scrip = symbol, OrderSide } = request;
  const { MarketSegID, Validity, ProductType } = request;
  const news = all.map((record) => ({ ...record, ...meaningOf(record) }));
  // a refused change or cancellation, also from elsewhere, leaves the order as it is
  const records = news.filter(({ is, about }) => is !== 'refused' || about === 'order');
  // the order book may tell in one record what has traded, and that the rest was rejected
  const refusal = records.find(({ isRefusal }) => isRefusal);
  const known = records.find(({ is, OrderQuantity }) => is !== 'refused' && OrderQuantity > 0);
  const whole = known?.OrderQuantity ?? numberOr(Qty, 0);
  const traded = records.reduce((sum, { quantity }) => sum + quantity, 0);
  const shown = shownQuantity(whole, countsLots(MarketSegID));
  const done = `${groupDigits(String(traded))} of ${shown} ${scrip} ${wordOfTrade(OrderSide)}.`;
  const status = records.find(({ SubMsgCategory }) => SubMsgCategory !== '')?.SubMsgCategory ?? '';
  const word = wordOfCode(status);
  if (word === 'Executed' || (whole > 0 && traded >= whole)) {
    const paid = paidInWords(whole, records);
    return {
      title: 'Executed',
      text: `${[shown, scrip, wordOfTrade(OrderSide), paid].filter(Boolean).join(' ')}.`,
    };
  }
  if (refusal && traded > 0)
    return { title: 'Part executed', text: `${done} The rest was rejected. ${refusal.Reason}`.trim() };
  if (refusal) return { title: 'Rejected', text: refusal.Reason || LOOK_UP };
  if (word === 'Cancelled') return { title: 'Cancelled', text: done };
  const isEnded = isEndedByClose(MarketSegID, GetValdDesc(MarketSegID, numberOr(Validity, 0)), ProductType);
  if (traded > 0) return { title: 'Part executed', text: isEnded ? `${done} ${ENDED_BY_CLOSE}` : done };
  if (status === AFTER_MARKET)
    return { title: 'Pending', text: 'The after-market order waits for the next session.' };
  if (status === PENDING)
    return { title: 'Pending', text: isEnded ? ENDED_BY_CLOSE : 'It waits at the exchange.' };
  if (word === 'Pending') return { title: 'Pending', text: LOOK_UP };
  return records.some(({ isAbsent }) => isAbsent)
    ? { title: 'Not in the order book', text: 'Look there again before you send another.' }
    : { title: undefined, text: '' };
}

function changed(
  request: SentRequest,
  records: readonly fn_OnlineResponse[],
  row: OrderRow | undefined,
): Standing {
  const traded = row ? tradedQuantity(row) : 0;
  const state = row && stateOf(row);
  const amount =
    traded > 0 ? `${groupDigits(String(traded))} ${wordOfTrade(row!.Buy_Sell)}` : row && orderInWords(row);
  const isEnded = row && countsAsPending(row.Status) && !stillTrades(row);
  const terms = isEnded ? `${amount}. ${ENDED_BY_CLOSE}` : `${amount}.`;
  const now = state ? `${state}: ${terms}` : LOOK_UP;
  const refusal = refusalOfChange(request, records, row);
  if (refusal) {
    return { title: 'The change was refused', text: refusal.Reason, now };
  }
  return records.length > 0
    ? { title: state, text: state ? terms : LOOK_UP }
    : { title: undefined, text: '' };
}

/** Messages do not tell one change of an order from the next: of two answers the book knows which was whose. */
function refusalOfChange(
  request: SentRequest,
  records: readonly fn_OnlineResponse[],
  row: OrderRow | undefined,
): fn_OnlineResponse | undefined {
  const answers = records.filter((record) => meaningOf(record).about === 'change');
  const refusal = answers.find(({ isRefusal }) => isRefusal);
  if (!refusal || answers.every(({ isRefusal }) => isRefusal)) return refusal;
  const isRefused = row ? !isChanged(request, row) : answers.at(-1)!.isRefusal;
  return isRefused ? refusal : undefined;
}

/** `answerOf` (`known/missedNews.ts`) has the row of before, too, and needs no word of the book: not every one is known. */
function isChanged(request: SentRequest, row: OrderRow): boolean {
  if (!isAsAsked(request, row)) return false;
  const isOver = wordOfStatus(row.Status) === 'Executed';
  return isOver || (isShownAsAsked(request, row) && standsAsAsked(request, row));
}

/** To others at the exchange: all of it and nothing of it may be the same. */
function isShownAsAsked({ Qty, DiscQty, MarketSegID, Instrument }: SentRequest, row: OrderRow): boolean {
  const shown = (quantity: Entered, part: Entered) =>
    CalculateDiscQty(quantity, part, MarketSegID, Instrument);
  return DiscQty === '' || shown(Qty, DiscQty) === shown(row.Qty, row.ScriptData.disclosed);
}

/** As long as it was asked to. A word that is not known says nothing. */
function standsAsAsked({ Validity, Days, MarketSegID }: SentRequest, { ScriptData }: OrderRow): boolean {
  const validity = validityOf(ScriptData.validity.trim(), MarketSegID);
  if (validity === 0 || Validity === '') return true;
  if (!sameId(validity, Validity)) return false;
  return !TILL_DATE.includes(validity) || numberOr(Days, 0) === numberOr(ScriptData.days, 0);
}
