import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { enteredNumber } from '../../Common/numbers';
import { callService } from '../../Common/service';
import { ProcessMultiTouchLineResponse } from '../../communicator/quotes';
import { SUBSCRIBE } from '../../communicator/requests';
import { fn_WCFParser } from '../../communicator/requestTexts';
import type { OrderDetailValues } from '../exchange/orderDetails';
import { isSpread } from '../exchange/orderForm';
import type { fn_OrderEntryViewModel as Order } from './model';
import { needsPrice } from './orderTypes';

/** Exchanges take an order at market at a price that follows from its quotes. */

type Priced = Pick<
  Partial<OrderDetailValues>,
  'SelExchange' | 'SelOrderTypes' | 'SelPrice' | 'IsSpread' | (typeof QUOTED)[number]
>;

const QUOTED = ['BuyPrice', 'SellPrice', 'MPLTP', 'MPClosePrice'] as const;

/** Whether an order at market has nothing to go by. Spreads and bids go without a price. */
export function lacksMarketPrice(order: Priced): boolean {
  const isAtMarket = order.SelOrderTypes === 'RL' && enteredNumber(order.SelPrice) === 0;
  const needsNone = isSpread(order.IsSpread) || order.SelExchange === Constants.C_S_OTSTXT_EXCHANGE_TEXT;
  return isAtMarket && !needsNone && QUOTED.every((price) => enteredNumber(order[price]) === 0);
}

/** Positions that are closed all at once go out at market, whatever their form says. */
export const needsQuote = (order: Order, squareOffAll: boolean): boolean =>
  (squareOffAll || !needsPrice(order.SelOrderTypeMod)) && lacksMarketPrice(order);

const LONGEST_WAIT_MS = 5000;

/** False when the form has gone on meanwhile. Without an answer the client decides. */
export async function askForQuote(order: Order): Promise<boolean> {
  const isWanted = order.whileContractIsShown();
  order.isUnderWay = true;
  // what closes a position stays at market: the quote is no limit for it
  if (order.isLimitOrder) order.IsPopulatePrice = false;
  if (order.scripList.length === 0) order.CreateAndSendMultiTouchLineRequest();
  const request = new fn_WCFParser().CreateTouchLineRequest(SUBSCRIBE, order.scripList);
  const late = new Promise<undefined>((resolve) => setTimeout(resolve, LONGEST_WAIT_MS));
  const result = await Promise.race([
    callService(Global.URL_TRADINGWCF, 'ProcessCommRequest', request),
    late,
  ]);
  order.isUnderWay = false;
  order.ContextCtrl?.refresh();
  if (!isWanted()) return false;
  const answer = result?.outcome === 'reply' ? result.reply.ResponseString : '';
  const quote = answer ? ProcessMultiTouchLineResponse(answer) : undefined;
  if (quote) order.HandleMultiTouchResp(quote);
  return true;
}
