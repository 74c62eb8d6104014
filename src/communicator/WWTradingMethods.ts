/** The channel's helpers under one name: `import * as WWTradingMethods from '.../WWTradingMethods'`. */
export { FindValue, RemoveFieldDelimiter } from './fields';
export * from './orderWords';
export * from './prices';
export * from './segments';
export * from './times';
