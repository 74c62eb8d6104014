import { Global } from '../Common/Global';
import { fn_Communicator } from '../communicator/communicator';
import { fn_InitializeExchManager } from './exchange/exchangeStart';
import { fn_MarketStatusModel } from './exchange/marketStatus';
import { tellAnswers } from './known/answerWords';
import { followConversions } from './known/missedConversion';
import { followOrders, lookAtBook } from './known/missedNews';
import { tellProductsApart } from './known/productNames';
import { TradingGlobal } from './tradingMethods';

let communicator: fn_Communicator | undefined;

/** Runs at each login, once the session record is filled: live channel first, then the exchanges. */
export function fn_InitializeTrading(): void {
  tellProductsApart();
  Global.MarketStatus ??= new fn_MarketStatusModel();
  communicator ??= startChannel();
  communicator.LoadCommunicator();
  fn_InitializeExchManager();
  lookAtBook();
}

function startChannel(): fn_Communicator {
  followOrders();
  followConversions();
  tellAnswers();
  return new fn_Communicator(TradingGlobal.TradingMethods);
}

/**
 * No connection may outlive its session: the server takes it for a second one of the next. Runs before a
 * login that takes the place of an expired session; after a logout `StopAutoRefresh` does the same and more.
 */
export function closeChannel(): void {
  communicator?.close();
}
