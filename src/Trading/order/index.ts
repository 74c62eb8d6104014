export { fn_OrderEntryViewModel } from './model';
export type { Passed } from './sending';
