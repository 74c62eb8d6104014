import { html, noChange, type TemplateResult } from 'lit-html';
import { Directive, directive } from 'lit-html/directive.js';

interface Named {
  /** Stays the same when the list is loaded anew. */
  key: unknown;
  name: string;
  state: string;
}

class StateNewsDirective extends Directive {
  private rows: readonly unknown[] = [];
  private states = new Map<unknown, string>();

  render<Row>(rows: readonly Row[], read: (row: Row) => Named): unknown {
    if (rows === this.rows) return noChange;
    const { states } = this;
    const now = rows.map(read);
    this.rows = rows;
    this.states = new Map(now.map(({ key, state }) => [key, state]));
    const changed = now.filter(({ key, state }) => states.has(key) && states.get(key) !== state);
    return changed.length > 0 ? changed.map(({ name, state }) => `${name}: ${state}`).join('. ') : noChange;
  }
}

const news = directive(StateNewsDirective) as <Row>(
  rows: readonly Row[],
  read: (row: Row) => Named,
) => unknown;

/**
 * A row shows with its chip what has become of an order; who listens hears it here, wherever he is on the screen. It
 * stands beside the list from the start.
 */
export const stateNews = <Row>(rows: readonly Row[], read: (row: Row) => Named): TemplateResult =>
  html`<p class="unseen" role="status">${news(rows, read)}</p>`;
