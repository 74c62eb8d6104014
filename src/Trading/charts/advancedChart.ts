import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { openOrderOf } from '../order/openWithScrip';
import type { fn_Scrip } from '../scrips/scrip';

/** The scrip of the full chart, and the orders that start there. */
export class fn_AdvanceChartModel {
  constructor(readonly UIScripObject: fn_Scrip) {}

  /** The chart follows no live price, so the order starts without one. A guest logs in and finds the quote. */
  PopulateOEFromB5(BuySell: 'BUY' | 'SELL'): void {
    if (Global.User.QCToken === '') ScenaGlobal.RedirectState = 'Main.QuoteDetails';
    void openOrderOf(this.UIScripObject, {
      BuySell,
      SellPrice: 0,
      BuyPrice: 0,
      PageSource: Global.Constants.C_V_BESTFIVE_PAGENO,
      LTP: 0,
    });
  }
}
