import { guardedAsync, logFailure } from './failures';

/** Rows stay while they are asked for again: "failed" may have some, which are old or not all. */
export type ListState = 'loading' | 'shown' | 'empty' | 'failed';

/** One answer of a list's service; totals may stand beside the records. */
export interface ListPage<Record = unknown> {
  readonly records: readonly Record[];
  readonly isLast: boolean;
}

export interface ListSource<Row, Page extends ListPage = ListPage> {
  /** For the log. */
  name: string;
  /** Pages count from 1. Nothing: no answer, or no list. It writes nowhere, since its answer may be dropped. */
  load(page: number): Promise<Page | undefined>;
  /** A record that it throws at is left out. */
  read(record: Page['records'][number]): Row;
  /** Where new rows shift the pages: what makes a row the same one. */
  key?(row: Row): unknown;
}

const SOURCE = 'PagedList';

/** After so many pages without a new row the list has ended, whatever the server says. */
const PAGES_WITHOUT_NEWS = 5;

/**
 * A list of a service, in one page or many: one request at a time, and only the newest question counts.
 * After a notification: `void list.renew()`. A renewal makes new rows: what is open or chosen
 * is kept by its id.
 */
export class PagedList<Row, Page extends ListPage = ListPage> {
  state: ListState = 'loading';
  rows: readonly Row[] = [];
  /** The newest one, for its totals. */
  page: Page | undefined;

  private known = new Map<unknown, Row>();
  private pages = 0;
  private isComplete = false;
  private isExpired = false;
  private isEndNear = false;
  private running: Promise<void> | undefined;
  private questions = 0;

  constructor(
    private source: ListSource<Row, Page>,
    private readonly changed: () => void,
  ) {}

  /** A lost page is not asked for by itself: the client says when. */
  get hasMore(): boolean {
    return !this.isComplete && this.state !== 'failed';
  }

  /** The rows could not be renewed. */
  get isAged(): boolean {
    return this.state === 'failed' && this.isExpired;
  }

  /**
   * Asks for the first, the next or a lost page, and for all of them again after `expire`. It ends with the answer to
   * that, however often others ask meanwhile.
   */
  more(): Promise<void> {
    if (this.running) return this.isExpired ? this.running.then(() => this.running) : this.running;
    if (this.isComplete && !this.isExpired) return Promise.resolve();
    if (this.state === 'failed') {
      this.state = this.rows.length > 0 ? 'shown' : 'loading';
      this.changed();
    }
    this.running = this.answer(this.questions);
    return this.running;
  }

  get isUnderWay(): boolean {
    return this.running !== undefined;
  }

  /** The client has come to the end. A list that is renewed on and on brings its next page with that. */
  next(): Promise<void> {
    this.isEndNear = this.running !== undefined || this.isExpired;
    return this.more();
  }

  /** What is shown has grown old. It stays until the answer; one that is on its way is shown, then renewed. */
  expire(): void {
    this.isExpired = true;
  }

  /** All that is shown, asked for anew. */
  renew(): Promise<void> {
    this.expire();
    return this.more();
  }

  /** Another tab, filter or period: nothing of the former one is shown any more. */
  ask(source: ListSource<Row, Page>): Promise<void> {
    this.source = source;
    this.forget();
    return this.more();
  }

  /** As if nobody had ever asked. */
  forget(): void {
    this.questions++;
    this.running = undefined;
    this.isExpired = false;
    this.isEndNear = false;
    this.isComplete = false;
    this.pages = 0;
    this.page = undefined;
    this.known = new Map();
    this.rows = [];
    this.state = 'loading';
    this.changed();
  }

  private async answer(question: number): Promise<void> {
    const renews = this.isExpired;
    this.isExpired = false;
    const came = await this.load(renews, question);
    if (question !== this.questions) return;
    const isAskedAgain = this.isExpired;
    if (!came) this.state = 'failed';
    else this.state = this.rows.length > 0 ? 'shown' : 'empty';
    if (!came && renews) this.isExpired = true;
    if (!isAskedAgain) this.running = undefined;
    this.changed();
    if (isAskedAgain && question === this.questions) this.running = this.answer(question);
  }

  /** Nothing of a renewal is shown before all of it has come. */
  private async load(renews: boolean, question: number): Promise<boolean> {
    const known = new Map(renews ? [] : this.known);
    const before = known.size;
    const wanted = () => (renews ? Math.max(this.pages, 1) + Number(this.isEndNear) : this.pages + 1);
    let number = renews ? 0 : this.pages;
    let page: Page | undefined;
    let isComplete: boolean;
    let hasNews: boolean;
    do {
      page = await this.loadPage(++number, known);
      if (!page || question !== this.questions) return false;
      hasNews = known.size > before;
      isComplete = page.isLast || page.records.length === 0;
      if (!hasNews && number >= wanted() + PAGES_WITHOUT_NEWS) isComplete = true;
    } while (!isComplete && (number < wanted() || !hasNews));
    this.isEndNear = false;
    this.page = page;
    this.pages = number;
    this.isComplete = isComplete;
    this.known = known;
    this.rows = [...known.values()];
    return true;
  }

  private loadPage(number: number, known: Map<unknown, Row>): Promise<Page | undefined> {
    const { source } = this;
    return guardedAsync(source.name, SOURCE, undefined, async () => {
      const page = await source.load(number);
      if (page) readRows(source, page.records, known);
      return page;
    });
  }
}

/** Of a row that came before, the newer one takes the place. A page without one readable record is lost. */
function readRows<Row, Page extends ListPage>(
  source: ListSource<Row, Page>,
  records: Page['records'],
  known: Map<unknown, Row>,
): void {
  let unread = 0;
  let reason: unknown;
  for (const record of records) {
    try {
      const row = source.read(record);
      known.set(source.key ? source.key(row) : Symbol(), row);
    } catch (error) {
      unread++;
      reason = error;
    }
  }
  if (unread === 0) return;
  if (unread === records.length) throw reason;
  logFailure(source.name, SOURCE, `${unread} of ${records.length} records left out: ${String(reason)}`);
}
