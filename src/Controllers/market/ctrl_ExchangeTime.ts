import { fn_ExchangeTimeModel } from '../../Trading/market/exchangeTimes';
import type { ExchangeTimeScope } from '../../templates/market/ExchangeTime';

export function ExchangeTimeCtrl(scope: ExchangeTimeScope): void {
  scope.on('ScreenBeforeEnter', () => showExchangeTimes(scope));
}

export function showExchangeTimes(scope: ExchangeTimeScope): void {
  scope.ExchangeTimeDetails = new fn_ExchangeTimeModel();
  scope.ExchangeTimeDetails.load(() => scope.refresh());
}
