import { type Ending, tellLasting } from '../../Common/attempt';
import { guardedAsync } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { enteredNumber } from '../../Common/numbers';
import { mayRead } from '../../Common/service';
import { escapeMarkup } from '../../Common/text';
import { orderWords } from '../../communicator/requestEndings';
import type { DeliveryScope } from '../../DPGateway/delivery';
import { lastAnswerAt } from '../../DPGateway/visit';
import { learnHours, needsHours } from '../exchange/lastDay';
import { countsLots, shownQuantity } from '../exchange/lotSizes';
import { type Session, sessionOf } from '../exchange/marketSession';
import type { fn_OrderEntryViewModel } from '../order';
import { lackingShares, releaseTogether } from '../order/depositorySteps';
import { askForQuote, needsQuote } from '../order/marketPrice';
import type { Entered, OrderDetailValues } from '../order/orderDetails';
import { ReturnPrecisionForPrice } from '../order/orderForm';
import { marketTurn } from '../order/sending';
import { NOT_CHECKED } from '../rules/refusals';
import { FormatNumber } from '../scrips/prices';
import { ANOTHER_WAY } from './closing';

/** Orders that go out on one "Yes". Nobody looks at their forms. */

const SOURCE = 'SeveralOrders';
const BROKEN = 'It is not known whether it was sent. Check the order book.';

export interface NamedOrder {
  /** How the client knows it among the others. */
  name: string;
  order: fn_OrderEntryViewModel;
}

/** Why an order can't go out; nothing when it waits for the "Yes". Its form may have said so itself: then empty. */
export async function refusalOf(
  order: fn_OrderEntryViewModel,
  isAtMarket = false,
): Promise<string | undefined> {
  order.isBOE = true;
  return guardedAsync('refusalOf', SOURCE, NOT_CHECKED, async () => {
    if (needsHours(order)) await learnHours();
    if (needsQuote(order, isAtMarket)) await askForQuote(order, isAtMarket);
    const text = order.ValidateOrder(order.SelExchange, isAtMarket);
    return order.isChecked ? undefined : (text ?? '').replace(/(<br>\s*)+$/, '').replaceAll('<br>', ' ');
  });
}

/** What the client reads of several orders, each on a line of its own. */
export const told = (refusals: readonly string[]): string => refusals.map(escapeMarkup).join('<br>');

/** "Sell 60 ABCIND on NSE at 2,460.00" */
export function inShort(order: Partial<OrderDetailValues>, name = ''): string {
  const { MarketSegmentId: segment, SelOperation, SelOrderTypes, SelPrice, SelQty, SelTriggerPrice } = order;
  const decimals = ReturnPrecisionForPrice(segment, String(order.SelDecimalloc).length - 1);
  const price = (amount: Entered) => FormatNumber(enteredNumber(amount), decimals);
  return [
    SelOperation === 'SELL' ? 'Sell' : 'Buy',
    shownQuantity(SelQty, countsLots(segment)),
    name,
    SelPrice !== undefined && (enteredNumber(SelPrice) === 0 ? 'at market' : `at ${price(SelPrice)}`),
    SelOrderTypes === 'SL' && `when the price reaches ${price(SelTriggerPrice)}`,
  ]
    .filter(Boolean)
    .join(' ');
}

/** What a closed market means for orders that were checked. */
export function marketNotes(orders: readonly NamedOrder[]): string[] {
  const count = (state: Session) =>
    orders.filter(({ order }) => sessionOf(order.dcOrderDetails.items.MarketStatus) === state).length;
  const [waiting, refused] = [count('AMO'), count('CLOSE')];
  const those = (number: number) =>
    number < orders.length ? `${number} of the orders` : number === 1 ? 'the order' : 'the orders';
  return [
    waiting > 0 ? `The market is closed: ${those(waiting)} will wait for its opening.` : '',
    refused > 0 ? `The market is closed: it may refuse ${those(refused)}.` : '',
  ].filter(Boolean);
}

interface Sending {
  /** Over it the client authorises the shares that he sells. */
  scope: DeliveryScope;
  isAtMarket?: boolean;
  /** What the client reads of others that stay, beside these. */
  stay?: readonly string[];
  arrived?: (ending: Ending) => void;
}

/**
 * Sends them in their order, and tells once which were not sent, or not whole, and why. Those that sell shares wait for the
 * client's depository, the others do not. Gives whether any has left, or may have.
 */
export async function sendSeveral(
  orders: readonly NamedOrder[],
  { scope, isAtMarket, stay = [], arrived }: Sending,
): Promise<boolean> {
  const client = Global.User;
  const confirmedAt = Date.now();
  for (const { order } of orders) order.confirmedAt = confirmedAt;
  const held = lackingShares(orders.map(({ order }) => order));
  const released = held.length > 0 ? releaseTogether(held, scope) : undefined;
  const endings = orders.map(async ({ name, order }) => {
    // one that breaks keeps none of the others from going out, nor from being told
    const why = await guardedAsync('sendSeveral', SOURCE, BROKEN, async () => {
      const kept = held.includes(order)
        ? ((await released)?.get(order) ?? (await checkAgain(order, isAtMarket)))
        : undefined;
      return kept ?? send(order, arrived);
    });
    order.DestroyView();
    return why === undefined ? [] : [{ name, why }];
  });
  const { short, long } = byReason((await Promise.all(endings)).flat());
  const ways = orders.some(({ order }) => order.closes?.isUnread) ? [ANOTHER_WAY] : [];
  const lines = [...stay, ...short, ...ways, ...long];
  if (lines.length > 0 && mayRead(client)) tellLasting(told(lines));
  return orders.some(hasLeft);
}

/** More of them fill the box. */
const MOST_NAMES = 5;

/** Who is in a hurry reads each once. Many names stand below all else: their number says enough. */
function byReason(kept: readonly { name: string; why: string }[]): { short: string[]; long: string[] } {
  const reasons = [...new Set(kept.map(({ why }) => why))].map((why) => {
    const names = kept.filter((each) => each.why === why).map(({ name }) => name);
    return { why, count: names.length, line: `${names.join(', ')}: ${why}` };
  });
  const many = reasons.filter(({ count }) => count > MOST_NAMES);
  const few = reasons.filter((each) => !many.includes(each));
  return {
    short: [...many.map(({ why, count }) => `${count} orders: ${why}`), ...few.map(({ line }) => line)],
    long: many.map(({ line }) => line),
  };
}

/** Or may have. */
export const hasLeft = ({ order }: NamedOrder): boolean =>
  order.sent?.end !== undefined && order.sent.end !== 'refused';

/** Minutes may pass at the depository, and one of them wants its reference with the order. */
async function checkAgain(order: fn_OrderEntryViewModel, isAtMarket?: boolean): Promise<string | undefined> {
  order.confirmedAt = Math.max(order.confirmedAt!, lastAnswerAt());
  const turn = marketTurn(order);
  if (turn) return `${turn} It was not sent.`;
  const refusal = await refusalOf(order, isAtMarket);
  return refusal === '' ? NOT_CHECKED : refusal;
}

async function send(
  order: fn_OrderEntryViewModel,
  arrived?: (ending: Ending) => void,
): Promise<string | undefined> {
  const { attempt } = order;
  if (!order.ConfirmOrder(true))
    return order.marketTurn ? `${order.marketTurn} It was not sent.` : NOT_CHECKED;
  const ending = await order.ending;
  if (!ending || !attempt) return 'An earlier order is still on its way.';
  if (ending.end === 'done') {
    arrived?.(ending);
    return order.closes?.note || undefined;
  }
  return ending.text || orderWords(attempt.terms)[ending.end];
}
