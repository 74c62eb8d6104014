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

  constructor(private readonly place: HTMLElement) {
    place.role = 'status';
    document.addEventListener('visibilitychange', () => this.showNext());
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
      this.showNext();
    };
    toast.addEventListener('click', end);
    this.place.append(toast);
    this.place.style.setProperty('--free', `${window.innerHeight - contentEnd()}px`);
    setTimeout(end, ms);
  }
}

/** Where the buttons at the bottom begin: they stay in sight. */
function contentEnd(): number {
  const shown =
    document.querySelector('.layers > .modal:last-child') ??
    document.querySelector('.screen:not([hidden], [inert])');
  const footer = shown?.querySelector(':scope > ion-footer');
  return footer?.getBoundingClientRect().top ?? shown?.getBoundingClientRect().bottom ?? window.innerHeight;
}
