import { numberOr } from '../../Common/numbers';
import { paidNow } from '../known/tradesNow';
import type { fn_OrderEntryViewModel as Order } from './model';

const ASKED_EVERY_MS = 2000;

/** The trade book lags behind the order book, and may fail: it is asked for as long as the form needs it. */
export async function awaitPaid(order: Order): Promise<void> {
  const isShown = order.whileContractIsShown();
  const number = String(order.ExchangeOrderNo);
  const isWanted = () => isShown() && order.awaitsPaid && String(order.ExchangeOrderNo) === number;
  order.awaitsPaid = true;
  while (isWanted()) {
    const paid = numberOr(await paidNow(number), 0);
    if (!isWanted()) return;
    if (paid > 0) return takePaid(order, paid);
    await new Promise((passed) => setTimeout(passed, ASKED_EVERY_MS));
  }
}

function takePaid(order: Order, paid: number): void {
  order.paid = paid;
  order.awaitsPaid = false;
  if (order.IsComputeMPRange && order.MPLTP > 0) {
    order.IsComputeMPRange = false;
    order.fn_ComputeMPRange();
  }
  order.ContextCtrl?.refresh();
}
