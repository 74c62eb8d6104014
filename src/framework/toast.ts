import type { ToastService } from './types';

const SHOWN_MS = 5000;

/** Short notices at the bottom of the screen; several stand above each other, none is lost. */
export class ToastMessage implements ToastService {
  constructor(private readonly place: HTMLElement) {}

  showToastMessage(text: string, ms = SHOWN_MS): void {
    const toast = document.createElement('div');
    toast.className = 'toast';
    toast.textContent = text;
    this.place.append(toast);
    setTimeout(() => toast.remove(), ms);
  }
}
