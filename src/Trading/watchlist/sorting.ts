import { Global } from '../../Common/Global';
import { numberOr, sameId } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { fn_MWData } from './priceRows';

/** What the client sorts his lists by. The device keeps one for each user. */
export interface StoredSort {
  column: SortColumn;
  columnname: string;
  columnorder: SortOrder;
}

export type SortColumn = 1 | 2 | 3;
export type SortOrder = 'ASC' | 'DESC';

export const SORTED_BY_SYMBOL = 1;

const SORT_COLUMNS: readonly { column: SortColumn; name: string }[] = [
  { column: SORTED_BY_SYMBOL, name: 'Symbol' },
  { column: 2, name: 'LTP' },
  { column: 3, name: 'Change' },
];

const sortKey = () => `${Global.User.UserId}_WATCH_SORT`;
const arrangedKey = () => `${Global.User.UserId}_WATCH_REARRANGE`;

export function readSort(): StoredSort | undefined {
  const stored = ScenaGlobal.LocalStorage.getObject<Partial<StoredSort>>(sortKey(), {});
  const known = SORT_COLUMNS.find(({ column }) => sameId(column, stored.column));
  if (!known) return undefined;
  const columnorder = stored.columnorder === 'ASC' ? 'ASC' : 'DESC';
  return { column: known.column, columnname: known.name, columnorder };
}

/** A sort that the client chooses takes the place of his own order. */
export function keepSort(column: SortColumn, columnorder: SortOrder): void {
  const columnname = SORT_COLUMNS.find((known) => known.column === column)!.name;
  ScenaGlobal.LocalStorage.setObject(sortKey(), { column, columnname, columnorder });
  keepArranged(false);
}

/** The client has saved a list in an order of his own, which no stored sort may change. */
export function isArranged(): boolean {
  return ScenaGlobal.LocalStorage.getObject<unknown>(arrangedKey(), false) === true;
}

export function keepArranged(isArrangedNow: boolean): void {
  ScenaGlobal.LocalStorage.setObject(arrangedKey(), isArrangedNow);
}

/** Rows that compare equal keep their order; those without a price come last, however a list is sorted by figures. */
export function sorted(rows: readonly fn_MWData[], column: SortColumn, order: SortOrder): fn_MWData[] {
  const direction = order === 'ASC' ? 1 : -1;
  if (column === SORTED_BY_SYMBOL) return [...rows].sort((a, b) => direction * bySymbol(a, b));
  const figure = column === 2 ? 'LTP' : 'PercNetChangeRaw';
  return [...rows].sort(
    (a, b) =>
      Number(isUnpriced(a)) - Number(isUnpriced(b)) ||
      direction * (numberOr(a[figure], 0) - numberOr(b[figure], 0)),
  );
}

function bySymbol(a: fn_MWData, b: fn_MWData): number {
  const [left, right] = [a.ScripDetail.Symbol, b.ScripDetail.Symbol];
  return left < right ? -1 : Number(left > right);
}

export const isUnpriced = ({ LTP }: fn_MWData) => numberOr(LTP, 0) === 0;
