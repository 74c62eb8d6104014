import type { ToastService } from './types';

const SHOWN_MS = 5000;
/** More would cover what the client is doing. */
const MOST_SHOWN = 2;

interface Notice {
  text: string;
  ms: number;
}

/**
 * Short notices at the bottom of the screen, two at a time; none is lost, and none stands while nobody looks. One that
 * comes again while it stands takes its own place. A tap takes one away.
 */
export class ToastMessage implements ToastService {
  private waiting: Notice[] = [];
  private readonly below = new ResizeObserver(() => this.keepAbove());

  constructor(private readonly place: HTMLElement) {
    place.role = 'status';
    // one that still stands is not read out again with the next
    place.ariaAtomic = 'false';
    document.addEventListener('visibilitychange', () =>
      document.hidden ? this.takeBack() : this.showNext(),
    );
  }

  showToastMessage(text: string, ms = SHOWN_MS): void {
    const standing = Array.from(this.place.children).find((shown) => shown.textContent === text);
    standing?.remove();
    if (standing && !document.hidden) this.show({ text, ms });
    else if (!this.waiting.some((notice) => notice.text === text)) this.waiting.push({ text, ms });
    this.showNext();
  }

  /** Whoever they were meant for has gone. */
  dropWaiting(): void {
    this.waiting = [];
  }

  /** Nobody has read them to the end. */
  private takeBack(): void {
    const unread = Array.from(this.place.children, ({ textContent: text }) => ({ text, ms: SHOWN_MS }));
    this.waiting.unshift(...unread);
    this.place.replaceChildren();
  }

  private showNext(): void {
    while (!document.hidden && this.place.childElementCount < MOST_SHOWN) {
      const next = this.waiting.shift();
      if (!next) return;
      this.show(next);
    }
  }

  private show({ text, ms }: Notice): void {
    const toast = document.createElement('div');
    toast.className = 'toast';
    toast.textContent = text;
    const end = () => {
      if (!toast.parentElement) return;
      toast.remove();
      this.makeRoom();
      this.showNext();
    };
    toast.addEventListener('click', end);
    this.place.append(toast);
    this.makeRoom();
    setTimeout(end, ms);
  }

  /** The buttons at the bottom stay in sight, also those of a screen or a dialog that comes under the notice. */
  makeRoom(): void {
    this.below.disconnect();
    if (this.place.childElementCount === 0) return;
    // what has just come has no height yet
    for (const part of shownLayer()?.children ?? []) this.below.observe(part);
    this.keepAbove();
  }

  private keepAbove(): void {
    this.place.style.setProperty('--free', `${window.innerHeight - contentEnd()}px`);
  }
}

const shownLayer = () =>
  document.querySelector<HTMLElement>('.layers > .modal:last-child') ??
  document.querySelector<HTMLElement>('.screen:not([hidden], [inert])');

/** Where the buttons at the bottom begin. */
function contentEnd(): number {
  const shown = shownLayer();
  if (!shown) return window.innerHeight;
  const footer = shown.querySelector<HTMLElement>(':scope > ion-footer');
  const end = footer ? topOf(footer) : topOf(shown) + shown.offsetHeight;
  // rows that are not the latest say so over the last ones, with a button
  const aged = shown.querySelector('.aged:not([inert] *)')?.getBoundingClientRect().top ?? end;
  return Math.min(end, aged);
}

/** Where it will be when it has stopped moving. */
function topOf(element: HTMLElement): number {
  const { offsetTop, offsetParent } = element;
  return offsetTop + (offsetParent instanceof HTMLElement ? topOf(offsetParent) : 0);
}
