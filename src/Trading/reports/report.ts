import { type ListPage, PagedList } from '../../Common/pagedList';
import type { Sorting } from '../../framework/sortHeads';
import type { ScreenScope } from '../../framework/types';
import type { ReportAnswer, ReportRow } from '../../Services/backOffice';

interface ReportPage extends ListPage<ReportRow> {
  /** Those that stand in no list, such as a balance brought forward. */
  uncounted: readonly ReportRow[];
  /** Why there are no rows, in the words of the back office. */
  refusal: string;
}

type Value = string | number;
const isNone = (value: Value) => value === '' || Number.isNaN(value);

/** A report of the back office: one answer, sorted and narrowed here. */
export abstract class BackOfficeReport<Row extends object> {
  readonly List: PagedList<Row, ReportPage>;
  shown: readonly Row[] = [];
  /** The same as the back office lists them. */
  private listed: readonly Row[] = [];
  /** The row whose details are open. */
  openRow: unknown;
  readonly sorting: Sorting<keyof Row | undefined> = { by: undefined, rises: false };

  constructor(
    name: string,
    protected readonly scope: ScreenScope,
  ) {
    const load = async () => {
      const answer = await this.ask();
      if (!answer) return undefined;
      if ('refusal' in answer) return { records: [], uncounted: [], isLast: true, refusal: answer.refusal };
      const { rows } = answer;
      const records = rows.filter((row) => this.counts(row));
      return { records, uncounted: rows.filter((row) => !this.counts(row)), isLast: true, refusal: '' };
    };
    this.List = new PagedList({ name, load, read: (row: ReportRow) => this.read(row) }, () => this.take());
  }

  protected abstract ask(): Promise<ReportAnswer>;
  protected abstract read(row: ReportRow): Row;
  protected counts(_row: ReportRow): boolean {
    return true;
  }
  /** Whether the client's filter lets it through. */
  protected takes(_row: Row): boolean {
    return true;
  }
  /** After rows have come: totals and the like. */
  protected reckon(): void {}

  /** Another report or period: nothing of the former one stays. */
  readonly fetch = (): Promise<void> => {
    this.List.forget();
    return this.List.more();
  };

  readonly refresh = (): Promise<void> => this.List.renew();

  /** Until then, totals are those of another report or of none. A refusal says nothing of them. */
  get isKnown(): boolean {
    const { state, rows, page } = this.List;
    return rows.length > 0 || (state === 'empty' && !page?.refusal);
  }

  private take(): void {
    this.listed = this.shown = this.List.rows.filter((row) => this.takes(row));
    if (this.isKnown) this.reckon();
    this.sort();
    this.scope.refresh();
  }

  /** Rows without a value come last in both directions; equal ones stand as the back office lists them. */
  readonly sort = (): void => {
    const { by, rises } = this.sorting;
    if (by === undefined) return;
    this.shown = this.listed
      .map((row, place) => ({ row, value: this.rank(row, by, place) }))
      .sort(({ value: one }, { value: other }) => {
        const without = Number(isNone(one)) - Number(isNone(other));
        if (without !== 0 || isNone(one) || one === other) return without;
        return one < other === rises ? -1 : 1;
      })
      .map(({ row }) => row);
  };

  /** What a row is sorted by: a number, or a text for names. */
  protected rank(row: Row, by: keyof Row, _place: number): Value {
    const value = row[by];
    return typeof value === 'number' ? value : String(value ?? '');
  }
}
