import type { SegmentId } from '../../Common/segments';
import type { Id } from '../scrips/scrip';
import type { KnownOrder } from './knownOrders';
import { tradedAs } from './productNames';
import { LAG_MS, LONGEST_LAG_MS } from './tradeNews';

/**
 * Messages tell of trades, and the positions show them: both come seconds late, now the one first and now the other. A
 * `ShownLine` holds them against each other, and finds out which trades an answer about the positions has.
 *
 *     60 held
 *     0 s   a sale of 20 is told     it is expected
 *     1 s   the positions say 60     it is missing: they are late, and whoever closes now waits for them
 *     3 s   the positions say 40     it is shown, and 40 are left to close
 *
 *     60 held
 *     0 s   the positions say 40     untold: 20 were sold, and the message may still come
 *     1 s   a sale of 20 is told     early: most likely it is this one
 *
 * Where an answer fits both ways, as in the second example or after a purchase and a sale of as many, time decides: what was
 * asked for after the `until` of a change is believed to have it.
 */

/** So long after the positions have shown a trade its message may still come. */
const LATE_MS = 25_000;

export const lineOf = (segment: Id<SegmentId>, token: Id, product: string): string =>
  `${segment} ${token} ${tradedAs(product)}`;

/** A trade or a conversion that was told, and that the positions need not show yet. */
export class Change {
  private readonly at = performance.now();
  /** Positions that are asked for later have it, unless an answer proves that they lag behind it. */
  until: number;
  /** When the first answer was asked for that has it, as far as anybody can say. */
  shownAt: number | undefined;
  /** The last answer cannot have it. */
  isMissing = false;

  constructor(
    readonly line: string,
    readonly symbol: string,
    /** What it adds to the position, as orders count it; not a number where nobody says. */
    readonly by: number,
    ms: number,
    /** It has traded no sooner than then; not a number where nobody can say. */
    readonly since = Number.NaN,
    readonly order?: KnownOrder,
    /** When its order has left, where this device has sent it. */
    readonly leftAt = Number.NEGATIVE_INFINITY,
  ) {
    this.until = this.at + ms;
  }

  /** Positions that are asked for later have it, whatever earlier ones have proved. */
  get latest(): number {
    return Math.max(this.until, this.at + LONGEST_LAG_MS);
  }

  /** The answer that was asked for then has it. */
  show(askedAt: number): void {
    this.shownAt ??= askedAt;
    this.isMissing = false;
  }

  /** That answer lacks it, which says nothing where a newer one was quicker and has shown it. */
  miss(askedAt: number): void {
    if (this.shownAt !== undefined && this.shownAt > askedAt) return;
    this.shownAt = undefined;
    this.isMissing = true;
  }

  /** That answer proves nothing. */
  judgeByTime(askedAt: number): void {
    this.isMissing = false;
    if (this.until <= askedAt) this.show(askedAt);
  }
}

interface Expected {
  change: Change;
  /** The `base` of its line is surely without it; else it may be in there already. */
  isNew: boolean;
  /** The positions had changed by as much before its message came. */
  isEarly?: boolean;
  /** The last answer of this kind cannot have it. */
  isMissing?: boolean;
}

function miss(expected: readonly Expected[], askedAt: number): void {
  for (const each of expected) {
    each.isMissing = true;
    each.change.miss(askedAt);
  }
}

/** One scrip in one product, as positions of one kind have shown it, and what was told since. */
export class ShownLine {
  /** In the order in which they were told. */
  private expected: Expected[] = [];
  /** What `base` surely has of them. */
  private included: Change[] = [];
  /**
   * So much has changed without a message, which may still come; not a number where nobody can say how much. The first answer
   * that shows it was asked for at `from`, the one before it at `after`, and the last one came at `at`.
   */
  private untold = { by: 0, at: 0, from: 0, after: Number.NEGATIVE_INFINITY };
  private askedAt = Number.NEGATIVE_INFINITY;

  /** `base` is what the positions have shown; `expected` comes on top of it. */
  constructor(private base: number) {}

  get shown(): number {
    return this.base;
  }

  /** It has just as much of what was told as positions of any kind have shown by now. */
  get isWhole(): boolean {
    let missing = 0;
    for (const { change, isEarly } of this.expected) {
      // told by the order book alone: a message may have told the same trade, and it would count twice
      if (change.order && !Number.isFinite(change.since)) return false;
      if (change.shownAt !== undefined) missing += change.by;
      if (isEarly) missing -= change.by;
    }
    return missing === 0;
  }

  /** All that has changed the positions was told. */
  get isClear(): boolean {
    return this.untold.by === 0;
  }

  /** The same since an order has left: what had changed them before was another trade. */
  isClearSince(leftAt: number): boolean {
    return this.isClear || this.untold.at < leftAt;
  }

  /** Already the positions that were asked for then had changed by what nobody has told. */
  hadChanged(askedAt: number): boolean {
    return !this.isClear && this.untold.from <= askedAt;
  }

  /** The order book that was asked for then has every trade that the positions show. */
  isInBook(askedAt: number): boolean {
    return this.isClear || (!Number.isNaN(this.untold.by) && this.untold.at < askedAt);
  }

  /** `isLater`: it has traded since the positions were first read, and `base` lacks it unless they were quicker. */
  expect(change: Change, isLater: boolean): void {
    const isEarly = isLater && this.takeUntold(change);
    const isNew = isLater && !isEarly;
    this.expected.push({ change, isNew, isEarly, isMissing: isNew && change.shownAt !== undefined });
    if (isLater) this.takeUntoldTogether();
  }

  /** What has changed without a message was this. */
  had(change: Change): void {
    change.show(this.untold.from);
    this.included.push(change);
  }

  /** It was expected before, and now its message has come: it was made only just now. */
  confirm(change: Change): void {
    for (const each of this.expected) if (each.change === change) each.isNew = true;
  }

  /** The change does not come, or every answer has it from now on. */
  forget(change: Change): void {
    this.expected = this.expected.filter((each) => each.change !== change);
  }

  /** The last answer cannot have it, whatever positions of the other kind show. */
  lacks(change: Change): boolean {
    return this.expected.some((each) => each.change === change && each.isMissing);
  }

  /** The positions may have changed by this trade before its message came. */
  private takeUntold({ by, leftAt }: Change): boolean {
    const isUntold = !(this.timesUntold(by, leftAt) < 1);
    if (isUntold) this.untold.by -= by;
    return isUntold;
  }

  /** The same for the last few trades: an answer may have shown them at once, before any of their messages came. */
  private takeUntoldTogether(): void {
    let sum = 0;
    let lastLeftAt = Number.NEGATIVE_INFINITY;
    for (let first = this.expected.length - 1; this.expected[first]?.isNew; first--) {
      const { by, leftAt } = this.expected[first]!.change;
      sum += by;
      lastLeftAt = Math.max(lastLeftAt, leftAt);
      if (this.timesUntold(sum, lastLeftAt) !== 1) continue;
      for (const each of this.expected.slice(first))
        Object.assign(each, { isNew: false, isEarly: true, isMissing: false });
      this.untold.by = 0;
      return;
    }
  }

  /**
   * The positions had changed by these trades before their messages came, and now change by as much once more: others have
   * traded, too, and their messages are still to come.
   */
  private expectMessages(askedAt: number): void {
    const early = this.expected.filter(({ isEarly }) => isEarly);
    if (early.length === 0 || Number.isNaN(this.untold.by)) return;
    const by = early.reduce((sum, { change }) => sum + change.by, this.untold.by);
    this.changeUntold(by, askedAt, this.isClear);
  }

  private changeUntold(by: number, askedAt: number, isFirst: boolean): void {
    const { from, after } = isFirst ? { from: askedAt, after: this.askedAt } : this.untold;
    this.untold = { by, at: performance.now(), from, after };
  }

  /** No sooner has traded what has changed them without a message. */
  get untoldSince(): number {
    return this.untold.after - LAG_MS;
  }

  /** The positions have changed by just so much without a message, and not before these orders had left. */
  hasShown(by: number, leftAt: number): boolean {
    return this.timesUntold(by, leftAt) === 1;
  }

  /** The order book tells of a trade that no message has told: true where the positions have changed by it already. */
  explain(by: number, leftAt: number): boolean {
    const times = this.timesUntold(by, leftAt);
    if (times > 0) this.untold.by -= times < 1 ? this.untold.by : by;
    return times >= 1;
  }

  /** So many trades of this size would explain what is untold since their order has left: 0.5 where it is half of one. */
  private timesUntold(by: number, leftAt: number): number {
    const { untold } = this;
    return performance.now() - untold.at > LATE_MS || this.isClearSince(leftAt) ? 0 : untold.by / by;
  }

  /** The positions that were asked for then say this quantity. */
  take(quantity: number, askedAt: number): void {
    this.forgetOld(quantity, askedAt);
    this.showIncluded(askedAt);
    const { expected } = this;
    for (const each of expected) each.isMissing = false;
    const all = this.after(expected);
    const news = expected.filter(({ isNew }) => isNew);
    const steps = this.after(news);
    // it also fits where `base` has the first ones already, and the answer lacks the last
    const isPart = () =>
      [news, ...this.withoutFirst()].some((some) => this.after(some).slice(0, -1).includes(quantity));
    if (all.at(-1) === quantity && !isPart()) {
      this.expectMessages(askedAt);
      this.settle(quantity, askedAt);
    } else if (expected.some(({ change, isNew }) => !isNew && change.until > askedAt)) {
      // nobody can say yet whether `base` has that one, nor which of the others this answer has
      miss(news, askedAt);
      if (news.length === 0 && quantity === this.base) this.forgetShown(askedAt);
    } else {
      for (const { change, isNew } of expected) if (!isNew) change.judgeByTime(askedAt);
      const old = all.at(-1)! - steps.at(-1)!;
      if (old !== 0 && this.hasOnlyOld(quantity)) miss(news, askedAt);
      // the answer also fits a `base` without the old ones, and then it has others of the news
      else if (old !== 0 && steps.includes(quantity - old))
        for (const { change } of news) change.judgeByTime(askedAt);
      else this.compare(quantity, askedAt, news, steps);
    }
    this.askedAt = askedAt;
  }

  /** `base` has what this answer has by its time. */
  private forgetShown(askedAt: number): void {
    const isShown = ({ change, isNew, isEarly }: Expected) => !isNew && !isEarly && change.until <= askedAt;
    for (const each of this.expected.filter(isShown)) {
      each.change.show(askedAt);
      this.forget(each.change);
    }
  }

  /** The positions show trades one after the other: `steps` tells how many of the news they have. */
  private compare(quantity: number, askedAt: number, news: Expected[], steps: readonly number[]): void {
    const shown = steps.indexOf(quantity);
    if (shown === news.length) this.settle(quantity, askedAt, news);
    else if (shown < 0) this.move(quantity, askedAt);
    // as many bought as sold: with all of them the positions would say the same
    else if (steps.at(-1) === quantity) for (const { change } of news) change.judgeByTime(askedAt);
    else {
      const [had, rest] = [news.slice(0, shown), news.slice(shown)];
      for (const { change } of had) change.show(askedAt);
      miss(rest, askedAt);
      // or more of them
      if (steps.lastIndexOf(quantity) > shown) return;
      this.include(quantity, had, rest);
    }
  }

  /** The positions show all that was told. Beside what is `proven`, only time says so. */
  private settle(quantity: number, askedAt: number, proven = this.expected): void {
    // what had no message has one now
    if (this.expected.length > 0 && Number.isNaN(this.untold.by)) this.untold.by = 0;
    for (const { change } of this.expected) change.show(askedAt);
    this.include(quantity, proven);
  }

  /** The positions have changed by what nobody has told. Its message may be on its way, and then the sum is right again. */
  private move(quantity: number, askedAt: number): void {
    const isAlone = this.expected.length === 0;
    const earlier = performance.now() - this.untold.at > LATE_MS ? 0 : this.untold.by;
    this.changeUntold(isAlone ? earlier + quantity - this.base : Number.NaN, askedAt, earlier === 0);
    for (const { change } of this.expected) change.judgeByTime(askedAt);
    if (this.expected.some(({ change }) => change.until > askedAt)) return;
    this.include(quantity, []);
  }

  /** The positions have all that was expected, but for the `rest`. */
  private include(quantity: number, proven: readonly Expected[], rest: Expected[] = []): void {
    const has = this.expected.filter((each) => each.isEarly || proven.includes(each));
    this.included.push(...has.map(({ change }) => change));
    this.expected = rest;
    this.base = quantity;
  }

  /** What an answer has, later ones of its kind have, too. The other kind of positions may lag behind, and lack it still. */
  private showIncluded(askedAt: number): void {
    for (const change of this.included) change.show(askedAt);
    this.included = this.included.filter(({ latest }) => latest > askedAt);
  }

  /** All that is expected, and what is left of it when `base` has the first one already, the first two ... */
  private withoutFirst(): Expected[][] {
    const { expected } = this;
    const firstNew = expected.findIndex(({ isNew }) => isNew);
    return expected.slice(0, firstNew < 0 ? undefined : firstNew + 1).map((_, at) => expected.slice(at));
  }

  /** No trade that came after the old ones fits in, however many of those `base` has already. */
  private hasOnlyOld(quantity: number): boolean {
    const { expected } = this;
    const old = expected.filter(({ isNew, isEarly }) => !isNew && !isEarly).length;
    return (
      expected.slice(old).every(({ isNew }) => isNew) &&
      this.after(expected)[old] === quantity &&
      this.withoutFirst().every((some, first) => first + this.after(some).lastIndexOf(quantity) <= old)
    );
  }

  /** What is held before the first of these changes, and after each. */
  private after(changes: readonly Expected[]): number[] {
    const steps = [this.base];
    for (const { change } of changes) steps.push(steps.at(-1)! + change.by);
    return steps;
  }

  /** Every answer has them from now on. */
  private forgetOld(quantity: number, askedAt: number): void {
    const old = this.expected.filter(({ change }) => change.latest <= askedAt);
    for (const each of old) {
      if (each.isNew) this.base += each.change.by;
      each.change.show(askedAt);
      this.forget(each.change);
    }
    const unsure = old.filter(({ isNew, isEarly }) => !isNew && !isEarly);
    if (unsure.length === 0) return;
    // mostly the answer fits only where `base` had them, or only where it lacked them
    const by = unsure.reduce((sum, { change }) => sum + change.by, 0);
    const steps = this.after(this.expected);
    const [fitsWith, fitsWithout] = [steps.includes(quantity), steps.includes(quantity - by)];
    if (fitsWithout && !fitsWith) this.base += by;
    if (!fitsWith || !fitsWithout) return;
    // nobody can say any more: it begins anew
    this.base = quantity;
    for (const each of this.expected) each.isNew = false;
  }
}
