/*
 * Gives the trades tab of the order book a screen of its own: made and shown on each entry, ended
 * on leaving.
 */
import type { ScreenScope } from '../../framework/types';
import type { BookTab } from './ctrl_OrderBook';
import { type TradeTabScope, tradeTab } from './tradeTab';

export interface TradeBookScope extends ScreenScope, TradeTabScope {}

/** The trades alone. */
export function TradeBookCtrl(scope: TradeBookScope): void {
  let trades: BookTab | undefined;
  scope.on('ScreenBeforeEnter', () => {
    trades = tradeTab(scope);
    trades.show?.();
  });
  scope.on('ScreenBeforeLeave', () => trades?.end());
}
