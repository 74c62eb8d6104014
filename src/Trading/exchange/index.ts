import { atSessionEnd } from '../../Common/atSessionEnd';
import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { fn_ExchManager } from './manager';
import { fn_MarketStatusModel } from './marketStatus';
import { fn_FillUserPreference } from './preferences';

export { fn_Exchange } from './exchangeChoices';
export { fn_ExchManager } from './manager';
export { fn_MarketStatusModel } from './marketStatus';
export { orderDetails } from './orderDetails';
export { fn_DisplayPreference, fn_GetUserPreferencesForApp } from './preferences';
export { SetPreferences } from './preferredQuantity';
export { attemptOrder, placedOrder, sendOrder } from './sendOrder';

/** Runs at each login, after the session record is filled and the live data channel has started. */
export function fn_InitializeExchManager(): void {
  // should this start fail, the rights of the login before must not stand
  forgetExchanges();
  guarded('InitializeExchManager()', 'tr_ExchManager', undefined, () => {
    Global.ExchManager = new fn_ExchManager();
    Global.MarketStatus ??= new fn_MarketStatusModel();
    Global.MarketStatus.RequestStatus();
    fn_FillUserPreference();
  });
}

function forgetExchanges(): void {
  Global.ExchManager = null;
}

atSessionEnd(forgetExchanges);
