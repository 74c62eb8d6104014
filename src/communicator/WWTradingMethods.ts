// No screen uses this yet: the helpers of the live data under one name.
/** `import * as WWTradingMethods from '.../WWTradingMethods'` */
export { FindValue, RemoveFieldDelimiter } from './fields';
export * from './notificationWords';
export {
  orderTypeWords as GetOrderType,
  productWords as GetProductType,
  validityWords as GetValdDesc,
} from './notificationWords';
export * from './prices';
export { decimalsOf as GetPriceFormatter } from './prices';
export * from './segments';
export { mappedSegmentOf as GetMappedMarketSegmentId } from './segments';
export * from './times';
