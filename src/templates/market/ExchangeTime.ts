import { type BrokerListScope, brokerList } from '../../directives/brokerList';
import type { fn_ExchangeTimeModel } from '../../Trading/market/exchangeTimes';

export interface ExchangeTimeScope extends BrokerListScope {
  ExchangeTimeDetails: fn_ExchangeTimeModel;
}

/** When each exchange trades, and when it takes orders for the next session. */
export const ExchangeTime = (scope: ExchangeTimeScope) =>
  brokerList(scope, 'Exchange timings', scope.ExchangeTimeDetails, [
    ['ExchName', 'Exchange'],
    ['NOpen', 'Open'],
    ['NClose', 'Close'],
    ['AMOOpen', 'AMO Open'],
    ['AMOClose', 'AMO Close'],
  ]);
