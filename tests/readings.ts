import type { Page } from 'playwright-core';

declare global {
  interface Window {
    read: string[];
  }
}

/** Notices, messages, how something ended, and the line at the foot of a form. */
const PLACES = '.toast, .message .popup-body, .outcome h1, .outcome h1 + p, .moved';

/** Whatever a client reads from now on, in its order. */
export async function follow(page: Page, places = PLACES): Promise<() => Promise<string[]>> {
  await page.evaluate((selector) => {
    const read: string[] = [];
    window.read = read;
    const last = new WeakMap<Element, string>();
    const look = () => {
      for (const place of document.querySelectorAll<HTMLElement>(selector)) {
        const text = place.textContent.replace(/\s+/g, ' ').trim();
        if (text === '' || last.get(place) === text) continue;
        last.set(place, text);
        read.push(text);
      }
    };
    look();
    read.length = 0;
    new MutationObserver(look).observe(document.body, {
      childList: true,
      subtree: true,
      characterData: true,
    });
  }, places);
  return () => page.evaluate(() => window.read);
}
