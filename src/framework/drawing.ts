import { type RootPart, render } from 'lit-html';
import type { ScreenScope, Template } from './types';

export type Failed = (operation: string, error: unknown) => void;

/** Runs what others handed over: one that breaks must not stop the rest. */
export function attempt(failed: Failed, operation: string, task: () => void): void {
  try {
    task();
  } catch (error) {
    failed(operation, error);
  }
}

/** Something that is drawn anew with every frame in which a redraw was asked for. */
export interface Drawable {
  draw(): void;
}

/** As often as anybody can read a figure that changes all the time. */
const READABLE_MS = 100;

/** The one redraw of everything that is on the screen: at most once a frame, whoever asks and how often. */
export class Drawing {
  private readonly shown = new Set<Drawable>();
  private afterwards: (() => void)[] = [];
  private due = false;
  private drawnAt = Number.NEGATIVE_INFINITY;
  private soon: ReturnType<typeof setTimeout> | undefined;

  /** `watches` looks for changed values and says whether a handler ran. */
  constructor(
    private readonly watches: () => boolean,
    private readonly failed: Failed,
  ) {}

  readonly request = (): void => {
    if (this.due) return;
    this.due = true;
    if (typeof requestAnimationFrame === 'function') requestAnimationFrame(this.draw);
    else setTimeout(this.draw, 16);
  };

  readonly requestSoon = (): void => {
    if (this.due || this.soon !== undefined) return;
    const wait = this.drawnAt + READABLE_MS - performance.now();
    if (wait > 0) this.soon = setTimeout(this.request, wait);
    else this.request();
  };

  show(view: Drawable): void {
    this.shown.add(view);
  }

  hide(view: Drawable): void {
    this.shown.delete(view);
  }

  after(task: () => void): void {
    this.afterwards.push(task);
    this.request();
  }

  private readonly draw = (): void => {
    this.due = false;
    this.drawnAt = performance.now();
    clearTimeout(this.soon);
    this.soon = undefined;
    // A watch may change what another one reads; two that change each other's value are cut off.
    for (let round = 0; round < 10 && this.watches(); round++);
    for (const view of this.shown) view.draw();
    for (const task of this.afterwards.splice(0)) attempt(this.failed, 'afterDraw', task);
  };
}

/** A template on a scope, drawn into an element. A template that breaks leaves what was drawn before. */
export class View implements Drawable {
  drawn = false;
  private broken = '';
  private part: RootPart | undefined;

  constructor(
    readonly element: HTMLElement,
    private readonly template: Template<never>,
    readonly scope: ScreenScope,
    private readonly failed: Failed,
  ) {}

  draw(): void {
    this.drawn = true;
    try {
      this.part = render(this.template(this.scope as never), this.element);
      this.broken = '';
    } catch (error) {
      // The same failure comes back with every frame: one line is enough.
      if (this.broken !== String(error)) this.failed('draw', error);
      this.broken = String(error);
    }
  }

  /** For good. What its parts hold elsewhere ends only when they are told. */
  remove(): void {
    this.element.remove();
    this.part?.setConnected(false);
    this.part = undefined;
  }
}
