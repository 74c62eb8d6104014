import { guardedAsync } from '../Common/failures';

export interface Found<Row> {
  rows: readonly Row[];
  chosen?: Row | undefined;
  /** Why there are none, in the server's words. */
  refusal?: string;
}

interface ListOptions<Row> {
  /** For the log. */
  name: string;
  /** Stands there while nothing is chosen: "Select Bank". */
  nothing: string;
  nameOf: (row: Row, rows: readonly Row[]) => string;
  /** What a choice brings about. It is one step with the choice: the next tap may be waiting already. */
  follow?: () => void;
  changed: () => void;
}

const NOTHING = '';

/**
 * One of several lists of which each depends on the choice before it. Only the newest question fills it, and until
 * its answer nothing is chosen, so that no choice goes out with what belonged to another.
 */
export class ChoiceList<Row extends object> {
  rows: readonly Row[] = [];
  state: 'unasked' | 'loading' | 'shown' | 'failed' = 'unasked';
  refusal = '';
  private row: Row | undefined;
  private questions = 0;
  /** The name of what is chosen again when it comes. */
  private kept = '';
  private load: (() => Promise<Found<Row> | undefined>) | undefined;

  constructor(private readonly options: ListOptions<Row>) {}

  get chosen(): Row | undefined {
    return this.row;
  }

  /** For a `dropdown`. */
  get picked(): Row | typeof NOTHING {
    return this.row ?? NOTHING;
  }

  set picked(row: Row | typeof NOTHING) {
    // choices may still stand open from before an answer
    this.row = row && this.rows.includes(row) ? row : undefined;
    this.options.follow?.();
  }

  get entries(): { Name: string; Value: Row | typeof NOTHING }[] {
    const { nothing, nameOf } = this.options;
    return [
      { Name: this.state === 'loading' ? 'Loading …' : nothing, Value: NOTHING },
      ...this.rows.map((row) => ({ Name: nameOf(row, this.rows), Value: row })),
    ];
  }

  get chosenName(): string {
    return this.row ? this.options.nameOf(this.row, this.rows) : '';
  }

  /** An answer that is still on its way belongs to nobody. */
  clear(): void {
    this.questions++;
    this.load = undefined;
    this.state = 'unasked';
    this.rows = [];
    this.row = undefined;
    this.refusal = '';
  }

  /** What was chosen in a form that this one takes the place of, or in this one before it is asked anew. */
  keep({ chosenName }: ChoiceList<Row>): void {
    this.kept = chosenName;
  }

  fill({ rows, chosen, refusal = '' }: Found<Row>): void {
    this.state = 'shown';
    this.rows = rows;
    this.refusal = refusal;
    const again = this.kept && rows.find((row) => this.options.nameOf(row, rows) === this.kept);
    this.kept = '';
    this.picked = again || chosen || NOTHING;
  }

  async ask(load: () => Promise<Found<Row> | undefined>): Promise<void> {
    this.clear();
    this.load = load;
    this.state = 'loading';
    const question = this.questions;
    const found = await guardedAsync(this.options.name, 'PaymentGateway', undefined, load);
    if (question !== this.questions) return;
    if (found) this.fill(found);
    else this.state = 'failed';
    this.options.changed();
  }

  readonly askAgain = (): void => {
    if (this.load) void this.ask(this.load);
  };
}
