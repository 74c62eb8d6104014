export { addToDeviceList, readDeviceList, writeDeviceList } from './deviceList';
export { fn_MarketWatchModel } from './marketWatch';
export { fn_MWData, PriceRows } from './priceRows';
