import type { Page } from 'playwright-core';

/** Who uses the keyboard alone, or listens: `press` goes where he wants with Tab, `heard` is what was read out. */

declare global {
  interface Window {
    heard: string[];
  }
}

interface Stop {
  name: string;
  /** Why nobody sees that the focus is here. */
  hidden?: string;
}

/** Where the focus is. Runs in the page. */
function stop(): Stop {
  let element = document.activeElement!;
  while (element.shadowRoot?.activeElement) element = element.shadowRoot.activeElement;
  const { labels, placeholder } = element as HTMLInputElement;
  const labelled = document.getElementById(element.getAttribute('aria-labelledby') ?? '');
  const named = element.ariaLabel || (labelled ?? labels?.[0] ?? element).textContent || placeholder || '';
  const name = named.replace(/\s+/g, ' ').trim();
  if (element === document.body) return { name: '' };
  // a heading that he was led to, nothing to press
  if ((element as HTMLElement).tabIndex < 0) return { name };

  const drawn = [getComputedStyle(element), getComputedStyle(element, '::after')];
  const at = drawn.findIndex(
    ({ outlineStyle, outlineWidth }) => outlineStyle !== 'none' && outlineWidth !== '0px',
  );
  // a field may show it with its border
  if (at < 0) return element.matches('input') ? { name } : { name, hidden: 'nothing is drawn around it' };
  let drawnOn = element;
  while (at === 1 && getComputedStyle(drawnOn).position === 'static') drawnOn = drawnOn.parentElement!;
  const reach = Number.parseFloat(drawn[at]!.outlineOffset) + 1;
  const { left, top, right, bottom } = drawnOn.getBoundingClientRect();
  const sides = { left: left - reach, top: top - reach, right: right + reach, bottom: bottom + reach };
  for (let box = drawnOn.parentElement; box; box = box.parentElement) {
    if (getComputedStyle(box).overflowX === 'visible' || box.clientWidth === 0) continue;
    const edge = box.getBoundingClientRect();
    const cut = [
      sides.left < edge.left,
      sides.top < edge.top,
      sides.right > edge.right,
      sides.bottom > edge.bottom,
    ];
    // the end of a long row may be out of sight
    if (cut.filter(Boolean).length > 1) return { name, hidden: `it is cut off by .${box.className}` };
  }
  return { name };
}

const isMeant = (name: string, wanted: string | RegExp) =>
  typeof wanted === 'string' ? name === wanted : wanted.test(name);

/** So long he goes around the page again, for what may still come. */
const PATIENCE_MS = 5000;

/** Goes on with Tab to what is called so, and presses the key there. */
export async function press(page: Page, wanted: string | RegExp, key = 'Enter'): Promise<void> {
  const passed: string[] = [];
  const end = Date.now() + PATIENCE_MS;
  for (let steps = 0; steps < 120 || Date.now() < end; steps++) {
    const { name, hidden } = await page.evaluate(stop);
    if (hidden && steps > 0) throw new Error(`Nobody sees the focus on "${name}": ${hidden}`);
    if (isMeant(name, wanted)) return page.keyboard.press(key);
    passed.push(name);
    await page.keyboard.press('Tab');
  }
  throw new Error(`No key leads to ${wanted}, only to ${[...new Set(passed)].join(' | ')}`);
}

export const goTo = (page: Page, wanted: string | RegExp) => press(page, wanted, 'Shift');

/** Presses it for half a second: the key repeats itself. */
export async function hold(page: Page, wanted: string | RegExp): Promise<void> {
  await goTo(page, wanted);
  for (let times = 0; times < 16; times++) {
    await page.keyboard.down('Enter');
    await page.waitForTimeout(30);
  }
  await page.keyboard.up('Enter');
}

/** As a screen reader does that is told so twice: it stands where it stood, whatever that has become. */
export const pressTwice = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).evaluate(async (button: HTMLElement) => {
    button.click();
    await new Promise((next) => setTimeout(next, 100));
    button.click();
  });

/** Goes to a field and writes over what stands there. */
export async function type(page: Page, field: string | RegExp, text: string): Promise<void> {
  await press(page, field, 'Control+A');
  await page.keyboard.type(text);
}

/**
 * Notes what a screen reader says by itself: where the focus goes, alerts, and what changes in a status region that
 * was there before.
 */
export function listen(page: Page): Promise<void> {
  return page.evaluate(() => {
    window.heard = [];
    const say = (element: Element | null | undefined) => {
      if (!element || element.closest('[inert]')) return;
      const more = document.getElementById(element.getAttribute('aria-describedby') ?? '');
      for (const text of [element.ariaLabel ?? element.textContent ?? '', more?.textContent ?? undefined])
        if (text !== undefined) window.heard.push(text.replace(/\s+/g, ' ').trim());
    };
    document.addEventListener('focusin', (event) => say(event.composedPath()[0] as Element));
    new MutationObserver((changes) => {
      for (const { target, addedNodes } of changes) {
        const place = target instanceof Element ? target : target.parentElement;
        const region = place?.closest('[role="status"], [role="alert"]');
        if (region?.ariaAtomic !== 'false') say(region);
        else for (const node of addedNodes) if (node instanceof Element) say(node);
        for (const node of addedNodes)
          if (node instanceof Element)
            say(node.matches('[role^="alert"]') ? node : node.querySelector('[role^="alert"]'));
      }
    }).observe(document.body, { subtree: true, childList: true, characterData: true });
  });
}

export const heard = async (page: Page): Promise<string> =>
  (await page.evaluate(() => window.heard)).join('\n');

/** What a screen reader says of the place of the focus: its name and what describes it, as the browser hands them over. */
export async function said(page: Page): Promise<string> {
  const devtools = await page.context().newCDPSession(page);
  const { result } = await devtools.send('Runtime.evaluate', { expression: 'document.activeElement' });
  const { nodes } = await devtools.send('Accessibility.getPartialAXTree', {
    objectId: result.objectId!,
    fetchRelatives: false,
  });
  await devtools.detach();
  const [place] = nodes;
  return [place?.name?.value, place?.description?.value].join(' ').replace(/\s+/g, ' ').trim();
}
