import { noChange } from 'lit-html';
import { AsyncDirective } from 'lit-html/async-directive.js';
import { Directive, type DirectiveResult, directive, type ElementPart } from 'lit-html/directive.js';
import { howToScroll } from './motion';
import type { ScrollArea } from './types';

const STOPPED_MS = 150;

/** What scrolls an element: the nearest content, slide or scroll box, or the element itself. */
export async function scrollerOf(element: Element): Promise<HTMLElement | null> {
  const box = element.closest<HTMLElement>('ion-content, .slide, .scroll');
  return box?.localName === 'ion-content' ? (box as HTMLIonContentElement).getScrollElement() : box;
}

/** A text without a button in it can only be scrolled by key when it takes the focus itself. */
export async function scrollByKey(content: Element | undefined): Promise<void> {
  const scroller = content && (await scrollerOf(content));
  if (scroller) scroller.tabIndex = 0;
}

/** Scrolls once the screen shows what was changed before: the end of a list may just have moved. */
export function scrollArea(element: Element, afterDraw: (task: () => void) => void): ScrollArea {
  const scroll = (animate = true, end: (scroller: HTMLElement) => number) =>
    afterDraw(async () => {
      const scroller = await scrollerOf(element);
      scroller?.scrollTo({ top: end(scroller), behavior: howToScroll(animate) });
    });
  return {
    toTop: (animate) => scroll(animate, () => 0),
    toBottom: (animate) => scroll(animate, (scroller) => scroller.scrollHeight),
  };
}

/**
 * Brings an entry to the middle of the strip that it stands in. A grid stays where it is while the entry is in sight:
 * it must not move under the finger that has chosen.
 */
export function toMiddle(entry: Element): void {
  const strip = entry.parentElement;
  if (!strip) return;
  const [inner, outer] = [entry.getBoundingClientRect(), strip.getBoundingClientRect()];
  if (inner.top < outer.top || inner.bottom > outer.bottom)
    strip.scrollTop += inner.top + inner.height / 2 - (outer.top + outer.height / 2);
  const left = inner.left + inner.width / 2 - (outer.left + outer.width / 2);
  strip.scrollBy({ left, behavior: howToScroll(true) });
}

class ChosenDirective extends Directive {
  private shown: string | undefined;

  render(_isChosen: boolean, _name?: string): unknown {
    return noChange;
  }

  override update({ element }: ElementPart, [isChosen, name = '']: [boolean, string?]): unknown {
    const shown = isChosen ? name : undefined;
    // it has its place only when the whole template has been drawn
    if (shown !== undefined && shown !== this.shown) requestAnimationFrame(() => toMiddle(element));
    this.shown = shown;
    return noChange;
  }
}

const show = directive(ChosenDirective);

/**
 * Keeps the chosen entry of a strip in sight: `<button aria-pressed=${is} ${chosen(is)}>`. With its name also when
 * another entry takes its place.
 */
export const chosen = (isChosen: boolean, name?: string): DirectiveResult => show(isChosen, name);

class ScrollStoppedDirective extends AsyncDirective {
  private element?: Element;
  private scroller: HTMLElement | null = null;
  private run!: () => void;
  private waiting = 0;

  render(_run: () => void): unknown {
    return noChange;
  }

  override update(part: ElementPart, [run]: [() => void]): unknown {
    this.run = run;
    if (!this.element) {
      this.element = part.element;
      // Its place in the page is known only when the whole template has been drawn.
      setTimeout(() => this.reconnected());
    }
    return noChange;
  }

  override async reconnected(): Promise<void> {
    this.scroller = await scrollerOf(this.element!);
    if (this.isConnected) this.scroller?.addEventListener('scroll', this.scrolled, { passive: true });
  }

  override disconnected(): void {
    clearTimeout(this.waiting);
    this.scroller?.removeEventListener('scroll', this.scrolled);
  }

  private readonly scrolled = () => {
    clearTimeout(this.waiting);
    this.waiting = window.setTimeout(() => this.run(), STOPPED_MS);
  };
}

const listen = directive(ScrollStoppedDirective);

/** Runs each time after the list has been scrolled and stands still: `<ul ${scrollStopped(run)}>`. */
export const scrollStopped = (run: () => void): DirectiveResult => listen(run);
