import { findScrips, type PlanScrip } from './scrips';

const SHORTEST = 2;
const SYMBOL_LENGTH = 100;

/** The scrips for what the client has typed so far; one answer serves every longer text. */
export class ScripSearch {
  scrips: readonly PlanScrip[] = [];
  /** What to say where none is offered. */
  none = '';

  private found: { exchange: string; text: string; scrips: readonly PlanScrip[] } | undefined;
  private questions = 0;

  constructor(private readonly changed: () => void) {}

  find(exchange: string, text: string): void {
    const { found } = this;
    this.close();
    if (text.length < SHORTEST || text.includes(':')) return;
    if (found?.exchange === exchange && text.includes(found.text)) this.offer(found.scrips, text);
    else void this.ask(exchange, text);
  }

  /** An answer that is still to come is none of the next text. */
  close(): void {
    this.questions++;
    this.none = '';
    this.scrips = [];
  }

  private async ask(exchange: string, text: string): Promise<void> {
    const question = this.questions;
    this.found = undefined;
    const scrips = await findScrips(exchange, text);
    if (question !== this.questions) return;
    if (scrips) {
      this.found = { exchange, text, scrips };
      this.offer(scrips, text);
    } else this.none = 'The scrips could not be looked up. Type again.';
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
