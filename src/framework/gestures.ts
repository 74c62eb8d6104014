import { noChange } from 'lit-html';
import { AsyncDirective } from 'lit-html/async-directive.js';
import { type DirectiveResult, directive, type ElementPart } from 'lit-html/directive.js';

type Notice = (inView: boolean) => void;

const rows = new WeakMap<Element, InViewDirective>();
let observer: IntersectionObserver | undefined;

/** One observer serves all rows of all lists. It also speaks of rows that have been removed. */
function rowObserver(): IntersectionObserver {
  observer ??= new IntersectionObserver((changes) => {
    for (const { target, isIntersecting } of changes) {
      rows.get(target)?.notice(isIntersecting);
      if (!target.isConnected) observer!.unobserve(target);
    }
  });
  return observer;
}

class InViewDirective extends AsyncDirective {
  private element?: Element;
  private screen: Element | null = null;
  private handler!: Notice;
  private seen = false;

  render(_handler: Notice): unknown {
    return noChange;
  }

  override update(part: ElementPart, [handler]: [Notice]): unknown {
    this.handler = handler;
    if (!this.element) {
      this.element = part.element;
      this.reconnected();
    }
    return noChange;
  }

  notice(inView: boolean): void {
    if (inView === this.seen) return;
    this.seen = inView;
    this.screen ??= this.element!.closest('.screen, .layer');
    // A screen that has gone has no one left to tell.
    if (this.screen?.isConnected) this.handler(inView);
  }

  override reconnected(): void {
    rows.set(this.element!, this);
    rowObserver().observe(this.element!);
  }
}

const observe = directive(InViewDirective);

/** Tells when an element comes into view and when it leaves it: `<li ${inView((shown) => ...)}>`. */
export const inView = (notice: Notice): DirectiveResult => observe(notice);

export type SwipeDirection = 'up' | 'down' | 'left' | 'right';

/** Gets the point in the window where the finger came down. */
export type SwipeHandler = (start: { x: number; y: number }) => void;

const FAR_ENOUGH = 40;

class SwipeDirective extends AsyncDirective {
  private element?: HTMLElement;
  private direction!: SwipeDirection;
  private handler!: SwipeHandler;
  private start?: { x: number; y: number };

  render(_direction: SwipeDirection, _handler: SwipeHandler): unknown {
    return noChange;
  }

  override update(part: ElementPart, [direction, handler]: [SwipeDirection, SwipeHandler]): unknown {
    this.direction = direction;
    this.handler = handler;
    if (!this.element) {
      this.element = part.element as HTMLElement;
      this.element.addEventListener('touchstart', this.began, { passive: true });
      this.element.addEventListener('touchend', this.over, { passive: true });
    }
    return noChange;
  }

  private readonly began = (event: TouchEvent) => {
    const touch = event.touches[0]!;
    this.start = event.touches.length === 1 ? { x: touch.clientX, y: touch.clientY } : undefined;
  };

  private readonly over = (event: TouchEvent) => {
    const { start } = this;
    if (!start) return;
    const end = event.changedTouches[0]!;
    const x = end.clientX - start.x;
    const y = end.clientY - start.y;
    this.start = undefined;
    const [along, across] = this.direction === 'up' || this.direction === 'down' ? [y, x] : [x, y];
    const forward = this.direction === 'down' || this.direction === 'right' ? along : -along;
    if (forward > FAR_ENOUGH && forward > 2 * Math.abs(across)) this.handler(start);
  };
}

const listen = directive(SwipeDirective);

/** Runs after a swipe in one direction: `<div ${swipe('up', scope.swipeAction)}>`. */
export const swipe = (direction: SwipeDirection, handler: SwipeHandler): DirectiveResult =>
  listen(direction, handler);
