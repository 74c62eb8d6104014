/*
 * Supplies the order list of the book screen and the actions on its rows. Making the tab builds
 * the model, puts the actions on the shared scope and starts the first load; the returned BookTab
 * then lets the screen switch the list on and off as slides change, and destroy it at the end.
 * Details of an order open in popups over the list, each with a child scope of its own. The
 * function for order activity serves the till-date book as well.
 */
import type { Ending } from '../../Common/attempt';
import { Global } from '../../Common/Global';
import { isInSight } from '../../directives/record';
import type { ScreenScope, Template } from '../../framework/types';
import { forThisVisit } from '../../Services/thisVisit';
import { GetOrderActivity, type OrderStep } from '../../Trading/books/activity';
import { CancelOrders, ExitOption } from '../../Trading/books/cancellation';
import { convertPosition } from '../../Trading/books/conversion';
import { PopulateOEFromOB } from '../../Trading/books/modification';
import { fn_OrderBookViewModel } from '../../Trading/books/orderBook';
import { OrderChoices } from '../../Trading/books/orderFilter';
import type { OrderRow } from '../../Trading/known/orderRecord';
import { tradedQuantity } from '../../Trading/known/orderWords';
import { BracketOrderDetails } from '../../templates/books/BracketOrderDetails';
import { OrderActivity } from '../../templates/books/OrderActivity';
import type { BookTab } from './ctrl_OrderBook';
import type { TradeTabScope } from './tradeTab';

export interface OrderActions {
  CancelOrder(row: OrderRow): void;
  ModifyOrder(row: OrderRow): void;
  Exit(row: OrderRow): void;
  PositionConversion(row: OrderRow): void;
  OrderActivity(row: OrderRow): void;
  ShowBODetails(row: OrderRow): void;
}

export interface OrderTabScope extends OrderActions {
  OrderBookData: fn_OrderBookViewModel;
}

export const ORDER_FILTER = 'OBDrawer';

export function orderTab(scope: ScreenScope & OrderTabScope & TradeTabScope): BookTab {
  const model = new fn_OrderBookViewModel(scope, forThisVisit(new OrderChoices()));
  scope.OrderBookData = model;
  // Rows are recognised on the screen by their orderGatewayID.
  model.isInSight = ({ orderGatewayID }) => isInSight(orderGatewayID);

  /** Without an answer the book is the only one who knows. */
  const sent = ({ end }: Ending) => {
    if (end === 'unknown') void model.GetOrderBook();
    scope.refresh();
  };
  // Guards exit and conversion by the market segment of the row's scrip; where it says no, the tap
  // does nothing further here.
  const isTraded = (row: OrderRow) => Global.CommonMethods.IsLoginAllowed(row.ScriptName.ScripDet.MktSegId);

  scope.CancelOrder = (row) => CancelOrders(row, sent);
  // What was paid comes from the trades tab, which is why trades are loaded below as soon as an
  // order has any.
  scope.ModifyOrder = (row) => PopulateOEFromOB(row, scope.TradeBook.paidFor(row));
  scope.Exit = (row) => {
    if (isTraded(row)) ExitOption(row, sent);
  };
  scope.PositionConversion = (row) => {
    if (isTraded(row)) void convertPosition(row, scope);
  };
  scope.OrderActivity = (row) => void showOrderActivity(scope, row);
  scope.ShowBODetails = (row) => showOver(scope, 'Bracket order', BracketOrderDetails, { row });

  void model.GetOrderBook().then(() => {
    // The answer may come after the client has left. TradeBook is not set in this function, but
    // the screen makes all its tabs in one go, before this callback can run.
    if (!scope.ended && model.OrdList.some((row) => tradedQuantity(row) > 0))
      void scope.TradeBook.List.more();
  });
  return {
    filterDrawer: ORDER_FILTER,
    show: () => {
      // Set before showNew, so that the model already counts as active when it shows what has come
      // in.
      model.isOrderBookActive = true;
      model.showNew();
    },
    hide: () => {
      model.isOrderBookActive = false;
    },
    end: () => model.DestroyView(),
  };
}

/**
 * TradeBook is optional because the till-date book opens order activity too, and its scope has
 * none.
 */
export interface RowScope extends ScreenScope, Partial<Pick<TradeTabScope, 'TradeBook'>> {
  row: OrderRow;
  Activity: readonly OrderStep[];
}

let activityAsked = 0;

/** What an order went through, step by step, over the list where it stands; once, however often it was tapped. */
export async function showOrderActivity(scope: ScreenScope, row: OrderRow): Promise<void> {
  // Only the latest question may open a popup. Two taps take the numbers 1 and 2; when the answer
  // to 1 arrives the counter stands at 2, so it is dropped, in whatever order the two come.
  const question = ++activityAsked;
  const Activity = await GetOrderActivity(row);
  if (Activity && question === activityAsked && !scope.ended)
    showOver(scope, 'Order activity', OrderActivity, { row, Activity });
}

function showOver(
  screen: ScreenScope,
  title: string,
  template: Template<RowScope>,
  members: Partial<RowScope>,
): void {
  const scope = screen.child<RowScope>(members);
  const popup = Global.Popup.show({
    title,
    template,
    scope,
    buttons: [{ text: 'Close' }],
    tapOutsideCloses: true,
    onlyShows: true,
    closed: () => scope.end(),
  });
  // The popup lies over the screen and would otherwise stay when the client moves on; closing it
  // ends the child scope.
  scope.on('ScreenBeforeLeave', popup.close);
}
