import { html, nothing, type TemplateResult } from 'lit-html';
import { DrawnElement, define } from './element';
import { scrollerOf } from './scrolling';

const STRETCH = 5;

/** How far beyond the screen rows are drawn, so that a quick scroll does not outrun them. */
const AHEAD = '60%';

interface Stretch {
  rows: number;
  rowHeight: number;
  draw: () => unknown;
  /** Near from the start: the first screen needs no observer. */
  isFirst: boolean;
}

const observers = new WeakMap<Element, IntersectionObserver>();

function observerOf(scroller: Element): IntersectionObserver {
  let observer = observers.get(scroller);
  if (!observer) {
    const tell = (entries: IntersectionObserverEntry[]) => {
      for (const { target, isIntersecting } of entries) (target as StretchElement).move(isIntersecting);
    };
    observer = new IntersectionObserver(tell, { root: scroller, rootMargin: `${AHEAD} 0px` });
    observers.set(scroller, observer);
  }
  return observer;
}

/** Some rows of a list. While they are far from the screen only their height stands in the page. */
class StretchElement extends DrawnElement<Stretch> {
  private isNear: boolean | undefined;
  /** As measured when its rows were last drawn. */
  private rowHeight = 0;
  private observer?: IntersectionObserver;

  override connectedCallback(): void {
    super.connectedCallback();
    void scrollerOf(this).then((scroller) => {
      if (!this.isConnected) return;
      if (!scroller) return this.move(true);
      this.observer = observerOf(scroller);
      this.observer.observe(this);
    });
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    this.observer?.unobserve(this);
  }

  move(isNear: boolean): void {
    const height = this.offsetHeight;
    // a screen that is kept out of sight says nothing about its rows
    if (isNear === this.isNear || height === 0) return;
    if (!isNear) this.rowHeight = height / this.options.rows;
    this.isNear = isNear;
    this.draw();
  }

  protected template(): unknown {
    const { rows, rowHeight, draw, isFirst } = this.options;
    this.isNear ??= isFirst;
    this.style.height = this.isNear ? '' : `${rows * (this.rowHeight || rowHeight)}px`;
    return this.isNear ? draw() : nothing;
  }
}

define('list-stretch', StretchElement);

/**
 * Rows of which there may be hundreds: only those near the screen are drawn. `rowHeight` is what a row takes
 * before it has been drawn, in px.
 */
export function longList<Row>(
  rows: readonly Row[],
  rowHeight: number,
  draw: (row: Row) => unknown,
): TemplateResult[] {
  const stretches: TemplateResult[] = [];
  for (let start = 0; start < rows.length; start += STRETCH) {
    const part = rows.slice(start, start + STRETCH);
    const view = { rows: part.length, rowHeight, draw: () => part.map(draw), isFirst: start < 2 * STRETCH };
    stretches.push(html`<list-stretch .view=${view}></list-stretch>`);
  }
  return stretches;
}
