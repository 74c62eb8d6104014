import { Global } from '../../Common/Global';
import type { ScreenScope } from '../../framework/types';
import type { fn_MarketStatusModel } from '../../Trading/exchange/marketStatus';

export interface MarketStatusScope extends ScreenScope {
  /** Nobody has one before the first login of a run. */
  MarketStatus: fn_MarketStatusModel | undefined;
  MSMenuTitle: string;
}

/** What every market of the client is doing now. */
export function MarketStatusCtrl(scope: MarketStatusScope): void {
  scope.on('ScreenBeforeEnter', () => {
    scope.MSMenuTitle = 'Market Status';
    showMarketStatus(scope);
  });
  scope.on('ScreenBeforeLeave', () => {
    if (Global.MarketStatus?.Scope === scope) Global.MarketStatus.Scope = null;
  });
}

/** A session without sockets has no other way to it than to ask. */
export function showMarketStatus(scope: MarketStatusScope): void {
  scope.MarketStatus = Global.MarketStatus;
  if (!scope.MarketStatus) return;
  scope.MarketStatus.Scope = scope;
  scope.MarketStatus.RequestStatus();
}
