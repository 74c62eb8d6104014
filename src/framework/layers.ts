import { focused, leadTo, returnTo } from './focus';
import type { BackButtonService } from './types';
import { untilRead } from './untilRead';

/** Longer than a double tap takes. */
const SETTLES_MS = 300;

interface Layer {
  element: HTMLElement;
  /** What had the focus when the layer was raised. */
  before: Element | null;
  priority: number;
  takesBack: boolean;
}

let lastTapAt = Number.NEGATIVE_INFINITY;

/** The second half of a double tap must not act on what the first half has opened, however long that took. */
export function passOverDoubleTap(opened: Element): void {
  const left = SETTLES_MS - (performance.now() - lastTapAt);
  if (left <= 0) return;
  opened.classList.add('new');
  setTimeout(() => opened.classList.remove('new'), left);
}

/** The two halves lie as near as that. A label passes its own tap on to its field, much sooner than a finger taps. */
const NEAR_PX = 24;
const PASSED_ON_MS = 30;

/**
 * Nor on what has moved under the finger, where a choice adds rows or takes them away; nor on what a busy phone has
 * opened before it comes to the second half.
 */
export function passOverMoved(host: HTMLElement): void {
  let first: { control: EventTarget | null; tap: MouseEvent } | undefined;
  const isSecondHalf = (control: EventTarget | null, { timeStamp, clientX, clientY }: MouseEvent) => {
    if (!first || first.control === control) return false;
    const { tap } = first;
    const ms = timeStamp - tap.timeStamp;
    const isNear = Math.hypot(clientX - tap.clientX, clientY - tap.clientY) <= NEAR_PX;
    return isNear && ms > PASSED_ON_MS && ms < SETTLES_MS;
  };
  const pass = (tap: MouseEvent) => {
    // keys and scripts tap no place
    if (tap.detail === 0) return;
    lastTapAt = tap.timeStamp;
    const control = (tap.target as Element).closest('button, a, label, input, select') ?? tap.target;
    const isMeant = !isSecondHalf(control, tap);
    first = { control: isMeant ? control : first!.control, tap };
    if (isMeant) return;
    tap.preventDefault();
    tap.stopImmediatePropagation();
  };
  host.addEventListener('click', pass, { capture: true });
}

/** What stands over the screens: only the topmost layer takes taps and keys, and the back key ends it first. */
export class Layers {
  private readonly stack: Layer[] = [];

  constructor(
    private readonly ground: HTMLElement,
    private readonly container: HTMLElement,
    private readonly back: BackButtonService,
  ) {}

  /** Whether the back key means the topmost one. */
  get takesBack(): boolean {
    return this.stack.at(-1)?.takesBack ?? false;
  }

  /**
   * Shows an element on top; the result takes it down again and may be called twice. Without `onBack` the
   * back key means what stands below.
   */
  raise(element: HTMLElement, atLeast: number, onBack?: () => void): () => void {
    // A list of choices in a popup goes before the popup.
    const priority = Math.max(atLeast, this.stack.at(-1)?.priority ?? 0);
    const layer = { element, before: focused(), priority, takesBack: onBack !== undefined };
    this.stack.push(layer);
    this.container.append(element);
    this.settle();
    passOverDoubleTap(element);
    untilRead(element);
    leadTo(element.role ? element : (element.querySelector<HTMLElement>('[role]') ?? element));
    const release = onBack && this.back.register(priority, onBack);
    return () => {
      const position = this.stack.indexOf(layer);
      if (position < 0) return;
      release?.();
      const above = this.stack[position + 1];
      if (above && element.contains(above.before)) above.before = layer.before;
      this.stack.splice(position, 1);
      element.remove();
      this.settle();
      if (!above) returnTo(layer.before);
    };
  }

  private settle(): void {
    this.ground.inert = this.stack.length > 0;
    for (const [position, layer] of this.stack.entries()) {
      layer.element.inert = position < this.stack.length - 1;
    }
  }
}
