import type { SlideBox } from './types';

/** Where the client is on a screen: on which page of several, and how far down. */
export interface Place {
  slide: number;
  top: number;
}

/** So long rows may be on their way. */
const PATIENCE_MS = 5000;
/** Whoever goes on by himself is not led any more. */
const OWN_WAYS = ['pointerdown', 'wheel', 'keydown'];

const slidesOn = (screen: Element) => screen.querySelector<SlideBox & HTMLElement>('slide-box');

const scrollerOn = (screen: Element): HTMLElement | null | undefined =>
  slidesOn(screen)?.querySelector<HTMLElement>(':scope > .slides > .slide:not([inert])') ??
  screen.querySelector('ion-content')?.shadowRoot?.querySelector<HTMLElement>('.inner-scroll');

export const placeOn = (screen: Element): Place => ({
  slide: slidesOn(screen)?.index ?? 0,
  top: scrollerOn(screen)?.scrollTop ?? 0,
});

/** To where the client has left a screen that had to be built again: as soon as its rows reach that far. */
export function leadBack(screen: HTMLElement, { slide, top }: Place): void {
  slidesOn(screen)?.slide(slide, false);
  if (top === 0) return;
  const until = performance.now() + PATIENCE_MS;
  const ended = new AbortController();
  for (const way of OWN_WAYS)
    screen.addEventListener(way, () => ended.abort(), { signal: ended.signal, capture: true, passive: true });
  const lead = () => {
    if (ended.signal.aborted) return;
    const scroller = scrollerOn(screen);
    if (scroller) scroller.scrollTop = top;
    const isThere = scroller && scroller.scrollTop >= top - 1;
    if (isThere || screen.inert || performance.now() > until) ended.abort();
    else requestAnimationFrame(lead);
  };
  lead();
}
