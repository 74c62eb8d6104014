import type { BackButtonService } from './types';

/** What stands over the screens: only the topmost layer takes taps and keys, and the back key ends it first. */
export class Layers {
  private readonly stack: { element: HTMLElement; before: Element | null }[] = [];

  constructor(
    private readonly ground: HTMLElement,
    private readonly container: HTMLElement,
    private readonly back: BackButtonService,
  ) {}

  get open(): boolean {
    return this.stack.length > 0;
  }

  /** Shows an element on top; the result takes it down again and may be called twice. */
  raise(element: HTMLElement, priority: number, onBack: () => void): () => void {
    const layer = { element, before: document.activeElement };
    this.stack.push(layer);
    this.container.append(element);
    this.settle();
    element.tabIndex = -1;
    element.focus({ preventScroll: true });
    const release = this.back.register(priority, onBack);
    return () => {
      const position = this.stack.indexOf(layer);
      if (position < 0) return;
      release();
      this.stack.splice(position, 1);
      element.remove();
      this.settle();
      if (position === this.stack.length && layer.before instanceof HTMLElement) {
        layer.before.focus({ preventScroll: true });
      }
    };
  }

  private settle(): void {
    this.ground.inert = this.stack.length > 0;
    for (const [position, layer] of this.stack.entries()) {
      layer.element.inert = position < this.stack.length - 1;
    }
  }
}
