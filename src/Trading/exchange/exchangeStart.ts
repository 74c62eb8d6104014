import { atSessionEnd } from '../../Common/atSessionEnd';
import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { fn_ExchManager } from './manager';
import { fn_MarketStatusModel } from './marketStatus';
import { fn_FillUserPreference } from './orderPreferences';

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
