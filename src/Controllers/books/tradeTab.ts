import type { ScreenScope } from '../../framework/types';
import { fn_TradeBookViewModel } from '../../Trading/books/tradeBook';
import type { BookTab } from './ctrl_OrderBook';

export interface TradeTabScope {
  TradeBook: fn_TradeBookViewModel;
}

/** Trades are asked for when the client first looks at them; a trade that is told asks for them, too. */
export function tradeTab(scope: ScreenScope & TradeTabScope): BookTab {
  const model = new fn_TradeBookViewModel(scope);
  scope.TradeBook = model;
  return {
    show: () => void model.List.more(),
    end: () => model.DestroyView(),
  };
}
