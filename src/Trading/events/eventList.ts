import { formatDate, inIndia } from '../../Common/dates';
import { guardedAsync } from '../../Common/failures';
import { PagedList } from '../../Common/pagedList';
import type { Entry } from '../../framework/dropdown';
import type { Period } from '../../framework/period';
import type { ScreenScope } from '../../framework/types';
import { type Days, fullPage } from '../../Services/content/events';

export const NO_DATA = 'No Data Found!';

/** What a list was asked with: it holds for all its pages, also when the client goes on choosing. */
export interface Asked {
  readonly choice: string;
  readonly days: Days;
  /** For lists that are made of several: the next page of each, nothing once it has ended. */
  readonly next: Map<string, number | undefined>;
}

/** One list of events: how it is narrowed and asked for. */
export interface EventTable<Row> {
  tab: string;
  /** The first is chosen to begin with. */
  choices?: readonly Entry<string>[] | (() => Promise<readonly Entry<string>[]>);
  choiceLabel?: string;
  /** Another visit finds the choice as it was left. */
  keepsChoice?: boolean;
  /** Which days can be chosen. */
  dates?: 'past' | 'all';
  /** A short page is the last one, unless the vendor fills its pages unevenly or gives all rows at once. */
  paging?: 'uneven' | 'whole';
  ask(asked: Asked, pageNo: number): Promise<readonly Row[]>;
  /** Rows are shown by their day, however they came. */
  dayOf?(row: Row): Date | undefined;
  /** The text of a row, where the list leaves it out. */
  text?(row: Row): Promise<string>;
}

/** What the client narrows a list by; lists can share it. */
export interface EventFilter {
  choice: string | undefined;
  dates: Period;
}

export function eventFilter(): EventFilter {
  const today = inIndia();
  return { choice: undefined, dates: { from: today, to: today } };
}

const asked = (day: Date) => formatDate(day, 'dd-mmm-yyyy');

/** Events in one list, narrowed by a choice and by days. Its rows open one at a time. */
export class EventList<Row = unknown> {
  readonly List: PagedList<Row>;
  shown: readonly Row[] = [];
  choices: readonly Entry<string>[];
  openRow: Row | undefined;
  /** Of the open row, where it had to be asked for. Nothing while it comes; false: it did not come. */
  text: string | false | undefined;

  constructor(
    readonly table: EventTable<Row>,
    private readonly scope: ScreenScope,
    readonly filter: EventFilter = eventFilter(),
  ) {
    const { choices = [] } = table;
    this.choices = typeof choices === 'function' ? [] : choices;
    this.filter.choice ??= this.choices[0]?.Value;
    this.List = new PagedList(this.source(), () => this.take());
  }

  /** A visit to its tab. */
  readonly visit = (): Promise<void> => {
    if (!this.table.keepsChoice) this.filter.choice = this.choices[0]?.Value;
    return this.load();
  };

  /** From the first page on, as it is narrowed now. */
  readonly load = (): Promise<void> => this.List.ask(this.source());

  readonly choose = (choice: string): void => {
    this.filter.choice = choice;
    void this.load();
  };

  readonly toggle = (row: Row): void => {
    this.openRow = this.openRow === row ? undefined : row;
    if (this.openRow && this.table.text) void this.loadText(row);
  };

  readonly loadText = async (row: Row): Promise<void> => {
    this.text = undefined;
    const text = await guardedAsync<string | false>(`${this.table.tab}: text`, 'EventList', false, () =>
      this.table.text!(row),
    );
    if (this.openRow !== row) return;
    this.text = text;
    this.scope.refresh();
  };

  private source() {
    const { table, filter } = this;
    const question = {
      choice: filter.choice,
      days: { fromDate: asked(filter.dates.from), toDate: asked(filter.dates.to) },
      next: new Map(),
    };
    return {
      name: table.tab,
      load: async (pageNo: number) => {
        const first = await this.firstChoice();
        const choice = question.choice ?? first;
        if (choice === undefined && table.choices) return { records: [], isLast: true };
        const records = await table.ask({ ...question, choice: choice ?? '' }, pageNo);
        const isShort = records.length < fullPage();
        return { records, isLast: table.paging ? table.paging === 'whole' : isShort };
      },
      read: (row: Row) => row,
      // new events push the others on to the next page
      ...(table.paging !== 'whole' && { key: (row: Row) => JSON.stringify(row) }),
    };
  }

  /** On the way back the choice is known before what there is to choose from. */
  private async firstChoice(): Promise<string | undefined> {
    const { choices } = this.table;
    if (typeof choices === 'function' && this.choices.length === 0) this.choices = await choices();
    this.filter.choice ??= this.choices[0]?.Value;
    return this.filter.choice;
  }

  private take(): void {
    const { rows } = this.List;
    const { dayOf } = this.table;
    const time = (row: Row) => dayOf?.(row)?.getTime() ?? Number.MAX_SAFE_INTEGER;
    this.shown = dayOf ? [...rows].sort((one, other) => time(one) - time(other)) : rows;
    if (rows.length === 0) this.openRow = undefined;
    this.scope.refresh();
  }
}
