export { addToDeviceList, readDeviceList, writeDeviceList } from './deviceList';
export { addToList, ownLists } from './lists';
export { fn_MarketWatchModel } from './marketWatch';
export { fn_MWData, PriceRows } from './priceRows';
