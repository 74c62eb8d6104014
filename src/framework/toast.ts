import type { ToastService } from './types';

const SHOWN_MS = 5000;

/**
 * Short notices at the bottom of the screen; several stand above each other, none is lost. One that comes again while
 * it stands takes its own place. A tap takes one away.
 */
export class ToastMessage implements ToastService {
  constructor(private readonly place: HTMLElement) {
    place.role = 'status';
  }

  showToastMessage(text: string, ms = SHOWN_MS): void {
    const toast = document.createElement('div');
    toast.className = 'toast';
    toast.textContent = text;
    toast.addEventListener('click', () => toast.remove());
    for (const shown of [...this.place.children]) if (shown.textContent === text) shown.remove();
    this.place.append(toast);
    this.place.style.setProperty('--free', `${window.innerHeight - contentEnd()}px`);
    setTimeout(() => toast.remove(), ms);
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
