export { NOT_ALLOWED } from '../rules/refusals';
export { contractOf } from './contract';
export type { NoteOf } from './fieldNotes';
export type { PriceField } from './formEvents';
export { fn_OrderEntryViewModel } from './model';
export { OrderNews } from './news';
export { type LeftEntry, leaveEntry, resumeEntry } from './renewal';
export type { Passed } from './sending';
export { type Standing, standingOf } from './standing';
