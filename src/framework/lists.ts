import { html, nothing, type TemplateResult } from 'lit-html';
import { DrawnElement, define } from './element';
import { page } from './page';
import { type ListPart, nodeOf } from './scope';
import { scrollerOf } from './scrolling';
import type { ScreenScope } from './types';

/** Longer than any service call takes to end. */
const GIVE_UP_MS = 50000;

interface ListOptions {
  scope: ScreenScope;
  list: string | undefined;
}

abstract class ListElement<Options extends ListOptions> extends DrawnElement<Options> implements ListPart {
  protected busy = false;
  protected scroller: HTMLElement | null = null;
  private listed?: Set<ListPart>;
  private limit = 0;

  get list(): string | undefined {
    return this.options.list;
  }

  override connectedCallback(): void {
    super.connectedCallback();
    this.listed = nodeOf(this.options.scope).home.lists;
    this.listed.add(this);
    void scrollerOf(this).then((scroller) => {
      if (!this.isConnected || !scroller) return;
      this.scroller = scroller;
      this.placed(scroller);
    });
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    this.listed?.delete(this);
    clearTimeout(this.limit);
    this.busy = false;
    this.scroller = null;
  }

  protected abstract placed(scroller: HTMLElement): void;

  /** Busy until the work's promise settles, its end is signalled or the time is up. */
  protected begin(work: () => unknown): void {
    this.busy = true;
    this.limit = window.setTimeout(() => this.end(), GIVE_UP_MS);
    let waits = false;
    try {
      const result = work();
      waits = true;
      if (result instanceof Promise) result.catch(() => {}).then(() => this.end());
    } finally {
      if (!waits) this.end();
    }
    page().redraw();
  }

  protected end(): void {
    if (!this.busy) return;
    clearTimeout(this.limit);
    this.busy = false;
    this.draw();
    page().redraw();
  }
}

interface PullOptions extends ListOptions {
  refresh: () => unknown;
}

const PULL_FAR_ENOUGH = 60;
const PULL_AT_MOST = 96;

class PullElement extends ListElement<PullOptions> {
  private from = 0;
  private pulled = 0;

  endRefresh(): void {
    this.end();
  }

  protected placed(scroller: HTMLElement): void {
    scroller.addEventListener('touchstart', this.touched, { passive: true });
    scroller.addEventListener('touchmove', this.moved, { passive: true });
    scroller.addEventListener('touchend', this.released, { passive: true });
    scroller.addEventListener('touchcancel', this.released, { passive: true });
  }

  override disconnectedCallback(): void {
    this.scroller?.removeEventListener('touchstart', this.touched);
    this.scroller?.removeEventListener('touchmove', this.moved);
    this.scroller?.removeEventListener('touchend', this.released);
    this.scroller?.removeEventListener('touchcancel', this.released);
    super.disconnectedCallback();
  }

  protected template(): unknown {
    const height = this.busy ? PULL_FAR_ENOUGH : this.pulled;
    this.style.height = `${height}px`;
    this.classList.toggle('pulling', this.pulled > 0);
    if (height === 0) return nothing;
    const turn = this.busy ? nothing : `transform: rotate(${this.pulled * 4}deg)`;
    return html`<span class="spinner ${this.busy ? '' : 'still'}" style=${turn} role="status" aria-label="Refreshing"></span>`;
  }

  private readonly touched = (event: TouchEvent) => {
    this.from = !this.busy && this.scroller!.scrollTop <= 0 ? event.touches[0]!.clientY : 0;
  };

  private readonly moved = (event: TouchEvent) => {
    if (!this.from) return;
    const way = event.touches[0]!.clientY - this.from;
    const pulled = this.scroller!.scrollTop > 0 ? 0 : Math.max(0, Math.min(PULL_AT_MOST, way / 2));
    if (pulled === this.pulled) return;
    this.pulled = pulled;
    this.draw();
  };

  private readonly released = () => {
    const enough = this.pulled >= PULL_FAR_ENOUGH;
    this.from = 0;
    if (this.pulled === 0) return;
    this.pulled = 0;
    if (enough) this.begin(this.options.refresh);
    this.draw();
  };
}

define('pull-to-refresh', PullElement);

/** First in what scrolls: pulling the list down at its top runs `refresh`. */
export const pullToRefresh = (scope: ScreenScope, refresh: () => unknown, list?: string): TemplateResult =>
  html`<pull-to-refresh .view=${{ scope, refresh, list }}></pull-to-refresh>`;

export interface EndlessOptions {
  /** Whether there is more to ask for: `() => !model.noMoreItemsAvailable`. */
  more: () => boolean;
  /** One step. */
  next: () => unknown;
  /** A step was lost: it is taken again when the client says so. */
  lost?: () => boolean;
  /** How many rows are shown: a step that brings none is not repeated where it was taken. */
  shown: () => number;
  list?: string;
  /** Asks only after the client has scrolled to the end, never to fill the screen. */
  onScroll?: boolean;
}

const STEPS_A_FRAME = 8;

class EndlessElement extends ListElement<ListOptions & EndlessOptions> {
  private observer?: IntersectionObserver;
  /** Where the end of the list stood when the last step was asked for, unless that has brought rows. */
  private askedAt: number | undefined;
  private shownBefore = 0;
  private asking = false;
  private scrolled = false;

  endLoadMore(): void {
    // A step that was served later may have brought nothing to show: then the next one is due all the same.
    if (!this.asking) this.askedAt = undefined;
    this.end();
  }

  protected override end(): void {
    if (this.options.shown() > this.shownBefore) this.askedAt = undefined;
    super.end();
  }

  override draw(): void {
    super.draw();
    this.look();
  }

  override disconnectedCallback(): void {
    this.scroller?.removeEventListener('scroll', this.moved);
    this.observer?.disconnect();
    this.observer = undefined;
    super.disconnectedCallback();
  }

  protected placed(scroller: HTMLElement): void {
    // Rows come one at a time: ask early enough that a quick scroll does not run into the end.
    const ahead = this.options.onScroll ? '5%' : '150%';
    this.observer = new IntersectionObserver((entries) => this.seen(entries.at(-1)!), {
      root: scroller,
      rootMargin: `0px 0px ${ahead} 0px`,
    });
    if (this.options.onScroll) scroller.addEventListener('scroll', this.moved, { passive: true });
    this.look();
  }

  protected template(): unknown {
    if (this.busy)
      return html`<div class="list-end"><span class="spinner" role="status" aria-label="Loading more"></span></div>`;
    if (!this.options.lost?.()) return nothing;
    return html`<p class="list-end" role="status">
      Not everything could be loaded <button class="quiet" @click=${this.again}>Try again</button>
    </p>`;
  }

  private readonly again = () => this.begin(this.options.next);

  private readonly moved = () => {
    this.scrolled = true;
    this.look();
  };

  /** Has the observer report anew: it speaks by itself only when the end comes into view or leaves it. */
  private look(): void {
    if (!this.observer || this.busy || !this.options.more()) return;
    this.observer.unobserve(this);
    this.observer.observe(this);
  }

  private seen(entry: IntersectionObserverEntry): void {
    const at = entry.boundingClientRect.top;
    if (!entry.isIntersecting || this.busy || at === this.askedAt || !this.options.more()) return;
    if (this.options.onScroll && !this.scrolled) return;
    // A page beside the one that is shown waits for its turn.
    if (this.closest('[inert]')) return;
    this.scrolled = false;
    this.askedAt = at;
    this.asking = true;
    for (let step = 0; step < STEPS_A_FRAME; step++) {
      this.shownBefore = this.options.shown();
      this.begin(this.options.next);
      if (this.busy || this.options.shown() === this.shownBefore || !this.options.more()) break;
    }
    this.asking = false;
    this.draw();
  }
}

define('endless-list', EndlessElement);

/** Last in what scrolls: asks for the next step whenever the end of the list comes near. */
export const endlessList = (scope: ScreenScope, options: EndlessOptions): TemplateResult =>
  html`<endless-list .view=${{ list: undefined, ...options, scope }}></endless-list>`;
