import { findScrips, type PlanScrip } from './scrips';

const SHORTEST = 2;
const SYMBOL_LENGTH = 100;

/** The scrips for what the client has typed so far; one answer serves every longer text. */
export class ScripSearch {
  scrips: readonly PlanScrip[] = [];
  /** What to say where none is offered. */
  none = '';

  private found: { exchange: string; text: string; scrips: readonly PlanScrip[] } | undefined;
  private asked: { exchange: string; text: string } | undefined;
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
    else if (!serves(asked)) void this.ask(exchange, text);
  }

  /** The scrip that he types may be on its way. */
  get isAsking(): boolean {
    return this.typed !== '' && this.asked !== undefined;
  }

  /** An answer that is still to come is none of the next text, unless that one holds what was asked for. */
  close(): void {
    this.typed = '';
    this.none = '';
    this.scrips = [];
  }

  private async ask(exchange: string, text: string): Promise<void> {
    const question = { exchange, text };
    this.asked = question;
    this.found = undefined;
    const scrips = await findScrips(exchange, text);
    if (question !== this.asked) return;
    this.asked = undefined;
    if (scrips) this.found = { ...question, scrips };
    if (!this.typed) return;
    if (scrips) this.offer(scrips, this.typed);
    else this.none = 'The scrips could not be looked up. Type again.';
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
