export { fn_MarketMainModel } from './dashboard';
export { fn_ExchangeTimeModel } from './exchangeTimes';
export { fn_DefaultIndicesModel } from './indexStrip';
