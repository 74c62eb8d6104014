import { type Ending, tellLasting } from '../../Common/attempt';
import { guardedAsync } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { mayRead } from '../../Common/service';
import { escapeMarkup } from '../../Common/text';
import { orderWords } from '../../communicator/delivery';
import type { DeliveryScope } from '../../DPGateway/delivery';
import type { fn_OrderEntryViewModel } from '../order';
import { lacksShares, releaseTogether } from '../order/depositorySteps';
import { askForQuote, needsQuote } from '../order/marketPrice';
import { marketTurn } from '../order/sending';
import { NOT_CHECKED } from '../rules/refusals';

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
    if (needsQuote(order, isAtMarket)) await askForQuote(order);
    const text = order.ValidateOrder(order.SelExchange, isAtMarket);
    return order.isChecked ? undefined : (text ?? '');
  });
}

/** What the client reads of several orders, each on a line of its own. */
export const told = (refusals: readonly string[]): string => refusals.map(escapeMarkup).join('<br>');

interface Sending {
  /** Over it the client authorises the shares that he sells. */
  scope: DeliveryScope;
  isAtMarket?: boolean;
  arrived?: (ending: Ending) => void;
}

/**
 * Sends them in their order, and tells once which were not sent, and why. Those that sell shares wait for the
 * client's depository, the others do not.
 */
export async function sendSeveral(
  orders: readonly NamedOrder[],
  { scope, isAtMarket, arrived }: Sending,
): Promise<void> {
  const client = Global.User;
  const held = orders.map(({ order }) => order).filter(lacksShares);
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
    return why && `${name}: ${why}`;
  });
  const refusals = (await Promise.all(endings)).filter((text) => text !== undefined);
  if (refusals.length > 0 && mayRead(client)) tellLasting(told(refusals));
}

/** Minutes may pass at the depository, and one of them wants its reference with the order. */
async function checkAgain(order: fn_OrderEntryViewModel, isAtMarket?: boolean): Promise<string | undefined> {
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
    return undefined;
  }
  return ending.text || orderWords(attempt.terms)[ending.end];
}
