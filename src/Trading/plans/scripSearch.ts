import { findScrips, type PlanScrip } from './scrips';

const SHORTEST = 2;
const SYMBOL_LENGTH = 100;

interface Question {
  exchange: string;
  text: string;
  /** On a bad line the client may have asked it more than once. */
  open: number;
}

/** The scrips for what the client has typed so far; one answer serves every longer text. */
export class ScripSearch {
  scrips: readonly PlanScrip[] = [];
  /** What to say where none is offered. */
  none = '';

  private found: { exchange: string; text: string; scrips: readonly PlanScrip[] } | undefined;
  private asked: Question | undefined;
  private lost: Question | undefined;
  /** What stands in the field by now. */
  private typed = '';

  constructor(private readonly changed: () => void) {}

  find(exchange: string, text: string): void {
    const { found, asked } = this;
    this.close();
    if (text.length < SHORTEST) return;
    this.typed = text;
    const serves = (known: { exchange: string; text: string } | undefined) =>
      known?.exchange === exchange && text.includes(known.text);
    if (found && serves(found)) this.offer(found.scrips, text);
    else if (!serves(asked)) void this.ask({ exchange, text, open: 0 });
  }

  /** The first answer counts. */
  readonly again = (): void => {
    const question = this.asked ?? this.lost;
    this.lost = undefined;
    this.none = '';
    if (question) void this.ask(question);
  };

  get hasFailed(): boolean {
    return this.lost !== undefined;
  }

  /** The scrip that he types may be on its way. */
  get isAsking(): boolean {
    return this.typed !== '' && this.asked !== undefined;
  }

  /** An answer that is still to come is none of the next text, unless that one holds what was asked for. */
  close(): void {
    this.typed = '';
    this.none = '';
    this.lost = undefined;
    this.scrips = [];
  }

  private async ask(question: Question): Promise<void> {
    const { exchange, text } = question;
    this.asked = question;
    this.found = undefined;
    question.open++;
    const scrips = await findScrips(exchange, text);
    question.open--;
    if (question !== this.asked || (!scrips && question.open > 0)) return;
    this.asked = undefined;
    if (scrips) this.found = { exchange, text, scrips };
    if (!this.typed) return;
    if (scrips) this.offer(scrips, this.typed);
    else {
      this.lost = question;
      this.none = 'The scrips could not be looked up.';
    }
    this.changed();
  }

  /** What begins with the text comes first: a short symbol stands in many names. */
  private offer(scrips: readonly PlanScrip[], text: string): void {
    const place = ({ Symbol: symbol, Company }: PlanScrip) => {
      const at = symbol.toUpperCase().indexOf(text);
      if (at >= 0) return at === 0 ? symbol.length : SYMBOL_LENGTH + at;
      return Company.toUpperCase().includes(text) ? 2 * SYMBOL_LENGTH : undefined;
    };
    this.scrips = scrips
      .map((scrip) => ({ scrip, at: place(scrip) }))
      .filter(({ at }) => at !== undefined)
      .sort((one, other) => one.at! - other.at!)
      .map(({ scrip }) => scrip);
    if (this.scrips.length === 0) this.none = 'No such scrip on this exchange';
  }
}
