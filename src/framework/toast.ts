import type { ToastService } from './types';

const SHOWN_MS = 5000;
const LIFTED = 40;

/** Short notices at the bottom of the screen; several stand above each other, none is lost. */
export class ToastMessage implements ToastService {
  constructor(private readonly place: HTMLElement) {}

  showToastMessage(text: string, ms = SHOWN_MS): void {
    const toast = document.createElement('div');
    toast.className = 'toast';
    toast.textContent = text;
    this.place.append(toast);
    // The buttons in a footer stay in sight.
    const footer = document.querySelector<HTMLElement>('.screen:not([hidden], [inert]) > ion-footer');
    this.place.style.bottom = footer ? `${Math.max(LIFTED, footer.offsetHeight + 8)}px` : '';
    setTimeout(() => toast.remove(), ms);
  }
}
