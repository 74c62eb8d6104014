import { html, noChange, nothing, type TemplateResult } from 'lit-html';
import { DrawnElement, define } from './element';
import { scrollerOf } from './scrolling';

const STRETCH = 5;
/** Rows after which stretches stand in blocks: thousands of rows are some dozens of elements. */
const BLOCK = 100;

/** How far beyond the screen rows stand ready, so that a quick scroll does not outrun them. */
const READY = '30%';
/** How far beyond it they are redrawn with the rest: none comes into view with what it showed before. */
const LIVE = '10%';
/** How far beyond it a block has its stretches, each of which then waits for its own turn. */
const BLOCK_READY = '100%';

interface Stretch {
  rows: number;
  rowHeight: number;
  draw: () => unknown;
  /** Of the first screen, which needs no observer. */
  isFirst: boolean;
  /** Of a row that has to be there now, however far from the screen. */
  isNeeded: boolean;
}

type Mark = 'isReady' | 'isLive';

type Observers = readonly IntersectionObserver[];

const stretchObservers = new WeakMap<Element, Observers>();
const blockObservers = new WeakMap<Element, Observers>();

function observersOf(scroller: Element, isBlock: boolean): Observers {
  const observers = isBlock ? blockObservers : stretchObservers;
  let both = observers.get(scroller);
  if (!both) {
    const watch = (mark: Mark, ahead: string) =>
      new IntersectionObserver(
        (entries) => {
          for (const { target, isIntersecting, boundingClientRect } of entries)
            (target as StretchElement).move(mark, isIntersecting, boundingClientRect.height);
        },
        { root: scroller, rootMargin: `${ahead} 0px` },
      );
    both = [watch('isReady', isBlock ? BLOCK_READY : READY), watch('isLive', LIVE)];
    observers.set(scroller, both);
  }
  return both;
}

/** Some rows of a list. Far from the screen only their height stands in the page. */
class StretchElement extends DrawnElement<Stretch> {
  private isReady: boolean | undefined;
  private isLive: boolean | undefined;
  /** As measured when its rows were last drawn. */
  private rowHeight = 0;
  private observers: Observers = [];

  override set view(options: Stretch) {
    this.isReady ??= options.isFirst;
    this.isLive ??= options.isFirst;
    const isAway = !this.isLive && !options.isNeeded && options.rows === this.options?.rows;
    if (isAway) this.options = options;
    else super.view = options;
  }

  override connectedCallback(): void {
    super.connectedCallback();
    void scrollerOf(this).then((scroller) => {
      if (!this.isConnected) return;
      if (scroller) this.observers = observersOf(scroller, this instanceof BlockElement);
      else this.isReady = this.isLive = true;
      for (const observer of this.observers) observer.observe(this);
      this.draw();
    });
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    for (const observer of this.observers) observer.unobserve(this);
  }

  move(mark: Mark, isThere: boolean, height: number): void {
    // a screen that is kept out of sight says nothing about its rows
    if (isThere === this[mark] || height === 0) return;
    if (this.isReady) this.rowHeight = height / this.options.rows;
    this[mark] = isThere;
    if (isThere || mark === 'isReady') this.draw();
  }

  protected template(): unknown {
    const { rows, rowHeight, draw, isNeeded } = this.options;
    const { style } = this;
    const isReady = this.isReady || isNeeded;
    style.height = isReady ? '' : `${rows * (this.rowHeight || rowHeight)}px`;
    // what was drawn once is there again at once
    style.contentVisibility = isReady ? '' : 'hidden';
    return isReady ? draw() : this.firstChild ? noChange : nothing;
  }
}

class BlockElement extends StretchElement {}

define('list-stretch', StretchElement);
define('list-block', BlockElement);

/**
 * Rows of which there may be hundreds: only those near the screen are drawn. `rowHeight` is what a row takes
 * before it has been drawn, in px. `needed` is one to which the client is led from afar.
 */
export function longList<Row>(
  rows: readonly Row[],
  rowHeight: number,
  draw: (row: Row) => unknown,
  needed?: Row,
): TemplateResult[] {
  const isNeeded = (part: readonly Row[]) => needed !== undefined && part.includes(needed);
  const stretches = (block: readonly Row[], areFirst = false) =>
    split(block, STRETCH).map((part, place) => {
      const isFirst = areFirst && place < 2;
      const view = {
        rows: part.length,
        rowHeight,
        draw: () => part.map(draw),
        isFirst,
        isNeeded: isNeeded(part),
      };
      return html`<list-stretch .view=${view}></list-stretch>`;
    });
  const blocks = split(rows.slice(BLOCK), BLOCK).map((part) => {
    const view = {
      rows: part.length,
      rowHeight,
      draw: () => stretches(part),
      isFirst: false,
      isNeeded: isNeeded(part),
    };
    return html`<list-block .view=${view}></list-block>`;
  });
  return [...stretches(rows.slice(0, BLOCK), true), ...blocks];
}

function split<Row>(rows: readonly Row[], size: number): Row[][] {
  const parts: Row[][] = [];
  for (let start = 0; start < rows.length; start += size) parts.push(rows.slice(start, start + size));
  return parts;
}
