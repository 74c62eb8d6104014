import type { SegmentId } from '../../Common/segments';
import type { Id } from '../scrips/scrip';
import type { KnownOrder } from './knownOrders';
import { tradedAs } from './productNames';
import { LONGEST_LAG_MS } from './tradeNews';

/** So long after the positions the message of a trade may still come. */
const LATE_MS = 25_000;

export const lineOf = (segment: Id<SegmentId>, token: Id, product: string): string =>
  `${segment} ${token} ${tradedAs(product)}`;

/** A trade or a conversion that was told, and that the positions need not show yet. */
export class Change {
  private readonly at = performance.now();
  /** Whoever reads later than that sees it, unless an answer proves that the positions lag. */
  until: number;
  /** When the first answer was asked for that has it, as far as anybody can say. */
  shownAt: number | undefined;
  /** The last answer cannot have it. */
  isMissing = false;

  /** `by` is what it adds, as orders count it; not a number where nobody says. */
  constructor(
    readonly line: string,
    readonly symbol: string,
    readonly by: number,
    ms: number,
    /** No sooner has it traded; not a number where nobody can say. */
    readonly since = Number.NaN,
    readonly order?: KnownOrder,
  ) {
    this.until = this.at + ms;
  }

  /** By then it is in the positions, whatever they have shown. */
  get latest(): number {
    return Math.max(this.until, this.at + LONGEST_LAG_MS);
  }

  show(askedAt: number): void {
    this.shownAt ??= askedAt;
    this.isMissing = false;
  }

  /** An answer that was overtaken says nothing of what a newer one has shown. */
  miss(askedAt: number): void {
    if (this.shownAt !== undefined && this.shownAt > askedAt) return;
    this.shownAt = undefined;
    this.isMissing = true;
  }

  /** Where no answer proves anything. */
  judgeByTime(askedAt: number): void {
    this.isMissing = false;
    if (this.until <= askedAt) this.show(askedAt);
  }
}

interface Expected {
  change: Change;
  /** The last known quantity is surely without it. */
  isNew: boolean;
  /** The positions had changed by as much before its message came. */
  isEarly?: boolean;
}

/** One scrip in one product, as positions of one kind have shown it, and what was told since. */
export class ShownLine {
  private expected: Expected[] = [];
  /** So much has changed without a message, which may still come. */
  private untold = { by: 0, at: 0 };

  constructor(private quantity: number) {}

  get shown(): number {
    return this.quantity;
  }

  /** Nothing has changed that nobody explains. */
  get isClear(): boolean {
    return this.untold.by === 0;
  }

  /** The order book, which was asked for then, has all that has changed it. */
  isInBook(askedAt: number): boolean {
    return this.isClear || (!Number.isNaN(this.untold.by) && this.untold.at < askedAt);
  }

  /** The message of a trade is news, unless the positions were quicker. */
  expect(change: Change, isTrade: boolean): void {
    const isEarly = isTrade && this.mayHaveShown(change.by);
    this.expected.push({ change, isNew: isTrade && !isEarly, isEarly });
    if (isTrade) this.explainTogether();
  }

  /** The order book has told it before its message came. */
  confirm(change: Change): void {
    for (const each of this.expected) if (each.change === change) each.isNew = true;
  }

  forget(change: Change): void {
    this.expected = this.expected.filter((each) => each.change !== change);
  }

  private mayHaveShown(by: number): boolean {
    const isUntold = !(this.partUntold(by) < 1);
    if (isUntold) this.untold.by -= by;
    return isUntold;
  }

  /** The positions may have shown several at once, before any of their messages came. */
  private explainTogether(): void {
    let sum = 0;
    for (let first = this.expected.length - 1; this.expected[first]?.isNew; first--) {
      sum += this.expected[first]!.change.by;
      if (this.partUntold(sum) !== 1) continue;
      for (const each of this.expected.slice(first)) Object.assign(each, { isNew: false, isEarly: true });
      this.untold.by = 0;
      return;
    }
  }

  /** What it had shown before a message came, it now shows once more: that of one of both is still to come. */
  private expectMessages(): void {
    const early = this.expected.filter(({ isEarly }) => isEarly);
    if (early.length === 0 || Number.isNaN(this.untold.by)) return;
    const by = early.reduce((sum, { change }) => sum + change.by, this.untold.by);
    this.untold = { by, at: performance.now() };
  }

  /** Just so much has changed without a message. */
  hasShown(by: number): boolean {
    return this.partUntold(by) === 1;
  }

  /** The order book tells what nobody told: true where it has changed the positions already. */
  explain(by: number): boolean {
    const part = this.partUntold(by);
    if (part > 0) this.untold.by -= part < 1 ? this.untold.by : by;
    return part >= 1;
  }

  private partUntold(by: number): number {
    const { untold } = this;
    return performance.now() - untold.at > LATE_MS ? 0 : untold.by / by;
  }

  take(quantity: number, askedAt: number): void {
    this.forgetOld(askedAt);
    const { expected } = this;
    const all = this.steps(expected);
    const news = expected.filter(({ isNew }) => isNew);
    const steps = this.steps(news);
    const isPart = steps.slice(0, -1).includes(quantity);
    if (all.indexOf(quantity) === expected.length && !isPart) {
      this.expectMessages();
      this.settle(quantity, askedAt);
    } else if (expected.some(({ change, isNew }) => !isNew && change.until > askedAt)) {
      // nobody can say what of it the answer has
      for (const { change } of news) change.miss(askedAt);
    } else {
      for (const { change, isNew } of expected) if (!isNew) change.judgeByTime(askedAt);
      const old = all.at(-1)! - steps.at(-1)!;
      // the others alone would explain it, too, and so would all together
      if (old !== 0 && steps.includes(quantity - old))
        for (const { change } of news) change.judgeByTime(askedAt);
      else this.compare(quantity, askedAt, news, steps);
    }
  }

  private compare(quantity: number, askedAt: number, news: Expected[], steps: readonly number[]): void {
    const shown = steps.indexOf(quantity);
    if (shown === news.length) this.settle(quantity, askedAt);
    else if (shown < 0) this.move(quantity, askedAt);
    else if (steps.at(-1) === quantity) for (const { change } of news) change.judgeByTime(askedAt);
    else {
      for (const [place, { change }] of news.entries())
        if (place < shown) change.show(askedAt);
        else change.miss(askedAt);
      if (steps.lastIndexOf(quantity) > shown) return;
      this.quantity = quantity;
      this.expected = news.slice(shown);
    }
  }

  /** It shows all that was told. */
  private settle(quantity: number, askedAt: number): void {
    // what had no message has one now
    if (this.expected.length > 0 && Number.isNaN(this.untold.by)) this.untold.by = 0;
    for (const { change } of this.expected) change.show(askedAt);
    this.expected = [];
    this.quantity = quantity;
  }

  /** It has changed without a message, which may be on its way: then the sum is right again. */
  private move(quantity: number, askedAt: number): void {
    const isAlone = this.expected.length === 0;
    const now = performance.now();
    const earlier = now - this.untold.at > LATE_MS ? 0 : this.untold.by;
    this.untold = { by: isAlone ? earlier + quantity - this.quantity : Number.NaN, at: now };
    for (const { change } of this.expected) change.judgeByTime(askedAt);
    if (this.expected.some(({ change }) => change.until > askedAt)) return;
    this.expected = [];
    this.quantity = quantity;
  }

  /** What it holds after each of them. */
  private steps(changes: readonly Expected[]): number[] {
    const steps = [this.quantity];
    for (const { change } of changes) steps.push(steps.at(-1)! + change.by);
    return steps;
  }

  private forgetOld(askedAt: number): void {
    for (const each of this.expected.filter(({ change }) => change.latest <= askedAt)) {
      if (each.isNew) this.quantity += each.change.by;
      each.change.show(askedAt);
      this.forget(each.change);
    }
  }
}
